// The games that are written in C++.
#pragma once

#include "engine/game/game.h"

#include <memory>
#include <vector>

namespace games {

std::vector<std::unique_ptr<Game>> native_games();

} // namespace games
