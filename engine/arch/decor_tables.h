// What stands at the doors of a town and in its districts.
#pragma once

#include "engine/arch/thing.h"
#include "engine/record/world_plan.h"

namespace decor {

// A thing with the room it needs around it, and where it stands: away from the wall and aside of the door, or across
// and down from the first thing of its group.
struct DecorItem {
    arch::Thing thing;
    float r = 0;
    float x = 0;
    float y = 0;
};

struct EntranceDecor {
    std::span<const DecorItem> items;
    bool symmetric = false; // else the sides may be exchanged
};

// Nothing for purposes without things of their own.
EntranceDecor entrance_decor(BuildingPurpose purpose);

extern const std::span<const DecorItem> TOWER_BASE;

// Companions of the first thing of a group
extern const std::span<const DecorItem> BESIDE_STALL;
extern const std::span<const DecorItem> BESIDE_CRATES;
extern const std::span<const DecorItem> BESIDE_FREIGHT;
extern const std::span<const DecorItem> BESIDE_BROKEN_PILLAR;
extern const std::span<const DecorItem> BESIDE_YARD_WOOD;

} // namespace decor
