#include "app/export/border.h"

#include "engine/render/colour.h"

#include <algorithm>
#include <ranges>
#include <utility>
#include <vector>

namespace wallpaper {

uint32_t border_colour(const Canvas& frame) {
    std::vector<std::pair<uint32_t, int>> counts;
    const auto count = [&](int x, int y) {
        const uint32_t pixel = frame.at(x, y) | colour::OPAQUE;
        const auto found = std::ranges::find(counts, pixel, &std::pair<uint32_t, int>::first);
        if (found != counts.end()) {
            ++found->second;
        } else {
            counts.emplace_back(pixel, 1);
        }
    };
    for (int x = 0; x < FRAME_WIDTH; ++x) {
        count(x, 0);
        count(x, FRAME_HEIGHT - 1);
    }
    for (int y = 0; y < FRAME_HEIGHT; ++y) {
        count(0, y);
        count(FRAME_WIDTH - 1, y);
    }
    return std::ranges::max_element(counts | std::views::reverse, {}, &std::pair<uint32_t, int>::second)->first;
}

} // namespace wallpaper
