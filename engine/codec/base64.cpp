#include "engine/codec/base64.h"

#include <cstdint>

namespace base64 {

std::string encode(std::string_view bytes) {
    constexpr std::string_view LETTERS = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
    std::string text;
    text.reserve((bytes.size() + 2) / 3 * 4);
    for (; !bytes.empty(); bytes.remove_prefix(bytes.size() < 3 ? bytes.size() : 3)) {
        // Three bytes make four letters; missing ones count as 0.
        uint32_t group = 0;
        for (size_t i = 0; i < 3; ++i) group = group << 8 | (i < bytes.size() ? static_cast<uint8_t>(bytes[i]) : 0U);
        for (size_t i = 0; i < 4; ++i) text += i <= bytes.size() ? LETTERS[group >> (18 - 6 * i) & 63] : '=';
    }
    return text;
}

} // namespace base64
