// The bench's player: presses the same buttons in every game, looks at the screen and listens.
#pragma once

#include "engine/render/canvas.h"
#include "runner/bench/bench.h"

#include <chrono>

namespace bench {

// What the player saw, in this order.
struct Pictures {
    Canvas first;
    Canvas waited; // nobody has played until here
    Canvas started;
    Canvas middle;
    Canvas end;
};

// Plays for `frames_run` frames and writes what is measured into the result.
Pictures play(Game& game, BenchResult& result);

// How long the action takes.
template <class Action>
double milliseconds(Action action) {
    const auto start = std::chrono::steady_clock::now();
    action();
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
}

// In percent of the pixels.
double pixel_change(const Canvas& before, const Canvas& after);

} // namespace bench
