#include "app/studio/editor/editor.h"
#include "app/studio/update.h"
#include "tests/app/studio/creator_fixture.h"

namespace {

struct EditorInput : CreatorFixture {
    void open(std::string_view cart, EditorSection section) {
        studio.screen = StudioScreen::Editor;
        studio.editor = std::make_unique<EditorState>();
        studio.editor->cart = json::parse(cart).value();
        studio.editor->id = "a";
        studio.editor->section = section;
    }
    StudioExit press(Button button) {
        Buttons buttons;
        buttons.held.*button = true;
        return studio::input_editor(studio, {buttons, synth, 0.03F});
    }
    uint32_t cursor_after(uint32_t cursor, Button button) {
        studio.editor->cursor = cursor;
        press(button);
        return studio.editor->cursor;
    }
};

constexpr std::string_view GAME = R"({"title": "A", "goal": {"kind": "script"}, "script": "function update(dt) end",
                                      "entities": [{}, {}, {}, {}, {}, {}, {}, {}]})";

} // namespace

TEST_F(EditorInput, LeavesWhenNothingIsOpen) {
    press(&HeldButtons::a);
    EXPECT_EQ(studio.screen, StudioScreen::Creations);
}

TEST_F(EditorInput, MovesThroughAList) {
    open(GAME, EditorSection::Top);
    const auto last = static_cast<uint32_t>(editor::rows(*studio.editor).size() - 1);
    EXPECT_EQ(cursor_after(0, &HeldButtons::up), last);
    EXPECT_EQ(cursor_after(last, &HeldButtons::down), 0U);
    EXPECT_EQ(cursor_after(last + 9, &HeldButtons::right), last + 9); // no such row
}

TEST_F(EditorInput, MovesThroughTheGridOfPieces) {
    open(GAME, EditorSection::Pieces); // the hero and eight others
    EXPECT_EQ(cursor_after(6, &HeldButtons::down), 8U);
    EXPECT_EQ(cursor_after(2, &HeldButtons::up), 0U);
    EXPECT_EQ(cursor_after(0, &HeldButtons::left), 8U);
    EXPECT_EQ(cursor_after(8, &HeldButtons::right), 0U);
    EXPECT_EQ(press(&HeldButtons::start).kind, StudioExit::Kind::Stay);
}

TEST_F(EditorInput, ChangesAValueAndSavesIt) {
    open(GAME, EditorSection::Map);
    press(&HeldButtons::right);
    EXPECT_FALSE(json::get(studio.editor->cart, "arena").is_null());
    EXPECT_TRUE(studio.editor->unsynced);
    EXPECT_EQ(cart_count(), 1U);
    press(&HeldButtons::b);
    EXPECT_EQ(studio.editor->section, EditorSection::Top);
    EXPECT_EQ(press(&HeldButtons::start).kind, StudioExit::Kind::TestPlay);
}
