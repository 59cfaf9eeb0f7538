/*
 * Renders small sample pictures from the JSON text of a prop or an entity and checks single pixels
 * or whether the picture is blank, meaning filled with the panel colour.
 */
#include "app/studio/editor/style_sample.h"
#include "engine/render/colour.h"
#include "engine/ui/colours.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

bool is_blank(const std::vector<uint32_t>& picture) {
    return std::ranges::all_of(picture, [](uint32_t pixel) { return pixel == ui::PANEL; });
}

} // namespace

TEST(StyleSample, ShowsAPropOrAnEntity) {
    constexpr std::string_view TOWER = R"({"kind": "tower", "x": 0, "y": 0})";
    const std::vector<uint32_t> tower = studio::render_style_sample(0, TOWER, {}, 72, 56);
    EXPECT_EQ(tower.size(), 72 * 56);
    EXPECT_FALSE(is_blank(tower));
    // A small thing is brought near: the picture's middle is the red box.
    constexpr std::string_view BOX =
        R"({"role": "npc", "look": "box", "color": [250, 20, 20], "size": 1.5, "at": [0, 0]})";
    const std::vector<uint32_t> box = studio::render_style_sample(0, {}, BOX, 72, 56);
    // Pixels lie row by row, so row 28, column 36 of the 72 x 56 picture is at 28 * 72 + 36 =
    // 2052.
    const uint32_t middle = box[28 * 72 + 36];
    EXPECT_GT(colour::red(middle), 2 * colour::green(middle));
}

TEST(StyleSample, IsBlankWithNothingToSee) {
    const ui::ThemeScope theme(3);
    EXPECT_TRUE(is_blank(studio::render_style_sample(0, {}, {}, 72, 56)));
    // JSON that breaks off gives a blank picture, just like no text at all.
    EXPECT_TRUE(is_blank(studio::render_style_sample(0, R"({"kind": )", {}, 72, 56)));
}
