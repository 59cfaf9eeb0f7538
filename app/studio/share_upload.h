// Publishes a creation on the share server, so that others can play it by its play code.
#pragma once

#include "app/net/reply.h"
#include "app/net/server.h"
#include "app/share/post.h"

#include <cstdint>
#include <optional>
#include <string>

struct StudioState;

struct Sharing {
    std::optional<SharePost> post;
    ShareChoices choices;                     // what the next post starts with
    std::string nickname;                     // the player chooses one before the first game is shared
    std::optional<std::string> unnamed_cart;  // waits for the nickname
    std::optional<std::string> uploaded_cart; // on its way
    bool after_download = false;              // a download is wanted for its post
    std::optional<std::string> open_url;      // an address that the post wants opened
};

namespace server {

// A game that was shared before goes straight to its share post, any other is uploaded first. A player without a
// nickname chooses one, and the game waits for it.
void share_game(StudioState& studio, std::string cart);

ServerReply parse_share(const CallResult& result);

} // namespace server

namespace studio {

// Opens the screen of this post, from which the player comes back to the one that is shown now.
void show_share_post(StudioState& studio, SharePost post);

} // namespace studio
