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

constexpr int GROUP = 8; // cells gathered at once
constexpr int GROUPS = (WIDTH + GROUP - 1) / GROUP;

// The first cell of a group: the last ones of a row may be done twice.
constexpr int group_start(int group) { return std::min(group * GROUP, WIDTH - GROUP); }

// A way from a cell to another one.
struct Step {
    int right = 0;
    int down = 0;
    int cell = 0;    // how much further that cell lies in the list of them
    int light = 0;   // and its light in the list of lights
    float share = 0; // of that light
};

struct Ray {
    std::array<Step, STEPS> steps;
    std::array<size_t, GROUPS> across; // steps until all of a group has left the screen at a side
};

Ray plan_ray(Vec2 direction) {
    Ray ray;
    Vec2 at = direction * 1.2F;
    for (int i = 0; i < STEPS; ++i) {
        const float distance = static_cast<float>(i + 1);
        const int right = num::round_to_i32(at.x);
        const int down = num::round_to_i32(at.y);
        ray.steps[static_cast<size_t>(i)] = {right, down, down * STRIDE + right, 3 * down * STRIDE + right,
                                             1.0F / (1.0F + 0.24F * distance)};
        at = at + direction * 1.25F;
    }
    for (int group = 0; group < GROUPS; ++group) {
        const auto is_outside = [x = group_start(group)](const Step& step) {
            return x + step.right + GROUP <= 0 || x + step.right >= WIDTH;
        };
        ray.across[static_cast<size_t>(group)] =
            static_cast<size_t>(std::ranges::find_if(ray.steps, is_outside) - ray.steps.begin());
    }
    return ray;
}

using Rays = std::array<Ray, DIRECTIONS>;

Rays plan_rays() {
    Rays rays;
    for (int k = 0; k < DIRECTIONS; ++k) {
        const float angle = 0.13F + static_cast<float>(k) * (3.14159265F / 6.0F);
        rays[static_cast<size_t>(k)] = plan_ray({std::cos(angle), std::sin(angle)});
    }
    return rays;
}

// What a cell does with light, one bit each.
constexpr uint8_t STOPS = 1;
constexpr uint8_t SHINES = 2;

struct Cells {
    std::array<float, 3 * STRIDE * HEIGHT> light{}; // for each row its red, then its green and its blue
    std::array<int32_t, STRIDE * HEIGHT> blocked{}; // all bits or none
    std::array<uint8_t, STRIDE * HEIGHT> marks{};
};

size_t cell_at(int x, int y) { return static_cast<size_t>(y * STRIDE + MARGIN + x); }
size_t light_at(int x, int y) { return static_cast<size_t>(3 * y * STRIDE + MARGIN + x); }

// What a surface gives away by its albedo, for a channel of it.
using Given = std::array<float, 256>;

struct Givers {
    Given sky;
    Given sun_r;
    Given sun_g;
    Given sun_b;

    explicit Givers(const PixelCore& core) {
        const LightColour sun = core.sun_light * 0.22F;
        for (size_t i = 0; i < core.srgb_to_linear.size(); ++i) {
            const float albedo = core.srgb_to_linear[i];
            sky[i] = albedo * 0.32F;
            sun_r[i] = albedo * sun.r;
            sun_g[i] = albedo * sun.g;
            sun_b[i] = albedo * sun.b;
        }
    }
};

LightColour given(uint32_t albedo, const Given& r, const Given& g, const Given& b) {
    return {r[albedo >> 16 & 0xFF], g[albedo >> 8 & 0xFF], b[albedo & 0xFF]};
}

void read_cell(const PixelCore& core, const Givers& givers, int cell_x, int cell_y, Cells& cells) {
    constexpr uint8_t FAINT_EMISSION = 5; // up to 0.02 of full
    LightColour sum;
    int occluders = 0;
    for (int y = cell_y * CELL; y < (cell_y + 1) * CELL; ++y) {
        const GPixel* pixels = &core.gbuf.at(cell_x * CELL, y);
        const uint8_t* sunny = &core.sun_shadow.at(cell_x * CELL, y);
        for (int x = 0; x < CELL; ++x) {
            const GPixel& pixel = pixels[x];
            occluders += pixel.occluder != 0 && pixel.layer < 133;
            if (pixel.emission > FAINT_EMISSION) {
                sum += linear_albedo(core, pixel.albedo) * (static_cast<float>(pixel.emission) / 255.0F * 2.4F);
            } else if (pixel.layer == 255) {
                sum += given(pixel.albedo, givers.sky, givers.sky, givers.sky);
            } else if (pixel.layer <= 138 && sunny[x] > 200) {
                sum += given(pixel.albedo, givers.sun_r, givers.sun_g, givers.sun_b);
            }
        }
    }
    const size_t cell = cell_at(cell_x, cell_y);
    float* light = &cells.light[light_at(cell_x, cell_y)];
    light[0] = sum.r * (1.0F / 16.0F);
    light[STRIDE] = sum.g * (1.0F / 16.0F);
    light[2 * STRIDE] = sum.b * (1.0F / 16.0F);
    const bool stops = occluders >= 10;
    const bool shines = sum.r + sum.g + sum.b > 0;
    cells.blocked[cell] = stops ? -1 : 0;
    cells.marks[cell] = static_cast<uint8_t>((stops ? STOPS : 0) | (shines ? SHINES : 0));
}

Lanes::Ints as_bits(Lanes value) { return reinterpret_cast<Lanes::Ints>(value.values); }

bool any_bit(Lanes::Ints lanes) {
    uint64_t halves[2];
    std::memcpy(halves, &lanes, sizeof halves);
    return (halves[0] | halves[1]) != 0;
}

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
    while (steps < STEPS && row + ray.steps[steps].down >= 0 && row + ray.steps[steps].down < HEIGHT) ++steps;
    return steps;
}

// Whatever any of a group of cells does.
uint32_t marks_of(const uint8_t* group) {
    static_assert(GROUP == 8);
    uint32_t left;
    uint32_t right;
    std::memcpy(&left, group, 4);
    std::memcpy(&right, group + 4, 4);
    return left | right;
}
constexpr uint32_t any(uint8_t mark) { return 0x01010101U * mark; }

Lanes::Ints blocked_lanes(const int32_t* first) {
    Lanes::Ints lanes;
    std::memcpy(&lanes, first, sizeof lanes);
    return lanes;
}

// What a group of cells has gathered.
struct Gathered {
    struct Sum {
        Lanes r = 0.0F;
        Lanes g = 0.0F;
        Lanes b = 0.0F;

        void add(const float* light, Lanes share) {
            r += Lanes::load(light) * share;
            g += Lanes::load(light + STRIDE) * share;
            b += Lanes::load(light + 2 * STRIDE) * share;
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

    void add(const float* light, Lanes left_share, Lanes right_share) {
        left.add(light, left_share);
        right.add(light + 4, right_share);
    }
};

// What the group at `from` sees from the step on that follows the first blocked cell, on top of what it has. By value,
// so that the sums of the caller stay in registers.
[[gnu::noinline]] Gathered look_past(const Cells& cells, const Step* step, const Step* end, size_t from,
                                     const float* light, Gathered sum) {
    const int32_t* blocked = &cells.blocked[from];
    const uint8_t* marks = &cells.marks[from];
    Lanes left_weight = weaken(1.0F, blocked_lanes(blocked + step[-1].cell));
    Lanes right_weight = weaken(1.0F, blocked_lanes(blocked + step[-1].cell + 4));
    for (; step != end; ++step) {
        const uint32_t found = marks_of(marks + step->cell);
        if (found & any(SHINES)) sum.add(light + step->light, left_weight * step->share, right_weight * step->share);
        if (!(found & any(STOPS))) continue;
        left_weight = weaken(left_weight, blocked_lanes(blocked + step->cell));
        right_weight = weaken(right_weight, blocked_lanes(blocked + step->cell + 4));
        if (!any_bit(as_bits(left_weight) | as_bits(right_weight))) break;
    }
    return sum;
}

// What the group at (x, y) sees in the first `count` steps of a ray, on top of what it has. Dark cells add nothing.
Gathered look_along(const Cells& cells, const Ray& ray, size_t count, int x, int y, Gathered sum) {
    const float* light = &cells.light[light_at(x, y)];
    const uint8_t* marks = &cells.marks[cell_at(x, y)];
    const Step* step = ray.steps.data();
    const Step* const end = step + count;
    // Until something stands in the way all cells take the same share.
    while (step != end) {
        const uint32_t found = marks_of(marks + step->cell);
        if (found & any(SHINES)) sum.add(light + step->light, step->share, step->share);
        ++step;
        if (found & any(STOPS)) return look_past(cells, step, end, cell_at(x, y), light, sum);
    }
    return sum;
}

void gather_row(const Cells& cells, const Rays& rays, int y, Bounce& bounce) {
    std::array<size_t, DIRECTIONS> down;
    for (size_t k = 0; k < rays.size(); ++k) down[k] = steps_inside(rays[k], y);
    for (int group = 0; group < GROUPS; ++group) {
        const int x = group_start(group);
        Gathered light;
        for (size_t k = 0; k < rays.size(); ++k) {
            const size_t steps = std::min(down[k], rays[k].across[static_cast<size_t>(group)]);
            light = look_along(cells, rays[k], steps, x, y, light);
        }
        const auto place = static_cast<size_t>(y * WIDTH + x);
        light.left.store(bounce, place);
        light.right.store(bounce, place + 4);
    }
}

} // namespace

void bounce_light(PixelCore& core) {
    const PixelCore::Scroll scroll = {core.scroll_x, core.scroll_y};
    if (core.bounce_strength <= 0.001F || core.bounce_scroll == scroll) return;
    static const Rays RAYS = plan_rays();
    const auto cells = std::make_unique<Cells>();
    const auto bounce = std::make_unique_for_overwrite<Bounce>();
    const Givers givers(core);
    share_rows(2, [&](int first, int last) {
        for (int y = first; y < last; ++y) {
            for (int x = 0; x < WIDTH; ++x) read_cell(core, givers, x, y, *cells);
        }
    });
    share_rows(2, [&](int first, int last) {
        for (int y = first; y < last; ++y) gather_row(*cells, RAYS, y, *bounce);
    });
    for (auto* plane : {&bounce->r, &bounce->g, &bounce->b}) blur(plane->data(), cells->light.data(), WIDTH, HEIGHT, 1);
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
