#include "tools/authors/cart_check.h"

#include "engine/cart/cart_game.h"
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
    const uint64_t byte = text::read_u64(text::words(error).back()).value_or(0);
    return text::format("line {}: {}", 1 + std::ranges::count(cart.substr(0, byte), '\n'), error);
}

// --- Keys and words ---

// Read by load_cart and load_zumlet, from the whole cart alone.
constexpr std::string_view KEYS_OF_LOADERS = "type modules name";

bool has_unknown_word(std::string_view name, const ReaderWatch::Key& key) {
    const bool part_of_kind = name == "kind" && cart::prop_kind(key.word) != PropKind::box; // "fish_barrel" is a barrel
    return !key.word.empty() && !key.word_known && !part_of_kind && !is_plain_word(key.word);
}

// What the reader can't use, or changes without a word.
void find_misread(const std::string& here, const JsonValue& value, const ReaderWatch::Key& key,
                  Complaints& complaints) {
    if (key.is_no_colour) complaints.push_back(text::format("{}: this is no colour", here));
    if (key.limits.empty()) return;
    const std::optional<double> number = json::lenient_f64(value);
    if (!number) {
        if (value.is_string()) complaints.push_back(text::format("{}: \"{}\" is no number", here, value.text()));
        return;
    }
    const float kept = num::to_f32(*number); // as the reader compares it
    const auto holds = [kept](const ReaderWatch::Limits& limits) { return kept >= limits.min && kept <= limits.max; };
    if (std::ranges::any_of(key.limits, holds)) return;
    const ReaderWatch::Limits& limits = key.limits.front();
    complaints.push_back(text::format("{}: {} is beyond {} to {}", here, *number, limits.min, limits.max));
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

constexpr std::string_view LISTS[] = {"levels", "interiors", "entities", "props", "logic", "rules", "lines"};

// An object, a list or a name in the wrong place or form, which the reader takes for nothing.
std::string_view wrong_form(const ReaderWatch& watch, std::string_view name, std::string_view path,
                            const JsonValue& value, const ReaderWatch::Keys& keys) {
    if (is_bare_place(name, value, keys)) return "a list of places, as in [[2, 3]]";
    if (!value.is_array() && !value.is_null() && std::ranges::find(LISTS, name) != std::end(LISTS))
        return "a list, as in [...]";
    if (name == "script" && path.ends_with("scene") && value.is_array()) return "one text, not a list of lines";
    if (!value.is_string() || value.text().empty()) return "";
    if (is_skin(name, path, keys)) {
        const bool known = skin::builtin_skin_text(value.text()) || text::lower(value.text()) == "none";
        return known ? "" : "there is no such skin";
    }
    const bool unused = keys.at(text::lower(name)).word.empty() && watch.asked_texts.contains(&value);
    return unused ? "an object, as in {...}" : "";
}

void find_unread(const ReaderWatch& watch, const JsonValue& value, const std::string& path, Complaints& complaints) {
    const auto asked = watch.objects.find(&value);
    for (const JsonEntry& entry : value.entries()) {
        const std::string name = text::lower(entry.key);
        const std::string here = path.empty() ? entry.key : path + "." + entry.key;
        if (&*std::ranges::find(value.entries(), entry.key, &JsonEntry::key) != &entry) {
            complaints.push_back(text::format("{}: stands here twice, and only the first one counts", here));
            continue;
        }
        if (asked != watch.objects.end()) { // else the author named its members, such as materials
            const auto key = asked->second.find(name);
            if (key != asked->second.end()) {
                if (has_unknown_word(name, key->second)) {
                    complaints.push_back(text::format("{}: nobody knows the word \"{}\"", here, key->second.word));
                }
                find_misread(here, entry.value, key->second, complaints);
                const std::string_view wrong = wrong_form(watch, name, path, entry.value, asked->second);
                if (!wrong.empty()) complaints.push_back(text::format("{}: {}", here, wrong));
            } else if (!path.empty() || !cart::is_one_of(name, KEYS_OF_LOADERS)) {
                complaints.push_back(text::format("{}: nobody reads this", here));
                continue;
            }
        }
        find_unread(watch, entry.value, here, complaints);
    }
    for (size_t i = 0; i < value.items().size(); ++i) {
        find_unread(watch, value.items()[i], text::format("{}[{}]", path, i), complaints);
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

void find_idle_rules(const CartRecord& record, Complaints& complaints) {
    const std::set<std::string, std::less<>> actions = rule_actions();
    for (const CartRule& rule : record.rules) {
        if (!cart::is_one_of(rule.event, RULE_EVENTS)) {
            complaints.push_back(text::format("no rule waits for \"{}\"", rule.event));
        }
        if (!actions.contains(rule.action)) complaints.push_back(text::format("no rule can \"{}\"", rule.action));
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

// --- Scripts ---

// Without the kit's.
std::string own_script(const JsonValue& cart) {
    std::string script = cart::lines_text(json::get(cart, "script"));
    for (const JsonEntry& module : json::get(cart, "modules").entries()) {
        script += "\n" + cart::lines_text(module.value);
    }
    return script;
}

void find_gaps_of_script(std::string_view script, Complaints& complaints) {
    const Result<std::vector<ScriptToken>> tokens = script::tokenize(script);
    if (!tokens) return;
    std::string texts;
    for (const ScriptToken& token : *tokens) {
        if (token.kind == ScriptToken::Kind::String) texts += token.text;
    }
    find_gaps(texts, "script", complaints);
}

// "updaet" is no error, but nobody calls it.
void find_idle_functions(std::string_view script, Complaints& complaints) {
    constexpr std::string_view CALLED_BY_CONSOLE = "start update bake draw";
    const Result<std::vector<ScriptToken>> tokens = script::tokenize(script);
    if (!tokens) return; // whoever compiles it says why
    for (size_t i = 1; i < tokens->size(); ++i) {
        const ScriptToken& name = (*tokens)[i];
        if ((*tokens)[i - 1].text != "function" || name.kind != ScriptToken::Kind::Name) continue;
        const auto uses = std::ranges::count(*tokens, name.text, &ScriptToken::text);
        if (uses > 1 || cart::is_one_of(name.text, CALLED_BY_CONSOLE)) continue;
        complaints.push_back(text::format("nobody calls the function \"{}\"", name.text));
    }
}

bool is_console_function(const std::string& name) {
    const ScriptProgram empty = script::compile("", {}).value(); // but for what every script has
    const auto holds = [&name](const auto& names) { return std::ranges::find(names, name) != std::end(names); };
    return empty.globals.contains(name) || holds(cart::SCRIPT_FUNCTIONS) || holds(scene::VERB_NAMES);
}

bool is_kit_function(const std::string& name) { return cart::SCRIPT_PRELUDE.contains("function " + name + "("); }

// "spwan(...)" stops the script, but only where it comes by.
void find_unknown_calls(std::string_view script, bool has_kit, Complaints& complaints) {
    const Result<std::vector<ScriptToken>> tokens = script::tokenize(script);
    const Result<ScriptProgram> program = script::compile(script, {});
    if (!tokens || !program) return;
    std::set<std::string> called;
    std::set<std::string> known; // whatever is more than called may hold a function
    for (size_t i = 0; i + 1 < tokens->size(); ++i) {
        const ScriptToken& name = (*tokens)[i];
        const std::string_view before = i > 0 ? std::string_view((*tokens)[i - 1].text) : "";
        if (name.kind != ScriptToken::Kind::Name || before == "." || before == ":") continue;
        const bool is_call = (*tokens)[i + 1].text == "(" && before != "function";
        (is_call ? called : known).insert(name.text);
    }
    for (const std::string& name : called) {
        const bool is_global = program->globals.contains(name); // no keyword
        if (!is_global || known.contains(name) || is_console_function(name)) continue;
        if (!is_kit_function(name)) {
            complaints.push_back(text::format("there is no function \"{}\"", name));
        } else if (!has_kit) {
            complaints.push_back(text::format("the function \"{}\" belongs to the kit, which this script lacks", name));
        }
    }
}

// The kit stands behind the cart's own script, so its functions take the place of others with their names.
void find_replaced_functions(std::string_view script, Complaints& complaints) {
    const Result<std::vector<ScriptToken>> tokens = script::tokenize(script);
    if (!tokens) return;
    for (size_t i = 1; i < tokens->size(); ++i) {
        const ScriptToken& name = (*tokens)[i];
        if ((*tokens)[i - 1].text != "function" || !is_kit_function(name.text)) continue;
        complaints.push_back(text::format("the kit has its own \"{}\", which is called instead", name.text));
    }
}

void check_script(std::string_view script, bool has_kit, Complaints& complaints) {
    find_gaps_of_script(script, complaints);
    find_idle_functions(script, complaints);
    find_unknown_calls(script, has_kit, complaints);
    if (has_kit) find_replaced_functions(script, complaints);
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
    const bool is_own = game.stage == 0; // levels may have another script
    return "script: " + (is_own ? name_place(cart, game.record.script, message) : message);
}

void play(const JsonValue& cart, CartRecord record, int frames, Complaints& complaints) {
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

} // namespace

std::vector<std::string> check_cart(std::string_view text, int frames) {
    const Result<JsonValue> json = json::parse(text);
    if (!json) return {name_line(json.error(), text)};
    Complaints complaints;
    CartRecord record;
    {
        const ReaderWatch watch;
        record = cart::read_cart(*json);
        find_unread(watch, *json, "", complaints);
    }
    find_gaps(*json, "", false, complaints);
    find_idle_rules(record, complaints);
    find_idle_doors(record, complaints);
    if (record.scene && !record.loop && !record.custom) {
        complaints.emplace_back("scene: hides a game's player and entities; it belongs into a \"loop\"");
    }
    const bool has_kit = json::is_true(json::get(*json, "kit"));
    check_script(own_script(*json), has_kit, complaints);
    check_script(json::get(json::get(*json, "scene"), "script").text(), false, complaints);
    Result<CartRecord> loaded = record.loop ? cart::load_zumlet(text) : cart::load_cart(text);
    if (!loaded) {
        complaints.push_back("cart: " + name_place(*json, record.script, loaded.error()));
    } else if (frames > 0) {
        play(*json, std::move(*loaded), frames, complaints);
    }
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
