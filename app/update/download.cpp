#include "app/update/download.h"

#include "app/update/releases.h"
#include "app/update/sha256.h"
#include "app/update/zip.h"
#include "engine/base/file.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <utility>

#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

namespace ota {

namespace {

namespace fs = std::filesystem;
using State = OtaStatus::State;

constexpr uint32_t ZIP_SECONDS = 900;

// The zip while it is needed, however the installation ends.
struct PartFile {
    const fs::path path;

    ~PartFile() { (void)file::remove(path); }
};

struct Unmap {
    size_t size;
    void operator()(const char* bytes) const { ::munmap(const_cast<char*>(bytes), size); }
};
using MappedBytes = std::unique_ptr<const char, Unmap>;

// Memory that the system can take back at any time: a game may need it.
Result<MappedBytes> map_file(const fs::path& path, size_t size) {
    const int file = ::open(path.c_str(), O_RDONLY | O_CLOEXEC);
    if (file < 0) return fail("read download: {}", std::strerror(errno));
    void* const bytes = ::mmap(nullptr, size, PROT_READ, MAP_PRIVATE, file, 0);
    const int error = errno;
    ::close(file);
    if (bytes == MAP_FAILED) return fail("read download: {}", std::strerror(error));
    return MappedBytes(static_cast<const char*>(bytes), Unmap{size});
}

// --- The steps ---

Result<> download(const UpdateManifest& manifest, SharedOtaStatus& shared, const fs::path& part) {
    const auto report_progress = [&](uint64_t bytes) {
        set_status(shared,
                   {.state = State::Downloading, .manifest = manifest, .bytes = std::min(bytes, manifest.size)});
    };
    std::string error = "no download address";
    for (const std::string& address : zip_urls(share_server(), manifest)) {
        Result<uint64_t> size = curl_download(address, part, manifest.size, ZIP_SECONDS, report_progress);
        if (size) return {};
        error = std::move(size).error();
        std::fprintf(stderr, "[ota] download %s: %s\n", address.c_str(), error.c_str());
    }
    return std::unexpected(std::move(error));
}

// Nothing of the zip is read before its size and digest are those that were signed.
Result<> check_and_unpack(const UpdateManifest& manifest, const fs::path& part, const fs::path& staging) {
    std::error_code error;
    const uint64_t size = fs::file_size(part, error);
    if (error) return fail("read download: {}", error.message());
    if (size != manifest.size) return fail("download has the wrong size ({} bytes)", size);
    const MappedBytes mapped = TRY(map_file(part, static_cast<size_t>(size)));
    const std::string_view zip(mapped.get(), static_cast<size_t>(size));
    if (sha256::digest(zip) != manifest.sha256) return fail("download doesn't match the signed checksum");
    return install_zip(zip, staging);
}

// Puts the new program in the place of one that was staged earlier. The card is written out in between, so that no
// power cut leaves "pending" beside a program that isn't whole.
Result<> offer_to_launcher(const fs::path& staging, const fs::path& folder, std::string_view version) {
    const fs::path staged = folder / "staged";
    (void)file::remove(folder / "pending");
    file::remove_folder(staged);
    Result<> done = file::replace(staged, staging); // flushes the table of taken clusters, which sync() does last
    ::sync();
    if (done) done = file::write_atomic(folder / "pending", version);
    if (!done) { // a program that nobody installs would only fill the card
        file::remove_folder(staging);
        file::remove_folder(staged);
    }
    return done;
}

// The start of the digest, to tell two builds of a version apart.
std::string short_digest(const UpdateManifest& manifest) {
    std::string digits;
    for (size_t i = 0; i < 6; ++i) text::append(digits, "{:02X}", manifest.sha256[i]);
    return text::lower(digits);
}

Result<> stage(const UpdateManifest& manifest, SharedOtaStatus& shared, const fs::path& folder) {
    const PartFile part{folder / "download.part"};
    const fs::path staging = folder / "staged.new";
    TRY(download(manifest, shared, part.path));
    set_status(shared, {.state = State::Installing, .manifest = manifest});
    TRY(check_and_unpack(manifest, part.path, staging));
    return offer_to_launcher(staging, folder, manifest.version);
}

} // namespace

void start_download(OtaHandle& handle, const UpdateManifest& manifest) {
    set_status(*handle.shared, {.state = State::Downloading, .manifest = manifest});
    start_worker(handle.shared, State::Failed, [manifest, folder = handle.folder](SharedOtaStatus& shared) {
        download_and_stage(manifest, shared, folder);
    });
}

void download_and_stage(const UpdateManifest& manifest, SharedOtaStatus& shared, const fs::path& folder) {
    if (const Result<> staged = stage(manifest, shared, folder); !staged) {
        std::fprintf(stderr, "[ota] install: %s\n", staged.error().c_str());
        return set_status(shared, {.state = State::Failed, .text = staged.error()});
    }
    std::fprintf(stderr, "[ota] staged %s (%s)\n", manifest.version.c_str(), short_digest(manifest).c_str());
    set_status(shared, {.state = State::Staged, .text = manifest.version});
}

} // namespace ota
