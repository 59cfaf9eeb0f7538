#include "engine/cart/play/play.h"

#include "engine/cart/modes/modes.h"
#include "engine/cart/roguelike/roguelike.h"
#include "engine/cart/roguelike/waves.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace cart {

namespace {

// The great tree of the sky orchard stops bolts in a place where nobody can stand.
bool hits_orchard_tree(const CartRecord& record, Vec2 at) {
    return record.is_sky_orchard() && length(Vec2{at.x - 0.5F, at.y + 16.2F}) < 2.2F;
}

bool hits_player(const CartGame& game, const Bolt& bolt) {
    return game.player.jump_height < 0.7F && length(bolt.at - game.player.at) < 0.62F;
}

bool hits_actor(const CartGame& game, const Bolt& bolt, const Actor& actor) {
    const CartEntity& entity = game.record.entities[actor.entity];
    if (!actor.alive || actor.appear_timer > 0 || entity.role != EntityRole::foe) return false;
    return length(bolt.at - actor.at) < body_radius(game, actor) + 0.42F;
}

StageState hit_actor(CartGame& game, const Bolt& bolt, uint32_t actor, Synth& synth) {
    const auto damage = static_cast<int32_t>(bolt.damage);
    if (game.record.wave_mode == WaveMode::none) return defeat_actor(game, actor, synth);
    if (game.record.wave_mode == WaveMode::arcade) return modes::damage_enemy(game, actor, synth);
    if (bolt.blast_radius > 0) return roguelike::blast_at(game, damage, synth, bolt.at, bolt.blast_radius);
    return roguelike::hit_enemy(game, actor, damage, bolt.chain, bolt.split, synth);
}

// Flies on through as many foes as the bolt can pierce, and hits each of them once.
StageState pass_through_actors(CartGame& game, size_t index, Synth& synth) {
    const size_t count = game.actors.size();
    for (uint32_t i = 0; i < count; ++i) {
        const std::vector<uint32_t>& struck = game.projectiles[index].struck;
        if (!hits_actor(game, game.projectiles[index], game.actors[i])) continue;
        if (std::ranges::find(struck, i) != struck.end()) continue;
        const Bolt bolt = game.projectiles[index]; // a hit can add bolts to the list
        const StageState state = hit_actor(game, bolt, i, synth);
        if (state == StageState::Replaced) return state;
        Bolt& flying = game.projectiles[index];
        if (flying.pierce == 0 || flying.blast_radius > 0) {
            flying.life = 0;
            return state;
        }
        --flying.pierce;
        flying.struck.push_back(i);
        if (state != StageState::GoesOn) return state;
    }
    return StageState::GoesOn;
}

StageState step_bolt(CartGame& game, size_t index, Synth& synth, float dt) {
    if (!game.projectiles[index].hostile && !std::exchange(game.projectiles[index].launched, true)) {
        // A foe that touches the shooter stands behind the place that the bolt reaches in its first frame.
        const StageState state = pass_through_actors(game, index, synth);
        if (state != StageState::GoesOn || !(game.projectiles[index].life > 0)) return state;
    }
    Bolt& bolt = game.projectiles[index];
    bolt.at = bolt.at + bolt.velocity * dt;
    bolt.life -= dt;

    const bool stopped = is_blocked(game.record, bolt.at, 0.1F) || !in_arena(game.record, bolt.at, 0) ||
                         hits_orchard_tree(game.record, bolt.at);
    if (stopped) {
        const Bolt last = bolt;
        bolt.life = 0;
        if (last.hostile || !(last.blast_radius > 0)) return StageState::GoesOn;
        return roguelike::blast_at(game, static_cast<int32_t>(last.damage), synth, last.at, last.blast_radius);
    }
    if (!bolt.hostile) return pass_through_actors(game, index, synth);
    if (!hits_player(game, bolt)) return StageState::GoesOn;
    bolt.life = 0;
    return hurt_player(game, 1, synth, bolt.at);
}

} // namespace

StageState update_projectiles(CartGame& game, Synth& synth, float dt) {
    StageState state = StageState::GoesOn;
    const size_t count = game.projectiles.size(); // shards born in this pass fly from the next one on
    for (size_t i = 0; i < count && state == StageState::GoesOn; ++i) state = step_bolt(game, i, synth, dt);
    if (state != StageState::Replaced) {
        std::erase_if(game.projectiles, [](const Bolt& bolt) { return !(bolt.life > 0); });
    }
    return state;
}

} // namespace cart
