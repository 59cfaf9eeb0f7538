// The start of a stage. The same cart and stage always start from the same chances.
#include "engine/cart/play/play.h"

#include "engine/base/number.h"
#include "engine/cart/play/script_host.h"
#include "engine/cart/read/load.h"
#include "engine/cart/roguelike/roguelike.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr size_t ERROR_BANNER_CHARS = 60;

void clear_stage(CartGame& game) {
    game.projectiles.clear();
    game.particles.clear();
    game.popups.clear();
    game.actors.clear();
    game.rule_timers.assign(game.record.rules.size(), 0);
    game.say_box.reset();
    game.stomp_chain = 0;
    game.combo = 0;
    game.combo_timer = 0;
    game.freeze_timer = 0;
    game.shake_timer = 0;
    game.shake_strength = 0;
    game.collected = 0;
    game.defeated = 0;
    game.clock = 0;
    game.play_time = 0;
    game.end_timer = 0;
    game.intro_line = 0;
    game.intro_timer = 0;
}

void seed_chances(CartGame& game) {
    const uint64_t length = game.record.id.size();
    const uint64_t seed = length * 7919 ^ uint64_t{game.stage} * 1009 ^ 0xC0FFEE11;
    game.rng = Random{seed == 0 ? 0x9E3779B97F4A7C15 : seed};
}

// A free spot at some distance from where the player starts; the middle when there is none.
Vec3 random_start(CartGame& game) {
    const CartRecord& record = game.record;
    const float half_w = record.arena.half_w;
    const float half_h = record.arena.half_h;
    for (int i = 0; i < 60; ++i) {
        const float x = (1 - half_w) + ((half_w - 1) - (1 - half_w)) * game.rng.unit();
        const float z = (1 - half_h) + ((half_h - 1) - (1 - half_h)) * game.rng.unit();
        if (cart::in_arena(record, x, z, 0.8F) && !cart::is_blocked(record, x, z, 0.6F) &&
            length(Vec2{x - record.player.x, z - record.player.y}) >= 3) {
            return {x, z, 0};
        }
    }
    return {};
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

// The name of the first entity of a role; empty when there is none.
std::string_view first_name(const CartRecord& record, EntityRole role) {
    const auto entity = std::ranges::find(record.entities, role, &CartEntity::role);
    return entity == record.entities.end() ? std::string_view() : std::string_view(entity->name);
}

} // namespace

void CartGame::restart(bool keep_lives) {
    ++restarts;
    cart::place_player(*this);
    if (keep_lives && record.wave_mode == WaveMode::survivor) {
        roguelike::enter_stage(*this);
    } else {
        lives = keep_lives ? std::min(record.player.lives, lives + 1) : record.player.lives;
    }
    clear_stage(*this);
    seed_chances(*this);
    cart::place_actors(*this);

    phase = !keep_lives && record.intro ? CartPhase::Intro : CartPhase::Play;
    const std::string goal = cart::goal_text(record);
    message = stages.size() > 1 ? text::format("Stage {}/{} · {}", stage + 1, stages.size(), goal) : goal;

    cart::set_up_modes(*this, keep_lives);
    cart::start_script(*this);
    if (record.custom) rebake = true;
}

void CartGame::set_script_error(std::string_view error) {
    message = text::first_chars(text::format("Script error {}", error), ERROR_BANNER_CHARS);
    custom_error = error;
    script.reset();
}

namespace cart {

std::string goal_text(const CartRecord& record) {
    switch (record.goal_kind) {
    case GoalKind::collect:
        return text::format("Collect {} {}", record.goal_target, first_name(record, EntityRole::pickup));
    case GoalKind::survive: return text::format("Survive for {} seconds", num::to_u32(record.time_limit));
    case GoalKind::reach: return text::format("Reach the {}", first_name(record, EntityRole::goal));
    case GoalKind::score: return text::format("Score {} points", record.goal_target);
    case GoalKind::defeat:
        return text::format("Defeat {} {}", record.goal_target, first_name(record, EntityRole::foe));
    case GoalKind::script: break;
    }
    return record.goal_text;
}

void place_player(CartGame& game) {
    const CartPlayer& player = game.record.player;
    game.player_x = player.x;
    game.player_z = player.y;
    game.player_y = ground_height(game, player.x, player.y);
    game.player_walk = {0, 0, -math::PI / 2};
    game.player_vx = 0;
    game.player_vz = 0;
    game.jump_height = 0;
    game.jump_speed = 0;
    game.action_buffer = 0;
    game.swing_timer = 0;
    game.hurt_timer = 0;
    game.dash_timer = 0;
    game.dash_cooldown = 0;
    game.attack_cooldown = 0;
}

void place_actors(CartGame& game) {
    for (uint32_t i = 0; i < game.record.entities.size(); ++i) {
        const CartEntity& entity = game.record.entities[i];
        for (uint32_t j = 0; j < entity.count; ++j) {
            const Vec3 spot = j < entity.positions.size() ? entity.positions[j] : random_start(game);
            const float height = std::fmax(ground_height(game, spot.x, spot.y), spot.z);
            game.actors.push_back(make_actor(game, i, spot.x, spot.y, height));
        }
    }
}

void start_script(CartGame& game) {
    clear_script_state(game);
    if (text::trim(game.record.script).empty()) return;
    Result<std::unique_ptr<ScriptProgram>> program = run_script_start(game);
    if (program) {
        game.script = std::move(*program);
    } else {
        game.set_script_error(program.error());
    }
}

Actor make_actor(CartGame& game, uint32_t entity, float x, float z, float height) {
    const float angle = 6.283F * game.rng.unit();
    const float kind_timer = 0.6F + 1.6F * game.rng.unit();
    const float wander_timer = 0.5F + 1.5F * game.rng.unit();
    return {
        .entity = entity,
        .alive = game.record.entities.at(entity).role != EntityRole::ball,
        .x = x,
        .z = z,
        .y = height,
        .home_x = x,
        .home_z = z,
        .target_x = x,
        .target_z = z,
        .dir_x = std::cos(angle),
        .dir_z = std::sin(angle),
        .phase_angle = angle,
        .facing = angle,
        .look_angle = angle,
        .kind_timer = kind_timer,
        .wander_timer = wander_timer,
    };
}

} // namespace cart
