#include "engine/base/number.h"
#include "engine/game/buttons.h"
#include "engine/synth/synth.h"
#include "games/grellmoor/sim/sim.h"
#include "games/grellmoor/sim/structures.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <optional>

namespace grellmoor::sim {

namespace {

constexpr float COIN_FLOOR = 194; // the middle of a coin that lies on the ground

constexpr float LONG_PRESS = 0.2F; // shorter ones toss a coin
constexpr float PAY_INTERVAL = 0.3F;

// --- What can be paid for ---

// By the keep's level: what the next one costs, and how far walls can rise.
constexpr std::array<uint32_t, MAX_KEEP_LEVEL> KEEP_PRICES = {3, 6, 9};
constexpr std::array<uint8_t, MAX_KEEP_LEVEL + 1> HIGHEST_WALLS = {2, 3, 4, 4};
constexpr std::array<uint32_t, MAX_WALL_LEVEL> WALL_PRICES = {1, 3, 5, 8}; // by the wall's level
constexpr float CUTTING_REACH = 64; // how deep into the forest trees can be marked

// Keeps the nearest ring within the ruler's reach; of two that are equally near, the one offered first.
struct RingChoice {
    float ruler_x = 0;
    std::optional<RingTarget> nearest;
    float distance = std::numeric_limits<float>::infinity();

    void offer(const RingTarget& ring) {
        const float ring_distance = std::abs(ring.x - ruler_x);
        if (ring_distance > ring.reach || ring_distance >= distance) return;
        nearest = ring;
        distance = ring_distance;
    }
};

float ring_height_above(Structure structure, float gap) {
    return static_cast<float>(plan_of(structure).height) + gap;
}

void offer_keep(const Kingdom& kingdom, RingChoice& choice) {
    const uint8_t level = kingdom.keep_level;
    if (kingdom.keep_build || level >= MAX_KEEP_LEVEL) return;
    const float height = level == 0 ? 40 : ring_height_above(keep_structure(level), 26);
    choice.offer({{PaySite::Keep}, KEEP_X, height, KEEP_PRICES[level], 30});
}

void offer_walls(const Kingdom& kingdom, RingChoice& choice) {
    for (uint32_t i = 0; i < kingdom.walls.size(); ++i) {
        const Wall& wall = kingdom.walls[i];
        if (wall.build || wall.level >= HIGHEST_WALLS[kingdom.keep_level]) continue;
        if (wall.level == 0 && tree_within(kingdom, wall.x, 20)) continue;
        const float height = wall.level == 0 ? 26 : ring_height_above(wall_structure(wall.level), 14);
        choice.offer({{PaySite::Wall, i}, wall.x, height, WALL_PRICES[wall.level], 14});
    }
}

void offer_towers(const Kingdom& kingdom, RingChoice& choice) {
    for (uint32_t i = 0; i < kingdom.towers.size(); ++i) {
        const Tower& tower = kingdom.towers[i];
        if (tower.built || tower.build || tree_within(kingdom, tower.x, 16)) continue;
        choice.offer({{PaySite::Tower, i}, tower.x, 30, 3, 12});
    }
}

void offer_farm(const Kingdom& kingdom, RingChoice& choice) {
    const Farm& farm = kingdom.farm;
    if (farm.built || farm.build || tree_within(kingdom, farm.x, 30)) return;
    choice.offer({{PaySite::Farm}, farm.x, 30, 3, 14});
}

void offer_stalls(const Kingdom& kingdom, RingChoice& choice) {
    for (uint32_t i = 0; i < kingdom.stalls.size(); ++i) {
        const Stall& stall = kingdom.stalls[i];
        if (!stall.present || stall.stock > 3) continue;
        choice.offer({{PaySite::Stall, i}, stall.x, 40, static_cast<uint32_t>(stall.tool) + 2, 12});
    }
}

// Only at the edges of the forest: it is cleared from the town outward.
void offer_trees(const Kingdom& kingdom, RingChoice& choice) {
    float left_edge = -std::numeric_limits<float>::infinity();
    float right_edge = std::numeric_limits<float>::infinity();
    for (const Tree& tree : kingdom.trees) {
        if (!tree.present || tree.fall) continue;
        if (tree.x < KEEP_X) left_edge = std::max(left_edge, tree.x);
        else right_edge = std::min(right_edge, tree.x);
    }
    for (uint32_t i = 0; i < kingdom.trees.size(); ++i) {
        const Tree& tree = kingdom.trees[i];
        if (!tree.present || tree.fall || tree.marked) continue;
        const float depth = tree.x < KEEP_X ? left_edge - tree.x : tree.x - right_edge;
        if (depth <= CUTTING_REACH) choice.offer({{PaySite::Tree, i}, tree.x, 36, 1, 12});
    }
}

void choose_ring(Kingdom& kingdom) {
    RingChoice choice;
    choice.ruler_x = kingdom.monarch.x;
    offer_keep(kingdom, choice);
    offer_walls(kingdom, choice);
    offer_towers(kingdom, choice);
    offer_farm(kingdom, choice);
    offer_stalls(kingdom, choice);
    offer_trees(kingdom, choice);

    CoinRing& ring = kingdom.ring;
    const bool same = ring.target && choice.nearest && ring.target->site == choice.nearest->site;
    if (!same) ring.show_time = 0;
    ring.target = choice.nearest;
}

// --- Coins in the ring ---

void clink_in_slot(Synth& synth, uint32_t slot, bool last) {
    const float pitch = 2093 * (1 + 0.06F * static_cast<float>(slot % 5));
    synth.push_tone(ToneWave::Sine, pitch, 0.995F * pitch, 0.07F, 0.045F);
    synth.push_tone_at(ToneWave::Sine, 1.5F * pitch, 1.5F * pitch, 0.06F, 0.02F, 0.012F);
    if (!last) return;
    synth.push_tone_at(ToneWave::Sine, 2 * pitch, 2 * pitch, 0.22F, 0.04F, 0.03F);
    synth.push_tone_at(ToneWave::Sine, 2.52F * pitch, 2.52F * pitch, 0.28F, 0.03F, 0.07F);
}

void move_ring_coins(Kingdom& kingdom, Synth& synth, float dt) {
    CoinRing& ring = kingdom.ring;
    num::count_down(ring.pop, dt);
    for (FlyingCoin& coin : ring.flying) coin.age += dt;
    std::erase_if(ring.flying, [](const FlyingCoin& coin) { return coin.age > FlyingCoin::FLIGHT; });

    if (!ring.target) return;
    ring.show_time += dt;
    for (RingCoin& coin : ring.ring_coins) {
        coin.flight_time += dt;
        if (coin.landed) {
            coin.landed_time += dt;
        } else if (coin.flight_time >= coin.duration) {
            coin.landed = true;
            coin.landed_time = 0;
            burst(kingdom, 8, ParticleKind::Sparkle, GOLD, slot_position(*ring.target, coin.slot), 26, 0);
            clink_in_slot(synth, coin.slot, coin.slot + 1 == ring.target->price);
        }
    }
}

// --- The payment ---

Vec2 giving_hand(const Monarch& monarch) { return {monarch.x - 2 * monarch.facing, 172}; }

void pluck_coin(Synth& synth, float pitch) {
    synth.pluck(pitch, 0.2F, 0.992F);
    synth.push_noise_burst(NoiseFilter::HighPass, 3800, 0.9F, 0.035F, 0.05F);
}

void toss_coin(Kingdom& kingdom, Synth& synth) {
    Monarch& monarch = kingdom.monarch;
    if (monarch.coins == 0) return;
    --monarch.coins;
    const float swing = (random_unit(kingdom) - 0.5F) * 16;
    drop_coin(kingdom, giving_hand(monarch), {monarch.vx * 0.3F + swing, -40}, 0);
    kingdom.loose_coins.back().tossed = true;
    kingdom.purse_show = 2;
    pluck_coin(synth, 523.3F);
}

// Into the ring's next slot, if one is free and the purse is not empty.
void pay_coin(Kingdom& kingdom, Synth& synth) {
    // A pentatonic scale, Hz.
    constexpr std::array PITCHES = {523.3F, 587.3F, 659.3F, 784.0F,  880.0F,
                                    1046.5F, 1174.7F, 1318.5F, 1568.0F, 1760.0F};
    CoinRing& ring = kingdom.ring;
    const size_t paid = ring.ring_coins.size();
    if (!ring.target || paid >= ring.target->price || kingdom.monarch.coins == 0) return;

    --kingdom.monarch.coins;
    const auto slot = static_cast<uint32_t>(paid);
    const Vec2 start = giving_hand(kingdom.monarch);
    const float distance = length(slot_position(*ring.target, slot) - start);
    ring.ring_coins.push_back(
        {.start_x = start.x, .start_y = start.y, .slot = slot, .duration = std::max(distance / 144, 0.16F)});
    kingdom.purse_bounce = 0.15F;
    ring.hold_time = 0;
    pluck_coin(synth, PITCHES[slot % PITCHES.size()] * (slot < PITCHES.size() ? 1.0F : 2.0F));

    if (ring.ring_coins.size() < ring.target->price) return;
    ring.phase = PayPhase::Completing;
    ring.settle_time = 0;
}

void update_press(Kingdom& kingdom, Synth& synth, bool held, float dt) {
    CoinRing& ring = kingdom.ring;
    ring.hold_time += dt;
    const bool is_long = ring.hold_time > LONG_PRESS;
    if (is_long) kingdom.purse_show = std::max(kingdom.purse_show, 1.0F);
    if (!held) {
        ring.phase = PayPhase::Idle;
        if (!is_long && ring.is_tap) toss_coin(kingdom, synth);
    } else if (is_long && ring.target && kingdom.monarch.coins > 0) {
        ring.phase = PayPhase::Paying;
        ring.release_time = 0;
        ring.ring_coins.clear();
        pay_coin(kingdom, synth);
    }
}

void update_paying(Kingdom& kingdom, Synth& synth, bool held, float dt) {
    CoinRing& ring = kingdom.ring;
    kingdom.purse_show = 2;
    ring.hold_time += dt;
    ring.release_time = held ? 0 : ring.release_time + dt;
    const bool rode_away =
        !ring.target || std::abs(ring.target->x - kingdom.monarch.x) > ring.target->reach + 10;
    if (rode_away || ring.release_time > 0.7F) refund_ring(kingdom, synth);
    else if (held && ring.hold_time > PAY_INTERVAL) pay_coin(kingdom, synth);
}

void purchase_chime(Synth& synth) {
    synth.push_tone(ToneWave::Triangle, 392, 392, 0.18F, 0.06F);
    synth.push_tone_at(ToneWave::Triangle, 587.3F, 587.3F, 0.22F, 0.055F, 0.06F);
    synth.push_tone_at(ToneWave::Sine, 784, 784, 0.3F, 0.05F, 0.12F);
    synth.push_noise_burst(NoiseFilter::HighPass, 5200, 0.8F, 0.03F, 0.2F, 0.08F);
}

void complete_purchase(Kingdom& kingdom, Synth& synth) {
    CoinRing& ring = kingdom.ring;
    const RingTarget bought = *ring.target;
    for (const RingCoin& coin : ring.ring_coins) {
        const Vec2 slot = slot_position(bought, coin.slot);
        ring.flying.push_back({slot.x, slot.y, 0});
    }
    ring.ring_coins.clear();
    ring.phase = PayPhase::Idle;
    ring.target.reset();
    ring.show_time = 0;
    ring.pop = 0.35F;
    ring.fly_x = bought.x;
    ring.fly_y = GROUND_Y - 0.45F * bought.height;
    purchase_chime(synth);
    apply_purchase(kingdom, bought.site, synth);
}

void update_completing(Kingdom& kingdom, Synth& synth, float dt) {
    CoinRing& ring = kingdom.ring;
    if (!ring.target) return refund_ring(kingdom, synth);
    ring.hold_time += dt;
    if (std::ranges::all_of(ring.ring_coins, &RingCoin::landed)) ring.settle_time += dt;
    if (ring.hold_time > 0.3F && ring.settle_time > 0.22F) complete_purchase(kingdom, synth);
}

void update_payment(Kingdom& kingdom, const Buttons& buttons, Synth& synth, float dt) {
    const bool held = buttons.held.down || buttons.held.a;
    switch (kingdom.ring.phase) {
    case PayPhase::Idle:
        if (!held || kingdom.monarch.gait == MountGait::Rear) return;
        kingdom.ring.phase = PayPhase::Pressed;
        kingdom.ring.hold_time = 0;
        // Unlike the A that closed a menu, began this reign or made the last purchase, and is still held.
        kingdom.ring.is_tap = buttons.pressed(&HeldButtons::down) || buttons.pressed(&HeldButtons::a);
        return;
    case PayPhase::Pressed: return update_press(kingdom, synth, held, dt);
    case PayPhase::Paying: return update_paying(kingdom, synth, held, dt);
    case PayPhase::Completing: return update_completing(kingdom, synth, dt);
    }
}

// --- Coins on the ground ---

void clink_on_ground(Synth& synth, float volume) {
    synth.push_tone(ToneWave::Sine, 2600, 2500, 0.05F, volume);
    synth.push_tone_at(ToneWave::Sine, 3400, 3300, 0.04F, 0.6F * volume, 0.01F);
}

void move_loose_coin(LooseCoin& coin, Synth& synth, float dt) {
    coin.age += dt;
    coin.spin += 10 * dt;
    if (coin.y < COIN_FLOOR || coin.vy < 0) {
        coin.vy += 520 * dt;
        coin.x += coin.vx * dt;
        coin.y += coin.vy * dt;
    }
    if (coin.y < COIN_FLOOR) return;

    coin.y = COIN_FLOOR;
    if (coin.bounces < LooseCoin::RESTING) clink_on_ground(synth, coin.bounces == 0 ? 0.06F : 0.03F);
    if (coin.vy > 40 && coin.bounces < 2) {
        coin.vx *= 0.6F;
        coin.vy *= -0.35F;
        ++coin.bounces;
    } else {
        coin.vx = 0;
        coin.vy = 0;
        coin.bounces = LooseCoin::RESTING;
    }
}

bool can_pick_up(const Monarch& monarch, const LooseCoin& coin) {
    return coin.bounces >= 1 && !(coin.tossed && coin.age < 1.5F) && std::abs(coin.x - monarch.x) < 9 &&
           monarch.coins < MAX_COINS && monarch.crown;
}

void update_loose_coins(Kingdom& kingdom, Synth& synth, float dt) {
    for (LooseCoin& coin : kingdom.loose_coins) move_loose_coin(coin, synth, dt);

    Monarch& monarch = kingdom.monarch;
    const size_t taken = std::erase_if(kingdom.loose_coins, [&monarch](const LooseCoin& coin) {
        if (!can_pick_up(monarch, coin)) return false;
        ++monarch.coins;
        return true;
    });
    if (taken > 0) {
        kingdom.purse_show = 2;
        kingdom.purse_bounce = 0.2F;
        pickup_chime(synth);
    }
    std::erase_if(kingdom.loose_coins, [](const LooseCoin& coin) { return coin.age >= 120; });
}

void dig_up_chest(Kingdom& kingdom, Synth& synth) {
    const float x = kingdom.landmark_x;
    if (kingdom.landmark_time != 0 || std::abs(x - kingdom.monarch.x) >= 10) return;
    kingdom.landmark_time = 1;
    synth.push_tone(ToneWave::Saw, 180, 120, 0.25F, 0.06F);
    synth.sfx_jingle(true);
    for (int i = 0; i < 12; ++i) {
        const float swing = (random_unit(kingdom) - 0.5F) * 8;
        const float lift = 90 + 60 * random_unit(kingdom);
        drop_coin(kingdom, {x, 190}, {(static_cast<float>(i) - 5.5F) * 6 + swing, -lift});
    }
    burst(kingdom, 14, ParticleKind::Sparkle, GOLD, {x, 188}, 40, 20);
    kingdom.shake = 2;
}

} // namespace

void update_coins(Kingdom& kingdom, const Buttons& buttons, Synth& synth, float dt) {
    // A ring that is being paid stays, whatever else comes near.
    if (kingdom.ring.phase <= PayPhase::Pressed) choose_ring(kingdom);
    move_ring_coins(kingdom, synth, dt);
    update_payment(kingdom, buttons, synth, dt);
    update_loose_coins(kingdom, synth, dt);
    dig_up_chest(kingdom, synth);
}

void refund_ring(Kingdom& kingdom, Synth& synth) {
    CoinRing& ring = kingdom.ring;
    if (ring.target && !ring.ring_coins.empty()) {
        for (const RingCoin& coin : ring.ring_coins) {
            const float vx = (random_unit(kingdom) - 0.5F) * 30;
            drop_coin(kingdom, coin_position(*ring.target, coin), {vx, -20});
        }
        ring.ring_coins.clear();
        synth.push_tone(ToneWave::Sine, 1400, 900, 0.12F, 0.05F);
        synth.push_noise_burst(NoiseFilter::BandPass, 3000, 1.4F, 0.04F, 0.08F);
    }
    ring.phase = PayPhase::Idle;
    ring.hold_time = 0;
}

Vec2 slot_position(const RingTarget& ring, uint32_t slot) {
    constexpr float GAP = 7;
    const uint32_t lower = ring.price > 6 ? (ring.price + 1) / 2 : ring.price;
    const bool upper = slot >= lower;
    const uint32_t row_length = upper ? ring.price - lower : lower;
    const auto place = static_cast<float>(upper ? slot - lower : slot);
    return {ring.x + (place - (static_cast<float>(row_length) - 1) / 2) * GAP,
            GROUND_Y - ring.height - (upper ? GAP : 0)};
}

Vec2 coin_position(const RingTarget& ring, const RingCoin& coin) {
    const Vec2 slot = slot_position(ring, coin.slot);
    if (coin.landed) return slot;
    const float progress = num::clamp(coin.flight_time / coin.duration, 0.0F, 1.0F);
    const float eased = 2 * progress - progress * progress;
    Vec2 position = mix({coin.start_x, coin.start_y}, slot, eased);
    position.y += 7 * std::sin(-math::PI * progress);
    return position;
}

void drop_coin(Kingdom& kingdom, Vec2 position, Vec2 velocity, float age) {
    kingdom.loose_coins.push_back(
        {.x = position.x, .y = position.y, .vx = velocity.x, .vy = velocity.y, .age = age});
}

void pickup_chime(Synth& synth) {
    synth.push_tone(ToneWave::Sine, 1760, 1760, 0.06F, 0.045F);
    synth.push_tone_at(ToneWave::Sine, 2637, 2637, 0.1F, 0.04F, 0.04F);
}

} // namespace grellmoor::sim
