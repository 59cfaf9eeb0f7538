// The bodies of the Studio's screens. StudioState::draw paints the frame with its title and calls the body of the
// current screen. Nothing here changes the Studio.
#pragma once

#include "app/studio/screen_frame.h"
#include "app/studio/state.h"

namespace studio {

using ScreenBody = void (*)(const StudioState&, Canvas&);

// --- screen_home.cpp ---
void draw_home(const StudioState& studio, Canvas& canvas);
void draw_wizard(const StudioState& studio, Canvas& canvas);
void draw_genres(const StudioState& studio, Canvas& canvas);

// --- screen_account.cpp ---
void draw_account(const StudioState& studio, Canvas& canvas);
void draw_sign_in(const StudioState& studio, Canvas& canvas);
void draw_delete_account(const StudioState& studio, Canvas& canvas);
// The input needs to know how many rows there are.
std::vector<StudioRow> account_rows(const StudioState& studio);
std::vector<StudioRow> sign_in_rows(const SignInForm& form);

// --- screen_pairing.cpp ---
void draw_pair_handheld(const StudioState& studio, Canvas& canvas);
void draw_pair_this_handheld(const StudioState& studio, Canvas& canvas);

// --- creations.cpp, screen_library.cpp, screen_reviews.cpp ---
void draw_creations(const StudioState& studio, Canvas& canvas);
void draw_library(const StudioState& studio, Canvas& canvas);
void draw_reviews(const StudioState& studio, Canvas& canvas);

// --- screen_jobs.cpp ---
void draw_working(const StudioState& studio, Canvas& canvas);
void draw_outcome(const StudioState& studio, Canvas& canvas); // Done and Failed

// --- screen_big_idea.cpp ---
void draw_big_idea(const StudioState& studio, Canvas& canvas);

// --- screen_share.cpp, screen_shop.cpp ---
void draw_share_post(const StudioState& studio, Canvas& canvas);
void draw_credit_shop(const StudioState& studio, Canvas& canvas);

} // namespace studio

namespace editor {

// --- screen_editor.cpp ---
std::string screen_title(const StudioState& studio);
void draw_editor(const StudioState& studio, Canvas& canvas);

} // namespace editor
