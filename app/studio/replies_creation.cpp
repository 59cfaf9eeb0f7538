#include "app/studio/account.h"
#include "app/studio/editor/editor.h"
#include "app/studio/store.h"
#include "app/studio/tones.h"
#include "app/studio/update.h"
#include "engine/cart/read/load.h"
#include "engine/theme/pack/theme_cart.h"
#include "engine/ui/text_fit.h"

#include <algorithm>

namespace studio {

// --- Cloud versions ---

namespace {

void list_versions(EditorState& editor, VersionsReply reply) {
    if (!reply) {
        editor.versions_notice = text::format("Couldn't load versions: {}", text::ellipsize(reply.error(), 30));
        return;
    }
    editor.versions = std::move(*reply);
    editor.versions_notice = editor.versions.empty() ? "No cloud versions yet" : "";
}

// The version goes on as the newest one of the same draft.
void keep_cloud_id(JsonValue& version, const JsonValue& current) {
    const JsonValue& cloud_id = json::get(current, "cloud_id");
    JsonObject& members = version.make_object();
    std::erase_if(members, [](const JsonEntry& entry) { return entry.key == "cloud_id" || entry.key == "unsynced"; });
    if (!cloud_id.is_null()) members.push_back({"cloud_id", cloud_id});
}

void restore_version(StudioState& studio, const VersionReply& reply) {
    EditorState& editor = *studio.editor;
    Result<JsonValue> version = reply ? json::parse(*reply) : std::unexpected(reply.error());
    if (!version) {
        editor.editor_notice = text::format("Couldn't restore: {}", text::ellipsize(version.error(), 36));
        return;
    }
    if (!version->is_object() || !cart::load_cart(*reply)) { // what doesn't load could not be saved either
        editor.editor_notice = "That version is broken";
        return;
    }
    keep_cloud_id(*version, editor.cart);
    editor::replace_cart(editor, std::move(*version));
    editor.editor_notice.clear();
    editor.history_saved = false; // what the player changed since the editor opened goes there too
    save_open_creation(studio);   // a failure leaves a notice
    if (editor.editor_notice.empty()) editor.editor_notice = "Restored · saved as the newest version";
}

} // namespace

void poll_versions(StudioState& studio) {
    if (!studio.editor) return;
    EditorState& editor = *studio.editor;
    if (std::optional<VersionsReply> reply = editor.versions_request.poll()) list_versions(editor, std::move(*reply));
    if (const std::optional<VersionReply> reply = editor.version_request.poll()) restore_version(studio, *reply);
}

// --- Creations and themes ---

namespace {

void show_failure(StudioState& studio, std::string notice) {
    studio.notice = std::move(notice);
    studio.screen = StudioScreen::Failed;
}

void finish_creation(StudioState& studio, CreationReply reply, Synth& synth) {
    if (reply) return apply_job_result(studio, std::move(*reply), synth);
    show_failure(studio, std::move(reply).error());
    server::refresh_account(studio);
    menu_sounds::play(synth, CREATION_ERROR_TONE);
}

void finish_theme(StudioState& studio, Result<PaintedTheme> theme, Synth& synth) {
    if (!theme) return show_failure(studio, std::move(theme).error());
    studio.work.saved_title = std::move(theme->title);
    studio.notice = "Saved to Themes in this app. Press A to see it.";
    studio.screen = StudioScreen::Done;
    studio.work.pending_exit = StudioExit{
        .kind = StudioExit::Kind::OpenSaved, .cart = {}, .id = std::move(theme->pack_folder), .open = true};
    play_ready_chime(synth);
}

// Looks into a slot. A worker that ended without an answer leads to the Failed screen.
template <class Reply>
void poll_result(StudioState& studio, ReplySlot<Reply>& slot, void (*finish)(StudioState&, Reply, Synth&),
                 std::string_view stopped, Synth& synth) {
    if (!slot.pending()) return;
    if (std::optional<Reply> reply = slot.poll()) {
        finish(studio, std::move(*reply), synth);
    } else if (!slot.pending()) {
        show_failure(studio, std::string(stopped));
    }
}

} // namespace

void poll_creation(StudioState& studio, Synth& synth) {
    if (const std::optional<PlanCheckReply> notice = studio.big_idea.check_request.poll()) {
        studio.notice = text::ellipsize(*notice, 60);
    }
    poll_result(studio, studio.work.request, finish_creation, "generation stopped", synth);
    poll_result(studio, studio.work.theme_request, finish_theme, "theme export stopped", synth);
}

} // namespace studio
