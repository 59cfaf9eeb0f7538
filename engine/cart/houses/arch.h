// Gates and gateways: two piers and a round arch of wedge stones.
#pragma once

#include "engine/record/record.h"
#include "engine/render/render_context.h"

#include <cstdint>

namespace cart_render {

// A half ring of wedge stones that stands on the ends of its span.
struct StoneRing {
    float x = 0; // the middle of the span on the ground
    float y = 0;
    float springing = 0;  // the height that it rises from
    bool along_x = true;  // else it spans along y
    float half_span = 0;  // to the middle of the ring
    float half_thickness = 0;
    float keystone_rise = 0; // how far the keystone stands out
    bool broken = false;     // the crown has fallen
    uint32_t seed = 0;       // of the stones that have weathered
    Ramp stone{};
    Ramp weathered{};
};
void draw_stone_ring(RenderContext& context, const StoneRing& ring);

struct Arch {
    float x = 0;
    float y = 0;
    float base = 0;
    bool along_x = true;
    float half_span = 0.8F;
    float height = 0; // of the piers
    BuildingCondition condition = BuildingCondition::intact;
    MaterialKind material = MaterialKind::stone;
    uint32_t colour = 0;
    uint32_t seed = 0;
};
void draw_arch(RenderContext& context, const Arch& arch);
// The leaves that hang along the crown of an overgrown arch.
void draw_arch_garland(RenderContext& context, const Arch& arch);

} // namespace cart_render
