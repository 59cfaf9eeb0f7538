// What the arcade modes remember between frames: canal courier, rooms and lanterns, street cricket.
#pragma once

#include "engine/cart/actor.h"
#include "engine/record/record.h"

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

inline constexpr uint8_t NO_PARCEL = 255;

struct CourierState {
    bool boat_on_foot = false; // the player walks, the boat lies moored
    bool fragile_warning_armed = true;
    uint8_t parcel_kind = NO_PARCEL;
    std::optional<uint32_t> delivery_target; // actor index of the recipient
    uint32_t delivery_chapter = 0;
    uint32_t deliveries_made = 0;
    float boat_heading = 0;
    float boat_speed = 0;
    Vec2 boat{};
    Vec2 depot{};
    float slipstream_cooldown = 0;
    float oar_boost_time = 0;
    float oar_cooldown = 0;
};

struct InteriorState {
    bool inside_room = false;
    uint32_t current_room = 0; // index in the stage record's interiors
    float door_cooldown = 0;
    Vec2 outside_return{};

    // Put aside while the player is inside
    std::vector<Actor> outside_actors;
    std::optional<CartRecord> outside_record;
    std::vector<float> outside_rule_timers;

    // By room
    std::vector<std::vector<uint32_t>> room_removed_lists; // who and what was gone when the player left
    std::vector<std::vector<float>> room_rule_timers;

    uint32_t haul = 0; // of the heist, in the frame before

    // Heist lanterns, by prop index
    bool in_torchlight = false;
    std::vector<uint32_t> courtyard_snuffed;
    std::vector<std::vector<uint32_t>> room_snuffed_lists;
};

struct Fielder {
    Vec2 at{};
    Vec2 home{};
    WalkAnim walk;
    FigurePalette colours;
    bool has_ball = false;
};

enum class CricketState : uint8_t {
    Waiting, Delivery, InPlay,                      // the player bats
    ChooseSpot, PowerMeter, Bowled, RivalStroke,    // the player bowls
};

struct CricketMatch {
    std::vector<Fielder> fielders;
    std::string last_shot;

    // Score
    uint32_t batter = 0;
    std::array<uint32_t, 5> batter_runs{};
    std::array<uint8_t, 5> out{};
    uint32_t runs = 0;
    uint32_t rival_runs = 0;
    uint32_t wickets = 0;
    uint32_t rival_wickets = 0;
    uint32_t balls = 0; // of this innings
    uint32_t balls_allowed = 18;
    uint32_t windows_broken = 0;
    bool batting = true;

    // The ball in play
    CricketState state = CricketState::Waiting;
    uint8_t delivery = 1;
    float ball_speed = 5.4F;
    float aim = 0;
    bool lofted = false;
    bool missed = false; // swung at it in vain; there is no second try
    bool running = false;
    uint8_t run_end = 0;
    float run_progress = 0;
    uint32_t runs_this_ball = 0;
    bool throwing = false;
    float throw_progress = 0;
    Vec2 throw_from{};

    // The pitch
    Vec2 crease{};
    Vec2 bowl{0, -4.6F};

    // Bowling
    Vec2 pitch{0, 1.5F};
    float meter = 0;
    float meter_dir = 1;
    float bowl_quality = 1;
    float run_up = 0;
    float rival_swing_time = 0; // of the rival batter's stroke

    // Clocks
    float innings_timer = 0;
    float window_shout_timer = 3.8F;
    float crowd_shout_timer = 2.2F;
};
