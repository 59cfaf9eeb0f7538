#include "app/studio/drafts.h"

#include "app/studio/editor/editor.h"
#include "app/studio/json_text.h"
#include "app/studio/state.h"
#include "app/studio/versions.h"
#include "engine/cart/cart_store.h"
#include "engine/cart/read/load.h"
#include "engine/record/fields.h"
#include "engine/ui/text_fit.h"

#include <algorithm>
#include <limits>
#include <unordered_map>

namespace {

constexpr std::string_view CLOUD_ID = "cloud_id";
constexpr std::string_view UNSYNCED = "unsynced";

std::optional<std::string> cloud_id_of(const JsonValue& cart) {
    for (const JsonEntry& entry : cart.entries()) {
        if (entry.key == CLOUD_ID && entry.value.is_string()) return std::string(entry.value.text());
    }
    return std::nullopt;
}

} // namespace

std::optional<std::string> json_text::cloud_id(std::string_view json) {
    const Result<JsonValue> cart = json::parse(json);
    return cart ? cloud_id_of(*cart) : std::nullopt;
}

std::string json_text::without_cloud_keys(std::string_view json) {
    return remove_key(remove_key(json, CLOUD_ID), UNSYNCED);
}

namespace server {

// --- Calls ---

namespace {

// The draft's cart with its "cloud_id"; nothing when it has no cart.
std::optional<std::string> draft_item_text(const JsonValue& draft) {
    JsonValue cart = json::get(draft, "cart");
    if (!cart.is_object()) return std::nullopt;
    JsonObject& entries = cart.make_object();
    std::erase_if(entries, [](const JsonEntry& entry) { return entry.key == CLOUD_ID; });
    entries.push_back({std::string(CLOUD_ID), json::get(json::get(draft, "item"), "id").text()});
    return json::write(cart);
}

DraftsReply parse_drafts(const Result<HttpResponse>& response) {
    if (!response || response->status != 200) return {};
    const Result<JsonValue> reply = json::parse(response->body);
    if (!reply) return {};
    DraftsReply drafts;
    for (const JsonValue& draft : json::get(*reply, "drafts").items()) {
        if (std::optional<std::string> text = draft_item_text(draft)) drafts.push_back(std::move(*text));
    }
    return drafts;
}

} // namespace

Receiver<DraftsReply> fetch_drafts(const ShareIdentity& identity) {
    auto [sender, receiver] = make_channel<DraftsReply>();
    run_in_background(
        account_request(identity, {.path = "/v1/drafts"}),
        [sender = std::move(sender)](const Result<HttpResponse>& response) { sender.send(parse_drafts(response)); });
    return std::move(receiver);
}

Receiver<DraftReply> save_draft(const ShareIdentity& identity, std::string_view json) {
    Result<JsonValue> cart = json::parse(json);
    if (!cart || !cart->is_object()) return ready_reply<DraftReply>(fail("That game file is broken"));
    const std::optional<std::string> cloud_id = cloud_id_of(*cart);
    std::erase_if(cart->make_object(),
                  [](const JsonEntry& entry) { return entry.key == "thumb_png_b64" || entry.key == UNSYNCED; });
    ServerCall call{.method = "POST", .path = "/v1/drafts", .body = json::write(*cart)};
    if (cloud_id) {
        call.method = "PUT";
        call.path += "/" + url::encode_part(*cloud_id);
    }
    return ask<DraftReply>(identity, std::move(call), [cloud_id](const CallResult& reply) -> DraftReply {
        if (!reply) return std::unexpected(reply.error());
        return cloud_id ? *cloud_id : std::string(json::get(*reply, "id").text());
    });
}

} // namespace server

namespace studio {

namespace fs = std::filesystem;

bool syncs_creations(const StudioState& studio) {
    return studio.creation_enabled() && studio.identity.has_server() && studio.identity.linked();
}

// --- Files ---

namespace {

fs::path creation_file(const fs::path& carts_dir, std::string_view id) {
    return carts_dir / text::format("{}.json", id);
}

bool has_unsynced_changes(std::string_view json) {
    const Result<JsonValue> cart = json::parse(json);
    return cart && json::is_true(json::get(*cart, UNSYNCED));
}

// The server has none of it, or an older text. A downloaded game stays its author's.
bool needs_upload(std::string_view json) {
    return !json_text::has_share_id(json) && (!json_text::cloud_id(json) || has_unsynced_changes(json));
}

// Only the file of an open creation says "unsynced", not what the editor holds.
bool is_same_creation(std::string_view a, std::string_view b) {
    return json_text::remove_key(a, UNSYNCED) == json_text::remove_key(b, UNSYNCED);
}

// The editor, when this creation is open in it.
EditorState* find_editor(const StudioState& studio, std::string_view id) {
    return studio.editor && studio.editor->id == id ? studio.editor.get() : nullptr;
}

bool write_open_creation(const StudioState& studio, EditorState& editor, std::string_view json, bool history) {
    const Result<> written = write_creation_file(studio.carts_dir, *editor.id, json, history);
    if (!written) editor.editor_notice = text::format("Not saved: {}", text::ellipsize(written.error(), 40));
    return written.has_value();
}

} // namespace

Result<> write_creation_file(const fs::path& carts_dir, std::string_view id, std::string_view json, bool history) {
    if (!history) return file::write_atomic(creation_file(carts_dir, id), json);
    (void)TRY(cart_store::save_file(carts_dir, id, json));
    return {};
}

void save_open_creation(StudioState& studio) {
    if (!studio.editor || !studio.editor->id) return;
    EditorState& editor = *studio.editor;
    const std::string json = json::write(editor.cart);
    if (const Result<CartRecord> cart = cart::load_cart(json); !cart) {
        editor.editor_notice = text::format("Not saved: {}", text::ellipsize(cart.error(), 40));
        return;
    }
    ++editor.editor_revision;
    editor.unsynced = true;
    editor.last_edit = studio.clock;
    editor.editor_notice.clear();
    const bool written =
        write_open_creation(studio, editor, json_text::set_key(json, UNSYNCED, true), !editor.history_saved);
    if (written) editor.history_saved = true;
}

// --- Drafts that arrived ---

namespace {

// The server's id becomes part of a file name.
std::string new_draft_name(const fs::path& carts_dir, std::string_view cloud_id) {
    const bool plain = std::ranges::all_of(
        cloud_id, [](char c) { return text::is_letter(c) || text::is_digit(c) || c == '-' || c == '_'; });
    const std::string base = "cloud-" + (plain ? std::string(cloud_id) : cart::slug(cloud_id));
    // A game whose draft was lost, or is another account's, got a new cloud id but kept its file.
    const auto is_taken = [&](std::string_view name) {
        const Result<std::string> json = file::read(creation_file(carts_dir, name));
        return json && json_text::cloud_id(*json) != cloud_id;
    };
    std::string name = base;
    for (uint32_t n = 2; is_taken(name); ++n) name = text::format("{}-{}", base, n);
    return name;
}

// For the app's catalogue.
void hand_over_cart(StudioState& studio, const std::string& id, std::string_view json) {
    Result<CartRecord> cart = cart::load_cart(json);
    if (!cart) return;
    cart->id = id;
    std::erase_if(studio.outbox.carts, [&](const CartRecord& stored) { return stored.id == id; });
    studio.outbox.carts.push_back(std::move(*cart));
}

// Returns how many games are new on this device.
uint32_t store_drafts(StudioState& studio, const DraftsReply& drafts) {
    std::unordered_map<std::string, const CreationEntry*> on_device; // by cloud id
    for (const CreationEntry& entry : studio.creations) {
        const std::optional<std::string> cloud_id = json_text::cloud_id(entry.json);
        if (entry.id && cloud_id) on_device.try_emplace(*cloud_id, &entry);
    }
    uint32_t added = 0;
    for (const std::string& draft : drafts) {
        const std::optional<std::string> cloud_id = json_text::cloud_id(draft);
        if (!cloud_id) continue;
        const auto found = on_device.find(*cloud_id);
        const CreationEntry* const entry = found == on_device.end() ? nullptr : found->second;
        if (entry && (entry->json == draft || has_unsynced_changes(entry->json))) continue;
        const std::string id = entry ? *entry->id : new_draft_name(studio.carts_dir, *cloud_id);
        EditorState* const editor = find_editor(studio, id);
        if (editor && (editor->unsynced || editor->keyboard_path)) continue; // the player is changing it
        if (!write_creation_file(studio.carts_dir, id, draft, entry != nullptr)) continue; // the next start tries again
        if (editor) editor::replace_cart(*editor, json::parse(draft).value()); // or the next edit would undo the draft
        hand_over_cart(studio, id, draft);
        if (!entry) ++added;
    }
    return added;
}

void queue_uploads(StudioState& studio) {
    constexpr size_t MAX_QUEUED = 20;
    std::vector<std::string>& queue = studio.drafts.upload_queue;
    for (const CreationEntry& entry : studio.creations) {
        if (!entry.id || !needs_upload(entry.json) || find_editor(studio, *entry.id)) continue;
        if (std::ranges::find(queue, *entry.id) == queue.end()) queue.push_back(*entry.id);
    }
    if (queue.size() > MAX_QUEUED) queue.resize(MAX_QUEUED);
}

} // namespace

void receive_drafts(StudioState& studio, const DraftsReply& drafts) {
    studio.drafts.fetched = true;
    scan_creations(studio);
    const uint32_t added = store_drafts(studio, drafts);
    scan_creations(studio);
    if (added > 0) {
        studio.notice = text::format("{} game{} synced from your account", added, added == 1 ? "" : "s");
    }
    queue_uploads(studio);
}

// --- Uploads ---

namespace {

// The creation's file, unless it changed since the upload began.
std::optional<std::string> read_uploaded_file(const StudioState& studio, const CloudUpload& upload) {
    Result<std::string> json = file::read(creation_file(studio.carts_dir, upload.id));
    if (!json || !is_same_creation(*json, upload.text)) return std::nullopt;
    return std::move(*json);
}

// The server has lost the draft: the creation becomes a new one.
void upload_as_new(StudioState& studio, const CloudUpload& upload, EditorState* editor) {
    if (editor) {
        editor::json_remove_path(editor->cart, {std::string(CLOUD_ID)});
        editor->last_edit = std::numeric_limits<float>::lowest(); // at once
    }
    const std::optional<std::string> json = read_uploaded_file(studio, upload);
    if (!json) return;
    if (!write_creation_file(studio.carts_dir, upload.id, json_text::remove_key(*json, CLOUD_ID), false)) return;
    if (!editor) studio.drafts.upload_queue.push_back(upload.id);
}

void report_failed_upload(StudioState& studio, EditorState* editor, std::string_view error) {
    const std::string reason = text::ellipsize(error, 30);
    if (editor) {
        editor->editor_notice = text::format("Cloud save failed: {} · retrying", reason);
        editor->last_edit = studio.clock + 24; // again in 30 s
    } else {
        studio.notice = text::format("Couldn't save a game to the cloud: {}", reason);
    }
}

void note_editor_upload(StudioState& studio, const CloudUpload& upload, EditorState& editor,
                        const std::string& cloud_id) {
    // The revision alone won't tell: it begins anew when the creation is opened again.
    const bool unchanged =
        editor.editor_revision == upload.revision && is_same_creation(json::write(editor.cart), upload.text);
    editor::json_set_path(editor.cart, {std::string(CLOUD_ID)}, cloud_id);
    const std::string json = json::write(editor.cart);
    if (!editor.unsynced || !unchanged) {
        write_open_creation(studio, editor, json_text::set_key(json, UNSYNCED, true), false);
        return;
    }
    editor.unsynced = false;
    write_open_creation(studio, editor, json_text::remove_key(json, UNSYNCED), false);
    if (editor.section == EditorSection::Versions) server::fetch_versions(studio);
}

void note_file_upload(const StudioState& studio, const CloudUpload& upload, const std::string& cloud_id) {
    // Opened meanwhile: what the editor uploads next belongs to the same draft.
    if (EditorState* const editor = find_editor(studio, upload.id)) {
        editor::json_set_path(editor->cart, {std::string(CLOUD_ID)}, cloud_id);
    }
    const std::optional<std::string> json = read_uploaded_file(studio, upload);
    if (!json) return;
    // When this fails, the file keeps its marks, and the next start uploads it again.
    (void)write_creation_file(studio.carts_dir, upload.id,
                              json_text::set_key(json_text::remove_key(*json, UNSYNCED), CLOUD_ID, cloud_id), false);
}

void finish_upload(StudioState& studio, const CloudUpload& upload, const DraftReply& reply) {
    EditorState* const editor = upload.kind == UploadKind::Editor ? find_editor(studio, upload.id) : nullptr;
    if (reply && editor) {
        note_editor_upload(studio, upload, *editor, *reply);
    } else if (reply) {
        note_file_upload(studio, upload, *reply);
    } else if (reply.error().contains("not found") && json_text::cloud_id(upload.text)) {
        upload_as_new(studio, upload, editor);
    } else {
        report_failed_upload(studio, editor, reply.error());
    }
}

void start_upload(StudioState& studio, UploadKind kind, std::string id, std::string json, uint32_t revision) {
    CloudUpload& upload = studio.drafts.upload.emplace();
    upload.kind = kind;
    upload.id = std::move(id);
    upload.revision = revision;
    upload.reply.start(server::save_draft(studio.identity, json));
    upload.text = std::move(json);
}

void start_next_upload(StudioState& studio) {
    constexpr float QUIET_TIME = 6; // seconds since the last save
    // A list of drafts from before an upload would put the old text back: first the list, then the uploads.
    if (!syncs_creations(studio) || !studio.drafts.fetched) return;
    const EditorState* const editor = studio.editor.get();
    if (editor && editor->id && editor->unsynced && studio.clock - editor->last_edit >= QUIET_TIME) {
        start_upload(studio, UploadKind::Editor, *editor->id, json::write(editor->cart), editor->editor_revision);
    } else if (!studio.drafts.upload_queue.empty()) {
        std::string id = std::move(studio.drafts.upload_queue.back());
        studio.drafts.upload_queue.pop_back();
        // Since it was queued, the editor may have changed and uploaded it.
        Result<std::string> json = file::read(creation_file(studio.carts_dir, id));
        if (json && needs_upload(*json)) start_upload(studio, UploadKind::Queued, std::move(id), std::move(*json), 0);
    }
}

} // namespace

void sync_cloud_saves(StudioState& studio) {
    if (studio.drafts.upload) {
        const std::optional<DraftReply> reply = studio.drafts.upload->reply.poll();
        if (!reply && studio.drafts.upload->reply.pending()) return;
        const CloudUpload upload = std::move(*studio.drafts.upload);
        studio.drafts.upload.reset();
        if (reply) finish_upload(studio, upload, *reply);
    }
    start_next_upload(studio);
}

} // namespace studio
