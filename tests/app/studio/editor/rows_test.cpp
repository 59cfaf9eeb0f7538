/*
 * Builds the editor's pages from small carts and checks the rows: their labels and order, and the
 * path or name their actions carry. Row lists depend on the state, chiefly its section, stage,
 * piece and notes, so tests change the state and ask for the rows again. No row is activated or
 * stepped here; what counts is where a row would write and what it would offer.
 */
#include "app/studio/editor/editor.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <limits>
#include <tuple>

using Kind = RowAction::Kind;
using Labels = std::vector<std::string>;

namespace {

EditorState editing(std::string_view cart, EditorSection section = EditorSection::Top) {
    EditorState state;
    state.cart = json::parse(cart).value();
    state.section = section;
    return state;
}

Labels labels(const std::vector<EditorRow>& rows) {
    Labels labels;
    for (const EditorRow& row : rows) labels.push_back(row.label);
    return labels;
}

// The result refers into rows, so a caller that passes a temporary list must be done with it
// within the same statement.
const EditorRow& row_called(const std::vector<EditorRow>& rows, std::string_view label) {
    const auto found = std::ranges::find(rows, label, &EditorRow::label);
    EXPECT_NE(found, rows.end()) << label;
    // A missing label is reported above and the first row stands in for it, so the list must not
    // be empty.
    return found == rows.end() ? rows.front() : *found;
}

// The piece is an index into the list that the Pieces page shows, or into the matching parts of a
// scene.
std::vector<EditorRow> piece_page(std::string_view cart, uint32_t piece) {
    EditorState state = editing(cart, EditorSection::Piece);
    state.piece = piece;
    return editor::rows(state);
}

} // namespace

TEST(EditorRows, FirstPageFollowsTheKindOfCreation) {
    // A script has to be text to make a cart a scene. The number 5 leaves it a game, while the
    // empty text below is enough, even under the key "Scene".
    EditorState game = editing(R"({"scene": {"script": 5}})");
    EXPECT_EQ(labels(editor::rows(game)), (Labels{"Test Game", "Assets", "Maps", "Story", "Sound", "General",
                                                  "Versions", "Ask AI for a change"}));
    EditorState zumlet = editing(R"({"Scene": {"script": ""}})");
    // The last row, "Changes for AI", appears only once there is a note.
    zumlet.notes = {{"", "Make it rain"}};
    EXPECT_EQ(labels(editor::rows(zumlet)), (Labels{"Play Zumlet", "Scene", "Sound", "General", "Versions",
                                                    "Ask AI for a change", "Changes for AI"}));
}

TEST(EditorRows, MapEditsTheChosenStage) {
    EditorState state = editing(R"({"levels": [{}, {}]})", EditorSection::Map);
    EXPECT_EQ(editor::rows(state).front().action.kind, Kind::PickStage);
    // Stage 0 edits the cart's own arena and stage n edits levels[n - 1], so stage 2 writes to
    // index 1. The text for the AI counts from one and calls it stage 3.
    EXPECT_EQ(row_called(editor::rows(state), "Width").action.path, (FieldPath{"arena", "half_w"}));
    state.stage = 2;
    EXPECT_EQ(row_called(editor::rows(state), "Width").action.path, (FieldPath{"levels", 1U, "arena", "half_w"}));
    EXPECT_EQ(editor::rows(state).back().action.name, "stage 3 of the game");

    // An empty list of levels leaves nothing to pick, so the page starts with the width.
    EXPECT_EQ(editor::rows(editing(R"({"levels": []})", EditorSection::Map)).front().label, "Width");
}

TEST(EditorRows, StoryListsLinesAndRules) {
    EXPECT_EQ(labels(editor::rows(editing("{}", EditorSection::Story))),
              (Labels{"Speaker", "Portrait", "Mood", "+ Add intro line", "+ Add rule", "Note a change for AI"}));
    const std::vector<EditorRow> rows =
        editor::rows(editing(R"({"intro": {"lines": ["a", "b"]}, "rules": ["c"]})", EditorSection::Story));
    // Labels count from one and paths from zero. The path of the add row ends at the list itself,
    // with no index.
    EXPECT_EQ(row_called(rows, "Intro line 2").action.path, (FieldPath{"intro", "lines", 1U}));
    EXPECT_EQ(row_called(rows, "Rule 1").action.path, (FieldPath{"rules", 0U}));
    EXPECT_EQ(row_called(rows, "+ Add intro line").action.path, (FieldPath{"intro", "lines"}));
}

TEST(EditorRows, GeneralNamesTheArtStyle) {
    EXPECT_EQ(editor::rows(editing(R"({"type": "game", "engine": "pixel_core"})", EditorSection::General)).back().label,
              "Art style: Galdrin");
    // A cart that is not even an object still gets a page, with a default style.
    EXPECT_EQ(editor::rows(editing("5", EditorSection::General)).back().label, "Art style: Dovrel");
}

TEST(EditorRows, VersionsOrWhyThereAreNone) {
    EditorState state = editing("{}", EditorSection::Versions);
    EXPECT_EQ(labels(editor::rows(state)), Labels{"No cloud versions yet"});
    state.versions_notice = "Loading..";
    EXPECT_EQ(labels(editor::rows(state)), Labels{"Loading.."});
    // The notice is still set, but versions take its place as soon as there are some.
    state.versions = {{.n = 7, .title = "Harbour"}};
    EXPECT_EQ(labels(editor::rows(state)), Labels{"Version 7 · Harbour"});
    // The action carries the version's own number, 7, and not its place in the list, which is 0.
    EXPECT_EQ(editor::rows(state)[0].action.number, 7);
}

TEST(EditorRows, NotesAreNamedAfterWhatTheyAreAbout) {
    EditorState state = editing("{}", EditorSection::Changes);
    EXPECT_EQ(labels(editor::rows(state)), Labels{"No changes noted yet"});
    // A name in quotes becomes the label. Otherwise the leading "the " goes, the text is cut at a
    // bracket or colon, and the first letter is raised, so "the map (arena, props, weather)"
    // becomes "Map". A target of just "the " leaves an empty label, which must do no harm.
    state.notes = {{"the \"Bob\" entity", "taller"}};
    EXPECT_EQ(labels(editor::rows(state)), (Labels{"Bob: taller", "Send it to AI as one change"}));
    state.notes = {{"the map (arena, props, weather)", "x"},
                   {"the story: intro, rules and what npcs say", "x"},
                   {"the player character", "x"},
                   {"the \"sails\" group", "x"},
                   {"the ", "x"}};
    EXPECT_EQ(labels(editor::rows(state)), (Labels{"Map: x", "Story: x", "Player character: x", "Sails: x", ": x",
                                                   "Send all 5 to AI as one change"}));
}

TEST(EditorRows, AskRowsTellWhetherAChangeIsNoted) {
    EditorState state = editing("{}", EditorSection::Sound);
    // Case counts when a note is matched to its row, so "The music and mood" does not belong to
    // this page and the next note does.
    state.notes = {{"The music and mood", "x"}};
    EXPECT_EQ(editor::rows(state).back().label, "Note a change for AI");
    state.notes.push_back({"the music and mood", "x"});
    EXPECT_EQ(editor::rows(state).back().label, "Edit the change noted for AI");
}

TEST(EditorRows, Swatches) {
    const EditorState state = editing(R"({
        "arena": {"base": [300, -5, " 12 "], "accent": [1, 2]},
        "player": {"palette": {"shirt": ["x", null, true]}},
        "props": [{"kind": " Tree", "color": [1, 2, 3]}, {"kind": "tree"}, {"kind": "rock"}]})");
    const auto field = [&](FieldPath path) {
        const EditorRow row{"", {.kind = Kind::Field, .path = std::move(path), .field = FieldKind::colour({9, 9, 9})}};
        return editor::row_swatch(state, row);
    };
    // Each part is held to 0 to 255, so 300 gives 255 and -5 gives 0, and the text " 12 " is read
    // as 12.
    EXPECT_EQ(field({"arena", "base"}), (RGB{255, 0, 12}));
    // Two numbers make no colour, so the row's default is shown. Three items do, even if none is a
    // number: each then counts as 0.
    EXPECT_EQ(field({"arena", "accent"}), (RGB{9, 9, 9}));
    EXPECT_EQ(field({"player", "palette", "shirt"}), (RGB{0, 0, 0}));

    const auto props = [&](std::string_view kind) { return editor::row_swatch(state, editor::props_rows(kind, 1)[0]); };
    // The colour comes from a prop of that kind that has one. Rock has none and shows a fixed
    // default, while a kind that is not on the map has no swatch at all.
    EXPECT_EQ(props("tree"), (RGB{1, 2, 3}));
    EXPECT_EQ(props("rock"), (RGB{176, 160, 136}));
    EXPECT_EQ(props("bench"), std::nullopt);
}

TEST(EditorRows, PiecesOfAGame) {
    constexpr std::string_view CART = R"({"entities": [{"name": "Bob"}, {}],
        "props": [{"kind": "street_lamp"}, {"kind": "Street_Lamp"}, {"kind": "rock"}]})";
    // The hero comes first, then the entities, then one row for each kind of prop. Kinds that
    // differ only in case are counted together, and an entity without a name is called by its
    // place.
    EXPECT_EQ(labels(editor::rows(editing(CART, EditorSection::Pieces))),
              (Labels{"Hero", "Bob", "Thing 2", "street lamp x2", "rock"}));

    EXPECT_EQ(piece_page(CART, 0).size(), 14);
    const std::vector<EditorRow> thing = piece_page(CART, 2);
    // The hero takes piece 0, so piece 2 is the entity at index 1.
    EXPECT_EQ(row_called(thing, "Name").action.path, (FieldPath{"entities", 1U, "name"}));
    EXPECT_EQ(thing.back().action.name, "the \"Thing 2\" entity");
    const std::vector<EditorRow> lamps = piece_page(CART, 3);
    EXPECT_EQ(labels(lamps), (Labels{"Colour", "Size", "2 on the map", "Note a change for AI"}));
    // The label shows a space, but the name for the AI keeps the underscore of the cart.
    EXPECT_EQ(lamps.back().action.name, "the street_lamp props");
    // Pieces 0 to 4 exist; an index past them gives an empty page.
    EXPECT_TRUE(piece_page(CART, 5).empty());
}

TEST(EditorRows, NamesOfASceneAreStepsAndNeverPaths) {
    // The literal needs its own delimiter, because the script text holds a bracket followed by a
    // quote, which would end a plain raw string.
    constexpr std::string_view CART = R"json({"scene": {"script": "group(\"left_sail\")",
        "palette": {"1": [1, 2, 3], "night_sky": [1, 2, 3]}, "materials": {"a.b": {}},
        "texts": {"4000000000": "Inn"}}})json";
    const std::vector<EditorRow> look = piece_page(CART, 0);
    // The key "1" must stay text. As a number it would be an index, and writing through it would
    // turn the palette into a list.
    EXPECT_EQ(row_called(look, "1").action.path, (FieldPath{"scene", "palette", "1"}));
    EXPECT_EQ(row_called(look, "night sky").action.path, (FieldPath{"scene", "palette", "night_sky"}));
    // A dot inside a name does not split it; parsing "a.b" as a path would give two steps.
    EXPECT_EQ(row_called(look, "a.b").action.path, (FieldPath{"scene", "materials", "a.b", "color"}));
    EXPECT_EQ(row_called(look, "Look: golden hour").action.name, "golden hour");
    // Here the step is a real index, since the origin is a list of x and y.
    EXPECT_EQ(row_called(piece_page(CART, 1), "Move up/down").action.path,
              (FieldPath{"scene", "camera", "origin", 1U}));
    // 4000000000 still fits in 32 bits, so a path parser would take it for an index.
    EXPECT_EQ(row_called(piece_page(CART, 2), "Sign \"4000000000\"").action.path,
              (FieldPath{"scene", "texts", "4000000000"}));
    EXPECT_EQ(piece_page(CART, 3)[0].action.name, "the \"left_sail\" group");
}

TEST(EditorRows, LongListsOfASceneAreCut) {
    JsonObject many;
    // With 30 entries, each list is longer than the limits checked below.
    for (int i = 0; i < 30; ++i) many.push_back({"x" + std::to_string(i), JsonArray{1, 2, 3}});
    const JsonValue cart = JsonObject{{"scene", JsonObject{{"palette", many}, {"materials", many}, {"texts", many},
                                                           {"params", many}}}};
    const auto count = [&](RemixPiece::Kind kind) { return editor::scene_piece_rows(cart, {kind, 0, {}}).size(); };
    EXPECT_EQ(count(RemixPiece::Kind::SceneFirst), 5 + 2 + 16 + 24 + 1);
    EXPECT_EQ(count(RemixPiece::Kind::Texts), 12 + 1);
    EXPECT_EQ(count(RemixPiece::Kind::Parameters), 12);
}

TEST(EditorRows, ParametersBringTheirRange) {
    constexpr float LARGEST = std::numeric_limits<float>::max();
    struct Case {
        std::string_view parameter;
        float min, max, step, value;
    };
    // With a range the step is a twentieth of it: 2 to 4 gives 0.1 and 3 to 10 gives 0.35. It is
    // 0.01 where the range is empty, reversed or too wide for a float, as 6e38 is, and 1 for whole
    // numbers. Reversed limits are swapped, yet the missing value still comes from "min" as
    // written, 8. Limits that are no finite number fall back to 0 and 10.
    for (const Case& c : std::vector<Case>{
             {R"({"min": 2, "max": 4})", 2, 4, 0.1F, 2},
             {R"({"min": " 3 ", "max": "abc", "value": "5"})", 3, 10, 0.35F, 5},
             {R"({"min": 5, "max": 5})", 5, 5, 0.01F, 5},
             {R"({"min": 8, "max": 2})", 2, 8, 0.01F, 8},
             {R"({"int": "yes"})", 0, 10, 1, 0},
             {R"({"min": "nan", "max": 1e999})", 0, 10, 0.5F, 0},
             {R"({"min": -3e38, "max": 3e38})", -3e38F, 3e38F, 0.01F, -3e38F},
             {R"([])", 0, 10, 0.5F, 0},
             {R"("nan")", 0, 10, 0.5F, 0},
             {R"(30)", -LARGEST, LARGEST, 0.5F, 30}}) {
        const std::string cart = R"({"scene": {"params": {"speed": )" + std::string(c.parameter) + "}}}";
        const std::vector<EditorRow> rows =
            editor::scene_piece_rows(json::parse(cart).value(), {RemixPiece::Kind::Parameters, 0, {}});
        // ASSERT stops the test here, because rows[0] is read next.
        ASSERT_EQ(rows.size(), 1);
        EXPECT_EQ(rows[0].label, "speed");
        const FieldKind& field = rows[0].action.field;
        EXPECT_EQ(std::tie(field.min, field.max, field.step, field.default_number),
                  std::tie(c.min, c.max, c.step, c.value))
            << c.parameter;
        FieldPath path = {"scene", "params", "speed"};
        // A bare number is itself the value, so its path ends at the parameter. The other forms,
        // even the list and the text, are written through a "value" key.
        if (c.parameter != "30") path.emplace_back("value");
        EXPECT_EQ(rows[0].action.path, path);
    }
}
