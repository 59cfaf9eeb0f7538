#include "app/export/png_file.h"

#include "engine/codec/checksum.h"
#include "engine/codec/png_format.h"

namespace exports {

namespace {

constexpr size_t MAX_BLOCK = 65535;

void append_u16(std::string& out, size_t value) { // lowest byte first
    out.push_back(static_cast<char>(value));
    out.push_back(static_cast<char>(value >> 8));
}

std::string filtered_rows(uint32_t width, uint32_t height, std::span<const uint32_t> pixels) {
    std::string rows;
    rows.reserve(height * (size_t{width} * 3 + 1));
    for (size_t y = 0; y < height; ++y) {
        rows.push_back(static_cast<char>(png::Filter::None));
        for (const uint32_t pixel : pixels.subspan(y * width, width)) {
            for (int shift = 0; shift < 24; shift += 8) rows.push_back(static_cast<char>(pixel >> shift));
        }
    }
    return rows;
}

// A zlib stream of blocks that hold the bytes as they are.
std::string stored_stream(std::string_view bytes) {
    std::string out = "\x78\x01";
    const uint32_t sum = checksum::adler32(bytes);
    bool last = false;
    while (!last) {
        const std::string_view block = bytes.substr(0, MAX_BLOCK);
        bytes.remove_prefix(block.size());
        last = bytes.empty();
        out.push_back(last ? 1 : 0);
        append_u16(out, block.size());
        append_u16(out, ~block.size());
        out += block;
    }
    for (int shift = 24; shift >= 0; shift -= 8) out.push_back(static_cast<char>(sum >> shift));
    return out;
}

} // namespace

Result<> write_png_file(const file::fs::path& path, uint32_t width, uint32_t height, std::span<const uint32_t> pixels) {
    const std::string stream = stored_stream(filtered_rows(width, height, pixels));
    return file::write(path, png::write_file(width, height, png::ColorType::Truecolor, {}, stream));
}

} // namespace exports
