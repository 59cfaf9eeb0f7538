// A scene that runs: its script draws the standing picture once, in `bake`, and what moves in every frame, in `draw`.
//
//     CompiledScene scene = TRY(scene::compile_scene(std::move(spec)));
//     TRY(scene::bake(scene, context, true));
//     TRY(scene::draw_frame(scene, context, t)); // t runs from 0 to 1 in every loop
#pragma once

#include "engine/base/vec.h"
#include "engine/render/ramps.h"
#include "engine/scene/layered.h"
#include "engine/scene/spec.h"
#include "engine/script/program.h"

#include <cstdint>
#include <deque>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

enum class MaterialKind : uint8_t; // engine/render/math.h
struct RenderContext;
struct SceneHost; // engine/scene/host.h

struct SceneMaterial : MaterialSpec {
    Ramp color_ramp{};
    Ramp pattern_ramp{}; // of `alt`, or of `color` tinted for the material
    Ramp accent_ramp{};
};

struct SceneBox {
    Vec3 min;
    Vec3 max;
};

// What a verb built in the bake.
struct BakePiece {
    std::string_view verb;
    SceneBox box;
    uint64_t cost = 0; // samples
    uint16_t group = 0;
    bool carries_nothing = false; // nothing stands on it
};

// Where a verb drew in this frame: pixels of the screen, or x and y of a world target.
struct DrawRect {
    uint16_t group = 0;
    float x0 = 0;
    float y0 = 0;
    float x1 = 0;
    float y1 = 0;
};

struct SignRecord {
    std::string name; // of the text
    std::string text;
    std::vector<Vec3> glyphs;
    std::optional<RGB> shadow;
    float glyph_width = 0; // pixels
    float glyph_height = 0;
    uint16_t group = 0;
    RGB ink;
    RGB board;
};

// A line that things move along.
struct ScenePath {
    std::vector<Vec3> points; // a closed one ends where it began
    std::vector<float> lengths; // from the first point to each
    float total = 0;
    bool closed = false;
    bool planar = false; // measured in x and y only
};

struct SceneStats {
    uint64_t charged_samples = 0;
    uint64_t plotted_samples = 0;
    uint32_t max_steps = 0;
    uint32_t verb_calls = 0;
    uint32_t model_calls = 0;
};

struct CompiledScene {
    SceneSpec spec;
    ScriptProgram program;

    // The spec's materials, then those that verbs added. References to them stay good until the next frame starts.
    std::deque<SceneMaterial> materials;
    std::map<std::string, uint32_t, std::less<>> material_names;
    size_t baked_materials = 0; // how many there were after the bake

    // Made by the bake.
    std::unique_ptr<WorldTarget> world_target; // none on Dovrel
    std::vector<std::string> group_names{"scene"};
    std::vector<BakePiece> bake_pieces;
    std::vector<SignRecord> signs;
    std::vector<std::shared_ptr<const ScenePath>> paths;

    std::vector<DrawRect> draw_rects; // of the present frame

    std::optional<ScriptProgram> baked_program; // as the bake left it, unless that takes much memory

    SceneStats bake_stats;
    SceneStats frame_stats;
    std::optional<std::string> last_error; // of a bake or frame, until a bake succeeds
};

// The surface of the world's walls and roofs that a pattern is, if it is one.
std::optional<MaterialKind> material_kind(MaterialPattern pattern);
// Fills in the three ramps.
void material_ramp_from_spec(SceneMaterial& material);

namespace scene {

Result<CompiledScene> compile_scene(SceneSpec spec);
// With `run_main` the script's main chunk runs first.
Result<> bake(CompiledScene& scene, RenderContext& context, bool run_main);
// Lets the script forget all frames since the bake, whose picture stays; false when only another bake can do that.
bool forget_frames(CompiledScene& scene);
Result<> draw_frame(CompiledScene& scene, RenderContext& context, float time);

Result<> call_scene_function(SceneHost& host, ScriptProgram& program, std::string_view name,
                             std::span<const ScriptValue> arguments);
// The paper's pixel there, on its way to the colour of its lower edge; it goes on beyond the frame.
uint32_t fading_paper(const SceneSpec& spec, int x, int y);
// One of the scene's texts, by its exact name.
const std::string* find_text(const SceneSpec& spec, std::string_view name);

} // namespace scene
