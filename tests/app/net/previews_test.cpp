#include "app/net/previews.h"

#include "engine/base/file.h"
#include "engine/codec/png_enc.h"
#include "engine/render/colour.h"
#include "tests/app/net/fake_curl.h"

#include <gtest/gtest.h>

#include <unistd.h>

namespace {

namespace fs = file::fs;

constexpr uint32_t BLUE = colour::pixel(0, 0, 200);

// Blue at even columns and rows, else white.
std::string dotted_png(uint32_t width, uint32_t height) {
    std::vector<uint32_t> pixels;
    for (uint32_t i = 0; i < width * height; ++i) {
        pixels.push_back(i % width % 2 == 0 && i / width % 2 == 0 ? BLUE : colour::pixel(255, 255, 255));
    }
    return png::encode(width, height, pixels);
}

// A file that stands beside the program while this lives.
struct ShippedFile {
    fs::path path;

    ShippedFile(const fs::path& name, std::string_view bytes) : path(file::program_folder() / name) {
        fs::create_directories(path.parent_path());
        EXPECT_TRUE(file::write(path, bytes));
    }
    ~ShippedFile() { fs::remove(path); }
};

std::optional<PreviewReply> answer(PreviewRequest request) {
    auto [sender, receiver] = make_channel<PreviewReply>();
    previews::fetch_preview_worker(std::move(request), std::move(sender));
    std::optional<PreviewReply> reply = receiver.poll();
    EXPECT_TRUE(receiver.closed());
    return reply;
}

} // namespace

TEST(Previews, ShrinkByAveragingBlocks) {
    const std::vector<uint32_t> source{colour::rgb(10, 0, 0), colour::rgb(21, 0, 0), colour::rgb(1, 9, 0),
                                       colour::rgb(1, 9, 0),  colour::rgb(3, 9, 0)};
    EXPECT_EQ(previews::downscale_box(source, 5, 1, 2, 1),
              (std::vector{colour::pixel(15, 0, 0), colour::pixel(1, 9, 0)}));
    EXPECT_EQ(previews::downscale_box(std::vector{BLUE}, 1, 1, 2, 2), std::vector(4, BLUE));
}

TEST(Previews, TakeTheNearestPixelsOfOtherSizes) {
    const std::optional<CardImages> images = previews::decode_preview(dotted_png(720, 560));
    ASSERT_TRUE(images);
    EXPECT_EQ(images->large, std::vector(size_t{164} * 128, BLUE));
    EXPECT_EQ(images->small, std::vector(size_t{102} * 79, BLUE));
    EXPECT_TRUE(previews::decode_preview(dotted_png(1, 1)));
    EXPECT_FALSE(previews::decode_preview("not a picture"));
}

TEST(Previews, ThatComeWithTheProgramStayInTheirFolder) {
    const std::string name = text::format("Test_preview-{}", ::getpid());
    const ShippedFile right(fs::path("previews") / (name + ".png"), dotted_png(360, 280));
    const ShippedFile large(fs::path("previews") / (name + "-large.png"), dotted_png(640, 480));
    const ShippedFile outside(name + ".png", dotted_png(360, 280));
    EXPECT_TRUE(previews::load_cached_preview(name));
    for (const std::string& wrong : {name + "-large", "../" + name, std::string(), name + ".png", name + "-none"}) {
        EXPECT_FALSE(previews::load_cached_preview(wrong)) << wrong;
    }
    const std::optional<PreviewReply> reply = answer({.id = "any id", .server = "", .local_name = name});
    ASSERT_TRUE(reply && reply->images);
    EXPECT_EQ(reply->id, "any id");
    EXPECT_EQ(reply->images->large.size(), size_t{164} * 128);
}

TEST(Previews, AreOnlyAskedForByProperRequests) {
    const std::pair<const char*, const char*> cases[] = {
        {"abc", "https://host"},  {"abcdefghijklm", "https://host"}, {"abCd", "https://host"},
        {"ab_d", "https://host"}, {"../a", "https://host"},          {"abcd", "http://host"},
    };
    for (const auto& [id, server] : cases) {
        const std::optional<PreviewReply> reply = answer({.id = id, .server = server, .local_name = ""});
        ASSERT_TRUE(reply);
        EXPECT_EQ(reply->id, id);
        EXPECT_FALSE(reply->images);
    }
}

TEST(Previews, OfTheServerHaveALimit) {
    const FakeCurl curl;
    ASSERT_TRUE(file::write(curl.folder / "thumb.png", dotted_png(360, 280)));
    const std::pair<const char*, bool> cases[] = {
        {R"(cat "$dir/thumb.png")", true},
        {R"(cat "$dir/thumb.png"; exit 18)", false},
        {R"(cat "$dir/thumb.png"; exec yes)", false},
    };
    for (const auto& [script, shown] : cases) {
        curl.play(script);
        const std::optional<PreviewReply> reply = answer({.id = "abcd", .server = "https://host", .local_name = ""});
        ASSERT_TRUE(reply);
        EXPECT_EQ(reply->images.has_value(), shown) << script;
    }
}
