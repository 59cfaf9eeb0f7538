// The editor's screen: a list of rows with their values, or the creation's pieces as a grid of pictures.
#include "app/studio/actions.h"
#include "app/studio/editor/editor.h"
#include "app/studio/screen_frame.h"
#include "app/studio/screens.h"
#include "engine/base/number.h"
#include "engine/base/table.h"
#include "engine/base/text.h"
#include "engine/ui/buttons.h"
#include "engine/ui/draw.h"
#include "engine/ui/font.h"
#include "engine/ui/text_fit.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

namespace editor {

namespace {

using Kind = RowAction::Kind;

// --- Layout ---

constexpr int LIST_X = 22;
constexpr int LIST_Y = 36;
constexpr int ROW_HEIGHT = 18;
constexpr int VISIBLE_ROWS = 10;

// Two sections leave room for a picture on their right.
int row_width(EditorSection section) {
    switch (section) {
    case EditorSection::Top: return 162;
    case EditorSection::Piece: return 186;
    default: return 316;
    }
}

int first_row(const EditorState& state, size_t count) {
    const int last_start = std::max(static_cast<int>(count) - VISIBLE_ROWS, 0);
    return std::min(last_start, std::max(static_cast<int>(state.cursor) - (VISIBLE_ROWS - 1), 0));
}

constexpr int GRID_X = 24;
constexpr int GRID_Y = 40;
constexpr int CELL_WIDTH = 80;
constexpr int CELL_HEIGHT = 70;
constexpr int GRID_COLUMNS = 4;
constexpr int GRID_LINES = 3;

int first_cell(const EditorState& state) {
    const int line = static_cast<int>(state.cursor) / GRID_COLUMNS;
    return GRID_COLUMNS * std::max(line - (GRID_LINES - 1), 0);
}

// --- Values ---

std::string number_text(const JsonValue& value, const FieldKind& field) {
    const std::optional<double> found = json::lenient_f64(value);
    float number = found ? num::to_f32(*found) : field.default_number;
    if (std::isnan(number)) number = field.default_number;
    number = num::clamp(number, field.min, field.max);
    if (field.step >= 1) return text::format("{}", num::to_i64(std::round(number)));
    std::string digits = text::number(double{number}, 2);
    digits.erase(digits.find_last_not_of('0') + 1);
    if (digits.ends_with('.')) digits.pop_back();
    return digits;
}

std::string field_value(const JsonValue& value, const FieldKind& field) {
    switch (field.kind) {
    case FieldKind::Kind::Choice: return std::string(value.is_string() ? value.text() : field.default_option);
    case FieldKind::Kind::Number: return number_text(value, field);
    case FieldKind::Kind::Text: return std::string(value.text());
    case FieldKind::Kind::Colour: break; // shown as a swatch
    }
    return {};
}

std::string section_value(const EditorState& state, EditorSection section) {
    if (section == EditorSection::Pieces) return text::format("{}", remix::group_names(state.cart).size());
    if (section == EditorSection::Changes) return text::format("{}", state.notes.size());
    return {};
}

std::string age_text(uint64_t seconds) {
    if (seconds < 60) return "just now";
    if (seconds < 3600) return text::format("{}m ago", seconds / 60);
    if (seconds < 86400) return text::format("{}h ago", seconds / 3600);
    return text::format("{}d ago", seconds / 86400);
}

std::string value_text(const EditorState& state, const RowAction& action) {
    switch (action.kind) {
    case Kind::Field: return field_value(json_get_path(state.cart, action.path), action.field);
    case Kind::OpenSection: return section_value(state, action.section);
    case Kind::PickStage: return state.stage == 0 ? "Main map" : text::format("Stage {}", state.stage + 1);
    case Kind::PropsSize:
        return text::number(json::lenient_f64(json::get(first_prop(state.cart, action.name), "w")).value_or(1), 1);
    case Kind::OpenVersion: {
        const auto version = std::ranges::find(state.versions, action.number, &CloudVersion::n);
        return version == state.versions.end() ? "" : age_text(version->age_s);
    }
    default: return {};
    }
}

// --- List ---

void draw_swatch(Canvas& canvas, int x, int y, RGB colour, bool selected) {
    ui::fill_rect_plain(canvas, x, y, 26, 9, colour::pixel(colour));
    ui::draw_rect_outline(canvas, x - 1, y - 1, 28, 11, selected ? ui::WHITE : ui::INK);
}

void draw_value(Canvas& canvas, int right, int y, int width, const EditorRow& row, std::string_view value,
                bool selected) {
    const int label_width = std::min(font::text_width(row.label), 150);
    const int room = std::max((width - 36 - label_width) / 6, 4); // characters
    ui::draw_right_text(canvas, right, y, text::ellipsize_within(value, static_cast<size_t>(room)),
                        selected ? ui::LIGHT_GREY : ui::BLUE);
}

void draw_row(const EditorState& state, Canvas& canvas, int y, const EditorRow& row, bool selected) {
    const int width = row_width(state.section);
    ui::draw_row_button(canvas, LIST_X, y, width, 14, selected);
    const uint32_t ink = row.action.kind == Kind::Info ? ui::GREY : ui::INK;
    font::draw_text(canvas, 28, y + 3, (selected ? "▸ " : "  ") + text::ellipsize_within(row.label, 30),
                    selected ? ui::WHITE : ink);

    const bool has_arrow = selected && is_steppable(row);
    if (has_arrow) font::draw_text(canvas, width + 10, y + 3, "▸", ui::WHITE);
    if (const std::optional<RGB> colour = row_swatch(state, row)) {
        draw_swatch(canvas, width - (selected ? 22 : 14), y + 2, *colour, selected);
    } else {
        draw_value(canvas, width + (has_arrow ? 8 : 16), y + 3, width, row, value_text(state, row.action), selected);
    }
}

void draw_list(const EditorState& state, Canvas& canvas) {
    const std::vector<EditorRow> list = rows(state);
    const int count = static_cast<int>(list.size());
    const int first = first_row(state, list.size());
    for (int i = first; i < std::min(count, first + VISIBLE_ROWS); ++i) {
        const auto place = static_cast<size_t>(i);
        draw_row(state, canvas, LIST_Y + ROW_HEIGHT * (i - first), list[place], place == state.cursor);
    }
    if (count <= VISIBLE_ROWS) return;
    ui::draw_right_text(canvas, LIST_X + row_width(state.section) + 1, 218,
                        text::format("{}/{}", state.cursor + 1, count), ui::GREY);
}

// --- Grid ---

void draw_cell(const EditorState& state, Canvas& canvas, int x, int y, size_t place, std::string_view label) {
    const auto& pictures = state.pictures.pieces;
    const bool selected = place == state.cursor;
    if (place < pictures.size() && !pictures[place].empty()) {
        studio::draw_picture(canvas, x, y, 72, pictures[place]);
    } else {
        ui::fill_rect(canvas, x, y, 72, 56, ui::LIGHT_GREY);
    }
    ui::draw_rect_outline(canvas, x - 1, y - 1, 74, 58, selected ? ui::INK : ui::LIGHT_GREY);
    if (selected) ui::draw_rect_outline(canvas, x - 2, y - 2, 76, 60, ui::INK);
    ui::draw_centred_text(canvas, x, 72, y + 58, text::ellipsize_within(label, 12), selected ? ui::INK : ui::GREY);
}

void draw_grid(const EditorState& state, Canvas& canvas) {
    const std::vector<EditorRow> pieces = rows(state);
    const int first = first_cell(state);
    for (int i = 0; i < GRID_COLUMNS * GRID_LINES; ++i) {
        const auto place = static_cast<size_t>(first + i);
        if (place >= pieces.size()) return;
        draw_cell(state, canvas, GRID_X + CELL_WIDTH * (i % GRID_COLUMNS), GRID_Y + CELL_HEIGHT * (i / GRID_COLUMNS),
                  place, pieces[place].label);
    }
}

// --- Beside and below them ---

void draw_whole_picture(const EditorState::Pictures& pictures, Canvas& canvas) {
    if (pictures.whole.empty()) return;
    studio::draw_picture(canvas, 194, 38, 144, pictures.whole);
    ui::draw_rect_outline(canvas, 193, 37, 146, 114, ui::INK);
    font::draw_text(canvas, 194, 154, "Saved on every change", ui::GREY);
}

void draw_piece_picture(const EditorState& state, Canvas& canvas) {
    if (state.pictures.piece_number == state.piece) {
        studio::draw_picture(canvas, 218, 38, 120, state.pictures.piece);
    }
    ui::draw_rect_outline(canvas, 217, 37, 122, 96, ui::INK);
}

std::string_view save_status(const StudioState& studio) {
    if (studio.drafts.upload && studio.drafts.upload->id == studio.editor->id) return "Saving to the cloud..";
    if (!studio.identity.linked()) return "Saved on this device · sign in to keep cloud versions";
    return studio.editor->unsynced ? "Saved · cloud copy in a moment" : "Saved to the cloud";
}

void draw_section_hints(EditorSection section, Canvas& canvas) {
    switch (section) {
    case EditorSection::Top: return studio::draw_hints(canvas, {{{U'A', "Open"}, {U'B', "Your Games"}}});
    case EditorSection::Pieces: return studio::draw_hints(canvas, {{{U'A', "Edit"}, {U'B', "Back"}}});
    case EditorSection::Versions: return studio::draw_hints(canvas, {{{U'A', "Restore"}, {U'B', "Back"}}});
    case EditorSection::Changes: return studio::draw_hints(canvas, {{{U'A', "Edit / Send"}, {U'B', "Back"}}});
    default:
        return studio::draw_hints(canvas, {{{U'A', "Edit"}, {HintItem::SIDEWAYS, "Change"}, {U'B', "Back"}}});
    }
}

// --- Title ---

// A piece has a name of its own.
constexpr auto SECTION_TITLES = table_by_kind<EditorSection::Changes, std::string_view>({
    {EditorSection::Top, ""}, {EditorSection::Pieces, "ASSETS"}, {EditorSection::Piece, ""},
    {EditorSection::Map, "MAPS"}, {EditorSection::Story, "STORY"}, {EditorSection::Sound, "SOUND"},
    {EditorSection::General, "GENERAL"}, {EditorSection::Versions, "VERSIONS"},
    {EditorSection::Changes, "CHANGES FOR AI"},
});

std::string piece_title(const EditorState& state) {
    const std::vector<RemixPiece> pieces = remix::group_names(state.cart);
    if (state.piece >= pieces.size()) return {};
    return text::ellipsize_within(text::upper(piece_label(pieces[state.piece])), 14);
}

} // namespace

std::string screen_title(const StudioState& studio) {
    if (!studio.editor) return {};
    const EditorState& state = *studio.editor;
    const JsonValue& name = json::get(state.cart, "title");
    const std::string title = text::ellipsize_within(text::upper(name.is_string() ? name.text() : "Untitled"), 18);
    if (state.section == EditorSection::Top) return text::format("EDITOR · {}", title);
    if (state.section == EditorSection::Piece) return text::format("{} · {}", title, piece_title(state));
    return text::format("{} · {}", title, SECTION_TITLES[static_cast<size_t>(state.section)]);
}

void draw_editor(const StudioState& studio, Canvas& canvas) {
    if (!studio.editor) return;
    const EditorState& state = *studio.editor;
    if (state.section == EditorSection::Pieces) {
        draw_grid(state, canvas);
    } else {
        draw_list(state, canvas);
    }
    if (state.section == EditorSection::Top) draw_whole_picture(state.pictures, canvas);
    if (state.section == EditorSection::Piece) draw_piece_picture(state, canvas);

    const std::string_view status = state.editor_notice.empty() ? save_status(studio) : state.editor_notice;
    font::draw_text(canvas, 24, 244, text::ellipsize_within(status, 54), ui::BLUE);
    draw_section_hints(state.section, canvas);
}

// --- Ways through the sections ---

EditorAction back(EditorState& state) {
    switch (state.section) {
    case EditorSection::Top: return {.kind = EditorAction::Kind::Leave};
    case EditorSection::Piece:
        state.section = EditorSection::Pieces;
        state.cursor = state.piece;
        studio::fit_cursor(state.cursor, rows(state).size());
        return {};
    default: break;
    }
    // To the row that opened the section; the one of the noted changes may be gone.
    const EditorSection left = std::exchange(state.section, EditorSection::Top);
    const std::vector<EditorRow> list = rows(state);
    const auto opener = std::ranges::find_if(list, [&](const EditorRow& row) {
        return row.action.kind == Kind::OpenSection && row.action.section == left;
    });
    state.cursor = static_cast<uint32_t>(opener - list.begin());
    studio::fit_cursor(state.cursor, list.size());
    return {};
}

std::optional<uint32_t> hit_test(const EditorState& state, int x, int y) {
    const int count = static_cast<int>(rows(state).size());
    int place = 0;
    if (state.section == EditorSection::Pieces) {
        if (x < GRID_X || x >= GRID_X + CELL_WIDTH * GRID_COLUMNS || y < GRID_Y) return std::nullopt;
        const int line = (y - GRID_Y) / CELL_HEIGHT;
        if (line >= GRID_LINES) return std::nullopt;
        place = first_cell(state) + GRID_COLUMNS * line + (x - GRID_X) / CELL_WIDTH;
    } else {
        constexpr int TOP = LIST_Y + 2;
        if (x < LIST_X || x >= LIST_X + row_width(state.section) || y < TOP) return std::nullopt;
        const int line = (y - TOP) / ROW_HEIGHT;
        if (line >= VISIBLE_ROWS) return std::nullopt;
        place = first_row(state, static_cast<size_t>(count)) + line;
    }
    if (place >= count) return std::nullopt;
    return static_cast<uint32_t>(place);
}

EditorAction tap(EditorState& state, uint32_t row) {
    const bool again = std::exchange(state.cursor, row) == row;
    if (!again && state.section != EditorSection::Pieces) {
        const std::vector<EditorRow> list = rows(state);
        if (row < list.size() && is_steppable(list[row])) return {}; // the next tap changes it
    }
    return activate_row(state);
}

} // namespace editor
