// The weather of a cart, the small things on its ground, and its hills.
#include "engine/cart/read/blocks.h"

#include <algorithm>

namespace cart {

// --- Weather, time of day, cover ---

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
    const bool bare = reader.place == CartPlace::Interior && value.is_null();
    reader.record.decor_kinds = read_word(word_of(value, "style"), DECORS, decor_of_ground(reader.record.arena.ground));
    reader.record.decor_count = lenient_int<uint32_t>(json::get(value, "count"), bare ? 0 : 16, 0, 40);
}

// --- Terrain ---

namespace {

// The first `limit` elements of a list in the terrain.
std::span<const JsonValue> shapes(const JsonValue& terrain, std::string_view key, size_t limit) {
    const std::span<const JsonValue> list = json::get(terrain, key).items();
    return list.first(std::min(limit, list.size()));
}

uint8_t read_rise(const JsonValue& value) {
    const std::string_view directions[] = {"+x", "-x", "+y", "-y"};
    const auto* found = std::ranges::find(directions, value.text());
    return found == std::end(directions) ? 0 : static_cast<uint8_t>(found - directions);
}

TerrainHill read_slope(const JsonValue& value) {
    return {.cx = lenient_f32(json::get(value, "x"), 0, -64, 64),
            .cy = lenient_f32(json::get(value, "y"), 0, -64, 64),
            .rx = lenient_f32(json::get(value, "rx"), 5, 1, 24),
            .ry = lenient_f32(json::get(value, "ry"), 5, 1, 24),
            .h = lenient_f32(json::get(value, "h"), 1.6F, 0.2F, 7.5F),
            .steep = is_true(json::get(value, "steep")),
            .snow = is_true(json::get(value, "snow"))};
}

} // namespace

void read_terrain(CartReader& reader) {
    if (reader.record.engine != RenderEngine::voxel) return; // the others draw flat ground
    const JsonValue& value = reader.open_air("terrain");
    CartTerrain& terrain = reader.record.terrain;
    for (const JsonValue& plateau : shapes(value, "plateaus", 48)) {
        const std::optional<GroundBox> box = read_box(plateau);
        if (!box) continue;
        terrain.plateaus.push_back({box->x0, box->y0, box->x1, box->y1, lenient_f32(json::get(plateau, "h"), 1, 0, 6)});
    }
    for (const JsonValue& stairs : shapes(value, "stairs", 32)) {
        const std::optional<GroundBox> box = read_box(stairs);
        if (!box) continue;
        const float from = lenient_f32(json::get(stairs, "from"), 0, 0, 6);
        const float to = lenient_f32(json::get(stairs, "to"), 1, 0, 6);
        terrain.ramps.push_back({box->x0, box->y0, box->x1, box->y1, from, to, read_rise(json::get(stairs, "rise"))});
    }
    for (const JsonValue& slope : shapes(value, "slopes", 32)) terrain.hills.push_back(read_slope(slope));
    // Props of this kind are drawn by the plain engine; here a mountain would be a wall that nobody sees.
    for (const CartProp& prop : reader.record.props) {
        const bool is_mountain = prop.kind == PropKind::mountain;
        if (!is_mountain && prop.kind != PropKind::hill) continue;
        terrain.hills.push_back({prop.x, prop.y, prop.w / 2, prop.d / 2, prop.h, is_mountain, prop.covered});
    }
}

} // namespace cart
