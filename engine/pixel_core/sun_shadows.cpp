// Shadows of the sun. Every pixel looks toward the sun in growing steps; all pixels take the same steps, so sixteen
// neighbours look at once.
#include "engine/pixel_core/stages.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <memory>

namespace pixel_core {
namespace {

constexpr int LANES = 16;
using Bytes = uint8_t __attribute__((vector_size(LANES)));

constexpr int MAX_REACH = 96;
constexpr int MARGIN = MAX_REACH + 1; // left and right of the screen, where nothing casts shadows
constexpr int STRIDE = FRAME_WIDTH + 2 * MARGIN;
constexpr uint8_t NOTHING = 255;

Bytes load(const uint8_t* from) {
    Bytes bytes;
    std::memcpy(&bytes, from, LANES);
    return bytes;
}
Bytes max(Bytes a, Bytes b) { return a > b ? a : b; }
Bytes all(int value) { return Bytes{} + static_cast<uint8_t>(value); }
Bytes where(auto condition) { return reinterpret_cast<Bytes>(condition); }

// The depth of what can throw or take a shadow: everything but the sky and the silhouettes.
struct Depths {
    std::array<uint8_t, STRIDE * FRAME_HEIGHT> any;
    std::array<uint8_t, STRIDE * FRAME_HEIGHT> occluder; // silhouettes, too

    void read_row(const PixelCore& core, int y) {
        uint8_t* row = &any[static_cast<size_t>(y * STRIDE)];
        uint8_t* occluder_row = &occluder[static_cast<size_t>(y * STRIDE)];
        std::fill_n(row, STRIDE, NOTHING);
        std::fill_n(occluder_row, STRIDE, NOTHING);
        for (int x = 0; x < FRAME_WIDTH; ++x) {
            const GPixel& pixel = core.gbuf.at(x, y);
            if (pixel.layer > core.unlit_max_layer) row[MARGIN + x] = pixel.layer;
            if (pixel.occluder) occluder_row[MARGIN + x] = pixel.layer;
        }
    }
};

struct Step {
    int right = 0;
    float down = 0;
    uint8_t least_gap = 0;      // how much nearer a plain surface must be to throw its shadow this far
    bool sees_occluders = true; // not right beside the pixel
};

struct March {
    std::array<Step, MAX_REACH> steps;
    size_t count = 0;
};

March plan_march(const PixelCore& core) {
    const float size = std::fmax(length(core.sun_dir), 0.0001F);
    const auto reach = static_cast<float>(num::clamp(core.sun_shadow_steps, 4, MAX_REACH));
    March march;
    float step = 1.5F;
    for (float t = 2.0F; t <= reach; t += step) {
        int gap = 4;
        while (0.9F * static_cast<float>(gap) < t - 2.0F) ++gap;
        march.steps[march.count++] = {num::to_i32(num::floor(core.sun_dir.x / size * t + 0.5F)),
                                      core.sun_dir.y / size * t, static_cast<uint8_t>(gap), t >= 3.0F};
        if (t > 8.0F) step = 3.0F;
    }
    return march;
}

// The steps from one row of pixels that stay on the screen, as offsets into the depths.
struct RowMarch {
    std::array<int, MAX_REACH> places;
    size_t count = 0;
};

RowMarch march_from(const March& march, int y) {
    RowMarch row;
    while (row.count < march.count) {
        const Step& step = march.steps[row.count];
        const int at = num::round_to_i32(static_cast<float>(y) + step.down);
        if (at < 0 || at >= FRAME_HEIGHT) break;
        row.places[row.count++] = at * STRIDE + MARGIN + step.right;
    }
    return row;
}

// How many things stand between the sun and sixteen pixels.
Bytes count_hits(const Depths& depths, const March& march, const RowMarch& row, int x, Bytes own) {
    // An occluder counts from a little behind the pixel on; none is as far as NOTHING.
    const Bytes is_near = where(own < all(NOTHING - 5));
    const Bytes farthest = (is_near & (own + 4)) | (~is_near & (NOTHING - 1));
    Bytes hits{};
    for (size_t i = 0; i < row.count; ++i) {
        const auto place = static_cast<size_t>(row.places[i] + x);
        const Bytes other = load(&depths.any[place]);
        const Bytes gap = max(own, other) - other; // 0 where the other is behind
        Bytes hit = where(gap >= all(march.steps[i].least_gap));
        if (march.steps[i].sees_occluders) hit |= where(load(&depths.occluder[place]) <= farthest);
        hits -= hit; // a hit is -1
    }
    return hits;
}

} // namespace

void cast_sun_shadows(PixelCore& core) {
    const PixelCore::Scroll scroll = {core.scroll_x, core.scroll_y};
    if (core.sun_shadow_steps < 1 || core.sun_shadow_scroll == scroll) return;
    const auto memory = std::make_unique_for_overwrite<Depths>();
    Depths& depths = *memory;
    share_rows(0, [&](int first, int last) {
        for (int y = first; y < last; ++y) depths.read_row(core, y);
    });
    const March march = plan_march(core);
    const Bytes full = all(num::to_u8(num::clamp(core.sun_shadow_depth, 0.05F, 1.0F) * 255.0F));
    const Bytes half = all(num::to_u8((core.sun_shadow_depth + 1.0F) * 0.5F * 255.0F));
    share_rows(0, [&](int first, int last) {
        for (int y = first; y < last; ++y) {
            const RowMarch row = march_from(march, y);
            for (int column = 0; column < FRAME_WIDTH; column += LANES) {
                const int x = std::min(column, FRAME_WIDTH - LANES);
                const Bytes own = load(&depths.any[static_cast<size_t>(y * STRIDE + MARGIN + x)]);
                const Bytes hits = count_hits(depths, march, row, x, own);
                const Bytes lit = where(hits == all(0)) | where(own == all(NOTHING));
                const Bytes once = where(hits == all(1));
                const Bytes light = lit | (~lit & ((once & half) | (~once & full)));
                std::memcpy(&core.sun_shadow.at(x, y), &light, LANES);
            }
        }
    });
    core.sun_shadow_scroll = scroll;
}

} // namespace pixel_core
