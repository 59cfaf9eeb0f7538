// The games that keplow offers: the native ones, two carts that travel inside the program, and the carts folder.
#pragma once

#include "app/carts/carts.h"
#include "engine/base/file.h"
#include "engine/game/game.h"
#include "engine/record/record.h"

#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace catalogue {

using Games = std::vector<std::unique_ptr<Game>>;

// The texts of the two built-in carts.
struct BuiltinCarts {
    std::string_view tarnwick = carts::TARNWICK;
    std::string_view querlin_championship = carts::QUERLIN_CHAMPIONSHIP;
};

bool is_builtin(std::string_view id);
// The id of a game or Zumlet from the share server, which names its file, too: "shared-" and its code there.
std::string shared_id(std::string_view play_code);
// That code; empty for everything else.
std::string_view play_code(std::string_view id);

Games load_games(const BuiltinCarts& builtins = {});
// The place of a game; a built-in one that is missing is built first.
std::optional<size_t> ensure_builtin_game(Games& games, std::string_view id, const BuiltinCarts& builtins = {});
// When the carts' files were written, by the ids that their names give.
using FileTimes = std::map<std::string, file::fs::file_time_type>;
FileTimes file_times(const file::fs::path& folder);
// Adds a cart, or puts it in the place of the game with its id. Returns that place.
size_t upsert_cart_game(Games& games, CartRecord record);
// Removes games and their files; one game always stays. Returns the ids of those that are gone.
std::vector<std::string> delete_games(Games& games, std::span<const std::string> selected, const file::fs::path& data,
                                      const file::fs::path& carts);

// --- Built-in games that the player removed ---
std::vector<std::string> read_hidden_builtins(const file::fs::path& data);
// False when the card didn't take it: the game would be back at the next start.
bool set_builtin_hidden(const file::fs::path& data, std::string_view id, bool hidden);

} // namespace catalogue
