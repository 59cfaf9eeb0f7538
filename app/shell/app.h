// The application of the handheld: everything that the player sees outside the command-line tools. The runner builds it
// once, calls step for every frame, and shows the picture that the step drew.
//
//     App app(start_target);
//     const AppStepResult result = app.step(buttons, dt);
//     show(app.ctx.frame_colour);
//
// A step is told in app_step.cpp; what each screen does with it is declared in screens.h.
#pragma once

#include "app/carts/catalogue.h"
#include "app/menus/loading_screen.h"
#include "app/menus/pause.h"
#include "app/shell/card_images.h"
#include "app/shell/library_list.h"
#include "app/shell/zumlet_viewer.h"
#include "engine/base/random.h"
#include "engine/render/render_context.h"

#include <array>
#include <chrono>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct OtaHandle;     // app/update
struct StudioState;   // app/studio
struct ThemePackInfo; // engine/theme

enum class AppMode : uint8_t { Home, Library, ThemePacks, Zumlets, Launching, Playing, Studio = 7 };

struct AppStepResult {
    std::chrono::nanoseconds frame_period{}; // how long the frame should last
    bool quit = false;
    bool full_screen = true; // else the picture stands unscaled in the middle of the screen
};

// A short message on top of every screen.
struct Toast {
    std::string text;
    float seconds_left = 0;
};

// The pages that lie over a screen; app_step.cpp knows their order.
struct OpenPages {
    bool create_info = false;
    bool settings = false;
    bool display = false;
    bool rules = false;
    bool pause = false;
    bool game_menu = false;
    bool slots = false;

    bool operator==(const OpenPages&) const = default;
};

struct LibraryScreen {
    std::vector<std::string> favourites;
    LibraryView view = LibraryView::Enlarged;
    LibraryFilter filter;
    std::vector<size_t> visible; // places in the catalogue, as the filter leaves them
    bool keyboard_open = false;
    uint32_t key_row = 0;
    uint32_t key_col = 0;
    bool filters_open = false;
    uint32_t filters_row = 0;                             // LibraryOption
    std::optional<std::vector<std::string>> delete_marks; // ids, while the player marks games to delete
    bool delete_confirm_open = false;

    bool at_end_tile = false;
    std::optional<Canvas> backdrop; // the selected game's preview; none: the game itself, or the plain background
    float clock = 0;                // seconds since the selection changed
    Random surprise_rng{0x5EED2026};
};

struct ThemePage {
    // As found at the start and after each change.
    file::fs::path themes_dir; // from which the handheld's own menu takes them
    std::vector<ThemePackInfo> packs;
    std::vector<bool> installed;
    std::optional<std::string> active_theme;

    uint32_t index = 0;            // of the pack that is shown
    std::optional<Canvas> preview; // none: the theme is drawn live, or has no preview
    std::string message;
    bool copy_failed = false; // which the message tells
    float clock = 0;
};

// The game's own menu asks its questions here, too.
struct PauseState {
    uint32_t row = 0;
    std::string message;
    std::optional<PauseAction> question; // asked in the message: the same row once more means yes
};

struct SaveSlotsPage {
    uint32_t row = 0;
    std::array<SaveSlot, 4> list;
    std::string message;
};

struct PlayedGame {
    float launch_timer = 0;
    bool resume = true;       // it goes on from its save
    bool from_editor = false; // leaving it leads back to the Studio's editor
    float clock = 0;          // seconds of play without pauses
    bool card_due = false;    // in the step in which it has been played long enough to give a picture for its card
};

struct TitleSign {
    Random rng; // picks the next style
    LoadingLook look;
    float clock = 0; // 0 to 4 seconds
};

struct App {
    // What to start with: a game's id, the code of a shared game, or a place such as "@library".
    explicit App(std::optional<std::string_view> start_target = std::nullopt);
    // With these games and every setting at its default; reads no files, and neither Studio nor updates exist.
    explicit App(catalogue::Games games);
    ~App();
    App(const App&) = delete;

    AppStepResult step(const Buttons& buttons, float dt); // app_step.cpp
    // In place of a last step, when the handheld is switched off: the player loses nothing.
    void switch_off();

    // Where sounds and music are asked for; the runner hands the requests to the synthesiser that sounds.
    Synth synth;

    // --- Games ---
    catalogue::Games games; // never empty
    size_t current = 0;     // the selected or running game
    RenderContext ctx{0, 1.3F, -0.12F};
    // The game whose world stands in ctx, if it is known: see app::show_current_game.
    const Game* shown_game = nullptr;
    std::optional<RenderContext> kept_ctx; // that game's, while something else is drawn into ctx
    CardImageCache card_images;
    catalogue::FileTimes cart_times; // as the games were read; their files may have been replaced since

    // --- Screens ---
    AppMode mode = AppMode::Home;
    LibraryScreen library;
    ThemePage theme_page;
    ZumletViewer viewer;
    std::unique_ptr<StudioState> studio;
    std::unique_ptr<OtaHandle> ota; // none: updates are off
    bool quit = false;              // the program ends after this step
    std::optional<Toast> toast;

    // --- Settings; those of the display are in RENDER_SETTINGS, the menu's theme is ui::theme_index ---
    file::fs::path data;     // the folder of settings and saves
    uint32_t background = 0; // ui::PAPERS
    bool full_screen = true;
    bool settings_changed = false; // since the card was last waited for

    // --- Pages over a screen, and the rows selected in them ---
    OpenPages open;
    uint32_t home_row = 0;
    uint32_t settings_row = 0;
    uint32_t display_row = 0;   // DisplayRow
    bool display_dirty = false; // a change shows only after the page is left
    PauseState pause;
    std::string_view restart_question; // what a restart into an update would lose: the next time it is lost
    uint32_t game_menu_row = 0;
    SaveSlotsPage slots;

    PlayedGame play;
    TitleSign sign;
};

namespace app {

// --- The game in ctx (launch.cpp) ---

// Resets the current game into ctx unless its world stands there already. Before a screen updates or draws it.
void show_current_game(App& app);
// Starts the current game from its beginning, in the world that stands there or in a new one.
void reset_current_game(App& app);
// Before the current game starts in ctx: whether its world stands there already.
bool take_ctx(App& app);
// Before anything else is drawn into ctx. The functions above take the game's own back.
void lend_ctx(App& app);
// Before a game object is replaced or removed, for the next one may lie at the same address, and when its world has to
// be built anew.
void forget_shown_game(App& app);
// Gives back the room of all games' worlds. They are built anew when they are shown.
void drop_worlds(App& app);

// --- Between the screens (app_step.cpp) ---

void show_toast(App& app, std::string text, float seconds);
// After every change of a setting, with whether the card took it.
void note_setting(App& app, bool saved);
// Every page over the screens; the selected rows stay.
void close_pages(App& app);
// The paper that comes with each of the menu's themes.
inline constexpr std::array<uint32_t, 8> THEME_PAPERS{0, 9, 10, 11, 12, 12, 13, 14};
// A colour of ui::PAPERS, in ctx as well.
void set_background(App& app, uint32_t index);
// Makes the current game start: with its save, or anew.
void launch(App& app, bool resume = true);

} // namespace app
