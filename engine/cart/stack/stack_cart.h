// A cart on the sprite-stack engine.
#pragma once

#include "engine/render/canvas.h"

#include <cstdint>

class CartGame;
struct Buttons;
struct CartRecord;
struct Synth;

struct StackCart {
    // The view circles the focus of a battle, or follows the player.
    void update_orbit(const CartRecord& record, uint32_t score, uint32_t progress, float dt, float focus_x,
                      float focus_z, const Buttons& buttons, Synth& synth);
    void update_follow(const CartRecord& record, uint32_t score, uint32_t progress, float dt, float player_x,
                       float player_z, float heading, float speed, const Buttons& buttons, Synth& synth);

    // A battle's frame (frame.cpp).
    void draw(const CartGame& game, Canvas& canvas);
};

namespace stack_cart {

// The frame of every other cart (arcade_frame.cpp).
void draw_arcade_frame(const CartGame& game, StackCart& cart, Canvas& canvas);

} // namespace stack_cart
