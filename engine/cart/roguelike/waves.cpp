// The waves of foes that pour into an arena, and what strikes them by itself.
#include "engine/cart/roguelike/waves.h"

#include "engine/cart/roguelike/bosses.h"
#include "engine/cart/roguelike/fight.h"
#include "engine/cart/roguelike/roguelike.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

namespace modes {

namespace {

constexpr float TURN = 6.28318F; // not math::TURN: the blades would stand a trace aside
constexpr size_t BLADE_LIMIT = 9;
constexpr uint32_t CHOICES = 3;
constexpr uint32_t CLEAR_COLOUR = colour::pixel(136, 242, 168);

// --- Orbiting blades ---

StageState strike_with_blade(CartGame& game, uint32_t foe, bool storm, Synth& synth) {
    if (!in_run(game)) return damage_enemy(game, foe, synth);
    return roguelike::hit_enemy(game, foe, storm ? 2 : 1, storm ? 1 : 0, false, synth);
}

StageState update_blades(CartGame& game, Synth& synth, float dt) {
    const RogueRun& run = game.survivor_run;
    const size_t count = std::min<size_t>(in_run(game) ? run.card_stacks[SHIELD] : game.wave_state.orbit_blades,
                                          BLADE_LIMIT);
    if (count == 0) return StageState::GoesOn;
    const bool storm = in_run(game) && has_synergy(run, Synergy::StormBlades);
    const float radius = storm ? 2.65F : 2.15F;
    const float speed = (storm ? 7.4F : 4.6F) * (in_run(game) ? level_factor(run, SHIELD) : 1.0F);
    float& angle = game.wave_state.orbit_angle;
    angle = std::fmod(angle + dt * speed, TURN);

    std::array<Vec2, BLADE_LIMIT> blades;
    for (size_t i = 0; i < count; ++i) {
        const float at = angle + static_cast<float>(i) * TURN / static_cast<float>(count);
        blades[i] = game.player.at + Vec2{std::cos(at), std::sin(at)} * radius;
    }
    return roguelike::strike_foes(game, {}, ANYWHERE, [&](uint32_t index) {
        const Actor& foe = game.actors[index];
        if (foe.telegraph_timer > 0) return StageState::GoesOn; // struck a moment ago
        const float reach = 0.68F + cart::body_radius(game, foe);
        const bool struck = std::any_of(blades.begin(), blades.begin() + count, [&](Vec2 blade) {
            return length(blade - foe.at) < reach;
        });
        return struck ? strike_with_blade(game, index, storm, synth) : StageState::GoesOn;
    });
}

// --- Attacks without a button ---

float attack_range(const CartGame& game) {
    const RogueRun& run = game.survivor_run;
    if (!in_run(game) || hero_row(run.hero).ability != HeroAbility::Charge) return 13;
    return 3.75F + static_cast<float>(run.card_stacks[REACH]) * 0.85F * level_factor(run, REACH);
}

std::optional<Vec2> way_to_nearest_foe(const CartGame& game, float range) {
    std::optional<Vec2> nearest;
    for (const Actor& actor : game.actors) {
        if (!roguelike::is_live_foe(game, actor)) continue;
        const Vec2 way = actor.at - game.player.at;
        if (!(length(way) < range)) continue;
        range = length(way);
        nearest = way;
    }
    return nearest;
}

StageState attack_nearest(CartGame& game, Synth& synth, float) {
    if (!game.record.auto_fire || game.player.attack_cooldown > 0) return StageState::GoesOn;
    const std::optional<Vec2> way = way_to_nearest_foe(game, attack_range(game));
    if (!way) return StageState::GoesOn;
    const float angle = std::atan2(way->y, way->x);
    if (in_run(game)) return roguelike::hero_attack(game, synth, angle);
    fire_survivor_volley(game, synth, angle);
    return StageState::GoesOn;
}

// --- From wave to wave ---

void reward_wave(CartGame& game, Synth& synth) {
    const uint64_t bonus = uint64_t{game.wave_state.wave_points} * game.wave * 120 / 100;
    cart::add_points(game, bonus);
    cart::record_high_score(game);
    game.wave_state.banner_time = 1.2F;
    cart::push_popup(game, text::format("WAVE {} CLEAR! +{}", game.wave, bonus), CLEAR_COLOUR, game.player.at,
                     game.player.height + 2.4F);
    const std::string act = in_run(game) ? roguelike::act_title(game) + " · " : ""; // only a run has acts
    game.message = text::format("{}Wave {} Cleared", act, game.wave);
    synth.sfx_jingle(true);
}

void offer_upgrades(CartGame& game) {
    WaveState& waves = game.wave_state;
    waves.upgrade_choices.clear();
    waves.upgrade_cursor = 0;
    for (uint32_t i = 0; i < CHOICES; ++i) {
        waves.upgrade_choices.push_back(UPGRADES[(2 * game.wave + i) % UPGRADES.size()]);
    }
    waves.chooser_time = 0;
    game.phase = CartPhase::Draft;
    game.message = "D-Pad Left/Right pick · A confirm upgrade";
}

StageState update_clear(CartGame& game, Synth& synth, float dt) {
    if (count_foes(game) > 0) return StageState::GoesOn;
    float& timer = game.wave_state.clear_timer;
    const bool just_cleared = timer == 0;
    timer += dt;
    if (just_cleared && timer > 0) reward_wave(game, synth);
    if (!(timer >= 1)) return StageState::GoesOn;
    game.write_records(); // with the coins that the last foes left
    if (in_run(game) && game.wave >= LAST_WAVE) return roguelike::begin_next_wave(game, synth);
    if (in_run(game)) {
        roguelike::offer_cards(game);
    } else {
        offer_upgrades(game);
    }
    return StageState::Over;
}

StageState update_progress(CartGame& game, Synth& synth, float dt) {
    if (game.interior_state.inside_room) return StageState::GoesOn; // the wave waits outside
    if (game.wave_state.spawns_left == 0) return update_clear(game, synth, dt);
    update_spawns(game, synth, dt);
    return StageState::GoesOn;
}

} // namespace

StageState update_wave_mode(CartGame& game, Synth& synth, float dt) {
    StageState state = cart::StageWatch{game}.state();
    if (game.record.wave_mode == WaveMode::none || state != StageState::GoesOn) return state;
    num::count_down(game.wave_state.banner_time, dt);

    if (in_run(game)) state = update_run_field(game, synth, dt);
    for (const auto step : {update_blades, attack_nearest, update_progress}) {
        if (state == StageState::GoesOn) state = step(game, synth, dt);
    }
    return state;
}

} // namespace modes
