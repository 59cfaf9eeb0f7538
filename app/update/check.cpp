#include "app/update/check.h"

#include "app/update/releases.h"
#include "engine/base/file.h"
#include "version.h"

#include <cstdio>
#include <utility>

namespace ota {

namespace {

namespace fs = std::filesystem;
using State = OtaStatus::State;

constexpr uint64_t MAX_MANIFEST_SIZE = 1 << 20;
constexpr uint32_t MANIFEST_SECONDS = 25;

} // namespace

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
    const uint64_t size = TRY(curl_download(address, work_file, MAX_MANIFEST_SIZE, MANIFEST_SECONDS, [](uint64_t) {}));
    if (size > MAX_MANIFEST_SIZE) return fail("not an update manifest");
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
    (void)file::remove(work_file);
    for (const std::string& error : errors) std::fprintf(stderr, "[ota] check: %s\n", error.c_str());

    if (!newest) {
        set_status(shared, {.state = State::CheckFailed, .text = errors.empty() ? "" : errors.back()});
    } else if (compare_versions(newest->version, KEPLOW_VERSION) > 0) {
        set_status(shared, {.state = State::Available, .manifest = std::move(*newest)});
    } else {
        set_status(shared, {.state = State::UpToDate});
    }
}

} // namespace ota
