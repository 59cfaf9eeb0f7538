// How the foes of the sky orchard find their way to the player.
#pragma once

#include "engine/base/vec.h"

struct OrchardNav;

namespace cart {

struct Steering {
    Vec2 direction;
    bool direct = false; // straight at the player, nothing in between
};

Steering nav_direction(Vec2 actor, Vec2 player, float radius, const OrchardNav* nav);
// Whether a body can take this one step, of foes and everyone else.
bool nav_step_ok(Vec2 from, Vec2 to, float radius);

} // namespace cart
