#include "tools/authors/verb_examples.h"

#include "engine/base/text.h"
#include "engine/codec/json.h"

#include <algorithm>

namespace authors {

namespace {

// How a block of examples is run, by the words behind its fence.
struct Kind {
    std::string_view language;
    std::string_view function;
    RenderEngine engine = RenderEngine::context;
    bool has_picture = true;
};
constexpr Kind KINDS[] = {{"lua bake", "bake()"},
                          {"lua draw", "draw(t)", RenderEngine::context, false},
                          {"lua stack", "bake()", RenderEngine::stack}};

Result<JsonValue> find_scene(const Document& scripts) {
    for (const DocCode& code : scripts.codes) {
        if (code.language != "json" || !code.text.contains("\"materials\"")) continue;
        return json::get(TRY(json::parse("{" + code.text + "}")), "scene");
    }
    return fail("no example of a scene");
}

} // namespace

Result<std::vector<VerbExample>> verb_examples(const Document& scripts) {
    const JsonValue scene = TRY(find_scene(scripts));
    std::vector<VerbExample> examples;
    const auto add = [&](std::string_view line, const std::string& script, const DocCode& code) -> Result<> {
        SceneSpec spec = TRY(scene::read_spec(scene, script, 4));
        examples.push_back({std::string(line), code.picture, std::move(spec)});
        return {};
    };
    for (const DocCode& code : scripts.codes) {
        if (code.language == "lua scene") TRY(add(code.text, code.text, code));
        const Kind* const kind = std::ranges::find(KINDS, code.language, &Kind::language);
        if (kind == std::end(KINDS)) continue;
        for (const std::string_view line : text::lines(code.text)) {
            TRY(add(line, text::format("function {} {} end", kind->function, line), code));
            examples.back().spec.engine = kind->engine;
            if (!kind->has_picture) examples.back().picture.clear();
        }
    }
    return examples;
}

} // namespace authors
