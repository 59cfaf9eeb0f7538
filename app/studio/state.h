// The Studio: the Online Library with its reviews, the account, and (where creations are made) the wizard, the player's
// own games and their editor. One record holds all of it, with a room for each screen and job. Each frame `update`
// looks for the server's replies and reads the buttons for the screen that is shown; `draw` only reads.
//
//     StudioExit exit = studio.update(buttons, synth, dt);
//     studio.draw(canvas); // over the picture that is there
#pragma once

#include "app/net/device.h"
#include "app/net/identity.h"
#include "app/net/reply.h"
#include "app/net/server.h"
#include "app/studio/account.h"
#include "app/studio/checkout.h"
#include "app/studio/creations.h"
#include "app/studio/drafts.h"
#include "app/studio/editor/choices.h"
#include "app/studio/jobs.h"
#include "app/studio/keyboard.h"
#include "app/studio/library.h"
#include "app/studio/pairing.h"
#include "app/studio/perf.h"
#include "app/studio/reviews.h"
#include "app/studio/share_upload.h"
#include "engine/base/table.h"
#include "engine/game/buttons.h"
#include "engine/record/record.h"

#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <vector>

struct EditorState;
struct PaintedTheme; // engine/theme/pack/theme_cart.h
struct Synth;

// Below Home the keyboard is shown, and the value is its TextField.
enum class StudioScreen : uint8_t {
    Home = 10, NewCreation, Genres, Account, SignIn,
    Creations = 16, OnlineLibrary, GameReviews, Working, Done, Failed, Editor, BigIdea, PairHandheld, PairThisHandheld,
    SharePost, CreditShop, DeleteAccount,
};

static_assert(!is_enumerator<static_cast<TextField>(StudioScreen::Home)>(), "a text field has the number of a screen");

constexpr StudioScreen keyboard_screen(TextField field) { return static_cast<StudioScreen>(field); }
constexpr std::optional<TextField> keyboard_field(StudioScreen screen) {
    if (screen >= StudioScreen::Home) return std::nullopt;
    return static_cast<TextField>(screen);
}

// What the Studio asks of the app at the end of a frame.
struct StudioExit {
    enum class Kind : uint8_t {
        Stay,
        Leave,     // to the home menu
        PlayCart,  // puts the game into the catalogue and launches it
        AddCart,   // only puts it there
        TestPlay,  // as PlayCart; the game's exit leads back to the editor
        OpenSaved, // Zumlets or themes changed on disk; `open`: show the one called `id`
        PlayById,  // a built-in game
        ShowLoop,  // shows the Zumlet in `cart`
    };
    Kind kind = Kind::Stay;
    std::unique_ptr<CartRecord> cart = {}; // of PlayCart, AddCart, TestPlay and ShowLoop
    std::string id = {};                   // of OpenSaved and PlayById
    bool open = false;                     // of OpenSaved
};

// What waits for the app: it takes the first three after each update, the carts on its home menu.
struct StudioOutbox {
    std::vector<ExportedFile> files;
    std::vector<ShareRequest> share_requests;
    std::vector<TextShare> links;
    std::vector<CartRecord> carts;
};

// What is being made (Working), and what became of it (Done and Failed).
struct CreationWork {
    std::string title;
    float waiting_time = 0; // seconds that one of the requests has been pending
    ReplySlot<CreationReply> request;
    ReplySlot<Result<PaintedTheme>> theme_request;
    std::string saved_title; // of what became ready
    std::optional<CreationEntry> finished;
    std::optional<StudioExit> pending_exit; // when Done is left
};

// Cursors count from 0 and may point past a list that became shorter.
struct StudioState {
    // Reads the identity and the AI settings from `ai_dir`.
    StudioState(std::filesystem::path ai_dir, std::filesystem::path carts_dir, std::filesystem::path theme_packs_dir);
    ~StudioState();

    StudioExit update(const Buttons& buttons, Synth& synth, float dt);
    void draw(Canvas& canvas) const;

    // --- Set by whoever makes the Studio ---
    std::filesystem::path ai_dir; // "share.txt" and "config.txt"
    std::filesystem::path carts_dir;
    std::filesystem::path theme_packs_dir;
    std::filesystem::path zumlet_dir; // empty: Zumlets can't be stored, and the wizard offers themes in their place
    PlatformKind platform = PlatformKind::Handheld; // another one is only drawn, by the program's own tools
    DeviceProfile device_profile;                   // detected when it is first needed
    // The handheld only plays: its Studio never shows the screens on which creations are made.
    bool creation_enabled() const { return platform != PlatformKind::Handheld; }

    // --- Screens ---
    StudioScreen screen = StudioScreen::Home;
    StudioScreen previous_screen = StudioScreen::Home;    // of the frame before
    StudioScreen return_screen = StudioScreen::Account;   // behind the credit shop
    StudioScreen post_return_screen = StudioScreen::Home; // behind the share post
    uint32_t selection = 0; // the row on Home, NewCreation, Account, SignIn and DeleteAccount
    // The app opened Account or PairThisHandheld itself: B there leaves the Studio.
    bool back_to_app = false;
    // The screen's one line. A new one replaces it, and most changes of the screen empty it.
    std::string notice;
    std::string status; // of the pending server call ("Loading.."); else empty
    // The game (or, on PairHandheld, the device) that a second press reports (or unpairs).
    std::optional<std::string> report_target;
    float clock = 0;           // seconds since the Studio was made
    uint32_t logo_variant = 0; // of the logo that turns while the player waits

    // --- Rooms: each is declared in the header named beside it, with the functions that live there ---
    KeyboardState keyboard;     // keyboard.h
    SignInForm form;            // account.h
    PairingState pairing;       // pairing.h
    CodeEntry code_entry;       // pairing.h
    CreditShop shop;            // checkout.h
    OnlineLibrary library;      // library.h
    GameReviews reviews;        // reviews.h
    Sharing sharing;            // share_upload.h
    WizardState wizard;         // editor/choices.h
    CreationIdea idea;          // creations.h
    CreationWork work;          // above
    BigIdeaScreen big_idea;     // jobs.h
    JobList jobs;               // jobs.h
    CloudDrafts drafts;         // drafts.h
    perf::Session play_session; // perf.h
    StudioOutbox outbox;        // above

    // --- The account ---
    ShareIdentity identity;
    AiConfig ai_config;        // its credits are the balance
    bool delete_games = false; // the check box of DeleteAccount

    // --- The player's creations ---
    std::vector<CreationEntry> creations;
    uint32_t creations_cursor = 0;
    std::unique_ptr<EditorState> editor; // while a creation is open

    // --- The call that most screens share: one at a time ---
    ReplySlot<ServerReply> server_request;
    bool downloading = false; // it fetches a game, which starts when it has come
};

namespace studio {

// The app's ways in. On the handheld both lead to the Online Library.
void enter(StudioState& studio);
void open_online_library(StudioState& studio);

} // namespace studio
