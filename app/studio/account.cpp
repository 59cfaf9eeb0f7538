#include "app/studio/account.h"

#include "app/studio/state.h"

namespace server {

namespace {

// A call that makes the identity's secret known: it travels in the body and not as the bearer.
ServerCall introduce(ShareIdentity& identity, std::string path, JsonObject body) {
    share::ensure_secret(identity);
    body.push_back({"secret", identity.secret});
    return {.method = "POST", .path = std::move(path), .body = json::write(std::move(body)), .bearer = false};
}

Receiver<ServerReply> enter_account(ShareIdentity identity, std::string path, std::string_view email, JsonObject body) {
    ServerCall call = introduce(identity, std::move(path), std::move(body));
    return ask<ServerReply>(identity, std::move(call),
                            [identity, email = std::string(email)](const CallResult& result) {
                                return parse_account(identity, email, result);
                            });
}

} // namespace

// --- Ways in ---

Receiver<ServerReply> register_identity(ShareIdentity identity, std::string_view nickname) {
    ServerCall call = introduce(identity, "/v1/register", {{"nickname", nickname}});
    return ask<ServerReply>(identity, std::move(call),
                            [identity](const CallResult& result) { return parse_registered(identity, result); });
}

Receiver<ServerReply> sign_in(ShareIdentity identity, std::string_view email, std::string_view password) {
    return enter_account(std::move(identity), "/v1/auth/signin", email,
                         {{"email", text::trim(email)}, {"password", password}});
}

Receiver<ServerReply> sign_up(ShareIdentity identity, std::string_view email, std::string_view password,
                              std::string_view nickname) {
    return enter_account(std::move(identity), "/v1/auth/signup", email,
                         {{"email", text::trim(email)}, {"password", password}, {"nickname", text::trim(nickname)}});
}

ServerReply parse_registered(ShareIdentity sent, const CallResult& result) {
    if (!result) return reply::Failed{result.error()};
    sent.handle = json::get(*result, "handle").text();
    return reply::Registered{std::move(sent)};
}

ServerReply parse_account(ShareIdentity sent, std::string_view typed_email, const CallResult& result) {
    if (!result) return reply::Failed{result.error()};
    const JsonValue& email = json::get(*result, "email");
    const std::string_view new_secret = json::get(*result, "secret").text();
    sent.handle = json::get(*result, "handle").text();
    sent.email = email.is_string() ? email.text() : text::trim(typed_email);
    sent.user_id = json::get(*result, "user_id").text();
    if (!new_secret.empty()) sent.secret = new_secret;
    return reply::Account{
        .identity = std::move(sent),
        .credits = number_of<float>(*result, "credits", 5.0F),
        .pending_credits = number_of<float>(*result, "pending_credits"),
        .promo_allowed = json::lenient_bool(json::get(*result, "promo_allowed")).value_or(true),
    };
}

// --- Ways out ---

Receiver<ServerReply> sign_out(const ShareIdentity& identity) {
    return ask<ServerReply>(identity, {.method = "POST", .path = "/v1/auth/signout", .body = "{}"},
                            [](const CallResult&) { return reply::SignedOut{}; });
}

Receiver<ServerReply> delete_account(const ShareIdentity& identity, bool delete_games) {
    const JsonObject body{{"confirm", "DELETE"}, {"delete_games", delete_games}};
    return ask<ServerReply>(identity, {.method = "POST", .path = "/v1/auth/delete", .body = json::write(body)},
                            [](const CallResult& result) -> ServerReply {
                                if (!result) return reply::Failed{result.error()};
                                return reply::AccountDeleted{};
                            });
}

// --- The balance ---

void refresh_account(StudioState& studio) {
    if (!studio.identity.linked() || !studio.identity.has_server() || studio.server_request.pending()) return;
    studio.server_request.start(ask<ServerReply>(studio.identity, {.path = "/v1/me"}, parse_me));
}

namespace {

// What the player was given for coming back; empty: nothing.
std::string reward_notice(const JsonValue& reward) {
    const double topup = number_of<double>(reward, "topup");
    const double bonus = number_of<double>(reward, "bonus");
    const uint32_t streak = number_of<uint32_t>(reward, "streak"); // days
    if (bonus > 0 && topup > 0) {
        return text::format("{}-day streak! +{} credits, plus today's free credit", streak, bonus);
    }
    if (bonus > 0) return text::format("{}-day streak! +{} free credits", streak, bonus);
    if (topup > 0) return text::format("Today's free credit is here: +{}. Come back tomorrow for another", topup);
    return "";
}

} // namespace

ServerReply parse_me(const CallResult& result) {
    if (!result) return reply::NothingNew{};
    if (!json::lenient_f64(json::get(*result, "credits"))) return reply::NothingNew{};
    const float credits = number_of<float>(*result, "credits");
    std::string notice = reward_notice(json::get(*result, "reward"));
    if (notice.empty()) return reply::NothingNew{credits};
    return reply::Balance{std::move(notice), credits};
}

} // namespace server
