// Smaller parts of props: plain archways, leafy bushes, flower beds, mountains and the cables that leave a street.
#pragma once

#include "engine/cart/view/landforms.h"
#include "engine/record/record.h"
#include "engine/render/render_context.h"

#include <cstdint>
#include <optional>

namespace cart_render {

// Spans along x and always stands on the ground. `height` is that of its jambs.
void draw_archway(RenderContext& context, uint32_t colour, float x, float y, float half_width, float height);

void draw_mountain_body(RenderContext& context, const Landform& mountain, uint32_t colour, std::optional<uint32_t> cap);

struct LeafyBush {
    float x = 0;
    float y = 0;
    float z = 0;
    float width = 1;
    float height = 1;
    uint32_t leaf = 0;
    std::optional<uint32_t> accent; // of its berries or blossoms
    uint32_t seed = 0;
};
void draw_leafy_bush(RenderContext& context, const LeafyBush& bush);

// Clumps along the width of the prop. `index` is its place in the record's prop list.
void draw_flower_bed(RenderContext& context, int clumps, const CartProp& prop, uint32_t index);

// Cables from both ends of a power line onward out of sight. `direction` is the unit vector from its first pole to its
// second, `top` the height of the poles.
void draw_outgoing_cables(RenderContext& context, const CartProp& prop, Vec2 direction, float top);

} // namespace cart_render
