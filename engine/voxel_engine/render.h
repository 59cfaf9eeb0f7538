// A frame of the voxel engine: the window of the baked view, moving models over it, lights, colours and effects.
#pragma once

#include "engine/pixel_core/palette.h"
#include "engine/render/canvas.h"
#include "engine/voxel_engine/voxel_engine.h"

#include <algorithm>
#include <array>
#include <span>

// The light of the world; the sky runs from top to bottom.
struct VoxelStyle {
    std::array<float, 3> sun{1, 1, 1};
    std::array<float, 3> ambient{0.5F, 0.5F, 0.5F};
    float dither = 0.5F;
    RGB sky_top;
    RGB sky_bottom;
};

// A model that moves; its place is that of its chunk's first cell in the turned world.
struct VoxelObject {
    int32_t x = 0;
    int32_t y = 0;
    int32_t z = 0;
    uint16_t chunk = 0; // id
    uint8_t rotation = 0;
};

struct VoxelLight {
    float x = 0;
    float height = 0;
    float z = 0;
    std::array<float, 3> colour{1, 1, 1};
    float radius = 1; // voxels
};

struct VoxelRect {
    int x0 = 0;
    int y0 = 0;
    int x1 = 0; // exclusive
    int y1 = 0;
};

using VoxelColour = std::array<uint16_t, 3>;

// The finished colours of a palette entry in one light: `nearest` where the dither allows it, else `second`.
struct VoxelInk {
    uint32_t nearest = 0;
    uint32_t second = 0;
    uint16_t mix = 0; // the least threshold for `nearest`
    bool glints = false;
};

// What a frame is drawn with; kept from frame to frame.
struct VoxelFrame {
    VoxelViewCache window{FRAME_WIDTH, FRAME_HEIGHT};
    std::array<Layer<uint16_t>, 3> light;
    std::vector<VoxelRect> light_rects;
    std::vector<VoxelColour> colours; // six for each palette entry: by face, in shadow and in the sun
    std::vector<VoxelInk> inks;       // ten for each of these colours, by shade
    const CorePalette* inks_palette = nullptr;
    std::array<uint32_t, FRAME_HEIGHT> row_colours{};
    std::optional<Canvas> background;
    std::array<uint16_t, 16> thresholds;
    float threshold_strength = -1;

    VoxelFrame() { thresholds.fill(255); }
};

// Microseconds spent on the parts of a frame.
struct VoxelRenderStats {
    double copy = 0;
    double models = 0;
    double lights = 0;
    double compose = 0;
};

namespace voxel {

// Draws one voxel of 2x2 pixels into the part of a view that the rectangle, which lies inside it, leaves free.
inline void splat(VoxelViewCache& cache, const VoxelRect& rect, const VisibleVoxel& voxel, int sx, int sy, int depth,
                  bool sunlit) {
    const auto near = static_cast<uint16_t>(std::clamp(depth, 0, 65535));
    const auto shade = static_cast<uint8_t>(voxel.shade | (sunlit ? 0x80 : 0));
    const auto plot = [&](size_t pixel, uint8_t face) {
        if (near < cache.depth[pixel]) return;
        cache.depth[pixel] = near;
        cache.value[pixel] = voxel.value;
        cache.face[pixel] = face;
        cache.shade[pixel] = shade;
    };
    const uint8_t top = voxel.faces & 1 ? 0 : voxel.faces & 4 ? 2 : 1;
    const size_t pixel = static_cast<size_t>(sy) * cache.width + static_cast<size_t>(sx);
    const bool left = sx >= rect.x0 && sx < rect.x1;
    const bool right = sx + 1 >= rect.x0 && sx + 1 < rect.x1;
    if (sy >= rect.y0 && sy < rect.y1) {
        if (left) plot(pixel, top);
        if (right) plot(pixel + 1, top);
    }
    if (sy + 1 >= rect.y0 && sy + 1 < rect.y1) {
        if (left) plot(pixel + cache.width, 2);
        if (right) plot(pixel + cache.width + 1, 1);
    }
}

// `view` must hold a cache; the scroll is the cache's point at the window's top left corner.
void render_frame(VoxelRenderStats& stats, VoxelFrame& frame, const VoxelVolume& volume, const VoxelView& view,
                  float time, int scroll_x, int scroll_y, std::span<const VoxelObject> objects,
                  std::span<const VoxelLight> lights, const VoxelStyle& style, const CorePalette* palette, Canvas& out);

} // namespace voxel

namespace voxel_cart {

struct SkyBand {
    float centre = 0; // row
    float half_height = 1;
    RGB colour;
    float strength = 0;
};

// Blends a band into a picture of three floats for each pixel, from 0 to 255.
void paint_sky_band(std::vector<float>& picture, const SkyBand& band);

} // namespace voxel_cart
