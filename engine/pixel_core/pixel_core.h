// The lit 2-D engine. A frame is always
//
//     core.begin_frame(camera_x, time);   // the sky and the painted layers
//     core.blit_sprite(...);              // whatever moves
//     core.lights.push_back(...);
//     core.render(canvas);                // lit, and in the colours of its palette
//
// Drawing leaves colour, depth, surface direction and material in `gbuf`; rendering makes light of them. Colours are
// 0xRRGGBB, unlike the canvas's.
#pragma once

#include "engine/base/vec.h"
#include "engine/pixel_core/draw.h"
#include "engine/pixel_core/layer.h"
#include "engine/pixel_core/lights.h"
#include "engine/pixel_core/palette.h"
#include "engine/pixel_core/sprite.h"
#include "engine/render/canvas.h"

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

struct CoreMaterial {
    float diffuse = 1;
    float shine = 0;
    float backlight = 0; // lets the sun through from behind, as leaves do
    float reflect = 0;   // mirrors what stands above the water line
    bool unlit = false;  // its colour reaches the frame unchanged
};

// Everything of a reflecting material below `row` mirrors what is above it.
struct WaterReflection {
    int32_t row = 0;
    float ripple = 0; // pixels to either side
    LightColour tint{1, 1, 1};
};

// A shaft of light from above.
struct LightBeam {
    float x0 = 0; // the middle of its top, in world pixels
    float y0 = 0;
    float half_width = 0; // at the top
    float slope = 0;      // columns to the side for each row down
    float growth = 0;     // of the half-width for each row down
    float length = 0;     // rows
    LightColour colour;
    float intensity = 1;
    uint8_t min_layer = 0; // it lights this depth and all behind it
    uint8_t steps = 0;     // bands across it; 0 is smooth
};

struct ScrollOrigin {
    int16_t x = 0;
    int16_t y = 0;
};

struct PixelCore {
    explicit PixelCore(std::span<const uint32_t> palette_colours);

    // --- What the owner sets before a frame, and keeps until it is set again ---

    std::optional<Vec2> sun; // the middle of its disc on the screen
    std::optional<WaterReflection> reflection;
    std::vector<LightBeam> beams;
    std::vector<CoreLayer> layers; // shown under every frame

    uint32_t sky_top = 0x162030;
    uint32_t sky_mid = 0x2C4256;
    uint32_t sky_bottom = 0x5C7A82;
    float sun_radius = 44; // pixels, at least 1
    uint32_t sun_color = 0xFFF2D0;

    LightColour ambient_near{0.16F, 0.19F, 0.24F}; // at layer 0
    LightColour ambient_far{0.22F, 0.26F, 0.30F};  // at layer 255
    float top_light = 0.28F;                       // how much brighter surfaces are that face up
    Vec2 sun_dir{-0.62F, -0.78F};                  // toward the sun on the screen
    LightColour sun_light{0.92F, 0.80F, 0.62F};
    float sun_strength = 0.85F;
    float sun_normal_weight = 0.45F; // how much a surface's direction counts
    int32_t sun_shadow_steps = 28;   // reach of the shadows in pixels, from 4 to 96; below 1 there are none
    float sun_shadow_depth = 0.28F;  // light left in full shadow
    LightColour fog_near{0.18F, 0.24F, 0.28F};
    LightColour fog_far{0.34F, 0.44F, 0.48F};
    float fog_density = 0.55F;
    LightColour rim_color{0.85F, 0.90F, 0.96F};
    float rim_strength = 0.18F;
    float bounce_strength = 0.85F; // light thrown back by what stands around
    LightColour black_lift{0.02F, 0.022F, 0.028F};
    float lift_knee = 2.2F; // at least 1.5
    float lift_luma_weight = 0.45F;
    float bloom_threshold = 0.92F;
    float bloom_strength = 1.25F;
    float bloom_spread = 0.35F;
    float bloom_tint = 0.82F; // share of the bloom that takes the colour of the surface under it
    float bloom_tint_gain = 2.2F;
    float emission_gain = 2.8F;
    float exposure = 1.05F;
    float lit_max = 0.88F;
    float dither_strength = 0.38F;
    float far_dither_strength = 0.18F;
    uint32_t silhouette_color = 0x0B0D10;
    float silhouette_albedo = 0.12F; // share of their own colour that silhouettes keep
    uint8_t fog_start_layer = 132;
    uint8_t unlit_max_layer = 28; // up to here things are silhouettes
    std::array<CoreMaterial, 32> materials; // plain but for SHINY, LEAFY, WATERY and UNLIT

    // --- The frame ---

    std::vector<PointLight> lights; // of this frame: begin_frame empties them
    Layer<GPixel> gbuf;

    float camera_x = 0; // the world's column at the left edge of the screen
    float time = 0;     // seconds
    int32_t scroll_x = 0;
    int32_t scroll_y = 0;
    std::array<ScrollOrigin, 32> scroll_origins{}; // by the scroll slot of a pixel

    void begin_frame(float camera_x, float time);
    void render(Canvas& canvas);

    // --- Drawing, in world pixels. What is nearer stays; at equal depth the later wins. ---

    // One pixel of a painter's own. An `occluder` of 0 leaves what the place has.
    void plot(int32_t x, int32_t y, const GPixel& pixel) {
        const auto screen = [](int32_t world, int32_t scroll) {
            return static_cast<int32_t>(static_cast<uint32_t>(world) - static_cast<uint32_t>(scroll));
        };
        x = screen(x, scroll_x);
        y = screen(y, scroll_y);
        if (!inside_frame(x, y) || pixel.layer > gbuf.at(x, y).layer) return;
        GPixel& place = gbuf.at(x, y);
        const uint8_t occluder = pixel.occluder ? pixel.occluder : place.occluder;
        place = pixel;
        place.albedo |= 0xFF000000;
        place.ao = 255;
        place.occluder = occluder;
        place.scroll_slot = 1;
    }
    // A brush stroke that goes from one width to the other. Wide strokes have an edge colour below.
    void stroke_polyline(std::span<const Vec2> points, uint32_t colour, float start_width, float end_width,
                         uint32_t edge_colour, uint8_t layer);
    // (x, y) is the middle of the sprite's lower edge. Slot k takes entry k - 1 of both lists.
    void blit_sprite(const CoreSprite& sprite, std::span<const uint32_t> colours, std::span<const uint8_t> emissions,
                     float x, float y, const BlitOptions& options);
    // The same in the colours of ART_PALETTE, turned clockwise around (x, y) by so many radians.
    void blit_sprite_rotated(const CoreSprite& sprite, std::span<const uint8_t> emissions, float x, float y,
                             float angle, const BlitOptions& options);
    // A pole or rope, 1 or 2 pixels thick.
    void draw_rod(uint32_t colour, uint32_t thickness, uint8_t layer, float x0, float y0, float x1, float y1);
    void fill_bevel_rect(int32_t x, int32_t y, int32_t w, int32_t h, uint32_t colour, BevelProfile profile,
                         uint8_t layer, uint8_t emission, uint8_t material);
    void fill_ellipse(int32_t cx, int32_t cy, int32_t rx, int32_t ry, uint32_t colour, uint8_t layer, uint8_t emission,
                      uint8_t material);
    void draw_line(uint32_t colour, uint8_t layer, uint8_t emission, float x0, float y0, float x1, float y1,
                   float width, uint8_t material);

    // --- What the stages of a render leave for the next one ---

    CorePalette palette;
    std::array<float, 256> srgb_to_linear;
    std::array<uint8_t, 4096> linear_to_srgb5; // 0 to 31

    // The two dearest stages run only when the scroll position is another. Reset these to make them run anyway.
    using Scroll = std::array<int32_t, 2>;
    std::optional<Scroll> sun_shadow_scroll;
    std::optional<Scroll> bounce_scroll;
    Layer<uint8_t> sun_shadow{255}; // 255 is lit
    Layer<float> bounce_r;
    Layer<float> bounce_g;
    Layer<float> bounce_b;

    // From here on a cell is 1, 2 or 4 pixels wide and high, as the lighting level has it.
    Layer<float> light_r; // of the point lights
    Layer<float> light_g;
    Layer<float> light_b;
    Layer<uint8_t> light_mask; // 1 where a point light can be seen
    Layer<float> lit_r;
    Layer<float> lit_g;
    Layer<float> lit_b;

    std::vector<float> bloom_r; // at half the frame's resolution
    std::vector<float> bloom_g;
    std::vector<float> bloom_b;
    std::vector<float> bloom_scratch; // the blurs' own
    std::vector<uint16_t> bloom_scratch16;

    void bloom();
};
