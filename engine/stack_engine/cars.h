// The built-in models for a cart's vehicle and entities, finalized and ready to be baked.
#pragma once

#include "engine/stack_engine/model.h"

#include <cstdint>
#include <optional>

namespace stack_engine {

// 22 x 34 x 16 voxels, its front at low y. The body colour's alpha does not matter.
StackModel build_car_model(uint32_t body, uint32_t stripe, uint32_t accent);

// By the numbers of an entity's look; nothing when that look has no model here.
std::optional<StackModel> build_entity_model(uint8_t look_kind, uint8_t look_sub_kind, uint32_t colour);

} // namespace stack_engine
