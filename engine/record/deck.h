// Where a bridge is walked on.
#pragma once

#include "engine/record/record.h"

#include <cmath>

// It runs along the bridge's longer side, and up to its middle and down again. Points are measured from there: along it
// (x) and across it (y).
struct Deck {
    Vec2 middle;
    bool along_x = true;
    float half_length = 0;
    float half_width = 0;
    float rise = 0;

    Vec2 from_middle(Vec2 at) const {
        const Vec2 way = at - middle;
        return along_x ? way : Vec2{way.y, way.x};
    }
    bool holds(Vec2 at) const {
        const Vec2 way = from_middle(at);
        return std::fabs(way.x) <= half_length && std::fabs(way.y) <= half_width;
    }
    // Whether a body of that radius touches one of its rails.
    bool has_rail(Vec2 at, float radius) const {
        const Vec2 way = from_middle(at);
        const float across = std::fabs(way.y);
        return std::fabs(way.x) <= half_length && across > half_width - radius && across < half_width + radius;
    }
    float height(float along) const {
        const float t = std::fmin(std::fabs(along) / half_length, 1.0F);
        return (1 - t * t) * rise + 0.06F;
    }
};

inline Deck deck_of(const CartProp& bridge) {
    const float half_length = std::fmax(bridge.w, bridge.d) / 2;
    return {.middle = bridge.at(),
            .along_x = bridge.w >= bridge.d,
            .half_length = half_length,
            .half_width = std::fmax(std::fmin(bridge.w, bridge.d) / 2, 0.8F),
            .rise = std::fmin(num::clamp(0.42F * half_length, 0.9F, 3.2F), 2.4F * std::fmax(bridge.h, 0.6F))};
}
