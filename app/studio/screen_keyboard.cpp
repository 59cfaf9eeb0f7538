// The on-screen keyboard's picture: the text that is typed, and below it the keys.
#include "app/studio/keyboard.h"
#include "app/studio/screen_frame.h"
#include "app/studio/state.h"
#include "engine/base/number.h"
#include "engine/base/text.h"
#include "engine/ui/draw.h"
#include "engine/ui/font.h"
#include "engine/ui/text_fit.h"

#include <algorithm>
#include <cmath>

namespace studio {
namespace {

// --- Text ---

constexpr int TEXT_X = 27;
constexpr int TEXT_Y = 40;
constexpr int LINE_HEIGHT = 10;
constexpr int VISIBLE_LINES = 5;

std::u32string characters(std::string_view text) {
    std::u32string characters;
    for (size_t position = 0; position < text.size();) characters += text::next_char(text, position);
    return characters;
}

std::string_view slice(std::string_view text, text::LineRange range) {
    text.remove_prefix(text::first_chars(text, range.start).size());
    return text::first_chars(text, range.end - range.start);
}

std::string shown_text(const StudioState& studio, TextField field) {
    constexpr size_t MOST_BULLETS = 36;
    const std::string& text = field_text(studio, field);
    return field == TextField::Password ? text::bullets(std::min(text::char_count(text), MOST_BULLETS)) : text;
}

// Scrolls so that the cursor's line is seen.
void draw_typed_text(const StudioState& studio, TextField field, Canvas& canvas) {
    const std::string text = shown_text(studio, field);
    const std::vector<text::LineRange> lines = text::wrap_lines(characters(text));
    const size_t cursor = field == TextField::Idea ? idea_cursor(studio) : text::char_count(text);
    const auto cursor_line = std::ranges::find_if(lines, [&](auto line) { return cursor <= line.end; });
    const int cursor_row = static_cast<int>(cursor_line - lines.begin());
    const int first = std::max(cursor_row - (VISIBLE_LINES - 1), 0);
    const int last = std::min(first + VISIBLE_LINES, static_cast<int>(lines.size()));
    for (int row = first; row < last; ++row) {
        font::draw_text(canvas, TEXT_X, TEXT_Y + LINE_HEIGHT * (row - first),
                        slice(text, lines[static_cast<size_t>(row)]), ui::INK);
    }

    const bool blinks_on = num::to_i64(std::floor(2 * studio.clock)) % 2 == 0;
    if (!blinks_on) return;
    const int before = static_cast<int>(cursor - cursor_line->start); // characters
    const int x = before == 0 ? TEXT_X : TEXT_X - 1 + 6 * before;
    ui::fill_rect(canvas, x, TEXT_Y - 1 + LINE_HEIGHT * (cursor_row - first), 1, 9, ui::RED);
}

std::string_view placeholder(const StudioState& studio, TextField field) {
    if (field == TextField::Idea && studio.idea.change_target) return "What should change? (SELECT = example)";
    if (field == TextField::EditorText && notes_a_change(studio)) {
        return "What should the AI change here? Note more parts, then send all at once";
    }
    return KEYBOARD_FIELDS[static_cast<size_t>(field)].placeholder;
}

void draw_text_box(const StudioState& studio, TextField field, Canvas& canvas) {
    ui::fill_rect(canvas, 22, 36, 316, 58, ui::WHITE);
    ui::draw_rect_outline(canvas, 22, 36, 316, 58, ui::INK);
    if (field_text(studio, field).empty()) {
        std::string_view hint = placeholder(studio, field);
        if (studio.creation_enabled()) hint = hint.substr(0, hint.find(" (SELECT"));
        int y = TEXT_Y;
        for (const text::LineRange line : text::wrap_lines(characters(hint))) {
            font::draw_text(canvas, TEXT_X, y, slice(hint, line), ui::GREY);
            y += LINE_HEIGHT;
        }
    }
    draw_typed_text(studio, field, canvas);
}

bool has_counter(const StudioState& studio, TextField field) {
    const bool is_long = field == TextField::Idea || field == TextField::ReworkPart ||
                         (field == TextField::EditorText && notes_a_change(studio));
    return is_long && !field_text(studio, field).empty();
}

void draw_counter(const StudioState& studio, TextField field, Canvas& canvas) {
    if (!has_counter(studio, field)) return;
    const size_t count = text::char_count(field_text(studio, field));
    ui::draw_right_text(canvas, 339, 102, text::format("{}/{}", count, NOTE_LIMIT),
                        count < NOTE_LIMIT ? ui::GREY : ui::RED);
}

std::string message(const StudioState& studio, TextField field) {
    if (field != TextField::RegisterNickname) return studio.notice;
    if (!studio.status.empty()) return studio.status;
    if (!studio.notice.empty()) return studio.notice;
    return text::format("No email or password: this {} keeps a private share key.",
                        studio.platform == PlatformKind::Handheld ? "Miyoo" : "computer");
}

// --- Keys ---

void draw_key(Canvas& canvas, int x, int y, int width, int text_x, std::string_view label, uint32_t colour,
              bool selected) {
    ui::fill_rect(canvas, x, y, width, 16, selected ? ui::INK : colour);
    ui::draw_rect_outline(canvas, x, y, width, 16, ui::INK);
    font::draw_text(canvas, text_x, y + 4, label, selected ? ui::WHITE : ui::INK);
}

void draw_wide_key(Canvas& canvas, int x, std::string_view label, uint32_t colour, bool selected) {
    draw_key(canvas, x, 174, 138, ui::centred(x, 138, label), label, colour, selected);
}

void draw_keys(const KeyboardState& keyboard, TextField field, Canvas& canvas) {
    for (size_t row = 0; row < KEY_ROWS.size(); ++row) {
        const std::string keys = keyboard.shift ? text::upper(KEY_ROWS[row]) : std::string(KEY_ROWS[row]);
        const int y = 102 + 18 * static_cast<int>(row);
        for (size_t column = 0; column < keys.size(); ++column) {
            const int x = 41 + 28 * static_cast<int>(column);
            draw_key(canvas, x, y, 26, x + 11, std::string_view(keys).substr(column, 1), ui::PANEL,
                     row == keyboard.row && column == keyboard.col);
        }
    }
    const bool on_wide_keys = keyboard.row == KEY_ROWS.size();
    draw_wide_key(canvas, 41, field == TextField::Idea ? "IDEA (SELECT)" : "CLEAR", ui::PANEL,
                  on_wide_keys && keyboard.col == 0);
    draw_wide_key(canvas, 181, field == TextField::RegisterNickname ? "OK (START)" : "SEND (START)", ui::YELLOW,
                  on_wide_keys && keyboard.col == 1);
}

void draw_with_keys(const StudioState& studio, TextField field, Canvas& canvas) {
    draw_keys(studio.keyboard, field, canvas);
    font::draw_text(canvas, 24, 194, text::ellipsize(message(studio, field), 54), ui::RED);
    const std::string_view shift = studio.keyboard.shift ? "SHIFT ON" : "Shift";
    const std::string_view cursor = field == TextField::Idea ? "L2/R2 Move cursor   " : "";
    font::draw_text(canvas, 24, 244, text::format("L1 {}   R1 Del   {}START Send", shift, cursor), ui::INK);
    draw_hints(canvas, {{{U'A', "Type"}, {U'B', "Del"}, {U'X', "Space"}, {U'Y', "Shift"}}});
    ui::draw_right_text(canvas, 337, 256, "B on empty: Back", ui::GREY);
}

void draw_beside_real_keys(const StudioState& studio, TextField field, Canvas& canvas) {
    const size_t room = has_counter(studio, field) ? 40 : 54;
    font::draw_text(canvas, 22, 102, text::ellipsize(message(studio, field), room), ui::RED);
    font::draw_text(canvas, 22, 118, "Arrows: move  Ctrl+A: all  Ctrl+C/V: copy/paste", ui::INK);
    font::draw_text(canvas, 22, 130, "Enter: done", ui::INK);
    font::draw_text(canvas, 22, 256, "START Done   B Cancel   SELECT Example", ui::GREY);
}

} // namespace

void draw_keyboard(const StudioState& studio, Canvas& canvas) {
    const std::optional<TextField> field = keyboard_field(studio.screen);
    if (!field) return;
    draw_text_box(studio, *field, canvas);
    draw_counter(studio, *field, canvas);
    if (studio.creation_enabled()) {
        draw_beside_real_keys(studio, *field, canvas);
    } else {
        draw_with_keys(studio, *field, canvas);
    }
}

} // namespace studio

namespace text {

std::string bullets(size_t count) {
    std::string bullets;
    for (size_t i = 0; i < count; ++i) bullets += "•";
    return bullets;
}

} // namespace text
