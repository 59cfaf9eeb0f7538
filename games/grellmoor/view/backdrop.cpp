#include "engine/base/core_worker.h"
#include "engine/render/colour.h"
#include "games/grellmoor/sim/hash.h"
#include "games/grellmoor/view/view.h"

#include <algorithm>
#include <iterator>

namespace grellmoor::render {
namespace {

constexpr int32_t HORIZON = 196; // the lowest row of the hills

struct Surface {
    uint8_t layer = 0;
    int8_t normal_x = 0;
    int8_t normal_y = 0;
    uint8_t material = 0;
    uint8_t occluder = 0;
};

void plot(CoreLayer& layer, int32_t x, int32_t y, uint32_t colour, const Surface& surface) {
    layer.plot(x, y,
               {.albedo = colour::OPAQUE | colour,
                .layer = surface.layer,
                .normal_x = surface.normal_x,
                .normal_y = surface.normal_y,
                .material = surface.material,
                .occluder = surface.occluder});
}

int32_t columns(const CoreLayer& layer) { return static_cast<int32_t>(layer.width); }
uint32_t bits(int32_t value) { return static_cast<uint32_t>(value); }

// --- The far mountains ---

void paint_mountain(CoreLayer& layer, int32_t column) {
    constexpr int32_t FOOT = 165;
    const auto x = static_cast<float>(column);
    const float top = 96 + 18 * std::sin(0.011F * x) + 9 * std::sin(0.027F * x + 1.3F) + 3.5F * std::sin(0.061F * x) +
                      static_cast<float>(hash32(bits(column / 3)) % 3);
    const float slope = -800 * (18 * 0.011F * std::cos(0.011F * x) + 9 * 0.027F * std::cos(0.027F * x + 1.3F));
    const Surface ridge{.layer = 220,
                        .normal_x = static_cast<int8_t>(num::to_i32(num::clamp(slope, -100.0F, 100.0F))),
                        .normal_y = -60};
    const Surface face{.layer = 220};
    const float snow_line = top + std::fmin(92 - top, 5.0F) + 2 * std::sin(0.3F * x); // thins out toward its lower end
    for (int32_t row = num::to_i32(top); row <= FOOT; ++row) {
        const auto y = static_cast<float>(row);
        const uint32_t colour = top < 92 && y < snow_line ? 0xC4D6E0 : y < top + 3 ? 0x4C6C8A : 0x2F4662;
        plot(layer, column, row, colour, y < top + 4 ? ridge : face);
    }
}

CoreLayer paint_mountains() {
    CoreLayer layer(752, 220, 0.12F, 0);
    for (int32_t x = 0; x < columns(layer); ++x) paint_mountain(layer, x);
    return layer;
}

// --- The hills in the middle ---

void paint_conifer(CoreLayer& layer, int32_t x, int32_t foot) {
    const auto height = static_cast<int32_t>(hash32(bits(x)) % 12 + 10);
    for (int32_t k = 0; k < height; ++k) {
        const int32_t reach = (height - k) / 3 + 1;
        for (int32_t d = -reach; d <= reach; ++d) {
            const auto normal_x = static_cast<int8_t>(static_cast<uint8_t>(d * 30)); // wide boughs turn over
            plot(layer, x + d, foot - k, d < 0 ? 0x2A3C30 : 0x223428,
                 {.layer = 178, .normal_x = normal_x, .normal_y = -30, .material = pixel_core::LEAFY});
        }
    }
}

void paint_distant_tower(CoreLayer& layer) {
    for (int32_t r = 0; r <= 25; ++r) {
        const int32_t reach = 6 - r / 9;
        for (int32_t d = -reach; d <= reach; ++d) {
            plot(layer, 810 + d, 128 - r, d < 0 ? 0x58606A : 0x464C56,
                 {.layer = 176, .normal_x = static_cast<int8_t>(d * 20)});
        }
    }
}

CoreLayer paint_hills() {
    CoreLayer layer(1488, 180, 0.35F, 0);
    for (int32_t column = 0; column < columns(layer); ++column) {
        const auto x = static_cast<float>(column);
        const float top = 134 + 10 * std::sin(0.008F * x) + 5 * std::sin(0.021F * x + 2);
        const int32_t first = num::to_i32(top);
        for (int32_t row = first; row <= HORIZON; ++row) {
            const auto y = static_cast<float>(row);
            const uint32_t colour = y < top + 2 ? 0x50783A : y < top + 9 ? 0x375A2C : 0x253F22;
            plot(layer, column, row, colour, {.layer = 180, .normal_y = -50});
        }
        if (mix32(bits(column) * 0x7F6E743B + 0x7FC19F87) % 23 == 0) paint_conifer(layer, column, first);
    }
    paint_distant_tower(layer);
    return layer;
}

// --- The hedgerows ---

void paint_hedge(CoreLayer& layer, int32_t column) {
    const auto x = static_cast<float>(column);
    // It rises where it passes behind the keep.
    const float from_keep = std::fabs(x / 0.72F - 69.999992F - KEEP_X);
    const float rise = 20 * (1 - std::min(from_keep / 400, 1.0F));
    const float top = 150 + rise + 6 * std::sin(0.09F * x) + 3 * std::sin(0.23F * x + 1) +
                      static_cast<float>(hash32(bits(column / 4)) & 3);
    const float span = std::fmax(197 - top, 1.0F);
    const int32_t first = num::to_i32(top);
    for (int32_t row = first; row <= HORIZON; ++row) {
        const float depth = (static_cast<float>(row) - top) / span;
        const bool lit = depth < 0.12F;
        const uint32_t colour = lit ? 0x253F22 : depth < 0.5F ? 0x18291A : 0x0E1912;
        plot(layer, column, row, colour,
             {.layer = 152, .normal_y = static_cast<int8_t>(lit ? -30 : 0), .material = pixel_core::LEAFY});
    }
    if (mix32(bits(column) * 0x7EF1B349) % 9 != 0) return;
    for (int32_t row = first + 6; row <= HORIZON; ++row) plot(layer, column, row, 0x120C08, {.layer = 151}); // a post
}

CoreLayer paint_hedges() {
    CoreLayer layer(2672, 152, 0.72F, 0);
    for (int32_t x = 0; x < columns(layer); ++x) paint_hedge(layer, x);
    return layer;
}

// --- The ground ---

constexpr int32_t GRASS_ROW = 196;
constexpr int32_t WATER_ROW = 205;

void paint_grass(CoreLayer& layer, int32_t x, uint32_t hash) {
    const auto height = static_cast<int32_t>(hash & 3);
    for (int32_t k = 1; k <= height; ++k) {
        plot(layer, x, GRASS_ROW - k, k == height ? 0x7A9C4E : 0x50783A,
             {.layer = 126, .normal_y = -100, .material = pixel_core::LEAFY});
    }
}

void paint_soil(CoreLayer& layer, int32_t x, uint32_t hash) {
    const Surface soil{.layer = 128, .occluder = 1};
    plot(layer, x, GRASS_ROW, 0x50783A, {.layer = 128, .normal_y = -110, .occluder = 1});
    plot(layer, x, 197, 0x375A2C, soil);
    plot(layer, x, 198, hash % 3 == 0 ? 0x375A2C : 0x62462C, soil);
    for (int32_t y = 199; y < WATER_ROW; ++y) {
        const bool stone = mix32(bits(x) * 0x7F9809E1 + bits(y) * 0x7E9E87FD) % 11 == 0;
        plot(layer, x, y, stone ? 0x494A54 : y < 203 ? 0x43301F : 0x2A1C14, soil);
    }
}

void paint_water(CoreLayer& layer, int32_t x) {
    constexpr uint8_t POND = 5; // a material of the game's own
    for (int32_t y = WATER_ROW; y < FRAME_HEIGHT; ++y) {
        const bool glint = hash32(bits(x / 9 * 131 + 1435 + 7 * (y - WATER_ROW))) % 17 == 0;
        plot(layer, x, y, glint ? 0x4A86A2 : y <= 235 ? 0x2C5878 : 0x1C3650,
             {.layer = 134, .normal_y = -60, .material = POND});
    }
}

CoreLayer paint_ground() {
    CoreLayer layer(static_cast<uint32_t>(WORLD_WIDTH), 128, 1, 0);
    for (int32_t x = 0; x < columns(layer); ++x) {
        const uint32_t hash = hash32(31 * bits(x) + 7);
        paint_grass(layer, x, hash);
        paint_soil(layer, x, hash);
        paint_water(layer, x);
    }
    return layer;
}

} // namespace

std::vector<CoreLayer> build_backdrop() {
    std::vector<CoreLayer> layers; // from far to near
    std::vector<CoreLayer> nearer;
    pixel_core::share_work(
        [&] {
            layers.push_back(paint_mountains());
            layers.push_back(paint_hills());
        },
        [&] {
            nearer.push_back(paint_hedges());
            nearer.push_back(paint_ground());
        });
    std::ranges::move(nearer, std::back_inserter(layers));
    return layers;
}

} // namespace grellmoor::render
