// The steps of a frame of the plain isometric engine, after the world's set pieces and actors.
#pragma once

#include "engine/cart/view/view.h"

namespace cart_render {

// Blades that circle the player, and what flies (bolts.cpp).
void draw_orbs(const CartGame& game, RenderContext& context);
void draw_bolts(const CartGame& game, RenderContext& context);

// Where the arrow points that shows at the start who the player is (player.cpp).
std::optional<Projected> player_arrow(const CartGame& game, const RenderContext& context);

// Flags, wheels, smoke and other props that never stand still (moving_props.cpp).
void draw_moving_props(const CartGame& game, RenderContext& context);

// What is drawn flat over the finished picture: marks over the player and the actors, particles; then words, and the
// player's arrow where there is none (overlays.cpp).
void draw_overlays(const CartGame& game, RenderContext& context);
void draw_words(const CartGame& game, RenderContext& context);

// Nobody walks about then: a looping scene, a battle, the camp of a survivor run.
inline bool has_player(const CartGame& game) {
    const bool in_camp = game.record.wave_mode == WaveMode::survivor && game.phase == CartPhase::Camp;
    return !game.record.loop && !game.tactics && !in_camp;
}

} // namespace cart_render
