#include "engine/cart/core/skins.h"
#include "engine/record/record.h"

#include <gtest/gtest.h>

namespace {

constexpr std::array<uint32_t, 2> COLOURS = {0x000000, 0xFFFFFF};

std::shared_ptr<const SkinTexture> striped_skin() {
    SkinTexture skin{.source = {200, 0, 0, 0, 0, 200}, .texels = std::vector<uint8_t>(1024), .palette = {}};
    skin.palette.resize(2);
    for (size_t i = 0; i < skin.texels.size(); ++i) skin.texels[i] = i / 4 % 2;
    return std::make_shared<const SkinTexture>(std::move(skin));
}

struct Wardrobe {
    CartRecord record;
    CoreCart cart{PixelCore(COLOURS)};

    Wardrobe() {
        record.skins.push_back(striped_skin());
        cart.sprites = core_cart::built_in_sprites();
    }
    std::optional<PaintedSprite> dress(const CartEntity& entity) {
        record.entities = {entity};
        return core_cart::build_entity_sprites(record, cart).at(0);
    }
};

CartEntity entity(EntityRole role, EntityLook look, uint8_t variant = 0) {
    CartEntity made;
    made.name = "thing";
    made.role = role;
    made.look = look;
    made.variant = variant;
    made.skin = 1;
    return made;
}

} // namespace

TEST(CoreSkins, FitTheRoleAndTheLook) {
    struct Case {
        EntityRole role;
        EntityLook look;
        uint8_t variant;
        core_cart::art::Index art;
        size_t letters;
    };
    using enum EntityRole;
    using namespace core_cart;
    constexpr Case CASES[] = {
        {pickup, EntityLook::heart, 0, art::Orb, 5},
        {pickup, EntityLook::item, 7, art::Orb, 5},
        {ball, EntityLook::gem, 0, art::Orb, 5},
        {goal, EntityLook::flag, 0, art::Flag, 5},
        {foe, EntityLook::heart, 0, art::Monster, 6},
        {foe, EntityLook::creature, 6, art::BatWingsUp, 6},
        {hazard, EntityLook::spike, 0, art::Spikes, 6},
        {npc, EntityLook::gem, 0, art::Figure, 8},
    };
    Wardrobe wardrobe;
    for (const Case& expected : CASES) {
        const auto painted = wardrobe.dress(entity(expected.role, expected.look, expected.variant));
        ASSERT_TRUE(painted);
        EXPECT_EQ(painted->sprite.normal_x, wardrobe.cart.sprites[expected.art].normal_x) << int{expected.art};
        EXPECT_EQ(painted->colours.size(), expected.letters + 8);
    }
    // Around a ball a skin bends.
    EXPECT_NE(wardrobe.dress(entity(ball, EntityLook::gem))->sprite.indices,
              wardrobe.dress(entity(ball, EntityLook::orb))->sprite.indices);
}

TEST(CoreSkins, GiveWayToTheCartsOwnArt) {
    Wardrobe wardrobe;
    wardrobe.record.player.skin = 1;
    CartEntity lost = entity(EntityRole::foe, EntityLook::gem);
    lost.skin = 2;
    EXPECT_FALSE(wardrobe.dress(lost));
    EXPECT_TRUE(core_cart::build_player_frames(wardrobe.record, wardrobe.cart));

    wardrobe.cart.custom_art = {{.name = "Player", .art = {}}, {.name = "gem", .art = {}}};
    EXPECT_FALSE(wardrobe.dress(entity(EntityRole::foe, EntityLook::gem)));
    EXPECT_TRUE(core_cart::build_player_frames(wardrobe.record, wardrobe.cart));

    wardrobe.cart.custom_art[0].name = "player";
    EXPECT_FALSE(core_cart::build_player_frames(wardrobe.record, wardrobe.cart));
    wardrobe.cart.custom_art.clear();
    wardrobe.record.player.skin = 2;
    EXPECT_FALSE(core_cart::build_player_frames(wardrobe.record, wardrobe.cart));
}

TEST(CoreSkins, CustomArtTakesItsColoursAndGlow) {
    CartRecord record;
    const std::vector<CartSprite::Entry> palette = {{U'a', 0x00332211}, {U'é', 0x78665544}};
    record.sprites = {{.name = "ragged", .rows = {"a", ".é."}, .palette = palette},
                      {.name = "empty", .rows = {}, .palette = palette},
                      {.name = "flat", .rows = {"", ""}, .palette = palette}};
    const std::vector<ArtEntry> art = core_cart::build_custom_art(record);
    ASSERT_EQ(art.size(), 1);
    EXPECT_EQ(art[0].art.sprite.width, 3);
    EXPECT_EQ(art[0].art.sprite.indices, (std::vector<uint8_t>{1, 0, 0, 0, 2, 0}));
    EXPECT_EQ(art[0].art.colours, (std::vector<uint32_t>{0x112233, 0x445566}));
    EXPECT_EQ(art[0].art.emissions, (std::vector<uint8_t>{0, 0x78}));
}
