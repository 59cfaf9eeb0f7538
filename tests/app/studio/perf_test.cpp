#include "app/studio/perf.h"

#include "app/studio/state.h"
#include "engine/render/render_settings.h"
#include "tests/app/net/fake_server.h"

#include <gtest/gtest.h>

namespace {

using std::chrono::steady_clock;

struct PlaySession : testing::Test {
    StudioState studio{"/nowhere", "/nowhere", "/nowhere"};
    steady_clock::time_point now{};

    PlaySession() {
        studio.identity = {.server = "https://share.example", .secret = "s3", .handle = "", .email = "a@b.c",
                           .user_id = ""};
        studio.device_profile.device_class = "miyoo-mini";
        fake_server().reset(HttpResponse{.status = 200, .body = "{}"});
    }

    void frame(std::string_view game, std::chrono::microseconds length, float dt = 0.04F) {
        now += length;
        perf::track_frame(studio, game, dt, now);
    }
    void play(std::string_view game, int frames, std::chrono::microseconds length) {
        for (int i = 0; i < frames; ++i) frame(game, length);
    }
    // The bodies that reached /v1/perf once its slot is free again.
    std::vector<std::string> reports() {
        while (studio.play_session.request.pending()) studio.play_session.request.poll();
        std::vector<std::string> bodies;
        for (const HttpRequest& request : fake_server().requests()) {
            if (request.url == "https://share.example/v1/perf") bodies.push_back(*request.body);
        }
        return bodies;
    }
};

} // namespace

TEST_F(PlaySession, SamplesFramesOfASettledGame) {
    using namespace std::chrono_literals;
    frame("grellmoor", 30ms, 2.9F);
    frame("grellmoor", 30ms, 0.2F); // begins before the third second
    EXPECT_TRUE(studio.play_session.samples.empty());
    frame("grellmoor", 0ms);
    frame("grellmoor", 2000ms);
    EXPECT_TRUE(studio.play_session.samples.empty());
    frame("grellmoor", 1500ms);
    EXPECT_EQ(studio.play_session.samples, (std::vector<float>{1500}));

    frame("tarnwick", 30ms); // has no frame before it
    EXPECT_TRUE(studio.play_session.samples.empty());
    frame("tarnwick", 30ms);
    EXPECT_EQ(studio.play_session.samples.size(), 1U);
    studio.play_session.sampled_seconds = 300;
    frame("tarnwick", 30ms);
    EXPECT_EQ(studio.play_session.samples.size(), 1U);

    frame("", 30ms);
    EXPECT_EQ(studio.play_session.clock, 0);
    EXPECT_TRUE(studio.play_session.samples.empty() && studio.play_session.game_id.empty() &&
                !studio.play_session.last_frame_at);
}

TEST_F(PlaySession, KeepsEverySecondOfTooManySamples) {
    frame("grellmoor", {}, 3);
    for (int i = 0; i < 4096; ++i) studio.play_session.samples.push_back(static_cast<float>(i));
    frame("grellmoor", std::chrono::milliseconds(16));
    ASSERT_EQ(studio.play_session.samples.size(), 2049U);
    EXPECT_EQ(studio.play_session.samples[0], 1);
    EXPECT_EQ(studio.play_session.samples[2047], 4095);
    EXPECT_EQ(studio.play_session.samples[2048], 16);
}

TEST_F(PlaySession, IsReportedWhenItEnds) {
    studio.play_session.game_id = "shared-ab12";
    for (int i = 120; i > 0; --i) studio.play_session.samples.push_back(static_cast<float>(i));
    studio.play_session.sampled_seconds = 20;
    RENDER_SETTINGS.lighting = 2;
    RENDER_SETTINGS.glow = 0;
    frame("", {});
    RENDER_SETTINGS.lighting = 1;
    RENDER_SETTINGS.glow = 1;
    EXPECT_EQ(reports(), (std::vector<std::string>{
        R"({"game":"ab12","avg_ms":60.50,"p95_ms":115.00,"secs":20.0,"settings":"lighting=Simple;glow=false",)"
        R"("device":)" + device::profile_json(studio.device_profile) + "}"}));
}

TEST_F(PlaySession, IsReportedOnlyWhenItCounts) {
    const struct {
        std::string_view id;
        size_t samples = 120;
        float seconds = 20;
        std::string_view secret = "s3";
        std::string_view game = {}; // in the report; empty: there is none
    } rows[] = {
        {.id = "querlin-championship", .game = "\"builtin:querlin-championship\""},
        {.id = "shared-abcdefgh0123", .game = "\"abcdefgh0123\""},
        {.id = "shared-abc"},
        {.id = "shared-abcdefgh01234"},
        {.id = "shared-abCd"},
        {.id = "ai-1234"},
        {.id = "grellmoor", .samples = 119},
        {.id = "grellmoor", .seconds = 19.9F},
        {.id = "grellmoor", .secret = ""},
    };
    for (const auto& row : rows) {
        fake_server().reset(HttpResponse{.status = 500});
        studio.play_session.game_id = row.id;
        studio.play_session.samples.assign(row.samples, 16.666F);
        studio.play_session.sampled_seconds = row.seconds;
        studio.identity.secret = row.secret;
        perf::report_play_session(studio);
        const std::vector<std::string> bodies = reports();
        ASSERT_EQ(bodies.size(), row.game.empty() ? 0U : 1U) << row.id;
        if (row.game.empty()) continue;
        EXPECT_TRUE(bodies[0].starts_with(text::format("{{\"game\":{},\"avg_ms\":16.67,", row.game))) << bodies[0];
    }
}

TEST_F(PlaySession, TellsOnceThatThePlayerPlayedToday) {
    const auto calls = [&] {
        while (studio.server_request.pending()) studio.server_request.poll();
        return fake_server().requests().size();
    };
    frame("grellmoor", {}, 59);
    frame("grellmoor", {}, 0.5F);
    EXPECT_EQ(calls(), 0U);

    // It waits for the slot.
    auto [sender, receiver] = make_channel<ServerReply>();
    studio.server_request.start(std::move(receiver));
    frame("grellmoor", {}, 1);
    EXPECT_FALSE(studio.play_session.streak_sent);
    studio.server_request.clear();

    frame("tarnwick", {});
    ASSERT_EQ(calls(), 1U);
    EXPECT_EQ(fake_server().requests()[0].url, "https://share.example/v1/streak/played");
    EXPECT_EQ(fake_server().requests()[0].body, "{}");
    frame("tarnwick", {});
    EXPECT_EQ(calls(), 1U);
}

TEST(Streak, AnswersWithABalance) {
    const struct {
        uint32_t status;
        std::string_view body;
        std::string_view notice;
        std::optional<float> credits;
    } rows[] = {
        {200, R"({"credits": " 2.5 ", "note": "3 days!"})", "3 days!", 2.5F},
        {200, R"({"credits": 2.5, "note": ""})", "", 2.5F},
        {200, R"({"credits": "many", "note": "3 days!"})", "", std::nullopt},
        {500, R"({"credits": 2.5, "error": "Busy"})", "", std::nullopt},
    };
    for (const auto& row : rows) {
        fake_server().reset(HttpResponse{.status = row.status, .body = std::string(row.body)});
        const std::optional<ServerReply> answer =
            server::post_streak_played({.server = "http://s", .secret = "", .handle = "", .email = "", .user_id = ""})
                .wait();
        ASSERT_TRUE(answer);
        if (row.notice.empty()) {
            EXPECT_EQ(std::get<reply::NothingNew>(*answer).credits, row.credits) << row.body;
        } else {
            EXPECT_EQ(std::get<reply::Balance>(*answer).notice, row.notice);
            EXPECT_EQ(std::get<reply::Balance>(*answer).credits, row.credits);
        }
    }
}
