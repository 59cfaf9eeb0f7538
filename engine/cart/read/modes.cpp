// What kind of game a cart is, what weather and decor it has, and its sprites.
#include "engine/cart/read/blocks.h"
#include "engine/cart/read/entities.h"

#include <algorithm>

namespace cart {

// --- Weather, time of day, cover, biome ---

namespace {

struct Weather {
    WeatherKind kind = WeatherKind::clear;
    TimeOfDay time = TimeOfDay::day; // what the weather suggests
    SurfaceCover cover = SurfaceCover::none;
};

constexpr Words<Weather> WEATHERS[] = {
    {{WeatherKind::rain, TimeOfDay::night, SurfaceCover::wet}, "rain drizzle"},
    {{WeatherKind::storm, TimeOfDay::night, SurfaceCover::wet}, "storm monsoon thunderstorm"},
    {{WeatherKind::snow, TimeOfDay::day, SurfaceCover::snow}, "snow blizzard"},
    {{WeatherKind::petals, TimeOfDay::sunset, SurfaceCover::none}, "petals sakura blossoms"},
    {{WeatherKind::leaves, TimeOfDay::sunset, SurfaceCover::none}, "leaves autumn"},
    {{WeatherKind::fireflies, TimeOfDay::night, SurfaceCover::none}, "fireflies"},
    {{WeatherKind::embers, TimeOfDay::day, SurfaceCover::none}, "embers ash"},
    {{WeatherKind::mist, TimeOfDay::day, SurfaceCover::none}, "fog mist"},
};

constexpr Words<TimeOfDay> TIMES[] = {
    {TimeOfDay::night, "night midnight neon dusk"},
    {TimeOfDay::sunset, "sunset golden evening"},
    {TimeOfDay::day, "day noon sunny daylight"},
};

constexpr Words<SurfaceCover> COVERS[] = {
    {SurfaceCover::none, "off none"},
    {SurfaceCover::snow, "snow frost winter"},
    {SurfaceCover::moss, "moss ruin overgrown"},
    {SurfaceCover::wet, "wet rain slick"},
};

// Some keys hold either a word, or an object with the word and its details.
const JsonValue& word_of(const JsonValue& value, std::string_view key) {
    return value.is_string() ? value : json::get(value, key);
}

} // namespace

void read_weather(CartReader& reader) {
    CartRecord& record = reader.record;
    const JsonValue& value = reader.open_air("weather");
    const Weather weather = read_word(word_of(value, "kind"), WEATHERS, Weather{});
    record.weather = weather.kind;
    record.weather_amount = lenient_f32(json::get(value, "amount"), 0.8F, 0.1F, 1);
    record.time_of_day = read_word(reader.inherited("time_of_day"), TIMES, weather.time);
    record.surface_cover = read_word(reader.open_air("surface_cap"), COVERS, weather.cover);
}

// --- Scattered decor ---

namespace {

using enum PropKind;

constexpr PropKind FOREST[] = {fern, fern, mushrooms, pebbles, small_flowers, small_flowers, weeds, firewood};
constexpr PropKind CITY[] = {bollard, litter, litter, pot, bucket, crates, weeds, puddle, pebbles};
constexpr PropKind DOCK[] = {rope, barrel, crates, bollard, bucket, sack, pebbles, puddle};
constexpr PropKind FARM[] = {barrel, crates, sack,          pot,     bucket, firewood,
                             weeds,  weeds,  small_flowers, pebbles, pebbles};
constexpr PropKind MARKET[] = {crates, sack, barrel, pot, stool, litter, litter, pebbles, bucket};
constexpr PropKind PARK[] = {pot, pot, small_flowers, small_flowers, fern, bench, pebbles, weeds};

using Decor = std::span<const PropKind>;

constexpr Words<Decor> DECORS[] = {
    {FOREST, "woods forest jungle"},
    {CITY, "city lane alley street"},
    {DOCK, "dock beach harbor harbour"},
    {FARM, "farm village"},
    {MARKET, "market bazaar"},
    {PARK, "park garden"},
    {{}, "none"},
};

Decor decor_of_ground(GroundKind ground) {
    switch (ground) {
    case GroundKind::stone:
    case GroundKind::checker:
    case GroundKind::tile: return CITY;
    case GroundKind::sand:
    case GroundKind::wood: return DOCK;
    case GroundKind::dirt: return FARM;
    case GroundKind::grass:
    case GroundKind::snow: break;
    }
    return FOREST;
}

} // namespace

void read_decor(CartReader& reader) {
    const JsonValue& value = reader.open_air("decor");
    const bool bare = reader.place == CartPlace::interior && value.is_null();
    reader.record.decor_kinds = read_word(word_of(value, "style"), DECORS, decor_of_ground(reader.record.arena.ground));
    reader.record.decor_count = lenient_int<uint32_t>(json::get(value, "count"), bare ? 0 : 16, 0, 40);
}

// --- Modes ---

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
    if (reader.place != CartPlace::level) return;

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
    record.high_score = lenient_bool(reader.inherited("high_score")).value_or(is_score_run(record));

    // A battle has its board in place of the island.
    const std::string_view biome = text::trim(json::get(reader.json, "custom_biome").text());
    if (!biome.empty() && !record.tactics) record.custom_biome = text::lower(biome);
}

// --- Pictures drawn in letters ---

namespace {

std::vector<std::string> read_rows(const JsonValue& value) {
    const std::span<const JsonValue> list = value.items();
    std::vector<std::string> rows;
    for (const JsonValue& row : list.first(std::min<size_t>(32, list.size()))) {
        if (row.is_string()) rows.emplace_back(text::first_chars(row.text(), 32));
    }
    return rows;
}

// Letters that begin with a point or a blank stand for no pixel.
std::vector<CartSprite::Entry> read_letters(const JsonValue& palette, const JsonValue& glow) {
    const std::span<const JsonEntry> list = palette.entries();
    std::vector<CartSprite::Entry> letters;
    for (const JsonEntry& entry : list.first(std::min<size_t>(32, list.size()))) {
        if (entry.key.empty() || entry.key[0] == '.' || entry.key[0] == ' ') continue;
        size_t start = 0;
        const uint32_t glow_level = lenient_byte(json::get(glow, entry.key)).value_or(0);
        letters.push_back({.character = text::next_char(entry.key, start),
                           .color = colour::rgb(read_color(entry.value, {180, 180, 180})) | glow_level << 24});
    }
    return letters;
}

} // namespace

void read_sprites(CartReader& reader) {
    const std::span<const JsonEntry> list = reader.inherited("sprites").entries();
    for (const auto& [key, value] : list.first(std::min<size_t>(16, list.size()))) {
        CartSprite sprite{.name = text::lower(text::trim(key)),
                          .rows = read_rows(json::get(value, "rows")),
                          .palette = read_letters(json::get(value, "palette"), json::get(value, "emissive"))};
        const bool empty = std::ranges::all_of(sprite.rows, &std::string::empty);
        if (!sprite.name.empty() && !empty && !sprite.palette.empty()) {
            reader.record.sprites.push_back(std::move(sprite));
        }
    }
}

} // namespace cart
