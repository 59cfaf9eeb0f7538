#include "games/kurvane/race.h"

#include "engine/base/text.h"
#include "engine/game/freeze.h"
#include "engine/render/math.h"
#include "engine/synth/synth.h"
#include "games/kurvane/game.h"

#include <algorithm>
#include <array>
#include <cmath>

using namespace kurvane_drift;

namespace {

// --- The grid ---

constexpr uint32_t PLAYER_SAMPLE = 8;
constexpr float PLAYER_LANE = 11;

struct GridPlace {
    uint32_t sample = 0;
    float lane = 0;
    float pace = 0;
    float item_timer = 0;
};
constexpr std::array<GridPlace, 3> RIVAL_PLACES = {{
    {13, -12, 1.02F, 5.5F},
    {19, 12, 0.96F, 8},
    {25, -10, 0.91F, 10.5F},
}};

RaceCar car_on_grid(const RaceTrack& track, uint32_t car, uint32_t sample, float lateral) {
    const TrackSample& road = track.road[sample];
    const Vec2 place = Vec2{road.x, road.y} + road.normal * lateral;
    RaceCar result;
    result.car = car;
    result.x = place.x;
    result.y = place.y;
    result.z = road.z;
    result.heading = positive_angle(std::atan2(road.dir.y, road.dir.x));
    result.sample = sample;
    result.progress = static_cast<float>(sample);
    return result;
}

void place_player(KurvaneDriftGame& game) {
    RaceCar& player = game.race.player;
    player = car_on_grid(game.track, game.selected_car(), PLAYER_SAMPLE, PLAYER_LANE);
    player.item_timer = 7;
    if (!perks_of(player).starts_armed) return;
    game.race.nitro_bar = 1;
    player.shield_time = 7;
}

// The first three of the other cars; on the last stage the last three.
void place_rivals(KurvaneDriftGame& game) {
    const bool from_last = game.stage == LAST_STAGE;
    uint32_t number = 0;
    for (size_t i = 0; i < RIVAL_PLACES.size(); ++number) {
        const uint32_t car = from_last ? static_cast<uint32_t>(CAR_TABLE.size()) - 1 - number : number;
        if (car == game.race.player.car) continue;
        const GridPlace& place = RIVAL_PLACES[i];
        RaceCar& rival = game.race.rivals[i];
        rival = car_on_grid(game.track, car, place.sample, place.lane);
        rival.lane = place.lane;
        rival.pace = game.stage_spec().rival_skill + place.pace;
        rival.item_timer = place.item_timer;
        ++i;
    }
}

void restore_pickups(RaceTrack& track) {
    for (auto* pickups : {&track.nitro_cans, &track.item_boxes, &track.coins}) {
        for (TrackPickup& pickup : *pickups) pickup.timer = 0;
    }
}

// --- The camera ---

float wanted_yaw(const KurvaneDriftGame& game) {
    constexpr float ISOMETRIC_YAW = -0.68F;
    return game.camera_mode == CameraMode::Isometric ? ISOMETRIC_YAW : -math::PI / 2 - game.race.player.heading;
}

void put_camera_on_player(KurvaneDriftGame& game) {
    game.camera.move_toward(game.race.player.position(), 1);
    game.camera.turn_toward(wanted_yaw(game), 1);
    game.camera.offset_x = 0;
    game.camera.offset_y = 0;
}

struct Shaking {
    float strength = 0;
    float largest = 0;
    float x_rate = 0;
    float y_rate = 0;
};
constexpr Shaking RACING_SHAKE = {14.5F, 4.6F, 67, 83};
constexpr Shaking FROZEN_SHAKE = {16, 4.8F, 95, 113};

void shake_camera(KurvaneDriftGame& game, const Shaking& shaking) {
    const float size = std::fmin(game.race.shake * shaking.strength, shaking.largest);
    game.camera.offset_x = size * std::sin(game.clock * shaking.x_rate);
    game.camera.offset_y = size * std::cos(game.clock * shaking.y_rate);
}

void follow_player(KurvaneDriftGame& game, float t) {
    const float ahead = game.camera_mode == CameraMode::Isometric ? 14 : 28;
    game.camera.move_toward(game.race.player.point_ahead(ahead), eased(7.5F, t));
    game.camera.turn_toward(wanted_yaw(game), eased(5, t));
    shake_camera(game, RACING_SHAKE);
}

// --- Steps ---

void count_timers_down(Race& race, float dt, float t) {
    RaceCar& player = race.player;
    for (float* timer : {&race.apex_cooldown, &race.rocket_warning, &race.edge_warning, &race.lock_marker.time,
                         &player.pad_cooldown, &player.turbo_time, &player.nitro_time, &player.shield_time,
                         &player.star_time}) {
        num::count_down(*timer, t);
    }
    num::count_down(race.shake, dt);
}

void change_view(KurvaneDriftGame& game, const Buttons& buttons, Synth& synth) {
    if (buttons.pressed(&HeldButtons::l1)) {
        game.switch_camera();
        game.show_toast(game.camera_mode == CameraMode::Chase ? "CAM: 360 CHASE" : "CAM: ISOMETRIC", 1.4F);
        synth.push_tone(ToneWave::Sine, 480, 720, 0.06F, 0.07F);
    }
    if (buttons.pressed(&HeldButtons::r1)) {
        game.change_sky(1);
        game.show_toast(std::string(SKY_NAMES[static_cast<size_t>(game.sky)]), 1.5F);
        synth.push_tone(ToneWave::Triangle, 520, 780, 0.07F, 0.08F);
    }
}

} // namespace

float kurvane_drift::part_level(const KurvaneDriftGame& game, UpgradePart part) {
    return static_cast<float>(game.upgrade_level(part));
}

void KurvaneDriftGame::load_track(uint32_t new_stage) {
    stage = std::min(new_stage, LAST_STAGE);
    track = build_track(stage);
    paint_ground(ground, track);
}

void KurvaneDriftGame::start_stage() {
    if (track.road.empty() || track.stage != stage) load_track(stage);
    if (sky != stage_spec().sky) {
        sky = stage_spec().sky;
        prepare_sprite_bakes();
    }
    ground.display = ground.paint; // without the marks of the last race
    race = {};
    place_player(*this);
    place_rivals(*this);
    restore_pickups(track);
    show_toast(text::format("STAGE {} · {} ({})", stage + 1, stage_spec().name, course_kind(stage_spec())), 1.9F);
    put_camera_on_player(*this);
    screen = RaceScreen::Racing;
}

void KurvaneDriftGame::step_race(const Buttons& given, Synth& synth, float dt) {
    num::count_down(race.flash, dt);
    const Buttons buttons = through_freeze(race.frozen_buttons, given);
    if (race.freeze > 0) {
        race.frozen_buttons = buttons;
        num::count_down(race.freeze, dt);
        shake_camera(*this, FROZEN_SHAKE);
        return;
    }
    race.frozen_buttons.reset();
    const float t = race.slowmo > 0 ? dt * 0.42F : dt;
    num::count_down(race.slowmo, dt);
    race.race_clock += t;
    count_timers_down(race, dt, t);
    if (buttons.pressed(&HeldButtons::select)) {
        screen = RaceScreen::PitWall;
        pit_row = 0;
        click(synth);
        return;
    }
    change_view(*this, buttons, synth);

    update_items(*this, buttons, synth, t);
    drive_player(*this, buttons, synth, t);
    collect_pickups(*this, synth, t);
    step_projectiles(*this, synth, t);
    emit_smoke(*this, t);
    const bool lap_complete = advance_lap_progress(track, race.player);
    race.player.z += eased(13, t) * (track.road[race.player.sample].z - race.player.z);
    if (lap_complete && finish_lap(*this, synth)) return;
    step_rivals(*this, synth, t);
    age_race_effects(race, t);
    follow_player(*this, t);
}
