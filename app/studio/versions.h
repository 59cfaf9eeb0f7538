// Earlier versions of a creation, which the share server keeps beside its cloud draft.
#pragma once

#include "app/net/reply.h"
#include "app/net/server.h"

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

struct StudioState;

using VersionsReply = Result<std::vector<CloudVersion>>;
using VersionReply = Result<std::string>; // the version's cart

namespace server {

// Asks for the versions of the creation that is open in the editor.
void fetch_versions(StudioState& studio);
Receiver<VersionReply> fetch_version(const ShareIdentity& identity, std::string_view cloud_id, uint32_t n);

VersionsReply parse_versions(const CallResult& result);

} // namespace server
