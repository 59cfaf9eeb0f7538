#include "engine/scene/layered_sprites.h"

#include "engine/base/number.h"
#include "engine/pixel_core/layer.h"

#include <algorithm>
#include <cmath>

namespace scene {

// --- Brolund and Galdrin ---

StackSprite bake_stack_sprite(WorldTarget& target, const StackModel& model, float yaw) {
    constexpr float PITCH = 0.56F;
    static const StackLight EVEN_LIGHT; // the lit engine lights its sprites itself
    if (!target.stack_sprite) target.stack_sprite = std::make_shared<BakeTarget>(0, 0);
    BakeTarget& bake = *target.stack_sprite;
    const StackLight& light = target.stack_light ? *target.stack_light : EVEN_LIGHT;
    const BakeInfo info = stack_engine::bake_model_sprite(model, light, false, yaw, PITCH, 1, false, bake);
    return {std::span(bake.pixels).first(size_t{info.width} * info.height), info};
}

void put_stack_sprite(WorldTarget& target, const StackSprite& sprite, int32_t x, int32_t y, uint8_t layer,
                      float scale) {
    const auto scaled = [scale](auto size) { return num::round_to_i32(scale * static_cast<float>(size)); };
    const auto source = [step = 1 / scale](int32_t place, uint32_t size) {
        return std::min(num::to_u32(step * static_cast<float>(place)), size - 1);
    };
    const int32_t width = scaled(sprite.info.width);
    const int32_t height = scaled(sprite.info.height);
    const int32_t left = x - scaled(sprite.info.origin_x);
    const int32_t top = y - scaled(sprite.info.origin_y);
    // Round like a cushion.
    const auto normal = [](int32_t place, int32_t size) {
        const float half = static_cast<float>(size) / 2;
        return pixel_core::to_normal((static_cast<float>(place) - half) / std::fmax(half, 1.0F) * 65);
    };
    for (int32_t row = std::max(-top, 0); row < std::min(height, FRAME_HEIGHT - top); ++row) {
        const uint32_t* const pixels = &sprite.pixels[size_t{source(row, sprite.info.height)} * sprite.info.width];
        for (int32_t column = std::max(-left, 0); column < std::min(width, FRAME_WIDTH - left); ++column) {
            const uint32_t pixel = pixels[source(column, sprite.info.width)];
            if (pixel == 0) continue;
            put_layered_pixel(target, left + column, top + row, layer,
                              {.color = pixel & 0xFFFFFF,
                               .normal_x = normal(column, width),
                               .normal_y = normal(row, height)});
        }
    }
}

// --- Hesker ---

VoxelTurn::VoxelTurn(float yaw, float scale) : cosine_(std::cos(yaw) * scale), sine_(std::sin(yaw) * scale) {}

VoxelTurn::Place VoxelTurn::at(float x, float y) const {
    const float a = cosine_ * x - sine_ * y;
    const float b = sine_ * x + cosine_ * y;
    return {num::round_to_i32(a - b), num::round_to_i32(a + b)};
}

uint16_t voxel_depth(uint8_t layer, int32_t nearness) {
    return static_cast<uint16_t>(std::clamp(3 * layer + 1025 + nearness, 1, 65000));
}

void put_voxel_cell(WorldTarget& target, int32_t x, int32_t y, const VoxelCell& cell) {
    constexpr uint8_t LEFT_SIDE = 2;
    constexpr uint8_t RIGHT_SIDE = 1;
    VoxelViewCache& view = *target.view.cache;
    const auto layer = static_cast<uint8_t>(cell.depth < 1028 ? 1 : std::min((cell.depth - 1025) / 3, 255));
    const auto put = [&](int32_t column, int32_t row, uint8_t face) {
        if (!inside_frame(column, row)) return;
        const size_t pixel = static_cast<size_t>(row) * view.width + static_cast<size_t>(column);
        if (view.depth[pixel] > cell.depth) return;
        view.depth[pixel] = cell.depth;
        view.value[pixel] = cell.value;
        view.shade[pixel] = cell.shade;
        view.face[pixel] = face;
        target.layers.at(column, row) = layer;
    };
    for (int32_t row = 0; row < 2 * cell.half_size; ++row) {
        for (int32_t column = 0; column < 2 * cell.half_size; ++column) {
            const uint8_t side = column < cell.half_size ? LEFT_SIDE : RIGHT_SIDE;
            put(x + column, y + row, row < cell.half_size ? cell.face : side);
        }
    }
}

} // namespace scene
