#include "runner/bench/play.h"

#include "app/menus/pause.h"
#include "app/menus/rules.h"
#include "engine/ui/colours.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <cmath>
#include <numeric>
#include <unordered_map>

namespace bench {

namespace {

constexpr uint32_t WAIT_FRAMES = 20;
constexpr uint32_t START_FRAMES = 30;
constexpr uint32_t SAMPLES = synth::SAMPLE_RATE / 60 * 2; // a frame's sound, left and right

// The frame with the texts that stand over it while it is played.
Canvas capture_frame(Game& game, RenderContext& context) {
    game.render(context);
    ui::draw_rules_overlay(context, game);
    return context.frame_colour;
}

// Differs when the player reads something else.
std::string hud_fingerprint(const StatusLine& status) {
    std::string hud;
    for (const StatusChip& chip : status.chips) {
        text::append(hud, "{}|{}|{}/{};", chip.text, chip.sub_text, chip.filled_pips, chip.pips);
    }
    hud += status.footer;
    if (status.dialog) text::append(hud, "|dlg:{}", status.dialog->text);
    return hud;
}

struct Player {
    Game& game;
    RenderContext context{0, 1.3F, -0.12F}; // as the native games have it
    Synth synth;
    Buttons buttons;
    double loudness = 0; // sum of the squares of all samples

    explicit Player(Game& played) : game(played) {
        context.set_clear_colour(ui::PAPERS.front().colour);
        synth.play_game_music(game.music_mood());
    }

    void update(const HeldButtons& held) {
        buttons = {held, buttons.held};
        game.update(context, buttons, synth, 1 / 60.0F);
    }

    void listen() {
        std::array<int16_t, SAMPLES> samples;
        synth.render(samples.data(), SAMPLES);
        for (const int16_t sample : samples) {
            const double level = sample / 32768.0;
            loudness += level * level;
        }
    }

    Canvas look() { return capture_frame(game, context); }
    std::string read_hud() const { return hud_fingerprint(game.status_line()); }
};

void note_state(const Game& game, BenchResult& result) {
    if (std::optional<std::string> state = game.debug_state()) result.states.push_back(std::move(*state));
}

// --- The script ---

HeldButtons start_buttons(uint32_t frame) {
    const uint32_t pair = frame / 2; // every press lasts for two frames
    return {.a = pair == 1 || pair == 7, .b = pair == 11};
}

HeldButtons play_buttons(uint32_t frame, uint32_t frames, bool uses_y) {
    const uint32_t quarter = frame / (frames / 4) % 4;
    return {
        .up = quarter == 3,
        .down = quarter == 1,
        .left = quarter == 2,
        .right = quarter == 0,
        .a = frame % 24 < 10 || frame % 17 == 3,
        .b = frame % 31 == 6 || frame % 31 == 7,
        .x = frame % 43 == 10,
        .y = uses_y && frame % 53 == 12,
    };
}

// --- The phases of a play ---

void wait(Player& player, Pictures& pictures, BenchResult& result) {
    for (uint32_t frame = 0; frame < WAIT_FRAMES; ++frame) {
        player.update({});
        player.listen();
        if (frame == 0) pictures.first = player.look();
    }
    pictures.waited = player.look();
    note_state(player.game, result);
}

void start(Player& player, Pictures& pictures, BenchResult& result) {
    const std::string hud = player.read_hud();
    for (uint32_t frame = 0; frame < START_FRAMES; ++frame) {
        player.update(start_buttons(frame));
        player.listen();
    }
    pictures.started = player.look();
    note_state(player.game, result);
    result.hud_changed = player.read_hud() != hud;
}

// Gives the milliseconds of each frame.
std::vector<double> play_on(Player& player, Pictures& pictures, BenchResult& result) {
    const std::string hud = player.read_hud();
    const uint32_t frames = result.frames_run - WAIT_FRAMES - START_FRAMES;
    std::vector<double> times;
    for (uint32_t frame = 0; frame < frames; ++frame) {
        const HeldButtons held = play_buttons(frame, frames, player.game.uses_y_button());
        times.push_back(milliseconds([&] {
            player.update(held);
            player.game.render(player.context);
        }));
        player.listen();
        if (!result.hud_changed && frame % 15 == 0) result.hud_changed = player.read_hud() != hud;
        if (frame == frames / 2) {
            pictures.middle = player.look();
            note_state(player.game, result);
        }
    }
    pictures.end = player.look();
    note_state(player.game, result);
    if (!result.hud_changed) result.hud_changed = player.read_hud() != hud;
    return times;
}

// Whether SELECT shows a menu: the game's own, or the shell's with what the game puts into it.
bool probe_select(Player& player, const Canvas& before) {
    if (player.game.select_owner() == SelectOwner::Shell) {
        const PauseMenu menu = player.game.pause_items();
        Canvas picture = before;
        ui::draw_game_menu(picture, menu, 0);
        return !menu.items.empty() && pixel_change(before, picture) >= 0.5;
    }
    player.buttons = {};
    player.update({.select = true});
    for (int frame = 0; frame < 3; ++frame) player.update({});
    const Canvas menu = player.look();
    player.update({.b = true});
    return pixel_change(before, menu) >= 0.2 || !player.game.pause_items().items.empty();
}

// --- What it comes to ---

void measure_times(std::vector<double> times, BenchResult& result) {
    std::ranges::sort(times);
    const uint64_t count = times.size();
    result.avg_frame_ms = std::accumulate(times.begin(), times.end(), 0.0) / static_cast<double>(count);
    result.p95_frame_ms = times[static_cast<size_t>(count * 95 / 100)];
    result.max_frame_ms = times.back();
}

struct ColorStats {
    uint32_t unique = 0;
    double dominant_pct = 0; // of the most frequent colour
};

ColorStats color_stats(const Canvas& picture) {
    std::unordered_map<uint32_t, uint32_t> counts(448);
    uint32_t largest = 0;
    for (const uint32_t pixel : picture) largest = std::max(largest, ++counts[pixel]);
    return {static_cast<uint32_t>(counts.size()), largest * 100.0 / FRAME_PIXELS};
}

void measure_pictures(const Pictures& pictures, BenchResult& result) {
    result.idle_diff_pct = pixel_change(pictures.first, pictures.waited);
    result.start_diff_pct = pixel_change(pictures.waited, pictures.started);
    result.mid_diff_pct = pixel_change(pictures.started, pictures.middle);
    result.end_diff_pct = pixel_change(pictures.middle, pictures.end);
    result.max_input_diff_pct = std::max({result.start_diff_pct, result.mid_diff_pct, result.end_diff_pct});

    result.dominant_color_pct = 100;
    for (const Canvas* picture : {&pictures.waited, &pictures.middle, &pictures.end}) {
        const ColorStats colors = color_stats(*picture);
        result.unique_colors = std::max(result.unique_colors, colors.unique);
        result.dominant_color_pct = std::min(result.dominant_color_pct, colors.dominant_pct);
    }
}

} // namespace

Pictures play(Game& game, BenchResult& result) {
    Player player(game);
    Pictures pictures;
    result.bake_ms = milliseconds([&] { game.reset(player.context); });
    wait(player, pictures, result);
    start(player, pictures, result);
    measure_times(play_on(player, pictures, result), result);
    result.select_ok = probe_select(player, pictures.end);
    measure_pictures(pictures, result);
    result.audio_rms = std::sqrt(player.loudness / (double{SAMPLES} * result.frames_run));
    if (!result.states.empty()) {
        result.state_changed = std::ranges::adjacent_find(result.states, std::not_equal_to{}) != result.states.end();
    }
    return pictures;
}

double pixel_change(const Canvas& before, const Canvas& after) {
    size_t changed = 0;
    for (size_t pixel = 0; pixel < FRAME_PIXELS; ++pixel) changed += before[pixel] != after[pixel];
    return static_cast<double>(changed) * 100 / FRAME_PIXELS;
}

} // namespace bench
