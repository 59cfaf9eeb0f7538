#include "app/studio/pairing.h"

#include "app/studio/actions.h"
#include "engine/ui/text_fit.h"

namespace server {

// --- The side that shows the code ---

void request_pair_code(StudioState& studio) {
    if (!studio.identity.linked()) {
        studio::open_sign_up(studio);
        studio.notice = "Sign in first, then pair your handheld";
        return;
    }
    studio.notice.clear();
    studio.report_target.reset();
    studio.screen = StudioScreen::PairHandheld;
    studio.pairing.code.clear();
    studio.pairing.code_left = 0;
    studio.pairing.poll_in = 0;
    studio.pairing.cursor = 0;
    if (studio::request_busy(studio)) return;
    studio.status = "Getting a code..";
    studio.server_request.start(ask<ServerReply>(
        studio.identity, {.method = "POST", .path = "/v1/pair/code", .body = "{}"}, parse_pair_code));
}

ServerReply parse_pair_code(const CallResult& result) {
    if (!result) return reply::Failed{result.error()};
    return reply::PairCode{.code = std::string(json::get(*result, "code").text()),
                           .expires_in = number_of<uint32_t>(*result, "expires_in", 600)};
}

Receiver<ServerReply> fetch_paired_devices(const ShareIdentity& identity) {
    return ask<ServerReply>(identity, {.path = "/v1/pair/devices"}, parse_devices);
}

ServerReply parse_devices(const CallResult& result) {
    if (!result) return reply::Failed{result.error()};
    reply::Devices reply;
    for (const JsonValue& device : list_of(*result, "devices")) {
        const JsonValue& label = json::get(device, "label");
        reply.devices.push_back({.id = std::string(json::get(device, "id").text()),
                                 .label = std::string(label.is_string() ? label.text() : "Handheld"),
                                 .paired = number_of<uint64_t>(device, "paired")});
    }
    return reply;
}

Receiver<ServerReply> unpair_device(const ShareIdentity& identity, std::string_view device_id) {
    std::string path = text::format("/v1/pair/devices/{}/unpair", url::encode_part(device_id));
    return ask<ServerReply>(identity, {.method = "POST", .path = std::move(path), .body = "{}"},
                            [id = std::string(device_id)](const CallResult& result) -> ServerReply {
                                if (!result) return reply::Failed{result.error()};
                                return reply::Unpaired{id};
                            });
}

// --- The side that enters it ---

void claim_pairing(StudioState& studio) {
    CodeEntry& entry = studio.code_entry;
    entry.refused = studio::request_busy(studio);
    if (entry.refused) return;
    studio.status = "Pairing..";
    entry.claimed = entry.digits;
    device::detect_if_unknown(studio.device_profile, studio.platform);
    const DeviceProfile& device = studio.device_profile;

    // A new secret counts from the server's answer on.
    ShareIdentity identity = studio.identity;
    share::ensure_secret(identity);
    std::string body = json::write(JsonObject{{"code", studio::entered_pair_code(entry)},
                                              {"label", device.model.empty() ? "Handheld" : device.model},
                                              {"secret", identity.secret}});
    body.insert(body.size() - 1, ",\"device\":" + device::profile_json(device));
    studio.server_request.start(ask<ServerReply>(
        identity, {.method = "POST", .path = "/v1/pair/claim", .body = std::move(body)},
        [identity](const CallResult& result) { return parse_paired_identity(identity, result); }));
}

ServerReply parse_paired_identity(ShareIdentity sent, const CallResult& result) {
    if (!result) return reply::Failed{result.error()};
    sent.handle = json::get(*result, "handle").text();
    sent.user_id = json::get(*result, "user_id").text();
    const std::string_view secret = json::get(*result, "secret").text();
    if (!secret.empty()) sent.secret = secret;
    return reply::Paired{std::move(sent)};
}

} // namespace server

namespace studio {

std::string entered_pair_code(const CodeEntry& entry) {
    std::string code;
    for (const uint8_t digit : entry.digits) code += static_cast<char>('0' + digit);
    return code;
}

std::string paired_as(std::string_view handle) {
    constexpr size_t LONGEST = 14; // the notice goes on
    return handle.empty() ? "Paired" : text::format("Paired as {}", text::ellipsize(handle, LONGEST));
}

} // namespace studio
