// The measures of everything that is built or felled. The art is painted to them, and the rules count by them.
#pragma once

#include "engine/base/table.h"
#include "games/grellmoor/sim/hash.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>

namespace grellmoor {

enum class Structure : uint8_t { Wall1, Wall2, Wall3, Wall4, Keep1, Keep2, Keep3, Tower, Farm };
inline constexpr size_t STRUCTURE_COUNT = 9;

inline constexpr uint8_t MAX_KEEP_LEVEL = 3;
inline constexpr uint8_t MAX_WALL_LEVEL = 4;
inline constexpr std::array<int32_t, MAX_WALL_LEVEL + 1> WALL_MAX_HP = {0, 6, 14, 24, 36};

// Of levels from 1.
constexpr Structure wall_structure(uint8_t level) { return static_cast<Structure>(level - 1); }
constexpr Structure keep_structure(uint8_t level) { return static_cast<Structure>(level + 3); }

// Rows of a sprite, without the last.
struct RowRange {
    int32_t top = 0;
    int32_t bottom = 0;
};

struct StructurePlan {
    uint32_t width = 0; // pixels
    uint32_t height = 0;
    size_t slice_count = 0;
    std::array<RowRange, 5> rows{};

    // What goes up piece by piece, from the ground.
    constexpr std::span<const RowRange> slices() const { return std::span(rows).first(slice_count); }
};

inline constexpr auto STRUCTURE_PLANS = table_by_kind<Structure::Farm, StructurePlan>({
    {Structure::Wall1, {22, 13, 2, {{{7, 13}, {0, 7}}}}},
    {Structure::Wall2, {20, 30, 3, {{{20, 30}, {10, 20}, {0, 10}}}}},
    {Structure::Wall3, {24, 40, 4, {{{30, 40}, {20, 30}, {10, 20}, {0, 10}}}}},
    {Structure::Wall4, {30, 52, 5, {{{42, 52}, {32, 42}, {21, 32}, {11, 21}, {0, 11}}}}},
    {Structure::Keep1, {40, 56, 3, {{{27, 56}, {14, 27}, {0, 14}}}}},
    {Structure::Keep2, {66, 64, 4, {{{50, 64}, {33, 50}, {17, 33}, {0, 17}}}}},
    {Structure::Keep3, {92, 96, 5, {{{74, 96}, {56, 74}, {37, 56}, {19, 37}, {0, 19}}}}},
    {Structure::Tower, {20, 50, 4, {{{38, 50}, {25, 38}, {13, 25}, {0, 13}}}}},
    {Structure::Farm, {30, 34, 3, {{{20, 34}, {10, 20}, {0, 10}}}}},
});
constexpr const StructurePlan& plan_of(Structure structure) { return STRUCTURE_PLANS[static_cast<size_t>(structure)]; }

// --- Trees ---

inline constexpr uint32_t TREE_ART_COUNT = 8;

constexpr uint32_t tree_key(uint32_t art) { return 977 * art + 20973; }
// Pixels, from the roots to a little below the top of the crown.
constexpr uint32_t tree_measure(uint32_t art) {
    const uint32_t hash = hash32(tree_key(art));
    return art == 2 || art == 5 ? 54 + hash % 12 : 74 + hash % 14;
}
constexpr uint32_t trunk_height(uint32_t art) { return 4 + tree_measure(art) / 2; }
constexpr uint32_t crown_height(uint32_t art) { return tree_measure(art) - tree_measure(art) / 2 + 10; }
// Axe blows that fell it.
constexpr int32_t full_chops(uint32_t art) { return trunk_height(art) > 44 ? 12 : 8; }

} // namespace grellmoor
