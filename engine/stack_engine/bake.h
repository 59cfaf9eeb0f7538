// Turns voxel models into sprites: every slice is turned by the view's yaw, squashed by its pitch and drawn over the
// slice below it, lit, outlined and with the shadow that it casts.
//
// Bake into a target that is kept from bake to bake, then trim the result before the next one.
#pragma once

#include "engine/render/canvas.h"
#include "engine/stack_engine/light.h"
#include "engine/stack_engine/model.h"
#include "engine/stack_engine/span.h"

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

// A pixel of a cast shadow: it darkens what it is drawn over.
inline constexpr uint32_t CAST_SHADOW_PIXEL = 0x80000000;

struct BakeTarget {
    // Row by row, `width` to a row. The planes may be longer than the present bake.
    std::vector<uint32_t> pixels; // 0 is empty
    std::vector<uint8_t> coverage;    // 1 where the model is
    std::vector<uint8_t> shadow_mask; // 1 where its shadow is
    std::vector<uint8_t> glow_mask;   // 1 where a glowing voxel is seen
    std::vector<int16_t> slice_depth; // the highest slice drawn there, counted from 1
    uint32_t width = 0;
    uint32_t height = 0;
    PixelBox drawn; // everything outside is clear: most of a bake is

    std::unique_ptr<BakeTarget> workers; // where the second core bakes its frames, once it has some

    // Room for a bake of this size, so that no smaller one allocates.
    BakeTarget(uint32_t room_width, uint32_t room_height);
    // Clears the last picture and sets the size of the next.
    void resize(uint32_t new_width, uint32_t new_height);
};

// The size of a bake, and the pixel where the model's centre stands on the ground.
struct BakeInfo {
    uint32_t width = 0;
    uint32_t height = 0;
    uint32_t origin_x = 0;
    uint32_t origin_y = 0;
};

struct BakedSprite {
    std::vector<uint32_t> palette;   // entry 0 is transparent; less than full alpha marks a shadow
    std::vector<uint8_t> indices8;   // one for each pixel, row by row
    std::vector<uint16_t> indices16; // in place of them for palettes of more than 256 colours
    uint32_t width = 0;
    uint32_t height = 0;
    int32_t origin_x = 0; // the pixel that is drawn at the given point
    int32_t origin_y = 0;

    static BakedSprite from_pixels(uint32_t width, uint32_t height, int32_t origin_x, int32_t origin_y,
                                   std::span<const uint32_t> pixels);

    // Shadow pixels multiply what is there by shade/256.
    void draw(Canvas& canvas, int32_t x, int32_t y, uint32_t shade) const;
    // On wet ground below row y. `strength` from 0 to 256, time in seconds.
    void draw_reflection(Canvas& canvas, int32_t x, float time, int32_t y, uint32_t strength) const;
};

// Frame i shows the model turned by i/count of a full turn.
struct RotationSet {
    std::vector<BakedSprite> frames;
    uint32_t count = 1;

    // The frame that shows the model turned by an angle in radians. There must be frames.
    const BakedSprite& facing(float angle) const;
};

namespace stack_engine {

// The model must be finalized. `pitch` is the sine of the view's elevation, `slice_step` the pixels from slice to
// slice. With `light_in_model` light and shadow turn with the model.
BakeInfo bake_model_sprite(const StackModel& model, const StackLight& light, bool cast_shadow, float yaw, float pitch,
                           float slice_step, bool light_in_model, BakeTarget& target);

// Cuts the last bake to what is visible.
BakedSprite trim_baked_sprite(const BakeTarget& target, const BakeInfo& info);

// Appends the next `added` frames of a RotationSet of `count`; the cores share them.
void bake_frames(std::vector<BakedSprite>& frames, uint32_t added, uint32_t count, const StackModel& model,
                 const StackLight& light, float pitch, bool cast_shadow, bool light_in_model, BakeTarget& target);
RotationSet bake_rotations(const StackModel& model, uint32_t count, const StackLight& light, float pitch,
                           bool cast_shadow, bool light_in_model, BakeTarget& target);

} // namespace stack_engine
