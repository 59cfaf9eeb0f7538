// Small animals and a ghost, for scenes and for the actors of a cart.
#pragma once

#include "engine/base/vec.h"
#include "engine/kit/entity_look.h"
#include "engine/kit/sample_count.h"

#include <cstdint>

struct RenderContext;

namespace kit {

struct CreatureStance {
    Vec3 at{}; // on the ground
    float facing = 0;
    float size = 1;
    float phase = 0; // in radians
    bool moving = false; // walks; a cat sits otherwise
};

// Its limbs join the capsule shadows. Charges nothing.
void draw_creature(RenderContext& context, CreatureKind kind, uint32_t colour, const CreatureStance& stance);

// A bird far away, which only flaps; its phase is in cycles.
void draw_small_bird(RenderContext& context, SampleCount& samples, uint32_t colour, Vec3 at, float phase);

} // namespace kit
