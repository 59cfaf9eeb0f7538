// The texts, film, ground, sound and scene of a cart, its script, and the town that grows from its world plan.
#include "engine/arch/town.h"
#include "engine/cart/read/blocks.h"
#include "engine/cart/read/prelude.h"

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
    record.loop = is_one_of(keyword(reader.inherited("type")), "loop scene zumlet") ||
                  lenient_bool(reader.inherited("zumlet")).value_or(false);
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
            .steep = lenient_bool(json::get(value, "steep")).value_or(false),
            .snow = lenient_bool(json::get(value, "snow")).value_or(false)};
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
}

// --- Music and scene ---

void read_music(CartReader& reader) { reader.record.music = music_preset(keyword(reader.inherited("music"))); }

namespace {

// A scene that can't be read is none; the game says why when it starts.
void set_scene(CartRecord& record, Result<SceneSpec> scene) {
    record.scene.reset();
    record.scene_error = scene ? "" : scene.error();
    if (!scene) return;
    record.scene = std::move(*scene);
    record.scene->engine = static_cast<uint8_t>(record.engine);
}

} // namespace

void read_scene(CartReader& reader) {
    const JsonValue& value = json::get(reader.json, "scene");
    if (!value.is_null()) set_scene(reader.record, scene::load_spec(value, reader.record.loop_secs));
}

// --- Script ---

namespace {

std::string assemble_script(const CartReader& reader) {
    std::string script = lines_text(reader.inherited("script"));
    for (const JsonEntry& module : reader.inherited("modules").entries()) {
        script += '\n';
        script += lines_text(module.value);
    }
    if (!lenient_bool(reader.inherited("kit")).value_or(false)) return script;
    script += reader.record.engine == RenderEngine::context ? "\nkit_world=true\n" : "\nkit_world=false\n";
    script += SCRIPT_PRELUDE;
    return script;
}

// Nothing but the script plays such a cart, and it draws the picture with the verbs of a scene.
void hand_over_to_script(CartReader& reader) {
    CartRecord& record = reader.record;
    record.mode = CartMode::plain;
    record.goal_kind = GoalKind::script;
    record.wave_mode = WaveMode::none;
    record.tactics.reset();
    record.intro.reset();
    set_scene(record, scene::read_spec(reader.inherited("art"), "", record.loop_secs));
}

} // namespace

void read_script(CartReader& reader) {
    CartRecord& record = reader.record;
    record.persistent = lenient_bool(reader.inherited("persistent")).value_or(false);
    record.script = assemble_script(reader);
    if (record.custom) hand_over_to_script(reader);
}

// --- Town ---

namespace {

// The voxel world shapes its ground from the terrain alone.
void raise_hills(const WorldPlan& plan, CartTerrain& terrain) {
    for (const Hill& hill : plan.hills) {
        terrain.hills.push_back({hill.x, hill.y, std::fmax(hill.w / 2, 2.0F), std::fmax(hill.d / 2, 2.0F),
                                 num::clamp(hill.h, 0.4F, 2.2F), false, false});
    }
    for (const Mountain& mountain : plan.mountains) {
        terrain.hills.push_back({mountain.x, mountain.y, std::fmax(mountain.w / 2, 3.0F),
                                 std::fmax(mountain.d / 2, 3.0F), num::clamp(mountain.h, 1.8F, 5.2F), true,
                                 mountain.snow});
    }
}

// Makes room for the cart's own interiors, which come first.
void renumber_doors(std::vector<CartProp>& props, size_t own_interiors) {
    for (CartProp& prop : props) {
        if (prop.kind == PropKind::doorway) prop.room += static_cast<uint32_t>(own_interiors);
    }
}

template <class Item>
void append(std::vector<Item>& list, std::vector<Item>&& more) {
    list.insert(list.end(), std::move_iterator(more.begin()), std::move_iterator(more.end()));
}

} // namespace

void add_town(CartRecord& record, TownResult town) {
    renumber_doors(town.props, record.interiors.size());
    for (CartRecord& interior : town.interiors) renumber_doors(interior.props, record.interiors.size());
    append(record.props, std::move(town.props));
    append(record.interiors, std::move(town.interiors));
    record.paths = std::move(town.paths);
    record.slabs = std::move(town.slabs);
    record.waters = std::move(town.waters);
}

void grow_town(CartReader& reader) {
    CartRecord& record = reader.record;
    if (!record.world) return;
    TownResult town = arch::build_town(*record.world, record);
    record.player.x = town.start.x;
    record.player.y = town.start.y;
    add_town(record, std::move(town));
    if (record.engine == RenderEngine::voxel) raise_hills(*record.world, record.terrain);
    if (json::get(reader.json, "decor").is_null()) record.decor_count = 0;
}

} // namespace cart
