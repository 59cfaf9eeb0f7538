#include "engine/cart/stage/stage.h"

#include <algorithm>
#include <cmath>

namespace cart {

namespace {

constexpr size_t POPUP_LIMIT = 16;
constexpr size_t PARTICLE_LIMIT = 121;

constexpr uint32_t HURT_COLOUR = colour::pixel(244, 86, 76);
constexpr uint32_t STAGE_COLOUR = colour::pixel(136, 238, 164);

void knock_back(CartGame& game, Vec2 source) {
    const Vec2 away = game.player.at - source;
    const Vec2 push = away * (1 / std::fmax(length(away), 0.01F)) * 1.2F;
    const Moved moved = move_with_collision(game, game.player.at, push, 0.5F);
    game.player.at = moved.at;
}

void lose_game(CartGame& game, Synth& synth) {
    end_game(game, CartPhase::Lost);
    synth.push_tone(ToneWave::Triangle, 392, 196, 0.6F, 0.12F);
    synth.push_tone_at(ToneWave::Triangle, 262, 131, 0.7F, 0.12F, 0.3F);
}

void enter_next_stage(CartGame& game, Synth& synth) {
    ++game.stage;
    game.record = game.stages[game.stage];
    game.rebake = true;
    game.restart(true);
    synth.push_tone(ToneWave::Square, 523, 523, 0.14F, 0.1F);
    synth.push_tone_at(ToneWave::Square, 659, 659, 0.14F, 0.1F, 0.09F);
    synth.push_tone_at(ToneWave::Square, 784, 784, 0.14F, 0.1F, 0.18F);
    push_popup(game, text::format("STAGE {}!", game.stage + 1), STAGE_COLOUR, game.player.at,
               game.player.height + 2.4F);
}

void win_game(CartGame& game, Synth& synth) {
    end_game(game, CartPhase::Won);
    synth.push_tone(ToneWave::Square, 523, 523, 0.18F, 0.11F);
    synth.push_tone_at(ToneWave::Square, 659, 659, 0.18F, 0.11F, 0.11F);
    synth.push_tone_at(ToneWave::Square, 784, 784, 0.18F, 0.11F, 0.22F);
    synth.push_tone_at(ToneWave::Square, 1047, 1047, 0.18F, 0.11F, 0.33F);
    spawn_particles(game, GOLD, 24, game.player.at, game.player.height + 2);
}

} // namespace

Ramp entity_shades(RGB colour) { return cached_shade_ramp(colour::rgb(colour)); }

void push_popup(CartGame& game, std::string text, uint32_t colour, Vec2 at, float height) {
    if (game.popups.size() >= POPUP_LIMIT) game.popups.erase(game.popups.begin());
    game.popups.push_back({.text = std::move(text), .at = at, .height = height, .colour = colour});
}

void spawn_particles(CartGame& game, uint32_t colour, uint32_t count, Vec2 at, float height) {
    const size_t room = PARTICLE_LIMIT - std::min(PARTICLE_LIMIT, game.particles.size());
    for (size_t i = std::min<size_t>(count, room); i > 0; --i) {
        const float angle = 6.283F * game.rng.unit();
        const float speed = 1 + 2.5F * game.rng.unit();
        const float up = 2 + 3 * game.rng.unit();
        game.particles.push_back({.at = at,
                                  .height = height,
                                  .velocity = {std::cos(angle) * speed, std::sin(angle) * speed},
                                  .rise = up,
                                  .colour = colour});
    }
}

void shake_screen(CartGame& game, float seconds, float pixels) {
    game.shake_strength = game.shake_timer > 0 ? std::fmax(game.shake_strength, pixels) : pixels;
    game.shake_timer = std::fmax(game.shake_timer, seconds);
}

uint32_t raise_combo(CartGame& game) {
    game.combo = game.combo_timer > 0 ? std::min(game.combo + 1, 9U) : 1;
    game.combo_timer = COMBO_SECONDS;
    return game.combo < 3 ? 1 : game.combo < 6 ? 2 : 3;
}

StageState hurt_player(CartGame& game, uint32_t amount, Synth& synth, Vec2 source) {
    const bool safe = game.player.hurt_timer > 0 || game.player.dash_timer > 0 || game.survivor_run.buff == Buff::Aegis;
    if (amount == 0 || safe) return StageState::GoesOn;
    game.player.hurt_timer = 1.4F;
    game.stomp_chain = 0;
    game.combo = 0;
    game.combo_timer = 0;
    game.freeze_timer = std::fmax(game.freeze_timer, 0.06F);
    shake_screen(game, 0.2F, 2);

    game.lives -= std::min(amount, game.lives);
    push_popup(game, text::format("-{}", amount), HURT_COLOUR, game.player.at, game.player.height + 2.2F);
    synth.sfx_hurt();
    knock_back(game, source);
    if (game.lives > 0) return StageState::GoesOn;
    lose_game(game, synth);
    return StageState::Over;
}

void gain_life(CartGame& game) {
    if (game.lives < goal_record(game).player.lives) ++game.lives;
}

void record_high_score(CartGame& game) {
    if (!game.keeps_records || !goal_record(game).high_score || game.score <= game.best_score) return;
    game.best_score = game.score;
    game.new_best = true;
}

void end_game(CartGame& game, CartPhase how) {
    record_high_score(game);
    game.write_records();
    game.end_timer = 0;
    game.player.hurt_timer = 0; // or it would blink on
    game.phase = how;
}

StageState lose_on_points(CartGame& game, Synth& synth) {
    end_game(game, CartPhase::Lost);
    synth.push_tone(ToneWave::Triangle, 330, 165, 0.5F, 0.12F);
    return StageState::Over;
}

StageState advance_stage(CartGame& game, Synth& synth) {
    if (game.stage + 1 < game.stages.size()) {
        record_high_score(game);
        game.write_records();
        enter_next_stage(game, synth);
        return StageState::Replaced;
    }
    win_game(game, synth);
    return StageState::Over;
}

void talk_to(CartGame& game, const CartEntity& entity) {
    const std::string words = entity.say.empty() ? text::format("Hi! I'm {}.", entity.name) : entity.say;
    game.say_box = SayBox{words, entity.palette};
    game.say_timer = 0;
}

} // namespace cart
