// The fighters of the clash cut-in: people with a blade or a shaft, a hovering orb, riflemen and a tank. They stand at
// x = 0 of the camera that looks straight at them.
#pragma once

#include "engine/render/colour.h"
#include "engine/render/render_context.h"

#include <cstdint>

namespace cutscene {

enum class UnitKind : uint8_t { Swordsman, Lancer, Hoverer, RifleSquad, Tank };

struct UnitView {
    float x = 0;       // how far it stands from its place
    float facing = 1;  // 1 right, -1 left
    float time = 0;    // seconds
    bool firing = false;
    bool defeated = false; // sunk into the ground
    RGB colour{};
};

// Kinds beyond the last are swordsmen.
void draw_unit(RenderContext& context, uint8_t kind, const UnitView& view);

} // namespace cutscene
