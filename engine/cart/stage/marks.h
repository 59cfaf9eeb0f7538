// What the pictures of several engines share.
#pragma once

#include "engine/cart/cart_game.h"
#include "engine/render/canvas.h"

namespace cart {

// Whether the player, who blinks after a hit, is out of sight for a moment.
bool blinks_out(const CartGame& game);
// With its middle at the pixel, or as near as it can be read. An outline keeps it readable over walls.
void draw_popup(Canvas& canvas, const Popup& popup, int x, int y, bool outlined = false);

} // namespace cart
