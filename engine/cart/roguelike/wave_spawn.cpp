// Where the foes of a wave come from, and how strong they are.
#include "engine/cart/roguelike/waves.h"

#include "engine/arch/nav.h"
#include "engine/base/number.h"
#include "engine/cart/roguelike/bosses.h"
#include "engine/cart/roguelike/roguelike.h"
#include "engine/cart/stage/stage.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

namespace modes {

namespace {

constexpr size_t ACTOR_LIMIT = 44;
constexpr uint32_t BOSS_COLOUR = colour::pixel(255, 224, 72);
constexpr uint32_t DUST = colour::pixel(226, 206, 174);

// --- Who comes ---

struct Newcomer {
    uint32_t entity = 0;
    int32_t hit_points = 1;
    const RogueBoss* boss = nullptr;
    bool elite = false; // bosses are elites
};

std::vector<uint32_t> foe_kinds(const CartRecord& record) {
    std::vector<uint32_t> kinds;
    for (uint32_t i = 0; i < record.entities.size(); ++i) {
        if (record.entities[i].role == EntityRole::foe) kinds.push_back(i);
    }
    return kinds;
}

int32_t common_hit_points(const CartGame& game, uint32_t entity) {
    const int32_t base = std::max(game.record.entities[entity].hp, 1);
    const auto wave = static_cast<int32_t>(game.wave);
    if (!in_run(game)) return base + wave + 2 * static_cast<int32_t>(game.stage) - 1;
    const uint32_t act = roguelike::act_of(game);
    if (act == 0) return base + (wave < 5 ? 2 * wave : 4 * wave - 8) - 2;
    const auto [factor, more] = act == 1 ? std::pair(1.45F, 8) : std::pair(1.95F, 18);
    return num::round_to_i32(factor * static_cast<float>(base + 2 * wave + more));
}

bool becomes_elite(CartGame& game) {
    uint32_t& left = game.survivor_run.elites_left;
    if (!in_run(game) || left == 0) return false;
    if (left < game.wave_state.spawns_left && !(game.rng.unit() < 0.22F)) return false;
    --left;
    return true;
}

Newcomer choose_newcomer(CartGame& game, const std::vector<uint32_t>& kinds) {
    const RogueBoss* boss = in_run(game) && !game.wave_state.boss_spawned ? boss_of(game.wave) : nullptr;
    if (boss != nullptr) return {kinds[boss->kind % kinds.size()], boss->hit_points, boss, true};

    const uint32_t allowed = std::min(static_cast<uint32_t>(kinds.size()), game.wave + 2);
    const uint32_t entity = kinds[allowed > 1 ? game.rng.below(allowed) : 0];
    const int32_t hit_points = common_hit_points(game, entity);
    if (!becomes_elite(game)) return {entity, hit_points};
    return {entity, num::to_i32(std::ceil(2.2F * static_cast<float>(hit_points))) + 4, nullptr, true};
}

// --- Where it comes from ---

struct Arrival {
    Vec2 from;
    Vec2 to; // where it lands
    float seconds = 0.75F;
    bool climbs = false;
};

// The places around the island of the sky orchard where its foes land.
constexpr std::array<Vec2, 8> ORCHARD_LANDINGS = {{
    {-16.5F, -10.5F}, {-12.5F, -16.2F}, {-16.5F, 1.5F}, {15.5F, -8.5F},
    {16.5F, -1.5F}, {12, 14.5F}, {0.5F, 16.5F}, {-10.5F, 15.8F},
}};

Arrival from_the_sky(Random& rng) {
    const uint64_t word = rng.next();
    const Vec2 to = ORCHARD_LANDINGS[(0 - 3 * word) % ORCHARD_LANDINGS.size()];
    return {to + to * (1.1F / std::fmax(length(to), 1.0F)), to};
}

Vec2 farther_out(Vec2 point, bool along_x, bool along_y, float way) {
    return {along_x ? point.x + std::copysign(way, point.x) : point.x,
            along_y ? point.y + std::copysign(way, point.y) : point.y};
}

std::optional<Arrival> over_wall(const CartProp& wall, Vec2 half) {
    const bool side = std::fabs(wall.x) > 0.65F * half.x;
    const bool end = std::fabs(wall.y) > 0.65F * half.y;
    if (wall.h > 1.8F || (!side && !end)) return std::nullopt;
    const Vec2 place = wall.at();
    return Arrival{farther_out(place, side, end, 1.3F), place * 0.72F, 0.85F, true};
}

Arrival through_gap(const CartProp& gap, Vec2 half) {
    const Vec2 place = gap.at();
    return {farther_out(place, std::fabs(gap.x) > 0.6F * half.x, std::fabs(gap.y) > 0.6F * half.y, 1.4F),
            place * 0.8F};
}

std::optional<Arrival> out_of_building(const CartProp& house, Vec2 half) {
    const bool at_edge = std::fabs(house.x) > 0.45F * half.x || house.y < -0.55F * half.y;
    if (house.floors < 2 || !at_edge) return std::nullopt;
    const Vec2 landing{num::clamp(0.76F * house.x, 3 - half.x, half.x - 3),
                       num::clamp(house.y + house.d / 2 + 2, 3 - half.y, half.y - 3)};
    return Arrival{{house.x, house.y + 0.45F * house.d}, landing, 0.9F};
}

// Out of the shaft: a foe that landed in it would never come out of the stones again.
Arrival out_of_well(const CartProp& well, Random& rng) {
    const float angle = 2 * math::PI * rng.unit();
    const Vec2 place = well.at();
    return {place, place + Vec2{std::cos(angle), std::sin(angle)} * 1.5F, 0.85F, true};
}

std::optional<Arrival> arrival_at(const CartProp& prop, Vec2 half, Random& rng) {
    switch (prop.kind) {
    case PropKind::wall: return over_wall(prop, half);
    case PropKind::spawn_gap: return through_gap(prop, half);
    case PropKind::house:
    case PropKind::tower: return out_of_building(prop, half);
    case PropKind::well: return out_of_well(prop, rng);
    default: return std::nullopt;
    }
}

// Over the middle of one edge of the arena.
Arrival over_edge(Vec2 half, Random& rng) {
    constexpr std::array<Vec2, 4> SIDES = {{{0, -1}, {1, 0}, {0, 1}, {-1, 0}}};
    const Vec2 side = SIDES[rng.below(SIDES.size())];
    const auto at = [&](float out) { return Vec2{side.x * (half.x + out), side.y * (half.y + out)}; };
    return {at(0.2F), at(-2)};
}

// Whether the player gets there, and a foe can leave toward the middle. In a corner between rocks it would wait for good:
// foes run straight at the player.
bool can_land(const CartGame& game, Vec2 place, float radius) {
    // A crowded field asks this of thousands of places: what is known at once comes first, the walk to the place last.
    if (game.ways && !nav::goal_reached(*game.ways, place)) return false;
    const CartRecord& record = game.record;
    const Vec2 step = place * (-0.5F / std::fmax(length(place), 1.0F));
    for (int i = 0; i <= 4; ++i) {
        const Vec2 at = place + step * static_cast<float>(i);
        if (!cart::in_arena(record, at, radius) || cart::is_blocked(record, at, radius)) return false;
    }
    return cart::a_way_leads_to(game, place);
}

Arrival choose_arrival(CartGame& game, float radius) {
    const CartRecord& record = game.record;
    if (record.is_sky_orchard()) return from_the_sky(game.rng);
    const Vec2 half{record.arena.half_w, record.arena.half_h};
    std::vector<Arrival> ways;
    for (const CartProp& prop : record.props) {
        if (const auto way = arrival_at(prop, half, game.rng)) ways.push_back(*way);
    }
    Arrival chosen = ways.empty() ? over_edge(half, game.rng)
                                  : ways[ways.size() > 1 ? game.rng.below(static_cast<uint32_t>(ways.size())) : 0];
    constexpr float FARTHEST = 24;
    chosen.to = cart::nearest_place(chosen.to, FARTHEST, [&](Vec2 at) { return can_land(game, at, radius); });
    return chosen;
}

// --- Bringing it in ---

// The place of a fallen foe, or a new one; null when the field is full.
Actor* free_slot(CartGame& game) {
    const auto fallen = std::ranges::find_if(game.actors, [&](const Actor& actor) {
        return !actor.alive && game.record.entities[actor.entity].role == EntityRole::foe;
    });
    if (fallen != game.actors.end()) return &*fallen;
    return cart::count_there(game) < ACTOR_LIMIT ? &game.actors.emplace_back() : nullptr;
}

Actor make_foe(CartGame& game, const Newcomer& who, const Arrival& way) {
    const float heading = std::atan2(way.to.y - way.from.y, way.to.x - way.from.x);
    const float phase = 2 * math::PI * game.rng.unit();
    const float wander = 1.5F * game.rng.unit() + 0.5F;
    const float kind = 1.6F * game.rng.unit() + 0.6F;
    return {
        .entity = who.entity,
        .at = way.from,
        .height = cart::ground_height(game, way.from),
        .home = way.from,
        .target = way.to,
        .dir = {std::cos(heading), std::sin(heading)},
        .phase_angle = phase,
        .facing = heading,
        .look_angle = heading,
        .appear_timer = who.boss != nullptr ? 0.65F : way.seconds,
        .kind_timer = kind,
        .wander_timer = wander,
        .hit_points = who.hit_points,
        .max_hp = who.hit_points,
        .big = who.boss != nullptr,
        .elite = who.elite,
        .climbing_in = way.climbs && who.boss == nullptr,
    };
}

void announce_boss(CartGame& game, const RogueBoss& boss, const Actor& actor, Synth& synth) {
    game.wave_state.boss_spawned = true;
    cart::push_popup(game, text::format("BOSS: {}!", boss.name), BOSS_COLOUR, actor.at, actor.height + 2.6F);
    game.message = text::format("BOSS FIGHT · {}", boss.name);
    synth.sfx_boom();
}

void bring_in(CartGame& game, const std::vector<uint32_t>& kinds, Synth& synth) {
    Actor* slot = free_slot(game);
    if (slot == nullptr) return;
    const Newcomer who = choose_newcomer(game, kinds);
    // Where the player fits, too: nobody could get at a foe that stays in a narrower corner.
    const float room = std::fmax(0.6F * game.record.entities[who.entity].size, cart::PLAYER_RADIUS);
    const Arrival way = choose_arrival(game, room);
    *slot = make_foe(game, who, way);
    if (who.boss != nullptr) announce_boss(game, *who.boss, *slot, synth);
    cart::spawn_particles(game, DUST, 6, slot->at, slot->height + 0.3F);
    synth.sfx_hit(false);
}

} // namespace

uint32_t count_foes(const CartGame& game) {
    return static_cast<uint32_t>(std::ranges::count_if(game.actors, [&](const Actor& actor) {
        return actor.alive && game.record.entities[actor.entity].role == EntityRole::foe;
    }));
}

void update_spawns(CartGame& game, Synth& synth, float dt) {
    WaveState& waves = game.wave_state;
    waves.spawn_timer -= dt;
    if (waves.spawn_timer > 0 || count_foes(game) >= std::min(3 * game.wave + 6, 18U)) return;
    const std::vector<uint32_t> kinds = foe_kinds(game.record);
    if (!kinds.empty()) bring_in(game, kinds, synth);
    --waves.spawns_left;
    waves.spawn_timer = num::clamp(1.02F - 0.05F * static_cast<float>(game.wave), 0.28F, 1.02F);
}

void dismiss_foes(CartGame& game) {
    for (Actor& actor : game.actors) {
        if (game.record.entities[actor.entity].role != EntityRole::foe) continue;
        actor.alive = false;
        actor.respawn_timer = -1;
    }
}

} // namespace modes
