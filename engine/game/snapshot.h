// What games write into their saves and read back: little-endian values, and the errors of reading them.
#pragma once

#include "engine/base/result.h"

#include <bit>
#include <cstdint>
#include <cstring>
#include <expected>
#include <string>
#include <string_view>
#include <type_traits>

struct SaveError {
    enum class Kind : uint8_t {
        Io, CorruptHeader, ChecksumMismatch, UnexpectedEnd, BadUtf8, UnsupportedSchema, InvalidSlot,
    };
    Kind kind = Kind::CorruptHeader;
    uint32_t number = 0;     // the schema version or the slot
    std::string system_text; // of an Io error

    std::string message() const;
};

template <class T = void>
using SaveResult = std::expected<T, SaveError>;

inline std::unexpected<SaveError> save_error(SaveError::Kind kind, uint32_t number = 0) {
    return std::unexpected(SaveError{kind, number, {}});
}

// Reads little-endian values and never past the end.
class SnapshotReader {
public:
    SnapshotReader() = default;
    explicit SnapshotReader(std::string_view bytes) : bytes_(bytes) {}

    SaveResult<uint8_t> read_u8() { return read<uint8_t>(); }
    SaveResult<uint16_t> read_u16() { return read<uint16_t>(); }
    SaveResult<uint32_t> read_u32() { return read<uint32_t>(); }
    SaveResult<uint64_t> read_u64() { return read<uint64_t>(); }
    SaveResult<float> read_f32() { return read<float>(); }
    SaveResult<double> read_f64() { return read<double>(); }

    SaveResult<std::string_view> read_bytes(uint32_t size) {
        if (size > left()) return save_error(SaveError::Kind::UnexpectedEnd);
        const std::string_view run = bytes_.substr(position_, size);
        position_ += size;
        return run;
    }

    size_t left() const { return bytes_.size() - position_; }

private:
    template <class T>
    SaveResult<T> read() {
        if (sizeof(T) > left()) return save_error(SaveError::Kind::UnexpectedEnd);
        T value;
        std::memcpy(&value, bytes_.data() + position_, sizeof(T));
        position_ += sizeof(T);
        return value;
    }

    std::string_view bytes_;
    size_t position_ = 0;
};

static_assert(std::endian::native == std::endian::little);

// Appends a number in little-endian order.
template <class T>
    requires std::is_arithmetic_v<T>
void write_value(std::string& out, T value) {
    out.append(reinterpret_cast<const char*>(&value), sizeof value);
}

// What a game is given to restore itself from.
struct LoadedSave {
    std::string label;
    SnapshotReader reader;
    uint32_t schema = 1;
};
