#include "engine/cart/stack/stack_cart.h"

#include "engine/base/number.h"
#include "engine/cart/cart_game.h"
#include "engine/cart/scales.h"
#include "engine/game/buttons.h"
#include "engine/render/colour.h"
#include "engine/render/math.h"
#include "engine/synth/synth.h"

#include <cmath>

namespace {

constexpr float DIAGONAL = math::PI / 4;
constexpr uint32_t BUILD_BUDGET = 24; // of a frame, in small sprites

// --- View ---

// One button goes back through the styles, the other forward; true when either was pressed.
bool choose_palette_style(StackCart& cart, const CartRecord& record, const Buttons& buttons, Button back,
                          Button forward) {
    if (!buttons.pressed(back) && !buttons.pressed(forward)) return false;
    const int steps = buttons.pressed(back) ? 2 : 1;
    cart.palette_style = static_cast<TimeOfDay>((static_cast<int>(cart.palette_style) + steps) % 3);
    cart.apply_palette_style(record);
    return true;
}

void continue_build(StackCart& cart, const CartRecord& record) {
    if (cart.is_building()) cart.run_build_steps(record, BUILD_BUDGET);
}

// --- Rewards ---

constexpr uint32_t PROGRESS_COLOUR = colour::pixel(255, 118, 72);

// Particles that fly up and apart in a ring.
struct Burst {
    uint32_t count = 0;
    float turn = 0; // of the ring, for each point of score
    float speed = 0;
    float rise = 0;
    float rise_step = 0; // more for every second and third particle
    StackParticle particle;
};

constexpr Burst ORBIT_BURST = {
    .count = 10, .turn = 0.27F, .speed = 48, .rise = 54, .rise_step = 16,
    .particle = {.height = 10, .life = 0.48F, .life_max = 0.48F, .size = 2, .gravity = 170, .outlined = true},
};
constexpr Burst FOLLOW_BURST = {
    .count = 8, .turn = 0.3F, .speed = 42, .rise = 48, .rise_step = 14,
    .particle = {.height = 6, .life = 0.45F, .life_max = 0.45F, .size = 2, .gravity = 160, .outlined = true},
};

void add_burst(StackCart& cart, const Burst& burst, Vec2 at, uint32_t score, uint32_t colour) {
    for (uint32_t i = 0; i < burst.count; ++i) {
        const float angle = burst.turn * static_cast<float>(score) +
                            math::TURN * static_cast<float>(i) / static_cast<float>(burst.count);
        StackParticle particle = burst.particle;
        particle.x = at.x;
        particle.z = at.y;
        particle.vx = burst.speed * std::cos(angle);
        particle.vz = burst.speed * std::sin(angle);
        particle.vy = burst.rise + burst.rise_step * static_cast<float>(i % 3);
        particle.colour = colour;
        cart.particles.push_back(particle);
    }
}

void add_reward_flash(StackCart& cart, Vec2 at, uint32_t score, uint32_t progress, uint32_t colour) {
    const bool progressed = progress > cart.seen_progress;
    cart.effects.push_back({.x = at.x,
                            .z = at.y,
                            .height = 8,
                            .vy = 14,
                            .life = 0.38F,
                            .life_max = 0.38F,
                            .size = progressed ? 6.2F : 5.2F,
                            .colour = colour,
                            .seed = 7 * progress ^ 13 * score,
                            .kind = static_cast<uint8_t>(progressed ? 4 : 5)});
}

bool has_new_best(const StackCart& cart, const CartGame& game) {
    return game.score > cart.seen_score || game.defeated > cart.seen_progress;
}

void remember_best(StackCart& cart, const CartGame& game) {
    cart.seen_score = game.score;
    cart.seen_progress = game.defeated;
}

// --- The player on the ground ---

void lean_into_turn(StackCart& cart, float heading, float speed, float dt) {
    const float turn = wrap_angle(heading - cart.last_heading);
    cart.last_heading = heading;
    const float wanted = num::clamp(turn / std::fmax(dt, 0.008F) * 0.22F, -0.48F, 0.48F);
    cart.lean += eased(12, dt) * (wanted - cart.lean);
    cart.roll_phase += dt * speed * 4.5F;
}

void raise_dust(StackCart& cart, Vec2 at, float heading, float dt) {
    cart.dust_timer -= dt;
    if (cart.dust_timer > 0) return;
    cart.dust_timer = cart.vehicle ? 0.09F : 0.24F;
    const Vec2 back = {-std::cos(heading), -std::sin(heading)};
    const auto cell = [](float position) { return static_cast<uint32_t>(num::to_i32(position)); };
    cart.effects.push_back({.x = at.x + 4 * back.x,
                            .z = at.y + 4 * back.y,
                            .height = 2,
                            .vx = 8 * back.x,
                            .vz = 8 * back.y,
                            .vy = 9,
                            .life = 0.3F,
                            .life_max = 0.3F,
                            .size = cart.vehicle ? 3.3F : 2.5F,
                            .colour = cart.vehicle ? colour::pixel(226, 224, 218) : colour::pixel(214, 202, 178),
                            .seed = 17 * cell(at.y) ^ 31 * cell(at.x),
                            .kind = static_cast<uint8_t>(cart.vehicle ? 1 : 0)});
}

} // namespace

void StackCart::update_orbit(const CartGame& game, Vec2 focus, const Buttons& buttons, Synth& synth, float dt) {
    continue_build(*this, game.record);
    if (buttons.pressed(&HeldButtons::l1) || buttons.pressed(&HeldButtons::r1)) {
        const float turn = buttons.pressed(&HeldButtons::l1) ? -DIAGONAL : DIAGONAL;
        target_yaw = positive_angle(target_yaw + turn);
        synth.sfx_ui_click(false);
    }
    if (choose_palette_style(*this, game.record, buttons, &HeldButtons::l2, &HeldButtons::r2)) synth.sfx_ui_click(true);

    focus = focus * cart::STACK_SCALE;
    camera.move_toward(focus, eased(7.5F, dt));
    camera.turn_toward(target_yaw, eased(7, dt));
    if (has_new_best(*this, game)) {
        const uint32_t colour = game.defeated > seen_progress ? PROGRESS_COLOUR : colour::pixel(255, 224, 96);
        add_burst(*this, ORBIT_BURST, focus, game.score, colour);
        remember_best(*this, game);
    }
    stack_engine::age_particles(particles, dt);
}

void StackCart::update_follow(const CartGame& game, const Buttons& buttons, Synth& synth, float dt) {
    continue_build(*this, game.record);
    if (choose_palette_style(*this, game.record, buttons, &HeldButtons::l1, &HeldButtons::r1)) {
        synth.sfx_ui_click(false);
    }
    if (buttons.pressed(&HeldButtons::y)) {
        fixed_view = fixed_view == 0 ? 1 : 0;
        synth.sfx_ui_click(true);
    }

    const Vec2 player = game.player.at * cart::STACK_SCALE;
    const float heading = game.player.walk.heading;
    const float speed = length(game.player.velocity);
    camera.move_toward(player, eased(8, dt));
    camera.turn_toward(fixed_view != 0 ? DIAGONAL : -math::PI / 2 - heading, eased(4.5F, dt));
    lean_into_turn(*this, heading, speed, dt);
    if (speed > 1.8F && vehicle) ground.stain(player.x, player.y, 205, 230);
    if (speed > 0.65F) raise_dust(*this, player, heading, dt);
    if (has_new_best(*this, game)) {
        const uint32_t colour = game.defeated > seen_progress ? PROGRESS_COLOUR : colour::pixel(98, 244, 255);
        add_reward_flash(*this, player, game.score, game.defeated, colour);
        add_burst(*this, FOLLOW_BURST, player, game.score, colour);
        remember_best(*this, game);
    }
    stack_engine::age_particles(particles, dt);
    stack_engine::age_effects(effects, dt);
}
