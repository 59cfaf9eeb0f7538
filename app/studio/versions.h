// Earlier versions of a creation, which the share server keeps beside its cloud draft.
#pragma once

#include "app/studio/editor/editor.h"

#include <cstdint>
#include <string>
#include <string_view>

struct StudioState;

namespace server {

// Asks for the versions of the creation that is open in the editor.
void fetch_versions(StudioState& studio);
Receiver<VersionReply> fetch_version(const ShareIdentity& identity, std::string_view cloud_id, uint32_t n);

VersionsReply parse_versions(const CallResult& result);

} // namespace server
