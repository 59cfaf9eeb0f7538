#include "app/export/export_job.h"
#include "app/export/tag_chip.h"
#include "engine/base/file.h"
#include "engine/base/text.h"
#include "engine/cart/read/load.h"
#include "engine/codec/png_dec.h"
#include "engine/render/colour.h"
#include "tests/app/full_card.h"

#include <gtest/gtest.h>

#include <unistd.h>

namespace {

TEST(TagChip, DarkensWhatLiesBehindIt) {
    struct Case {
        uint32_t scene;
        uint32_t band;
    };
    for (const Case& c : {Case{0xFFFFFFFF, colour::pixel(95, 96, 103)}, Case{0xFF000000, colour::pixel(13, 14, 21)}}) {
        Canvas canvas(c.scene);
        wallpaper::draw_tag_chip(Canvas(c.scene), {canvas.data(), canvas.size()}, FRAME_WIDTH, "12345678901234567890");
        for (const auto& [x, y] : {std::pair{227, 261}, {353, 261}, {227, 273}, {353, 273}}) {
            EXPECT_EQ(canvas.at(x, y), c.band);
        }
        for (const auto& [x, y] : {std::pair{226, 265}, {354, 265}, {300, 260}, {300, 274}}) {
            EXPECT_EQ(canvas.at(x, y), c.scene);
        }
    }
}

TEST(TagChip, LeavesSmallPicturesAlone) {
    const std::string text(58, 'x');
    for (const auto& [height, line] : {std::pair<int, std::string_view>{23, "x"}, {280, text}}) {
        std::vector<uint32_t> picture(static_cast<size_t>(FRAME_WIDTH * height));
        wallpaper::draw_tag_chip(Canvas(0xFFFFFFFF), picture, FRAME_WIDTH, line);
        EXPECT_EQ(picture, std::vector<uint32_t>(picture.size()));
    }
}

constexpr std::string_view POND = R"({"title": "Tiny Pond", "loop_secs": 4, "scene": {
    "paper": [200, 100, 50], "script": "function draw() ball(0, 0, 2 * cyc(1) / 6.3, 1, {0, 90, 0}) end"}})";

struct ZumletExport : testing::Test {
    const file::fs::path folder = file::fs::temp_directory_path() / text::format("keplow-export-{}", ::getpid());

    ~ZumletExport() override { file::fs::remove_all(folder); }

    std::optional<ExportResult> run(ExportKind kind, ScreenSize screen, std::string_view cart = POND) {
        Result<CartRecord> loop = cart::load_zumlet(cart);
        auto [sender, receiver] = make_channel<ExportResult>();
        zumlet::export_worker({std::move(*loop), kind, screen, "Tag", folder / "a" / "out"}, std::move(sender));
        return receiver.poll();
    }
};

TEST_F(ZumletExport, FillsTheScreenWithAPicture) {
    for (const ScreenSize& screen : {ScreenSize{640, 480}, ScreenSize{200, 100}, ScreenSize{1441, 1121}}) {
        const std::optional<ExportResult> result = run(ExportKind::Picture, screen);
        ASSERT_TRUE(result && *result);
        EXPECT_EQ((*result)->name, text::format("Zumlet-tiny-pond-{}x{}.png", screen.width, screen.height));
        const Result<DecodedImage> picture = png_dec::load_file((*result)->path);
        ASSERT_TRUE(picture);
        EXPECT_EQ(picture->width, screen.width);
        EXPECT_EQ(picture->height, screen.height);
        EXPECT_EQ(picture->pixels[0], 200) << "the border has the paper's colour";
    }
}

TEST_F(ZumletExport, LeavesNoHalfPictureOnAFullCard) {
    const FullCard full(1000);
    EXPECT_FALSE(run(ExportKind::Picture, {640, 480}).value());
    EXPECT_TRUE(file::fs::is_empty(folder / "a" / "out"));
}

TEST_F(ZumletExport, APaperThatFadesGoesOnBehindWhatReachesTheEdge) {
    constexpr std::string_view MEADOW = R"({"scene": {"paper": [200, 220, 240], "paper_bottom": [240, 160, 120],
        "script": "function bake() ground(-40, -4, 0, 4, 0, {0, 90, 0}) end"}})";
    const std::optional<ExportResult> result = run(ExportKind::HostPicture, {640, 480}, MEADOW);
    ASSERT_TRUE(result && *result);
    const DecodedImage picture = png_dec::load_file((*result)->path).value();
    const auto red = [&](size_t x, size_t y) { return int{picture.pixels[4 * (640 * y + x)]}; };
    const size_t left = (640 - FRAME_WIDTH) / 2;
    size_t covered = 0;
    for (size_t y = 0; y < 480; ++y) {
        covered += red(left, y) < 190;
        EXPECT_GE(red(left - 1, y), 200) << y;
        EXPECT_NEAR(red(left + FRAME_WIDTH - 1, y), red(left + FRAME_WIDTH, y), 7) << y; // a band at most
    }
    EXPECT_GT(covered, 20U);
}

TEST_F(ZumletExport, DoublesALoopForALargeScreen) {
    const std::optional<ExportResult> result = run(ExportKind::Loop, {720, 560});
    ASSERT_TRUE(result && *result);
    EXPECT_EQ((*result)->name, "Zumlet-tiny-pond-720x560.gif");
    EXPECT_TRUE(file::read((*result)->path)->starts_with("GIF89a"));
}

TEST_F(ZumletExport, SavesNothingOfASceneThatFails) {
    constexpr std::string_view TORN = R"({"scene": {"script": "function draw(t) if t > 0.1 then fly() end end"}})";
    for (const ExportKind kind : {ExportKind::Picture, ExportKind::Loop}) {
        const std::optional<ExportResult> result = run(kind, {640, 480}, TORN);
        ASSERT_TRUE(result && !*result);
        EXPECT_TRUE(result->error().contains("fly")) << result->error();
    }
    EXPECT_FALSE(file::fs::exists(folder));
}

TEST_F(ZumletExport, TellsWhyItFailed) {
    file::fs::create_directories(folder);
    ASSERT_TRUE(file::write(folder / "a", "a file where the folder should be"));
    const std::optional<ExportResult> result = run(ExportKind::Picture, {});
    ASSERT_TRUE(result && !*result);
    EXPECT_EQ(result->error(), "Not a directory");
}

} // namespace
