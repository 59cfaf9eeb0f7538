/*
 * Turns a building's footprint into its two visible wall planes, decides where the door lies along
 * one of them, and paints flat panels there. Each plane is a frame with a length, and positions on
 * it are a distance along the wall, a height and an offset outwards. Random choices depend only on
 * the building's seed and a key, so repeated calls agree.
 */
#include "engine/cart/houses/facade.h"

#include "engine/render/math.h"

namespace cart_render {

float building_hash(const BuildingSpec& spec, float k) {
    return math::hash2(k * 1.13F + static_cast<float>(spec.seed) * 0.37F, k * 0.71F + 2);
}

// Distance runs from x0 here and from y0 in side_face, so on both faces the far end is the shared
// corner at x1, y1.
Facade front_face(const BuildingSpec& spec) {
    return {{spec.x0, spec.y1, 1, 0, 0, 1}, spec.x1 - spec.x0, spec.blank_a};
}

Facade side_face(const BuildingSpec& spec) {
    return {{spec.x1, spec.y0, 0, 1, 1, 0}, spec.y1 - spec.y0, spec.blank_b};
}

Facade door_facade(const BuildingSpec& spec) { return spec.facing ? side_face(spec) : front_face(spec); }
Facade facade_beside_door(const BuildingSpec& spec) { return spec.facing ? front_face(spec) : side_face(spec); }

// A given position of 0.95 on a wall of length 5 is held to 0.84 and yields 4.2.
float door_position(const BuildingSpec& spec) {
    const float fraction =
        spec.door_pos ? num::clamp(*spec.door_pos, 0.16F, 0.84F) : 0.28F + 0.44F * building_hash(spec, 1);
    return fraction * door_facade(spec).length;
}

void draw_block_sides(RenderContext& context, const BlockSides& block) {
    constexpr int Y1_FACE = 3; // as the material box shades them
    constexpr int X1_FACE = 2;
    // The names bind by position, so they must follow the member order of BlockSides.
    const auto& [x0, y0, x1, y1, base, top, kind, colour] = block;
    const auto material = static_cast<uint8_t>(kind);
    context.draw_material_box(material, colour, Y1_FACE, x0, y1, x1, y1, base, top);
    context.draw_material_box(material, colour, X1_FACE, x1, y0, x1, y1, base, top);
}

uint32_t pixel_of(const BuildingSpec& spec, const Paint& paint) {
    const uint32_t colour = paint.source == Paint::Source::Wall   ? spec.wall_colour
                            : paint.source == Paint::Source::Trim ? spec.trim_colour
                                                                  : paint.colour;
    return shade_of(cached_shade_ramp(colour), paint.shade);
}

void draw_wall_panels(RenderContext& context, const FacadeFrame& frame, const BuildingSpec& spec, Vec2 anchor,
                      std::span<const WallPanel> panels) {
    for (const WallPanel& panel : panels) {
        const auto& [u0, u1, low, high] = panel.area;
        plot_wall_face(context, frame, pixel_of(spec, panel.paint), anchor.x + u0, anchor.x + u1, anchor.y + low,
                       anchor.y + high, panel.offset);
    }
}

} // namespace cart_render
