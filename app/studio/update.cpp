#include "app/studio/update.h"

#include "app/menus/menu_sounds.h"
#include "app/studio/account.h"
#include "app/studio/actions.h"
#include "app/studio/editor/style_sample.h"
#include "app/studio/keyboard.h"
#include "app/studio/library.h"
#include "app/studio/pairing.h"
#include "app/studio/reviews.h"

#include <algorithm>
#include <array>
#include <utility>

namespace studio {
namespace {

// Seconds between two looks at the paired devices, and at the balance after a checkout.
constexpr float DEVICES_POLL = 30;
constexpr float DEVICES_POLL_WITH_CODE = 4;
constexpr float CHECKOUT_REFRESH = 5;

// --- Before the replies ---

constexpr std::array CREATION_SCREENS = {
    StudioScreen::Home,
    StudioScreen::NewCreation,
    StudioScreen::Genres,
    StudioScreen::Creations,
    StudioScreen::Editor,
    StudioScreen::BigIdea,
    keyboard_screen(TextField::Idea),
    keyboard_screen(TextField::InspiredBy),
    keyboard_screen(TextField::EditorText),
    keyboard_screen(TextField::ReworkPart),
};

void leave_creation_screens(StudioState& studio) {
    if (studio.creation_enabled()) return;
    if (std::ranges::find(CREATION_SCREENS, studio.screen) != CREATION_SCREENS.end()) open_online_library(studio);
}

void make_engine_previews(StudioState& studio) {
    std::vector<std::vector<uint32_t>>& previews = studio.wizard.engine_previews;
    if (studio.screen != StudioScreen::NewCreation || studio.selection != 0 || !previews.empty()) return;
    for (uint32_t engine = 0; engine < ENGINE_CHOICES.size(); ++engine) {
        previews.push_back(render_style_sample(engine, R"({"kind": "tower", "x": 0, "y": 0})", "", 72, 56));
    }
}

// --- Among the replies ---

void count_down_pair_code(StudioState& studio, float dt) {
    PairingState& pairing = studio.pairing;
    if (!(pairing.code_left > 0)) return;
    pairing.code_left -= dt;
    if (pairing.code_left > 0) return;
    pairing.code_left = 0;
    pairing.code.clear();
    studio.notice = "The code ran out · A for a new one";
}

// A device that enters the shown code appears in the list.
void poll_devices(StudioState& studio, float dt) {
    studio.pairing.poll_in -= dt;
    if (studio.pairing.poll_in > 0 || studio.server_request.pending() || !studio.identity.has_server()) return;
    studio.pairing.poll_in = studio.pairing.code.empty() ? DEVICES_POLL : DEVICES_POLL_WITH_CODE;
    studio.server_request.start(server::fetch_paired_devices(studio.identity));
}

// --- After the replies ---

// Makes up for what could not be asked for while another call was pending.
void ask_again(StudioState& studio) {
    if (studio.server_request.pending()) return;
    const bool library_waits = studio.library.refused || (studio.library.entries.empty() && !studio.library.answered);
    const bool library = studio.screen == StudioScreen::OnlineLibrary && library_waits;
    const bool reviews = studio.screen == StudioScreen::GameReviews && studio.reviews.refused;
    const bool code = studio.code_entry.refused;
    if (studio.notice == server::BUSY) {
        studio.notice = library || reviews || code ? "" : "Ready now. Please try again";
    }
    if (library) server::fetch_library_page(studio, 0);
    if (reviews) server::request_reviews(studio);
    if (code) server::claim_pairing(studio);
}

void notice_new_screen(StudioState& studio) {
    if (studio.screen == studio.previous_screen) return;
    studio.previous_screen = studio.screen;
    studio.report_target.reset(); // the question is out of sight
    const bool shows_balance = studio.screen == StudioScreen::Account || studio.screen == StudioScreen::CreditShop;
    if (shows_balance) server::refresh_account(studio);
}

void refresh_balance_after_checkout(StudioState& studio, float dt) {
    CreditShop& shop = studio.shop;
    if (shop.refreshes_left == 0 || studio.server_request.pending()) return;
    shop.refresh_in -= dt;
    if (shop.refresh_in > 0) return;
    --shop.refreshes_left;
    shop.refresh_in = CHECKOUT_REFRESH;
    server::refresh_account(studio);
}

// --- Buttons ---

struct ScreenInput {
    StudioScreen screen;
    InputHandler handle;
};

constexpr std::array<ScreenInput, 18> SCREEN_INPUTS = {{
    {StudioScreen::Home, input_home},
    {StudioScreen::NewCreation, input_wizard},
    {StudioScreen::Genres, input_genres},
    {StudioScreen::Account, input_account},
    {StudioScreen::SignIn, input_sign_in},
    {StudioScreen::Creations, input_creations},
    {StudioScreen::OnlineLibrary, input_library},
    {StudioScreen::GameReviews, input_reviews},
    {StudioScreen::Working, input_working},
    {StudioScreen::Done, input_done},
    {StudioScreen::Failed, input_failed},
    {StudioScreen::Editor, input_editor},
    {StudioScreen::BigIdea, input_big_idea},
    {StudioScreen::PairHandheld, input_pair_handheld},
    {StudioScreen::PairThisHandheld, input_pair_this_handheld},
    {StudioScreen::SharePost, input_share_post},
    {StudioScreen::CreditShop, input_credit_shop},
    {StudioScreen::DeleteAccount, input_delete_account},
}};

StudioExit handle_buttons(StudioState& studio, const StudioInput& input) {
    if (keyboard_field(studio.screen)) return input_keyboard(studio, input);
    const auto found = std::ranges::find(SCREEN_INPUTS, studio.screen, &ScreenInput::screen);
    return found == SCREEN_INPUTS.end() ? StudioExit{} : found->handle(studio, input);
}

// Else the game would start when the player comes back for another.
void give_up_download(StudioState& studio) {
    if (!std::exchange(studio.downloading, false)) return;
    studio.server_request.clear();
    studio.status.clear();
}

} // namespace

bool move_cursor(uint32_t& cursor, size_t count, const StudioInput& input) {
    fit_cursor(cursor, count);
    const bool up = input.pressed(&HeldButtons::up);
    if (count == 0 || up == input.pressed(&HeldButtons::down)) return false;
    cursor = static_cast<uint32_t>((cursor + (up ? count - 1 : 1)) % count);
    play_move(input);
    return true;
}

uint32_t stepped(uint32_t value, int step, uint32_t count) {
    return (value % count + count + static_cast<uint32_t>(step)) % count;
}

void play_move(const StudioInput& input) { menu_sounds::play(input.synth, menu_sounds::MOVE_UP); }

void type_text(StudioState& studio, TextField field) {
    studio.notice.clear();
    open_keyboard(studio, field);
}

} // namespace studio

StudioExit StudioState::update(const Buttons& buttons, Synth& synth, float dt) {
    clock += dt;
    studio::leave_creation_screens(*this);
    studio::make_engine_previews(*this);
    if (work.request.pending() || work.theme_request.pending()) work.waiting_time += dt;
    studio::poll_jobs(*this);
    studio::sync_cloud_saves(*this);

    studio::poll_versions(*this);
    if (screen == StudioScreen::PairHandheld) {
        studio::count_down_pair_code(*this, dt);
        studio::poll_devices(*this, dt);
    }
    studio::poll_creation(*this, synth);
    if (std::optional<StudioExit> exit = studio::poll_server(*this, synth)) return std::move(*exit);

    studio::ask_again(*this);
    studio::notice_new_screen(*this);
    studio::refresh_balance_after_checkout(*this, dt);
    StudioExit exit = studio::handle_buttons(*this, {buttons, synth, dt});
    const bool stays = exit.kind == StudioExit::Kind::Stay || exit.kind == StudioExit::Kind::AddCart;
    if (!stays) studio::give_up_download(*this);
    return exit;
}
