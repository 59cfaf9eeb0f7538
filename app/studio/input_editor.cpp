// The buttons of the two screens on which a finished game is worked on: its editor and its share post.
#include "app/studio/actions.h"
#include "app/studio/editor/editor.h"
#include "app/studio/tones.h"
#include "app/studio/update.h"

#include <algorithm>

namespace studio {

namespace {

// --- Editor ---

// The pieces stand in a grid, four in a row; every other page is a list.
bool move_in_grid(uint32_t& cursor, uint32_t count, const StudioInput& input) {
    if (input.pressed(&HeldButtons::left)) {
        cursor = (cursor + count - 1) % count;
    } else if (input.pressed(&HeldButtons::right)) {
        cursor = (cursor + 1) % count;
    } else if (input.pressed(&HeldButtons::up)) {
        cursor -= std::min(cursor, 4U);
    } else if (input.pressed(&HeldButtons::down)) {
        cursor = std::min(cursor + 4, count - 1);
    } else {
        return false;
    }
    return true;
}

bool move_in_list(uint32_t& cursor, uint32_t count, const StudioInput& input) {
    if (input.pressed(&HeldButtons::up)) {
        cursor = (cursor + count - 1) % count;
    } else if (input.pressed(&HeldButtons::down)) {
        cursor = (cursor + 1) % count;
    } else {
        return false;
    }
    return true;
}

EditorAction step_row(EditorState& editor, std::span<const EditorRow> rows, int direction) {
    if (editor.cursor >= rows.size()) return {};
    const EditorRow& row = rows[editor.cursor];
    return editor::step_value(editor, row, direction) ? editor::after_change(editor, row) : EditorAction{};
}

EditorAction press_in_editor(EditorState& editor, const StudioInput& input) {
    const std::vector<EditorRow> rows = editor::rows(editor);
    const auto count = static_cast<uint32_t>(std::max<size_t>(rows.size(), 1));
    const bool in_grid = editor.section == EditorSection::Pieces;
    if ((in_grid ? move_in_grid : move_in_list)(editor.cursor, count, input)) {
        menu_sounds::play(input.synth, menu_sounds::MOVE_UP);
        return {};
    }
    if (!in_grid && input.pressed(&HeldButtons::right)) return step_row(editor, rows, 1);
    if (!in_grid && input.pressed(&HeldButtons::left)) return step_row(editor, rows, -1);
    if (input.pressed(&HeldButtons::a)) return editor::activate_row(editor);
    if (!in_grid && input.pressed(&HeldButtons::start)) return {.kind = EditorAction::Kind::Play};
    if (input.pressed(&HeldButtons::b)) return editor::back(editor);
    return {};
}

// --- Share post ---

PostAction saved_if(bool saved) { return saved ? PostAction::Share : PostAction::None; }

PostAction press_in_post(SharePost& post, const StudioInput& input) {
    const auto pressed = [&](auto... buttons) { return (input.pressed(buttons) || ...); };
    constexpr uint32_t ROWS = SHARE_ROWS.size();
    if (pressed(&HeldButtons::b)) return PostAction::Close;
    if (pressed(&HeldButtons::up)) post.post_row = (post.post_row + ROWS - 1) % ROWS;
    if (pressed(&HeldButtons::down)) post.post_row = (post.post_row + 1) % ROWS;
    if (pressed(&HeldButtons::left, &HeldButtons::l1)) share_post::cycle_choice(post, post.post_row, false);
    if (pressed(&HeldButtons::right, &HeldButtons::r1)) share_post::cycle_choice(post, post.post_row, true);
    if (pressed(&HeldButtons::a, &HeldButtons::start)) {
        share_card::save_png(post);
        return PostAction::Share;
    }
    if (pressed(&HeldButtons::x)) return saved_if(share_card::save_gif(post));
    if (pressed(&HeldButtons::y)) return saved_if(share_post::share_to(post, "", false));
    return PostAction::None;
}

} // namespace

StudioExit input_editor(StudioState& studio, const StudioInput& input) {
    if (!studio.editor) {
        studio.screen = StudioScreen::Creations;
        return {};
    }
    EditorAction action = press_in_editor(*studio.editor, input);
    editor::refresh_pictures(*studio.editor);
    return run_editor_action(studio, std::move(action), input.synth);
}

StudioExit input_share_post(StudioState& studio, const StudioInput& input) {
    const PostAction action = studio.sharing.post ? press_in_post(*studio.sharing.post, input) : PostAction::Close;
    share_post_action(studio, action, input.synth);
    constexpr std::array DIRECTIONS = {&HeldButtons::up, &HeldButtons::down, &HeldButtons::left, &HeldButtons::right};
    if (std::ranges::any_of(DIRECTIONS, [&](Button button) { return input.pressed(button); })) {
        menu_sounds::play(input.synth, menu_sounds::MOVE_UP);
    }
    return {};
}

} // namespace studio
