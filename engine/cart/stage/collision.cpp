// Where bodies may stand and go. All of this is asked for every step of every moving body, so it allocates nothing.
#include "engine/cart/stage/stage.h"

#include "engine/base/number.h"
#include "engine/cart/sky_orchard/sky_orchard.h"
#include "engine/cart/sky_orchard/steering.h"
#include "engine/record/side_view.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace cart {

namespace {

constexpr float BODY_STEP = 0.35F;

// A point in a bridge's own directions.
struct OnBridge {
    float along = 0;
    float across = 0;
    float half_length = 0;
    float half_width = 0;

    bool on_deck() const { return std::fabs(along) <= half_length && std::fabs(across) <= half_width; }
};

OnBridge on_bridge(const CartProp& bridge, float x, float z) {
    const bool runs_along_x = bridge.w >= bridge.d;
    const float dx = x - bridge.x;
    const float dz = z - bridge.y;
    return {
        .along = runs_along_x ? dx : dz,
        .across = runs_along_x ? dz : dx,
        .half_length = std::fmax(bridge.w, bridge.d) / 2,
        .half_width = std::fmax(std::fmin(bridge.w, bridge.d) / 2, 0.8F),
    };
}

float distance_to_segment(Vec2 point, Vec2 from, Vec2 to) {
    const Vec2 way = to - from;
    const Vec2 offset = point - from;
    const float squared = way.x * way.x + way.y * way.y;
    if (squared < 1e-8F) return length(offset);
    const float t = num::clamp((offset.x * way.x + offset.y * way.y) / squared, 0.0F, 1.0F);
    return length(point - (from + way * t));
}

float distance_to_line(Vec2 point, const std::vector<Vec2>& line) {
    if (line.size() == 1) return length(point - line[0]);
    float nearest = std::numeric_limits<float>::infinity();
    for (size_t i = 1; i < line.size(); ++i) {
        nearest = std::fmin(nearest, distance_to_segment(point, line[i - 1], line[i]));
    }
    return nearest;
}

// Buildings and landforms that reach up from a low base are walked into; everything else that hangs is passed under.
bool hangs_overhead(const CartProp& prop) {
    if (prop.supports || prop.z <= 1) return false;
    switch (prop.kind) {
    case PropKind::wall:
    case PropKind::house:
    case PropKind::tower:
    case PropKind::windmill:
    case PropKind::mountain:
    case PropKind::mine:
    case PropKind::tent: return prop.z > 2.4F;
    default: return true;
    }
}

bool hits_rail(const CartProp& bridge, float x, float z, float radius) {
    const OnBridge point = on_bridge(bridge, x, z);
    const float across = std::fabs(point.across);
    return std::fabs(point.along) <= point.half_length && across > point.half_width - radius &&
           across < point.half_width + radius;
}

bool hits_prop(const CartProp& prop, float x, float z, float radius) {
    if (!prop.solid || hangs_overhead(prop)) return false;
    const auto [half_x, half_z] = object_half_extents(prop);
    return std::fabs(x - prop.x) < half_x + radius && std::fabs(z - prop.y) < half_z + radius;
}

bool may_step(const CartRecord& record, Vec2 from, Vec2 to, float radius) {
    if (record.is_sky_orchard()) return nav_step_ok(from, to, radius);
    return in_arena(record, to.x, to.y, radius) && !is_blocked(record, to.x, to.y, radius);
}

} // namespace

float deck_height(const CartProp& bridge, float along) {
    const float half_length = std::fmax(bridge.w, bridge.d) / 2;
    const float t = std::fmin(std::fabs(along) / half_length, 1.0F);
    const float rise = std::fmin(num::clamp(0.42F * half_length, 0.9F, 3.2F), 2.4F * std::fmax(bridge.h, 0.6F));
    return (1 - t * t) * rise + 0.06F;
}

float ground_height(const CartRecord& record, float x, float z) {
    if (record.is_sky_orchard()) return sky_orchard::ground_height(x, z);
    float height = terrain_height(record.terrain, x, z);
    for (const CartProp& prop : record.props) {
        if (prop.kind != PropKind::bridge) continue;
        const OnBridge point = on_bridge(prop, x, z);
        if (point.on_deck()) height = std::fmax(height, deck_height(prop, point.along));
    }
    return height;
}

float ground_height(const CartGame& game, float x, float z) { return ground_height(game.record, x, z); }

bool in_arena(const CartRecord& record, float x, float z, float margin) {
    if (record.is_sky_orchard()) return sky_orchard::on_island(x, z, margin);
    const float half_w = record.arena.half_w - margin;
    const float half_h = record.arena.half_h - margin;
    if (record.arena.round) return (x / half_w) * (x / half_w) + (z / half_h) * (z / half_h) <= 1;
    return std::fabs(x) <= half_w && std::fabs(z) <= half_h;
}

bool is_on_bridge(const CartRecord& record, float x, float z) {
    return std::ranges::any_of(record.props, [&](const CartProp& prop) {
        return prop.kind == PropKind::bridge && on_bridge(prop, x, z).on_deck();
    });
}

bool is_blocked(const CartRecord& record, float x, float z, float radius) {
    if (record.is_sky_orchard()) return sky_orchard::is_blocked(x, z, radius);
    if (is_side_view(record)) return false;
    if (terrain_is_steep(record.terrain, x, z, radius)) return true;

    const bool on_deck = std::ranges::any_of(record.props, [&](const CartProp& prop) {
        return prop.kind == PropKind::bridge && on_bridge(prop, x, z).on_deck();
    });
    if (!on_deck) {
        for (const WaterRibbon& water : record.waters) {
            if (distance_to_line({x, z}, water.points) < radius / 2 + water.half_width - 0.15F) return true;
        }
    }

    const float rail_radius = std::fmin(radius, 0.3F);
    return std::ranges::any_of(record.props, [&](const CartProp& prop) {
        if (prop.kind == PropKind::bridge) return hits_rail(prop, x, z, rail_radius);
        if (prop.kind == PropKind::pond && on_deck) return false;
        return hits_prop(prop, x, z, radius);
    });
}

Moved move_with_collision(const CartGame& game, float x, float z, float dx, float dz, float radius) {
    if (is_side_view(game.record)) dz = 0;
    const float wanted = std::ceil(std::fmax(std::fabs(dx), std::fabs(dz)) / BODY_STEP);
    const int steps = num::to_i32(std::fmin(std::fmax(wanted, 1.0F), 6.0F));
    const Vec2 step{dx / static_cast<float>(steps), dz / static_cast<float>(steps)};

    Moved moved{x, z, false};
    const auto try_step = [&](float to_x, float to_z) {
        if (may_step(game.record, {moved.x, moved.z}, {to_x, to_z}, radius)) {
            moved.x = to_x;
            moved.z = to_z;
        } else {
            moved.blocked = true;
        }
    };
    for (int i = 0; i < steps; ++i) {
        try_step(moved.x + step.x, moved.z);
        try_step(moved.x, moved.z + step.y);
    }
    return moved;
}

std::array<float, 2> object_half_extents(const CartProp& prop) {
    if (is_kit_kind(prop.kind)) return {0.45F * std::fmin(prop.w, 1.0F), 0.45F * std::fmin(prop.d, 1.0F)};
    switch (prop.kind) {
    case PropKind::tree:
    case PropKind::pine:
    case PropKind::willow:
    case PropKind::banyan:
    case PropKind::palm: {
        const float crown = 0.45F * num::clamp(prop.h, 0.5F, 1.4F);
        return {crown, crown};
    }
    case PropKind::bush:
    case PropKind::rock: return {0.5F * prop.w, 0.5F * prop.w};
    case PropKind::chhatri: return {0.42F * prop.w, 0.42F * prop.d};
    case PropKind::power_line:
    case PropKind::wickets:
    case PropKind::doorway:
    case PropKind::spawn_gap:
    case PropKind::banner:
    case PropKind::flag:
    case PropKind::bunting:
    case PropKind::laundry:
    case PropKind::wheat:
    case PropKind::hill: return {0.1F, 0.1F};
    case PropKind::mountain: return {0.44F * prop.w, 0.44F * prop.d};
    case PropKind::mine: return {0.45F * prop.w, 0.35F * prop.d};
    case PropKind::tent:
    case PropKind::bath_pool: return {0.46F * prop.w, 0.46F * prop.d};
    default: return {0.5F * prop.w, 0.5F * prop.d};
    }
}

} // namespace cart
