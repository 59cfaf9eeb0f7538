// A cart of keplow-fuzz play, and what comes of playing it.
#pragma once

#include "tests/fuzz/play/rules.h"

#include <cstdint>
#include <optional>
#include <string>

struct TestCart {
    std::string text;
    bool mixed = true; // else a changed sample: it may be nonsense, so only a crash counts
};

// The same for the same seed.
TestCart make_test_cart(uint64_t seed);

// The broken rule, if any.
using Verdict = std::optional<Complaint>;

// Plays in a process of its own, since a crash is a finding, too.
class Trial {
public:
    uint64_t seed = 0;

    Trial(const TestCart& cart, uint64_t seed);
    Verdict wait();
    // The one of these that ends first.
    static size_t first_to_end(const std::vector<Trial>& trials);

private:
    int process_ = 0;
    int result_ = -1;
    std::string saves_; // the folder of what it saves
};
