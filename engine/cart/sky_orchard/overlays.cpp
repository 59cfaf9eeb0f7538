#include "engine/cart/sky_orchard/overlays.h"

#include "engine/base/lanes.h"
#include "engine/base/number.h"
#include "engine/cart/sky_orchard/sky_orchard.h"
#include "engine/figure/phase.h"
#include "engine/render/ball_chain.h"
#include "engine/render/colour.h"
#include "engine/render/math.h"
#include "engine/render/sample.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <limits>

namespace sky_orchard {

namespace {

using math::hash2;

std::vector<WheatTuft> plant_wheat() {
    constexpr float SPACING = 0.58F;
    std::vector<WheatTuft> tufts;
    for (float y = -17.25F; y <= -13.05F; y += SPACING) {
        for (float x = 3.95F; x <= 11.15F; x += SPACING) {
            tufts.push_back({x + (hash2(3.1F * x, 5.7F * y) - 0.5F) * 0.22F,
                             y + (hash2(6.3F * x, 2.9F * y) - 0.5F) * 0.22F,
                             0.78F + 0.22F * hash2(4.1F * x, 1.9F * y)});
        }
    }
    return tufts;
}

// --- Water ---

WaterPoint water_point(float x, float y, float depth, std::optional<Vec2> splash) {
    constexpr float CELLS_PER_UNIT = 8.5F;
    return {.cell = {num::floor(x * CELLS_PER_UNIT) / CELLS_PER_UNIT, num::floor(y * CELLS_PER_UNIT) / CELLS_PER_UNIT},
            .x = x,
            .y = y,
            .depth = depth,
            .shade = std::fmin(depth / 2.2F, 1.0F),
            .from_splash = splash ? length(Vec2{x, y} - *splash) : 1e9F};
}

std::vector<WaterPoint> scan_water(const Area& area, std::optional<Vec2> splash, float (*depth_at)(float, float)) {
    constexpr float SPACING = 0.075F;
    std::vector<WaterPoint> points;
    for (float x = area.x0; x <= area.x1; x += SPACING) {
        for (float y = area.y0; y <= area.y1; y += SPACING) {
            const float depth = depth_at(x, y);
            if (depth > 0) points.push_back(water_point(x, y, depth, splash));
        }
    }
    points.shrink_to_fit();
    return points;
}

// The lattice of the noise has a point in each cell. A place lies among those of 3 x 3 cells; the last lanes repeat
// a point so far away that it never counts.
struct FeaturePoints {
    int32_t column = std::numeric_limits<int32_t>::min(); // of the middle cell
    int32_t row = 0;
    std::array<float, 12> x{};
    std::array<float, 12> y{};
};

[[gnu::noinline, gnu::cold]] void fill(FeaturePoints& points, int32_t column, int32_t row) {
    points.column = column;
    points.row = row;
    points.x.fill(1e9F);
    points.y.fill(1e9F);
    for (size_t k = 0; k < 9; ++k) {
        const auto i = static_cast<float>(column - 1 + static_cast<int32_t>(k % 3));
        const auto j = static_cast<float>(row - 1 + static_cast<int32_t>(k / 3));
        points.x[k] = i + 0.78F * hash2(1.31F * i + 3.7F, 2.17F * j + 1.9F);
        points.y[k] = j + 0.78F * hash2(2.43F * i + 8.1F, 1.13F * j + 5.3F);
    }
}

// Each thread remembers those of a whole lake: the water drifts slowly, and the next frame asks for them again.
const FeaturePoints& feature_points(int32_t column, int32_t row) {
    thread_local constinit std::array<FeaturePoints, 16 * 16> known;
    FeaturePoints& points = known[(static_cast<uint32_t>(column) & 15U) * 16 + (static_cast<uint32_t>(row) & 15U)];
    if (points.column != column || points.row != row) fill(points, column, row);
    return points;
}

bool has_glint(const WaterPoint& point, float time) {
    const auto [x, y] = point.cell;
    if (water_cell_noise(0.18F * time + 0.85F * x, 0.85F * y - 0.24F * time) < 0.11F) return true;
    return point.shade > 0.25F &&
           water_cell_noise(0.72F * x - 0.14F * time + 3.1F, 0.2F * time + 0.72F * y + 1.7F) < 0.085F;
}

uint32_t water_colour(const WaterPoint& point, float time) {
    const float wave = 0.14F * std::sin(time + 1.6F * (point.cell.x + point.cell.y));
    if (wave + 0.34F > point.depth) return colour::pixel(236, 252, 255); // foam along the shore
    if (has_glint(point, time)) {
        return point.shade < 0.45F ? colour::pixel(186, 250, 252) : colour::pixel(122, 232, 244);
    }
    if (point.shade < 0.28F) return colour::pixel(66, 214, 232);
    return point.shade < 0.65F ? colour::pixel(34, 174, 208) : colour::pixel(20, 134, 178);
}

// --- The bridge ---

constexpr std::array<float, 2> BRIDGE_SIDES = {1.55F, 5.25F};

void draw_deck(RenderContext& context, float sideways, float bob, uint32_t colour) {
    for (int i = 0; i < 18; ++i) {
        const float along = static_cast<float>(i) / 17;
        const float give = std::sin(along * math::PI); // most in the middle
        const float x = 8.4F * along - 10.5F;
        const float z = 3.46F + give * (bob - 0.5F);
        context.draw_box(colour, x, BRIDGE_SIDES[0] + give * sideways, z - 0.16F, x + 0.48F,
                         BRIDGE_SIDES[1] + give * sideways, z, static_cast<float>(80 + i));
    }
}

void draw_posts(RenderContext& context, float sideways, float bob) {
    const std::array<Vec3, 3> feet = {{{-10.55F, 0, 3.46F}, {-6.1F, sideways, 2.96F + bob}, {-1.65F, 0, 3.46F}}};
    for (const Vec3& foot : feet) {
        for (const float side : BRIDGE_SIDES) {
            const Vec3 start = foot + Vec3{0, side, 0};
            draw_ball_chain(context, colour::rgb(124, 78, 44), BallFinish::Solid, start, start + Vec3{0, 0, 1.38F},
                            0.12F, 0.095F);
        }
    }
}

void draw_rails(RenderContext& context, float sideways, float bob) {
    constexpr int SEGMENTS = 14;
    for (const float side : BRIDGE_SIDES) {
        const auto point = [&](int j) {
            const float along = static_cast<float>(j) / SEGMENTS;
            const float give = std::sin(along * math::PI);
            return Vec3{8.9F * along - 10.55F, side + give * sideways, 4.74F + (bob - 0.68F) * give};
        };
        for (int j = 0; j < SEGMENTS; ++j) {
            draw_ball_chain(context, colour::rgb(226, 194, 136), BallFinish::Solid, point(j), point(j + 1), 0.055F,
                            0.055F);
        }
    }
}

} // namespace

SeenBox seen_box(const Camera& camera, const Area& area, float z0, float z1) {
    SeenBox box;
    for (const float x : {area.x0, area.x1}) {
        for (const float y : {area.y0, area.y1}) {
            for (const float z : {z0, z1}) {
                const Projected corner = camera.project(x, y, z);
                box.left = std::fmin(box.left, corner.x);
                box.right = std::fmax(box.right, corner.x);
                box.top = std::fmin(box.top, corner.y);
                box.bottom = std::fmax(box.bottom, corner.y);
            }
        }
    }
    return box;
}

bool box_on_screen(const Camera& camera, const Area& area, float z0, float z1, float margin) {
    const SeenBox box = seen_box(camera, area, z0, z1);
    return box.left <= FRAME_WIDTH + margin && box.right >= -margin && box.bottom >= -margin &&
           box.top <= FRAME_HEIGHT + margin;
}

// Whichever thread paints may be the last one to end: the tables are never freed.
const std::vector<WheatTuft>& wheat_tufts() {
    static const auto& tufts = *new std::vector(plant_wheat());
    return tufts;
}

const std::vector<WaterPoint>& water_surface_points() {
    static const auto& points = *new std::vector(scan_water(STREAM, std::nullopt, stream_depth));
    return points;
}

const std::vector<WaterPoint>& waterfall_points() {
    static const auto& points = *new std::vector(scan_water(LAKE, SPLASH, lake_depth));
    return points;
}

void draw_wheat_tufts(RenderContext& context, const std::vector<WheatTuft>& tufts, float time, float base) {
    constexpr uint32_t STALK = colour::rgb(212, 166, 58);
    for (const auto& [x, y, height] : tufts) {
        const float wind = std::sin(0.58F * x + 0.44F * y - time);
        const uint32_t ear = wind > 0.35F    ? colour::rgb(254, 224, 102)
                             : wind > -0.25F ? colour::rgb(242, 192, 68)
                                             : colour::rgb(216, 158, 48);
        const float lean = (0.26F * wind + 0.28F) * 0.707F;
        const float ear_from = base + 0.55F * height;
        for_each_ball({x, y, base}, {x + lean, y - lean, base + height}, 0.075F, 0.065F, [&](Vec3 at, float radius) {
            context.draw_ball(at.z > ear_from ? ear : STALK, BallFinish::Solid, at.x, at.y, at.z, radius);
        });
    }
}

float water_cell_noise(float x, float y) {
    const FeaturePoints& points = feature_points(num::to_i32(num::floor(x)), num::to_i32(num::floor(y)));
    const auto squares = [&](size_t first) {
        const Lanes dx = Lanes::load(&points.x[first]) - x;
        const Lanes dy = Lanes::load(&points.y[first]) - y;
        return dx * dx + dy * dy;
    };
    const Lanes a = squares(0), b = squares(4), c = squares(8);
    const Lanes near = min(a, b);
    const Lanes far = max(a, b);
    std::array<float, 4> nearest_of_lane;
    std::array<float, 4> second_of_lane;
    min(near, c).store(nearest_of_lane.data());
    min(far, max(near, c)).store(second_of_lane.data());
    float nearest = nearest_of_lane[0];
    float second = second_of_lane[0];
    for (size_t lane = 1; lane < 4; ++lane) {
        second = std::min(std::max(nearest, nearest_of_lane[lane]), std::min(second, second_of_lane[lane]));
        nearest = std::min(nearest, nearest_of_lane[lane]);
    }
    return std::sqrt(second) - std::sqrt(nearest);
}

void draw_water_points(RenderContext& context, const std::vector<WaterPoint>& points, bool splash, const Area& area,
                       float level, float time) {
    constexpr float SPLASH_RADIUS = 1.75F;
    if (!box_on_screen(context, area, level - 0.2F, level + 0.2F, 8)) return;
    const auto walk = [&](auto& row) {
        with_projection(context, [&](auto project) {
            for (uint32_t i = 0; i < points.size(); ++i) {
                row.add(project(points[i].x, points[i].y, level), {std::bit_cast<float>(i), 0});
            }
        });
    };
    paint_face(context, walk, [&](FacePoint at, int, int) {
        const WaterPoint& point = points[std::bit_cast<uint32_t>(at.a)];
        if (splash && point.from_splash < SPLASH_RADIUS) return colour::pixel(242, 254, 255);
        return water_colour(point, time);
    });
}

void draw_arc_droplets(RenderContext& context, float time, float spin) {
    for (int k = 0; k < 8; ++k) {
        const float phase = figure::phase_of(figure::phase_of(0.55F * time) + static_cast<float>(k) / 8);
        const float angle = 0.5F * spin + 0.95F * static_cast<float>(k);
        const uint32_t colour = phase < 0.4F ? colour::rgb(248, 255, 255) : colour::rgb(230, 242, 252);
        context.draw_ball(colour, BallFinish::Solid, -6.2F + std::cos(angle) * (0.9F + 1.45F * phase),
                          -0.45F + std::fabs(std::sin(angle)) * (0.5F + 0.85F * phase), -0.7F + 1.35F * phase,
                          0.3F + 0.34F * std::sin(phase * math::PI));
    }
}

void draw_rising_puffs(RenderContext& context, float time, float spin) {
    for (int k = 0; k < 6; ++k) {
        const float phase = figure::phase_of(figure::phase_of(0.5F * time) + static_cast<float>(k) / 6);
        const float angle = 1.15F * static_cast<float>(k) - 0.6F * spin;
        context.draw_ball(colour::rgb(242, 240, 254), BallFinish::Solid,
                          -6.8F + std::cos(angle) * (0.9F + 1.3F * phase), 21.5F + 0.55F * std::sin(angle),
                          -8.4F + 1.8F * phase, 0.36F + 0.4F * std::sin(phase * math::PI));
    }
}

void draw_arch_bridge(RenderContext& context, float sideways, float bob, uint32_t deck_colour) {
    draw_deck(context, sideways, bob, deck_colour);
    draw_posts(context, sideways, bob);
    draw_rails(context, sideways, bob);
}

} // namespace sky_orchard
