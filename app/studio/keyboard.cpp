#include "app/studio/keyboard.h"

#include "app/studio/account.h"
#include "app/studio/actions.h"
#include "app/studio/drafts.h"
#include "app/studio/editor/editor.h"
#include "app/studio/library.h"
#include "app/studio/reviews.h"
#include "app/studio/state.h"
#include "engine/base/text.h"

#include <algorithm>
#include <span>
#include <utility>

namespace studio {
namespace {

// --- Fields ---

// As constant as the Studio is.
template <class Studio>
auto& text_of(Studio& studio, TextField field) {
    switch (field) {
    case TextField::Idea: return studio.idea.text;
    case TextField::InspiredBy: return studio.wizard.inspired_by;
    case TextField::Search: return studio.library.search;
    case TextField::Review: return studio.reviews.text;
    case TextField::Email: return studio.form.email;
    case TextField::Password: return studio.form.password;
    case TextField::Nickname: return studio.form.nickname;
    case TextField::RegisterNickname: return studio.sharing.nickname;
    case TextField::EditorText:
    case TextField::ReworkPart: break;
    }
    return studio.keyboard.edit_text;
}

size_t field_limit(const StudioState& studio, TextField field) {
    if (field == TextField::EditorText && notes_a_change(studio)) return NOTE_LIMIT;
    return KEYBOARD_FIELDS[static_cast<size_t>(field)].limit;
}

std::optional<char32_t> nickname_character(char32_t character) {
    if (character == U' ') return U'_';
    if (character >= 0x80) return std::nullopt;
    const char c = static_cast<char>(character);
    if (text::is_letter(c) || text::is_digit(c) || c == '-' || c == '_') return character;
    return std::nullopt;
}

// As the field stores it; nothing when it refuses it.
std::optional<char32_t> accepted_character(TextField field, char32_t character) {
    switch (field) {
    case TextField::Email: return text::is_blank(character) ? std::nullopt : std::optional(character);
    case TextField::Nickname:
    case TextField::RegisterNickname: return nickname_character(character);
    default: return character;
    }
}

// Where the next character goes: only the idea has a cursor that moves.
uint32_t insert_point(const StudioState& studio, TextField field) {
    if (field == TextField::Idea) return idea_cursor(studio);
    return static_cast<uint32_t>(text::char_count(field_text(studio, field)));
}

size_t byte_position(std::string_view text, uint32_t characters) { return text::first_chars(text, characters).size(); }

// --- Examples ---

constexpr std::array<std::string_view, 6> GAME_IDEAS = {
    "A cozy night market where you catch runaway paper lanterns before the rain starts",
    "A tiny castle courtyard: a knight dashes into bouncing slimes to clear the gate",
    "Beach clean-up race: collect 12 shells in 60 seconds and dodge the pinching crabs",
    "Snowy village at dusk: find 6 lost kittens hiding between the cabins",
    "Desert ruins escape: reach the glowing portal while sand spirits chase you",
    "Mushroom forest: hop over thorny brambles and stomp grumpy beetles for points",
};
// For Zumlets and themes.
constexpr std::array<std::string_view, 5> SCENE_IDEAS = {
    "Rainy neon alley at night, purple and teal reflections",
    "Autumn mountain shrine with falling maple leaves, warm amber",
    "Cozy snow cabin at blue hour with candle-orange highlights",
    "Quiet harbour at sunset, soft coral and sea-glass green",
    "Brass observatory under a starry sky, deep navy and gold",
};
constexpr std::array<std::string_view, 6> CHANGE_IDEAS = {
    "Make it snowy and add two more enemies that chase me",
    "Give me a dash on A and make the slimes bounce around faster",
    "Add a 60 second timer and double the number of gems",
    "Turn it into a beach with palm-like trees and crabs as hazards",
    "Make it easier: 5 lives, slower enemies, and a friendly villager who gives hints",
    "Add a goal flag behind a wall maze that I have to reach",
};
constexpr std::array<std::string_view, 4> INSPIRATIONS = {
    "Vampire Survivors, Hades",
    "Into the Breach, Advance Wars",
    "kart racer, mountain drift",
    "Overcooked, Crazy Taxi",
};
constexpr std::array<std::string_view, 8> NICKNAMES = {"mossfox",  "pixelowl", "keplowknight", "lanternfox",
                                                       "snowmoth", "brassbee", "duskcrow",     "pebblecat"};

std::span<const std::string_view> examples(const CreationIdea& idea, TextField field) {
    switch (field) {
    case TextField::Idea:
        if (idea.change_target) return CHANGE_IDEAS;
        if (idea.kind == CreationKind::Game) return GAME_IDEAS;
        return SCENE_IDEAS;
    case TextField::InspiredBy: return INSPIRATIONS;
    case TextField::Nickname:
    case TextField::RegisterNickname: return NICKNAMES;
    default: return {};
    }
}

// --- Leaving ---

void go_to(StudioState& studio, StudioScreen screen, uint32_t row) {
    studio.screen = screen;
    studio.selection = row;
}

// What was said about the list before, such as a failure, doesn't hold for this one.
void search(StudioState& studio) {
    studio.notice.clear();
    server::fetch_library_page(studio, 0);
}

// The list may still be that of the text which has been erased.
void cancel_search(StudioState& studio) {
    studio.screen = StudioScreen::OnlineLibrary;
    const bool same = text::trim(studio.library.search) == studio.library.asked_search;
    if (!same || studio.library.failed) search(studio);
}

void cancel_idea(StudioState& studio) {
    if (studio.idea.change_target) {
        studio.screen = studio.editor ? StudioScreen::Editor : StudioScreen::Creations;
        return;
    }
    switch (studio.idea.kind) { // to the wizard's last row
    case CreationKind::Game: return go_to(studio, StudioScreen::NewCreation, 5);
    case CreationKind::Zumlet: return go_to(studio, StudioScreen::NewCreation, 3);
    case CreationKind::Theme: studio.screen = StudioScreen::Home;
    }
}

void cancel_editor_text(StudioState& studio) {
    studio.keyboard.edit_text.clear();
    studio.screen = StudioScreen::Editor;
    if (!studio.editor) return;
    studio.editor->keyboard_path.reset();
    studio.editor->note_target.reset();
}

// --- Done ---

void trim_text(std::string& text) { text = std::string(text::trim(text)); }

void commit_idea(StudioState& studio, Synth& synth) {
    const std::string_view idea = text::trim(studio.idea.text);
    if (!idea.empty()) return start_creation(studio, studio.idea.kind, std::string(idea), synth);
    studio.notice = studio.idea.change_target ? "Describe the change, or press SELECT for one"
                                              : "Type an idea, or press SELECT for one";
}

void commit_inspired_by(StudioState& studio, Synth&) {
    trim_text(studio.wizard.inspired_by);
    go_to(studio, StudioScreen::NewCreation, 3);
}

void commit_search(StudioState& studio, Synth&) {
    trim_text(studio.library.search);
    studio.screen = StudioScreen::OnlineLibrary;
    search(studio);
}

void commit_review(StudioState& studio, Synth&) {
    studio.screen = StudioScreen::GameReviews;
    if (!studio.reviews.game || request_busy(studio)) return;
    studio.notice.clear(); // the answer to an earlier one may stand there
    studio.status = "Posting review..";
    studio.server_request.start(server::post_review(studio.identity, studio.reviews.game->id, studio.reviews.rating,
                                                    text::trim(studio.reviews.text)));
}

void commit_email(StudioState& studio, Synth&) {
    trim_text(studio.form.email);
    go_to(studio, StudioScreen::SignIn, 2);
}

void commit_password(StudioState& studio, Synth&) { go_to(studio, StudioScreen::SignIn, 3); }

void commit_nickname(StudioState& studio, Synth&) {
    trim_text(studio.form.nickname);
    go_to(studio, StudioScreen::SignIn, 4);
}

// The keyboard stays until the server has answered.
void commit_register_nickname(StudioState& studio, Synth&) {
    if (studio.sharing.nickname.size() < 2) {
        studio.notice = "Pick 2 to 16 letters or numbers";
        return;
    }
    if (request_busy(studio)) return;
    studio.status = "Saving your nickname..";
    studio.server_request.start(server::register_identity(studio.identity, studio.sharing.nickname));
}

void commit_editor_text(StudioState& studio, Synth&) {
    const std::string typed = std::exchange(studio.keyboard.edit_text, {});
    studio.screen = StudioScreen::Editor;
    if (studio.editor && editor::commit_text(*studio.editor, typed)) save_open_creation(studio);
}

void commit_rework_part(StudioState& studio, Synth&) {
    const std::string typed = std::exchange(studio.keyboard.edit_text, {});
    const std::string_view ask = text::trim(typed);
    studio.screen = StudioScreen::BigIdea;
    const PlanPart* const part = plan_part(studio.big_idea, studio.big_idea.cursor);
    if (!part || ask == part->ask) return;
    if (ask.empty() && studio.big_idea.parts.size() < 2) return; // the last part can't be removed
    studio.notice = "Checking the changed part..";
    studio.big_idea.check_request.start(server::ready_reply<PlanCheckReply>(std::string(CREATE_ELSEWHERE)));
}

constexpr auto COMMITS = table_by_kind<TextField::ReworkPart, void (*)(StudioState&, Synth&)>({
    {TextField::Idea, commit_idea},
    {TextField::InspiredBy, commit_inspired_by},
    {TextField::Search, commit_search},
    {TextField::Review, commit_review},
    {TextField::Email, commit_email},
    {TextField::Password, commit_password},
    {TextField::Nickname, commit_nickname},
    {TextField::RegisterNickname, commit_register_nickname},
    {TextField::EditorText, commit_editor_text},
    {TextField::ReworkPart, commit_rework_part},
});

} // namespace

void open_keyboard(StudioState& studio, TextField field) {
    studio.screen = keyboard_screen(field);
    studio.keyboard.row = 1;
    studio.keyboard.col = 0;
    studio.keyboard.erase_timer = 0;
    studio.keyboard.caret = KeyboardState::CARET_AT_END;
}

void cancel_keyboard(StudioState& studio, TextField field) {
    switch (field) {
    case TextField::Idea: return cancel_idea(studio);
    case TextField::InspiredBy: return go_to(studio, StudioScreen::NewCreation, 2);
    case TextField::Search: return cancel_search(studio);
    case TextField::Review: studio.screen = StudioScreen::GameReviews; break;
    case TextField::Email: return go_to(studio, StudioScreen::SignIn, 1);
    case TextField::Password: return go_to(studio, StudioScreen::SignIn, 2);
    case TextField::Nickname: return go_to(studio, StudioScreen::SignIn, 3);
    case TextField::RegisterNickname:
        studio.sharing.unnamed_cart.reset();
        studio.screen = StudioScreen::Creations;
        break;
    case TextField::EditorText: return cancel_editor_text(studio);
    case TextField::ReworkPart:
        studio.keyboard.edit_text.clear();
        studio.screen = StudioScreen::BigIdea;
        break;
    }
}

void commit_keyboard(StudioState& studio, TextField field, Synth& synth) {
    COMMITS[static_cast<size_t>(field)](studio, synth);
}

// --- Editing ---

std::string& field_text(StudioState& studio, TextField field) { return text_of(studio, field); }

const std::string& field_text(const StudioState& studio, TextField field) { return text_of(studio, field); }

void keyboard_type(StudioState& studio, char32_t character) {
    const std::optional<TextField> field = keyboard_field(studio.screen);
    if (!field) return;
    const std::optional<char32_t> accepted = accepted_character(*field, character);
    std::string& text = field_text(studio, *field);
    if (!accepted || text::char_count(text) >= field_limit(studio, *field)) return;

    const uint32_t place = insert_point(studio, *field);
    std::string typed;
    text::append_char(typed, *accepted);
    text.insert(byte_position(text, place), typed);
    if (*field == TextField::Idea) studio.keyboard.caret = place + 1;
}

void keyboard_backspace(StudioState& studio) {
    const std::optional<TextField> field = keyboard_field(studio.screen);
    if (!field) return;
    const uint32_t place = insert_point(studio, *field);
    if (place == 0) return;
    std::string& text = field_text(studio, *field);
    const size_t start = byte_position(text, place - 1);
    text.erase(start, byte_position(text, place) - start);
    if (*field == TextField::Idea) studio.keyboard.caret = place - 1;
}

void clear_text_field(StudioState& studio, TextField field) {
    field_text(studio, field).clear();
    if (field == TextField::Idea) studio.keyboard.caret = 0;
}

void keyboard_example(StudioState& studio, TextField field) {
    const std::span<const std::string_view> list = examples(studio.idea, field);
    if (list.empty()) return;
    field_text(studio, field) = list[studio.keyboard.example_counter++ % list.size()];
    if (field == TextField::Idea) studio.keyboard.caret = KeyboardState::CARET_AT_END;
}

std::optional<char32_t> key_under_cursor(const KeyboardState& keyboard) {
    if (keyboard.row >= KEY_ROWS.size()) return std::nullopt;
    const std::string_view keys = KEY_ROWS[keyboard.row];
    if (keyboard.col >= keys.size()) return std::nullopt;
    const char key = keys[keyboard.col];
    return static_cast<char32_t>(keyboard.shift ? text::upper(key) : key);
}

uint32_t idea_cursor(const StudioState& studio) {
    return std::min(studio.keyboard.caret, static_cast<uint32_t>(text::char_count(studio.idea.text)));
}

bool notes_a_change(const StudioState& studio) { return studio.editor && studio.editor->note_target; }

} // namespace studio
