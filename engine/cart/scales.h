// How large the engines' worlds are beside the arena, in whose units a game reckons.
#pragma once

namespace cart {

inline constexpr float STACK_SCALE = 16; // units of a sprite-stack world to one of the arena's
inline constexpr float CORE_SCALE = 22;  // pixels of the lit 2-D engine's ground
inline constexpr int VOXEL_SCALE = 12;   // voxels

} // namespace cart
