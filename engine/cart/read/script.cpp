// What a cart is programmed with: the scene that it draws, and the script of its game.
#include "engine/cart/read/blocks.h"
#include "engine/cart/read/prelude.h"

namespace cart {

// --- Scene ---

namespace {

// A scene that can't be read is none; the game says why when it starts.
void set_scene(CartRecord& record, Result<SceneSpec> scene) {
    record.scene.reset();
    record.scene_error = scene ? "" : scene.error();
    if (!scene) return;
    record.scene = std::move(*scene);
    record.scene->engine = record.engine;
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
    if (!is_true(reader.inherited("kit"))) return script;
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
    record.persistent = is_true(reader.inherited("persistent"));
    record.script = assemble_script(reader);
    if (record.custom) hand_over_to_script(reader);
}

} // namespace cart
