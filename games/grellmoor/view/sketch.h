// A sprite in the making, for art that is drawn by rules.
#pragma once

#include "engine/pixel_core/sprite.h"

#include <cstddef>
#include <cstdint>
#include <utility>

namespace grellmoor {

// Painters put palette slots into a grid that starts out as slot 0, which stands for nothing.
// Coordinates outside the grid are allowed: put drops them and at answers 0, so a drawing rule may
// run over the edge without a check of its own.
class Sketch {
public:
    Sketch(uint32_t width, uint32_t height) {
        sprite.width = width;
        sprite.height = height;
        sprite.indices.resize(size_t{width} * height);
    }

    int32_t width() const { return static_cast<int32_t>(sprite.width); }
    int32_t height() const { return static_cast<int32_t>(sprite.height); }
    bool contains(int32_t x, int32_t y) const { return x >= 0 && x < width() && y >= 0 && y < height(); }

    // Nothing is outside, and nothing can be put there.
    uint8_t at(int32_t x, int32_t y) const { return contains(x, y) ? sprite.indices[place(x, y)] : uint8_t{0}; }
    void put(int32_t x, int32_t y, uint8_t slot) {
        if (contains(x, y)) sprite.indices[place(x, y)] = slot;
    }
    void fill(int32_t x, int32_t y, int32_t w, int32_t h, uint8_t slot) {
        for (int32_t row = y; row < y + h; ++row) {
            for (int32_t column = x; column < x + w; ++column) put(column, row, slot);
        }
    }

    // Callable only on an rvalue, as in std::move(sketch).finish(), because it gives the sprite
    // away. The normals are baked last, as put doesn't keep them up to date.
    CoreSprite finish() && {
        sprite.bake_normals();
        return std::move(sprite);
    }

private:
    size_t place(int32_t x, int32_t y) const { return static_cast<size_t>(y) * sprite.width + static_cast<size_t>(x); }

    CoreSprite sprite;
};

} // namespace grellmoor
