// The shadow that a round thing throws on level ground, for whoever shares the rows of the frame between the cores.
#pragma once

#include "engine/render/render_context.h"

struct ShadowBlob {
    uint8_t intensity = 1;
    Vec3 ground;      // under the thing
    float height = 0; // of the thing above it
    float radius = 0;
    float softness = 0;
};

// Marks what of the shadow falls into those rows.
void cast_shadow(RenderContext& context, const ShadowBlob& blob, FrameRows rows);
