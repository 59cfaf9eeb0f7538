#include "engine/scene/host.h"

#include "engine/base/number.h"
#include "engine/base/text.h"
#include "engine/kit/part_options.h"
#include "engine/scene/verbs.h"

#include <algorithm>
#include <cmath>
#include <limits>

SceneHost::SceneHost(CompiledScene& scene, RenderContext& target, std::optional<float> time)
    : scene(scene), target(target), drawing(time.has_value()), time(time.value_or(0.0F)) {
    samples.budget = drawing ? scene::MAX_FRAME_SAMPLES : scene::MAX_BAKE_SAMPLES;
}

SceneStats SceneHost::stats() const {
    return {samples.charged, samples.plotted, max_steps, verb_calls, model_calls};
}

Result<ScriptValue> SceneHost::call(uint16_t function, std::span<const ScriptValue> arguments) {
    return scene::call_verb(*this, function, arguments);
}

namespace scene {

// --- Cost ---

namespace {

DrawRect screen_rect(const Camera& camera, const SceneBox& box) {
    constexpr float FAR = std::numeric_limits<float>::infinity();
    DrawRect rect{.x0 = FAR, .y0 = FAR, .x1 = -FAR, .y1 = -FAR};
    for (const float x : {box.min.x, box.max.x}) {
        for (const float y : {box.min.y, box.max.y}) {
            for (const float z : {box.min.z, box.max.z}) {
                const Projected corner = camera.project(x, y, z);
                rect.x0 = std::fmin(rect.x0, corner.x);
                rect.y0 = std::fmin(rect.y0, corner.y);
                rect.x1 = std::fmax(rect.x1, corner.x);
                rect.y1 = std::fmax(rect.y1, corner.y);
            }
        }
    }
    return rect;
}

// The groups with the most pieces, such as "walls 5210, market 790".
std::string largest_groups(const CompiledScene& scene) {
    struct Group {
        std::string_view name;
        uint32_t pieces = 0;
    };
    std::vector<Group> groups;
    for (const std::string& name : scene.group_names) groups.push_back({.name = name});
    for (const BakePiece& piece : scene.bake_pieces) {
        if (piece.group < groups.size()) ++groups[piece.group].pieces;
    }
    std::erase_if(groups, [](const Group& group) { return group.pieces == 0; });
    std::ranges::stable_sort(groups, std::greater(), &Group::pieces);
    if (groups.size() > 4) groups.resize(4);

    std::string list;
    for (const Group& group : groups) text::append(list, "{}{} {}", list.empty() ? "" : ", ", group.name, group.pieces);
    return list;
}

} // namespace

Result<> check_samples(const SceneHost& host) {
    if (!host.samples.over_budget()) return {};
    return fail("{} costs {} samples > {} budget", host.drawing ? "draw: frame" : "bake: scene", host.samples.total(),
                host.samples.budget);
}

Result<> charge_verb_call(SceneHost& host, std::string_view verb, const SceneBox& box, uint64_t samples_before,
                          bool carries_nothing) {
    CompiledScene& scene = host.scene;
    ++host.verb_calls;
    if (host.drawing) {
        if (host.verb_calls > MAX_FRAME_CALLS) {
            return fail("draw: more than {} verb calls in one frame", MAX_FRAME_CALLS);
        }
        TRY(check_samples(host));
        DrawRect rect = host.world() ? DrawRect{0, box.min.x, box.min.y, box.max.x, box.max.y}
                                     : screen_rect(host.target, box);
        rect.group = host.group;
        scene.draw_rects.push_back(rect);
        return {};
    }

    const uint32_t limit = host.world() ? MAX_WORLD_BAKE_CALLS : MAX_BAKE_CALLS;
    if (scene.bake_pieces.size() >= limit) {
        return fail("bake: more than {} verb calls (most in: {}); merge small repeated pieces (tiles, planks, crates, "
                    "windows) into bigger boxes or patterned materials, and loop less",
                    limit, largest_groups(scene));
    }
    TRY(check_samples(host));
    scene.bake_pieces.push_back({.verb = verb,
                                 .box = box,
                                 .cost = host.samples.total() - samples_before,
                                 .group = host.group,
                                 .carries_nothing = carries_nothing});
    return {};
}

Result<> charge_model_verb(SceneHost& host) {
    ++host.model_calls;
    if (!host.drawing || host.model_calls <= MAX_FRAME_MODELS) return {};
    return fail("draw: more than {} figures/creatures/vehicles in one frame", MAX_FRAME_MODELS);
}

// --- Arguments ---

const ScriptValue& arg(ScriptArgs args, size_t index) {
    static const ScriptValue NIL;
    return index < args.size() ? args[index] : NIL;
}

Result<float> arg_number(ScriptArgs args, size_t index, std::string_view verb) {
    if (index >= args.size()) return fail("{}: missing argument {}", verb, index + 1);
    const std::optional<double> number = script::to_number(args[index]);
    if (!number) return fail("{}: argument {} must be a number", verb, index + 1);
    return num::to_f32(*number);
}

float number_arg(ScriptArgs args, size_t index, float other) {
    const std::optional<double> number = script::to_number(arg(args, index));
    return number ? num::to_f32(*number) : other;
}

std::string arg_text(ScriptArgs args, size_t index) {
    return index < args.size() ? script::to_display_string(args[index]) : std::string();
}

namespace {

// What stands at the position or, when nothing does, under the name.
std::optional<float> table_component(const ScriptTable& table, int position, std::string_view name) {
    ScriptValue item = script::table_get(table, position);
    if (item.is_nil()) item = script::table_get(table, name);
    const std::optional<double> number = script::to_number(item);
    return number ? std::optional(num::to_f32(*number)) : std::nullopt;
}

// Reading a list takes the script a step for every so many items: short ones are free.
constexpr size_t ITEMS_PER_STEP = 64;

} // namespace

std::vector<Vec3> arg_point_list(const ScriptValue& value) {
    std::vector<Vec3> points;
    if (!value.is_table()) return points;
    const ScriptList& items = value.table()->array;
    script::charge_steps(items.size() / ITEMS_PER_STEP);
    for (const ScriptValue& item : items) {
        if (const std::optional<Vec3> point = read_point_table(item)) points.push_back(*point);
    }
    return points;
}

std::optional<Vec3> read_point_table(const ScriptValue& value) {
    const ScriptTable* table = value.table();
    if (!table) return std::nullopt;
    const std::optional<float> x = table_component(*table, 1, "x");
    const std::optional<float> y = table_component(*table, 2, "y");
    if (!x || !y) return std::nullopt;
    return Vec3{*x, *y, table_component(*table, 3, "z").value_or(0)};
}

std::vector<float> read_number_list(const ScriptTable& list) {
    std::vector<float> numbers;
    script::charge_steps(list.array.size() / ITEMS_PER_STEP);
    for (const ScriptValue& item : list.array) {
        if (const std::optional<double> number = script::to_number(item)) numbers.push_back(num::to_f32(*number));
    }
    return numbers;
}

// --- Options ---

ScriptValue opt_value(const ScriptTable* options, std::string_view key) {
    return options ? script::table_get(*options, key) : ScriptValue();
}

float opt_number(const ScriptTable* options, std::string_view key, float other) {
    const std::optional<double> number = script::to_number(opt_value(options, key));
    return number ? num::to_f32(*number) : other;
}

std::optional<std::string_view> opt_string(const ScriptTable* options, std::string_view key) {
    const ScriptValue value = opt_value(options, key);
    return value.is_string() ? std::optional(value.text()) : std::nullopt;
}

bool option_flag(const ScriptTable* options, std::string_view key) { return opt_value(options, key).is_true(); }

Result<std::optional<RGB>> opt_colour(const ScriptTable* options, std::string_view key, CompiledScene& scene,
                                      std::string_view verb) {
    const ScriptValue value = opt_value(options, key);
    if (value.is_nil()) return std::nullopt;
    return TRY(material_colour(scene, value, verb));
}

Result<RGB> opt_colour_or(const ScriptTable* options, std::string_view key, CompiledScene& scene, RGB other,
                          std::string_view verb) {
    return TRY(opt_colour(options, key, scene, verb)).value_or(other);
}

BallFinish shade_option(const ScriptTable* options) {
    const std::string_view word = opt_string(options, "shade").value_or("");
    if (word == "rough") return BallFinish::Grain;
    if (word == "solid") return BallFinish::Solid;
    return word == "gloss" ? BallFinish::Gloss : BallFinish::Matte;
}

Result<PartOptions> read_part_options(SceneHost& host, const ScriptTable* options, std::string_view verb) {
    const Placement& placement = host.placement();
    const auto length = [&](std::string_view key) { return opt_number(options, key, 0) * placement.scale; };
    const auto whole = [&](std::string_view key, float other) {
        return num::to_u32(opt_number(options, key, other));
    };
    PartOptions part;
    const struct {
        std::string_view key;
        std::optional<uint32_t>& color;
    } colors[] = {{"color", part.color}, {"color2", part.color2}, {"accent", part.accent}};
    for (const auto& [key, color] : colors) {
        const std::optional<RGB> rgb = TRY(opt_colour(options, key, host.scene, verb));
        if (rgb) color = colour::rgb(*rgb);
    }
    part.yaw = opt_number(options, "yaw", 0) + placement.yaw;
    part.scale = opt_number(options, "scale", 1) * placement.scale;
    part.h = length("h");
    part.w = length("w");
    part.d = length("d");
    part.drop = length("drop");
    part.axis_x = opt_string(options, "axis") != "y";
    part.to = read_point_table(opt_value(options, "to"));
    if (part.to) part.to = placement.place(*part.to);
    part.steps = whole("steps", 0);
    part.seed = whole("seed", 1);
    part.trim = option_flag(options, "trim");
    part.phase = TRY(loop_phase(options, verb, host.time));
    return part;
}

// --- Loops ---

Result<float> check_whole_cycles(float cycles, std::string_view verb) {
    const float whole = std::round(cycles);
    if (std::isfinite(cycles) && std::abs(cycles - whole) <= 0.001F) return whole;
    return fail("{}: cycles per loop must be a whole number (got {}), or the loop will jump", verb, cycles);
}

Result<float> loop_phase(const ScriptTable* options, std::string_view verb, float time) {
    const float cycles = TRY(check_whole_cycles(opt_number(options, "n", 1), verb));
    return time * cycles + opt_number(options, "phase", 0);
}

// --- Places ---

std::vector<Vec3> place_points(const SceneHost& host, std::span<const Vec3> points) {
    std::vector<Vec3> placed;
    placed.reserve(points.size());
    for (const Vec3& point : points) placed.push_back(host.placement().place(point));
    return placed;
}

namespace {

// How high that lies which the picture shows at a pixel, and how much of the world the pixel covers there.
struct SeenPoint {
    float height;
    float size;
};

SeenPoint seen_point(const RenderContext& view, int column, int row) {
    const float depth = view.frame_depth.at(column, row);
    const float down = static_cast<float>(row) + 0.5F - view.centre_y;
    const float size = 1 / (view.zoom * view.perspective_factor(depth));
    return {depth * view.elev_sin - down * size * view.elev_cos, size};
}

// Shadows of a bake fall on the ground and, above it, where the static depth is that of the picture.
void open_floor(RenderContext& view, float height) {
    for (int row = 0; row < FRAME_HEIGHT; ++row) {
        for (int column = 0; column < FRAME_WIDTH; ++column) {
            const float depth = view.frame_depth.at(column, row);
            const SeenPoint seen = seen_point(view, column, row);
            if (std::abs(seen.height - height) >= seen.size) continue;
            if (same_depth(view.static_depth.at(column, row), depth)) continue;
            view.static_depth.at(column, row) = depth;
            view.shadow_mask.at(column, row) = 0; // of what stands on the ground below
        }
    }
}

} // namespace

float standing_height(SceneHost& host, Vec3 at) {
    RenderContext& view = host.target;
    const Projected foot = view.project(at.x, at.y, at.z);
    const bool in_view = foot.x >= 0 && foot.x < FRAME_WIDTH && foot.y >= 0 && foot.y < FRAME_HEIGHT;
    if (!in_view) return view.ground_height;
    const int column = static_cast<int>(foot.x);
    const int row = static_cast<int>(foot.y);
    const float below = (host.drawing ? view.static_depth : view.frame_depth).at(column, row);
    if (!(std::abs(below - foot.depth) < 0.5F)) return view.ground_height;
    const bool raised = !host.drawing && at.z != view.ground_height;
    if (raised && !same_depth(view.static_depth.at(column, row), below)) {
        const SeenPoint seen = seen_point(view, column, row);
        const bool hovers = at.z - seen.height >= seen.size;
        open_floor(view, hovers ? seen.height : at.z);
    }
    return at.z;
}

uint16_t group_index(CompiledScene& scene, std::string_view name) {
    const auto known = std::ranges::find(scene.group_names, name);
    const auto index = static_cast<uint16_t>(known - scene.group_names.begin());
    if (known == scene.group_names.end()) scene.group_names.emplace_back(name);
    return index;
}

ScriptValue vec3_table(Vec3 point) {
    ScriptValue table = script::new_table();
    const struct {
        std::string_view name;
        float value;
    } parts[] = {{"x", point.x}, {"y", point.y}, {"z", point.z}};
    for (const auto& [name, value] : parts) (void)script::table_set(*table.table(), name, value);
    for (int i = 0; i < 3; ++i) (void)script::table_set(*table.table(), i + 1, parts[i].value);
    return table;
}

uint32_t darken(uint32_t color) { return colour::scaled(color, 0.75F); }

} // namespace scene
