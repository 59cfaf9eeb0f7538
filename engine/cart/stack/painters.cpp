// The things that every sprite-stack world shows, in a few colours of its cart.
#include "engine/cart/stack/painters.h"

#include "engine/base/result.h"
#include "engine/cart/stack/brush.h"
#include "engine/record/record.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>

namespace stack_cart {
namespace {

constexpr uint8_t DULL = 1; // gloss classes
constexpr uint8_t GLOSSY = 2;
constexpr uint8_t GLASS = 3;

// --- The cart's colours ---

const CartProp* first_prop(const CartRecord& record, std::initializer_list<PropKind> kinds) {
    const auto prop = std::ranges::find_if(record.props, [&](const CartProp& candidate) {
        return std::ranges::find(kinds, candidate.kind) != kinds.end();
    });
    return prop == record.props.end() ? nullptr : &*prop;
}

struct BuildingColours {
    uint32_t wall = colour::pixel(214, 202, 182);
    uint32_t roof = colour::pixel(176, 76, 62);
};

BuildingColours building_colours(const CartRecord& record) {
    const CartProp* building = first_prop(record, {PropKind::house, PropKind::tower});
    if (building == nullptr) return {};
    return {colour::pixel(building->color), colour::pixel(building->roof_color)};
}

uint32_t entity_colour(const CartRecord& record, EntityRole role, uint32_t other) {
    const auto entity = std::ranges::find(record.entities, role, &CartEntity::role);
    return entity == record.entities.end() ? other : colour::pixel(entity->color);
}

// --- Nature ---

StackModel build_tree(const CartRecord& record, uint32_t) {
    constexpr uint32_t BARK = 0xFF2E4868, DARK_BARK = 0xFF203048;
    const CartProp* example =
        first_prop(record, {PropKind::tree, PropKind::pine, PropKind::willow, PropKind::banyan, PropKind::palm});
    const uint32_t leaves = example == nullptr ? colour::pixel(82, 142, 74) : colour::pixel(example->color);

    StackModel tree(28, 28, 44);
    tree.fill_cone(0, 6, DARK_BARK, 14, 14, 4.6F, 2.4F, 0);
    tree.fill_loft(5, 22, BARK, {14, 14, 2.4F, 2.3F}, {13.6F, 14.2F, 1.8F, 1.8F}, 1, 0);
    tree.fill_capsule({14, 14, 16}, {9, 16, 24}, DARK_BARK, 1.6F, 1, 0);
    tree.fill_capsule({14, 14, 17}, {19, 12, 25}, BARK, 1.5F, 0.9F, 0);
    tree.fill_capsule({14, 14, 19}, {13, 9, 27}, BARK, 1.4F, 0.9F, 0);
    paint_foliage(tree, leaves, {14, 14, 22}, {10.2F, 9.4F, 5.5F}, 11);
    paint_foliage(tree, leaves, {9.5F, 16, 26}, {8.2F, 7.6F, 5.2F}, 23);
    paint_foliage(tree, leaves, {18.5F, 12.5F, 28}, {7.8F, 7.4F, 5}, 37);
    paint_foliage(tree, leaves, {13, 10.5F, 33.5F}, {7.6F, 7, 4.8F}, 53);
    paint_foliage(tree, leaves, {14.5F, 14, 38.5F}, {5.4F, 5.2F, 4.2F}, 71);
    return finished(std::move(tree));
}

StackModel build_rock(const CartRecord&, uint32_t) {
    constexpr uint32_t STONE = 0xFF88827E;
    StackModel rock(18, 18, 13);
    rock.fill_loft(0, 6, 0xFF6A625E, {9, 9, 7.2F, 6.2F}, {8.6F, 8.8F, 5.8F, 5.2F}, 0.72F, 0);
    rock.fill_loft(4, 10, STONE, {8.2F, 8.6F, 5.6F, 5}, {7.6F, 8.4F, 3.4F, 3}, 0.65F, 0);
    rock.fill_ellipsoid(STONE, 0, 12, 10.5F, 4, 4.2F, 3.8F, 3.2F);
    rock.fill_ellipsoid(0xFFA4A09E, 0, 7.5F, 8.2F, 9.5F, 3.4F, 3, 2.2F);
    return rounded(std::move(rock));
}

StackModel build_mountain(const CartRecord&, uint32_t) {
    constexpr uint32_t SNOW = 0xFFF6F0EA, PALE_ROCK = 0xFF9C9A9A, ROCK = 0xFF868280;
    constexpr uint32_t WOODS = 0xFF3E6840, FOOT = 0xFF6C6662;
    StackModel mountain(46, 46, 68);
    for (uint32_t z = 0; z <= 65; ++z) {
        const float t = static_cast<float>(z) / 65.0F;
        const uint32_t colour = t > 0.74F    ? SNOW
                                : t > 0.45F  ? PALE_ROCK
                                : t > 0.14F  ? ROCK
                                : z % 3 == 0 ? WOODS
                                             : FOOT;
        mountain.fill_cylinder(z, z + 1, colour, 23.0F + 2.2F * std::sin(4.5F * t), 23.0F + 1.8F * std::cos(3.1F * t),
                               std::fmax((1.0F - 0.86F * t) * 21.0F, 2.2F), 0);
        if (z >= 44) continue;
        const float r = std::fmax((1.0F - static_cast<float>(z) / 44.0F) * 12.0F, 2.0F);
        mountain.fill_cylinder(z, z + 1, z > 34 ? SNOW : ROCK, 14, 28, r, 0);
    }
    return finished(std::move(mountain));
}

// --- What is met on the way ---

StackModel build_crate(const CartRecord&, uint32_t) {
    constexpr uint32_t PLANK = 0xFF5484B0, IRON = 0xFF5C4E48;
    StackModel crate(14, 14, 13);
    paint_box(crate, 0xFF3C668E, {2, 2, 0}, {12, 12, 11});
    paint_box(crate, PLANK, {3, 2, 2}, {11, 12, 9});
    paint_box(crate, PLANK, {2, 3, 2}, {12, 11, 9});
    paint_box(crate, PLANK, {3, 3, 10}, {11, 11, 12});
    crate.darken_grid_lines(2, 2, 2, 12, 12, 10, 0, 0, 3, 206);
    crate.darken_grid_lines(3, 3, 10, 11, 11, 12, 3, 0, 0, 210);
    crate.current_gloss = GLOSSY;
    for (const uint32_t y : {2U, 10U}) {
        for (const uint32_t x : {2U, 10U}) {
            for (const uint32_t z : {0U, 9U}) paint_box(crate, IRON, {x, y, z}, {x + 2, y + 2, z + 2});
        }
    }
    crate.current_gloss = 0;
    return rounded(std::move(crate));
}

StackModel build_lamp(const CartRecord&, uint32_t) {
    constexpr uint32_t IRON = 0xFF463A34, BRASS = 0xFF56A8CC;
    StackModel lamp(12, 12, 28);
    lamp.current_gloss = DULL;
    lamp.fill_cone(0, 5, IRON, 6, 6, 3.2F, 2, 0);
    lamp.fill_cylinder(4, 21, IRON, 6, 6, 1.2F, 0);
    lamp.current_gloss = GLOSSY;
    lamp.fill_cylinder(19, 22, BRASS, 6, 6, 2.2F, 0);
    lamp.current_gloss = GLASS;
    lamp.fill_rounded_prism(21, 26, 0xFF80E4FF, 4, 4, 8, 8, 1, 1);
    lamp.current_gloss = GLOSSY;
    lamp.fill_cone(25, 28, IRON, 6, 6, 3.2F, 1.2F, 0);
    paint_box(lamp, BRASS, {5, 5, 27}, {7, 7, 28});
    lamp.current_gloss = 0;
    return finished(std::move(lamp));
}

StackModel build_barrel(const CartRecord&, uint32_t) {
    constexpr uint32_t HOOP = 0xFF443A36;
    StackModel barrel(16, 16, 16);
    barrel.fill_cylinder(0, 14, 0xFF3038CC, 7.5F, 7.5F, 5.4F, 0);
    barrel.fill_cylinder(2, 4, HOOP, 7.5F, 7.5F, 5.8F, 0);
    barrel.fill_cylinder(10, 12, HOOP, 7.5F, 7.5F, 5.8F, 0);
    barrel.fill_cylinder(13, 15, 0xFF4CD4FF, 7.5F, 7.5F, 2.2F, 1);
    return finished(std::move(barrel));
}

void paint_hull(StackModel& boat, uint32_t hull, uint32_t rail) {
    for (uint32_t row = 3; row <= 32; ++row) {
        const float along = (static_cast<float>(row) - 18.0F) / 15.0F;
        const float bulge = std::fmax(1.0F - along * along, 0.0F);
        const uint32_t half = num::to_u32(std::round(std::sqrt(bulge) * 6.5F));
        const uint32_t x = 10 - std::max(half, 1U);
        paint_box(boat, hull, {x, row - 1, 0}, {10, row, 7});
        if (half < 2) continue;
        paint_box(boat, 0xFF4E7CA8, {x + 1, row - 1, 7}, {10, row, 8});
        paint_box(boat, rail, {x, row - 1, 7}, {x + 1, row, 10});
    }
}

// The left half is painted, the right half mirrors it.
StackModel build_boat(const CartRecord&, uint32_t variant) {
    constexpr uint32_t WOOD = 0xFF283E5E, LIGHT = 0xFF72E0FF;
    const bool has_cabin = variant % 2 == 1;
    StackModel boat(20, 34, 48);
    paint_hull(boat, has_cabin ? 0xFF725A44 : 0xFF345288, has_cabin ? 0xFFA8CADA : 0xFFB2D6E8);
    if (has_cabin) {
        paint_box(boat, 0xFFBAD6E4, {6, 21, 8}, {10, 28, 15});
        paint_light(boat, LIGHT, {6, 23, 10}, {7, 26, 13});
        paint_box(boat, 0xFF2E3E56, {5, 20, 15}, {10, 29, 16});
    }
    const uint32_t sail = has_cabin ? 0xFF3448BA : 0xFFDAECF4;
    paint_box(boat, WOOD, {9, 13, 8}, {10, 15, 44});
    paint_box(boat, WOOD, {8, 13, 16}, {10, 27, 18});
    paint_box(boat, sail, {7, 15, 18}, {10, 26, 36});
    paint_box(boat, sail, {8, 7, 17}, {10, 14, 32});
    paint_box(boat, 0xFF3640CC, {9, 15, 42}, {10, 22, 45});
    paint_light(boat, LIGHT, {8, 3, 8}, {10, 6, 11});
    boat.mirror_x();
    return weathered(std::move(boat), 0.55F);
}

// --- What the game is about ---

StackModel build_pickup(const CartRecord& record, uint32_t) {
    StackModel gem(14, 14, 14);
    gem.current_gloss = GLASS;
    gem.fill_cone(2, 7, entity_colour(record, EntityRole::pickup, 0xFFFFE85C), 7, 7, 1.2F, 3.8F, 1);
    gem.fill_cone(7, 13, 0xFFD8FAFF, 7, 7, 3.8F, 1, 1);
    gem.current_gloss = GLOSSY;
    gem.fill_cylinder(6, 8, 0xFF58C6EC, 7, 7, 4, 0);
    gem.current_gloss = 0;
    return finished(std::move(gem));
}

// A horned brute with a club, in the colour of the entity of that number or, where that is no foe, of the first foe.
StackModel build_enemy(const CartRecord& record, uint32_t entity) {
    constexpr uint32_t BONE = 0xFFAA9C94, EYE = 0xFF5CEEFF;
    const bool is_foe = entity < record.entities.size() && record.entities[entity].role == EntityRole::foe;
    const uint32_t body = is_foe ? colour::pixel(record.entities[entity].color)
                                 : entity_colour(record, EntityRole::foe, colour::pixel(214, 72, 66));
    const uint32_t dark = shifted(body, -46, -46, -42);
    StackModel brute(18, 18, 19);
    paint_box(brute, dark, {5, 7, 0}, {8, 11, 5});
    paint_box(brute, dark, {10, 7, 0}, {13, 11, 5});
    brute.current_gloss = DULL;
    brute.fill_rounded_prism(5, 13, body, 4.5F, 6, 13.5F, 12, 1.6F, 0);
    brute.current_gloss = GLOSSY;
    brute.fill_ellipsoid(BONE, 0, 3.8F, 9, 11.5F, 2.2F, 2.4F, 2);
    brute.fill_ellipsoid(BONE, 0, 14.2F, 9, 11.5F, 2.2F, 2.4F, 2);
    brute.fill_capsule({14.5F, 8.5F, 6}, {15, 6.5F, 17.5F}, BONE, 0.9F, 0.7F, 0);
    brute.current_gloss = DULL;
    brute.fill_rounded_prism(13, 18, dark, 5.5F, 6, 12.5F, 12, 1.8F, 0);
    brute.current_gloss = GLOSSY;
    paint_box(brute, BONE, {8, 6, 17}, {10, 12, 19});
    brute.current_gloss = GLASS;
    paint_light(brute, EYE, {6, 5, 14}, {8, 7, 16});
    paint_light(brute, EYE, {10, 5, 14}, {12, 7, 16});
    brute.current_gloss = 0;
    return rounded(std::move(brute));
}

StackModel build_hazard(const CartRecord&, uint32_t) {
    StackModel mine(14, 14, 13);
    mine.current_gloss = DULL;
    mine.fill_loft(0, 6, 0xFF443836, {7, 7, 5.4F, 5.4F}, {7, 7, 4.4F, 4.4F}, 1, 0);
    mine.current_gloss = GLOSSY;
    constexpr Vec3 SPIKES[] = {{2.5F, 7, 6.5F}, {11.5F, 7, 6.5F}, {7, 2.5F, 6.5F}, {7, 11.5F, 6.5F}};
    for (const Vec3& tip : SPIKES) mine.fill_capsule({7, 7, 4}, tip, 0xFFB8AAA4, 1.1F, 0.6F, 0);
    mine.current_gloss = GLASS;
    mine.fill_dome(5, 6, 0xFF3A52FF, 7, 7, 3.2F, 1);
    mine.current_gloss = 0;
    return finished(std::move(mine));
}

// A shrine around a beam of light.
StackModel build_goal(const CartRecord&, uint32_t) {
    constexpr uint32_t MARBLE = 0xFFC6D8E0;
    StackModel shrine(18, 18, 26);
    shrine.fill_loft(0, 4, MARBLE, {9, 9, 7.5F, 7.5F}, {9, 9, 6.2F, 6.2F}, 0.4F, 0);
    for (const uint32_t y : {4U, 12U}) {
        for (const uint32_t x : {4U, 12U}) paint_box(shrine, 0xFF88949C, {x, y, 4}, {x + 2, y + 2, 19});
    }
    shrine.current_gloss = GLASS;
    shrine.fill_cone(4, 18, 0xFFD4F454, 9, 9, 2.8F, 1.8F, 1);
    shrine.current_gloss = DULL;
    shrine.fill_loft(18, 23, MARBLE, {9, 9, 6.8F, 6.8F}, {9, 9, 2.4F, 2.4F}, 0.35F, 0);
    shrine.current_gloss = GLOSSY;
    shrine.fill_dome(22, 4, 0xFF4ECEF8, 9, 9, 2.2F, 1);
    shrine.current_gloss = 0;
    return rounded(std::move(shrine));
}

StackModel build_house(const CartRecord& record, uint32_t variant) {
    const auto [wall, roof] = building_colours(record);
    return build_house_model(variant, wall, roof);
}

StackModel build_tower(const CartRecord& record, uint32_t) {
    const auto [wall, roof] = building_colours(record);
    return build_tower_model(wall, roof);
}

// --- From a step's tag to its painter ---

using Painter = StackModel (*)(const CartRecord& record, uint32_t variant);

constexpr uint8_t FIRST_TAG = 2;
constexpr Painter PAINTERS[] = {
    build_house,
    build_tower,
    build_tree,
    build_crate,
    build_rock,
    build_mountain,
    build_lamp,
    build_pickup,
    build_enemy,
    build_hazard,
    build_goal,
    nullptr, // a person
    build_boat,
    [](const CartRecord&, uint32_t variant) { return build_wall_model(variant); },
    [](const CartRecord&, uint32_t variant) { return build_roof_model(variant); },
    [](const CartRecord&, uint32_t) { return build_stairs_model(); },
    build_barrel,
    [](const CartRecord&, uint32_t) { return build_flag_model(colour::rgb(56, 164, 218)); },
    [](const CartRecord&, uint32_t) { return build_flag_model(colour::rgb(214, 62, 58)); },
};

} // namespace

StackModel build_flag_model(uint32_t cloth) {
    cloth |= colour::OPAQUE;
    StackModel flag(18, 18, 28);
    flag.fill_cylinder(0, 3, 0xFF8C9498, 8.5F, 8.5F, 6, 0);
    paint_box(flag, 0xFF9AC6D6, {8, 8, 3}, {10, 10, 26});
    paint_box(flag, cloth, {9, 8, 16}, {17, 10, 24});
    paint_box(flag, cloth, {13, 9, 17}, {17, 11, 23});
    paint_light(flag, 0xFF60E0FF, {8, 8, 26}, {10, 10, 28});
    return finished(std::move(flag));
}

StackModel build_thing_model(const CartRecord& record, const BuildStep& step) {
    const size_t painter = size_t{step.tag} - FIRST_TAG;
    if (painter >= std::size(PAINTERS) || PAINTERS[painter] == nullptr) stop_program("no painter for a build step");
    return PAINTERS[painter](record, step.arg);
}

} // namespace stack_cart
