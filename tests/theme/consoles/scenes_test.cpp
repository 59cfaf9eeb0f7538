#include "engine/render/render_context.h"
#include "engine/theme/consoles/kit.h"
#include "engine/theme/consoles/models.h"
#include "engine/theme/consoles/scenes.h"
#include "engine/theme/pack/icons.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <set>

namespace {

// Sees the ground from straight above; kit boxes are solid at this zoom, and gaps between keys stay open.
struct ConsoleKit : testing::Test {
    RenderContext context{0, 0, 0};

    ConsoleKit() {
        context.zoom = 22;
        context.yaw_cos = context.elev_sin = 1;
        context.yaw_sin = context.elev_cos = 0;
        context.clear();
    }
    bool drawn(float x, float y) const {
        return context.frame_depth.at(num::to_i32(180 + 22 * x), num::to_i32(context.centre_y + 22 * y)) > EMPTY_BELOW;
    }
    // How many rectangles of a colour lie on the picture.
    int rectangles(uint32_t colour) const {
        const uint32_t pixel = colour | colour::OPAQUE;
        int corners = 0;
        for (int y = 1; y < FRAME_HEIGHT; ++y) {
            for (int x = 1; x < FRAME_WIDTH; ++x) {
                const Canvas& frame = context.frame_colour;
                corners += frame.at(x, y) == pixel && frame.at(x - 1, y) != pixel && frame.at(x, y - 1) != pixel;
            }
        }
        return corners;
    }
};

} // namespace

TEST_F(ConsoleKit, ALargeRadiusMakesADisc) {
    theme_consoles::draw_rounded_slab(context, theme_consoles::DECK, -2, -2, 0, 2, 2, 0.5F, 9);
    for (const float side : {-1.0F, 1.0F}) {
        EXPECT_TRUE(drawn(1.9F * side, 0));
        EXPECT_TRUE(drawn(0, 1.9F * side));
        for (const float other : {-1.0F, 1.0F}) {
            EXPECT_TRUE(drawn(1.3F * side, 1.3F * other));
            EXPECT_FALSE(drawn(1.55F * side, 1.55F * other));
        }
    }
}

TEST_F(ConsoleKit, KeysFillTheirKeyboard) {
    struct Case {
        int rows;
        float width;
        float depth;
        int keys;
    };
    constexpr uint32_t KEYS = colour::rgb(200, 100, 50);
    for (const auto& [rows, width, depth, keys] : {Case{4, 5.2F, 1.6F, 60}, {3, 4, 1.2F, 33}, {4, 5, 2.4F, 56},
                                                   {5, 5.4F, 2, 75}, {5, 5.4F, 1.3F, 45}, {4, 0.3F, 2, 0}}) {
        context.clear();
        theme_consoles::draw_keyboard(context, theme_consoles::DARK, KEYS, rows, 0, 0, width, depth);
        EXPECT_EQ(rectangles(KEYS), keys) << rows << " rows, " << width << " x " << depth;
    }
}

TEST(ConsoleModels, EveryFolderHasOne) {
    std::multiset<std::string_view> tags;
    for (const auto models : {theme_consoles::handheld_models(), theme_consoles::cartridge_console_models(),
                              theme_consoles::disc_console_models(), theme_consoles::computer_models(),
                              theme_consoles::other_models()}) {
        for (const theme_consoles::ConsoleModel& model : models) tags.insert(model.tag);
    }
    EXPECT_EQ(tags, std::multiset<std::string_view>(theme_consoles::CONSOLE_TAGS.begin(),
                                                    theme_consoles::CONSOLE_TAGS.end()));
}

TEST(ConsoleIcons, AnIconDoesNotDependOnTheOneBefore) {
    RenderContext context(0, 1.3F, -0.12F);
    const IconSprite console = theme_consoles::render_console_icon(context, "fc");
    const IconSprite plain = theme_consoles::render_console_icon(context, "FC");
    EXPECT_NE(console.pixels, plain.pixels) << "tags are case-sensitive";
    EXPECT_EQ(theme_consoles::render_console_icon(context, "no such console").pixels, plain.pixels);
    EXPECT_EQ(theme_consoles::render_console_icon(context, "fc").pixels, console.pixels);
}

TEST(ConsoleIcons, TheConsoleStandsOverItsShadow) {
    RenderContext context(0, 1.3F, -0.12F);
    for (const std::string_view tag : {"gba", "segacd"}) {
        const PackImage icon = theme_consoles::console_icon_image(context, tag);
        ASSERT_EQ(icon.width, 120);
        ASSERT_EQ(icon.height, 130);
        int left = icon.width;
        int right = 0;
        int bottom = 0;
        uint32_t shadow = 0;
        for (int y = 0; y < icon.height; ++y) {
            for (int x = 0; x < icon.width; ++x) {
                const uint32_t alpha = icon.at(x, y) >> 24;
                if (alpha == 255) {
                    left = std::min(left, x);
                    right = std::max(right, x);
                    bottom = y;
                } else {
                    shadow = std::max(shadow, alpha);
                }
            }
        }
        EXPECT_EQ(bottom, 121) << tag;
        EXPECT_NEAR(left + right, 119, 2) << tag;
        EXPECT_GT(right - left, 80) << tag;
        EXPECT_EQ(shadow, 60) << tag;
    }
    EXPECT_EQ(theme_pellago::kit_scale, 1);
}

TEST(AppIcons, UnknownAppsGetTheStar) {
    EXPECT_EQ(theme_pack::app_icon_kind("battery_monitor"), HeroPropKind::Battery);
    EXPECT_EQ(theme_pack::app_icon_kind("otaupdate"), HeroPropKind::CircularArrow) << "has a kind, though no icon";
    EXPECT_EQ(theme_pack::app_icon_kind("Search"), HeroPropKind::Star);
}
