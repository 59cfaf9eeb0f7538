// Which texts were drawn: for tests that look at whole screens.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

struct DrawnText {
    int x, y;
    std::string text;
    uint32_t colour; // as it came out
    int scale;
};

// Lists what its thread draws for as long as it lives; one at a time.
struct TextWatch {
    std::vector<DrawnText> texts;

    TextWatch();
    ~TextWatch();
    TextWatch(const TextWatch&) = delete;
};
