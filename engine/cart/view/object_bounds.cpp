#include "engine/cart/houses/building.h"
#include "engine/cart/view/view.h"

#include <cmath>

namespace cart_render {

namespace {

// How far a prop may reach from the projection of its foot, in units of 10 pixels.
struct Reach {
    float sideways = 0;
    float up = 0;
    float down = 0;
};

Reach landform_reach(const CartProp& prop) {
    const float rise = prop.kind == PropKind::mountain ? 1.3F : 1.1F;
    const float top = rise * std::fmax(prop.h, 1.0F) + std::fmax(prop.z, 0.0F);
    const float width = (prop.w + prop.d) / 2.0F;
    return {0.72F * width + 1.15F * top + 4.5F, 0.38F * width + 1.05F * top + 4.5F, 0.38F * width + 4.0F};
}

Reach standing_reach(float radius, float height) {
    const float wide = 1.6F * radius;
    return {wide + 1.7F * height + 6.0F, wide + 1.4F * height + 8.0F, wide + 0.6F * height + 6.0F};
}

Reach tree_reach(const CartProp& prop) {
    const float size = std::fmax(prop.h, 1.0F);
    return standing_reach(3.0F * size + 1.5F, 4.8F * size + std::fmax(prop.z, 0.0F));
}

Reach other_reach(const CartProp& prop) {
    const float width = std::fmax(prop.w, prop.d);
    const float radius = 0.75F * std::fmax(width, 1.0F) + (prop.arch_styled ? 0.8F : 0.0F);
    const bool has_floors = prop.kind == PropKind::house || prop.kind == PropKind::tower;
    const float floors = has_floors ? FLOOR_HEIGHT * static_cast<float>(prop.floors) + 2.0F : 0.0F; // with the roof
    const float height = std::fmax(std::fmax(prop.h, 1.0F), floors) + std::fmax(prop.z, 0.0F) +
                         (prop.kind == PropKind::arch ? 0.6F * width : 0.0F) + (prop.battlements ? 0.8F : 0.0F);
    return standing_reach(radius, height);
}

Reach reach_of(const CartProp& prop) {
    switch (prop.kind) {
    case PropKind::tree:
    case PropKind::pine:
    case PropKind::willow:
    case PropKind::banyan: return tree_reach(prop);
    case PropKind::wheat:
    case PropKind::mountain:
    case PropKind::hill: return landform_reach(prop);
    default: return other_reach(prop);
    }
}

} // namespace

bool object_on_screen(const RenderContext& context, const CartProp& prop) {
    const Projected foot = context.project(prop.x, prop.y, 0);
    const Reach reach = reach_of(prop);
    return foot.x + reach.sideways * 10.0F >= 0 && foot.x - reach.sideways * 10.0F < float{FRAME_WIDTH} &&
           foot.y + reach.down * 10.0F >= 0 && foot.y - reach.up * 10.0F < float{FRAME_HEIGHT};
}

} // namespace cart_render
