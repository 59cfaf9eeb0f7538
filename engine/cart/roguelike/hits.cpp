// Every way in which the player's weapons hurt a foe, and what a defeated one leaves.
#include "engine/cart/roguelike/roguelike.h"

#include "engine/cart/roguelike/fight.h"
#include "engine/cart/roguelike/waves.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace roguelike {

namespace {

constexpr size_t PICKUP_LIMIT = 36;
constexpr size_t SPLIT_LIMIT = 42;   // bolts on the field from which hits no longer split
constexpr size_t SHATTER_LIMIT = 39; // the most bolts with which a frozen foe still bursts into shards

constexpr uint32_t SPARKS = colour::pixel(248, 224, 152);
constexpr uint32_t CRIT_COLOUR = colour::pixel(255, 224, 68);
constexpr uint32_t TRIUMPH_COLOUR = colour::pixel(255, 226, 78);
constexpr uint32_t HEART_COLOUR = colour::pixel(244, 96, 124);

bool is_melee(const CartGame& game) { return hero_row(game.survivor_run.hero).ability == HeroAbility::Charge; }

void shake(CartGame& game, float seconds, float pixels, float freeze) {
    game.freeze_timer = std::fmax(game.freeze_timer, freeze);
    cart::shake_screen(game, seconds, pixels);
}

// --- A direct hit ---

// Multiplies the damage when the hit is critical.
bool roll_critical(CartGame& game, const Actor& actor, int32_t& damage) {
    const RogueRun& run = game.survivor_run;
    const float chance = std::fmin(static_cast<float>(run.card_stacks[CRIT]) * 0.2F * level_factor(run, CRIT), 0.75F);
    if (!(chance > 0) || !(game.rng.unit() < chance)) return false;
    damage *= has_synergy(run, Synergy::ReaperEdge) && (actor.elite || actor.big) ? 4 : 3;
    std::erase_if(game.popups, [&](const Popup& word) { // the newest one in a crowd says enough
        return word.colour == CRIT_COLOUR && length(word.at - actor.at) < 2;
    });
    cart::push_popup(game, text::format("CRIT {}!", damage), CRIT_COLOUR, actor.at, actor.height + 1.8F);
    cart::spawn_particles(game, CRIT_COLOUR, 8, actor.at, actor.height + 0.9F);
    return true;
}

void chill_and_burn(const RogueRun& run, Actor& actor) {
    if (run.card_stacks[RIME] > 0) actor.slow_timer = std::fmin(2.6F * level_factor(run, RIME), 4.8F);
    if (run.card_stacks[CINDER] == 0) return;
    actor.burn_time = std::fmin(3.4F * level_factor(run, CINDER), 6.0F);
    if (!(actor.burn_tick > 0)) actor.burn_tick = 0.45F;
}

std::optional<uint32_t> nearest_unstruck(const CartGame& game, Vec2 from, const std::vector<uint32_t>& struck) {
    std::optional<uint32_t> nearest;
    float reach = 6.2F;
    visit_foes(game, from, reach, [&](uint32_t foe) {
        const float distance = length(game.actors[foe].at - from);
        if ((nearest && !(distance < reach)) || std::ranges::find(struck, foe) != struck.end()) return;
        nearest = foe;
        reach = distance;
    });
    return nearest;
}

// Lightning leaps from foe to foe.
StageState chain_lightning(CartGame& game, uint32_t first, int32_t damage, uint32_t jumps, Synth& synth) {
    const bool inferno = has_synergy(game.survivor_run, Synergy::InfernoBrand);
    const uint32_t colour = inferno && game.survivor_run.card_stacks[CINDER] > 0 ? colour::pixel(255, 146, 56)
                                                                                 : colour::pixel(118, 236, 255);
    std::vector<uint32_t> struck = {first};
    Vec2 from = game.actors[first].at;
    for (; jumps > 0; --jumps) {
        const std::optional<uint32_t> next = nearest_unstruck(game, from, struck);
        if (!next) break;
        struck.push_back(*next);
        Actor& actor = game.actors[*next];
        const Vec2 to = actor.at;
        game.survivor_run.arcs.push_back({from.x, from.y, to.x, to.y, colour});
        cart::spawn_particles(game, colour, 6, to, actor.height + 0.9F);
        if (inferno) actor.burn_time = 3.2F;
        const StageState state = damage_actor(game, *next, std::max(damage / 2, 1), synth);
        if (state != StageState::GoesOn) return state;
        from = to;
    }
    return StageState::GoesOn;
}

void spread_fire(CartGame& game, uint32_t from) {
    const Vec2 centre = game.actors[from].at;
    add_ring(game, centre, 2.3F, 0.22F, {255, 138, 48});
    visit_foes(game, centre, 2.3F, [&](uint32_t foe) {
        if (foe != from) game.actors[foe].burn_time = 3;
    });
}

void split_bolt(CartGame& game, Vec2 at, int32_t damage) {
    const Vec2 way = at - game.player.at;
    const float angle = std::atan2(way.y, way.x);
    const Bolt shard = {
        .life = 0.55F, .damage = static_cast<uint32_t>(std::max(damage / 2, 1)), .style = BoltStyle::Arrow};
    launch(game, at, angle - 0.75F, 0.4F, 10.6F, shard);
    launch(game, at, angle + 0.75F, 0.4F, 10.6F, shard);
}

Kill kill_of(const Actor& actor, bool crit) {
    return {.elite = actor.elite,
            .boss = actor.big,
            .chilled = actor.slow_timer > 0,
            .at = actor.at,
            .height = actor.height,
            .crit = crit};
}

// --- What a defeated foe leaves ---

struct CoinDrop {
    uint32_t count = 0;
    uint32_t value = 1;
    float life = 0;
    float spread = 1.6F;
};

void celebrate(CartGame& game, const Kill& kill) {
    if (kill.boss) {
        cart::push_popup(game, "BOSS VANQUISHED!", TRIUMPH_COLOUR, kill.at, kill.height + 2.5F);
        cart::spawn_particles(game, colour::pixel(255, 214, 72), 28, kill.at, kill.height + 1.2F);
        shake(game, 0.2F, 2, 0.06F);
    } else if (kill.elite) {
        cart::push_popup(game, "ELITE SLAIN!", TRIUMPH_COLOUR, kill.at, kill.height + 2.1F);
    }
}

CoinDrop roll_coins(CartGame& game, const Kill& kill) {
    if (kill.boss) return {.count = 10 + game.rng.below(5), .value = 2, .life = 14, .spread = 2.7F};
    const RogueRun& run = game.survivor_run;
    const auto magnets = static_cast<float>(run.card_stacks[MAGNET]);
    const float life = 8.5F + 1.5F * magnets;
    if (kill.elite) return {.count = 3 + game.rng.below(3), .value = 2, .life = life};
    const float chance = magnets * 0.05F * level_factor(run, MAGNET) + 0.14F;
    return {.count = game.rng.unit() < chance ? 1U : 0U, .life = life};
}

void drop_coins(CartGame& game, Vec2 at, const CoinDrop& drop) {
    std::vector<CoinPickup>& pickups = game.survivor_run.pickups;
    for (uint32_t i = 0; i < drop.count && pickups.size() < PICKUP_LIMIT; ++i) {
        const float angle = 2 * math::PI * game.rng.unit();
        const float speed = game.rng.unit() * drop.spread + 1.2F;
        const float up = 3.2F + 2 * game.rng.unit();
        pickups.push_back({.at = at,
                           .velocity = {std::cos(angle) * speed, std::sin(angle) * speed},
                           .rise = up,
                           .life = drop.life,
                           .value = drop.value});
    }
}

StageState explode(CartGame& game, const Kill& kill, Synth& synth) {
    const RogueRun& run = game.survivor_run;
    const int32_t kegs = run.card_stacks[KEG];
    if (kegs == 0) return StageState::GoesOn;
    const float radius = static_cast<float>(kegs) * 0.48F * level_factor(run, KEG) + 2.4F;
    add_ring(game, kill.at, radius, 0.28F, {252, 112, 54});
    cart::spawn_particles(game, colour::pixel(252, 112, 54), 14, kill.at, kill.height + 0.8F);
    synth.sfx_boom();
    return strike_foes(game, kill.at, radius,
                       [&](uint32_t foe) { return damage_actor(game, foe, std::min(kegs, 5) + 2, synth); });
}

StageState shatter(CartGame& game, const Kill& kill, Synth& synth) {
    if (!kill.chilled || !has_synergy(game.survivor_run, Synergy::Shatterstorm)) return StageState::GoesOn;
    const Vec2 at = kill.at;
    if (is_melee(game)) {
        add_ring(game, at, 3.2F, 0.28F, {118, 224, 255});
        return strike_foes(game, at, 3.2F, [&](uint32_t foe) {
            game.actors[foe].slow_timer = 2.5F;
            return damage_actor(game, foe, 3, synth);
        });
    }
    if (game.projectiles.size() > SHATTER_LIMIT) return StageState::GoesOn;
    const float first = std::atan2(0.1363F, 0.3224F);
    for (int i = 0; i < 4; ++i) {
        launch(game, at, first + static_cast<float>(i) * math::PI / 2, 0.35F, 10.5F,
               {.life = 0.65F, .damage = 2, .pierce = 1, .style = BoltStyle::Ice});
    }
    return StageState::GoesOn;
}

void fill_chalice(CartGame& game, bool crit, Synth& synth) {
    RogueRun& run = game.survivor_run;
    const int32_t chalices = run.card_stacks[BLOOD];
    if (chalices == 0) return;
    run.blood_count += crit && has_synergy(run, Synergy::ReaperEdge) ? 2 : 1;
    const int32_t needed = std::max(15 - run.meta.card_levels[BLOOD] - 2 * chalices, 6);
    if (run.blood_count < static_cast<uint32_t>(needed)) return;
    run.blood_count = 0;
    if (game.lives >= hero_row(run.hero).max_hearts + 2) return;
    ++game.lives;
    cart::push_popup(game, "+1 HEART!", HEART_COLOUR, game.player.at, game.player.height + 2.3F);
    synth.sfx_ui_click(true);
}

// The foe must be alive.
StageState damage_and_reward(CartGame& game, uint32_t foe, int32_t damage, const Kill& kill, Synth& synth) {
    const StageState state = damage_actor(game, foe, damage, synth);
    return state == StageState::GoesOn && !game.actors[foe].alive ? kill_rewards(game, kill, synth) : state;
}

} // namespace

void push_from_player(CartGame& game, uint32_t index, float distance, float nearest) {
    Actor& actor = game.actors[index];
    const Vec2 away = actor.at - game.player.at;
    const Vec2 push = away * (distance / std::fmax(length(away), nearest));
    // Never closer to a wall or an edge than the foe itself can stand: it could not walk away again.
    const float radius = std::fmax(0.6F * game.record.entities[actor.entity].size, 0.45F);
    const cart::Moved moved = cart::move_with_collision(game, actor.at, push, radius);
    actor.at = moved.at;
}

StageState damage_actor(CartGame& game, uint32_t index, int32_t damage, Synth& synth) {
    Actor& actor = game.actors[index];
    if (!actor.alive) return StageState::GoesOn;
    if (damage >= actor.hit_points) return cart::defeat_actor(game, index, synth);
    actor.telegraph_timer = 0.2F;
    actor.hit_points -= damage;
    const float push = 0.45F + 0.14F * static_cast<float>(game.survivor_run.card_stacks[EDGE]);
    push_from_player(game, index, actor.big ? push * 0.18F : push);
    cart::spawn_particles(game, SPARKS, 4, actor.at, actor.height + 0.65F);
    synth.sfx_hit(damage > 2);
    return StageState::GoesOn;
}

StageState hit_enemy(CartGame& game, uint32_t index, int32_t damage, uint8_t jumps, bool split, Synth& synth) {
    if (!game.actors[index].alive) return StageState::GoesOn;
    damage = std::max(damage, 1);
    const bool crit = roll_critical(game, game.actors[index], damage);
    chill_and_burn(game.survivor_run, game.actors[index]);

    const bool melee = is_melee(game);
    const bool ablaze = has_synergy(game.survivor_run, Synergy::InfernoBrand) && game.actors[index].burn_time > 0;
    const uint32_t leaps = jumps + (ablaze && !melee ? 1U : 0U);
    if (leaps > 0) {
        const StageState state = chain_lightning(game, index, damage, leaps, synth);
        if (state != StageState::GoesOn) return state;
    } else if (ablaze) {
        spread_fire(game, index);
    }
    const Kill kill = kill_of(game.actors[index], crit);
    if (split && !melee && game.projectiles.size() < SPLIT_LIMIT) split_bolt(game, kill.at, damage);

    return damage_and_reward(game, index, damage, kill, synth);
}

StageState blast_at(CartGame& game, int32_t damage, Synth& synth, Vec2 at, float radius) {
    add_ring(game, at, radius, 0.3F, {255, 148, 52});
    cart::spawn_particles(game, colour::pixel(255, 138, 54), 18, at, cart::ground_height(game, at) + 0.7F);
    shake(game, 0.1F, 1.2F, 0.04F);
    synth.sfx_boom();
    return strike_foes(game, at, radius, [&](uint32_t foe) {
        return damage_and_reward(game, foe, damage, kill_of(game.actors[foe], false), synth);
    });
}

StageState kill_rewards(CartGame& game, const Kill& kill, Synth& synth) {
    celebrate(game, kill);
    drop_coins(game, kill.at, roll_coins(game, kill));
    StageState state = explode(game, kill, synth);
    if (state == StageState::GoesOn) state = shatter(game, kill, synth);
    if (state == StageState::GoesOn) fill_chalice(game, kill.crit, synth);
    return state;
}

} // namespace roguelike

StageState modes::damage_enemy(CartGame& game, uint32_t index, Synth& synth) {
    Actor& actor = game.actors[index];
    if (actor.hit_points < 2) return cart::defeat_actor(game, index, synth);
    actor.telegraph_timer = 0.22F;
    --actor.hit_points;
    roguelike::push_from_player(game, index, 0.55F);
    cart::spawn_particles(game, roguelike::SPARKS, 5, actor.at, actor.height + 0.7F);
    synth.sfx_hit(false);
    return StageState::GoesOn;
}
