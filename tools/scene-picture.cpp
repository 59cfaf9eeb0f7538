// Draws the scene of a cart file, frame by frame, to look at.
//   scripts/build release scene-picture && build/release/scene-picture CART.json OUT.png [ENGINE [FRAMES]]
// ENGINE is dovrel, brolund, galdrin or hesker; FRAMES pictures, spread over the loop, stand below each other.
#include "engine/base/file.h"
#include "engine/base/text.h"
#include "engine/codec/json.h"
#include "engine/codec/png_enc.h"
#include "engine/render/render_context.h"
#include "engine/scene/scene.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <cstdlib>
#include <memory>

namespace {

constexpr std::array<std::string_view, 4> ENGINES = {"dovrel", "brolund", "galdrin", "hesker"};

Result<CompiledScene> load_scene(const char* path, RenderEngine engine) {
    const std::string text = TRY(file::read_text(path));
    const JsonValue cart = TRY(json::parse(text));
    const JsonValue& scene = json::get(cart, "scene");
    SceneSpec spec = TRY(scene::read_spec(scene, std::string(json::get(scene, "script").text()), 4));
    spec.engine = engine;
    return scene::compile_scene(std::move(spec));
}

Result<> draw(const char* cart, const char* out, RenderEngine engine, int frames) {
    CompiledScene scene = TRY(load_scene(cart, engine));
    const auto context = std::make_unique<RenderContext>(12.0F, 1.05F, -0.32F);
    TRY(scene::bake(scene, *context, true));
    std::vector<uint32_t> pixels;
    for (int frame = 0; frame < frames; ++frame) {
        TRY(scene::draw_frame(scene, *context, static_cast<float>(frame) / static_cast<float>(frames)));
        pixels.insert(pixels.end(), context->frame_colour.begin(), context->frame_colour.end());
    }
    const auto height = static_cast<uint32_t>(FRAME_HEIGHT * frames);
    return file::write(out, png::encode_truecolor(FRAME_WIDTH, height, pixels, false));
}

} // namespace

int main(int argc, char** argv) {
    const auto engine = argc > 3 ? std::ranges::find(ENGINES, argv[3]) : ENGINES.begin();
    if (argc < 3 || engine == ENGINES.end()) {
        std::fputs("scene-picture CART.json OUT.png [dovrel|brolund|galdrin|hesker [FRAMES]]\n", stderr);
        return 2;
    }
    const int frames = argc > 4 ? std::clamp(std::atoi(argv[4]), 1, 60) : 1;
    const auto chosen = static_cast<RenderEngine>(engine - ENGINES.begin());
    if (const Result<> drawn = draw(argv[1], argv[2], chosen, frames); !drawn) {
        std::fprintf(stderr, "scene-picture: %s\n", drawn.error().c_str());
        return 1;
    }
    return 0;
}
