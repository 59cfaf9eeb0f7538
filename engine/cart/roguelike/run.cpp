// From wave to wave and act to act, and what is kept when the run is over.
#include "engine/cart/roguelike/bosses.h"
#include "engine/cart/roguelike/roguelike.h"
#include "engine/cart/roguelike/tables.h"

#include "engine/cart/modes/modes.h"
#include "engine/cart/roguelike/waves.h"
#include "engine/cart/stage/stage.h"
#include "engine/save/files.h"
#include "engine/save/scores.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdio>

namespace roguelike {

namespace {

constexpr int FLAMES_NEEDED = 3;
constexpr uint32_t FLAME_COLOUR = colour::pixel(118, 238, 255);

void heal(CartGame& game, uint32_t hearts) {
    game.lives = std::min(game.lives + hearts, hero_row(game.survivor_run.hero).max_hearts + 2);
}

bool is_last_act(const CartGame& game) { return game.stage + 1 >= game.stages.size(); }

// --- Endings ---

StageState end_truly(CartGame& game, Synth& synth) {
    game.survivor_run.true_ending_reached = true;
    game.survivor_run.meta.true_ending = true;
    save_meta_progress(game);
    return cart::advance_stage(game, synth);
}

// On the stage of the last act.
void open_final_seal(CartGame& game, Synth& synth) {
    game.phase = CartPhase::Play;
    game.wave = FINAL_SEAL;
    game.wave_state.enemy_speed_scale = 1.9F;
    game.wave_state.clear_timer = 0;
    game.wave_state.spawn_timer = 0.5F;
    game.wave_state.spawns_left = 14;
    game.survivor_run.elites_left = 3;
    game.survivor_run.drop_timer = 9;
    heal(game, 2);
    cart::push_popup(game, "3 FLAMES LIT! ECLIPSE HEART!", FLAME_COLOUR, game.player.at, game.player.height + 2.8F);
    game.message = "FINAL SEAL · THE ECLIPSE HEART!";
    synth.sfx_jingle(true);
}

StageState conquer_last_act(CartGame& game, Synth& synth) {
    RogueRun& run = game.survivor_run;
    const auto flame = static_cast<uint8_t>(1U << run.hero % 8);
    run.new_flame = (run.meta.flames & flame) == 0;
    run.meta.flames |= flame;
    save_meta_progress(game);
    if (std::popcount(run.meta.flames & 0xFU) < FLAMES_NEEDED) return cart::advance_stage(game, synth);
    open_final_seal(game, synth);
    return StageState::GoesOn;
}

// --- The next act ---

// The run goes on, but the stage is a new one, and so are all its lists.
void enter_act(CartGame& game, uint32_t act) {
    ++game.restarts;
    game.stage = act;
    game.record = game.stages[act];
    game.rebake = true;
    game.rule_timers.assign(game.record.rules.size(), 0);
    game.play_time = 0;

    enter_stage(game);
    cart::place_player(game);

    game.actors.clear();
    game.projectiles.clear();
    cart::place_actors(game);
    modes::dismiss_foes(game);
    modes::set_up_rooms(game);
    game.intro_line = 0;
    game.intro_timer = 0;
    if (game.record.intro) game.phase = CartPhase::Intro;
}

void set_up_wave(CartGame& game) {
    const uint32_t size = game.record.wave_size;
    const uint32_t wave = game.wave;
    WaveState& waves = game.wave_state;
    waves.spawns_left = boss_of(wave) != nullptr ? std::min(wave + size, 24U) : std::min(size + 3 * wave, 44U);
    waves.spawn_timer = 0.55F;
    waves.clear_timer = 0;
    waves.enemy_speed_scale = std::fmin(1 + 0.052F * static_cast<float>(wave - 1), 1.95F);
    game.survivor_run.drop_timer = 10;
    game.survivor_run.elites_left = wave < 5 ? 1 : wave < 13 ? 2 : 3;
}

std::string wave_banner(const CartGame& game) {
    const RogueBoss* boss = boss_of(game.wave);
    return boss != nullptr ? text::format("BOSS WAVE {} · {}", game.wave, boss->name)
                           : text::format("{} · Wave {}", act_title(game), game.wave);
}

} // namespace

StageState begin_next_wave(CartGame& game, Synth& synth) {
    game.wave_state.boss_spawned = false;
    game.wave_state.boss_enraged = false;
    game.wave_state.boss_timer = 2;
    if (game.wave > LAST_WAVE) return end_truly(game, synth);
    if (game.wave == LAST_WAVE && is_last_act(game)) return conquer_last_act(game, synth);

    const bool act_over = game.wave % ACT_WAVES == 0 && !is_last_act(game);
    // A stage without a run starts like any other.
    if (act_over && game.stages[game.stage + 1].wave_mode != WaveMode::survivor) {
        return cart::advance_stage(game, synth);
    }
    ++game.wave;
    game.phase = CartPhase::Play;
    if (act_over) enter_act(game, game.stage + 1);
    set_up_wave(game);
    game.message = wave_banner(game);
    synth.sfx_ui_click(true);
    if (!act_over) return StageState::GoesOn;
    game.start_script(); // last, for it may change all of this
    return StageState::Replaced;
}

void enter_stage(CartGame& game) {
    const uint32_t lives = game.lives;
    apply_hero(game);
    game.lives = lives;
    heal(game, 1);

    RogueRun& run = game.survivor_run;
    run.pickups.clear();
    run.rings.clear();
    run.arcs.clear();
    run.sweeps.clear();
    run.kegs.clear();
    run.crate_kind = Buff::None;
}

uint32_t act_of(const CartGame& game) {
    uint32_t act = 0;
    while (act < game.stage && game.stages[game.stage - act - 1].wave_mode == WaveMode::survivor) ++act;
    return act;
}

std::string act_title(const CartGame& game) {
    const CartRecord& record = cart::goal_record(game); // not that of a room
    const auto names = [&](std::string_view word) { return record.title.find(word) != std::string::npos; };
    const uint32_t act = act_of(game);
    if (act >= 2 || names("Aegean") || names("Acropolis")) return "ACT III · ACROPOLIS";
    if (act == 1 || names("Lotus") || names("Sanctuary")) return "ACT II · LOTUS TEMPLE";
    return record.is_sky_orchard() ? "ACT I · SKY ORCHARD" : "ACT I · SUN CITADEL";
}

void save_meta_progress(CartGame& game) {
    if (!game.keeps_records) return;
    RogueRun& run = game.survivor_run;
    const Result<> written = save::write_rogue_progress(save::save_dir(), game.id(), run.meta);
    run.unsaved = !written;
    if (!written) std::fprintf(stderr, "[save] rogue progress: %s\n", written.error().c_str());
}

} // namespace roguelike
