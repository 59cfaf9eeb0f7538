#include "engine/cart/voxel/build.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

// From the lowest to the highest x, and the highest y: no two shapes have the same.
using Outline = std::array<int, 3>;
constexpr Outline BALL{2, 13, 11}, CUBE{3, 12, 9}, COIN{5, 10, 11}, CRYSTALS{4, 11, 12}, SLIME{3, 12, 7},
    SPIKE{3, 13, 11}, HUMANOID{5, 10, 14}, CRITTER{3, 13, 9};

Outline outline(const ChunkCells& cells) {
    Outline found{CHUNK, -1, -1};
    for (int i = 0; i < static_cast<int>(CHUNK_CELLS); ++i) {
        if (cells[static_cast<size_t>(i)] == 0) continue;
        found = {std::min(found[0], i % 16), std::max(found[1], i % 16), std::max(found[2], i / 256)};
    }
    return found;
}

} // namespace

TEST(VoxelModels, AnEntityHasTheShapeOfItsRoleAndLook) {
    using enum EntityRole;
    using enum EntityLook;
    struct Case {
        EntityRole role;
        EntityLook look;
        uint8_t variant;
        Outline shape;
    };
    for (const Case& c : {
             Case{pickup, figure, 0, COIN}, {pickup, EntityLook::blob, 0, COIN}, {foe, EntityLook::blob, 0, SLIME},
             {EntityRole::ball, item, 7, BALL}, {pickup, item, 7, BALL}, {foe, item, 7, CRITTER},
             {foe, creature, 0, CRITTER}, {foe, creature, 3, CRITTER}, {npc, creature, 3, HUMANOID},
             {pickup, gem, 0, CRYSTALS}, {hazard, gem, 0, CRITTER}, {goal, item, 2, CUBE}, {goal, item, 0, COIN},
             {EntityRole::ball, spike, 0, SPIKE}, {EntityRole::ball, figure, 0, HUMANOID}, {unit, spike, 0, SPIKE},
         }) {
        CartEntity entity;
        entity.role = c.role;
        entity.look = c.look;
        entity.variant = c.variant;
        entity.color = {90, 160, 220};
        VoxelPalette palette;
        EXPECT_EQ(outline(voxel_cart::build_entity_model(palette, entity, {})), c.shape)
            << int(c.role) << ' ' << int(c.look) << ' ' << int(c.variant);
    }
}

TEST(VoxelModels, WearTheSkinThatTheirCartHas) {
    SkinTexture skin;
    skin.texels.resize(1024);
    skin.palette = {Ramp{1, 2, 3, 0x0000FF, 5}};
    const std::vector<std::shared_ptr<const SkinTexture>> skins(2, std::make_shared<const SkinTexture>(skin));
    CartEntity entity;
    entity.look = EntityLook::box;
    entity.color = {90, 160, 220};
    for (const uint8_t number : {0, 1, 2, 3}) {
        entity.skin = number;
        VoxelPalette palette;
        const ChunkCells cells = voxel_cart::build_entity_model(palette, entity, skins);
        const bool red = palette.colors[cells[cell_index(8, 5, 8)]] == RGB{255, 0, 0};
        EXPECT_EQ(red, number == 1 || number == 2) << int{number};
    }
}
