// The steps of StudioState::update: first the server's replies, then the buttons.
#pragma once

#include "app/studio/state.h"
#include "engine/synth/synth.h"

#include <optional>

namespace studio {

// --- Replies. Each slot is empty before its answer is handled, so that a handler may start the next call ---

// replies_creation.cpp
void poll_versions(StudioState& studio);
void poll_creation(StudioState& studio, Synth& synth); // plan check, creation and theme
// replies_server.cpp. A downloaded game ends the frame with an exit.
std::optional<StudioExit> poll_server(StudioState& studio, Synth& synth);
std::optional<StudioExit> handle_reply(StudioState& studio, ServerReply reply, Synth& synth);

// --- Buttons: one handler for each screen ---

struct StudioInput {
    const Buttons& buttons;
    Synth& synth;
    float dt; // seconds

    bool pressed(Button button) const { return buttons.pressed(button); }
};
using InputHandler = StudioExit (*)(StudioState&, const StudioInput&);

// Up and down move a list's cursor, around its ends. A cursor past the list is first put on its last row. True when it
// moved.
bool move_cursor(uint32_t& cursor, size_t count, const StudioInput& input);
// Around both ends.
uint32_t stepped(uint32_t value, int step, uint32_t count);
void play_move(const StudioInput& input);
// Opens the keyboard; what the notice says belongs to the screen before it.
void type_text(StudioState& studio, TextField field);

// input_create.cpp
StudioExit input_home(StudioState& studio, const StudioInput& input);
StudioExit input_wizard(StudioState& studio, const StudioInput& input);
StudioExit input_genres(StudioState& studio, const StudioInput& input);
StudioExit input_working(StudioState& studio, const StudioInput& input);
StudioExit input_done(StudioState& studio, const StudioInput& input);
StudioExit input_failed(StudioState& studio, const StudioInput& input);
StudioExit input_big_idea(StudioState& studio, const StudioInput& input);
StudioExit input_creations(StudioState& studio, const StudioInput& input);
// input_library.cpp
StudioExit input_library(StudioState& studio, const StudioInput& input);
StudioExit input_reviews(StudioState& studio, const StudioInput& input);
// input_account.cpp
StudioExit input_account(StudioState& studio, const StudioInput& input);
StudioExit input_sign_in(StudioState& studio, const StudioInput& input);
StudioExit input_pair_handheld(StudioState& studio, const StudioInput& input);
StudioExit input_pair_this_handheld(StudioState& studio, const StudioInput& input);
StudioExit input_credit_shop(StudioState& studio, const StudioInput& input);
StudioExit input_delete_account(StudioState& studio, const StudioInput& input);
// input_keyboard.cpp
StudioExit input_keyboard(StudioState& studio, const StudioInput& input);
// input_editor.cpp
StudioExit input_editor(StudioState& studio, const StudioInput& input);
StudioExit input_share_post(StudioState& studio, const StudioInput& input);

} // namespace studio
