// What the beings and things of a cart look like, on every engine.
#pragma once

#include <cstdint>

enum class EntityLook : uint8_t {
    gem, coin, orb, star, box, blob, spike, flag, figure, mushroom, heart, creature, item,
};
// Which creature, and which item.
enum class CreatureKind : uint8_t { dog, cat, boar, crab, beetle, bird, bat, snake, ghost };
enum class ItemKind : uint8_t { key, bottle, chest, scroll, fruit, mug, book, ball };
