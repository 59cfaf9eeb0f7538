// What the screens do in a step of the App. Each update takes the buttons of a frame, and each draw function draws into
// the App's ctx. Buttons act when they are pressed, not while they are held.
#pragma once

#include "app/menus/menu_sounds.h"
#include "app/shell/app.h"

#include <algorithm>
#include <initializer_list>

struct StudioExit; // app/studio

namespace app {

// Whether a page lies over the screen (app_step.cpp).
bool is_covered(const App& app);
// Up and down move through rows that wrap at both ends (home.cpp).
void move_row(uint32_t& row, uint32_t count, const Buttons& buttons, Synth& synth,
              const MenuSound& up = menu_sounds::MOVE_UP, const MenuSound& down = menu_sounds::MOVE_DOWN);
inline bool any_pressed(const Buttons& buttons, std::initializer_list<Button> wanted) {
    return std::ranges::any_of(wanted, [&](Button button) { return buttons.pressed(button); });
}

// --- Home menu and settings (home.cpp) ---

void update_home(App& app, const Buttons& buttons, float dt);
void draw_home(App& app);

void update_create_info(App& app, const Buttons& buttons);
void draw_create_info(App& app);
void update_settings(App& app, const Buttons& buttons);
void draw_settings(App& app);
void update_display_settings(App& app, const Buttons& buttons);
void draw_display_settings(App& app);
// Y, wherever a game leaves it to the shell.
void toggle_mute(App& app);

// --- Games library (library.cpp) ---

void enter_library(App& app);
void update_library(App& app, const Buttons& buttons, float dt);
void draw_library(App& app);
// Makes the frame that a game has just drawn the picture of its card.
void keep_card_picture(App& app, const Game& game, const Canvas& frame);

// Its panels (library_panels.cpp).
void update_keyboard(App& app, const Buttons& buttons);
void draw_keyboard(App& app);
void update_filters(App& app, const Buttons& buttons);
void draw_filters(App& app);
void update_delete_confirm(App& app, const Buttons& buttons);
void draw_delete_confirm(App& app);

// --- Launching and playing (play.cpp) ---

// In the step in which the mode has become Launching.
void start_launching(App& app);
void update_launching(App& app, float dt);
void draw_launching(App& app);

// Before the input of every step.
void autosave(App& app, float dt);
void update_playing(App& app, const Buttons& buttons, float dt);
void draw_playing(App& app);
// Goes back to where the game was started from. It is saved before.
void leave_game(App& app);

// The menus over a game (play_menus.cpp).
void update_game_menu(App& app, const Buttons& buttons, float dt);
void draw_game_menu(App& app);
void update_pause_menu(App& app, const Buttons& buttons);
void draw_pause_menu(App& app);
void update_save_slots(App& app, const Buttons& buttons);
void draw_save_slots(App& app);
// Saves the game that is played, and gives the question about what the action, Exit or Quit, would lose all the same;
// empty: nothing.
std::string_view save_before(App& app, PauseAction action);

// --- Theme packs (theme_page.cpp) ---

void enter_theme_page(App& app);
void update_theme_page(App& app, const Buttons& buttons, float dt);
void draw_theme_page(App& app);
// Renders the preview of the selected pack anew.
void refresh_theme_preview(App& app);
std::vector<bool> pack_installed_flags(const file::fs::path& themes, std::span<const ThemePackInfo> packs);

// --- Zumlets (zumlet_screen.cpp) ---

void enter_zumlets(App& app);
void update_zumlets(App& app, const Buttons& buttons, float dt);
void draw_zumlets(App& app);

// --- Studio (studio_handoff.cpp) ---

void enter_online_library(App& app);
void enter_pairing(App& app);
// Runs the Studio, takes the files that it leaves and does what it asks for.
void update_studio(App& app, const Buttons& buttons, float dt);
// The last of these alone.
void carry_out(App& app, StudioExit exit);
void draw_studio(App& app);
// Looks for the answer to a pairing code whose page the player has left.
void finish_pairing(App& app);
// The carts that the Studio has stored go into the catalogue; on the home menu only.
void take_stored_carts(App& app);

// --- Updates of the program (update_screen.cpp); only while they are on ---

// Confirms that this version runs, and opens the screen when there is something to tell.
void watch_updates(App& app, float dt);
void update_update_screen(App& app, const Buttons& buttons);
void draw_update_screen(App& app);
// What the settings page tells.
std::string update_summary(const App& app);

} // namespace app
