// Furniture and decor as the town's tables write it down.
#pragma once

#include "engine/record/record.h"

#include <span>

namespace arch {

// A colour of the palette by its number, or one of the thing's own.
struct Paint {
    RGB own;
    int slot = -1;

    constexpr Paint(int slot) : slot(slot) {}
    constexpr Paint(int r, int g, int b)
        : own{static_cast<uint8_t>(r), static_cast<uint8_t>(g), static_cast<uint8_t>(b)} {}

    constexpr RGB in(std::span<const RGB> palette) const { return slot < 0 ? own : palette[static_cast<size_t>(slot)]; }
};

inline constexpr bool SOLID = true;

struct Thing {
    PropKind kind;
    float w;
    float d;
    float h;
    Paint paint;
    bool solid = false;
};

inline CartProp prop_of(const Thing& thing, Vec2 at, std::span<const RGB> palette) {
    CartProp prop;
    prop.kind = thing.kind;
    prop.x = prop.x2 = at.x;
    prop.y = prop.y2 = at.y;
    prop.w = thing.w;
    prop.d = thing.d;
    prop.h = thing.h;
    prop.color = thing.paint.in(palette);
    prop.solid = thing.solid;
    return prop;
}

} // namespace arch
