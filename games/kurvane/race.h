// A race: the cars, what they throw at each other, and what the player has gathered. It lives from one start to the
// next, and the results are read from it.
//
// Speeds are world units per second, times are seconds.
#pragma once

#include "engine/base/vec.h"
#include "engine/game/buttons.h"
#include "engine/stack_engine/draw.h"
#include "games/kurvane/tables.h"
#include "games/kurvane/track.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct KurvaneDriftGame;
struct Synth;

struct RaceCar {
    uint32_t car = 0; // in the car table

    // --- Movement ---
    float x = 0;
    float y = 0;
    float z = 0; // eased toward the road's height
    float vx = 0;
    float vy = 0;
    float heading = 0;     // radians, from 0 to a full turn
    float drift_angle = 0; // of the body against the heading; only drawn
    float speed = 0;
    bool drifting = false; // shown as brake lights

    // --- The way along the road ---
    uint32_t sample = 0; // the nearest one
    uint32_t lap = 1;
    float progress = 0;      // samples travelled
    uint8_t checkpoints = 0; // passed in this lap, one bit for each of the three

    // --- Time left ---
    float turbo_time = 0; // of a mini-turbo or a boost pad
    float nitro_time = 0;
    float shield_time = 0;
    float star_time = 0;
    float spin_time = 0;    // out of control
    float pad_cooldown = 0; // before a boost pad works again

    float drift_charge = 0; // the player's next mini-turbo

    // --- Rivals ---
    float lane = 0; // sideways from the middle of the road
    float pace = 1;
    float item_timer = 0; // until the next attack

    Vec2 position() const { return {x, y}; }
    Vec2 direction() const { return {std::cos(heading), std::sin(heading)}; }
    Vec2 point_ahead(float distance) const { return position() + direction() * distance; }
};

struct Rocket {
    std::optional<uint32_t> target; // a rival; those of the rivals always follow the player
    float x = 0;
    float y = 0;
    float vx = 0;
    float vy = 0;
    float life = 0;
    bool by_player = false;
};

struct OilMine {
    float x = 0;
    float y = 0;
    float life = 0;
    bool by_player = false;
};

struct EmpRing {
    float x = 0;
    float y = 0;
    float radius = 0;
    float max_radius = 0;
    float life = 0;
};

// A short text that rises over the road.
struct FloatingText {
    static constexpr int TOP = 28; // rows of the screen: it shows between the instruments
    static constexpr int BOTTOM = 242;

    std::string text;
    float x = 0;
    float y = 0;
    float rise = 0; // pixels
    uint32_t colour = 0;
    float life = 0;
};

// The rival at whom a rocket in hand is aimed.
struct LockOn {
    std::optional<uint32_t> target;
    float lock_time = 0; // how long it has been the same one
    bool locked = false;
};

// Shows for a moment at whom a rocket was fired.
struct LockMarker {
    uint32_t target = 0;
    float time = 0; // left; 0: not shown
};

struct StandingRow {
    std::string_view driver;
    uint32_t place = 1;
    float time = 0;
    float gap = 0; // behind the first row
    bool is_player = false;
};

struct Race {
    RaceCar player;
    std::array<RaceCar, 3> rivals;

    // --- On and over the road, oldest first ---
    std::vector<Rocket> rockets;
    std::vector<OilMine> oil_mines;
    std::vector<EmpRing> emp_rings;
    std::vector<StackParticle> sparks;
    std::vector<StackEffect> smoke;
    std::vector<FloatingText> floating_texts;

    // --- The player's item ---
    RaceItem held_item = RaceItem::None;
    float roulette = 0; // left before it shows the next item
    LockOn lock;
    LockMarker lock_marker;

    // --- Nitro and drifting ---
    float nitro_bar = 0.25F; // 0 to 1
    float drift_points = 0;  // of the present drift
    uint32_t combo = 1;      // 1 to 5
    float combo_time = 0;
    float apex_cooldown = 0;

    // --- Gathered since the start ---
    uint32_t score = 0;
    uint32_t run_coins = 0; // yen
    uint32_t cans = 0;
    uint32_t takedowns = 0;
    uint32_t rams = 0;
    uint32_t best_drift = 0;
    uint32_t top_kmh = 0;

    // --- Clocks ---
    float race_clock = 0;
    float lap_start = 0; // of race_clock
    float best_lap = 0;  // 0: none yet
    float skid_timer = 0;
    float smoke_timer = 0;

    // --- Effects on the screen: time left ---
    float flash = 0;
    float shake = 0;
    float freeze = 0; // the race stands still
    float slowmo = 0;
    float rocket_warning = 0;
    float edge_warning = 0; // before the next one
    std::optional<Buttons> frozen_buttons; // of the last frozen step, and of the last one before the freeze

    // --- The result, from the finish on ---
    uint32_t position = 1;
    uint32_t place_yen = 0;
    uint32_t drift_yen = 0;
    uint32_t earned = 0; // all yen of this race
    bool won = false;
    bool advanced = false; // the stage counts as cleared
    bool new_record = false;
    bool new_best_time = false;
    bool next_stage_unlocked = false;
    std::vector<StandingRow> standings;
    float result_time = 0; // since the finish
};

namespace kurvane_drift {

// What a drift has charged when it ends.
struct MiniTurbo {
    float charge = 0; // at least
    std::string_view name;
    float time = 0;
    uint32_t colour = 0;
};
inline constexpr std::array<MiniTurbo, 3> MINI_TURBOS = {{
    {2.7F, "ULTRA", 1.45F, colour::pixel(255, 114, 244)},
    {1.65F, "SUPER", 1.05F, colour::pixel(255, 178, 72)},
    {0.75F, "MINI", 0.68F, colour::pixel(84, 238, 255)},
}};

inline constexpr float NITRO_NEEDED = 0.28F; // of the bar
inline constexpr float LOCK_TIME = 0.24F;    // until an aimed rocket is locked
constexpr uint32_t kmh_of(float speed) { return num::to_u32(speed * 1.18F); }

// nullptr for too little.
constexpr const MiniTurbo* mini_turbo_of(float charge) {
    for (const MiniTurbo& turbo : MINI_TURBOS) {
        if (charge >= turbo.charge) return &turbo;
    }
    return nullptr;
}

// 1 to 4, by the progress of the moment; Race::position holds from the finish on (laps.cpp).
uint32_t current_position(const Race& race);

// --- The steps of a frame, in the order in which KurvaneDriftGame::step_race takes them. `t` is the race's own time
// step, which is shorter in slow motion. ---

// Roulette, lock-on, and the item that Y uses (items.cpp).
void update_items(KurvaneDriftGame& game, const Buttons& buttons, Synth& synth, float t);
// Nitro, driving, drifting and what holds the player on the road (driving.cpp).
void drive_player(KurvaneDriftGame& game, const Buttons& buttons, Synth& synth, float t);
// Boost pads, cans, boxes and coins; also counts their timers down (pickups.cpp).
void collect_pickups(KurvaneDriftGame& game, Synth& synth, float t);
// Rockets, oil and EMP rings (items.cpp).
void step_projectiles(KurvaneDriftGame& game, Synth& synth, float t);
// Exhaust and tyre smoke of the player (effects.cpp).
void emit_smoke(KurvaneDriftGame& game, float t);
// Moves a car's sample, checkpoints, lap and progress on. True when that ends a lap, or a sprint (laps.cpp).
bool advance_lap_progress(const RaceTrack& track, RaceCar& car);
// After the player's lap. True when it was the last: then the rewards are paid and the results are shown (laps.cpp).
bool finish_lap(KurvaneDriftGame& game, Synth& synth);
// The rivals drive, attack and bump into the player and each other (rivals.cpp).
void step_rivals(KurvaneDriftGame& game, Synth& synth, float t);
// Sparks, smoke and floating texts (effects.cpp).
void age_race_effects(Race& race, float t);

// --- What several steps do ---

inline const CarPerks& perks_of(const RaceCar& car) { return CAR_TABLE[car.car].perks; }
inline bool is_near(const RaceCar& car, float x, float y, float radius) {
    return length(car.position() - Vec2{x, y}) <= radius;
}
// Whether it may take a boost pad that it is on.
inline bool takes_boost_pad(const RaceTrack& track, const RaceCar& car, float radius) {
    const auto reached = [&](const BoostPad& pad) { return is_near(car, pad.x, pad.y, radius); };
    return car.pad_cooldown <= 0 && std::ranges::any_of(track.boost_pads, reached);
}
inline NearestSample nearest_to(const RaceTrack& track, const RaceCar& car) {
    return nearest_sample(track, car.x, car.y, car.sample);
}
// A smaller shock doesn't end a greater one.
inline void shake_screen(Race& race, float time) { race.shake = std::fmax(race.shake, time); }
// The player's level of a part, as far as the car allows (race.cpp).
float part_level(const KurvaneDriftGame& game, UpgradePart part);

// Brings the velocity closer to the car's speed along its heading, and moves the car (driving.cpp).
void roll(RaceCar& car, float grip, float t);
// Puts a car that is beyond the barrier, or the rail of a raised road, back to it; true when it was. `at` is its place
// on the road (driving.cpp).
bool hold_on_road(const RaceTrack& track, const NearestSample& at, RaceCar& car);
// A moment out of control. The car stays within one turn, or it would whirl back through all of them afterwards
// (driving.cpp).
void whirl(RaceCar& car, float rate, float t);

// From an item box (items.cpp).
void start_roulette(Race& race, Synth& synth);
// Throws a rival off its line, away from a point (items.cpp).
void knock_back_rival(const RaceTrack& track, RaceCar& rival, float x, float y, float stun);
// Score and yen are for each of them (items.cpp).
void reward_takedowns(Race& race, uint32_t count, uint32_t score, uint32_t yen);
// A ring of sparks in two colours (effects.cpp).
void spawn_sparks(KurvaneDriftGame& game, float x, float y, uint32_t colour_a, uint32_t colour_b, uint32_t count);
void push_floating_text(Race& race, std::string text, float x, float y, uint32_t colour); // effects.cpp
// Over the player (effects.cpp).
void push_player_text(Race& race, std::string text, uint32_t colour);
// What a hit was worth: over the rival, or over the player when the rival is out of sight (effects.cpp).
void push_hit_text(KurvaneDriftGame& game, const RaceCar& rival, std::string text, uint32_t colour);

} // namespace kurvane_drift
