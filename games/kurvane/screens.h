// The racing game's screens: panels over the world, which stands in the picture already. None changes the game.
#pragma once

#include "engine/render/canvas.h"

#include <cstdint>
#include <string>
#include <string_view>

struct KurvaneDriftGame;
struct Race;

namespace kurvane_drift {

void draw_race_hud(const KurvaneDriftGame& game, Canvas& canvas); // hud.cpp
void draw_showroom(const KurvaneDriftGame& game, Canvas& canvas); // showroom.cpp
// Draws the car's X-ray in the game's bake target (garage.cpp).
void draw_garage(KurvaneDriftGame& game, Canvas& canvas);
void draw_pit_wall(const KurvaneDriftGame& game, Canvas& canvas); // results.cpp
void draw_results(const KurvaneDriftGame& game, Canvas& canvas);  // results.cpp

// What a locked stage asks for (showroom.cpp).
std::string stage_unlock_text(uint32_t stage);

// --- What the screens are made of (hud.cpp) ---

// Translucent, with gold studs in its corners; `alpha` of 256.
void draw_hud_panel(Canvas& canvas, int x, int y, int w, int h, uint32_t border, uint32_t alpha);
// With the middle of the text in that column.
void draw_text_around(Canvas& canvas, int column, int y, std::string_view text, uint32_t colour);
// A text with a panel around it in the middle of the screen, `margin` wider on both sides, its top at y.
void draw_banner(Canvas& canvas, int y, std::string_view text, int margin, uint32_t border, uint32_t alpha,
                 uint32_t colour);

// Minutes, seconds and tenths.
std::string time_text(float seconds);
std::string time_text_of_tenths(uint32_t tenths);
// How much of a sprint lies behind the player, in percent.
uint32_t sprint_percent(const Race& race);

} // namespace kurvane_drift
