#include "engine/scene/scene.h"

#include "engine/base/number.h"
#include "engine/pixel_core/pixel_core.h"
#include "engine/render/math.h"
#include "engine/scene/host.h"
#include "engine/scene/verb_names.h"
#include "engine/scene/world_frame.h"
#include "engine/script/interpreter.h"
#include "engine/script/parser.h"

#include <algorithm>
#include <cmath>

namespace scene {

namespace {

constexpr uint64_t BAKE_SEED = 0x5EED5CE7F;
constexpr uint64_t FRAME_SEED = 0xD7A31F01; // every frame draws with the same random numbers
constexpr uint32_t BAKE_STEPS = 2000000;
constexpr uint32_t FRAME_STEPS = 60000;

// A cart's own script may draw its scene: it finds its random numbers as it left them.
class SeededRun {
public:
    SeededRun(ScriptProgram& program, uint64_t seed, uint32_t step_limit)
        : program_(program), seed_(std::exchange(program.random_state, seed)),
          step_limit_(std::exchange(program.step_limit, step_limit)) {}
    ~SeededRun() {
        program_.random_state = seed_;
        program_.step_limit = step_limit_;
    }
    SeededRun(const SeededRun&) = delete;
    SeededRun& operator=(const SeededRun&) = delete;

private:
    ScriptProgram& program_;
    uint64_t seed_;
    uint32_t step_limit_;
};

void add_material(CompiledScene& scene, const MaterialSpec& spec) {
    scene.material_names.insert_or_assign(spec.name, static_cast<uint32_t>(scene.materials.size()));
    scene.materials.push_back(SceneMaterial{spec, {}, {}, {}});
    material_ramp_from_spec(scene.materials.back());
}

Result<> set_parameters(CompiledScene& scene) {
    ScriptValue table = script::new_table();
    for (const SceneParam& param : scene.spec.params) {
        TRY(script::table_set(*table.table(), param.name, ScriptValue(param.value)));
    }
    script::set_global(scene.program, "P", std::move(table));
    return {};
}

// --- Paper and camera ---

void paint_fading_paper(const SceneSpec& spec, RenderContext& context) {
    for (int y = 0; y < FRAME_HEIGHT; ++y) {
        for (int x = 0; x < FRAME_WIDTH; ++x) {
            const uint32_t pixel = fading_paper(spec, x, y);
            for (Canvas* layer : {&context.frame_colour, &context.static_colour, &context.uninked_colour}) {
                layer->at(x, y) = pixel;
            }
        }
    }
}

void lay_paper(const SceneSpec& spec, RenderContext& context) {
    context.clear_colour = colour::pixel(spec.paper);
    context.clear();
    if (spec.paper_bottom) paint_fading_paper(spec, context);
}

void place_camera(const SceneSpec& spec, RenderContext& context) {
    if (spec.scale > 0) context.zoom = num::clamp(spec.scale, 4.0F, 48.0F);
    if (spec.origin) {
        context.centre_x = (*spec.origin)[0];
        context.centre_y = (*spec.origin)[1];
    }
    context.perspective = spec.perspective_f > 0 ? num::clamp(spec.perspective_f, 12.0F, 200.0F) : 0;
}

// --- The end of a bake ---

void keep_world(WorldTarget& target, RenderContext& context) {
    keep_baked_target(target);
    for (size_t i = 0; i < FRAME_PIXELS; ++i) context.static_depth[i] = target.layers[i] != 0 ? 1 : EMPTY_DEPTH;
}

void finish_picture(RenderContext& context) {
    context.apply_ambient_occlusion();
    context.flush_capsule_shadows();
    for (size_t i = 0; i < FRAME_PIXELS; ++i) {
        const bool is_floor = same_depth(context.static_depth[i], context.frame_depth[i]);
        if (context.receiver_mask[i] != 0 && !is_floor) context.static_depth[i] = context.ground_depth[i];
        // What moves casts its shadow on all that was built.
        context.receiver_mask[i] = context.frame_depth[i] > EMPTY_BELOW;
    }
    context.apply_static_shadows();
    context.keep_baked_world();
}

Result<> run_script(SceneHost& host, ScriptProgram& program, bool with_main) {
    if (with_main) TRY(script::run_main(program, host));
    return call_scene_function(host, program, "bake", {});
}

Result<> run_bake(CompiledScene& scene, RenderContext& context, bool with_main) {
    const SeededRun run(scene.program, BAKE_SEED, BAKE_STEPS);
    SceneHost host(scene, context, std::nullopt);
    const Result<> done = run_script(host, scene.program, with_main);
    scene.bake_stats = host.stats();
    scene.baked_materials = scene.materials.size();
    if (!done) scene.last_error = done.error();
    return done;
}

void keep_program(CompiledScene& scene) {
    constexpr int64_t MOST_BYTES = 1 << 20;
    const int64_t before = script::thread_state.live_bytes;
    scene.baked_program = script::copy_program(scene.program);
    if (script::thread_state.live_bytes - before > MOST_BYTES) scene.baked_program.reset();
}

// --- Frames ---

void restore_picture(CompiledScene& scene, RenderContext& context) {
    context.show_baked_world();
    scene.draw_rects.clear();
    drop_frame_materials(scene);
    if (!scene.world_target) return;
    restore_baked_target(*scene.world_target);
}

// The script may turn the camera for the length of a frame.
struct CameraTerms {
    float yaw_cos, yaw_sin, elev_sin, elev_cos;

    explicit CameraTerms(const RenderContext& context)
        : yaw_cos(context.yaw_cos), yaw_sin(context.yaw_sin), elev_sin(context.elev_sin), elev_cos(context.elev_cos) {}
    void put_back(RenderContext& context) const {
        context.yaw_cos = yaw_cos;
        context.yaw_sin = yaw_sin;
        context.elev_sin = elev_sin;
        context.elev_cos = elev_cos;
    }
};

void finish_frame(SceneHost& host, RenderContext& context, const CameraTerms& camera) {
    if (host.world() != nullptr) {
        render_world_frame(*host.world(), context, host.time);
    } else {
        context.flush_capsule_shadows();
        context.apply_static_shadows();
        context.apply_ink_outlines(1);
        host.samples.charged = num::add_saturating(host.samples.charged, draw_effects(host.effects, context));
    }
    camera.put_back(context);
    if (host.camera) apply_camera_zoom(*host.camera, context.frame_colour, host.scene.draw_rects);
}

} // namespace

// In seven bands with dithered borders.
uint32_t fading_paper(const SceneSpec& spec, int x, int y) {
    const RGB top = spec.paper, bottom = spec.paper_bottom.value_or(top);
    const float threshold = (static_cast<float>(math::BAYER[y & 3][x & 3]) + 0.5F) / 16;
    const float s = num::clamp(std::floor(6 * static_cast<float>(y) / 279 + threshold) / 6, 0.0F, 1.0F);
    const auto blend = [s](uint8_t from, uint8_t to) {
        const auto a = static_cast<float>(from);
        return uint32_t{num::to_u8(std::round(a + (static_cast<float>(to) - a) * s))};
    };
    return colour::pixel(blend(top.r, bottom.r), blend(top.g, bottom.g), blend(top.b, bottom.b));
}

Result<CompiledScene> compile_scene(SceneSpec spec) {
    CompiledScene scene;
    scene.program = TRY(script::compile(spec.script, VERB_NAMES));
    for (const MaterialSpec& material : spec.materials) add_material(scene, material);
    scene.baked_materials = scene.materials.size();
    scene.spec = std::move(spec);
    TRY(set_parameters(scene));
    return scene;
}

Result<> bake(CompiledScene& scene, RenderContext& context, bool run_main) {
    lay_paper(scene.spec, context);
    place_camera(scene.spec, context);
    scene.world_target = make_world_target(scene.spec, context.frame_colour);
    scene.bake_pieces.clear();
    scene.signs.clear();
    scene.paths.clear();
    scene.group_names.resize(1);

    TRY(run_bake(scene, context, run_main));
    keep_program(scene);
    if (scene.world_target) {
        keep_world(*scene.world_target, context);
    } else {
        finish_picture(context);
    }
    scene.last_error.reset();
    return {};
}

bool forget_frames(CompiledScene& scene) {
    if (!scene.baked_program) return false;
    scene.program = script::copy_program(*scene.baked_program);
    scene.last_error.reset();
    return true;
}

Result<> draw_frame(CompiledScene& scene, RenderContext& context, float time) {
    restore_picture(scene, context);
    if (scene.world_target && scene.world_target->core) scene.world_target->core->begin_frame(0, time);
    if (!script::has_function(scene.program, "draw")) {
        if (scene.world_target) render_world_frame(*scene.world_target, context, time);
        return {};
    }
    const SeededRun run(scene.program, FRAME_SEED, FRAME_STEPS);
    const CameraTerms camera(context);
    SceneHost host(scene, context, time);
    const std::array<ScriptValue, 1> arguments = {ScriptValue(time)};
    const Result<> done = call_scene_function(host, scene.program, "draw", arguments);
    finish_frame(host, context, camera);
    scene.frame_stats = host.stats();
    if (!done) scene.last_error = done.error();
    return done;
}

Result<> call_scene_function(SceneHost& host, ScriptProgram& program, std::string_view name,
                             std::span<const ScriptValue> arguments) {
    const Result<ScriptValue> done = script::call_function(program, name, arguments, host);
    host.max_steps = std::max(host.max_steps, program.step_count);
    if (!done) return std::unexpected(done.error());
    return {};
}

const std::string* find_text(const SceneSpec& spec, std::string_view name) {
    const auto found = std::ranges::find(spec.texts, name, &std::pair<std::string, std::string>::first);
    return found == spec.texts.end() ? nullptr : &found->second;
}

} // namespace scene
