// The on-screen keyboard under the buttons.
#include "app/studio/keyboard.h"
#include "app/studio/tones.h"
#include "app/studio/update.h"

namespace studio {
namespace {

constexpr uint32_t WIDE_ROW = KEY_ROWS.size();

// Each wide key stands below half of the others.
void move_to_row(KeyboardState& keyboard, uint32_t row) {
    const bool was_wide = keyboard.row == WIDE_ROW;
    const bool is_wide = row == WIDE_ROW;
    keyboard.row = row;
    if (is_wide && !was_wide) keyboard.col = keyboard.col >= 5 ? 1 : 0;
    if (was_wide && !is_wide) keyboard.col = 5 * keyboard.col + 2;
}

void move_key_cursor(KeyboardState& keyboard, const StudioInput& input) {
    constexpr uint32_t ROWS = WIDE_ROW + 1;
    const uint32_t columns = keyboard.row == WIDE_ROW ? 2 : 10;
    if (input.pressed(&HeldButtons::up)) {
        move_to_row(keyboard, (keyboard.row + ROWS - 1) % ROWS);
    } else if (input.pressed(&HeldButtons::down)) {
        move_to_row(keyboard, (keyboard.row + 1) % ROWS);
    } else if (input.pressed(&HeldButtons::left)) {
        keyboard.col = (keyboard.col + columns - 1) % columns;
    } else if (input.pressed(&HeldButtons::right)) {
        keyboard.col = (keyboard.col + 1) % columns;
    }
}

// One character for each press, and more while the button stays down.
void erase(StudioState& studio, const StudioInput& input) {
    constexpr float REPEAT_DELAY = 0.42F; // seconds
    constexpr float REPEAT_PERIOD = 0.055F;
    if (input.pressed(&HeldButtons::b) || input.pressed(&HeldButtons::r1)) {
        keyboard_backspace(studio);
        studio.keyboard.erase_timer = 0;
    } else if (input.buttons.held.b || input.buttons.held.r1) {
        studio.keyboard.erase_timer += input.dt;
        while (studio.keyboard.erase_timer > REPEAT_DELAY) {
            keyboard_backspace(studio);
            studio.keyboard.erase_timer -= REPEAT_PERIOD;
        }
    } else {
        studio.keyboard.erase_timer = 0;
    }
}

void move_caret(StudioState& studio, const StudioInput& input) {
    if (input.pressed(&HeldButtons::l2) && idea_cursor(studio) > 0) studio.keyboard.caret = idea_cursor(studio) - 1;
    if (input.pressed(&HeldButtons::r2)) studio.keyboard.caret = idea_cursor(studio) + 1;
}

// All keys but Done.
void press_key(StudioState& studio, TextField field, Synth& synth) {
    if (const std::optional<char32_t> key = key_under_cursor(studio.keyboard)) {
        keyboard_type(studio, *key);
        menu_sounds::play(synth, KEY_TONE);
    } else if (field == TextField::Idea) {
        keyboard_example(studio, field);
    } else {
        clear_text_field(studio, field);
    }
}

// Where creations are made there are real keys.
void input_beside_real_keys(StudioState& studio, TextField field, const StudioInput& input) {
    if (input.pressed(&HeldButtons::start)) {
        commit_keyboard(studio, field, input.synth);
    } else if (input.pressed(&HeldButtons::b)) {
        cancel_keyboard(studio, field);
    } else if (input.pressed(&HeldButtons::select)) {
        keyboard_example(studio, field);
    }
}

void input_keys(StudioState& studio, TextField field, const StudioInput& input) {
    move_key_cursor(studio.keyboard, input);
    if (input.pressed(&HeldButtons::b) && field_text(studio, field).empty()) return cancel_keyboard(studio, field);
    erase(studio, input);
    if (input.pressed(&HeldButtons::x)) keyboard_type(studio, U' ');
    if (input.pressed(&HeldButtons::y) || input.pressed(&HeldButtons::l1)) {
        studio.keyboard.shift = !studio.keyboard.shift;
        menu_sounds::play(input.synth, menu_sounds::MOVE_UP);
    }
    if (field == TextField::Idea) move_caret(studio, input);

    const bool on_done = studio.keyboard.row == WIDE_ROW && studio.keyboard.col == 1;
    if (input.pressed(&HeldButtons::a)) {
        if (on_done) return commit_keyboard(studio, field, input.synth);
        press_key(studio, field, input.synth);
    }
    if (input.pressed(&HeldButtons::select)) keyboard_example(studio, field);
    if (input.pressed(&HeldButtons::start)) commit_keyboard(studio, field, input.synth);
}

} // namespace

StudioExit input_keyboard(StudioState& studio, const StudioInput& input) {
    const std::optional<TextField> field = keyboard_field(studio.screen);
    if (!field) return {};
    if (studio.creation_enabled()) {
        input_beside_real_keys(studio, *field, input);
    } else {
        input_keys(studio, *field, input);
    }
    return {};
}

} // namespace studio
