// keplow-fuzz TARGET COUNT [SEED]: feeds random and mutated inputs to one of the readers.
//
//     scripts/build sanitize keplow-fuzz && build/sanitize/keplow-fuzz json 1000000
//
// Inputs start from the files in tests/fuzz/samples/TARGET. Each depends on its own seed alone, so the one that
// breaks something is made again by the command that the report names.
//
// keplow-fuzz play COUNT [SEED] makes whole carts, plays them, and asks after every frame what any player takes for
// granted. keplow-fuzz shrink SEED prints what is left of such a cart when all that doesn't matter is taken away.
#include "engine/base/text.h"
#include "tests/fuzz/inputs.h"
#include "tests/fuzz/play/commands.h"

#include <algorithm>
#include <cstdio>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

// In a process of its own, since a broken reader may end it. `done` counts the inputs that went well.
bool run_inputs(const FuzzTarget& target, uint64_t count, uint64_t seed, volatile uint64_t& done) {
    const Samples samples = load_samples(target.name);
    const pid_t child = ::fork();
    if (child == 0) {
        for (uint64_t i = 0; i < count; ++i) {
            ::alarm(240); // an input that never ends counts as a failure
            target.run(make_input(target, samples, seed + i));
            done = i + 1;
        }
        ::_exit(0);
    }
    int status = 0;
    return ::waitpid(child, &status, 0) == child && status == 0;
}

} // namespace

int main(int argc, char** argv) {
    const std::string_view name = argc > 1 ? argv[1] : "";
    const std::optional<uint64_t> count = text::read_u64(argc > 2 ? argv[2] : "");
    const std::optional<uint64_t> seed = text::read_u64(argc > 3 ? argv[3] : "1");
    if (name == "play" && count && seed) return play_carts(*count, *seed);
    if (name == "shrink" && count) return shrink_cart(*count);
    const FuzzTarget* target = std::ranges::find(FUZZ_TARGETS, name, &FuzzTarget::name);
    if (target == std::end(FUZZ_TARGETS) || !count || !seed) {
        std::fputs("usage: keplow-fuzz TARGET COUNT [SEED]\n       keplow-fuzz shrink SEED\ntargets:", stderr);
        for (const FuzzTarget& known : FUZZ_TARGETS) std::fprintf(stderr, " %s", known.name.data());
        std::fputs("\n", stderr);
        return 2;
    }
    void* shared = ::mmap(nullptr, sizeof(uint64_t), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
    volatile uint64_t& done = *static_cast<uint64_t*>(shared);
    if (!run_inputs(*target, *count, *seed, done)) {
        const uint64_t failed = *seed + done;
        std::puts(text::format("failed; the same input again: keplow-fuzz {} 1 {}", name, failed).c_str());
        return 1;
    }
    std::puts(text::format("{}: {} inputs went well", name, *count).c_str());
    return 0;
}
