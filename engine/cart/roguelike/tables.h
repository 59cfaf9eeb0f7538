// The heroes, upgrade cards and synergies of the survivor run, and the upgrades of the plain waves.
#pragma once

#include "engine/base/table.h"
#include "engine/cart/run_state.h"
#include "engine/figure/outfit.h"

#include <array>
#include <cstdint>
#include <string_view>

enum class HeroAbility : uint8_t { Roll, Charge, Blink, KegHop };

struct RogueHero {
    std::string_view name;
    std::string_view ability_name;
    uint32_t price; // coins
    uint32_t max_hearts;
    float move_speed; // units a second
    uint32_t damage;
    float fire_interval;
    float size;
    float ability_cooldown;
    std::array<RGB, 6> palette; // accent, shirt, stripe, legs, hair, skin
    HatKind hat;
    HairStyle hair;
    Garment garment;
    HeroAbility ability;
};

constexpr FigurePalette palette_of(const RogueHero& hero) {
    const auto& p = hero.palette;
    return {p[1], p[2], p[3], p[4], p[5]};
}
constexpr Outfit outfit_of(const RogueHero& hero) {
    return {hero.hair, hero.garment, hero.hat, hero.palette[0]};
}

inline constexpr std::array<RogueHero, 4> HEROES = {{
    {"VIRA", "ROLL", 0, 4, 5.4F, 1, 0.54F, 1.12F, 2.0F,
     {{{72, 184, 118}, {44, 118, 76}, {236, 202, 108}, {58, 52, 46}, {112, 68, 36}, {224, 178, 140}}},
     HatKind::scarf, HairStyle::braid, Garment::cape, HeroAbility::Roll},
    {"GORM", "CHARGE", 75, 6, 4.9F, 3, 0.56F, 1.28F, 2.4F,
     {{{224, 58, 52}, {164, 48, 48}, {226, 214, 188}, {62, 60, 72}, {42, 34, 30}, {212, 162, 124}}},
     HatKind::helmet, HairStyle::plain, Garment::armor, HeroAbility::Charge},
    {"SERA", "BLINK", 160, 3, 5.7F, 1, 0.60F, 1.16F, 2.5F,
     {{{112, 224, 255}, {98, 54, 158}, {132, 226, 252}, {56, 42, 92}, {234, 230, 218}, {228, 188, 158}}},
     HatKind::crown, HairStyle::long_hair, Garment::robe, HeroAbility::Blink},
    {"TARO", "KEG HOP", 280, 5, 4.6F, 2, 0.84F, 1.20F, 2.8F,
     {{{246, 152, 54}, {176, 98, 42}, {246, 212, 114}, {58, 50, 44}, {48, 36, 28}, {204, 152, 114}}},
     HatKind::turban, HairStyle::beard, Garment::apron, HeroAbility::KegHop},
}};
constexpr const RogueHero& hero_row(uint32_t hero) { return HEROES[hero % HEROES.size()]; }

struct RogueBuff {
    std::string_view name;
    RGB colour;
};
// What a supply crate may hold.
inline constexpr auto BUFFS = table_by_kind<Buff::Pulse, RogueBuff>({
    {Buff::Fury, {"FURY", {252, 134, 58}}},
    {Buff::Aegis, {"AEGIS", {246, 214, 84}}},
    {Buff::Haste, {"HASTE", {96, 232, 164}}},
    {Buff::Pulse, {"PULSE", {168, 138, 252}}},
});
// Null for none.
constexpr const RogueBuff* buff_row(Buff buff) {
    const auto kind = static_cast<size_t>(buff);
    return kind < BUFFS.size() ? &BUFFS[kind] : nullptr;
}

// Cards by their place in the table.
enum Card : uint8_t {
    FAN, HASTE, STRIDE, EDGE, PIERCE, REACH, MAGNET, SHIELD, RIME, CINDER, COIL, KEG, CRIT, BLOOD, DUAL, PRISM,
};

enum class Rarity : uint8_t { Common, Rare, Epic };

struct RogueCard {
    std::string_view name;
    std::string_view tag;
    std::string_view short_text;
    std::string_view long_text;
    uint32_t price; // coins; 0: in the pool from the start
    uint8_t heroes; // who may be offered it, one bit for each
    RGB colour;
    Rarity rarity;
};
// What the next camp level of a card costs, in coins.
constexpr uint32_t upgrade_price(const RogueCard& card, uint32_t level) {
    constexpr auto FIRST = table_by_kind<Rarity::Epic, uint32_t>(
        {{Rarity::Common, 14}, {Rarity::Rare, 20}, {Rarity::Epic, 28}});
    return FIRST[static_cast<size_t>(card.rarity)] + 12 * level;
}

inline constexpr std::array<RogueCard, CARD_COUNT> CARDS = {{
    {"FAN VOLLEY", "FAN", "+2 shots / arc", "+2 shots per volley", 0, 13, {238, 186, 72}, Rarity::Common},
    {"QUICK STRIKE", "HASTE", "Faster attacks", "Faster attack cadence", 0, 15, {96, 198, 232}, Rarity::Common},
    {"GALE STRIDE", "STRIDE", "+Spd & +1 HP", "+Speed & +1 Heart", 0, 15, {98, 206, 128}, Rarity::Common},
    {"TEMPERED EDGE", "EDGE", "+1 Dmg & knock", "+1 Dmg & knockback", 0, 15, {222, 122, 86}, Rarity::Common},
    {"BARBED SHAFT", "PIERCE", "+1 Bolt pierce", "+1 Projectile pierce", 0, 9, {230, 96, 86}, Rarity::Common},
    {"TITAN REACH", "REACH", "Wider big arc", "+Blade reach & sweep arc", 0, 2, {242, 142, 74}, Rarity::Common},
    {"COIN MAGNET", "MAGNET", "Pull + Luck", "Coin magnet + drop luck", 0, 15, {244, 210, 78}, Rarity::Common},
    {"AEGIS CHAKRAM", "SHIELD", "+1 Guard blade", "+1 Orbiting shield blade", 0, 15, {176, 134, 236}, Rarity::Rare},
    {"RIME BRAND", "RIME", "Chills foes", "Frost chills & slows foes", 0, 15, {112, 214, 248}, Rarity::Rare},
    {"CINDER BRAND", "CINDER", "Roaring burn", "Ignites intense fire burn", 0, 15, {248, 126, 52}, Rarity::Rare},
    {"ARC COIL", "COIL", "Chain lightning", "Forks jagged lightning", 30, 5, {122, 236, 255}, Rarity::Rare},
    {"POWDER KEG", "KEG", "Kills explode", "Slain foes detonate AoE", 35, 15, {246, 94, 58}, Rarity::Rare},
    {"EXECUTIONER", "CRIT", "3x Crit hits", "3x Critical strike chance", 0, 15, {252, 212, 64}, Rarity::Epic},
    {"BLOOD CHALICE", "BLOOD", "Kills heal HP", "Slain foes siphon Hearts", 50, 15, {228, 62, 88}, Rarity::Epic},
    {"TWIN BLADES", "DUAL", "Dual whirlwind", "Dual-wield double sweep!", 55, 2, {252, 114, 92}, Rarity::Epic},
    {"PRISM SPLIT", "PRISM", "Shards split", "Hits split into shards", 60, 13, {255, 168, 224}, Rarity::Epic},
}};

// What every camp level of a card adds to its effect.
constexpr float level_factor(const RogueRun& run, Card card) {
    return 1 + 0.14F * static_cast<float>(run.meta.card_levels[card]);
}

// Synergies by their bit in a run's `synergies`.
enum class Synergy : uint8_t { Shatterstorm, InfernoBrand, StormBlades, ReaperEdge, ThirdAttack };
inline constexpr uint32_t SYNERGY_COUNT = 5;

constexpr bool has_synergy(const RogueRun& run, Synergy synergy) {
    return run.synergies >> static_cast<uint32_t>(synergy) & 1;
}
constexpr std::string_view synergy_name(Synergy synergy, const RogueHero& hero) {
    constexpr auto NAMES = table_by_kind<Synergy::ThirdAttack, std::string_view>({
        {Synergy::Shatterstorm, "SHATTERSTORM"}, {Synergy::InfernoBrand, "INFERNO BRAND"},
        {Synergy::StormBlades, "STORM BLADES"}, {Synergy::ReaperEdge, "REAPER EDGE"},
        {Synergy::ThirdAttack, "PRISM BARRAGE"},
    });
    const bool melee = hero.ability == HeroAbility::Charge;
    return melee && synergy == Synergy::ThirdAttack ? "BLADE TEMPEST" : NAMES[static_cast<size_t>(synergy)];
}

// What the plain waves offer, in their base order.
inline constexpr std::array<UpgradeChoice, 5> UPGRADES = {{
    {"spread", "3-WAY SPREAD", "Fan bolt shot", "WEAPON", {242, 188, 68}},
    {"rapid", "RAPID VOLLEY", "-22% fire cd", "SPEED", {96, 198, 232}},
    {"pierce", "PIERCE BOLTS", "+1 pierce hit", "POWER", {232, 108, 76}},
    {"orbit", "ORBIT BLADE", "Spinning guard", "SHIELD", {176, 134, 232}},
    {"swift", "SWIFT BOOTS", "+15% spd +1HP", "SURVIVE", {98, 204, 126}},
}};
