// What a scene's script can say about a street part or a vehicle. Lengths are in world units, and those of 0 or less
// leave the choice to the drawer.
#pragma once

#include "engine/base/vec.h"

#include <cstdint>
#include <optional>

struct PartOptions {
    std::optional<Vec3> to{};        // where a part that spans something ends
    std::optional<uint32_t> color{}; // 24 bits, red lowest
    std::optional<uint32_t> color2{};
    std::optional<uint32_t> accent{};
    float yaw = 0;
    float scale = 1;
    float h = 0;
    float w = 0;
    float d = 0;
    float drop = 0;
    uint32_t steps = 0;
    float phase = 0; // in cycles
    uint32_t seed = 1;
    bool axis_x = true;
    bool trim = false;
};
