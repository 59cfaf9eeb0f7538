#include "engine/cart/play/play.h"

#include "engine/cart/modes/modes.h"
#include "engine/cart/roguelike/roguelike.h"
#include "engine/cart/roguelike/waves.h"

#include <cmath>

namespace cart {

namespace {

// The great tree of the sky orchard stops bolts in a place where nobody can stand.
bool hits_orchard_tree(const CartRecord& record, float x, float z) {
    return record.is_sky_orchard() && length(Vec2{x - 0.5F, z + 16.2F}) < 2.2F;
}

bool hits_player(const CartGame& game, const Bolt& bolt) {
    return game.jump_height < 0.7F && length(Vec2{bolt.x - game.player_x, bolt.z - game.player_z}) < 0.62F;
}

bool hits_actor(const CartGame& game, const Bolt& bolt, const Actor& actor) {
    const CartEntity& entity = game.record.entities[actor.entity];
    if (!actor.alive || actor.appear_timer > 0 || entity.role != EntityRole::foe) return false;
    const float radius = (actor.big ? 1.95F : 1.0F) * entity.size + 0.42F;
    return length(Vec2{bolt.x - actor.x, bolt.z - actor.z}) < radius;
}

void hit_actor(CartGame& game, const Bolt& bolt, uint32_t actor, Synth& synth) {
    if (game.record.wave_mode == WaveMode::none) {
        defeat_actor(game, actor, synth);
    } else if (game.record.wave_mode == WaveMode::arcade) {
        modes::damage_enemy(game, actor, synth);
    } else if (bolt.blast_radius > 0) {
        roguelike::blast_at(game, static_cast<int32_t>(bolt.damage), synth, bolt.x, bolt.z, bolt.blast_radius);
    } else {
        roguelike::hit_enemy(game, actor, static_cast<int32_t>(bolt.damage), bolt.chain, bolt.split, synth);
    }
}

// Flies on through as many foes as the bolt can pierce.
void pass_through_actors(CartGame& game, size_t index, Synth& synth) {
    const StageWatch stage{game};
    const size_t count = game.actors.size();
    for (uint32_t i = 0; i < count; ++i) {
        const Bolt bolt = game.projectiles[index]; // a hit can add bolts to the list
        if (!hits_actor(game, bolt, game.actors[i])) continue;
        hit_actor(game, bolt, i, synth);
        if (stage.restarted()) return;
        Bolt& flying = game.projectiles[index];
        if (flying.pierce == 0 || flying.blast_radius > 0) {
            flying.life = 0;
            return;
        }
        --flying.pierce;
        if (stage.over()) return;
    }
}

void step_bolt(CartGame& game, size_t index, Synth& synth, float dt) {
    Bolt& bolt = game.projectiles[index];
    bolt.x += bolt.vx * dt;
    bolt.z += bolt.vz * dt;
    bolt.life -= dt;

    const bool stopped = is_blocked(game.record, bolt.x, bolt.z, 0.1F) || !in_arena(game.record, bolt.x, bolt.z, 0) ||
                         hits_orchard_tree(game.record, bolt.x, bolt.z);
    if (stopped) {
        const Bolt last = bolt;
        bolt.life = 0;
        if (last.hostile || !(last.blast_radius > 0)) return;
        roguelike::blast_at(game, static_cast<int32_t>(last.damage), synth, last.x, last.z, last.blast_radius);
    } else if (!bolt.hostile) {
        pass_through_actors(game, index, synth);
    } else if (hits_player(game, bolt)) {
        bolt.life = 0;
        hurt_player(game, 1, synth, bolt.x, bolt.z);
    }
}

} // namespace

void update_projectiles(CartGame& game, Synth& synth, float dt) {
    const StageWatch stage{game};
    const size_t count = game.projectiles.size(); // shards born in this pass fly from the next one on
    for (size_t i = 0; i < count && !stage.over(); ++i) step_bolt(game, i, synth, dt);
    if (stage.restarted()) return;
    std::erase_if(game.projectiles, [](const Bolt& bolt) { return !(bolt.life > 0); });
}

} // namespace cart
