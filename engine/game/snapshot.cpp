#include "engine/game/snapshot.h"

std::string SaveError::message() const {
    switch (kind) {
    case Kind::Io: return text::format("I/O error: {}", system_text);
    case Kind::CorruptHeader: return "corrupt save header";
    case Kind::ChecksumMismatch: return "save checksum mismatch";
    case Kind::UnexpectedEnd: return "unexpected end of save payload";
    case Kind::BadUtf8: return "invalid UTF-8 string in save";
    case Kind::UnsupportedSchema: return text::format("unsupported save schema version {}", number);
    case Kind::InvalidSlot: return text::format("invalid save state slot {}", number);
    }
    return {};
}
