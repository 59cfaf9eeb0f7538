// The stages of PixelCore::render, and how both processor cores share them.
#pragma once

#include "engine/base/core_worker.h"
#include "engine/base/function_ref.h"
#include "engine/pixel_core/pixel_core.h"

namespace pixel_core {

// `lighting` of the render settings. A cell of light is 1, 2 or 4 pixels wide and high.
enum class LightLevel : uint8_t { Full, Normal, Simple, Off };
constexpr int cell_shift(LightLevel level) { return static_cast<int>(level); }

// Numbers that the bloom works in: planes at a half, a quarter and an eighth of the frame's width and height.
inline constexpr size_t BLOOM_SCRATCH = FRAME_PIXELS / 4 + 2 * FRAME_PIXELS / 16 + 2 * (45 * 35);
inline constexpr size_t BLOOM_SCRATCH16 = 2 * 3 * (FRAME_PIXELS / 4 + FRAME_PIXELS / 16);

// Does the frame's rows, or those of a plane 2^shift times smaller, in four bands. The bands take turns between the
// cores, so that each has its part of the sky and of the ground.
inline void share_rows(int shift, FunctionRef<void(int first, int last)> band) {
    share_work(
        [&] {
            band(0, 68 >> shift);
            band(140 >> shift, 208 >> shift);
        },
        [&] {
            band(68 >> shift, 140 >> shift);
            band(208 >> shift, FRAME_HEIGHT >> shift);
        });
}

// The same for planes of light. The full level keeps to the calling thread.
inline void share_cells(LightLevel level, FunctionRef<void(int first, int last)> band) {
    if (level == LightLevel::Full) {
        band(0, FRAME_HEIGHT);
    } else {
        share_rows(cell_shift(level), band);
    }
}

inline LightColour linear_albedo(const PixelCore& core, uint32_t albedo) {
    const auto& linear = core.srgb_to_linear;
    return {linear[albedo >> 16 & 0xFF], linear[albedo >> 8 & 0xFF], linear[albedo & 0xFF]};
}

void reflect_water(PixelCore& core);
// The sun's shadows and the light that things throw back, of all that is drawn by now. Whoever calls this before
// drawing what moves keeps that out of both: they are worked out once for each scroll position.
void light_scenery(PixelCore& core);
void cast_sun_shadows(PixelCore& core);
void bounce_light(PixelCore& core);
void light_points(PixelCore& core, LightLevel level);

} // namespace pixel_core
