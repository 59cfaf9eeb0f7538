#include "tests/fuzz/inputs.h"

#include "engine/base/file.h"
#include "tests/fuzz/json_changes.h"

#include <algorithm>

namespace {

std::string random_bytes(Chooser& random) {
    std::string out(random.below(40), '\0');
    for (char& byte : out) byte = static_cast<char>(random.next());
    return out;
}

// A short piece of any sample, or of the input itself: keywords, brackets and headers turn up where none belong.
std::string piece_of(std::string_view text, Chooser& random) {
    const size_t start = random.below(text.size());
    return std::string(text.substr(start, 1 + random.below(random.below(8) == 0 ? 400 : 12)));
}

void mutate(std::string& input, const Samples& samples, Chooser& random) {
    const size_t at = random.below(input.size());
    const size_t few = 1 + random.below(random.below(8) == 0 ? 400 : 6);
    switch (random.below(8)) {
    case 0:
        if (!input.empty()) input[at] = static_cast<char>(input[at] ^ 1 << random.below(8));
        break;
    case 1:
        if (!input.empty()) input[at] = static_cast<char>(random.next());
        break;
    case 2: { // the ends of the number ranges
        constexpr uint8_t LIMITS[] = {0, 1, 0x7F, 0x80, 0xFF};
        const size_t end = std::min(input.size(), at + 4);
        for (size_t i = at; i < end; ++i) input[i] = static_cast<char>(LIMITS[random.below(std::size(LIMITS))]);
        break;
    }
    case 3: input.erase(at, few); break;
    case 4: input.insert(at, random_bytes(random)); break;
    case 5: input.insert(at, piece_of(input, random)); break;
    case 6: input.insert(at, piece_of(samples[random.below(samples.size())], random)); break;
    case 7: { // one piece many times: deep nesting and long lists
        const std::string piece = piece_of(input, random);
        for (size_t i = random.below(100); i > 0; --i) input.insert(at, piece);
        break;
    }
    }
}

} // namespace

Samples load_samples(std::string_view target) {
    std::vector<std::filesystem::path> paths;
    for (const auto& entry : std::filesystem::directory_iterator(std::filesystem::path(FUZZ_SAMPLES) / target)) {
        paths.push_back(entry.path());
    }
    std::ranges::sort(paths);
    Samples samples;
    for (const auto& path : paths) samples.push_back(file::read(path).value());
    return samples;
}

std::string make_input(const FuzzTarget& target, const Samples& samples, uint64_t seed) {
    Chooser random{seed};
    if (target.takes_json && random.below(4) > 0) return change_json(samples, random);
    if (random.below(16) == 0) return random_bytes(random);
    std::string input = samples[random.below(samples.size())];
    for (size_t changes = 1 + random.below(random.below(4) == 0 ? 30 : 4); changes > 0; --changes) {
        mutate(input, samples, random);
    }
    return input;
}
