// What the pictures of several engines share.
#pragma once

#include "engine/cart/cart_game.h"
#include "engine/render/canvas.h"

#include <optional>
#include <vector>

namespace cart {

// Whether the player, who blinks after a hit, is out of sight for a moment.
bool blinks_out(const CartGame& game);

// The words over a finished picture. None leaves it or covers one that was written before; for want of room it is left
// out.
class Words {
public:
    // The rows above `top` belong to others.
    explicit Words(Canvas& canvas, int top = 18) : canvas_(canvas), top_(static_cast<float>(top)) {}
    // With its middle at the pixel, or as near as there is room.
    void write(const Popup& word, Vec2 at);

private:
    struct Place {
        int left;
        int right;
        float row;
    };
    std::optional<float> free_row(int left, int right, float wanted) const;

    Canvas& canvas_;
    float top_;
    std::vector<Place> places_;
};

} // namespace cart
