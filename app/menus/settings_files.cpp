#include "app/menus/settings_files.h"

#include "app/menus/settings.h"
#include "engine/base/table.h"
#include "engine/render/render_settings.h"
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

struct Word {
    std::string_view word;
    uint8_t value;
};

// The first word of a value is the one that is written.
constexpr std::array<Word, 13> INK_TONES{{{"auto", 0}, {"charcoal", 1}, {"sepia", 2}, {"slate", 3},
                                          {"tint", 0}, {"surface", 0}, {"dynamic", 0}, {"surface_tint", 0},
                                          {"black", 1},
                                          {"warm", 2}, {"warm_sepia", 2},
                                          {"cool", 3}, {"cool_slate", 3}}};
constexpr std::array<Word, 4> LIGHTING{{{"full", 0}, {"fast", 1}, {"simple", 2}, {"off", 3}}};
// Percentages by name: what older versions wrote.
constexpr std::array<Word, 4> INK{{{"off", 0}, {"subtle", 35}, {"standard", 70}, {"bold", 100}}};
constexpr std::array<Word, 4> DITHER{{{"off", 0}, {"low", 30}, {"normal", 60}, {"strong", 100}}};
constexpr std::array<Word, 3> AO{{{"off", 0}, {"normal", 60}, {"deep", 100}}};
constexpr std::array<Word, 3> WEATHERING{{{"clean", 0}, {"standard", 50}, {"rich", 80}}};

template <uint8_t GraphicsSettings::*FIELD>
void read_percent(GraphicsSettings& settings, std::string_view value) {
    const std::optional<uint64_t> number = text::read_u64(value);
    if (number && *number <= 255) settings.*FIELD = static_cast<uint8_t>(std::min<uint64_t>(*number, 100));
}

template <uint8_t GraphicsSettings::*FIELD, const auto& WORDS>
void read_word(GraphicsSettings& settings, std::string_view value) {
    const auto found = std::ranges::find(WORDS, value, &Word::word);
    if (found != WORDS.end()) settings.*FIELD = found->value;
}

template <bool GraphicsSettings::*FIELD>
void read_flag(GraphicsSettings& settings, std::string_view value) {
    settings.*FIELD = value == "1" || value == "on" || value == "true";
}

void read_shadows(GraphicsSettings& settings, std::string_view value) {
    if (value == "off") settings.shadow_pct = 0;
    if (value != "hard" && value != "soft") return;
    settings.shadow_pct = 70;
    settings.soft_shadows = value == "soft";
}

struct GraphicsKey {
    std::string_view name;
    void (*read)(GraphicsSettings& settings, std::string_view value);
};
using G = GraphicsSettings;
constexpr std::array<GraphicsKey, 16> GRAPHICS_KEYS{{
    {"ink_pct", read_percent<&G::ink_pct>},
    {"ink", read_word<&G::ink_pct, INK>},
    {"ink_tone", read_word<&G::ink_tone, INK_TONES>},
    {"dither_pct", read_percent<&G::dither_pct>},
    {"dither", read_word<&G::dither_pct, DITHER>},
    {"ao_pct", read_percent<&G::ao_pct>},
    {"ao", read_word<&G::ao_pct, AO>},
    {"shadow_pct", read_percent<&G::shadow_pct>},
    {"shadows", read_shadows},
    {"soft_shadows", read_flag<&G::soft_shadows>},
    {"classic_rim", read_flag<&G::classic_rim>},
    {"weathering_pct", read_percent<&G::weathering_pct>},
    {"weathering", read_word<&G::weathering_pct, WEATHERING>},
    {"lighting", read_word<&G::lighting, LIGHTING>},
    {"glow", read_flag<&G::glow>},
    {"show_fps", read_flag<&G::show_fps>},
}};

GraphicsSettings read_graphics(std::string_view text) {
    GraphicsSettings settings;
    for (const std::string_view line : text::lines(text)) {
        const size_t equals = line.find('=');
        if (equals == line.npos) continue;
        const auto key = std::ranges::find(GRAPHICS_KEYS, text::trim(line.substr(0, equals)), &GraphicsKey::name);
        if (key != GRAPHICS_KEYS.end()) key->read(settings, text::trim(line.substr(equals + 1)));
    }
    return settings;
}

std::string write_graphics(const GraphicsSettings& settings) {
    std::string out;
    const auto percent = [&](std::string_view key, uint8_t value) {
        text::append(out, "{}={}\n", key, std::min<uint8_t>(value, 100));
    };
    const auto word = [&](std::string_view key, std::string_view value) { text::append(out, "{}={}\n", key, value); };
    const auto flag = [&](std::string_view key, bool value) { word(key, value ? "on" : "off"); };

    percent("ink_pct", settings.ink_pct);
    word("ink_tone", INK_TONES[settings.ink_tone <= 3 ? settings.ink_tone : 0].word);
    percent("dither_pct", settings.dither_pct);
    percent("ao_pct", settings.ao_pct);
    percent("shadow_pct", settings.shadow_pct);
    flag("soft_shadows", settings.soft_shadows);
    flag("classic_rim", settings.classic_rim);
    percent("weathering_pct", settings.weathering_pct);
    word("lighting", LIGHTING[settings.lighting % 4].word);
    flag("glow", settings.glow);
    flag("show_fps", settings.show_fps);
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
