// What the verbs of a scene work with while one of its functions runs: the cost of the run, where things are placed,
// and readers for arguments and options. A verb reads its arguments, draws and charges the call:
//
//     const uint64_t before = host.samples.total();
//     const float r = TRY(scene::arg_number(args, 3, "ball"));
//     const SceneMaterial& material = *TRY(scene::arg_material(host, args, 4, "ball"));
//     ...
//     TRY(scene::charge_verb_call(host, "ball", box, before));
//
// Scripts come from players and may ask for anything: see SampleCount::admit.
#pragma once

#include "engine/kit/sample_count.h"
#include "engine/render/render_context.h"
#include "engine/scene/scene.h"
#include "engine/script/interpreter.h"

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

struct PartOptions; // engine/kit/part_options.h

// Where, how turned and how large things are drawn.
struct Placement {
    Vec3 origin;
    float yaw_cos = 1;
    float yaw_sin = 0;
    float scale = 1;
    float yaw = 0;

    Vec3 place(Vec3 point) const {
        return {origin.x + scale * (point.x * yaw_cos - point.y * yaw_sin),
                origin.y + scale * (point.x * yaw_sin + point.y * yaw_cos), origin.z + scale * point.z};
    }
};

// Drawn over the frame when the script has ended.
struct SceneEffect {
    enum class Kind : uint8_t { Puffs, Twinkle };
    Kind kind = Kind::Puffs;
    RGB color;
    Vec3 at;
    float phase = 0;
    uint32_t count = 0; // puffs only, like `rise`
    float rise = 0;
    float size = 0;
};

struct SceneCamera {
    float pan_x = 0;
    float pan_y = 0;
    float zoom = 1;
    float turn = 0; // radians
};

// One run of `bake` or `draw`.
struct SceneHost final : ScriptHost {
    CompiledScene& scene;
    RenderContext& target;
    const bool drawing; // a frame; else baking
    const float time;   // in the loop, from 0 to 1; 0 while baking

    SampleCount samples;
    uint32_t max_steps = 0;
    uint32_t verb_calls = 0;
    uint32_t model_calls = 0; // figures, creatures and vehicles

    std::vector<Placement> placements{Placement{}}; // never empty; the last one holds
    std::vector<SceneEffect> effects;
    std::optional<SceneCamera> camera; // once the script has set it
    uint16_t group = 0;

    // Without a time it bakes.
    SceneHost(CompiledScene& scene, RenderContext& target, std::optional<float> time);

    const Placement& placement() const { return placements.back(); }
    // None on Dovrel.
    WorldTarget* world() const { return scene.world_target.get(); }
    SceneStats stats() const;

    Result<ScriptValue> call(uint16_t function, std::span<const ScriptValue> arguments) override;
};

namespace scene {

using ScriptArgs = std::span<const ScriptValue>;

inline constexpr uint32_t MAX_FRAME_CALLS = 400;
inline constexpr uint64_t MAX_FRAME_SAMPLES = 160000;
inline constexpr uint32_t MAX_FRAME_MODELS = 24; // figures, creatures and vehicles
inline constexpr uint32_t MAX_BAKE_CALLS = 6000;
inline constexpr uint32_t MAX_WORLD_BAKE_CALLS = 24000; // with a world target
inline constexpr uint64_t MAX_BAKE_SAMPLES = 12000000;
inline constexpr size_t MAX_PLACEMENTS = 16;

// --- Cost ---

// Once for each verb that draws, after drawing. `samples_before` is the total when the verb began.
Result<> charge_verb_call(SceneHost& host, std::string_view verb, const SceneBox& box, uint64_t samples_before,
                          bool carries_nothing = false);
// First thing in a verb that draws a figure, a creature or a vehicle.
Result<> charge_model_verb(SceneHost& host);
// The budget alone, for what draws without charging a call.
Result<> check_samples(const SceneHost& host);

// --- Arguments; positions count from 0 here and from 1 in messages ---

// Nil for one that was not given.
const ScriptValue& arg(ScriptArgs args, size_t index);
Result<float> arg_number(ScriptArgs args, size_t index, std::string_view verb);
// The default for whatever is no number.
float number_arg(ScriptArgs args, size_t index, float other);
// As the script would print it; nothing when it was not given.
std::string arg_text(ScriptArgs args, size_t index);
// The elements {x, y} and {x, y, z} of a list; others are left out.
std::vector<Vec3> arg_point_list(const ScriptValue& value);
// {x, y} or {x, y, z}, by position or by name.
std::optional<Vec3> read_point_table(const ScriptValue& value);
// The numbers of a list; others are left out.
std::vector<float> read_number_list(const ScriptTable& list);

// --- Materials and colours: a name of the scene's materials or palette, or {r, g, b} ---

// The material stays where it is until the next frame starts.
Result<const SceneMaterial*> resolve_material(CompiledScene& scene, const ScriptValue& value, std::string_view verb);
// The same for an argument that may be left out.
Result<const SceneMaterial*> arg_material(SceneHost& host, ScriptArgs args, size_t index, std::string_view verb);
Result<RGB> material_colour(CompiledScene& scene, const ScriptValue& value, std::string_view verb);
// The same without making a material of a colour table.
Result<RGB> arg_rgb(CompiledScene& scene, const ScriptValue& value, std::string_view verb);
// Forgets the materials that were added since the bake: a script may use other colours in every frame.
void drop_frame_materials(CompiledScene& scene);

// --- Options; a missing table reads like an empty one ---

ScriptValue opt_value(const ScriptTable* options, std::string_view key);
float opt_number(const ScriptTable* options, std::string_view key, float other);
// Good for as long as the table holds it.
std::optional<std::string_view> opt_string(const ScriptTable* options, std::string_view key);
// False only when it is missing, nil or false.
bool option_flag(const ScriptTable* options, std::string_view key);
Result<std::optional<RGB>> opt_colour(const ScriptTable* options, std::string_view key, CompiledScene& scene,
                                      std::string_view verb);
Result<RGB> opt_colour_or(const ScriptTable* options, std::string_view key, CompiledScene& scene, RGB other,
                          std::string_view verb);
// The finish of a ball, from the option "shade".
BallFinish shade_option(const ScriptTable* options);
Result<PartOptions> read_part_options(SceneHost& host, const ScriptTable* options, std::string_view verb);

// --- Loops ---

// The cycles as a whole number, or why they can't be.
Result<float> check_whole_cycles(float cycles, std::string_view verb);
// In cycles, from the options "n" and "phase".
Result<float> loop_phase(const ScriptTable* options, std::string_view verb, float time);

// --- Places ---

inline Vec3 place_point(const SceneHost& host, Vec3 point) { return host.placement().place(point); }
std::vector<Vec3> place_points(const SceneHost& host, std::span<const Vec3> points);
// The height of the ground for shadows: what stands on something that was built throws its shadow there, and all else
// on the ground far below. A bake opens the floor there for shadows.
float standing_height(SceneHost& host, Vec3 at);
// How the camera's turn moves a placed point of a world target.
Vec3 turn_world_point(const SceneHost& host, Vec3 point);

// The group's number; a new name becomes a group.
uint16_t group_index(CompiledScene& scene, std::string_view name);
// {x, y, z}, by position and by name.
ScriptValue vec3_table(Vec3 point);
// Three quarters of each channel of a 24-bit colour.
uint32_t darken(uint32_t color);

} // namespace scene
