#include "engine/save/container.h"

#include "engine/base/text.h"

namespace save {

namespace {

constexpr uint16_t FORMAT_VERSION = 1;
constexpr size_t LABEL_LIMIT = 96;
constexpr size_t LABEL_START = 12;    // magic, format version, schema version, label length
constexpr size_t CHECKED_START = 6;   // the checksum begins with the schema version
constexpr size_t FRAME_SIZE = 24;     // all but label and payload

// FNV-1a, 64 bits.
uint64_t add_to_checksum(uint64_t hash, std::string_view bytes) {
    for (const char c : bytes) hash = (hash ^ static_cast<uint8_t>(c)) * 0x100000001B3;
    return hash;
}

uint64_t container_checksum(std::string_view head, std::string_view payload) {
    return add_to_checksum(add_to_checksum(0xCBF29CE484222325, head), payload);
}

} // namespace

std::string encode_container(std::string_view magic, uint32_t schema, std::string_view label,
                             std::string_view payload) {
    label = text::first_bytes(label, LABEL_LIMIT);
    std::string out(magic);
    write_value(out, FORMAT_VERSION);
    write_value(out, schema);
    write_value(out, static_cast<uint16_t>(label.size()));
    out += label;
    write_value(out, static_cast<uint32_t>(payload.size()));
    write_value(out, container_checksum(std::string_view(out).substr(CHECKED_START), payload));
    out += payload;
    return out;
}

SaveResult<DecodedContainer> decode_container(std::string_view magic, std::string_view bytes) {
    using Kind = SaveError::Kind;
    if (bytes.size() < FRAME_SIZE || !bytes.starts_with(magic)) return save_error(Kind::CorruptHeader);

    SnapshotReader reader(bytes.substr(magic.size()));
    const uint16_t version = TRY(reader.read_u16());
    DecodedContainer container;
    container.schema = TRY(reader.read_u32());
    const uint16_t label_size = TRY(reader.read_u16());
    if (version != FORMAT_VERSION || bytes.size() < FRAME_SIZE + label_size) return save_error(Kind::CorruptHeader);

    container.label = TRY(reader.read_bytes(label_size));
    if (!text::is_utf8(container.label)) return save_error(Kind::BadUtf8);
    const uint32_t payload_size = TRY(reader.read_u32());
    if (bytes.size() - FRAME_SIZE - label_size != payload_size) return save_error(Kind::CorruptHeader);

    const uint64_t stored = TRY(reader.read_u64());
    container.payload = TRY(reader.read_bytes(payload_size));
    const size_t checked_end = LABEL_START + label_size + sizeof payload_size;
    const std::string_view head = bytes.substr(CHECKED_START, checked_end - CHECKED_START);
    if (container_checksum(head, container.payload) != stored) return save_error(Kind::ChecksumMismatch);
    return container;
}

} // namespace save
