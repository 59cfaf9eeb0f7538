// How people are dressed in a cart, and what an entity is for.
#pragma once

#include "engine/codec/json.h"
#include "engine/record/record.h"

namespace cart {

FigurePalette read_palette(const JsonValue& value, const FigurePalette& other);
Outfit read_outfit(const JsonValue& value);

// One unit among a cart's entities makes it a tactics cart.
EntityRole read_role(const JsonValue& entity);
// Whether an entity can look like this.
bool is_look(std::string_view word);
bool has_role(const std::vector<CartEntity>& entities, EntityRole role);
// Waves end when all foes have fallen, so there everybody can be.
bool can_be_jumped_on(const CartRecord& record, const CartEntity& foe);
// Whether it is a foe whom an attack of the player defeats: a jump only those who can be jumped on. In a battle nobody
// jumps.
bool can_fall(const CartRecord& record, const CartEntity& entity);
// Whether the player can take, hit or defeat it.
bool gives_points(const CartRecord& record, const CartEntity& entity);
// What a rule does to give points, or to take some.
inline constexpr std::string_view SCORE_WORDS = "score add_score";
bool gives_points(const CartRule& rule);
// Whether that brings the player nearer to the goal of the stage.
bool counts_for(GoalKind goal, const CartRecord& place, const CartEntity& entity);
inline bool keeps_coming(const CartEntity& entity) { return entity.respawn || entity.role == EntityRole::ball; }

} // namespace cart
