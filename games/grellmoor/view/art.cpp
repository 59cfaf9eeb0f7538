/*
 * Gathers all the sprites of the game into one ArtSet and mixes the palette for lit frames.
 * make_art splits the drawing into two jobs that fill separate members, taking letters, structures
 * and trees from the other art files and the camp and the rift from here. The numbers given to the
 * sketches are slots of ART_PALETTE, while frame_palette works with colours as 0xRRGGBB.
 */
#include "games/grellmoor/view/art.h"

#include "engine/base/core_worker.h"
#include "engine/pixel_core/palette.h"
#include "games/grellmoor/view/sketch.h"

#include <cmath>

namespace grellmoor {
namespace {

// A few key colours from dark to light, and how many steps to blend from them: the first ramp asks
// for 14 colours from 8 keys.
struct Ramp {
    uint32_t count = 0;
    std::vector<uint32_t> keys;
};

// The sprite has to exist before the slices, which are cut out of it along the plan.
StructureArt structure_art(Structure structure) {
    StructureArt art{structure_sprite(structure), {}};
    art.slices = cut_sheet(art.sprite, plan_of(structure).slices());
    return art;
}

} // namespace

ArtSet make_art() {
    ArtSet art;
    const auto make_trees = [&] {
        for (uint32_t i = 0; i < TREE_ART_COUNT; ++i) art.trees[i] = tree_art(i);
    };
    const auto make_all_else = [&] {
        art.sprites = build_art();
        for (size_t i = 0; i < STRUCTURE_COUNT; ++i) art.structures[i] = structure_art(static_cast<Structure>(i));
        // In the order of ToolKind, by which the array is indexed; the number is the slot of the
        // awning.
        art.stalls = {stall_sprite(10), stall_sprite(51), stall_sprite(47)};
        art.camp = camp_sprite();
        art.rift = rift_sprite();
    };
    // The jobs may run at the same time without a lock, because one writes only `art.trees` and
    // the other never touches it. Anything added to either must keep to that.
    pixel_core::share_work(make_all_else, make_trees);
    return art;
}

std::vector<uint32_t> frame_palette() {
    const std::vector<Ramp> ramps = {
        {14, {0x05060C, 0x0A0D18, 0x121A2C, 0x1E2C44, 0x2F4662, 0x4C6C8A, 0x84A4BC, 0xC4D6E0}},
        {14, {0x080D09, 0x0E1912, 0x18291A, 0x253F22, 0x375A2C, 0x50783A, 0x7A9C4E, 0xA8C06C, 0xD4E09A}},
        {14, {0x0A0705, 0x170F0B, 0x2A1C14, 0x43301F, 0x62462C, 0x86643E, 0xAE8A58, 0xD4B886, 0xF0E0B8}},
        {12, {0x0D0D12, 0x1B1B22, 0x2F2F38, 0x494A54, 0x686A72, 0x8E9096, 0xB8B8B6, 0xE0E0DA}},
        {10, {0x2A1806, 0x4E320E, 0x86581A, 0xC49028, 0xEEC244, 0xFFF0A0, 0xFFFBE6}},
        {9, {0x1A0808, 0x3A1016, 0x6C1E22, 0xA0322C, 0xCC5A3E, 0xE89070}},
        {9, {0x08121C, 0x0F1E2E, 0x1C3650, 0x2C5878, 0x4A86A2, 0x8CC0CC}},
        {9, {0x3A0E06, 0x7A2410, 0xC84A14, 0xF08A24, 0xFFC854, 0xFFF2B8}},
        {8, {0x060408, 0x0C0810, 0x1C1224, 0x30203C, 0x4A3058, 0x6E4C80}},
        {8, {0x1A0F0A, 0x4A2E22, 0x7E5038, 0xB27E5C, 0xDCAE88, 0xF4D4B4}},
        {8, {0x24140C, 0x5A3A2A, 0x8A6A50, 0x948670, 0xC0B49C, 0xE8E0D0}},
        {6, {0x1E0C14, 0x4A1A2C, 0x8A3050, 0xC04A6C, 0xFF5A7A}},
        {10, {0x2A1A2C, 0x5A2E44, 0x9A4A4A, 0xD27A4E, 0xF0B070, 0xFDE2A8}},
    };
    constexpr std::array<uint32_t, 6> EXTRAS = {0xFFFFFF, 0x000000, 0xF2EEE4, 0xA82848, 0xE0C060, 0xC0742C};
    std::vector<std::vector<uint32_t>> lists;
    // The counts add up to 131 colours, to which the merge adds the 6 extras.
    for (const Ramp& ramp : ramps) lists.push_back(pixel_core::oklab_ramp(ramp.keys, ramp.count));
    return pixel_core::merge_palette(lists, EXTRAS);
}

// A tent with its flap open.
CoreSprite camp_sprite() {
    Sketch tent(24, 16);
    for (int32_t y = 0; y < 16; ++y) {
        // The half width grows from 0 at the tip to 11 at the ground. Row 7 gives 77 / 15 = 5, so
        // the left side covers columns 6 to 11 and the right side 12 to 17; row 15 fills all 24.
        const int32_t reach = 11 * y / 15;
        tent.fill(11 - reach, y, reach + 1, 1, 43);
        tent.fill(12, y, reach + 1, 1, 44);
    }
    // The opening goes over the finished sides, so it has to come after the loop.
    tent.fill(10, 8, 4, 8, 42);
    tent.put(12, 0, 23);
    return std::move(tent).finish();
}

// An arch of stone around nothing.
CoreSprite rift_sprite() {
    constexpr std::array<uint8_t, 3> STONES = {28, 29, 27};
    Sketch arch(46, 58);
    for (int32_t y = 0; y < arch.height(); ++y) {
        for (int32_t x = 0; x < arch.width(); ++x) {
            // Both distances are scaled to 1, which makes the arch half an ellipse with its centre
            // just below the last row.
            const float up = static_cast<float>(y - 58) / 58;
            const float aside = static_cast<float>(x - 23) / 23;
            const float distance = std::sqrt(up * up + aside * aside);
            if (distance >= 1) continue;
            // The stone depends only on the position, so the arch looks the same each time it is
            // made.
            const uint32_t stone = mix32(static_cast<uint32_t>(y) * 0x7FC19F87 + static_cast<uint32_t>(x) * 0x7F9809E1);
            // From outside to inside: stones, a thin rim, then the dark. In the bottom row, column
            // 3 lies at about 0.87 and is stone, column 4 at 0.83 is rim, and column 6 at 0.74 is
            // inside.
            arch.put(x, y, distance > 0.86F ? STONES[stone % 3] : distance > 0.78F ? 69 : 67);
        }
    }
    return std::move(arch).finish();
}

} // namespace grellmoor
