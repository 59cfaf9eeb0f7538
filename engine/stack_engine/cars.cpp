#include "engine/stack_engine/cars.h"

#include "engine/kit/entity_look.h"
#include "engine/stack_engine/tint.h"

#include <algorithm>

namespace {

constexpr uint8_t DULL = 1; // gloss classes
constexpr uint8_t GLOSSY = 2;
constexpr uint8_t GLASS = 3;

constexpr uint32_t EYE = colour::pixel(250, 248, 240);

void cut_wheel_arches(StackModel& model) {
    const uint32_t reach = std::min(model.width / 2, 4U); // into the body from each side
    for (uint32_t z = 0; z < std::min(model.height, 4U); ++z) {
        for (uint32_t y = 0; y < model.depth; ++y) {
            const auto in_arch = [y, z](float middle) {
                const float dy = static_cast<float>(y) + 0.5F - middle;
                return dy * dy + static_cast<float>(z * z) <= 12.96F;
            };
            if (!in_arch(8.0F) && !in_arch(25.0F)) continue;
            model.clear_box(0, y, z, reach, y + 1, z + 1);
            model.clear_box(model.width - reach, y, z, model.width, y + 1, z + 1);
        }
    }
}

StackModel build_orb(uint32_t colour) {
    StackModel orb(14, 14, 13);
    orb.current_gloss = GLASS;
    orb.fill_ellipsoid(colour, 0, 6.5F, 6.5F, 5.5F, 5.4F, 5.4F, 5.4F);
    orb.current_gloss = 0;
    return orb;
}

StackModel build_crate(uint32_t colour) {
    StackModel crate(14, 14, 12);
    crate.fill_box(2, 2, 0, 12, 12, 10, colour, 0);
    return crate;
}

StackModel build_slime(uint32_t colour) {
    StackModel slime(14, 14, 10);
    slime.fill_ellipsoid(colour, 0, 6.5F, 6.5F, 3.0F, 6.0F, 6.0F, 4.2F);
    slime.set_voxel(10, 5, 5, EYE);
    slime.set_voxel(10, 8, 5, EYE);
    return slime;
}

StackModel build_mushroom(uint32_t colour) {
    StackModel mushroom(14, 14, 14);
    mushroom.fill_cylinder(0, 7, colour::pixel(236, 226, 206), 6.5F, 6.5F, 2.0F, 0);
    mushroom.fill_ellipsoid(colour, 0, 6.5F, 6.5F, 8.5F, 6.0F, 6.0F, 3.6F);
    return mushroom;
}

StackModel build_animal(uint32_t colour) {
    const uint32_t legs = (colour >> 1 & 0x7F7F7F) | colour::OPAQUE;
    StackModel animal(20, 14, 14);
    for (const uint32_t y : {4U, 9U}) {
        for (const uint32_t x : {5U, 13U}) animal.fill_box(x, y, 0, x + 2, y + 2, 4, legs, 0);
    }
    animal.fill_ellipsoid(colour, 0, 9.0F, 6.5F, 6.5F, 6.5F, 4.2F, 3.4F);
    animal.fill_ellipsoid(colour, 0, 16.0F, 6.5F, 8.5F, 2.8F, 2.6F, 2.6F);
    for (const uint32_t y : {5U, 8U}) {
        animal.set_voxel(18, y, 9, EYE);
        animal.set_voxel(19, y, 9, colour::pixel(24, 20, 26));
    }
    animal.fill_box(1, 6, 7, 3, 7, 9, legs, 0);
    return animal;
}

using Builder = StackModel (*)(uint32_t colour);

Builder creature_builder(CreatureKind kind) {
    switch (kind) {
    case CreatureKind::bird:
    case CreatureKind::bat:
    case CreatureKind::snake:
    case CreatureKind::ghost: return nullptr; // don't walk on four legs
    default: return build_animal;
    }
}

Builder item_builder(ItemKind kind) {
    switch (kind) {
    case ItemKind::chest: return build_crate;
    case ItemKind::fruit:
    case ItemKind::ball: return build_orb;
    default: return nullptr;
    }
}

Builder builder_of(EntityLook look, uint8_t variant) {
    switch (look) {
    case EntityLook::orb:
    case EntityLook::heart: return build_orb;
    case EntityLook::box: return build_crate;
    case EntityLook::blob: return build_slime;
    case EntityLook::mushroom: return build_mushroom;
    case EntityLook::creature: return creature_builder(static_cast<CreatureKind>(variant));
    case EntityLook::item: return item_builder(static_cast<ItemKind>(variant));
    default: return nullptr;
    }
}

} // namespace

StackModel stack_engine::build_car_model(uint32_t body, uint32_t stripe, uint32_t accent) {
    body |= colour::OPAQUE;
    stripe |= colour::OPAQUE;
    accent |= colour::OPAQUE;
    constexpr uint32_t GLASS_BLUE = colour::pixel(62, 98, 136);
    constexpr uint32_t CHROME = colour::pixel(204, 212, 224);
    constexpr uint32_t HEADLIGHT = colour::pixel(255, 246, 192);
    constexpr uint32_t TAIL_LIGHT = colour::pixel(255, 68, 58);

    StackModel car(22, 34, 16);
    car.current_gloss = DULL;
    car.fill_rounded_prism(2, 7, body, 3, 2, 19, 31, 2.4F, 0);
    car.fill_box(4, 3, 1, 18, 30, 3, tint::dimmed(body, 210), 0);
    car.fill_box(9, 2, 6, 13, 31, 7, stripe, 0);

    car.current_gloss = GLASS;
    car.fill_loft(7, 12, GLASS_BLUE, {11, 17.5F, 6.2F, 7.5F}, {11, 18, 4.6F, 5.2F}, 0.45F, 0);
    car.current_gloss = DULL;
    car.fill_rounded_prism(11, 13, body, 6.5F, 13, 15.5F, 23, 1.5F, 0);
    car.fill_box(9, 13, 12, 13, 23, 13, stripe, 0);

    car.fill_box(5, 28, 7, 7, 30, 10, accent, 0); // the spoiler
    car.fill_box(15, 28, 7, 17, 30, 10, accent, 0);
    car.fill_rounded_prism(9, 11, accent, 4, 27.5F, 18, 30.5F, 1, 0);

    car.current_gloss = GLOSSY;
    car.fill_box(6, 1, 2, 16, 3, 4, CHROME, 0); // bumpers
    car.fill_box(5, 30, 2, 17, 32, 4, CHROME, 0);
    car.fill_box(6, 31, 1, 8, 33, 3, CHROME, 0); // exhausts
    car.fill_box(14, 31, 1, 16, 33, 3, CHROME, 0);

    car.current_gloss = GLASS;
    car.fill_box(4, 1, 4, 7, 3, 6, HEADLIGHT, 1);
    car.fill_box(15, 1, 4, 18, 3, 6, HEADLIGHT, 1);
    car.fill_box(4, 30, 4, 7, 32, 6, TAIL_LIGHT, 1);
    car.fill_box(15, 30, 4, 18, 32, 6, TAIL_LIGHT, 1);

    car.current_gloss = 0;
    car.darken_grid_lines(3, 8, 3, 19, 25, 7, 0, 8, 0, 212); // door seams
    cut_wheel_arches(car);
    car.round_corners(1);
    car.finalize();
    return car;
}

std::optional<StackModel> stack_engine::build_entity_model(uint8_t look_kind, uint8_t look_sub_kind, uint32_t colour) {
    const Builder build = builder_of(static_cast<EntityLook>(look_kind), look_sub_kind);
    if (build == nullptr) return std::nullopt;
    StackModel model = build(colour | colour::OPAQUE);
    model.finalize();
    return model;
}
