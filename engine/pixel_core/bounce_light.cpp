// The light that lit and glowing things throw on what stands around them, gathered on a grid of 4x4-pixel cells.
#include "engine/base/lanes.h"
#include "engine/pixel_core/planes.h"
#include "engine/pixel_core/stages.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <cstring>
#include <memory>

namespace pixel_core {
namespace {

constexpr int CELL = 4;
constexpr int WIDTH = FRAME_WIDTH / CELL;
constexpr int HEIGHT = FRAME_HEIGHT / CELL;
constexpr int DIRECTIONS = 12;
constexpr int STEPS = 22;
constexpr int MARGIN = 28; // as far as a ray goes; dark
constexpr int STRIDE = WIDTH + 2 * MARGIN;

// A way from a cell to another one.
struct Step {
    int down = 0;
    int offset = 0;  // in the planes of cells
    float share = 0; // of that cell's light
};
using Ray = std::array<Step, STEPS>;

std::array<Ray, DIRECTIONS> plan_rays() {
    std::array<Ray, DIRECTIONS> rays;
    for (int k = 0; k < DIRECTIONS; ++k) {
        const float angle = 0.13F + static_cast<float>(k) * (3.14159265F / 6.0F);
        const Vec2 direction{std::cos(angle), std::sin(angle)};
        Vec2 at = direction * 1.2F;
        for (int i = 0; i < STEPS; ++i) {
            const float distance = static_cast<float>(i + 1);
            const int down = num::round_to_i32(at.y);
            rays[static_cast<size_t>(k)][static_cast<size_t>(i)] = {
                down, down * STRIDE + num::round_to_i32(at.x), 1.0F / (1.0F + 0.24F * distance)};
            at = at + direction * 1.25F;
        }
    }
    return rays;
}

// What the cells shine with, and which of them stop light.
struct Cells {
    template <class T>
    using Plane = std::array<T, STRIDE * HEIGHT>;
    Plane<float> r{};
    Plane<float> g{};
    Plane<float> b{};
    Plane<int32_t> blocked{}; // all bits or none
    Plane<bool> is_blocked{}; // the same, quicker to ask for many
};

size_t cell_at(int x, int y) { return static_cast<size_t>(y * STRIDE + MARGIN + x); }

void read_cell(const PixelCore& core, int cell_x, int cell_y, Cells& cells) {
    constexpr uint8_t FAINT_EMISSION = 5; // up to 0.02 of full
    LightColour sum;
    int occluders = 0;
    for (int y = cell_y * CELL; y < (cell_y + 1) * CELL; ++y) {
        for (int x = cell_x * CELL; x < (cell_x + 1) * CELL; ++x) {
            const GPixel& pixel = core.gbuf.at(x, y);
            occluders += pixel.occluder != 0 && pixel.layer < 133;
            LightColour share;
            if (pixel.emission > FAINT_EMISSION) {
                share = LightColour{1, 1, 1} * (static_cast<float>(pixel.emission) / 255.0F * 2.4F);
            } else if (pixel.layer == 255) {
                share = {0.32F, 0.32F, 0.32F};
            } else if (pixel.layer <= 138 && core.sun_shadow.at(x, y) > 200) {
                share = core.sun_light * 0.22F;
            } else {
                continue;
            }
            sum += linear_albedo(core, pixel.albedo) * share;
        }
    }
    const size_t cell = cell_at(cell_x, cell_y);
    cells.r[cell] = sum.r * (1.0F / 16.0F);
    cells.g[cell] = sum.g * (1.0F / 16.0F);
    cells.b[cell] = sum.b * (1.0F / 16.0F);
    cells.is_blocked[cell] = occluders >= 10;
    cells.blocked[cell] = occluders >= 10 ? -1 : 0;
}

Lanes::Ints as_bits(Lanes value) { return reinterpret_cast<Lanes::Ints>(value.values); }

// Light goes through two blocked cells, weaker each time: 1, 0.65, 0.4225, nothing.
Lanes weaken(Lanes weight, Lanes::Ints blocked) {
    constexpr int32_t HALF = std::bit_cast<int32_t>(0.5F); // positive floats compare like their bits
    const Lanes::Ints weaker = as_bits(weight * 0.65F) & (as_bits(weight) > HALF);
    return reinterpret_cast<Lanes::Floats>((blocked & weaker) | (~blocked & as_bits(weight)));
}

struct Bounce {
    std::array<float, WIDTH * HEIGHT> r;
    std::array<float, WIDTH * HEIGHT> g;
    std::array<float, WIDTH * HEIGHT> b;
};

// The steps of a ray that stay on the screen from a row on.
size_t steps_inside(const Ray& ray, int row) {
    size_t steps = 0;
    while (steps < ray.size() && row + ray[steps].down >= 0 && row + ray[steps].down < HEIGHT) ++steps;
    return steps;
}

constexpr int GROUP = 8; // cells gathered at once

bool any_blocked(const Cells& cells, size_t first) {
    uint64_t group;
    static_assert(sizeof group == GROUP);
    std::memcpy(&group, &cells.is_blocked[first], sizeof group);
    return group != 0;
}

Lanes::Ints blocked_lanes(const Cells& cells, size_t first) {
    Lanes::Ints lanes;
    std::memcpy(&lanes, &cells.blocked[first], sizeof lanes);
    return lanes;
}

void gather(const Cells& cells, const std::array<Ray, DIRECTIONS>& rays, const std::array<size_t, DIRECTIONS>& steps,
            int x, int y, Bounce& bounce) {
    struct Sum {
        Lanes r = 0.0F;
        Lanes g = 0.0F;
        Lanes b = 0.0F;

        void add(const Cells& from, size_t cell, Lanes share) {
            r += Lanes::load(&from.r[cell]) * share;
            g += Lanes::load(&from.g[cell]) * share;
            b += Lanes::load(&from.b[cell]) * share;
        }
        void store(Bounce& to, size_t place) const {
            constexpr float SHARE = 1.0F / DIRECTIONS;
            (r * SHARE).store(&to.r[place]);
            (g * SHARE).store(&to.g[place]);
            (b * SHARE).store(&to.b[place]);
        }
    };
    Sum left;
    Sum right;
    const size_t from = cell_at(x, y);
    for (size_t k = 0; k < rays.size(); ++k) {
        Lanes left_weight = 1.0F;
        Lanes right_weight = 1.0F;
        for (size_t i = 0; i < steps[k]; ++i) {
            const Step& step = rays[k][i];
            const size_t cell = from + static_cast<size_t>(step.offset);
            left.add(cells, cell, left_weight * step.share);
            right.add(cells, cell + 4, right_weight * step.share);
            if (!any_blocked(cells, cell)) continue;
            left_weight = weaken(left_weight, blocked_lanes(cells, cell));
            right_weight = weaken(right_weight, blocked_lanes(cells, cell + 4));
            const Lanes most = max(left_weight, right_weight);
            if (most[0] + most[1] + most[2] + most[3] == 0) break;
        }
    }
    const auto place = static_cast<size_t>(y * WIDTH + x);
    left.store(bounce, place);
    right.store(bounce, place + 4);
}

void gather_row(const Cells& cells, const std::array<Ray, DIRECTIONS>& rays, int y, Bounce& bounce) {
    std::array<size_t, DIRECTIONS> steps;
    for (size_t k = 0; k < rays.size(); ++k) steps[k] = steps_inside(rays[k], y);
    for (int x = 0; x < WIDTH; x += GROUP) gather(cells, rays, steps, std::min(x, WIDTH - GROUP), y, bounce);
}

} // namespace

void bounce_light(PixelCore& core) {
    const PixelCore::Scroll scroll = {core.scroll_x, core.scroll_y};
    if (core.bounce_strength <= 0.001F || core.bounce_scroll == scroll) return;
    static const std::array<Ray, DIRECTIONS> RAYS = plan_rays();
    const auto cells = std::make_unique<Cells>();
    const auto bounce = std::make_unique_for_overwrite<Bounce>();
    share_rows(2, [&](int first, int last) {
        for (int y = first; y < last; ++y) {
            for (int x = 0; x < WIDTH; ++x) read_cell(core, x, y, *cells);
        }
    });
    share_rows(2, [&](int first, int last) {
        for (int y = first; y < last; ++y) gather_row(*cells, RAYS, y, *bounce);
    });
    for (auto* plane : {&bounce->r, &bounce->g, &bounce->b}) blur(plane->data(), cells->r.data(), WIDTH, HEIGHT, 1);
    share_rows(0, [&](int first, int last) {
        for (int y = first; y < last; ++y) {
            stretch_row(bounce->r.data(), WIDTH, HEIGHT, CELL, y, &core.bounce_r.at(0, y));
            stretch_row(bounce->g.data(), WIDTH, HEIGHT, CELL, y, &core.bounce_g.at(0, y));
            stretch_row(bounce->b.data(), WIDTH, HEIGHT, CELL, y, &core.bounce_b.at(0, y));
        }
    });
    core.bounce_scroll = scroll;
}

} // namespace pixel_core
