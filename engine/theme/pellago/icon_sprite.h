// Small models as pictures: drawn, outlined, cropped, and drawn anew in another size until they fill their box. The
// render context is scratch paper: what it held is lost.
#pragma once

#include "engine/base/function_ref.h"
#include "engine/theme/pack_image.h"
#include "engine/theme/pellago/hero_props.h"

#include <cstdint>

struct RenderContext;

namespace panorama {

// The picture of a hero prop that fills the box; `tint` has 24 bits, red lowest.
IconSprite render_icon_sprite(RenderContext& context, HeroPropKind kind, uint8_t variant, uint32_t tint, int box_width,
                              int box_height);

} // namespace panorama

namespace theme_pellago {

// From where a model is seen, in radians.
struct IconView {
    float yaw = 0.42F;
    float elevation = 0.62F;
};

// One picture at the present kit_scale, with an outline in a margin of one pixel. 1 x 1 when `draw` drew nothing.
IconSprite render_model_sprite(RenderContext& context, IconView view, FunctionRef<void(RenderContext&)> draw);
// Calls `render` up to five times, with other values of kit_scale, until its sprite fills the box.
IconSprite fit_sprite(int box_width, int box_height, FunctionRef<IconSprite()> render);

// Copies the sprite around a point, at scale 1 or 2, without blending.
void blit_sprite(PackImage& image, const IconSprite& sprite, int centre_x, int centre_y, int scale);

} // namespace theme_pellago
