#include "app/update/releases.h"

#include "app/net/http.h"
#include "app/net/identity.h"
#include "engine/base/file.h"
#include "version.h"

#include <cstdlib>

namespace ota {

// --- Addresses ---

namespace {

namespace fs = std::filesystem;

constexpr std::string_view RELEASES_BASE_URL = KEPLOW_RELEASES_URL;
constexpr std::string_view MANIFEST_FILE = "keplow-update.txt";

// The addresses of manifests that KEPLOW_UPDATE_URLS lists; they replace all others.
std::optional<std::vector<std::string>> listed_urls() {
    const char* const set = std::getenv("KEPLOW_UPDATE_URLS");
    if (!set || !text::is_utf8(set)) return std::nullopt;
    std::vector<std::string> urls;
    for (const std::string_view piece : text::split(set, ',')) {
        if (const std::string_view url = text::trim(piece); !url.empty()) urls.emplace_back(url);
    }
    return urls;
}

std::string_view without_end_slashes(std::string_view address) {
    return address.substr(0, address.find_last_not_of('/') + 1);
}

} // namespace

std::string share_server() { return share::load_identity(ai::ai_dir() / "share.txt").server; }

std::vector<std::string> manifest_urls(std::string_view server) {
    if (std::optional<std::vector<std::string>> listed = listed_urls()) return std::move(*listed);
    std::vector<std::string> urls = {text::format("{}/{}", RELEASES_BASE_URL, MANIFEST_FILE)};
    if (!server.empty()) urls.push_back(text::format("{}/v1/updates/miyoo/manifest", without_end_slashes(server)));
    return urls;
}

std::vector<std::string> zip_urls(std::string_view server, const UpdateManifest& manifest) {
    if (const std::optional<std::vector<std::string>> listed = listed_urls()) {
        const std::string_view first = listed->empty() ? "" : std::string_view(listed->front());
        const size_t folder_end = first.rfind('/');
        return {text::format("{}/{}", first.substr(0, folder_end == first.npos ? 0 : folder_end), manifest.zip)};
    }
    std::vector<std::string> urls = {text::format("{}/{}", RELEASES_BASE_URL, manifest.zip)};
    if (!server.empty()) {
        urls.push_back(text::format("{}/v1/updates/miyoo/file/{}/{}", without_end_slashes(server), manifest.tag,
                                    manifest.zip));
    }
    return urls;
}

// --- Fetching ---

namespace {

std::string download_settings(std::string_view address, const fs::path& output, uint32_t max_seconds) {
    using http::quote_config_value;
    std::string lines;
    text::append(lines, "url = {}\n", quote_config_value(address));
    text::append(lines, "output = {}\n", quote_config_value(output.string()));
    text::append(lines, "max-time = {}\n", max_seconds);
    // A connection that was lost may never say so: a minute without a byte ends it, long before max-time.
    lines += "connect-timeout = 15\n"
             "speed-limit = 1\n"
             "speed-time = 60\n"
             "location\n"
             "fail\n"
             "silent\n"
             "show-error\n";
    text::append(lines, "user-agent = {}\n", quote_config_value("Keplow/" KEPLOW_VERSION " (miyoo-mini)"));
    if (const std::optional<fs::path> certificates = http::find_cacert()) {
        text::append(lines, "cacert = {}\n", quote_config_value(certificates->string()));
    }
    return lines;
}

std::string explain_failure(std::string_view errors, ExitStatus status) {
    constexpr int NOT_WRITTEN = 23; // by curl
    if (status.code == NOT_WRITTEN) return std::string(CANT_WRITE);
    const std::string explained = text::to_utf8(errors);
    if (const std::string_view common = http::explain_common_error(explained); !common.empty()) {
        return std::string(common);
    }
    const std::string_view error = text::first_chars(text::trim(explained), 90);
    if (!error.empty()) return std::string(error);
    if (status.signal != 0) return text::format("download failed (signal: {})", status.signal);
    return text::format("download failed (exit status: {})", status.code);
}

} // namespace

Result<uint64_t> curl_download(std::string_view address, const fs::path& output, uint64_t max_size,
                               uint32_t max_seconds, FunctionRef<void(uint64_t)> progress) {
    const std::optional<fs::path> program = http::find_curl();
    if (!program) return fail("No curl found");
    (void)file::remove(output);
    Result<Process> curl = Process::start(*program, {"-K", "-"}, Process::Output::ReadErrors);
    if (!curl) return fail("start curl: {}", curl.error());
    curl->send_input(download_settings(address, output, max_seconds));

    const ExitStatus status = TRY(http::await_download(*curl, output, max_size, progress));
    std::error_code missing; // which reading will explain
    const uint64_t size = fs::file_size(output, missing);
    if (status.success() || (!missing && size > max_size)) return missing ? 0 : size;
    (void)file::remove(output);
    return std::unexpected(explain_failure(curl->read_errors(), status));
}

} // namespace ota
