// A race on a plain round track, for the tests of the racing game.
#pragma once

#include "engine/game/buttons.h"
#include "engine/render/math.h"
#include "engine/synth/synth.h"
#include "games/kurvane/game.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <string>
#include <unistd.h>

namespace kurvane_drift {

// A circle about the world's middle, with nothing on it or beside it.
inline RaceTrack round_track(uint32_t stage = 0) {
    constexpr float RADIUS = 560;
    RaceTrack track;
    track.stage = stage;
    track.is_sprint = STAGE_TABLE[stage].is_sprint;
    for (uint32_t i = 0; i < TRACK_SAMPLES; ++i) {
        const float angle = 2 * math::PI * static_cast<float>(i) / static_cast<float>(TRACK_SAMPLES);
        const Vec2 out = {std::cos(angle), std::sin(angle)};
        TrackSample sample;
        sample.x = RADIUS * out.x;
        sample.y = RADIUS * out.y;
        sample.dir = {-out.y, out.x};
        sample.normal = {-out.x, -out.y};
        sample.curvature = 0.02F;
        track.road.push_back(sample);
    }
    return track;
}

// Careers and best scores go to a folder of the test's own.
struct SaveFolder {
    std::filesystem::path path = testing::TempDir() + "keplow-race-" + std::to_string(::getpid());
    SaveFolder() {
        std::filesystem::remove_all(path);
        ::setenv("KEPLOW_SAVE_DIR", path.c_str(), 1);
    }
    ~SaveFolder() {
        ::unsetenv("KEPLOW_SAVE_DIR");
        std::filesystem::remove_all(path);
    }
};

struct RaceTest : testing::Test {
    static constexpr float STEP = 0.03125F; // exact in binary

    SaveFolder saves;
    KurvaneDriftGame game;
    Synth synth;
    Race& race = game.race;
    RaceCar& player = game.race.player;

    void SetUp() override { start(0); }

    void start(uint32_t stage, uint8_t car = 0) {
        game.stage = stage;
        game.career.selected_car = car;
        game.track = round_track(stage);
        game.start_stage();
    }

    // So many frames with the buttons held; they go down in the first.
    void hold(HeldButtons held, int frames = 1) {
        for (int i = 0; i < frames; ++i) {
            game.step_race({.held = held, .previous = i == 0 ? HeldButtons{} : held}, synth, STEP);
        }
    }

    // Puts a car on a sample of the road, facing along it.
    void put(RaceCar& car, uint32_t sample, float lateral = 0) {
        const TrackSample& road = game.track.road[sample];
        car.x = road.x + road.normal.x * lateral;
        car.y = road.y + road.normal.y * lateral;
        car.heading = positive_angle(std::atan2(road.dir.y, road.dir.x));
        car.sample = sample;
        car.progress = static_cast<float>(sample);
    }

    // Out of reach of all that the player does.
    void send_rivals_away() {
        for (uint32_t i = 0; i < 3; ++i) {
            put(race.rivals[i], 150 + 10 * i);
            race.rivals[i].item_timer = 1000;
        }
    }

    bool says(std::string_view text) const {
        for (const FloatingText& each : race.floating_texts) {
            if (each.text == text) return true;
        }
        return false;
    }
};

} // namespace kurvane_drift
