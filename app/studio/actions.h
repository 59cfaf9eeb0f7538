// What several screens, the keyboard and the server's replies do to the Studio.
#pragma once

#include "app/studio/editor/editor.h"
#include "app/studio/state.h"
#include "engine/synth/synth.h"

#include <span>
#include <string_view>

namespace studio {

// --- Gates: each says in the notice why it doesn't go on (gates.cpp) ---

bool refuse(StudioState& studio, Synth& synth, std::string reason); // always false
// Jobs that wait or run, and the creation request.
uint32_t active_jobs(const StudioState& studio);
bool refuse_if_cooking(StudioState& studio, Synth& synth); // something is being made already
// Server, account and credits for a paid request; opens the screen for what is missing.
bool ensure_can_create(StudioState& studio, Synth& synth);
bool request_busy(StudioState& studio); // a server call is pending, and there can only be one
// True when an action ("rate games") has no account to do it with; opens the way to one.
bool require_account(StudioState& studio, std::string_view action);

// --- Ways to other screens ---

// gates.cpp
void open_credit_shop(StudioState& studio);
void open_sign_up(StudioState& studio);
void pair_to_rate(StudioState& studio); // asks for the code that another device shows
// lists.cpp: at the editor's first page.
void open_creation_in_editor(StudioState& studio, const CreationEntry& entry);

// --- Account (screen_account.cpp) ---

// Checks the form, then signs in or up.
void submit_auth_form(StudioState& studio);
// After a change of the identity: the notice is `success`, or says that the file could not be saved (false).
bool save_identity(StudioState& studio, std::string success);
void save_ai_config(const StudioState& studio); // with the balance

// --- Lists (lists.cpp) ---

// Moves the Online Library's window to its cursor.
void follow_library_selection(OnlineLibrary& library);
// The entries that its view shows now.
std::span<const CartSummary> shown_library_entries(const OnlineLibrary& library);
CartSummary* find_library_entry(OnlineLibrary& library, std::string_view id);

// --- Making ---

void toggle_genre(std::vector<uint32_t>& genres, uint32_t genre); // input_create.cpp
// screen_big_idea.cpp
// The part of the big idea that a row of its list stands for; null on the row behind them.
const PlanPart* plan_part(const BigIdeaScreen& big_idea, size_t row);
// Makes the chosen parts of the big idea.
void make_big_idea_parts(StudioState& studio, Synth& synth);

// --- Sharing (screen_share.cpp) ---

enum class PostAction : uint8_t { None, Close, Share };
// Once per frame of the share post: takes over what it left, then closes it or counts the share.
void share_post_action(StudioState& studio, PostAction action, Synth& synth);

// --- Editor (editor_actions.cpp) ---

StudioExit run_editor_action(StudioState& studio, EditorAction action, Synth& synth);
// The open creation as a game under its file's id; none when it doesn't load.
std::optional<CartRecord> editor_cart_record(const StudioState& studio);

} // namespace studio

namespace editor {

// --- screen_editor.cpp ---
EditorAction back(EditorState& state); // B
// For a pointer: the row at a place of the frame, and a tap on it.
std::optional<uint32_t> hit_test(const EditorState& state, int x, int y);
EditorAction tap(EditorState& state, uint32_t row);

} // namespace editor
