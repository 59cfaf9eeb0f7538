// The house cat of the scenes: striped, plump, and sometimes in a hat.
#pragma once

#include "engine/base/vec.h"
#include "engine/kit/sample_count.h"
#include "engine/render/colour.h"

#include <optional>

struct RenderContext;

struct TabbyPalette {
    RGB coat;
    RGB stripe;
    RGB cream; // belly, paws, muzzle and the tip of the tail
};

struct TabbyHat {
    RGB colour;
    RGB band;
};

namespace kit {

struct TabbyStance {
    Vec3 at{}; // on the ground
    float facing = 0;
    float size = 1;
    float stride = 0; // how far the walk has come, in cycles
    float amp = 0;    // how far the legs swing: 0 stands, 1 walks
    float turn = 0;   // of the head against the body
    float phase = 0;  // of the tail, in cycles
};

// Leaves no ink tag set.
void draw_tabby(RenderContext& context, SampleCount& samples, const TabbyPalette& palette,
                const std::optional<TabbyHat>& hat, const TabbyStance& stance);

} // namespace kit
