#include "engine/base/number.h"
#include "engine/base/text.h"
#include "engine/synth/synth.h"
#include "games/kurvane/game.h"
#include "games/kurvane/race.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace kurvane_drift {

namespace {

constexpr uint32_t PAD_COLOUR = colour::pixel(255, 150, 58);
constexpr uint32_t CAN_COLOUR = colour::pixel(68, 236, 255);
constexpr uint32_t BOX_COLOUR = colour::pixel(248, 118, 214);
constexpr uint32_t COIN_COLOUR = colour::pixel(255, 214, 84);

void cross_boost_pads(KurvaneDriftGame& game, Synth& synth) {
    Race& race = game.race;
    RaceCar& car = race.player;
    if (!takes_boost_pad(game.track, car, 24)) return;
    car.pad_cooldown = 1.4F;
    car.turbo_time = std::fmax(car.turbo_time, 1.1F);
    race.score += 100;
    shake_screen(race, 0.18F);
    push_player_text(race, "BOOST PAD!", PAD_COLOUR);
    synth.push_tone(ToneWave::Saw, 420, 840, 0.14F, 0.09F);
}

void take_can(KurvaneDriftGame& game, const TrackPickup& can, Synth& synth) {
    Race& race = game.race;
    const float fill =
        (0.30F + 0.04F * part_level(game, UpgradePart::NitroInject)) * perks_of(race.player).can_fill;
    ++race.cans;
    race.score += 100;
    race.nitro_bar = std::fmin(race.nitro_bar + fill, 1.0F);
    spawn_sparks(game, can.x, can.y, CAN_COLOUR, WHITE, 12);
    push_player_text(race, text::format("+{}% NITRO!", num::to_u32(fill * 100)), CAN_COLOUR);
    shake_screen(race, 0.14F);
    synth.push_tone(ToneWave::Square, 360, 720, 0.12F, 0.08F);
}

void open_box(KurvaneDriftGame& game, const TrackPickup& box, Synth& synth) {
    Race& race = game.race;
    spawn_sparks(game, box.x, box.y, BOX_COLOUR, WHITE, 12);
    if (race.held_item == RaceItem::None && race.roulette <= 0) return start_roulette(race, synth);
    race.score += 60;
    synth.push_tone(ToneWave::Triangle, 540, 810, 0.08F, 0.08F);
}

void take_coin(KurvaneDriftGame& game, const TrackPickup&, Synth& synth) {
    Race& race = game.race;
    race.run_coins += 5;
    race.score += 50;
    push_player_text(race, "+5Y", COIN_COLOUR);
    synth.push_tone(ToneWave::Triangle, 880, 1320, 0.07F, 0.08F);
}

struct PickupRule {
    std::vector<TrackPickup> RaceTrack::*list;
    float radius = 0;
    float pause = 0; // until it is there again
    void (*take)(KurvaneDriftGame& game, const TrackPickup& pickup, Synth& synth) = nullptr;
};
constexpr PickupRule PICKUP_RULES[] = {
    {&RaceTrack::nitro_cans, 24, 10, take_can},
    {&RaceTrack::item_boxes, 23, 8, open_box},
    {&RaceTrack::coins, 24, 14, take_coin},
};

} // namespace

void collect_pickups(KurvaneDriftGame& game, Synth& synth, float t) {
    cross_boost_pads(game, synth);
    const RaceCar& car = game.race.player;
    for (const PickupRule& rule : PICKUP_RULES) {
        for (TrackPickup& pickup : game.track.*rule.list) {
            num::count_down(pickup.timer, t);
            if (pickup.timer > 0 || std::fabs(car.z - pickup.z) > 7.5F) continue;
            if (!is_near(car, pickup.x, pickup.y, rule.radius)) continue;
            pickup.timer = rule.pause;
            rule.take(game, pickup, synth);
        }
    }
}

} // namespace kurvane_drift
