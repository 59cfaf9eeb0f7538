/*
 * Turns the state of the editor into the rows of the section that is open. rows() finds the
 * section's function in SECTION_ROWS, lets it build the rows afresh from the cart, the notes or
 * the cloud versions, and then labels the requests to the AI according to the notes. Fields come
 * from constant tables by way of add_fields and field_row, which piece_rows.cpp shares. Other
 * functions give a row its swatch, a piece its label and the cart its engine. The state is only
 * read, so a change shows once the rows are built again.
 */
#include "app/studio/editor/choices.h"
#include "app/studio/editor/row_table.h"
#include "engine/base/table.h"
#include "engine/base/text.h"
#include "engine/cart/read/load.h"

#include <algorithm>

namespace editor {

namespace {

using Kind = RowAction::Kind;
using Options = std::string_view[];

// --- What the pages edit ---

constexpr Options SHAPES = {"round", "square"};
constexpr Options GROUNDS = {"grass", "stone", "sand", "snow", "wood", "dirt", "checker", "tiles"};
constexpr Options WEATHERS = {"clear",  "rain",      "storm",  "snow", "petals",
                              "leaves", "fireflies", "embers", "mist"};
constexpr Options SCENERIES = {"village", "market", "street", "forest", "harbor", "garden", "none"};
constexpr Options TIMES_OF_DAY = {"day", "sunset", "night"};
// The same table serves the cart's own map and each entry of "levels"; map_rows sets the base that
// the paths go on from.
constexpr FieldEntry MAP_FIELDS[] = {
    {"Width", "arena.half_w", FieldKind::number(6, 13, 0.5F, 10)},
    {"Depth", "arena.half_h", FieldKind::number(4, 8.5F, 0.5F, 7)},
    {"Shape", "arena.shape", FieldKind::choice(SHAPES, "round")},
    {"Ground", "arena.ground", FieldKind::choice(GROUNDS, "grass")},
    {"Ground colour", "arena.base", FieldKind::colour({120, 150, 92})},
    {"Path colour", "arena.accent", FieldKind::colour({196, 178, 110})},
    {"Weather", "weather.kind", FieldKind::choice(WEATHERS, "clear")},
    {"Weather amount", "weather.amount", FieldKind::number(0.1F, 1, 0.1F, 0.5F)},
    {"Scenery", "decor.style", FieldKind::choice(SCENERIES, "village")},
    {"Scenery amount", "decor.count", FieldKind::number(0, 40, 2, 16)},
    {"Time of day", "time_of_day", FieldKind::choice(TIMES_OF_DAY, "day")},
};

constexpr Options PORTRAITS = {"hero", "sage", "knight", "short", "bandana", "sunhat", "bun"};
constexpr Options EMOTIONS = {"neutral", "happy", "determined", "surprised", "grumpy", "thoughtful", "shouting"};
constexpr FieldEntry SPEAKER_FIELDS[] = {
    {"Speaker", "intro.speaker", FieldKind::text()},
    {"Portrait", "intro.style", FieldKind::choice(PORTRAITS, "hero")},
    {"Mood", "intro.emotion", FieldKind::choice(EMOTIONS, "neutral")},
};

constexpr Options MUSIC = {"pastoral", "waltz",  "balkan",  "stormy", "groove", "bossa",     "heist",
                           "quest",    "bazaar", "querlin", "canal",  "siege",  "monastery", "off"};
constexpr FieldEntry SOUND_FIELDS[] = {{"Music", "music", FieldKind::choice(MUSIC, "pastoral")}};

constexpr Options GOALS = {"collect", "survive", "reach", "score", "defeat"};
// Lives has the same path, range and default as in HERO_FIELDS, so a change to one belongs in the
// other as well.
constexpr FieldEntry GENERAL_FIELDS[] = {
    {"Title", "title", FieldKind::text()},
    {"Menu line", "genre", FieldKind::text()},
    {"Description", "blurb", FieldKind::text()},
    {"Goal", "goal.kind", FieldKind::choice(GOALS, "collect")},
    {"Goal target", "goal.target", FieldKind::number(1, 999, 1, 10)},
    {"Time limit (s)", "goal.time_limit", FieldKind::number(0, 300, 10, 0)},
    {"Lives", "player.lives", FieldKind::number(1, 9, 1, 3)},
    {"Idea", "prompt", FieldKind::text()},
};

// --- Pages ---

EditorRow section_row(std::string label, EditorSection section) {
    return {std::move(label), {.kind = Kind::OpenSection, .section = section}};
}

// A looping scene with a script; everything else is a game.
bool is_zumlet(const JsonValue& cart) { return json::get(json::get(cart, "scene"), "script").is_string(); }

std::vector<EditorRow> top_rows(const EditorState& state) {
    // The cart is asked each time, so the page follows a cart that gains or loses its scene
    // script.
    const bool zumlet = is_zumlet(state.cart);
    std::vector<EditorRow> rows;
    rows.push_back({zumlet ? "Play Zumlet" : "Test Game", {.kind = Kind::Play}});
    rows.push_back(section_row(zumlet ? "Scene" : "Assets", EditorSection::Pieces));
    if (!zumlet) {
        rows.push_back(section_row("Maps", EditorSection::Map));
        rows.push_back(section_row("Story", EditorSection::Story));
    }
    rows.push_back(section_row("Sound", EditorSection::Sound));
    rows.push_back(section_row("General", EditorSection::General));
    rows.push_back(section_row("Versions", EditorSection::Versions));
    // This request has no target. rows() therefore leaves its label alone, where it replaces the
    // label of every request that has one.
    rows.push_back({"Ask AI for a change", {.kind = Kind::AskAi}});
    if (!state.notes.empty()) rows.push_back(section_row("Changes for AI", EditorSection::Changes));
    return rows;
}

std::vector<EditorRow> pieces_rows(const EditorState& state) {
    std::vector<EditorRow> rows;
    // The order is that of group_names, the same list from which piece_rows takes its piece by
    // state.piece.
    for (const RemixPiece& piece : remix::group_names(state.cart)) rows.push_back(info_row(piece_label(piece)));
    return rows;
}

std::vector<EditorRow> piece_rows(const EditorState& state) {
    const std::vector<RemixPiece> pieces = remix::group_names(state.cart);
    // The list is made anew from the cart, so a position kept in the state can lie past its end
    // after pieces have gone. The page is then empty.
    if (state.piece >= pieces.size()) return {};
    const RemixPiece& piece = pieces[state.piece];
    switch (piece.kind) {
    case RemixPiece::Kind::WholeGame: return hero_rows();
    // The number of a piece means different things: for an entity it is the position in the cart's
    // list, for a kind of props it is how many there are.
    case RemixPiece::Kind::Entity: return entity_rows(piece.number, piece.name);
    case RemixPiece::Kind::PropKind: return props_rows(piece.name, piece.number);
    default: return scene_piece_rows(state.cart, piece);
    }
}

std::vector<EditorRow> map_rows(const EditorState& state) {
    std::vector<EditorRow> rows;
    // The row for picking a stage appears only when the cart has levels; without them there is
    // just the one map.
    if (!json::get(state.cart, "levels").items().empty()) rows.push_back({"Map", {.kind = Kind::PickStage}});
    if (state.stage == 0) {
        add_fields(rows, {}, MAP_FIELDS);
        rows.push_back(ask_ai_row("the map (arena, props, weather)"));
    } else {
        // Stage 0 is the map at the root of the cart, and the stages after it come from "levels".
        // So stage 2 edits levels, 1 and is called stage 3 in the request, which counts from one.
        add_fields(rows, {"levels", state.stage - 1}, MAP_FIELDS);
        rows.push_back(ask_ai_row(text::format("stage {} of the game", state.stage + 1)));
    }
    return rows;
}

// A row for each text of the list at `path`, and one that adds to it.
void add_text_list(std::vector<EditorRow>& rows, const JsonValue& cart, std::string_view path, std::string_view name,
                   std::string_view add_label) {
    const FieldPath list = parse_field_path(path);
    const size_t count = json_get_path(cart, list).items().size();
    for (uint32_t i = 0; i < count; ++i) {
        // Each row needs a path of its own, so the list's path is copied before the position is
        // added. Labels count from one and paths from zero: "Rule 1" edits rules, 0.
        FieldPath item = list;
        item.emplace_back(i);
        rows.push_back(field_row(text::format("{} {}", name, i + 1), std::move(item), FieldKind::text()));
    }
    // This action holds the path of the list itself, without a position. It comes last, and an
    // empty list gives this row alone.
    rows.push_back({std::string(add_label), {.kind = Kind::AddItem, .path = list}});
}

std::vector<EditorRow> story_rows(const EditorState& state) {
    std::vector<EditorRow> rows;
    add_fields(rows, {}, SPEAKER_FIELDS);
    add_text_list(rows, state.cart, "intro.lines", "Intro line", "+ Add intro line");
    add_text_list(rows, state.cart, "rules", "Rule", "+ Add rule");
    rows.push_back(ask_ai_row("the story: intro, rules and what npcs say"));
    return rows;
}

// The state isn't used, but the parameter has to stay, as the functions in SECTION_ROWS share one
// signature.
std::vector<EditorRow> sound_rows(const EditorState&) {
    std::vector<EditorRow> rows;
    add_fields(rows, {}, SOUND_FIELDS);
    rows.push_back(info_row("Plays here as you pick it"));
    rows.push_back(ask_ai_row("the music and mood"));
    return rows;
}

std::vector<EditorRow> general_rows(const EditorState& state) {
    std::vector<EditorRow> rows;
    add_fields(rows, {}, GENERAL_FIELDS);
    // The engine is an index into ENGINE_CHOICES. A cart that can't be loaded counts as 0 and
    // shows the name of the first choice.
    rows.push_back(info_row(text::format("Art style: {}", ENGINE_CHOICES[cart_engine(state)].name)));
    return rows;
}

std::vector<EditorRow> versions_rows(const EditorState& state) {
    if (state.versions.empty()) {
        // A notice is shown only while there are no versions; as soon as the list has one, the
        // notice gives way to it.
        return {info_row(state.versions_notice.empty() ? "No cloud versions yet" : state.versions_notice)};
    }
    std::vector<EditorRow> rows;
    for (const CloudVersion& version : state.versions) {
        // The action takes the version's own number and not its place in the list, so it doesn't
        // depend on the order.
        rows.push_back({text::format("Version {} · {}", version.n, version.title),
                        {.kind = Kind::OpenVersion, .number = version.n}});
    }
    return rows;
}

// What a note is about, in a word or two: `the "Bob" entity` is Bob.
std::string short_target(std::string_view target) {
    if (target.starts_with("the ")) target.remove_prefix(4);
    // Cuts off the explanation that some targets carry: "the map (arena, props, weather)" ends up
    // as "Map" and "the story: intro, rules and what npcs say" as "Story". Without such a mark the
    // find gives npos, and the whole text stays.
    target = text::trim(target.substr(0, target.find_first_of(":(")));
    for (const std::string_view what : {" entity", " group"}) {
        // The last word has to go before the quotes are stripped, because the closing quote is at
        // the end only after that. One such word is taken off at most.
        if (!target.ends_with(what)) continue;
        target.remove_suffix(what.size());
        break;
    }
    while (target.starts_with('"')) target.remove_prefix(1);
    while (target.ends_with('"')) target.remove_suffix(1);
    std::string name(target);
    // A target of nothing but quotes leaves an empty name, which has no first letter to change.
    if (!name.empty()) name[0] = text::upper(name[0]);
    return name;
}

std::vector<EditorRow> changes_rows(const EditorState& state) {
    if (state.notes.empty()) return {info_row("No changes noted yet")};
    std::vector<EditorRow> rows;
    for (const ChangeNote& note : state.notes) {
        // Taken before the row is added, so it equals the note's position in state.notes. This
        // holds only while the notes come first and have one row each.
        const auto number = static_cast<uint32_t>(rows.size());
        rows.push_back({text::format("{}: {}", short_target(note.target), note.text),
                        {.kind = Kind::EditNote, .number = number}});
    }
    // One note gives "Send it to AI as one change", three give "Send all 3 to AI as one change".
    const std::string what = state.notes.size() == 1 ? "it" : text::format("all {}", state.notes.size());
    rows.push_back({text::format("Send {} to AI as one change", what), {.kind = Kind::SendNotes}});
    return rows;
}

// rows() uses the section's value as the index, so a new section needs its entry here.
constexpr auto SECTION_ROWS = table_by_kind<EditorSection::Changes, std::vector<EditorRow> (*)(const EditorState&)>({
    {EditorSection::Top, top_rows}, {EditorSection::Pieces, pieces_rows}, {EditorSection::Piece, piece_rows},
    {EditorSection::Map, map_rows}, {EditorSection::Story, story_rows}, {EditorSection::Sound, sound_rows},
    {EditorSection::General, general_rows}, {EditorSection::Versions, versions_rows},
    {EditorSection::Changes, changes_rows},
});

// Numbers and texts that hold one; anything else is 0.
RGB json_rgb(std::span<const JsonValue> items) {
    // The items aren't counted here: the caller has to pass at least three, as colour_or does.
    const auto channel = [&](size_t i) { return num::to_u8(json::lenient_f64(items[i]).value_or(0)); };
    return {channel(0), channel(1), channel(2)};
}

// Fewer than three items, or a value that is no list, give the fallback as a whole; channels are
// not filled in one by one. Items after the third are ignored.
RGB colour_or(const JsonValue& value, RGB fallback) {
    return value.items().size() >= 3 ? json_rgb(value.items()) : fallback;
}

} // namespace

std::vector<EditorRow> rows(const EditorState& state) {
    std::vector<EditorRow> rows = SECTION_ROWS[static_cast<size_t>(state.section)](state);
    for (EditorRow& row : rows) {
        if (row.action.kind != Kind::AskAi || row.action.name.empty()) continue;
        // The texts must be equal to the letter, which is why the requests build their targets the
        // same way each time.
        const bool noted = std::ranges::find(state.notes, row.action.name, &ChangeNote::target) != state.notes.end();
        row.label = noted ? "Edit the change noted for AI" : "Note a change for AI";
    }
    return rows;
}

// A colour field is looked up by its path and has its own default. The colour of props has no
// path, so the first prop of that kind stands for them all. Other rows have no swatch.
std::optional<RGB> row_swatch(const EditorState& state, const EditorRow& row) {
    const RowAction& action = row.action;
    if (action.kind == Kind::Field && action.field.kind == FieldKind::Kind::Colour) {
        return colour_or(json_get_path(state.cart, action.path), action.field.default_colour);
    }
    if (action.kind != Kind::PropsColour) return std::nullopt;
    const JsonValue& prop = first_prop(state.cart, action.name);
    // No prop of the kind means no swatch, whereas a prop without a colour gets PLAIN_COLOUR on
    // the next line.
    if (prop.is_null()) return std::nullopt;
    return colour_or(json::get(prop, "color"), PLAIN_COLOUR);
}

std::string piece_label(const RemixPiece& piece) {
    switch (piece.kind) {
    case RemixPiece::Kind::WholeGame: return "Hero";
    case RemixPiece::Kind::Entity: return piece.name;
    case RemixPiece::Kind::PropKind:
        // A count is added from two on: "oak_tree" with 3 becomes "oak tree x3", and with 1 just
        // "oak tree".
        return piece.number < 2 ? spaced(piece.name) : text::format("{} x{}", spaced(piece.name), piece.number);
    case RemixPiece::Kind::SceneFirst: return "Look";
    case RemixPiece::Kind::SceneSecond: return "Camera";
    case RemixPiece::Kind::Texts: return "Signs";
    case RemixPiece::Kind::Parameters: return "Settings";
    case RemixPiece::Kind::Group: return spaced(piece.name);
    }
    return {};
}

// Writes the cart out and loads it again, so the answer is the engine the loader settles on and
// not the raw text in the cart. That is work for the whole cart on each call.
uint32_t cart_engine(const EditorState& state) {
    const Result<CartRecord> record = cart::load_cart(json::write(state.cart));
    return record ? static_cast<uint32_t>(record->engine) : 0;
}

// When nothing matches, the position ends at the size of the list and json::at is asked for an
// item past the end; row_swatch tests the result for null. A prop that is found is returned by
// reference and must not be used after the cart changes.
const JsonValue& first_prop(const JsonValue& cart, std::string_view kind) {
    const JsonValue& props = json::get(cart, "props");
    size_t position = 0;
    while (position < props.items().size() && !is_prop_of_kind(props.items()[position], kind)) ++position;
    return json::at(props, position);
}

// Blanks around the kind and the case of its letters don't count, so " Tree" and "tree" are one
// kind.
bool is_prop_of_kind(const JsonValue& prop, std::string_view kind) {
    return prop.is_object() &&
           text::equal_ignoring_case(text::trim(json::get(prop, "kind").text()), text::trim(kind));
}

// --- For the tables ---

void add_fields(std::vector<EditorRow>& rows, const FieldPath& base, std::span<const FieldEntry> fields) {
    for (const FieldEntry& field : fields) {
        // The row gets its own copy of the label and a full path: the base levels, 0 with
        // "arena.shape" leads to the shape of the first level.
        rows.push_back(field_row(std::string(field.label), field_path(base, field.path), field.kind));
    }
}

EditorRow field_row(std::string label, FieldPath path, const FieldKind& kind) {
    return {std::move(label), {.kind = Kind::Field, .path = std::move(path), .field = kind}};
}

EditorRow info_row(std::string label) { return {std::move(label), {}}; }

EditorRow ask_ai_row(std::string target) { return {{}, {.kind = Kind::AskAi, .name = std::move(target)}}; }

std::string spaced(std::string_view name) { return text::replace_all(name, "_", " "); }

} // namespace editor
