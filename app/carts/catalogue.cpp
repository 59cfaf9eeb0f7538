#include "app/carts/catalogue.h"

#include "app/menus/settings_files.h"
#include "engine/base/core_worker.h"
#include "engine/cart/cart_game.h"
#include "engine/cart/cart_store.h"
#include "engine/cart/read/load.h"
#include "engine/record/fields.h"
#include "engine/save/files.h"
#include "games/native_games.h"

#include <algorithm>
#include <array>
#include <cstdio>

namespace catalogue {

namespace fs = file::fs;

namespace {

constexpr std::string_view TARNWICK = "tarnwick";
// In the order in which the catalogue shows them.
constexpr std::array<std::string_view, 4> BUILTIN_IDS{"grellmoor", TARNWICK, "kurvane-drift", CHAMPIONSHIP_ID};

constexpr std::string_view SHARED = "shared-"; // before the code of what comes from the share server

std::optional<size_t> builtin_rank(std::string_view id) {
    const auto found = std::ranges::find(BUILTIN_IDS, id);
    if (found == BUILTIN_IDS.end()) return std::nullopt;
    return found - BUILTIN_IDS.begin();
}

std::optional<size_t> find_game(const Games& games, std::string_view id) {
    const auto found = std::ranges::find(games, id, [](const auto& game) -> std::string_view { return game->id(); });
    if (found == games.end()) return std::nullopt;
    return found - games.begin();
}

fs::path hidden_list(const fs::path& data) { return data / "hidden_builtins.txt"; }

// --- The carts folder ---

std::vector<fs::path> cart_files(const fs::path& folder) {
    std::vector<fs::path> paths;
    std::error_code error; // no folder, no carts
    fs::directory_iterator listing(folder, error);
    while (std::optional<fs::path> path = cart_store::next_json_file(listing)) paths.push_back(std::move(*path));
    std::ranges::sort(paths);
    return paths;
}

// A cart is known by its file's name, whatever its text says.
std::optional<std::string> id_of_file(const fs::path& path) {
    const std::string name = path.stem().string();
    if (!text::is_utf8(name)) return std::nullopt;
    return cart::slug(name);
}

void log_skipped(const fs::path& path, std::string_view why) {
    std::fputs(text::format("[carts] skip {}: {}\n", path.string(), why).c_str(), stderr);
}

Result<CartRecord> load_file(const fs::path& path) { return cart::load_cart(TRY(file::read_text(path))); }

std::optional<CartRecord> read_cart(const fs::path& path) {
    Result<CartRecord> record = load_file(path);
    if (!record) {
        log_skipped(path, record.error());
        return std::nullopt;
    }
    if (std::optional<std::string> id = id_of_file(path)) record->id = std::move(*id);
    return std::move(*record);
}

struct GameFile {
    fs::path path;
    std::unique_ptr<Game> game;
};

// All files that can be read, on both cores: a player may have hundreds.
std::vector<GameFile> read_games(const fs::path& folder) {
    std::vector<GameFile> files;
    for (fs::path& path : cart_files(folder)) files.push_back({std::move(path), nullptr});
    pixel_core::share_items(files.size(), [&](size_t i, bool) {
        const fs::path& path = files[i].path;
        if (std::optional<CartRecord> record = read_cart(path)) {
            files[i].game = std::make_unique<CartGame>(std::move(*record), [path] { return read_cart(path); });
        }
    });
    std::erase_if(files, [](const GameFile& file) { return !file.game; });
    return files;
}

// The file that a game came from. Several names can give one id: load_games takes the first that it can read, and the
// others are other games.
std::optional<fs::path> file_of_game(std::span<const fs::path> files, std::string_view game_id) {
    const std::string id = cart::slug(game_id); // the id of a cart made today may be longer than its file's name
    std::optional<fs::path> unreadable;
    for (const fs::path& path : files) {
        const std::optional<std::string> named = id_of_file(path);
        if (named && *named != id) continue;
        const std::optional<CartRecord> record = read_cart(path);
        if (record && cart::slug(record->id) == id) return path;
        if (named && !unreadable) unreadable = path;
    }
    return unreadable;
}

// --- Building and deleting ---

std::unique_ptr<Game> build_builtin_game(std::string_view id, const BuiltinCarts& builtins) {
    Games candidates;
    if (id == TARNWICK || id == CHAMPIONSHIP_ID) {
        auto game = cart::game_from_json(id == TARNWICK ? builtins.tarnwick : builtins.querlin_championship);
        if (game) candidates.push_back(std::move(*game));
    } else {
        candidates = games::native_games();
    }
    const std::optional<size_t> index = find_game(candidates, id);
    return index ? std::move(candidates[*index]) : nullptr;
}

bool delete_game(std::string_view id, const fs::path& data, std::span<const fs::path> carts) {
    if (builtin_rank(id)) {
        if (!set_builtin_hidden(data, id, true)) return false;
    } else if (const std::optional<fs::path> path = file_of_game(carts, id)) {
        if (!file::remove(*path)) return false;
    }
    (void)file::remove(data / "thumbs" / (save::file_key(id) + ".png"));
    return true;
}

} // namespace

bool is_builtin(std::string_view id) { return builtin_rank(id).has_value(); }

std::string shared_id(std::string_view play_code) { return text::format("{}{}", SHARED, play_code); }

std::string_view play_code(std::string_view id) { return id.starts_with(SHARED) ? id.substr(SHARED.size()) : ""; }

Games load_games(const BuiltinCarts& builtins) {
    Games games = games::native_games();
    if (auto game = cart::game_from_json(builtins.tarnwick)) {
        games.insert(games.begin() + (games.empty() ? 0 : 1), std::move(*game));
    }
    if (auto game = cart::game_from_json(builtins.querlin_championship)) games.push_back(std::move(*game));

    for (GameFile& file : read_games(cart_store::carts_dir())) {
        const std::string& id = file.game->id();
        if (find_game(games, id)) {
            log_skipped(file.path, text::format("there is another game called {}", id));
        } else {
            games.push_back(std::move(file.game));
        }
    }
    return games;
}

std::optional<size_t> ensure_builtin_game(Games& games, std::string_view id, const BuiltinCarts& builtins) {
    if (const std::optional<size_t> index = find_game(games, id)) return index;
    const std::optional<size_t> rank = builtin_rank(id);
    if (!rank) return std::nullopt;
    std::unique_ptr<Game> game = build_builtin_game(id, builtins);
    if (!game) return std::nullopt;

    const auto place = std::ranges::find_if_not(games, [&](const auto& other) {
        const std::optional<size_t> other_rank = builtin_rank(other->id());
        return other_rank && *other_rank <= *rank;
    });
    const size_t index = static_cast<size_t>(place - games.begin());
    games.insert(place, std::move(game));
    return index;
}

FileTimes file_times(const fs::path& folder) {
    FileTimes times;
    for (const fs::path& path : cart_files(folder)) {
        std::error_code error;
        const fs::file_time_type time = fs::last_write_time(path, error);
        if (const std::optional<std::string> id = id_of_file(path); id && !error) times.emplace(*id, time);
    }
    return times;
}

size_t upsert_cart_game(Games& games, CartRecord record) {
    auto game = std::make_unique<CartGame>(std::move(record));
    if (const std::optional<size_t> index = find_game(games, game->id())) {
        games[*index] = std::move(game);
        return *index;
    }
    games.push_back(std::move(game));
    return games.size() - 1;
}

std::vector<std::string> delete_games(Games& games, std::span<const std::string> selected, const fs::path& data,
                                      const fs::path& carts) {
    std::vector<std::string> ids;
    for (const std::string& id : selected) {
        if (find_game(games, id) && std::ranges::find(ids, id) == ids.end()) ids.push_back(id);
    }
    if (!ids.empty() && ids.size() == games.size()) ids.pop_back();

    const std::vector<fs::path> files = cart_files(carts);
    std::erase_if(ids, [&](const std::string& id) { return !delete_game(id, data, files); });
    std::erase_if(games, [&](const auto& game) { return std::ranges::find(ids, game->id()) != ids.end(); });
    return ids;
}

// --- Built-in games that the player removed ---

std::vector<std::string> read_hidden_builtins(const fs::path& data) {
    return app::read_nonempty_lines(file::read(hidden_list(data)).value_or(""));
}

bool set_builtin_hidden(const fs::path& data, std::string_view id, bool hidden) {
    std::vector<std::string> ids = read_hidden_builtins(data);
    const bool listed = std::ranges::find(ids, id) != ids.end();
    if (!builtin_rank(id) || listed == hidden) return true;
    if (hidden) {
        ids.emplace_back(id);
    } else {
        std::erase(ids, id);
    }
    return save::write_file_atomic(hidden_list(data), text::join(ids, "\n")).has_value();
}

} // namespace catalogue
