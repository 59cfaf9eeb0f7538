#include "games/native_games.h"

#include "games/grellmoor/game.h"
#include "games/kurvane/game.h"

namespace games {

std::vector<std::unique_ptr<Game>> native_games() {
    std::vector<std::unique_ptr<Game>> games;
    games.push_back(std::make_unique<grellmoor::GrellmoorGame>());
    games.push_back(std::make_unique<KurvaneDriftGame>());
    return games;
}

} // namespace games
