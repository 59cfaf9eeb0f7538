#include "app/update/check.h"

#include "app/net/http.h"
#include "app/net/identity.h"
#include "engine/base/core_worker.h"
#include "engine/base/file.h"
#include "engine/base/process.h"
#include "version.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <thread>
#include <utility>

namespace ota {

namespace {

namespace fs = std::filesystem;
using State = OtaStatus::State;

constexpr std::string_view RELEASES_BASE_URL = KEPLOW_RELEASES_URL;
constexpr std::string_view MANIFEST_FILE = "keplow-update.txt";
constexpr uint64_t MAX_MANIFEST_SIZE = 1 << 20;
constexpr uint32_t MANIFEST_SECONDS = 25;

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

// --- The status ---

OtaStatus status_snapshot(SharedOtaStatus& shared) {
    const std::lock_guard guard(shared.lock);
    return shared.status;
}

void set_status(SharedOtaStatus& shared, OtaStatus status) {
    const std::lock_guard guard(shared.lock);
    std::swap(shared.status, status); // the old one goes when the lock is free again
}

// --- The check ---

void start_check(OtaHandle& handle) {
    switch (status_snapshot(*handle.shared).state) {
    case State::Checking:
    case State::Downloading:
    case State::Installing:
    case State::Staged: return;
    default: break;
    }
    set_status(*handle.shared, {.state = State::Checking});
    start_worker(handle.shared, State::CheckFailed, [work_file = handle.folder / "manifest.part"](auto& shared) {
        check_worker(work_file, shared);
    });
}

void poll(OtaHandle& handle) {
    handle.update_screen_open = true;
    handle.update_announced = false;
    if (status_snapshot(*handle.shared).state != State::Available) start_check(handle);
}

namespace {

Result<UpdateManifest> fetch_manifest(std::string_view address, const fs::path& work_file,
                                      std::span<const PublicKey> keys) {
    TRY(curl_download(address, work_file, MANIFEST_SECONDS, [](uint64_t) {}));
    std::error_code unreadable; // which reading will explain
    const uint64_t size = fs::file_size(work_file, unreadable);
    if (!unreadable && size > MAX_MANIFEST_SIZE) return fail("not an update manifest");
    return parse_manifest(TRY(file::read_text(work_file)), keys);
}

} // namespace

void check_worker(const fs::path& work_file, SharedOtaStatus& shared, std::span<const PublicKey> keys) {
    std::optional<UpdateManifest> newest;
    std::vector<std::string> errors;
    for (const std::string& address : manifest_urls(share_server())) {
        Result<UpdateManifest> found = fetch_manifest(address, work_file, keys);
        if (!found) {
            errors.push_back(std::move(found).error());
        } else if (!newest || compare_versions(found->version, newest->version) > 0) {
            newest = std::move(*found);
        }
    }
    std::error_code ignored;
    fs::remove(work_file, ignored);
    for (const std::string& error : errors) std::fprintf(stderr, "[ota] check: %s\n", error.c_str());

    if (!newest) {
        set_status(shared, {.state = State::CheckFailed, .text = errors.empty() ? "" : errors.back()});
    } else if (compare_versions(newest->version, KEPLOW_VERSION) > 0) {
        set_status(shared, {.state = State::Available, .manifest = std::move(*newest)});
    } else {
        set_status(shared, {.state = State::UpToDate});
    }
}

// --- Where releases lie ---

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

// --- For the check and the download ---

void start_worker(const std::shared_ptr<SharedOtaStatus>& shared, State failure,
                  std::function<void(SharedOtaStatus&)> work) {
    try {
        std::thread([shared, failure, work = std::move(work)]() noexcept {
            pixel_core::use_all_cores();
            try {
                work(*shared);
            } catch (...) {
                set_status(*shared, {.state = failure, .text = "out of memory"});
            }
        }).detach();
    } catch (...) {
        set_status(*shared, {.state = failure, .text = "failed to spawn thread"});
    }
}

namespace {

// Nobody waits long for the end of a small file, and yet the progress comes only every 200 ms.
constexpr std::chrono::milliseconds TICK{20};
constexpr int TICKS_PER_REPORT = 10;

std::string download_settings(std::string_view address, const fs::path& output, uint32_t max_seconds) {
    using http::quote_config_value;
    std::string lines;
    text::append(lines, "url = {}\n", quote_config_value(address));
    text::append(lines, "output = {}\n", quote_config_value(output.string()));
    text::append(lines, "max-time = {}\n", max_seconds);
    lines += "connect-timeout = 15\n"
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
    const std::string explained = text::to_utf8(errors);
    const std::string_view error = text::first_chars(text::trim(explained), 90);
    if (!error.empty()) return std::string(error);
    if (status.signal != 0) return text::format("download failed (signal: {})", status.signal);
    return text::format("download failed (exit status: {})", status.code);
}

} // namespace

Result<> curl_download(std::string_view address, const fs::path& output, uint32_t max_seconds,
                       FunctionRef<void(uint64_t)> progress) {
    const std::optional<fs::path> program = http::find_curl();
    if (!program) return fail("No curl found");
    std::error_code ignored;
    fs::remove(output, ignored);
    Result<Process> curl = Process::start(*program, {"-K", "-"}, Process::Output::ReadErrors);
    if (!curl) return fail("start curl: {}", curl.error());
    curl->send_input(download_settings(address, output, max_seconds));

    std::optional<ExitStatus> status;
    for (int tick = 0; !(status = TRY(curl->poll())); ++tick) {
        if (tick % TICKS_PER_REPORT == 0) {
            std::error_code missing; // so far
            const uint64_t size = fs::file_size(output, missing);
            progress(missing ? 0 : size);
        }
        std::this_thread::sleep_for(TICK);
    }
    if (status->success()) return {};
    fs::remove(output, ignored);
    return std::unexpected(explain_failure(curl->read_errors(), *status));
}

} // namespace ota
