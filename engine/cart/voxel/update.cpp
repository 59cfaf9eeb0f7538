// The voxel engine's share of a frame: turning the view, baking a little, following the player.
#include "engine/base/number.h"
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

// The game goes on while a side is baked that nobody has seen yet, with as many steps as a frame has time for.
void turn_when_baked(VoxelWorld& world) {
    constexpr int STEPS = 2;
    if (world.turns_to_make == 0) return;
    const auto side = static_cast<uint8_t>((world.rotation + world.turns_to_make) % 4);
    if (!is_baked(world, side)) world.bake_next(side);
    for (int i = 0; i < STEPS && !is_baked(world, side); ++i) world.bake_step();
    if (!is_baked(world, side)) return;
    world.rotation = side;
    world.turns_to_make = 0;
    world.turn_timer = TURN_SECONDS;
    world.forget_camera();
}

void follow(VoxelWorld& world, float dt, float x, float y, float height) {
    const Vec2 player = picture_point(world, {x, y});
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

void update(VoxelWorld& world, bool moving, const Buttons& buttons, Synth& synth, float dt, float x, float y,
            float height) {
    if (const int quarters = turn_asked(buttons)) {
        world.turns_to_make = static_cast<uint8_t>((world.turns_to_make + quarters) % 4);
        synth.push_tone(ToneWave::Triangle, 440, 620, 0.08F, 0.12F);
    }
    turn_when_baked(world);
    num::count_down(world.turn_timer, dt);
    world.bake_step();
    if (moving) world.walk_phase += 9 * dt;
    follow(world, dt, x, y, height);
}

} // namespace voxel_cart
