#include "app/update/zip.h"

#include "engine/base/file.h"
#include "engine/codec/checksum.h"
#include "engine/codec/inflate.h"

#include <algorithm>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace ota {

namespace {

namespace fs = std::filesystem;

// Where a release may keep the program.
constexpr std::string_view APP_FOLDERS[] = {"App/Keplow/", "Roms/PORTS/Games/Keplow/"};
// What belongs to the player, or to the updates themselves.
constexpr std::string_view RESERVED[] = {"ai", "saves", "carts", "thumbs", ".update", "wallpapers", "keplow.log"};
constexpr std::string_view PROGRAM = "keplow", LAUNCHER = "launch.sh";

constexpr std::string_view END_RECORD = "PK\5\6", DIRECTORY_HEADER = "PK\1\2", LOCAL_HEADER = "PK\3\4";
constexpr size_t END_RECORD_SIZE = 22, MAX_COMMENT = 65535;
constexpr uint16_t STORED = 0, DEFLATED = 8;
constexpr uint8_t UNIX = 3;
constexpr int LINK = 0xA; // a file type of Unix

// A file, as the zip's directory describes it.
struct ZipEntry {
    std::string_view name; // with its folders
    uint16_t method;
    uint32_t crc;
    uint32_t size;
    std::optional<uint16_t> unix_mode; // 12 bits of permissions, and above them the file type
    std::string_view packed;
};

// Offsets and sizes come from the file: their sums need 64 bits.
std::optional<std::string_view> slice(std::string_view zip, uint64_t offset, uint64_t size) {
    if (offset + size > zip.size()) return std::nullopt;
    return zip.substr(static_cast<size_t>(offset), static_cast<size_t>(size));
}

uint32_t read_number(std::string_view bytes, size_t offset, size_t size) {
    uint32_t value = 0;
    for (size_t i = size; i-- > 0;) value = value << 8 | static_cast<uint8_t>(bytes[offset + i]);
    return value;
}
uint16_t read_u16(std::string_view bytes, size_t offset) {
    return static_cast<uint16_t>(read_number(bytes, offset, 2));
}
uint32_t read_u32(std::string_view bytes, size_t offset) { return read_number(bytes, offset, 4); }

// --- Reading ---

// The last record in the file, behind which only a comment can stand.
Result<std::string_view> find_end_record(std::string_view zip) {
    const std::string_view end = zip.substr(zip.size() - std::min(zip.size(), END_RECORD_SIZE + MAX_COMMENT));
    if (end.size() < END_RECORD_SIZE) return fail("zip: no directory");
    const size_t position = end.rfind(END_RECORD, end.size() - END_RECORD_SIZE);
    if (position == end.npos) return fail("zip: no directory");
    return end.substr(position);
}

// The local header repeats what the directory says, or leaves it out; only its length matters.
Result<std::string_view> find_packed(std::string_view zip, uint32_t offset, uint32_t size) {
    const auto mark = slice(zip, offset, LOCAL_HEADER.size());
    if (!mark) return fail("zip: truncated");
    if (*mark != LOCAL_HEADER) return fail("zip: bad local header");
    const auto header = slice(zip, offset, 30);
    if (!header) return fail("zip: truncated");
    const auto packed = slice(zip, uint64_t{offset} + 30 + read_u16(*header, 26) + read_u16(*header, 28), size);
    if (!packed) return fail("zip: truncated data");
    return *packed;
}

// The contents lie in the zip, or in `unpacked`.
Result<std::string_view> read_contents(const ZipEntry& entry, std::string& unpacked) {
    if (entry.method == STORED) return entry.packed;
    if (entry.method != DEFLATED) return fail("zip: unsupported method {}", entry.method);
    // One byte too many is enough to know that the size is wrong.
    const uint64_t limit = std::min<uint64_t>(uint64_t{entry.size} + 1, SIZE_MAX);
    unpacked = TRY(png::inflate(entry.packed, static_cast<size_t>(limit)));
    return unpacked;
}

Result<> check_entry(const ZipEntry& entry) {
    std::string unpacked;
    const std::string_view contents = TRY(read_contents(entry, unpacked));
    if (contents.size() != entry.size || checksum::crc32(contents) != entry.crc) {
        return fail("zip: {} is damaged", entry.name);
    }
    if (entry.unix_mode && *entry.unix_mode >> 12 == LINK) return fail("zip: links are not allowed");
    return {};
}

// Reads the header at `offset`, which moves to the next one. Nothing for a folder.
Result<std::optional<ZipEntry>> read_entry(std::string_view zip, uint64_t& offset) {
    const auto header = slice(zip, offset, 46);
    if (!header) return fail("zip: truncated");
    const auto name = slice(zip, offset + 46, read_u16(*header, 28));
    if (!name) return fail("zip: truncated");
    if (!header->starts_with(DIRECTORY_HEADER)) return fail("zip: bad directory entry");
    if (!text::is_utf8(*name)) return fail("zip: bad name");
    offset += 46 + name->size() + read_u16(*header, 30) + read_u16(*header, 32);
    if (name->ends_with('/')) return std::nullopt;

    const bool encrypted = (*header)[8] & 1;
    if (encrypted) return fail("zip: encrypted");
    ZipEntry entry{.name = *name,
                   .method = read_u16(*header, 10),
                   .crc = read_u32(*header, 16),
                   .size = read_u32(*header, 24),
                   .unix_mode = std::nullopt,
                   .packed = TRY(find_packed(zip, read_u32(*header, 42), read_u32(*header, 20)))};
    if ((*header)[5] == UNIX) entry.unix_mode = read_u16(*header, 40);
    return entry;
}

// All files, each of them sound.
Result<std::vector<ZipEntry>> read_entries(std::string_view zip) {
    const std::string_view end = TRY(find_end_record(zip));
    std::vector<ZipEntry> entries;
    uint64_t offset = read_u32(end, 16);
    for (uint16_t left = read_u16(end, 10); left > 0; --left) {
        const std::optional<ZipEntry> entry = TRY(read_entry(zip, offset));
        if (!entry) continue;
        TRY(check_entry(*entry));
        entries.push_back(*entry);
    }
    return entries;
}

// --- Writing ---

// The path in the program's folder; empty for what an update must not write.
std::string_view path_in_app(std::string_view name) {
    const auto folder = std::ranges::find_if(APP_FOLDERS, [&](std::string_view f) { return name.starts_with(f); });
    if (folder == std::end(APP_FOLDERS)) return {};
    const std::string_view path = name.substr(folder->size());
    // The system would end the path at a zero byte.
    if (path.contains('\\') || path.contains('\0')) return {};
    const std::vector<std::string_view> parts = text::split(path, '/');
    const auto leads_astray = [](std::string_view part) { return part.empty() || part == "." || part == ".."; };
    if (std::ranges::any_of(parts, leads_astray)) return {};
    return std::ranges::count(RESERVED, parts[0]) == 0 ? path : std::string_view();
}

// Zips that were not made on Unix know no permissions, and some that were have lost them.
bool is_executable(const ZipEntry& entry, std::string_view path) {
    return (entry.unix_mode.value_or(0) & 0111) != 0 || path == PROGRAM || path == "keplow-audio" ||
           path.ends_with(".sh") || path.starts_with("bin/");
}

Result<> write_entry(const ZipEntry& entry, std::string_view path, const fs::path& staging) {
    std::string unpacked;
    const std::string_view contents = TRY(read_contents(entry, unpacked));
    const fs::path target = staging / path;
    TRY(file::create_folders(target.parent_path()));
    if (const Result<> written = file::write(target, contents); !written) {
        return fail("write {}: {}", path, written.error());
    }
    std::error_code error;
    fs::permissions(target, static_cast<fs::perms>(is_executable(entry, path) ? 0755 : 0644), error);
    return {};
}

// Takes the folder away again, unless the installation has come to its end: half a program would only fill the card.
struct StagingFolder {
    const fs::path& path;
    bool complete = false;

    ~StagingFolder() {
        if (!complete) file::remove_folder(path);
    }
};

} // namespace

Result<> install_zip(std::string_view zip, const fs::path& staging) {
    const std::vector<ZipEntry> entries = TRY(read_entries(zip));

    file::remove_folder(staging);
    StagingFolder folder{staging};
    if (const Result<> made = file::create_folders(staging); !made) {
        return fail("make {}: {}", staging.string(), made.error());
    }

    bool has_program = false, has_launcher = false;
    for (const ZipEntry& entry : entries) {
        const std::string_view path = path_in_app(entry.name);
        if (path.empty()) continue;
        TRY(write_entry(entry, path, staging));
        has_program |= path == PROGRAM;
        has_launcher |= path == LAUNCHER;
    }
    if (!has_program || !has_launcher) return fail("the update is missing the app");
    folder.complete = true;
    return {};
}

} // namespace ota
