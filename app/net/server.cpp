#include "app/net/server.h"

#include "engine/base/core_worker.h"

#include <memory>

namespace server {

HttpRequest make_request(const ShareIdentity& identity, ServerCall call) {
    HttpRequest request{.method = std::string(call.method),
                        .url = identity.server + call.path,
                        .body = std::move(call.body),
                        .max_time = call.max_time};
    if (request.body) request.headers.push_back({"Content-Type", "application/json"});
    if (call.bearer && !identity.secret.empty()) {
        request.headers.push_back({"Authorization", "Bearer " + identity.secret});
    }
    return request;
}

CallResult read_answer(const Result<HttpResponse>& response) {
    if (!response) return std::unexpected(response.error());
    CallResult reply = json::parse(response->body);
    if (response->status >= 200 && response->status <= 299) {
        if (reply) return reply;
        if (!response->transfer_error.empty()) return std::unexpected(response->transfer_error);
        if (text::trim(response->body).empty()) return JsonValue();
        return fail("That wasn't the share server's answer"); // but a sign-in page's, say
    }
    const std::string_view error = reply ? json::get(*reply, "error").text() : "";
    if (!error.empty()) return std::unexpected(std::string(error));
    return fail("Share server answered HTTP {}", response->status);
}

void run_in_background(HttpRequest request, std::function<void(const Result<HttpResponse>&)> done) {
    struct Call {
        HttpTransport& transport;
        HttpRequest request;
        std::function<void(const Result<HttpResponse>&)> done;
    };
    const auto call = std::make_shared<const Call>(http::transport(), std::move(request), std::move(done));
    const bool runs = pixel_core::run_detached([call] { call->done(call->transport.request(call->request)); });
    if (!runs) call->done(fail("failed to spawn thread"));
}

void run_call(HttpRequest request) {
    run_in_background(std::move(request), [](const Result<HttpResponse>&) {});
}

} // namespace server

namespace url {

namespace {

std::string encode(std::string_view text, std::string_view blank) {
    constexpr std::string_view PLAIN = "-_.~";
    std::string encoded;
    for (const char c : text) {
        if (text::is_letter(c) || text::is_digit(c) || PLAIN.contains(c)) {
            encoded += c;
        } else if (c == ' ') {
            encoded += blank;
        } else {
            text::append(encoded, "%{:02X}", static_cast<uint8_t>(c));
        }
    }
    return encoded;
}

} // namespace

std::string percent_encode(std::string_view text) { return encode(text, "+"); }
std::string encode_part(std::string_view text) { return encode(text, "%20"); }

} // namespace url
