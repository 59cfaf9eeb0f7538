// Who this installation is on the share server ("share.txt"), and its AI settings ("config.txt"). Both files lie in
// ai::ai_dir(), hold a secret, and are created readable by their owner only.
#pragma once

#include "engine/base/result.h"
#include "engine/base/table.h"

#include <array>
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

// Every text is empty while it is unknown.
struct ShareIdentity {
    std::string server; // base address without a slash at its end
    std::string secret; // sent as the bearer
    std::string handle; // the account's public name
    std::string email;
    std::string user_id;

    // The address begins with "https://" or "http://".
    bool has_server() const { return server.starts_with("https://") || server.starts_with("http://"); }
    // An account belongs to it.
    bool linked() const { return !email.empty() || !user_id.empty(); }

    bool operator==(const ShareIdentity&) const = default;
};

enum class AiProvider : uint8_t { Minimax, Anthropic, Openai, Gemini, Openrouter, Custom };
// As the file writes them.
inline constexpr auto AI_PROVIDER_NAMES = table_by_kind<AiProvider::Custom, std::string_view>({
    {AiProvider::Minimax, "minimax"}, {AiProvider::Anthropic, "anthropic"}, {AiProvider::Openai, "openai"},
    {AiProvider::Gemini, "gemini"}, {AiProvider::Openrouter, "openrouter"}, {AiProvider::Custom, "custom"},
});

struct AiConfig {
    AiProvider provider = AiProvider::Anthropic;
    std::string model;
    std::string key;
    std::string base_url;  // of a custom provider
    bool dev_byok = false; // written, but never read back
    float credits = 5.0F;  // the last balance that the share server told

    bool operator==(const AiConfig&) const = default;
};

namespace share {

// A missing file gives an empty identity. KEPLOW_SHARE_URL overrides the server.
ShareIdentity load_identity(const std::filesystem::path& path);
Result<> save_identity(const ShareIdentity& identity, const std::filesystem::path& path);
// An identity that has no secret yet gets a new one.
void ensure_secret(ShareIdentity& identity);

} // namespace share

namespace ai_config {

std::optional<AiProvider> parse_provider(std::string_view name);
AiConfig load(const std::filesystem::path& path);
Result<> save(const AiConfig& config, const std::filesystem::path& path);

} // namespace ai_config

// Random letters, digits, "-" and "_", good enough for a secret.
std::string random_token(size_t length);
