// Worlds larger than the screen, painted in tiles and seen through a window: what the picture kept whole
// (WorldCanvas) and the one kept in parts (TileCache) have in common.
#pragma once

#include "engine/base/function_ref.h"
#include "engine/render/render_context.h"

#include <array>
#include <cstdint>
#include <vector>

// A tile is painted in an ordinary render context with some of its neighbourhood around it, so that outlines and
// shadows run on across the seams. Only what lies inside the margin is kept.
inline constexpr int TILE_MARGIN = 16;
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

namespace world_tiles {

// Paints and bakes the whole world into a context that has just been cleared and whose camera stands on a tile.
using Paint = FunctionRef<void(RenderContext&)>;

constexpr int columns(int world_width) { return (world_width + TILE_WIDTH - 1) / TILE_WIDTH; }
constexpr int rows(int world_height) { return (world_height + TILE_HEIGHT - 1) / TILE_HEIGHT; }

void paint_tile(RenderContext& context, int world_width, int world_height, WorldPixel origin, Paint paint);

// Where the kept part of a painted tile goes.
struct Place {
    WorldPixel origin{}; // in the world
    int width = TILE_WIDTH;
    int height = TILE_HEIGHT;
    size_t first = 0; // index of its first pixel in the layers
    int stride = TILE_WIDTH;
};

template <class T>
void store_layer(const Place& place, const Layer<T>& tile, std::vector<T>& picture) {
    for (int row = 0; row < place.height; ++row) {
        std::copy_n(&tile.at(TILE_MARGIN, TILE_MARGIN + row), place.width,
                    picture.begin() + static_cast<ptrdiff_t>(place.first) + ptrdiff_t{row} * place.stride);
    }
}
void store_layers(const Place& place, const RenderContext& tile, WorldLayers& picture);
// The blades and leaves inside the tile, which loses its leaves. A cluster that several tiles share casts its shadow in
// only one.
WorldOverlays take_overlays(const Place& place, RenderContext& tile);

// Copies one run of a row into the frame.
void copy_run(const WorldLayers& picture, size_t index, RenderContext& context, size_t pixel, size_t count);

// The scroll position, kept inside the world.
WorldPixel clamp_window(int world_width, int world_height, WorldPixel scroll);

// Sets the camera to the window at the clamped scroll position and lets `copy_rows` fill the frame's rows [from, to) on
// two cores at once. Returns the window's origin.
using CopyRows = FunctionRef<void(WorldPixel window, int from, int to)>;
WorldPixel show_window(RenderContext& context, int world_width, int world_height, WorldPixel scroll,
                       CopyRows copy_rows);

// Draw what reaches into the window.
void draw_glints(const WorldLayers& picture, const std::vector<Glint>& glints, const Ramp& lit, const Ramp& shaded,
                 RenderContext& context, WorldPixel window, float time);
void draw_sprites(const std::vector<AnimatedSprite>& sprites, RenderContext& context, WorldPixel window, float time);

// Tells the ink looks apart: two pictures with the same code have the same outlines.
uint16_t current_style_code();

} // namespace world_tiles
