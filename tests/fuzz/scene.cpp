#include "tests/fuzz/chooser.h"
#include "tests/fuzz/targets.h"

#include "engine/base/text.h"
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

constexpr std::string_view NUMBERS[] = {"0",    "1",      "2.5",   "-3",  "0.001", "20",  "60",   "150",
                                        "1e-9", "-2048",  "2048",  "1e6", "-1e9",  "1e38", "1e300", "0/0"};
constexpr std::string_view WORDS[] = {"'a'",     "'x'",      "'y'",    "'oak'",  "'palm'",  "'dog'",     "'bird'",
                                      "'tabby'", "'car'",    "'hip'",  "'flat'", "'smoke'", "'glint'",   "'bunting'",
                                      "'lamp'",  "'stairs'", "'hat'",  "''",     "nil",     "true",      "bake"};
constexpr std::string_view OPTIONS[] = {"scale", "seed", "n",    "r2",     "phase", "walk",  "size", "sag",  "shape",
                                        "shade", "fly",  "pool", "height", "peak",  "count", "yaw",  "rise", "wall"};

template <size_t N> std::string_view one_of(const std::string_view (&list)[N], Chooser& random) {
    return list[random.below(N)];
}

std::string number(Chooser& random) {
    if (random.below(3) == 0) return std::string(one_of(NUMBERS, random));
    return text::format("{}", static_cast<int>(random.below(24)) - 8);
}

std::string argument(Chooser& random) {
    const size_t kind = random.below(12);
    if (kind < 7) return number(random);
    if (kind < 9) return std::string(one_of(WORDS, random));
    std::string out = "{";
    for (size_t i = random.below(kind == 9 ? 70 : 6); i > 0; --i) {
        if (kind == 9) out += "{" + number(random) + "," + number(random) + "," + number(random) + "},";
        else if (kind == 10) out += number(random) + ",";
        else out += std::string(one_of(OPTIONS, random)) + "=" + number(random) + ",";
    }
    return out + "}";
}

std::string calls(Chooser& random) {
    std::string out;
    for (size_t i = 1 + random.below(3); i > 0; --i) {
        out += std::string(one_of(scene::VERB_NAMES, random)) + "(";
        const size_t count = random.below(10);
        for (size_t k = 0; k < count; ++k) out += (k > 0 ? "," : "") + argument(random);
        out += ")\n";
    }
    return out;
}

} // namespace

// The samples are scripts; beside what the changes make of them, every verb is called with anything at all.
void fuzz_scene(std::string_view input) {
    static const auto context = std::make_unique<RenderContext>(12.0F, 1.05F, -0.32F);
    Chooser random{std::hash<std::string_view>{}(input)};
    std::string script(input);
    if (random.below(3) > 0) {
        script = "function bake()\n" + calls(random) + "end\nfunction draw()\n" + calls(random) + "end";
    }
    Result<SceneSpec> spec = scene::read_spec(json::parse(SETTINGS).value(), std::move(script), 4);
    if (!spec) return;
    spec->engine = static_cast<uint8_t>(random.below(4));
    Result<CompiledScene> scene = scene::compile_scene(std::move(*spec));
    if (!scene || !scene::bake(*scene, *context, true)) return;
    for (const float time : {0.0F, 0.37F}) {
        if (!scene::draw_frame(*scene, *context, time)) return;
    }
}
