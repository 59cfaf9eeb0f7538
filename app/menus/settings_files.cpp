#include "app/menus/settings_files.h"

#include "app/menus/display_settings.h"
#include "engine/base/table.h"
#include "engine/save/files.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <cstring>

namespace app {

namespace {

constexpr std::string_view GRAPHICS = "graphics.txt", ART_STYLE = "art_style.txt", UI_THEME = "ui_theme.txt",
                           SOUND = "sound.txt", GAMES_VIEW = "games_view.txt";

// --- Lines of "graphics.txt" ---

// What older versions wrote, and other words for the same.
struct OldWord {
    std::string_view key;
    std::string_view word;
    uint8_t GraphicsSettings::*field;
    uint8_t value;
};
using G = GraphicsSettings;
constexpr auto OLD_WORDS = std::to_array<OldWord>({
    {"ink", "off", &G::ink_pct, 0}, {"ink", "subtle", &G::ink_pct, 35}, {"ink", "standard", &G::ink_pct, 70},
    {"ink", "bold", &G::ink_pct, 100},
    {"ink_tone", "tint", &G::ink_tone, 0}, {"ink_tone", "surface", &G::ink_tone, 0},
    {"ink_tone", "dynamic", &G::ink_tone, 0}, {"ink_tone", "surface_tint", &G::ink_tone, 0},
    {"ink_tone", "black", &G::ink_tone, 1},
    {"ink_tone", "warm", &G::ink_tone, 2}, {"ink_tone", "warm_sepia", &G::ink_tone, 2},
    {"ink_tone", "cool", &G::ink_tone, 3}, {"ink_tone", "cool_slate", &G::ink_tone, 3},
    {"dither", "off", &G::dither_pct, 0}, {"dither", "low", &G::dither_pct, 30},
    {"dither", "normal", &G::dither_pct, 60}, {"dither", "strong", &G::dither_pct, 100},
    {"ao", "off", &G::ao_pct, 0}, {"ao", "normal", &G::ao_pct, 60}, {"ao", "deep", &G::ao_pct, 100},
    {"shadows", "off", &G::shadow_pct, 0},
    {"shadows", "hard", &G::shadow_pct, 70}, {"shadows", "hard", &G::soft_shadows, false},
    {"shadows", "soft", &G::shadow_pct, 70}, {"shadows", "soft", &G::soft_shadows, true},
    {"weathering", "clean", &G::weathering_pct, 0}, {"weathering", "standard", &G::weathering_pct, 50},
    {"weathering", "rich", &G::weathering_pct, 80},
});

// What doesn't read leaves the value as it is.
void read_value(const DisplaySetting& setting, std::string_view text, uint8_t& value) {
    switch (setting.kind) {
    case DisplaySetting::Kind::Percent: {
        const std::optional<uint64_t> number = text::read_u64(text);
        if (number && *number <= 255) value = static_cast<uint8_t>(std::min<uint64_t>(*number, 100));
        break;
    }
    case DisplaySetting::Kind::Choice: {
        const auto found = std::ranges::find(setting.choices, text, &SettingChoice::word);
        if (found != setting.choices.end()) value = static_cast<uint8_t>(found - setting.choices.begin());
        break;
    }
    case DisplaySetting::Kind::Switch: value = text == "1" || text == "on" || text == "true"; break;
    }
}

std::string written_value(const DisplaySetting& setting, uint8_t value) {
    switch (setting.kind) {
    case DisplaySetting::Kind::Percent: return text::format("{}", value);
    case DisplaySetting::Kind::Choice: return std::string(setting.choices[value % setting.choices.size()].word);
    case DisplaySetting::Kind::Switch: break;
    }
    return value != 0 ? "on" : "off";
}

GraphicsSettings read_graphics(std::string_view text) {
    GraphicsSettings settings;
    for (const std::string_view line : text::lines(text)) {
        const size_t equals = line.find('=');
        if (equals == line.npos) continue;
        const std::string_view key = text::trim(line.substr(0, equals)), value = text::trim(line.substr(equals + 1));
        for (const DisplaySetting& setting : ui::DISPLAY_SETTINGS) {
            if (setting.key == key) read_value(setting, value, settings.*setting.field);
        }
        for (const OldWord& old : OLD_WORDS) {
            if (old.key == key && old.word == value) settings.*old.field = old.value;
        }
    }
    return settings;
}

std::string write_graphics(const GraphicsSettings& settings) {
    std::string out;
    for (const DisplaySetting& setting : ui::DISPLAY_SETTINGS) {
        text::append(out, "{}={}\n", setting.key, written_value(setting, settings.*setting.field));
    }
    return out;
}

// The only display setting of old versions.
void apply_art_style(std::string_view style) {
    if (style == "ink") {
        RENDER_SETTINGS.classic_rim = false;
        if (RENDER_SETTINGS.ink_pct == 0) RENDER_SETTINGS.ink_pct = 70;
    } else if (style == "classic") {
        RENDER_SETTINGS.classic_rim = true;
        RENDER_SETTINGS.ink_pct = 0;
    }
}

// --- The firmware's theme ---

// Firmwares write a path; the text around it is often not quite JSON.
std::optional<std::string> theme_name(std::string_view json) {
    constexpr std::string_view KEY = "\"theme\"";
    const size_t start = json.find(KEY);
    if (start == json.npos) return std::nullopt;
    const size_t colon = json.find(':', start + KEY.size());
    if (colon == json.npos) return std::nullopt;
    std::string_view value = text::trim_start(json.substr(colon + 1));
    if (!value.starts_with('"')) return std::nullopt;
    value.remove_prefix(1);
    const size_t end = value.find('"');
    if (end == value.npos) return std::nullopt;

    value = value.substr(0, end);
    while (value.ends_with('/')) value.remove_suffix(1);
    const std::string_view name = value.substr(value.rfind('/') + 1);
    if (name.empty() || !text::is_utf8(name)) return std::nullopt;
    return std::string(name);
}

// In place and without waiting for the card: these files are small enough to keep their room on it. Line breaks first cover
// what stood there, so that the setting is whole whenever the program ends.
bool keep(const fs::path& path, std::string_view setting) {
    std::string covering(setting);
    covering.resize(std::max(setting.size(), file::read(path).value_or("").size()), '\n');
    return file::create_folders(path.parent_path()) && file::write(path, covering) && file::write(path, setting);
}

constexpr auto VIEW_NAMES = table_by_kind<LibraryView::List, std::string_view>(
    {{LibraryView::Enlarged, "enlarged"}, {LibraryView::Grid, "grid"}, {LibraryView::List, "list"}});

} // namespace

// --- Display settings ---

void load_graphics_settings(const fs::path& data) {
    if (const Result<std::string> text = file::read_text(data / GRAPHICS)) {
        ui::apply_graphics_settings(read_graphics(*text));
    } else if (const std::optional<std::string> style = read_trimmed_file(data / ART_STYLE)) {
        apply_art_style(*style);
    }
}

bool save_graphics_settings(const fs::path& data) {
    const GraphicsSettings settings = ui::graphics_settings();
    return keep(data / GRAPHICS, write_graphics(settings)) &&
           keep(data / ART_STYLE, settings.ink_pct != 0 ? "ink" : "classic");
}

// --- The other settings ---

uint32_t load_ui_theme(const fs::path& data) {
    const std::optional<uint64_t> index = text::read_u64(read_trimmed_file(data / UI_THEME).value_or(""));
    return index && *index <= UINT32_MAX ? static_cast<uint32_t>(*index & 7) : 0;
}

bool save_ui_theme(const fs::path& data, uint32_t index) {
    return keep(data / UI_THEME, text::format("{}", index));
}

void load_sound_setting(const fs::path& data, Synth& synth) {
    const std::string setting = read_trimmed_file(data / SOUND).value_or("");
    synth.music_on = !setting.starts_with("effects");
    synth.muted = setting.ends_with("muted");
}

bool save_sound_setting(const fs::path& data, const Synth& synth) {
    const std::string setting = text::format("{}{}", synth.music_on ? "music" : "effects", synth.muted ? " muted" : "");
    return keep(data / SOUND, setting);
}

LibraryView load_games_view(const fs::path& data) {
    const auto found = std::ranges::find(VIEW_NAMES, read_trimmed_file(data / GAMES_VIEW).value_or(""));
    return static_cast<LibraryView>(found == VIEW_NAMES.end() ? 0 : found - VIEW_NAMES.begin());
}

bool save_games_view(const fs::path& data, LibraryView view) {
    return keep(data / GAMES_VIEW, VIEW_NAMES[static_cast<size_t>(view)]);
}

void flush_settings(const fs::path& data) {
    for (const std::string_view name : {GRAPHICS, ART_STYLE, UI_THEME, SOUND, GAMES_VIEW}) file::flush(data / name);
}

std::vector<std::string> load_favourites(const fs::path& data) {
    return read_nonempty_lines(file::read(data / "favourites.txt").value_or(""));
}

bool save_favourites(const fs::path& data, std::span<const std::string> ids) {
    // Unlike the others, this file took the player work.
    return save::write_file_atomic(data / "favourites.txt", text::join({ids.begin(), ids.end()}, "\n")).has_value();
}

std::optional<std::string> active_firmware_theme(const fs::path& themes) {
    const char* files = std::getenv("KEPLOW_SYSTEM_JSON");
    for (const std::string_view path : text::split(files ? files : "", ':')) {
        if (text::trim(path).empty()) continue;
        if (auto name = theme_name(file::read(path).value_or(""))) return name;
    }
    return read_trimmed_file(themes / "active_theme.txt");
}

// --- For everybody who reads such files ---

fs::path app_dir() {
    if (const char* set = std::getenv("KEPLOW_APP_DIR")) return set;
    const fs::path folder = file::program_folder();
    return folder.empty() ? "." : folder;
}

std::optional<std::string> read_trimmed_file(const fs::path& path) {
    const Result<std::string> text = file::read_text(path);
    if (!text) return std::nullopt;
    // A power cut can leave zeros where a longer text was.
    const std::string_view trimmed = text::trim(std::string_view(*text).substr(0, text->find('\0')));
    if (trimmed.empty()) return std::nullopt;
    return std::string(trimmed);
}

std::vector<std::string> read_nonempty_lines(std::string_view text) {
    std::vector<std::string> lines;
    for (const std::string_view line : text::lines(text)) {
        if (const std::string_view trimmed = text::trim(line); !trimmed.empty()) lines.emplace_back(trimmed);
    }
    return lines;
}

} // namespace app
