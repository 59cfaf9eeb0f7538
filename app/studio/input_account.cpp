// Buttons on the screens that look after the account: signing in and out, pairing, credits, deletion.
#include "app/studio/update.h"

#include "app/menus/menu_sounds.h"
#include "app/studio/account.h"
#include "app/studio/actions.h"
#include "app/studio/checkout.h"
#include "app/studio/keyboard.h"
#include "app/studio/pairing.h"
#include "app/studio/screens.h"

#include <algorithm>
#include <array>
#include <utility>

namespace studio {
namespace {

StudioExit back_to_app(StudioState& studio) {
    studio.back_to_app = false;
    return {.kind = StudioExit::Kind::Leave};
}

// --- Account ---

constexpr uint32_t PAIRING_ROW = 2;

void show_account(StudioState& studio, uint32_t row = 0) {
    studio.screen = StudioScreen::Account;
    studio.selection = row;
}

StudioExit leave_account(StudioState& studio) {
    if (studio.back_to_app) return back_to_app(studio);
    studio.screen = StudioScreen::Home;
    studio.selection = 0;
    return {};
}

// Without the server's help the player is signed out on this device.
void sign_out(StudioState& studio, Synth& synth) {
    if (studio.identity.has_server() && !request_busy(studio)) {
        studio.server_request.start(server::sign_out(studio.identity));
    } else {
        handle_reply(studio, reply::SignedOut{}, synth);
    }
}

void ask_for_deletion(StudioState& studio) {
    studio.screen = StudioScreen::DeleteAccount;
    studio.selection = 2; // Cancel
    studio.delete_games = false;
    studio.notice.clear();
}

// --- Sign-in form ---

void open_form_field(StudioState& studio, TextField field) {
    open_keyboard(studio, field);
    if (studio.creation_enabled()) studio.notice.clear();
}

void choose_form_row(StudioState& studio) {
    const bool skips_nickname = !studio.form.sign_up && studio.selection > 2; // only signing up asks for one
    switch (studio.selection + (skips_nickname ? 1 : 0)) {
    case 0: studio.form.sign_up = !studio.form.sign_up; break;
    case 1: open_form_field(studio, TextField::Email); break;
    case 2: open_form_field(studio, TextField::Password); break;
    case 3: open_form_field(studio, TextField::Nickname); break;
    case 4: submit_auth_form(studio); break;
    default: show_account(studio);
    }
}

// --- Pairing ---

void unpair_on_second_press(StudioState& studio, const StudioInput& input) {
    const std::string& id = studio.pairing.devices[studio.pairing.cursor].id;
    if (studio.report_target != id) {
        studio.report_target = id;
        studio.notice = "Unpair this handheld? Press X again";
        return;
    }
    if (!input.buttons.answers(&HeldButtons::x)) return;
    play_move(input);
    if (request_busy(studio)) return;
    studio.report_target.reset();
    studio.server_request.start(server::unpair_device(studio.identity, id));
}

StudioExit leave_code_entry(StudioState& studio) {
    studio.notice.clear();
    if (!studio.code_entry.claimed) studio.code_entry.refused = false; // else it was corrected, and follows that one
    if (studio.back_to_app) return back_to_app(studio);
    studio.screen = studio.code_entry.to_reviews ? StudioScreen::GameReviews : StudioScreen::OnlineLibrary;
    return {};
}

void enter_code(StudioState& studio, const StudioInput& input) {
    CodeEntry& entry = studio.code_entry;
    const auto digits = static_cast<uint32_t>(entry.digits.size());
    uint32_t& cursor = entry.cursor;
    if (input.pressed(&HeldButtons::left)) cursor = (cursor + digits - 1) % digits;
    if (input.pressed(&HeldButtons::right)) cursor = (cursor + 1) % digits;
    uint8_t& digit = entry.digits[cursor];
    const uint8_t old_digit = digit;
    if (input.pressed(&HeldButtons::up)) digit = static_cast<uint8_t>((digit + 1) % 10);
    if (input.pressed(&HeldButtons::down)) digit = static_cast<uint8_t>((digit + 9) % 10);
    if (digit != old_digit && std::exchange(entry.refused, false)) studio.notice.clear(); // the player goes on

    const bool next = input.pressed(&HeldButtons::a);
    if (input.pressed(&HeldButtons::start) || (next && cursor + 1 == digits)) {
        server::claim_pairing(studio);
    } else if (next) {
        ++cursor;
    }
}

} // namespace

StudioExit input_account(StudioState& studio, const StudioInput& input) {
    move_cursor(studio.selection, account_rows(studio).size(), input);
    if (input.pressed(&HeldButtons::b)) return leave_account(studio);
    if (!input.pressed(&HeldButtons::a)) return {};
    const bool linked = studio.identity.linked();
    switch (studio.selection) {
    case 0:
        if (linked) {
            sign_out(studio, input.synth);
        } else {
            open_sign_up(studio);
        }
        return {};
    case 1:
        play_move(input);
        open_credit_shop(studio);
        return {};
    case PAIRING_ROW:
        play_move(input);
        server::request_pair_code(studio);
        return {};
    case 3:
        if (!linked) break;
        ask_for_deletion(studio);
        return {};
    default: break;
    }
    return leave_account(studio);
}

StudioExit input_sign_in(StudioState& studio, const StudioInput& input) {
    move_cursor(studio.selection, sign_in_rows(studio.form).size(), input);
    if (input.pressed(&HeldButtons::b)) {
        show_account(studio);
        studio.notice.clear();
    } else if (input.pressed(&HeldButtons::a) || input.pressed(&HeldButtons::start)) {
        play_move(input);
        choose_form_row(studio);
    } else if (studio.selection == 0 && input.pressed(&HeldButtons::left) != input.pressed(&HeldButtons::right)) {
        studio.form.sign_up = !studio.form.sign_up;
        studio.notice.clear();
    }
    return {};
}

StudioExit input_delete_account(StudioState& studio, const StudioInput& input) {
    move_cursor(studio.selection, 3, input);
    const bool chosen = input.pressed(&HeldButtons::a);
    if (chosen) play_move(input);
    if (input.pressed(&HeldButtons::b) || (chosen && studio.selection == 2)) {
        show_account(studio);
        studio.notice.clear();
    } else if (chosen && studio.selection == 0) {
        studio.delete_games = !studio.delete_games;
    } else if (chosen && !request_busy(studio)) {
        studio.notice = "Deleting account..";
        studio.server_request.start(server::delete_account(studio.identity, studio.delete_games));
    }
    return {};
}

StudioExit input_pair_handheld(StudioState& studio, const StudioInput& input) {
    if (move_cursor(studio.pairing.cursor, studio.pairing.devices.size(), input)) studio.report_target.reset();
    if (input.pressed(&HeldButtons::b)) {
        show_account(studio, PAIRING_ROW);
        studio.notice.clear();
    } else if (input.pressed(&HeldButtons::a)) {
        play_move(input);
        server::request_pair_code(studio);
    } else if (input.pressed(&HeldButtons::x) && !studio.pairing.devices.empty()) {
        unpair_on_second_press(studio, input);
    }
    return {};
}

StudioExit input_pair_this_handheld(StudioState& studio, const StudioInput& input) {
    constexpr std::array BUTTONS = {&HeldButtons::up,    &HeldButtons::down, &HeldButtons::left, &HeldButtons::right,
                                    &HeldButtons::start, &HeldButtons::a,    &HeldButtons::b};
    if (std::ranges::any_of(BUTTONS, [&](Button button) { return input.pressed(button); })) play_move(input);
    if (input.pressed(&HeldButtons::b)) return leave_code_entry(studio);
    enter_code(studio, input);
    return {};
}

StudioExit input_credit_shop(StudioState& studio, const StudioInput& input) {
    const bool column = input.pressed(&HeldButtons::left) || input.pressed(&HeldButtons::right);
    const bool row = input.pressed(&HeldButtons::up) || input.pressed(&HeldButtons::down);
    if (column || row) {
        studio.shop.cursor ^= (column ? 1U : 0U) | (row ? 2U : 0U);
        studio.notice.clear();
        play_move(input);
    }
    if (input.pressed(&HeldButtons::b)) {
        studio.notice.clear();
        studio.screen = studio.return_screen;
    } else if (input.pressed(&HeldButtons::a)) {
        play_move(input);
        server::start_checkout(studio);
    }
    return {};
}

} // namespace studio
