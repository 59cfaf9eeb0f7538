// A cart's event rules: "when" something happens "of" somebody, "do" this.
#include "engine/cart/stage/stage.h"

#include "engine/base/number.h"
#include "engine/cart/read/entities.h"
#include "engine/record/fields.h"

#include <algorithm>
#include <cmath>
#include <tuple>

namespace cart {

namespace {

// The entity definitions that a rule's subject names.
std::vector<uint32_t> entities_named(const CartRecord& record, std::string_view subject) {
    std::vector<uint32_t> found;
    for (uint32_t i = 0; i < record.entities.size(); ++i) {
        if (text::lower(record.entities[i].name) == subject) found.push_back(i);
    }
    return found;
}

void change_speed(CartGame& game, const CartRule& rule, float factor) {
    for (const uint32_t entity : entities_named(game.record, rule.subject)) {
        float& speed = game.record.entities[entity].speed;
        speed = num::clamp(speed * factor, 0.5F, 11.0F);
    }
}

// --- Actions: run_rule_action finds out what they left of the stage ---

using Action = void (*)(CartGame&, const CartRule&, Synth&);

void say(CartGame& game, const CartRule& rule, Synth&) { game.message = rule.text; }
void win(CartGame& game, const CartRule&, Synth& synth) { std::ignore = advance_stage(game, synth); }

void lose(CartGame& game, const CartRule&, Synth& synth) { std::ignore = lose_on_points(game, synth); }

void add_score(CartGame& game, const CartRule& rule, Synth&) {
    const int64_t sum = int64_t{game.score} + num::to_i64(rule.amount);
    game.score = static_cast<uint32_t>(std::clamp<int64_t>(sum, 0, UINT32_MAX));
}

void cheer(CartGame& game, const CartRule&, Synth&) { game.flash = 1; }

void hurt(CartGame& game, const CartRule& rule, Synth& synth) {
    const uint32_t amount = num::to_u32(num::clamp(std::fabs(rule.amount), 1.0F, 3.0F));
    std::ignore = hurt_player(game, amount, synth, {game.player.at.x + 1, game.player.at.y});
}

void heal(CartGame& game, const CartRule&, Synth&) { gain_life(game); }

void speed_up(CartGame& game, const CartRule& rule, Synth&) { change_speed(game, rule, 1 + rule.amount / 100); }
void slow_down(CartGame& game, const CartRule& rule, Synth&) { change_speed(game, rule, 1 - rule.amount / 100); }

void spawn(CartGame& game, const CartRule& rule, Synth&) {
    for (const uint32_t entity : entities_named(game.record, rule.subject)) {
        if (game.record.entities[entity].role != EntityRole::ball) spawn_one(game, entity);
    }
}

constexpr Words<Action> ACTIONS[] = {
    {say, "say message"},
    {win, "win"},
    {lose, "lose"},
    {add_score, SCORE_WORDS},
    {cheer, "cheer"},
    {hurt, "hurt lose_life"},
    {heal, "heal gain_life"},
    {speed_up, "speed_up"},
    {slow_down, "slow_down"},
    {spawn, "spawn"},
};

// Whether a rule that watches the clock or the score acts in this frame; keeps its timer.
bool is_due(const CartGame& game, const CartRule& rule, float& timer, float dt) {
    if (rule.event == "every") {
        timer += dt;
        if (timer < rule.trigger) return false;
        timer = 0;
        return true;
    }
    const bool reached = (rule.event == "time" && game.play_time >= rule.trigger) ||
                         (rule.event == "score" && static_cast<float>(game.score) >= rule.trigger);
    if (!reached || timer != 0) return false;
    timer = 1;
    return true;
}

} // namespace

bool can_decide(const CartRecord& record, const CartRule& rule) {
    const Action act = find_word(rule.action, ACTIONS).value_or(nullptr);
    const auto counts = [&](uint32_t i) { return counts_for(record.goal_kind, record, record.entities[i]); };
    if (act == spawn) return std::ranges::any_of(entities_named(record, rule.subject), counts);
    return gives_points(rule) || act == win || act == lose;
}

StageState fire_event(CartGame& game, std::string_view event, std::string_view target, Synth& synth) {
    const std::string name = text::lower(target);
    // Copies: an action can change the stage, and the rules with it.
    std::vector<CartRule> matching;
    std::ranges::copy_if(game.record.rules, std::back_inserter(matching), [&](const CartRule& rule) {
        return rule.answers(event, name);
    });
    const StageWatch stage{game};
    for (const CartRule& rule : matching) std::ignore = run_rule_action(game, rule, synth);
    return stage.state();
}

StageState run_rule_action(CartGame& game, const CartRule& rule, Synth& synth) {
    const StageWatch stage{game};
    if (const std::optional<Action> act = find_word(rule.action, ACTIONS)) (*act)(game, rule, synth);
    if (!rule.text.empty() && rule.action != "say") game.message = rule.text;
    return stage.state();
}

StageState run_rule_triggers(CartGame& game, Synth& synth, float dt) {
    const StageWatch stage{game};
    for (size_t i = 0; i < game.record.rules.size() && i < game.rule_timers.size(); ++i) {
        if (!is_due(game, game.record.rules[i], game.rule_timers[i], dt)) continue;
        const CartRule rule = game.record.rules[i];
        if (run_rule_action(game, rule, synth) == StageState::Replaced) return StageState::Replaced;
    }
    return stage.state();
}

} // namespace cart
