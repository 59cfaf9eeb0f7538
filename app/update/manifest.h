// The signed note that announces a release: a header, one line of JSON, and the signature of that line.
#pragma once

#include "engine/base/result.h"

#include <array>
#include <compare>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

struct UpdateManifest {
    std::string version;
    std::string tag;
    std::string zip;   // file name
    uint64_t size = 0; // bytes, at most MAX_UPDATE_SIZE
    std::array<uint8_t, 32> sha256{};
    std::string notes;
    std::string date;

    bool operator==(const UpdateManifest&) const = default;
};

constexpr uint64_t MAX_UPDATE_SIZE = 200ull << 20;

namespace ota {

using PublicKey = std::array<uint8_t, 32>;

// The keys that releases may be signed with: KEPLOW_UPDATE_KEY, a setting of the build. Without it no update is taken.
std::vector<PublicKey> trusted_keys();
// Nothing of the JSON is read before a key has vouched for it.
Result<UpdateManifest> parse_manifest(std::string_view text, std::span<const PublicKey> keys);

// By their numbers; a version with a suffix ("1.2.0-beta") comes before the one without.
std::weak_ordering compare_versions(std::string_view a, std::string_view b);

} // namespace ota
