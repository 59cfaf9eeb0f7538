// What the painters of a lit 2-D cart's frame share.
#pragma once

#include "engine/cart/core/core_cart.h"

#include <cmath>

namespace core_cart {

struct CoreFrame {
    CoreCart& cart;
    const CartRecord& record;
    float time = 0; // seconds
    PixelCore& core = cart.core;
    uint32_t lit_lamps = 0;

    bool is_night() const { return cart.style == TimeOfDay::night; }
    bool is_day() const { return cart.style == TimeOfDay::day; }
    // How much lamps count.
    float darkness() const { return is_night() ? 1.0F : is_day() ? 0.14F : 0.78F; }
    float ground() const { return static_cast<float>(cart.ground_row); }
    // Of the world, for a place in the arena.
    int32_t column_of(float x) const { return world_column(record, cart.world_width, x); }
    // The wind at a column of the world. It blows to the left below 0.
    float gust(float x) const;
    // All the wind that has passed there since the start: the sum of its gusts over time.
    float wind_run(float x) const;
    // Whether a column of the world lies between two of the screen.
    bool in_view(float x, float left, float right) const {
        const float column = x - cart.camera_x;
        return column >= left && column <= right;
    }

    // Takes one of the 8 places for lamps that light their surroundings, if one is left.
    bool take_lamp() { return lit_lamps < 8 && ++lit_lamps; }
    // The engine shows 16 lights at most; further ones are dropped.
    void add_light(PointLight light, uint32_t colour);
    // The same with the soft, shadowy light of a lantern.
    void add_lantern_light(float x, float y, uint32_t colour, float radius, float intensity);
};

void draw_scenery(CoreFrame& frame); // whatever moves in the wind, turns, smokes or shines
void draw_actors(CoreFrame& frame, const CartGame& game);
void draw_player(CoreFrame& frame, const CartGame& game);
void draw_bolts(CoreFrame& frame, const CartGame& game);

} // namespace core_cart
