// What lies, burns and flies on the field of a survivor run.
#include "engine/cart/roguelike/waves.h"

#include "engine/base/number.h"
#include "engine/cart/roguelike/bosses.h"
#include "engine/cart/roguelike/fight.h"
#include "engine/cart/roguelike/roguelike.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace modes {

namespace {

constexpr uint32_t FIRE = colour::pixel(255, 134, 48);
constexpr uint32_t COIN_COLOUR = colour::pixel(255, 228, 78);
constexpr uint32_t DROP_COLOUR = colour::pixel(136, 242, 186);
constexpr uint32_t RAGE = colour::pixel(255, 86, 86);
constexpr uint32_t MUZZLE = colour::pixel(255, 108, 72);

float distance_to_player(const CartGame& game, Vec2 at) { return length(game.player.at - at); }

// --- Timers and effects ---

void update_timers(CartGame& game, float dt) {
    RogueRun& run = game.survivor_run;
    num::count_down(run.ability_time, dt);
    num::count_down(run.swing_time, dt);
    num::count_down(run.ability_cooldown_left, dt);
}

StageState update_kegs(CartGame& game, Synth& synth, float dt) {
    RogueRun& run = game.survivor_run;
    const auto is_over = [](const Keg& keg) { return !(keg.fuse > 0); };
    for (Keg& keg : run.kegs) keg.fuse -= dt;
    std::vector<Keg> exploding;
    std::ranges::copy_if(run.kegs, std::back_inserter(exploding), is_over);
    std::erase_if(run.kegs, is_over);

    const auto hero_damage = static_cast<int32_t>(hero_row(run.hero).damage);
    const int32_t damage = std::max(3 * hero_damage + 2 * run.card_stacks[EDGE], 5);
    for (const Keg& keg : exploding) {
        const StageState state = roguelike::blast_at(game, damage, synth, keg.at, 3.8F);
        if (state != StageState::GoesOn) return state;
        cart::shake_screen(game, 0.2F, 2);
    }
    return StageState::GoesOn;
}

template <class Effect> void age(std::vector<Effect>& effects, float dt) {
    for (Effect& effect : effects) effect.life -= dt;
    std::erase_if(effects, [](const Effect& effect) { return !(effect.life > 0); });
}

void update_effects(CartGame& game, float dt) {
    age(game.survivor_run.arcs, dt);
    age(game.survivor_run.sweeps, dt);
    age(game.survivor_run.rings, dt);
}

// --- Buffs ---

StageState shield_player(CartGame& game, Synth& synth) {
    constexpr float REACH = 1.8F;
    return roguelike::strike_foes(game, game.player.at, REACH, [&](uint32_t index) {
        const Actor& foe = game.actors[index];
        const bool spared = foe.telegraph_timer > 0 || !(distance_to_player(game, foe.at) < REACH);
        return spared ? StageState::GoesOn : roguelike::damage_actor(game, index, 2, synth);
    });
}

StageState pulse(CartGame& game, Synth& synth, float dt) {
    constexpr float REACH = 4;
    float& timer = game.survivor_run.pulse_timer;
    timer -= dt;
    if (timer > 0) return StageState::GoesOn;
    timer = 1.4F;
    const Vec2 centre = game.player.at;
    roguelike::add_ring(game, centre, REACH, 0.3F, BUFFS[static_cast<size_t>(Buff::Pulse)].colour);
    const StageState state = roguelike::strike_foes(
        game, centre, REACH, [&](uint32_t foe) { return roguelike::damage_actor(game, foe, 3, synth); });
    if (state == StageState::GoesOn) synth.sfx_chime();
    return state;
}

StageState update_buff(CartGame& game, Synth& synth, float dt) {
    RogueRun& run = game.survivor_run;
    StageState state = StageState::GoesOn;
    if (run.buff == Buff::Aegis) state = shield_player(game, synth);
    if (run.buff == Buff::Pulse) state = pulse(game, synth, dt);
    if (state != StageState::GoesOn) return state;
    run.buff_time -= dt;
    if (run.buff_time > 0) return StageState::GoesOn;
    run.buff = Buff::None;
    run.buff_time = 0;
    return StageState::GoesOn;
}

// --- Chilled and burning foes ---

StageState burn(CartGame& game, uint32_t index, Synth& synth) {
    const RogueRun& run = game.survivor_run;
    const float heat = static_cast<float>(run.card_stacks[CINDER]) * level_factor(run, CINDER);
    const Actor foe = game.actors[index];
    const StageState state =
        roguelike::damage_actor(game, index, std::max(num::to_i32(std::ceil(heat)), 1), synth);
    if (state != StageState::GoesOn) return state;
    cart::spawn_particles(game, FIRE, 5, foe.at, foe.height + 0.9F);
    if (game.actors[index].alive) return StageState::GoesOn;
    return roguelike::kill_rewards(
        game, {foe.elite, foe.big, foe.slow_timer > 0, foe.at.x, foe.at.y, foe.height, false}, synth);
}

StageState update_ailments(CartGame& game, Synth& synth, float dt) {
    return roguelike::strike_foes(game, {}, ANYWHERE, [&](uint32_t index) {
        Actor& foe = game.actors[index];
        num::count_down(foe.slow_timer, dt);
        if (!(foe.burn_time > 0)) return StageState::GoesOn;
        num::count_down(foe.burn_time, dt);
        foe.burn_tick -= dt;
        if (foe.burn_tick > 0) return StageState::GoesOn;
        foe.burn_tick = 0.5F;
        return burn(game, index, synth);
    });
}

// --- Coins ---

void fly(CoinPickup& coin, float dt) {
    constexpr float GROUND = 0.15F;
    if (!(coin.height > GROUND) && !(coin.rise > 0)) return;
    coin.rise -= 14 * dt;
    coin.at = coin.at + coin.velocity * dt;
    coin.height = std::fmax(coin.height + coin.rise * dt, GROUND);
    if (coin.height > GROUND) return;
    coin.rise = 0;
    coin.velocity.x *= 0.3F;
    coin.velocity.y *= 0.3F;
}

// Draws the coin to the player; true when he has it.
bool attract(const CartGame& game, CoinPickup& coin, float reach, float dt) {
    const Vec2 way = game.player.at - coin.at;
    const float distance = length(way);
    if (distance < reach && distance > 0.01F) {
        const Vec2 step = way * (std::fmin(9.5F * dt, distance) / distance);
        coin.at = coin.at + step;
    }
    return distance < 0.85F;
}

void bank_coins(CartGame& game, uint32_t coins, Synth& synth) {
    RogueRun& run = game.survivor_run;
    run.meta.coins += std::min(coins, UINT32_MAX - run.meta.coins);
    run.run_coins += coins;
    run.unsaved |= game.keeps_records; // no frame of a fight waits for the card
    cart::push_popup(game, text::format("+{}c", coins), COIN_COLOUR, game.player.at, game.player.height + 2);
    synth.sfx_coin();
}

void update_coins(CartGame& game, Synth& synth, float dt) {
    RogueRun& run = game.survivor_run;
    const float magnets = static_cast<float>(run.card_stacks[MAGNET]) * 1.45F * level_factor(run, MAGNET);
    const float reach = (magnets + 2.6F) * (run.buff == Buff::Haste ? 4.5F : 1.0F);
    uint32_t collected = 0;
    for (CoinPickup& coin : run.pickups) {
        coin.life -= dt;
        fly(coin, dt);
        if (!attract(game, coin, reach, dt)) continue;
        collected += coin.value;
        coin.life = 0;
    }
    std::erase_if(run.pickups, [](const CoinPickup& coin) { return !(coin.life > 0); });
    if (collected > 0) bank_coins(game, collected, synth);
}

// --- Supply crates ---

void drop_crate(CartGame& game, Synth& synth) {
    RogueRun& run = game.survivor_run;
    const auto [x, y] = cart::random_free_spot(game, 4.5F);
    run.crate = {x, y};
    run.crate_life = 24;
    run.crate_height = 6;
    run.crate_progress = 0;
    run.crate_kind = static_cast<Buff>(game.rng.below(BUFFS.size()));
    cart::push_popup(game, "SUPPLY DROP!", DROP_COLOUR, {x, y}, cart::ground_height(game, {x, y}) + 2.2F);
    synth.sfx_ui_click(true);
}

void fall(CartGame& game, float ground, Synth& synth, float dt) {
    RogueRun& run = game.survivor_run;
    num::count_down(run.crate_height, 9 * dt);
    if (run.crate_height > 0) return;
    cart::spawn_particles(game, cart::DUST, 10, run.crate, ground + 0.3F);
    synth.sfx_hit(true);
}

void open_crate(CartGame& game, float ground, Synth& synth) {
    RogueRun& run = game.survivor_run;
    const RogueBuff& look = BUFFS[static_cast<size_t>(run.crate_kind)];
    run.pulse_timer = 0.2F;
    run.buff = run.crate_kind;
    run.buff_time = 10;
    run.crate_kind = Buff::None;
    run.drop_timer = 15 + 5 * game.rng.unit();
    const uint32_t pixel = colour::pixel(look.colour);
    cart::push_popup(game, text::format("{}!", look.name), pixel, run.crate, ground + 2.4F);
    cart::spawn_particles(game, pixel, 20, run.crate, ground + 1);
    synth.sfx_jingle(true);
}

void update_crate(CartGame& game, Synth& synth, float dt) {
    RogueRun& run = game.survivor_run;
    if (run.crate_kind == Buff::None) {
        run.drop_timer -= dt;
        if (!(run.drop_timer > 0)) drop_crate(game, synth);
        return;
    }
    const float ground = cart::ground_height(game, run.crate);
    if (run.crate_height > 0) {
        fall(game, ground, synth, dt);
        return;
    }
    const bool near = distance_to_player(game, run.crate) <= 2.45F;
    run.crate_progress = num::clamp(run.crate_progress + (near ? dt / 2.15F : -0.25F * dt), 0.0F, 1.0F);
    if (run.crate_progress >= 1) {
        open_crate(game, ground, synth);
        return;
    }
    run.crate_life -= dt;
    if (run.crate_life > 0) return;
    run.crate_kind = Buff::None;
    run.drop_timer = 14;
}

// --- Bosses ---

// A boss on any other wave attacks as the last one.
const BossAttack& attack_of(uint32_t wave) {
    const RogueBoss* boss = boss_of(wave);
    return (boss != nullptr ? *boss : BOSSES.back()).attack;
}

bool is_enraged(const Actor& boss) { return std::max(boss.max_hp, 1) >= 2 * int64_t{boss.hit_points}; }

void announce_rage(CartGame& game, const Actor& boss, Synth& synth) {
    game.wave_state.boss_enraged = true;
    cart::push_popup(game, "BOSS ENRAGED!", RAGE, boss.at, boss.height + 2.8F);
    roguelike::add_ring(game, boss.at, 4.2F, 0.35F, {255, 76, 84});
    synth.sfx_boom();
}

void attack(CartGame& game, const Actor& boss, Synth& synth) {
    const BossAttack& attack = attack_of(game.wave);
    const uint32_t count = attack.bolts[is_enraged(boss)];
    const float aim = std::atan2(game.player.at.y - boss.at.y, game.player.at.x - boss.at.x);
    for (uint32_t i = 0; i < count; ++i) {
        const auto k = static_cast<float>(i);
        const auto n = static_cast<float>(count);
        const float angle = attack.spread > 0 ? aim + attack.spread * (k - (n - 1) / 2)
                                              : attack.spin * game.clock + 2 * math::PI * k / n;
        roguelike::launch(game, boss.at, angle, 0.85F, attack.speed,
                          {.life = attack.life, .damage = 1, .hostile = true});
    }
    game.wave_state.boss_timer = attack.pause[is_enraged(boss)];
    cart::spawn_particles(game, MUZZLE, 10, boss.at, boss.height + 1);
    synth.sfx_thump();
}

void update_boss(CartGame& game, Synth& synth, float dt) {
    const auto boss = std::ranges::find_if(game.actors, [](const Actor& actor) {
        return actor.alive && actor.big && !(actor.appear_timer > 0);
    });
    if (boss == game.actors.end()) return;
    if (is_enraged(*boss) && !game.wave_state.boss_enraged) announce_rage(game, *boss, synth);

    float& timer = game.wave_state.boss_timer;
    timer -= dt;
    if (!(timer > 0)) {
        attack(game, *boss, synth);
    } else if (timer < 0.45F) {
        boss->telegraph_timer = 0.16F;
    }
}

} // namespace

StageState update_run_field(CartGame& game, Synth& synth, float dt) {
    update_timers(game, dt);
    StageState state = update_kegs(game, synth, dt);
    if (state == StageState::GoesOn) update_effects(game, dt);
    for (const auto step : {update_buff, update_ailments}) {
        if (state == StageState::GoesOn) state = step(game, synth, dt);
    }
    if (state != StageState::GoesOn || game.interior_state.inside_room) return state; // the rest lies outside
    update_coins(game, synth, dt);
    update_crate(game, synth, dt);
    update_boss(game, synth, dt);
    return StageState::GoesOn;
}

} // namespace modes
