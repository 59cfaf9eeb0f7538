// What a scene's drawing costs, in samples. The kit's drawers add to it, and the scene stops a script that spends too
// much.
#pragma once

#include "engine/base/number.h"

#include <cmath>
#include <cstdint>
#include <limits>

struct SampleCount {
    uint64_t charged = 0; // estimated by what draws them
    uint64_t plotted = 0; // counted one by one
    uint64_t budget = std::numeric_limits<uint64_t>::max() / 4; // of this bake or frame

    uint64_t total() const { return num::add_saturating(charged, plotted); }
    bool over_budget() const { return total() > budget; }

    void charge(uint64_t samples) { charged = num::add_saturating(charged, samples); }
    // Rounds toward zero; what is negative or NaN costs nothing.
    void charge_estimate(float samples) { charge(num::to_u64(samples)); }

    // Estimates leave out what hardly matters at usual sizes. What takes more than a hundred times as long pays for it.
    static uint64_t price(float estimate, float taken) { return num::to_u64(std::fmax(estimate, taken / 100)); }

    // Says whether something is to be drawn that takes so many samples. What would overrun the budget wildly is charged
    // in place of being drawn: a script's mistake must not keep the console busy for hours.
    bool admit(uint64_t samples) {
        if (num::add_saturating(total(), samples) <= budget * 4) return true;
        charge(samples);
        return false;
    }
};
