// The Studio: the Online Library with its reviews, the account, and (where creations are made) the wizard, the player's
// own games and their editor. One record holds all of it. Each frame `update` looks for the server's replies and reads
// the buttons for the screen that is shown; `draw` only reads.
//
//     StudioExit exit = studio.update(buttons, synth, dt);
//     studio.draw(canvas); // over the picture that is there
#pragma once

#include "app/net/device.h"
#include "app/net/identity.h"
#include "app/net/reply.h"
#include "app/net/server.h"
#include "app/share/post.h"
#include "app/studio/creations.h"
#include "app/studio/drafts.h"
#include "app/studio/editor/choices.h"
#include "app/studio/jobs.h"
#include "app/studio/versions.h"
#include "engine/base/table.h"
#include "engine/game/buttons.h"
#include "engine/record/record.h"

#include <array>
#include <chrono>
#include <filesystem>
#include <memory>
#include <unordered_map>
#include <unordered_set>

enum class LibraryView : uint8_t; // app/menus/library.h
struct EditorState;
struct PaintedTheme; // engine/theme/pack/theme_cart.h
struct PreviewReply; // app/net/previews.h
struct Synth;

// What the on-screen keyboard edits.
enum class TextField : uint8_t {
    Idea, InspiredBy, Search, Review, Email, Password, Nickname, RegisterNickname, EditorText, ReworkPart,
};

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

enum class LibrarySort : uint8_t { New, Played, Rated, Stars };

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
    float clock = 0;    // seconds since the Studio was made

    // --- Keyboard ---
    static constexpr uint32_t CARET_AT_END = UINT32_MAX;
    uint32_t key_row = 1; // 4: the two wide keys
    uint32_t key_col = 0;
    uint32_t caret = 0;   // characters into the idea; past its end counts as the end
    bool shift = false;
    float erase_timer = 0; // seconds that B or R1 has been held
    uint32_t example_counter = 0;
    std::string edit_text; // of EditorText and ReworkPart; the other fields' texts stand with their screens

    // --- Account ---
    ShareIdentity identity;
    AiConfig ai_config; // its credits are the balance
    bool sign_up = false;
    std::string email_input;
    std::string password;
    std::string nickname_input;
    std::string register_nickname;
    bool delete_games = false; // the check box of DeleteAccount

    // --- Pairing ---
    std::string pair_code;    // shown on PairHandheld; empty while there is none
    float pair_code_left = 0; // seconds
    float devices_poll_in = 0;
    std::vector<PairedDevice> devices;
    uint32_t devices_cursor = 0;
    std::array<uint8_t, 6> code_digits{}; // typed on PairThisHandheld
    uint32_t code_cursor = 0;
    bool code_refused = false;    // it could not be sent: the slot was pending
    bool pair_to_reviews = false; // PairThisHandheld was opened from GameReviews
    // The next list of devices is the first since the code came: it shows who was paired before.
    bool devices_before_code = false;

    // --- Credit shop ---
    uint32_t pack_cursor = 1;                              // in CREDIT_PACKS; bit 0 is the column, bit 1 the row
    std::array<std::optional<std::string>, 4> pack_prices; // in place of the built-in ones
    std::string checkout_url;
    // After a checkout the balance is asked for until it rises.
    uint32_t me_refreshes_left = 0;
    float me_refresh_in = 0; // seconds

    // --- Online Library ---
    std::vector<CartSummary> library;
    std::optional<uint32_t> library_next; // where the next page begins
    bool library_answered = false;        // a page or a failure has come
    bool library_failed = false;          // the last page could not be loaded
    bool library_refused = false;         // a first page could not be asked for: the slot was pending
    uint32_t library_cursor = 0;
    uint32_t library_scroll = 0; // the first entry shown
    LibraryView library_view{1}; // the grid
    LibrarySort sort_choice = LibrarySort::New;
    std::string search_text;
    std::string library_search;                   // what the list was asked for
    LibrarySort library_sort = LibrarySort::New; // and in which order
    bool library_outdated = false;               // the entries are still those of another search or order
    std::unordered_set<std::string> local_ids; // entries that are on this device
    // The game (or, on PairHandheld, the device) that a second press reports (or unpairs).
    std::optional<std::string> report_target;
    std::string reported_id;           // the game whose report was sent
    bool share_after_download = false; // the download is wanted for its share post
    // By entry: 164 x 128 pixels, or none for an entry without a picture.
    std::unordered_map<std::string, std::vector<uint32_t>> previews;
    ReplySlot<PreviewReply> preview_request;

    // --- Reviews ---
    std::optional<CartSummary> reviewed_game;
    std::vector<Review> reviews;
    bool reviews_refused = false; // they could not be asked for: the slot was pending
    bool reviews_failed = false;  // they could not be loaded
    uint32_t reviews_scroll = 0;
    uint8_t rating = 5; // 1 to 5
    std::string review_text;
    std::unordered_map<std::string, std::string> unsent_reviews; // texts that wait with other games, by id

    // --- Sharing ---
    std::optional<SharePost> share_post;
    ShareChoices share_choices;                      // what the next post starts with
    std::optional<std::string> share_after_register; // a cart that waits for the player's nickname
    std::optional<std::string> pending_share_text;   // the cart that is being uploaded
    std::optional<std::string> open_url;             // an address that the post wants opened

    // --- Taken by the app: the first three after each update, the last on its home menu ---
    std::vector<ExportedFile> exported_files;
    std::vector<ShareRequest> share_requests;
    std::vector<TextShare> shared_links;
    std::vector<CartRecord> stored_carts;

    // --- Wizard ---
    CreationKind creation_kind = CreationKind::Game;
    uint32_t engine_choice = 0;   // in ENGINE_CHOICES
    uint32_t setting_choice = 0;  // in SETTINGS, or in MOODS for a Zumlet
    uint32_t pacing_choice = 0;   // in PACINGS, or in CAMERAS for a Zumlet
    std::vector<uint32_t> genres; // in GENRES, ascending
    uint32_t genre_cursor = 0;
    std::string inspired_by;
    std::string idea_text;
    std::optional<CreationEntry> change_target; // the idea says what to change in it
    bool change_is_remix = false;
    std::vector<std::vector<uint32_t>> engine_previews; // 72 x 56 pixels for each engine, made once

    // --- A creation on its way ---
    std::string working_title;
    std::string trace_id;
    uint32_t logo_variant = 0;
    float waiting_time = 0; // seconds that a creation or theme request has been pending
    std::string last_saved; // what became ready
    std::optional<CreationEntry> finished;
    std::optional<StudioExit> pending_exit; // when Done is left
    std::vector<AiJob> jobs;
    float last_jobs_poll = 0; // on the clock
    std::optional<BigIdea> big_idea;
    std::vector<PlanChoice> plan_parts;
    uint32_t part_cursor = 0; // behind the parts stands the row that makes them

    // --- The player's creations ---
    std::vector<CreationEntry> creations;
    uint32_t creations_cursor = 0;
    std::unique_ptr<EditorState> editor; // while a creation is open
    bool drafts_fetched = false;
    std::vector<std::string> upload_queue; // ids of creations
    std::optional<CloudUpload> cloud_upload;

    // --- Pending calls ---
    ReplySlot<ServerReply> server_request; // every call that answers with a ServerReply: one at a time
    bool downloading = false;              // it fetches a game, which starts when it has come
    // The code that it claims, which works once: the answer counts wherever the player is.
    std::optional<std::array<uint8_t, 6>> claimed_code;
    ReplySlot<VersionsReply> versions_request;
    ReplySlot<VersionReply> version_request;
    ReplySlot<PlanCheckReply> plan_check_request;
    ReplySlot<CreationReply> creation_request;
    ReplySlot<Result<PaintedTheme>> theme_request;
    ReplySlot<JobsReply> jobs_request;
    ReplySlot<DraftsReply> drafts_request;

    // --- The play session, measured while the Studio is closed ---
    DeviceProfile device_profile;    // detected when it is first needed
    std::vector<float> perf_samples; // milliseconds
    float perf_seconds = 0;          // sampled
    std::string played_game_id;
    std::optional<std::chrono::steady_clock::time_point> last_frame_at;
    float play_clock = 0; // seconds
    bool streak_sent = false;
    ReplySlot<ServerReply> perf_request;
};

namespace studio {

// The app's ways in. On the handheld both lead to the Online Library.
void enter(StudioState& studio);
void open_online_library(StudioState& studio);

} // namespace studio
