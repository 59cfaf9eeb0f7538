// Stands in for the share server: keeps every request that the program sends, and answers as the test says.
//
//     fake_server().reset({.status = 200, .body = R"({"stars": 3})"});
//     const std::optional<ServerReply> reply = server::star_game(identity, "abcd").wait();
//     EXPECT_EQ(fake_server().requests().at(0).url, ...);
//
// Requests come from threads: two that are under way at the same time arrive in either order.
#pragma once

#include "app/net/http.h"

#include <memory>
#include <mutex>
#include <utility>

class FakeServer : public HttpTransport {
public:
    explicit FakeServer(Result<HttpResponse> answer) : answer_(std::move(answer)) {}

    Result<HttpResponse> request(const HttpRequest& request) override {
        const std::lock_guard guard(lock_);
        requests_.push_back(request);
        return answer_;
    }

    std::vector<HttpRequest> requests() {
        const std::lock_guard guard(lock_);
        return requests_;
    }

    // Puts a new server with this answer in its place. The old one goes on for calls that began before.
    static void reset(Result<HttpResponse> answer);

private:
    std::mutex lock_;
    std::vector<HttpRequest> requests_;
    const Result<HttpResponse> answer_;
};

// Every server of the test program, the present one last.
inline std::vector<std::unique_ptr<FakeServer>>& fake_servers() {
    static auto& servers = *new std::vector<std::unique_ptr<FakeServer>>;
    return servers;
}

inline void FakeServer::reset(Result<HttpResponse> answer) {
    fake_servers().push_back(std::make_unique<FakeServer>(std::move(answer)));
    http::install_transport(*fake_servers().back());
}

// Call it before the first server call.
inline FakeServer& fake_server() {
    if (fake_servers().empty()) FakeServer::reset({});
    return *fake_servers().back();
}
