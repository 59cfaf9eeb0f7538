// Passes over the whole frame that give a painted picture its finished look: ground darkened by what stands near it
// and by shadows, outlines in ink, a tint. Most are functions of RenderContext; here stands what others use of them.
//
// After the bake: apply_ambient_occlusion, apply_ground_shadows, apply_light_preset, apply_ink_outlines(0).
// In every frame: flush_capsule_shadows, apply_static_shadows, apply_rim_and_ink.
#pragma once

#include "engine/render/canvas.h"

#include <cstdint>

struct RenderContext;

namespace kit {

// Tints the frame for a weather kind (1 to 3 and 6 to 8; the others leave it as it is).
void apply_light_preset(uint8_t kind, RenderContext& context);

} // namespace kit

// --- Ink outlines, for pictures of any size ---

// What the ink is drawn after, row by row.
struct InkLayers {
    const float* depth = nullptr;
    const uint32_t* tags = nullptr;
    const float* static_depth = nullptr; // when present, pixels that still have this depth are left alone
    int width = FRAME_WIDTH;
    int height = FRAME_HEIGHT;
};

// Draws outlines into the picture's colours as the ink settings say, on both cores.
void draw_ink_outlines(uint32_t* colour, const InkLayers& layers);

// The layers and, worked out from the settings, the look of the ink.
struct InkJob : InkLayers {
    float outline_step = 0; // how far a pixel must stand out from a neighbour to be outlined
    float crease_step = 0;  // and from both neighbours together to be a crease
    uint32_t outline_strength = 0; // in 256ths
    uint32_t crease_strength = 0;
    uint8_t tone = 0;
};

// One band of the picture. `rows` are its colours, beginning with those of `first_row`; neither the first nor the
// last row of the picture may be in it.
void ink_outline_rows(const InkJob& job, uint32_t* rows, int first_row, int end_row);
