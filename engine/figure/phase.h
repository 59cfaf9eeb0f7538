// Where a repeating motion stands.
#pragma once

#include <cmath>

namespace figure {

// The fraction of t, 0 to below 1. A t just below 0 rounds up to 1 and begins anew, as NaN does.
inline float phase_of(float t) {
    const float phase = t - std::floor(t);
    return phase < 1 ? phase : 0;
}

} // namespace figure
