// Both ends of pairing: the screen that shows a code, and the one on which it is typed.
#include "app/studio/screens.h"

#include "app/share/site.h"
#include "engine/base/number.h"
#include "engine/base/text.h"
#include "engine/ui/buttons.h"
#include "engine/ui/draw.h"
#include "engine/ui/font.h"
#include "engine/ui/text_fit.h"

#include <algorithm>
#include <cmath>

namespace studio {
namespace {

// --- The code that another handheld types ---

void draw_code(Canvas& canvas, std::string_view code) {
    int x = 96;
    int count = 0;
    for (size_t position = 0; position < code.size(); ++count) {
        const size_t start = position;
        text::next_char(code, position);
        if (count == 3) x += 12; // two groups of three
        ui::draw_rect_outline(canvas, x + 2, 58, 22, 28, ui::INK);
        ui::draw_bold_text(canvas, x + 10, 68, code.substr(start, position - start), ui::INK);
        x += 26;
    }
}

void draw_code_box(const StudioState& studio, Canvas& canvas) {
    ui::fill_rect(canvas, 22, 54, 316, 36, ui::WHITE);
    ui::draw_rect_outline(canvas, 22, 54, 316, 36, ui::INK);
    if (studio.pairing.code.empty()) {
        constexpr std::string_view NO_CODE = "No code right now · A for a new one";
        ui::draw_centred_text(canvas, 22, 316, 66, studio.status.empty() ? NO_CODE : studio.status, ui::GREY);
        return;
    }
    draw_code(canvas, studio.pairing.code);
    const uint32_t seconds = num::to_u32(std::ceil(studio.pairing.code_left));
    ui::draw_right_text(canvas, 335, 94, text::format("Works once · {}:{:02} left", seconds / 60, seconds % 60),
                        ui::BLUE);
}

void draw_devices(const PairingState& pairing, Canvas& canvas) {
    ui::draw_bold_text(canvas, 26, 108, "YOUR PAIRED HANDHELDS", ui::INK);
    if (pairing.devices.empty()) font::draw_text(canvas, 26, 122, "None yet.", ui::GREY);
    int y = 118;
    for (size_t i = 0; i < std::min<size_t>(pairing.devices.size(), 5); ++i) {
        const std::string label = text::ellipsize(pairing.devices[i].label, 30);
        const bool selected = i == pairing.cursor;
        if (selected) ui::fill_rect(canvas, 22, y, 316, 13, ui::INK);
        font::draw_text(canvas, 28, y + 2, (selected ? "▸ " : "  ") + label, selected ? ui::WHITE : ui::INK);
        y += 14;
    }
}

// --- Typing it ---

void draw_digit(Canvas& canvas, int x, uint8_t digit, bool selected) {
    ui::fill_rect(canvas, x + 2, 68, 26, 36, selected ? ui::LIGHT_GREY : ui::WHITE);
    ui::draw_rect_outline(canvas, x + 2, 68, 26, 36, ui::INK);
    if (selected) ui::draw_rect_outline(canvas, x + 3, 69, 24, 34, ui::INK);
    ui::draw_bold_text(canvas, x + 12, 82, text::format("{}", digit), ui::INK);
    if (!selected) return;
    font::draw_text(canvas, x + 12, 60, "▴", STAR_GOLD);
    font::draw_text(canvas, x + 12, 106, "▾", STAR_GOLD);
}

} // namespace

// --- Screens ---

void draw_pair_handheld(const StudioState& studio, Canvas& canvas) {
    font::draw_text(canvas, 26, 34, "On your handheld: open the Online Library, press", ui::INK);
    font::draw_text(canvas, 26, 44, "START and type this code.", ui::INK);
    draw_code_box(studio, canvas);
    draw_devices(studio.pairing, canvas);
    font::draw_text(canvas, 24, 244, text::ellipsize(studio.notice, 52), ui::BLUE);
    draw_hints(canvas, {{{U'A', "New code"}, {U'X', "Unpair"}, {U'B', "Back"}}});
}

void draw_pair_this_handheld(const StudioState& studio, Canvas& canvas) {
    font::draw_text(canvas, 26, 36, text::format("On {} or the Android app, sign in and", SITE_HOST), ui::INK);
    font::draw_text(canvas, 26, 47, "open Account > Pair a handheld. Type the code here:", ui::INK);
    int x = 83;
    for (uint32_t i = 0; i < studio.code_entry.digits.size(); ++i) {
        if (i == 3) x += 14;
        draw_digit(canvas, x, studio.code_entry.digits[i], i == studio.code_entry.cursor);
        x += 30;
    }
    font::draw_text(canvas, 26, 124, "Once paired you can rate and review games here.", ui::GREY);
    draw_message(canvas, 234, studio.status.empty() ? studio.notice : studio.status, 2, ui::BLUE);

    draw_hints(canvas, {{{U'A', "Next"}, {U'B', "Back"}}});
    font::draw_text(canvas, 174, 256, "▴▾ digit  ◂▸ move  ", ui::GREY);
    const int word_width = ui::draw_button_word(canvas, 287, 255, "START");
    font::draw_text(canvas, 287 + word_width + 2, 256, "Pair", ui::GREY);
}

} // namespace studio
