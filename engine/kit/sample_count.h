// What a scene's drawing costs, in samples. The kit's drawers add to it, and the scene stops a script that spends too
// much.
#pragma once

#include "engine/base/number.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>

struct SampleCount {
    uint64_t charged = 0; // estimated by what draws them
    uint64_t plotted = 0; // counted one by one
    uint64_t taken = 0;   // in truth, by what can take far more than its estimate
    uint64_t budget = std::numeric_limits<uint64_t>::max() / 4; // of this bake or frame

    // Estimates leave out what hardly matters at usual sizes. A scene that takes more than a hundred times its price
    // pays a hundredth of what it takes.
    uint64_t total() const { return std::max(num::add_saturating(charged, plotted), taken / 100); }
    bool over_budget() const { return total() > budget; }

    void charge(uint64_t samples) { charged = num::add_saturating(charged, samples); }
    // Rounds toward zero; what is negative or NaN costs nothing.
    void charge_estimate(float samples) { charge(num::to_u64(samples)); }
    void take(float samples) { taken = num::add_saturating(taken, num::to_u64(samples)); }

    // Says whether something is to be drawn that takes so many samples. What would overrun the budget wildly is charged
    // in place of being drawn: a script's mistake must not keep the console busy for hours.
    bool admit(uint64_t samples) {
        if (num::add_saturating(total(), samples) <= budget * 4) return true;
        charge(samples);
        return false;
    }
    // The same for what is charged by an estimate and can take far more, though no more than sixteen times what is
    // admitted.
    bool pay(float estimate, float takes) {
        if (!admit(num::to_u64(std::fmax(estimate, takes / 16)))) return false;
        charge_estimate(estimate);
        take(takes);
        return true;
    }
};
