/*
 * Blurs planes of floats with a box and enlarges them one row at a time, working on four columns
 * at once. The blur goes along the rows into `scratch` and then down the columns back into the
 * plane, so its cost grows with 2 * radius + 1 and not with the square. The fixed buffers hold
 * widths up to 180 and radii up to 3, which callers must keep to.
 */
#include "engine/pixel_core/planes.h"

#include "engine/base/lanes.h"
#include "engine/base/number.h"

#include <algorithm>
#include <array>

namespace pixel_core {
namespace {

constexpr int LANES = 4;
constexpr int MAX_WIDTH = 180;
constexpr int MAX_RADIUS = 3;

// Calls at(x) for every four columns; the last four may be done twice.
template <class At>
void for_lanes(int width, At at) {
    // Width 10 starts at 0, 4 and 6, so columns 6 and 7 are done twice. `at` must therefore not
    // write over what it reads.
    for (int x = 0; x < width; x += LANES) at(std::min(x, width - LANES));
}

// Entry x of the padded row is column x - radius, so the sum from there is centred on x. With
// radius 1 the row 8 2 2 2 becomes 8 8 2 2 2 2, and its first result is 18 / 3 = 6.
void blur_row(const float* from, float* to, int width, int radius, float share) {
    std::array<float, MAX_WIDTH + 2 * MAX_RADIUS> row; // with the end values repeated
    std::fill_n(row.begin(), radius, from[0]);
    std::copy_n(from, width, row.begin() + radius);
    std::fill_n(row.begin() + radius + width, radius, from[width - 1]);
    for_lanes(width, [&](int x) {
        Lanes sum = Lanes::load(&row[static_cast<size_t>(x)]);
        for (int k = 1; k <= 2 * radius; ++k) sum += Lanes::load(&row[static_cast<size_t>(x + k)]);
        (sum * share).store(to + x);
    });
}

} // namespace

void blur(float* plane, float* scratch, int width, int height, int radius) {
    const float share = 1.0F / static_cast<float>(2 * radius + 1);
    for (int y = 0; y < height; ++y) blur_row(plane + y * width, scratch + y * width, width, radius, share);
    for (int y = 0; y < height; ++y) {
        std::array<const float*, 2 * MAX_RADIUS + 1> rows;
        for (int k = 0; k <= 2 * radius; ++k) {
            // For y = 0 and radius 2 these are the rows 0, 0, 0, 1 and 2.
            rows[static_cast<size_t>(k)] = scratch + num::clamp(y - radius + k, 0, height - 1) * width;
        }
        for_lanes(width, [&](int x) {
            Lanes sum = Lanes::load(rows[0] + x);
            for (int k = 1; k <= 2 * radius; ++k) sum += Lanes::load(rows[static_cast<size_t>(k)] + x);
            (sum * share).store(plane + y * width + x);
        });
    }
}

void stretch_row(const float* plane, int width, int height, int factor, int row, float* out) {
    // Measured between the middles of cells. With factor 4, row 5 gives 0.875, mostly cell row 1,
    // and row 6 gives 1.125, just past it.
    const float place = (static_cast<float>(row) + 0.5F) / static_cast<float>(factor) - 0.5F;
    const int upper = std::max(num::to_i32(place), 0);
    const Lanes down = num::clamp(place - static_cast<float>(upper), 0.0F, 1.0F);
    std::array<float, MAX_WIDTH> cells;
    for_lanes(width, [&](int x) {
        const Lanes above = Lanes::load(plane + upper * width + x);
        const Lanes below = Lanes::load(plane + std::min(upper + 1, height - 1) * width + x);
        (above + (below - above) * down).store(&cells[static_cast<size_t>(x)]);
    });

    // Half a cell at either end lies outside of the first and the last cell's middle.
    out = std::fill_n(out, factor / 2, cells[0]);
    // Each pair of neighbours gives `factor` pixels, and the two ends half a cell each: 45 cells
    // at factor 4 make 2 + 44 * 4 + 2 = 180.
    for (int x = 0; x + 1 < width; ++x) {
        const float from = cells[static_cast<size_t>(x)];
        const float way = cells[static_cast<size_t>(x + 1)] - from;
        if (factor == 4) {
            (Lanes(from) + Lanes(way) * Lanes(0.125F, 0.375F, 0.625F, 0.875F)).store(out);
        } else {
            out[0] = from + way * 0.25F;
            out[1] = from + way * 0.75F;
        }
        out += factor;
    }
    std::fill_n(out, factor / 2, cells[static_cast<size_t>(width - 1)]);
}

} // namespace pixel_core
