#include "engine/cart/play/play.h"
#include "engine/cart/read/load.h"
#include "engine/cart/view/view.h"

#include <gtest/gtest.h>

namespace {

struct Scene {
    CartGame game{cart::load_cart(R"({"auto_scene": false, "entities": [{"name": "A", "at": [[0, 0]]}]})").value()};
    CartEntity& entity = game.record.entities[0];
    Actor& actor = game.actors[0];

    Scene(EntityRole role, EntityLook look) {
        entity.role = role;
        entity.look = look;
    }
    Canvas picture(uint32_t index = 0) const {
        RenderContext context(0, 1.05F, -0.32F);
        cart_render::draw_actor(game, context, actor, index);
        return context.frame_colour;
    }
};

} // namespace

TEST(ActorsView, EveryLookAndVariantIsSeen) {
    for (int look = 0; look <= static_cast<int>(EntityLook::item); ++look) {
        Scene scene(EntityRole::hazard, static_cast<EntityLook>(look));
        const bool animal = scene.entity.look == EntityLook::creature;
        const int variants = animal ? 9 : scene.entity.look == EntityLook::item ? 8 : 1;
        for (int variant = 0; variant < variants; ++variant) {
            scene.entity.variant = static_cast<uint8_t>(variant);
            EXPECT_NE(scene.picture(), Canvas(0xFFFFFFFF)) << look << ' ' << variant;
        }
    }
}

TEST(ActorsView, APortalStandsInForWhoeverArrivesExceptInWaves) {
    Scene scene(EntityRole::foe, EntityLook::blob);
    scene.actor.appear_timer = 0.4F;
    const Canvas portal = scene.picture();
    scene.entity.color = {1, 2, 250};
    EXPECT_EQ(scene.picture(), portal);

    scene.game.record.wave_mode = WaveMode::arcade;
    const Canvas blue = scene.picture();
    scene.entity.color = {250, 2, 1};
    EXPECT_NE(scene.picture(), blue);
}

TEST(ActorsView, OnlyACrowdWearsManyShirts) {
    Scene scene(EntityRole::npc, EntityLook::figure);
    scene.entity.count = 1;
    // The same gestures as the first one, but another shirt in a crowd.
    EXPECT_EQ(scene.picture(0), scene.picture(4));
    scene.entity.count = 2;
    EXPECT_NE(scene.picture(0), scene.picture(4));
}

TEST(ActorsView, ABattleShowsNoWarningRings) {
    Scene scene(EntityRole::foe, EntityLook::blob);
    const Canvas calm = scene.picture();
    scene.actor.telegraph_timer = 1;
    EXPECT_NE(scene.picture(), calm);
    scene.game.tactics.emplace();
    EXPECT_EQ(scene.picture(), calm);
}
