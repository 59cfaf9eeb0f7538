/*
 * Each test parses a short cart into an EditorState, makes editor calls on it and mostly compares
 * the cart written back as exact text, so key order, key spelling and number form are checked too.
 * Rows are either built by hand and given to step_value, or found by label on the page that
 * state.section selects, so the section must be set before activate. Typing takes two calls:
 * activating a row picks the place to write, and commit_text then writes there.
 */
#include "app/studio/editor/editor.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

using Kind = RowAction::Kind;

JsonValue parse(std::string_view text) { return json::parse(text).value(); }

// The label stays empty because these rows go straight to step_value and are never looked up by
// label.
EditorRow field_row(std::string_view path, const FieldKind& kind) {
    return {"", {.kind = Kind::Field, .path = editor::parse_field_path(path), .field = kind}};
}

EditorState editor_of(std::string_view cart) {
    EditorState state;
    state.cart = parse(cart);
    return state;
}

// Activates the row with this label; it must exist.
EditorAction activate(EditorState& state, std::string_view label) {
    const std::vector<EditorRow> rows = editor::rows(state);
    const auto row = std::ranges::find(rows, label, &EditorRow::label);
    // EXPECT_NE does not stop the test. With a missing label the cursor becomes rows.size(), one
    // past the last row, and activate_row answers that with None.
    EXPECT_NE(row, rows.end()) << label;
    // activate_row takes only the state, so the row has to be chosen through the cursor, an index
    // into the rows of the current section.
    state.cursor = static_cast<uint32_t>(row - rows.begin());
    return editor::activate_row(state);
}

} // namespace

// --- Paths ---

TEST(JsonPath, ReadsDottedTexts) {
    using editor::parse_field_path;
    EXPECT_EQ(parse_field_path("intro.lines.3"), (FieldPath{"intro", "lines", 3U}));
    // Empty steps between, before or after dots are dropped.
    EXPECT_EQ(parse_field_path(".a..b."), (FieldPath{"a", "b"}));
    // A plus sign and leading zeros still give a number, so "+2" is 2 and "07" is 7. A minus sign,
    // even in "-0", or a lone plus keeps the step as text.
    EXPECT_EQ(parse_field_path("+2.07.-2.-0.+"), (FieldPath{2U, 7U, "-2", "-0", "+"}));
    // Indexes are 32 bits wide: 4294967295 is the largest, and one more stays text. Square
    // brackets have no meaning in a path.
    EXPECT_EQ(parse_field_path("4294967295.4294967296.lines[2]"), (FieldPath{4294967295U, "4294967296", "lines[2]"}));
    EXPECT_EQ(parse_field_path(""), FieldPath());
}

// A value of the wrong type on the way is replaced, so 5 becomes an object and {"0":1} becomes an
// array, losing its entry. Index 3 in a list of one item first fills places 1 and 2 with null.
// Keys match by exact case here, and an empty path replaces the whole value.
TEST(JsonPath, WritingMakesWhatIsMissing) {
    const struct {
        const char *before, *path, *after;
    } cases[] = {
        {"5", "a.b", R"({"a":{"b":true}})"},
        {R"({"items":["x"]})", "items.3", R"({"items":["x",null,null,true]})"},
        {R"({"items":{"0":1}})", "items.0", R"({"items":[true]})"},
        {R"({"title":1})", "Title", R"({"title":1,"Title":true})"},
        {"[1]", "", "true"},
    };
    for (const auto& [before, path, after] : cases) {
        JsonValue value = parse(before);
        editor::json_set_path(value, editor::parse_field_path(path), true);
        EXPECT_EQ(json::write(value), after) << path;
    }
}

// Removing "k" takes both entries of that name but leaves "K". Removing index 1 of [1,2,3] closes
// the gap to [1,3]. An index past the end, a missing parent and an empty path change nothing.
TEST(JsonPath, RemovesOnlyWhatIsThere) {
    const struct {
        const char *path, *after;
    } cases[] = {
        {"k", R"({"a":[1,2,3],"K":0})"},
        {"a.1", R"({"k":1,"a":[1,3],"K":0,"k":2})"},
        {"a.5", R"({"k":1,"a":[1,2,3],"K":0,"k":2})"},
        {"b.k", R"({"k":1,"a":[1,2,3],"K":0,"k":2})"},
        {"", R"({"k":1,"a":[1,2,3],"K":0,"k":2})"},
    };
    for (const auto& [path, after] : cases) {
        JsonValue value = parse(R"({"k":1,"a":[1,2,3],"K":0,"k":2})");
        editor::json_remove_path(value, editor::parse_field_path(path));
        EXPECT_EQ(json::write(value), after) << path;
    }
}

// --- Steps ---

TEST(EditorSteps, GoFromValueToValue) {
    static constexpr std::string_view TIMES[] = {"day", "sunset", "night"};
    // Choices form a ring, so one step after "night" is "day". An unknown text such as "noon"
    // lands on the default itself, while a value that is no text counts as the default and is then
    // stepped, which takes 7 to "sunset".
    const FieldKind time = FieldKind::choice(TIMES, "day");
    // The arguments are minimum, maximum, step and default. So 39 stops at 40, the text " 7 " is
    // read as a number and goes down to the even 6 rather than 5, {} gives 16 + 2 = 18, and "nan"
    // lands on 16 unstepped.
    const FieldKind amount = FieldKind::number(0, 40, 2, 16);
    // A colour outside the ring goes to the first entry on a step forward and to the last on a
    // step back. Null counts as the default, so its step starts from {150, 78, 60}.
    const FieldKind colour = FieldKind::colour({150, 78, 60});
    const struct {
        const char* before;
        FieldKind kind;
        int direction;
        const char* after;
    } cases[] = {
        {R"("night")", time, 1, R"("day")"},
        {R"("night")", time, -1, R"("sunset")"},
        {R"("noon")", time, -1, R"("day")"},
        {"7", time, 1, R"("sunset")"},
        {"39", amount, 1, "40"},
        {R"(" 7 ")", amount, -1, "6"},
        {"{}", amount, 1, "18"},
        {R"("nan")", amount, 1, "16"},
        {"0.5", FieldKind::number(0, 1, 0.1F, 0), 1, "0.6000000238418579"},
        {"[230,221,171]", colour, 1, "[232,220,170]"},
        {"[230,221,171]", colour, -1, "[70,62,54]"},
        {"[70,62,54]", colour, 1, "[232,220,170]"},
        {"null", colour, 1, "[132,84,70]"},
    };
    for (const auto& [before, kind, direction, after] : cases) {
        // The cart spells the key "Value" and the row says "value": step_value must find it in any
        // case and keep the spelling, unlike json_set_path, which would add a second key.
        EditorState state = editor_of(std::string(R"({"Value":)") + before + "}");
        EXPECT_TRUE(editor::step_value(state, field_row("value", kind), direction));
        EXPECT_EQ(json::write(state.cart), std::string(R"({"Value":)") + after + "}") << before;
    }
    EditorState state = editor_of("{}");
    // Free text has no next value, so there is nothing to step.
    EXPECT_FALSE(editor::step_value(state, field_row("title", FieldKind::text()), 1));
}

// A scene ignores an origin with a single number.
TEST(EditorSteps, MovingTheCameraWritesAWholeOrigin) {
    EditorState state = editor_of(R"({"scene":{}})");
    // With no camera in the cart, x starts from the default 180 and moves one step of 4 to 184.
    // The row names only origin.0, yet y is filled in as 140.
    editor::step_value(state, field_row("scene.camera.origin.0", FieldKind::number(0, 360, 4, 180)), 1);
    EXPECT_EQ(json::write(state.cart), R"({"scene":{"camera":{"origin":[184,140]}}})");
}

TEST(EditorSteps, PropsOfAKindChangeTogether) {
    EditorState state =
        editor_of(R"({"props":[{"kind":" Tree","w":2,"H":"1.5"},{"kind":"rock","w":2},{"kind":"tree"}]})");
    // The name matches " Tree" and "tree" alike, without regard to spaces or case. A step up
    // multiplies by 1.1: 2 becomes 2.2, the text "1.5" becomes the number 1.65, and a missing w
    // counts as 1.
    const EditorRow size = {"", {.kind = Kind::PropsSize, .name = "tree"}};
    EXPECT_TRUE(editor::step_value(state, size, 1));
    EXPECT_EQ(json::write(state.cart), R"({"props":[{"kind":" Tree","w":2.2,"H":1.65},{"kind":"rock","w":2},)"
                                       R"({"kind":"tree","w":1.1}]})");
    EXPECT_TRUE(editor::step_value(state, size, -1));
    // Stepping down must undo stepping up exactly. Taking a tenth off 2.2 would leave 1.98.
    EXPECT_EQ(json::get(json::get(state.cart, "props").items()[0], "w").number(), 2);

    EXPECT_TRUE(editor::step_value(state, {"", {.kind = Kind::PropsColour, .name = "tree"}}, 1));
    EXPECT_EQ(json::write(json::get(json::get(state.cart, "props").items()[2], "color")), "[224,218,206]");
    EXPECT_TRUE(json::get(json::get(state.cart, "props").items()[1], "color").is_null());
}

TEST(EditorSteps, PickTheStageInARing) {
    EditorState state = editor_of(R"({"levels":[{},{}]})");
    const EditorRow row = {"", {.kind = Kind::PickStage}};
    // Two levels make three stages, because stage 0 is the game's own map. The step returns false
    // although state.stage moves.
    for (const uint32_t stage : {1U, 2U, 0U}) {
        EXPECT_FALSE(editor::step_value(state, row, 1));
        EXPECT_EQ(state.stage, stage);
    }
    editor::step_value(state, row, -1);
    EXPECT_EQ(state.stage, 2U);
}

// --- Rows ---

TEST(EditorRows, OpenPagesAndTheKeyboard) {
    EditorState state = editor_of(R"({"intro":{"lines":["Hi"]},"entities":[{"name":"Bob"}]})");
    EXPECT_EQ(activate(state, "Versions").kind, EditorAction::Kind::ListVersions);
    EXPECT_EQ(state.section, EditorSection::Versions);

    state.section = EditorSection::Pieces;
    EXPECT_EQ(activate(state, "Bob").kind, EditorAction::Kind::None);
    EXPECT_EQ(state.section, EditorSection::Piece);
    // Piece 0 is the hero, so the first entity is piece 1.
    EXPECT_EQ(state.piece, 1U);
    // activate left the cursor on Bob's row, the second one; opening a page must bring it back to
    // the top.
    EXPECT_EQ(state.cursor, 0U);

    state.section = EditorSection::Story;
    EXPECT_EQ(activate(state, "Intro line 1").text, "Hi");
    EXPECT_EQ(activate(state, "+ Add intro line").kind, EditorAction::Kind::TypeText);
    EXPECT_TRUE(editor::commit_text(state, " Bye "));
    EXPECT_EQ(json::write(json::get(state.cart, "intro")), R"({"lines":["Hi","Bye"]})");
    EXPECT_FALSE(editor::commit_text(state, "again")); // the keyboard has no place to write to

    activate(state, "Intro line 1");
    // A blank text removes a line from the list, whereas a blank speaker is kept as an empty
    // string.
    EXPECT_TRUE(editor::commit_text(state, "  "));
    activate(state, "Speaker");
    EXPECT_TRUE(editor::commit_text(state, ""));
    EXPECT_EQ(json::write(json::get(state.cart, "intro")), R"({"lines":["Bye"],"speaker":""})");

    state.cursor = 99;
    EXPECT_EQ(editor::activate_row(state).kind, EditorAction::Kind::None);
}

TEST(EditorRows, MusicIsHeardWhenItChanges) {
    EditorState state = editor_of(R"({"music":"off"})");
    state.section = EditorSection::Sound;
    const EditorAction action = activate(state, "Music");
    EXPECT_EQ(action.kind, EditorAction::Kind::MusicChanged);
    EXPECT_EQ(action.text, "pastoral");
    state.cart = parse(R"({"music":3})");
    // The section is still Sound, so row 0 can be taken from its page. A music value that is no
    // text is reported as "pastoral".
    EXPECT_EQ(editor::after_change(state, editor::rows(state)[0]).text, "pastoral");
}

// --- Notes for the AI ---

TEST(EditorNotes, OneForEachTarget) {
    EditorState state;
    // AskAi sets the target and commit_text stores the typed text as its note. The result is false
    // because the text goes to the notes and not into the cart.
    const auto note = [&](std::string_view target, std::string_view typed) {
        editor::activate_note_row(state, {.kind = Kind::AskAi, .name = std::string(target)});
        EXPECT_FALSE(editor::commit_text(state, typed));
        return state.editor_notice;
    };
    EXPECT_EQ(note("the hero", "make it blue"), "Noted · note more parts, then Editor > Changes for AI");
    // The same target again replaces its note, trimmed, so the notice still speaks of a single
    // one.
    EXPECT_EQ(note("the hero", " make it red "), "Noted · note more parts, then Editor > Changes for AI");
    EXPECT_EQ(editor::compose_change_request(state.notes), "Only change the hero: make it red");
    // Targets are compared by exact case, so "The hero" gets a note of its own. With two notes the
    // request turns from one sentence into a numbered list.
    EXPECT_EQ(note("The hero", "add a hat"), "Noted · 2 changes waiting in Editor > Changes for AI");
    EXPECT_EQ(editor::activate_note_row(state, {.kind = Kind::SendNotes}).text,
              "Make all of these changes together, and change nothing else:\n1. the hero: make it red\n"
              "2. The hero: add a hat");
    // The number counts from zero: 1 is the second note and 2 is already past the end.
    EXPECT_EQ(editor::activate_note_row(state, {.kind = Kind::EditNote, .number = 1}).text, "add a hat");
    EXPECT_EQ(editor::activate_note_row(state, {.kind = Kind::EditNote, .number = 2}).kind, EditorAction::Kind::None);

    state.section = EditorSection::Changes;
    // Two notes and the send row make three rows, so 2 is the last. Removing a note leaves two
    // rows, and the cursor must move back to 1.
    state.cursor = 2;
    EXPECT_EQ(note("the hero", " "), "Note removed · 1 waiting");
    EXPECT_EQ(state.cursor, 1U);
    EXPECT_EQ(note("The hero", ""), "Note removed");
    // Without a target name the request is for a change as a whole, not a note on one part.
    EXPECT_EQ(editor::activate_note_row(state, {.kind = Kind::AskAi}).kind, EditorAction::Kind::AskChange);
}

// --- Looks and cameras ---

TEST(EditorLook, MoodsStartFromTheSceneItself) {
    const std::string_view cart = R"({"scene":{"script":"","Paper":[100,100,100],"palette":{"wall":[100,100,100],)"
                                  R"("lamp":[100,100,100],"odd":"x"},"materials":{"brick":{"Color":[100,100,100],)"
                                  R"("alt":[1,2]},"pane":{"pattern":"glow","color":[100,100,100]},"none":3}}})";
    EditorState state = editor_of(cart);
    ASSERT_TRUE(editor::apply_look(state, "night"));
    // This reference points into state.cart, so it is read only until the next apply_look.
    const JsonValue& scene = json::get(state.cart, "scene");
    // Equal greys part ways at night: the wall goes dark while the lamp, like the material with
    // the glow pattern, stays light. Entries that are not three numbers are left alone.
    EXPECT_EQ(json::write(json::get(scene, "palette")), R"({"wall":[38,42,62],"lamp":[108,100,86],"odd":"x"})");
    EXPECT_EQ(json::write(json::get(scene, "materials")),
              R"({"brick":{"Color":[38,42,62],"alt":[1,2]},"pane":{"pattern":"glow","color":[108,100,86]},"none":3})");
    EXPECT_EQ(json::write(json::get(scene, "paper")), json::write(json::get(scene, "paper_bottom")));

    EditorState dusk = editor_of(cart);
    editor::apply_look(dusk, "dusk");
    editor::apply_look(state, "dusk");
    // Dusk chosen after night equals dusk chosen at once, so a look has to start from the original
    // colours and not from the previous look.
    EXPECT_EQ(json::write(state.cart), json::write(dusk.cart));
    editor::apply_look(state, "original");
    // The original look must also take away whatever the moods added, since the whole text has to
    // match.
    EXPECT_EQ(json::write(state.cart), cart);

    EditorState bare = editor_of(R"({"scene":{"paper":[1,2,3]}})");
    EXPECT_FALSE(editor::apply_look(bare, "night"));
}

TEST(EditorCamera, StaysWarpedOnlyWhenTheSceneBakes) {
    EditorState state = editor_of(R"({"scene":{"script":"this is no script (","Camera":{"Scale":10}}})");
    // Close multiplies the scale by 1.25 and keeps the old 10 in flat_scale, from which the next
    // camera starts. That is why warp below shows 10 again and not 12.5.
    EXPECT_TRUE(editor::apply_camera(state, "close"));
    EXPECT_EQ(json::write(json::get(json::get(state.cart, "scene"), "camera")),
              R"({"Scale":12.5,"flat_scale":10,"perspective_f":0})");
    // This script cannot run, so the camera is still applied but perspective_f stays 0.
    EXPECT_TRUE(editor::apply_camera(state, "warp"));
    EXPECT_EQ(json::write(json::get(json::get(state.cart, "scene"), "camera")),
              R"({"Scale":10,"flat_scale":10,"perspective_f":0})");
    // Still only the script and "Camera": the changes went into the existing key and no second
    // "camera" was added.
    EXPECT_EQ(json::get(state.cart, "scene").entries().size(), 2U);

    state.cart = parse(R"({"scene":{"script":"function draw() end"}})");
    EXPECT_TRUE(editor::apply_camera(state, "warp"));
    EXPECT_EQ(json::get(json::get(json::get(state.cart, "scene"), "camera"), "perspective_f").number(), 42);
    EXPECT_FALSE(editor::apply_camera(state, "sideways"));
}

// --- Pictures ---

TEST(EditorPictures, AverageTheFrame) {
    Canvas frame(0);
    frame.at(0, 0) = colour::rgb(255, 9, 0);
    frame.at(359, 279) = colour::rgb(1, 2, 3);
    // At full size each cell holds one pixel, so the corners come back unchanged.
    const std::vector<uint32_t> same = editor::downscale(frame, FRAME_WIDTH, FRAME_HEIGHT);
    EXPECT_EQ(same.front(), colour::pixel(255, 9, 0));
    EXPECT_EQ(same.back(), colour::pixel(1, 2, 3));
    const std::vector<uint32_t> small = editor::downscale(frame, 144, 112); // its first cell is 2 x 2
    EXPECT_EQ(small.size(), 144U * 112U);
    // One coloured pixel among four is divided by 4 and rounded down: 255 gives 63 and 9 gives 2.
    EXPECT_EQ(small.front(), colour::pixel(63, 2, 0));
}

TEST(EditorPictures, ShowPiecesOnTheirOwn) {
    const JsonValue cart = parse(R"({"title":"T","props":[{"kind":"Tree","x":5,"y":3}]})");
    const auto preview = [&](const RemixPiece& piece) { return editor::piece_preview(cart, 0, piece, 72, 56); };
    // The cart has no rock, so this picture shows only the background and serves as the measure
    // for the tree below.
    const std::vector<uint32_t> blank = preview({RemixPiece::Kind::PropKind, 1, "rock"});
    EXPECT_EQ(blank, std::vector<uint32_t>(72 * 56, 0xFFE8F3F8));
    EXPECT_NE(preview({RemixPiece::Kind::PropKind, 1, "tree"}), blank);
}
