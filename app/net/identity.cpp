#include "app/net/identity.h"

#include "app/net/http.h"
#include "engine/base/file.h"
#include "engine/base/random.h"

#include <algorithm>
#include <cstdlib>
#include <fstream>

#include <unistd.h>

namespace fs = std::filesystem;

namespace {

// Calls `set` with each "key=value" line of the file.
template <class Set>
void read_settings(const fs::path& path, Set set) {
    const std::string contents = file::read_text(path).value_or("");
    for (const std::string_view line : text::lines(contents)) {
        const size_t equals = line.find('=');
        if (equals == line.npos) continue;
        set(text::trim(line.substr(0, equals)), text::trim(line.substr(equals + 1)));
    }
}

// A line break would begin another setting.
std::string one_line(std::string value) {
    std::erase_if(value, [](char c) { return c == '\r' || c == '\n'; });
    return value;
}

// The file that file::write_atomic writes first: made beforehand, it is never readable for others.
fs::path temporary_of(fs::path path) { return path.replace_extension(".tmp"); }

// For want of a better source.
std::string clock_bytes(size_t count) {
    uint64_t state = (random_u64() ^ static_cast<uint64_t>(::getpid()) << 32) | 1;
    std::string bytes;
    while (bytes.size() < count) {
        state ^= state << 13;
        state ^= state >> 7;
        bytes += static_cast<char>(state & 0xFF);
        state ^= state << 17;
    }
    return bytes;
}

} // namespace

namespace share {

ShareIdentity load_identity(const fs::path& path) {
    ShareIdentity identity;
    read_settings(path, [&](std::string_view key, std::string_view value) {
        if (key == "server") identity.server = value;
        if (key == "secret") identity.secret = value;
        if (key == "handle") identity.handle = value;
        if (key == "email") identity.email = value;
        if (key == "user_id") identity.user_id = value;
    });
    const char* set = std::getenv("KEPLOW_SHARE_URL");
    const std::string_view server = set && text::is_utf8(set) ? text::trim(set) : "";
    if (!server.empty()) identity.server = server;
    while (identity.server.ends_with('/')) identity.server.pop_back();
    return identity;
}

Result<> save_identity(const ShareIdentity& identity, const fs::path& path) {
    const std::string contents = text::format(
        "# Keplow sharing identity. Keep this file private: anyone with the secret can share as you.\n"
        "server={}\nsecret={}\nhandle={}\nemail={}\nuser_id={}\n",
        one_line(identity.server), one_line(identity.secret), one_line(identity.handle), one_line(identity.email),
        one_line(identity.user_id));
    TRY(file::create_folders(path.parent_path()));
    TRY(ai::create_private_file(temporary_of(path)));
    return file::write_atomic(path, contents);
}

void ensure_secret(ShareIdentity& identity) {
    constexpr size_t LENGTH = 43; // characters
    if (identity.secret.empty()) identity.secret = random_token(LENGTH);
}

} // namespace share

namespace ai_config {

std::optional<AiProvider> parse_provider(std::string_view name) {
    const auto found = std::ranges::find(AI_PROVIDER_NAMES, text::trim(name));
    if (found == AI_PROVIDER_NAMES.end()) return std::nullopt;
    return static_cast<AiProvider>(found - AI_PROVIDER_NAMES.begin());
}

AiConfig load(const fs::path& path) {
    AiConfig config;
    read_settings(path, [&](std::string_view key, std::string_view value) {
        if (key == "provider") config.provider = parse_provider(value).value_or(config.provider);
        if (key == "model") config.model = value;
        if (key == "key") config.key = value;
        if (key == "base_url") config.base_url = value;
        if (key == "credits") config.credits = text::read_f32(value).value_or(config.credits);
    });
    return config;
}

Result<> save(const AiConfig& config, const fs::path& path) {
    const std::string contents =
        text::format("# Keplow AI settings. Keep this file private: it holds your API key.\n"
                     "provider={}\nmodel={}\nkey={}\nbase_url={}\ndev_byok={}\ncredits={}\n",
                     AI_PROVIDER_NAMES[static_cast<size_t>(config.provider)], one_line(config.model),
                     one_line(config.key), one_line(config.base_url), config.dev_byok, config.credits);
    TRY(file::make_folder(path.parent_path()));
    const fs::path temporary = temporary_of(path);
    if (const Result<> made = ai::create_private_file(temporary); !made) {
        return fail("write {}: {}", temporary.string(), made.error());
    }
    return file::write_atomic(path, contents);
}

} // namespace ai_config

std::string random_token(size_t length) {
    constexpr std::string_view LETTERS = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_";
    std::string token(length, '\0');
    std::ifstream source("/dev/urandom", std::ios::binary);
    if (!source.read(token.data(), static_cast<std::streamsize>(length))) token = clock_bytes(length);
    for (char& c : token) c = LETTERS[static_cast<uint8_t>(c) % 64];
    return token;
}
