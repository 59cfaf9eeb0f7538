// Rows as tables: what the pages of the editor are made of.
#pragma once

#include "app/studio/editor/editor.h"

// A row that edits one value of the cart.
struct FieldEntry {
    std::string_view label;
    std::string_view path;
    FieldKind kind;
};

namespace editor {

// Stands for a colour that a prop or a scene doesn't give.
inline constexpr RGB PLAIN_COLOUR = {176, 160, 136};

// --- rows.cpp ---

// The paths go on from `base`.
void add_fields(std::vector<EditorRow>& rows, const FieldPath& base, std::span<const FieldEntry> fields);
EditorRow field_row(std::string label, FieldPath path, const FieldKind& kind);
EditorRow info_row(std::string label);
// editor::rows gives it its label, which depends on the notes.
EditorRow ask_ai_row(std::string target);
// How a name from the cart is shown: with blanks for underscores.
std::string spaced(std::string_view name);

} // namespace editor
