#include "engine/cart/houses/building.h"

#include "engine/cart/houses/facade.h"
#include "engine/kit/shapes.h"
#include "engine/render/ink_tag.h"

#include <algorithm>
#include <cmath>

namespace cart_render {
namespace {

using colour::rgb;

BuildingSpec building_spec(const CartRecord& record, const CartProp& prop, uint32_t index) {
    BuildingSpec spec;
    spec.x0 = prop.x - prop.w / 2;
    spec.y0 = prop.y - prop.d / 2;
    spec.x1 = prop.x + prop.w / 2;
    spec.y1 = prop.y + prop.d / 2;
    spec.base = prop.z;
    spec.floors = std::clamp<uint8_t>(prop.floors, 1, 5);
    spec.roof_pitch = num::clamp(0.32F * prop.d, 0.8F, 1.8F);

    spec.door_pos = prop.door_offset;
    spec.facing = prop.facing;
    spec.blank_a = prop.suppress_front;
    spec.blank_b = prop.suppress_side;
    spec.balconies = prop.balcony;
    spec.awning = prop.awning;
    spec.second_glazing = record.time_of_day != TimeOfDay::day; // the lamps are lit

    spec.seed = index * 17 + 3;
    spec.style = prop.style;
    spec.condition = prop.condition;
    spec.material = prop.material;
    spec.roof_shape = prop.condition == BuildingCondition::ruined ? RoofShape::flat : prop.roof;
    spec.ridge = prop.gable_along_y;
    spec.is_tower = prop.kind == PropKind::tower;
    spec.stilts = prop.supports;
    spec.quoins = prop.corner_quoins;
    spec.ivy = prop.ivy || prop.condition == BuildingCondition::overgrown;
    spec.chimney = prop.style == BuildingStyle::plain && spec.roof_shape == RoofShape::gable && prop.floors == 1;
    spec.cricket_cart = record.is_championship();

    spec.wall_colour = rgb(prop.color);
    spec.roof_colour = rgb(prop.roof_color);
    spec.trim_colour = rgb(244, 234, 214);
    return spec;
}

// Parts of a building without an ink of its own are outlined in a darker tone of their colour, and plants not at all.
uint32_t ink_for(const RenderContext& context, uint32_t colour) {
    return kit::own_or_tinted_tag(context, colour, 0xC7);
}

// --- Towers ---

void draw_tower_cap(RenderContext& context, const BuildingSpec& spec, float x, float y, float top, float radius) {
    const InkScope ink(context, ink_for(context, spec.roof_colour));
    const RoofSpec cap = {std::max(spec.roof_pitch, 0.9F * radius),
                          spec.roof_shape == RoofShape::dome ? RoofShape::dome : RoofShape::cone};
    const float reach = radius + 0.22F;
    kit::draw_dome(context, MaterialKind::tile, spec.roof_colour, x - reach, y - reach, x + reach, y + reach,
                   top + 0.16F, [&](float u, float v) { return kit::roof_height(cap, u, v); });
}

void draw_tower(RenderContext& context, const BuildingSpec& spec, float eaves) {
    const bool ruined = spec.condition == BuildingCondition::ruined;
    const float x = (spec.x0 + spec.x1) / 2;
    const float y = (spec.y0 + spec.y1) / 2;
    const float radius = std::min(spec.x1 - spec.x0, spec.y1 - spec.y0) / 2;
    const float top = ruined ? std::max(eaves - 0.55F, spec.base + 1.6F) : eaves;
    {
        const InkScope ink(context, ink_for(context, spec.wall_colour));
        draw_round_tower(context, spec, x, y, top, radius);
    }
    if (spec.ivy) {
        const InkScope ink(context, kit::own_tag_or(context, INK_NEVER));
        // On a plane that touches the drum in the middle of the ivy, toward the camera.
        FacadeFrame frame = {x, y, -0.6594F, 0.7518F, 0.7518F, 0.6594F};
        const float width = 1.1F * radius;
        const Vec3 start = frame.point(-width / 2, 0, radius);
        frame.x = start.x;
        frame.y = start.y;
        draw_ivy(context, frame, spec.seed + 13, width, top - spec.base, spec.base);
    }
    if (!ruined) draw_tower_cap(context, spec, x, y, top, radius);
    cast_tower_shadow(context, {x, y}, top, radius);
}

// --- Houses ---

void draw_house_front(RenderContext& context, const BuildingSpec& spec, float eaves) {
    {
        const InkScope ink(context, ink_for(context, spec.wall_colour));
        draw_house_walls(context, spec, eaves, cached_shade_ramp(spec.trim_colour));
    }
    const Facade door = door_facade(spec);
    if (spec.awning && !door.blank) {
        const InkScope ink(context, ink_for(context, rgb(*spec.awning)));
        draw_awning(context, spec, door.frame, door_position(spec), door.length);
    }
    if (!spec.ivy) return;
    const InkScope ink(context, kit::own_tag_or(context, INK_NEVER));
    const float height = eaves - spec.base;
    if (!door.blank) draw_ivy(context, door.frame, spec.seed, door.length, height, spec.base);
    const Facade side = facade_beside_door(spec);
    if (spec.condition == BuildingCondition::overgrown && !side.blank) {
        draw_ivy(context, side.frame, spec.seed + 29, side.length, 0.85F * height, spec.base);
    }
}

// The slopes of a house; its gables are left open for the wall to fill.
std::optional<float> slope_height(const RoofSpec& roof, float u, float v) {
    if (roof.shape == RoofShape::gable || roof.shape == RoofShape::vault) {
        float& along_ridge = roof.swap ? v : u;
        along_ridge = num::clamp(along_ridge, -1.0F, 1.0F);
    }
    return kit::roof_height(roof, u, v);
}

void draw_pitched_roof(RenderContext& context, const BuildingSpec& spec, float eaves) {
    constexpr float OVERHANG = 0.24F, BOARD = 0.05F;
    const float x0 = spec.x0 - OVERHANG;
    const float y0 = spec.y0 - OVERHANG;
    const float x1 = spec.x1 + OVERHANG;
    const float y1 = spec.y1 + OVERHANG;
    const RoofSpec roof = {spec.roof_pitch, spec.roof_shape, spec.ridge};
    const uint32_t roof_ink = ink_for(context, spec.roof_colour);
    const auto cover = [&](const RoofSpec& part) {
        const InkScope ink(context, roof_ink);
        kit::draw_dome(context, MaterialKind::tile, spec.roof_colour, x0, y0, x1, y1, eaves,
                       [&](float u, float v) { return slope_height(part, u, v); });
    };
    cover(roof);
    if (spec.roof_shape == RoofShape::dome || spec.roof_shape == RoofShape::cone) cover({}); // its corners lie flat
    if (spec.roof_shape == RoofShape::gable || spec.roof_shape == RoofShape::vault) {
        const InkScope ink(context, ink_for(context, spec.wall_colour));
        draw_gable_end(context, spec, eaves, OVERHANG);
    }
    const InkScope ink(context, roof_ink);
    context.draw_box(spec.trim_colour, spec.ridge ? x1 - BOARD : x0, spec.ridge ? y0 : y1 - BOARD, eaves - 0.06F, x1,
                     y1, eaves + 0.03F, 8);
}

void draw_roof(RenderContext& context, const BuildingSpec& spec, float eaves) {
    if (spec.roof_shape == RoofShape::flat) {
        const InkScope ink(context, ink_for(context, spec.wall_colour));
        draw_flat_roof(context, spec, eaves);
    } else {
        draw_pitched_roof(context, spec, eaves);
    }
    if (spec.condition == BuildingCondition::overgrown) {
        const InkScope ink(context, kit::own_tag_or(context, INK_NEVER));
        draw_roof_plants(context, spec, eaves);
    }
}

void draw_chimney(RenderContext& context, const BuildingSpec& spec, float eaves) {
    constexpr uint32_t BRICK = rgb(158, 96, 76);
    const InkScope ink(context, ink_for(context, BRICK));
    const float x = spec.x0 + (spec.x1 - spec.x0) * (0.22F + 0.56F * kit::hash_noise2(spec.seed, 5));
    const float y = spec.y0 + 0.32F * (spec.y1 - spec.y0);
    const float top = eaves + spec.roof_pitch + 0.45F;
    context.draw_box(BRICK, x - 0.2F, y - 0.2F, eaves, x + 0.2F, y + 0.2F, top, 6);
    context.draw_box(spec.trim_colour, x - 0.26F, y - 0.26F, top, x + 0.26F, y + 0.26F, top + 0.09F, 7);
}

void cast_house_shadow(RenderContext& context, const BuildingSpec& spec, float eaves) {
    constexpr float SPACING = 1.2F;
    const float height = spec.base + (eaves - spec.base) / 2;
    for (float x = spec.x0 + 0.4F; x < spec.x1; x += SPACING) {
        for (float y = spec.y0 + 0.4F; y < spec.y1; y += SPACING) {
            context.cast_shadow_blob(1, x, y, height, 0.9F, 0.4F);
        }
    }
}

void draw_house(RenderContext& context, const BuildingSpec& spec, float eaves) {
    draw_house_front(context, spec, eaves);
    draw_roof(context, spec, eaves);
    if (spec.chimney) draw_chimney(context, spec, eaves);
    cast_house_shadow(context, spec, eaves);
}

} // namespace

void draw_building(const CartRecord& record, const CartProp& prop, uint32_t index, RenderContext& context) {
    const BuildingSpec spec = building_spec(record, prop, index);
    const float eaves = spec.base + FLOOR_HEIGHT * static_cast<float>(spec.floors);
    if (spec.stilts && spec.base > 0.15F) {
        const InkScope ink(context, ink_for(context, post_colour(spec)));
        draw_stilts(context, spec);
    }
    if (spec.is_tower) draw_tower(context, spec, eaves);
    else draw_house(context, spec, eaves);
}

} // namespace cart_render
