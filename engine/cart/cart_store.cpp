#include "engine/cart/cart_store.h"

#include "engine/record/fields.h"

#include <algorithm>
#include <cstdlib>

namespace cart_store {

namespace {

constexpr size_t MAX_BACKUPS = 20;

// --- Earlier versions: "castle-run-1.json", "castle-run-2.json" and so on ---

struct Backup {
    uint64_t number = 0;
    fs::path path;

    auto operator<=>(const Backup&) const = default;
};

std::optional<uint64_t> backup_number(const fs::path& path, std::string_view prefix) {
    const std::string name = path.stem().string();
    if (!name.starts_with(prefix) || path.extension() == ".tmp") return std::nullopt; // that one was never finished
    const std::optional<uint64_t> number = text::read_u64(std::string_view(name).substr(prefix.size()));
    return number && *number <= UINT32_MAX ? number : std::nullopt;
}

// The oldest first.
std::vector<Backup> find_backups(const fs::path& history, std::string_view prefix) {
    std::vector<Backup> backups;
    std::error_code error;
    for (fs::directory_iterator entry(history, error), end; !error && entry != end; entry.increment(error)) {
        if (const auto number = backup_number(entry->path(), prefix)) backups.push_back({*number, entry->path()});
    }
    std::ranges::sort(backups);
    return backups;
}

// `old` is what the file holds, as far as it can be read.
Result<> back_up(const fs::path& target, const Result<std::string>& old, std::string_view name) {
    const fs::path history = target.parent_path() / ".history";
    TRY(file::make_folder(history));
    const std::string prefix = text::format("{}-", name);
    const std::vector<Backup> backups = find_backups(history, prefix);
    const uint64_t number = backups.empty() ? 1 : backups.back().number + 1;
    if (!old && old.error() == file::TOO_LARGE) return {}; // damaged: nobody could play it
    const Result<> copied = old ? file::write_atomic(history / text::format("{}{}.json", prefix, number), *old)
                                : std::unexpected(old.error());
    if (!copied) return fail("backup {}: {}", target.string(), copied.error());
    for (size_t i = 0; i + MAX_BACKUPS <= backups.size(); ++i) (void)file::remove(backups[i].path);
    return {};
}

} // namespace

fs::path carts_dir() {
    const char* const folder = std::getenv("KEPLOW_CARTS_DIR");
    return folder && text::is_utf8(folder) && !text::trim(folder).empty() ? folder : "carts";
}

std::optional<fs::path> next_json_file(fs::directory_iterator& listing) {
    while (listing != fs::directory_iterator()) {
        fs::path path = listing->path();
        std::error_code ignored; // ends the listing
        listing.increment(ignored);
        const bool is_note = path.filename().native().starts_with("._"); // a Mac's, about the file that it copied
        if (path.extension() == ".json" && !is_note) return path;
    }
    return std::nullopt;
}

Result<fs::path> save_cart(const fs::path& folder, std::string_view id, std::string_view json) {
    return save_file(folder, cart::slug(id), json);
}

Result<fs::path> save_file(const fs::path& folder, std::string_view name, std::string_view json) {
    const fs::path target = folder / text::format("{}.json", name);
    const fs::path temporary = folder / text::format(".{}.tmp", name);
    TRY(file::make_folder(folder));
    std::error_code error;
    if (fs::exists(target, error)) {
        const Result<std::string> old = file::read(target);
        if (old == json) return target; // a full card has no room for a copy, and the history no use for it
        TRY(back_up(target, old, name));
    }
    if (const Result<> written = file::write_flushed(temporary, json); !written) {
        (void)file::remove(temporary); // a full card needs the room
        return fail("write {}: {}", temporary.string(), written.error());
    }
    if (const Result<> replaced = file::replace(target, temporary); !replaced) {
        return fail("rename {}: {}", target.string(), replaced.error());
    }
    return target;
}

} // namespace cart_store
