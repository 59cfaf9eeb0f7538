#include "app/studio/reviews.h"

#include "app/studio/state.h"
#include "tests/app/net/fake_server.h"

#include <gtest/gtest.h>

#include <thread>

namespace {

const ShareIdentity IDENTITY{
    .server = "https://share.example", .secret = "s3", .handle = "", .email = "a@b.c", .user_id = ""};

CartSummary game(std::string_view id) {
    CartSummary summary;
    summary.id = id;
    return summary;
}

struct Reviews : testing::Test {
    StudioState studio{"/nowhere", "/nowhere", "/nowhere"};

    Reviews() {
        studio.identity = IDENTITY;
        fake_server().reset(HttpResponse{.status = 200, .body = "{}"});
    }
};

JsonValue json_of(std::string_view text) { return json::parse(text).value(); }

} // namespace

TEST_F(Reviews, OpenWithAnEmptyScreen) {
    fake_server().reset(HttpResponse{.status = 200, .body = R"({"rating_avg": "4.5", "rating_count": 2,
        "reviews": [{"author": "Ann", "comment": "Fun", "rating": "4"}]})"});
    studio.reviews.list = {{"Bob", "Old", 3}};
    studio.reviews.scroll = 1;
    studio.reviews.rating = 2;
    studio.reviews.text = "typed";
    server::fetch_reviews(studio, game("a b"));
    EXPECT_EQ(studio.screen, StudioScreen::GameReviews);
    EXPECT_EQ(studio.status, "Loading reviews..");
    EXPECT_TRUE(studio.reviews.list.empty() && studio.reviews.scroll == 0 && studio.reviews.text.empty());
    EXPECT_EQ(studio.reviews.rating, 5);

    std::optional<ServerReply> reply;
    while (!reply && studio.server_request.pending()) reply = studio.server_request.poll();
    const auto& reviews = std::get<reply::Reviews>(reply.value());
    EXPECT_EQ(reviews.cart_id, "a b");
    EXPECT_EQ(reviews.rating_avg, 4.5F);
    EXPECT_EQ(reviews.rating_count, 2U);
    ASSERT_EQ(reviews.reviews.size(), 1U);
    EXPECT_EQ(reviews.reviews[0].author, "Ann");
    const HttpRequest request = fake_server().requests().at(0);
    EXPECT_EQ(request.url, "https://share.example/v1/carts/a%20b/reviews?limit=25");
    EXPECT_TRUE(request.headers.empty()); // also for a player with an account
}

TEST_F(Reviews, AreAskedForLaterWhenACallIsPending) {
    auto [sender, receiver] = make_channel<ServerReply>();
    studio.server_request.start(std::move(receiver));
    server::fetch_reviews(studio, game("b"));
    EXPECT_EQ(studio.notice, server::BUSY);
    EXPECT_TRUE(studio.reviews.refused);
    studio.server_request.clear();

    studio.reviews.rating = 3;
    studio.reviews.text = "typed";
    server::request_reviews(studio);
    EXPECT_FALSE(studio.reviews.refused);
    EXPECT_EQ(studio.reviews.rating, 3);
    EXPECT_EQ(studio.reviews.text, "typed");
    EXPECT_TRUE(studio.server_request.pending());
    while (studio.server_request.pending()) studio.server_request.poll();
    EXPECT_EQ(fake_server().requests().size(), 1U);
}

TEST_F(Reviews, StayEmptyWithoutAServer) {
    studio.identity.server.clear();
    server::fetch_reviews(studio, game("b"));
    EXPECT_EQ(studio.screen, StudioScreen::GameReviews);
    EXPECT_TRUE(studio.status.empty() && studio.notice.empty() && !studio.reviews.refused);
    EXPECT_FALSE(studio.server_request.pending());
}

TEST_F(Reviews, ArePostedWithOneToFiveStars) {
    server::post_review(IDENTITY, "x", 0, " \"So\"\nfun \n").wait();
    server::post_review(IDENTITY, "x", 9, "").wait();
    const std::vector<HttpRequest> requests = fake_server().requests();
    ASSERT_EQ(requests.size(), 2U);
    EXPECT_EQ(requests[0].url, "https://share.example/v1/carts/x/reviews");
    EXPECT_EQ(requests[0].body, R"({"rating":1,"comment":"\"So\"\nfun"})");
    EXPECT_EQ(requests[1].body, R"({"rating":5,"comment":""})");
}

TEST_F(Reviews, StarAndReportGames) {
    fake_server().reset(HttpResponse{.status = 200, .body = R"({"stars": 3, "starred": "Yes", "hidden": 1})"});
    const std::optional<ServerReply> star = server::star_game(IDENTITY, "x").wait();
    EXPECT_EQ(std::get<reply::Starred>(star.value()).cart_id, "x");
    EXPECT_EQ(std::get<reply::Starred>(*star).stars, 3U);
    EXPECT_TRUE(std::get<reply::Starred>(*star).starred);
    EXPECT_TRUE(std::get<reply::Reported>(server::report_game(IDENTITY, "x").wait().value()).hidden);
    EXPECT_EQ(fake_server().requests().at(1).body, R"({"reason":"reported on device"})");

    fake_server().reset(HttpResponse{.status = 200, .body = "<html>"});
    EXPECT_TRUE(std::holds_alternative<reply::Failed>(server::star_game(IDENTITY, "x").wait().value()));
    EXPECT_TRUE(std::holds_alternative<reply::Failed>(server::report_game(IDENTITY, "x").wait().value()));
}

TEST_F(Reviews, CountASharedGame) {
    server::post_shared(IDENTITY, "");
    server::post_shared({}, "x");
    server::post_shared(IDENTITY, "x");
    while (fake_server().requests().empty()) std::this_thread::yield();
    EXPECT_EQ(fake_server().requests().at(0).url, "https://share.example/v1/carts/x/shared");
}

TEST(ReviewReplies, HoldRatingsFromZeroToFive) {
    const std::pair<const char*, int> rows[] = {{"7", 5},         {"-2", 0},        {"3.9", 3},
                                                {"\" 4 \"", 4}, {"\"nan\"", 0}, {"[]", 0}};
    for (const auto& [rating, expected] : rows) {
        EXPECT_EQ(server::parse_review(JsonObject{{"rating", json_of(rating)}}).rating, expected) << rating;
    }
    const ServerReply posted = server::parse_review_posted("x", json_of(R"({"rating_avg": 4, "rating_count": -1})"));
    EXPECT_EQ(std::get<reply::ReviewPosted>(posted).review.author, "");
    EXPECT_EQ(std::get<reply::ReviewPosted>(posted).rating_avg, 4);
    EXPECT_EQ(std::get<reply::ReviewPosted>(posted).rating_count, 0U);
}
