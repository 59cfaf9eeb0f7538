#include "engine/pixel_core/palette.h"

#include "engine/base/core_worker.h"
#include "engine/base/number.h"
#include "engine/render/colour.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace pixel_core {
namespace {

constexpr size_t MAX_COLOURS = 256;
constexpr uint32_t LEVELS = 32; // of each channel of the table's cells

OkLab operator-(OkLab a, OkLab b) { return {a.lightness - b.lightness, a.a - b.a, a.b - b.b}; }
OkLab along(OkLab from, OkLab way, float part) {
    return {from.lightness + way.lightness * part, from.a + way.a * part, from.b + way.b * part};
}
OkLab between(OkLab a, OkLab b) { return along(a, b - a, 0.5F); }
float dot(OkLab a, OkLab b) { return a.lightness * b.lightness + a.a * b.a + a.b * b.b; }
float distance(OkLab a, OkLab b) { return std::sqrt(dot(a - b, a - b)); }

OkLab linear_to_oklab(float r, float g, float b) {
    const auto root = [](float value) { return std::cbrt(std::fmax(value, 0.0F)); };
    const float l = root(0.4122214708F * r + 0.5363325363F * g + 0.0514459929F * b);
    const float m = root(0.2119034982F * r + 0.6806995451F * g + 0.1073969566F * b);
    const float s = root(0.0883024619F * r + 0.2817188376F * g + 0.6299787005F * b);
    return {0.2104542553F * l + 0.7936177850F * m - 0.0040720468F * s,
            1.9779984951F * l - 2.4285922050F * m + 0.4505937099F * s,
            0.0259040371F * l + 0.7827717662F * m - 0.8086757660F * s};
}

uint32_t to_byte(float linear) { return num::to_u8(linear_to_srgb(num::clamp(linear, 0.0F, 1.0F)) * 255.0F + 0.5F); }

// Another colour of the palette, seen from the one that it is a neighbour of.
struct Neighbour {
    OkLab way;
    float length = 0; // squared
    uint8_t index = 0;
};

// For each colour the others that are near enough to be mixed with it without looking grainy. Hue counts more here.
std::vector<std::vector<Neighbour>> find_neighbours(std::span<const OkLab> colours) {
    constexpr float HUE_WEIGHT = 3.5F;
    constexpr float REACH = 0.0784F;
    std::vector<std::vector<Neighbour>> neighbours(colours.size());
    for (size_t i = 0; i < colours.size(); ++i) {
        for (size_t j = 0; j < colours.size(); ++j) {
            const OkLab way = colours[j] - colours[i];
            const float length = dot(way, way);
            if (length < 0.000001F) continue; // the same colour again
            const OkLab weighted = {way.lightness, way.a * HUE_WEIGHT, way.b * HUE_WEIGHT};
            if (dot(weighted, weighted) <= REACH) neighbours[i].push_back({way, length, static_cast<uint8_t>(j)});
        }
    }
    return neighbours;
}

// Around all colours of some neighbouring cells.
struct Ball {
    OkLab middle;
    float radius = 0;
};

// The table's cells in blocks of 4 by 4 by 4, and these in parts of 2 by 2 by 2.
struct BlockPart {
    Ball ball;
    std::array<OkLab, 8> colours;
};
struct CellBlock {
    Ball ball;
    std::array<BlockPart, 8> parts;
};
constexpr uint32_t BLOCKS = LEVELS / 4; // along each channel
constexpr uint32_t BLOCK_COUNT = BLOCKS * BLOCKS * BLOCKS;

// On both cores.
void for_each_block(FunctionRef<void(uint32_t)> work) {
    const auto run = [work](uint32_t first) {
        for (uint32_t block = first; block < first + BLOCK_COUNT / 2; ++block) work(block);
    };
    share_work([&] { run(0); }, [&] { run(BLOCK_COUNT / 2); });
}

uint32_t cell_index(uint32_t block, uint32_t part, uint32_t cell) {
    const uint32_t r = block / (BLOCKS * BLOCKS) * 4 + part / 4 * 2 + cell / 4;
    const uint32_t g = block / BLOCKS % BLOCKS * 4 + part / 2 % 2 * 2 + cell / 2 % 2;
    const uint32_t b = block % BLOCKS * 4 + part % 2 * 2 + cell % 2;
    return r << 10 | g << 5 | b;
}

CellBlock make_block(uint32_t index, std::span<const float, LEVELS> linear) {
    CellBlock block;
    for (uint32_t p = 0; p < 8; ++p) {
        BlockPart& part = block.parts[p];
        for (uint32_t i = 0; i < 8; ++i) {
            const uint32_t cell = cell_index(index, p, i);
            part.colours[i] = linear_to_oklab(linear[cell >> 10], linear[cell >> 5 & 31], linear[cell & 31]);
        }
        part.ball.middle = between(part.colours.front(), part.colours.back());
        for (const OkLab colour : part.colours) {
            part.ball.radius = std::fmax(part.ball.radius, distance(colour, part.ball.middle));
        }
    }
    block.ball.middle = between(block.parts.front().ball.middle, block.parts.back().ball.middle);
    for (const BlockPart& part : block.parts) {
        const float reach = distance(part.ball.middle, block.ball.middle) + part.ball.radius;
        block.ball.radius = std::fmax(block.ball.radius, reach);
    }
    return block;
}

std::vector<CellBlock> make_blocks() {
    std::array<float, LEVELS> linear;
    for (uint32_t level = 0; level < LEVELS; ++level) {
        linear[level] = srgb_to_linear(static_cast<float>((level * 255 + 15) / 31) * (1.0F / 255.0F));
    }
    std::vector<CellBlock> blocks(BLOCK_COUNT);
    for_each_block([&](uint32_t block) { blocks[block] = make_block(block, linear); });
    return blocks;
}

// The same for every palette, and dear: worked out once. Never destroyed: a loop may still be saved while the program ends.
const std::vector<CellBlock>& cell_blocks() {
    static const auto& blocks = *new std::vector(make_blocks());
    return blocks;
}

// Those of the colours that may be the nearest one to some colour in the ball.
std::vector<uint8_t> find_candidates(const Ball& ball, std::span<const OkLab> palette, std::span<const uint8_t> among) {
    std::array<float, MAX_COLOURS> distances;
    float least = 1000;
    for (size_t i = 0; i < among.size(); ++i) {
        distances[i] = distance(palette[among[i]], ball.middle);
        least = std::fmin(least, distances[i]);
    }
    std::vector<uint8_t> candidates;
    for (size_t i = 0; i < among.size(); ++i) {
        if (distances[i] <= least + 2.0F * ball.radius + 0.0001F) candidates.push_back(among[i]);
    }
    return candidates;
}

// Of those that are equally near the first.
size_t find_nearest(OkLab colour, std::span<const OkLab> palette, std::span<const uint8_t> candidates) {
    size_t nearest = candidates[0];
    float least = 1000;
    for (const uint8_t candidate : candidates) {
        const OkLab way = colour - palette[candidate];
        const float square = dot(way, way);
        if (square < least) {
            least = square;
            nearest = candidate;
        }
    }
    return nearest;
}

// The nearest colour, and the neighbour of it for which the colour lies best between the two.
PaletteMatch match(OkLab colour, std::span<const OkLab> palette, std::span<const std::vector<Neighbour>> neighbours,
                   size_t nearest) {
    const OkLab from = palette[nearest];
    const OkLab offset = colour - from;
    const float whole = dot(offset, offset); // squared distances, as all here
    float best = whole;
    float best_part = 0;
    size_t second = nearest;
    for (const Neighbour& neighbour : neighbours[nearest]) {
        // Most are ruled out before the division: their part is too small, or the whole line between the two colours
        // passes farther away than the best one. Both leave room for rounding.
        const float along_way = dot(offset, neighbour.way);
        if (along_way < 0.0799F * neighbour.length) continue;
        const float gain = whole * 0.999F - 0.00000001F - best;
        if (along_way * along_way < gain * neighbour.length) continue;

        const float part = num::clamp(along_way / neighbour.length, 0.0F, 0.5F);
        if (part <= 0.08F) continue;
        const OkLab miss = along(from, neighbour.way, part) - colour;
        const float square = dot(miss, miss);
        if (square < best) {
            best = square;
            best_part = part;
            second = neighbour.index;
        }
    }
    const float mix = std::min(2.0F * best_part, 1.0F) * 255.0F + 0.5F;
    return {static_cast<uint8_t>(nearest), static_cast<uint8_t>(second), num::to_u8(mix), 0};
}

// The nearest entry of a list for a position from 0 to 1.
OkLab pick(std::span<const uint32_t> colours, float position) {
    const size_t last = colours.size() - 1;
    const auto index = static_cast<size_t>(num::round_to_i32(position * static_cast<float>(last)));
    return srgb_to_oklab(colours[std::min(index, last)]);
}

} // namespace

float srgb_to_linear(float value) {
    return value <= 0.04045F ? value / 12.92F : std::pow((value + 0.055F) / 1.055F, 2.4F);
}

float linear_to_srgb(float value) {
    return value <= 0.0031308F ? 12.92F * value : 1.055F * std::pow(value, 1.0F / 2.4F) - 0.055F;
}

OkLab srgb_to_oklab(uint32_t colour) {
    const auto linear = [](uint32_t byte) { return srgb_to_linear(static_cast<float>(byte & 0xFF) * (1.0F / 255.0F)); };
    return linear_to_oklab(linear(colour >> 16), linear(colour >> 8), linear(colour));
}

uint32_t oklab_to_srgb(OkLab colour) {
    const auto cube = [](float value) { return value * value * value; };
    const float l = cube(colour.lightness + 0.3963377774F * colour.a + 0.2158037573F * colour.b);
    const float m = cube(colour.lightness - 0.1055613458F * colour.a - 0.0638541728F * colour.b);
    const float s = cube(colour.lightness - 0.0894841775F * colour.a - 1.2914855480F * colour.b);
    const uint32_t r = to_byte(4.0767416621F * l - 3.3077115913F * m + 0.2309699292F * s);
    const uint32_t g = to_byte(-1.2684380046F * l + 2.6097574011F * m - 0.3413193965F * s);
    const uint32_t b = to_byte(-0.0041960863F * l - 0.7034186147F * m + 1.7076147010F * s);
    return r << 16 | g << 8 | b;
}

std::vector<uint32_t> oklab_ramp(std::span<const uint32_t> keys, uint32_t count) {
    std::vector<uint32_t> ramp(count);
    const auto last_key = static_cast<float>(keys.size() - 1);
    for (uint32_t i = 0; i < count; ++i) {
        const float position = static_cast<float>(i) / static_cast<float>(count - 1) * last_key;
        const size_t key = std::min<size_t>(num::to_u32(position), keys.size() - 2);
        const OkLab from = srgb_to_oklab(keys[key]);
        const OkLab way = srgb_to_oklab(keys[key + 1]) - from;
        ramp[i] = oklab_to_srgb(along(from, way, position - static_cast<float>(key)));
    }
    return ramp;
}

std::vector<uint32_t> blend_palettes(std::span<const uint32_t> a, std::span<const uint32_t> b, float mix,
                                     uint32_t count) {
    if (a.empty() || b.empty()) return {};
    std::vector<uint32_t> blend(count);
    for (uint32_t i = 0; i < count; ++i) {
        const float position = static_cast<float>(i) / static_cast<float>(count - 1);
        const OkLab from = pick(a, position);
        blend[i] = oklab_to_srgb(along(from, pick(b, position) - from, num::clamp(mix, 0.0F, 1.0F)));
    }
    return blend;
}

std::vector<uint32_t> merge_palette(std::span<const std::vector<uint32_t>> lists, std::span<const uint32_t> extras) {
    std::vector<uint32_t> merged;
    const auto add = [&](std::span<const uint32_t> colours) {
        for (uint32_t colour : colours) {
            colour &= 0xFFFFFF;
            if (merged.size() < MAX_COLOURS && std::ranges::find(merged, colour) == merged.end()) {
                merged.push_back(colour);
            }
        }
    };
    for (const auto& list : lists) add(list);
    add(extras);
    if (merged.empty()) merged = {0x000000, 0xFFFFFF};
    return merged;
}

} // namespace pixel_core

CorePalette CorePalette::build(std::span<const uint32_t> colours) {
    using namespace pixel_core;
    constexpr uint32_t FALLBACK[] = {0x101218, 0xF4EEE4};
    if (colours.empty()) colours = FALLBACK;
    CorePalette palette;
    std::vector<OkLab> labs;
    for (const uint32_t colour : colours.first(std::min(colours.size(), MAX_COLOURS))) {
        palette.rgb_colors.push_back(colour & 0xFFFFFF);
        palette.canvas_colors.push_back(colour::swap_red_blue(colour | colour::OPAQUE));
        labs.push_back(srgb_to_oklab(colour));
    }

    const auto neighbours = find_neighbours(labs);
    const std::vector<CellBlock>& blocks = cell_blocks();
    palette.nearest_table.resize(LEVELS * LEVELS * LEVELS);
    std::vector<uint8_t> all(labs.size());
    std::iota(all.begin(), all.end(), uint8_t{0});
    for_each_block([&](uint32_t block) {
        const std::vector<uint8_t> near_block = find_candidates(blocks[block].ball, labs, all);
        for (uint32_t p = 0; p < 8; ++p) {
            const BlockPart& part = blocks[block].parts[p];
            const std::vector<uint8_t> candidates = find_candidates(part.ball, labs, near_block);
            for (uint32_t i = 0; i < 8; ++i) {
                const size_t nearest = find_nearest(part.colours[i], labs, candidates);
                palette.nearest_table[cell_index(block, p, i)] = match(part.colours[i], labs, neighbours, nearest);
            }
        }
    });
    return palette;
}
