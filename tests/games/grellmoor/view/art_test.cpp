#include "games/grellmoor/view/art.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>

namespace grellmoor {
namespace {

using Slots = std::vector<uint8_t>;

uint8_t slot_at(const CoreSprite& sprite, uint32_t x, uint32_t y) { return sprite.indices[y * sprite.width + x]; }

TEST(GrellmoorArt, TakesTheFirstFittingLetter) {
    constexpr std::array<std::string_view, 3> ROWS = {"ab", "k?za", ""};
    constexpr std::array<KeyColour, 4> KEY = {{{'a', 5}, {'a', 6}, {'k', 7}, {'z', 0}}};
    const CoreSprite sprite = sprite_from_rows(ROWS, KEY);
    EXPECT_EQ(sprite.width, 4U);
    EXPECT_EQ(sprite.indices, (Slots{5, 0, 0, 0, 7, 0, 0, 5, 0, 0, 0, 0}));
    EXPECT_EQ(sprite.normal_x[6], 0); // nothing is there
    EXPECT_EQ(sprite_from_rows(ROWS, head_key(KEY)).indices, (Slots{5, 0, 0, 0, 59, 0, 0, 5, 0, 0, 0, 0}));
}

TEST(GrellmoorArt, DrawsEverySprite) {
    const std::array<CoreSprite, SPRITE_COUNT> sprites = build_art();
    const auto sprite = [&sprites](Sprite which) -> const CoreSprite& { return sprites[static_cast<size_t>(which)]; };
    for (const CoreSprite& each : sprites) EXPECT_GT(std::ranges::count_if(each.indices, std::identity{}), 3);

    EXPECT_EQ(sprite(Sprite::FarmerHead).width, 6U); // its first row is shorter
    EXPECT_EQ(slot_at(sprite(Sprite::FarmerHead), 5, 0), 0);
    EXPECT_EQ(slot_at(sprite(Sprite::VagrantHead), 4, 3), 59); // the same letter is skin here
    EXPECT_EQ(slot_at(sprite(Sprite::MountHead), 4, 3), 79);   // and an eye there
    EXPECT_EQ(sprite(Sprite::MountBody).height, 8U);
    EXPECT_EQ(sprite(Sprite::Purse).indices[2], 16);
}

TEST(GrellmoorArt, GrowsTreesToTheirMeasures) {
    struct Case {
        uint32_t trunk, crown;
        int32_t chops;
    };
    constexpr std::array<Case, TREE_ART_COUNT> CASES = {
        {{46, 53, 12}, {46, 52, 12}, {36, 42, 8}, {41, 48, 8}, {44, 51, 8}, {36, 43, 8}, {47, 53, 12}, {44, 50, 8}}};
    for (uint32_t art = 0; art < TREE_ART_COUNT; ++art) {
        const TreeArt tree = tree_art(art);
        EXPECT_EQ(tree.trunk.height, CASES[art].trunk) << art;
        EXPECT_EQ(tree.crown.height, CASES[art].crown) << art;
        EXPECT_EQ(full_chops(art), CASES[art].chops) << art;
        EXPECT_EQ(std::ranges::count(tree.crown.indices, 86) > 300, art == 3 || art == 7) << art; // autumn
    }
}

TEST(GrellmoorArt, BuildsFromTheGroundToTheTop) {
    for (size_t i = 0; i < STRUCTURE_COUNT; ++i) {
        const auto structure = static_cast<Structure>(i);
        const StructurePlan& plan = plan_of(structure);
        const CoreSprite sprite = structure_sprite(structure);
        EXPECT_EQ(sprite.indices.size(), size_t{plan.width} * plan.height) << i;
        int32_t ground = static_cast<int32_t>(plan.height);
        for (const BuildSlice& slice : cut_sheet(sprite, plan.slices())) {
            ground -= static_cast<int32_t>(slice.finished.height);
            EXPECT_EQ(slice.scaffold.height, slice.finished.height) << i;
            EXPECT_GT(std::ranges::count(slice.scaffold.indices, 88), 0) << i;
        }
        EXPECT_EQ(ground, 0) << i;
        EXPECT_TRUE(std::ranges::any_of(std::span(sprite.indices).last(plan.width), std::identity{})) << i;
    }
}

TEST(GrellmoorArt, CutsSlicesAndTheirScaffolds) {
    constexpr std::array<std::string_view, 4> ROWS = {"aaaaa", "aaaaa", "aaa.a", "aaaaa"};
    constexpr std::array<KeyColour, 1> KEY = {{{'a', 3}}};
    constexpr std::array<RowRange, 4> RANGES = {{{0, 2}, {2, 9}, {3, 1}, {-2, 1}}};
    const CoreSprite sheet = sprite_from_rows(ROWS, KEY);
    const std::vector<BuildSlice> slices = cut_sheet(sheet, RANGES);
    ASSERT_EQ(slices.size(), 4U);

    EXPECT_EQ(slices[0].finished.indices, Slots(10, 3));
    EXPECT_EQ(slices[0].scaffold.indices, (Slots{88, 0, 88, 0, 88, 0, 0, 0, 0, 0}));
    EXPECT_EQ(slices[1].finished.height, 2U); // the sheet ends there
    EXPECT_EQ(slices[1].scaffold.indices, (Slots{88, 0, 88, 0, 88, 0, 0, 0, 88, 0}));
    EXPECT_TRUE(std::ranges::equal(slices[1].scaffold.normal_y, std::span(sheet.normal_y).last(10)));
    EXPECT_EQ(slices[2].finished.height, 0U);
    EXPECT_EQ(slices[2].finished.width, 5U);
    EXPECT_EQ(slices[3].scaffold.indices, (Slots{88, 0, 0, 0, 88})); // only a slice from row 0 has a top rim
}

TEST(GrellmoorArt, PaintsStallsTentAndRift) {
    const CoreSprite stall = stall_sprite(10);
    EXPECT_EQ(stall.height, 28U);
    EXPECT_EQ(slot_at(stall, 3, 0), 78);
    EXPECT_EQ(slot_at(stall, 6, 0), 10);
    EXPECT_EQ(slot_at(stall, 2, 0), 0);
    EXPECT_EQ(slot_at(stall, 1, 8), 0);
    EXPECT_EQ(slot_at(stall, 24, 27), 23);
    EXPECT_EQ(slot_at(stall, 24, 18), 24);

    const CoreSprite camp = camp_sprite();
    EXPECT_EQ(slot_at(camp, 12, 0), 23);
    EXPECT_EQ(slot_at(camp, 0, 15), 43);
    EXPECT_EQ(slot_at(camp, 23, 15), 44);
    EXPECT_EQ(slot_at(camp, 10, 8), 42);

    const CoreSprite rift = rift_sprite();
    EXPECT_EQ(slot_at(rift, 0, 0), 0);
    EXPECT_EQ(slot_at(rift, 23, 57), 67);
    EXPECT_EQ(slot_at(rift, 23, 12), 69);
    EXPECT_EQ(slot_at(rift, 0, 57), 0); // exactly on the rim's outer edge
}

} // namespace
} // namespace grellmoor
