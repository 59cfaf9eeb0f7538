/*
 * Paints the back of a frame into gbuf, row by row: a sky blended from three colours, the layers
 * over it, then the sun. A scroll_slot of 0 marks a pixel as sky throughout, so the layers have to
 * claim their pixels before the sun looks for free ones. begin_frame sets the camera and the
 * scroll origins before it shares out the rows, and a row writes only its own pixels. The
 * constructor fills the tables between sRGB and linear light and paints a first sky.
 */
#include "engine/pixel_core/pixel_core.h"

#include "engine/pixel_core/profile.h"
#include "engine/pixel_core/stages.h"
#include "engine/render/colour.h"

#include <algorithm>
#include <cmath>

namespace pixel_core {
namespace {

// Slot 0 is the sky and slot 1 is what plot gives to things in world pixels, so the layers start
// after them.
constexpr uint8_t FIRST_LAYER_SLOT = 2;

std::array<CoreMaterial, 32> default_materials() {
    std::array<CoreMaterial, 32> materials;
    materials[SHINY] = {.diffuse = 1, .shine = 0.65F};
    materials[LEAFY] = {.diffuse = 1, .shine = 0.15F, .backlight = 0.55F};
    materials[WATERY] = {.diffuse = 0.45F, .shine = 0.55F, .reflect = 0.72F};
    materials[UNLIT] = {.diffuse = 0, .unlit = true};
    return materials;
}

LightColour channels(uint32_t colour) {
    const auto channel = [](uint32_t byte) { return static_cast<float>(byte & 0xFF); };
    return {channel(colour >> 16), channel(colour >> 8), channel(colour)};
}

uint32_t packed(LightColour colour) {
    return colour::OPAQUE | uint32_t{num::to_u8(colour.r)} << 16 | uint32_t{num::to_u8(colour.g)} << 8 |
           num::to_u8(colour.b);
}

// Both halves reach sky_mid at the horizon, so no seam shows. A row at t = 0.275 lies halfway from
// sky_top to sky_mid, one at 0.775 halfway from sky_mid to sky_bottom.
LightColour sky_at(const PixelCore& core, int y) {
    constexpr float HORIZON = 0.55F;
    const float t = static_cast<float>(y) / static_cast<float>(FRAME_HEIGHT - 1);
    const bool above = t < HORIZON;
    const LightColour from = channels(above ? core.sky_top : core.sky_mid);
    const LightColour to = channels(above ? core.sky_mid : core.sky_bottom);
    return from + (to - from) * (above ? t / HORIZON : (t - HORIZON) / (1.0F - HORIZON));
}

// A layer where this frame shows it.
struct LayerView {
    const CoreLayer* layer = nullptr;
    int32_t scroll = 0; // the layer's column at the left edge of the screen
    int first = 0;      // the screen's columns that it covers
    int last = 0;
    uint8_t slot = 0;
};

std::vector<LayerView> place_layers(PixelCore& core) {
    std::vector<LayerView> views;
    for (size_t i = 0; i < core.layers.size(); ++i) {
        const CoreLayer& layer = core.layers[i];
        // The slots end at 31, so layers from the thirtieth on share the last one. Their pixels
        // are still fetched by the view's own scroll.
        const auto slot = static_cast<uint8_t>(std::min(FIRST_LAYER_SLOT + i, core.scroll_origins.size() - 1));
        const float scroll = num::floor(core.camera_x * layer.parallax);
        core.scroll_origins[slot] = {num::to<int16_t>(scroll), 0};
        const int64_t left = num::to_i32(scroll);
        const auto column = [](int64_t x) { return static_cast<int>(num::clamp<int64_t>(x, 0, FRAME_WIDTH)); };
        // A layer 50 wide at scroll 30 covers columns 0 to 19; at scroll -10 it begins at column
        // 10. This clamping is what keeps x + scroll inside the layer's row in put_layers.
        const LayerView view{&layer, num::to_i32(scroll), column(-left), column(layer.width - left), slot};
        if (view.first < view.last) views.push_back(view);
    }
    return views;
}

// The layers of one row. The last layer comes first, and then only what is nearer replaces it.
void put_layers(std::span<const LayerView> views, int y, GPixel* row) {
    int filled = 0;
    uint8_t farthest = 0;
    for (auto view = views.rbegin(); view != views.rend(); ++view) {
        const CoreLayer& layer = *view->layer;
        // In a full row only something nearer can still win, so a layer whose min_layer is no
        // nearer than the farthest pixel is left out. `farthest` isn't lowered when that pixel
        // gets covered, which can cost a needless pass but never skips a layer that would show.
        if (filled == FRAME_WIDTH && layer.min_layer >= farthest) continue;
        if (static_cast<uint32_t>(y) >= layer.height || !layer.row_dirty[static_cast<size_t>(y)]) continue;
        const GPixel* from = layer.pixels.data() + static_cast<size_t>(y) * layer.width;
        for (int x = view->first; x < view->last; ++x) {
            const GPixel& pixel = from[x + view->scroll];
            if (pixel.albedo == 0) continue;
            if (row[x].scroll_slot == 0) {
                ++filled; // it was sky
            } else if (pixel.layer >= row[x].layer) {
                // At equal depth the layer later in the list stays, as it was put down first.
                continue;
            }
            row[x] = pixel;
            row[x].scroll_slot = view->slot;
            farthest = std::max(farthest, pixel.layer);
        }
    }
}

void put_sun(const PixelCore& core, int y, LightColour sky, GPixel* row) {
    constexpr float CORE = 0.85F; // parts of the radius: the disc itself, and the end of its halo
    constexpr float HALO = 2.2F;
    const float radius = std::fmax(core.sun_radius, 1.0F);
    const float reach = HALO * radius + 1.0F;
    const float down = static_cast<float>(y) - core.sun->y;
    // Negated so that a sun at NaN also ends here, before its position is turned into columns.
    if (!(std::fabs(down) <= reach)) return;
    const LightColour way = channels(core.sun_color) - sky;
    const int first = std::max(num::to_i32(num::floor(core.sun->x - reach)), 0);
    const int last = std::min(num::to_i32(std::ceil(core.sun->x + reach)), FRAME_WIDTH);
    for (int x = first; x < last; ++x) {
        if (row[x].scroll_slot != 0) continue;
        const float distance = length(Vec2{static_cast<float>(x) - core.sun->x, down}) / radius;
        if (!(distance < HALO)) continue;
        // Runs from 1 at the disc's edge (2.2 - 1.35 = 0.85) to 0 at the halo's end. At distance
        // 1.525 it is 0.5, so the sun's share is 0.25 * 0.72 = 0.18.
        const float fade = num::clamp((HALO - distance) / 1.35F, 0.0F, 1.0F);
        row[x].albedo = packed(sky + way * (distance < CORE ? 1.0F : fade * fade * 0.72F));
    }
}

} // namespace
} // namespace pixel_core

PixelCore::PixelCore(std::span<const uint32_t> palette_colours)
    : materials(pixel_core::default_materials()), palette(CorePalette::build(palette_colours)),
      bloom_r(FRAME_PIXELS / 4), bloom_g(FRAME_PIXELS / 4), bloom_b(FRAME_PIXELS / 4),
      bloom_scratch(pixel_core::BLOOM_SCRATCH), bloom_scratch16(pixel_core::BLOOM_SCRATCH16) {
    for (size_t i = 0; i < srgb_to_linear.size(); ++i) {
        srgb_to_linear[i] = pixel_core::srgb_to_linear(static_cast<float>(i) / 255.0F);
    }
    // The index is linear light times 4095. The value is rounded to 8 bits and then loses its low
    // three, so 255 gives 31 and 128 gives 16.
    for (size_t i = 0; i < linear_to_srgb5.size(); ++i) {
        const float linear = std::min(static_cast<float>(i) * (1.0F / 4095.0F), 1.0F);
        linear_to_srgb5[i] = num::to_u8(pixel_core::linear_to_srgb(linear) * 255.0F + 0.5F) >> 3;
    }
    for (int y = 0; y < FRAME_HEIGHT; ++y) {
        const GPixel sky{.albedo = pixel_core::packed(pixel_core::sky_at(*this, y))};
        std::fill_n(&gbuf.at(0, y), FRAME_WIDTH, sky);
    }
}

void PixelCore::begin_frame(float new_camera_x, float new_time) {
    const auto start = pixel_core::profile_begin();
    camera_x = new_camera_x;
    time = new_time;
    scroll_x = num::to_i32(num::floor(camera_x));
    scroll_y = 0;
    scroll_origins[0] = {num::to<int16_t>(num::floor(0.1F * camera_x)), 0};
    scroll_origins[1] = {num::to<int16_t>(num::floor(camera_x)), 0};
    lights.clear();
    const auto views = pixel_core::place_layers(*this);
    pixel_core::share_rows(0, [&](int first, int last) {
        for (int y = first; y < last; ++y) {
            GPixel* row = &gbuf.at(0, y);
            const LightColour sky = pixel_core::sky_at(*this, y);
            std::fill_n(row, FRAME_WIDTH, GPixel{.albedo = pixel_core::packed(sky)});
            pixel_core::put_layers(views, y, row);
            if (sun) pixel_core::put_sun(*this, y, sky, row);
        }
    });
    pixel_core::profile_begun(start);
}
