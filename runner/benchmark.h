// How long the native games take to bake and to make a frame.
#pragma once

#include <cstdint>

namespace runner {

// Prints a table with a row for each game.
void run_benchmark(uint32_t frames);

} // namespace runner
