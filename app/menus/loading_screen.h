// The loading screen and the animated logo on it.
#pragma once

#include "app/menus/title_sign.h"

#include <atomic>
#include <cstdint>
#include <optional>

// How the loading screen looks.
struct LoadingLook {
    SignStyle sign_style = SignStyle::Plaza;
    uint32_t logo_variant = 0; // 0 to 3
};

// The look of the game that starts now: its sign in the two lowest bits, its logo above them. -1: none starts. Whoever
// shows the progress of a long bake keeps to it.
inline constinit std::atomic<int32_t> LOADING_STYLE = -1;

namespace logo {

// Over a cleared canvas; the progress is 0 to 1.
void draw_loading_screen(Canvas& canvas, const LoadingLook& look, float seconds, std::optional<float> progress);
// In the middle of the row, 64 pixels high; y is 0 to 216.
void draw_logo_frame(Canvas& canvas, uint32_t y, uint32_t variant, float seconds);

// Draws a variant at random, from a sequence that the whole program shares. Main thread only.
uint32_t next_variant();

} // namespace logo
