#include "runner/benchmark.h"

#include "app/menus/rules.h"
#include "runner/bench/play.h"
#include "runner/tools.h"

#include <algorithm>
#include <string>

namespace runner {

namespace {

void play(Game& game, RenderContext& context, Synth& synth, uint32_t frames) {
    Buttons buttons;
    for (uint32_t frame = 0; frame < frames; ++frame) {
        buttons.previous = buttons.held;
        buttons.held.a = frame % 45 < 12;
        game.update(context, buttons, synth, 1 / 60.0F);
        game.render(context);
        ui::draw_rules_overlay(context, game, synth.muted);
    }
}

} // namespace

void run_benchmark(std::span<const std::unique_ptr<Game>> games, uint32_t frames) {
    frames = std::max(frames, 1U);
    print(stdout, "{:<18} {:>10} {:>14} {:>12}\n", "Game", "Bake (ms)", "Frame Avg (ms)", "Max FPS");
    print(stdout, "{}\n", std::string(58, '-'));

    RenderContext context(0, 1.3F, -0.12F);
    Synth synth;
    for (const std::unique_ptr<Game>& game : games) {
        const double bake = bench::milliseconds([&] { game->reset(context); });
        synth.play_game_music(game->music_mood());
        const double average = bench::milliseconds([&] { play(*game, context, synth, frames); }) / frames;
        print(stdout, "{:<18} {:>10.2} {:>14.3} {:>12.1}\n", game->title(), bake, average,
              1000 / std::max(average, 0.001));
    }
}

} // namespace runner
