#include "tools/authors/cart_check.h"

#include "engine/cart/cart_game.h"
#include "engine/cart/play/play.h"
#include "engine/cart/play/script_host.h"
#include "engine/cart/read/load.h"
#include "engine/cart/read/prelude.h"
#include "engine/cart/read/prop_kinds.h"
#include "engine/cart/script_names.h"
#include "engine/cart/stage/stage.h"
#include "engine/record/fields.h"
#include "engine/render/render_context.h"
#include "engine/scene/scene.h"
#include "engine/scene/verb_names.h"
#include "engine/script/interpreter.h"
#include "engine/script/lexer.h"
#include "engine/script/parser.h"
#include "engine/skin/spec.h"
#include "engine/synth/synth.h"
#include "engine/ui/font.h"
#include "tools/authors/reader_watch.h"

#include <algorithm>

namespace authors {

namespace {

using Complaints = std::vector<std::string>;

// The reader says "expected : at byte 36", but editors count lines.
std::string name_line(std::string_view error, std::string_view cart) {
    const auto start = static_cast<size_t>(json::cut_to_json(cart).data() - cart.data()); // behind the first comments
    const uint64_t byte = start + text::read_u64(text::words(error).back()).value_or(0);
    return text::format("line {}: {}", 1 + std::ranges::count(cart.substr(0, byte), '\n'), error);
}

// --- Keys and words ---

// Read from the whole cart alone: by load_cart and load_zumlet, and where creations are kept and shared.
constexpr std::string_view OTHER_KEYS = "type modules name "
                                        "cloud_id edits remix_of remix_of_id share_id thumb_png_b64 trace_id unsynced";

bool has_unknown_word(std::string_view name, const ReaderWatch::Key& key) {
    const bool part_of_kind = name == "kind" && cart::prop_kind(key.word) != PropKind::box; // "fish_barrel" is a barrel
    return !key.word.empty() && !key.word_known && !part_of_kind && !is_plain_word(key.word);
}

std::string wrong_number(const JsonValue& value, std::span<const ReaderWatch::Limits> all_limits) {
    const std::optional<double> number = json::lenient_f64(value);
    if (!number) return value.is_string() ? text::format("\"{}\" is no number", value.text()) : "";
    const float kept = num::to_f32(*number); // as the reader compares it
    const auto holds = [kept](const ReaderWatch::Limits& limits) { return kept >= limits.min && kept <= limits.max; };
    if (std::ranges::any_of(all_limits, holds)) return "";
    return text::format("{} is beyond {} to {}", *number, all_limits.front().min, all_limits.front().max);
}

// "at": [2, 3] instead of [[2, 3]] puts two of them into the middle.
bool is_bare_place(std::string_view name, const JsonValue& value, const ReaderWatch::Keys& keys) {
    const auto is_number = [](const JsonValue& item) { return !item.is_array(); };
    return name == "at" && keys.contains("role") && std::ranges::any_of(value.items(), is_number);
}

// Of an entity, the player or in "skins". A palette's skin is a colour.
bool is_skin(std::string_view name, std::string_view path, const ReaderWatch::Keys& keys) {
    return name == "like" || path.ends_with("skins") || (name == "skin" && !keys.contains("shirt"));
}

bool is_known_skin(std::string_view name) {
    return name.empty() || skin::builtin_skin_text(name) || text::lower(name) == "none";
}

// A text, a number or a list where the reader looks for an object's members, and the like: it finds nothing.
std::string_view wrong_form(const ReaderWatch& watch, const JsonValue& value) {
    const auto found = watch.forms.find(&value);
    const ReaderWatch::Forms read = found == watch.forms.end() ? ReaderWatch::Forms() : found->second;
    if (value.is_null() || (value.is_array() && read.list)) return "";
    if (value.is_array() && read.text) return "one text, not a list of lines";
    if (value.is_array()) return read.object ? "an object, as in {...}" : "";
    if (read.list && !read.text && !read.object) return "a list, as in [...]";
    const bool is_said = value.is_number() || (value.is_string() && !value.text().empty());
    if (!is_said || read.text) return "";
    if (read.object) return "an object, as in {...}";
    return json::lenient_f64(value) || json::lenient_bool(value) ? "" : "nobody reads this text";
}

// What the reader can't use of a value that it asked for, or changes without a word.
std::string misreading(const ReaderWatch& watch, const std::string& name, std::string_view path, const JsonValue& value,
                       const ReaderWatch::Keys& keys) {
    const ReaderWatch::Key& key = keys.at(name);
    if (has_unknown_word(name, key)) return text::format("nobody knows the word \"{}\"", key.word);
    if (key.is_no_colour) return "this is no colour";
    if (!key.limits.empty()) return wrong_number(value, key.limits);
    if (is_bare_place(name, value, keys)) return "a list of places, as in [[2, 3]]";
    if (value.is_string() && is_skin(name, path, keys)) {
        return is_known_skin(value.text()) ? "" : "there is no such skin";
    }
    return std::string(wrong_form(watch, value));
}

// "mode": "none" asks for nothing, so a battle needn't read it.
bool is_idle_on_purpose(const JsonEntry& entry, std::string_view path) {
    return entry.value.text() == "none" || (path.empty() && cart::is_one_of(text::lower(entry.key), OTHER_KEYS));
}

// Behind the last that the reader takes of a list.
bool is_left_out(const ReaderWatch& watch, const JsonValue& item) {
    if (item.text().empty() && item.entries().empty()) return false;
    const auto asked = watch.objects.find(&item);
    if (asked == watch.objects.end()) return !watch.forms.contains(&item);
    return asked->second.size() == 1 && asked->second.contains("role"); // a unit makes a battle wherever it stands
}

void find_misread(const ReaderWatch& watch, const JsonValue& value, const std::string& path, Complaints& complaints) {
    const auto asked = watch.objects.find(&value);
    for (const JsonEntry& entry : value.entries()) {
        const std::string name = text::lower(entry.key);
        const std::string here = path.empty() ? entry.key : path + "." + entry.key;
        if (&*std::ranges::find(value.entries(), entry.key, &JsonEntry::key) != &entry) {
            complaints.push_back(text::format("{}: stands here twice, and only the first one counts", here));
            continue;
        }
        const bool named_by_author = asked == watch.objects.end(); // as materials are
        if (!named_by_author && !asked->second.contains(name)) {
            if (!is_idle_on_purpose(entry, path)) complaints.push_back(text::format("{}: nobody reads this", here));
            continue;
        }
        const std::string wrong = named_by_author ? "" : misreading(watch, name, path, entry.value, asked->second);
        if (wrong.empty()) {
            find_misread(watch, entry.value, here, complaints);
        } else {
            complaints.push_back(text::format("{}: {}", here, wrong));
        }
    }
    for (size_t i = 0; i < value.items().size(); ++i) {
        const JsonValue& item = value.items()[i];
        const std::string here = text::format("{}[{}]", path, i);
        if (i > 0 && is_left_out(watch, item)) {
            complaints.push_back(text::format("{}: only the first {} count", path, i));
            break;
        }
        const std::string_view wrong = wrong_form(watch, item);
        if (!wrong.empty()) complaints.push_back(text::format("{}: {}", here, wrong));
        find_misread(watch, item, here, complaints);
    }
}

// The font knows few letters; of others a player sees a gap.
void find_gaps(std::string_view shown, const std::string& where, Complaints& complaints) {
    std::string gaps;
    for (size_t at = 0; at < shown.size();) {
        const size_t start = at;
        const char32_t letter = text::next_char(shown, at);
        const std::string_view bytes = shown.substr(start, at - start);
        const bool is_gap = letter > 0x7F && font::glyph_bits(letter) == 0 && !text::is_blank(letter);
        if (is_gap && !gaps.contains(bytes)) gaps += bytes;
    }
    if (!gaps.empty()) complaints.push_back(text::format("{}: the console can't write \"{}\"", where, gaps));
}

void find_gaps(const JsonValue& value, const std::string& path, bool shown, Complaints& complaints) {
    constexpr std::string_view SHOWN = "title genre author rules tags name say text speaker lines texts";
    if (shown && value.is_string()) find_gaps(value.text(), path, complaints);
    for (const JsonEntry& entry : value.entries()) {
        const std::string here = path.empty() ? entry.key : path + "." + entry.key;
        find_gaps(entry.value, here, path.ends_with("texts") || cart::is_one_of(text::lower(entry.key), SHOWN),
                  complaints);
    }
    for (size_t i = 0; i < value.items().size(); ++i) {
        find_gaps(value.items()[i], text::format("{}[{}]", path, i), shown, complaints);
    }
}

// In the stage or its rooms. Rules keep names in small letters.
bool has_entity_of_rule(const CartRecord& stage, std::string_view name) {
    const auto is_it = [name](const CartEntity& entity) { return text::lower(entity.name) == name; };
    const auto has_it = [name](const CartRecord& room) { return has_entity_of_rule(room, name); };
    return std::ranges::any_of(stage.entities, is_it) || std::ranges::any_of(stage.interiors, has_it);
}

void find_idle_rules(const CartRecord& record, Complaints& complaints) {
    const std::set<std::string, std::less<>> actions = rule_actions();
    for (const CartRule& rule : record.rules) {
        if (!cart::is_one_of(rule.event, RULE_EVENTS)) {
            complaints.push_back(text::format("no rule waits for \"{}\"", rule.event));
        }
        if (!actions.contains(rule.action)) complaints.push_back(text::format("no rule can \"{}\"", rule.action));
        for (const std::string_view name : {rule.target, rule.subject}) {
            if (name.empty() || has_entity_of_rule(record, name)) continue;
            complaints.push_back(text::format("logic: no entity is called \"{}\"", name));
        }
    }
}

// Rooms are counted from 0.
void find_idle_doors(const CartRecord& record, Complaints& complaints) {
    for (const CartProp& prop : record.props) {
        if (prop.kind != PropKind::doorway || prop.room == 0 || prop.room < record.interiors.size()) continue;
        complaints.push_back(
            text::format("a doorway leads to room {}, which isn't there: they count from 0", prop.room));
    }
}

// Only a goal that a script decides is said in the author's words.
void find_unseen_goal(const JsonValue& stage, const CartRecord& record, Complaints& complaints) {
    const bool has_text = !json::get(json::get(stage, "goal"), "text").text().empty();
    if (!has_text || cart::goal_text(record) == record.goal_text) return;
    complaints.push_back(text::format("goal.text: the console says \"{}\" instead", cart::goal_text(record)));
}

// Foes of waves come from the edges, and in a battle only fighters appear.
bool stands_from_the_start(const CartRecord& stage, const CartEntity& entity) {
    return entity.role == EntityRole::foe ? stage.wave_mode == WaveMode::none : !stage.tactics;
}

// One place makes no single pickup: without a count there are as many as the role usually has.
std::string misplaced(const JsonValue& value, const CartRecord& stage, const CartEntity& entity) {
    const std::span<const JsonValue> places = json::get(value, "at").items();
    const size_t kept = entity.positions.size();
    if (places.size() > kept) return text::format("only the first {} count", kept);
    const bool has_places = !places.empty() && std::ranges::all_of(places, &JsonValue::is_array);
    const bool has_count = !json::get(value, "count").is_null();
    if (!has_places || has_count || entity.count <= kept || !stands_from_the_start(stage, entity)) return "";
    return text::format("{} of {} stand elsewhere: say \"count\": {}", entity.count - kept, entity.count, kept);
}

// In the cart, its levels and its rooms.
void find_misplaced(const JsonValue& cart, const CartRecord& record, const std::string& path, Complaints& complaints) {
    const std::span<const JsonValue> entities = json::get(cart, "entities").items();
    for (size_t i = 0; i < std::min(entities.size(), record.entities.size()); ++i) {
        const std::string wrong = misplaced(entities[i], record, record.entities[i]);
        if (!wrong.empty()) complaints.push_back(text::format("{}entities[{}].at: {}", path, i, wrong));
    }
    const auto look_into = [&](const char* key, const std::vector<CartRecord>& records) {
        const std::span<const JsonValue> carts = json::get(cart, key).items();
        for (size_t i = 0; i < std::min(carts.size(), records.size()); ++i) {
            find_misplaced(carts[i], records[i], text::format("{}{}[{}].", path, key, i), complaints);
        }
    };
    look_into("levels", record.levels);
    look_into("interiors", record.interiors);
}

// --- Scripts ---

// Without the kit's.
std::string own_script(const JsonValue& cart) {
    std::string script = cart::lines_text(json::get(cart, "script"));
    for (const JsonEntry& module : json::get(cart, "modules").entries()) {
        script += "\n" + cart::lines_text(module.value);
    }
    return script;
}

using Tokens = std::vector<ScriptToken>;

// None of a broken script: whoever compiles it says why.
Tokens tokens_of(std::string_view script) { return script::tokenize(script).value_or(Tokens()); }

bool is_field(const Tokens& tokens, size_t i) {
    return i > 0 && (tokens[i - 1].text == "." || tokens[i - 1].text == ":");
}

// The names in a script, but for those of a table's fields.
struct ScriptNames {
    std::set<std::string> made; // by "function NAME"
    std::set<std::string> called;
    std::set<std::string> held; // in any other way, which may give them a function or hand theirs on

    explicit ScriptNames(const Tokens& tokens) {
        for (size_t i = 0; i + 1 < tokens.size(); ++i) {
            if (tokens[i].kind != ScriptToken::Kind::Name || is_field(tokens, i)) continue;
            const bool is_made = i > 0 && tokens[i - 1].text == "function";
            const bool is_called = tokens[i + 1].text == "(";
            (is_made ? made : is_called ? called : held).insert(tokens[i].text);
        }
    }
    bool is_own(const std::string& name) const { return made.contains(name) || held.contains(name); }
};

// "updaet" is no error, but nobody calls it.
void find_idle_functions(std::string_view script, std::string_view called_by_console, Complaints& complaints) {
    const ScriptNames names(tokens_of(script));
    for (const std::string& name : names.made) {
        if (names.called.contains(name) || names.held.contains(name)) continue;
        if (cart::is_one_of(name, called_by_console)) continue;
        complaints.push_back(text::format("nobody calls the function \"{}\"", name));
    }
}

bool is_console_function(const std::string& name) {
    const ScriptProgram empty = script::compile("", {}).value(); // but for what every script has
    const auto holds = [&name](const auto& names) { return std::ranges::find(names, name) != std::end(names); };
    return empty.globals.contains(name) || holds(cart::SCRIPT_FUNCTIONS) || holds(scene::VERB_NAMES);
}

bool is_kit_function(const std::string& name) { return cart::SCRIPT_PRELUDE.contains("function " + name + "("); }

// "spwan(...)" stops the script, but only where it comes by.
void find_unknown_calls(std::string_view script, const ScriptNames& names, bool has_kit, Complaints& complaints) {
    const Result<ScriptProgram> program = script::compile(script, {});
    if (!program) return;
    for (const std::string& name : names.called) {
        const bool is_global = program->globals.contains(name); // no keyword
        if (!is_global || names.is_own(name) || is_console_function(name)) continue;
        if (!is_kit_function(name)) {
            complaints.push_back(text::format("there is no function \"{}\"", name));
        } else if (!has_kit) {
            complaints.push_back(text::format("the function \"{}\" belongs to the kit, which this script lacks", name));
        }
    }
}

// The kit stands behind the cart's own script, so its functions take the place of others with their names.
void find_replaced_functions(const ScriptNames& names, Complaints& complaints) {
    for (const std::string& name : names.made) {
        if (!is_kit_function(name)) continue;
        complaints.push_back(text::format("the kit has its own \"{}\", which is called instead", name));
    }
}

// In any stage: they may share a script.
bool has_entity(const CartRecord& cart, std::string_view name) {
    const auto has_it = [name](const CartRecord& level) { return has_entity(level, name); };
    return cart::find_entity(cart, name) || std::ranges::any_of(cart.levels, has_it);
}

// each('Mtoh') stops the script, but only where it comes by.
void find_unknown_entities(std::string_view script, const CartRecord& cart, Complaints& complaints) {
    const Tokens tokens = tokens_of(script);
    const ScriptNames names(tokens);
    std::set<std::string> found;
    for (size_t i = 0; i + 3 < tokens.size(); ++i) {
        const std::span call(&tokens[i], 4); // such as: each ( 'Moth' )
        const std::string& function = call[0].text;
        if ((function != "each" && function != "spawn") || names.is_own(function) || is_field(tokens, i)) continue;
        const bool is_text = call[1].text == "(" && call[2].kind == ScriptToken::Kind::String && call[3].text != "..";
        const auto has_it = [&](const CartRecord& room) { return has_entity(room, call[2].text); };
        const bool is_in_room = function == "each" && std::ranges::any_of(cart.interiors, has_it);
        if (!is_text || has_entity(cart, call[2].text) || is_in_room) continue;
        found.insert(text::format("{}: no entity is called \"{}\"", function, call[2].text));
    }
    complaints.insert(complaints.end(), found.begin(), found.end());
}

void check_script(std::string_view script, bool has_kit, Complaints& complaints) {
    const Tokens tokens = tokens_of(script);
    std::string texts;
    for (const ScriptToken& token : tokens) {
        if (token.kind == ScriptToken::Kind::String) texts += token.text;
    }
    find_gaps(texts, "script", complaints);
    const ScriptNames names(tokens);
    find_unknown_calls(script, names, has_kit, complaints);
    if (has_kit) find_replaced_functions(names, complaints);
}

// --- At play ---

Buttons buttons_at(int frame, const Buttons& last) {
    const int way = frame / 60 % 4;
    return {{.up = way == 3, .down = way == 1, .left = way == 2, .right = way == 0, .a = frame % 24 < 4}, last.held};
}

// Script, modules and kit are one text for the console. Tells where an author finds a line of it.
std::string place_of_line(const JsonValue& cart, std::string_view script, size_t line) {
    const auto lines_of = [](std::string_view text) { return 1 + size_t(std::ranges::count(text, '\n')); };
    size_t last = lines_of(cart::lines_text(json::get(cart, "script")));
    if (line <= last) return text::format("line {}", line);
    for (const JsonEntry& module : json::get(cart, "modules").entries()) {
        const size_t before = std::exchange(last, last + lines_of(cart::lines_text(module.value)));
        if (line <= last) return text::format("modules.{}: line {}", module.key, line - before);
    }
    if (!json::is_true(json::get(cart, "kit"))) return text::format("line {}", line);
    size_t end = 0;
    for (size_t i = 0; i < line; ++i) end = script.find('\n', end + 1);
    const size_t name = script.rfind("function ", end) + std::string_view("function ").size();
    return text::format("in the kit's \"{}\"", script.substr(name, script.find('(', name) - name));
}

// Of a message such as "line 124: ui_rect: ...".
std::string name_place(const JsonValue& cart, std::string_view script, std::string_view message) {
    constexpr std::string_view LINE = "line ";
    const size_t colon = message.find(':');
    if (!message.starts_with(LINE) || colon == message.npos) return std::string(message);
    const uint64_t line = text::read_u64(message.substr(LINE.size(), colon - LINE.size())).value_or(1);
    return place_of_line(cart, script, line) + std::string(message.substr(colon));
}

// The console names no line for what stands outside all functions.
std::string name_line_of_start(CartGame& game, const std::string& message) {
    Result<ScriptProgram> program = cart::compile_cart_script(game.record);
    CartScriptHost host(game);
    if (!program || script::run_main(*program, host)) return message;
    return text::format("line {}: {}", program->current_line, message);
}

std::string find_error(CartGame& game, const JsonValue& cart) {
    if (!game.record.scene_error.empty()) return "scene: " + game.record.scene_error;
    const bool drawing_failed = game.scene && game.scene->last_error;
    if (drawing_failed && !game.record.custom) return "scene: " + *game.scene->last_error;
    if (!drawing_failed && !game.custom_error) return "";
    std::string message = drawing_failed ? *game.scene->last_error : *game.custom_error;
    if (!message.starts_with("line ")) message = name_line_of_start(game, message);
    return "script: " + name_place(cart, game.record.script, message);
}

void play(const JsonValue& cart, CartRecord record, int frames, Complaints& complaints) {
    if (frames == 0) return;
    CartGame game(std::move(record));
    RenderContext context(0, 1.3F, -0.12F);
    Synth synth;
    Buttons buttons;
    game.reset(context);
    std::string error = find_error(game, cart);
    for (int frame = 0; frame < frames && error.empty(); ++frame) {
        buttons = buttons_at(frame, buttons);
        game.update(context, buttons, synth, 1 / 30.0F);
        if (frame % 30 == 0) game.render(context);
        error = find_error(game, cart);
    }
    if (!error.empty()) complaints.push_back(std::move(error));
}

// --- Stages ---

void check_stage(const JsonValue& stage, const CartRecord& cart, Complaints& complaints) {
    const std::string script = own_script(stage);
    check_script(script, json::is_true(json::get(stage, "kit")), complaints);
    find_unknown_entities(script, cart, complaints);
}

// A module may have functions that only a level calls.
std::string scripts_of_all_stages(const JsonValue& cart) {
    std::string scripts = own_script(cart);
    for (const JsonValue& level : json::get(cart, "levels").items()) scripts += "\n" + own_script(level);
    return scripts;
}

JsonValue with_scripts_of(const JsonValue& cart, JsonValue level) {
    for (const char* const key : {"script", "modules", "kit"}) {
        if (json::get(level, key).is_null()) level.make_object().push_back({key, json::get(cart, key)});
    }
    return level;
}

void check_levels(const JsonValue& cart, const CartRecord& record, int frames, Complaints& complaints) {
    for (size_t i = 0; i < record.levels.size(); ++i) {
        const JsonValue level = with_scripts_of(cart, json::at(json::get(cart, "levels"), i));
        Complaints found;
        find_idle_rules(record.levels[i], found);
        find_unseen_goal(level, record.levels[i], found);
        check_stage(level, record, found);
        play(level, record.levels[i], frames, found);
        for (const std::string& complaint : found) {
            const bool is_shared = std::ranges::find(complaints, complaint) != complaints.end();
            if (!is_shared) complaints.push_back(text::format("levels[{}]: {}", i, complaint));
        }
    }
}

} // namespace

std::vector<std::string> check_cart(std::string_view text, int frames) {
    const Result<JsonValue> json = json::parse(text);
    if (!json) return {name_line(json.error(), text)};
    Complaints complaints;
    CartRecord record;
    {
        ReaderWatch watch;
        record = cart::read_cart(*json);
        watch.stop();
        find_misread(watch, *json, "", complaints);
    }
    find_gaps(*json, "", false, complaints);
    find_idle_rules(record, complaints);
    find_idle_doors(record, complaints);
    find_unseen_goal(*json, record, complaints);
    find_misplaced(*json, record, "", complaints);
    if (record.scene && !record.loop && !record.custom) {
        complaints.emplace_back("scene: hides a game's player and entities; it belongs into a \"loop\"");
    }
    const bool draws = record.custom || std::ranges::any_of(record.levels, &CartRecord::custom);
    find_idle_functions(scripts_of_all_stages(*json), draws ? "start update bake draw" : "start update", complaints);
    check_stage(*json, record, complaints);
    const std::string_view scene_script = json::get(json::get(*json, "scene"), "script").text();
    find_idle_functions(scene_script, "bake draw", complaints);
    check_script(scene_script, false, complaints);
    Result<CartRecord> loaded = record.loop ? cart::load_zumlet(text) : cart::load_cart(text);
    if (!loaded) {
        complaints.push_back("cart: " + name_place(*json, record.script, loaded.error()));
        return complaints;
    }
    loaded->levels.clear(); // each is played by itself
    play(*json, std::move(*loaded), frames, complaints);
    check_levels(*json, record, frames, complaints);
    return complaints;
}

bool is_plain_word(std::string_view word) {
    return cart::is_one_of(word, "clear context game grass house intact matte none normal pickup plain residential "
                                 "script short");
}

std::set<std::string, std::less<>> rule_actions() {
    CartGame game{CartRecord()};
    Synth synth;
    CartRule rule;
    rule.action = "no_such_word";
    ReaderWatch watch;
    (void)cart::run_rule_action(game, rule, synth);
    return watch.words[rule.action];
}

} // namespace authors
