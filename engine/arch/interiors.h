// The rooms behind a town's doors.
#pragma once

#include "engine/arch/town.h"

namespace arch {

// A wall across a room from y0 to y1, with an arch around `opening`.
struct PartitionWall {
    float x = 0;
    float y0 = 0;
    float y1 = 0;
    float opening = 0;
    float h = 0;
    MaterialKind material = MaterialKind::plaster;
    RGB color{};
    BuildingCondition condition = BuildingCondition::intact;
};
void partition_wall(std::vector<CartProp>& props, const PartitionWall& wall);

} // namespace arch
