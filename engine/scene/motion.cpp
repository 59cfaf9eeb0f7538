/*
 * Builds paths with running lengths, finds the point at a distance along them, and hangs beads or
 * cords there. build_path sets up what sample_path relies on: at least two points, and for each a
 * length that never falls. draw_strand checks its arguments, then sends a planar path to the discs
 * of the layered picture and any other to balls on the render context. Both charge their samples
 * before they draw, so a strand over budget leaves no mark.
 */
#include "engine/scene/motion.h"

#include "engine/base/number.h"
#include "engine/render/ball_chain.h"
#include "engine/render/colour.h"
#include "engine/render/math.h"
#include "engine/scene/layered_solids.h"
#include "engine/scene/raster_roof.h"

#include <algorithm>
#include <cmath>

namespace scene {

// --- Paths ---

std::vector<Vec3> ellipse_points(const SceneHost& host, Vec3 centre, float radius_x, float radius_y, float tilt,
                                 int first, int end) {
    std::vector<Vec3> points;
    for (int i = first; i < end; ++i) {
        // Point 16 of 64 is a quarter turn and gives the offset (0, radius_y, tilt). Point 64
        // would fall on point 0 again, which is why the default range stops before it.
        const float angle = static_cast<float>(i) * (2 * math::PI) / ELLIPSE_POINTS;
        const Vec3 offset{radius_x * std::cos(angle), radius_y * std::sin(angle), tilt * std::sin(angle)};
        points.push_back(place_point(host, centre + offset));
    }
    return points;
}

Result<ScenePath> build_path(std::vector<Vec3> points, bool closed, bool planar) {
    const auto in_range = [](const Vec3& point) {
        return std::abs(point.x) <= 2048 && std::abs(point.y) <= 2048 && std::abs(point.z) <= 2048;
    };
    // The comparisons are false for NaN, so such points are refused as well.
    if (points.size() < 2 || points.size() > 64 || !std::ranges::all_of(points, in_range)) {
        return fail("path: needs 2-64 finite points within +/-2048");
    }
    // The way back to the start becomes an ordinary last piece, so the other code needs no special
    // case for it. A closed path may thus hold 65 points.
    if (closed) points.push_back(Vec3(points.front()));

    ScenePath path{.points = std::move(points), .lengths = {0}, .closed = closed, .planar = planar};
    for (size_t i = 1; i < path.points.size(); ++i) {
        const Vec3 step = path.points[i] - path.points[i - 1];
        // (0,0,0), (3,4,0), (3,4,5) have the lengths 0, 5, 10, but 0, 5, 5 when planar. Pieces of
        // no length are allowed as long as the whole has some.
        path.total += planar ? length(Vec2{step.x, step.y}) : length(step);
        path.lengths.push_back(path.total);
    }
    if (path.total < 1e-4F) return fail("path: zero length");
    return path;
}

PathSample sample_path(const ScenePath& path, float distance) {
    const auto reached = std::ranges::lower_bound(path.lengths, distance) - path.lengths.begin();
    // At distance 0 the search gives the first point, which has no piece before it, so the index
    // starts at 1. Beyond the end it stays on the last piece.
    const size_t next = std::clamp<size_t>(static_cast<size_t>(reached), 1, path.points.size() - 1);
    const Vec3 from = path.points[next - 1];
    const Vec3 to = path.points[next];
    const float piece = std::fmax(path.lengths[next] - path.lengths[next - 1], 1e-8F);
    // With lengths 0, 5, 10 a distance of 7 lies 0.4 into the second piece. The floor on `piece`
    // keeps repeated points from dividing by zero.
    const float part = std::fmin(std::fmax((distance - path.lengths[next - 1]) / piece, 0.0F), 1.0F);
    // The heading is that of the piece in plan. Exactly on a corner it is still that of the piece
    // that arrives there.
    return {mix(from, to, part), std::atan2(to.y - from.y, to.x - from.x)};
}

// --- Strands ---

namespace {

struct Strand {
    // Only a reference: the path must outlive the strand.
    const ScenePath& path;
    float radius = 0;
    uint32_t count = 0; // 0: a cord without gaps
    RGB color;
};

Result<> charge_strand(SceneHost& host, uint64_t samples) {
    // Charged before the check, so a refused strand still counts toward the total.
    host.samples.charge(samples);
    if (host.samples.over_budget()) return fail("strand: sample budget exceeded");
    return {};
}

// Calls draw(position) for every bead. They end where an open path does; on a closed one the next would be the first.
template <class Draw>
void for_each_bead(const ScenePath& path, uint32_t count, Draw draw) {
    // Five beads have four gaps on an open path and five on a closed one. A single bead on an open
    // path gets one gap, which avoids a division by zero and puts it at the start.
    const uint32_t gaps = path.closed ? count : std::max(count, 2U) - 1;
    for (uint32_t i = 0; i < count; ++i) {
        draw(sample_path(path, path.total * static_cast<float>(i) / static_cast<float>(gaps)).position);
    }
}

Result<> draw_discs(SceneHost& host, const Strand& strand) {
    // A cord is a row of discs at most one unit apart: a length of 10.3 gives 12 of them.
    const uint32_t count = strand.count > 0 ? strand.count : num::to_u32(std::ceil(strand.path.total)) + 1;
    // A radius of 2.3 reaches 2 pixels each way, so the square is 5 wide. The whole square is
    // charged, though its corners are skipped below.
    const int32_t reach = num::to_i32(std::ceil(strand.radius - 0.5F));
    const auto width = static_cast<uint64_t>(2 * reach + 1);
    TRY(charge_strand(host, count * width * width));

    // A planar path needs a world target, because this pointer isn't tested.
    WorldTarget& target = *host.world();
    const LayeredPaint paint = TRY(layered_paint(target, strand.color));
    const float squared_radius = strand.radius * strand.radius;
    for_each_bead(strand.path, count, [&](Vec3 bead) {
        const Vec3 at = turn_world_point(host, bead);
        const int32_t x = num::round_to_i32(at.x);
        const int32_t y = num::round_to_i32(at.y);
        for (int32_t j = -reach; j <= reach; ++j) {
            for (int32_t i = -reach; i <= reach; ++i) {
                if (static_cast<float>(i * i + j * j) > squared_radius) continue;
                put_layered_pixel(target, x + i, y + j, layer_of(at.z), paint);
            }
        }
    });
    return {};
}

Result<> draw_balls(SceneHost& host, const Strand& strand) {
    RenderContext& context = host.target;
    const uint32_t color = colour::rgb(strand.color);
    const float pixel_radius = strand.radius * context.zoom;
    // The area of one ball in pixels, at least 1 so that tiny beads aren't free.
    const uint64_t ball = std::max<uint64_t>(num::to_u64(math::PI * pixel_radius * pixel_radius), 1);
    if (strand.count > 0) {
        // A pass of its own before the drawing, so that the work of all the balls is counted when
        // the budget is checked.
        for_each_bead(strand.path, strand.count,
                      [&](Vec3 at) { host.samples.take(ball_work(context, at, strand.radius)); });
        TRY(charge_strand(host, strand.count * ball));
        for_each_bead(strand.path, strand.count, [&](Vec3 at) {
            context.draw_ball(color, BallFinish::Gloss, at.x, at.y, at.z, strand.radius);
        });
        return {};
    }
    const std::vector<Vec3>& points = strand.path.points;
    const float cord = std::ceil(4 * context.zoom * pixel_radius * strand.path.total);
    host.samples.take(tube_work(context, points, strand.radius, strand.radius));
    // The sum saturates, so a huge estimate can't wrap round to a small one and slip under the
    // budget.
    TRY(charge_strand(host, num::add_saturating(points.size() * ball, num::to_u64(cord))));
    for (size_t i = 1; i < points.size(); ++i) {
        draw_ball_chain(context, color, BallFinish::Solid, points[i - 1], points[i], strand.radius, strand.radius);
    }
    return {};
}

} // namespace

Result<> draw_strand(SceneHost& host, ScriptArgs args, const ScenePath& path) {
    // Read before any work, so that the final charge can tell this call's samples from earlier
    // ones.
    const uint64_t before = host.samples.total();
    const float radius = TRY(arg_number(args, 1, "strand"));
    const float count = TRY(arg_number(args, 2, "strand"));
    const float widest = path.planar ? 16 : 2;
    // Negated as a whole so that NaN fails. The count must be whole, from 0 to 256, where 0 asks
    // for a cord.
    if (!(radius > 0 && radius <= widest && count >= 0 && count <= 256 && count == std::floor(count))) {
        return fail("strand: invalid radius or count");
    }
    const RGB color = TRY(arg_rgb(host.scene, arg(args, 3), "strand"));
    const Strand strand{path, radius, num::to_u32(count), color};
    TRY(path.planar ? draw_discs(host, strand) : draw_balls(host, strand));
    return charge_verb_call(host, "strand", padded_bounds(path.points, radius), before);
}

} // namespace scene
