// What players say about the games of the Online Library: reviews, stars and reports.
#pragma once

#include "app/net/reply.h"
#include "app/net/server.h"

#include <string_view>

struct StudioState;

namespace server {

// Opens the reviews screen for this game and asks for its reviews.
void fetch_reviews(StudioState& studio, CartSummary game);
// Only asks, for the game that the screen shows: makes up for a request that found the slot pending.
void request_reviews(StudioState& studio);

Receiver<ServerReply> post_review(const ShareIdentity& identity, std::string_view cart_id, uint8_t rating,
                                  std::string_view comment);
// Sets the star, or takes it back.
Receiver<ServerReply> star_game(const ShareIdentity& identity, std::string_view cart_id);
Receiver<ServerReply> report_game(const ShareIdentity& identity, std::string_view cart_id);
// Counts a share; nobody hears of the outcome.
void post_shared(const ShareIdentity& identity, std::string_view cart_id);

Review parse_review(const JsonValue& json);
ServerReply parse_reviews(std::string_view cart_id, const CallResult& result);
ServerReply parse_review_posted(std::string_view cart_id, const CallResult& result, bool commented = true);

} // namespace server
