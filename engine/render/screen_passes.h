// Passes over the whole frame that give a painted picture its finished look: ground darkened by what stands near it
// and by shadows, outlines in ink, a tint. Most are functions of RenderContext; here stands what others use of them.
//
// After the bake: apply_ambient_occlusion, apply_ground_shadows, apply_light_preset, apply_ink_outlines(0).
// In every frame: flush_capsule_shadows, apply_static_shadows, apply_rim_and_ink.
#pragma once

#include "engine/render/canvas.h"

#include <cstdint>

struct RenderContext;

// In the receiver mask: what others walk on though it moves itself. It takes their shadows where it stands in this
// frame, at its cover_depth.
inline constexpr uint8_t MOVING_RECEIVER = 2;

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
