#include "engine/save/scores.h"

#include "engine/base/file.h"
#include "engine/save/entries.h"
#include "engine/save/files.h"

#include <algorithm>
#include <cstdio>

namespace save {

namespace fs = std::filesystem;

namespace {

constexpr uint32_t FIRST_CARDS = 0x13FF; // always in the pool
constexpr uint8_t LAST_HERO = 3;

fs::path score_path(const fs::path& folder) { return folder / "highscores.txt"; }
fs::path progress_path(const fs::path& folder, std::string_view id) {
    return folder / text::format("rogue_{}.txt", file_key(id));
}

std::vector<BestScore> parse_scores(std::string_view content) {
    std::vector<BestScore> scores;
    for (const Entry& entry : entries(content)) {
        const std::optional<uint32_t> score = read_number<uint32_t>(entry.value);
        if (!score) continue;
        const std::string key = file_key(entry.key);
        const auto known = std::ranges::find(scores, key, &BestScore::key);
        if (known == scores.end()) {
            scores.push_back({key, *score});
        } else {
            known->score = std::max(known->score, *score);
        }
    }
    return scores;
}

void read_entry(const Entry& entry, RogueMeta& meta) {
    const auto byte = read_number<uint8_t>(entry.value);
    const auto number = read_number<uint32_t>(entry.value);
    if (entry.key == "coins" && number) meta.coins = *number;
    if (entry.key == "cards" && number) meta.cards = *number | FIRST_CARDS;
    if (entry.key == "seen_cards" && number) meta.seen_cards = *number;
    if (entry.key == "heroes" && byte) meta.heroes = *byte | 1;
    if (entry.key == "selected_hero" && byte) meta.selected_hero = std::min(*byte, LAST_HERO);
    if (entry.key == "shards" && byte) meta.flames = *byte & 0xF;
    if (entry.key == "true_ending") {
        meta.true_ending = entry.value == "1" || text::equal_ignoring_case(entry.value, "true");
    }
    if (entry.key == "levels") read_numbers(entry.value, meta.card_levels, CARD_LEVEL_LIMIT);
}

Result<> write_highscores(const fs::path& folder, const std::vector<BestScore>& scores) {
    std::string out;
    for (const BestScore& best : scores) text::append(out, "{}={}\n", best.key, best.score);
    return file::write_atomic(score_path(folder), out);
}

} // namespace

std::vector<BestScore> load_highscores(const fs::path& folder) {
    return parse_scores(read_if_there(score_path(folder)).value_or(""));
}

RecordedScore record_highscore(const fs::path& folder, std::string_view id, uint32_t score) {
    const std::optional<std::string> content = read_if_there(score_path(folder));
    std::vector<BestScore> scores = parse_scores(content.value_or(""));
    const std::string key = file_key(id);
    auto entry = std::ranges::find(scores, key, &BestScore::key);
    const uint32_t previous = entry == scores.end() ? 0 : entry->score;
    if (score <= previous) return {.best = previous};

    if (entry == scores.end()) entry = scores.insert(scores.end(), {key, 0});
    entry->score = score;
    // A table that is there but unreadable today is not replaced by this one score.
    const Result<> written = content ? write_highscores(folder, scores) : fail("the other scores can't be read");
    if (!written) std::fprintf(stderr, "[save] best score: %s\n", written.error().c_str());
    return {.best = score, .new_best = true, .stored = written.has_value()};
}

std::optional<RogueMeta> read_rogue_progress(const fs::path& folder, std::string_view id) {
    const std::optional<std::string> content = read_if_there(progress_path(folder, id));
    if (!content) return std::nullopt;
    RogueMeta meta;
    for (const Entry& entry : entries(*content)) read_entry(entry, meta);
    return meta;
}

Result<> write_rogue_progress(const fs::path& folder, std::string_view id, const RogueMeta& meta) {
    std::string out;
    text::append(out, "coins={}\n", meta.coins);
    text::append(out, "heroes={}\n", meta.heroes | 1);
    text::append(out, "cards={}\n", meta.cards | FIRST_CARDS);
    text::append(out, "selected_hero={}\n", std::min(meta.selected_hero, LAST_HERO));
    text::append(out, "shards={}\n", meta.flames & 0xF);
    text::append(out, "seen_cards={}\n", meta.seen_cards);
    text::append(out, "true_ending={}\n", meta.true_ending ? 1 : 0);
    text::append(out, "levels={}\n", number_list(meta.card_levels));
    return file::write_atomic(progress_path(folder, id), out);
}

} // namespace save
