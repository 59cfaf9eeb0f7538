// The picture of a world larger than the screen. It is painted once, in tiles: each tile is painted in an ordinary
// render context with some of its neighbourhood around it, so that outlines and shadows run on across the seams.
// Every later frame copies the window that the player sees and draws the world's grass and leaves over it, which
// move in the wind.
#pragma once

#include "engine/base/function_ref.h"
#include "engine/render/render_context.h"

#include <array>
#include <cstdint>
#include <vector>

// --- Tiles ---

inline constexpr int TILE_MARGIN = 16; // painted around each tile, and not kept
inline constexpr int TILE_WIDTH = FRAME_WIDTH - 2 * TILE_MARGIN;
inline constexpr int TILE_HEIGHT = FRAME_HEIGHT - 2 * TILE_MARGIN;

// A pixel of the world: column, row.
using WorldPixel = std::array<int, 2>;

// The layers that a window shows, for a picture of any size, row by row.
struct WorldLayers {
    std::vector<uint32_t> colour;
    std::vector<float> depth;
    std::vector<uint8_t> receiver_mask;
    std::vector<float> ground_depth;
    std::vector<uint8_t> baked_shadow_mask;
    std::vector<uint8_t> material_ids;

    WorldLayers(int width, int height);
};

// What moves in the wind over them, at pixels of the world.
struct WorldOverlays {
    std::vector<Glint> glints; // their pixel index is that of the layers they belong to
    std::vector<AnimatedSprite> sprites;
};

// --- The canvas ---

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

    WorldCanvas(int width, int height);

    // Empties the picture; returns the origins of its tiles, row by row.
    std::vector<WorldPixel> clear(uint32_t colour);
    // Keeps the painted tile; its overlays are the caller's to add, in the order of the tiles.
    WorldOverlays store_tile(const RenderContext& tile, WorldPixel origin);
    // Follows a change of the clear colour or of the ink settings without painting anew.
    void refresh_style(uint32_t new_clear_colour);
};

namespace world_canvas {

// Paints and bakes the whole world into a context that has just been cleared and whose camera stands on a tile.
// Two threads may call it at the same time.
using Paint = FunctionRef<void(RenderContext&)>;

// Paints the whole canvas on the caller's context, whose camera and layers are left on the last tile. With
// `two_threads` a second thread paints every other tile on a copy of the context.
void render_tiles(WorldCanvas& canvas, RenderContext& context, Paint paint, bool two_threads);

// Draws the grass and leaves in the window that RenderContext::show_world_window returned, and their shadows.
void draw_overlays(const WorldCanvas& canvas, RenderContext& context, WorldPixel window, float time);

// Tells the ink looks apart: two pictures with the same code have the same outlines.
uint16_t current_style_code();

} // namespace world_canvas
