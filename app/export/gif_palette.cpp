#include "app/export/gif_palette.h"

#include "engine/base/number.h"
#include "engine/render/colour.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <numeric>
#include <utility>

namespace wallpaper {

namespace {

constexpr size_t MAX_COLOURS = 255;
constexpr uint32_t COLOUR_BITS = 0xFFFFFF;

// A number for each colour, 0 at first.
class ColourTable {
public:
    struct Cell {
        uint32_t colour = EMPTY;
        uint32_t number = 0;
    };

    uint32_t& operator[](uint32_t colour) {
        if (last_->colour == colour) return last_->number; // most pixels look like the one before
        if (2 * used_ >= cells_.size()) grow();
        last_ = &find(colour);
        used_ += last_->colour == EMPTY;
        last_->colour = colour;
        return last_->number;
    }
    std::vector<Cell> by_colour() const {
        std::vector<Cell> cells;
        cells.reserve(used_);
        std::ranges::copy_if(cells_, std::back_inserter(cells), [](const Cell& cell) { return cell.colour != EMPTY; });
        std::ranges::sort(cells, {}, &Cell::colour);
        return cells;
    }

private:
    static constexpr uint32_t EMPTY = UINT32_MAX;

    Cell& find(uint32_t colour) {
        size_t place = (colour * 0x9E3779B1U >> 8) & (cells_.size() - 1);
        while (cells_[place].colour != EMPTY && cells_[place].colour != colour) {
            place = (place + 1) & (cells_.size() - 1);
        }
        return cells_[place];
    }
    void grow() {
        const std::vector<Cell> old = std::exchange(cells_, std::vector<Cell>(2 * cells_.size()));
        for (const Cell& cell : old) {
            if (cell.colour != EMPTY) find(cell.colour) = cell;
        }
    }

    std::vector<Cell> cells_ = std::vector<Cell>(16384); // as many as a power of two
    size_t used_ = 0;
    Cell* last_ = cells_.data(); // asked for
};

// --- Median cut ---

using Channels = std::array<uint64_t, 3>; // red, green, blue

Channels channels(uint32_t colour) { return {colour::red(colour), colour::green(colour), colour::blue(colour)}; }

// Colours that lie close together: how much they count, and the sum of their channels times that.
struct Bucket {
    uint64_t weight = 0;
    Channels sums{};

    void add(const Channels& colour, uint64_t amount) {
        weight += amount;
        for (size_t i = 0; i < 3; ++i) sums[i] += amount * colour[i];
    }
    Channels mean() const {
        Channels mean;
        for (size_t i = 0; i < 3; ++i) mean[i] = std::min<uint64_t>(sums[i] / weight, 255);
        return mean;
    }
};

// Bright and vivid colours count for more than their area: lamps and signs must not fade.
uint64_t colour_weight(const Channels& colour, uint32_t count) {
    const uint64_t brightest = std::ranges::max(colour);
    const uint64_t vividness = brightest - std::ranges::min(colour);
    const uint64_t area = std::max<uint64_t>(num::to_u64(std::ceil(std::sqrt(static_cast<double>(count)))), 1);
    return area * (1 + vividness * vividness / 1400 + brightest * brightest / 8000);
}

struct Entry {
    uint64_t weight;
    Channels colour;
};

std::vector<Entry> make_entries(std::span<const ColourTable::Cell> counts) {
    std::vector<Bucket> buckets(32 * 32 * 32);
    for (const auto& [colour, count] : counts) {
        const Channels c = channels(colour);
        buckets[c[0] / 8 * 1024 + c[1] / 8 * 32 + c[2] / 8].add(c, colour_weight(c, count));
    }
    std::vector<Entry> entries;
    for (const Bucket& bucket : buckets) {
        if (bucket.weight > 0) entries.push_back({bucket.weight, bucket.mean()});
    }
    return entries;
}

struct Box {
    std::vector<Entry> entries;
    uint64_t weight = 0;
    Channels ranges{};
    uint64_t priority = 0; // 0: can't be split

    explicit Box(std::vector<Entry> list) : entries(std::move(list)) {
        for (const Entry& entry : entries) weight += entry.weight;
        for (size_t i = 0; i < 3; ++i) {
            const auto channel = [i](const Entry& entry) { return entry.colour[i]; };
            const auto [low, high] = std::ranges::minmax(entries, {}, channel);
            ranges[i] = high.colour[i] - low.colour[i];
        }
        const uint64_t widest = std::ranges::max(ranges);
        priority = widest * widest * static_cast<uint64_t>(65 - std::countl_zero(weight));
    }
};

size_t widest_channel(const Channels& ranges) {
    if (ranges[1] >= ranges[0] && ranges[1] >= ranges[2]) return 1;
    return ranges[2] > ranges[0] ? 2 : 0;
}

// Both halves weigh about the same.
void split(std::vector<Box>& boxes, size_t place) {
    std::swap(boxes[place], boxes.back());
    const Box box = std::move(boxes.back());
    boxes.pop_back();

    std::vector<Entry> entries = box.entries;
    const size_t channel = widest_channel(box.ranges);
    std::ranges::stable_sort(entries, {}, [channel](const Entry& entry) { return entry.colour[channel]; });
    size_t first = 0;
    for (uint64_t weight = 0; first < entries.size() - 1 && weight < box.weight / 2; ++first) {
        weight += entries[first].weight;
    }
    const auto middle = entries.begin() + static_cast<ptrdiff_t>(first);
    boxes.emplace_back(std::vector(entries.begin(), middle));
    boxes.emplace_back(std::vector(middle, entries.end()));
}

uint32_t mean_colour(const Box& box) {
    Bucket all;
    for (const Entry& entry : box.entries) all.add(entry.colour, entry.weight);
    const Channels mean = all.mean();
    return static_cast<uint32_t>(mean[0] | mean[1] << 8 | mean[2] << 16);
}

std::vector<uint32_t> median_cut(std::span<const ColourTable::Cell> counts) {
    std::vector<Box> boxes;
    boxes.emplace_back(make_entries(counts));
    while (boxes.size() < MAX_COLOURS) {
        const auto best = std::ranges::max_element(boxes, {}, &Box::priority);
        if (best->priority == 0) break;
        split(boxes, static_cast<size_t>(best - boxes.begin()));
    }
    std::vector<uint32_t> palette;
    std::ranges::transform(boxes, std::back_inserter(palette), mean_colour);
    return palette;
}

// --- The frames in the palette ---

size_t nearest(std::span<const uint32_t> palette, uint32_t colour) {
    const auto distance = [colour](uint32_t other) {
        const auto square = [](uint32_t a, uint32_t b) { return (a - b) * (a - b); };
        return 3 * square(colour::red(colour), colour::red(other)) +
               4 * square(colour::green(colour), colour::green(other)) +
               2 * square(colour::blue(colour), colour::blue(other));
    };
    return static_cast<size_t>(std::ranges::min_element(palette, {}, distance) - palette.begin());
}

} // namespace

IndexedFrames index_frames(FrameSource source, size_t frames) {
    ColourTable counts;
    for (size_t i = 0; i < frames; ++i) {
        const std::vector<uint32_t>& frame = source(i);
        if (frames > 24 && i % 2 != 0) continue; // a colour of a long animation stays for more than one frame
        for (const uint32_t pixel : frame) ++counts[pixel & COLOUR_BITS];
    }
    const std::vector<ColourTable::Cell> colours = counts.by_colour();
    const bool exact = colours.size() <= MAX_COLOURS;

    IndexedFrames result;
    ColourTable places; // plus 1
    if (exact) {
        for (const auto& [colour, count] : colours) {
            result.palette.push_back(colour);
            places[colour] = static_cast<uint32_t>(result.palette.size());
        }
    } else {
        result.palette = median_cut(colours);
    }
    const auto place_of = [&](uint32_t colour) {
        uint32_t& place = places[colour];
        if (place != 0) return place - 1;
        if (exact && result.palette.size() < MAX_COLOURS) {
            result.palette.push_back(colour);
            place = static_cast<uint32_t>(result.palette.size());
        } else {
            place = static_cast<uint32_t>(nearest(result.palette, colour)) + 1;
        }
        return place - 1;
    };
    for (size_t i = 0; i < frames; ++i) {
        const std::vector<uint32_t>& frame = source(i);
        std::vector<uint8_t>& indices = result.frames.emplace_back();
        indices.reserve(frame.size());
        for (const uint32_t pixel : frame) indices.push_back(static_cast<uint8_t>(place_of(pixel & COLOUR_BITS)));
    }
    return result;
}

} // namespace wallpaper
