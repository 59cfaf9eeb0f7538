// How a stage is won, and with what the player does it.
#include "engine/cart/read/blocks.h"
#include "engine/cart/read/entities.h"
#include "engine/record/side_view.h"

#include <algorithm>

namespace cart {

namespace {

constexpr Words<GoalKind> GOALS[] = {
    {GoalKind::collect, "collect"},    {GoalKind::survive, "time survive"},     {GoalKind::reach, "exit reach escape"},
    {GoalKind::score, "score points"}, {GoalKind::defeat, "kill clear defeat"},
};

// Here or in one of the rooms, worth at least so many points.
bool is_somewhere(const CartRecord& record, EntityRole role, uint32_t points = 0) {
    const auto is_one = [&](const CartEntity& entity) { return entity.role == role && entity.points >= points; };
    const auto has_one = [&](const CartRecord& room) { return is_somewhere(room, role, points); };
    return std::ranges::any_of(record.entities, is_one) || std::ranges::any_of(record.interiors, has_one);
}

GoalKind usual_goal(const CartRecord& record) {
    if (has_role(record.entities, EntityRole::ball)) return GoalKind::score;
    if (has_role(record.entities, EntityRole::pickup)) return GoalKind::collect;
    if (has_role(record.entities, EntityRole::goal)) return GoalKind::reach;
    return GoalKind::survive;
}

// The one that the cart asks for.
GoalKind wanted_goal(const CartReader& reader) {
    if (reader.record.tactics) return GoalKind::defeat;
    const std::string word = keyword(json::get(json::get(reader.json, "goal"), "kind"));
    return find_word(word, GOALS).value_or(usual_goal(reader.record));
}

// Here or in one of the rooms.
bool has_target(const CartRecord& record, GoalKind kind) {
    const auto counts = [&](const CartEntity& entity) { return counts_for(kind, record, entity); };
    const auto has_one = [&](const CartRecord& room) { return has_target(room, kind); };
    return std::ranges::any_of(record.entities, counts) || std::ranges::any_of(record.interiors, has_one);
}

// The goal asked for, or one that those who are there can meet.
GoalKind possible_goal(const CartRecord& record, GoalKind kind) {
    if (kind == GoalKind::reach && !is_somewhere(record, EntityRole::goal)) {
        return is_somewhere(record, EntityRole::pickup) ? GoalKind::collect : GoalKind::survive;
    }
    const bool has_targets = kind == GoalKind::collect || kind == GoalKind::defeat;
    return has_targets && !has_target(record, kind) ? GoalKind::survive : kind;
}

// How many there are to collect or defeat; what keeps coming counts as many.
uint32_t count_targets(const CartRecord& record, GoalKind kind) {
    constexpr uint32_t MANY = 99;
    uint32_t total = 0;
    for (const CartEntity& entity : record.entities) {
        if (counts_for(kind, record, entity)) total += keeps_coming(entity) ? MANY : entity.count;
    }
    return total;
}

uint32_t count_in_rooms(const CartRecord& record, GoalKind kind) {
    uint32_t total = 0;
    for (const CartRecord& room : record.interiors) total += count_targets(room, kind);
    return total;
}

uint32_t read_target(const CartRecord& record, GoalKind kind, const JsonValue& value) {
    const auto read = [&](uint32_t usual) { return lenient_int<uint32_t>(value, usual, 1, 999); };
    if (kind == GoalKind::score) return read(100);
    if (kind != GoalKind::collect && kind != GoalKind::defeat) return read(1);
    const uint32_t outside = count_targets(record, kind);
    const uint32_t total = outside + count_in_rooms(record, kind);
    const uint32_t enough = kind == GoalKind::collect ? 10 : 6;
    return std::min(read(std::min(outside > 0 ? outside : total, enough)), std::max(total, 1U));
}

// Here and in the rooms.
void arm(CartRecord& record, bool has_to_fight) {
    PlayerAction& action = record.player.action;
    if (has_role(record.entities, EntityRole::ball)) action = PlayerAction::swing;
    if (action == PlayerAction::none && has_to_fight) action = PlayerAction::dash;
    if (action == PlayerAction::none && is_side_view(record)) action = PlayerAction::jump; // over spikes
    for (CartRecord& room : record.interiors) arm(room, has_to_fight);
}

} // namespace

void arm_player(CartReader& reader) {
    if (reader.place == CartPlace::Interior) return; // the cart around it says what is to be done
    CartRecord& record = reader.record;
    const GoalKind goal = wanted_goal(reader);
    const bool has_foes = is_somewhere(record, EntityRole::foe);
    const bool only_foes_score = goal == GoalKind::score && has_foes && !is_somewhere(record, EntityRole::pickup, 1) &&
                                 reader.inherited("script").is_null();
    const bool has_waves = record.wave_mode != WaveMode::none;
    const bool fires_by_itself = has_waves && record.auto_fire;
    const bool has_to_fight = (goal == GoalKind::defeat && has_foes) ||
                              (!fires_by_itself && (only_foes_score || has_waves));
    arm(record, has_to_fight);
}

void read_goal(CartReader& reader) {
    CartRecord& record = reader.record;
    const JsonValue& value = json::get(reader.json, "goal");
    record.goal_kind = possible_goal(record, wanted_goal(reader));
    record.goal_target = read_target(record, record.goal_kind, json::get(value, "target"));
    record.time_limit = lenient_f32(json::get(value, "time_limit"), 0, 0, 300);
    record.goal_text = clean_text(json::get(value, "text"), 40, "Find a way to win");

    if (keyword(json::get(value, "kind")) == "script" && !reader.inherited("script").is_null()) {
        record.goal_kind = GoalKind::script;
        record.time_limit = 0;
    } else if (record.goal_kind == GoalKind::survive && record.time_limit < 5) {
        record.time_limit = 45;
    }
}

} // namespace cart
