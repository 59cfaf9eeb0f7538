#include "engine/scene/layered_stamp.h"

#include "engine/base/number.h"
#include "engine/scene/layered_sprites.h"

#include <algorithm>
#include <cmath>

namespace scene {
namespace {

void put_model_cell(WorldTarget& target, const SceneModelCell& cell, const ModelStamp& stamp, const VoxelTurn& turn,
                    uint32_t height, uint8_t palette_index) {
    const VoxelTurn::Place place = turn.at(static_cast<float>(cell.x), static_cast<float>(cell.y));
    const int32_t lift = num::round_to_i32(stamp.scale * static_cast<float>(cell.z));
    const int32_t shade = num::clamp(43 * cell.z / std::max(static_cast<int32_t>(height), 1), -22, 43) - 44;
    put_voxel_cell(target, stamp.x + place.column, stamp.y + (place.nearness >> 1) - lift,
                   {.depth = voxel_depth(stamp.layer, place.nearness + lift),
                    .value = palette_index,
                    .shade = static_cast<uint8_t>(shade),
                    .face = static_cast<uint8_t>(cell.flags & 1 ? 0 : cell.flags & 4 ? 2 : 1),
                    .half_size = num::to_i32(std::ceil(stamp.scale))}); // enlarged ones leave no gaps
}

Result<> stamp_cells(WorldTarget& target, const SceneModel& model, const ModelStamp& stamp) {
    const VoxelTurn turn(stamp.yaw, stamp.scale);
    for (const SceneModelCell& cell : model.cells) {
        const uint8_t index = TRY(palette_index(target, cell.color));
        put_model_cell(target, cell, stamp, turn, model.height, index);
    }
    return {};
}

void stamp_sprite(WorldTarget& target, const SceneModel& model, const ModelStamp& stamp) {
    const StackSprite sprite = bake_stack_sprite(target, *model.stack, stamp.yaw);
    const int32_t drop = num::to_i32(stamp.scale * static_cast<float>(model.height)) / 2;
    put_stack_sprite(target, sprite, stamp.x, stamp.y + drop, stamp.layer, stamp.scale);
}

} // namespace

Result<SceneBox> stamp_model(WorldTarget& target, std::string_view name, const ModelStamp& wanted) {
    const auto found = target.models.find(name);
    if (found == target.models.end()) return fail("stamp: unknown model '{}' (define it in art.models)", name);
    const SceneModel& model = found->second;
    ModelStamp stamp = wanted;
    stamp.scale = num::clamp(std::fmax(wanted.scale, 0.25F), 0.25F, 4.0F);

    const float reach = std::ceil(stamp.scale * static_cast<float>(model.height) +
                                  stamp.scale * 0.75F * static_cast<float>(model.width + model.depth));
    const auto x = static_cast<float>(stamp.x);
    const auto y = static_cast<float>(stamp.y);
    const SceneBox box{{x - reach, y - reach, static_cast<float>(stamp.layer)},
                       {x + reach, y + reach, static_cast<float>(stamp.layer)}};
    if (box.min.y >= FRAME_HEIGHT || box.max.y < 0 || box.max.x < 0 || box.min.x >= FRAME_WIDTH) return box;
    if (target.engine == RenderEngine::voxel) {
        TRY(stamp_cells(target, model, stamp));
    } else {
        stamp_sprite(target, model, stamp);
    }
    return box;
}

} // namespace scene
