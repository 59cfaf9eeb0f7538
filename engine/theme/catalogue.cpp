/*
 * Finds theme packs on disk and turns what their files say into entries for a list.
 * list_theme_packs hands each directory entry to read_pack, which takes texts and colours from
 * "config.json" through the two lenient readers at the end, then adds the built-in themes from
 * their table. The path kept in an entry is what load_pack_preview later needs to find the
 * picture. Unreadable input becomes an empty optional or a default value, and nothing is cached,
 * so each call looks at the disk again.
 */
#include "engine/theme/catalogue.h"

#include "engine/base/file.h"
#include "engine/base/letter_case.h"
#include "engine/codec/png_dec.h"
#include "engine/record/fields.h"
#include "engine/theme/theme.h"

#include <algorithm>
#include <cstdlib>

namespace theme {

namespace fs = std::filesystem;

namespace {

// Unset, blank and non-UTF-8 values all count as not set, so the callers fall back to their
// defaults. A usable value is returned untrimmed.
std::optional<fs::path> folder_from_environment(const char* variable) {
    const char* const folder = std::getenv(variable);
    if (folder == nullptr || !text::is_utf8(folder) || text::trim(folder).empty()) return std::nullopt;
    return folder;
}

// --- Packs ---

ThemePackInfo built_in_pack(size_t index, const fs::path& packs) {
    // The index must be below BUILT_IN_THEMES.size(), as nothing checks it here.
    const ThemeDef& theme = BUILT_IN_THEMES[index];
    ThemePackInfo pack{.builtin = index,
                       .folder = theme.pack_folder,
                       .title = theme.title,
                       .author = theme.author,
                       .description = theme.blurb,
                       .path = std::nullopt,
                       .ink = theme.palette.ink,
                       .accent = theme.palette.accent,
                       .card = theme.palette.card};
    std::error_code missing;
    const fs::path folder = packs / theme.pack_folder;
    // Texts and colours come from the table, so the entry is complete without files; only the path
    // depends on the disk.
    if (fs::is_regular_file(folder / "config.json", missing)) pack.path = folder;
    return pack;
}

// Weighs green most and blue least, on a scale that ends at 10 * 255 = 2550, and splits it near
// the middle. Ink {240, 240, 240} gives 2400 and gets the dark card; black gives 0 and gets the
// light one.
RGB card_under(RGB ink) {
    constexpr RGB LIGHT = {252, 246, 234};
    constexpr RGB DARK = {34, 40, 56};
    return 3 * ink.r + 6 * ink.g + ink.b <= 1280 ? LIGHT : DARK;
}

// Built-in folder names are refused because list_theme_packs adds those themes itself; they would
// otherwise appear twice.
bool is_listed_name(std::string_view name) {
    return text::is_utf8(name) && !name.starts_with('.') &&
           std::ranges::find(BUILT_IN_THEMES, name, &ThemeDef::pack_folder) == BUILT_IN_THEMES.end();
}

std::optional<ThemePackInfo> read_pack(const fs::path& folder) {
    const std::string name = folder.filename().string();
    if (!is_listed_name(name)) return std::nullopt;
    const Result<std::string> config = file::read_text(folder / "config.json");
    if (!config) return std::nullopt;

    std::optional<std::string> description = json_string_field(*config, "description");
    // The text file is only a fallback for a missing field: an empty "description" in the config
    // counts as found and stays empty.
    if (!description) description = text::trim(file::read_text(folder / "description.txt").value_or(""));
    const RGB ink = json_section_color(*config, "title", "color").value_or(RGB{240, 240, 240});
    return ThemePackInfo{.builtin = std::nullopt,
                         .folder = name,
                         .title = json_string_field(*config, "name").value_or(name),
                         .author = json_string_field(*config, "author").value_or(""),
                         .description = *description,
                         .path = folder,
                         .ink = ink,
                         .accent = json_section_color(*config, "grid", "selectedcolor").value_or(RGB{246, 206, 72}),
                         .card = card_under(ink)};
}

} // namespace

// The order matters: the environment wins, then a "themes" folder beside the program, then a path
// relative to the working directory.
fs::path theme_packs_dir() {
    if (const auto set = folder_from_environment("KEPLOW_THEME_PACKS_DIR")) return *set;
    const fs::path program = file::program_folder();
    std::error_code missing;
    if (!program.empty() && fs::is_directory(program / "themes", missing)) return program / "themes";
    return "dist/theme-packs";
}

fs::path firmware_themes_dir() { return folder_from_environment("KEPLOW_THEMES_DIR").value_or("dist/Themes"); }

std::vector<ThemePackInfo> list_theme_packs(const fs::path& packs) {
    std::vector<ThemePackInfo> list;
    std::error_code error;
    // The error_code overloads keep a missing or unreadable folder from throwing. An error ends
    // the walk, and the packs found so far are kept.
    for (fs::directory_iterator entry(packs, error), end; !error && entry != end; entry.increment(error)) {
        if (auto pack = read_pack(entry->path())) list.push_back(*std::move(pack));
    }
    // Sorting comes before the built-in themes are added, which keeps those at the end. Titles
    // that differ only in case keep the order of the directory walk.
    std::ranges::stable_sort(list, {}, [](const ThemePackInfo& pack) { return text::lower_case(pack.title); });
    for (size_t i = 0; i < BUILT_IN_THEMES.size(); ++i) list.push_back(built_in_pack(i, packs));
    return list;
}

bool pack_has_config(const fs::path& folder, std::string_view name) {
    std::error_code missing;
    return fs::exists(folder / name / "config.json", missing);
}

std::optional<Canvas> load_pack_preview(const ThemePackInfo& pack, uint32_t background) {
    if (!pack.path) return std::nullopt;
    const Result<DecodedImage> image = png_dec::load_file(*pack.path / "preview.png");
    if (!image || image->width == 0 || image->height == 0) return std::nullopt;

    const auto width = static_cast<float>(image->width);
    const auto height = static_cast<float>(image->height);
    // The smaller ratio makes the whole picture fit, enlarging small ones too. What it leaves
    // uncovered keeps the background colour.
    const float scale = std::min(float{FRAME_WIDTH} / width, float{FRAME_HEIGHT} / height);
    // The cap stops a rounded product from passing the frame's edge, where canvas.at would get a
    // position outside.
    const int shown_width = std::min(num::to_i32(width * scale), FRAME_WIDTH);
    const int shown_height = std::min(num::to_i32(height * scale), FRAME_HEIGHT);
    const int left = (FRAME_WIDTH - shown_width) / 2;
    const int top = (FRAME_HEIGHT - shown_height) / 2;

    // Maps a shown position to the nearest source pixel at or before it: position 99 of 100 over
    // 200 pixels gives 198. The 64-bit product can't overflow, and a shown size of zero never gets
    // here because the loops don't run.
    const auto source = [](int position, uint32_t size, int shown_size) {
        return static_cast<size_t>(static_cast<uint64_t>(position) * size / static_cast<uint64_t>(shown_size));
    };
    Canvas canvas(background);
    for (int row = 0; row < shown_height; ++row) {
        const size_t line = source(row, image->height, shown_height) * image->width;
        for (int column = 0; column < shown_width; ++column) {
            const uint8_t* rgba = &image->pixels[(line + source(column, image->width, shown_width)) * 4];
            // The fourth byte, alpha, is not used, so transparent pixels show their stored colour.
            canvas.at(left + column, top + row) = colour::pixel(rgba[0], rgba[1], rgba[2]);
        }
    }
    return canvas;
}

// --- The firmware's "config.json" ---

std::optional<std::string> json_string_field(std::string_view config, std::string_view key) {
    // The quotes keep a key from matching inside a longer one. If a colon and a quoted text don't
    // follow the first match, the result is empty and no later match is tried.
    const std::string quoted = text::format("\"{}\"", key);
    const size_t found = config.find(quoted);
    if (found == std::string_view::npos) return std::nullopt;
    std::string_view rest = text::trim_start(config.substr(found + quoted.size()));
    if (!rest.starts_with(':')) return std::nullopt;
    rest = text::trim_start(rest.substr(1));
    if (!rest.starts_with('"')) return std::nullopt;

    std::string value;
    for (size_t i = 1; i < rest.size(); ++i) {
        if (rest[i] == '"') return value;
        // A backslash is dropped and the character after it is kept as it is, so an escaped quote
        // doesn't end the value. Text that stops before the closing quote gives nothing.
        if (rest[i] == '\\' && ++i == rest.size()) break;
        value += rest[i];
    }
    return std::nullopt;
}

std::optional<RGB> json_section_color(std::string_view config, std::string_view section, std::string_view key) {
    const size_t start = config.find(text::format("\"{}\"", section));
    if (start == std::string_view::npos) return std::nullopt;
    const std::string_view from_section = config.substr(start);
    // The section ends at the first closing brace, so a key behind a nested object isn't found.
    // Without a brace, npos makes substr take the rest of the text.
    const auto value = json_string_field(from_section.substr(0, from_section.find('}')), key);
    const size_t digits = value ? value->find_first_not_of('#') : std::string::npos;
    if (digits == std::string::npos) return std::nullopt;
    // Leading hash signs are skipped and at most six characters are passed on: "#FFCC00FF" is read
    // as "FFCC00".
    return cart::read_hex_color(std::string_view(*value).substr(digits, 6));
}

} // namespace theme
