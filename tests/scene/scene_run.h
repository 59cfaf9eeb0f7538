// A scene to try verbs on, without a bake of its own.
#pragma once

#include "engine/render/render_context.h"
#include "engine/scene/host.h"
#include "engine/scene/verb_names.h"
#include "engine/script/parser.h"

#include <memory>
#include <optional>
#include <string>

struct SceneRun {
    CompiledScene scene;
    RenderContext context{12, 1.05F, -0.32F};
    std::unique_ptr<SceneHost> host;

    // Without a time it bakes.
    explicit SceneRun(std::optional<float> time = std::nullopt) { restart(time); }
    void restart(std::optional<float> time) { host = std::make_unique<SceneHost>(scene, context, time); }

    // What a function with this body returns, or the error without its line.
    std::string operator()(std::string_view body) {
        Result<ScriptProgram> program =
            script::compile("function run() " + std::string(body) + "\nend", scene::VERB_NAMES);
        if (!program) return program.error();
        if (const Result<> ran = script::run_main(*program, *host); !ran) return ran.error();
        const Result<ScriptValue> result = script::call_function(*program, "run", {}, *host);
        if (result) return script::to_display_string(*result);
        return result.error().substr(result.error().find(": ") + 2);
    }
};
