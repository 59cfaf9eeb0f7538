// What a cart's script remembers, as its save holds it.
#include "engine/cart/cart_game.h"
#include "engine/cart/play/play.h"

#include <cmath>

namespace {

constexpr std::string_view TAG = "1TRC";
constexpr uint16_t ENTRY_LIMIT = 128;
constexpr uint32_t KEY_LIMIT = 48; // bytes

using Memory = std::map<std::string, double, std::less<>>;

SaveResult<> read_entry(SnapshotReader& reader, Memory& memory) {
    const uint32_t size = TRY(reader.read_u32());
    const std::string_view key = TRY(reader.read_bytes(size));
    if (!text::is_utf8(key)) return save_error(SaveError::Kind::BadUtf8);
    const double value = TRY(reader.read_f64());
    if (key.empty() || key.size() > KEY_LIMIT || !std::isfinite(value)) {
        return save_error(SaveError::Kind::CorruptHeader);
    }
    memory.insert_or_assign(std::string(key), value);
    return {};
}

SaveResult<Memory> read_memory(SnapshotReader& reader) {
    if (TRY(reader.read_bytes(TAG.size())) != TAG) return save_error(SaveError::Kind::CorruptHeader);
    const uint16_t count = TRY(reader.read_u16());
    if (count > ENTRY_LIMIT) return save_error(SaveError::Kind::CorruptHeader);
    Memory memory;
    for (uint16_t i = 0; i < count; ++i) TRY(read_entry(reader, memory));
    return memory;
}

} // namespace

void CartGame::write_save(std::string& out) const {
    out += TAG;
    write_value(out, static_cast<uint16_t>(memory.size()));
    for (const auto& [key, value] : memory) {
        write_value(out, static_cast<uint32_t>(key.size()));
        out += key;
        write_value(out, value);
    }
}

SaveResult<> CartGame::read_save(LoadedSave& save, RenderContext& context) {
    memory = TRY(read_memory(save.reader));
    start_over(context);
    return {};
}
