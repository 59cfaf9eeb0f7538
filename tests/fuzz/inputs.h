// What keplow-fuzz feeds: samples, and what chance makes of them.
#pragma once

#include "tests/fuzz/targets.h"

#include <cstdint>
#include <string>
#include <vector>

using Samples = std::vector<std::string>;

Samples load_samples(std::string_view target);
std::string make_input(const FuzzTarget& target, const Samples& samples, uint64_t seed);
