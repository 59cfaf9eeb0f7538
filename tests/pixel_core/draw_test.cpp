#include "engine/pixel_core/pixel_core.h"

#include <gtest/gtest.h>

#include <memory>

namespace {

constexpr std::array<uint32_t, 2> GREYS = {0x202020, 0xE0E0E0};

CoreSprite make_sprite(std::initializer_list<std::string_view> rows, std::string_view key) {
    return CoreSprite::from_ascii(std::span(rows.begin(), rows.size()), key);
}

TEST(CoreSprite, CountsCharactersAndMapsThemByTheKey) {
    const CoreSprite sprite = make_sprite({"é", "aéb?", ""}, "aéba");
    EXPECT_EQ(sprite.width, 4U);
    EXPECT_EQ(sprite.height, 3U);
    EXPECT_EQ(sprite.indices, (std::vector<uint8_t>{2, 0, 0, 0, 1, 2, 3, 0, 0, 0, 0, 0}));
    EXPECT_EQ(make_sprite({}, "a").indices.size(), 0U);
}

TEST(CoreSprite, FacesTheOpenSides) {
    const CoreSprite line = make_sprite({"x", "x", "x", "x", "x", "x", "x", "x", "x"}, "x");
    EXPECT_EQ(line.normal_x, std::vector<int8_t>(9));
    EXPECT_EQ(line.normal_y, (std::vector<int8_t>{-127, -127, -127, 0, 0, 0, 106, 106, 106}));
    EXPECT_EQ(make_sprite({"x"}, "x").normal_y[0], 0);
}

struct CoreDrawing : testing::Test {
    static inline std::unique_ptr<PixelCore> shared; // its palette takes long to build
    PixelCore& core = [] () -> PixelCore& {
        if (!shared) shared = std::make_unique<PixelCore>(GREYS);
        return *shared;
    }();
    CoreDrawing() { core.begin_frame(100, 0); }

    const GPixel& at(int x, int y) const { return core.gbuf.at(x, y); }
};

TEST_F(CoreDrawing, KeepsWhatIsNearer) {
    core.fill_bevel_rect(110, 10, 1, 1, 0x112233, BevelProfile::Framed, 50, 7, 2);
    EXPECT_EQ(at(10, 10), (GPixel{0xFF112233, 50, -90, -95, 7, 2, 255, 0, 1}));
    core.fill_bevel_rect(110, 10, 1, 1, 0x445566, BevelProfile::Flat, 51, 0, 0);
    EXPECT_EQ(at(10, 10).albedo, 0xFF112233);
    core.fill_bevel_rect(90, -5, 400, 400, 0x445566, BevelProfile::Flat, 50, 0, 0);
    EXPECT_EQ(at(10, 10).albedo, 0xFF445566);
    EXPECT_EQ(at(359, 279).albedo, 0xFF445566);
}

TEST_F(CoreDrawing, BlitsWithTheColoursItIsGiven) {
    CoreSprite sprite = make_sprite({"ab", "ab"}, "ab");
    sprite.normal_x[0] = -128;
    const std::array<uint32_t, 1> colours = {0x804020};
    const std::array<uint8_t, 1> emissions = {60};
    BlitOptions options{.flash = 0.5F, .flip = true, .layer = 40, .material = 2, .occluder = 9};
    core.blit_sprite(sprite, colours, emissions, 111, 20, options);
    EXPECT_EQ(at(11, 18), (GPixel{0xFFBF9F8F, 40, 127, sprite.normal_y[0], 60, 2, 255, 9, 1}));
    EXPECT_EQ(at(10, 19).albedo, 0xFFFF7FFF); // no second colour: magenta, whitened
    EXPECT_EQ(at(10, 19).emission, 0);
    options.flash = 0.6F;
    core.blit_sprite(sprite, colours, emissions, 111, 20, options);
    EXPECT_EQ(at(10, 19).emission, 54);
    EXPECT_EQ(at(10, 17).layer, 255);
    EXPECT_EQ(at(12, 18).layer, 255);
}

TEST_F(CoreDrawing, OutlinesBehindTheSpriteAndScales) {
    const CoreSprite dot = make_sprite({"a"}, "a");
    BlitOptions options{.outline = 0x010203, .layer = 40};
    options.scale_x = 3;
    core.blit_sprite(dot, GREYS, {}, 150.5F, 50, options);
    const auto layers = [&](int y) {
        std::vector<int> row;
        for (int x = 48; x < 53; ++x) row.push_back(at(x, y).layer);
        return row;
    };
    EXPECT_EQ(layers(48), (std::vector{255, 41, 41, 41, 255}));
    EXPECT_EQ(layers(49), (std::vector{41, 40, 40, 40, 41}));
    EXPECT_EQ(at(48, 49).albedo, 0xFF010203);

    options.outline.reset();
    core.blit_sprite_rotated(dot, {}, 250.5F, 50, 0.005F, options); // as good as upright: still scaled
    EXPECT_EQ(at(149, 49).albedo, 0xFF000000 | ART_PALETTE[0]);
    EXPECT_EQ(at(151, 49).layer, 40);
    core.blit_sprite_rotated(dot, {}, 250, 80, 3.14159F, options); // upside down below its pivot
    EXPECT_EQ(at(149, 80).layer == 40 || at(150, 80).layer == 40, true);
    EXPECT_EQ(at(152, 80).layer, 255);
    core.blit_sprite({}, GREYS, {}, 200, 100, options); // nothing to draw
}

TEST_F(CoreDrawing, DrawsLinesRodsStrokesAndEllipses) {
    core.draw_rod(0xAAAAAA, 2, 60, 110, 30.5F, 120, 30.5F);
    EXPECT_EQ(at(15, 30).normal_y, -110);
    EXPECT_EQ(at(15, 31).normal_y, 70);
    EXPECT_EQ(at(15, 32).layer, 255);

    core.draw_line(0xBBBBBB, 60, 0, 110, 60, 120, 60, 0.65F, 0);
    EXPECT_EQ(at(15, 60).normal_y, -40);
    EXPECT_EQ(at(15, 61).layer, 255);
    core.draw_line(0xBBBBBB, 60, 0, 110, 90, 120, 90, 1, 0);
    EXPECT_EQ(at(15, 91).layer, 60);
    EXPECT_EQ(at(15, 92).layer, 255);

    constexpr std::array<Vec2, 3> POINTS = {{{110, 130}, {130, 130}, {150, 130}}};
    core.stroke_polyline(POINTS, 0xCCCCCC, 9, 1, 0x333333, 60);
    const auto thickness = [&](int x) {
        int rows = 0;
        for (int y = 120; y < 140; ++y) rows += at(x, y).layer == 60;
        return rows;
    };
    EXPECT_EQ(thickness(12), 9);
    EXPECT_EQ(thickness(30), 5); // half-way along the whole stroke
    EXPECT_EQ(thickness(50), 1);
    EXPECT_EQ(at(12, 133).albedo, 0xFF333333);

    core.fill_ellipse(200, 200, 0, 5, 0xDDDDDD, 60, 0, 0);
    EXPECT_EQ(at(100, 200).layer, 255);
    core.fill_ellipse(200, 200, 4, 2, 0xDDDDDD, 60, 0, 0);
    EXPECT_EQ(at(104, 200).normal_x, 105);
    EXPECT_EQ(at(104, 201).layer, 255);
}

} // namespace
