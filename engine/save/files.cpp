#include "engine/save/files.h"

#include "engine/base/file.h"
#include "engine/save/container.h"

#include <cstdlib>

namespace save {

namespace fs = std::filesystem;

namespace {

constexpr uint32_t SLOTS = 4;

std::unexpected<SaveError> io_error(std::string text) {
    return std::unexpected(SaveError{SaveError::Kind::Io, 0, std::move(text)});
}

SaveResult<> remove_file(const fs::path& path) {
    std::error_code error;
    if (!fs::exists(path, error)) return {};
    if (Result<> removed = file::remove(path); !removed) return io_error(std::move(removed).error());
    return {};
}

} // namespace

fs::path save_dir() {
    const char* set = std::getenv("KEPLOW_SAVE_DIR");
    if (set != nullptr && text::is_utf8(set) && !text::trim(set).empty()) return set;
    const fs::path beside = file::program_folder();
    return beside.empty() ? fs::path("saves") : beside / "saves";
}

std::string file_key(std::string_view id) {
    std::string key;
    for (size_t position = 0; position < id.size();) {
        const char32_t character = text::next_char(id, position);
        const char c = character < 0x80 ? static_cast<char>(character) : '_';
        key += text::is_letter(c) || text::is_digit(c) || c == '-' ? c : '_';
    }
    return key.empty() ? "game" : key;
}

SaveResult<> write_file_atomic(const fs::path& path, std::string_view bytes) {
    Result<> done = file::write_atomic(path, bytes);
    if (!done) return io_error(std::move(done).error());
    return {};
}

fs::path game_save_path(const fs::path& folder, std::string_view id) { return folder / file_key(id) / "savegame.bin"; }

SaveResult<> write_game_save(const fs::path& folder, const Game& game) {
    if (!game.has_save_game()) return {};
    std::string payload;
    payload.reserve(256);
    game.write_save(payload);
    const fs::path path = game_save_path(folder, game.id());
    const std::string bytes = encode_container(GAME_MAGIC, game.save_schema(), game.save_label(), payload);
    if (file::read(path) == bytes) return {}; // nothing new, and a game that runs needn't wait for the card
    return write_file_atomic(path, bytes);
}

SaveResult<> delete_game_save(const fs::path& folder, std::string_view id) {
    return remove_file(game_save_path(folder, id));
}

SaveResult<fs::path> state_slot_path(const fs::path& folder, std::string_view id, uint32_t slot) {
    if (slot < 1 || slot > SLOTS) return save_error(SaveError::Kind::InvalidSlot, slot);
    return folder / file_key(id) / text::format("state_slot_{}.bin", slot);
}

SaveResult<> save_state_slot(const fs::path& folder, uint32_t slot, const Game& game) {
    if (!game.has_state_slots()) return {};
    const fs::path path = TRY(state_slot_path(folder, game.id(), slot));
    std::string payload;
    payload.reserve(256);
    game.write_slot(payload);
    return write_file_atomic(path, encode_container(SLOT_MAGIC, game.save_schema(), game.slot_label(), payload));
}

SaveResult<bool> load_state_slot(const fs::path& folder, uint32_t slot, Game& game, RenderContext& context) {
    if (!game.has_state_slots()) return false;
    const fs::path path = TRY(state_slot_path(folder, game.id(), slot));
    std::error_code error;
    if (!fs::exists(path, error)) return false;
    const Result<std::string> bytes = file::read(path);
    if (!bytes) return io_error(bytes.error());
    const DecodedContainer container = TRY(decode_container(SLOT_MAGIC, *bytes));
    LoadedSave loaded{container.label, SnapshotReader(container.payload), container.schema};
    TRY(game.read_slot(loaded, context));
    return true;
}

SaveResult<> delete_state_slot(const fs::path& folder, std::string_view id, uint32_t slot) {
    return remove_file(TRY(state_slot_path(folder, id, slot)));
}

SlotSummary read_slot_summary(const fs::path& folder, std::string_view id, uint32_t slot) {
    SlotSummary summary{.slot = slot, .label = {}};
    const SaveResult<fs::path> path = state_slot_path(folder, id, slot);
    if (!path) return summary;
    const Result<std::string> bytes = file::read(*path);
    if (!bytes) return summary;

    summary.present = true;
    summary.size = static_cast<uint32_t>(bytes->size());
    summary.label = "Corrupt slot";
    if (const auto container = decode_container(SLOT_MAGIC, *bytes)) {
        summary.label = container->label;
        summary.schema = container->schema;
    }
    return summary;
}

std::array<SlotSummary, SLOTS> list_state_slots(const fs::path& folder, std::string_view id) {
    std::array<SlotSummary, SLOTS> slots;
    for (uint32_t i = 0; i < SLOTS; ++i) slots[i] = read_slot_summary(folder, id, i + 1);
    return slots;
}

} // namespace save
