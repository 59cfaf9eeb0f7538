// What the Studio does about a button in the editor.
#include "app/studio/actions.h"
#include "app/studio/editor/editor.h"
#include "app/studio/keyboard.h"
#include "app/studio/tones.h"
#include "app/studio/versions.h"

#include "engine/base/table.h"
#include "engine/base/text.h"
#include "engine/cart/read/load.h"
#include "engine/record/fields.h"

#include <array>
#include <limits>

namespace studio {

namespace {

// Uploads what the server has not seen now, not after the usual wait.
void sync_open_creation_now(StudioState& studio) {
    if (!studio.editor) return;
    studio.editor->last_edit = std::numeric_limits<float>::lowest();
    sync_cloud_saves(studio);
}

StudioExit exit_with_game(const StudioState& studio, StudioExit::Kind kind) {
    std::optional<CartRecord> record = editor_cart_record(studio);
    if (!record) return {};
    return {.kind = kind, .cart = std::make_unique<CartRecord>(std::move(*record)), .id = {}};
}

StudioExit do_nothing(StudioState&, EditorAction&, Synth&) { return {}; }

StudioExit save(StudioState& studio, EditorAction&, Synth& synth) {
    menu_sounds::play(synth, menu_sounds::MOVE_UP);
    save_open_creation(studio);
    return {};
}

StudioExit play(StudioState& studio, EditorAction&, Synth& synth) {
    sync_open_creation_now(studio);
    StudioExit exit = exit_with_game(studio, StudioExit::Kind::TestPlay);
    if (exit.cart) menu_sounds::play(synth, menu_sounds::CONFIRM);
    return exit;
}

StudioExit leave(StudioState& studio, EditorAction&, Synth&) {
    sync_open_creation_now(studio);
    StudioExit exit = exit_with_game(studio, StudioExit::Kind::AddCart);
    studio.editor.reset();
    studio.screen = StudioScreen::Creations;
    scan_creations(studio);
    return exit;
}

StudioExit type_text(StudioState& studio, EditorAction& action, Synth&) {
    studio.keyboard.edit_text = std::move(action.text);
    open_keyboard(studio, TextField::EditorText);
    if (studio.creation_enabled()) studio.notice.clear();
    return {};
}

// The keyboard then shows the request, which the player may still change.
StudioExit ask_for_change(StudioState& studio, EditorAction& action, Synth& synth) {
    if (!ensure_can_create(studio, synth) || !studio.editor) return {};
    const JsonValue& title = json::get(studio.editor->cart, "title");
    CreationEntry entry = {.title = std::string(title.is_string() ? title.text() : "Untitled"),
                           .detail = {},
                           .json = json::write(studio.editor->cart),
                           .id = studio.editor->id};
    sync_open_creation_now(studio);
    begin_change_request(studio, std::move(entry), false);

    const bool whole_request = action.kind == EditorAction::Kind::SendChanges;
    if (!whole_request && action.text.empty()) return {};
    studio.idea.text = whole_request ? std::move(action.text) : text::format("Only change {}: ", action.text);
    open_keyboard(studio, TextField::Idea);
    return {};
}

StudioExit change_music(StudioState& studio, EditorAction& action, Synth& synth) {
    const MusicMood mood = cart::music_preset(action.text);
    synth.music.hub_music = false;
    if (mood != synth.music.mood) synth::switch_mood(synth.music, mood);
    save_open_creation(studio);
    return {};
}

StudioExit list_versions(StudioState& studio, EditorAction&, Synth&) {
    server::fetch_versions(studio);
    return {};
}

StudioExit open_version(StudioState& studio, EditorAction& action, Synth&) {
    if (!studio.editor || studio.editor->version_request.pending()) return {};
    EditorState& editor = *studio.editor;
    const JsonValue& cloud_id = json::get(editor.cart, "cloud_id");
    if (!cloud_id.is_string()) return {};
    editor.editor_notice = text::format("Opening version {}..", action.version);
    editor.version_request.start(server::fetch_version(studio.identity, cloud_id.text(), action.version));
    return {};
}

using Runner = StudioExit (*)(StudioState&, EditorAction&, Synth&);
constexpr auto RUNNERS = table_by_kind<EditorAction::Kind::OpenVersion, Runner>({
    {EditorAction::Kind::None, do_nothing},
    {EditorAction::Kind::Changed, save},
    {EditorAction::Kind::Play, play},
    {EditorAction::Kind::Leave, leave},
    {EditorAction::Kind::TypeText, type_text},
    {EditorAction::Kind::AskChange, ask_for_change},
    {EditorAction::Kind::SendChanges, ask_for_change},
    {EditorAction::Kind::MusicChanged, change_music},
    {EditorAction::Kind::ListVersions, list_versions},
    {EditorAction::Kind::OpenVersion, open_version},
});

} // namespace

StudioExit run_editor_action(StudioState& studio, EditorAction action, Synth& synth) {
    return RUNNERS[static_cast<size_t>(action.kind)](studio, action, synth);
}

std::optional<CartRecord> editor_cart_record(const StudioState& studio) {
    if (!studio.editor) return std::nullopt;
    Result<CartRecord> record = cart::load_cart(json::write(studio.editor->cart));
    if (!record) return std::nullopt;
    if (studio.editor->id) record->id = *studio.editor->id;
    return std::move(*record);
}

} // namespace studio
