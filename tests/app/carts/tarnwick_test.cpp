#include "app/carts/carts.h"
#include "engine/cart/play/play.h"
#include "engine/cart/read/lint.h"
#include "engine/cart/read/load.h"

#include <gtest/gtest.h>

#include <algorithm>

TEST(Tarnwick, IsARunOfThreeActsWithoutFaults) {
    const Result<CartRecord> cart = cart::load_cart(carts::TARNWICK);
    ASSERT_TRUE(cart) << cart.error();
    EXPECT_EQ(cart->id, "tarnwick");
    EXPECT_EQ(cart->levels.size(), 2);
    EXPECT_EQ(cart::lint_cart(carts::TARNWICK, ""), LintMessages());
}

// Foes walk straight at the hero there: whatever stands in the way would hold them up.
TEST(Tarnwick, NothingStandsInTheUpperArenas) {
    const CartRecord cart = cart::load_cart(carts::TARNWICK).value();
    for (const CartRecord& level : cart.levels) {
        EXPECT_EQ(level.wave_mode, WaveMode::survivor);
        EXPECT_GE(std::ranges::count(level.entities, EntityRole::foe, &CartEntity::role), 5);
        for (float x = -level.arena.half_w; x <= level.arena.half_w; x += 0.5F) {
            for (float z = -level.arena.half_h; z <= level.arena.half_h; z += 0.5F) {
                const bool inside = cart::in_arena(level, {x, z}, 0.45F);
                EXPECT_FALSE(inside && cart::is_blocked(level, {x, z}, 0.45F)) << level.title << ' ' << x << ' ' << z;
            }
        }
    }
}
