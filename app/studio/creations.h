// Your Creations: the games that the player keeps on this device, and the way in for new ones.
#pragma once

#include "app/studio/editor/choices.h"
#include "engine/base/result.h"

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

struct StudioState;

struct CreationEntry {
    std::string title;
    std::string detail; // the second line of its row
    std::string json;   // the whole cart
    std::optional<std::string> id; // its file's name without ".json"; the built-in sample has none
};

// What the player wants made.
struct CreationIdea {
    CreationKind kind = CreationKind::Game;
    std::string text;
    std::optional<CreationEntry> change_target; // the text says what to change in it
    bool is_remix = false;                      // the change becomes a creation of its own
    std::string trace_id;
};

namespace studio {

// A small game to remix, for players who have made none yet.
extern const std::string_view SAMPLE_CREATION;

// Reads the carts folder anew: the newest file first, the sample last.
void scan_creations(StudioState& studio);
// Opens the keyboard for what should change in this creation. What has no file or was downloaded is always remixed.
void begin_change_request(StudioState& studio, CreationEntry entry, bool force_remix);

// A Zumlet under its own id, which may hold ASCII letters, digits, "-" and "_".
Result<> store_loop_file(const std::filesystem::path& folder, std::string_view id, std::string_view json);
// A game from the Online Library. Returns the id that it got, "shared-" and the server's.
Result<std::string> store_shared_cart(const std::filesystem::path& carts_dir, std::string_view share_id,
                                      std::string_view json);

} // namespace studio
