// The light that falls on one pixel of a lit 2-D frame, from everywhere.
#pragma once

#include "engine/pixel_core/stages.h"

#include <array>
#include <vector>

namespace pixel_core {

// Things far behind take less of lamps and bounced light.
constexpr float fade_with_depth(int layer, float rate) {
    if (layer < 141) return 1.0F;
    const float depth = static_cast<float>(layer - 140) * rate;
    return 1.0F / (1.0F + depth + depth * depth * 0.5F);
}
inline constexpr auto DEPTH_FADE = [] {
    std::array<float, 256> fade{};
    for (int layer = 0; layer < 256; ++layer) fade[static_cast<size_t>(layer)] = fade_with_depth(layer, 0.0229167F);
    return fade;
}();

// Division is slow on the handheld.
inline constexpr auto UNIT_NORMALS = [] {
    std::array<float, 256> units{};
    for (int i = -128; i < 128; ++i) units[static_cast<uint8_t>(i)] = static_cast<float>(i) / 127.0F;
    return units;
}();
inline constexpr auto UNIT_BYTES = [] {
    std::array<float, 256> units{};
    for (int i = 0; i < 256; ++i) units[static_cast<size_t>(i)] = static_cast<float>(i) / 255.0F;
    return units;
}();
inline float unit_normal(int8_t normal) { return UNIT_NORMALS[static_cast<uint8_t>(normal)]; }

// What does not change within a frame.
struct Shader {
    Shader(const PixelCore& core, LightLevel level);

    // `cell` is the pixel's place in the planes of light.
    LightColour shade(int x, int y, size_t cell) const;

    const PixelCore& core;
    LightLevel level;

private:
    struct Depth {
        LightColour ambient;
        float bounce = 0;
        float fog = 0; // share
        LightColour fog_colour;
    };

    // A beam at one row of the screen.
    struct BeamCut {
        float middle = 0;
        float half_width = 0; // 0 where the beam doesn't reach
        float fade = 0;       // 1 at its top
    };

    std::vector<BeamCut> cut_beams() const;
    LightColour beams_at(uint8_t layer, int x, int y) const;
    LightColour lit(const GPixel& pixel, const CoreMaterial& material, LightColour albedo, int x, int y,
                    size_t cell) const;
    LightColour lifted(LightColour colour, LightColour albedo) const;
    bool has_rim(const GPixel& pixel, int x, int y) const;

    std::array<Depth, 256> depths_; // by layer
    Vec2 sun_;                      // a unit long
    int rim_x_ = 0;                 // the neighbour toward the sun
    int rim_y_ = 0;
    float left_ = 0;                 // the world's column at the left edge
    std::vector<LightBeam> beams_;   // those in view: a wide world has many
    std::vector<BeamCut> beam_cuts_; // of all of them at the first row, then at the next
    LightColour silhouette_;
    bool lifts_ = false; // dark values, that is
    float knee_ = 0;
};

// Shades every cell of light into `lit_r`, `lit_g` and `lit_b`.
void composite(const Shader& shader, PixelCore& core);
// Adds the bloom and brings the frame into the colours of the palette.
void grade(const Shader& shader, Canvas& canvas);

} // namespace pixel_core
