#include "app/menus/rules.h"
#include "app/shell/launch.h"
#include "app/shell/screens.h"
#include "app/studio/state.h"
#include "engine/save/files.h"
#include "engine/ui/colours.h"

#include <cmath>

namespace app {

// --- Launching ---

void start_launching(App& app) {
    TitleSign& sign = app.sign;
    const uint32_t step = 1 + sign.rng.below(3); // never the style of the last time
    sign.look.sign_style = static_cast<SignStyle>((static_cast<uint32_t>(sign.look.sign_style) + step) % 4);
    sign.look.logo_variant = logo::next_variant();
    app.play.launch_timer = sign.clock = 0;
}

namespace {

void start_game(App& app) {
    const LoadingLook& look = app.sign.look;
    LOADING_STYLE = static_cast<int32_t>(static_cast<uint32_t>(look.sign_style) | look.logo_variant << 2);
    app.games[app.current]->set_played(true);
    if (std::exchange(app.play.resume, true)) {
        const bool shown = take_ctx(app);
        load_game(*app.games[app.current], app.ctx, app.synth, app.data, shown);
    } else {
        reset_current_game(app);
    }
    LOADING_STYLE = -1;
    app.mode = AppMode::Playing;
}

} // namespace

void update_launching(App& app, float dt) {
    constexpr float SHOWN = 0.3F; // seconds
    if (app.play.launch_timer >= SHOWN) return start_game(app);
    app.play.launch_timer += std::fmax(dt, 0.0F);
}

void draw_launching(App& app) {
    app.ctx.frame_colour.fill(ui::PAPERS[app.background].colour);
    logo::draw_loading_screen(app.ctx.frame_colour, app.sign.look, app.play.launch_timer, std::nullopt);
}

// --- Playing ---

namespace {

void open_pause_menu(App& app) {
    close_pages(app);
    app.open.pause = true;
    app.pause.row = 0;
    app.pause.message.clear();
    app.pause.question.reset();
}

// The game as it stands now, when there is no picture of it yet.
void make_card_picture(App& app) {
    const Game& game = *app.games[app.current];
    const auto known = app.card_images.find(game.id());
    std::error_code error;
    if (known != app.card_images.end() && known->second) return;
    if (!file::fs::exists(thumb_path(app.data, game.id()), error)) keep_card_picture(app, game, app.ctx.frame_colour);
}

} // namespace

void autosave(App& app, float dt) {
    constexpr float INTERVAL = 30, CARD_TIME = 4; // seconds
    app.play.card_due = false;
    if (app.mode != AppMode::Playing) app.play.clock = 0;
    if (app.mode != AppMode::Playing || is_covered(app)) return;
    const float before = std::exchange(app.play.clock, app.play.clock + dt);
    app.play.card_due = before <= CARD_TIME && app.play.clock > CARD_TIME;

    const Game& game = *app.games[app.current];
    if (!game.has_save_game() || std::floor(before / INTERVAL) == std::floor(app.play.clock / INTERVAL)) return;
    if (!save::write_game_save(app.data, game)) show_toast(app, "Autosave failed", 3);
}

void update_playing(App& app, const Buttons& buttons, float dt) {
    const auto pressed = [&](Button button) { return buttons.pressed(button); };
    if (app.open.rules) {
        using H = HeldButtons;
        app.open.rules = !any_pressed(buttons, {&H::a, &H::b, &H::start, &H::select});
        return;
    }
    if (pressed(&HeldButtons::start)) return open_pause_menu(app);
    if (app.open.game_menu) return update_game_menu(app, buttons, dt);

    Game& game = *app.games[app.current];
    if (pressed(&HeldButtons::y) && !game.uses_y_button()) {
        toggle_mute(app);
    } else if (pressed(&HeldButtons::r2)) {
        app.full_screen = !app.full_screen;
    } else if (pressed(&HeldButtons::select) && game.select_owner() == SelectOwner::Shell) {
        app.open.game_menu = true;
        app.game_menu_row = 0;
        app.pause.question.reset();
    } else {
        game.update(app.ctx, buttons, app.synth, dt);
        if (game.music_mood() != app.synth.music.mood) app.synth.play_game_music(game.music_mood()); // a new stage
    }
}

void draw_playing(App& app) {
    Game& game = *app.games[app.current];
    game.render(app.ctx);
    if (app.play.card_due) make_card_picture(app);
    ui::draw_rules_overlay(app.ctx, game, app.synth.muted, app.open.rules);
    if (app.open.game_menu) draw_game_menu(app);
}

void leave_game(App& app) {
    app.games[app.current]->set_played(false);
    close_pages(app);
    app.synth.play_hub_music();
    app.mode = AppMode::Home;
    // The editor may have closed its creation.
    if (!std::exchange(app.play.from_editor, false) || !app.studio || !app.studio->editor) return;
    app.studio->screen = StudioScreen::Editor;
    app.mode = AppMode::Studio;
}

} // namespace app
