// Water on the ground, with its banks and quays, and flower beds.
#include "engine/cart/view/ground_tools.h"
#include "engine/render/ramps.h"

#include <algorithm>
#include <cmath>

namespace cart_render {

using math::value_noise;

namespace {

struct Ripples {
    float along_x = 0; // how fast the sparkling waves change
    float along_y = 0;
    float crest = 0;   // where they begin to sparkle
    float sparkle = 0; // and on which pixels
    float cloud_scale = 0;
    float cloud = 0; // where the water is lighter
};

uint32_t open_water(const Ramp& ramp, const Ripples& ripples, const GroundPoint& p) {
    if (p.random > ripples.sparkle && std::sin(ripples.along_x * p.x + ripples.along_y * p.y) > ripples.crest) {
        return ramp[4];
    }
    return ramp[value_noise(ripples.cloud_scale * p.x, ripples.cloud_scale * p.y) > ripples.cloud ? 3 : 2];
}

// 0 away from the waterway and its banks.
uint32_t waterway_colour(const GroundRibbon& water, const GroundPoint& p, float wobble, uint8_t& material) {
    const float inside = water.half_width + wobble - distance_to(water, p);
    if (!(inside > -0.55F)) return 0;
    if (inside < 0) {
        material = MATERIAL_LOOSE;
        return inside > -0.22F ? colour::pixel(94, 99, 85) : pebble_shade(colour::rgb(156, 150, 138), p.x, p.y);
    }
    material = MATERIAL_WATER;
    const Ramp ramp = cached_shade_ramp(water.colour);
    if (inside < 0.35F) return ramp[1];
    const float cloud = inside < 0.95F ? ENDLESS : 0.56F; // none near the banks
    return open_water(ramp, {2.4F, 1.5F, 0.9F, 0.4F, 1.3F, cloud}, p);
}

uint32_t flower_colour(const GroundProp& bed, const GroundPoint& p) {
    if (!(std::fabs(p.x - bed.centre.x) < bed.half.x && std::fabs(p.y - bed.centre.y) < bed.half.y)) return 0;
    if (math::hash2(1.7F * static_cast<float>(p.column), 2.3F * static_cast<float>(p.row)) >= 0.24F) return 0;
    if (p.random < 0.35F) return cached_shade_ramp(colour::rgb(88, 138, 72))[2];
    return cached_shade_ramp(bed.colour)[p.random > 0.68F ? 4 : 3];
}

uint32_t pond_colour(const GroundProp& pond, const GroundPoint& p, uint8_t& material) {
    const float u = (p.x - pond.centre.x) / pond.half.x;
    const float v = (p.y - pond.centre.y) / pond.half.y;
    float edge = u * u + v * v;
    if (!(edge < 1.08F)) return 0;
    edge += (value_noise(2.0F * p.x, 2.0F * p.y) - 0.5F) * 0.15F;
    if (edge >= 1.0F) return 0;
    material = MATERIAL_WATER;
    const Ramp ramp = cached_shade_ramp(pond.colour);
    return edge > 0.8F ? ramp[1] : open_water(ramp, {3.0F, 1.3F, 0.93F, 0.4F, 1.5F, 0.6F}, p);
}

// How far the point lies inside the canal's long sides, and inside its ends.
struct CanalPlace {
    float sides = 0;
    float ends = 0;
};
CanalPlace place_in(const GroundProp& canal, const GroundPoint& p) {
    const float x = std::fmin(p.x - canal.low.x, canal.high.x - p.x);
    const float y = std::fmin(p.y - canal.low.y, canal.high.y - p.y);
    return canal.along_x ? CanalPlace{y, x} : CanalPlace{x, y};
}

// The quays run along a canal's long sides. Where canals meet, the water of one interrupts the quay of the other.
bool in_deep_water(const TileObjects& objects, const GroundPoint& p) {
    return std::ranges::any_of(objects.props, [&](const GroundProp& prop) {
        if (prop.shape != GroundProp::Shape::Canal) return false;
        const CanalPlace place = place_in(prop, p);
        return place.sides >= 0.36F && place.ends >= 0;
    });
}

uint32_t quay_colour(const GroundPoint& p, float from_bank) {
    if (from_bank < 0.16F) { // the coping
        return cached_shade_ramp(colour::rgb(182, 176, 166))[is_odd(num::floor(2.0F * (p.x + p.y))) ? 4 : 3];
    }
    if (from_bank > 0.3F && p.random > 0.65F) return cached_shade_ramp(colour::rgb(74, 96, 78))[1]; // moss
    return cached_shade_ramp(colour::rgb(96, 90, 88))[is_odd(num::floor(3.0F * (p.x + p.y))) ? 1 : 0];
}

uint32_t canal_colour(const GroundProp& canal, const GroundPoint& p, bool deep, uint8_t& material) {
    const CanalPlace place = place_in(canal, p);
    const float from_bank = std::fmin(place.sides, place.ends);
    if (!(from_bank >= 0)) return 0;
    if (!deep && from_bank < 0.38F) {
        material = MATERIAL_STONE;
        return quay_colour(p, from_bank);
    }
    material = MATERIAL_WATER;
    return open_water(cached_shade_ramp(canal.colour), {2.6F, 1.4F, 0.92F, 0.42F, 1.4F, 0.58F}, p);
}

uint32_t prop_colour(const GroundProp& prop, const GroundPoint& p, bool deep, uint8_t& material) {
    switch (prop.shape) {
    case GroundProp::Shape::Flowers: return flower_colour(prop, p);
    case GroundProp::Shape::Pond: return pond_colour(prop, p, material);
    case GroundProp::Shape::Canal: return canal_colour(prop, p, deep, material);
    }
    return 0;
}

} // namespace

uint32_t finish_ground(const TileObjects& objects, const GroundPoint& point, uint32_t colour, uint8_t& material) {
    if (!objects.waters.empty()) {
        const float wobble = (value_noise(0.75F * point.x, 0.75F * point.y) - 0.5F) * 0.55F;
        for (const GroundRibbon& water : objects.waters) {
            if (const uint32_t wet = waterway_colour(water, point, wobble, material)) return wet;
        }
    }
    if (objects.props.empty()) return colour;
    const bool deep = in_deep_water(objects, point);
    for (const GroundProp& prop : objects.props) {
        if (const uint32_t claimed = prop_colour(prop, point, deep, material)) return claimed;
    }
    return colour;
}

} // namespace cart_render
