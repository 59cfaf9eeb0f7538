// The racing game's progress, and the text file in the save folder that keeps it.
#pragma once

#include <array>
#include <cstdint>
#include <filesystem>

struct RaceCareer {
    uint32_t coins = 0; // yen

    // One bit for each car or stage; the first of both is always open.
    uint8_t unlocked_cars = 1;
    uint8_t unlocked_tracks = 1;
    uint8_t trophies = 0;       // stages won
    uint8_t cleared_tracks = 0; // stages finished well enough to advance

    uint8_t selected_car = 0;                             // 0 to 5; may still be locked
    std::array<std::array<uint8_t, 5>, 6> car_upgrades{}; // level of each car's parts, 0 to 5

    // By stage.
    std::array<uint32_t, 6> best_scores{};
    std::array<uint32_t, 6> best_times_ds{}; // tenths of a second; 0: none yet

    bool has_car(uint32_t car) const { return (unlocked_cars >> car & 1) != 0; }
    bool has_stage(uint32_t stage) const { return (unlocked_tracks >> stage & 1) != 0; }

    bool operator==(const RaceCareer&) const = default;
};

namespace save {

std::filesystem::path race_career_path(const std::filesystem::path& folder);
// The defaults without a file; a line that does not read costs nothing but itself.
RaceCareer load_race_career(const std::filesystem::path& folder);
// Says on standard error when it fails, and returns false.
bool save_race_career(const std::filesystem::path& folder, const RaceCareer& career);

} // namespace save
