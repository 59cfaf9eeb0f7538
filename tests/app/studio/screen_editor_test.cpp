#include "app/studio/actions.h"
#include "app/studio/editor/editor.h"
#include "app/studio/screens.h"
#include "app/studio/state.h"
#include "engine/base/text.h"
#include "engine/ui/colours.h"

#include <gtest/gtest.h>

namespace {

using Section = EditorSection;

struct EditorScreen : testing::Test {
    ui::ThemeScope theme;
    StudioState studio{"/nowhere", "/nowhere", "/nowhere"};
    EditorState& state = *(studio.editor = std::make_unique<EditorState>());

    void open(Section section, std::string_view cart, uint32_t cursor = 0) {
        state.cart = json::parse(cart).value();
        state.section = section;
        state.cursor = cursor;
    }
    Canvas drawn() const {
        Canvas canvas;
        editor::draw_editor(studio, canvas);
        return canvas;
    }
    Canvas drawn(Section section, std::string_view cart) {
        open(section, cart);
        return drawn();
    }
};

// Has two pieces more than groups.
std::string scene_of(int groups) {
    std::string script;
    for (int i = 0; i < groups; ++i) text::append(script, "group(\"{}\")", i);
    JsonValue cart = json::parse(R"({"scene":{}})").value();
    editor::edit_value(cart, {"scene", "script"}, script);
    return json::write(cart);
}

constexpr std::string_view ZUMLET = R"({"scene":{"script":"x"}})";

} // namespace

TEST_F(EditorScreen, TitleNamesTheSection) {
    open(Section::Top, R"({"Title":"My little game of frogs"})");
    EXPECT_EQ(editor::screen_title(studio), "EDITOR · MY LITTLE GAME O..");
    open(Section::Changes, R"({"title":5})");
    EXPECT_EQ(editor::screen_title(studio), "UNTITLED · CHANGES FOR AI");
    open(Section::Piece, R"({"title":"A"})");
    EXPECT_EQ(editor::screen_title(studio), "A · HERO");
    state.piece = 9;
    EXPECT_EQ(editor::screen_title(studio), "A · ");
    studio.editor.reset();
    EXPECT_EQ(editor::screen_title(studio), "");
}

// --- Values ---

TEST_F(EditorScreen, ValuesAreShownAsTheyCount) {
    const struct {
        Section section;
        const char *cart, *same, *other;
    } cases[] = {
        {Section::General, R"({"player":{"lives":2.6}})", R"({"player":{"lives":" 3 "}})",
         R"({"player":{"lives":2.4}})"},
        {Section::General, R"({"player":{"lives":99}})", R"({"player":{"lives":9}})", R"({"player":{"lives":8}})"},
        {Section::General, R"({"player":{"lives":"nan"}})", "{}", R"({"player":{"lives":4}})"},
        {Section::Map, R"({"weather":{"amount":0.5001}})", "{}", R"({"weather":{"amount":0.55}})"},
        {Section::Map, R"({"arena":{"ground":7}})", R"({"arena":{"Ground":"grass"}})", R"({"arena":{"ground":"sand"}})"},
        {Section::General, R"({"title":7})", "{}", R"({"title":"7"})"},
    };
    for (const auto& [section, cart, same, other] : cases) {
        const Canvas canvas = drawn(section, cart);
        EXPECT_TRUE(canvas == drawn(section, same)) << cart;
        EXPECT_FALSE(canvas == drawn(section, other)) << cart;
    }
}

TEST_F(EditorScreen, AgesAreWholeUnits) {
    open(Section::Versions, "{}");
    const auto aged = [&](uint64_t seconds) {
        state.versions = {{1, "A", seconds}};
        return drawn();
    };
    constexpr uint64_t STEPS[] = {0, 60, 120, 3600, 7200, 86400, 172800};
    for (size_t i = 1; i < std::size(STEPS); ++i) {
        EXPECT_FALSE(aged(STEPS[i] - 1) == aged(STEPS[i])) << STEPS[i];
    }
    EXPECT_TRUE(aged(0) == aged(59));
    EXPECT_TRUE(aged(7200) == aged(10799));
}

TEST_F(EditorScreen, StatusTellsWhereTheCreationIsSaved) {
    open(Section::Sound, "{}");
    state.id = "c1";
    const Canvas local = drawn();
    state.unsynced = true;
    EXPECT_TRUE(drawn() == local); // without an account there is no cloud
    studio.drafts.upload.emplace().id = "another";
    EXPECT_TRUE(drawn() == local);
    studio.drafts.upload->id = "c1";
    const Canvas uploading = drawn();
    EXPECT_FALSE(uploading == local);
    studio.identity.user_id = "u1";
    EXPECT_TRUE(drawn() == uploading);
    studio.drafts.upload.reset();
    const Canvas waiting = drawn();
    state.unsynced = false;
    EXPECT_FALSE(drawn() == waiting);
}

// --- Places ---

TEST_F(EditorScreen, PointerFindsRows) {
    const struct {
        Section section;
        uint32_t cursor;
        int x, y;
        std::optional<uint32_t> row;
    } cases[] = {
        // 8 rows
        {Section::Top, 0, 22, 37, std::nullopt},
        {Section::Top, 0, 22, 38, 0},
        {Section::Top, 0, 183, 56, 1},
        {Section::Top, 0, 184, 56, std::nullopt},
        {Section::Top, 0, 21, 56, std::nullopt},
        {Section::Top, 0, 30, 38 + 18 * 8, std::nullopt},
        // 12 rows, of which 10 are shown
        {Section::Map, 10, 337, 38, 1},
        {Section::Map, 10, 30, 38 + 18 * 10 - 1, 10},
        {Section::Map, 0, 30, 38 + 18 * 10, std::nullopt},
        // 14 pieces
        {Section::Pieces, 0, 110, 120, 5},
        {Section::Pieces, 9, 110, 120, 5},
        {Section::Pieces, 12, 110, 120, 9},
        {Section::Pieces, 0, 110, 249, 9},
        {Section::Pieces, 0, 110, 250, std::nullopt}, // the hints, not the line that is scrolled away
        {Section::Pieces, 12, 23, 120, std::nullopt},
        {Section::Pieces, 12, 344, 120, std::nullopt},
        {Section::Pieces, 12, 110, 39, std::nullopt},
        {Section::Pieces, 12, 110, 185, 13},
        {Section::Pieces, 12, 190, 185, std::nullopt},
    };
    for (const auto& [section, cursor, x, y, row] : cases) {
        open(section, section == Section::Pieces ? scene_of(12) : "{}", cursor);
        EXPECT_EQ(editor::hit_test(state, x, y), row) << x << " " << y << " from " << cursor;
    }
}

TEST_F(EditorScreen, FirstTapOnAValueOnlySelectsIt) {
    using Kind = EditorAction::Kind;
    open(Section::Map, "{}");
    EXPECT_EQ(editor::tap(state, 1).kind, Kind::None);
    EXPECT_EQ(json::write(state.cart), "{}");
    EXPECT_EQ(editor::tap(state, 1).kind, Kind::Changed);
    EXPECT_EQ(json::write(state.cart), R"({"arena":{"half_h":7.5}})");

    open(Section::Top, "{}", 3);
    EXPECT_EQ(editor::tap(state, 0).kind, Kind::Play);
    open(Section::Pieces, scene_of(3));
    editor::tap(state, 2);
    EXPECT_EQ(state.section, Section::Piece);
    EXPECT_EQ(state.piece, 2);
}

TEST_F(EditorScreen, BackLeadsToTheRowThatOpenedTheSection) {
    const struct {
        Section section;
        uint32_t game, zumlet;
    } cases[] = {{Section::Sound, 4, 2}, {Section::Versions, 6, 4}, {Section::Changes, 8, 6}};
    state.notes = {{"the map", "x"}};
    for (const auto& [section, game, zumlet] : cases) {
        open(section, "{}");
        EXPECT_EQ(editor::back(state).kind, EditorAction::Kind::None);
        EXPECT_EQ(state.section, Section::Top);
        EXPECT_EQ(state.cursor, game);
        open(section, ZUMLET);
        editor::back(state);
        EXPECT_EQ(state.cursor, zumlet);
    }
    state.notes.clear();
    open(Section::Changes, "{}");
    editor::back(state);
    EXPECT_EQ(state.cursor, 7); // the last row: without notes there is none for them
    EXPECT_EQ(editor::back(state).kind, EditorAction::Kind::Leave);

    open(Section::Piece, scene_of(3));
    state.piece = 2;
    editor::back(state);
    EXPECT_EQ(state.section, Section::Pieces);
    EXPECT_EQ(state.cursor, 2);
}
