#include "app/shell/app.h"

#include "app/menus/settings_files.h"
#include "app/net/http.h"
#include "app/shell/screens.h"
#include "app/studio/library.h"
#include "app/studio/state.h"
#include "app/update/boot.h"
#include "app/update/check.h"
#include "engine/cart/cart_store.h"
#include "engine/save/files.h"
#include "engine/theme/catalogue.h"
#include "engine/theme/install.h"
#include "engine/ui/colours.h"

#include <algorithm>
#include <cstdlib>

namespace {

namespace fs = file::fs;

// Without the games that the player has hidden; but there is always one.
catalogue::Games offered_games() {
    catalogue::Games games = catalogue::load_games();
    const std::vector<std::string> hidden = catalogue::read_hidden_builtins(save::save_dir());
    std::erase_if(games, [&](const auto& game) { return std::ranges::find(hidden, game->id()) != hidden.end(); });
    if (games.empty()) catalogue::ensure_builtin_game(games, "grellmoor");
    return games;
}

// --- Start targets ---

struct Start {
    AppMode mode = AppMode::Home;
    size_t game = 0;
    std::string_view play_code{}; // of the shared game that the Studio opens; empty: its Online Library
    bool remix = false;
};

Start start_at_place(std::string_view place) {
    constexpr std::string_view REMIX = "@remix:";
    if (place.starts_with(REMIX)) {
        const std::string_view code = place.substr(REMIX.size());
        if (!is_play_code(code)) return {.mode = AppMode::Studio};
        return {.mode = AppMode::Studio, .play_code = code, .remix = true};
    }
    const bool online = place == "@library" || place == "@loop" || place == "@studio" || place.starts_with("@back:");
    return {.mode = online ? AppMode::Studio : AppMode::Home};
}

Start find_start(App& app, std::optional<std::string_view> target) {
    if (!target) return {};
    if (target->starts_with('@')) return start_at_place(*target);

    // Whoever names a hidden game wants it back.
    const std::optional<size_t> game = catalogue::ensure_builtin_game(app.games, *target);
    if (game) {
        catalogue::set_builtin_hidden(app.data, *target, false);
        return {.mode = AppMode::Launching, .game = *game};
    }
    if (is_play_code(*target)) return {.mode = AppMode::Studio, .play_code = *target};
    return {.mode = AppMode::Launching};
}

void open_studio_at(StudioState& studio, const Start& start) {
    if (start.play_code.empty()) {
        studio::open_online_library(studio);
    } else {
        studio::open_shared_link(studio, start.play_code, start.remix && studio.creation_enabled());
    }
}

// --- What the App consists of ---

void find_theme_packs(ThemePage& page) {
    page.themes_dir = theme::firmware_themes_dir();
    page.packs = theme::list_theme_packs(theme::theme_packs_dir());
    theme::restore_installed_packs(page.themes_dir);
    page.installed = app::pack_installed_flags(page.themes_dir, page.packs);
    page.active_theme = app::active_firmware_theme(page.themes_dir);
}

void make_viewer_and_studio(App& app) {
    const char* folder = std::getenv("KEPLOW_WALLPAPERS_DIR");
    app.viewer.folder = folder ? folder : "wallpapers";
    app.viewer.load_loops();
    app.studio = std::make_unique<StudioState>(ai::ai_dir(), cart_store::carts_dir(), theme::theme_packs_dir());
    app.studio->zumlet_dir = app.viewer.folder;
}

void load_settings(App& app) {
    app::load_graphics_settings(app.data);
    ui::set_theme_index(app::load_ui_theme(app.data));
    app::set_background(app, app::THEME_PAPERS[ui::theme_index()]);
    app::load_sound_setting(app.data, app.synth);
    app.library.favourites = app::load_favourites(app.data);
    app.library.view = app::load_games_view(app.data);
}

// No two starts sound and look alike.
void seed_music(Synth& synth) {
    const uint64_t seed = random_u64();
    synth.reseed_request = seed;
    synth::reseed(synth.music, seed);
}

void choose_look(TitleSign& sign) {
    const uint64_t seed = random_u64();
    sign.rng.state = seed != 0 ? seed : 0x9E3779B97F4A7C15;
    sign.rng.step();
    sign.look = {static_cast<SignStyle>(sign.rng.state & 3), logo::next_variant()};
}

void start_updates(App& app) {
    std::optional<OtaHandle> updates = ota::open_updates(app::app_dir());
    if (!updates) return;
    app.ota = std::make_unique<OtaHandle>(std::move(*updates));
    if (ota::status_snapshot(*app.ota->shared).state == OtaStatus::State::Idle) ota::start_check(*app.ota);
}

} // namespace

App::App(catalogue::Games offered) : games(std::move(offered)) { ctx.set_clear_colour(ui::PAPERS[background].colour); }

App::App(std::optional<std::string_view> start_target) : App(offered_games()) {
    data = save::save_dir();
    cart_times = catalogue::file_times(cart_store::carts_dir());
    load_settings(*this);
    find_theme_packs(theme_page);
    make_viewer_and_studio(*this);
    seed_music(synth);

    const Start start = find_start(*this, start_target);
    mode = start.mode;
    current = start.game;
    if (mode != AppMode::Launching) {
        synth.play_hub_music();
        app::reset_current_game(*this);
    }
    if (mode == AppMode::Studio) open_studio_at(*studio, start);

    start_updates(*this);
    choose_look(sign);
}

App::~App() = default;
