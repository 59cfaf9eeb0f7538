#include "app/share/post.h"

#include "app/share/site.h"
#include "engine/base/text.h"

#include <gtest/gtest.h>

namespace {

constexpr std::string_view SMALL_CART =
    R"({"title": "T", "goal": {"kind": "script"}, "script": "function update(dt) end"})";

} // namespace

TEST(SharePost, ShowsTheGameAndItsChoices) {
    Result<SharePost> post = share_post::create(std::string(SMALL_CART), "T", "Ann", "ab", {.look = 2});
    ASSERT_TRUE(post);
    EXPECT_EQ(post->frames.size(), SHARE_MOMENTS.size());
    EXPECT_EQ(post->cart, SMALL_CART);
    EXPECT_TRUE(post->shared && !post->share_reported);
    EXPECT_EQ(post->post_frame_width, 192U);
    EXPECT_EQ(post->post_frame.size(), 192U * 173);
    EXPECT_EQ(post->post_frame[0], SHARE_LOOKS[2].background);

    post->notice = "Saved";
    for (uint32_t row = 0; row < SHARE_ROWS.size(); ++row) share_post::cycle_choice(*post, row, false);
    EXPECT_EQ(post->choices, (ShareChoices{5, 1, 3, 4, 4}));
    EXPECT_EQ(post->post_frame.size(), 192U * 164);
    EXPECT_EQ(post->notice, "");
    for (uint32_t row = 0; row < SHARE_ROWS.size(); ++row) share_post::cycle_choice(*post, row, true);
    EXPECT_EQ(post->choices, (ShareChoices{0, 2, 0, 0, 0}));
}

TEST(SharePost, PlaysForItsFrames) {
    constexpr std::array<uint32_t, 3> STEPS = {5, 5, 130};
    const Result<std::vector<Canvas>> frames = share_post::render_preview_frames(SMALL_CART, STEPS);
    ASSERT_TRUE(frames) << frames.error();
    ASSERT_EQ(frames->size(), 3U);
    EXPECT_EQ((*frames)[0], (*frames)[1]);
    EXPECT_NE((*frames)[0], (*frames)[2]); // the hero has walked
}

TEST(SharePost, HandsASavedCardOn) {
    SharePost post;
    post.title = "T";
    post.frames.resize(SHARE_MOMENTS.size());
    for (const auto& [target, notice] : {std::pair{"instagram_story", "Opening Instagram Story.."},
                                         {"", "Opening share sheet.."}}) {
        EXPECT_TRUE(share_post::share_to(post, target, true));
        EXPECT_EQ(post.notice, notice);
        EXPECT_EQ(post.share_requests.back().target, target);
    }
    EXPECT_TRUE(post.outbox.empty());
    EXPECT_EQ(post.share_requests[0].file.name, "Keplow-t-paper.png");
    EXPECT_EQ(post.share_requests[0].text, share_post::post_text("T", "", ""));
}

TEST(SharePost, SaysWhyAGameCannotBePlayed) {
    constexpr std::string_view BROKEN = R"({"title": "A", "modules": 5})";
    const Result<SharePost> none = share_post::create(std::string(BROKEN), "", "", "", {});
    ASSERT_FALSE(none);

    SharePost post;
    post.cart = BROKEN;
    post.outbox.push_back({"older.png", "", "image/png"});
    EXPECT_FALSE(share_post::share_to(post, "instagram_story", false));
    EXPECT_EQ(post.notice, none.error());
    EXPECT_EQ(post.outbox.size(), 1U);
    EXPECT_TRUE(post.share_requests.empty());
}

TEST(SharePost, TextsNameTheGameAndItsLink) {
    const std::string site(SITE_HOST);
    EXPECT_EQ(share_post::post_text(" T ", " Ann ", "ab"), "T by Ann · play it free in your browser: https://" + site +
                                                               "/play/ab #keplow #pixelart #indiegame");
    EXPECT_EQ(share_post::post_text("T", "  ", ""),
              "T · play it free in your browser: " + site + " #keplow #pixelart #indiegame");
    EXPECT_EQ(share_post::play_text(" T", "Ann", "ab"), "Play T by Ann: https://" + site + "/play/ab");
    EXPECT_EQ(share_post::play_text("T", "", ""), "Play T: https://" + site);
}
