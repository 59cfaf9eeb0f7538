// The ground of a cricket match.
#include "engine/cart/view/ground_tools.h"
#include "engine/render/ramps.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace cart_render {

using math::value_noise;

uint32_t cricket_field(const CartArena& arena, const GroundPoint& p, uint8_t& material) {
    const float inside = std::fmin(arena.half_w - std::fabs(p.x), arena.half_h - std::fabs(p.y));
    const auto rough_stone = [&](uint32_t stone) {
        material = MATERIAL_LOOSE; // no grass hides it
        return pebble_shade(stone, p.x, p.y);
    };
    if (std::fabs(inside - 0.6F) < 0.125F) return colour::pixel(246, 228, 177); // the boundary line
    if (inside < 0.4F) return rough_stone(colour::rgb(145, 132, 104));

    constexpr Ramp PITCH = {colour::pixel(62, 50, 55), colour::pixel(98, 80, 66), colour::pixel(144, 116, 85),
                            colour::pixel(178, 144, 102), colour::pixel(208, 174, 127)};
    constexpr float WIDEST = 1.575F; // the pitch has ragged sides
    const float across = std::fabs(p.x);
    if (p.y > -6.0F && p.y < 6.2F && across < WIDEST &&
        across < (value_noise(0.9F * p.x, 0.5F * p.y) - 0.5F) * 0.45F + 1.35F) {
        material = MATERIAL_PAVED;
        const float worn = (1.0F - std::fmin(across / 1.55F, 1.0F)) * 1.4F;
        return shade_of(PITCH, std::max(num::round_to_i32(worn + 2.0F + (p.random - 0.5F) * 1.2F), 1));
    }
    const float far_band = arena.half_h - 1.9F + 0.5F * std::sin(0.16F * p.x);
    if (std::fabs(p.y - far_band) < 1.15F) return rough_stone(colour::rgb(176, 166, 152));
    return 0;
}

uint32_t cricket_street(const GroundPoint& p, uint8_t& material) {
    constexpr float BACK = -11.25F; // middles of the pavements
    constexpr float LEFT = -15.35F;
    constexpr std::array DOORS = {-9.8F, -3.2F, 3.6F, 10.0F};
    constexpr std::array BRICKS = {colour::pixel(177, 92, 63), colour::pixel(197, 109, 74),
                                   colour::pixel(159, 86, 67), colour::pixel(201, 122, 82)};

    const float from_back = p.x >= -16.35F ? std::fabs(p.y - BACK) : ENDLESS;
    const float from_left = p.y >= -12.25F ? std::fabs(p.x - LEFT) : ENDLESS;
    const float nearer = std::fmin(from_back, from_left);
    const bool back_step = p.y >= -14.0F && p.y < -12.1F && std::ranges::any_of(DOORS, [&](float door) {
        return std::fabs(p.x - door) < 0.88F;
    });
    const bool left_step = p.x > -16.8F && p.x < -16.1F && std::fabs(p.y + 2.4F) < 0.9F;
    if (nearer <= 0.8F || back_step || left_step) {
        material = MATERIAL_PAVED;
        const bool along_x = from_back <= from_left;
        const Block brick = block_at({0.89F, 0.43F, 0.5F, 0.09F, 0.16F}, along_x ? p.x : p.y,
                                     along_x ? p.y - BACK : p.x - LEFT);
        if (brick.joint) return colour::pixel(222, 165, 122);
        return BRICKS[static_cast<size_t>(num::to_i32(4.0F * brick.random()) & 3)];
    }
    if (nearer <= 1.0F) { // the kerb
        material = MATERIAL_PAVED;
        return colour::pixel(242, 201, 144);
    }
    if (std::fabs(p.x) <= 20.6F && std::fabs(p.y) <= 15.1F) return 0;
    material = MATERIAL_PAVED;
    constexpr float GRAIN = 0.18F;
    constexpr std::array EDGES = {0.42F, 0.77F}; // between the three tones
    float dust = value_noise(0.44F * p.x, 0.44F * p.y);
    const bool near_edge = std::ranges::any_of(EDGES, [&](float edge) { return dust < edge && dust + GRAIN >= edge; });
    if (near_edge) dust += GRAIN * math::hash2(p.x, p.y);
    return dust < EDGES[0]   ? colour::pixel(155, 134, 98)
           : dust < EDGES[1] ? colour::pixel(175, 152, 112)
                             : colour::pixel(188, 165, 122);
}

} // namespace cart_render
