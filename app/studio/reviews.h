// What players say about the games of the Online Library: reviews, stars and reports.
#pragma once

#include "app/net/reply.h"
#include "app/net/server.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

struct StudioState;

struct GameReviews {
    std::optional<CartSummary> game;
    std::vector<Review> list;
    bool refused = false; // they could not be asked for: the slot was pending
    bool failed = false;  // they could not be loaded
    uint32_t scroll = 0;
    uint8_t rating = 5; // 1 to 5
    std::string text;
    std::unordered_map<std::string, std::string> unsent; // texts that wait with other games, by id
};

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
