#include "app/menus/settings_files.h"
#include "app/shell/launch.h"
#include "app/shell/screens.h"
#include "app/studio/jobs.h"
#include "app/studio/perf.h"
#include "app/studio/state.h"
#include "app/update/boot.h"
#include "engine/base/number.h"
#include "engine/base/text.h"
#include "engine/render/render_settings.h"
#include "engine/ui/buttons.h"
#include "engine/ui/draw.h"
#include "engine/ui/font.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <ranges>
#include <span>
#include <utility>

using namespace std::chrono_literals;

namespace app {

// --- Pages over the screens ---

namespace {

struct Page {
    bool OpenPages::*open;
    void (*update)(App&, const Buttons&) = nullptr;
    void (*draw)(App&) = nullptr;
};

// The uppermost first; only the update screen lies over them. The first open one takes the buttons, and what lies below
// it stands still. The last two belong to the screens on which they open.
constexpr std::array<Page, 7> PAGES{{
    {&OpenPages::create_info, update_create_info, draw_create_info},
    {&OpenPages::display, update_display_settings, draw_display_settings},
    {&OpenPages::settings, update_settings, draw_settings},
    {&OpenPages::slots, update_save_slots, draw_save_slots},
    {&OpenPages::pause, update_pause_menu, draw_pause_menu},
    {&OpenPages::game_menu},
    {&OpenPages::rules},
}};
constexpr size_t ABOVE_TOAST = 1; // so many are drawn over the toast

bool update_screen_open(const App& app) { return app.ota && app.ota->update_screen_open; }

// From the lowest to the uppermost.
void draw_pages(App& app, std::span<const Page> pages) {
    for (const Page& page : pages | std::views::reverse) {
        if (page.draw && app.open.*page.open) page.draw(app);
    }
}

} // namespace

bool is_covered(const App& app) { return update_screen_open(app) || app.open != OpenPages(); }

void close_pages(App& app) { app.open = {}; }

// --- Between the screens ---

void show_toast(App& app, std::string text, float seconds) { app.toast = {std::move(text), seconds}; }

void note_setting(App& app, bool saved) {
    app.settings_changed = true;
    if (!saved) show_toast(app, "Not kept for next time. Is the card full?", 3);
}

void set_background(App& app, uint32_t index) {
    app.background = index;
    app.ctx.set_clear_colour(ui::PAPERS[index].colour);
}

void launch(App& app, bool resume) {
    close_pages(app);
    if (!resume) app.synth.cut_ambience(); // the music goes on
    app.play.resume = resume;
    app.mode = AppMode::Launching;
}

namespace {

// --- The parts of a step ---

std::chrono::nanoseconds frame_period(AppMode mode) {
    switch (mode) {
    case AppMode::ThemePacks: return 66ms;
    case AppMode::Zumlets: return 33ms;
    default: return 16'667us;
    }
}

void advance_toast(App& app, float dt) {
    if (app.toast && (app.toast->seconds_left -= dt) <= 0) app.toast.reset();
}

void update_current_screen(App& app, const Buttons& buttons, float dt) {
    switch (app.mode) {
    case AppMode::Home: return update_home(app, buttons, dt);
    case AppMode::Library: return update_library(app, buttons, dt);
    case AppMode::ThemePacks: return update_theme_page(app, buttons, dt);
    case AppMode::Zumlets: return update_zumlets(app, buttons, dt);
    case AppMode::Launching: return update_launching(app, dt);
    case AppMode::Playing: return update_playing(app, buttons, dt);
    case AppMode::Studio: return update_studio(app, buttons, dt);
    }
}

void handle_input(App& app, const Buttons& buttons, float dt) {
    if (update_screen_open(app)) return update_update_screen(app, buttons);
    for (const Page& page : PAGES) {
        if (page.update && app.open.*page.open) return page.update(app, buttons);
    }
    update_current_screen(app, buttons, dt);
}

void flush_left_settings(App& app) {
    const bool plays = app.mode == AppMode::Playing && !is_covered(app); // and would stand still for the card
    const bool can_change = app.open.settings || app.mode == AppMode::Library || plays;
    if (can_change && !app.quit) return;
    if (std::exchange(app.settings_changed, false)) flush_settings(app.data);
}

void draw_current_screen(App& app) {
    switch (app.mode) {
    case AppMode::Home: return draw_home(app);
    case AppMode::Library: return draw_library(app);
    case AppMode::ThemePacks: return draw_theme_page(app);
    case AppMode::Zumlets: return draw_zumlets(app);
    case AppMode::Launching: return draw_launching(app);
    case AppMode::Playing: return draw_playing(app);
    case AppMode::Studio: return draw_studio(app);
    }
}

void draw_toast(Canvas& canvas, std::string_view text) {
    const int width = std::clamp(6 * static_cast<int>(text::char_count(text)) + 15, 16, 344);
    const int left = (FRAME_WIDTH - width) / 2;
    ui::draw_panel(canvas, left, 6, width, 18, 3, 2, ui::PANEL);
    ui::draw_bold_text(canvas, left + 8, 11, text, ui::SELECTED_ROW);
}

void draw_frame_rate(Canvas& canvas, float dt) {
    static float smoothed = 0; // seconds for a frame
    smoothed = smoothed > 0 ? smoothed + (dt - smoothed) * 0.1F : dt;
    const std::string text = text::format("{} FPS", num::to_u32(1 / std::fmax(smoothed, 0.0001F)));
    const int left = 356 - font::text_width(text);
    ui::fill_rect(canvas, left - 2, 2, font::text_width(text) + 4, 11, ui::INK);
    font::draw_text(canvas, left, 4, text, ui::WHITE);
}

void draw(App& app, float dt) {
    Canvas& canvas = app.ctx.frame_colour;
    draw_current_screen(app);
    const std::span<const Page> pages = PAGES;
    draw_pages(app, pages.subspan(ABOVE_TOAST));
    if (app.toast) draw_toast(canvas, app.toast->text);
    draw_pages(app, pages.first(ABOVE_TOAST));
    if (update_screen_open(app)) draw_update_screen(app);
    if (RENDER_SETTINGS.show_fps) draw_frame_rate(canvas, dt);
}

// How long frames take is measured only while nothing covers the game.
void track_play_session(App& app, float dt) {
    if (!app.studio) return;
    const bool playing = app.mode == AppMode::Playing && !is_covered(app);
    const std::string_view id = playing ? std::string_view(app.games[app.current]->id()) : "";
    perf::track_frame(*app.studio, id, dt, std::chrono::steady_clock::now());
}

} // namespace
} // namespace app

AppStepResult App::step(const Buttons& buttons, float dt) {
    ui::start_frame();
    if (studio && mode != AppMode::Studio) { // the Studio does it itself
        studio::poll_jobs(*studio);
        app::finish_pairing(*this);
    }
    if (mode == AppMode::Home) app::take_stored_carts(*this);
    app::advance_toast(*this, dt);

    const AppMode mode_before = mode;
    app::autosave(*this, dt);
    if (ota) app::watch_updates(*this, dt);
    app::handle_input(*this, buttons, dt);
    app::flush_left_settings(*this);
    if (mode == AppMode::Launching && mode_before != AppMode::Launching) app::start_launching(*this);

    if (mode == AppMode::Home) sign.clock = std::fmod(sign.clock + std::fmax(dt, 0.0F), 4.0F);
    app::draw(*this, dt);

    app::track_play_session(*this, dt);
    if (quit && ota) ota::confirm_trial_boot(*ota);
    return {.frame_period = app::frame_period(mode_before), .quit = quit, .full_screen = full_screen};
}

void App::switch_off() {
    quit = true;
    if (mode == AppMode::Playing) (void)save_game(*games[current], data);
    if (ota) ota::confirm_trial_boot(*ota);
    app::flush_left_settings(*this);
}
