// The Online Library's list, and the way from a creation into the editor.
#include "app/menus/library.h"
#include "app/studio/actions.h"
#include "app/studio/editor/editor.h"

#include <algorithm>

namespace studio {

namespace {

// What a page of the Online Library has room for.
struct PageShape {
    uint32_t columns;
    uint32_t rows;
};

constexpr PageShape page_shape(LibraryView view) {
    switch (view) {
    case LibraryView::Enlarged: return {1, 1};
    case LibraryView::Grid: return {3, 2};
    default: return {1, 5};
    }
}

} // namespace

void follow_library_selection(OnlineLibrary& library) {
    const auto [columns, rows] = page_shape(library.view);
    const auto count = static_cast<uint32_t>(library.entries.size());
    const uint32_t all_rows = (count + columns - 1) / columns;
    const uint32_t last_top = all_rows - std::min(all_rows, rows);
    const uint32_t row = library.cursor / columns;

    uint32_t top = std::min(library.scroll / columns, last_top);
    if (row < top) top = row;
    if (row >= top + rows) top = row - rows + 1;
    library.scroll = std::min(top, last_top) * columns;
}

std::span<const CartSummary> shown_library_entries(const OnlineLibrary& library) {
    const std::span<const CartSummary> entries = library.entries;
    if (entries.empty()) return {};
    const auto [columns, rows] = page_shape(library.view);
    const bool enlarged = library.view == LibraryView::Enlarged, list = library.view == LibraryView::List;
    const size_t wanted = enlarged ? library.cursor : library.scroll / columns * columns;
    const size_t last = entries.size() - (list ? std::min<size_t>(entries.size(), rows) : 1);
    const size_t first = std::min(wanted, last);
    return entries.subspan(first, std::min<size_t>(entries.size() - first, columns * rows));
}

CartSummary* find_library_entry(OnlineLibrary& library, std::string_view id) {
    const auto found = std::ranges::find(library.entries, id, &CartSummary::id);
    return found == library.entries.end() ? nullptr : &*found;
}

void open_creation_in_editor(StudioState& studio, const CreationEntry& entry) {
    if (!studio.creation_enabled()) return;
    Result<JsonValue> cart = json::parse(entry.json);
    if (!cart) { // a save would replace the file by an empty game
        studio.notice = "That game doesn't load: " + cart.error();
        return;
    }
    studio.editor = std::make_unique<EditorState>();
    studio.editor->cart = std::move(*cart);
    studio.editor->id = entry.id;
    studio.editor->unsynced = json::is_true(json::get(studio.editor->cart, "unsynced"));
    studio.screen = StudioScreen::Editor;
}

} // namespace studio
