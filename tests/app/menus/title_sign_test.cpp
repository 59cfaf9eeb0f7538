#include "app/menus/title_sign_kit.h"
#include "engine/render/colour.h"

#include <gtest/gtest.h>

#include <cmath>
#include <map>
#include <set>

using namespace title_sign;

namespace {

constexpr SignStyle STYLES[]{SignStyle::Plaza, SignStyle::Blocks, SignStyle::Hillside, SignStyle::Signboard};

Canvas picture(SignStyle style, float seconds, int top = 0) {
    Canvas canvas;
    draw(canvas, style, seconds, top);
    return canvas;
}

Canvas at_tick(SignStyle style, int tick) { return picture(style, static_cast<float>(tick) / 8.0F); }

uint32_t pixel(uint32_t rgb) { return colour::swap_red_blue(rgb) | colour::OPAQUE; }

uint32_t pixel_at(const SignCanvas& canvas, int x, int y) {
    return canvas.pixels[static_cast<size_t>(y * WIDTH + x)];
}

} // namespace

TEST(TitleSign, MovesOneLetterAfterAnotherAndThenRests) {
    for (const SignStyle style : STYLES) {
        const Canvas still = at_tick(style, 0);
        for (int tick = 0; tick < 32; ++tick) {
            const bool moves = tick % 3 != 0 && tick / 3 < static_cast<int>(TITLE.size());
            EXPECT_EQ(at_tick(style, tick) != still, moves) << "style " << int(style) << ", tick " << tick;
        }
        EXPECT_EQ(at_tick(style, 32 + 4), at_tick(style, 4));
        for (const float seconds : {-0.2F, -1e30F, NAN}) EXPECT_EQ(picture(style, seconds), still) << seconds;
    }
}

TEST(TitleSign, AGlintLightensItsLetterAndMostOfAllABand) {
    const SignLayer layer = build_layer(build_signboard);
    const SignLetter& letter = layer.letters[1];
    const auto diagonals = [&](const Canvas& canvas, uint32_t colour) {
        std::set<int> found;
        for (const uint32_t at : letter.pixels) {
            const int x = static_cast<int>(at) % WIDTH, y = static_cast<int>(at) / WIDTH;
            if (canvas.at(28 + x, y) == colour) found.insert(x + y - letter.first_diagonal);
        }
        return found;
    };
    // The E covers diagonals 0 to 46; its colour is F8D799.
    ASSERT_EQ(letter.last_diagonal - letter.first_diagonal, 46);
    EXPECT_EQ(diagonals(at_tick(SignStyle::Signboard, 4), pixel(0xFEFAF2)), std::set<int>{11});
    EXPECT_EQ(diagonals(at_tick(SignStyle::Signboard, 5), pixel(0xFEFAF2)), std::set<int>{34});
    const std::set<int> pale = diagonals(at_tick(SignStyle::Signboard, 4), pixel(0xF8DCA5));
    EXPECT_TRUE(pale.contains(3) && !pale.contains(4) && !pale.contains(18) && pale.contains(19));
    EXPECT_TRUE(diagonals(at_tick(SignStyle::Signboard, 4), pixel(0xF8D799)).empty());
}

TEST(TitleSign, ABlockHopsTwoPixelsThenOne) {
    const Canvas still = at_tick(SignStyle::Blocks, 0);
    const std::pair<int, int> lifts[]{{16, 2}, {17, 1}};
    for (const auto& [tick, lift] : lifts) {
        const Canvas hop = at_tick(SignStyle::Blocks, tick);
        for (int y = 30; y < 70; ++y) EXPECT_EQ(hop.at(215, y - lift), still.at(215, y)) << "the W, row " << y;
        for (int y = 30; y < 80; ++y) EXPECT_EQ(hop.at(170, y), still.at(170, y)) << "the L, row " << y;
    }
}

TEST(TitleSign, ClipsToTheFrame) {
    for (const SignStyle style : STYLES) {
        const Canvas whole = picture(style, 0.5F, 100);
        for (const int top : {-112, -60, 230, 280, 5000}) {
            const Canvas cut = picture(style, 0.5F, top);
            for (int y = 0; y < FRAME_HEIGHT; ++y) {
                const int from = y - top + 100;
                for (int x = 0; x < FRAME_WIDTH; ++x) {
                    const uint32_t expected = inside_frame(x, from) ? whole.at(x, from) : 0;
                    ASSERT_EQ(cut.at(x, y), expected) << "top " << top << " at " << x << ", " << y;
                }
            }
        }
    }
    Canvas canvas;
    const uint32_t pixels[]{1, 2, 3, 4, 0, 6};
    blit_sprite(canvas, pixels, 3, -1, 279);
    blit_sprite(canvas, pixels, 3, 358, -1);
    const std::map<std::pair<int, int>, uint32_t> written{{{0, 279}, 2}, {{1, 279}, 3}, {{358, 0}, 4}};
    for (const auto& [place, value] : written) EXPECT_EQ(canvas.at(place.first, place.second), value);
    EXPECT_EQ(std::count(canvas.begin(), canvas.end(), 0U), static_cast<long>(FRAME_PIXELS - written.size()));
}

TEST(TitleSign, SaysWhereTheLogoBelongs) {
    Canvas canvas;
    const LogoSlot expected[]{{40, 72, 41}, {45, 59, 23}, {40, 65, 43}, {50, 42, 49}};
    for (size_t i = 0; i < 4; ++i) {
        const LogoSlot slot = draw(canvas, STYLES[i], 1.7F, 10);
        EXPECT_EQ(std::tuple(slot.x, slot.y, slot.size), std::tuple(expected[i].x, expected[i].y, expected[i].size));
    }
}

TEST(TitleSign, OnlyWhatIsLeftOfALetterBelongsToIt) {
    const SignLayer layer = build_layer([](SignCanvas& canvas) {
        canvas.letter = 2;
        fill_box(canvas, 10, 5, 4, 1, 0xFFFFFF);
        canvas.letter = NO_LETTER;
        plot(canvas, 10, 5, 0x000000);
    });
    EXPECT_EQ(layer.letters[2].pixels, (std::vector<uint32_t>{5 * WIDTH + 11, 5 * WIDTH + 12, 5 * WIDTH + 13}));
    EXPECT_EQ(layer.letters[2].first_diagonal, 16);
    EXPECT_EQ(layer.letters[2].last_diagonal, 18);
    EXPECT_TRUE(layer.letters[0].pixels.empty());

    // The faces of slanted letters glint, their sides don't.
    const SignLayer hillside = build_layer(build_hillside);
    const std::set<uint32_t> face{pixel(SUNSET_LETTERS.face), pixel(SUNSET_LETTERS.highlight),
                                  pixel(SUNSET_LETTERS.speckle)};
    for (const SignLetter& letter : hillside.letters) {
        EXPECT_GT(letter.pixels.size(), 200U);
        for (const uint32_t at : letter.pixels) ASSERT_TRUE(face.contains(hillside.pixels[at]));
    }
}

TEST(TitleSign, FillsPolygons) {
    constexpr uint32_t FILL = 0x00FF00, OUTLINE = 0xFF0000;
    SignCanvas flat;
    fill_polygon(flat, {{5, 9}, {9, 9}, {7, 9}}, FILL, OUTLINE);
    EXPECT_EQ(std::ranges::count(flat.pixels, pixel(OUTLINE)), 5);
    EXPECT_EQ(std::ranges::count(flat.pixels, pixel(FILL)), 0);

    SignCanvas cut; // its upper and its left half lie outside
    fill_polygon(cut, {{-4, -4}, {4, -4}, {4, 4}, {-4, 4}}, FILL, OUTLINE);
    EXPECT_EQ(std::ranges::count(cut.pixels, pixel(FILL)), 16);
    EXPECT_EQ(std::ranges::count(cut.pixels, pixel(OUTLINE)), 9);

    SignCanvas notched; // like an M
    fill_polygon(notched, {{0, 0}, {10, 10}, {20, 0}, {20, 20}, {0, 20}}, FILL, OUTLINE);
    EXPECT_EQ(pixel_at(notched, 10, 5), 0U);
    EXPECT_EQ(pixel_at(notched, 2, 5), pixel(FILL));
    EXPECT_EQ(pixel_at(notched, 18, 5), pixel(FILL));
}

TEST(TitleSign, BlocksRiseWithTheirWidthUpToALimit) {
    const std::pair<int, int> cases[]{{24, 3}, {39, 4}, {40, 5}, {58, 5}};
    for (const auto& [width, slope] : cases) {
        SignCanvas canvas;
        fill_sheared_box(canvas, 10, 50, width + 1, 10, 10, width, 0xFFFFFF, INK);
        EXPECT_NE(pixel_at(canvas, 10, 50), 0U);
        EXPECT_EQ(pixel_at(canvas, 10, 49), 0U);
        EXPECT_NE(pixel_at(canvas, 10 + width, 50 - slope), 0U);
        EXPECT_EQ(pixel_at(canvas, 10 + width, 49 - slope), 0U);
    }
}

TEST(TitleSignDeathTest, StopsAtBrokenPictures) {
    EXPECT_DEATH(build_layer([](SignCanvas& canvas) {
                     canvas.letter = TITLE.size();
                     plot(canvas, 0, 0, INK);
                 }),
                 "a pixel of no letter");
    EXPECT_DEATH(crop_sprite(SignCanvas{}, 300, 0, 5, 5), "leaves the canvas");
}
