#include "engine/base/file.h"
#include "engine/codec/json.h"
#include "engine/codec/png_dec.h"
#include "engine/render/render_context.h"
#include "engine/theme/pack/image.h"
#include "engine/theme/pack/metadata.h"
#include "engine/theme/pack/skin.h"
#include "engine/theme/pack/skin_sizes.h"
#include "engine/theme/pack/tab_card.h"
#include "engine/theme/pack/wav.h"
#include "engine/theme/pack/writer.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <unistd.h>

using namespace theme_pack;

namespace {

struct ThemePack : testing::Test {
    fs::path folder = fs::temp_directory_path() / text::format("keplow-pack-{}", ::getpid());
    RenderContext context{0, 1, 0};
    ThemeDef theme = BUILT_IN_THEMES[0];
    PackJob job{
        .context = context,
        .theme = theme,
        .pack = folder,
        .skin = folder / "skin",
        .extra = folder / "skin/extra",
        .icons = folder / "icons",
        .sound = folder / "sound",
        .bg_upright = blank_image(640, 480),
    };
    ~ThemePack() override { fs::remove_all(folder); }
};

PackImage one_pixel(uint32_t pixel) { return {{pixel}, 1, 1}; }

} // namespace

// --- Pictures ---

TEST(PackImage, BlendsWithAlpha) {
    struct Case {
        uint32_t below, above, result;
    };
    const Case cases[] = {
        {0, 0x80FF6401, 0x80803200},          // over nothing the colour itself gets weaker
        {0xFF000000, 0x80FF6401, 0xFF803200}, // the larger alpha stays
        {0x40112233, 0x00FFFFFF, 0x40112233},
        {0x40112233, 0xFF445566, 0xFF445566},
    };
    for (const auto& [below, above, result] : cases) {
        PackImage image = one_pixel(below);
        blend_image(image, one_pixel(above), 0, 0);
        EXPECT_EQ(image.pixels[0], result);
    }
}

TEST(PackImage, ClipsAtEveryEdge) {
    PackImage source = blank_image(3, 3);
    fill_rect(source, 0, 0, 9, 9, 0xFF0000FF);
    for (const auto& [x, y, covered] : {std::array{-2, -1, 2}, {2, 3, 2}, {1, 0, 9}, {4, 0, 0}, {0, -3, 0}}) {
        PackImage image = blank_image(4, 4);
        blend_image(image, source, x, y);
        EXPECT_EQ(std::ranges::count(image.pixels, 0xFF0000FF), covered) << x << ", " << y;
    }
    PackImage image = blank_image(20, 32);
    draw_text_centred(image, 10, 0, "A title much too long for the picture", 0xFFFFFFFF, 4);
    EXPECT_GT(std::ranges::count(image.pixels, 0xFFFFFFFF), 0);
}

TEST(PackImage, DarkensInSinglePrecision) {
    PackImage image = one_pixel(0x800AB4FF);
    darken(image, 0.35F);
    EXPECT_EQ(image.pixels[0], 0x80033F59U); // 0.35 x 180 is 63 here, and a little less in doubles
}

TEST(PackImage, TintsTheBackgroundWhereListsStand) {
    Canvas scene;
    for (size_t i = 0; i < Canvas::size(); ++i) scene[i] = static_cast<uint32_t>(i); // without alpha
    ThemeDef theme;
    theme.palette.card = {100, 200, 50};
    const PackImage image = upright_background(scene, theme);
    const auto untinted = [&](int x, int y) {
        return image.at(x, y) == (scene.at(x / 2 + 20, y / 2 + 20) | colour::OPAQUE);
    };
    EXPECT_TRUE(untinted(639, 479) && untinted(0, 59) && untinted(0, 420) && untinted(468, 200));
    // The scene has 182, 98 and 0 there.
    EXPECT_EQ(image.at(100, 100), colour::pixel(132, 159, 30));
    int tinted = 0;
    for (int x = 0; x < 640; ++x) tinted += !untinted(x, 60);
    EXPECT_GT(tinted, 383);
    EXPECT_LT(tinted, 468);
}

TEST_F(ThemePack, CardsLetTheBackgroundThrough) {
    constexpr size_t SETTINGS = 5;
    const PackImage plain = theme_pellago::tab_card_image(context, SETTINGS, false, theme);
    const PackImage focused = theme_pellago::tab_card_image(context, 99, true, theme);
    EXPECT_EQ(plain.at(13, 116), 0U);
    EXPECT_EQ(plain.at(14, 116), theme::outline_colour(theme));
    EXPECT_EQ(plain.at(20, 120), with_alpha(theme.palette.card, 208));
    EXPECT_EQ(plain.at(30, 194) >> 24, 208U);
    EXPECT_EQ(focused.at(10, 98), colour::pixel(theme.palette.accent));
    EXPECT_EQ(focused.at(72, 270), colour::pixel(theme.palette.accent));
    EXPECT_EQ(focused.at(56, 275), colour::pixel(theme.palette.muted));
}

// --- Files ---

TEST_F(ThemePack, HasEveryPictureOfTheMenus) {
    for (const auto step : {write_menu_pictures, write_tab_cards, write_symbols}) {
        const Result<> written = step(job);
        ASSERT_TRUE(written) << written.error();
    }
    for (const SkinSize& picture : SKIN_SIZES) {
        EXPECT_TRUE(fs::exists(job.skin / text::format("{}.png", picture.name))) << picture.name;
    }
}

TEST_F(ThemePack, ShowsItsIconsWhole) {
    fs::create_directories(job.icons);
    ASSERT_TRUE(write_previews(job));
    const DecodedImage picture = png_dec::load_file(job.icons / "preview.png").value();
    ASSERT_EQ(picture.height, 360U);
    const auto pixel = [&](size_t x, size_t y) { return picture.pixels.data() + 4 * (y * picture.width + x); };
    for (size_t x = 20; x < 230; ++x) { // the panel's edge, and no icon over it
        EXPECT_TRUE(std::equal(pixel(x, 357), pixel(x, 357) + 4, pixel(x + 1, 357))) << x;
    }
}

TEST_F(ThemePack, RefusesPicturesOfTheWrongSize) {
    EXPECT_EQ(save_skin(job.skin, "icon-game", blank_image(60, 60)).error(),
              "icon-game rendered 60x60, expected 1x60");
    EXPECT_FALSE(fs::exists(folder));
    EXPECT_TRUE(save_skin(job.skin, "Icon-Game", blank_image(60, 60)));
}

TEST_F(ThemePack, ClearsNoFolderButItsOwn) {
    const fs::path other = folder / "packs/other/config.json";
    ASSERT_TRUE(file::write_atomic(other, "{}"));
    for (const std::string name : {"", ".", "..", "../packs", "other/", "/"}) {
        theme.pack_folder = name;
        EXPECT_FALSE(write_theme_pack(context, theme, folder / "packs")) << name;
        EXPECT_TRUE(fs::exists(other)) << name;
    }
    theme.pack_folder = "new";
    EXPECT_EQ(write_theme_pack(context, theme, other).error(),
              text::format("mkdir {}/new/skin/extra: Not a directory", other.string()));
}

TEST_F(ThemePack, WritesTextsAsTheyAre) {
    fs::create_directories(folder);
    theme.title = R"(A "{}" AUTHOR \ FONT)";
    theme.author = "\x01é";
    theme.blurb = "Two\nlines";
    theme.palette.ink = {15, 22, 253};
    ASSERT_TRUE(write_metadata(job));
    const JsonValue config = json::parse(file::read(folder / "config.json").value()).value();
    EXPECT_EQ(json::get(config, "name").text(), theme.title);
    EXPECT_EQ(json::get(config, "author").text(), theme.author);
    EXPECT_EQ(json::get(config, "description").text(), theme.blurb);
    EXPECT_EQ(json::get(json::get(config, "list"), "color").text(), "#0F16FD");
    EXPECT_EQ(file::read(folder / "description.txt"), "Two\nlines\n");
}

TEST_F(ThemePack, WritesSounds) {
    const fs::path silence = folder / "new/silence.wav";
    ASSERT_TRUE(write_wav(silence, {}));
    using namespace std::string_literals;
    EXPECT_EQ(file::read(silence), "RIFF\x24\0\0\0WAVEfmt \x10\0\0\0\x01\0\x02\0\x44\xAC\0\0\x10\xB1\x02\0\x04\0\x10\0"
                                   "data\0\0\0\0"s);
    ASSERT_TRUE(write_click(job));
    const std::string click = file::read(job.sound / "change.wav").value();
    EXPECT_EQ(click.size(), 12844U);
    EXPECT_GT(std::ranges::count_if(click, [](char c) { return c != 0; }), 5000);
    EXPECT_EQ(write_wav(silence / "a.wav", {}).error(), "Not a directory");
}
