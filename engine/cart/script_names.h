// The game's functions that a cart's script may call, by their place in this list. On a cart whose script draws the
// picture itself, the scene's verbs stand before them.
#pragma once

#include <string_view>

namespace cart {

inline constexpr std::string_view SCRIPT_FUNCTIONS[] = {
    "px", "py", "set_player", "btn", "btnp", "time", "each", "ex", "ey", "move_to",
    "alive", "remove", "spawn", "kind", "add_score", "score", "win", "lose", "hud", "popup",
    "sfx", "shake", "sparkle", "say", "map_w", "map_h", "walkable", "dist", "hurt", "vfx",
    "remember", "recall", "ui_rect", "ui_text", "ui_bar", "ui_panel", "tone", "sweep", "rotate", "spline",
    "spring", "steer", "overlap", "ik2", "grid_step",
};

} // namespace cart
