/*
 * Paints flat faces on the render context by sampling each in a grid fine enough to leave no
 * holes. The painters for boxes, prisms, wall panels and ground slabs set an ink tag, work out
 * faces with their light, and pass them to fill_inside, directly or through fill_face. That drops
 * faces off the picture, chooses the grid from the size on the screen, asks the sample budget, and
 * only then projects and shades. A face is an origin with two directions of length 1 and their
 * lengths; u and v are distances along them.
 */
#include "engine/scene/raster.h"

#include "engine/base/number.h"
#include "engine/render/colour.h"
#include "engine/render/ink_tag.h"
#include "engine/render/math.h"
#include "engine/render/sample.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

namespace scene {
namespace {

constexpr Vec3 ALONG_X{1, 0, 0};
constexpr Vec3 ALONG_Y{0, 1, 0};
constexpr Vec3 UP{0, 0, 1};

// Tests the box around the four projected corners, with a small margin. For a triangle or a gable
// the corners are those of the whole grid, so a face may be kept that doesn't show, which costs
// only time.
bool outside_frame(const Camera& camera, const SceneFace& face) {
    const Vec3 u_edge = face.u_dir * face.u_len;
    const Vec3 v_edge = face.v_dir * face.v_len;
    const auto project = [&](Vec3 point) { return camera.project(point.x, point.y, point.z); };
    const Projected corners[] = {project(face.origin), project(face.origin + u_edge), project(face.origin + v_edge),
                                 project(face.origin + u_edge + v_edge)};
    const auto [left, right] = std::ranges::minmax(corners, {}, &Projected::x);
    const auto [top, bottom] = std::ranges::minmax(corners, {}, &Projected::y);
    return right.x < -2.0F || left.x > 362.0F || bottom.y < -2.0F || top.y > 282.0F;
}

// Into how many steps an edge is divided; `scale` in pixels for each unit.
float intervals(float length, float scale) {
    // Steps are 0.7 pixels long, within fixed limits in units. At 20 pixels a unit a step is
    // 0.035, and an edge of 1 unit gets 29 steps. An edge of no length still gets one.
    return std::fmax(std::ceil(length / num::clamp(0.7F / scale, 0.004F, 0.12F)), 1.0F);
}

// Where the samples along an edge lie: the same in every column of a face, and the handheld is slow to divide.
class EdgePlaces {
public:
    EdgePlaces(float length, float intervals) : length_(length), intervals_(intervals) {
        // One place more than there are steps, since both ends are sampled. Places beyond that are
        // left unset, so an index must not go above the number of steps.
        const size_t known = std::min<size_t>(num::to_u32(intervals) + size_t{1}, places_.size());
        for (size_t i = 0; i < known; ++i) places_[i] = work_out(i);
    }
    // Places that don't fit in the table are worked out when asked for, by the same formula.
    float operator[](size_t i) const { return i < places_.size() ? places_[i] : work_out(i); }

private:
    float work_out(size_t i) const { return length_ * static_cast<float>(i) / intervals_; }

    float length_;
    float intervals_;
    std::array<float, 512> places_; // more than a face on the screen has
};

// Samples a face in a grid, leaving out what isn't inside(u, v, row). It is asked column by column, from row 0 up.
// `row_cost` is how many samples' time it takes to get to know a row.
template <class Inside>
void fill_inside(RenderContext& context, SampleCount& samples, const SceneMaterial& material, const SceneFace& face,
                 Inside inside, size_t row_cost = 1) {
    if (outside_frame(context, face)) return;
    const Vec3 u_edge = face.u_dir * face.u_len;
    const Vec3 v_edge = face.v_dir * face.v_len;
    // Opposite edges can differ in size on the screen, so the larger scale of the two sets the
    // steps; the smaller would leave holes at the near side.
    const float u_scale = std::fmax(edge_pixel_scale(context, face.origin, face.u_dir, face.u_len),
                                    edge_pixel_scale(context, face.origin + v_edge, face.u_dir, face.u_len));
    const float v_scale = std::fmax(edge_pixel_scale(context, face.origin, face.v_dir, face.v_len),
                                    edge_pixel_scale(context, face.origin + u_edge, face.v_dir, face.v_len));
    const float columns = intervals(face.u_len, u_scale);
    const float rows = intervals(face.v_len, v_scale);
    // A row costs its samples or the work of getting to know it, whichever is more. With 29 column
    // steps and 19 row steps, a plain face asks for 30 * 20 = 600. Doubles keep large products
    // from overflowing.
    const double row_work = std::max(static_cast<double>(columns) + 1, static_cast<double>(row_cost));
    // The whole grid must be admitted before the first sample; a refused face is left out entirely
    // and nothing is reported here.
    if (!samples.admit(num::to_u64(row_work * (static_cast<double>(rows) + 1)))) return;

    const size_t last_column = num::to_u32(columns);
    const size_t last_row = num::to_u32(rows);
    const EdgePlaces heights(face.v_len, rows);
    with_projection(context, [&](auto project) {
        const auto walk = [&](auto& row) {
            uint64_t taken = 0;
            // Columns outside, rows inside: Footprint depends on this order. Both ends are
            // included, so neighbouring faces meet on their shared edge.
            for (size_t i = 0; i <= last_column; ++i) {
                const float u = face.u_len * static_cast<float>(i) / columns;
                const Vec3 foot = face.origin + face.u_dir * u;
                for (size_t j = 0; j <= last_row; ++j) {
                    const float v = heights[j];
                    if (!inside(u, v, j)) continue;
                    ++taken;
                    const Vec3 point = foot + face.v_dir * v;
                    row.add(project(point.x, point.y, point.z), {u, v});
                }
            }
            // Counts only the samples that lay inside, while the budget was asked for the full
            // grid.
            samples.plotted += taken;
        };
        paint_face(context, walk, [&](FacePoint at, int x, int y) {
            context.material_ids.at(x, y) = 0;
            // A receiver marks its pixels and copies their current depth into the ground's own
            // buffer.
            if (face.receiver) {
                context.receiver_mask.at(x, y) = 1;
                context.ground_depth.at(x, y) = context.frame_depth.at(x, y);
            }
            // The point is rebuilt from u and v, so the samples need to carry only those two
            // numbers.
            const Vec3 point = face.origin + face.u_dir * at.a + face.v_dir * at.b;
            return shade_face_sample(material, face, {point, at.a, at.b, x, y});
        });
    });
}

constexpr auto EVERYWHERE = [](float, float, size_t) { return true; };

// A rectangle of the ground plan.
struct Area {
    float x0 = 0;
    float y0 = 0;
    float x1 = 0;
    float y1 = 0;
};

// One that misses a number takes the other.
Area ordered(Vec2 a, Vec2 b) {
    return {std::fmin(a.x, b.x), std::fmin(a.y, b.y), std::fmax(a.x, b.x), std::fmax(a.y, b.y)};
}

// Starts at the corner with the lowest x and y, so that u and v are distances from there.
// Footprint adds the same corner back.
SceneFace lid(const Area& area, float z, float seed) {
    return {.origin = {area.x0, area.y0, z},
            .u_dir = ALONG_X,
            .u_len = area.x1 - area.x0,
            .v_dir = ALONG_Y,
            .v_len = area.y1 - area.y0,
            .light = TOP_LIGHT,
            .seed = seed,
            .flat = true};
}

// Lights of the sides that look toward +y, +x, -y and -x.
using SideLights = std::array<float, 4>;

void fill_sides(RenderContext& context, SampleCount& samples, const SceneMaterial& material, const Area& area,
                float z0, float z1, const SideLights& lights, float seed) {
    const float width = area.x1 - area.x0;
    const float depth = area.y1 - area.y0;
    const struct {
        float toward_camera;
        Vec2 corner;
        Vec3 direction;
        float length;
    } sides[] = {
        {context.yaw_cos, {area.x0, area.y1}, ALONG_X, width},
        {context.yaw_sin, {area.x1, area.y0}, ALONG_Y, depth},
        {-context.yaw_cos, {area.x0, area.y0}, ALONG_X, width},
        {-context.yaw_sin, {area.x0, area.y0}, ALONG_Y, depth},
    };
    for (size_t i = 0; i < std::size(sides); ++i) {
        const auto& side = sides[i];
        // Opposite sides have opposite signs, so at most two are drawn. Those seen almost edge on
        // are dropped too.
        if (!(side.toward_camera > 0.01F)) continue;
        fill_face(context, samples, material,
                  {.origin = {side.corner.x, side.corner.y, z0},
                   .u_dir = side.direction,
                   .u_len = side.length,
                   .v_dir = UP,
                   .v_len = z1 - z0,
                   .light = lights[i],
                   .seed = seed});
    }
}

// What lies inside a footprint by the even-odd rule, for the grid of its lid: where the outline crosses a row is worked
// out once.
class Footprint {
public:
    Footprint(std::span<const Vec2> points, const Area& area) : points_(points), area_(area) {}

    bool operator()(float u, float v, size_t row) {
        // The first column asks for the rows in order, and each new one is worked out then. Later
        // columns find it here; a skipped row would put the crossings in the wrong place.
        if (row == rows_.size()) add_row(v + area_.y0);
        // Each row remembers how far the columns have come and only moves forward, so u must not
        // fall from one column to the next.
        Row& ahead = rows_[row];
        while (ahead.next < ahead.end && !(u + area_.x0 < crossings_[ahead.next])) ++ahead.next;
        // An odd number of crossings still ahead means inside. With crossings at 2, 5, 6 and 9, x
        // = 3 has three ahead and is inside, while 5.5 has two and is outside.
        return (ahead.end - ahead.next) % 2 != 0;
    }

private:
    // The crossings that the columns haven't passed yet.
    struct Row {
        size_t next = 0;
        size_t end = 0;
    };

    void add_row(float y) {
        const size_t first = crossings_.size();
        // Beginning with the last point closes the outline. The footprint must therefore not be
        // empty, which paint_prism sees to.
        Vec2 a = points_.back();
        for (const Vec2 b : points_) {
            const float x = b.x + (y - b.y) * (a.x - b.x) / (a.y - b.y + 1e-9F);
            // An end at exactly y counts as above for both its edges, so an outline passing
            // through a corner crosses once and level edges never do. NaN is kept out because it
            // would break the order that the sort needs.
            if ((y < a.y) != (y < b.y) && !std::isnan(x)) crossings_.push_back(x);
            a = b;
        }
        // All rows share one vector, so only the part just added is sorted.
        std::sort(crossings_.begin() + static_cast<ptrdiff_t>(first), crossings_.end());
        rows_.push_back({first, crossings_.size()});
    }

    std::span<const Vec2> points_;
    Area area_;
    std::vector<float> crossings_;
    std::vector<Row> rows_;
};

// Above 0 when they run counter-clockwise.
float signed_area(std::span<const Vec2> points) {
    // The sum is twice the area, which does no harm where only the sign is used.
    float area = 0;
    for (size_t i = 0; i < points.size(); ++i) {
        const Vec2 a = points[i];
        const Vec2 b = points[i + 1 < points.size() ? i + 1 : 0];
        area += a.x * b.y - a.y * b.x;
    }
    return area;
}

} // namespace

// --- Faces ---

float side_light(const SceneMaterial& material, float x, float y) {
    // The two groups are lit from opposite directions. Toward +x a material with a kind gets 3.0
    // and any other 1.2; toward +y they get 2.0 and 2.3. The direction should have length 1.
    return material_kind(material.pattern) ? 2.5F + 0.5F * (x - y) : 1.75F + 0.55F * (y - x);
}

float edge_pixel_scale(const Camera& camera, Vec3 start, Vec3 direction, float length) {
    // A very short edge is measured as if it were 0.05 long, so that the probe has a length to
    // divide by.
    const float edge = std::fmax(length, 0.05F);
    const float probe = std::fmin(edge, 0.5F);
    float scale = 0.01F;
    for (const float place : {0.0F, 0.5F, 1.0F}) {
        // Probes lie at the start, middle and end: an edge of 4 units is measured over half a unit
        // from 0, 1.75 and 3.5. The largest scale wins, since it may change along the edge.
        const float t = (edge - probe) * place;
        const Vec3 near = start + direction * t;
        const Vec3 far = start + direction * (t + probe);
        const Projected a = camera.project(near.x, near.y, near.z);
        const Projected b = camera.project(far.x, far.y, far.z);
        scale = std::fmax(scale, std::hypot(b.x - a.x, b.y - a.y) / probe);
    }
    return scale;
}

void fill_face(RenderContext& context, SampleCount& samples, const SceneMaterial& material, const SceneFace& face) {
    fill_inside(context, samples, material, face, EVERYWHERE);
}

void fill_triangle(RenderContext& context, SampleCount& samples, const SceneMaterial& material,
                   const SceneFace& face) {
    fill_inside(context, samples, material, face,
                [&](float u, float v, size_t) { return u / face.u_len + v / face.v_len <= 1.00001F; });
}

uint32_t material_ink_tag(const RenderContext& context, const SceneMaterial& material) {
    return kit::material_ink_tag(context, colour::rgb(material.color), material.ink);
}

// --- Painters ---

void paint_box(RenderContext& context, SampleCount& samples, const SceneMaterial& material, Vec3 corner, Vec3 opposite,
               float seed) {
    // The two corners may come in any order. No underside is painted.
    const Area area = ordered({corner.x, corner.y}, {opposite.x, opposite.y});
    const float z0 = std::fmin(corner.z, opposite.z);
    const float z1 = std::fmax(corner.z, opposite.z);
    const InkScope ink(context, material_ink_tag(context, material));
    fill_face(context, samples, material, lid(area, z1, seed));
    const SideLights lights = {side_light(material, 0, 1), side_light(material, 1, 0), side_light(material, 0, -1),
                               side_light(material, -1, 0)};
    fill_sides(context, samples, material, area, z0, z1, lights, seed);
}

void paint_prism(RenderContext& context, SampleCount& samples, const SceneMaterial& material,
                 std::span<const Vec2> footprint, float z0, float z1, float seed) {
    // Fewer than three points enclose nothing, and the code below relies on there being some.
    if (footprint.size() < 3) return;
    Area area = ordered(footprint.front(), footprint.front());
    for (const Vec2 point : footprint) {
        area = {std::fmin(area.x0, point.x), std::fmin(area.y0, point.y), std::fmax(area.x1, point.x),
                std::fmax(area.y1, point.y)};
    }
    const InkScope ink(context, material_ink_tag(context, material));
    // The lid and the footprint must be given the same area, as the grid's u and v count from its
    // corner. The number of points is the row cost, because a new row looks at every edge.
    fill_inside(context, samples, material, lid(area, z1, seed), Footprint(footprint, area), footprint.size());

    // Lets the outline run either way round. Counter-clockwise, an edge along +x has its outside
    // toward -y; clockwise, the sign turns it over.
    const float outward = signed_area(footprint) > 0 ? 1.0F : -1.0F;
    for (size_t i = 0; i < footprint.size(); ++i) {
        const Vec2 start = footprint[i];
        const Vec2 edge = footprint[i + 1 < footprint.size() ? i + 1 : 0] - start;
        const float length = std::hypot(edge.x, edge.y);
        // Leaves out repeated points, among them a last one equal to the first, before the
        // division by the length.
        if (!(length >= 1e-4F)) continue;
        const Vec2 normal{outward * edge.y / length, -outward * edge.x / length};
        // The same test as for the sides of a box: walls that look away or are almost edge on
        // aren't sampled.
        if (!(normal.x * context.yaw_sin + normal.y * context.yaw_cos > 0.01F)) continue;
        fill_face(context, samples, material,
                  {.origin = {start.x, start.y, z0},
                   .u_dir = {edge.x / length, edge.y / length, 0},
                   .u_len = length,
                   .v_dir = UP,
                   .v_len = z1 - z0,
                   .light = side_light(material, normal.x, normal.y),
                   .seed = seed});
    }
}

void paint_wall_panel(RenderContext& context, SampleCount& samples, const SceneMaterial& material,
                      const WallPanel& panel) {
    const float from = std::fmin(panel.from, panel.to);
    const float width = std::fmax(panel.from, panel.to) - from;
    const float rise = std::fmax(panel.gable_rise, 0.0F);
    const float height = panel.z1 - panel.z0;
    const SceneFace face{
        .origin = panel.across_x ? Vec3{panel.plane, from, panel.z0} : Vec3{from, panel.plane, panel.z0},
        .u_dir = panel.across_x ? ALONG_Y : ALONG_X,
        .u_len = width,
        .v_dir = UP,
        .v_len = height + rise,
        .light = panel.across_x ? side_light(material, 1, 0) : side_light(material, 0, 1),
        .seed = panel.seed,
    };
    const InkScope ink(context, material_ink_tag(context, material));
    if (rise == 0) return fill_face(context, samples, material, face);
    const float half_width = width / 2;
    fill_inside(context, samples, material, face, [&](float u, float v, size_t) {
        // The top runs from `height` at both ends to the full rise in the middle. With width 4,
        // height 3 and rise 2, it is 3 + 2 * (1 - 1 / 2) = 4 at u = 1.
        return v <= height + rise * (1 - std::abs(u - half_width) / std::fmax(half_width, 0.001F));
    });
}

void paint_ground_slab(RenderContext& context, SampleCount& samples, const SceneMaterial& material, Vec2 corner,
                       Vec2 opposite, float z) {
    const Area area = ordered(corner, opposite);
    const InkScope ink(context, INK_NEVER);
    SceneFace top = lid(area, z, 0);
    // Only the top is a receiver; the sides are built without the mark.
    top.receiver = true;
    fill_face(context, samples, material, top);
    // A slab almost level with the ground has no sides worth sampling. Their lights are fixed
    // numbers in the order of SideLights, whatever the material.
    if (z > 0.005F) fill_sides(context, samples, material, area, 0, z, {2.1F, 3.1F, 3.1F, 2.1F}, 0);
}

} // namespace scene
