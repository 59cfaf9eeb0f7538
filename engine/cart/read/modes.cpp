// What kind of game a cart is.
#include "engine/cart/read/blocks.h"
#include "engine/cart/read/entities.h"

namespace cart {

namespace {

constexpr Words<CartMode> MODES[] = {
    {CartMode::boat, "boat canal courier boat_delivery"},
    {CartMode::heist, "heist stealth stealth_heist"},
    {CartMode::cricket, "querlin cricket querlin_cricket"},
};

constexpr Words<WaveMode> WAVE_MODES[] = {
    {WaveMode::arcade, "arcade modifiers"},
    {WaveMode::survivor, "vampire survivor upgrades"},
};

// Without these the mode would never end.
bool has_needs_of_mode(const CartRecord& record) {
    const auto has = [&](EntityRole role) { return has_role(record.entities, role); };
    switch (record.mode) {
    case CartMode::plain: break;
    case CartMode::boat: return has(EntityRole::npc) && has_water(record);
    case CartMode::heist: return has(EntityRole::pickup) && (has(EntityRole::foe) || has(EntityRole::goal));
    case CartMode::cricket: return has(EntityRole::ball);
    }
    return true;
}

// The mode and the waves; a battle has neither. A level takes them over from its cart if it names none itself, and has
// what they need.
void read_game(CartReader& reader) {
    CartRecord& record = reader.record;
    if (record.tactics) return;
    record.mode = read_word(reader.inherited("mode"), MODES, CartMode::plain);
    record.wave_mode = read_word(reader.inherited("wave_mode"), WAVE_MODES, WaveMode::none);
    if (reader.place != CartPlace::Level) return;

    const CartMode own_mode = read_word(json::get(reader.json, "mode"), MODES, CartMode::plain);
    const WaveMode own_waves = read_word(json::get(reader.json, "wave_mode"), WAVE_MODES, WaveMode::none);
    const bool names_game = own_mode != CartMode::plain || own_waves != WaveMode::none;
    if (names_game || !has_needs_of_mode(record)) record.mode = own_mode;
    if (names_game || !has_role(record.entities, EntityRole::foe)) record.wave_mode = own_waves;
}

bool is_score_run(const CartRecord& record) {
    if (record.mode == CartMode::boat) return false;
    return record.endless || record.wave_mode != WaveMode::none || record.mode == CartMode::heist ||
           record.mode == CartMode::cricket || record.goal_kind == GoalKind::survive ||
           record.goal_kind == GoalKind::score || record.goal_kind == GoalKind::defeat;
}

} // namespace

void read_modes(CartReader& reader) {
    CartRecord& record = reader.record;
    const std::optional<bool> endless_goal = lenient_bool(json::get(json::get(reader.json, "goal"), "endless"));
    record.endless = endless_goal ? *endless_goal : is_true(json::get(reader.json, "endless"));
    record.custom = is_one_of(keyword(reader.inherited("script_mode")), "custom");
    read_game(reader);
    record.wave_size = lenient_int<uint32_t>(reader.inherited("wave_size"), 5, 2, 24);
    record.auto_fire = lenient_bool(reader.inherited("auto_fire")).value_or(record.wave_mode == WaveMode::survivor);

    // A battle has its board in place of the island.
    const std::string_view biome = text::trim(json::get(reader.json, "custom_biome").text());
    if (!biome.empty() && !record.tactics) record.custom_biome = text::lower(biome);
}

void read_high_score(CartReader& reader) {
    CartRecord& record = reader.record;
    record.high_score = lenient_bool(reader.inherited("high_score")).value_or(is_score_run(record));
}

} // namespace cart
