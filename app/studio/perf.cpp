#include "app/studio/perf.h"

#include "app/carts/catalogue.h"
#include "app/menus/display_settings.h"
#include "app/studio/state.h"

#include <algorithm>
#include <numeric>

namespace server {

namespace {

struct PerfReport {
    std::string game;     // "builtin:kurvane-drift", or the online id
    std::string device;   // JSON
    std::string settings; // "lighting=Full;glow=true"
    float avg_ms = 0;
    float p95_ms = 0;
    float seconds = 0; // sampled
};

std::string report_body(const PerfReport& report) {
    std::string body = "{\"game\":";
    json::write_string(report.game, body);
    text::append(body, ",\"avg_ms\":{:.2},\"p95_ms\":{:.2},\"secs\":{:.1},\"settings\":", report.avg_ms, report.p95_ms,
                 report.seconds);
    json::write_string(report.settings, body);
    if (report.device.starts_with('{')) body += ",\"device\":" + report.device;
    return body + "}";
}

Receiver<ServerReply> post_perf(const ShareIdentity& identity, const PerfReport& report) {
    return ask<ServerReply>(identity, {.method = "POST", .path = "/v1/perf", .body = report_body(report)},
                            [](const CallResult& result) -> ServerReply {
                                if (!result) return reply::Failed{result.error()};
                                return reply::NothingNew{};
                            });
}

// A failure stays silent.
ServerReply parse_streak_reply(const CallResult& result) {
    if (!result || !json::lenient_f64(json::get(*result, "credits"))) return reply::NothingNew{};
    const float credits = number_of<float>(*result, "credits");
    const std::string_view notice = json::get(*result, "note").text();
    if (notice.empty()) return reply::NothingNew{credits};
    return reply::Balance{std::string(notice), credits};
}

} // namespace

Receiver<ServerReply> post_streak_played(const ShareIdentity& identity) {
    return ask<ServerReply>(identity, {.method = "POST", .path = "/v1/streak/played", .body = "{}"},
                            parse_streak_reply);
}

} // namespace server

namespace perf {

namespace {

constexpr float FIRST_SAMPLE_AT = 3; // seconds into the session: the game has settled
constexpr float MOST_SAMPLED_SECONDS = 300;
constexpr float TOO_LONG = 2000; // milliseconds: the handheld slept
constexpr size_t MOST_SAMPLES = 4096;
// A report needs at least these.
constexpr size_t FEWEST_SAMPLES = 120;
constexpr float FEWEST_SECONDS = 20;

constexpr float STREAK_AT = 60; // seconds

// --- The report ---

// How the server calls the game; nothing when it doesn't know it.
std::optional<std::string> game_key(std::string_view id) {
    if (catalogue::is_builtin(id)) return text::format("builtin:{}", id);
    const std::string_view code = catalogue::play_code(id);
    const auto is_plain = [](char c) { return text::is_digit(c) || (c >= 'a' && c <= 'z'); };
    if (code.size() < 4 || code.size() > 12 || !std::ranges::all_of(code, is_plain)) return std::nullopt;
    return std::string(code);
}

float average(const std::vector<float>& samples) {
    return std::accumulate(samples.begin(), samples.end(), 0.0F) / static_cast<float>(samples.size());
}

float percentile_95(std::vector<float> samples) {
    // In 32 bits: 120 samples give place 114.
    const uint32_t place = num::to_u32(static_cast<float>(samples.size()) * 0.95F);
    const auto sample = samples.begin() + std::min<ptrdiff_t>(place, std::ssize(samples) - 1);
    std::ranges::nth_element(samples, sample);
    return *sample;
}

std::string settings_text() {
    const std::string_view lighting = ui::LIGHTING[RENDER_SETTINGS.lighting % ui::LIGHTING.size()].name;
    return text::format("lighting={};glow={}", lighting, RENDER_SETTINGS.glow != 0);
}

// --- The steps of a frame ---

void drop_samples(Session& session) {
    session.samples.clear();
    session.sampled_seconds = 0;
    session.last_frame_at.reset();
}

void end_session(StudioState& studio) {
    Session& session = studio.play_session;
    report_play_session(studio);
    drop_samples(session);
    session.game_id.clear();
    session.clock = 0;
    session.streak_sent = false;
}

void change_game(StudioState& studio, std::string_view game_id) {
    Session& session = studio.play_session;
    report_play_session(studio);
    drop_samples(session);
    session.game_id = game_id;
}

void keep_every_second(std::vector<float>& samples) {
    const size_t half = samples.size() / 2;
    for (size_t i = 0; i < half; ++i) samples[i] = samples[2 * i + 1];
    samples.resize(half);
}

void sample_frame(Session& session, float seconds) {
    if (session.clock < FIRST_SAMPLE_AT || session.sampled_seconds >= MOST_SAMPLED_SECONDS) return;
    const float milliseconds = seconds * 1000;
    if (milliseconds <= 0 || milliseconds >= TOO_LONG) return;
    if (session.samples.size() >= MOST_SAMPLES) keep_every_second(session.samples);
    session.samples.push_back(milliseconds);
    session.sampled_seconds += seconds;
}

// Waits for the slot when another call is pending.
void count_played_day(StudioState& studio) {
    Session& session = studio.play_session;
    if (session.clock < STREAK_AT || session.streak_sent || studio.server_request.pending()) return;
    if (!studio.identity.has_server() || !studio.identity.linked()) return;
    session.streak_sent = true;
    studio.server_request.start(server::post_streak_played(studio.identity));
}

} // namespace

void track_frame(StudioState& studio, std::string_view game_id, float dt, std::chrono::steady_clock::time_point now) {
    Session& session = studio.play_session;
    session.request.poll(); // nobody reads the answer
    if (game_id.empty()) return end_session(studio);
    if (game_id != session.game_id) change_game(studio, game_id);

    if (session.last_frame_at) {
        sample_frame(session, std::chrono::duration<float>(now - *session.last_frame_at).count());
    }
    session.last_frame_at = now;
    session.clock += dt;
    count_played_day(studio);
}

void report_play_session(StudioState& studio) {
    Session& session = studio.play_session;
    std::optional<std::string> game = game_key(session.game_id);
    if (!game || session.samples.size() < FEWEST_SAMPLES || session.sampled_seconds < FEWEST_SECONDS) return;
    const ShareIdentity& identity = studio.identity;
    if (!identity.has_server() || identity.secret.empty() || session.request.pending()) return;

    device::detect_if_unknown(studio.device_profile, studio.platform);
    session.request.start(server::post_perf(identity, {.game = std::move(*game),
                                                       .device = device::profile_json(studio.device_profile),
                                                       .settings = settings_text(),
                                                       .avg_ms = average(session.samples),
                                                       .p95_ms = percentile_95(session.samples),
                                                       .seconds = session.sampled_seconds}));
}

} // namespace perf
