// The shape of the sky orchard: closed-form, so that the same point always has the same height.
#include "engine/cart/sky_orchard/sky_orchard.h"

#include "engine/base/number.h"
#include "engine/render/math.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace sky_orchard {

namespace {

constexpr float LOW_GROUND = 0.18F;
constexpr float PLATEAU = 3.4F;
constexpr float HILL = 5.33F;

struct Box {
    float x0, x1, y0, y1;

    constexpr bool holds(float x, float y) const { return x >= x0 && x <= x1 && y >= y0 && y <= y1; }
    constexpr bool holds_inside(float x, float y) const { return x > x0 && x < x1 && y > y0 && y < y1; }
};

constexpr Box BRIDGE{-11.05F, -1.15F, 1.55F, 5.25F};
constexpr Box BRIDGE_DECK{-11.05F, -1.15F, 1.8F, 5.0F};
constexpr Box WEST_STAIRS{-16.4F, -12, 6.8F, 14.4F};
constexpr Box EAST_STAIRS{12.6F, 17, 0.4F, 7.6F};
constexpr Box HILL_PATH{-1.4F, 2.4F, -13.3F, -9};
constexpr Box AROUND_LAKE{-12, 0, -2.1F, 11.2F};

float between(float y, float from, float to) { return num::clamp((y - from) / (to - from), 0.0F, 1.0F); }

float slope(float t, float high, float low) { return high * (1 - t) + low * t; }

// Foes ask for the ground thousands of times a second: most of it needs no look at the winding shores.
bool in_lake(float x, float y) { return AROUND_LAKE.holds(x, y) && lake_depth(x, y) > 0; }

// Where the plateau ends toward the viewer.
float plateau_edge(float x) {
    if (x > -17 && x < -11.4F) return 7.6F;
    if (x < -10.2F) return 0.9F * std::sin(0.35F * x) + 8.8F;
    if (x < 2.6F) return 0.22F * std::sin(0.5F * x) + 6.25F - 3.85F * num::clamp((x - 0.1F) / 2.5F, 0.0F, 1.0F);
    if (x > 12 && x < 17.6F) return 1.1F;
    return 1.15F * std::sin(0.24F * x) + 2.1F;
}

// Whether the ground drops or rises too much around a point that is no stair, path or bridge.
bool near_an_edge(float x, float y, float radius) {
    const float reach = std::fmin(0.38F * radius + 0.62F, 0.88F);
    const float diagonal = 0.72F * reach;
    const std::array<Vec2, 8> probes = {{
        {x + reach, y}, {x - reach, y}, {x, y + reach}, {x, y - reach},
        {x + diagonal, y + diagonal}, {x + diagonal, y - diagonal},
        {x - diagonal, y + diagonal}, {x - diagonal, y - diagonal},
    }};
    const bool at_bridge_end =
        y >= 1.8F && y <= 5 && ((x >= -12.8F && x <= -10.4F) || (x >= -1.8F && x <= 0.6F));
    const float height = ground_height(x, y);
    return std::ranges::any_of(probes, [&](Vec2 probe) {
        if (WEST_STAIRS.holds(probe.x, probe.y) || EAST_STAIRS.holds(probe.x, probe.y)) return false;
        if (HILL_PATH.holds(probe.x, probe.y)) return false;
        if (at_bridge_end && BRIDGE_DECK.holds(probe.x, probe.y)) return false;
        return std::fabs(ground_height(probe.x, probe.y) - height) > 1.1F;
    });
}

} // namespace

float rim_distance(float x, float y) {
    const float angle = std::atan2(y, x);
    const float distance =
        0.64F * std::fmax(std::fabs(x), std::fabs(y)) / 20.2F + 0.36F * std::sqrt(x * x + y * y) / 24.2F;
    const float wobble = 0.072F * std::sin(3 * angle + 0.4F) + 0.048F * std::cos(5 * angle - 1.1F) +
                         0.036F * std::sin(8 * angle + 2.2F) + 0.022F * std::cos(13 * angle);
    return distance - wobble;
}

bool on_island(float x, float y, float margin) { return rim_distance(x, y) <= 0.9F - 0.02F * margin; }

// The nearest of four winding shores.
float lake_depth(float x, float y) {
    const float a = num::clamp((y - 5.2F) / 5.2F, -1.0F, 1.0F);
    const float b = num::clamp((x + 6) / 4.8F, -1.0F, 1.0F);
    const float q = 1.15F * (1 - a * a);
    const float west = 0.28F * std::cos(1.35F * y) + 0.65F * std::sin(0.65F * y) - 0.7F * q - 10.1F;
    const float east = 0.25F * std::sin(1.25F * y) + 0.68F * std::cos(0.58F * y + 0.8F) + 0.8F * q - 2;
    const float south = 0.26F * std::sin(1.15F * x) + 1.1F * b * b - 1.75F;
    const float north = 0.45F * std::cos(0.95F * x) + 10.6F - 1.85F * b * b;
    return std::fmin(std::fmin(y - south, x - west), std::fmin(east - x, north - y));
}

bool on_plateau(float x, float y) { return y < plateau_edge(x) && !in_lake(x, y); }

bool on_hill(float x, float y) {
    const auto square = [](float v) { return v * v; };
    const float first = square((x - 0.5F) / 5.1F) + square((y + 16.2F) / 4.4F);
    const float second = square((x - 7.4F) / 6.2F) + square((y + 15.2F) / 3.9F);
    const float out = std::fmin(first, second);
    if (out > 1.06F) return false; // beyond the ripples of its edge
    return out < 1 + 0.055F * std::sin(7 * std::atan2(y + 15.8F, x - 3.5F));
}

float stream_depth(float x, float y) {
    if (y < -13.6F || y > -1.05F) return -1;
    const float centre = 1.25F * std::sin(0.34F * y) - 6 - 0.025F * (y + 13.8F);
    const float half_width = 0.24F * std::cos(0.85F * y) + 1.42F;
    return half_width - std::fabs(x - centre);
}

bool in_stream(float x, float y) { return stream_depth(x, y) > 0 && on_plateau(x, y); }

float ground_height(float x, float y) {
    if (BRIDGE.holds(x, y)) return 3.46F - 0.5F * std::sin(math::PI * num::clamp((x + 10.6F) / 9, 0.0F, 1.0F));
    if (WEST_STAIRS.holds(x, y)) return slope(between(y, 7.6F, 13.6F), PLATEAU, LOW_GROUND);
    if (EAST_STAIRS.holds(x, y)) return slope(between(y, 1.2F, 6.8F), PLATEAU, LOW_GROUND);
    if (HILL_PATH.holds(x, y)) return slope(between(y, -12.8F, -9.6F), HILL, PLATEAU);
    if (!on_plateau(x, y)) return LOW_GROUND;
    if (Box{-1.75F, 2.75F, -13.1F, -9.2F}.holds_inside(x, y)) return PLATEAU;
    return on_hill(x, y) ? HILL : PLATEAU;
}

bool is_blocked(float x, float y, float radius) {
    if (!on_island(x, y, radius)) return true;
    if (BRIDGE.holds(x, y)) return y < 1.8F || y > 5;
    if (WEST_STAIRS.holds(x, y)) {
        return y > 8.1F && y < 13.1F && (x < -16.1F + 0.35F * radius || x > -12.3F - 0.35F * radius);
    }
    if (EAST_STAIRS.holds(x, y)) {
        return y > 1.7F && y < 6.3F && (x < 12.9F + 0.35F * radius || x > 16.7F - 0.35F * radius);
    }
    if (HILL_PATH.holds(x, y)) {
        return y > -12.4F && y < -10 && (x < -1.15F + 0.3F * radius || x > 2.15F - 0.3F * radius);
    }
    if (in_lake(x, y) || in_stream(x, y)) return true;

    const float from_tree = (x - 0.5F) * (x - 0.5F) + (y + 16.2F) * (y + 16.2F);
    if (from_tree < (radius + 2.25F) * (radius + 2.25F)) return true;
    for (const Box house : {Box{-3.7F, -1.4F, -17.5F, -14.8F}, Box{3.3F, 11.8F, -17.9F, -12.4F}}) {
        const Box around{house.x0 - radius, house.x1 + radius, house.y0 - radius, house.y1 + radius};
        if (around.holds_inside(x, y)) return true;
    }
    return near_an_edge(x, y, radius);
}

} // namespace sky_orchard
