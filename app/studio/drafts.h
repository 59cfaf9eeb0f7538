// Mirrors the player's own creations on the share server as cloud drafts. The file on the device is the master copy: a
// draft never overwrites one that has changes of its own.
//
// Two keys in a creation's JSON keep the books: "cloud_id", the server's id of its draft, and "unsynced", true while
// the file has changes that the server has not seen.
#pragma once

#include "app/net/server.h"

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct StudioState;

using DraftReply = Result<std::string>;         // the draft's cloud id
using DraftsReply = std::vector<std::string>; // carts, each with its "cloud_id"

enum class UploadKind : uint8_t { Queued, Editor };

// The one upload in flight.
struct CloudUpload {
    UploadKind kind = UploadKind::Queued;
    std::string id;
    std::string text;      // exactly as it was sent
    uint32_t revision = 0; // the editor's, when the upload began
    ReplySlot<DraftReply> reply;
};

struct CloudDrafts {
    bool fetched = false;
    std::vector<std::string> upload_queue; // ids of creations
    std::optional<CloudUpload> upload;
    ReplySlot<DraftsReply> request;
};

namespace server {

Receiver<DraftsReply> fetch_drafts(const ShareIdentity& identity);
// A text with a "cloud_id" updates that draft, any other makes a new one.
Receiver<DraftReply> save_draft(const ShareIdentity& identity, std::string_view json);

} // namespace server

namespace studio {

// Creations are made here, and there is an account to mirror them in.
bool syncs_creations(const StudioState& studio);
// Takes in the drafts that arrived, and queues the creations that the server lacks.
void receive_drafts(StudioState& studio, const DraftsReply& drafts);
// Once per frame: at most one upload at a time, and the creation in the editor six seconds after its last change.
void sync_cloud_saves(StudioState& studio);

// Saves the creation in the editor, marked as unsynced. Called after each of its changes.
void save_open_creation(StudioState& studio);
// Replaces the file whole or leaves it; with `history` the old one goes into ".history".
Result<> write_creation_file(const std::filesystem::path& carts_dir, std::string_view id, std::string_view json,
                             bool history);

} // namespace studio

namespace json_text {

std::optional<std::string> cloud_id(std::string_view json);
// The creation without the two keys.
std::string without_cloud_keys(std::string_view json);

} // namespace json_text
