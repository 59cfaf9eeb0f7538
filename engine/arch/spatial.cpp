#include "engine/arch/spatial.h"

#include "engine/base/number.h"
#include "engine/record/record.h"

#include <algorithm>
#include <limits>

namespace spatial {

namespace {

constexpr float CELLS_PER_UNIT = 0.33333334F;

int32_t cell_of(float value) { return num::to_i32(std::floor(value * CELLS_PER_UNIT)); }

uint64_t cell_key(int32_t i, int32_t j) {
    return uint64_t{static_cast<uint32_t>(i)} << 32 | static_cast<uint32_t>(j);
}

} // namespace

float distance_to_segment(Vec2 point, Vec2 a, Vec2 b) { return distance(point, nearest_on_segment(point, a, b)); }

float distance_to_polyline(Vec2 point, std::span<const Vec2> points) {
    if (points.size() == 1) return distance_to_segment(point, points[0], points[0]);
    float nearest = std::numeric_limits<float>::max();
    for (size_t i = 1; i < points.size(); ++i) {
        nearest = std::fmin(nearest, distance_to_segment(point, points[i - 1], points[i]));
    }
    return nearest;
}

bool ObstacleSet::blocks_disc(float x, float y, float r) const {
    const Vec2 at{x, y};
    return std::ranges::any_of(discs, [&](const Disc& disc) {
        return std::hypot(x - disc.center.x, y - disc.center.y) < r + disc.radius;
    }) || std::ranges::any_of(segments, [&](const Segment& segment) {
        return distance_to_segment(at, segment.a, segment.b) < r + segment.half_width;
    }) || std::ranges::any_of(polylines, [&](const Polyline& line) {
        return distance_to_polyline(at, line.points) < r + line.half_width;
    });
}

bool ObstacleSet::blocks_box(float x, float y, float hx, float hy) const {
    const Vec2 at{x, y};
    const float reach = std::fmax(hx, hy);
    return std::ranges::any_of(discs, [&](const Disc& disc) {
        return std::hypot(std::fmax(std::fabs(x - disc.center.x) - hx, 0.0F),
                          std::fmax(std::fabs(y - disc.center.y) - hy, 0.0F)) < disc.radius;
    }) || std::ranges::any_of(segments, [&](const Segment& segment) {
        return distance_to_segment(at, segment.a, segment.b) < 0.75F * reach + segment.half_width;
    }) || std::ranges::any_of(polylines, [&](const Polyline& line) {
        return distance_to_polyline(at, line.points) < 0.65F * reach + line.half_width;
    });
}

void SpatialIndex::insert(const Box& box, BoxTag tag) {
    const auto number = static_cast<uint32_t>(boxes.size());
    boxes.push_back({box, tag});
    for (int32_t j = cell_of(box.min_y); j <= cell_of(box.max_y); ++j) {
        for (int32_t i = cell_of(box.min_x); i <= cell_of(box.max_x); ++i) cells[cell_key(i, j)].push_back(number);
    }
}

bool SpatialIndex::overlaps(float x, float y, float hx, float hy) const {
    const auto meets = [&](uint32_t number) {
        const Box& box = boxes[number].box;
        return box.max_y > y - hy && box.min_y < y + hy && box.min_x < x + hx && box.max_x > x - hx;
    };
    for (int32_t j = cell_of(y - hy); j <= cell_of(y + hy); ++j) {
        for (int32_t i = cell_of(x - hx); i <= cell_of(x + hx); ++i) {
            const auto cell = cells.find(cell_key(i, j));
            if (cell != cells.end() && std::ranges::any_of(cell->second, meets)) return true;
        }
    }
    return false;
}

} // namespace spatial

namespace decor {

namespace {

bool is_inside(const CartArena& arena, float x, float y) {
    const float w = arena.half_w - 0.8F;
    const float h = arena.half_h - 0.8F;
    if (!arena.round) return std::fabs(x) < w && std::fabs(y) < h;
    return (x / w) * (x / w) + (y / h) * (y / h) < 0.92F;
}

} // namespace

bool try_place(DecorContext& context, const CartProp& prop, float r) {
    const float x = prop.x;
    const float y = prop.y;
    if (context.props.size() >= context.budget || !is_inside(context.cart.arena, x, y)) return false;
    for (const PathRibbon& route : context.routes) {
        if (spatial::distance_to_polyline({x, y}, route.points) < 0.7F * r + route.half_width) return false;
    }
    if (context.obstacles.blocks_disc(x, y, r) || context.index.overlaps(x, y, r, r)) return false;
    const float taken = std::fmax(r, 0.32F);
    context.index.insert(x, y, taken, taken, BoxTag::Thing);
    context.props.push_back(prop);
    return true;
}

} // namespace decor
