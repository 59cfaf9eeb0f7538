/*
 * Runs one scene script through reading, compiling, baking and two drawn frames. An error handed
 * back on the way just ends the run, since broken scripts are expected; what would stand out is a
 * crash.
 */
#include "tests/fuzz/calls.h"
#include "tests/fuzz/targets.h"

#include "engine/codec/json.h"
#include "engine/render/render_context.h"
#include "engine/scene/scene.h"
#include "engine/scene/verb_names.h"

#include <functional>
#include <memory>

namespace {

constexpr const char* SETTINGS = R"({"texts": {"a": "HELLO"}, "sprites": {"a": {"rows": ["ab", "b."],
    "pal": {"a": [255, 0, 0], "b": [0, 0, 255]}}}, "models": {"a": {"size": [4, 4, 4], "parts": [{"box": [0, 0, 0, 4, 4, 4],
    "color": [200, 90, 60]}]}}})";

} // namespace

// The samples are scripts; beside what the changes make of them, every verb is called with anything at all.
void fuzz_scene(std::string_view input) {
    static const auto context = std::make_unique<RenderContext>(12.0F, 1.05F, -0.32F);
    // The choices hang on the input alone, so a finding can be repeated with the same text.
    Chooser random{std::hash<std::string_view>{}(input)};
    std::string script(input);
    const auto verbs = [&] { return any_calls(scene::VERB_NAMES, SCENE_WORDS, random); };
    // Unless 0 comes up, the input's text is replaced by random calls in both functions and serves
    // just as their seed.
    if (random.below(3) > 0) {
        script = "function bake()\n" + verbs() + "end\nfunction draw()\n" + verbs() + "end";
    }
    Result<SceneSpec> spec = scene::read_spec(json::parse(SETTINGS).value(), std::move(script), 4);
    if (!spec) return;
    spec->engine = static_cast<RenderEngine>(random.below(4));
    Result<CompiledScene> scene = scene::compile_scene(std::move(*spec));
    if (!scene || !scene::bake(*scene, *context, true)) return;
    for (const float time : {0.0F, 0.37F}) {
        if (!scene::draw_frame(*scene, *context, time)) return;
    }
}
