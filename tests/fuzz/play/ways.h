// Where a player can walk to, found out with the game's own collision.
#pragma once

#include "engine/cart/cart_game.h"

#include <optional>
#include <vector>

class Ways {
public:
    static constexpr float STRIDE = 0.4F; // narrower than whatever stands in the way of a body
    static constexpr float INCH = 0.1F;   // finds the gaps that one slips through along a rock

    // Of the place where the player is now: a stage's open ground or a room.
    explicit Ways(const CartGame& game, float cell = STRIDE);

    // How much of the free ground can be walked to from here: 0 to 1.
    float part_reached(Vec2 from) const;
    // Whether somebody who starts here can come as near to a place as this.
    bool lead_to(Vec2 from, Vec2 to, float reach) const;
    // Where to go first; nothing where no way leads. It keeps off doorways unless it leads to one or past nothing else.
    std::optional<Vec2> next_step(Vec2 from, Vec2 to, float reach) const;

private:
    using Steps = std::vector<uint32_t>; // for each cell, to the end of the way; 0 where there is none

    Vec2 middle(size_t cell) const;
    std::optional<size_t> cell_near(Vec2 at) const;
    Steps flood(const std::vector<size_t>& ends, bool through_doors) const;
    std::vector<size_t> cells_around(Vec2 at, float reach) const;

    float cell_ = STRIDE;
    size_t cols_ = 0;
    size_t rows_ = 0;
    Vec2 origin_{};
    std::vector<uint8_t> free_;
    std::vector<uint8_t> at_door_;
};
