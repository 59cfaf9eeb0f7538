// The bench's player: presses the same buttons in every game, looks at the screen and listens.
#pragma once

#include "runner/bench/bench.h"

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

// The frame with the texts that stand over it while it is played.
Canvas capture_frame(Game& game, RenderContext& context);
// Differs when the player reads something else.
std::string hud_fingerprint(const StatusLine& status);

// In percent of the pixels.
double pixel_change(const Canvas& before, const Canvas& after);

struct ColorStats {
    uint32_t unique = 0;
    double dominant_pct = 0; // of the most frequent colour
};
ColorStats color_stats(const Canvas& picture);

} // namespace bench
