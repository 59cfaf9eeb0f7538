// The frame of a voxel cart: the moving models and the lights, then what is written over the finished picture.
#include "engine/cart/voxel/voxel_cart.h"

#include "engine/base/bounded_list.h"
#include "engine/base/number.h"
#include "engine/base/result.h"
#include "engine/cart/modes/modes.h"
#include "engine/cart/stage/stage.h"
#include "engine/render/colour.h"
#include "engine/render/math.h"
#include "engine/render/render_context.h"
#include "engine/ui/draw.h"
#include "engine/ui/font.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <string_view>

namespace voxel_cart {

namespace {

constexpr float QUARTER = math::PI / 2;

uint8_t quarter_turns(float angle) { return static_cast<uint8_t>(num::round_to_i32(angle / QUARTER) & 3); }

// --- Models ---

constexpr size_t ACTOR_LIMIT = 46;
constexpr size_t HUB_LIMIT = 4;
constexpr int ARM_PIECES = 21;
constexpr int HALF_MODEL = 8; // voxels

using Objects = BoundedList<VoxelObject, HUB_LIMIT * 4 * ARM_PIECES + 1 + ACTOR_LIMIT>;

// The middle of the model stands on the turned column.
VoxelObject object_at(Vec2 column, int height, uint16_t model, int rotation) {
    return {
        .x = num::round_to_i32(column.x) - HALF_MODEL,
        .y = height,
        .z = num::round_to_i32(column.y) - HALF_MODEL,
        .chunk = model,
        .rotation = static_cast<uint8_t>(rotation & 3),
    };
}

int voxel_height(float height) { return num::to_i32(height * 12) + 16; }

void add_sail(const VoxelWorld& world, const VoxelPoint& hub, float angle, Objects& objects) {
    const float cosine = std::cos(angle);
    const float sine = std::sin(angle);
    for (int j = 1; j <= ARM_PIECES; ++j) {
        const auto reach = static_cast<float>(j);
        const Vec2 column{static_cast<float>(hub.x) + reach * cosine, static_cast<float>(hub.z)};
        const int height = hub.y - HALF_MODEL + num::round_to_i32(reach * sine);
        objects.push(object_at(turned(world, column), height, *world.sail_model, world.rotation));
    }
}

void add_windmills(const CartGame& game, const VoxelWorld& world, Objects& objects) {
    if (!world.sail_model) return;
    const float angle = 2 * math::PI * game.clock / std::fmax(game.record.loop_secs, 1.0F);
    for (size_t i = 0; i < std::min(world.windmill_hubs.size(), HUB_LIMIT); ++i) {
        for (int arm = 0; arm < 4; ++arm) {
            add_sail(world, world.windmill_hubs[i], angle + static_cast<float>(arm) * QUARTER, objects);
        }
    }
}

void add_player(const CartGame& game, const VoxelWorld& world, Objects& objects) {
    if (game.record.loop) return;
    if (game.player.hurt_timer > 0 && num::to_i32(20 * game.clock) % 2 == 0) return; // blinks
    const int step = num::to_i32(world.walk_phase);
    const bool walks = length(game.player.velocity) > 0.2F;
    const bool strides = walks && step > 0 && step % 2 == 1;
    objects.push(object_at(turned(world, column_at(world, game.player.at.x, game.player.at.y)),
                           voxel_height(game.player.height + game.player.jump_height),
                           strides ? world.player_stride_model : world.player_model,
                           world.rotation + quarter_turns(game.player.walk.heading)));
}

// --- Lights ---

constexpr size_t LAMP_LIMIT = 24;
constexpr size_t CUE_LIGHT_LIMIT = 30; // with all the others

using Lights = BoundedList<VoxelLight, ACTOR_LIMIT + LAMP_LIMIT>;

void add_actors(const CartGame& game, const VoxelWorld& world, Objects& objects, Lights& lights) {
    size_t count = 0;
    for (const Actor& actor : game.actors) {
        if (!actor.alive) continue;
        if (count++ == ACTOR_LIMIT) return;
        if (actor.entity >= world.entity_models.size()) continue;
        const CartEntity& entity = game.record.entities.at(actor.entity);
        const bool hovers = entity.role == EntityRole::pickup || entity.role == EntityRole::goal;
        const float lift = hovers ? std::fmax(0.15F + 0.12F * std::sin(actor.phase_angle + 3 * game.clock), 0.0F) : 0;
        const float angle = hovers ? actor.phase_angle + 1.5F * game.clock : actor.facing;
        const VoxelObject object = object_at(turned(world, column_at(world, actor.at.x, actor.at.y)),
                                             voxel_height(actor.height + actor.hop_height + lift),
                                             world.entity_models[actor.entity], world.rotation + quarter_turns(angle));
        objects.push(object);
        if (!hovers || world.time_of_day == 2) continue;
        const auto channel = [](uint8_t value) { return static_cast<float>(value) / 400; };
        lights.push({
            .x = static_cast<float>(object.x + HALF_MODEL),
            .height = static_cast<float>(object.y + HALF_MODEL),
            .z = static_cast<float>(object.z + HALF_MODEL),
            .colour = {channel(entity.color.r), channel(entity.color.g), channel(entity.color.b)},
            .radius = 22,
        });
    }
}

void add_lamps(const VoxelWorld& world, Lights& lights) {
    if (world.time_of_day == 2) return;
    for (size_t i = 0; i < std::min(world.effect_points.size(), LAMP_LIMIT); ++i) {
        const Vec3& point = world.effect_points[i];
        const Vec2 at = turned(world, {point.x, point.z});
        lights.push({.x = at.x, .height = point.y, .z = at.y, .colour = {1, 0.72F, 0.42F}, .radius = 46});
    }
}

void add_flame_light(const VoxelWorld& world, float x, float y, float radius, Lights& lights) {
    if (lights.size() >= CUE_LIGHT_LIMIT) return;
    const Vec2 at = turned(world, column_at(world, x, y));
    lights.push({.x = at.x, .height = 29, .z = at.y, .colour = {1, 0.52F, 0.13F}, .radius = radius});
}

void add_flames(const CartGame& game, const VoxelWorld& world, Lights& lights) {
    constexpr float HEARTH = 49;
    constexpr float BOLT = 19;
    for (const VoxelCue& cue : game.voxel_cues) {
        if (cue.kind == "hearth") add_flame_light(world, cue.x, cue.y, HEARTH, lights);
        if (cue.kind == "bolt") add_flame_light(world, cue.x, cue.y, BOLT, lights);
    }
    for (const Bolt& bolt : game.projectiles) add_flame_light(world, bolt.at.x, bolt.at.y, BOLT, lights);
}

// A script may let the evening come, for this frame.
VoxelStyle style_of(const CartGame& game, const VoxelWorld& world) {
    VoxelStyle style = world.style;
    for (const VoxelCue& cue : game.voxel_cues) {
        if (cue.kind != "dusk") continue;
        const float v = num::clamp(cue.z, 0.0F, 1.0F);
        style.sun = {0.84F - 0.53F * v, 0.73F - 0.4F * v, 0.62F - 0.09F * v};
        style.ambient = {0.46F - 0.13F * v, 0.48F - 0.11F * v, 0.53F - 0.04F * v};
    }
    return style;
}

// --- The picture ---

void turn_camera(const VoxelWorld& world, RenderContext& context) {
    const float yaw = static_cast<float>(world.rotation) * QUARTER + math::PI / 4;
    context.yaw_cos = std::cos(yaw);
    context.yaw_sin = std::sin(yaw);
    context.elev_cos = std::cos(std::asin(context.elev_sin));
}

// Until the first update the camera has no place; the player is shown without taking the choice from that update.
ScreenPoint scroll_of(const CartGame& game, VoxelWorld& world) {
    const bool placed = !std::isnan(world.camera_x);
    if (!placed) look_at(world, game.player.at);
    const ScreenPoint scroll{num::round_to_i32(world.camera_x), num::round_to_i32(world.camera_y)};
    if (!placed) world.forget_camera();
    return scroll;
}

void draw_world(const CartGame& game, VoxelWorld& world, ScreenPoint scroll, Canvas& canvas) {
    Objects objects;
    Lights lights;
    add_windmills(game, world, objects);
    add_player(game, world, objects);
    add_actors(game, world, objects, lights);
    add_lamps(world, lights);
    add_flames(game, world, lights);
    VoxelRenderStats stats;
    voxel::render_frame(stats, world.frame, world.volume, world.views.at(world.rotation), game.clock, scroll.x,
                        scroll.y, {objects.begin(), objects.end()}, {lights.begin(), lights.end()},
                        style_of(game, world), world.palette ? &*world.palette : nullptr, canvas);
}

// --- What is written over it ---

constexpr uint32_t FRAME = colour::pixel(25, 18, 39);
constexpr uint32_t EMBER = colour::pixel(255, 86, 37);
constexpr uint32_t FLAME = colour::pixel(255, 196, 55);
constexpr uint32_t PALE = colour::pixel(255, 252, 198);
constexpr uint32_t STEEL = colour::pixel(174, 244, 255);
constexpr uint32_t LEAF = colour::pixel(105, 240, 139);

struct Overlay {
    const CartGame& game;
    const VoxelWorld& world;
    ScreenPoint scroll;
    Canvas& canvas;

    // Points far off the screen stay there, at numbers that can be reckoned with.
    ScreenPoint project(float x, float y) const {
        constexpr int FAR = 1 << 20;
        const ScreenPoint at = project_to_screen(world, game, scroll, x, y);
        return {std::clamp(at.x, -FAR, FAR), std::clamp(at.y, -FAR, FAR)};
    }
    void fill(int x, int y, int w, int h, uint32_t colour) const { ui::fill_rect(canvas, x, y, w, h, colour); }
    void write(int x, int y, std::string_view text, uint32_t colour) const {
        font::draw_text(canvas, x, y, text, colour);
    }
};

// `at` is where the cue stands on the screen.
using CueOverlay = void (*)(const Overlay& over, const VoxelCue& cue, ScreenPoint at);

void draw_bar(const Overlay& over, const VoxelCue& cue, ScreenPoint corner, int width, uint32_t colour) {
    const float part = num::clamp(cue.z / std::fmax(cue.w, 1.0F), 0.0F, 1.0F);
    over.fill(corner.x, corner.y, width, 5, FRAME);
    over.fill(corner.x + 1, corner.y + 1, num::round_to_i32(static_cast<float>(width - 2) * part), 3, colour);
}

void draw_hp(const Overlay& over, const VoxelCue& cue, ScreenPoint at) {
    draw_bar(over, cue, {at.x - 9, at.y - 22}, 19, EMBER);
}

void draw_life(const Overlay& over, const VoxelCue& cue, ScreenPoint at) {
    draw_bar(over, cue, {at.x - 10, at.y - 22}, 21, LEAF);
}

// The tail points to where the bolt comes from.
void draw_bolt(const Overlay& over, const VoxelCue& cue, ScreenPoint at) {
    const ScreenPoint from = over.project(cue.z, cue.w);
    const float angle = std::atan2(static_cast<float>(at.y - from.y), static_cast<float>(at.x - from.x));
    const float cosine = std::cos(angle);
    const float sine = std::sin(angle);
    for (int d = 13; d >= 0; --d) {
        const auto distance = static_cast<float>(d);
        over.fill(at.x - num::to_i32(distance * cosine) - 1, at.y - 10 - num::to_i32(distance * sine) - 1, 3, 3,
                  d >= 8 ? EMBER : d >= 3 ? FLAME : PALE);
    }
    over.fill(at.x - 2, at.y - 12, 5, 5, PALE);
}

// A sword; a value of 0 or more is how far it has swung.
void draw_blade(const Overlay& over, const VoxelCue& cue, ScreenPoint at) {
    const ScreenPoint pivot{at.x + 5, at.y - 7};
    const bool swings = cue.z >= 0;
    const float angle = swings ? 3.9F * cue.z - 2.8F : -1.1F;
    const float cosine = std::cos(angle);
    const float sine = std::sin(angle);
    const auto square = [&](float x, float y, int grow, uint32_t colour) {
        over.fill(pivot.x + num::to_i32(x) - grow, pivot.y + num::to_i32(y) - grow, 2 + 2 * grow, 2 + 2 * grow, colour);
    };
    for (int i = 1; i <= 20; ++i) square(static_cast<float>(i) * cosine, static_cast<float>(i) * sine, 1, FRAME);
    for (int i = 1; i <= 20; ++i) {
        square(static_cast<float>(i) * cosine, static_cast<float>(i) * sine, 0, i <= 5 ? FLAME : STEEL);
    }
    for (int j = -4; j <= 4; ++j) {
        const auto side = static_cast<float>(j);
        square(5 * cosine + side * sine, 5 * sine - side * cosine, 0, FLAME);
    }
    for (int k = 0; swings && k < 30; ++k) {
        const float trail = angle - 0.045F * static_cast<float>(k);
        square(22 * std::cos(trail), 22 * std::sin(trail), 0, k < 14 ? PALE : STEEL);
    }
}

void draw_hearth(const Overlay& over, const VoxelCue& cue, ScreenPoint at) {
    const int foot = at.y - 6;
    for (int c = -7; c <= 7; ++c) {
        const float flicker = 3 * std::sin(9 * over.game.clock + static_cast<float>(c));
        const int height = num::to_i32(flicker) + 17 - 2 * std::abs(c);
        over.fill(at.x + c, foot - height, 2, height, EMBER);
        over.fill(at.x + c, foot - 2 * height / 3, 2, 2 * height / 3, FLAME);
    }
    draw_bar(over, cue, {at.x - 17, at.y - 32}, 34, FLAME);
}

void draw_label(const Overlay& over, const std::string& label, int x, int y, uint32_t colour) {
    const int width = font::text_width(label);
    over.fill(x - width / 2 - 3, y - 2, width + 6, 12, FRAME);
    over.write(x - width / 2, y, label, colour);
}

void draw_mark(const Overlay& over, const VoxelCue& cue, ScreenPoint at) {
    draw_label(over, cue.label, at.x, at.y - 26, PALE);
}

// Stays on the screen; the start of a text wider than that does.
void draw_alert(const Overlay& over, const VoxelCue& cue, ScreenPoint at) {
    const int half = font::text_width(cue.label) / 2;
    draw_label(over, cue.label, num::clamp(at.x, half + 6, 354 - half), std::clamp(at.y - 28, 48, 246), FLAME);
}

void draw_banner(const Overlay& over, const VoxelCue& cue, ScreenPoint) {
    draw_label(over, cue.label, 180, 32, PALE);
}

constexpr struct {
    std::string_view kind;
    CueOverlay draw;
} CUES[] = {
    {"hp", draw_hp},         {"life", draw_life}, {"bolt", draw_bolt},   {"blade", draw_blade},
    {"hearth", draw_hearth}, {"mark", draw_mark}, {"alert", draw_alert}, {"banner", draw_banner},
};

void draw_cues(const Overlay& over) {
    for (const VoxelCue& cue : over.game.voxel_cues) {
        const auto* entry = std::ranges::find(CUES, cue.kind, [](const auto& row) { return row.kind; });
        if (entry != std::end(CUES)) entry->draw(over, cue, over.project(cue.x, cue.y));
    }
}

// The game's own shots look like those of a script.
void draw_shots(const Overlay& over) {
    for (const Bolt& bolt : over.game.projectiles) {
        const VoxelCue cue{"bolt", {}, bolt.at.x, bolt.at.y, bolt.at.x - bolt.velocity.x, bolt.at.y - bolt.velocity.y};
        draw_bolt(over, cue, over.project(cue.x, cue.y));
    }
}

void draw_end_banner(const Overlay& over) {
    const CartGame& game = over.game;
    if (game.phase != CartPhase::Won && game.phase != CartPhase::Lost) return;
    over.fill(38, 120, 280, 28, FRAME);
    const std::string result = game.status_line().footer;
    over.write(180 - font::text_width(result) / 2, 130, result, FLAME);
}

void draw_popups(const Overlay& over, const std::vector<Popup>& popups) {
    for (const Popup& popup : popups) {
        const ScreenPoint at = over.project(popup.at.x, popup.at.y);
        const int x = at.x - font::text_width(popup.text) / 2;
        over.write(x + 1, at.y - 36, popup.text, FRAME);
        over.write(x, at.y - 37, popup.text, popup.colour);
    }
}

void draw_particles(const Overlay& over) {
    for (const Particle& particle : over.game.particles) {
        const ScreenPoint at = over.project(particle.at.x, particle.at.y);
        const float rise = (particle.height - cart::ground_height(over.game, particle.at)) * 12;
        over.fill(at.x, at.y - num::to_i32(num::clamp(rise, -1e6F, 1e6F)), 2, 2, particle.colour);
    }
}

void draw_turn_hint(const Overlay& over) {
    if (over.game.record.loop) return;
    constexpr std::string_view VIEWS[] = {"VIEW 0°", "VIEW 90°", "VIEW 180°", "VIEW 270°"};
    const std::string_view text = over.world.turn_timer > 0 ? VIEWS[over.world.rotation & 3] : "L1/R1 TURN";
    const int x = 354 - font::text_width(text);
    constexpr int ROW = 256; // the line below is the shell's
    over.write(x + 1, ROW + 1, text, colour::pixel(12, 14, 18));
    over.write(x, ROW, text, colour::pixel(236, 228, 208));
}

} // namespace

void draw_frame(CartGame& game, RenderContext& context) {
    VoxelWorld& world = *game.voxel_world;
    if (!world.views.at(world.rotation).cache) stop_program("current view cache");
    turn_camera(world, context);
    const ScreenPoint scroll = scroll_of(game, world);
    draw_world(game, world, scroll, context.frame_colour);
    const Overlay over{game, world, scroll, context.frame_colour};
    draw_cues(over);
    draw_shots(over);
    draw_end_banner(over);
    draw_popups(over, game.popups);
    draw_popups(over, modes::door_words(game));
    draw_particles(over);
    draw_turn_hint(over);
}

} // namespace voxel_cart
