// What a stage asks for, and how it ends.
#include "engine/cart/stage/stage.h"

#include "engine/base/number.h"
#include "engine/cart/read/entities.h"

#include <algorithm>
#include <cmath>

namespace cart {

namespace {

constexpr uint32_t WAVE_COLOUR = colour::pixel(255, 224, 88);
constexpr uint32_t STAGE_COLOUR = colour::pixel(136, 238, 164);

// --- Whether the goal is met ---

// What counts toward the goal's target.
uint32_t reached(const CartGame& game, GoalKind goal) {
    return goal == GoalKind::collect ? game.collected : goal == GoalKind::defeat ? game.defeated : game.score;
}

bool goal_met(const CartGame& game, const CartRecord& record) {
    switch (record.goal_kind) {
    case GoalKind::score:
        if (record.endless && game.score == UINT32_MAX) return false; // or the next round would end at once, too
        [[fallthrough]];
    case GoalKind::collect:
    case GoalKind::defeat: return reached(game, record.goal_kind) >= std::max(record.goal_target, 1U);
    case GoalKind::survive: return record.time_limit > 0 && game.play_time >= record.time_limit;
    case GoalKind::reach:
    case GoalKind::script: break;
    }
    return false;
}

// Whether the cart has put something that the goal asks for into a place or its rooms.
bool has_sought(GoalKind goal, const CartRecord& place) {
    const auto counts = [&](const CartEntity& entity) { return entity.count > 0 && counts_for(goal, place, entity); };
    return std::ranges::any_of(place.entities, counts) ||
           std::ranges::any_of(place.interiors, [&](const CartRecord& room) { return has_sought(goal, room); });
}

// Foes are back at each visit.
bool is_room_empty(const CartGame& game, uint32_t room) {
    const CartRecord& inside = game.record.interiors[room];
    for (uint32_t i = 0; i < inside.entities.size(); ++i) {
        const CartEntity& entity = inside.entities[i];
        const uint32_t there = entity.role == EntityRole::foe ? entity.count : left_in_room(game, room, i);
        if (there > 0 && counts_for(game.record.goal_kind, inside, entity)) return false;
    }
    return true;
}

// Whether the player has had what the goal asks for, and nothing is left of it, here and in the rooms. Where a script
// brings all that there is, more may always come.
bool is_nothing_left(const CartGame& game) {
    const CartRecord& record = game.record;
    const bool caught_now = game.combo_timer == COMBO_SECONDS; // rules and the script answer in the next frame
    const bool had_any = reached(game, record.goal_kind) > 0 && has_sought(record.goal_kind, record);
    if (caught_now || !had_any || game.interior_state.inside_room) return false;
    for (const Actor& actor : game.actors) {
        if (is_there(game, actor) && counts_for(record.goal_kind, record, record.entities[actor.entity])) return false;
    }
    for (uint32_t room = 0; room < record.interiors.size(); ++room) {
        if (!is_room_empty(game, room)) return false;
    }
    return true;
}

// An endless game goes on with its next round. Points may be meant for many catches in a row, which few players manage;
// but a script or the clock may still give some.
bool ends_when_nothing_is_left(const CartGame& game) {
    const CartRecord& record = game.record;
    const auto is_to_come = [&](const CartRule& rule) {
        const bool is_due = rule.event == "every" || (rule.event == "time" && rule.trigger > game.play_time);
        return is_due && can_decide(record, rule);
    };
    return record.endless || (record.goal_kind == GoalKind::score && record.time_limit == 0 && !game.script &&
                              std::ranges::none_of(record.rules, is_to_come));
}

// --- The next round of an endless game ---

// The next round counts on from what was reached: the bonus or the last stroke may be worth more than a round.
void raise_goal(CartGame& game, uint32_t wave) {
    CartRecord& record = game.record;
    const bool is_score = record.goal_kind == GoalKind::score;
    const uint32_t more = is_score ? 100 + 25 * (wave + 1) : std::clamp(record.goal_target / wave, 3U, 10U);
    const uint64_t target = uint64_t{reached(game, record.goal_kind)} + more;
    record.goal_target = static_cast<uint32_t>(std::min<uint64_t>(target, UINT32_MAX));
    if (record.time_limit > 0) record.time_limit += 15;
}

// What was taken lies again where it lay, unless the player stands there and would have it at once.
bool lies_again(CartGame& game, uint32_t entity) {
    constexpr float ASIDE = 2;
    const auto taken = std::ranges::find_if(game.actors, [&](const Actor& actor) {
        return actor.entity == entity && !actor.alive && length(actor.at - game.player.at) > ASIDE;
    });
    if (taken == game.actors.end()) return false;
    taken->alive = true;
    taken->respawn_timer = 0;
    return true;
}

// A round begins with as many of each kind as the cart has put there, and one foe more than the last. Who is missing
// comes as if a rule brought them.
void bring_back(CartGame& game) {
    for (uint32_t i = 0; i < game.record.entities.size(); ++i) {
        CartEntity& entity = game.record.entities[i];
        const bool is_foe = entity.role == EntityRole::foe;
        if (is_foe || entity.role == EntityRole::ball) entity.speed = num::clamp(entity.speed * 1.1F, 0.5F, 10.5F);
        if (entity.count == 0 || (!is_foe && entity.role != EntityRole::pickup)) continue;
        const auto is_there = [i](const Actor& actor) { return actor.entity == i && actor.alive; };
        const uint32_t wanted = entity.count + (is_foe ? game.wave - 1 : 0);
        auto there = static_cast<uint32_t>(std::ranges::count_if(game.actors, is_there));
        for (; there < wanted; ++there) {
            if (is_foe || !lies_again(game, i)) spawn_one(game, i);
        }
    }
    for (std::vector<uint32_t>& removed : game.interior_state.room_removed_lists) removed.clear();
}

void endless_next_wave(CartGame& game, Synth& synth) {
    const uint32_t wave = game.wave++;
    const uint32_t bonus = 100 * wave;
    add_points(game, bonus);
    record_high_score(game);
    game.write_records();
    game.flash = 1;
    shake_screen(game, 0.12F, 1.4F);
    raise_goal(game, wave);
    bring_back(game);
    push_popup(game, text::format("WAVE {}! +{}", game.wave, bonus), WAVE_COLOUR, game.player.at,
               game.player.height + 2.5F);
    game.message = text::format("WAVE {}! +{} bonus · Speed rising!", game.wave, bonus);
    synth.push_tone(ToneWave::Square, 523, 523 * 1.05F, 0.12F, 0.1F);
    synth.push_tone_at(ToneWave::Square, 659, 659 * 1.05F, 0.12F, 0.1F, 0.08F);
    synth.push_tone_at(ToneWave::Square, 784, 784 * 1.05F, 0.12F, 0.1F, 0.16F);
}

// --- The end of a stage ---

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

const CartRecord& goal_record(const CartGame& game) {
    return game.interior_state.inside_room ? *game.interior_state.outside_record : game.record;
}

bool goal_ends_stage(const CartRecord& record) {
    if (record.wave_mode != WaveMode::none || record.tactics) return false;
    return record.mode == CartMode::plain ||
           (record.mode == CartMode::heist && !has_role(record.entities, EntityRole::goal));
}

StageState check_goal(CartGame& game, Synth& synth) {
    const CartRecord& record = goal_record(game);
    const StageState state = StageWatch{game}.state();
    if (state != StageState::GoesOn || !goal_ends_stage(record)) return state;
    if (goal_met(game, record) || (ends_when_nothing_is_left(game) && is_nothing_left(game))) {
        if (!record.endless) {
            return advance_stage(game, synth);
        } else if (!game.interior_state.inside_room && game.stomp_chain == 0) { // it lets players come out and land
            endless_next_wave(game, synth);
        }
    } else if (record.time_limit > 0 && game.play_time >= record.time_limit) {
        return lose_on_points(game, synth);
    }
    return StageState::GoesOn;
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

StageState lose_last_life(CartGame& game, Synth& synth) {
    end_game(game, CartPhase::Lost);
    synth.push_tone(ToneWave::Triangle, 392, 196, 0.6F, 0.12F);
    synth.push_tone_at(ToneWave::Triangle, 262, 131, 0.7F, 0.12F, 0.3F);
    return StageState::Over;
}

} // namespace cart
