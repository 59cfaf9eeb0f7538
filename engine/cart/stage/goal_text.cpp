#include "engine/cart/stage/stage.h"

#include "engine/cart/read/entities.h"

#include <algorithm>

namespace cart {

namespace {

// The name of the first entity of a role; empty when there is none. The console's gifts in a town's houses are no task.
std::string_view first_name(const CartRecord& record, EntityRole role) {
    const auto entity = std::ranges::find_if(record.entities, [&](const CartEntity& other) {
        return other.role == role && !other.is_gift && (role != EntityRole::foe || can_fall(record, other));
    });
    if (entity != record.entities.end()) return entity->name;
    for (const CartRecord& room : record.interiors) {
        if (const std::string_view name = first_name(room, role); !name.empty()) return name;
    }
    return {};
}

// What is to be done where the cart's goal decides nothing.
std::string task_of_mode(const CartRecord& record) {
    if (record.wave_mode != WaveMode::none) return "Hold out, wave after wave";
    switch (record.mode) {
    case CartMode::boat: return "Deliver five parcels";
    case CartMode::heist: return text::format("Steal relics and reach the {}", first_name(record, EntityRole::goal));
    case CartMode::cricket: return "Make more runs than your rivals";
    case CartMode::plain: break;
    }
    return {};
}

} // namespace

std::string goal_text(const CartRecord& record) {
    if (!record.tactics && !goal_ends_stage(record)) return task_of_mode(record);
    switch (record.goal_kind) {
    case GoalKind::collect: {
        const std::string_view thing = first_name(record, EntityRole::pickup);
        if (thing.empty()) return text::format("Hit {} {}", record.goal_target, first_name(record, EntityRole::ball));
        return text::format("Collect {} {}", record.goal_target, thing);
    }
    case GoalKind::survive: return text::format("Survive for {} seconds", num::to_u32(record.time_limit));
    case GoalKind::reach: return text::format("Reach the {}", first_name(record, EntityRole::goal));
    case GoalKind::score: return text::format("Score {} points", record.goal_target);
    case GoalKind::defeat:
        return text::format("Defeat {} {}", record.goal_target, first_name(record, EntityRole::foe));
    case GoalKind::script: break;
    }
    return record.goal_text;
}

} // namespace cart
