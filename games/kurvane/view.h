// The racing game's world on the canvas, under every one of its screens.
#pragma once

#include "engine/render/canvas.h"
#include "games/kurvane/track.h"

#include <cstdint>

struct BakedSprite;
struct KurvaneDriftGame;

namespace kurvane_drift {

// Without `full` all is left out that belongs to a running race: the menus stand over the scenery alone (view.cpp).
void draw_race_world(const KurvaneDriftGame& game, Canvas& canvas, bool full);

// A car of the car table, seen turned by an angle in radians (view.cpp).
const BakedSprite& car_sprite(const KurvaneDriftGame& game, uint32_t car, float angle);
// An ellipse of single dots, the first of them `angle` radians around it (view.cpp).
void draw_dotted_ring(Canvas& canvas, int x, int y, float rx, float ry, uint32_t dots, float angle, uint32_t colour);

// --- Bridges and flyovers stand above the ground plane (road_view.cpp) ---

inline constexpr float ELEVATED_HEIGHT = 2.2F; // what is higher counts as elevated

// Whether one of the two samples before, the sample or one of the two behind it is elevated.
bool near_elevated_road(const RaceTrack& track, uint32_t sample);
// Posts, decks and the boost pads on them.
void draw_elevated_road(const KurvaneDriftGame& game, Canvas& canvas);

} // namespace kurvane_drift
