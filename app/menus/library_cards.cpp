// A card's picture and its texts.
#include "app/menus/library.h"
#include "engine/base/number.h"
#include "engine/base/text.h"
#include "engine/ui/draw.h"
#include "engine/ui/font.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <string>
#include <utility>

namespace ui {
namespace {

// --- Placeholders ---

struct EngineLook {
    std::string_view name, other_name;
    uint32_t background, hatch, text;
};
constexpr EngineLook ENGINE_LOOKS[]{
    {"Hesker", "Vudav Orizo", 0xFF364434, 0xFF5A423C, WHITE},
    {"Brolund", "Voder Urize", 0xFF483024, 0xFF5A423C, WHITE},
    {"Galdrin", "Zoroz Odoz", 0xFF362220, 0xFF5A423C, WHITE},
};
constexpr EngineLook DEFAULT_LOOK{"Dovrel", "", 0xFFCEE0E8, 0xFFBED2DC, INK};

const EngineLook& look_of(std::string_view badge) {
    for (const EngineLook& look : ENGINE_LOOKS) {
        if (badge == look.name || badge == look.other_name) return look;
    }
    return DEFAULT_LOOK;
}

// Of any script: beyond ASCII, whatever stands in no block of signs.
bool is_letter_or_digit(char32_t character) {
    if (character < 0x80) {
        const char c = static_cast<char>(character);
        return text::is_letter(c) || text::is_digit(c);
    }
    constexpr std::pair<char32_t, char32_t> SIGNS[]{{0x80, 0xBF},     {0xD7, 0xD7},     {0xF7, 0xF7},
                                                    {0x2000, 0x2BFF}, {0x3000, 0x303F}, {0xE000, 0xF8FF},
                                                    {0xFE00, 0xFE6F}, {0xFFF0, 0xFFFF}, {0x1F000, 0x1FAFF}};
    return std::ranges::none_of(SIGNS, [character](const auto& block) {
        return character >= block.first && character <= block.second;
    });
}

std::string_view first_letter(std::string_view title) {
    for (size_t at = 0; at < title.size();) {
        const size_t start = at;
        if (is_letter_or_digit(text::next_char(title, at))) return title.substr(start, at - start);
    }
    return {};
}

struct Box {
    int x, y, w, h;
};

// A large sign and a line of text below it.
void draw_emblem(Canvas& canvas, const Box& box, std::string_view sign, std::string_view line, uint32_t colour) {
    const int scale = box.h >= 100 ? 4 : 3, middle = box.y + box.h / 2;
    font::draw_text(canvas, box.x + (box.w - 5 * scale) / 2, middle - 4 * scale - 2, sign, colour, {}, scale);
    draw_centred_text(canvas, box.x, box.w, middle + 4 * scale + 3, line, colour);
}

void draw_placeholder(Canvas& canvas, const Box& box, const LibraryCard& card) {
    const OnPicture colours; // the engine's own stay the same in all themes
    const EngineLook& look = look_of(card.badge);
    fill_rect(canvas, box.x, box.y, box.w, box.h, look.background);
    for (int row = 0; row < box.h; row += 2) {
        for (int column = (8 - row % 8) % 8; column < box.w; column += 8) {
            fill_rect_plain(canvas, box.x + column, box.y + row, 1, 1, look.hatch);
        }
    }
    draw_emblem(canvas, box, first_letter(card.title), card.preview_pending ? "Making preview.." : "No preview yet",
                look.text);
}

// --- Texts that are too wide ---

// The text stands still for a second, moves at 30 pixels a second, and stands still again.
int scroll_offset(int overflow, float seconds) {
    const auto distance = static_cast<float>(overflow);
    const float phase = std::fmod(std::fmax(seconds, 0.0F), distance / 30 + 2);
    return phase < 1 ? 0 : num::to_i32(std::fmin((phase - 1) * 30, distance));
}

void draw_styled(Canvas& canvas, int x, int y, std::string_view text, const FittedText& style) {
    if (style.bold) {
        draw_bold_text(canvas, x, y, text, style.colour);
    } else {
        font::draw_text(canvas, x, y, text, style.colour);
    }
}

// Shows the columns from x on, `offset` pixels into the text.
void draw_scrolled(Canvas& canvas, int x, int y, int width, int offset, std::string_view text,
                   const FittedText& style) {
    const int top = std::clamp(y - 1, 0, FRAME_HEIGHT), bottom = std::clamp(y + 9, 0, FRAME_HEIGHT);
    const int left = std::clamp(x, 0, FRAME_WIDTH), right = std::clamp(x + width, 0, FRAME_WIDTH);
    std::array<uint32_t, size_t{10} * FRAME_WIDTH> before;
    std::copy_n(canvas.data() + top * FRAME_WIDTH, (bottom - top) * FRAME_WIDTH, before.begin());
    draw_styled(canvas, x - offset, y, text, style);
    for (int row = top; row < bottom; ++row) { // puts back what lies beside the columns
        const uint32_t* old_row = before.data() + (row - top) * FRAME_WIDTH;
        uint32_t* new_row = canvas.data() + row * FRAME_WIDTH;
        std::copy(old_row, old_row + left, new_row);
        std::copy(old_row + right, old_row + FRAME_WIDTH, new_row + right);
    }
}

} // namespace

void draw_game_preview(Canvas& canvas, int x, int y, int w, int h, const LibraryCard& card) {
    if (card.end_tile) {
        fill_rect(canvas, x, y, w, h, ROW);
        draw_emblem(canvas, {x, y, w, h}, "+", "Online Library", SELECTED_ROW);
    } else if (!card.picture.empty()) {
        blit_stretched(canvas, x, y, w, h, card.picture, card.picture_width, card.picture_height);
    } else {
        draw_placeholder(canvas, {x, y, w, h}, card);
    }
    draw_rect_outline(canvas, x, y, w, h, INK);
}

void draw_fitted_text(Canvas& canvas, int x, int y, int width, std::string_view text, const FittedText& style,
                      float seconds) {
    const int text_width = font::text_width(text);
    if (text_width <= width) {
        draw_styled(canvas, x, y, text, style);
    } else if (style.active) {
        draw_scrolled(canvas, x, y, width, scroll_offset(text_width - width + 6, seconds), text, style);
    } else {
        const int room = (width + 1) / 6;
        const std::string_view kept = text::first_chars(text, room < 4 ? 1 : static_cast<size_t>(room - 2));
        draw_styled(canvas, x, y, std::string(kept) + "..", style);
    }
}

} // namespace ui
