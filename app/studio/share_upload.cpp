#include "app/studio/share_upload.h"

#include "app/export/thumb.h"
#include "app/studio/account.h"
#include "app/studio/actions.h"
#include "app/studio/keyboard.h"
#include "engine/codec/base64.h"
#include "engine/codec/png_enc.h"

#include <algorithm>
#include <array>

namespace server {

namespace {

constexpr std::string_view THUMBNAIL = "thumb_png_b64";
// What only this device needs to know, and the old thumbnail.
constexpr std::array<std::string_view, 3> NOT_UPLOADED = {THUMBNAIL, "share_id", "unsynced"};

void open_post_of_shared_game(StudioState& studio, std::string cart, const JsonValue& game) {
    const JsonValue& title = json::get(game, "title");
    Result<SharePost> post = share_post::create(std::move(cart), title.is_string() ? title.text() : "Keplow game",
                                                json::get(game, "author").text(), json::get(game, "share_id").text(),
                                                studio.sharing.choices);
    if (!post) {
        studio.notice = text::format("Couldn't build share card: {}", post.error());
        return;
    }
    post->shared = false;
    studio.notice.clear();
    studio::show_share_post(studio, std::move(*post));
}

void ask_for_nickname(StudioState& studio, std::string cart) {
    studio.sharing.unnamed_cart = std::move(cart);
    studio.notice.clear();
    studio.sharing.nickname.clear();
    studio::open_keyboard(studio, TextField::RegisterNickname);
}

// A game that can't be drawn goes without a thumbnail.
std::string upload_body(std::string_view cart, JsonValue game) {
    JsonObject& entries = game.make_object();
    std::erase_if(entries, [](const JsonEntry& entry) { return std::ranges::count(NOT_UPLOADED, entry.key) > 0; });
    if (const Result<Canvas> frame = thumb::render_cart_thumbnail(cart)) {
        const std::string picture = png::encode(FRAME_WIDTH, FRAME_HEIGHT, {frame->data(), FRAME_PIXELS});
        entries.push_back({std::string(THUMBNAIL), base64::encode(picture)});
    }
    return json::write(game);
}

Receiver<ServerReply> upload_game(const ShareIdentity& identity, std::string_view cart, JsonValue game) {
    if (!game.is_object()) return ready_reply<ServerReply>(reply::Failed{"That game file is broken"});
    std::string body = upload_body(cart, std::move(game));
    return ask<ServerReply>(identity, {.method = "POST", .path = "/v1/carts", .body = std::move(body)}, parse_share);
}

} // namespace

void share_game(StudioState& studio, std::string cart) {
    if (!studio.identity.has_server()) {
        studio.notice = NO_SERVER;
        return;
    }
    JsonValue game = json::parse(cart).value_or(JsonValue());
    if (!json::get(game, "share_id").text().empty()) return open_post_of_shared_game(studio, std::move(cart), game);

    if (studio::request_busy(studio)) return;
    if (studio.identity.secret.empty() || studio.identity.handle.empty()) {
        return ask_for_nickname(studio, std::move(cart));
    }
    studio.status = "Sharing..";
    studio.server_request.start(upload_game(studio.identity, cart, std::move(game)));
    studio.sharing.uploaded_cart = std::move(cart);
}

ServerReply parse_share(const CallResult& result) {
    if (!result) return reply::Failed{result.error()};
    return reply::Shared{.id = std::string(json::get(*result, "id").text()),
                         .title = std::string(json::get(json::get(*result, "item"), "title").text())};
}

} // namespace server

namespace studio {

void show_share_post(StudioState& studio, SharePost post) {
    studio.sharing.post = std::move(post);
    if (studio.screen != StudioScreen::SharePost) studio.post_return_screen = studio.screen;
    studio.screen = StudioScreen::SharePost;
    server::refresh_account(studio);
}

} // namespace studio
