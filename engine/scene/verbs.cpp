/*
 * Turns a script's verb number into a function call and implements the verbs that draw nothing
 * themselves: placement, groups, the camera and plain numbers. call_verb looks the number up in a
 * table, refuses verbs that the current target doesn't support, and hands the arguments on
 * unchanged. The verbs share state through SceneHost: `at` and `pop` keep a stack of placements,
 * through which `top` places its point, and `group` sets the current group. `camera` has to come
 * before any drawing, while `rand`, `smooth`, `cyc` and `wave` change nothing in the host.
 */
#include "engine/scene/verbs.h"

#include "engine/base/number.h"
#include "engine/base/text.h"
#include "engine/render/math.h"
#include "engine/scene/verb_names.h"

#include <algorithm>
#include <cmath>

namespace scene {
namespace {

using verb::Verb;

// Where a verb can be used: everywhere, in the render context only, or in a world target only.
enum class Needs : uint8_t { Nothing, Context, World };

// One row of the verb table. Its place in the table is the number that scripts use, so the row
// holds no number of its own.
struct VerbEntry {
    std::string_view name;
    Needs needs = Needs::Nothing;
    // Called without a null check, and the assertion below compares only names, so each row has to
    // give a function.
    Verb* run = nullptr;
};

// The order is part of the contract with scripts: a new row needs the same place here and in
// VERB_NAMES.
constexpr VerbEntry VERBS[] = {
    {"box", Needs::Context, verb::box},
    {"prism", Needs::Context, verb::prism},
    {"roof", Needs::Context, verb::roof},
    {"cyl", Needs::Context, verb::cyl},
    {"lathe", Needs::Context, verb::lathe},
    {"ball", Needs::Context, verb::ball},
    {"tube", Needs::Context, verb::tube},
    {"line", Needs::Context, verb::line},
    {"ground", Needs::Context, verb::ground},
    {"panel", Needs::Context, verb::panel},
    {"glasshouse", Needs::Context, verb::glasshouse},
    {"group", Needs::Nothing, verb::group},
    {"at", Needs::Nothing, verb::at},
    {"pop", Needs::Nothing, verb::pop},
    {"top", Needs::Context, verb::top},
    {"tree", Needs::Context, verb::tree},
    {"foliage", Needs::Context, verb::foliage},
    {"vines", Needs::Context, verb::vines},
    {"sign", Needs::Context, verb::sign},
    {"figure", Needs::Context, verb::figure},
    {"creature", Needs::Context, verb::creature},
    {"wear", Needs::Context, verb::wear},
    {"vehicle", Needs::Context, verb::vehicle},
    {"cloth", Needs::Context, verb::cloth},
    {"light", Needs::Context, verb::light},
    {"fx", Needs::Context, verb::fx},
    {"shadow", Needs::Context, verb::shadow},
    {"bulbs", Needs::Context, verb::bulbs},
    {"part", Needs::Context, verb::part},
    {"cyc", Needs::Nothing, verb::cyc},
    {"wave", Needs::Nothing, verb::wave},
    {"path", Needs::Nothing, verb::path},
    {"follow", Needs::Nothing, verb::follow},
    {"rand", Needs::Nothing, verb::rand},
    {"smooth", Needs::Nothing, verb::smooth},
    {"block", Needs::World, verb::block},
    {"oval", Needs::World, verb::oval},
    {"stroke", Needs::World, verb::stroke},
    {"glow", Needs::World, verb::glow},
    {"caption", Needs::World, verb::caption},
    {"ellipse_path", Needs::Nothing, verb::ellipse_path},
    {"coupled", Needs::Nothing, verb::coupled},
    {"strand", Needs::Nothing, verb::strand},
    {"arc_text", Needs::Nothing, verb::arc_text},
    {"camera", Needs::Nothing, verb::camera},
    {"cone", Needs::World, verb::cone},
    {"drum", Needs::World, verb::drum},
    {"polygon", Needs::World, verb::polygon},
    {"mesh", Needs::Nothing, verb::mesh},
    {"ribbon", Needs::Nothing, verb::ribbon},
    {"sprite", Needs::World, verb::sprite},
    {"stamp", Needs::World, verb::stamp},
};
// Compares length as well as order, so a verb added to or moved in just one of the lists stops the
// build.
static_assert(std::ranges::equal(VERBS, VERB_NAMES, {}, &VerbEntry::name), "scripts call verbs by their place");

} // namespace

// The index is checked before the table is read, and the target before the verb runs, so a refused
// call leaves the host as it was.
Result<ScriptValue> call_verb(SceneHost& host, uint16_t index, ScriptArgs args) {
    if (index >= std::size(VERBS)) {
        return fail("Gameplay calls belong in start/update. Store their results in globals for bake/draw.");
    }
    // Null means that the scene draws through the render context; otherwise this is the world
    // target of another engine.
    const VerbEntry& entry = VERBS[index];
    const WorldTarget* world = host.world();
    if (world && entry.needs == Needs::Context) {
        return fail("{} unavailable in {}: use block, oval, cone, drum, stroke, polygon, mesh, ribbon, sprite, stamp, "
                    "caption or glow",
                    entry.name, ENGINE_NAMES[static_cast<size_t>(world->engine)]);
    }
    if (!world && entry.needs == Needs::World) {
        return fail("{}: use Dovrel world verbs on this engine", entry.name);
    }
    return entry.run(host, args);
}

} // namespace scene

namespace scene::verb {

// --- Placement ---

Result<ScriptValue> at(SceneHost& host, ScriptArgs args) {
    const float x = TRY(arg_number(args, 0, "at"));
    const float y = TRY(arg_number(args, 1, "at"));
    const float z = number_arg(args, 2, 0);
    const float yaw = number_arg(args, 3, 0);
    // Limits this call's own factor only. Nested factors multiply, so two calls with 20 give 400.
    const float scale = std::fmax(0.05F, std::fmin(number_arg(args, 4, 1), 20.0F));
    if (host.placements.size() >= MAX_PLACEMENTS) return fail("at: nested more than 16 deep (missing pop()?)");

    // A copy, not a reference: push_back below may move the stack's storage while the new
    // placement is still derived from this one.
    const Placement outer = host.placement();
    const float turned = outer.yaw + yaw;
    // The new origin is given in the outer placement's coordinates, so it is turned and scaled by
    // that one. Yaws add and scales multiply: `at` with scale 3 inside a scale of 2 gives 6.
    host.placements.push_back({.origin = outer.place({x, y, z}),
                               .yaw_cos = std::cos(turned),
                               .yaw_sin = std::sin(turned),
                               .scale = outer.scale * scale,
                               .yaw = turned});
    return ScriptValue();
}

Result<ScriptValue> pop(SceneHost& host, ScriptArgs) {
    // The outermost placement stays, so a surplus pop does nothing and there is still one for the
    // next verb to use.
    if (host.placements.size() > 1) host.placements.pop_back();
    return ScriptValue();
}

// Finds the highest baked box over a point, with edges included. It goes by bounding boxes, not by
// the shapes inside them. With boxes ending at 2 and 5 over the point the result is 5; with none
// it is 0. The height is in scene coordinates, not scaled back to the current placement.
Result<ScriptValue> top(SceneHost& host, ScriptArgs args) {
    const float x = TRY(arg_number(args, 0, "top"));
    const float y = TRY(arg_number(args, 1, "top"));
    const Vec3 point = place_point(host, {x, y, 0});
    const std::vector<BakePiece>& pieces = host.scene.bake_pieces;
    // 640 pieces cost 10 steps; fewer than 64 add none.
    script::charge_steps(pieces.size() / 64); // or a loop of these would run for minutes
    float height = 0;
    for (const BakePiece& piece : pieces) {
        const SceneBox& box = piece.box;
        if (piece.carries_nothing || !(box.max.z > height)) continue;
        if (point.x >= box.min.x && point.x <= box.max.x && point.y >= box.min.y && point.y <= box.max.y) {
            height = box.max.z;
        }
    }
    return height;
}

// --- Groups and camera ---

Result<ScriptValue> group(SceneHost& host, ScriptArgs args) {
    constexpr size_t MAX_GROUPS = 512;
    const std::string given = arg_text(args, 0);
    // Cut first and trimmed after, so a text whose first 32 characters are blanks counts as empty.
    const std::string_view name = text::trim(text::first_chars(given, 32));
    if (name.empty()) return fail("group: give it a short name, e.g. group(\"market\")");
    const std::vector<std::string>& names = host.scene.group_names;
    // A full list still accepts names it already has, so a script can return to an earlier group.
    // The search runs only once the list is full.
    if (names.size() >= MAX_GROUPS && std::ranges::find(names, name) == names.end()) {
        return fail("group: maximum 512 named groups");
    }
    // Stays current until the next `group`; `pop` doesn't bring back the earlier one.
    host.group = group_index(host.scene, name);
    return ScriptValue();
}

// Sets the view for one draw. The camera is stored only after all checks, so a refused call leaves
// none behind.
Result<ScriptValue> camera(SceneHost& host, ScriptArgs args) {
    if (!host.drawing || host.verb_calls > 0 || host.camera) return fail("camera: call once before drawing in draw");
    SceneCamera camera;
    camera.pan_x = TRY(arg_number(args, 0, "camera"));
    camera.pan_y = TRY(arg_number(args, 1, "camera"));
    camera.zoom = TRY(arg_number(args, 2, "camera"));
    camera.turn = number_arg(args, 3, 0);
    // Comparisons with NaN are false, so zoom and turn need no isfinite of their own.
    const bool usable = std::isfinite(camera.pan_x) && std::isfinite(camera.pan_y) && camera.zoom >= 1 &&
                        camera.zoom <= 2 && std::abs(camera.turn) <= 0.5F;
    if (!usable) return fail("camera: zoom 1..2, finite pan, turn +/-0.5");

    // The zoomed view stays inside the frame.
    const float room = 1 - 1 / camera.zoom;
    // At zoom 2 the room is 0.5, which allows a pan of 89.75 across and 69.75 down; at zoom 1 it
    // is 0 and the pan becomes 0. Zoom below 1 was refused above, as it would make the room
    // negative and swap the limits.
    camera.pan_x = num::clamp(camera.pan_x, -179.5F * room, 179.5F * room);
    camera.pan_y = num::clamp(camera.pan_y, -139.5F * room, 139.5F * room);
    host.camera = camera;

    // Only the render context is turned here, by adding the angle to its yaw. For a world target
    // the turn is just kept in host.camera.
    if (!host.world() && camera.turn != 0) {
        RenderContext& view = host.target;
        const float cosine = std::cos(camera.turn);
        const float sine = std::sin(camera.turn);
        // Kept because the next line overwrites the cosine that the sine still needs.
        const float yaw_cos = view.yaw_cos;
        view.yaw_cos = yaw_cos * cosine - view.yaw_sin * sine;
        view.yaw_sin = view.yaw_sin * cosine + yaw_cos * sine;
    }
    return ScriptValue();
}

// --- Numbers ---

Result<ScriptValue> rand(SceneHost&, ScriptArgs args) {
    // Keeps no state: the same two arguments give the same number in every frame. Missing ones
    // count as 0.
    return math::hash2(1.37F * number_arg(args, 0, 0) + 0.5F, 2.11F * number_arg(args, 1, 0) + 0.25F);
}

Result<ScriptValue> smooth(SceneHost&, ScriptArgs args) {
    const float t = num::clamp(TRY(arg_number(args, 0, "smooth")), 0.0F, 1.0F);
    return smoothstep(t);
}

namespace {

// The angle in radians for cycles (1 if not given) and a phase counted in turns. With 2 cycles,
// time 0.25 and phase 0.25 it is 0.75 of a turn, or 1.5 pi. Whole cycles make the loop's end meet
// its start.
Result<float> loop_angle(ScriptArgs args, float time, std::string_view verb) {
    const float cycles = TRY(check_whole_cycles(number_arg(args, 0, 1), verb));
    return 2 * math::PI * (cycles * time + number_arg(args, 1, 0));
}

} // namespace

// The angle isn't wrapped: one cycle ends at 2 pi, not at 0.
Result<ScriptValue> cyc(SceneHost& host, ScriptArgs args) { return TRY(loop_angle(args, host.time, "cyc")); }

// The sine of the angle that `cyc` gives, except at time 1: there the sine of a float 2 pi would
// be about 1.7e-7 instead of 0.
Result<ScriptValue> wave(SceneHost& host, ScriptArgs args) {
    // The end of the loop is its start, to the last bit.
    const float time = host.time == 1 ? 0 : host.time;
    return std::sin(TRY(loop_angle(args, time, "wave")));
}

} // namespace scene::verb
