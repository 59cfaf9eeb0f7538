// Measures how well games run while they are played, and tells the share server: the frame times when a session ends,
// and once a minute was played that the player played today.
#pragma once

#include "app/net/reply.h"
#include "app/net/server.h"

#include <chrono>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct StudioState;

namespace perf {

struct Session {
    std::string game_id;
    std::optional<std::chrono::steady_clock::time_point> last_frame_at;
    std::vector<float> samples; // milliseconds
    float sampled_seconds = 0;
    float clock = 0; // seconds
    bool streak_sent = false;
    ReplySlot<ServerReply> request;
};

// The App calls it once per frame. `game_id` is empty while no game runs on the playing screen: that ends the session.
void track_frame(StudioState& studio, std::string_view game_id, float dt, std::chrono::steady_clock::time_point now);
// Reports the session so far, when the game is known to the server and was played long enough.
void report_play_session(StudioState& studio);

} // namespace perf

namespace server {

Receiver<ServerReply> post_streak_played(const ShareIdentity& identity);

} // namespace server
