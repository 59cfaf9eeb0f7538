// The game's pixel art, made once with the game. Sprites hold slots of ART_PALETTE.
#pragma once

#include "engine/pixel_core/draw.h"
#include "engine/pixel_core/sprite.h"
#include "games/grellmoor/sim/structures.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

namespace grellmoor {

// The hand-drawn sprites. Heads and bodies stand in the order of SubjectRole, tools in that of ToolKind.
enum class Sprite : uint8_t {
    VagrantHead, VillagerHead, ArcherHead, BuilderHead, FarmerHead, MonarchHead,
    Crown,
    VagrantBody, VillagerBody, ArcherBody, BuilderBody, FarmerBody, MonarchBody,
    MountBody, MountHead, MountHeadEating,
    SmallMurk1, SmallMurk2, SmallMurk3, LargeMurk1, LargeMurk2,
    RabbitResting, RabbitHopping, DeerBody, DeerHead,
    Coin1, Coin2, Coin3, Coin4, // turning; the second is the one of the purse
    RingSlot,
    Bow, Hammer, Scythe,
    Mark,
    ChestClosed, ChestOpen,
    Purse,
};
inline constexpr size_t SPRITE_COUNT = 37;

// The sprite so many places after another one.
constexpr Sprite operator+(Sprite first, size_t offset) {
    return static_cast<Sprite>(static_cast<size_t>(first) + offset);
}

// How much each slot of the palette glows: pale gold, what is pale or pink of the Murk, and fire.
inline constexpr std::array<uint8_t, ART_PALETTE.size()> EMISSIONS = [] {
    std::array<uint8_t, ART_PALETTE.size()> glow{};
    const auto set = [&glow](size_t slot, uint8_t emission) { glow[slot - 1] = emission; };
    set(37, 60);
    set(70, 70);
    set(71, 35);
    set(72, 230);
    set(73, 60);
    set(74, 120);
    set(75, 170);
    set(76, 210);
    set(77, 240);
    return glow;
}();

struct TreeArt {
    CoreSprite trunk;
    CoreSprite crown;
};

// A slice of a building, and how it looks before it is solid. Both have the same size.
struct BuildSlice {
    CoreSprite finished;
    CoreSprite scaffold;
};

struct StructureArt {
    CoreSprite sprite;
    std::vector<BuildSlice> slices; // from the ground, as in its plan
};

struct ArtSet {
    std::array<CoreSprite, SPRITE_COUNT> sprites;
    std::array<TreeArt, TREE_ART_COUNT> trees;
    std::array<StructureArt, STRUCTURE_COUNT> structures;
    std::array<CoreSprite, 3> stalls; // by ToolKind
    CoreSprite camp;
    CoreSprite rift;

    const CoreSprite& operator[](Sprite sprite) const { return sprites[static_cast<size_t>(sprite)]; }
    const StructureArt& operator[](Structure structure) const { return structures[static_cast<size_t>(structure)]; }
};

ArtSet make_art();                     // art.cpp
std::vector<uint32_t> frame_palette(); // the colours that lit frames end in
CoreSprite camp_sprite();
CoreSprite rift_sprite();

// --- From letters: art_sprites.cpp ---

struct KeyColour {
    char letter = '.';
    uint8_t slot = 0;
};

// The first pair of the key that fits holds; letters without one are transparent. The longest row gives the width.
CoreSprite sprite_from_rows(std::span<const std::string_view> rows, std::span<const KeyColour> key);
// The letters that all faces share, and the others.
std::vector<KeyColour> head_key(std::span<const KeyColour> extra);
std::array<CoreSprite, SPRITE_COUNT> build_art();

// --- Buildings: art_structures.cpp ---

CoreSprite structure_sprite(Structure structure);
// The scaffold of a slice is the rim of its outline, every other pixel of it.
std::vector<BuildSlice> cut_sheet(const CoreSprite& sheet, std::span<const RowRange> slices);
CoreSprite stall_sprite(uint8_t awning_slot);

// --- Trees: art_trees.cpp ---

TreeArt tree_art(uint32_t art);

} // namespace grellmoor
