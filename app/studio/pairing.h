// Links an installation to an account with a six-digit code that a signed-in one shows.
#pragma once

#include "app/net/reply.h"
#include "app/net/server.h"

#include <string>
#include <string_view>

struct StudioState;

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

std::string entered_pair_code(const StudioState& studio);
// "Paired as Mira", or "Paired" where the server named nobody.
std::string paired_as(std::string_view handle);

} // namespace studio
