// What keplow-fuzz does with whole carts. Both give the program's exit code.
#pragma once

#include <cstdint>

// Plays as many carts as this, and prints the seed and the broken rule of each that shows a fault.
int play_carts(uint64_t count, uint64_t first_seed);
// Prints the smallest cart found that breaks the same rule as the one from this seed.
int shrink_cart(uint64_t seed);
