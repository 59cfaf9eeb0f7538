#include "app/studio/checkout.h"

#include "app/studio/actions.h"

namespace server {

void start_checkout(StudioState& studio) {
    if (!studio.identity.linked()) {
        studio::open_sign_up(studio);
        studio.notice = "Sign in or sign up first, then buy credits";
        return;
    }
    if (studio::request_busy(studio)) return;
    const CreditPack& pack = CREDIT_PACKS[studio.shop.cursor % CREDIT_PACKS.size()];
    studio.notice = text::format("Opening checkout: {} for {} credits..", pack.price, pack.credits);
    const JsonObject body{{"pack_id", pack.id}};
    studio.server_request.start(
        ask<ServerReply>(studio.identity, {.method = "POST", .path = "/v1/billing/checkout", .body = json::write(body)},
                         parse_checkout));
}

ServerReply parse_checkout(const CallResult& result) {
    if (!result) return reply::Failed{result.error()};
    const std::string_view url = json::get(*result, "url").text();
    if (!url.starts_with("https://")) return reply::Failed{"Couldn't start the checkout, please try again"};
    return reply::Checkout{std::string(url)};
}

} // namespace server
