// What keplow-fuzz does with whole carts. Both functions give the program's exit code.
//
// A seed makes a cart in which features meet (cart_maker.h); each fourth makes a changed sample instead, which must only
// not crash (changed_carts.cpp). Every cart is played in a process of its own (trial.h): a player with buttons (player.h)
// looks for ways (ways.h) to the goal, and after every frame a referee goes through the rules (rules.h).
#pragma once

#include <cstdint>

// Plays as many carts as this, and prints the seed and the broken rule of each that shows a fault.
int play_carts(uint64_t count, uint64_t first_seed);
// Prints the smallest cart found that breaks the same rule as the one from this seed.
int shrink_cart(uint64_t seed);
