// Where bodies may stand and go. All of this is asked for every step of every moving body, so it allocates nothing.
#include "engine/cart/stage/stage.h"

#include "engine/base/number.h"
#include "engine/cart/read/prop_kinds.h"
#include "engine/cart/scales.h"
#include "engine/cart/sky_orchard/sky_orchard.h"
#include "engine/cart/sky_orchard/steering.h"
#include "engine/record/deck.h"
#include "engine/record/side_view.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace cart {

namespace {

constexpr float BODY_STEP = 0.35F;

float distance_to_line(Vec2 point, const std::vector<Vec2>& line) {
    if (line.size() == 1) return length(point - line[0]);
    float nearest = std::numeric_limits<float>::infinity();
    for (size_t i = 1; i < line.size(); ++i) {
        nearest = std::fmin(nearest, length(point - nearest_on_segment(point, line[i - 1], line[i])));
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

// Half of what a house or tower covers on sprite stacks, whose models don't grow with it.
Vec2 half_of_stack_model(const CartRecord& record, PropKind kind) {
    const bool house = kind == PropKind::house;
    const CustomModel* own = record.find_model(name_of(kind));
    if (!own && !house) own = record.find_model(name_of(PropKind::tower)); // stands for its like
    if (!own) return house ? Vec2{1.3F, 0.9F} : Vec2{0.8F, 0.8F};
    return Vec2{static_cast<float>(own->size[0]), static_cast<float>(own->size[1])} * (0.5F / STACK_SCALE);
}

// Only what is seen is in the way.
Vec2 solid_half_extents(const CartRecord& record, const CartProp& prop) {
    const Vec2 half = object_half_extents(prop);
    if (record.engine != RenderEngine::stack) return half;
    switch (prop.kind) {
    case PropKind::house:
    case PropKind::tower:
    case PropKind::chhatri:
    case PropKind::windmill: {
        const Vec2 model = half_of_stack_model(record, prop.kind);
        return {std::fmin(half.x, model.x), std::fmin(half.y, model.y)};
    }
    default: return half;
    }
}

bool hits_prop(const CartRecord& record, const CartProp& prop, Vec2 at, float radius) {
    if (!prop.solid || hangs_overhead(prop)) return false;
    const auto [half_x, half_y] = solid_half_extents(record, prop);
    return std::fabs(at.x - prop.x) < half_x + radius && std::fabs(at.y - prop.y) < half_y + radius;
}

bool may_step(const CartRecord& record, Vec2 from, Vec2 to, float radius) {
    if (record.is_sky_orchard()) return nav_step_ok(from, to, radius);
    return in_arena(record, to, radius) && !is_blocked(record, to, radius);
}

} // namespace

float ground_height(const CartRecord& record, Vec2 at) {
    if (record.is_sky_orchard()) return sky_orchard::ground_height(at.x, at.y);
    if (is_side_view(record)) return 0; // bridges are passed, as all scenery is
    float height = terrain_height(record.terrain, at.x, at.y);
    for (const CartProp& prop : record.props) {
        if (prop.kind != PropKind::bridge) continue;
        const Deck deck = deck_of(prop);
        if (deck.holds(at)) height = std::fmax(height, deck.height(deck.from_middle(at).x));
    }
    return height;
}

float ground_height(const CartGame& game, Vec2 at) { return ground_height(game.record, at); }

bool in_arena(const CartRecord& record, Vec2 at, float margin) {
    if (record.is_sky_orchard()) return sky_orchard::on_island(at.x, at.y, margin);
    const float half_w = record.arena.half_w - margin;
    const float half_h = record.arena.half_h - margin;
    if (record.arena.round) return (at.x / half_w) * (at.x / half_w) + (at.y / half_h) * (at.y / half_h) <= 1;
    return std::fabs(at.x) <= half_w && std::fabs(at.y) <= half_h;
}

bool is_on_bridge(const CartRecord& record, Vec2 at) {
    return std::ranges::any_of(record.props, [&](const CartProp& prop) {
        return prop.kind == PropKind::bridge && deck_of(prop).holds(at);
    });
}

bool is_near_river(const CartRecord& record, Vec2 at, float reach) {
    return std::ranges::any_of(record.waters, [&](const WaterRibbon& water) {
        return distance_to_line(at, water.points) < reach + water.half_width - 0.15F;
    });
}

bool is_blocked(const CartRecord& record, Vec2 at, float radius) {
    if (record.is_sky_orchard()) return sky_orchard::is_blocked(at.x, at.y, radius);
    if (is_side_view(record)) return false;
    if (terrain_is_steep(record.terrain, at.x, at.y, radius)) return true;

    const bool on_deck = is_on_bridge(record, at);
    if (!on_deck && is_near_river(record, at, radius / 2)) return true;

    const float rail_radius = std::fmin(radius, 0.3F);
    return std::ranges::any_of(record.props, [&](const CartProp& prop) {
        if (prop.kind == PropKind::bridge) return deck_of(prop).has_rail(at, rail_radius);
        if (prop.kind == PropKind::pond && on_deck) return false;
        return hits_prop(record, prop, at, radius);
    });
}

bool can_stand(const CartRecord& record, Vec2 at) {
    return in_arena(record, at, PLAYER_RADIUS) && !is_blocked(record, at, PLAYER_RADIUS);
}

Moved move_with_collision(const CartGame& game, Vec2 at, Vec2 way, float radius) {
    if (is_side_view(game.record)) way.y = 0;
    const float wanted = std::ceil(std::fmax(std::fabs(way.x), std::fabs(way.y)) / BODY_STEP);
    const int steps = num::to_i32(std::fmin(std::fmax(wanted, 1.0F), 6.0F));
    const Vec2 step{way.x / static_cast<float>(steps), way.y / static_cast<float>(steps)};

    Moved moved{at.x, at.y, false};
    const auto try_step = [&](float to_x, float to_y) {
        if (may_step(game.record, moved.at, {to_x, to_y}, radius)) {
            moved.at = {to_x, to_y};
        } else {
            moved.blocked = true;
        }
    };
    for (int i = 0; i < steps; ++i) {
        try_step(moved.at.x + step.x, moved.at.y);
        try_step(moved.at.x, moved.at.y + step.y);
    }
    return moved;
}

Vec2 object_half_extents(const CartProp& prop) {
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
