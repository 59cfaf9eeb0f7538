/*
 * Turns buttons and the player's motion into the style, walk and camera of a CoreCart. A change of
 * style swaps in a palette made during the bake, repaints the front leaves and resets the scroll
 * state of the light. The camera either eases after the player or is set directly.
 */
#include "engine/cart/cart_game.h"
#include "engine/cart/core/backdrop.h"
#include "engine/cart/core/looks.h"
#include "engine/game/buttons.h"
#include "engine/synth/synth.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float SCREEN = FRAME_WIDTH;

void light_anew(PixelCore& core) {
    core.sun_shadow_scroll.reset();
    core.bounce_scroll.reset();
}

void set_style(CoreCart& cart, const CartRecord& record, TimeOfDay style) {
    cart.style = style;
    PixelCore& core = cart.core;
    // The palettes are stored by the value of the style, so this is a copy and not a slow build.
    core.palette = cart.palettes[static_cast<size_t>(style)];
    // The leaves in front: each style has its own.
    if (!core.layers.empty()) core.layers.back() = core_cart::paint_canopy_layer({record, style, cart.world_width});
    core_cart::apply_style(core, style, cart.world_width, !cart.water_spans.empty());
    light_anew(core);
}

void change_style(CoreCart& cart, const CartRecord& record, Synth& synth, int steps) {
    // There are three styles, so two steps forward are one step back, and the remainder never sees
    // a negative number.
    set_style(cart, record, static_cast<TimeOfDay>((static_cast<int>(cart.style) + steps) % 3));
    synth.push_tone(ToneWave::Triangle, 520, 660, 0.06F, 0.14F);
}

} // namespace

void CoreCart::show_beginning(const CartRecord& record) {
    // Skips repainting the leaves when the style is already right; the light is reset either way.
    if (style != record.time_of_day) set_style(*this, record, record.time_of_day);
    light_anew(core);
    camera_x = walk_phase = 0;
    facing = 1;
    moving = false;
}

void CoreCart::update_controls(const CartGame& game, const Buttons& buttons, Synth& synth, float dt) {
    if (buttons.pressed(&HeldButtons::r1)) {
        change_style(*this, game.record, synth, 1);
    } else if (buttons.pressed(&HeldButtons::l1)) {
        change_style(*this, game.record, synth, 2);
    }

    const float vx = game.player.velocity.x;
    const float speed = std::fabs(vx);
    moving = speed > 0.15F;
    if (moving) {
        // Steps quicken with speed within limits: 3 gives 7.2 per second, and slow walking still
        // gets 4.
        walk_phase += dt * num::clamp(2.4F * speed, 4.0F, 14.0F);
        // Set only while moving, so a player who stops keeps looking the same way.
        facing = vx > 0 ? 1 : -1;
    }

    const float last = std::max(static_cast<float>(world_width) - SCREEN, 0.0F);
    const auto player = static_cast<float>(core_cart::world_column(game.record, world_width, game.player.at.x));
    const float target = num::clamp(player - SCREEN / 2, 0.0F, last);
    camera_x += eased(6.5F, dt) * (target - camera_x);
}

void CoreCart::look_at(float part) {
    const float range = static_cast<float>(world_width) - SCREEN;
    // A world that is hardly wider than the screen has nothing to scroll.
    camera_x = range < 2 ? 0 : part * range;
}
