// The prefab kit: small things that are drawn in code, from barrels to mushrooms.
#pragma once

#include "engine/base/vec.h"
#include "engine/render/colour.h"

#include <cstdint>
#include <optional>

struct RenderContext;

// Everything that a cart can place in its world. The kit draws the first KIT_KINDS; the others have painters of their
// own.
enum class PropKind : uint8_t {
    barrel, crates, sack, pot, bucket, bench, stool, table, street_lamp, sign, well, cart, bollard, firewood, pebbles,
    weeds, small_flowers, fern, reeds, mushrooms, litter, puddle, rope, bed, bookshelf, counter, hearth, workbench,
    cask_rack, altar, rug, market_stall, rubble, hanging_sign,
    tree, pine, willow, banyan, palm, bush, rock, box, crate, pillar, wall, house, lamp, lantern_post, fence, pond,
    flower, tower, bridge, stairs, arch, chhatri, power_line, wickets, doorway, spawn_gap, banner, flag, bunting,
    laundry, boat, waterwheel, windmill, hanging_lantern, smoke, fountain, wheat, mountain, hill, mine, tent, bath_pool,
};
inline constexpr uint8_t KIT_KINDS = 34;
constexpr bool is_kit_kind(PropKind kind) { return static_cast<uint8_t>(kind) < KIT_KINDS; }
// Kinds of a sort stand side by side, so that these questions are short: a new one goes among its like.
constexpr bool is_tree(PropKind kind) { return kind >= PropKind::tree && kind <= PropKind::palm; }
constexpr bool is_moving(PropKind kind) { return kind >= PropKind::banner && kind <= PropKind::fountain; }
// Posts, lines and openings, past which one can walk.
constexpr bool is_slender(PropKind kind) { return kind >= PropKind::power_line && kind <= PropKind::laundry; }

namespace kit {

// Draws the thing with the middle of its foot at `at` and lets its shadow fall. Without a colour it has its own; the
// seed makes it differ from its neighbours. Kinds that are not the kit's draw nothing.
void draw_prefab(RenderContext& context, PropKind kind, Vec3 at, float size, std::optional<RGB> colour, uint32_t seed);
// Of a kit prop that is given none.
RGB usual_colour(PropKind kind);

} // namespace kit
