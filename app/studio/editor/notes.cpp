// Changes that the player notes part by part, and then sends to the AI as one request.
#include "app/studio/editor/editor.h"

#include "engine/base/text.h"

#include <algorithm>

namespace editor {

namespace {

// Opens the keyboard with the target's present note, if it has one, so that it can be changed
// instead of typed anew. The search has to come before the target is moved into the state.
EditorAction type_note(EditorState& state, std::string target) {
    const auto note = std::ranges::find(state.notes, target, &ChangeNote::target);
    state.note_target = std::move(target);
    // Only one of the two places may wait for the typed text, as in type_text.
    state.keyboard_path.reset();
    return {.kind = EditorAction::Kind::TypeText, .text = note == state.notes.end() ? "" : note->text};
}

std::string noted_message(size_t count) {
    if (count == 1) return "Noted · note more parts, then Editor > Changes for AI";
    return text::format("Noted · {} changes waiting in Editor > Changes for AI", count);
}

std::string removed_message(size_t count) {
    return count == 0 ? "Note removed" : text::format("Note removed · {} waiting", count);
}

} // namespace

EditorAction activate_note_row(EditorState& state, const RowAction& action) {
    switch (action.kind) {
    case RowAction::Kind::AskAi:
        // Without a name there is no part to note, so the caller is told to ask for a change
        // directly.
        if (action.name.empty()) return {.kind = EditorAction::Kind::AskChange};
        return type_note(state, action.name);
    case RowAction::Kind::EditNote:
        if (action.number >= state.notes.size()) return {};
        return type_note(state, state.notes[action.number].target);
    case RowAction::Kind::SendNotes:
        return {.kind = EditorAction::Kind::SendChanges, .text = compose_change_request(state.notes)};
    default: return {};
    }
}

// Keeps at most one note for a target: a new text replaces the old one, and a blank text removes
// it or, if there was none, adds nothing.
void commit_note(EditorState& state, std::string_view target, std::string_view typed) {
    const std::string_view text = text::trim(typed);
    const auto note = std::ranges::find(state.notes, target, &ChangeNote::target);
    if (note == state.notes.end()) {
        if (!text.empty()) state.notes.push_back({std::string(target), std::string(text)});
    } else if (text.empty()) {
        state.notes.erase(note);
    } else {
        note->text = text;
    }
    state.editor_notice = text.empty() ? removed_message(state.notes.size()) : noted_message(state.notes.size());
    // A removed note shortens the list of rows, which could leave the cursor behind its end.
    if (state.section == EditorSection::Changes) studio::fit_cursor(state.cursor, rows(state).size());
}

std::string compose_change_request(std::span<const ChangeNote> notes) {
    if (notes.empty()) return {};
    // A single note is sent as one sentence; from two on they become a numbered list that starts
    // at 1.
    if (notes.size() == 1) return text::format("Only change {}: {}", notes[0].target, notes[0].text);
    std::string request = "Make all of these changes together, and change nothing else:";
    for (size_t i = 0; i < notes.size(); ++i) {
        text::append(request, "\n{}. {}: {}", i + 1, notes[i].target, notes[i].text);
    }
    return request;
}

} // namespace editor
