// A cart that is played by its buttons, without pictures.
#pragma once

#include "engine/cart/cart_game.h"
#include "engine/cart/read/load.h"
#include "engine/render/render_context.h"

#include <gtest/gtest.h>

#include <string_view>

struct Session {
    CartGame game;
    RenderContext context{12, 1.05F, -0.32F};
    Synth synth;
    Buttons buttons;

    explicit Session(std::string_view text) : game(cart::load_cart(text).value()) {}

    void run(int frames, HeldButtons held = {}) {
        for (int i = 0; i < frames; ++i) {
            buttons.previous = buttons.held;
            buttons.held = held;
            game.rebake = false;
            game.update(context, buttons, synth, 1 / 30.0F);
        }
    }
};
