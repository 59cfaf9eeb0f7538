// The picture that a scene draws into on the three world engines: 360x280 pixels with a layer each, which decides what
// stays visible where pieces overlap.
#pragma once

#include "engine/base/result.h"
#include "engine/base/vec.h"
#include "engine/render/canvas.h"
#include "engine/render/colour.h"
#include "engine/render/engines.h"
#include "engine/voxel_engine/view_cache.h"

#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

struct BakeTarget;  // engine/stack_engine/bake.h
struct PixelCore;   // engine/pixel_core/pixel_core.h
struct SpriteSpec;  // engine/scene/spec.h
struct StackLight;  // engine/stack_engine/light.h
struct StackModel;  // engine/stack_engine/model.h
struct VoxelFrame;  // engine/voxel_engine/render.h
struct VoxelVolume; // engine/voxel_engine/voxel_engine.h

struct EffectLight {
    int32_t x = 0; // on the screen
    int32_t y = 0;
    int32_t radius = 0;
    float power = 0;
    uint8_t layer = 0;
    RGB color;
};
inline constexpr size_t MAX_EFFECT_LIGHTS = 16;

// A cell of a model that can be seen; x and y are counted from the middle of the model, z from its foot.
struct SceneModelCell {
    int16_t x = 0;
    int16_t y = 0;
    int16_t z = 0;
    uint32_t color = 0; // 24 bits, red lowest
    uint8_t flags = 0;  // bit 0: nothing stands above it; bits 1 and 2 are set
};

struct SceneModel {
    std::vector<SceneModelCell> cells;
    uint32_t width = 0;
    uint32_t depth = 0;
    uint32_t height = 0;
    std::shared_ptr<const StackModel> stack; // finalized
};

// A solid of the sprite-stack engine, by which its finished model is found again.
struct SolidKey {
    uint32_t width = 0;
    uint32_t depth = 0;
    uint32_t height = 0;
    uint8_t shape = 0;
    uint32_t color = 0;
    auto operator<=>(const SolidKey&) const = default;
};

struct WorldTarget {
    RenderEngine engine = RenderEngine::stack;
    Layer<uint8_t> layers; // the highest put so far; 0 where nothing was put
    Layer<uint8_t> baked_layers;
    bool drawing = false; // a frame, over the restored bake
    std::vector<EffectLight> lights; // the bake's first
    size_t baked_lights = 0;
    std::map<std::string, SceneModel, std::less<>> models;

    // Only the scene's own engine has its part. The pointers are shared ones so that only those who use an engine need
    // its headers.

    // Brolund
    std::shared_ptr<Canvas> canvas;
    std::shared_ptr<Canvas> baked_canvas;
    std::shared_ptr<StackLight> stack_light;
    std::shared_ptr<BakeTarget> stack_sprite; // where models are turned into sprites
    std::map<SolidKey, std::shared_ptr<const StackModel>> solids; // at most 64

    // Galdrin. The bake goes into its first layer, a frame into its G-buffer.
    std::shared_ptr<PixelCore> core;

    // Hesker. The engine's frame starts from this view, and its volume takes these colours.
    VoxelView view;
    std::optional<VoxelViewCache> baked_view;
    VoxelPalette palette;
    std::unordered_map<uint32_t, uint8_t> palette_places; // by 24-bit colour
    size_t baked_colors = 0;                              // length of the palette after the bake
    std::shared_ptr<VoxelVolume> volume;
    std::shared_ptr<VoxelFrame> voxel_frame;
};

namespace scene {

// --- Bake and frame ---

// Keeps the picture, the layers, the lights and the colours as the bake left them.
void keep_baked_target(WorldTarget& target);
// Puts them back and turns to drawing. On Galdrin PixelCore::begin_frame does the rest.
void restore_baked_target(WorldTarget& target);

// --- Pixels ---

// One colour as the puts want it. Galdrin lights a pixel by its normal.
struct LayeredPaint {
    uint32_t color = 0; // 24 bits, red lowest
    uint8_t palette_index = 0;
    int8_t normal_x = 0;
    int8_t normal_y = 0;
};

// The colour's place in the frame's palette, which has room for 255. Only Hesker has one; the others give 0.
Result<uint8_t> palette_index(WorldTarget& target, uint32_t color);
// A paint without a normal.
Result<LayeredPaint> layered_paint(WorldTarget& target, RGB color);

// Of two puts the higher layer stays, of equal ones the later. What lies outside the picture is left out.
void put_layered_pixel(WorldTarget& target, int32_t x, int32_t y, uint8_t layer, const LayeredPaint& paint);
// The same for the pixels x0 <= x < x1, y0 <= y < y1.
void put_layered_block(WorldTarget& target, int32_t x0, int32_t y0, int32_t x1, int32_t y1, uint8_t layer,
                       const LayeredPaint& paint);
// Each cell covers scale x scale pixels; the sprite's middle lies at (x, y).
Result<> put_layered_sprite(WorldTarget& target, const SpriteSpec& sprite, int32_t x, int32_t y, int32_t scale,
                            uint8_t layer, bool mirror);

// The letters of captions: a byte for each row, the top one lowest, six pixels wide with bit 5 on the left.
uint64_t caption_glyph(char32_t character);

} // namespace scene
