// The editor of the Studio: pages of rows, most of which change one value of the open cart. The rows are built anew
// from the cart's JSON whenever they are needed, so a row's place holds until the next edit.
//
// A button changes the editor's state and gives an EditorAction, which the Studio then carries out.
#pragma once

#include "app/net/reply.h"
#include "app/net/server.h"
#include "app/studio/editor/json_path.h"
#include "engine/render/canvas.h"
#include "engine/render/colour.h"
#include "engine/scene/remix.h"

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

struct CartRecord;
struct StudioExit;
struct StudioState;
struct Synth;

// --- Rows ---

enum class EditorSection : uint8_t {
    Top, Pieces, Piece, Map, Story, Sound, General, Versions,
    Changes, // noted for the AI
};

// How a value is changed. The default stands for a value that is missing or of another kind.
struct FieldKind {
    enum class Kind : uint8_t { Choice, Number, Colour, Text };
    Kind kind = Kind::Text;

    // Choice
    std::span<const std::string_view> options{};
    std::string_view default_option{};
    // Number
    float min = 0;
    float max = 0;
    float step = 0;
    float default_number = 0;
    // Colour
    RGB default_colour{};

    static constexpr FieldKind choice(std::span<const std::string_view> options, std::string_view fallback) {
        return {.kind = Kind::Choice, .options = options, .default_option = fallback};
    }
    static constexpr FieldKind number(float min, float max, float step, float fallback) {
        return {.kind = Kind::Number, .min = min, .max = max, .step = step, .default_number = fallback};
    }
    static constexpr FieldKind colour(RGB fallback) { return {.kind = Kind::Colour, .default_colour = fallback}; }
    static constexpr FieldKind text() { return {}; }
};

struct RowAction {
    enum class Kind : uint8_t {
        Field,       // path, field
        OpenSection, // section
        Play,
        AskAi,   // name: what the change is about; empty: the whole creation
        AddItem, // path: the array
        PickStage,
        PropsColour, // name: the kind of prop
        PropsSize,   // name
        OpenVersion, // number
        Info,
        EditNote, // number: its place in the notes
        SendNotes,
        ApplyLook,   // name
        ApplyCamera, // name
    };
    Kind kind = Kind::Info;
    FieldPath path{};
    FieldKind field{};
    EditorSection section = EditorSection::Top;
    std::string name{};
    uint32_t number = 0;
};

struct EditorRow {
    std::string label;
    RowAction action{};
};

// A change that the player noted for the AI; one for each target.
struct ChangeNote {
    std::string target;
    std::string text;
};

// --- State ---

using VersionsReply = Result<std::vector<CloudVersion>>;
using VersionReply = Result<std::string>; // the version's cart

struct EditorState {
    // The creation. Every save raises the revision.
    JsonValue cart;
    std::optional<std::string> id; // of its file
    uint32_t editor_revision = 0;
    // Kept by the cloud sync.
    bool unsynced = false;      // the server has not seen the last save
    bool history_saved = false; // the file as it was before the editor is in ".history"
    float last_edit = 0;        // when it was last saved, on the Studio's clock

    // Where the player is.
    EditorSection section = EditorSection::Top;
    uint32_t cursor = 0; // row
    uint32_t piece = 0;  // in remix::group_names
    uint32_t stage = 0;  // 0 is the cart's own map, others are an element of "levels" further down by one
    std::string editor_notice;

    // What the keyboard is typing: one of them, or none.
    std::optional<FieldPath> keyboard_path;
    std::optional<std::string> note_target;
    std::vector<ChangeNote> notes;

    // The versions on the server. The requests end with the editor: another creation must not get the answer.
    std::vector<CloudVersion> versions;
    std::string versions_notice; // shown while there are none
    ReplySlot<VersionsReply> versions_request;
    ReplySlot<VersionReply> version_request;

    // Pictures, with the revision that they show. The update makes them, for they take long.
    struct Pictures {
        std::vector<uint32_t> whole; // 144 x 112 pixels; empty when the cart can't be drawn
        std::optional<uint32_t> whole_revision;
        std::vector<std::vector<uint32_t>> pieces; // 72 x 56 each; empty: not made yet
        uint32_t pieces_revision = 0;
        std::vector<uint32_t> piece; // 120 x 94: the piece whose page is open
        uint32_t piece_number = 0;
        std::optional<uint32_t> piece_revision;
    } pictures;
};

struct EditorAction {
    enum class Kind : uint8_t {
        None,
        Changed, // save
        Play,
        Leave,
        TypeText,     // text: what the keyboard starts with
        AskChange,    // text: the part to change; may be empty
        SendChanges,  // text: the request
        MusicChanged, // text: its name
        ListVersions,
        OpenVersion, // version
    };
    Kind kind = Kind::None;
    std::string text{};
    uint32_t version = 0;
};

namespace studio {

// A cursor that points past a list goes to the last entry.
constexpr void fit_cursor(uint32_t& cursor, size_t count) {
    if (cursor >= count) cursor = count == 0 ? 0 : static_cast<uint32_t>(count - 1);
}

} // namespace studio

namespace editor {

// --- rows.cpp ---
std::vector<EditorRow> rows(const EditorState& state);
std::optional<RGB> row_swatch(const EditorState& state, const EditorRow& row);
std::string piece_label(const RemixPiece& piece);
uint32_t cart_engine(const EditorState& state); // in ENGINE_CHOICES
// The first prop of a kind, or null. Kinds are compared trimmed and without letter case.
const JsonValue& first_prop(const JsonValue& cart, std::string_view kind);
bool is_prop_of_kind(const JsonValue& prop, std::string_view kind);

// --- piece_rows.cpp: the page of one piece ---
std::vector<EditorRow> scene_piece_rows(const JsonValue& cart, const RemixPiece& piece);
std::vector<EditorRow> hero_rows();
std::vector<EditorRow> entity_rows(uint32_t position, std::string_view name);
std::vector<EditorRow> props_rows(std::string_view kind, uint32_t count);

// --- edits.cpp ---
EditorAction activate_row(EditorState& state); // A
// One step to the left (-1) or right (1). True when the cart changed; after_change then tells what follows.
bool step_value(EditorState& state, const EditorRow& row, int direction);
EditorAction after_change(const EditorState& state, const EditorRow& row);
// Left and right, not only A, change the row.
bool is_steppable(const EditorRow& row);
// The keyboard's text goes into the cart or the notes; true when the creation has to be saved.
bool commit_text(EditorState& state, std::string_view typed);
// Another version of the creation takes the open one's place.
void replace_cart(EditorState& state, JsonValue cart);

// --- look.cpp: the moods and camera styles of a looping scene ---
bool apply_look(EditorState& state, std::string_view look);
bool apply_camera(EditorState& state, std::string_view style);

// --- notes.cpp ---
EditorAction activate_note_row(EditorState& state, const RowAction& action);
void commit_note(EditorState& state, std::string_view target, std::string_view typed);
std::string compose_change_request(std::span<const ChangeNote> notes);

// --- pictures.cpp ---
// Makes at most one of the pictures that the section shows.
void refresh_pictures(EditorState& state);
std::vector<uint32_t> piece_preview(const JsonValue& cart, uint32_t engine, const RemixPiece& piece, int width,
                                    int height);
std::vector<uint32_t> downscale(const Canvas& frame, int width, int height);

} // namespace editor
