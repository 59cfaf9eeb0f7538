#include "tests/fuzz/play/commands.h"
#include "tests/fuzz/play/trial.h"

#include "engine/base/text.h"

#include <algorithm>
#include <cstdio>
#include <map>
#include <thread>
#include <vector>

int play_carts(uint64_t count, uint64_t first_seed) {
    std::map<std::string, uint32_t> broken; // by rule
    std::vector<Trial> running;
    const size_t side_by_side = std::max(std::thread::hardware_concurrency(), 1U);
    uint64_t started = 0;
    for (uint64_t ended = 0; ended < count; ++ended) {
        for (; started < count && running.size() < side_by_side; ++started) {
            const uint64_t seed = first_seed + started;
            running.emplace_back(make_test_cart(seed), seed);
        }
        const auto trial = running.begin() + static_cast<ptrdiff_t>(Trial::first_to_end(running));
        const uint64_t seed = trial->seed;
        const Verdict verdict = trial->wait();
        running.erase(trial);
        if (!verdict) continue;
        ++broken[verdict->rule];
        std::puts(text::format("seed {}: {}: {}", seed, verdict->rule, verdict->what).c_str());
        std::fflush(stdout);
    }
    std::puts(text::format("play: {} carts, {} rules broken", count, broken.size()).c_str());
    for (const auto& [rule, times] : broken) std::puts(text::format("{} times: {}", times, rule).c_str());
    if (!broken.empty()) std::puts("keplow-fuzz shrink SEED prints the smallest such cart");
    return broken.empty() ? 0 : 1;
}
