#include "app/update/manifest.h"

#include "app/update/ed25519.h"
#include "engine/base/number.h"
#include "engine/codec/json.h"

#include <algorithm>
#include <charconv>
#include <optional>

namespace ota {

namespace {

constexpr std::string_view HEADER = "keplow-update 1";
constexpr std::string_view SIGNATURE_MARK = "ed25519 ";
constexpr std::string_view TRUSTED_KEYS[] = {KEPLOW_UPDATE_KEY};
static_assert(TRUSTED_KEYS[0].empty() || TRUSTED_KEYS[0].size() == 64,
              "KEPLOW_UPDATE_KEY is 64 digits long; a release without its key can never be updated");

// Two digits for each byte, and nothing else but blanks around them.
template <size_t Size>
std::optional<std::array<uint8_t, Size>> decode_hex(std::string_view text) {
    text = text::trim(text);
    if (text.size() != 2 * Size) return std::nullopt;
    std::array<uint8_t, Size> bytes;
    for (size_t i = 0; i < Size; ++i) {
        const char* const digits = text.data() + 2 * i;
        if (std::from_chars(digits, digits + 2, bytes[i], 16).ptr != digits + 2) return std::nullopt;
    }
    return bytes;
}

// Versions, tags and file names become parts of addresses.
bool is_release_name(std::string_view name) {
    constexpr std::string_view MARKS = "._-+";
    const auto is_allowed = [&](char c) { return text::is_letter(c) || text::is_digit(c) || MARKS.contains(c); };
    return !name.empty() && name.size() < 120 && name[0] != '.' && std::ranges::all_of(name, is_allowed);
}

// The line with the JSON, once one of the keys has vouched for it.
Result<std::string_view> signed_payload(std::string_view text, std::span<const PublicKey> keys) {
    const std::vector<std::string_view> lines = text::lines(text);
    if (lines.empty() || text::trim(lines[0]) != HEADER) return fail("not an update manifest");
    if (lines.size() < 2) return fail("manifest: no payload");
    if (lines.size() < 3) return fail("manifest: no signature");

    // Every other byte of this line is signed, blanks included.
    const std::string_view payload = lines[1].substr(0, lines[1].find_last_not_of('\r') + 1);
    const std::string_view written = text::trim(lines[2]);
    if (!written.starts_with(SIGNATURE_MARK)) return fail("manifest: bad signature line");
    const auto signature = decode_hex<64>(written.substr(SIGNATURE_MARK.size()));
    if (!signature) return fail("manifest: bad signature");
    const auto vouches = [&](const PublicKey& key) { return ed25519::verify(key, payload, *signature); };
    if (std::ranges::none_of(keys, vouches)) return fail("manifest signature does not match");
    return payload;
}

struct Version {
    std::vector<uint64_t> parts;
    bool has_suffix;
};

Version parse_version(std::string_view written) {
    written = text::trim(written);
    written.remove_prefix(std::min(written.find_first_not_of('v'), written.size()));
    const size_t dash = written.find('-');
    Version version{{}, dash != written.npos};
    for (const std::string_view part : text::split(written.substr(0, dash), '.')) {
        const bool is_number = std::ranges::all_of(part, text::is_digit); // without a sign
        version.parts.push_back(is_number ? text::read_u64(part).value_or(0) : 0);
    }
    return version;
}

} // namespace

std::vector<PublicKey> trusted_keys() {
    std::vector<PublicKey> keys;
    for (const std::string_view written : TRUSTED_KEYS) {
        if (const auto key = decode_hex<32>(written)) keys.push_back(*key);
    }
    return keys;
}

Result<UpdateManifest> parse_manifest(std::string_view text, std::span<const PublicKey> keys) {
    const Result<JsonValue> payload = json::parse(TRY(signed_payload(text, keys)));
    if (!payload) return fail("manifest: {}", payload.error());
    const auto field = [&](std::string_view key) { return std::string(json::get(*payload, key).text()); };
    if (field("app") != "keplow" || field("platform") != "miyoo-mini") {
        return fail("manifest is for another app or device");
    }

    UpdateManifest manifest;
    manifest.version = field("version");
    manifest.tag = field("tag");
    manifest.zip = field("zip");
    manifest.size = num::to_u64(json::lenient_f64(json::get(*payload, "size")).value_or(0));
    const auto sha256 = decode_hex<32>(field("sha256"));
    if (!sha256) return fail("manifest: bad sha256");
    manifest.sha256 = *sha256;
    manifest.notes = field("notes");
    manifest.date = field("date");

    const bool good_names = is_release_name(manifest.version) && is_release_name(manifest.tag) &&
                            is_release_name(manifest.zip) && manifest.zip.ends_with(".zip");
    if (!good_names) return fail("manifest: bad names");
    if (manifest.size < 1 || manifest.size > MAX_UPDATE_SIZE) return fail("manifest: bad size");
    return manifest;
}

std::weak_ordering compare_versions(std::string_view a, std::string_view b) {
    Version first = parse_version(a), second = parse_version(b);
    const size_t size = std::max(first.parts.size(), second.parts.size());
    first.parts.resize(size);
    second.parts.resize(size);
    if (const auto order = first.parts <=> second.parts; order != 0) return order;
    return second.has_suffix <=> first.has_suffix;
}

} // namespace ota
