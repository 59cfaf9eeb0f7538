// What the prefabs are built with, and their painters, for the files of the prefab kit.
#pragma once

#include "engine/base/vec.h"
#include "engine/render/ball_chain.h"
#include "engine/render/colour.h"
#include "engine/render/math.h"
#include "engine/render/render_context.h"

#include <cstdint>

namespace prefab {

inline constexpr uint32_t WOOD = colour::rgb(154, 108, 70);
inline constexpr uint32_t LEAVES = colour::rgb(100, 126, 78);
inline constexpr uint32_t DARK_LEAVES = colour::rgb(58, 84, 62);

struct Span {
    float from = 0;
    float to = 0;
};
constexpr Span around(float centre, float half) { return {centre - half, centre + half}; }

// A radius that changes evenly from the foot to the top.
struct Taper {
    float foot = 0;
    float growth = 0;
    float operator()(float t) const { return foot + growth * t; }
};

// So far water stands above the lid of what holds it: just enough to hide all but a rim.
inline constexpr float FULL_TO_THE_BRIM = 0.04F;

// One prefab while it is drawn. Everything is placed from the middle of its foot; lengths that don't carry `size` stay
// the same in every size.
struct Prefab {
    RenderContext& context;
    Vec3 at;
    float size = 1;
    uint32_t colour = 0; // 24 bits
    bool recoloured = false;
    uint32_t seed = 0;

    uint32_t dark() const { return colour::scaled(colour, 0.62F); }
    float grain() const { return static_cast<float>(seed); }
    // From 0 to 1, other for every seed.
    float variety() const;

    void box(uint32_t colour, Span x, Span y, Span z, float grain) const;
    void ball(uint32_t colour, BallFinish finish, Vec3 centre, float radius) const;
    void rod(uint32_t colour, BallFinish finish, Vec3 start, Vec3 end, float radius) const;
    void disc(uint32_t pixel, Vec3 centre, float radius) const;
    void point(uint32_t pixel, float x, float y, float z) const;
    // Turned things; the band is open at the top.
    void lathe(uint32_t colour, Vec3 foot, float height, FunctionRef<float(float)> radius) const;
    void lathe(uint32_t colour, MaterialKind material, Vec3 foot, float height, FunctionRef<float(float)> radius) const;
    void band(uint32_t colour, Vec3 foot, float height, FunctionRef<float(float)> radius) const;
};

using Painter = void(const Prefab& p);

// Street furniture, litter and plants (prefab_street.cpp)
Painter street_lamp, sign, well, cart, bollard, market_stall, hanging_sign;
Painter firewood, pebbles, weeds, small_flowers, fern, reeds, mushrooms, litter, puddle, rubble;

} // namespace prefab
