// Measures the painters, one table row each. A frame has 33 ms on the handheld's Cortex-A7.
//   build/release/render-bench [ROW...]     nanoseconds per thousand samples
//   tests/bench/count-render [ROW...]       instructions per thousand samples
#include "engine/render/ramps.h"
#include "engine/render/render_context.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <span>
#include <string_view>

namespace {

constexpr uint32_t COLOUR = 0x3264C8;

float no_taper(float) { return 1.5F; }
float taper(float t) { return 2.0F - t; }

long steps(float length, float step) { return static_cast<long>(length / step) + 1; }

// Draws into an empty frame and returns how many samples that took.
struct Row {
    const char* name;
    long (*draw)(RenderContext&);
};

constexpr Row ROWS[] = {
    {"point",
     [](RenderContext& c) {
         for (int i = 0; i < 1000; ++i) c.plot_point(COLOUR, static_cast<float>(i % 37) * 0.3F, 1, 2);
         return 1000L;
     }},
    {"box",
     [](RenderContext& c) {
         c.draw_box(COLOUR, -2, -2, 0, 2, 2, 3, 5);
         return steps(4, 0.045F) * (steps(4, 0.045F) + 2 * steps(3, 0.045F));
     }},
    {"box-near",
     [](RenderContext& c) {
         c.zoom = 30;
         c.draw_box(COLOUR, -1, -1, 0, 1, 1, 2, 5);
         c.zoom = 10;
         return 3 * steps(2, 0.015F) * steps(2, 0.015F);
     }},
    {"box-perspective",
     [](RenderContext& c) {
         c.perspective = 40;
         c.draw_box(COLOUR, -2, -2, 0, 2, 2, 3, 5);
         c.perspective = 0;
         return steps(4, 0.0306F) * (steps(4, 0.0306F) + 2 * steps(3, 0.0306F));
     }},
    {"plank",
     [](RenderContext& c) {
         for (int i = 0; i < 20; ++i) {
             const float x = static_cast<float>(i) * 0.5F - 5;
             c.draw_box(COLOUR, x, -1, 0, x + 0.3F, 1, 0.2F, x);
         }
         return 20 * (steps(2, 0.045F) * (steps(0.3F, 0.045F) + steps(0.2F, 0.045F)) +
                      steps(0.3F, 0.045F) * steps(0.2F, 0.045F));
     }},
    {"skinned-box",
     [](RenderContext& c) {
         c.draw_skinned_box(COLOUR, -2, -2, 0, 2, 2, 3);
         return steps(4, 0.08F) * (steps(4, 0.08F) + 2 * steps(3, 0.08F));
     }},
    {"skin-on-box",
     [](RenderContext& c) {
         const auto skin = std::make_shared<SkinTexture>();
         skin->texels.resize(1024);
         skin->palette.resize(1);
         c.bind_skin(skin, COLOUR, {}, 2);
         c.draw_skinned_box(COLOUR, -2, -2, 0, 2, 2, 3);
         c.unbind_skin();
         return steps(4, 0.08F) * (steps(4, 0.08F) + 2 * steps(3, 0.08F));
     }},
    {"ball-large",
     [](RenderContext& c) {
         c.draw_ball(COLOUR, BallFinish::Matte, 0, 0, 0, 4);
         return 5027L;
     }},
    {"ball-grain",
     [](RenderContext& c) {
         c.draw_ball(COLOUR, BallFinish::Grain, 0, 0, 0, 4);
         return 5027L;
     }},
    {"ball-small", // what figures are made of
     [](RenderContext& c) {
         for (int i = 0; i < 30; ++i) {
             c.draw_ball(COLOUR, BallFinish::Matte, static_cast<float>(i) - 15.3F, 0, 0, 0.25F);
         }
         return 30 * 20L;
     }},
    {"disc",
     [](RenderContext& c) {
         c.draw_disc(COLOUR, 0, 0, 0, 3);
         return static_cast<long>(3.1416 * 9 / 0.0064);
     }},
    {"lathe",
     [](RenderContext& c) {
         c.draw_lathe(COLOUR, NO_MATERIAL, no_taper, 0, 0, 0, 4);
         return steps(4, 0.064F) * steps(3.556F, 0.08F / 1.5F);
     }},
    {"lathe-tapered",
     [](RenderContext& c) {
         c.draw_lathe(COLOUR, NO_MATERIAL, taper, 0, 0, 0, 4);
         return steps(4, 0.064F) * steps(3.556F, 0.08F / 1.5F);
     }},
    {"lathe-stone",
     [](RenderContext& c) {
         c.draw_lathe(COLOUR, 2, no_taper, 0, 0, 0, 4);
         return steps(4, 0.064F) * steps(3.556F, 0.08F / 1.5F);
     }},
    {"lathe-plaster",
     [](RenderContext& c) {
         c.draw_lathe(COLOUR, 0, no_taper, 0, 0, 0, 4);
         return steps(4, 0.064F) * steps(3.556F, 0.08F / 1.5F);
     }},
    {"tuft",
     [](RenderContext& c) {
         const Ramp ramp = cached_shade_ramp(COLOUR);
         for (int i = 0; i < 20; ++i) {
             const auto seed = static_cast<float>(i);
             c.draw_tuft(ramp, 0, seed - 10, 0, 1, 0.6F, 0.5F, seed);
         }
         return 20 * 28L;
     }},
    {"shadow-blob",
     [](RenderContext& c) {
         c.cast_shadow_blob(2, 0, 0, 0, 3, 0.5F);
         return 1660L;
     }},
};

// The function that tests/bench/count-render counts in.
[[gnu::noinline]] long measured_row(const Row& row, RenderContext& context) { return row.draw(context); }

void measure(const Row& row, RenderContext& context, int rounds) {
    using Clock = std::chrono::steady_clock;
    Clock::duration spent{};
    long samples = 0;
    row.draw(context); // fills the tables and caches
    for (int i = 0; i < rounds; ++i) {
        context.frame_depth.fill(EMPTY_DEPTH);
        const Clock::time_point start = Clock::now();
        samples += measured_row(row, context);
        spent += Clock::now() - start;
    }
    const double nanoseconds = std::chrono::duration<double, std::nano>(spent).count();
    std::printf("%-18s %8ld samples %10.0f ns per thousand\n", row.name, samples, nanoseconds * 1000.0 / samples);
}

} // namespace

int main(int count, char** values) {
    std::span<char*> wanted(values + 1, static_cast<size_t>(count - 1));
    const bool once = !wanted.empty() && std::string_view(wanted[0]) == "--once"; // for the instruction counter
    if (once) wanted = wanted.subspan(1);
    RenderContext context(0, 1.05F, -0.32F);
    for (const Row& row : ROWS) {
        const auto named = [&](const char* name) { return std::string_view(name) == row.name; };
        if (wanted.empty() || std::ranges::any_of(wanted, named)) measure(row, context, once ? 1 : 300);
    }
}
