#include "engine/base/number.h"
#include "engine/kit/solids.h"
#include "engine/scene/raster.h"
#include "engine/scene/raster_roof.h"
#include "engine/scene/verb_call.h"
#include "engine/scene/verbs.h"

#include <algorithm>
#include <cmath>

namespace scene::verb {
namespace {

std::vector<Vec2> footprint(std::span<const Vec3> points) {
    std::vector<Vec2> corners;
    for (const Vec3& point : points) corners.push_back({point.x, point.y});
    return corners;
}

// Whether things that lie along the axes still do so when they are placed.
bool keeps_axes(const Placement& placement) {
    return std::abs(placement.yaw_sin) < 0.0001F || std::abs(placement.yaw_cos) < 0.0001F;
}

// The box between two opposite corners that are yet to be placed.
SceneBox place_corners(const SceneHost& host, Vec3 corner, Vec3 opposite) {
    return padded_bounds(std::array{place_point(host, corner), place_point(host, opposite)}, 0);
}

} // namespace

// --- Blocks ---

Result<ScriptValue> box(SceneHost& host, ScriptArgs args) {
    const VerbCall call(host, args, "box");
    const auto [x0, y0, z0, x1, y1, z1] = TRY(call.numbers<6>());
    const SceneMaterial& material = *TRY(arg_material(host, args, 6, "box"));
    const float seed = number_arg(args, 7, x0 + y0);

    const Vec3 corners[] = {{x0, y0, z0}, {x1, y0, z0}, {x1, y1, z1}, {x0, y1, z1}};
    const std::vector<Vec3> placed = place_points(host, corners);
    const SceneBox bounds = padded_bounds(placed, 0);
    if (keeps_axes(host.placement())) {
        paint_box(host.target, host.samples, material, placed[0], placed[2], seed);
    } else {
        paint_prism(host.target, host.samples, material, footprint(placed), bounds.min.z, bounds.max.z, seed);
    }
    return call.charge(bounds);
}

Result<ScriptValue> prism(SceneHost& host, ScriptArgs args) {
    const VerbCall call(host, args, "prism");
    std::vector<Vec3> points = arg_point_list(arg(args, 0));
    if (points.size() < 3) return fail("prism: needs a list of at least 3 points {{{{x,y}},...}}");
    const auto [z0, z1] = TRY(call.numbers<2>(1));
    const SceneMaterial& material = *TRY(arg_material(host, args, 3, "prism"));
    const float seed = number_arg(args, 4, 1);

    for (Vec3& point : points) point = place_point(host, {point.x, point.y, z0});
    const float foot = points.front().z;
    const float top = place_point(host, {0, 0, z1}).z;
    paint_prism(host.target, host.samples, material, footprint(points), foot, top, seed);
    SceneBox bounds = padded_bounds(points, 0);
    bounds.min.z = std::fmin(foot, top);
    bounds.max.z = std::fmax(foot, top);
    return call.charge(bounds);
}

Result<ScriptValue> ground(SceneHost& host, ScriptArgs args) {
    const VerbCall call(host, args, "ground");
    const auto [x0, y0, x1, y1, z] = TRY(call.numbers<5>());
    const SceneMaterial& material = *TRY(arg_material(host, args, 5, "ground"));
    SceneBox bounds = place_corners(host, {x0, y0, z}, {x1, y1, z});
    paint_ground_slab(host.target, host.samples, material, {bounds.min.x, bounds.min.y}, {bounds.max.x, bounds.max.y},
                      bounds.max.z);
    bounds.min.z = -0.2F;
    return call.charge(bounds);
}

Result<ScriptValue> panel(SceneHost& host, ScriptArgs args) {
    const VerbCall call(host, args, "panel");
    const WallArea area = TRY(read_wall_area(call, 0));
    const SceneMaterial& material = *TRY(arg_material(host, args, 6, "panel"));
    const ScriptTable* options = call.options(7);
    const float peak = opt_number(options, "peak", 0) * host.placement().scale;
    paint_wall_panel(host.target, host.samples, material,
                     {.across_x = area.along_y,
                      .plane = area.plane + 0.03F, // in front of the wall
                      .from = area.from,
                      .to = area.to,
                      .z0 = area.bottom,
                      .z1 = area.top,
                      .gable_rise = peak,
                      .seed = options ? opt_number(options, "seed", 0) : number_arg(args, 7, 0)});
    SceneBox bounds = area.box(0.03F);
    bounds.max.z += std::fmax(peak, 0.0F);
    return call.charge(bounds);
}

// --- Roofs ---

namespace {

// Ridges turn with the placement, by quarters.
bool turns_ridge(const Placement& placement) { return std::abs(placement.yaw_sin) > std::abs(placement.yaw_cos); }

// A shed is high toward the greater x or, with its ridge along x, the greater y, and turns as well.
bool turns_high_side(const Placement& placement, bool along_x) {
    if (!turns_ridge(placement)) return placement.yaw_cos < 0;
    return along_x ? placement.yaw_sin > 0 : placement.yaw_sin < 0;
}

} // namespace

Result<ScriptValue> roof(SceneHost& host, ScriptArgs args) {
    constexpr std::pair<std::string_view, SceneRoofShape> SHAPES[] = {
        {"gable", SceneRoofShape::gable}, {"hip", SceneRoofShape::hip},
        {"shed", SceneRoofShape::shed}, {"flat", SceneRoofShape::flat}};
    const VerbCall call(host, args, "roof");
    const auto [x0, y0, x1, y1, z, height] = TRY(call.numbers<6>());
    const SceneMaterial& material = *TRY(arg_material(host, args, 6, "roof"));
    const ScriptTable* options = call.options(7);
    const std::string_view word = opt_string(options, "shape").value_or("gable");
    const auto shape = std::ranges::find(SHAPES, word, &std::pair<std::string_view, SceneRoofShape>::first);
    if (shape == std::end(SHAPES)) return fail("roof: unknown shape '{}' (gable, hip, shed, flat)", word);

    SceneBox bounds = place_corners(host, {x0, y0, z}, {x1, y1, z});
    const float rise = height * host.placement().scale;
    const bool along_x = opt_string(options, "along") == "x";
    const bool flipped = shape->second == SceneRoofShape::shed && turns_high_side(host.placement(), along_x);
    paint_roof(host.target, host.samples, material,
               {.shape = shape->second,
                .ridge_along_x = along_x != turns_ridge(host.placement()),
                .x0 = bounds.min.x,
                .y0 = bounds.min.y,
                .x1 = bounds.max.x,
                .y1 = bounds.max.y,
                .z = bounds.min.z + (flipped ? rise : 0),
                .rise = flipped ? -rise : rise,
                .seed = num::to_u32(opt_number(options, "seed", std::abs(3 * x0 + y0)))});
    bounds.max.z += rise;
    return call.charge(bounds);
}

Result<ScriptValue> glasshouse(SceneHost& host, ScriptArgs args) {
    const VerbCall call(host, args, "glasshouse");
    const auto [x0, y0, x1, y1, z, full_height] = TRY(call.numbers<6>());
    const SceneMaterial& material = *TRY(arg_material(host, args, 6, "glasshouse"));
    const float scale = host.placement().scale;
    const float height = full_height * scale;
    const float wall = opt_number(call.options(7), "wall", 0.47F) * scale;

    SceneBox bounds = place_corners(host, {x0, y0, z}, {x1, y1, z});
    kit::draw_gable_roof(host.target, host.samples,
                         {.x0 = bounds.min.x,
                          .y0 = bounds.min.y,
                          .x1 = bounds.max.x,
                          .y1 = bounds.max.y,
                          .z = bounds.min.z,
                          .wall = wall,
                          .rise = std::fmax(height - wall, 0.0F),
                          .near_slope = colour::rgb(material.color),
                          .far_slope = colour::rgb(material.alt),
                          .seam = colour::rgb(material.accent),
                          .along_x = turns_ridge(host.placement())});
    bounds.max.z += height;
    return call.charge(bounds);
}

// --- Round solids ---

namespace {

// The arguments x, y, z, height, the radii, and a material.
Result<ScriptValue> turn_solid(const VerbCall& call, std::vector<float> radii) {
    SceneHost& host = call.host;
    const auto [x, y, z, full_height] = TRY(call.numbers<4>());
    const SceneMaterial& material = *TRY(arg_material(host, call.args, 5, call.verb));
    const float scale = host.placement().scale;
    const float height = full_height * scale;
    float widest = 0;
    for (float& radius : radii) {
        radius *= scale;
        widest = std::fmax(widest, radius);
    }
    const Vec3 foot = place_point(host, {x, y, z});
    const SceneBox bounds = standing_box(foot, widest, height);
    // The drawer's estimate leaves the lid out, which hardly matters unless it covers the picture. What lies beyond the
    // picture is free.
    const uint64_t lid = ball_samples(host, widest);
    if (lid > FRAME_PIXELS) {
        if (!host.samples.admit(lid)) return call.charge(bounds);
        host.samples.charge(FRAME_PIXELS);
    }
    kit::draw_lathe(host.target, host.samples,
                    {colour::rgb(material.color), material_kind(material.pattern), material.ink}, radii, foot, height);
    return call.charge(bounds);
}

} // namespace

Result<ScriptValue> cyl(SceneHost& host, ScriptArgs args) {
    const VerbCall call(host, args, "cyl");
    const auto [x, y, z, height, radius] = TRY(call.numbers<5>());
    return turn_solid(call, {radius, opt_number(call.options(6), "r2", radius)});
}

Result<ScriptValue> lathe(SceneHost& host, ScriptArgs args) {
    const VerbCall call(host, args, "lathe");
    TRY(call.numbers<4>());
    const ScriptTable* list = arg(args, 4).table();
    if (!list) return fail("lathe: radii must be a list {{r_bottom, ..., r_top}}");
    std::vector<float> radii = read_number_list(*list);
    if (radii.empty() || radii.size() > 16) return fail("lathe: give 1-16 radii");
    return turn_solid(call, std::move(radii));
}

Result<ScriptValue> ball(SceneHost& host, ScriptArgs args) {
    const VerbCall call(host, args, "ball");
    const auto [x, y, z, size] = TRY(call.numbers<4>());
    const SceneMaterial& material = *TRY(arg_material(host, args, 4, "ball"));
    const ScriptTable* options = call.options(5);
    const Vec3 centre = place_point(host, {x, y, z});
    const float radius = size * host.placement().scale;
    const uint64_t samples = ball_samples(host, radius);
    if (host.samples.admit(samples)) {
        paint_ball(host.target, material, centre, radius, shade_option(options));
        host.samples.charge(std::min<uint64_t>(samples, FRAME_PIXELS)); // what lies beyond the picture is free
    }
    return call.charge(padded_bounds(std::array{centre}, radius), option_flag(options, "fly"));
}

Result<ScriptValue> tube(SceneHost& host, ScriptArgs args) {
    const VerbCall call(host, args, "tube");
    const std::vector<Vec3> points = place_points(host, arg_point_list(arg(args, 0)));
    if (points.size() < 2 || points.size() > 64) return fail("tube: needs 2-64 points");
    const float radius = TRY(arg_number(args, 1, "tube"));
    const SceneMaterial& material = *TRY(arg_material(host, args, 2, "tube"));
    const ScriptTable* options = call.options(3);
    const float scale = host.placement().scale;
    const float start = radius * scale;
    const float end = opt_number(options, "r2", radius) * scale;
    paint_tube(host.target, host.samples, material, points, start, end, shade_option(options));
    return call.charge(padded_bounds(points, std::fmax(start, end)), option_flag(options, "fly"));
}

} // namespace scene::verb
