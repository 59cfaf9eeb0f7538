#include "tests/fuzz/chooser.h"
#include "tests/fuzz/targets.h"

#include "app/export/cart_run.h"

#include <cstdlib>
#include <filesystem>
#include <functional>

namespace {

// What games save must not change the next input, nor the player's own files.
void forget_saves() {
    static const std::string folder = [] {
        std::string path = "/tmp/keplow-fuzz-XXXXXX";
        if (!::mkdtemp(path.data())) stop_program("no folder for the saves");
        ::setenv("KEPLOW_SAVE_DIR", path.c_str(), 1);
        return path;
    }();
    for (const auto& entry : std::filesystem::directory_iterator(folder)) std::filesystem::remove_all(entry);
}

HeldButtons any_buttons(Chooser& random) {
    HeldButtons held;
    for (const NamedButton& named : BUTTON_NAMES) held.*named.button = random.below(4) == 0;
    return held;
}

void use_pause_menu(CartRun& run, Chooser& random) {
    const PauseMenu menu = run.game->pause_items();
    if (menu.items.empty()) return;
    const auto input = static_cast<PauseInput>(random.below(4));
    run.game->pause_action(menu.items[random.below(menu.items.size())].id, input, run.context, run.synth);
}

} // namespace

// A minute of game time with buttons from the same dice.
void fuzz_play(std::string_view input) {
    forget_saves();
    Result<std::unique_ptr<CartGame>> game = cart::game_from_json(input);
    if (!game) return;
    const auto run = std::make_unique<CartRun>(std::move(*game));
    Chooser random{std::hash<std::string_view>{}(input)};
    HeldButtons held;
    for (int step = 0; step < 3600; ++step) {
        if (random.below(12) == 0) held = any_buttons(random);
        if (random.below(400) == 0) use_pause_menu(*run, random);
        run->step(held);
        if (step % 60 != 0) continue;
        run->draw();
        run->game->status_line();
    }
}
