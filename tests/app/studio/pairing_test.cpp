#include "app/studio/pairing.h"

#include "app/studio/state.h"
#include "tests/app/net/fake_server.h"

#include <gtest/gtest.h>

namespace {

struct Pairing : testing::Test {
    StudioState studio{"/nowhere", "/nowhere", "/nowhere"};

    Pairing() {
        studio.identity = {.server = "https://share.example", .secret = "s3", .handle = "Ann", .email = "a@b.c",
                           .user_id = ""};
        studio.device_profile = {.device_class = "miyoo-mini", .model = "Mini", .cpu = "", .os = "", .app = ""};
        fake_server().reset(HttpResponse{.status = 200, .body = "{}"});
    }

    ServerReply answer() {
        while (studio.server_request.pending()) {
            if (std::optional<ServerReply> reply = studio.server_request.poll()) return std::move(*reply);
        }
        return reply::Failed{"no answer"};
    }
};

JsonValue json_of(std::string_view text) { return json::parse(text).value(); }

} // namespace

TEST_F(Pairing, AsksForACode) {
    studio.pairing.code = "111111";
    studio.pairing.code_left = studio.pairing.poll_in = 9;
    studio.pairing.cursor = 2;
    fake_server().reset(HttpResponse{.status = 200, .body = R"({"CODE": "012345", "expires_in": 90})"});
    server::request_pair_code(studio);
    EXPECT_EQ(studio.screen, StudioScreen::PairHandheld);
    EXPECT_TRUE(studio.pairing.code.empty() && studio.pairing.code_left == 0 && studio.pairing.poll_in == 0);
    EXPECT_EQ(studio.pairing.cursor, 0U);
    EXPECT_EQ(studio.status, "Getting a code..");
    const ServerReply reply = answer();
    EXPECT_EQ(std::get<reply::PairCode>(reply).code, "012345");
    EXPECT_EQ(std::get<reply::PairCode>(reply).expires_in, 90U);
    EXPECT_EQ(fake_server().requests().at(0).url, "https://share.example/v1/pair/code");
}

TEST_F(Pairing, NeedsAnAccountToShowACode) {
    studio.identity.email.clear();
    server::request_pair_code(studio);
    EXPECT_EQ(studio.screen, StudioScreen::SignIn);
    EXPECT_TRUE(studio.form.sign_up);
    EXPECT_EQ(studio.selection, 1U);
    EXPECT_EQ(studio.notice, "Sign in first, then pair your handheld");
    EXPECT_FALSE(studio.server_request.pending());
}

TEST_F(Pairing, WaitsForAPendingCall) {
    auto [sender, receiver] = make_channel<ServerReply>();
    studio.server_request.start(std::move(receiver));
    server::claim_pairing(studio);
    EXPECT_EQ(studio.notice, server::BUSY);
    studio.notice.clear();
    server::request_pair_code(studio);
    EXPECT_EQ(studio.notice, server::BUSY);
    EXPECT_EQ(studio.screen, StudioScreen::PairHandheld);
    EXPECT_EQ(studio.status, "");
    EXPECT_TRUE(fake_server().requests().empty());
}

TEST_F(Pairing, ClaimsWithTheSecretThatItHas) {
    studio.code_entry.digits = {0, 1, 2, 3, 4, 9};
    server::claim_pairing(studio);
    const ServerReply reply = answer();
    const ShareIdentity& identity = std::get<reply::Paired>(reply).identity;
    EXPECT_EQ(identity.secret, "s3");
    EXPECT_EQ(identity.handle, "");
    EXPECT_EQ(identity.email, "a@b.c");
    EXPECT_EQ(fake_server().requests().at(0).body, R"({"code":"012349","label":"Mini","secret":"s3","device":)" +
                                                       device::profile_json(studio.device_profile) + "}");
}

TEST_F(Pairing, ClaimsWithANewSecret) {
    studio.identity.secret.clear();
    studio.device_profile.model.clear();
    server::claim_pairing(studio);
    const ServerReply reply = answer();
    const std::string& secret = std::get<reply::Paired>(reply).identity.secret;
    EXPECT_EQ(secret.size(), 43U);
    EXPECT_EQ(studio.identity.secret, ""); // until the reply is handled
    const HttpRequest request = fake_server().requests().at(0);
    const JsonValue body = json_of(*request.body);
    EXPECT_EQ(json::get(body, "secret").text(), secret);
    EXPECT_EQ(json::get(body, "label").text(), "Handheld");
    EXPECT_EQ(request.headers.at(1).value, "Bearer " + secret);
}

TEST_F(Pairing, EscapesTheIdOfAnUnpairedDevice) {
    const std::optional<ServerReply> reply = server::unpair_device(studio.identity, "a{b,c} d").wait();
    EXPECT_EQ(std::get<reply::Unpaired>(reply.value()).id, "a{b,c} d");
    EXPECT_EQ(fake_server().requests().at(0).url, "https://share.example/v1/pair/devices/a%7Bb%2Cc%7D%20d/unpair");
}

TEST(PairingReplies, GiveACodeItsLifetime) {
    const std::pair<const char*, uint32_t> rows[] = {
        {"{}", 600},  {R"({"expires_in": "90"})", 90}, {R"({"expires_in": "soon"})", 600}, {R"({"expires_in": -5})", 0},
        {"null", 600}, {R"({"expires_in": 12.9})", 12}, {R"({"expires_in": 1e30})", 4294967295}};
    for (const auto& [body, seconds] : rows) {
        EXPECT_EQ(std::get<reply::PairCode>(server::parse_pair_code(json_of(body))).expires_in, seconds) << body;
    }
}

TEST(PairingReplies, ListDevices) {
    const ServerReply reply = server::parse_devices(json_of(
        R"({"devices": [{"id": "a", "label": "", "paired": "17"}, {"id": 3, "label": null, "paired": -1}, 5]})"));
    const std::vector<PairedDevice>& devices = std::get<reply::Devices>(reply).devices;
    ASSERT_EQ(devices.size(), 3U);
    EXPECT_TRUE(devices[0].id == "a" && devices[0].label.empty() && devices[0].paired == 17);
    EXPECT_TRUE(devices[1].id.empty() && devices[1].label == "Handheld" && devices[1].paired == 0);
    EXPECT_EQ(devices[2].label, "Handheld");
    EXPECT_TRUE(std::get<reply::Devices>(server::parse_devices(JsonValue())).devices.empty());
}

TEST(PairingReplies, MayBringANewSecret) {
    const ShareIdentity sent{.server = "http://s", .secret = "old", .handle = "", .email = "", .user_id = ""};
    const ServerReply reply =
        server::parse_paired_identity(sent, json_of(R"({"handle": "Ann", "user_id": "u1", "secret": "new"})"));
    EXPECT_EQ(std::get<reply::Paired>(reply).identity,
              (ShareIdentity{.server = "http://s", .secret = "new", .handle = "Ann", .email = "", .user_id = "u1"}));
}
