#include "engine/base/number.h"
#include "engine/base/text.h"
#include "engine/render/colour.h"
#include "engine/ui/font.h"
#include "games/grellmoor/view/view.h"

#include <algorithm>
#include <string>
#include <string_view>

namespace grellmoor::render {

namespace {

constexpr uint32_t SHADOW = 0x101010;
constexpr uint32_t BANNER_SHADOW = 0x141018;

constexpr uint32_t canvas_colour(uint32_t rgb) { return colour::swap_red_blue(rgb) | colour::OPAQUE; }

void write(Canvas& canvas, int32_t x, int32_t y, std::string_view text, uint32_t colour, uint32_t outline,
           int32_t scale = 1) {
    font::draw_text(canvas, x, y, text, canvas_colour(colour), canvas_colour(outline), scale);
}

int32_t char_count(std::string_view text) { return static_cast<int32_t>(text::char_count(text)); }

int32_t centred(std::string_view text) { return text.empty() ? 180 : (361 - 6 * char_count(text)) / 2; }
int32_t centred_large(std::string_view text) { return text.empty() ? 180 : 181 - 6 * char_count(text); }

void draw_purse(const Kingdom& kingdom, const ArtSet& art, Canvas& canvas) {
    constexpr uint32_t MOST_SHOWN = 40;
    const uint32_t coins = kingdom.monarch.coins;
    const int32_t top = kingdom.purse_bounce > 0 ? 9 : 10;
    blit_to_canvas(canvas, art[Sprite::Purse], 174, top, 2);
    for (uint32_t i = 0; i < std::min(coins, MOST_SHOWN); ++i) {
        const auto column = static_cast<int32_t>(i % 10);
        const auto row = static_cast<int32_t>(i / 10);
        blit_to_canvas(canvas, art[Sprite::Coin2], 192 + 5 * column, top + 2 + 4 * row, 1);
    }
    if (coins > MOST_SHOWN) {
        write(canvas, 244, top + 4, text::format("+{}", coins - MOST_SHOWN), 0xEEC244, SHADOW);
    } else if (coins == 0) {
        write(canvas, 194, top + 4, "EMPTY", 0x9A8E80, SHADOW);
    }
}

// It types itself out, and stays centred while it does.
void draw_banner(const Kingdom& kingdom, Canvas& canvas) {
    const std::string& banner = kingdom.banner_text;
    const auto typed = num::to_u32((4 - kingdom.banner_time) / 0.07F);
    write(canvas, centred_large(banner), 44, text::first_chars(banner, typed), 0xF2E6C8, BANNER_SHADOW, 2);

    constexpr std::string_view RED_MOON = "A RED MOON RISES TONIGHT";
    if (!banner.starts_with("DAY") || kingdom.day % 5 != 0) return;
    write(canvas, centred(RED_MOON), 66, RED_MOON, 0xE05A48, BANNER_SHADOW);
}

void draw_end_of_reign(const Kingdom& kingdom, Canvas& canvas) {
    for (uint32_t& pixel : canvas) pixel = (pixel >> 2 & 0x3F3F3F) | colour::OPAQUE; // a quarter of each channel
    write(canvas, centred_large(kingdom.banner_text), 110, kingdom.banner_text, 0xE8D8B8, SHADOW, 2);
    if (kingdom.game_over_time <= 4) return;
    const std::string summary = text::format("DAYS RULED: {}   PRESS [A] FOR A NEW REIGN", kingdom.day);
    write(canvas, centred(summary), 136, summary, 0xB8A888, SHADOW);
}

} // namespace

void draw_hud(const Kingdom& kingdom, const ArtSet& art, Canvas& canvas) {
    if (kingdom.purse_show > 0 || kingdom.ring.phase != PayPhase::Idle) draw_purse(kingdom, art, canvas);
    if (kingdom.game_over) draw_end_of_reign(kingdom, canvas);
    else if (kingdom.banner_time > 0) draw_banner(kingdom, canvas);
}

void blit_to_canvas(Canvas& canvas, const CoreSprite& sprite, int32_t x, int32_t y, int32_t scale) {
    const auto width = static_cast<int32_t>(sprite.width) * scale;
    const auto height = static_cast<int32_t>(sprite.height) * scale;
    for (int32_t row = 0; row < height; ++row) {
        for (int32_t column = 0; column < width; ++column) {
            const auto source = static_cast<size_t>(row / scale) * sprite.width + static_cast<size_t>(column / scale);
            const uint8_t slot = sprite.indices[source];
            if (slot == 0 || !inside_frame(x + column, y + row)) continue;
            canvas.at(x + column, y + row) = canvas_colour(ART_PALETTE[slot - 1U]);
        }
    }
}

} // namespace grellmoor::render
