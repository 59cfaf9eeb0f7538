#include "engine/cart/stack/build.h"
#include "engine/cart/stack/frame.h"
#include "engine/record/record.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

constexpr uint8_t PLAYER = 0, HOUSE = 2, TOWER = 3, MOUNTAIN = 7, ENEMY = 10, WALL = 15, ENTITY = 21, CUSTOM = 22;

CartRecord battle() {
    CartRecord record;
    record.tactics.emplace();
    return record;
}

CartRecord with_props(CartRecord record, std::initializer_list<PropKind> kinds) {
    for (const PropKind kind : kinds) record.props.emplace_back().kind = kind;
    return record;
}

CartEntity entity(std::string name, EntityRole role, EntityLook look) {
    CartEntity made;
    made.name = std::move(name);
    made.role = role;
    made.look = look;
    return made;
}

CustomModel block(std::string name) {
    CustomModel model;
    model.name = std::move(name);
    model.size = {5, 6, 7};
    model.ops.push_back(model_op::Box{.from = {0, 0, 0}, .to = {5, 6, 7}, .color = 0x808080});
    return model;
}

auto steps_of(const CartRecord& record, uint8_t tag, bool vehicle = false) {
    return std::ranges::count(stack_cart::plan_build_steps(record, vehicle), tag, &BuildStep::tag);
}

StackCart small_cart() { return StackCart(GroundMap(16, 0xFF808080, 1)); }

} // namespace

TEST(StackBuild, PlansWhatTheCartCanShow) {
    const CartRecord arcade;
    EXPECT_EQ(stack_cart::plan_build_steps(battle(), false).size(), 32U);
    EXPECT_EQ(stack_cart::plan_build_steps(arcade, false).size(), 13U);
    EXPECT_EQ(stack_cart::plan_build_steps(arcade, true).size(), 12U); // a car has no stride

    CartRecord village = with_props(arcade, {PropKind::house, PropKind::house});
    EXPECT_EQ(steps_of(village, HOUSE), 1);
    village.waters.emplace_back();
    EXPECT_EQ(steps_of(village, HOUSE), 4);
    EXPECT_EQ(steps_of(with_props(arcade, {PropKind::mountain}), MOUNTAIN), 1);
    EXPECT_EQ(steps_of(with_props(battle(), {PropKind::mountain}), MOUNTAIN), 1);

    const std::vector<BuildStep> castle = stack_cart::plan_build_steps(with_props(arcade, {PropKind::arch}), false);
    const auto wall = std::ranges::find(castle, WALL, &BuildStep::tag);
    ASSERT_NE(wall, castle.end());
    EXPECT_EQ(wall->arg, 4U);
}

TEST(StackBuild, BakesExtraModelsThatNothingElseUses) {
    CartRecord record;
    record.entities.push_back(entity(" Goblin ", EntityRole::foe, EntityLook::figure));
    for (const char* name : {"tower", "goblin", "mountain", "statue"}) record.custom_models.push_back(block(name));
    EXPECT_EQ(stack_cart::extra_custom_models(record), (std::vector<uint32_t>{2, 3}));
    EXPECT_EQ(steps_of(record, ENTITY), 2);

    // The cart's own models take the place of the engine's.
    for (const BuildStep step : {BuildStep{TOWER, 0, 0}, {MOUNTAIN, 0, 0}, {ENTITY, 1, 0}, {CUSTOM, 0, 1}}) {
        const StackModel model = stack_cart::build_step_model(false, record, step).first;
        EXPECT_EQ(model.height, 7U) << int{step.tag};
    }
}

// In a battle they replace the engine's; elsewhere it has none.
TEST(StackBuild, BakesTheCartsOwnBarrelsAndWallsEverywhere) {
    for (const bool tactics : {false, true}) {
        CartRecord record = tactics ? battle() : CartRecord();
        for (const char* name : {"barrel", "wall", "stairs", "crate"}) record.custom_models.push_back(block(name));
        EXPECT_EQ(stack_cart::extra_custom_models(record).size(), tactics ? 0U : 3U);
    }
}

TEST(StackBuild, GivesDriversRivalsInCars) {
    const CartRecord record;
    const uint32_t car = stack_cart::build_step_model(true, record, {.tag = PLAYER}).first.depth;
    EXPECT_EQ(car, 34U);
    EXPECT_EQ(stack_cart::build_step_model(true, record, {.tag = ENEMY}).first.depth, car);
    EXPECT_NE(stack_cart::build_step_model(false, record, {.tag = ENEMY}).first.depth, car);
}

TEST(StackBuild, KnowsWhichEntitiesHaveAModel) {
    CartRecord record;
    const auto builtin = [&](EntityRole role, EntityLook look, uint8_t skin) {
        record.entities = {entity("thing", role, look)};
        record.entities[0].skin = skin;
        return stack_cart::uses_builtin_model(record, 0);
    };
    EXPECT_TRUE(builtin(EntityRole::pickup, EntityLook::orb, 0));
    EXPECT_FALSE(builtin(EntityRole::pickup, EntityLook::gem, 0)); // no such model
    EXPECT_TRUE(builtin(EntityRole::foe, EntityLook::orb, 0));
    EXPECT_FALSE(builtin(EntityRole::foe, EntityLook::spike, 0));
    EXPECT_TRUE(builtin(EntityRole::foe, EntityLook::orb, 1));
    EXPECT_FALSE(builtin(EntityRole::foe, EntityLook::figure, 0));
    EXPECT_TRUE(builtin(EntityRole::foe, EntityLook::figure, 1));
    record.custom_models = {block("enemy")};
    EXPECT_FALSE(builtin(EntityRole::foe, EntityLook::orb, 1));
    EXPECT_FALSE(stack_cart::has_own_model(record, 0));
    record.custom_models = {block("thing")};
    EXPECT_FALSE(builtin(EntityRole::pickup, EntityLook::orb, 0));
    EXPECT_TRUE(stack_cart::has_own_model(record, 0));
}

TEST(StackBuild, NoFoeLooksLikeAFriend) {
    CartRecord record;
    record.entities = {entity("bat", EntityRole::foe, EntityLook::spike),
                       entity("nan", EntityRole::npc, EntityLook::figure)};
    const auto height_of = [&](const BuildStep& step) {
        return stack_cart::build_step_model(false, record, step).first.height;
    };
    EXPECT_EQ(height_of({.tag = ENTITY, .arg = 0}), height_of({.tag = ENEMY}));
    EXPECT_NE(height_of({.tag = ENTITY, .arg = 0}), height_of({.tag = ENTITY, .arg = 1}));

    // Each foe has a colour of its own.
    record.entities.push_back(entity("thorn", EntityRole::foe, EntityLook::spike));
    record.entities[2].color = {40, 200, 60};
    const auto colours_of = [&](uint32_t foe) {
        return stack_cart::build_step_model(false, record, {.tag = ENTITY, .arg = foe}).first.color;
    };
    EXPECT_NE(colours_of(0), colours_of(2));
}

TEST(StackBuild, SpreadsTheBakingOverFrames) {
    const CartRecord record = battle();
    StackCart cart = small_cart();
    cart.apply_palette_style(record);
    for (int i = 0; i < 4; ++i) cart.run_build_steps(record, 12); // the model, and 36 sprites
    EXPECT_TRUE(cart.player_sprites.frames.empty()); // not shown before it is complete
    cart.run_build_steps(record, 12);
    EXPECT_EQ(cart.player_sprites.frames.size(), 40U);
    EXPECT_EQ(cart.player_sprites.count, 40U);
    for (int i = 0; i < 2; ++i) cart.run_build_steps(record, 12);
    EXPECT_EQ(cart.building_step.tag, HOUSE);
    EXPECT_EQ(cart.building_sprites.size(), 4U); // a house costs more

    cart.palette_style = TimeOfDay::night;
    cart.apply_palette_style(record);
    EXPECT_FALSE(cart.building);
    EXPECT_EQ(cart.pending_steps.size(), 32U);
    EXPECT_EQ(cart.player_sprites.frames.size(), 40U); // in the old light until the new is there
}

TEST(StackBuild, TheSunShinesOnTurnedModelsFromTheSameSide) {
    CartRecord record;
    record.custom_models = {block("house"), block("crate")};
    StackCart cart = small_cart();
    cart.apply_palette_style(record);
    while (cart.is_building()) cart.run_build_steps(record, 1000);
    const BakedSprite& crate = cart.crate_sprites.facing(0);
    const BakedSprite& house = cart.house_sprites.at(0).facing(stack_cart::TO_VIEWER);
    EXPECT_GT(crate.width, 2 * static_cast<uint32_t>(crate.origin_x)) << "its shadow falls to the right";
    EXPECT_GT(house.width, 2 * static_cast<uint32_t>(house.origin_x));
}

TEST(StackBuild, LightsTheWheelsWithTheCar) {
    StackCart cart = small_cart();
    cart.apply_palette_style({});
    EXPECT_FALSE(cart.wheel_sprites);
    cart.bake_wheels();
    const std::vector<uint32_t> by_day = cart.wheel_sprites->at(3).frames.at(0).palette;
    cart.palette_style = TimeOfDay::night;
    cart.apply_palette_style({});
    EXPECT_EQ(cart.wheel_sprites->at(3).frames.size(), 16U);
    EXPECT_NE(cart.wheel_sprites->at(3).frames.at(0).palette, by_day);
}

TEST(StackBuild, KeepsSpritesByVariantAndEntity) {
    StackCart cart = small_cart();
    const RotationSet sprites = {{BakedSprite{}}, 1};
    stack_cart::apply_build_step(cart, {}, {.tag = HOUSE, .arg = 3}, sprites);
    ASSERT_EQ(cart.house_sprites.size(), 4U);
    EXPECT_TRUE(cart.house_sprites[2].frames.empty());
    EXPECT_EQ(cart.house_sprites[3].frames.size(), 1U);
    stack_cart::apply_build_step(cart, {}, {.tag = ENTITY, .stride = 1, .arg = 1}, sprites);
    ASSERT_EQ(cart.entity_sprites.size(), 2U);
    EXPECT_TRUE(cart.entity_sprites[1][0].frames.empty());
    EXPECT_EQ(cart.entity_sprites[1][1].frames.size(), 1U);
}
