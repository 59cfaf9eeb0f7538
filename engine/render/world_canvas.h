// The picture of a world larger than the screen, painted once. Every later frame copies the window that the player
// sees and draws the world's grass and leaves over it, which move in the wind.
#pragma once

#include "engine/render/world_tiles.h"

#include <cstdint>
#include <vector>

// At least as large as the frame, and at most 32767 pixels wide and high.
struct WorldCanvas : WorldLayers, WorldOverlays {
    std::vector<uint32_t> uninked_colour; // the colours before the ink outlines
    std::vector<uint32_t> tags;           // ink tags
    int width = 0;
    int height = 0;
    uint32_t clear_colour = 0xFFFFFFFF;
    Ramp blade_ramp_lit = BLADE_RAMP_LIT;
    Ramp blade_ramp_shaded = BLADE_RAMP_SHADED;
    uint16_t style_code = 0; // the ink that `colour` was drawn with
    int ink_sweeps = 1;      // how often its painter draws the outlines, one over the other

    WorldCanvas(int width, int height);

    // Empties the picture; returns the origins of its tiles, row by row.
    std::vector<WorldPixel> clear(uint32_t colour);
    // Keeps a painted tile; its overlays are the caller's to add, in the order of the tiles.
    WorldOverlays store_tile(RenderContext& tile, WorldPixel origin);
    // Follows a change of the clear colour or of the ink settings without painting anew.
    void refresh_style(uint32_t new_clear_colour);
};

namespace world_canvas {

// Paints the whole canvas, tile by tile, in the context's clear colour. The context's camera and layers are left on
// the last tile. With `two_threads` a second thread paints tiles, too, on a copy of the context, so `paint` is
// called by both at the same time.
void render_tiles(WorldCanvas& canvas, RenderContext& context, world_tiles::Paint paint, bool two_threads);

// Draws the grass and leaves in the window that RenderContext::show_world_window returned, and their shadows.
void draw_overlays(const WorldCanvas& canvas, RenderContext& context, WorldPixel window, float time);

} // namespace world_canvas
