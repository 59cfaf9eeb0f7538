// The start of a stage. The same cart and stage always start from the same chances.
#include "engine/cart/play/play.h"

#include "engine/base/number.h"
#include "engine/cart/modes/modes.h"
#include "engine/cart/play/script_host.h"
#include "engine/cart/read/entities.h"
#include "engine/cart/read/load.h"
#include "engine/cart/roguelike/roguelike.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

namespace {

constexpr size_t ERROR_BANNER_CHARS = 60;

void clear_stage(CartGame& game) {
    static_cast<StageRun&>(game) = {};
    game.projectiles.clear();
    game.particles.clear();
    game.popups.clear();
    game.actors.clear();
    game.interior_state = {}; // or the goal would be that of the stage whose room was left
    game.rule_timers.assign(game.record.rules.size(), 0);
}

void seed_chances(CartGame& game) {
    const uint64_t length = game.record.id.size();
    const uint64_t seed = length * 7919 ^ uint64_t{game.stage} * 1009 ^ 0xC0FFEE11;
    game.rng = Random{seed == 0 ? 0x9E3779B97F4A7C15 : seed};
}

void clear_script_state(CartGame& game) {
    game.script.reset();
    game.custom_error.reset();
    game.ui_list.clear();
    game.ui_budget = 0;
    game.tone_count = 0;
    game.grid_searches = 0;
    game.voxel_cues.clear();
}

Result<std::unique_ptr<ScriptProgram>> run_script_start(CartGame& game) {
    auto program = std::make_unique<ScriptProgram>(TRY(cart::compile_cart_script(game.record)));
    program->random_state = ((uint64_t{game.stage} << 8) ^ game.record.id.size() ^ 0x5C217700) | 1;
    CartScriptHost host(game);
    TRY(script::run_main(*program, host));
    TRY(script::call_function(*program, "start", {}, host));
    if (game.record.custom && !(script::has_function(*program, "draw") && script::has_function(*program, "update"))) {
        return fail("Custom games require draw(t) and update(dt)");
    }
    return program;
}

// What a stage has to give; more than any goal asks for where things come back.
uint32_t points_in(const CartRecord& record) {
    constexpr uint32_t NO_END = UINT16_MAX;
    uint32_t points = 0;
    for (const CartEntity& entity : record.entities) {
        if (!cart::gives_points(record, entity)) continue;
        points += entity.points * (cart::keeps_coming(entity) ? NO_END : entity.count);
    }
    return points;
}

std::string goal_message(const CartGame& game) {
    const std::string goal = cart::goal_text(game.record);
    if (game.stages.size() < 2) return goal;
    return text::format("Stage {}/{} · {}", game.stage + 1, game.stages.size(), goal);
}

} // namespace

void CartGame::restart(bool keep_lives) {
    if (!keep_lives) write_records(); // of the game that was given up
    ++restarts;
    if (record.mode == CartMode::boat) modes::start_afloat(record);
    cart::place_player(*this);
    if (keep_lives && record.wave_mode == WaveMode::survivor) {
        roguelike::enter_stage(*this);
    } else {
        const bool keeps_hearts = keep_lives && stages[stage - 1].mode != CartMode::cricket; // there they are wickets
        lives = keeps_hearts ? std::min(record.player.lives, lives + 1) : record.player.lives;
    }
    clear_stage(*this);
    seed_chances(*this);
    cart::place_actors(*this);

    phase = !keep_lives && record.intro ? CartPhase::Intro : CartPhase::Play;
    message = goal_message(*this);
    cart::count_score_from_here(*this);

    cart::set_up_modes(*this, keep_lives);
    if (!record.scene_error.empty()) show_error("Scene", record.scene_error);
    start_script();
    if (record.custom) rebake = true;
}

void CartGame::start_script() {
    clear_script_state(*this);
    if (text::trim(record.script).empty()) return;
    Result<std::unique_ptr<ScriptProgram>> program = run_script_start(*this);
    if (program) {
        script = std::move(*program);
    } else {
        set_script_error(program.error());
    }
}

void CartGame::set_script_error(std::string_view error) {
    show_error("Script", error);
    custom_error = error;
    script.reset();
}

void CartGame::show_error(std::string_view of, std::string_view error) {
    message = text::first_chars(text::format("{} error {}", of, error), ERROR_BANNER_CHARS);
    print_error(error);
}

void CartGame::print_error(std::string_view error) {
    static thread_local std::string printed;
    std::string line = text::format("{}: {}\n", title_, error);
    if (printed == line) return;
    printed = std::move(line);
    std::fputs(printed.c_str(), stderr);
}

namespace cart {

void count_score_from_here(CartGame& game) {
    CartRecord& record = game.record;
    game.score_before = game.score;
    const bool counts = record.goal_kind == GoalKind::score && goal_ends_stage(record);
    const uint32_t asked = game.stages[game.stage].goal_target; // the record's may have been raised already
    if (!counts || game.score < std::max(asked, 1U)) return;
    const uint32_t points = points_in(record); // none: a script or a rule gives them
    const bool names_goal = game.message == goal_message(game); // a mode or a script may say something else by now
    record.goal_target = game.score + (points > 0 ? std::min(asked, points) : asked);
    if (names_goal) game.message = goal_message(game);
}

} // namespace cart
