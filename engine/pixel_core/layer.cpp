#include "engine/pixel_core/layer.h"

#include "engine/base/vec.h"
#include "engine/render/colour.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

using pixel_core::hash32;
using pixel_core::to_normal;

constexpr float TEN_BITS_TO_RADIANS = 0.0061419215F; // ten bits of a hash make a whole turn

uint32_t bits(int32_t value) { return static_cast<uint32_t>(value); }
int32_t to_whole(float value) { return num::to_i32(value); }
float to_f32(int32_t value) { return static_cast<float>(value); }
uint8_t to_byte(int32_t value) { return static_cast<uint8_t>(value); }

struct Steps {
    int32_t count = 0;
    Vec2 way;
    float length = 0;
};
Steps steps_along(float x0, float y0, float x1, float y1, float per_pixel, float least_length) {
    const Vec2 way{x1 - x0, y1 - y0};
    const float size = std::fmax(length(way), least_length);
    return {pixel_core::line_steps(size * per_pixel), way, size};
}

// --- Foliage ---

struct Blob {
    int32_t x = 0;
    int32_t y = 0;
    int32_t rx = 0;
    int32_t ry = 0;
};

// Painted in this order, so that the upper blobs end on top.
std::vector<Blob> scatter_blobs(int32_t cx, int32_t cy, int32_t rx, int32_t ry, uint32_t seed) {
    const int32_t wide = rx * 5 / 11;
    const int32_t high = ry * 5 / 9;
    std::vector<Blob> blobs;
    const int32_t count = std::min(rx * ry / 36, 11) + 5;
    for (int32_t i = 0; i < count; ++i) {
        const uint32_t h = hash32(seed ^ bits(i) * 0x9E3779B9U);
        const float angle = static_cast<float>(h & 1023) * TEN_BITS_TO_RADIANS;
        const float distance = static_cast<float>(h >> 10 & 255) / 255.0F;
        blobs.push_back({cx + to_whole(std::cos(angle) * distance * to_f32(rx) * 0.62F),
                         cy + to_whole(std::sin(angle) * distance * to_f32(ry) * 0.55F),
                         (wide <= 2 ? 1 : wide - 1) + static_cast<int32_t>((h >> 18) % 3),
                         std::max(high, 2) + static_cast<int32_t>(h >> 21 & 1)});
    }
    std::ranges::stable_sort(blobs, std::ranges::greater{}, &Blob::y);
    return blobs;
}

// --- Branches ---

float curve(float p0, float p1, float p2, float p3, float t) {
    return 0.5F * (2.0F * p1 + (p2 - p0) * t + (2.0F * p0 - 5.0F * p1 + 4.0F * p2 - p3) * t * t +
                   (-p0 + 3.0F * p1 - 3.0F * p2 + p3) * t * t * t);
}

std::vector<BranchPoint> smooth(std::span<const BranchPoint> points) {
    std::vector<BranchPoint> samples;
    for (size_t k = 0; k + 1 < points.size(); ++k) {
        const BranchPoint& p0 = points[k == 0 ? 0 : k - 1];
        const BranchPoint& p1 = points[k];
        const BranchPoint& p2 = points[k + 1];
        const BranchPoint& p3 = points[std::min(k + 2, points.size() - 1)];
        for (const float t : {0.0F, 0.2F, 0.4F, 0.6F, 0.8F}) {
            samples.push_back({curve(p0.x, p1.x, p2.x, p3.x, t), curve(p0.y, p1.y, p2.y, p3.y, t),
                               std::fmax(mix(p1.width, p2.width, t), 1.0F)});
        }
    }
    samples.push_back(points.back());
    return samples;
}

// One row of bark across the branch. `along` is the distance from its start.
void paint_bark(CoreLayer& layer, Vec2 centre, Vec2 way, float width, float along, uint8_t occluder, uint32_t seed) {
    const int32_t gap_x = num::round_to_i32(way.x); // the next row may turn away: no hole between them
    const int32_t gap_y = num::round_to_i32(way.y);
    const int32_t reach = to_whole(std::ceil(width));
    for (int32_t j = -reach; j <= reach; ++j) {
        const float across = to_f32(j) / width;
        if (!(std::fabs(across) <= 1.0F)) continue;
        const float ripple = (std::sin(0.3F * static_cast<float>(seed) + 0.16F * along + 0.72F * to_f32(j)) +
                              0.45F * std::cos(3.14F * across)) * 0.5F;
        const uint32_t colour = across < -0.58F || ripple < -0.24F  ? 0x241812
                                : across > 0.46F || ripple > 0.26F ? 0x6A4C36
                                                                   : 0x483224;
        const GPixel pixel{.albedo = colour::OPAQUE | colour,
                           .layer = to_byte(132 + to_whole(2.0F * across * across)),
                           .normal_x = to_normal((way.x * ripple * 0.25F - way.y * across) * 105.0F),
                           .normal_y = to_normal((way.x * across + way.y * ripple * 0.25F) * 105.0F),
                           .occluder = occluder};
        const int32_t x = num::round_to_i32(centre.x - way.y * to_f32(j));
        const int32_t y = num::round_to_i32(centre.y + way.x * to_f32(j));
        layer.plot(x, y, pixel);
        layer.plot(x + gap_x, y + gap_y, pixel);
    }
}

void paint_moss(CoreLayer& layer, Vec2 centre, float width, uint32_t seed) {
    const uint32_t h = hash32(num::to_u32(centre.x) * 0x165667B1U ^ seed);
    if (h % 5 > 2) return;
    const int32_t x = num::round_to_i32(centre.x);
    const int32_t y = num::round_to_i32(centre.y + width * 0.6F);
    const auto length = static_cast<int32_t>((h >> 4) % 11);
    for (int32_t i = 0; i <= length + 2; ++i) {
        layer.plot(x, y + i, {.albedo = i < 2 ? 0xFF46723E : 0xFF244228, .layer = 131, .normal_y = -30});
    }
    if (h % 2 != 0) return;
    for (int32_t i = 0; i <= length; ++i) {
        layer.plot(x + 1, y + i, {.albedo = 0xFF244228, .layer = 132, .normal_x = 20});
    }
}

// --- Masonry ---

struct Wall {
    int32_t x = 0;
    int32_t y = 0;
    int32_t width = 0;
    int32_t height = 0;
    int32_t block_length = 0;
    int32_t jitter = 0;
    std::span<const uint32_t> colours;
    uint32_t mortar = 0;
    uint8_t layer = 0;
    uint8_t occluder = 0;
    uint32_t seed = 0;
};

struct Course {
    uint32_t index = 0;
    int32_t top = 0; // below the wall's upper edge
    int32_t height = 0;
    int32_t offset = 0; // how far its blocks are shifted to the left

    int32_t edge(const Wall& wall, int32_t block) const {
        const int32_t even = block * wall.block_length;
        if (wall.jitter == 0) return even;
        const uint32_t h = hash32((index * 0x27D4EB2FU ^ (wall.seed + 17)) ^ bits(block) * 0x165667B1U);
        return even + static_cast<int32_t>(h % bits(2 * wall.jitter + 1)) - wall.jitter;
    }
};

struct Block {
    int32_t start = 0; // from the course's own origin
    int32_t raw_width = 0;
    int32_t width = 0;
    uint32_t grain = 0;
    bool has_top_joint = true; // in its middle; without one it merges with the block above
    uint32_t colour = 0;
};

uint32_t stone_colour(const Wall& wall, const Course& course, const Block& block) {
    const float x = to_f32(block.start + block.width / 2 - course.offset);
    const float y = to_f32(course.top + course.height / 2);
    const float patches = (std::sin(0.1F * static_cast<float>(wall.seed) + 0.032F * x) +
                           0.75F * std::cos(0.048F * y - 0.015F * x)) * 0.5F;
    const float own = static_cast<float>(block.grain & 15) / 15.0F - 0.5F;
    const float shade = num::clamp(patches * 0.42F + 0.5F + own * 0.35F, 0.0F, 0.999F);
    const size_t count = wall.colours.size();
    return wall.colours[std::min<size_t>(num::to_u32(shade * static_cast<float>(count)), count - 1)];
}

Block lay_block(const Wall& wall, const Course& course, int32_t index) {
    Block block;
    block.start = course.edge(wall, index);
    block.raw_width = course.edge(wall, index + 1) - block.start;
    block.width = block.raw_width < 4 ? 3 : block.raw_width;
    block.grain = hash32((wall.seed ^ course.index * 12345U) ^ bits(index) * 1103515245U);
    if (course.index % 2 != 0) {
        const uint32_t above = (wall.seed + 91) ^ course.index / 2 * 0x165667B1U;
        block.has_top_joint = (hash32(above ^ bits(index) * 0x27D4EB2FU) & 3) != 0;
    }
    block.colour = stone_colour(wall, course, block);
    return block;
}

int8_t stone_normal_x(const Block& block, int32_t column) {
    if (column == 1) return -88;
    if (column == 2) return -38;
    if (column == block.width - 1) return 88;
    if (column == block.width - 2) return 36;
    return static_cast<int8_t>(10 * static_cast<int32_t>(block.grain & 3) - 10);
}

int8_t stone_normal_y(const Block& block, int32_t row, int32_t course_height, bool joint_above) {
    if (row == 1 && joint_above) return -96;
    if (row == 2 && joint_above) return -42;
    if (row == course_height - 1) return 82;
    return static_cast<int8_t>(8 * static_cast<int32_t>(block.grain >> 3 & 3) - 8);
}

GPixel masonry_pixel(const Wall& wall, const Course& course, const Block& block, int32_t column, int32_t row) {
    const bool joint_above = block.has_top_joint || column < 2 || column >= block.width - 2;
    const bool corner = (row == 1 || row == course.height - 1) && (column == 1 || column == block.width - 1);
    if (column == 0 || (row == 0 && joint_above) || corner) {
        return {.albedo = colour::OPAQUE | wall.mortar,
                .layer = to_byte(wall.layer + 2),
                .normal_y = 70,
                .occluder = wall.occluder};
    }
    const bool cracked = (block.grain & 7) == 0 && course.height >= 7 && block.raw_width >= 12 && row >= 2 &&
                         row <= course.height - 2 && column == block.width / 2 + row / 2 - 1;
    return {.albedo = colour::OPAQUE | (cracked ? wall.mortar : block.colour),
            .layer = cracked ? to_byte(wall.layer + 1) : wall.layer, // seen as another surface than the stone
            .normal_x = stone_normal_x(block, column),
            .normal_y = stone_normal_y(block, row, course.height, joint_above),
            .occluder = wall.occluder};
}

void lay_course(CoreLayer& layer, const Wall& wall, const Course& course) {
    const int32_t rows = std::min(course.height, wall.height - course.top);
    for (int32_t index = -1;; ++index) {
        const Block block = lay_block(wall, course, index);
        const int32_t left = block.start - course.offset;
        if (left >= wall.width) return;
        for (int32_t column = std::max(-left, 0); column < std::min(block.raw_width, wall.width - left); ++column) {
            for (int32_t row = 0; row < rows; ++row) {
                layer.plot(wall.x + left + column, wall.y + course.top + row,
                           masonry_pixel(wall, course, block, column, row));
            }
        }
    }
}

} // namespace

pixel_core::Bend pixel_core::bend(BevelProfile profile, int32_t bevel, int32_t column, int32_t row, int32_t width,
                                  int32_t height) {
    // From the middle to either side, -1 to 1. Most pixels don't ask: divisions are dear.
    const auto right = [=] { return (to_f32(column) / to_f32(width) - 0.5F) * 2.0F; };
    const auto down = [=] { return (to_f32(row) / to_f32(height) - 0.5F) * 2.0F; };
    const auto framed = [bevel](int32_t place, int32_t size, int first, int last) {
        return static_cast<int8_t>(place < bevel ? first : place < size - bevel ? 0 : last);
    };
    switch (profile) {
    case BevelProfile::Flat: return {};
    case BevelProfile::Framed: return {framed(column, width, -90, 90), framed(row, height, -95, 85)};
    case BevelProfile::Horizontal: return {to_normal(right() * 115.0F), 0};
    case BevelProfile::Vertical: return {0, to_normal(down() * 115.0F)};
    case BevelProfile::Dome: return {to_normal(right() * 105.0F), to_normal(down() * 105.0F)};
    case BevelProfile::Roof: break;
    }
    return {static_cast<int8_t>(right() < 0 ? -75 : 75), static_cast<int8_t>(row < 2 ? -90 : 0)};
}

CoreLayer::CoreLayer(uint32_t columns, uint8_t base, float across, float down, uint32_t rows)
    : pixels(size_t{columns} * rows), row_dirty(rows), width(columns), height(rows), parallax(across),
      parallax_y(down), base_layer(base) {}

void CoreLayer::fill_rect(int32_t x, int32_t y, int32_t w, int32_t h, uint32_t colour, BevelProfile profile,
                          int32_t bevel, uint8_t layer, uint8_t emission, uint8_t material, uint8_t occluder) {
    for (int32_t row = 0; row < h; ++row) {
        for (int32_t column = 0; column < w; ++column) {
            const pixel_core::Bend normal = pixel_core::bend(profile, std::max(bevel, 1), column, row, w, h);
            plot(x + column, y + row,
                 {.albedo = colour::OPAQUE | colour,
                  .layer = layer,
                  .normal_x = normal.x,
                  .normal_y = normal.y,
                  .emission = emission,
                  .material = material,
                  .occluder = occluder});
        }
    }
}

void CoreLayer::fill_ellipse(int32_t cx, int32_t cy, int32_t rx, int32_t ry, uint32_t colour, BevelProfile profile,
                             uint8_t layer, uint8_t occluder, int32_t last_row) {
    const auto normal = [profile](float right, float down) -> pixel_core::Bend {
        switch (profile) {
        case BevelProfile::Framed:
            if (right * right + down * down <= 0.72F) return {};
            return {to_normal(right * 95.0F), to_normal(down * 95.0F)};
        case BevelProfile::Horizontal: return {to_normal(right * 115.0F), 0};
        case BevelProfile::Vertical: return {0, to_normal(down * 115.0F)};
        case BevelProfile::Dome: return {to_normal(right * 110.0F), to_normal(down * 110.0F)};
        default: return {};
        }
    };
    for (int32_t y = cy - ry; y <= std::min(cy + ry, last_row); ++y) {
        for (int32_t x = cx - rx; x <= cx + rx; ++x) {
            const float right = to_f32(x - cx) / to_f32(rx);
            const float down = to_f32(y - cy) / to_f32(ry);
            if (!(right * right + down * down <= 1.0F)) continue;
            const pixel_core::Bend facing = normal(right, down);
            plot(x, y,
                 {.albedo = colour::OPAQUE | colour,
                  .layer = layer,
                  .normal_x = facing.x,
                  .normal_y = facing.y,
                  .occluder = occluder});
        }
    }
}

void CoreLayer::stroke_line(uint32_t colour, uint8_t layer, uint8_t material, float x0, float y0, float x1, float y1,
                            float radius) {
    const Steps steps = steps_along(x0, y0, x1, y1, 1.5F, 1.0F);
    const bool thin = radius <= 0.65F;
    const float round = std::max(radius, 1.0F);
    const int32_t reach = thin ? 0 : to_whole(std::ceil(radius));
    GPixel pixel{.albedo = colour::OPAQUE | colour,
                 .layer = layer,
                 .normal_x = to_normal(-steps.way.y / steps.length * 60.0F),
                 .normal_y = to_normal(steps.way.x / steps.length * 60.0F),
                 .material = material};
    for (int32_t i = 0; i <= steps.count; ++i) {
        const int32_t x = num::round_to_i32(x0 + steps.way.x * to_f32(i) / to_f32(steps.count));
        const int32_t y = num::round_to_i32(y0 + steps.way.y * to_f32(i) / to_f32(steps.count));
        if (thin) {
            plot(x, y, pixel);
            continue;
        }
        for (int32_t down = -reach; down <= reach; ++down) {
            for (int32_t right = -reach; right <= reach; ++right) {
                if (to_f32(right * right + down * down) > radius * radius) continue;
                pixel.normal_x = to_normal(to_f32(right) / round * 90.0F);
                pixel.normal_y = to_normal(to_f32(down) / round * 90.0F);
                plot(x + right, y + down, pixel);
            }
        }
    }
}

void CoreLayer::hang_line(uint32_t colour, uint8_t layer, uint8_t material, float x0, float y0, float x1, float y1,
                          float sag, uint32_t peg_colour, uint32_t seed) {
    const Steps steps = steps_along(x0, y0, x1, y1, 1.6F, 0.0F);
    const int32_t count = std::max(steps.count, 4);
    const GPixel rope{.albedo = colour::OPAQUE | colour, .layer = layer, .normal_y = -50, .material = material};
    const GPixel peg{.albedo = colour::OPAQUE | peg_colour, .layer = layer, .normal_y = 20, .material = material};
    for (int32_t i = 0; i <= count; ++i) {
        const float t = to_f32(i) / to_f32(count);
        const int32_t x = num::round_to_i32(x0 + steps.way.x * t);
        const int32_t y = num::round_to_i32(y0 + steps.way.y * t + 4.0F * sag * t * (1.0F - t));
        plot(x, y, rope);
        const uint32_t h = hash32(seed ^ bits(x) * 0x85EBCA77U);
        if ((h & 7) != 0) continue;
        const auto peg_length = static_cast<int32_t>((h >> 4) % 5 + 2);
        for (int32_t down = 1; down <= peg_length; ++down) plot(x, y + down, peg);
    }
}

void CoreLayer::fill_foliage(int32_t cx, int32_t cy, int32_t rx, int32_t ry, std::span<const uint32_t> ramp,
                             uint8_t layer, uint8_t material, uint32_t seed) {
    if (rx < 2) return;
    const auto last_shade = static_cast<float>(ramp.size() - 1);
    const std::vector<Blob> blobs = scatter_blobs(cx, cy, rx, ry, seed);
    for (size_t i = 0; i < blobs.size(); ++i) {
        const Blob& blob = blobs[i];
        for (int32_t y = blob.y - blob.ry; y <= blob.y + blob.ry; ++y) {
            for (int32_t x = blob.x - blob.rx; x <= blob.x + blob.rx; ++x) {
                const float down = to_f32(y - blob.y) / to_f32(blob.ry);
                const float right = to_f32(x - blob.x) / to_f32(blob.rx);
                const float distance = right * right + down * down;
                const uint32_t grain = hash32(seed ^ bits(y) * 19349663U ^ bits(x) * 73856093U);
                if (distance > 1.0F || (distance > 0.72F && (grain & 3) == 0)) continue; // a ragged rim
                const float depth = num::clamp(to_f32(y - (cy - ry)) / (2.0F * to_f32(ry)), 0.0F, 1.0F);
                const float shade = 0.75F * (1.0F - depth) + 0.45F * (-0.55F * down - 0.3F * right) +
                                    0.35F * (static_cast<float>(grain >> 4 & 7) / 7.0F - 0.5F) + 0.1F;
                const int32_t colour = num::round_to_i32(num::clamp(shade, 0.0F, 1.0F) * last_shade);
                plot_over(x, y,
                          {.albedo = colour::OPAQUE | ramp[static_cast<size_t>(colour)],
                           .layer = to_byte(layer - static_cast<int32_t>(i & 1)),
                           .normal_x = to_normal(right * 96.0F),
                           .normal_y = to_normal(down * 96.0F - 18.0F),
                           .material = material});
            }
        }
    }
    for (int32_t i = 0; i < rx + ry; ++i) { // single leaves around it
        const uint32_t h = hash32(seed + bits(i) * 0x85EBCA6BU);
        const float angle = static_cast<float>(h & 1023) * TEN_BITS_TO_RADIANS;
        plot(cx + to_whole(std::cos(angle) * (to_f32(rx) + 1.5F)),
             cy + static_cast<int32_t>((h >> 12) % 3) + to_whole(std::sin(angle) * to_f32(ry + 1)),
             {.albedo = colour::OPAQUE | ramp[(h >> 16) % ramp.size()], .layer = layer, .material = material});
    }
}

void CoreLayer::stroke_branch(std::span<const BranchPoint> points, uint8_t occluder, bool tufts, uint32_t seed) {
    const std::vector<BranchPoint> samples = smooth(points);
    float distance = 0; // along the branch
    for (size_t k = 0; k + 1 < samples.size(); ++k) {
        const BranchPoint& from = samples[k];
        const BranchPoint& to = samples[k + 1];
        const Steps steps = steps_along(from.x, from.y, to.x, to.y, 1.8F, 0.5F);
        const Vec2 way = {steps.way.x / steps.length, steps.way.y / steps.length};
        for (int32_t i = 0; i <= steps.count; ++i) {
            const float t = to_f32(i) / to_f32(steps.count);
            const Vec2 centre = Vec2{from.x, from.y} + steps.way * t;
            const float width = std::fmax(mix(from.width, to.width, t), 1.0F);
            paint_bark(*this, centre, way, width, distance + steps.length * t, occluder, seed);
            if (tufts && i == 0 && num::to_u32(distance) % 4 == 0) paint_moss(*this, centre, width, seed);
        }
        distance += steps.length;
    }
}

void CoreLayer::fill_masonry(int32_t x, int32_t y, int32_t w, int32_t h, std::span<const int32_t> course_heights,
                             uint32_t block_length, int32_t jitter, std::span<const uint32_t> colours, uint32_t mortar,
                             uint8_t layer, uint8_t occluder, uint32_t seed) {
    if (course_heights.empty()) return;
    const auto length = static_cast<int32_t>(std::max(block_length, 1U));
    const int32_t most_jitter = length < 4 ? 0 : length / 2 - 2;
    const Wall wall{x, y, w, h, length, num::clamp(jitter, 0, most_jitter), colours, mortar, layer, occluder, seed};
    int32_t top = 0;
    for (uint32_t i = 0; top < h; ++i) {
        const int32_t height = course_heights[i % course_heights.size()];
        const uint32_t shift = hash32(seed ^ i * 0x85EBCA77U) % bits(length);
        const Course course{i, top, height < 5 ? 4 : height, static_cast<int32_t>(shift)};
        lay_course(*this, wall, course);
        top += course.height;
    }
}

void CoreLayer::bake_occlusion(float strength) {
    constexpr std::array<std::array<int32_t, 2>, 8> AROUND = {
        {{-2, 0}, {2, 0}, {0, -2}, {0, 2}, {-1, -1}, {1, -1}, {-1, 1}, {1, 1}}};
    const auto is_nearer = [](const GPixel& other, const GPixel& pixel) {
        return other.layer < pixel.layer - 2 && other.albedo != 0;
    };
    const auto light = [strength](int32_t nearer, int32_t seen) {
        const float share = seen == 0 ? 1.0F : 1.0F - strength * to_f32(nearer) / to_f32(seen);
        return num::to_u8(255.0F * num::clamp(share, 0.35F, 1.0F));
    };
    std::array<uint8_t, 9> lights; // by the number of nearer ones, where all of them are there
    for (int32_t i = 0; i < 9; ++i) lights[static_cast<size_t>(i)] = light(i, 8);

    const auto w = static_cast<int32_t>(width);
    const auto h = static_cast<int32_t>(height);
    for (int32_t y = 0; y < h; ++y) {
        if (!row_dirty[static_cast<size_t>(y)]) continue;
        for (int32_t x = 0; x < w; ++x) {
            GPixel& pixel = at(x, y);
            if (pixel.albedo == 0) continue;
            if (x >= 2 && x < w - 2 && y >= 2 && y < h - 2) {
                size_t nearer = 0;
                for (const auto& [dx, dy] : AROUND) nearer += is_nearer((&pixel)[dy * w + dx], pixel);
                pixel.ao = lights[nearer];
                continue;
            }
            int32_t seen = 0;
            int32_t nearer = 0;
            for (const auto& [dx, dy] : AROUND) {
                if (!contains(x + dx, y + dy)) continue;
                ++seen;
                nearer += is_nearer(at(x + dx, y + dy), pixel);
            }
            pixel.ao = light(nearer, seen);
        }
    }
}
