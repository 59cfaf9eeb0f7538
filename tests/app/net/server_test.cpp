#include "app/net/server.h"

#include "tests/app/net/fake_server.h"

#include <gtest/gtest.h>

#include <cstdint>

#include <pthread.h>

namespace {

const ShareIdentity IDENTITY{
    .server = "https://share.example", .secret = "s3", .handle = "", .email = "", .user_id = ""};

// The answer's JSON, or the failure behind a "!".
Receiver<std::string> ask(const ShareIdentity& identity, ServerCall call) {
    return server::ask<std::string>(identity, std::move(call), [](const CallResult& result) {
        return result ? json::write(*result) : "!" + result.error();
    });
}

} // namespace

TEST(ServerCalls, SendWhatTheCallSays) {
    fake_server().reset(HttpResponse{.status = 200, .body = "{\"stars\": 3}"});
    EXPECT_EQ(ask(IDENTITY, {.method = "POST", .path = "/v1/a", .body = "{}", .max_time = 9}).wait(), "{\"stars\":3}");
    EXPECT_TRUE(ask(IDENTITY, {.path = "/v1/b", .bearer = false}).wait());
    ShareIdentity stranger = IDENTITY;
    stranger.secret.clear();
    EXPECT_TRUE(ask(stranger, {.path = "/v1/c"}).wait());

    const std::vector<HttpRequest> requests = fake_server().requests();
    ASSERT_EQ(requests.size(), 3U);
    EXPECT_EQ(requests[0].method, "POST");
    EXPECT_EQ(requests[0].url, "https://share.example/v1/a");
    EXPECT_EQ(requests[0].headers, (std::vector<HttpHeader>{{"Content-Type", "application/json"},
                                                            {"Authorization", "Bearer s3"}}));
    EXPECT_EQ(requests[0].body, "{}");
    EXPECT_EQ(requests[0].max_time, 9U);
    EXPECT_EQ(requests[1].method, "GET");
    EXPECT_TRUE(requests[1].headers.empty());
    EXPECT_TRUE(requests[2].headers.empty());
}

TEST(ServerCalls, NeedAServer) {
    fake_server().reset(HttpResponse{.status = 200});
    for (const char* server : {"", "HTTPS://share.example", "share.example"}) {
        ShareIdentity identity = IDENTITY;
        identity.server = server;
        EXPECT_EQ(ask(identity, {.path = "/v1/a"}).poll(), "!Sharing isn't set up yet (no share server)") << server;
    }
    EXPECT_TRUE(fake_server().requests().empty());
}

TEST(ServerCalls, ExplainWhatWentWrong) {
    const struct {
        Result<HttpResponse> response;
        std::string_view answer;
    } rows[] = {
        {fail("Network error: curl failed"), "!Network error: curl failed"},
        {HttpResponse{.status = 204}, "null"},
        {HttpResponse{.status = 299, .body = "<html>"}, "!That wasn't the share server's answer"},
        {HttpResponse{.status = 200, .body = "{\"secret\": \"ab", .transfer_error = "Network error: cut"},
         "!Network error: cut"},
        {HttpResponse{.status = 200, .body = "[1]", .transfer_error = "Network error: cut"}, "[1]"},
        {HttpResponse{.status = 404, .body = "{\"Error\": \"No such game\"}"}, "!No such game"},
        {HttpResponse{.status = 404, .body = "{\"error\": \"\"}"}, "!Share server answered HTTP 404"},
        {HttpResponse{.status = 300, .body = "{\"error\": 5}"}, "!Share server answered HTTP 300"},
        {HttpResponse{.status = 502, .body = "Bad gateway"}, "!Share server answered HTTP 502"},
        {HttpResponse{}, "!Share server answered HTTP 0"},
    };
    for (const auto& row : rows) {
        fake_server().reset(row.response);
        EXPECT_EQ(ask(IDENTITY, {.path = "/v1/a"}).wait(), row.answer);
    }
}

TEST(ServerCalls, DoWithoutAThread) {
    fake_server().reset(HttpResponse{.status = 200});
    pthread_attr_t usual;
    pthread_getattr_default_np(&usual);
    pthread_attr_t impossible = usual;
    pthread_attr_setstacksize(&impossible, SIZE_MAX / 8 * 7);
    ASSERT_EQ(pthread_setattr_default_np(&impossible), 0);
    const std::optional<std::string> answer = ask(IDENTITY, {.path = "/v1/a"}).poll();
    server::run_call({.method = "POST", .url = "https://share.example/v1/b"});
    pthread_setattr_default_np(&usual);
    pthread_attr_destroy(&usual);
    EXPECT_EQ(answer, "!failed to spawn thread");
    EXPECT_TRUE(fake_server().requests().empty());
}

TEST(ReplySlot, TellsWaitingFromGivenUp) {
    ReplySlot<int> slot;
    auto [sender, receiver] = make_channel<int>();
    slot.start(std::move(receiver));
    EXPECT_FALSE(slot.poll());
    EXPECT_TRUE(slot.pending());
    sender.send(5);
    EXPECT_EQ(slot.poll(), 5);
    EXPECT_FALSE(slot.pending());

    // A worker that ends without an answer.
    fake_server().reset(HttpResponse{.status = 200});
    slot.start(server::ask<int>(IDENTITY, {.path = "/v1/a"}, [](const CallResult&) -> int { throw std::bad_alloc(); }));
    while (slot.pending()) EXPECT_FALSE(slot.poll());
}

TEST(Urls, EncodeEveryByteThatIsNotPlain) {
    EXPECT_EQ(url::percent_encode("a Z&é/~.-_9"), "a+Z%26%C3%A9%2F~.-_9");
    EXPECT_EQ(url::encode_part("../a b\n"), "..%2Fa%20b%0A");
}
