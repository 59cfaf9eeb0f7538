#include "engine/base/table.h"
#include "engine/base/text.h"
#include "engine/game/buttons.h"
#include "engine/synth/synth.h"
#include "games/kurvane/game.h"
#include "games/kurvane/race.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <optional>
#include <vector>

namespace kurvane_drift {

namespace {


constexpr uint32_t item_colour(RaceItem item) { return ITEMS[static_cast<size_t>(item)].colour; }

float item_power(const KurvaneDriftGame& game) { return 1 + 0.15F * part_level(game, UpgradePart::ItemRack); }

float armour_factor(const KurvaneDriftGame& game) {
    return std::fmax(1 - 0.12F * part_level(game, UpgradePart::ChassisArmor), 0.4F);
}

void play_blast(Synth& synth) { synth.push_noise_burst(NoiseFilter::LowPass, 900, 0.8F, 0.16F, 0.3F); }

// --- Roulette: who is behind gets the stronger items ---

RaceItem draw_item(uint32_t position, bool lucky, float u) {
    if (position == 1) {
        if (u < 0.36F) return RaceItem::OilMine;
        if (u < 0.68F) return RaceItem::Shield;
        return u < 0.90F ? RaceItem::EmpRing : RaceItem::Rocket;
    }
    if (position == 2) {
        if (u < 0.38F) return RaceItem::Rocket;
        if (u < 0.62F) return RaceItem::EmpRing;
        if (u < 0.84F) return RaceItem::Shield;
        return u > 0.92F || lucky ? RaceItem::Star : RaceItem::OilMine;
    }
    if (u < 0.44F) return RaceItem::Rocket;
    return u < 0.74F || (lucky && u < 0.85F) ? RaceItem::Star : RaceItem::EmpRing;
}

void turn_roulette(KurvaneDriftGame& game, Synth& synth, float t) {
    Race& race = game.race;
    if (race.roulette <= 0) return;
    num::count_down(race.roulette, t);
    if (race.roulette > 0) return;
    race.held_item = draw_item(current_position(race), perks_of(race.player).is_lucky, game.rng.unit());
    const RaceItemSpec& item = ITEMS[static_cast<size_t>(race.held_item)];
    push_player_text(race, text::format("ITEM: {}!", item.name), item.colour);
    synth.push_tone(ToneWave::Triangle, 660, 990, 0.11F, 0.1F);
}

// --- Lock-on ---

// The nearest rival in front of the player, where one straight ahead counts as nearer.
std::optional<uint32_t> find_target(const Race& race) {
    std::optional<uint32_t> target;
    float best = std::numeric_limits<float>::infinity();
    const Vec2 ahead = race.player.direction();
    for (uint32_t i = 0; i < race.rivals.size(); ++i) {
        const RaceCar& rival = race.rivals[i];
        const Vec2 way = rival.position() - race.player.position();
        const float distance = length(way);
        if (distance < 16 || distance > 380 || rival.progress < race.player.progress - 4) continue;
        const float cosine = (way.x * ahead.x + way.y * ahead.y) / distance;
        const float cost = distance * (1.35F - 0.35F * cosine);
        if (cosine < 0.42F || cost >= best) continue;
        best = cost;
        target = i;
    }
    return target;
}

void update_lock_on(Race& race, Synth& synth, float t) {
    if (race.held_item != RaceItem::Rocket) {
        race.lock = {};
        return;
    }
    LockOn& lock = race.lock;
    const std::optional<uint32_t> target = find_target(race);
    if (!target || target != lock.target) {
        lock = {.target = target};
        return;
    }
    lock.lock_time = std::fmin(lock.lock_time + t, 0.42F);
    if (lock.locked || lock.lock_time < LOCK_TIME) return;
    lock.locked = true;
    synth.push_tone(ToneWave::Triangle, 1180, 1560, 0.045F, 0.06F);
}

// --- Using an item ---

void fire_rocket(KurvaneDriftGame& game, Synth& synth) {
    Race& race = game.race;
    const RaceCar& car = race.player;
    const Vec2 start = car.point_ahead(18);
    const Vec2 velocity = car.direction() * (std::fmin(item_power(game), 1.5F) * 285);
    const std::optional<uint32_t> target = find_target(race);
    race.rockets.push_back({target, start.x, start.y, velocity.x, velocity.y, 4.5F, true});
    race.lock = {};
    if (target) race.lock_marker = {*target, 0.55F};
    push_player_text(race, target ? "LOCKED · FIRE!" : "ROCKET (NO LOCK)", item_colour(RaceItem::Rocket));
    synth.push_tone(ToneWave::Saw, 320, 980, 0.16F, 0.11F);
}

void drop_oil(KurvaneDriftGame& game, Synth& synth) {
    const Vec2 place = game.race.player.point_ahead(-22);
    game.race.oil_mines.push_back({place.x, place.y, 16, true});
    game.ground.stain(place.x, place.y, 110, 183);
    push_player_text(game.race, "OIL DROPPED!", item_colour(RaceItem::OilMine));
    synth.push_tone(ToneWave::Triangle, 240, 120, 0.11F, 0.1F);
}

void send_emp_ring(KurvaneDriftGame& game, Synth& synth) {
    Race& race = game.race;
    const RaceCar& car = race.player;
    const float power = item_power(game);
    const float reach = 92 * power;
    const uint32_t colour = item_colour(RaceItem::EmpRing);
    race.emp_rings.push_back({car.x, car.y, 10, reach, 0.45F});
    shake_screen(race, 0.28F);
    push_player_text(race, "EMP SHOCKWAVE!", colour);
    synth.push_tone(ToneWave::Square, 640, 180, 0.22F, 0.1F);
    synth.push_noise_burst(NoiseFilter::HighPass, 1800, 0.8F, 0.09F, 0.2F);

    uint32_t hits = 0;
    for (RaceCar& rival : race.rivals) {
        if (!is_near(rival, car.x, car.y, reach)) continue;
        knock_back_rival(game.track, rival, car.x, car.y, std::fmin(power, 1.5F) * 1.65F);
        spawn_sparks(game, rival.x, rival.y, colour, WHITE, 10);
        ++hits;
    }
    if (hits == 0) return;
    reward_takedowns(race, hits, 220, 10);
    push_player_text(race, text::format("ZAP x{} +{}Y!", hits, 10 * hits), colour);
}

void raise_shield(KurvaneDriftGame& game, Synth& synth) {
    game.race.player.shield_time = 6.5F * item_power(game);
    push_player_text(game.race, "AEGIS SHIELD!", item_colour(RaceItem::Shield));
    synth.push_tone(ToneWave::Triangle, 420, 840, 0.14F, 0.1F);
}

void take_star(KurvaneDriftGame& game, Synth& synth) {
    game.race.player.star_time = 5.2F * item_power(game);
    shake_screen(game.race, 0.25F);
    push_player_text(game.race, "STAR OVERDRIVE!", item_colour(RaceItem::Star));
    synth.push_tone(ToneWave::Square, 523, 1046, 0.14F, 0.1F);
    synth.push_tone_at(ToneWave::Square, 659, 1318, 0.18F, 0.1F, 0.08F);
}

constexpr auto USES = table_by_kind<RaceItem::Star, void (*)(KurvaneDriftGame&, Synth&)>({
    {RaceItem::None, nullptr},
    {RaceItem::Rocket, fire_rocket},
    {RaceItem::OilMine, drop_oil},
    {RaceItem::EmpRing, send_emp_ring},
    {RaceItem::Shield, raise_shield},
    {RaceItem::Star, take_star},
});

// --- Rockets ---

void home_in(Rocket& rocket, const RaceCar& target, float t) {
    const Vec2 way = target.position() - Vec2{rocket.x, rocket.y};
    const float distance = length(way);
    if (distance == 0) return;
    const float speed = std::fmax(length(Vec2{rocket.vx, rocket.vy}), 200.0F);
    rocket.vx += eased(6.8F, t) * (way.x / distance * speed - rocket.vx);
    rocket.vy += eased(6.8F, t) * (way.y / distance * speed - rocket.vy);
}

void leave_trail(Race& race, const Rocket& rocket) {
    if (race.sparks.size() >= 135) return;
    race.sparks.push_back({.x = rocket.x,
                           .z = rocket.y,
                           .height = 5,
                           .vx = -0.1F * rocket.vx,
                           .vz = -0.1F * rocket.vy,
                           .vy = 8,
                           .life = 0.22F,
                           .life_max = 0.22F,
                           .size = 2,
                           .colour = rocket.by_player ? colour::pixel(255, 176, 72) : colour::pixel(255, 96, 88)});
}

// What hits ends: its life is 0 then.
void strike_player(KurvaneDriftGame& game, Rocket& rocket, Synth& synth) {
    Race& race = game.race;
    RaceCar& car = race.player;
    if (!is_near(car, rocket.x, rocket.y, 20)) return;
    rocket.life = 0;
    if (car.shield_time > 0 || car.star_time > 0) {
        car.shield_time = 0;
        push_player_text(race, "BLOCKED!", item_colour(RaceItem::Shield));
        return;
    }
    car.spin_time = 1.15F * armour_factor(game);
    car.speed *= 0.45F;
    shake_screen(race, 0.28F);
    spawn_sparks(game, car.x, car.y, item_colour(RaceItem::Rocket), WHITE, 12);
    push_player_text(race, "HIT!", item_colour(RaceItem::Rocket));
    play_blast(synth);
}

void strike_rival(KurvaneDriftGame& game, Rocket& rocket, Synth& synth) {
    Race& race = game.race;
    const auto reached = [&rocket](const RaceCar& rival) { return is_near(rival, rocket.x, rocket.y, 22); };
    const auto rival = std::ranges::find_if(race.rivals, reached);
    if (rival == race.rivals.end()) return;
    rocket.life = 0;
    knock_back_rival(game.track, *rival, rocket.x, rocket.y, 1.7F);
    spawn_sparks(game, rival->x, rival->y, item_colour(RaceItem::Rocket), WHITE, 14);
    push_hit_text(game, *rival, "DIRECT HIT +250!", item_colour(RaceItem::Rocket));
    reward_takedowns(race, 1, 250, 5);
    shake_screen(race, 0.22F);
    play_blast(synth);
}

void step_rocket(KurvaneDriftGame& game, Rocket& rocket, Synth& synth, float t) {
    if (!rocket.by_player) {
        home_in(rocket, game.race.player, t);
    } else if (rocket.target) {
        home_in(rocket, game.race.rivals[*rocket.target], t);
    }
    rocket.x += t * rocket.vx;
    rocket.y += t * rocket.vy;
    leave_trail(game.race, rocket);
    num::count_down(rocket.life, t);
    (rocket.by_player ? strike_rival : strike_player)(game, rocket, synth);
}

// --- Oil ---

void slip_player(KurvaneDriftGame& game, OilMine& mine, Synth& synth) {
    RaceCar& car = game.race.player;
    if (!is_near(car, mine.x, mine.y, 17)) return;
    mine.life = 0;
    if (car.shield_time > 0 || car.star_time > 0) return;
    car.spin_time = 0.95F * armour_factor(game);
    car.speed *= 0.52F;
    shake_screen(game.race, 0.18F);
    push_player_text(game.race, "SLIPPED!", item_colour(RaceItem::OilMine));
    synth.push_tone(ToneWave::Triangle, 380, 160, 0.12F, 0.1F);
}

void slip_rival(KurvaneDriftGame& game, OilMine& mine) {
    Race& race = game.race;
    const auto reached = [&mine](const RaceCar& rival) { return is_near(rival, mine.x, mine.y, 18); };
    const auto rival = std::ranges::find_if(race.rivals, reached);
    if (rival == race.rivals.end()) return;
    mine.life = 0;
    knock_back_rival(game.track, *rival, mine.x, mine.y, 1.45F);
    push_hit_text(game, *rival, "OIL SPIN +180!", item_colour(RaceItem::OilMine));
    reward_takedowns(race, 1, 180, 5);
}

void step_oil_mine(KurvaneDriftGame& game, OilMine& mine, Synth& synth, float t) {
    num::count_down(mine.life, t);
    if (mine.life <= 0) return;
    if (mine.by_player) {
        slip_rival(game, mine);
    } else {
        slip_player(game, mine, synth);
    }
}

} // namespace

void start_roulette(Race& race, Synth& synth) {
    race.roulette = 0.72F;
    synth.push_tone(ToneWave::Triangle, 480, 880, 0.1F, 0.09F);
}

void update_items(KurvaneDriftGame& game, const Buttons& buttons, Synth& synth, float t) {
    Race& race = game.race;
    turn_roulette(game, synth, t);
    update_lock_on(race, synth, t);
    if (!buttons.pressed(&HeldButtons::y) || race.held_item == RaceItem::None || race.roulette > 0) return;
    const auto item = static_cast<size_t>(race.held_item);
    race.held_item = RaceItem::None;
    USES[item](game, synth);
}

void reward_takedowns(Race& race, uint32_t count, uint32_t score, uint32_t yen) {
    race.score += score * count;
    race.run_coins += yen * count;
    race.takedowns += count;
}

void knock_back_rival(const RaceTrack& track, RaceCar& rival, float x, float y, float stun) {
    const NearestSample at = nearest_to(track, rival);
    const TrackSample& road = track.road[at.index];
    const float aside = (rival.x - x) * road.normal.x + (rival.y - y) * road.normal.y;
    const float side = (std::fabs(aside) > 1 ? aside : at.lateral) < 0 ? -1 : 1;
    rival.vx = road.normal.x * side * 34 - road.dir.x * 24;
    rival.vy = road.normal.y * side * 34 - road.dir.y * 24;
    rival.speed = 0;
    rival.turbo_time = 0;
    rival.spin_time = std::fmax(rival.spin_time, stun);
}

void step_projectiles(KurvaneDriftGame& game, Synth& synth, float t) {
    Race& race = game.race;
    for (Rocket& rocket : race.rockets) step_rocket(game, rocket, synth, t);
    std::erase_if(race.rockets, [](const Rocket& rocket) { return rocket.life <= 0; });
    for (OilMine& mine : race.oil_mines) step_oil_mine(game, mine, synth, t);
    std::erase_if(race.oil_mines, [](const OilMine& mine) { return mine.life <= 0; });
    for (EmpRing& ring : race.emp_rings) {
        ring.radius += eased(11, t) * (ring.max_radius - ring.radius);
        ring.life -= t;
    }
    std::erase_if(race.emp_rings, [](const EmpRing& ring) { return ring.life <= 0; });
}

} // namespace kurvane_drift
