// Who stands on a stage when it starts, and who comes later.
#include "engine/cart/read/entities.h"
#include "engine/cart/stage/stage.h"
#include "engine/cart/stage/touch.h"
#include "engine/record/side_view.h"

#include "engine/arch/nav.h"

#include <algorithm>
#include <cmath>

namespace cart {

namespace {

constexpr float APART = 3; // from the start, or the player would have the goal at once

bool player_walks(const CartRecord& record) {
    return (record.mode == CartMode::plain || record.mode == CartMode::heist) && !record.tactics && !record.custom &&
           !record.loop;
}

// Neither a planned town nor heights: the houses, trees and rocks on it leave wide ways, with few corners cut off.
bool is_open_ground(const CartRecord& record) {
    return !record.world && record.terrain.plateaus.empty() && record.terrain.hills.empty();
}

// Between walls, houses and waters there can be ground that no way leads to.
std::unique_ptr<WalkGrid> find_ways(const CartRecord& record) {
    if (is_side_view(record)) return nullptr;
    if (is_open_ground(record) && (!player_walks(record) || record.is_sky_orchard())) return nullptr;
    if (record.mode != CartMode::boat) {
        return std::make_unique<WalkGrid>(nav::build_walk_grid(record, record.props, {}, record.player.at()));
    }
    CartRecord without_water; // who rows gets to every bank
    without_water.arena = record.arena;
    without_water.terrain = record.terrain;
    std::vector<CartProp> props = record.props;
    std::erase_if(props, [](const CartProp& prop) { return prop.kind == PropKind::pond; });
    return std::make_unique<WalkGrid>(nav::build_walk_grid(without_water, props, {}, record.player.at()));
}

// At some distance from where the player starts.
bool is_free_start(const CartGame& game, Vec2 at) {
    const CartRecord& record = game.record;
    return in_arena(record, at, 0.8F) && !is_blocked(record, at, 0.6F) &&
           length(Vec2{at.x - record.player.x, at.y - depth_of(record, record.player.y)}) >= APART &&
           a_way_leads_to(game, at);
}

// Where chance finds no free spot: the middle. In a town or among heights it may lie in a house or on a rock, so there
// it is the nearest place that a way leads to, some steps from the start.
Vec2 spot_for_want_of_any(const CartGame& game) {
    if (is_open_ground(game.record) || is_side_view(game.record)) return {};
    const Vec2 start = game.record.player.at();
    Vec2 best = start;
    float most = 0;
    for (size_t i = 0; game.ways && i < game.ways->reached.size(); ++i) {
        const Vec2 place = game.ways->center(i);
        const float distance = length(place - start);
        const float worth = distance < APART ? distance : APART + 1 / distance;
        if (!game.ways->reached[i] || worth <= most) continue;
        most = worth;
        best = place;
    }
    return best;
}

Vec3 random_start(CartGame& game) {
    const CartRecord& record = game.record;
    const float half_w = record.arena.half_w;
    const float half_h = record.arena.half_h;
    for (int i = 0; i < 60; ++i) {
        const float x = (1 - half_w) + ((half_w - 1) - (1 - half_w)) * game.rng.unit();
        const float y = depth_of(record, (1 - half_h) + ((half_h - 1) - (1 - half_h)) * game.rng.unit());
        if (is_free_start(game, {x, y})) return {x, y, 0};
    }
    const Vec2 spot = spot_for_want_of_any(game);
    return {spot.x, spot.y, 0};
}

// --- In a side view, where all share one line ---

// All else does no harm at the player's feet, and may belong to a stall or a door.
bool acts_when_touched(const CartGame& game, EntityRole role) {
    if (role == EntityRole::goal) return goal_record(game).goal_kind == GoalKind::reach;
    return role == EntityRole::pickup || role == EntityRole::foe || role == EntityRole::hazard;
}

// What an author puts behind or before the player would win the stage or cost a life at once. It stands as far away along
// the street. What stands still does so only if it would be touched, for it may be part of a row; but an exit a step away
// is as good as reached.
float away_from_player(const CartRecord& record, const CartEntity& entity, Vec2 at) {
    const float touch = touch_radius(entity, false);
    const bool waits = entity.move == MoveKind::still && entity.role != EntityRole::goal;
    const float near = waits ? touch : APART;
    const Vec2 way = at - record.player.at();
    if (std::fabs(way.x) >= near || length(way) < touch) return at.x;
    const float end = record.arena.half_w - 1;
    const float aside = std::copysign(std::fmin(length(way), end), way.x);
    const float x = record.player.x + aside;
    return std::fabs(x) <= end ? x : record.player.x - aside;
}

// Nobody could speak to a villager who stands behind another. Those at neighbouring stalls stay there, and so does a crowd
// or a herd, who all say the same.
float away_from_villagers(const CartGame& game, const CartEntity& villager, float x) {
    constexpr float EARSHOT = 1.8F;
    constexpr float ASIDE = 2.5F;
    std::vector<float> taken;
    bool is_hidden = false;
    for (const Actor& actor : game.actors) {
        const CartEntity& other = game.record.entities[actor.entity];
        if (other.role != EntityRole::npc || actor.height >= TOUCH_HEIGHT) continue;
        taken.push_back(actor.at.x);
        is_hidden |= std::fabs(x - actor.at.x) < (&other == &villager ? 2 * PLAYER_RADIUS : EARSHOT);
    }
    return is_hidden ? nearest_free_column(game.record, x, taken, ASIDE) : x;
}

Vec3 place_on_street(const CartGame& game, const CartEntity& entity, Vec3 spot) {
    if (!is_side_view(game.record) || game.record.loop) return spot; // nobody plays a loop
    const bool in_reach = spot.z < TOUCH_HEIGHT; // not on a roof or a balcony
    if (in_reach && acts_when_touched(game, entity.role)) {
        spot.x = away_from_player(game.record, entity, {spot.x, spot.y});
    } else if (in_reach && entity.role == EntityRole::npc) {
        spot.x = away_from_villagers(game, entity, spot.x);
    }
    return {spot.x, 0, spot.z};
}

// Nobody gets out of a house or a rock. A level takes over the player's place from the first stage, where other things
// stand.
Vec2 free_start(const CartRecord& record) {
    constexpr float REACH = 12;
    if (!player_walks(record)) return record.player.at();
    return nearest_place(record.player.at(), REACH, [&](Vec2 at) { return can_stand(record, at); });
}

// Whether the player gets there from one of the cells around it. A tree on the cell's middle cuts nothing off, but one
// between the cells does.
bool comes_near(const CartGame& game, Vec2 at) {
    return std::ranges::any_of(nav::reached_around(*game.ways, at),
                               [&](Vec2 beside) { return gets_hold_of(game.record, beside, at); });
}

// --- What an author put where nobody gets hold of it ---

// Whether the stage asks for it, or it is there to be taken. Loot and foes on a roof aren't.
bool is_sought(const CartGame& game, const Actor& actor) {
    const CartRecord& stage = goal_record(game);
    const bool on_roof = actor.height - ground_height(game, actor.at) > TOUCH_HEIGHT;
    const CartEntity& entity = game.record.entities[actor.entity];
    switch (entity.role) {
    case EntityRole::pickup: return !on_roof;
    case EntityRole::foe:
        return !on_roof && goal_ends_stage(stage) && counts_for(stage.goal_kind, game.record, entity);
    case EntityRole::goal: return stage.goal_kind == GoalKind::reach || stage.mode == CartMode::heist;
    default: return false;
    }
}

// Whether a house, a wall or the like hides whoever is in it.
bool hides(const CartRecord& record, Vec2 at) {
    constexpr float HEAD = 1.5F;
    return std::ranges::any_of(record.props, [&](const CartProp& prop) {
        const Vec2 half = object_half_extents(prop) + Vec2{PLAYER_RADIUS, PLAYER_RADIUS};
        return prop.solid && prop.h > HEAD && std::fabs(at.x - prop.x) < half.x && std::fabs(at.y - prop.y) < half.y;
    });
}

// There it takes the player in, or out, before they touch it.
bool lies_in_door(const CartGame& game, const Actor& actor) {
    const float touch = touch_radius(game.record.entities[actor.entity], false);
    return std::ranges::any_of(game.record.props, [&](const CartProp& prop) {
        const bool leads_on = game.interior_state.inside_room || prop.room < game.record.interiors.size();
        return prop.kind == PropKind::doorway && leads_on && length(prop.at() - actor.at) + touch < DOOR_REACH;
    });
}

bool is_in_reach(const CartGame& game, const Actor& actor) {
    constexpr float GAP = 0.09F; // a walking player stops some way before what is in the way
    const CartRecord& record = game.record;
    const CartEntity& entity = record.entities[actor.entity];
    if (lies_in_door(game, actor)) return false;
    if (can_stand(record, actor.at)) return true;
    const bool lies_on_thing = entity.role != EntityRole::foe && is_blocked(record, actor.at, 0);
    const float reach = std::fmax(touch_radius(entity, false), lies_on_thing ? REACH_ONTO_THINGS : 0);
    return find_place(actor.at, reach - GAP, [&](Vec2 at) {
        const bool is_level = std::fabs(ground_height(game, at) - actor.height) <= TOUCH_HEIGHT; // not up on a cliff
        if (!is_level || !can_stand(record, at)) return false;
        return !record.world || comes_near(game, at); // behind a town's houses there are nooks
    }).has_value();
}

// Authors put the treasure into the tent and "Home" into the house, and who plans a town doesn't see where its houses
// and canals will stand.
void bring_into_reach(CartGame& game) {
    if (is_side_view(game.record) || !player_walks(game.record)) return;
    for (Actor& actor : game.actors) {
        if (is_sought(game, actor) && !is_in_reach(game, actor)) wait_beside(game, actor, can_stand);
    }
}

} // namespace

bool is_there(const CartGame& game, const Actor& actor) {
    return actor.alive || (keeps_coming(game.record.entities[actor.entity]) && std::isfinite(actor.respawn_timer));
}

size_t count_there(const CartGame& game) {
    return static_cast<size_t>(
        std::ranges::count_if(game.actors, [&](const Actor& actor) { return is_there(game, actor); }));
}

uint32_t left_in_room(const CartGame& game, uint32_t room, uint32_t entity) {
    const std::vector<CartEntity>& entities = goal_record(game).interiors[room].entities;
    uint32_t first = 0; // as place_actors puts them there
    for (uint32_t i = 0; i < entity; ++i) first += entities[i].count;
    const uint32_t count = entities[entity].count;
    const auto is_one = [&](uint32_t actor) { return actor >= first && actor - first < count; };
    return count - static_cast<uint32_t>(std::ranges::count_if(game.interior_state.room_removed_lists[room], is_one));
}

bool gets_hold_of(const CartRecord& record, Vec2 from, Vec2 thing) {
    constexpr float TOUCH = 0.8F;
    constexpr float STEP = 0.2F;
    const Vec2 way = thing - from;
    const float distance = length(way);
    for (float gone = 0; distance - gone > TOUCH; gone += STEP) {
        if (is_blocked(record, from + way * (gone / distance), PLAYER_RADIUS)) return false;
    }
    return true;
}

bool a_way_leads_to(const CartGame& game, Vec2 at) {
    if (!game.ways) return true;
    return is_open_ground(game.record) ? comes_near(game, at) : nav::is_reached(*game.ways, at);
}

void place_player(CartGame& game) {
    const Vec2 start = free_start(game.record);
    game.record.player.x = start.x;
    game.record.player.y = start.y;
    game.player = PlayerState{.at = {start.x, depth_of(game.record, start.y)}, .height = ground_height(game, start)};
}

void place_actors(CartGame& game) {
    game.ways = find_ways(game.record);
    for (uint32_t i = 0; i < game.record.entities.size(); ++i) {
        const CartEntity& entity = game.record.entities[i];
        for (uint32_t j = 0; j < entity.count; ++j) {
            const Vec3 wanted = j < entity.positions.size() ? entity.positions[j] : random_start(game);
            const Vec3 spot = place_on_street(game, entity, wanted);
            const float height = std::fmax(ground_height(game, {spot.x, spot.y}), spot.z);
            game.actors.push_back(make_actor(game, i, {spot.x, spot.y}, height));
        }
    }
    bring_into_reach(game);
}

Vec2 random_free_spot(CartGame& game, float minimum_distance) {
    const float distance = std::fmax(minimum_distance, 3.0F);
    const float half_w = game.record.arena.half_w;
    const float half_h = game.record.arena.half_h;
    for (int i = 0; i < 60; ++i) {
        const float x = (1 - half_w) + (2 * half_w - 2) * game.rng.unit();
        const float y = depth_of(game.record, (1 - half_h) + (2 * half_h - 2) * game.rng.unit());
        if (in_arena(game.record, {x, y}, 0.8F) && !is_blocked(game.record, {x, y}, 0.6F) &&
            length(Vec2{x, y} - game.player.at) >= distance && a_way_leads_to(game, {x, y})) {
            return {x, y};
        }
    }
    return spot_for_want_of_any(game);
}

// Who fell in a wave may have burned, or been a boss: another one takes the place.
void spawn_one(CartGame& game, uint32_t entity) {
    const auto dead = std::ranges::find_if(game.actors,
                                           [&](const Actor& actor) { return actor.entity == entity && !actor.alive; });
    const auto index = static_cast<uint32_t>(dead - game.actors.begin());
    const bool is_new = index == game.actors.size();
    if (is_new && count_there(game) >= game.record.arena.entity_limit()) return;
    const auto [x, y] = random_free_spot(game, 4);
    if (is_new) game.actors.emplace_back();
    if (is_new || game.record.wave_mode != WaveMode::none) game.actors[index] = make_actor(game, entity, {x, y}, 0);
    Actor& actor = game.actors[index];
    settle(game, actor, {x, y});
    actor.alive = true;
    actor.appear_timer = APPEAR_SECONDS;
    if (game.tactics) game.place_unit(index);
    raise_dust(game, game.actors[index].at);
}

bool waits_for_landing(const CartGame& game, const Actor& newcomer) {
    if (game.stomp_chain == 0 || newcomer.appear_timer < APPEAR_SECONDS) return false; // it is on its way already
    const CartEntity& entity = game.record.entities[newcomer.entity];
    return game.record.wave_mode == WaveMode::none && entity.role == EntityRole::foe && entity.stompable;
}

bool is_shown(const CartGame& game, const Actor& actor) { return actor.alive && !waits_for_landing(game, actor); }

void wait_beside(const CartGame& game, Actor& actor, bool (*is_free)(const CartRecord&, Vec2)) {
    constexpr float FARTHEST = 16;
    const CartRecord& record = game.record;
    const auto can_wait = [&](Vec2 at) {
        const auto is_there = [&](const Actor& other) { return &other != &actor && length(other.at - at) < 1; };
        return is_free(record, at) && is_free_start(game, at) && !nav::is_at_door(record.props, at) &&
               std::ranges::none_of(game.actors, is_there);
    };
    const auto is_seen = [&](Vec2 at) { // there is nothing between it and the viewer
        constexpr float STEPS[] = {1, 2, 3};
        return std::ranges::none_of(STEPS, [&](float step) { return hides(record, at + Vec2{step, step}); });
    };
    auto place = find_place(actor.at, FARTHEST, [&](Vec2 at) { return can_wait(at) && is_seen(at); });
    if (!place) place = find_place(actor.at, FARTHEST, can_wait);
    if (place) settle(game, actor, *place);
}

void settle(const CartGame& game, Actor& actor, Vec2 at) {
    actor.at = actor.home = actor.target = at;
    actor.height = ground_height(game, at);
}

Actor make_actor(CartGame& game, uint32_t entity, Vec2 at, float height) {
    const float angle = 6.283F * game.rng.unit();
    const float kind_timer = 0.6F + 1.6F * game.rng.unit();
    const float wander_timer = 0.5F + 1.5F * game.rng.unit();
    const CartEntity& definition = game.record.entities.at(entity);
    return {
        .entity = entity,
        .alive = definition.role != EntityRole::ball,
        .at = at,
        .height = height,
        .home = at,
        .target = at,
        .dir = {std::cos(angle), std::sin(angle)},
        .phase_angle = angle,
        .facing = angle,
        .look_angle = angle,
        .kind_timer = kind_timer,
        .wander_timer = wander_timer,
        .flight = {.pause = wander_timer},
        .hit_points = definition.hp,
        .max_hp = definition.hp,
    };
}

} // namespace cart
