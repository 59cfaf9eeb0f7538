// The racing game's voxel models, finalized and ready to be baked, and where the scenery stands.
#pragma once

#include "engine/stack_engine/model.h"
#include "games/kurvane/track.h"

#include <cstdint>
#include <span>
#include <vector>

namespace kurvane_models {

// By the car's number in the car table; any other number gives the first car (cars.cpp).
StackModel build_car_model(uint32_t car);

// One for each TrackPropKind, in its order (scenery.cpp).
std::vector<StackModel> build_scenery_models();

// Landmarks, roadside and trees of a stage along its finished road (placement.cpp).
std::vector<TrackProp> place_scenery(uint32_t stage, std::span<const TrackSample> road);

} // namespace kurvane_models
