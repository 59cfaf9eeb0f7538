#include "engine/cart/stack/painters.h"
#include "engine/record/record.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <utility>

namespace {

enum : uint8_t { TOWER = 3, TREE = 4, MOUNTAIN = 7, PICKUP = 9, ENEMY = 10, BOAT = 14, WALL = 15, ROOF = 16 };

StackModel thing(uint8_t tag, uint32_t variant = 0, const CartRecord& record = {}) {
    return stack_cart::build_thing_model(record, {.tag = tag, .arg = variant});
}

CartProp prop(PropKind kind, RGB color, RGB roof = {}) {
    CartProp prop;
    prop.kind = kind;
    prop.color = color;
    prop.roof_color = roof;
    return prop;
}

CartEntity entity(EntityRole role, RGB color) {
    CartEntity entity;
    entity.role = role;
    entity.color = color;
    return entity;
}

bool contains(const StackModel& model, uint32_t colour) {
    return std::ranges::find(model.color, colour) != model.color.end();
}

auto count_solid(const StackModel& model) { return std::ranges::count(model.solid, 1); }

uint32_t solid_in_row(const StackModel& model, uint32_t y, uint32_t z) {
    uint32_t count = 0;
    for (uint32_t x = 0; x < model.width; ++x) count += model.solid[model.index(x, y, z)];
    return count;
}

} // namespace

TEST(StackModels, PaintBuildingsInTheColoursOfTheFirstOne) {
    EXPECT_EQ(thing(TOWER).color, stack_cart::build_tower_model(0xFFB6CAD6, 0xFF3E4CB0).color);
    CartRecord record;
    record.props = {prop(PropKind::tree, {9, 9, 9}), prop(PropKind::tower, {1, 2, 3}, {4, 5, 6}),
                    prop(PropKind::house, {7, 7, 7}, {8, 8, 8})};
    EXPECT_EQ(thing(TOWER, 0, record).color, stack_cart::build_tower_model(0xFF030201, 0xFF060504).color);
}

TEST(StackModels, PaintTreesInThreeShades) {
    CartRecord record;
    record.props = {prop(PropKind::bush, {1, 1, 1}), prop(PropKind::palm, {255, 255, 255}),
                    prop(PropKind::tree, {2, 2, 2})};
    const StackModel white = thing(TREE, 0, record);
    EXPECT_TRUE(contains(white, 0xFFF1E9E5));
    EXPECT_TRUE(contains(white, 0xFFFFFFFF));
    EXPECT_TRUE(contains(thing(TREE), 0xFF4A8E52)) << "green without an example";
}

TEST(StackModels, PaintEntitiesInTheirColours) {
    CartRecord record;
    record.entities = {entity(EntityRole::npc, {9, 9, 9}), entity(EntityRole::foe, {20, 60, 100}),
                       entity(EntityRole::pickup, {1, 2, 3})};
    EXPECT_TRUE(contains(thing(PICKUP, 0, record), 0xFF030201));
    EXPECT_TRUE(contains(thing(PICKUP), 0xFFFFE85C));
    EXPECT_TRUE(contains(thing(ENEMY, 0, record), 0xFF643C14));
    EXPECT_TRUE(contains(thing(ENEMY, 0, record), 0xFF3A0E00)) << "the darker shade ends at black";
}

TEST(StackModels, CurveTheHullOfABoat) {
    const StackModel boat = thing(BOAT);
    EXPECT_EQ(solid_in_row(boat, 2, 0), 2U);
    EXPECT_EQ(solid_in_row(boat, 2, 7), 0U) << "no deck at the very tip";
    EXPECT_EQ(solid_in_row(boat, 17, 0), 14U);
    EXPECT_EQ(solid_in_row(boat, 31, 7), 4U);
    EXPECT_NE(thing(BOAT, 1).color, boat.color);
    EXPECT_EQ(thing(BOAT, 3).color, thing(BOAT, 1).color);
}

TEST(StackModels, EndTheLowerPeakOfAMountain) {
    const StackModel mountain = thing(MOUNTAIN);
    EXPECT_TRUE(mountain.solid[mountain.index(14, 28, 43)]);
    EXPECT_FALSE(mountain.solid[mountain.index(14, 28, 44)]);
    EXPECT_FALSE(mountain.slices[65].empty);
    EXPECT_TRUE(mountain.slices[66].empty);
}

TEST(StackModels, RepeatWallsButNotTheCastles) {
    EXPECT_EQ(thing(WALL, 4).width, 34U);
    EXPECT_EQ(thing(WALL, 5).color, thing(WALL, 1).color);
}

TEST(StackModels, LightFlatRoofedBlocksOnAllSides) {
    const StackModel block = thing(ROOF, 3);
    for (const auto& [x, y] : {std::pair{19U, 1U}, {19U, 36U}, {1U, 19U}, {36U, 19U}}) {
        EXPECT_TRUE(block.emissive[block.index(x, y, 13)]) << x << ' ' << y;
    }
}

TEST(StackModels, TakeCartColoursForTwoOfSevenHouses) {
    const auto house = [](uint32_t variant, uint32_t colour1 = 0x102030, uint32_t colour2 = 0x405060) {
        return stack_cart::build_house_model(variant, colour1, colour2).color;
    };
    for (const uint32_t variant : {0U, 3U, 5U}) {
        const auto plain = house(variant);
        EXPECT_EQ(house(variant, 0xA0B0C0) != plain, variant == 0) << variant;
        EXPECT_EQ(house(variant, 0x102030, 0xA0B0C0) != plain, variant == 3) << variant;
    }
    EXPECT_EQ(house(13), house(6));
}

// --- The cart's own models ---

namespace {

constexpr uint32_t TOP = 0xFF000001, SIDE = 0xFF000002, FRONT = 0xFF000003, BACK = 0xFF000004;

// Nothing but what the operations do.
CustomModel plain_model(uint32_t width, uint32_t depth, uint32_t height) {
    CustomModel model;
    model.size = {width, depth, height};
    model.bevel = 0;
    model.wear = 0.01F;
    return model;
}

CustomModel block(uint32_t width, uint32_t depth, uint32_t height) {
    CustomModel model = plain_model(width, depth, height);
    model.ops = {model_op::Box{.to = model.size, .color = 0x808080}};
    return model;
}

CustomModel carved(uint32_t width, uint32_t depth, uint32_t height) {
    CustomModel model = plain_model(width, depth, height);
    model.faces = ModelFaces{std::vector(width * depth, TOP), std::vector(depth * height, SIDE),
                             std::vector(width * height, FRONT), std::vector(width * height, BACK), {}};
    return model;
}

} // namespace

TEST(CustomStackModel, IsCarvedFromFourSides) {
    CustomModel definition = carved(3, 8, 3);
    definition.faces->back[0] = 0;                  // above, on the right as seen from the front
    definition.faces->front[3 + 1] = FRONT + 0x100; // in the middle
    definition.faces->side[8 + 7] = 0;              // behind, half way up
    definition.faces->emissive = {FRONT + 0x100, BACK};
    const StackModel model = stack_cart::build_custom_model(definition, 0);
    const auto colour = [&](uint32_t x, uint32_t y, uint32_t z) { return model.color[model.index(x, y, z)]; };
    EXPECT_EQ(colour(0, 0, 2), TOP);
    EXPECT_EQ(colour(2, 0, 2), 0U);
    const uint32_t rows[] = {FRONT, FRONT, SIDE, SIDE, SIDE, SIDE, SIDE, 0};
    for (uint32_t y = 0; y < 8; ++y) EXPECT_EQ(colour(0, y, 1), rows[y]) << y;
    EXPECT_EQ(colour(0, 7, 0), TOP) << "open to the sky along the side picture";
    EXPECT_TRUE(model.emissive[model.index(1, 0, 1)]);
    EXPECT_FALSE(model.emissive[model.index(0, 0, 1)]);

    definition = carved(3, 8, 3);
    definition.faces->emissive = {BACK};
    const StackModel whole = stack_cart::build_custom_model(definition, 0);
    EXPECT_EQ(whole.color[whole.index(0, 7, 0)], BACK);
    EXPECT_TRUE(whole.emissive[whole.index(0, 7, 0)]);

    definition.faces->side.pop_back();
    definition.ops = {model_op::Box{.to = {1, 1, 1}, .color = 0x123456}};
    const StackModel incomplete = stack_cart::build_custom_model(definition, 0);
    EXPECT_EQ(count_solid(incomplete), 1);
    EXPECT_EQ(incomplete.color[0], 0xFF123456);
}

TEST(CustomStackModel, PaintsEveryOperation) {
    using namespace model_op;
    constexpr uint32_t INK = 0x123456;
    struct Case {
        const char* name;
        ModelOp op;
        uint8_t emission;
    };
    const Case cases[] = {
        {"box", Box{{1, 1, 1}, {3, 3, 3}, INK, true}, 1},
        {"cylinder", Cylinder{4, 4, 2, 1, 3, INK, true}, 1},
        {"cone", Cone{4, 4, 3, 1, 1, 5, INK, false}, 0},
        {"dome", Dome{4, 4, 3, 1, 3, INK, true}, 1},
        {"ellipsoid", Ellipsoid{4, 4, 4, 2, 2, 2, INK, false}, 0},
        {"rounded box", RoundedRect{1, 1, 7, 7, 1, 3, 1, INK, true}, 1},
        {"loft", Loft{1, 5, 4, 4, 3, 3, 4, 4, 1, 1, 0, INK, true}, 1},
        {"limb", Limb{2, 2, 2, 6, 6, 6, 1, 1, INK, false}, 0},
        {"foliage", Foliage{4, 4, 4, 3, 3, 3, 5, INK}, 0},
    };
    for (const Case& c : cases) {
        CustomModel definition = plain_model(8, 8, 8);
        definition.ops = {Material{ModelMaterial::metal}, c.op};
        const StackModel model = stack_cart::build_custom_model(definition, 0);
        const auto voxel = static_cast<size_t>(std::ranges::find(model.color, INK | 0xFF000000) - model.color.begin());
        ASSERT_LT(voxel, model.color.size()) << c.name;
        EXPECT_EQ(model.emissive[voxel], c.emission) << c.name;
        EXPECT_EQ(model.gloss[voxel], 2) << c.name;
    }

    CustomModel definition = block(8, 8, 8);
    definition.ops.push_back(Cut{{0, 0, 0}, {4, 8, 8}});
    definition.ops.push_back(Panel{{4, 0, 0}, {8, 8, 8}, {0, 0, 4}, 128});
    StackModel model = stack_cart::build_custom_model(definition, 0);
    EXPECT_EQ(count_solid(model), 4 * 8 * 8);
    EXPECT_EQ(std::ranges::count(model.color, 0xFF404040), 4 * 8 * 2);
    definition.mirror_x = true;
    model = stack_cart::build_custom_model(definition, 0);
    EXPECT_EQ(count_solid(model), 8 * 8 * 8);
}

TEST(CustomStackModel, RoundsLargeModelsUnlessToldOtherwise) {
    struct Case {
        uint32_t depth;
        std::optional<uint32_t> bevel;
        bool rounded;
    };
    for (const Case& c : {Case{12, {}, true}, Case{9, {}, false}, Case{12, 0, false}, Case{9, 2, true}}) {
        CustomModel definition = block(12, c.depth, 10);
        definition.bevel = c.bevel;
        const StackModel model = stack_cart::build_custom_model(definition, 0);
        EXPECT_EQ(std::cmp_less(count_solid(model), 12 * c.depth * 10), c.rounded) << c.depth;
    }
}

TEST(CustomStackModel, IsWornAndCovered) {
    const CustomModel plain = block(8, 8, 17);
    const auto colours = [](const CustomModel& definition, uint8_t surface) {
        return stack_cart::build_custom_model(definition, surface).color;
    };
    CustomModel worn = plain;
    worn.wear.reset();
    CustomModel worn_by_default = plain;
    worn_by_default.wear = 0.32F;
    EXPECT_NE(colours(worn, 0), colours(plain, 0));
    EXPECT_EQ(colours(worn, 0), colours(worn_by_default, 0));

    // Moss tints the foot of what is taller than 17.
    const auto foot = [](uint32_t height) {
        CustomModel definition = block(8, 8, height);
        definition.wear = 1;
        return stack_cart::build_custom_model(definition, 0).color[0];
    };
    EXPECT_NE(foot(18), foot(17));

    CustomModel bare = plain;
    bare.cap = ModelCap::none;
    CustomModel snowy = plain;
    snowy.cap = ModelCap::snow;
    EXPECT_NE(colours(plain, 1), colours(plain, 0));
    EXPECT_EQ(colours(bare, 1), colours(plain, 0));
    EXPECT_EQ(colours(snowy, 0), colours(plain, 1));
}

TEST(StackWheel, TurnsItsTreadAndKeepsItsSpokes) {
    const StackModel first = stack_cart::build_wheel_model(0);
    const StackModel third = stack_cart::build_wheel_model(2);
    EXPECT_EQ(first.solid, third.solid);
    EXPECT_EQ(first.gloss, third.gloss);
    EXPECT_NE(first.color, third.color);
    for (size_t i = 0; i < first.color.size(); ++i) {
        if (first.gloss[i] == 0) continue; // the tyre
        EXPECT_EQ(first.color[i], third.color[i]) << i;
    }
}
