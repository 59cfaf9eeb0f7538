// Whole towns that a cart can ask for by name.
#pragma once

#include "engine/record/world_plan.h"

#include <string_view>

namespace arch {

// Adds the town's pieces behind those that the plan already has, stretched to the arena's half extents. A name that is
// no preset's changes nothing.
void apply_world_preset(std::string_view name, float half_w, float half_h, WorldPlan& plan);

} // namespace arch
