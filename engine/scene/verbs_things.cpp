#include "engine/base/number.h"
#include "engine/base/text.h"
#include "engine/kit/caption.h"
#include "engine/kit/creatures.h"
#include "engine/kit/greenery.h"
#include "engine/kit/hangings.h"
#include "engine/kit/hats.h"
#include "engine/kit/part_options.h"
#include "engine/kit/street_parts.h"
#include "engine/kit/tabby.h"
#include "engine/kit/vehicles.h"
#include "engine/render/ink_tag.h"
#include "engine/render/math.h"
#include "engine/scene/raster.h"
#include "engine/scene/raster_roof.h"
#include "engine/scene/verb_call.h"
#include "engine/scene/verbs.h"

#include <algorithm>
#include <cmath>

namespace scene::verb {
namespace {

std::optional<uint32_t> packed(const std::optional<RGB>& color) {
    return color ? std::optional(colour::rgb(*color)) : std::nullopt;
}

uint32_t whole_option(const ScriptTable* options, std::string_view key, float other) {
    return num::to_u32(opt_number(options, key, other));
}

// The price of a figure or an animal. One larger than any camera should show it costs more, as it takes longer.
void charge_model(SceneHost& host, uint64_t price, Vec3 at, float scale) {
    constexpr float CLOSEST_ZOOM = 48;
    const RenderContext& view = host.target;
    const float pixels = scale * view.zoom * view.perspective_factor(view.project(at.x, at.y, at.z).depth);
    const float size = std::fmax(std::abs(pixels) / CLOSEST_ZOOM, 1.0F);
    host.samples.charge_estimate(static_cast<float>(price) * size * size);
}

} // namespace

// --- Nature ---

namespace {

struct TreeWord {
    std::string_view word;
    TreeKind kind = TreeKind::oak;
    bool takes_snow = false;
};
constexpr TreeWord TREES[] = {
    {"oak", TreeKind::oak}, {"tree", TreeKind::oak}, {"deciduous", TreeKind::oak}, {"willow", TreeKind::willow},
    {"bare", TreeKind::bare, true}, {"pine", TreeKind::pine, true}, {"banyan", TreeKind::banyan},
    {"palm", TreeKind::palm},
};
constexpr RGB GREEN_LEAVES{96, 138, 72};

} // namespace

Result<ScriptValue> tree(SceneHost& host, ScriptArgs args) {
    const VerbCall call(host, args, "tree");
    const std::string word = arg_text(args, 0);
    const auto known = std::ranges::find(TREES, word, &TreeWord::word);
    if (known == std::end(TREES)) return fail("tree: unknown kind '{}' (oak, willow, pine, bare, banyan, palm)", word);
    const auto [x, y, z] = TRY(call.numbers<3>(1));
    const float size = number_arg(args, 4, 1) * host.placement().scale;
    const ScriptTable* options = call.options(5);
    const RGB leaves = TRY(call.colour_option_or(5, "leaves", GREEN_LEAVES));

    TreeRecord record{.kind = known->kind,
                      .b1 = leaves.r,
                      .b2 = leaves.g,
                      .b3 = leaves.b,
                      .lean_x = 0.3F, // only palms lean
                      .lean_y = 0.1F};
    if (known->takes_snow) record.b1 = option_flag(options, "snow");
    const Vec3 foot = place_point(host, {x, y, z});
    const float pixels = size * host.target.zoom;
    const float closeness = host.target.perspective_factor(host.target.project(foot.x, foot.y, foot.z).depth);
    if (host.samples.pay(9 * pixels * pixels, 9 * pixels * pixels * closeness * closeness)) {
        host.target.draw_tree(record, whole_option(options, "seed", 3), foot.x, foot.y, foot.z, size);
    }
    return call.charge(standing_box(foot, 2 * size, 5 * size));
}

Result<ScriptValue> foliage(SceneHost& host, ScriptArgs args) {
    const VerbCall call(host, args, "foliage");
    const auto [x, y, z, full_width, full_height] = TRY(call.numbers<5>());
    const RGB leaf = TRY(call.colour(5));
    const std::optional<RGB> bloom = TRY(call.colour_option(6, "bloom"));
    const Vec3 foot = place_point(host, {x, y, z});
    const float width = full_width * host.placement().scale;
    const float height = full_height * host.placement().scale;
    kit::draw_foliage(host.target, host.samples,
                      {.at = foot,
                       .size = width,
                       .height = height,
                       .leaf = colour::rgb(leaf),
                       .flower = packed(bloom),
                       .seed = whole_option(call.options(6), "seed", 7)});
    return call.charge(standing_box(foot, width / 2, height));
}

Result<ScriptValue> vines(SceneHost& host, ScriptArgs args) {
    const VerbCall call(host, args, "vines");
    const auto [plane, from, to, top, full_length] = TRY(call.numbers<5>(1));
    const uint32_t leaf = colour::rgb(TRY(call.colour(6)));
    const std::optional<RGB> leaf2 = TRY(call.colour_option(7, "leaf2"));
    const std::optional<uint32_t> bloom = packed(TRY(call.colour_option(7, "bloom")));
    const std::optional<RGB> bloom2 = TRY(call.colour_option(7, "bloom2"));
    std::optional<std::array<uint32_t, 2>> flowers;
    if (bloom) flowers = {*bloom, packed(bloom2).value_or(darken(*bloom))};

    WallArea area = place_wall_area(host, {arg_text(args, 0) != "y", plane, from, to, top, top});
    const float length = full_length * host.placement().scale;
    kit::draw_vines(host.target, host.samples,
                    {.along_y = area.along_y,
                     .plane = area.plane,
                     .from = area.from,
                     .to = area.to,
                     .top = area.top,
                     .length = length,
                     .leaf = leaf,
                     .leaf2 = packed(leaf2).value_or(darken(leaf)),
                     .flowers = flowers,
                     .seed = whole_option(call.options(7), "seed", 5)});
    area.bottom = area.top - length;
    return call.charge(area.box(0.3F), true);
}

// --- People and animals ---

namespace {

Result<FigurePose> read_pose(const VerbCall& call) {
    SceneHost& host = call.host;
    const ScriptTable* options = call.options(4);
    const float strides = TRY(check_whole_cycles(opt_number(options, "walk", 0), "figure walk"));
    const float stride = 2 * math::PI * (strides * host.time + opt_number(options, "phase", 0));
    const float swing = 0.52F * std::sin(stride);

    FigurePose pose;
    auto& values = pose.values;
    values[FigurePose::BASE_Z] = number_arg(call.args, 2, 0.1F);
    values[FigurePose::SCALE] = opt_number(options, "scale", 0.86F) * host.placement().scale;
    values[FigurePose::CROUCH] = opt_number(options, "crouch", 0);
    values[FigurePose::TORSO_PITCH] = opt_number(options, "lean", 0);
    values[FigurePose::HEAD_PITCH] = opt_number(options, "look", 0);
    values[FigurePose::WALK_PHASE] = stride;
    values[FigurePose::WALK_AMOUNT] = strides != 0 ? 1 : 0;
    values[FigurePose::ARM_SWING_R] = opt_number(options, "arm_r", 0) - swing; // against its leg
    values[FigurePose::ARM_SWING_L] = opt_number(options, "arm_l", 0) + swing;
    return pose;
}

Result<FigureColours> read_figure_colours(const VerbCall& call) {
    constexpr std::pair<std::string_view, RGB> PARTS[] = {{"shirt", {188, 72, 62}},
                                                          {"stripe", {232, 218, 194}},
                                                          {"legs", {68, 74, 92}},
                                                          {"hair", {56, 42, 34}},
                                                          {"skin", {232, 186, 154}}};
    FigureColours colours{};
    for (size_t i = 0; i < colours.size(); ++i) {
        colours[i] = colour::rgb(TRY(call.colour_option_or(4, PARTS[i].first, PARTS[i].second)));
    }
    return colours;
}

ScriptValue joint_table(const FigureJoints& joints, float yaw) {
    constexpr std::pair<std::string_view, size_t> NAMES[] = {
        {"head", joint::HEAD},         {"hip", joint::HIP},          {"hand_l", joint::LEFT_HAND},
        {"hand_r", joint::RIGHT_HAND},  {"foot_l", joint::LEFT_FOOT}, {"foot_r", joint::RIGHT_FOOT}};
    ScriptValue table = script::new_table();
    for (const auto& [name, index] : NAMES) (void)script::table_set(*table.table(), name, vec3_table(joints[index]));
    (void)script::table_set(*table.table(), "yaw", yaw);
    return table;
}

} // namespace

Result<ScriptValue> figure(SceneHost& host, ScriptArgs args) {
    TRY(charge_model_verb(host));
    const VerbCall call(host, args, "figure");
    const auto [x, y] = TRY(call.numbers<2>());
    const float yaw = number_arg(args, 3, 0) + host.placement().yaw;
    const FigurePose pose = TRY(read_pose(call));
    const FigureColours colours = TRY(read_figure_colours(call));

    const Vec3 ground = place_point(host, {x, y, 0});
    const Vec3 feet{ground.x, ground.y, pose.values[FigurePose::BASE_Z]};
    const GroundScope standing(host.target, standing_height(host, feet));
    const FigureJoints joints = host.target.draw_figure(pose, colours, feet.x, feet.y, yaw);
    charge_model(host, 900, feet, pose.values[FigurePose::SCALE]);
    TRY(call.charge(standing_box(feet, 0.4F, 1.8F)));
    return joint_table(joints, yaw);
}

namespace {

struct Animal {
    std::string_view word;
    std::optional<CreatureKind> kind; // none: a bird far away
    bool flies = false;
};
constexpr Animal ANIMALS[] = {
    {"dog", CreatureKind::dog},       {"cat", CreatureKind::cat},     {"boar", CreatureKind::boar},
    {"crab", CreatureKind::crab},     {"beetle", CreatureKind::beetle}, {"bat", CreatureKind::bat, true},
    {"snake", CreatureKind::snake},   {"ghost", CreatureKind::ghost}, {"bird", std::nullopt, true},
    {"gull", std::nullopt, true},     {"owl", std::nullopt, true},
};

struct AnimalPlace {
    Vec3 at;
    float facing = 0;
    float size = 1;
    float phase = 0; // in cycles
};

Result<> draw_tabby(const VerbCall& call, const AnimalPlace& place) {
    const ScriptTable* options = call.options(5);
    const TabbyPalette palette{.coat = TRY(call.colour_option_or(5, "color", {236, 142, 56})),
                               .stripe = TRY(call.colour_option_or(5, "stripe", {176, 82, 30})),
                               .cream = TRY(call.colour_option_or(5, "cream", {252, 244, 228}))};
    std::optional<TabbyHat> hat;
    if (const std::optional<RGB> color = TRY(call.colour_option(5, "hat"))) {
        hat = TabbyHat{*color, TRY(call.colour_option_or(5, "band", {226, 184, 84}))};
    }
    kit::draw_tabby(call.host.target, call.host.samples, palette, hat,
                    {.at = place.at,
                     .facing = place.facing,
                     .size = place.size,
                     .stride = opt_number(options, "stride", 0),
                     .amp = opt_number(options, "amp", 0),
                     .turn = opt_number(options, "turn", 0),
                     .phase = place.phase});
    return {};
}

Result<> draw_animal(const VerbCall& call, const Animal& animal, const AnimalPlace& place) {
    SceneHost& host = call.host;
    if (!animal.kind) {
        const RGB color = TRY(call.colour_option_or(5, "color", {74, 78, 86}));
        kit::draw_small_bird(host.target, host.samples, colour::rgb(color), place.at, place.phase);
        return {};
    }
    const RGB color = TRY(call.colour_option_or(5, "color", {150, 120, 90}));
    kit::draw_creature(host.target, *animal.kind, colour::rgb(color),
                       {.at = place.at,
                        .facing = place.facing,
                        .size = place.size,
                        .phase = 2 * math::PI * place.phase,
                        .moving = option_flag(call.options(5), "moving")});
    charge_model(host, 600, place.at, place.size);
    return {};
}

} // namespace

Result<ScriptValue> creature(SceneHost& host, ScriptArgs args) {
    TRY(charge_model_verb(host));
    const VerbCall call(host, args, "creature");
    const std::string word = arg_text(args, 0);
    const auto animal = std::ranges::find(ANIMALS, word, &Animal::word);
    const bool tabby = word == "tabby";
    if (!tabby && animal == std::end(ANIMALS)) {
        return fail("creature: unknown kind '{}' (tabby, cat, dog, bird, owl, boar, crab, beetle, bat, snake, ghost)",
                    word);
    }
    const auto [x, y, z] = TRY(call.numbers<3>(1));
    const ScriptTable* options = call.options(5);
    const AnimalPlace place{.at = place_point(host, {x, y, z}),
                            .facing = number_arg(args, 4, 0) + host.placement().yaw,
                            .size = opt_number(options, "scale", 1) * host.placement().scale,
                            .phase = TRY(loop_phase(options, "creature", host.time))};
    const GroundScope standing(host.target, standing_height(host, place.at));
    TRY(tabby ? draw_tabby(call, place) : draw_animal(call, *animal, place));
    return call.charge(standing_box(place.at, place.size, 1.4F * place.size), !tabby && animal->flies);
}

// The point is where a figure's head was drawn: it is placed already.
Result<ScriptValue> wear(SceneHost& host, ScriptArgs args) {
    const VerbCall call(host, args, "wear");
    const std::optional<Vec3> head = read_point_table(arg(args, 0));
    if (!head) return fail("wear: first argument must be a point (e.g. joints.head)");
    const std::string item = arg_text(args, 1);
    const RGB color = TRY(call.colour(2));
    const std::optional<RGB> band = TRY(call.colour_option(3, "band"));
    const ScriptTable* options = call.options(3);
    const kit::HeadPlace place{*head, opt_number(options, "yaw", 0), opt_number(options, "scale", 1)};
    if (!kit::draw_hat(host.target, host.samples, item, place, colour::rgb(color), packed(band))) {
        return fail("wear: unknown item '{}' (witch, pointed, cap, beanie, straw)", item);
    }
    const Vec3 chin{head->x, head->y, head->z - 0.3F};
    return call.charge(standing_box(chin, 0.3F, 1.4F));
}

// --- Things ---

Result<ScriptValue> vehicle(SceneHost& host, ScriptArgs args) {
    TRY(charge_model_verb(host));
    const VerbCall call(host, args, "vehicle");
    const std::string kind = arg_text(args, 0);
    const auto [x, y, z] = TRY(call.numbers<3>(1));
    const float yaw = number_arg(args, 4, 0) + host.placement().yaw;
    const PartOptions options = TRY(read_part_options(host, call.options(5), "vehicle"));
    const Vec3 at = place_point(host, {x, y, z});
    const GroundScope standing(host.target, standing_height(host, at));
    if (!kit::draw_vehicle(host.target, host.samples, kind, at, yaw, options)) {
        return fail("vehicle: unknown kind '{}' (car, van, carriage, broom)", kind);
    }
    return call.charge(standing_box(at, 1.1F, 1.6F), kind == "broom");
}

Result<ScriptValue> part(SceneHost& host, ScriptArgs args) {
    const VerbCall call(host, args, "part");
    const std::string name = arg_text(args, 0);
    const auto [x, y, z] = TRY(call.numbers<3>(1));
    const PartOptions options = TRY(read_part_options(host, call.options(4), "part"));
    const Vec3 at = place_point(host, {x, y, z});
    const GroundScope standing(host.target, standing_height(host, at));
    if (!kit::draw_street_part(host.target, host.samples, name, at, options)) {
        const std::vector<std::string> names(std::begin(kit::STREET_PARTS), std::end(kit::STREET_PARTS));
        return fail("part: unknown part '{}' (one of: {})", name, text::join(names, ", "));
    }
    const bool carries_nothing = name == "weathervane" || name == "awning" || name == "lamp";
    return call.charge(standing_box(at, 0.6F * std::fmax(options.scale, 0.5F), std::fmax(options.h, 1.0F)),
                       carries_nothing);
}

namespace {

Result<std::vector<RGB>> read_cloth_colours(const VerbCall& call) {
    std::vector<RGB> colours;
    if (const ScriptValue list = opt_value(call.options(3), "colors"); list.is_table()) {
        script::charge_steps(list.table()->array.size() / 8); // or reading long ones took most of the frame
        for (const ScriptValue& item : list.table()->array) {
            colours.push_back(TRY(arg_rgb(call.host.scene, item, call.verb)));
        }
    }
    if (colours.empty()) colours = {{208, 92, 80}, {232, 188, 84}, {102, 158, 136}, {104, 148, 182}};
    return colours;
}

} // namespace

Result<ScriptValue> cloth(SceneHost& host, ScriptArgs args) {
    const VerbCall call(host, args, "cloth");
    const std::string kind = arg_text(args, 0);
    const bool bunting = kind == "bunting";
    if (!bunting && kind != "laundry") return fail("cloth: unknown kind '{}' (bunting, laundry)", kind);
    const std::optional<Vec3> from = read_point_table(arg(args, 1));
    if (!from) return fail("cloth: second argument must be a point");
    const std::optional<Vec3> to = read_point_table(arg(args, 2));
    if (!to) return fail("cloth: third argument must be a point");
    const ScriptTable* options = call.options(3);
    const std::vector<RGB> colours = TRY(read_cloth_colours(call));
    const float phase = 2 * math::PI * TRY(loop_phase(options, "cloth", host.time));

    const kit::HangingLine line{.start = place_point(host, *from),
                                .end = place_point(host, *to),
                                .sag = opt_number(options, "sag", 0.25F) * host.placement().scale};
    // The drawers sway faster than their phase; divided by that speed, the loop closes.
    if (bunting) {
        kit::draw_bunting(host.target, line, colours, phase / 3.2F);
    } else {
        const float wind = opt_number(options, "wind", 0.5F);
        kit::draw_laundry_line(host.target, line, colours, phase / (1.8F * wind + 3), wind);
    }
    const Vec3 span = line.end - line.start;
    host.samples.charge_estimate((std::hypot(span.x, span.y) + 1) * 400);
    return call.charge(padded_bounds(std::array{line.start, line.end}, 0.4F), true);
}

// --- Signs ---

namespace {

void draw_board(SceneHost& host, const WallArea& area, RGB color) {
    SceneMaterial board{plain_material("", color)};
    material_ramp_from_spec(board);
    const float from = std::fmin(area.from, area.to);
    const InkScope ink(host.target, material_ink_tag(host.target, board));
    fill_face(host.target, host.samples, board,
              {.origin = area.along_y ? Vec3{area.plane, from, area.bottom} : Vec3{from, area.plane, area.bottom},
               .u_dir = area.along_y ? Vec3{0, 1, 0} : Vec3{1, 0, 0},
               .u_len = std::abs(area.to - area.from),
               .v_dir = {0, 0, 1},
               .v_len = area.top - area.bottom,
               .light = area.along_y ? side_light(board, 1, 0) : side_light(board, 0, 1),
               .flat = true});
}

} // namespace

Result<ScriptValue> sign(SceneHost& host, ScriptArgs args) {
    const VerbCall call(host, args, "sign");
    const std::string name = arg_text(args, 0);
    const std::string* text = find_text(host.scene.spec, name);
    if (!text) return fail("sign: no text named '{}' in the scene's \"texts\"", name);
    const WallArea area = TRY(read_wall_area(call, 1));
    const RGB ink = TRY(call.colour_option_or(7, "ink", {250, 244, 220}));
    const RGB board = TRY(call.colour_option_or(7, "board", {120, 100, 80}));
    const std::optional<RGB> shadow = TRY(call.colour_option(7, "shadow"));

    draw_board(host, area, board);
    kit::CaptionLayout letters = kit::draw_caption_3d(
        host.target, host.samples, {area.along_y, area.plane, area.from, area.to, area.bottom, area.top}, *text,
        colour::rgb(ink), packed(shadow));
    if (!host.drawing) {
        host.scene.signs.push_back({.name = name,
                                    .text = *text,
                                    .glyphs = std::move(letters.cells),
                                    .shadow = shadow,
                                    .glyph_width = letters.glyph_width,
                                    .glyph_height = letters.glyph_height,
                                    .group = host.group,
                                    .ink = ink,
                                    .board = board});
    }
    return call.charge(area.box(0.05F), true);
}

} // namespace scene::verb
