// The verbs that draw surfaces of many triangles on every engine: meshes, and ribbons along a line.
#include "engine/base/number.h"
#include "engine/render/ink_tag.h"
#include "engine/scene/layered_solids.h"
#include "engine/scene/raster.h"
#include "engine/scene/raster_roof.h"
#include "engine/scene/verb_call.h"
#include "engine/scene/verbs.h"

#include <algorithm>
#include <cmath>

namespace scene::verb {
namespace {

// Counts the points in the script's list: 64 triangles for a mesh, while a ribbon along 192 points
// grows to 191 * 6 = 1146 corners.
constexpr size_t MAX_POINTS = 192;
constexpr float LONGEST_WORLD_EDGE = 32;

Result<std::vector<Vec3>> read_points(const VerbCall& call) {
    const ScriptTable* list = arg(call.args, 0).table();
    if (!list) return fail("{}: expected points", call.verb);
    // NaN fails the comparison too, so it is turned away along with what is too far out.
    const auto in_range = [](float value) { return std::abs(value) <= 4096; };
    std::vector<Vec3> points;
    for (const ScriptValue& item : list->array) {
        const std::optional<Vec3> point = read_point_table(item);
        // One bad point fails the whole call, before anything is drawn.
        if (!point || !in_range(point->x) || !in_range(point->y) || !in_range(point->z)) {
            return fail("{}: invalid point", call.verb);
        }
        points.push_back(*point);
    }
    return points;
}

std::unexpected<std::string> wrong_count(const VerbCall& call) {
    return fail("{}: max 192 points, mesh requires triangle triples", call.verb);
}

Result<const SceneMaterial*> read_material(const VerbCall& call, size_t index) {
    const ScriptValue& value = arg(call.args, index);
    // Unlike arg_material, no default colour steps in for a missing one.
    if (value.is_nil()) return fail("missing batch material");
    return resolve_material(call.host.scene, value, call.verb);
}

Vec3 cross(Vec3 a, Vec3 b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
float dot(Vec3 a, Vec3 b) { return a.x * b.x + a.y * b.y + a.z * b.z; }

// Of the side that is seen: between that of a lid and that of the wall that looks the same way.
float triangle_light(const Camera& view, const SceneMaterial& material, Vec3 u_dir, Vec3 v_dir) {
    // A vector of length 1 from the surface toward the camera, in the same axes as the normal.
    const Vec3 to_viewer{view.elev_cos * view.yaw_sin, view.elev_cos * view.yaw_cos, view.elev_sin};
    Vec3 normal = cross(u_dir, v_dir);
    const float size = std::fmax(length(normal), 1e-6F);
    // Turned to face the viewer and brought to length 1. The order of the corners therefore
    // doesn't matter, and a surface seen from behind is lit as the side that shows.
    normal = normal * ((dot(normal, to_viewer) < 0 ? -1.0F : 1.0F) / size);
    const float level = std::hypot(normal.x, normal.y);
    // A normal that points almost straight up or down has no direction in plan to light a wall by.
    // NaN ends here too.
    if (!(level > 1e-4F)) return TOP_LIGHT;
    const float wall = side_light(material, normal.x / level, normal.y / level);
    // A slope whose normal has z = 0.6 goes 0.6 of the way from the wall's light to the lid's. One
    // that looks downward keeps the wall's light.
    return mix(wall, TOP_LIGHT, std::fmax(normal.z, 0.0F));
}

void draw_triangle(SceneHost& host, const SceneMaterial& material, const Triangle& triangle) {
    // The two edges from the first corner become the axes of the face. They needn't be at right
    // angles, because fill_triangle weighs u and v each by its own length.
    const Vec3 u_edge = triangle[1] - triangle[0];
    const Vec3 v_edge = triangle[2] - triangle[0];
    SceneFace face{.origin = triangle[0], .u_len = length(u_edge), .v_len = length(v_edge)};
    // Divides by the edge lengths, so the triangle must have passed has_no_area first.
    face.u_dir = u_edge * (1 / face.u_len);
    face.v_dir = v_edge * (1 / face.v_len);
    face.light = triangle_light(host.target, material, face.u_dir, face.v_dir);
    fill_triangle(host.target, host.samples, material, face);
}

bool has_no_area(const Triangle& triangle) {
    constexpr float SHORTEST = 0.00001F;
    // Judged by the lengths of the three edges alone. Written as a negated test so that NaN counts
    // as no area.
    return !(length(triangle[1] - triangle[0]) >= SHORTEST && length(triangle[2] - triangle[1]) >= SHORTEST &&
             length(triangle[0] - triangle[2]) >= SHORTEST);
}

// The points are placed, three for each triangle.
Result<ScriptValue> draw_triangles(const VerbCall& call, std::span<const Vec3> points, const SceneMaterial& material) {
    SceneHost& host = call.host;
    const InkScope ink(host.target, material_ink_tag(host.target, material));
    for (size_t i = 0; i + 2 < points.size(); i += 3) {
        const Triangle triangle{points[i], points[i + 1], points[i + 2]};
        if (has_no_area(triangle)) continue;
        // Asked again before each triangle, so a call that runs out of budget fails with its
        // earlier triangles already in the picture.
        if (host.samples.over_budget()) return fail("{}: sample budget exceeded", call.verb);
        if (host.world()) {
            TRY(fill_layered_polygon(host, turn_world_triangle(host, triangle), material.color));
        } else {
            draw_triangle(host, material, triangle);
        }
    }
    // The box covers all the points, those of skipped triangles included.
    return call.charge(padded_bounds(points, 0));
}

// The limit binds only on a world target, and an edge of exactly 32 still passes.
bool too_long(const SceneHost& host, Vec3 a, Vec3 b) { return host.world() && length(b - a) > LONGEST_WORLD_EDGE; }

std::unexpected<std::string> long_edge() { return fail("mesh: subdivide world edges over 32 units"); }

// Two triangles between each two points, level across the line. Neighbours share their corners.
std::vector<Vec3> ribbon_triangles(std::span<const Vec3> line, float half_width) {
    std::vector<std::array<Vec3, 2>> sides;
    for (size_t i = 0; i < line.size(); ++i) {
        // From the neighbour before to the neighbour after, so a bend gets a side line between
        // those of its two pieces. The ends use the one neighbour they have.
        const Vec3 along = line[std::min(i + 1, line.size() - 1)] - line[i > 0 ? i - 1 : 0];
        const float size = std::hypot(along.x, along.y);
        // A quarter turn in plan: a line running along +x gets +y, and half a width of 3 puts the
        // sides at y - 3 and y + 3. Where the line goes straight up or stands still, x is taken.
        const Vec3 across = size > 1e-5F ? Vec3{-along.y / size, along.x / size, 0} : Vec3{1, 0, 0};
        sides.push_back({line[i] - across * half_width, line[i] + across * half_width});
    }
    std::vector<Vec3> triangles;
    for (size_t i = 1; i < sides.size(); ++i) {
        const auto& [near, far] = sides[i - 1];
        const auto& [next_near, next_far] = sides[i];
        triangles.insert(triangles.end(), {near, far, next_far, near, next_far, next_near});
    }
    return triangles;
}

} // namespace

Result<ScriptValue> mesh(SceneHost& host, ScriptArgs args) {
    const VerbCall call(host, args, "mesh");
    std::vector<Vec3> points = TRY(read_points(call));
    if (points.empty() || points.size() > MAX_POINTS || points.size() % 3 != 0) return wrong_count(call);
    const SceneMaterial& material = *TRY(read_material(call, 1));
    // Placed before the edges are measured, since the limit is for the lengths in the world and
    // not for those in the script.
    points = place_points(host, points);
    if (!mesh_is_finite(points)) return fail("mesh transform out of range");
    for (size_t i = 0; i < points.size(); i += 3) {
        for (size_t side = 0; side < 3; ++side) {
            // The remainder leads the third edge back to the first corner of the same triangle.
            if (too_long(host, points[i + side], points[i + (side + 1) % 3])) return long_edge();
        }
    }
    return draw_triangles(call, points, material);
}

Result<ScriptValue> ribbon(SceneHost& host, ScriptArgs args) {
    const VerbCall call(host, args, "ribbon");
    const std::vector<Vec3> line = TRY(read_points(call));
    if (line.size() < 2 || line.size() > MAX_POINTS) return wrong_count(call);
    const SceneMaterial& material = *TRY(read_material(call, 2));
    const float half_width = TRY(arg_number(args, 1, "ribbon")) / 2;
    // Half widths are compared, so the full width may reach 720 on a world target and 48
    // elsewhere.
    if (!(half_width > 0 && half_width <= (host.world() ? 360 : 24))) return fail("ribbon: invalid width");
    const std::vector<Vec3> points = place_points(host, ribbon_triangles(line, half_width));
    if (!mesh_is_finite(points)) return fail("mesh transform out of range");
    // Its width has a limit of its own.
    const std::vector<Vec3> placed = place_points(host, line);
    for (size_t i = 1; i < placed.size(); ++i) {
        if (too_long(host, placed[i - 1], placed[i])) return long_edge();
    }
    return draw_triangles(call, points, material);
}

} // namespace scene::verb
