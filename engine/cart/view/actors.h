// One actor in one frame: everything that its picture is drawn from.
#pragma once

#include "engine/cart/view/view.h"

#include <cstdint>

struct ActorView {
    const CartGame& game;
    RenderContext& context;
    const Actor& actor;
    const CartEntity& entity;
    uint32_t index; // in the game's list
    float time;
    uint32_t colour; // 24 bits
    float scale;
    float bob; // -1 to 1
    float x = 0; // where it is drawn; one that arrives is on its way
    float y = 0;
    float base = 0; // height of its foot
};

namespace cart_render {

// --- Around it (actor_markers.cpp) ---

// Stands in for an actor that is still to come.
void draw_arrival_portal(const ActorView& view);
// Moves a wave foe along its way to where it lands, which a ring announces.
void approach_landing(ActorView& view);
void draw_actor_markers(const ActorView& view);

// --- Its body (actor_figures.cpp, actor_items.cpp) ---

void draw_actor_figure(const ActorView& view);
void draw_actor_item(const ActorView& view);

float item_size(const ActorView& view);

} // namespace cart_render
