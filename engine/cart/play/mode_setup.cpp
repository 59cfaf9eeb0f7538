// The state that each mode begins a stage with.
#include "engine/cart/play/play.h"

#include "engine/base/number.h"
#include "engine/cart/modes/modes.h"
#include "engine/cart/roguelike/roguelike.h"
#include "engine/cart/roguelike/waves.h"
#include "engine/cart/stage/stage.h"
#include "engine/cart/tactics/tactics.h"
#include "engine/save/files.h"
#include "engine/save/scores.h"

#include <algorithm>
#include <cmath>

namespace cart {

namespace {

// --- Waves and the survivor run ---

void set_up_waves(CartGame& game) {
    game.wave = 1;
    game.wave_state = WaveState{
        .spawns_left = game.record.wave_size,
        .spawn_timer = 0.55F,
        .wave_points = 100,
        .boss_timer = 2.2F,
        .upgrade_choices = {},
    };
    modes::dismiss_foes(game);
    game.message = game.record.wave_mode == WaveMode::survivor
                       ? text::format("{} · Wave 1", roguelike::act_title(game))
                       : text::format("WAVE 1 ({} monsters)", game.record.wave_size);
}

void start_survivor_run(CartGame& game) {
    RogueRun run;
    // What could not be written stands only in memory, and what cannot be read now may be read again later.
    run.meta = game.survivor_run.meta;
    run.unsaved = game.survivor_run.unsaved;
    if (!run.unsaved) {
        if (const auto meta = save::read_rogue_progress(save::save_dir(), game.id())) run.meta = *meta;
    }
    run.hero = run.meta.heroes >> run.meta.selected_hero & 1 ? run.meta.selected_hero : 0;
    run.camp_cursor = run.hero;
    run.ability_dir = {1, 0};
    run.drop_timer = 11;
    run.elites_left = 1;
    game.survivor_run = std::move(run);
    game.wave_state.boss_timer = 2;
    roguelike::apply_hero(game);
    game.phase = CartPhase::Camp;
    game.message = "CAMPFIRE · Choose Hero · X Armory";
}

// --- Deliveries ---

void set_up_courier(CartGame& game) {
    CourierState state;
    state.boat.x = state.depot.x = game.record.player.x;
    state.boat.y = state.depot.y = game.record.player.y;
    game.courier_state = state;
    modes::let_recipients_wait_ashore(game);
    modes::pick_next_delivery(game);
}

} // namespace

void set_up_modes(CartGame& game, bool keep_lives) {
    tactics::set_up(game);
    game.wave = 1;
    game.wave_state = {}; // upgrades of an earlier stage
    if (game.record.wave_mode != WaveMode::none) set_up_waves(game);
    if (game.record.wave_mode != WaveMode::survivor) {
        game.survivor_run.buff = Buff::None; // nothing would end it here
    } else if (!keep_lives || game.stages[game.stage - 1].wave_mode != WaveMode::survivor) {
        start_survivor_run(game);
    }

    modes::set_up_rooms(game);
    switch (game.record.mode) {
    case CartMode::plain: break;
    case CartMode::boat: set_up_courier(game); break;
    case CartMode::heist: // one without a gate ends by its goal, which the message tells already
        if (!goal_ends_stage(game.record)) game.message = "Loot & doors · B snuff lantern · Gate banks score";
        break;
    case CartMode::cricket: modes::set_up_cricket(game); break;
    }
}

} // namespace cart

void CartGame::place_unit(uint32_t actor) { tactics::place_unit(*this, actor); }
