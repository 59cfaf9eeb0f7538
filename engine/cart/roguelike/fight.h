// What the fights of the wave modes share.
#pragma once

#include "engine/base/vec.h"
#include "engine/cart/roguelike/tables.h"
#include "engine/cart/stage/stage.h"

#include <cmath>
#include <tuple>

namespace roguelike {

inline bool is_live_foe(const CartGame& game, const Actor& actor) {
    return actor.alive && !(actor.appear_timer > 0) && game.record.entities[actor.entity].role == EntityRole::foe;
}

// Calls `strike` with the index of each live foe within the radius, until one of the strikes ends the stage.
template <class Strike> StageState strike_foes(const CartGame& game, Vec2 centre, float radius, Strike strike) {
    const size_t count = game.actors.size();
    for (uint32_t i = 0; i < count; ++i) {
        const Actor& actor = game.actors[i];
        if (!is_live_foe(game, actor) || !(length(actor.at - centre) <= radius)) continue;
        if (const StageState state = strike(i); state != StageState::GoesOn) return state;
    }
    return StageState::GoesOn;
}

// The same for what cannot end the stage.
template <class Visit> void visit_foes(const CartGame& game, Vec2 centre, float radius, Visit visit) {
    std::ignore = strike_foes(game, centre, radius, [&](uint32_t foe) {
        visit(foe);
        return StageState::GoesOn;
    });
}

// As far as the ground lets it; from closer than `nearest` the push is weaker (hits.cpp).
void push_from_player(CartGame& game, uint32_t actor, float distance, float nearest = 0.01F);

inline void add_ring(CartGame& game, Vec2 centre, float radius, float seconds, RGB colour) {
    game.survivor_run.rings.push_back({centre.x, centre.y, radius, seconds, seconds, colour});
}

// Sends a bolt off in a direction, from a little ahead of where it is shot.
inline void launch(CartGame& game, Vec2 from, float angle, float ahead, float speed, Bolt bolt) {
    const Vec2 way{std::cos(angle), std::sin(angle)};
    bolt.at.x = from.x + ahead * way.x;
    bolt.at.y = from.y + ahead * way.y;
    bolt.velocity.x = speed * way.x;
    bolt.velocity.y = speed * way.y;
    game.projectiles.push_back(bolt);
}

} // namespace roguelike
