#include "engine/ui/font.h"

#include "engine/base/number.h"
#include "engine/base/text.h"
#include "engine/ui/buttons.h"
#include "engine/ui/draw.h"
#include "engine/ui/font_glyphs.h"

#include <algorithm>
#include <bit>
#include <utility>
#include <vector>

namespace font {
namespace {

constexpr int GLYPH_WIDTH = 5, CELL_WIDTH = 6, CELL_HEIGHT = 8;

constexpr std::pair<std::string_view, ButtonGlyph> BUTTON_WORDS[]{
    {"A", ButtonGlyph::A},           {"B", ButtonGlyph::B},         {"X", ButtonGlyph::X},
    {"Y", ButtonGlyph::Y},           {"L", ButtonGlyph::L1},        {"L1", ButtonGlyph::L1},
    {"R", ButtonGlyph::R1},          {"R1", ButtonGlyph::R1},       {"L2", ButtonGlyph::L2},
    {"R2", ButtonGlyph::R2},         {"STA", ButtonGlyph::Start},   {"START", ButtonGlyph::Start},
    {"SEL", ButtonGlyph::Select},    {"SELECT", ButtonGlyph::Select},
};

// From scale 5 on the blocks stand apart.
void draw_blocks(Canvas& canvas, int x, int y, uint64_t glyph, uint32_t colour, int scale) {
    const int side = std::min(scale, 4);
    for (; glyph != 0; y += scale, glyph >>= 8) {
        for (int column = 0; column < GLYPH_WIDTH; ++column) {
            if (glyph >> (4 - column) & 1) ui::fill_rect_plain(canvas, x + column * scale, y, side, side, colour);
        }
    }
}

void draw_cells(Canvas& canvas, int x, int y, std::string_view text, uint32_t colour, int scale) {
    for (size_t at = 0; at < text.size(); x += CELL_WIDTH * scale) {
        draw_glyph(canvas, x, y, glyph_bits(text::next_char(text, at)), colour, scale);
    }
}

// --- Button tags ---

// "[A]" or "[A / B]" in a text; the places count bytes.
struct Tag {
    size_t open = 0, close = 0; // the brackets
    std::vector<ButtonGlyph> buttons;
};

// Nothing when any of the words names no button.
std::vector<ButtonGlyph> buttons_in(std::string_view words) {
    std::vector<ButtonGlyph> buttons;
    for (const std::string_view word : text::split(words, '/')) {
        buttons.push_back(button_id(text::trim(word)));
        if (buttons.back() == ButtonGlyph::None) return {};
    }
    return buttons;
}

std::vector<Tag> find_tags(std::string_view text) {
    constexpr size_t LONGEST = 14; // characters behind the opening bracket, the closing one included
    std::vector<Tag> tags;
    for (size_t open = text.find('['); open != text.npos;) {
        const std::string_view ahead = text::first_chars(text.substr(open + 1), LONGEST);
        const size_t size = ahead.find(']');
        size_t next = open + 1;
        if (size != ahead.npos) {
            const size_t close = open + 1 + size;
            if (auto buttons = buttons_in(ahead.substr(0, size)); !buttons.empty()) {
                tags.push_back({open, close, std::move(buttons)});
            }
            next = close + 1;
        }
        open = text.find('[', next);
    }
    return tags;
}

// Each tag stands for its buttons side by side, and the last of them also takes the label behind the tag.
void record_tags(int x, int y, std::string_view text, int scale) {
    const auto place = [&](size_t byte) {
        return x + CELL_WIDTH * scale * static_cast<int>(text::char_count(text.substr(0, byte)));
    };
    const std::vector<Tag> tags = find_tags(text);
    for (size_t i = 0; i < tags.size(); ++i) {
        const Tag& tag = tags[i];
        size_t label_end = text.find("  ", tag.close);
        if (label_end == text.npos) label_end = i + 1 < tags.size() ? tags[i + 1].open : text.size();

        int left = place(tag.open);
        const int share = (place(tag.close + 1) - left) / static_cast<int>(tag.buttons.size());
        for (size_t button = 0; button < tag.buttons.size(); ++button, left += share) {
            const int right = button + 1 < tag.buttons.size() ? left + share : place(label_end);
            ui::add_hotspot({left - 1, y - 3, right + 1, y + CELL_HEIGHT * scale + 3, tag.buttons[button]});
        }
    }
}

} // namespace

void draw_text(Canvas& canvas, int x, int y, std::string_view text, uint32_t colour, std::optional<uint32_t> outline,
               int scale) {
    // Far outside the frame the exact place shows nothing, but sums could overflow.
    constexpr int FAR = 1 << 24;
    x = num::clamp(x, -FAR, FAR);
    y = num::clamp(y, -FAR, FAR);

    if (text.contains('[')) record_tags(x, y, text, scale);
    ui::label_last_chip(x, y, x + text_width(text) * scale + 1);

    if (outline) {
        const uint32_t around = ui::theme_colour(*outline);
        draw_cells(canvas, x - 1, y, text, around, scale);
        draw_cells(canvas, x + 1, y, text, around, scale);
        draw_cells(canvas, x, y - 1, text, around, scale);
        draw_cells(canvas, x, y + 1, text, around, scale);
    }
    draw_cells(canvas, x, y, text, ui::theme_colour(colour), scale);
}

int text_width(std::string_view text) {
    return text.empty() ? 0 : CELL_WIDTH * static_cast<int>(text::char_count(text)) - 1;
}

uint64_t glyph_bits(char32_t character) {
    if (character >= U'!' && character <= U'~') return ASCII_GLYPHS[character - U'!'];
    if (character == U' ') return 0;
    const auto* other = std::ranges::find(OTHER_GLYPHS, character, &OtherGlyph::character);
    return other == std::end(OTHER_GLYPHS) ? 0 : other->glyph;
}

void draw_glyph(Canvas& canvas, int x, int y, uint64_t glyph, uint32_t colour, int scale) {
    if (scale > 1) return draw_blocks(canvas, x, y, glyph, colour, scale);
    uint32_t visible = 0; // the columns inside the frame
    for (int column = 0; column < GLYPH_WIDTH; ++column) visible = visible << 1 | inside_frame(x + column, 0);
    for (; glyph != 0; ++y, glyph >>= 8) {
        uint32_t bits = static_cast<uint32_t>(glyph) & visible;
        if (bits == 0 || !inside_frame(0, y)) continue;
        const int rightmost = y * FRAME_WIDTH + x + GLYPH_WIDTH - 1;
        for (; bits != 0; bits &= bits - 1) canvas[static_cast<size_t>(rightmost - std::countr_zero(bits))] = colour;
    }
}

ButtonGlyph button_id(std::string_view word) {
    for (const auto& [known, button] : BUTTON_WORDS) {
        if (text::equal_ignoring_case(word, known)) return button;
    }
    return ButtonGlyph::None;
}

} // namespace font
