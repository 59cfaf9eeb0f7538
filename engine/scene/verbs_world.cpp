#include "engine/base/number.h"
#include "engine/scene/layered_solids.h"
#include "engine/scene/layered_stamp.h"
#include "engine/scene/lettering.h"
#include "engine/scene/raster_roof.h"
#include "engine/scene/verb_call.h"
#include "engine/scene/verbs.h"

#include <algorithm>
#include <cmath>

namespace scene::verb {
namespace {

// A rectangle of the picture around a point; z is the layer.
SceneBox picture_box(Vec3 at, float reach_x, float reach_y) {
    return {{at.x - reach_x, at.y - reach_y, at.z}, {at.x + reach_x, at.y + reach_y, at.z}};
}

bool misses_frame(const SceneBox& box, float margin = 0) {
    return box.max.x < -margin || box.min.x > FRAME_WIDTH + margin || box.max.y < -margin ||
           box.min.y > FRAME_HEIGHT + margin;
}

// Before drawing, as these shapes know their cost.
Result<> spend(const VerbCall& call, uint64_t samples, std::string_view advice = "") {
    call.host.samples.charge(samples);
    if (call.host.samples.over_budget()) return fail("{}: sample budget exceeded{}", call.verb, advice);
    return {};
}

float placed_yaw(const SceneHost& host, float yaw) {
    return yaw + host.placement().yaw + (host.camera ? host.camera->turn : 0);
}

Vec3 on_layer(Vec3 point) { return {std::round(point.x), std::round(point.y), static_cast<float>(layer_of(point.z))}; }

} // namespace

// --- Solids ---

namespace {

uint64_t solid_samples(RenderEngine engine, const WorldSolid& solid) {
    const uint64_t cells = uint64_t{solid.width} * solid.depth * solid.height;
    switch (engine) {
    case RenderEngine::core: return cells;
    case RenderEngine::voxel: return 4 * cells;
    default: return cells + uint64_t{solid.height + solid.depth + 16} * (solid.height + 2 * solid.depth + 16);
    }
}

Result<ScriptValue> draw_solid(const VerbCall& call) {
    constexpr uint64_t MAX_CELLS = 500000;
    SceneHost& host = call.host;
    WorldTarget& world = *host.world();
    const Vec3 at = on_layer(TRY(read_world_point(host, call.args, 0, call.verb)));
    const WorldSolid solid{.shape = solid_shape(call.verb),
                           .layer = layer_of(at.z),
                           .x = num::to_i32(at.x),
                           .y = num::to_i32(at.y),
                           .width = TRY(read_dimension(host, call.args, 3, 420, call.verb)),
                           .depth = TRY(read_dimension(host, call.args, 4, 360, call.verb)),
                           .height = TRY(read_dimension(host, call.args, 5, 128, call.verb)),
                           .yaw = placed_yaw(host, number_arg(call.args, 7, 0)),
                           .color = TRY(arg_rgb(host.scene, arg(call.args, 6), call.verb))};
    if (!std::isfinite(solid.yaw) || uint64_t{solid.width} * solid.depth * solid.height > MAX_CELLS) {
        return fail("{}: use finite yaw and <=500000 cells per solid", call.verb);
    }
    const SceneBox box = picture_box(at, 0.75F * static_cast<float>(solid.height + solid.width) + 2,
                                     0.75F * static_cast<float>(solid.height + solid.depth) + 2);
    if (misses_frame(box)) return ScriptValue();
    TRY(spend(call, solid_samples(world.engine, solid), "; reduce thickness or repeated shapes"));
    TRY(draw_world_solid(world, solid));
    return call.charge(box);
}

} // namespace

Result<ScriptValue> block(SceneHost& host, ScriptArgs args) { return draw_solid({host, args, "block"}); }
Result<ScriptValue> oval(SceneHost& host, ScriptArgs args) { return draw_solid({host, args, "oval"}); }
Result<ScriptValue> cone(SceneHost& host, ScriptArgs args) { return draw_solid({host, args, "cone"}); }
Result<ScriptValue> drum(SceneHost& host, ScriptArgs args) { return draw_solid({host, args, "drum"}); }

// --- Flat shapes ---

Result<ScriptValue> stroke(SceneHost& host, ScriptArgs args) {
    const VerbCall call(host, args, "stroke");
    const size_t after_points = args.size() == 8 ? 6 : 5; // the second point may go without its z
    const Vec3 from = TRY(read_world_point(host, args, 0, "stroke"));
    const Vec3 to = TRY(read_world_point(host, args, 3, "stroke"));
    const uint32_t thickness = TRY(read_dimension(host, args, after_points, 32, "stroke"));
    const RGB color = TRY(arg_rgb(host.scene, arg(args, after_points + 1), "stroke"));

    const float longest = std::fmax(std::abs(to.x - from.x), std::abs(to.y - from.y));
    const uint32_t steps = std::max(num::to_u32(std::ceil(longest)), 1U);
    TRY(spend(call, uint64_t{steps + 1} * thickness * thickness));
    const LayeredPaint paint = TRY(layered_paint(*host.world(), color));
    const auto size = static_cast<int32_t>(thickness);
    for (uint32_t i = 0; i <= steps; ++i) {
        const Vec3 at = from + (to - from) * (static_cast<float>(i) / static_cast<float>(steps));
        const int32_t x = num::round_to_i32(at.x) - size / 2;
        const int32_t y = num::round_to_i32(at.y) - size / 2;
        put_layered_block(*host.world(), x, y, x + size, y + size, layer_of(at.z), paint);
    }
    return call.charge({{std::fmin(from.x, to.x), std::fmin(from.y, to.y), std::fmin(from.z, to.z)},
                        {std::fmax(from.x, to.x), std::fmax(from.y, to.y), std::fmax(from.z, to.z)}});
}

Result<ScriptValue> polygon(SceneHost& host, ScriptArgs args) {
    const VerbCall call(host, args, "polygon");
    std::vector<Vec3> points = arg_point_list(arg(args, 0));
    const auto in_range = [](const Vec3& point) { return std::abs(point.x) <= 2048 && std::abs(point.y) <= 2048; };
    const bool usable = points.size() >= 3 && points.size() <= 64 && std::ranges::all_of(points, in_range);
    if (!usable) return fail("polygon: use 3-64 points within +/-2048");
    const float z = TRY(arg_number(args, 1, "polygon"));
    const RGB color = TRY(arg_rgb(host.scene, arg(args, 2), "polygon"));
    // Placed corners may lie anywhere: what is outside the picture is cut off.
    for (Vec3& point : points) point = turn_world_point(host, place_point(host, {point.x, point.y, z}));
    TRY(fill_layered_polygon(host, points, color));
    return call.charge(padded_bounds(points, 0));
}

Result<ScriptValue> caption(SceneHost& host, ScriptArgs args) {
    const VerbCall call(host, args, "caption");
    const Vec3 at = on_layer(TRY(read_world_point(host, args, 0, "caption")));
    const uint32_t scale = TRY(read_dimension(host, args, 4, 6, "caption"));
    const RGB color = TRY(arg_rgb(host.scene, arg(args, 5), "caption"));
    const std::string name = arg(args, 3).is_nil() ? "" : arg_text(args, 3);
    const std::string* text = find_text(host.scene.spec, name);
    if (!text && !name.empty()) return fail("caption: missing texts.{}", name);

    const SceneLine line{.text = text ? std::string_view(*text) : "",
                         .x = num::to_i32(at.x),
                         .y = num::to_i32(at.y),
                         .scale = static_cast<int32_t>(scale)};
    if (!line.fits()) return fail("caption {} clipped: needs {} px width", name, line.width());
    put_line(*host.world(), line, layer_of(at.z), TRY(layered_paint(*host.world(), color)));
    return call.charge(
        picture_box(at, static_cast<float>(line.width()) / 2, static_cast<float>(line.height()) / 2));
}

// --- Light ---

Result<ScriptValue> glow(SceneHost& host, ScriptArgs args) {
    const VerbCall call(host, args, "glow");
    const Vec3 at = on_layer(TRY(read_world_point(host, args, 0, "glow")));
    const uint32_t radius = TRY(read_dimension(host, args, 3, 96, "glow"));
    const RGB color = TRY(arg_rgb(host.scene, arg(args, 4), "glow"));
    const float power = num::clamp(number_arg(args, 5, 0.7F), 0.0F, 3.0F);
    std::vector<EffectLight>& lights = host.world()->lights;
    if (std::isnan(power) || lights.size() >= MAX_EFFECT_LIGHTS) {
        return fail("glow: use finite power, max 16 lights including baked");
    }
    lights.push_back({.x = num::to_i32(at.x),
                      .y = num::to_i32(at.y),
                      .radius = static_cast<int32_t>(radius),
                      .power = power,
                      .layer = layer_of(at.z),
                      .color = color});
    host.samples.charge(uint64_t{4} * radius * radius);
    const auto reach = static_cast<float>(radius);
    return call.charge(picture_box(at, reach, reach), true);
}

// --- The cart's own art ---

Result<ScriptValue> sprite(SceneHost& host, ScriptArgs args) {
    const VerbCall call(host, args, "sprite");
    const auto [x, y, z] = TRY(call.numbers<3>(1));
    const Vec3 at = on_layer(TRY(place_world_point(host, {x, y, z}, "sprite")));
    const float wanted = number_arg(args, 4, 1) * host.placement().scale;
    const int32_t scale = std::clamp(num::round_to_i32(wanted), 1, 6);
    const std::string name = arg_text(args, 0);
    const std::vector<SpriteSpec>& sprites = host.scene.spec.sprites;
    const auto found = std::ranges::find(sprites, name, &SpriteSpec::name);
    if (found == sprites.end()) return fail("sprite: unknown sprite '{}' (define it in art.sprites)", name);

    const uint32_t width = found->width * static_cast<uint32_t>(scale);
    const uint32_t height = found->height * static_cast<uint32_t>(scale);
    const SceneBox box = picture_box(at, static_cast<float>(width) / 2, static_cast<float>(height) / 2);
    if (misses_frame(box, 6)) return ScriptValue(); // an outline may still be seen
    TRY(spend(call, uint64_t{width} * height));
    TRY(put_layered_sprite(*host.world(), *found, num::to_i32(at.x), num::to_i32(at.y), scale, layer_of(at.z), false));
    return call.charge(box);
}

Result<ScriptValue> stamp(SceneHost& host, ScriptArgs args) {
    const VerbCall call(host, args, "stamp");
    const auto [x, y, z] = TRY(call.numbers<3>(1));
    const Vec3 at = on_layer(TRY(place_world_point(host, {x, y, z}, "stamp")));
    const float yaw = placed_yaw(host, number_arg(args, 4, 0));
    if (!std::isfinite(yaw)) return fail("stamp: yaw must be finite");
    const float scale = num::clamp(std::fmax(number_arg(args, 5, 1) * host.placement().scale, 0.25F), 0.25F, 4.0F);
    const std::string name = arg_text(args, 0);
    WorldTarget& world = *host.world();
    const auto found = world.models.find(name);
    if (found == world.models.end()) return fail("stamp: unknown model '{}' (define it in art.models)", name);

    const SceneModel& model = found->second;
    const uint32_t footprint = model.width + model.depth;
    const float reach = std::ceil(scale * (0.75F * static_cast<float>(footprint) + static_cast<float>(model.height)));
    if (misses_frame(picture_box(at, reach, reach))) return ScriptValue();
    TRY(spend(call, uint64_t{footprint + 8} * (footprint + model.height + 8)));
    return call.charge(TRY(stamp_model(world, name,
                                       {.x = num::to_i32(at.x),
                                        .y = num::to_i32(at.y),
                                        .yaw = yaw,
                                        .scale = scale,
                                        .layer = layer_of(at.z)})));
}

} // namespace scene::verb
