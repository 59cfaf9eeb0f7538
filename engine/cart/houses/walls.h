// The masonry props in their detailed form.
#pragma once

#include "engine/record/record.h"
#include "engine/render/render_context.h"

#include <cstdint>

namespace cart_render {

// `index` is the prop's place in the record's prop list. Samples carry the ink tag that the caller set.
void draw_wall_segment(RenderContext& context, const CartProp& prop, uint32_t index);
void draw_pillar(RenderContext& context, const CartProp& prop, uint32_t index);

} // namespace cart_render
