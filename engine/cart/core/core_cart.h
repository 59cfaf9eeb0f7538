// A cart on the lit 2-D engine.
#pragma once

#include "engine/render/canvas.h"

#include <memory>

class CartGame;
struct Buttons;
struct CartRecord;
struct Synth;

struct CoreCart {
    // Everything that stands still in the cart's world (bake.cpp).
    static CoreCart bake(const CartRecord& record);

    // `player_x` and `vx` in arena units.
    void update_controls(const CartRecord& record, const Buttons& buttons, Synth& synth, float dt, float player_x,
                         float vx);
    // Shows a part of a world wider than the screen: 0 its left end, 1 its right end.
    void look_at(float part);
    void draw(const CartGame& game, Canvas& canvas); // frame.cpp
};
