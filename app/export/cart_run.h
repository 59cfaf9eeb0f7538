// A cart that plays without a screen, so that pictures can be taken of it.
#pragma once

#include "engine/cart/cart_game.h"
#include "engine/render/render_context.h"
#include "engine/ui/colours.h"

#include <memory>

struct CartRun {
    ui::ThemeScope theme; // pictures keep the usual colours, whatever the player has chosen
    std::unique_ptr<CartGame> game;
    RenderContext context;
    Synth synth;
    Buttons buttons;

    // Starts the cart from its beginning.
    explicit CartRun(std::unique_ptr<CartGame> cart);
    // Plays for 1/60 s with these buttons held.
    void step(const HeldButtons& held);
    // Draws the moment that the cart is in.
    const Canvas& draw();
};

// What to hold in the first steps of a run to get past intros and menus. The game itself begins at PLAY_STEP.
inline constexpr uint32_t PLAY_STEP = 70;
HeldButtons intro_buttons(uint32_t step);
