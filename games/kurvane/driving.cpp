#include "engine/base/number.h"
#include "engine/base/table.h"
#include "engine/base/text.h"
#include "engine/game/buttons.h"
#include "engine/synth/synth.h"
#include "games/kurvane/game.h"
#include "games/kurvane/race.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace kurvane_drift {

namespace {

// From the middle of the road.
constexpr float BARRIER = 62;
constexpr float RAIL = 36; // of a raised road
constexpr float GRIPPY_ROAD = 45; // beyond it lies the verge

constexpr uint32_t WARNING_COLOUR = colour::pixel(255, 198, 72);
constexpr uint32_t NITRO_COLOUR = colour::pixel(68, 236, 255);
constexpr uint32_t APEX_COLOUR = colour::pixel(255, 134, 244);
constexpr uint32_t SCORE_COLOUR = colour::pixel(255, 236, 130);

// --- Nitro and speed ---

void start_nitro(KurvaneDriftGame& game, Synth& synth) {
    Race& race = game.race;
    RaceCar& car = race.player;
    if (race.nitro_bar < NITRO_NEEDED || car.nitro_time > 0.05F || car.spin_time > 0) return;
    car.nitro_time = perks_of(car).nitro_time * (1 + 0.12F * part_level(game, UpgradePart::NitroInject)) * 1.65F;
    race.nitro_bar = std::fmax(race.nitro_bar - 0.34F, 0.0F);
    shake_screen(race, 0.32F);
    push_player_text(race, "NITRO BOOST!", NITRO_COLOUR);
    synth.push_tone(ToneWave::Saw, 220, 330, 0.24F, 0.1F);
    synth.push_noise_burst(NoiseFilter::BandPass, 1400, 0.8F, 0.1F, 0.3F);
}

float boost_factor(const KurvaneDriftGame& game) {
    const RaceCar& car = game.race.player;
    if (car.star_time > 0) return 1.38F;
    if (car.nitro_time > 0) return 1.36F + 0.03F * part_level(game, UpgradePart::NitroInject);
    return car.turbo_time > 0 ? 1.24F : 1;
}

float top_speed(const KurvaneDriftGame& game) {
    const RaceCar& car = game.race.player;
    const bool holds_off_road = car.star_time > 0 || perks_of(car).holds_off_road;
    const float road = !holds_off_road && nearest_to(game.track, car).distance > GRIPPY_ROAD ? 0.66F : 1;
    const float stat = CAR_TABLE[car.car].speed;
    const auto coins = static_cast<float>(std::min(game.race.run_coins, 100U));
    return ((stat - 70) * 0.65F + 148) * (1 + 0.07F * part_level(game, UpgradePart::Turbo)) * (1 + 0.0008F * coins) *
           boost_factor(game) * road;
}

void change_speed(KurvaneDriftGame& game, const HeldButtons& held, float t) {
    RaceCar& car = game.race.player;
    const bool strong = car.nitro_time > 0 || car.star_time > 0;
    if (held.a || held.up || strong) {
        const float acceleration = strong ? 290 : 172 * (1 + 0.07F * part_level(game, UpgradePart::Turbo));
        car.speed = std::fmin(car.speed + t * acceleration, top_speed(game));
    } else {
        car.speed = std::fmax(car.speed - 102 * t, 0.0F);
    }
    game.race.top_kmh = std::max(game.race.top_kmh, kmh_of(car.speed));
}

void steer(KurvaneDriftGame& game, const HeldButtons& held, float t) {
    RaceCar& car = game.race.player;
    const float way = static_cast<float>(held.right) - static_cast<float>(held.left);
    car.drifting = (held.b || held.down) && car.speed > 62 && way != 0;
    const float stat = CAR_TABLE[car.car].drift;
    const float handling = (stat - 75) * 0.005F + 1 + 0.05F * part_level(game, UpgradePart::Coilovers);
    const float turn = num::clamp(car.speed / 120, 0.28F, 1.0F) * way * handling * (car.drifting ? 3.55F : 2.65F);
    car.heading = positive_angle(car.heading + t * turn);
    roll(car, car.drifting ? 2.5F : 8, t);
    car.drift_angle += eased(8.5F, t) * (way * (car.drifting ? 0.56F : 0.08F) - car.drift_angle);
}

void spin(const RaceTrack& track, RaceCar& car, float t) {
    car.drifting = false;
    car.x += t * car.vx * 0.45F;
    car.y += t * car.vy * 0.45F;
    car.speed = std::fmax(car.speed - 120 * t, 24.0F);
    whirl(car, 12, t);
    hold_on_road(track, nearest_to(track, car), car);
}

// --- What holds the player on the road ---

void hold_off_water(KurvaneDriftGame& game) {
    RaceCar& car = game.race.player;
    if (!STAGE_TABLE[game.track.stage].has_bay || car.z >= 4) return;
    const float shore = 584 + 14 * std::sin(0.008F * car.x);
    if (car.y <= shore) return;
    car.y = shore;
    car.speed *= 0.85F;
    car.vy = std::fmin(car.vy, -24.0F);
    shake_screen(game.race, 0.14F);
}

bool is_raised(const TrackSample& road) { return road.z > 3.5F; }

void warn_of_edge(KurvaneDriftGame& game, bool raised, Synth& synth) {
    Race& race = game.race;
    if (race.edge_warning > 0) return;
    race.edge_warning = 1.1F;
    game.show_toast(raised ? "BRIDGE RAIL!" : "STAY ON TRACK!", 0.9F);
    spawn_sparks(game, race.player.x, race.player.y, WARNING_COLOUR, colour::pixel(255, 255, 255), 6);
    synth.push_tone(ToneWave::Saw, 190, 150, 0.06F, 0.08F);
}

void scrape_edge(KurvaneDriftGame& game, const NearestSample& at, Synth& synth) {
    RaceCar& car = game.race.player;
    if (!hold_on_road(game.track, at, car)) return;
    const TrackSample& road = game.track.road[at.index];
    const Vec2 outward = road.normal * (at.lateral < 0 ? -1.0F : 1.0F);
    const float outward_speed = car.vx * outward.x + car.vy * outward.y;
    if (outward_speed > 0) {
        car.vx -= outward.x * (outward_speed + 22);
        car.vy -= outward.y * (outward_speed + 22);
    }
    car.speed *= 0.86F;
    shake_screen(game.race, 0.12F);
    warn_of_edge(game, is_raised(road), synth);
}

// 0 stops nobody.
constexpr auto PROP_RADII = table_by_kind<TrackPropKind::FlagPole, float>({
    {TrackPropKind::PinkShop, 22}, {TrackPropKind::CyanShop, 22}, {TrackPropKind::Pagoda, 22},
    {TrackPropKind::ToriiGate, 0}, {TrackPropKind::Lighthouse, 16}, {TrackPropKind::BlossomTree, 11},
    {TrackPropKind::GreenTree, 11}, {TrackPropKind::StreetLamp, 7}, {TrackPropKind::NitroCan, 11},
    {TrackPropKind::Boat, 0}, {TrackPropKind::ItemBox, 11}, {TrackPropKind::Coin, 11}, {TrackPropKind::FanStand, 16},
    {TrackPropKind::RamenShop, 18}, {TrackPropKind::FlagPole, 7},
});

void hold_off_props(KurvaneDriftGame& game) {
    RaceCar& car = game.race.player;
    if (car.z >= 4.5F) return;
    for (const TrackProp& prop : game.track.props) {
        const float radius = PROP_RADII[static_cast<size_t>(prop.kind)];
        const Vec2 offset = car.position() - Vec2{prop.x, prop.y};
        const float distance = length(offset);
        if (distance >= radius || distance == 0) continue;
        // What stands nearer to the road doesn't keep a car from coming back to it.
        const TrackSample& road = game.track.road[nearest_to(game.track, car).index];
        if (std::fabs(road.beside(prop.x, prop.y)) < std::fabs(road.beside(car.x, car.y))) continue;
        const Vec2 away = offset * (1 / distance);
        car.x = prop.x + away.x * radius;
        car.y = prop.y + away.y * radius;
        car.vx = away.x * 42;
        car.vy = away.y * 42;
        car.speed *= 0.74F;
        shake_screen(game.race, 0.14F);
    }
}

// --- Drifting ---

void raise_combo(Race& race) { race.combo = std::min(race.combo + 1, 5U); }

void clip_apex(Race& race, Synth& synth) {
    const float bonus = 250 * perks_of(race.player).drift_score;
    raise_combo(race);
    race.apex_cooldown = 2;
    race.drift_points += bonus;
    push_player_text(race, text::format("APEX CLIP +{}!", num::to_u32(bonus)), APEX_COLOUR);
    synth.push_tone(ToneWave::Triangle, 680, 1020, 0.09F, 0.09F);
}

void leave_skid_marks(KurvaneDriftGame& game, float t) {
    const RaceCar& car = game.race.player;
    game.race.skid_timer += t;
    if (game.race.skid_timer < 0.024F || car.z >= 4) return;
    game.race.skid_timer = 0;
    const Vec2 axle = car.point_ahead(-11);
    const Vec2 side = Vec2{-car.direction().y, car.direction().x} * 6;
    for (const Vec2 wheel : {axle + side, axle - side}) game.ground.stain(wheel.x, wheel.y, 172, 214);
}

void drift(KurvaneDriftGame& game, const NearestSample& at, Synth& synth, float t) {
    Race& race = game.race;
    const bool hugs_bend = std::fabs(at.lateral) > 26 && std::fabs(game.track.road[at.index].curvature) >= 0.028F;
    race.combo_time = 2;
    race.player.drift_charge +=
        t * (1 + 0.1F * part_level(game, UpgradePart::Coilovers)) * (hugs_bend ? 1.45F : 1);
    race.drift_points +=
        t * race.player.speed * 1.1F * perks_of(race.player).drift_score * (hugs_bend ? 1.6F : 1);
    if (hugs_bend && race.apex_cooldown <= 0) clip_apex(race, synth);
    leave_skid_marks(game, t);
}

void fire_mini_turbo(Race& race, Synth& synth) {
    const MiniTurbo* turbo = mini_turbo_of(race.player.drift_charge);
    race.player.drift_charge = 0;
    if (turbo == nullptr) return;
    race.player.turbo_time = std::fmax(race.player.turbo_time, turbo->time);
    shake_screen(race, 0.16F);
    push_player_text(race, text::format("{}-TURBO!", turbo->name), turbo->colour);
    synth.push_tone(ToneWave::Triangle, 340, 680, 0.14F, 0.1F);
}

void end_drift(Race& race, Synth& synth, float t) {
    fire_mini_turbo(race, synth);
    if (race.drift_points >= 25) {
        const uint32_t points = num::to_u32(race.drift_points) * race.combo;
        race.score += points;
        race.best_drift = std::max(race.best_drift, points);
        push_player_text(race, text::format("+{}", points), SCORE_COLOUR);
        raise_combo(race);
        race.combo_time = 2.2F;
        synth.push_tone(ToneWave::Triangle, 540, 810, 0.07F, 0.08F);
    }
    race.drift_points = 0;
    num::count_down(race.combo_time, t);
    if (race.combo_time <= 0) race.combo = 1;
}

} // namespace

void roll(RaceCar& car, float grip, float t) {
    const Vec2 wanted = car.direction() * car.speed;
    car.vx += eased(grip, t) * (wanted.x - car.vx);
    car.vy += eased(grip, t) * (wanted.y - car.vy);
    car.x += t * car.vx;
    car.y += t * car.vy;
}

bool hold_on_road(const RaceTrack& track, const NearestSample& at, RaceCar& car) {
    const TrackSample& road = track.road[at.index];
    const float edge = is_raised(road) ? RAIL : BARRIER;
    if (at.distance <= edge) return false;
    // Where a bridge begins, its rail stands far inside the verge: a car there is pushed in, not thrown.
    constexpr float PUSH = 7;
    const float held = std::fmax(edge, at.distance - PUSH);
    // Straight toward the sample: a car that slides along the edge isn't thrown back to it.
    const Vec2 middle = {road.x, road.y};
    const Vec2 place = middle + (car.position() - middle) * (held / at.distance);
    car.x = place.x;
    car.y = place.y;
    return true;
}

void whirl(RaceCar& car, float rate, float t) {
    car.drift_angle = wrap_angle(car.drift_angle + rate * t);
    num::count_down(car.spin_time, t);
}

void drive_player(KurvaneDriftGame& game, const Buttons& buttons, Synth& synth, float t) {
    if (buttons.pressed(&HeldButtons::x)) start_nitro(game, synth);
    RaceCar& car = game.race.player;
    if (car.spin_time > 0) return spin(game.track, car, t);

    const bool was_drifting = car.drifting;
    change_speed(game, buttons.held, t);
    steer(game, buttons.held, t);
    hold_off_water(game);
    car.x = num::clamp(car.x, -775.0F, 775.0F);
    car.y = num::clamp(car.y, -765.0F, 745.0F);
    const NearestSample at = nearest_to(game.track, car);
    scrape_edge(game, at, synth);
    hold_off_props(game);

    if (!car.drifting || at.distance > GRIPPY_ROAD) return end_drift(game.race, synth, t);
    if (!was_drifting) synth.push_noise_burst(NoiseFilter::BandPass, 2100, 1.4F, 0.07F, 0.16F);
    drift(game, at, synth, t);
}

} // namespace kurvane_drift
