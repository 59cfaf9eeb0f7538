// The texts, film, ground and music of a cart.
#include "engine/cart/read/blocks.h"

#include <algorithm>

namespace cart {

// --- Texts and film ---

void read_texts(CartReader& reader) {
    CartRecord& record = reader.record;
    for (const char* key : {"subtitle", "mood", "genre"}) {
        const JsonValue& value = reader.inherited(key);
        if (!value.is_string()) continue;
        record.subtitle = clean_text(value.text(), 80);
        break;
    }
    record.author = clean_text(reader.inherited("author"), 24, "Made with AI");
    record.genre = clean_text(reader.inherited("genre"), 40, "AI Cartridge · D-Pad + A");
    record.prompt = clean_text(reader.inherited("prompt"), 400, "");
}

namespace {

constexpr Words<CameraMotion> CAMERA_MOTIONS[] = {
    {CameraMotion::still, "none still fixed static"},
    {CameraMotion::orbit, "spin orbit rotate turntable"},
    {CameraMotion::pan, "pan glide track scroll"},
    {CameraMotion::sway, "sway drift breathe"},
};

} // namespace

void read_film(CartReader& reader) {
    CartRecord& record = reader.record;
    const JsonValue& camera = reader.inherited("camera");
    const JsonValue& motion = camera.is_null() ? reader.inherited("motion") : camera;
    record.camera_motion = read_word(motion, CAMERA_MOTIONS, CameraMotion::automatic);
    record.loop_secs = lenient_f32(reader.inherited("loop_secs"), 4, 2.5F, 8);
    record.loop = is_true(reader.inherited("zumlet")) ||
                  is_one_of(keyword(reader.inherited("type")), "loop scene zumlet");
}

// --- Ground ---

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
        terrain.ramps.push_back(
            {box->x0, box->y0, box->x1, box->y1, from, to, read_rise(json::get(stairs, "rise"))});
    }
    for (const JsonValue& slope : shapes(value, "slopes", 32)) terrain.hills.push_back(read_slope(slope));
    // Props of this kind are drawn by the plain engine; here a mountain would be a wall that nobody sees.
    for (const CartProp& prop : reader.record.props) {
        const bool is_mountain = prop.kind == PropKind::mountain;
        if (!is_mountain && prop.kind != PropKind::hill) continue;
        terrain.hills.push_back({prop.x, prop.y, prop.w / 2, prop.d / 2, prop.h, is_mountain, prop.covered});
    }
}

// --- Music ---

void read_music(CartReader& reader) { reader.record.music = music_preset(keyword(reader.inherited("music"))); }

} // namespace cart
