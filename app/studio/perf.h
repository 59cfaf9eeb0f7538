// Measures how well games run while they are played, and tells the share server: the frame times when a session ends,
// and once a minute was played that the player played today.
#pragma once

#include "app/net/reply.h"
#include "engine/base/channel.h"

#include <chrono>
#include <string_view>

struct StudioState;

namespace perf {

// The App calls it once per frame. `game_id` is empty while no game runs on the playing screen: that ends the session.
void track_frame(StudioState& studio, std::string_view game_id, float dt, std::chrono::steady_clock::time_point now);
// Reports the session so far, when the game is known to the server and was played long enough.
void report_play_session(StudioState& studio);

} // namespace perf

namespace server {

Receiver<ServerReply> post_streak_played(const ShareIdentity& identity);

} // namespace server
