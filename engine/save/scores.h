// Best scores and the progress of survivor carts: text files in the save folder, a line for each entry. A line that
// does not read costs nothing but itself.
#pragma once

#include "engine/base/result.h"
#include "engine/save/rogue_meta.h"

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace save {

struct BestScore {
    std::string key; // file_key of the game's id
    uint32_t score = 0;
};

// In file order; empty without a file.
std::vector<BestScore> load_highscores(const std::filesystem::path& folder);

struct RecordedScore {
    uint32_t best = 0; // the higher one
    bool new_best = false;
    bool stored = true; // false: the card did not take the new best
};
RecordedScore record_highscore(const std::filesystem::path& folder, std::string_view id, uint32_t score);

// The defaults without a file; nothing when there is a file that cannot be read.
std::optional<RogueMeta> read_rogue_progress(const std::filesystem::path& folder, std::string_view id);
Result<> write_rogue_progress(const std::filesystem::path& folder, std::string_view id, const RogueMeta& meta);

} // namespace save
