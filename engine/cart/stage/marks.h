// What the pictures of several engines share.
#pragma once

#include "engine/cart/cart_game.h"
#include "engine/game/status_layout.h"
#include "engine/render/canvas.h"

#include <optional>
#include <vector>

namespace cart {

// Whether the player, who blinks after a hit, is out of sight for a moment.
bool blinks_out(const CartGame& game);

// The rows above it belong to what a game or an engine shows at the top.
inline constexpr int FIRST_WORD_ROW = 18;

// The words over a finished picture. None leaves it or covers what stands there: the shell's texts, or a word that was
// written before. For want of room it is left out.
class WorldWords {
public:
    explicit WorldWords(Canvas& canvas, const StatusLine& status, int top = FIRST_WORD_ROW);

    // What else is shown there, or will be.
    void keep_clear(const ScreenBox& box);
    bool is_clear(const ScreenBox& box) const;

    // With its middle at the pixel, or as near as there is room.
    void write(const Popup& word, Vec2 at);
    // For a word that is drawn in another way: the corner of its first letter.
    struct Corner {
        int left;
        int row;
    };
    std::optional<Corner> take_place(std::string_view word, Vec2 at);

private:
    struct Place {
        int left;
        int right;
        float top;
        float bottom;
    };
    std::optional<float> free_row(int left, int right, float wanted) const;

    Canvas& canvas_;
    float first_row_;
    float last_row_;
    std::vector<Place> places_;
};

} // namespace cart
