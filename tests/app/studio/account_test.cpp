#include "app/studio/account.h"

#include "tests/app/studio/linked_studio.h"

#include <gtest/gtest.h>

namespace {

const ShareIdentity STRANGER{
    .server = "https://share.example", .secret = "", .handle = "", .email = "", .user_id = ""};
const std::vector<HttpHeader> JSON_ONLY = {{"Content-Type", "application/json"}};
const std::vector<HttpHeader> JSON_AND_BEARER = {{"Content-Type", "application/json"}, {"Authorization", "Bearer s3"}};

reply::Account account_of(const ShareIdentity& sent, std::string_view reply) {
    return std::get<reply::Account>(server::parse_account(sent, " typed@x ", json::parse(reply)));
}

} // namespace

TEST(Account, NewPlayersGetASecret) {
    fake_server().reset(HttpResponse{.status = 200, .body = R"({"handle": "Mo"})"});
    const auto registered = std::get<reply::Registered>(server::register_identity(STRANGER, " Mo ").wait().value());
    const std::string& secret = registered.identity.secret;
    EXPECT_EQ(secret.size(), 43U);
    EXPECT_EQ(registered.identity.handle, "Mo");

    // From then on it is the same one.
    const auto account =
        std::get<reply::Account>(server::sign_in(registered.identity, " mo@x ", " pass ").wait().value());
    EXPECT_EQ(account.identity.secret, secret);
    EXPECT_EQ(account.identity.email, "mo@x");
    EXPECT_TRUE(server::sign_up(registered.identity, " mo@x ", " pass ", " Mo ").wait());

    const std::vector<HttpRequest> requests = fake_server().requests();
    ASSERT_EQ(requests.size(), 3U);
    for (const HttpRequest& request : requests) {
        EXPECT_EQ(request.method, "POST");
        EXPECT_EQ(request.headers, JSON_ONLY);
    }
    const std::string end = ",\"secret\":\"" + secret + "\"}";
    EXPECT_EQ(requests[0].url, "https://share.example/v1/register");
    EXPECT_EQ(requests[0].body, R"({"nickname":" Mo ")" + end);
    EXPECT_EQ(requests[1].url, "https://share.example/v1/auth/signin");
    EXPECT_EQ(requests[1].body, R"({"email":"mo@x","password":" pass ")" + end);
    EXPECT_EQ(requests[2].url, "https://share.example/v1/auth/signup");
    EXPECT_EQ(requests[2].body, R"({"email":"mo@x","password":" pass ","nickname":"Mo")" + end);
}

TEST(Account, TakesWhatTheServerTells) {
    ShareIdentity sent = STRANGER;
    sent.secret = "s3";
    sent.handle = "Old";
    const reply::Account full = account_of(sent, R"({"handle": "Mo", "email": "mo@x", "user_id": "u1", "secret": "new",
        "credits": "12.5", "pending_credits": 2, "promo_allowed": "no"})");
    EXPECT_EQ(full.identity, (ShareIdentity{sent.server, "new", "Mo", "mo@x", "u1"}));
    EXPECT_EQ(full.credits, 12.5F);
    EXPECT_EQ(full.pending_credits, 2.0F);
    EXPECT_FALSE(full.promo_allowed);

    for (const std::string_view reply : {"null", R"({"secret": "", "credits": "many", "pending_credits": null})"}) {
        const reply::Account bare = account_of(sent, reply);
        EXPECT_EQ(bare.identity, (ShareIdentity{sent.server, "s3", "", "typed@x", ""})) << reply;
        EXPECT_EQ(bare.credits, 5.0F);
        EXPECT_EQ(bare.pending_credits, 0.0F);
        EXPECT_TRUE(bare.promo_allowed);
    }
    EXPECT_EQ(std::get<reply::Failed>(server::parse_account(sent, "", std::unexpected("Wrong"))).text, "Wrong");
    EXPECT_EQ(std::get<reply::Failed>(server::parse_registered(sent, std::unexpected("Taken"))).text, "Taken");
}

TEST(Account, SigningOutNeverFails) {
    LinkedStudio studio;
    fake_server().reset(HttpResponse{.status = 500});
    EXPECT_TRUE(std::holds_alternative<reply::SignedOut>(server::sign_out(studio.identity).wait().value()));
    EXPECT_EQ(fake_server().requests().at(0).url, "https://share.example/v1/auth/signout");
    EXPECT_EQ(fake_server().requests().at(0).body, "{}");
    EXPECT_EQ(fake_server().requests().at(0).headers, JSON_AND_BEARER);
    studio.identity.server.clear();
    EXPECT_TRUE(std::holds_alternative<reply::SignedOut>(server::sign_out(studio.identity).poll().value()));
}

TEST(Account, IsDeletedOnlyWhenTheServerSaysSo) {
    const LinkedStudio studio;
    fake_server().reset(HttpResponse{.status = 204});
    EXPECT_TRUE(
        std::holds_alternative<reply::AccountDeleted>(server::delete_account(studio.identity, false).wait().value()));
    EXPECT_EQ(fake_server().requests().at(0).url, "https://share.example/v1/auth/delete");
    EXPECT_EQ(fake_server().requests().at(0).body, R"({"confirm":"DELETE","delete_games":false})");
    EXPECT_EQ(fake_server().requests().at(0).headers, JSON_AND_BEARER);
    fake_server().reset(HttpResponse{.status = 403});
    EXPECT_EQ(std::get<reply::Failed>(server::delete_account(studio.identity, true).wait().value()).text,
              "Share server answered HTTP 403");
}

TEST(Account, AsksForTheBalanceOfLinkedPlayers) {
    fake_server().reset(HttpResponse{.status = 200, .body = "{\"credits\": 3}"});
    LinkedStudio studio;
    studio.identity.user_id.clear(); // the email is enough
    server::refresh_account(studio);
    EXPECT_EQ(std::get<reply::NothingNew>(studio.wait_for_reply().value()).credits, 3.0F);
    EXPECT_EQ(fake_server().requests().at(0).url, "https://share.example/v1/me");
    EXPECT_EQ(fake_server().requests().at(0).headers, (std::vector<HttpHeader>{{"Authorization", "Bearer s3"}}));

    studio.keep_busy();
    server::refresh_account(studio);
    studio.server_request.clear();
    studio.identity.email.clear();
    server::refresh_account(studio);
    EXPECT_FALSE(studio.server_request.pending());
    EXPECT_EQ(fake_server().requests().size(), 1U);
    EXPECT_EQ(studio.notice, "");
}

TEST(Account, TellsOfDailyRewards) {
    const struct {
        std::string_view reply;
        std::string_view notice;
        std::optional<float> credits;
    } rows[] = {
        {R"({"credits": 7, "reward": {"topup": 1, "bonus": 2, "streak": 3}})",
         "3-day streak! +2 credits, plus today's free credit", 7.0F},
        {R"({"credits": "7.5", "reward": {"bonus": "2", "streak": -3}})", "0-day streak! +2 free credits", 7.5F},
        {R"({"credits": 3, "reward": {"topup": 0.5}})",
         "Today's free credit is here: +0.5. Come back tomorrow for another", 3.0F},
        {R"({"credits": 3, "reward": 5})", "", 3.0F},
        {R"({"reward": {"topup": 1}})", "", {}},
        {"null", "", {}},
    };
    for (const auto& row : rows) {
        const ServerReply reply = server::parse_me(json::parse(row.reply));
        if (row.notice.empty()) {
            EXPECT_EQ(std::get<reply::NothingNew>(reply).credits, row.credits) << row.reply;
        } else {
            EXPECT_EQ(std::get<reply::Balance>(reply).notice, row.notice);
            EXPECT_EQ(std::get<reply::Balance>(reply).credits, row.credits);
        }
    }
    EXPECT_FALSE(std::get<reply::NothingNew>(server::parse_me(std::unexpected("HTTP 401"))).credits);
}
