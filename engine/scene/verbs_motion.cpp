#include "engine/base/number.h"
#include "engine/figure/phase.h"
#include "engine/scene/layered_solids.h"
#include "engine/scene/lettering.h"
#include "engine/scene/motion.h"
#include "engine/scene/raster_roof.h"
#include "engine/scene/verb_call.h"
#include "engine/scene/verbs.h"

#include <cmath>

namespace scene::verb {

// --- Building paths, in the bake ---

namespace {

constexpr size_t MAX_PATHS = 256;

// Gives the path's id, which counts from 1.
Result<ScriptValue> add_path(SceneHost& host, std::vector<Vec3> points, bool closed) {
    auto& paths = host.scene.paths;
    if (paths.size() >= MAX_PATHS) return fail("path: maximum 256 paths");
    paths.push_back(
        std::make_shared<const ScenePath>(TRY(build_path(std::move(points), closed, host.world() != nullptr))));
    return static_cast<double>(paths.size());
}

} // namespace

Result<ScriptValue> path(SceneHost& host, ScriptArgs args) {
    if (host.drawing) return fail("path: create in bake");
    return add_path(host, place_points(host, arg_point_list(arg(args, 0))),
                    option_flag(arg(args, 1).table(), "closed"));
}

Result<ScriptValue> ellipse_path(SceneHost& host, ScriptArgs args) {
    if (host.drawing) return fail("path: create in bake");
    const VerbCall call(host, args, "ellipse_path");
    const auto [x, y, z, radius_x, radius_y] = TRY(call.numbers<5>());
    if (!(radius_x > 0 && radius_y > 0)) return fail("ellipse_path: positive radii required");
    return add_path(host, ellipse_points(host, {x, y, z}, radius_x, radius_y, number_arg(args, 5, 0)), true);
}

// --- Moving along them ---

namespace {

// Stays valid whatever the script does to the list.
Result<std::shared_ptr<const ScenePath>> read_path(const VerbCall& call) {
    const auto& paths = call.host.scene.paths;
    const float id = TRY(arg_number(call.args, 0, call.verb));
    if (!(id >= 1 && id <= static_cast<float>(paths.size()) && id == std::floor(id))) {
        return fail("{}: no path {}", call.verb, id);
    }
    return paths[num::to_u32(id) - 1];
}

// Which part of the route is behind, from the arguments cycles and phase.
Result<float> read_progress(const VerbCall& call) {
    const float cycles = TRY(check_whole_cycles(number_arg(call.args, 1, 1), call.verb));
    const float phase = number_arg(call.args, 2, 0);
    if (!std::isfinite(phase)) return fail("path: invalid phase");
    return figure::phase_of(phase + cycles * figure::phase_of(call.host.time));
}

ScriptValue number_table(std::initializer_list<std::pair<std::string_view, float>> fields) {
    ScriptValue table = script::new_table();
    for (const auto& [name, value] : fields) (void)script::table_set(*table.table(), name, value);
    return table;
}

} // namespace

Result<ScriptValue> follow(SceneHost& host, ScriptArgs args) {
    const VerbCall call(host, args, "follow");
    const std::shared_ptr<const ScenePath> path = TRY(read_path(call));
    const float progress = TRY(read_progress(call));
    const PathSample place = sample_path(*path, progress * path->total);
    return number_table({{"x", place.position.x},
                         {"y", place.position.y},
                         {"z", place.position.z},
                         {"yaw", place.heading},
                         {"t", progress}});
}

Result<ScriptValue> coupled(SceneHost& host, ScriptArgs args) {
    const VerbCall call(host, args, "coupled");
    const std::shared_ptr<const ScenePath> path = TRY(read_path(call));
    const float progress = TRY(read_progress(call));
    const auto [index, pitch] = TRY(call.numbers<2>(3));
    const bool usable = path->closed && index >= 0 && index <= 255 && index == std::floor(index) && pitch > 0 &&
                        pitch < path->total;
    if (!usable) return fail("coupled: closed path, index 0..255 and positive pitch shorter than route required");

    // How far along the route a point is that many cars behind the head of the train.
    const auto behind = [&](float cars) {
        const float distance = std::fmod(progress * path->total - cars * pitch, path->total);
        return distance < 0 ? distance + path->total : distance;
    };
    const Vec3 front = sample_path(*path, behind(index - 0.5F)).position;
    const Vec3 rear = sample_path(*path, behind(index + 0.5F)).position;
    const Vec3 middle = mix(front, rear, 0.5F);
    return number_table({{"x", middle.x},
                         {"y", middle.y},
                         {"z", middle.z},
                         {"yaw", std::atan2(front.y - rear.y, front.x - rear.x)},
                         {"t", figure::phase_of(behind(index) / path->total)},
                         {"fx", front.x},
                         {"fy", front.y},
                         {"fz", front.z},
                         {"rx", rear.x},
                         {"ry", rear.y},
                         {"rz", rear.z},
                         {"span", length(front - rear)},
                         {"length", path->total}});
}

Result<ScriptValue> strand(SceneHost& host, ScriptArgs args) {
    const VerbCall call(host, args, "strand");
    const std::shared_ptr<const ScenePath> path = TRY(read_path(call));
    TRY(draw_strand(host, args, *path));
    return ScriptValue();
}

// --- Texts along an arch ---

Result<ScriptValue> arc_text(SceneHost& host, ScriptArgs args) {
    const VerbCall call(host, args, "arc_text");
    const auto [x, y, z] = TRY(call.numbers<3>());
    const auto [scale, rise] = TRY(call.numbers<2>(4));
    if (!(scale >= 1 && scale <= 6 && scale == std::floor(scale) && std::abs(rise) <= 240)) {
        return fail("arc_text: integer scale 1..6, rise +/-240");
    }
    const RGB color = TRY(arg_rgb(host.scene, arg(args, 6), "arc_text"));
    const std::string name = arg_text(args, 3);
    const std::string* text = find_text(host.scene.spec, name);
    if (!text) return fail("arc_text: missing texts.{}", name);

    WorldTarget* world = host.world();
    const Vec3 at = world ? TRY(place_world_point(host, {x, y, z}, "arc_text")) : place_point(host, {x, y, z});
    const Projected middle = world ? Projected{at.x, at.y, at.z} : host.target.project(at.x, at.y, at.z);
    // Far outside the picture a line doesn't fit, wherever exactly that is.
    const auto pixel = [](float place) { return num::round_to_i32(std::fmin(std::fmax(place, -4096.0F), 4096.0F)); };
    const SceneLine line{*text, pixel(middle.x), pixel(middle.y), num::to_i32(scale), rise};
    if (!line.fits()) return fail("arc_text {} clipped: needs {}px width and room for rise", name, line.width());

    if (world) {
        put_line(*world, line, layer_of(at.z), TRY(layered_paint(*world, color)));
    } else {
        put_line(host.target, line, middle.depth, colour::rgb(color));
    }
    const float reach = static_cast<float>(line.width()) / 2 / (world ? 1 : host.target.zoom);
    return call.charge(padded_bounds(std::array{at}, reach), true);
}

} // namespace scene::verb
