// How bodies walk, and which way the player wants to.
#include "engine/cart/stage/stage.h"

#include "engine/base/number.h"

#include <cmath>
#include <utility>

namespace cart {

Vec2 input_direction(const HeldButtons& held, float camera_cos, float camera_sin) {
    const float across = static_cast<float>(held.right - held.left);
    const float down = static_cast<float>(held.down - held.up);
    const float size = std::hypot(across, down);
    if (size == 0) return {0, 0};
    const float g = across / size;
    const float h = down / size;
    return {g * camera_cos + h * camera_sin, h * camera_cos - g * camera_sin};
}

void walk_step(WalkAnim& walk, float dt, float vx, float vz, float reference_speed) {
    const float speed = std::sqrt(vx * vx + vz * vz);
    const float stride = speed / std::fmax(reference_speed, 0.1F) * 1.1F;
    const float target = std::isnan(stride) ? 0 : num::clamp(stride, 0.0F, 1.0F);
    walk.blend += (target - walk.blend) * eased(12, dt);
    walk.phase = std::fmod(walk.phase + dt * speed * 2.35F, math::TURN);
    if (speed > 0.05F) walk.heading += wrap_angle(std::atan2(vz, vx) - walk.heading) * eased(16, dt);
}

void walk_step(Actor& actor, float dt, Vec2 velocity, float reference) {
    WalkAnim walk{actor.walk_phase, actor.walk_blend, actor.look_angle};
    walk_step(walk, dt, velocity.x, velocity.y, reference);
    actor.walk_phase = walk.phase;
    actor.walk_blend = walk.blend;
    actor.look_angle = walk.heading;
}

bool walk_as_led(Actor& actor, float dt, float reference) {
    const Vec2 way{std::exchange(actor.led.x, 0), std::exchange(actor.led.y, 0)};
    walk_step(actor, dt, way * (1 / std::fmax(dt, 0.0001F)), reference);
    return length(way) > 0;
}

} // namespace cart
