// What the racing game offers: its cars, their upgrades, the stages of the career, skies and items. Colours are canvas
// pixels, prices are yen.
#pragma once

#include "engine/base/table.h"
#include "engine/kit/weather.h"
#include "engine/render/colour.h"
#include "engine/save/career.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <string_view>

// --- Cars and upgrades ---

enum class UpgradePart : uint8_t { Turbo, Coilovers, NitroInject, ItemRack, ChassisArmor };

struct UpgradeSpec {
    std::string_view name;
    std::string_view description;
    uint32_t colour = 0;
};

struct CarPerks {
    float drift_score = 1; // factors
    float nitro_time = 1;
    float can_fill = 1;
    float ram_freeze = 0.055F; // seconds in which the world stands still after a takedown
    bool holds_off_road = false;
    bool is_heavy = false; // takes rivals down also with a turbo
    bool is_lucky = false; // with items
    bool starts_armed = false; // with full nitro and a shield
};

struct CarSpec {
    std::string_view driver;
    std::string_view name;
    std::string_view car_class;
    std::string_view perk;
    uint32_t price = 0;
    uint32_t colour = 0; // of the body
    // 0 to 100. Speed and drift count in a race, the others are only shown.
    uint8_t speed = 0;
    uint8_t drift = 0;
    uint8_t nitro = 0;
    uint8_t armour = 0;
    std::array<uint8_t, 5> caps{}; // the highest level of each part
    CarPerks perks;
};

// --- Stages ---

using SkyPreset = TimeOfDay;

struct StageSpec {
    std::string_view name;
    std::string_view short_name;
    uint32_t price = 0;
    float rival_skill = 0;     // added to the rivals' pace
    uint8_t scenery_style = 0; // 0 to 3: landmarks and colours of the ground
    SkyPreset sky = SkyPreset::night;
    bool is_sprint = false; // an open course in place of a circuit of three laps
    bool needs_win = false; // the stage before opens it only when won; else second place is enough
    bool has_bay = false;
    bool has_river = false;
};

// --- Items ---

enum class RaceItem : uint8_t { None, Rocket, OilMine, EmpRing, Shield, Star };

struct RaceItemSpec {
    std::string_view name;
    uint32_t colour = 0;
};

namespace kurvane_drift {

// A canvas pixel from 0xRRGGBB.
constexpr uint32_t hex(uint32_t rrggbb) { return colour::swap_red_blue(rrggbb) | colour::OPAQUE; }
inline constexpr uint32_t WHITE = hex(0xFFFFFF);

inline constexpr std::array<CarSpec, 6> CAR_TABLE = {{
    {"HARU", "PANDA COUPE '86", "DRIFT COUPE", "APEX MASTER",
     0, colour::pixel(242, 242, 248), 70, 84, 72, 66, {3, 5, 3, 3, 3}, {.drift_score = 1.25F}},
    {"GORO", "KURVANE PICKUP '88", "PICKUP TRUCK", "IRON BULLBAR",
     420, colour::pixel(246, 146, 54), 74, 70, 80, 95, {3, 3, 4, 4, 5},
     {.ram_freeze = 0.07F, .holds_off_road = true, .is_heavy = true}},
    {"SUMI", "MIDNIGHT ROTARY", "ROTARY COUPE", "ROTARY SURGE",
     850, colour::pixel(236, 62, 68), 83, 80, 90, 60, {4, 4, 5, 3, 2}, {.nitro_time = 1.25F}},
    {"SORA", "THUNDER AWD '89", "AWD LEGEND", "TORQUE SPLIT",
     1350, colour::pixel(54, 212, 248), 86, 76, 82, 88, {5, 4, 4, 3, 4},
     {.holds_off_road = true, .is_heavy = true}},
    {"HANA", "SAKURA KEI-VAN", "RALLY KEI-VAN", "LUCKY DRIFT",
     1850, colour::pixel(255, 134, 186), 78, 96, 84, 72, {3, 5, 4, 5, 3}, {.can_fill = 1.25F, .is_lucky = true}},
    {"RYO", "OBSIDIAN TEMPEST GT", "SUPERCAR", "KURVANE KING",
     2900, colour::pixel(255, 206, 76), 96, 90, 94, 84, {5, 5, 5, 5, 4}, {.starts_armed = true}},
}};

inline constexpr auto UPGRADES = table_by_kind<UpgradePart::ChassisArmor, UpgradeSpec>({
    {UpgradePart::Turbo, {"TWIN TURBO", "+7% Top Speed & Accel per Lv", colour::pixel(255, 108, 78)}},
    {UpgradePart::Coilovers, {"COILOVERS", "Sharper Drift & Faster Mini-Turbo", colour::pixel(255, 206, 76)}},
    {UpgradePart::NitroInject, {"NITRO INJECT", "+12% Nitro Power & Pickup Fill", colour::pixel(68, 236, 255)}},
    {UpgradePart::ItemRack, {"ITEM RACK", "+15% Shield/Star & Faster Rockets", colour::pixel(248, 118, 214)}},
    {UpgradePart::ChassisArmor, {"CHASSIS ARMOR", "Less Spinout Stun & Heavy Ram", colour::pixel(98, 244, 168)}},
});

// From each level to the next.
inline constexpr std::array<uint32_t, 5> UPGRADE_PRICES = {120, 240, 420, 680, 1000};

inline constexpr std::array<StageSpec, 6> STAGE_TABLE = {{
    {"HARBOR NEON KURVANE", "HARBOR NEON",
     0, 0, 0, SkyPreset::night, false, false, true, true},
    {"SAKURA SHRINE PASS", "SAKURA PASS",
     450, 0.03F, 1, SkyPreset::sunset, true, false, false, true},
    {"BAYSHORE EXPRESSWAY", "BAYSHORE EXP",
     800, 0.06F, 2, SkyPreset::day, false, false, true, true},
    {"SHIBUYA RAIN LOOP", "SHIBUYA RAIN",
     1200, 0.09F, 3, SkyPreset::night, false, false, false, false},
    {"HAKONE SUMMIT RUN", "HAKONE RUN",
     1700, 0.12F, 1, SkyPreset::sunset, true, true, false, true},
    {"MIDNIGHT EMPEROR GP", "EMPEROR GP",
     2300, 0.15F, 3, SkyPreset::night, false, true, true, true},
}};
inline constexpr uint32_t LAST_STAGE = STAGE_TABLE.size() - 1;

inline constexpr auto SKY_NAMES = table_by_kind<SkyPreset::day, std::string_view>({
    {SkyPreset::night, "Midnight Neon Rain"},
    {SkyPreset::sunset, "Golden Kurvane Sunset"},
    {SkyPreset::day, "Coastal Daylight"},
});

inline constexpr auto ITEMS = table_by_kind<RaceItem::Star, RaceItemSpec>({
    {RaceItem::None, {"EMPTY", colour::pixel(130, 142, 168)}},
    {RaceItem::Rocket, {"ROCKET", colour::pixel(255, 86, 78)}},
    {RaceItem::OilMine, {"OIL MINE", colour::pixel(255, 198, 72)}},
    {RaceItem::EmpRing, {"EMP RING", colour::pixel(76, 238, 255)}},
    {RaceItem::Shield, {"SHIELD", colour::pixel(96, 248, 178)}},
    {RaceItem::Star, {"STAR!", colour::pixel(255, 134, 244)}},
});

constexpr std::string_view course_kind(const StageSpec& stage) { return stage.is_sprint ? "SPRINT" : "CIRCUIT"; }

// What the part is worth in a race: its level, as far as the car allows.
constexpr uint32_t upgrade_level(const RaceCareer& career, uint32_t car, UpgradePart part) {
    const auto index = static_cast<size_t>(part);
    return std::min(career.car_upgrades[car][index], CAR_TABLE[car].caps[index]);
}

} // namespace kurvane_drift
