// Stands in for the share server: keeps every request that the program sends, and answers as the test says.
//
//     fake_server().reset({.status = 200, .body = R"({"stars": 3})"});
//     const std::optional<ServerReply> reply = server::star_game(identity, "abcd").wait();
//     EXPECT_EQ(fake_server().requests().at(0).url, ...);
#pragma once

#include "app/net/http.h"

#include <mutex>
#include <utility>

class FakeServer : public HttpTransport {
public:
    Result<HttpResponse> request(const HttpRequest& request) override {
        const std::lock_guard guard(lock_);
        requests_.push_back(request);
        return answer_;
    }

    // Forgets the requests so far; every later one gets this answer.
    void reset(Result<HttpResponse> answer) {
        const std::lock_guard guard(lock_);
        requests_.clear();
        answer_ = std::move(answer);
    }

    std::vector<HttpRequest> requests() {
        const std::lock_guard guard(lock_);
        return requests_;
    }

private:
    std::mutex lock_;
    std::vector<HttpRequest> requests_;
    Result<HttpResponse> answer_;
};

// The one of the whole test program. Call it before the first server call.
inline FakeServer& fake_server() {
    static FakeServer& server = []() -> FakeServer& {
        auto made = std::make_unique<FakeServer>();
        FakeServer& kept = *made;
        http::install_transport(std::move(made));
        return kept;
    }();
    return server;
}
