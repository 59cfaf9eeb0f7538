// The save folder: where it is, and the saves and state slots of games in it. A save lands whole or leaves the old one.
#pragma once

#include "engine/game/game.h"
#include "engine/game/snapshot.h"

#include <array>
#include <filesystem>
#include <string>
#include <string_view>

namespace save {

// KEPLOW_SAVE_DIR, else "saves" beside the program. Created by the first write.
std::filesystem::path save_dir();
// The part of a file name that stands for a game's id.
std::string file_key(std::string_view id);
SaveResult<> write_file_atomic(const std::filesystem::path& path, std::string_view bytes);

// --- The persistent save ---

std::filesystem::path game_save_path(const std::filesystem::path& folder, std::string_view id);
// Does nothing for a game that keeps none.
SaveResult<> write_game_save(const std::filesystem::path& folder, const Game& game);
SaveResult<> delete_game_save(const std::filesystem::path& folder, std::string_view id);

// --- State slots, 1 to 4 ---

struct SlotSummary {
    uint32_t slot = 0;
    bool present = false;
    std::string label; // "Corrupt slot" when the file does not decode
    uint32_t schema = 0;
    uint32_t size = 0; // bytes
};

SaveResult<std::filesystem::path> state_slot_path(const std::filesystem::path& folder, std::string_view id,
                                                  uint32_t slot);
SaveResult<> save_state_slot(const std::filesystem::path& folder, uint32_t slot, const Game& game);
// False when there is nothing to load.
SaveResult<bool> load_state_slot(const std::filesystem::path& folder, uint32_t slot, Game& game,
                                 RenderContext& context);
SaveResult<> delete_state_slot(const std::filesystem::path& folder, std::string_view id, uint32_t slot);
SlotSummary read_slot_summary(const std::filesystem::path& folder, std::string_view id, uint32_t slot);
std::array<SlotSummary, 4> list_state_slots(const std::filesystem::path& folder, std::string_view id);

} // namespace save
