// Links an installation to an account with a six-digit code that a signed-in one shows.
#pragma once

#include "app/net/reply.h"
#include "app/net/server.h"

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct StudioState;

// Of PairHandheld, which shows a code and the devices that entered one.
struct PairingState {
    std::string code;    // empty while there is none
    float code_left = 0; // seconds
    float poll_in = 0;   // seconds until the devices are asked for
    std::vector<PairedDevice> devices;
    uint32_t cursor = 0; // in the devices
    // The next list of devices is the first since the code came: it shows who was paired before.
    bool devices_before_code = false;
};

// Of PairThisHandheld, on which the code is typed.
struct CodeEntry {
    std::array<uint8_t, 6> digits{};
    uint32_t cursor = 0;
    bool refused = false;    // it could not be sent: the slot was pending
    bool to_reviews = false; // the screen was opened from GameReviews
    // The code on its way, which works once: the answer counts wherever the player is.
    std::optional<std::array<uint8_t, 6>> claimed;
};

namespace server {

// --- The side that shows the code ---

// Opens the screen for the code and asks for one; without an account it opens the sign-in form.
void request_pair_code(StudioState& studio);
Receiver<ServerReply> fetch_paired_devices(const ShareIdentity& identity);
Receiver<ServerReply> unpair_device(const ShareIdentity& identity, std::string_view device_id);

// --- The side that enters it ---

void claim_pairing(StudioState& studio);

ServerReply parse_pair_code(const CallResult& result);
ServerReply parse_devices(const CallResult& result);
ServerReply parse_paired_identity(ShareIdentity sent, const CallResult& result);

} // namespace server

namespace studio {

std::string entered_pair_code(const CodeEntry& entry);
// "Paired as Mira", or "Paired" where the server named nobody.
std::string paired_as(std::string_view handle);

} // namespace studio
