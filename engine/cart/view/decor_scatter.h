// The small things that a cart scatters over its ground.
#pragma once

struct CartRecord;
struct RenderContext;

namespace cart_render {

// Always the same things in the same places for a record.
void draw_decor(const CartRecord& record, RenderContext& context);

} // namespace cart_render
