#include "engine/base/number.h"
#include "engine/base/text.h"
#include "engine/save/files.h"
#include "engine/save/scores.h"
#include "engine/synth/synth.h"
#include "games/kurvane/game.h"
#include "games/kurvane/race.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <limits>
#include <vector>

namespace kurvane_drift {

namespace {

// --- Checkpoints ---

struct CheckpointWindow {
    uint32_t first = 0;
    uint32_t last = 0;
};

struct LapRules {
    std::array<CheckpointWindow, 3> windows; // to be passed in this order
    uint32_t line = 0;                       // the sample that ends the lap
};
constexpr LapRules CIRCUIT = {{{{60, 112}, {140, 192}, {220, 272}}}, START_LINE};
constexpr LapRules SPRINT = {{{{65, 115}, {145, 195}, {225, 275}}}, SPRINT_FINISH};
constexpr uint8_t ALL_CHECKPOINTS = 7;

void pass_checkpoints(const LapRules& rules, RaceCar& car, uint32_t sample) {
    for (uint32_t i = 0; i < rules.windows.size(); ++i) {
        const CheckpointWindow& window = rules.windows[i];
        const bool in_turn = i == 0 || (car.checkpoints >> (i - 1) & 1) != 0;
        if (in_turn && sample >= window.first && sample <= window.last) {
            car.checkpoints = static_cast<uint8_t>(car.checkpoints | 1U << i);
        }
    }
}

// --- The finish ---

struct PlaceReward {
    uint32_t score = 0;
    uint32_t yen = 0;
};
constexpr std::array<PlaceReward, 4> PLACE_REWARDS = {{{1200, 95}, {700, 65}, {400, 45}, {150, 25}}};

bool is_advanced(uint32_t stage, uint32_t position) {
    const bool must_win = stage == LAST_STAGE || STAGE_TABLE[stage + 1].needs_win;
    return position <= (must_win ? 1U : 2U);
}

void pay_rewards(Race& race, RaceCareer& career) {
    const PlaceReward& reward = PLACE_REWARDS[race.position - 1];
    race.drift_yen = std::min(race.score / 4 / 45, 45U);
    race.score += reward.score;
    race.place_yen = reward.yen;
    race.earned = race.run_coins + race.drift_yen + race.place_yen;
    const uint64_t coins = uint64_t{career.coins} + race.earned;
    career.coins = static_cast<uint32_t>(std::min<uint64_t>(coins, std::numeric_limits<uint32_t>::max()));
}

void open_stages(Race& race, RaceCareer& career, uint32_t stage) {
    const auto set = [](uint8_t& bits, uint32_t bit) { bits = static_cast<uint8_t>(bits | 1U << bit); };
    if (race.won) set(career.trophies, stage);
    if (!race.advanced) return;
    set(career.cleared_tracks, stage);
    if (stage == LAST_STAGE || career.has_stage(stage + 1)) return;
    set(career.unlocked_tracks, stage + 1);
    race.next_stage_unlocked = true;
}

void note_records(Race& race, RaceCareer& career, uint32_t stage) {
    uint32_t& best_score = career.best_scores[stage];
    race.new_record = race.score > best_score;
    best_score = std::max(best_score, race.score);

    uint32_t& best_time = career.best_times_ds[stage];
    const uint32_t time = num::to_u32(std::round(std::fmax(race.race_clock, 0.1F) * 10));
    race.new_best_time = best_time == 0 || time < best_time;
    if (race.new_best_time) best_time = time;
}

// Rivals are still on their way: their times are guessed from the distance and the player's pace.
std::vector<StandingRow> build_standings(const Race& race) {
    const RaceCar& player = race.player;
    std::vector<const RaceCar*> cars = {&player};
    for (const RaceCar& rival : race.rivals) cars.push_back(&rival);
    std::ranges::stable_sort(cars, std::greater{}, &RaceCar::progress);

    const float pace = num::clamp(player.progress / std::fmax(race.race_clock, 5.0F), 6.0F, 24.0F); // samples a second
    std::vector<StandingRow> rows;
    for (const RaceCar* car : cars) {
        const float guess = race.race_clock + (player.progress - car->progress) / pace;
        const float time = car == &player ? race.race_clock : std::fmax(guess, race.race_clock * 0.65F);
        const float first_time = rows.empty() ? time : rows.front().time;
        rows.push_back({.driver = CAR_TABLE[car->car].driver,
                        .place = static_cast<uint32_t>(rows.size()) + 1,
                        .time = time,
                        .gap = std::fmax(time - first_time, 0.0F),
                        .is_player = car == &player});
    }
    return rows;
}

void celebrate(KurvaneDriftGame& game, Synth& synth) {
    if (!game.race.advanced) {
        synth.push_tone(ToneWave::Saw, 392, 370, 0.18F, 0.11F);
        synth.push_tone_at(ToneWave::Triangle, 311, 294, 0.3F, 0.11F, 0.14F);
        return;
    }
    const RaceCar& car = game.race.player;
    spawn_sparks(game, car.x, car.y, colour::pixel(255, 214, 84), colour::pixel(255, 134, 244), 24);
    synth.push_tone(ToneWave::Triangle, 523, 654, 0.16F, 0.12F);
    synth.push_tone_at(ToneWave::Triangle, 659, 824, 0.18F, 0.11F, 0.11F);
    synth.push_tone_at(ToneWave::Square, 784, 980, 0.28F, 0.12F, 0.22F);
}

void finish_race(KurvaneDriftGame& game, Synth& synth) {
    Race& race = game.race;
    race.position = current_position(race);
    race.won = race.position == 1;
    race.advanced = is_advanced(game.stage, race.position);
    pay_rewards(race, game.career);
    open_stages(race, game.career, game.stage);
    note_records(race, game.career, game.stage);
    race.standings = build_standings(race);
    save::record_highscore(save::save_dir(), game.id(), race.score);
    game.save_career();
    game.screen = RaceScreen::Results;
    game.results_row = 0;
    celebrate(game, synth);
}

} // namespace

uint32_t current_position(const Race& race) {
    const auto leads = [&race](const RaceCar& rival) { return rival.progress > race.player.progress; };
    return 1 + static_cast<uint32_t>(std::ranges::count_if(race.rivals, leads));
}

bool advance_lap_progress(const RaceTrack& track, RaceCar& car) {
    constexpr auto COUNT = static_cast<int32_t>(TRACK_SAMPLES);
    constexpr int32_t LONGEST_STEP = 41; // a farther one is a short cut, or another part of the road
    constexpr int32_t LONGEST_STEP_BACK = 35;
    const LapRules& rules = track.is_sprint ? SPRINT : CIRCUIT;
    const uint32_t before = car.sample;
    car.sample = nearest_to(track, car).index;

    int32_t step = static_cast<int32_t>(car.sample) - static_cast<int32_t>(before);
    if (!track.is_sprint) {
        step = (step + COUNT) % COUNT;
        if (step >= COUNT - LONGEST_STEP_BACK) step -= COUNT;
    }
    if (step < -LONGEST_STEP_BACK || step > LONGEST_STEP) return false;
    car.progress = std::fmax(car.progress + static_cast<float>(step), 0.0F);
    if (step <= 0) return false;

    pass_checkpoints(rules, car, car.sample);
    if (before >= rules.line || car.sample < rules.line || car.checkpoints != ALL_CHECKPOINTS) return false;
    if (!track.is_sprint) car.checkpoints = 0;
    ++car.lap;
    return true;
}

bool finish_lap(KurvaneDriftGame& game, Synth& synth) {
    Race& race = game.race;
    const float lap_time = std::fmax(race.race_clock - race.lap_start, 1.0F);
    race.lap_start = race.race_clock;
    race.best_lap = race.best_lap > 0 ? std::fmin(race.best_lap, lap_time) : lap_time;

    constexpr uint32_t LAPS = 3;
    const uint32_t lap = race.player.lap;
    if (game.track.is_sprint || lap > LAPS) {
        finish_race(game, synth);
        return true;
    }
    game.show_toast(lap == LAPS ? "FINAL LAP!" : text::format("LAP {}/3!", lap), 1.8F);
    synth.push_tone(ToneWave::Square, 660, 990, 0.14F, 0.1F);
    return false;
}

} // namespace kurvane_drift
