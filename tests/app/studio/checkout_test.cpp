#include "app/studio/checkout.h"

#include "tests/app/studio/linked_studio.h"

#include <gtest/gtest.h>

TEST(Checkout, OpensForTheChosenPack) {
    LinkedStudio studio;
    fake_server().reset(HttpResponse{.status = 200, .body = R"({"URL": "https://pay.example/1"})"});
    server::start_checkout(studio);
    EXPECT_EQ(studio.notice, "Opening checkout: $9.99 for 42 credits..");
    EXPECT_EQ(std::get<reply::Checkout>(studio.wait_for_reply().value()).url, "https://pay.example/1");
    const HttpRequest request = fake_server().requests().at(0);
    EXPECT_EQ(request.method, "POST");
    EXPECT_EQ(request.url, "https://share.example/v1/billing/checkout");
    EXPECT_EQ(request.body, R"({"pack_id":"credits_42"})");
    EXPECT_EQ(request.headers,
              (std::vector<HttpHeader>{{"Content-Type", "application/json"}, {"Authorization", "Bearer s3"}}));
}

TEST(Checkout, NeedsAnAccountAndAFreeSlot) {
    LinkedStudio studio;
    fake_server().reset(HttpResponse{.status = 200});
    studio.keep_busy();
    server::start_checkout(studio);
    EXPECT_EQ(studio.notice, "One moment, still talking to the share server");

    studio.identity.email.clear();
    studio.identity.user_id.clear();
    server::start_checkout(studio);
    EXPECT_EQ(studio.notice, "Sign in or sign up first, then buy credits");
    EXPECT_EQ(studio.screen, StudioScreen::SignIn);
    EXPECT_EQ(studio.selection, 1U);
    EXPECT_TRUE(studio.form.sign_up);
    EXPECT_TRUE(fake_server().requests().empty());
}

TEST(Checkout, RefusesOtherAddresses) {
    for (const std::string_view reply : {"null", R"({"url": 5})", R"({"url": "http://pay.example/1"})"}) {
        EXPECT_EQ(std::get<reply::Failed>(server::parse_checkout(json::parse(reply))).text,
                  "Couldn't start the checkout, please try again")
            << reply;
    }
    EXPECT_EQ(std::get<reply::Failed>(server::parse_checkout(std::unexpected("Closed"))).text, "Closed");
}
