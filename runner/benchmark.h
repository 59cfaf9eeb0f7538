// How long games take to bake and to make a frame.
#pragma once

#include "engine/game/game.h"

#include <cstdint>
#include <memory>
#include <span>

namespace runner {

// Plays each game for so many frames, but at least one, and prints a table with a row for each.
void run_benchmark(std::span<const std::unique_ptr<Game>> games, uint32_t frames);

} // namespace runner
