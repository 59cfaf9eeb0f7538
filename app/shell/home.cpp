#include "app/menus/hub_menu.h"
#include "app/menus/settings.h"
#include "app/menus/settings_files.h"
#include "app/share/logo.h"
#include "app/share/site.h"
#include "app/shell/screens.h"
#include "app/studio/state.h"
#include "app/update/check.h"
#include "engine/base/table.h"
#include "engine/theme/catalogue.h"
#include "engine/ui/buttons.h"
#include "engine/ui/draw.h"
#include "engine/ui/font.h"

#include <algorithm>

namespace app {

void move_row(uint32_t& row, uint32_t count, const Buttons& buttons, Synth& synth, const MenuSound& up,
              const MenuSound& down) {
    if (buttons.pressed(&HeldButtons::up)) {
        menu_sounds::play(synth, up);
        row = (row + count - 1) % count;
    }
    if (buttons.pressed(&HeldButtons::down)) {
        menu_sounds::play(synth, down);
        row = (row + 1) % count;
    }
}

namespace {

// --- Home menu ---

void open_themes(App& app) {
    if (app.theme_page.packs.empty()) return show_toast(app, "No themes found", 2);
    enter_theme_page(app);
}

constexpr HubLabels HOME_LABELS{.row_1 = "Zumlets", .row_3 = "Themes", .row_4 = "Create & Remix (beta)"};
constexpr auto HOME_ACTIONS = table_by_kind<HubRow::Quit, void (*)(App&)>({
    {HubRow::Games, enter_library},
    {HubRow::Row1, enter_zumlets},
    {HubRow::OnlineLibrary, enter_online_library},
    {HubRow::Row3, open_themes},
    {HubRow::Row4, [](App& app) { app.open.create_info = true; }},
    {HubRow::Settings, [](App& app) { app.open.settings = true; }},
    {HubRow::Quit, [](App& app) { app.quit = true; }},
});

} // namespace

void update_home(App& app, const Buttons& buttons, float dt) {
    // The game behind the menu goes on; first of all, for the screen that is chosen may need ctx for itself.
    show_current_game(app);
    app.games[app.current]->update(app.ctx, {}, app.synth, dt);

    move_row(app.home_row, HOME_ACTIONS.size(), buttons, app.synth);
    if (!any_pressed(buttons, {&HeldButtons::a, &HeldButtons::start})) return;
    menu_sounds::play(app.synth, menu_sounds::CONFIRM);
    HOME_ACTIONS[app.home_row](app);
}

void draw_home(App& app) {
    show_current_game(app);
    app.games[app.current]->render_world(app.ctx);

    Canvas& canvas = app.ctx.frame_colour;
    const LogoSlot slot = ui::draw_hub_menu(canvas, app.home_row, HOME_LABELS, app.sign.look.sign_style,
                                            app.sign.clock);
    logo::draw(canvas, static_cast<uint32_t>(slot.x), static_cast<uint32_t>(slot.y), app.sign.clock,
               static_cast<uint32_t>(slot.size), app.sign.look.logo_variant);
}

// --- How games are created ---

void update_create_info(App& app, const Buttons& buttons) {
    if (!any_pressed(buttons, {&HeldButtons::a, &HeldButtons::b, &HeldButtons::start})) return;
    app.open.create_info = false;
    app.synth.push_tone(ToneWave::Triangle, 420, 320, 0.04F, 0.06F);
}

void draw_create_info(App& app) {
    Canvas& canvas = app.ctx.frame_colour;
    ui::tint_frame(canvas);
    ui::draw_panel(canvas, 32, 83, 296, 114, 3, 2, ui::PANEL);
    ui::draw_bold_text(canvas, 46, 95, "Create & Remix (beta)", ui::INK);
    ui::draw_bold_text(canvas, 46, 115, text::format("Go to {}", SITE_HOST), ui::BLUE);
    font::draw_text(canvas, 46, 131, "to create your own games and", ui::INK);
    font::draw_text(canvas, 46, 143, "Zumlets and to remix those", ui::INK);
    font::draw_text(canvas, 46, 155, "of others.", ui::INK);
    ui::draw_button_glyph(canvas, 246, 178, U'A');
    ui::draw_button_glyph(canvas, 259, 178, U'B');
    font::draw_text(canvas, 273, 179, "Close", ui::GREY);
}

// --- Settings ---

namespace {

// What changes a value: left steps back, right and A step on.
struct Change {
    bool left = false;
    bool right = false;
    bool a = false;

    explicit Change(const Buttons& buttons)
        : left(buttons.pressed(&HeldButtons::left)), right(buttons.pressed(&HeldButtons::right)),
          a(buttons.pressed(&HeldButtons::a)) {}

    bool any() const { return left || right || a; }
    bool forward() const { return right || a; }
    uint32_t cycle(uint32_t value, uint32_t count) const { return (value + (left ? count - 1 : 1)) % count; }
};

AudioMode audio_mode(const Synth& synth) {
    if (synth.muted) return AudioMode::Muted;
    return synth.music_on ? AudioMode::MusicAndEffects : AudioMode::EffectsOnly;
}

void keep_sound_setting(App& app) { note_setting(app, save_sound_setting(app.data, app.synth)); }

void cycle_audio(App& app) {
    const AudioMode before = audio_mode(app.synth);
    app.synth.music_on = before == AudioMode::Muted;
    app.synth.muted = before == AudioMode::EffectsOnly;
    keep_sound_setting(app);
}

void cycle_menu_theme(App& app, const Change& change) {
    const uint32_t theme = change.cycle(ui::theme_index(), ui::THEMES.size());
    ui::set_theme_index(theme);
    note_setting(app, save_ui_theme(app.data, theme));
    set_background(app, THEME_PAPERS[theme]);
}

// False when the buttons mean nothing on this row.
bool choose_setting(App& app, SettingsRow row, const Change& change) {
    const bool is_stepped = row == SettingsRow::Audio || row == SettingsRow::MenuTheme;
    if (!is_stepped && !(row == SettingsRow::Back ? change.a : change.forward())) return false;
    switch (row) {
    case SettingsRow::Audio: cycle_audio(app); break;
    case SettingsRow::MenuTheme: cycle_menu_theme(app, change); break;
    case SettingsRow::Display: app.open.display = true; break;
    case SettingsRow::PairHandheld: enter_pairing(app); break;
    case SettingsRow::Updates: ota::poll(*app.ota); break;
    case SettingsRow::Back: app.open.settings = false; break;
    }
    return true;
}

} // namespace

void toggle_mute(App& app) {
    app.synth.muted = !app.synth.muted;
    keep_sound_setting(app);
}

void update_settings(App& app, const Buttons& buttons) {
    const std::vector<SettingsRow> rows = ui::settings_rows(app.ota != nullptr);
    const auto count = static_cast<uint32_t>(rows.size());
    app.settings_row = std::min(app.settings_row, count - 1);
    move_row(app.settings_row, count, buttons, app.synth);
    if (buttons.pressed(&HeldButtons::b)) {
        app.open.settings = false;
        return;
    }
    const Change change(buttons);
    if (change.any() && choose_setting(app, rows[app.settings_row], change)) {
        menu_sounds::play(app.synth, menu_sounds::CHANGE);
    }
}

void draw_settings(App& app) {
    if (app.open.display) return; // it takes the place of this page
    const bool paired = app.studio && app.studio->identity.linked();
    const std::string updates = update_summary(app);
    const std::vector<SettingsRow> rows = ui::settings_rows(app.ota != nullptr);
    ui::draw_settings(app.ctx.frame_colour, rows[app.settings_row],
                      {.audio = audio_mode(app.synth),
                       .settings = ui::graphics_settings(),
                       .pairing = paired ? "Paired" : "Link account",
                       .updates = updates});
}

// --- Display and graphics ---

namespace {

void change_value(uint8_t& value, const DisplaySetting& setting, const Change& change) {
    switch (setting.kind) {
    case DisplaySetting::Kind::Percent: {
        const int stepped = value + (change.left ? -10 : 10);
        const bool wraps = !change.left && !change.right;
        value = static_cast<uint8_t>(wraps && stepped > 100 ? 0 : std::clamp(stepped, 0, 100));
        break;
    }
    case DisplaySetting::Kind::Choice:
        value = static_cast<uint8_t>(change.cycle(value, static_cast<uint32_t>(setting.choices.size())));
        break;
    case DisplaySetting::Kind::Switch: value = !value; break;
    }
}

// Null: all of them go back to their defaults.
void change_graphics(App& app, const DisplaySetting* setting, const Change& change) {
    GraphicsSettings settings = ui::graphics_settings();
    if (setting) {
        change_value(settings.*setting->field, *setting, change);
    } else {
        settings = {};
    }
    ui::apply_graphics_settings(settings);
    if (!setting || setting->shows == DisplaySetting::Shows::Inked) app.ctx.reink_static_layer();
    note_setting(app, save_graphics_settings(app.data));
    app.display_dirty |= !setting || setting->shows == DisplaySetting::Shows::Baked;
}

void change_display_row(App& app, const Change& change) {
    const auto selected = static_cast<DisplayRow>(app.display_row);
    if (selected == DisplayRow::Back || (selected == DisplayRow::Reset && !change.a)) return;
    if (selected == DisplayRow::Paper) {
        set_background(app, change.cycle(app.background, ui::PAPERS.size()));
    } else if (selected == DisplayRow::Framing) {
        app.full_screen = !app.full_screen;
    } else {
        change_graphics(app, ui::display_setting(selected), change);
    }
    menu_sounds::play(app.synth, menu_sounds::CHANGE);
}

// So that the changed settings show. A game that is played keeps its world, and takes them when it builds the next.
void rebuild_picture(App& app) {
    forget_shown_game(app);
    if (app.mode == AppMode::ThemePacks) {
        refresh_theme_preview(app);
    } else if (app.mode == AppMode::Zumlets) {
        app.viewer.load_selected(app.ctx);
    } else if (app.mode != AppMode::Playing) {
        reset_current_game(app);
    }
}

void leave_display_settings(App& app) {
    if (std::exchange(app.display_dirty, false)) rebuild_picture(app);
    app.open.display = false;
}

} // namespace

void update_display_settings(App& app, const Buttons& buttons) {
    move_row(app.display_row, DISPLAY_ROWS, buttons, app.synth);
    const Change change(buttons);
    const bool on_back = app.display_row == static_cast<uint32_t>(DisplayRow::Back);
    if (buttons.pressed(&HeldButtons::b) || (on_back && change.a)) return leave_display_settings(app);
    if (change.any()) change_display_row(app, change);
}

void draw_display_settings(App& app) {
    const std::string_view when = app.mode == AppMode::Playing ? "At the next start" : "Applies on Back";
    ui::draw_display_settings(app.ctx.frame_colour, static_cast<DisplayRow>(app.display_row),
                              {.settings = ui::graphics_settings(),
                               .paper = app.background,
                               .full_screen = app.full_screen,
                               .pending = app.display_dirty ? when : ""});
}

} // namespace app
