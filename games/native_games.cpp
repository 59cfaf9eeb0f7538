#include "games/native_games.h"

namespace games {

std::vector<std::unique_ptr<Game>> native_games() { return {}; }

} // namespace games
