#include "app/menus/loading_screen.h"

#include "app/share/logo.h"
#include "engine/base/number.h"
#include "engine/base/random.h"
#include "engine/base/text.h"
#include "engine/ui/draw.h"
#include "engine/ui/font.h"

namespace logo {

namespace {

constexpr int CHARACTER = 6; // pixels

void draw_progress_text(Canvas& canvas, std::string_view text) {
    const int width = CHARACTER * static_cast<int>(text.size());
    ui::draw_panel(canvas, (337 - width) / 2, 184, width + 23, 23, 3, 2, ui::PANEL);
    ui::draw_bold_text(canvas, (361 - width) / 2, 192, text, ui::INK);
}

void draw_progress_bar(Canvas& canvas, float progress) {
    constexpr int X = 120, Y = 215, WIDTH = 120, HEIGHT = 6;
    const int filled = num::to_i32(num::clamp(progress, 0.0F, 1.0F) * static_cast<float>(WIDTH));
    ui::fill_rect(canvas, X, Y, filled, HEIGHT, ui::SELECTED_ROW);
    ui::draw_rect_outline(canvas, X, Y, WIDTH, HEIGHT, ui::INK);
}

} // namespace

void draw_loading_screen(Canvas& canvas, const LoadingLook& look, float seconds, std::optional<float> progress) {
    const LogoSlot slot = title_sign::draw(canvas, look.sign_style, seconds, 65);
    draw(canvas, static_cast<uint32_t>(slot.x), static_cast<uint32_t>(slot.y), seconds,
         static_cast<uint32_t>(slot.size), look.logo_variant);
    draw_progress_text(canvas, progress ? text::format("Loading.. {}%", num::to_u32(*progress * 100)) : "Loading..");
    if (progress) draw_progress_bar(canvas, *progress);
}

void draw_logo_frame(Canvas& canvas, uint32_t y, uint32_t variant, float seconds) {
    draw(canvas, (FRAME_WIDTH - CELL) / 2, y, seconds, CELL, variant);
}

uint32_t next_variant() {
    static uint32_t state = static_cast<uint32_t>(random_u64()) | 1;
    state ^= state << 13;
    state ^= state >> 17;
    state ^= state << 5;
    return state & 3;
}

} // namespace logo
