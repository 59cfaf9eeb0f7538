// The menus of a survivor run: camp, build menu and the screen after it; and what one chooses between any waves.
#pragma once

#include "engine/cart/cart_game.h"

namespace cart {

void camp_input(CartGame& game, const Buttons& buttons, Synth& synth);
void draft_input(CartGame& game, Buttons buttons, Synth& synth, float dt);
void run_over_input(CartGame& game, const Buttons& buttons, Synth& synth);
// Opens, closes and serves the build menu; true while it takes the frame.
bool build_menu_frame(CartGame& game, const Buttons& buttons, Synth& synth);

} // namespace cart
