#include "engine/save/career.h"

#include "engine/save/entries.h"
#include "engine/save/files.h"

#include <algorithm>
#include <cstdio>

namespace save {

namespace fs = std::filesystem;

namespace {

constexpr uint8_t LAST_CAR = 5;
constexpr uint8_t TOP_LEVEL = 5;

void read_upgrades(const Entry& entry, RaceCareer& career) {
    constexpr std::string_view PREFIX = "car_upg_";
    // Files from the time when one car had upgrades name none.
    const bool first_car = entry.key == "upgrades";
    if (!first_car && !entry.key.starts_with(PREFIX)) return;
    const auto car = first_car ? 0 : read_number<uint32_t>(entry.key.substr(PREFIX.size()));
    if (car && *car <= LAST_CAR) read_numbers(entry.value, career.car_upgrades[*car], TOP_LEVEL);
}

void read_entry(const Entry& entry, RaceCareer& career) {
    const auto coins = read_number<uint32_t>(entry.value);
    const auto byte = read_number<uint8_t>(entry.value);
    if (entry.key == "coins" && coins) career.coins = *coins;
    if (entry.key == "unlocked_cars" && byte) career.unlocked_cars = *byte | 1;
    if (entry.key == "selected_car" && byte) career.selected_car = std::min(*byte, LAST_CAR);
    if (entry.key == "unlocked_tracks" && byte) career.unlocked_tracks = *byte | 1;
    if (entry.key == "trophies" && byte) career.trophies = *byte;
    if (entry.key == "cleared_tracks" && byte) career.cleared_tracks = *byte;
    if (entry.key == "best_scores") read_numbers(entry.value, career.best_scores);
    if (entry.key == "best_times_ds") read_numbers(entry.value, career.best_times_ds);
    read_upgrades(entry, career);
}

} // namespace

fs::path race_career_path(const fs::path& folder) {
    return folder / text::format("kurvane_{}.txt", file_key("kurvane-drift"));
}

RaceCareer load_race_career(const fs::path& folder) {
    RaceCareer career;
    const std::string content = read_if_there(race_career_path(folder)).value_or("");
    for (const Entry& entry : entries(content)) read_entry(entry, career);
    return career;
}

bool save_race_career(const fs::path& folder, const RaceCareer& career) {
    std::string out;
    text::append(out, "coins={}\n", career.coins);
    text::append(out, "unlocked_cars={}\n", career.unlocked_cars | 1);
    text::append(out, "selected_car={}\n", std::min(career.selected_car, LAST_CAR));
    text::append(out, "unlocked_tracks={}\n", career.unlocked_tracks | 1);
    text::append(out, "trophies={}\n", career.trophies);
    text::append(out, "cleared_tracks={}\n", career.cleared_tracks);
    text::append(out, "best_scores={}\n", number_list(career.best_scores));
    text::append(out, "best_times_ds={}\n", number_list(career.best_times_ds));
    for (uint32_t car = 0; car <= LAST_CAR; ++car) {
        auto levels = career.car_upgrades[car];
        for (uint8_t& level : levels) level = std::min(level, TOP_LEVEL);
        text::append(out, "car_upg_{}={}\n", car, number_list(levels));
    }

    const SaveResult<> written = write_file_atomic(race_career_path(folder), out);
    if (!written) std::fprintf(stderr, "[save] race career: %s\n", written.error().message().c_str());
    return written.has_value();
}

} // namespace save
