// The painter of worlds that are streamed in tiles.
#pragma once

#include "engine/record/record.h"
#include "engine/render/tile_cache.h"

namespace cart_render {

struct WorldSize {
    int width = 0; // pixels
    int height = 0;
};

// Of the picture of an arena that scrolls.
WorldSize world_size(const CartArena& arena);

// Paints and bakes the world of a record of its own, as ground_pass does for a game's.
TilePainter paint_ground_job(CartRecord record);

} // namespace cart_render
