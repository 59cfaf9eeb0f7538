// What the bench makes of its measurements.
#pragma once

#include "runner/bench/bench.h"

namespace bench {

// Writes the points, the grade, the warnings and the verdict.
void score(BenchResult& result);

} // namespace bench
