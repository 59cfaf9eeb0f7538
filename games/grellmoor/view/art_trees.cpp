#include "games/grellmoor/view/art.h"
#include "games/grellmoor/view/sketch.h"

#include <algorithm>
#include <cmath>

namespace grellmoor {
namespace {

// Chosen among many, for full crowns.
constexpr std::array<uint32_t, TREE_ART_COUNT> PATTERNS = {28188, 23085, 52724, 3378, 300, 32873, 65510, 20285};

// Everything about a tree that looks like chance.
class TreeDice {
public:
    explicit TreeDice(uint32_t art) : key(tree_key(art) * PATTERNS[art]) {}

    uint32_t roll(uint32_t salt, uint32_t index) const { return hash32(key + salt * 0x10001 + index); }
    float share(uint32_t salt, uint32_t index) const { return unit(roll(salt, index)); }
    int32_t below(int32_t limit, uint32_t salt, uint32_t index) const {
        return static_cast<int32_t>(roll(salt, index) % static_cast<uint32_t>(limit));
    }

private:
    uint32_t key;
};

enum Salt : uint32_t {
    BARK, STREAK_X, STREAK_Y, STREAK_LENGTH, ROOT, //
    BLOB_X, BLOB_Y, BLOB_RADIUS, SPECK_X, SPECK_Y, EDGE_X, EDGE_Y,
};

// --- The trunk ---

CoreSprite trunk_sprite(uint32_t art) {
    const TreeDice dice(art);
    Sketch trunk(11, trunk_height(art));
    const int32_t flare_row = trunk.height() - 4; // the roots spread from here
    for (int32_t y = 0; y < trunk.height(); ++y) {
        const int32_t flare = y < flare_row ? 0 : (y - flare_row + 1) / 2;
        for (int32_t x = 2 - flare; x <= 8 + flare; ++x) {
            const bool knot = dice.roll(BARK, static_cast<uint32_t>(y * 11 + x)) % 8 == 0;
            trunk.put(x, y, x < 4 || (x < 7 && knot) ? 22 : x < 7 ? 23 : 24);
        }
    }
    for (uint32_t i = 0; i < 4; ++i) {
        const int32_t x = 3 + dice.below(5, STREAK_X, i);
        const int32_t y = dice.below(flare_row - 8, STREAK_Y, i);
        trunk.fill(x, y, 1, 5 + dice.below(8, STREAK_LENGTH, i), 21);
    }
    for (int32_t x = 0; x < trunk.width(); ++x) { // moss on the roots
        if (dice.below(2, ROOT, static_cast<uint32_t>(x)) == 0) trunk.put(x, flare_row + 3, 54);
    }
    return std::move(trunk).finish();
}

// --- The crown ---

struct Blob {
    float x = 0;
    float y = 0;
    float radius = 0;
};

// From the lowest up, so that the upper ones lie on top.
std::vector<Blob> scatter_blobs(const TreeDice& dice, uint32_t art) {
    const uint32_t count = (hash32(5 * tree_key(art)) & 3) + 9;
    const auto room = static_cast<float>(crown_height(art) - 18);
    std::vector<Blob> blobs;
    for (uint32_t n = 0; n < count; ++n) {
        const float x = 8 + 28 * dice.share(BLOB_X, n);
        const float y = 7 + room * dice.share(BLOB_Y, n) + 0.25F * std::fabs(x - 22);
        blobs.push_back({x, y, 6 + 6 * dice.share(BLOB_RADIUS, n)});
    }
    std::ranges::stable_sort(blobs, std::ranges::greater{}, &Blob::y);
    return blobs;
}

void fill_disc(Sketch& crown, float cx, float cy, float radius, uint8_t slot) {
    for (int32_t y = 0; y < crown.height(); ++y) {
        for (int32_t x = 0; x < crown.width(); ++x) {
            const float right = static_cast<float>(x) - cx;
            const float down = static_cast<float>(y) - cy;
            if (right * right + down * down <= radius * radius) crown.put(x, y, slot);
        }
    }
}

void sprinkle_leaves(Sketch& crown, const TreeDice& dice) {
    constexpr std::array<uint8_t, 3> LEAVES = {8, 12, 11};
    for (uint32_t n = 0; n < 60; ++n) {
        const int32_t x = dice.below(crown.width(), SPECK_X, n);
        const int32_t y = dice.below(crown.height(), SPECK_Y, n);
        if (crown.at(x, y) != 0) crown.put(x, y, LEAVES[n % 3]);
    }
}

void shade_underside(Sketch& crown) {
    for (int32_t x = 0; x < crown.width(); ++x) {
        int32_t lowest = crown.height() - 1;
        while (lowest >= 0 && crown.at(x, lowest) == 0) --lowest;
        for (int32_t y = lowest - 3; y < lowest; ++y) {
            if (crown.at(x, y) != 0) crown.put(x, y, 8);
        }
    }
}

void fray_edge(Sketch& crown, const TreeDice& dice, uint8_t leaf) {
    for (uint32_t n = 0; n < 40; ++n) {
        const int32_t x = dice.below(crown.width(), EDGE_X, n);
        const int32_t y = dice.below(crown.height(), EDGE_Y, n);
        const bool left = crown.at(x - 1, y) != 0;
        const bool right = crown.at(x + 1, y) != 0;
        if (crown.at(x, y) == 0) {
            if (left || crown.at(x, y + 1) != 0) crown.put(x, y, leaf);
        } else if (!left || !right || crown.at(x, y - 1) == 0) {
            crown.put(x, y, 0);
        }
    }
}

CoreSprite crown_sprite(uint32_t art) {
    const TreeDice dice(art);
    const bool autumn = art % 4 == 3;
    const uint8_t leaf = autumn ? 87 : 9;
    Sketch crown(44, crown_height(art));
    const std::vector<Blob> blobs = scatter_blobs(dice, art);
    for (const Blob& blob : blobs) fill_disc(crown, blob.x, blob.y, blob.radius, leaf);
    for (const Blob& blob : blobs) {
        fill_disc(crown, blob.x - 1, blob.y - 1.5F, 0.8F * blob.radius, autumn ? 86 : 10);
    }
    for (const Blob& blob : blobs) fill_disc(crown, blob.x - 2, blob.y - 3, 0.45F * blob.radius, 11);
    sprinkle_leaves(crown, dice);
    shade_underside(crown);
    fray_edge(crown, dice, leaf);
    return std::move(crown).finish();
}

} // namespace

TreeArt tree_art(uint32_t art) { return {trunk_sprite(art), crown_sprite(art)}; }

} // namespace grellmoor
