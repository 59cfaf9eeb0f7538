// The program's start: settings from the environment, then a tool, or the handheld's screen.
#include "engine/base/process.h"
#include "engine/render/render_settings.h"
#include "runner/device/device_loop.h"
#include "runner/tools.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <cstdlib>
#include <vector>

#include <malloc.h>

namespace {

std::string_view environment(const char* name) {
    const char* value = std::getenv(name);
    return value ? value : "";
}

// What the tools draw with; the shell sets everything anew from the player's settings.
void set_render_settings() {
    constexpr std::array<std::string_view, 4> LIGHTING = {"full", "fast", "simple", "off"};
    const auto lighting = std::ranges::find(LIGHTING, environment("KP_LIGHTING"));
    RENDER_SETTINGS.ink_pct = 50;
    RENDER_SETTINGS.lighting = static_cast<uint8_t>(lighting == LIGHTING.end() ? 1 : lighting - LIGHTING.begin());
    RENDER_SETTINGS.glow = environment("KP_GLOW") != "off";
}

} // namespace

int main(int argc, char** argv) {
    // Pictures and worlds go back to the system with their owner. By itself the limit grows with the first of them.
    mallopt(M_MMAP_THRESHOLD, 128 << 10);
    set_render_settings();
    const std::vector<std::string_view> words(argv + std::min(argc, 1), argv + argc);
    if (!std::ranges::all_of(words, text::is_utf8)) {
        std::fputs("keplow: the command line is not UTF-8 text\n", stderr);
        return 2;
    }
    const runner::CommandLine line = runner::read_command_line(words);
    if (line.tool) return runner::run_tool(*line.tool, line.tool_words);
    const Result<> played = runner::play_on_device(line.game, line.frames);
    kill_all_processes(); // whose threads end here: a download would go on and fill the card
    if (played) return 0;
    std::fputs(text::format("[keplow] Device loop exited: {}\n", played.error()).c_str(), stderr);
    return 1;
}
