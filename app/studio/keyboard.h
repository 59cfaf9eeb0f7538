// The on-screen keyboard, on which every text of the Studio is typed: its fields, its keys, and what they do.
#pragma once

#include "engine/base/table.h"
#include "engine/render/canvas.h"

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

struct StudioState;
struct Synth;

// What it edits. The texts stand with the screens that ask for them.
enum class TextField : uint8_t {
    Idea, InspiredBy, Search, Review, Email, Password, Nickname, RegisterNickname, EditorText, ReworkPart,
};

struct KeyboardState {
    static constexpr uint32_t CARET_AT_END = UINT32_MAX;
    uint32_t row = 1; // 4: the two wide keys
    uint32_t col = 0;
    uint32_t caret = 0; // characters into the idea; past its end counts as the end
    bool shift = false;
    float erase_timer = 0; // seconds that B or R1 has been held
    uint32_t example_counter = 0;
    std::string edit_text; // of EditorText and ReworkPart
};

struct KeyboardField {
    std::string_view title;       // in the header; Idea and EditorText have others as well
    std::string_view placeholder; // Idea and EditorText have others as well
    uint32_t limit;               // characters
};

inline constexpr auto KEYBOARD_FIELDS = table_by_kind<TextField::ReworkPart, KeyboardField>({
    {TextField::Idea, {"NEW GAME", "Describe your idea.. (SELECT = example)", 4000}},
    {TextField::InspiredBy, {"INSPIRED BY", "Game(s) to learn from, e.g. Hollow Knight, Stardew Valley", 120}},
    {TextField::Search, {"SEARCH GAMES", "Search by title, genre, tag, or author..", 40}},
    {TextField::Review, {"WRITE A REVIEW", "Write your review or comment..", 240}},
    {TextField::Email, {"EMAIL ADDRESS", "you@mail.example", 96}},
    {TextField::Password, {"PASSWORD", "At least 8 characters", 96}},
    {TextField::Nickname, {"NICKNAME", "2-16 letters, numbers, - or _", 16}},
    {TextField::RegisterNickname, {"PICK A NICKNAME", "2-16 letters, numbers, - or _", 16}},
    {TextField::EditorText, {"EDITOR · TYPE TEXT", "Type the new text (empty removes a line)", 256}},
    {TextField::ReworkPart, {"REWORK A PART", "What should this part make? (empty removes it)", 4000}},
});
inline constexpr uint32_t NOTE_LIMIT = 4000; // of EditorText while it notes a change for the AI

// Below them stands a row of two wide keys.
inline constexpr std::array<std::string_view, 4> KEY_ROWS = {"1234567890", "qwertyuiop", "asdfghjkl'", "zxcvbnm,.?"};

namespace studio {

// Shows the keyboard with its cursor on the first letter. The field keeps its text, and the notice stays.
void open_keyboard(StudioState& studio, TextField field);
// Leaves it without using the text.
void cancel_keyboard(StudioState& studio, TextField field);
// Done: every field has its own use for the text.
void commit_keyboard(StudioState& studio, TextField field, Synth& synth);

// --- Editing ---

std::string& field_text(StudioState& studio, TextField field);
const std::string& field_text(const StudioState& studio, TextField field);
// What the field refuses, and what goes past its limit, is dropped.
void keyboard_type(StudioState& studio, char32_t character);
void keyboard_backspace(StudioState& studio);
void clear_text_field(StudioState& studio, TextField field);
// Puts the next example in, for the fields that have some.
void keyboard_example(StudioState& studio, TextField field);
// Nothing on the wide keys.
std::optional<char32_t> key_under_cursor(const KeyboardState& keyboard);
// Where the idea's next character goes.
uint32_t idea_cursor(const StudioState& studio);

// The editor's text notes a change for the AI; otherwise it is a text of the cart.
bool notes_a_change(const StudioState& studio);

void draw_keyboard(const StudioState& studio, Canvas& canvas);

} // namespace studio

namespace text {

// As many bullets as a hidden password has characters.
std::string bullets(size_t count);

} // namespace text
