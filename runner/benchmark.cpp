#include "runner/benchmark.h"

#include "app/menus/rules.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <string>

namespace runner {

namespace {

using Clock = std::chrono::steady_clock;
using Milliseconds = std::chrono::duration<double, std::milli>;

void play(Game& game, RenderContext& context, Synth& synth, uint32_t frames) {
    Buttons buttons;
    for (uint32_t frame = 0; frame < frames; ++frame) {
        buttons.previous = buttons.held;
        buttons.held.a = frame % 45 < 12;
        game.update(context, buttons, synth, 1 / 60.0F);
        game.render(context);
        ui::draw_rules_overlay(context.frame_colour, game, synth.muted);
    }
}

} // namespace

void run_benchmark(std::span<const std::unique_ptr<Game>> games, uint32_t frames) {
    frames = std::max(frames, 1U);
    std::string table = text::format("{:<18} {:>10} {:>14} {:>12}\n", "Game", "Bake (ms)", "Frame Avg (ms)", "Max FPS");
    table += std::string(58, '-') + '\n';
    std::fputs(table.c_str(), stdout);

    RenderContext context(0, 1.3F, -0.12F);
    Synth synth;
    for (const std::unique_ptr<Game>& game : games) {
        const Clock::time_point start = Clock::now();
        game->reset(context);
        const Milliseconds bake = Clock::now() - start;

        synth.play_game_music(game->music_mood());
        const Clock::time_point play_start = Clock::now();
        play(*game, context, synth, frames);
        const double average = Milliseconds(Clock::now() - play_start).count() / frames;

        const std::string row = text::format("{:<18} {:>10.2} {:>14.3} {:>12.1}\n", game->title(), bake.count(),
                                             average, 1000 / std::max(average, 0.001));
        std::fputs(row.c_str(), stdout);
    }
}

} // namespace runner
