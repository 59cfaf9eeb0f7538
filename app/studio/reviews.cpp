#include "app/studio/reviews.h"

#include "app/studio/actions.h"

#include <algorithm>
#include <utility>

namespace server {

namespace {

std::string cart_path(std::string_view cart_id, std::string_view what) {
    return text::format("/v1/carts/{}/{}", url::encode_part(cart_id), what);
}

} // namespace

// --- Reading ---

void fetch_reviews(StudioState& studio, CartSummary game) {
    GameReviews& reviews = studio.reviews;
    if (reviews.game) reviews.unsent[reviews.game->id] = std::move(reviews.text);
    reviews.text = std::exchange(reviews.unsent[game.id], {});
    reviews.game = std::move(game);
    reviews.list.clear();
    reviews.scroll = 0;
    reviews.rating = 5;
    studio.screen = StudioScreen::GameReviews;
    studio.notice.clear();
    reviews.refused = reviews.failed = false;
    if (!studio.identity.has_server()) return;
    reviews.refused = studio::request_busy(studio);
    if (!reviews.refused) request_reviews(studio);
}

void request_reviews(StudioState& studio) {
    studio.reviews.refused = studio.reviews.failed = false;
    studio.status = "Loading reviews..";
    const std::string& id = studio.reviews.game->id;
    // Everybody may read them: the player isn't named.
    studio.server_request.start(ask<ServerReply>(
        studio.identity, {.path = cart_path(id, "reviews?limit=25"), .bearer = false},
        [id](const CallResult& result) { return parse_reviews(id, result); }));
}

Review parse_review(const JsonValue& json) {
    return {.author = std::string(json::get(json, "author").text()),
            .comment = std::string(json::get(json, "comment").text()),
            .rating = std::min<uint8_t>(number_of<uint8_t>(json, "rating"), 5)};
}

ServerReply parse_reviews(std::string_view cart_id, const CallResult& result) {
    if (!result) return reply::Failed{.text = result.error(), .reviews = true};
    reply::Reviews reply{.cart_id = std::string(cart_id),
                         .reviews = {},
                         .rating_avg = number_of<float>(*result, "rating_avg"),
                         .rating_count = number_of<uint32_t>(*result, "rating_count")};
    for (const JsonValue& review : list_of(*result, "reviews")) reply.reviews.push_back(parse_review(review));
    return reply;
}

// --- Writing ---

Receiver<ServerReply> post_review(const ShareIdentity& identity, std::string_view cart_id, uint8_t rating,
                                  std::string_view comment) {
    comment = text::trim(comment);
    const JsonObject review{{"rating", std::clamp<uint8_t>(rating, 1, 5)}, {"comment", comment}};
    return ask<ServerReply>(
        identity, {.method = "POST", .path = cart_path(cart_id, "reviews"), .body = json::write(review)},
        [id = std::string(cart_id), commented = !comment.empty()](const CallResult& result) {
            return parse_review_posted(id, result, commented);
        });
}

ServerReply parse_review_posted(std::string_view cart_id, const CallResult& result, bool commented) {
    if (!result) return reply::Failed{result.error()};
    return reply::ReviewPosted{.cart_id = std::string(cart_id),
                               .review = parse_review(json::get(*result, "review")),
                               .rating_avg = number_of<float>(*result, "rating_avg"),
                               .rating_count = number_of<uint32_t>(*result, "rating_count"),
                               .commented = commented};
}

Receiver<ServerReply> star_game(const ShareIdentity& identity, std::string_view cart_id) {
    return ask<ServerReply>(identity, {.method = "POST", .path = cart_path(cart_id, "star"), .body = "{}"},
                            [id = std::string(cart_id)](const CallResult& result) -> ServerReply {
                                if (!result) return reply::Failed{result.error()};
                                return reply::Starred{
                                    .cart_id = id,
                                    .stars = number_of<uint32_t>(*result, "stars"),
                                    .starred = json::is_true(json::get(*result, "starred"))};
                            });
}

Receiver<ServerReply> report_game(const ShareIdentity& identity, std::string_view cart_id) {
    const JsonObject report{{"reason", "reported on device"}};
    return ask<ServerReply>(
        identity, {.method = "POST", .path = cart_path(cart_id, "report"), .body = json::write(report)},
        [](const CallResult& result) -> ServerReply {
            if (!result) return reply::Failed{result.error()};
            return reply::Reported{json::is_true(json::get(*result, "hidden"))};
        });
}

void post_shared(const ShareIdentity& identity, std::string_view cart_id) {
    if (cart_id.empty() || !identity.has_server()) return;
    run_call(make_request(identity, {.method = "POST", .path = cart_path(cart_id, "shared"), .body = "{}"}));
}

} // namespace server
