// The state of the modes with waves: the waves themselves, and the survivor run with its hero, cards and effects.
#pragma once

#include "engine/base/vec.h"
#include "engine/render/colour.h"
#include "engine/save/rogue_meta.h"

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct UpgradeChoice {
    std::string_view id;
    std::string_view title;
    std::string_view blurb;
    std::string_view category;
    RGB colour;
};

struct WaveState {
    uint32_t spawns_left = 0;
    float spawn_timer = 0;
    float clear_timer = 0; // since the wave was cleared
    uint32_t wave_points = 0; // percent of its points that a foe gives; stays 100
    float enemy_speed_scale = 1;
    float orbit_angle = 0; // of the first orbiting blade
    bool boss_spawned = false;
    bool boss_enraged = false;
    float boss_timer = 0;
    float banner_time = 0;
    float chooser_time = 0; // since the cards or upgrades are shown

    // Upgrades, which only the plain waves have
    std::vector<UpgradeChoice> upgrade_choices;
    uint32_t upgrade_cursor = 0;
    uint8_t spread_level = 0;
    uint8_t rapid_level = 0;
    uint8_t pierce_level = 0;
    uint8_t orbit_blades = 0;
    uint8_t swift_level = 0;
};

struct CoinPickup {
    Vec2 at{};
    float height = 0.4F;
    Vec2 velocity{};
    float rise = 0;
    float life = 0;
    uint32_t value = 1;
};

struct Ring {
    Vec2 at{};
    float radius = 0;
    float life = 0;
    float duration = 0;
    RGB colour;
};

struct Arc {
    float x0 = 0, z0 = 0, x1 = 0, z1 = 0;
    uint32_t colour = 0xFFFFFFFF;
    float life = 0.28F;
};

struct Sweep {
    Vec2 at{};
    float angle = 0;
    float reach = 0;
    float half_arc = 0;
    float life = 0;
    float duration = 0;
    bool back = false;
    bool full = false;
};

struct Keg {
    Vec2 at{};
    float fuse = 0.58F;
};

// What supply crates carry.
enum class Buff : uint8_t { Fury = 0, Aegis = 1, Haste = 2, Pulse = 3, None = 255 };

inline constexpr uint8_t CARD_STACK_LIMIT = 9;

struct RogueRun {
    RogueMeta meta;
    bool unsaved = false; // the card lacks some of `meta`: the end of a wave or of the game writes it

    // Hero and cards
    uint32_t hero = 0;
    std::array<uint8_t, CARD_COUNT> card_stacks{};
    uint8_t synergies = 0; // completed and announced, one bit for each
    std::vector<uint32_t> card_offer;
    uint32_t offer_cursor = 0;

    // Attack and ability
    uint32_t attack_count = 0;
    float ability_time = 0;
    float ability_duration = 0.34F;
    float ability_cooldown_left = 0;
    Vec2 ability_dir{0, -1};
    float swing_time = 0;
    float swing_duration = 0.4F;
    float attack_angle = 0;
    bool swing_side = false;

    // Supplies
    Buff buff = Buff::None;
    float buff_time = 0;
    Buff crate_kind = Buff::None;
    Vec2 crate{};
    float crate_height = 0;
    float crate_progress = 0;
    float crate_life = 0;
    float drop_timer = 0;
    float pulse_timer = 0;

    // Counters of the run
    uint32_t run_coins = 0;
    uint32_t blood_count = 0;
    uint32_t elites_left = 0;
    bool new_flame = false;
    bool true_ending_reached = false;

    // Shown on the field
    std::vector<CoinPickup> pickups;
    std::vector<Arc> arcs;
    std::vector<Sweep> sweeps;
    std::vector<Ring> rings;
    std::vector<Keg> kegs;

    // Screens
    uint8_t camp_screen = 0; // 0 heroes, 1 cards
    uint32_t camp_cursor = 0;
    uint8_t over_choice = 0; // 0 retry, 1 camp
    bool build_menu = false;
    uint32_t build_cursor = 0;
    std::optional<std::string> message_before_asking; // whether the run shall end
};
