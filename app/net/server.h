// Calls to the share server. The main loop never waits for one: it starts the call, keeps the receiver in a ReplySlot
// and looks there once per frame. A worker thread sends the request, turns the answer into one message, and ends.
//
//     ServerCall call{.method = "POST", .path = "/v1/carts/" + url::encode_part(id) + "/star", .body = "{}"};
//     return server::ask<ServerReply>(identity, std::move(call), [id](const CallResult& result) { ... });
#pragma once

#include "app/net/http.h"
#include "app/net/identity.h"
#include "engine/base/channel.h"
#include "engine/base/number.h"
#include "engine/codec/json.h"

#include <algorithm>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>

// The place of one pending call.
template <class Reply>
class ReplySlot {
public:
    bool pending() const { return receiver_.has_value(); }
    // A call that is still pending is given up.
    void start(Receiver<Reply> receiver) { receiver_ = std::move(receiver); }
    void clear() { receiver_.reset(); }

    // The answer, which leaves the slot empty, so that its handler may start the next call. Without one, pending()
    // tells "nothing yet" from "the worker ended without an answer".
    std::optional<Reply> poll() {
        if (!receiver_) return std::nullopt;
        std::optional<Reply> reply = receiver_->poll();
        if (reply || receiver_->closed()) clear();
        return reply;
    }

private:
    std::optional<Receiver<Reply>> receiver_;
};

struct ServerCall {
    std::string_view method = "GET";
    std::string path;                     // begins with "/v1/"
    std::optional<std::string> body = {}; // JSON
    bool bearer = true;                   // send the identity's secret, if it has one
    uint32_t max_time = 30;               // seconds
};

// What the server answered, or a text that says why it didn't. Null stands for a body that is no JSON.
using CallResult = Result<JsonValue>;

namespace server {

constexpr std::string_view NO_SERVER = "Sharing isn't set up yet (no share server)";
// The notice of a call that finds its slot pending.
constexpr std::string_view BUSY = "One moment, still talking to the share server";

HttpRequest make_request(const ShareIdentity& identity, ServerCall call);
// The JSON of an answer with a status from 200 to 299; everything else is a failure.
CallResult read_answer(const Result<HttpResponse>& response);

// Runs the request on a thread of its own and hands the result to `done` there. `done` is called at once, with
// "failed to spawn thread", when there is no thread to be had.
void run_in_background(HttpRequest request, std::function<void(const Result<HttpResponse>&)> done);
// The same for a call whose outcome nobody wants to know.
void run_call(HttpRequest request);

// A channel that holds its one message already.
template <class Reply>
Receiver<Reply> ready_reply(Reply reply) {
    auto [sender, receiver] = make_channel<Reply>();
    sender.send(std::move(reply));
    return std::move(receiver);
}

// `parse` makes the message, on the worker: it owns copies of what it needs. It gets NO_SERVER at once when the
// identity has no server.
template <class Reply>
Receiver<Reply> ask(const ShareIdentity& identity, ServerCall call, std::function<Reply(const CallResult&)> parse) {
    if (!identity.has_server()) return ready_reply<Reply>(parse(std::unexpected(std::string(NO_SERVER))));
    auto [sender, receiver] = make_channel<Reply>();
    run_in_background(make_request(identity, std::move(call)),
                      [sender = std::move(sender), parse = std::move(parse)](const Result<HttpResponse>& response) {
                          sender.send(parse(read_answer(response)));
                      });
    return std::move(receiver);
}

// A number of a reply, or a text that holds one; what the type can't hold gives its nearest limit.
template <class Number>
Number number_of(const JsonValue& reply, std::string_view key, Number fallback = 0) {
    const std::optional<double> value = json::lenient_f64(json::get(reply, key));
    if (!value) return fallback;
    if constexpr (std::is_floating_point_v<Number>) {
        return static_cast<Number>(*value);
    } else {
        return num::to<Number>(*value);
    }
}

// The entries of a list, the first hundred at most: one without end would take all memory.
inline std::span<const JsonValue> list_of(const JsonValue& reply, std::string_view key) {
    const std::span<const JsonValue> items = json::get(reply, key).items();
    return items.first(std::min<size_t>(items.size(), 100));
}

} // namespace server

namespace url {

// For the value of a query: a blank becomes "+".
std::string percent_encode(std::string_view text);
// For a part of a path, as every id is that a server sent: a blank becomes "%20".
std::string encode_part(std::string_view text);

} // namespace url
