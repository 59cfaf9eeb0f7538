// A frame of the voxel engine: the window of the baked view, moving models over it, lights, colours and effects.
#pragma once

#include "engine/pixel_core/palette.h"
#include "engine/render/canvas.h"
#include "engine/voxel_engine/voxel_engine.h"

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

// What a frame is drawn with; kept from frame to frame.
struct VoxelFrame {
    VoxelViewCache window{FRAME_WIDTH, FRAME_HEIGHT};
    std::array<Layer<uint16_t>, 3> light;
    std::vector<VoxelRect> light_rects;
    std::vector<VoxelColour> colours; // six for each palette entry: by face, in shadow and in the sun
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
void splat(VoxelViewCache& cache, const VoxelRect& rect, const VisibleVoxel& voxel, int sx, int sy, int depth,
           bool sunlit);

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
