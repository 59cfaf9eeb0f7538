// A cart of the wave modes, with a save folder of its own.
#pragma once

#include "engine/cart/cart_game.h"
#include "engine/cart/modes/modes.h"
#include "engine/cart/play/play.h"
#include "engine/cart/read/load.h"
#include "engine/cart/roguelike/waves.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <tuple>
#include <unistd.h>

class WaveArena : public testing::Test {
protected:
    WaveArena() { setenv("KEPLOW_SAVE_DIR", folder.c_str(), 1); }
    ~WaveArena() override {
        unsetenv("KEPLOW_SAVE_DIR");
        std::filesystem::remove_all(folder);
    }

    // The keys come on top of an empty arena with two kinds of foes.
    static CartGame play(std::string_view mode, std::string_view keys = "") {
        const std::string cart = text::format(R"({{"title": "Pit", "wave_mode": "{}", "auto_scene": false,
            "auto_fire": false, "entities": [{{"name": "Wolf", "role": "foe", "hp": 3}},
                                             {{"name": "Bat", "role": "foe"}}]{}{}}})",
                                              mode, keys.empty() ? "" : ", ", keys);
        CartGame game(cart::load_cart(cart).value());
        game.phase = CartPhase::Play;
        game.set_played(true);
        return game;
    }

    void step(CartGame& game, float seconds, float dt = 1 / 30.0F) {
        for (float time = 0; time < seconds; time += dt) std::ignore = modes::update_wave_mode(game, synth, dt);
    }

    static long popups(const CartGame& game, std::string_view text) {
        return std::ranges::count(game.popups, text, &Popup::text);
    }

    const std::filesystem::path folder =
        std::filesystem::temp_directory_path() / text::format("keplow-waves-{}", ::getpid());
    Synth synth;
};
