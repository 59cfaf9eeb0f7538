#include "engine/base/number.h"
#include "engine/synth/synth.h"
#include "games/kurvane/game.h"
#include "games/kurvane/race.h"

#include <algorithm>
#include <cmath>

namespace kurvane_drift {

namespace {

constexpr uint32_t TAKEDOWN_COLOUR = colour::pixel(255, 206, 76);

// --- Driving ---

// Close to 1, so that the field stays together.
float rubber_band(const RaceCar& player, const RaceCar& rival) {
    const float gap = num::clamp((player.progress - rival.progress) * 0.004F, -0.04F, 0.14F);
    return num::clamp(1 + gap, 0.96F, 1.14F);
}

void cross_boost_pads(const RaceTrack& track, RaceCar& rival) {
    if (!takes_boost_pad(track, rival, 22)) return;
    rival.turbo_time = 0.85F;
    rival.pad_cooldown = 1.5F;
}

void drive(const RaceTrack& track, const RaceCar& player, RaceCar& rival, float t) {
    const TrackSample& road = track.road[sample_after(track.is_sprint, rival.sample, 10)];
    const Vec2 way = Vec2{road.x, road.y} + road.normal * rival.lane - rival.position();
    const float turn = wrap_angle(std::atan2(way.y, way.x) - rival.heading);
    const float steering = num::clamp(turn, -1.0F, 1.0F);
    rival.heading = positive_angle(rival.heading + t * steering * 3.45F);

    const float bend = std::fabs(turn) > 0.38F ? 0.91F : 1;
    const float boost = rival.turbo_time > 0 ? 1.24F : 1;
    const float wanted = 174 * rival.pace * rubber_band(player, rival) * bend * boost;
    rival.speed += eased(3.8F, t) * (wanted - rival.speed);
    roll(rival, 5.2F, t);

    rival.drifting = std::fabs(turn) > 0.27F && rival.speed > 95;
    rival.drift_angle += eased(7, t) * ((rival.drifting ? 0.44F * steering : 0) - rival.drift_angle);
    cross_boost_pads(track, rival);
}

// Behind the end of a sprint.
void roll_out(RaceCar& rival, float t) {
    num::count_down(rival.speed, 150 * t);
    roll(rival, 5.2F, t);
    rival.drifting = rival.speed > 0; // shows its brake lights
    rival.drift_angle -= eased(7, t) * rival.drift_angle;
}

void spin(const RaceTrack& track, RaceCar& rival, float t) {
    const float kept = std::fmax(1 - 6.5F * t, 0.0F);
    rival.vx *= kept;
    rival.vy *= kept;
    rival.x += t * rival.vx;
    rival.y += t * rival.vy;
    rival.speed = 0;
    rival.drifting = false;
    whirl(rival, 14, t);
    if (!hold_on_road(track, nearest_to(track, rival), rival)) return;
    rival.vx *= 0.2F;
    rival.vy *= 0.2F;
}

// --- Attacks: oil from the front, rockets from behind ---

void attack(KurvaneDriftGame& game, RaceCar& rival, Synth& synth, float t) {
    Race& race = game.race;
    num::count_down(rival.item_timer, t);
    if (rival.item_timer > 0) return;
    rival.item_timer = 10 + game.rng.unit() * 6;
    const float distance = length(race.player.position() - rival.position());
    if (distance < 65 || distance > 260) return;
    if (rival.progress > race.player.progress || race.rockets.size() >= 3) {
        const Vec2 place = rival.point_ahead(-20);
        if (race.oil_mines.size() < 6) race.oil_mines.push_back({place.x, place.y, 12, false});
        return;
    }
    const Vec2 start = rival.point_ahead(18);
    const Vec2 velocity = rival.direction() * 215;
    race.rockets.push_back({{}, start.x, start.y, velocity.x, velocity.y, 3.4F, false});
    race.rocket_warning = 2;
    synth.push_tone(ToneWave::Saw, 880, 440, 0.16F, 0.09F);
}

// --- Contact ---

// Moves both cars until they are `room` apart; cars on one point have no direction to go.
void push_apart(RaceCar& a, RaceCar& b, float room) {
    const Vec2 way = a.position() - b.position();
    const float distance = length(way);
    if (distance >= room || distance == 0) return;
    const Vec2 push = way * ((room - distance) / 2 / distance);
    a.x += push.x;
    a.y += push.y;
    b.x -= push.x;
    b.y -= push.y;
}

void take_down(KurvaneDriftGame& game, RaceCar& rival, bool heavy, Synth& synth) {
    Race& race = game.race;
    knock_back_rival(game.track, rival, race.player.x, race.player.y, heavy ? 2.15F : 1.85F);
    spawn_sparks(game, rival.x, rival.y, TAKEDOWN_COLOUR, WHITE, 16);
    push_floating_text(race, "TAKEDOWN +200!", rival.x, rival.y, TAKEDOWN_COLOUR);
    race.slowmo = 0.25F;
    race.flash = 0.14F;
    race.freeze = perks_of(race.player).ram_freeze;
    shake_screen(race, 0.34F);
    reward_takedowns(race, 1, 200, 5);
    ++race.rams;
    synth.push_noise_burst(NoiseFilter::LowPass, 1100, 0.8F, 0.17F, 0.26F);
}

void touch_player(KurvaneDriftGame& game, RaceCar& rival, Synth& synth) {
    RaceCar& player = game.race.player;
    const Vec2 way = player.position() - rival.position();
    const float distance = length(way);
    if (std::fabs(player.z - rival.z) > 6.5F || distance >= 24 || distance == 0) return;
    push_apart(player, rival, 24);

    const bool heavy = perks_of(player).is_heavy || game.upgrade_level(UpgradePart::ChassisArmor) >= 3;
    const bool rams = player.star_time > 0 || player.shield_time > 0 || player.nitro_time > 0 ||
                      (heavy && player.turbo_time > 0);
    if (rams && rival.spin_time <= 0.1F) return take_down(game, rival, heavy, synth);
    player.vx += way.x / distance * 24;
    player.vy += way.y / distance * 24;
    shake_screen(game.race, 0.1F);
}

} // namespace

void step_rivals(KurvaneDriftGame& game, Synth& synth, float t) {
    auto& rivals = game.race.rivals;
    for (RaceCar& rival : rivals) {
        num::count_down(rival.pad_cooldown, t);
        num::count_down(rival.turbo_time, t);
        const bool has_arrived = game.track.is_sprint && rival.lap > 1;
        if (has_arrived) rival.progress += 10 * t; // as if it went on: places and times are told by it
        if (rival.spin_time > 0) {
            spin(game.track, rival, t);
        } else if (has_arrived) {
            roll_out(rival, t);
        } else {
            drive(game.track, game.race.player, rival, t);
            attack(game, rival, synth, t);
        }
        advance_lap_progress(game.track, rival);
        rival.z += eased(12, t) * (game.track.road[rival.sample].z - rival.z);
        touch_player(game, rival, synth);
    }
    for (size_t i = 0; i < rivals.size(); ++i) {
        for (size_t k = i + 1; k < rivals.size(); ++k) push_apart(rivals[i], rivals[k], 28);
    }
}

} // namespace kurvane_drift
