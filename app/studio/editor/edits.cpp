// What the buttons do to the open cart: a row's value goes one step on, or a text is typed for it.
#include "app/studio/editor/editor.h"

#include "engine/base/text.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

namespace editor {

namespace {

// The order here is the order of stepping: one step right of the last colour, {70, 62, 54}, leads
// back to the first.
constexpr std::array<RGB, 24> EDITOR_PALETTE = {{
    {232, 220, 170}, {214, 176, 92},  {226, 164, 70},  {244, 150, 76},  {198, 82, 66},   {181, 57, 43},
    {150, 78, 60},   {132, 84, 70},   {116, 84, 60},   {232, 186, 148}, {216, 168, 132}, {150, 112, 168},
    {96, 84, 132},   {64, 112, 136},  {39, 73, 109},   {86, 136, 128},  {70, 132, 142},  {140, 170, 164},
    {86, 140, 92},   {120, 150, 92},  {176, 160, 136}, {224, 218, 206}, {168, 164, 154}, {70, 62, 54},
}};

// The place `direction` steps away from another in a ring.
size_t step_round(size_t place, int direction, size_t count) {
    // The remainder of a negative number is negative in C++, so the size is added before the
    // second remainder. With 24 places, one step left of 0 gives -1, then 23. The count must not
    // be zero, since it divides.
    const auto size = static_cast<int64_t>(count);
    return static_cast<size_t>(((static_cast<int64_t>(place) + direction) % size + size) % size);
}

// Compares squared distances, which give the same order as true ones without a root. Of two
// equally near colours, the earlier one wins.
size_t nearest_in_palette(RGB colour) {
    const auto distance = [&](RGB other) {
        const int red = colour.r - other.r;
        const int green = colour.g - other.g;
        const int blue = colour.b - other.b;
        return red * red + green * green + blue * blue;
    };
    return static_cast<size_t>(std::ranges::min_element(EDITOR_PALETTE, {}, distance) - EDITOR_PALETTE.begin());
}

// A colour off the palette first goes to its neighbour on it, when stepping right.
JsonValue palette_step(RGB colour, int direction) {
    // For {40, 73, 109} the nearest is number 14, {39, 73, 109}. A step right lands on 14 itself,
    // while a step left goes on to 13, {64, 112, 136}.
    const size_t nearest = nearest_in_palette(colour);
    const bool snap = direction >= 1 && EDITOR_PALETTE[nearest] != colour;
    const RGB next = EDITOR_PALETTE[snap ? nearest : step_round(nearest, direction, EDITOR_PALETTE.size())];
    return JsonArray{next.r, next.g, next.b};
}

// --- Fields ---

JsonValue next_choice(const FieldKind& field, const JsonValue& value, int direction) {
    // A missing value, or one that isn't text, counts as the default option, so the first step
    // already moves away from what the default stands for.
    const std::string_view current = value.is_string() ? value.text() : field.default_option;
    const auto known = std::ranges::find(field.options, current);
    // An option that isn't in the list leads to the first one in either direction. The list must
    // hold at least one option.
    if (known == field.options.end()) return field.options.front();
    return field.options[step_round(static_cast<size_t>(known - field.options.begin()), direction,
                                    field.options.size())];
}

JsonValue next_number(const FieldKind& field, const JsonValue& value, int direction) {
    const std::optional<double> number = json::lenient_f64(value);
    const float current = number ? num::to_f32(*number) : field.default_number;
    // Rounds to whole steps counted from zero, not from the minimum, so an uneven value falls onto
    // the grid. With a step of 0.25, going right from 0.6 gives 0.85, which is 3.4 steps, so 3,
    // and the result is 0.75. The clamp comes afterwards, so a limit can be reached even when it
    // lies off the grid.
    const float steps = std::round((field.step * static_cast<float>(direction) + current) / field.step);
    const float next = num::clamp(steps * field.step, field.min, field.max);
    return std::isfinite(next) ? next : field.default_number; // "nan" is a number, too
}

// A scene takes no origin of one number, so the one that isn't edited gets its place as well.
void complete_origin(JsonValue& cart, const FieldPath& path) {
    static const FieldPath ORIGIN = parse_field_path("scene.camera.origin");
    constexpr std::array<int, 2> CENTRE = {FRAME_WIDTH / 2, FRAME_HEIGHT / 2};
    // Goes on only for a path that is the origin plus one more step, the position of one of its
    // numbers.
    if (path.size() != ORIGIN.size() + 1 || !std::equal(ORIGIN.begin(), ORIGIN.end(), path.begin())) return;
    // Starts at the count of numbers already there, so those are kept. With an empty origin both
    // get the centre, and step_field then writes its new number over one of them.
    for (size_t i = json_get_path(cart, ORIGIN).items().size(); i < CENTRE.size(); ++i) {
        FieldPath number = ORIGIN;
        number.emplace_back(static_cast<uint32_t>(i));
        edit_value(cart, number, CENTRE[i]);
    }
}

bool step_field(EditorState& state, const EditorRow& row, int direction) {
    const FieldPath& path = row.action.path;
    const FieldKind& field = row.action.field;
    // This refers into the cart. The new value is worked out in full before the cart is changed
    // below, because an edit can grow arrays and objects and leave the reference dangling.
    const JsonValue& value = json_get_path(state.cart, path);
    JsonValue next;
    switch (field.kind) {
    case FieldKind::Kind::Choice: next = next_choice(field, value, direction); break;
    case FieldKind::Kind::Number: next = next_number(field, value, direction); break;
    case FieldKind::Kind::Colour:
        // Starts from the colour that the row shows as its swatch, and from the field's default
        // when it shows none.
        next = palette_step(row_swatch(state, row).value_or(field.default_colour), direction);
        break;
    case FieldKind::Kind::Text: return false;
    }
    // Has to come before the edit. Writing position 1 into an empty origin would make it two items
    // long with nothing useful at 0, and the count of items would then say that none is missing.
    complete_origin(state.cart, path);
    edit_value(state.cart, path, std::move(next));
    return true;
}

// --- All props of a kind ---

template <class Edit>
void edit_props(JsonValue& cart, std::string_view kind, Edit edit) {
    // The count is taken once, so an edit may change a prop but must not add or remove one. Each
    // edit gets a path rather than a reference, which stays good while the cart changes.
    const size_t count = json::get(cart, "props").items().size();
    for (uint32_t i = 0; i < count; ++i) {
        const FieldPath path = {"props", i};
        if (is_prop_of_kind(json_get_path(cart, path), kind)) edit(path);
    }
}

void step_props_colour(EditorState& state, const EditorRow& row, int direction) {
    const std::optional<RGB> colour = row_swatch(state, row);
    if (!colour) return; // there are no such props
    // Worked out once from the row's swatch, so props of this kind that had different colours all
    // end up with the same one.
    const JsonValue next = palette_step(*colour, direction);
    edit_props(state.cart, row.action.name,
               [&](const FieldPath& prop) { edit_value(state.cart, field_path(prop, "color"), next); });
}

void step_props_size(JsonValue& cart, std::string_view kind, int direction) {
    // Going down divides by what going up multiplies by, so the two undo each other apart from
    // rounding: 2.5 becomes 2.75, then 2.5 again.
    const double factor = direction > 0 ? 1.1 : 1 / 1.1;
    edit_props(cart, kind, [&](const FieldPath& prop) {
        for (const std::string_view side : {"w", "d", "h"}) {
            const FieldPath path = field_path(prop, side);
            const std::optional<double> size = json::lenient_f64(json_get_path(cart, path));
            // Hundredths keep the digits from piling up over many steps: 2.53 goes up to 2.783 and
            // is written as 2.78. A missing or infinite side stays as it is.
            if (size && std::isfinite(*size)) edit_value(cart, path, std::round(factor * *size * 100) / 100);
        }
        const FieldPath width = field_path(prop, "w");
        // A prop without a width is scaled as if it were 1 wide, which makes the factor itself the
        // new width. Missing depths and heights stay missing.
        if (json_get_path(cart, width).is_null()) edit_value(cart, width, factor);
    });
}

// --- Activation ---

EditorAction type_text(EditorState& state, FieldPath path, std::string_view text) {
    // Remembers where commit_text shall put the typed text. The note target has to be cleared
    // along with it, because commit_text looks at that first and would take the text for a note.
    state.keyboard_path = std::move(path);
    state.note_target.reset();
    return {.kind = EditorAction::Kind::TypeText, .text = std::string(text)};
}

// Points one past the end, where nothing exists yet. The item is made only when commit_text writes
// to the path, and a blank text finds nothing to remove there.
FieldPath behind_last_item(const JsonValue& cart, FieldPath list) {
    const size_t count = json_get_path(cart, list).items().size();
    list.emplace_back(static_cast<uint32_t>(count));
    return list;
}

EditorAction open_section(EditorState& state, EditorSection section) {
    state.cursor = 0;
    state.section = section;
    return {.kind = section == EditorSection::Versions ? EditorAction::Kind::ListVersions : EditorAction::Kind::None};
}

EditorAction open_piece(EditorState& state) {
    // Has to be kept before open_section sets the cursor back to 0.
    state.piece = state.cursor;
    return open_section(state, EditorSection::Piece);
}

} // namespace

EditorAction activate_row(EditorState& state) {
    const std::vector<EditorRow> list = rows(state);
    if (state.cursor >= list.size()) return {};
    // In this section the cursor itself is the number of the piece, so the row's action isn't
    // looked at.
    if (state.section == EditorSection::Pieces) return open_piece(state);

    const EditorRow& row = list[state.cursor];
    const RowAction& action = row.action;
    switch (action.kind) {
    case RowAction::Kind::OpenSection: return open_section(state, action.section);
    case RowAction::Kind::Play: return {.kind = EditorAction::Kind::Play};
    case RowAction::Kind::OpenVersion: return {.kind = EditorAction::Kind::OpenVersion, .version = action.number};
    case RowAction::Kind::AddItem: return type_text(state, behind_last_item(state.cart, action.path), "");
    case RowAction::Kind::AskAi:
    case RowAction::Kind::EditNote:
    case RowAction::Kind::SendNotes: return activate_note_row(state, action);
    case RowAction::Kind::Field:
        // Fields other than text leave the switch here and are stepped below, so pressing such a
        // row does the same as one step right.
        if (action.field.kind != FieldKind::Kind::Text) break;
        return type_text(state, action.path, json_get_path(state.cart, action.path).text());
    default: break;
    }
    return step_value(state, row, 1) ? after_change(state, row) : EditorAction{};
}

// Returns false when there is no change of the cart to report; activate_row then gives back an
// empty action.
bool step_value(EditorState& state, const EditorRow& row, int direction) {
    switch (row.action.kind) {
    case RowAction::Kind::Field: return step_field(state, row, direction);
    case RowAction::Kind::PickStage: {
        // Stage 0 exists even without levels, so the ring is never empty. With two levels there
        // are three stages, and a step right from 2 leads to 0. The stage belongs to the editor's
        // state and not to the cart, hence the false.
        const size_t stages = 1 + json::get(state.cart, "levels").items().size();
        state.stage = static_cast<uint32_t>(step_round(state.stage, direction, stages));
        return false;
    }
    case RowAction::Kind::PropsColour: step_props_colour(state, row, direction); return true;
    case RowAction::Kind::PropsSize: step_props_size(state.cart, row.action.name, direction); return true;
    case RowAction::Kind::ApplyLook: return apply_look(state, row.action.name);
    case RowAction::Kind::ApplyCamera: return apply_camera(state, row.action.name);
    default: return false;
    }
}

EditorAction after_change(const EditorState& state, const EditorRow& row) {
    const bool music = row.action.kind == RowAction::Kind::Field && row.action.path == parse_field_path("music");
    if (!music) return {.kind = EditorAction::Kind::Changed};
    const JsonValue& name = json::get(state.cart, "music");
    return {.kind = EditorAction::Kind::MusicChanged, .text = std::string(name.is_string() ? name.text() : "pastoral")};
}

// Looks and camera styles are left out although step_value carries them out: activate_row gets to
// them through it, with a direction of 1.
bool is_steppable(const EditorRow& row) {
    switch (row.action.kind) {
    case RowAction::Kind::Field: return row.action.field.kind != FieldKind::Kind::Text;
    case RowAction::Kind::PickStage:
    case RowAction::Kind::PropsColour:
    case RowAction::Kind::PropsSize: return true;
    default: return false;
    }
}

bool commit_text(EditorState& state, std::string_view typed) {
    // Taking the target out of the state means that it is used for one text only. Notes aren't
    // part of the cart, so the cart counts as unchanged.
    if (const auto target = std::exchange(state.note_target, std::nullopt)) {
        commit_note(state, *target, typed);
        return false;
    }
    const std::optional<FieldPath> path = std::exchange(state.keyboard_path, std::nullopt);
    if (!path) return false;
    const std::string_view text = text::trim(typed);
    // A path that ends in a position names an item of a list. A blank text removes such an item,
    // while any other field is set to the empty text.
    const bool in_list = !path->empty() && std::holds_alternative<uint32_t>(path->back());
    if (text.empty() && in_list) {
        remove_value(state.cart, *path);
    } else {
        edit_value(state.cart, *path, text);
    }
    return true;
}

void replace_cart(EditorState& state, JsonValue cart) {
    state.cart = std::move(cart);
    // The pictures are kept per revision, so without this the ones of the former cart would stay.
    ++state.editor_revision;
    state.section = EditorSection::Top;
    state.cursor = 0;
    state.stage = 0; // the version may have fewer
}

} // namespace editor
