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
    Trial(const TestCart& cart, uint64_t seed);
    Verdict wait();

private:
    int process_ = 0;
    int result_ = -1;
    std::string saves_; // the folder of what it saves
};
