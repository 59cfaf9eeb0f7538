#include "engine/save/entries.h"

#include "engine/base/file.h"

namespace save {

std::vector<Entry> entries(std::string_view content) {
    std::vector<Entry> found;
    for (const std::string_view line : text::lines(content)) {
        const size_t sign = line.find('=');
        if (sign == line.npos || !text::is_utf8(line)) continue;
        found.push_back({text::trim(line.substr(0, sign)), text::trim(line.substr(sign + 1))});
    }
    return found;
}

std::optional<std::string> read_if_there(const std::filesystem::path& path) {
    std::error_code error;
    const bool there = std::filesystem::exists(path, error);
    if (!there && !error) return std::string();
    Result<std::string> content = file::read(path);
    if (!content && content.error() == file::TOO_LARGE) return std::string();
    if (!content) return std::nullopt;
    return std::move(*content);
}

} // namespace save
