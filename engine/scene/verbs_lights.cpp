/*
 * Draws a scene's lamps, shadows, effects, marquee bulbs and hanging lines. Each verb reads its
 * arguments through a VerbCall, moves points and lengths from the current placement into the
 * scene, and then draws into host.target or, for `fx`, queues an effect on the host. The work is
 * counted in host.samples, and a closing call.charge hands over the bounding box. These boxes are
 * marked as carrying nothing, so `top` passes over them; `shadow` hands over no box at all.
 */
#include "engine/base/number.h"
#include "engine/kit/hangings.h"
#include "engine/render/ink_tag.h"
#include "engine/scene/raster_roof.h"
#include "engine/scene/verb_call.h"
#include "engine/scene/verbs.h"

#include <cmath>

namespace scene::verb {

// Draws a glossy ball and, on request, a pool of light around it.
Result<ScriptValue> light(SceneHost& host, ScriptArgs args) {
    constexpr RGB LAMPLIGHT{255, 228, 138};
    // Made before anything is drawn, because it notes the sample total that call.charge passes on
    // at the end.
    const VerbCall call(host, args, "light");
    const auto [x, y, z] = TRY(call.numbers<3>());
    const float scale = host.placement().scale;
    const float radius = number_arg(args, 3, 0.16F) * scale;
    const ScriptValue& given = arg(args, 4);
    // Without a colour argument the name "lamp" is looked up in the scene, so a cart can define
    // its own; LAMPLIGHT is used when the lookup gives no colour.
    const RGB color =
        arg_rgb(host.scene, given.is_nil() ? script::new_string("lamp") : given, "light").value_or(LAMPLIGHT);

    const Vec3 at = place_point(host, {x, y, z});
    {
        // The braces end this scope after the ball, so the pool below is drawn outside it.
        const InkScope ink(host.target, INK_NEVER);
        host.target.draw_ball(colour::rgb(color), BallFinish::Gloss, at.x, at.y, at.z, radius);
    }
    host.samples.charge(ball_samples(host, radius));
    const float pool = opt_number(call.options(5), "pool", 0) * scale;
    // The pool is left out while host.drawing is set, and so is its cost. A pool 10 pixels in
    // radius is estimated at 320 samples.
    if (pool > 0 && !host.drawing) {
        host.target.draw_glow_pool(at.x, at.y, pool);
        const float pixels = pool * host.target.zoom;
        host.samples.charge_estimate(3.2F * pixels * pixels);
    }
    // The box covers the ball only, not the pool.
    return call.charge(padded_bounds(std::array{at}, radius), true);
}

// Only counts its samples: a shadow is no piece of the scene.
Result<ScriptValue> shadow(SceneHost& host, ScriptArgs args) {
    const VerbCall call(host, args, "shadow");
    const auto [x, y, z] = TRY(call.numbers<3>());
    const float radius = number_arg(args, 3, 0.5F) * host.placement().scale;
    const ScriptTable* options = call.options(4);
    const Vec3 at = place_point(host, {x, y, z});
    constexpr float FLOOR = 0.3F; // what is lower is a height over the ground
    // Has to be in place before the next call, whose above_ground depends on the ground height. A
    // placed height of 0.1 is measured from the ground already set; from 0.3 up, standing_height
    // finds what lies under the point.
    const GroundScope ground(host.target, at.z < FLOOR ? host.target.ground_height : standing_height(host, at));
    host.target.cast_shadow_blob(num::to_u8(opt_number(options, "strength", 1)), at.x, at.y,
                                 host.target.above_ground(at.z), radius, opt_number(options, "dither", 0.42F));
    host.samples.charge(ball_samples(host, radius));
    // There is no call.charge here, so the sample limit is checked directly.
    TRY(check_samples(host));
    return ScriptValue();
}

namespace {

// What is no number counts as the least.
float limited(float value, float least, float most) { return std::fmin(std::fmax(value, least), most); }

} // namespace

// Draws nothing itself: it checks the options and queues an effect. Smoke and steam differ in name
// only, as the kind isn't passed on; the same options give the same effect.
Result<ScriptValue> fx(SceneHost& host, ScriptArgs args) {
    const VerbCall call(host, args, "fx");
    const std::string kind = arg_text(args, 0);
    const bool glint = kind == "glint";
    if (!glint && kind != "smoke" && kind != "steam") return fail("fx: unknown kind '{}' (smoke, steam, glint)", kind);
    const auto [x, y, z] = TRY(call.numbers<3>(1));
    const ScriptTable* options = call.options(4);
    const Vec3 at = place_point(host, {x, y, z});

    SceneEffect effect{.color = TRY(call.colour_option_or(4, "tint", {246, 243, 236})),
                       .at = at,
                       .phase = TRY(loop_phase(options, "fx", host.time))};
    if (glint) {
        effect.kind = SceneEffect::Kind::Twinkle;
        effect.size = limited(opt_number(options, "size", 9), 2, 24);
    } else {
        // Limited before the conversion to a whole number: 0 becomes 1 and 30 becomes 12.
        effect.count = num::to_u32(limited(opt_number(options, "count", 6), 1, 12));
        // The rise is a length in the scene and follows the placement's scale; the size below
        // doesn't.
        effect.rise = opt_number(options, "height", 2.4F) * host.placement().scale;
        effect.size = limited(opt_number(options, "size", 6), 1, 20);
    }
    host.effects.push_back(effect);
    host.samples.charge(300);
    return call.charge(standing_box(at, 0.5F, 2.5F), true);
}

// The wall area takes arguments 0 to 5, so the options are at 6. The area comes back already
// placed and must not be placed again.
Result<ScriptValue> bulbs(SceneHost& host, ScriptArgs args) {
    const VerbCall call(host, args, "bulbs");
    const WallArea area = TRY(read_wall_area(call, 0));
    const ScriptTable* options = call.options(6);
    // Whole cycles let the chase join up where the loop starts again.
    const float waves = TRY(check_whole_cycles(opt_number(options, "chase", 4), "bulbs chase"));
    const RGB lit = TRY(call.colour_option_or(6, "on", {255, 248, 210}));
    const RGB dim = TRY(call.colour_option_or(6, "off", {236, 178, 84}));
    kit::draw_marquee_bulbs(host.target, host.samples,
                            {.x_plane = area.along_y,
                             .plane = area.plane,
                             .from = area.from,
                             .to = area.to,
                             .bottom = area.bottom,
                             .top = area.top,
                             .along = num::to_i32(limited(opt_number(options, "along", 12), 2, 40)),
                             .up = num::to_i32(limited(opt_number(options, "up", 4), 1, 20)),
                             .lit = colour::rgb(lit),
                             .dim = colour::rgb(dim)},
                            num::to_i32(waves), host.time);
    return call.charge(area.box(0.15F), true);
}

// Hangs a cable between two points, both given in the current placement.
Result<ScriptValue> line(SceneHost& host, ScriptArgs args) {
    const VerbCall call(host, args, "line");
    const std::optional<Vec3> from = read_point_table(arg(args, 0));
    if (!from) return fail("line: first argument must be a point {{x,y,z}}");
    const std::optional<Vec3> to = read_point_table(arg(args, 1));
    if (!to) return fail("line: second argument must be a point {{x,y,z}}");
    const RGB color = TRY(call.colour(2));

    // The sag is a length too, so it scales with the ends: the default 0.3 becomes 0.6 at a scale
    // of 2.
    const kit::HangingLine cable{.start = place_point(host, *from),
                                 .end = place_point(host, *to),
                                 .sag = opt_number(call.options(3), "sag", 0.3F) * host.placement().scale};
    {
        const InkScope ink(host.target, INK_NEVER);
        kit::draw_cable(host.target, cable, colour::pixel(color));
    }
    const Vec3 span = cable.end - cable.start;
    // Goes by the distance across the ground: a span of 3 by 4 costs (5 + 1) * 40 = 240. The added
    // 1 keeps a vertical line from being free.
    host.samples.charge_estimate((std::hypot(span.x, span.y) + 1) * 40);
    return call.charge(padded_bounds(std::array{cable.start, cable.end}, 0.05F), true);
}

} // namespace scene::verb
