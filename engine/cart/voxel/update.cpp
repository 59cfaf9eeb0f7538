// The voxel engine's share of a frame: turning the view, baking a little, following the player.
#include "engine/base/number.h"
#include "engine/cart/cart_game.h"
#include "engine/cart/voxel/voxel_cart.h"
#include "engine/game/buttons.h"
#include "engine/synth/synth.h"

#include <cmath>

namespace voxel_cart {

namespace {

constexpr float TURN_SECONDS = 0.25F;

// 1 is a quarter turn; both buttons at once turn as R1 does.
int turn_asked(const Buttons& buttons) {
    if (buttons.pressed(&HeldButtons::r1)) return 1;
    return buttons.pressed(&HeldButtons::l1) ? 3 : 0;
}

bool is_baked(const VoxelWorld& world, int rotation) {
    const bool half_done = !world.rotation_queue.empty() && world.rotation_queue.front() == rotation;
    return world.views.at(static_cast<size_t>(rotation)).cache && !half_done;
}

// To which the view turns.
uint8_t next_side(const VoxelWorld& world) {
    return static_cast<uint8_t>((world.rotation + world.turns_to_make) % 4);
}

// A part of them in every frame. A side that somebody waits for comes first and takes all the time that a frame has left.
void bake_sides(VoxelWorld& world) {
    const bool waits = !is_baked(world, next_side(world));
    if (waits) world.bake_next(next_side(world));
    world.bake_step(waits ? 3 : 2);
}

// The game goes on until the new side is baked.
void turn_when_baked(VoxelWorld& world) {
    if (world.turns_to_make == 0 || !is_baked(world, next_side(world))) return;
    world.rotation = next_side(world);
    world.turns_to_make = 0;
    world.turn_timer = TURN_SECONDS;
    world.forget_camera();
}

void follow(VoxelWorld& world, const CartGame& game, float dt) {
    const Vec2 player = picture_point(world, game.player.at);
    const float height = game.player.height + game.player.jump_height;
    const Vec2 target = scroll_on_ground(world, {player.x - 180, player.y - 12 * height - 177}, 43);
    if (std::isnan(world.camera_x)) {
        world.camera_x = target.x;
        world.camera_y = target.y;
        return;
    }
    const float part = eased(7, dt);
    world.camera_x += part * (target.x - world.camera_x);
    world.camera_y += part * (target.y - world.camera_y);
}

} // namespace

void update(VoxelWorld& world, const CartGame& game, const Buttons& buttons, Synth& synth, float dt) {
    if (const int quarters = turn_asked(buttons)) {
        world.turns_to_make = static_cast<uint8_t>((world.turns_to_make + quarters) % 4);
        synth.push_tone(ToneWave::Triangle, 440, 620, 0.08F, 0.12F);
    }
    bake_sides(world);
    turn_when_baked(world);
    num::count_down(world.turn_timer, dt);
    if (length(game.player.velocity) > 0.2F) world.walk_phase += 9 * dt;
    follow(world, game, dt);
}

} // namespace voxel_cart
