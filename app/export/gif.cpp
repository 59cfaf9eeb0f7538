#include "app/export/gif.h"

#include "app/export/gif_palette.h"
#include "engine/render/colour.h"

#include <algorithm>
#include <string_view>

using namespace std::string_view_literals;

namespace wallpaper {

namespace {

constexpr uint8_t TRANSPARENT = 255; // shows what the frame before left

void write_u16(std::string& out, uint32_t value) {
    out += static_cast<char>(value & 0xFF);
    out += static_cast<char>(value >> 8 & 0xFF);
}

// --- Compression: LZW with 8-bit symbols ---

class Compressor {
public:
    Compressor() { write(CLEAR); }

    void add(uint8_t byte) {
        if (string_ == NONE) {
            string_ = byte;
            return;
        }
        const uint32_t key = string_ << 8 | byte;
        const uint32_t slot = find(key);
        if (keys_[slot] == key) {
            string_ = codes_[slot];
            return;
        }
        write(string_);
        if (next_code_ < MAX_CODES) {
            keys_[slot] = key;
            codes_[slot] = static_cast<uint16_t>(next_code_++);
            if (next_code_ > 1U << width_ && width_ < 12) ++width_;
        } else {
            write(CLEAR);
            start_table();
        }
        string_ = byte;
    }

    std::string finish() {
        write(string_);
        write(END);
        if (bit_count_ > 0) bytes_ += static_cast<char>(bits_);
        return std::move(bytes_);
    }

private:
    static constexpr uint32_t CLEAR = 256, END = 257, FIRST_CODE = 258, MAX_CODES = 4096;
    static constexpr uint32_t NONE = UINT32_MAX;
    static constexpr uint32_t SLOTS = 8192;

    // The slot of a key, or the one that it would take.
    uint32_t find(uint32_t key) const {
        uint32_t slot = key * 0x9E3779B1U >> 19;
        while (keys_[slot] != key && keys_[slot] != NONE) slot = (slot + 1) % SLOTS;
        return slot;
    }
    void start_table() {
        std::ranges::fill(keys_, NONE);
        next_code_ = FIRST_CODE;
        width_ = 9;
    }
    void write(uint32_t code) {
        bits_ |= code << bit_count_;
        for (bit_count_ += width_; bit_count_ >= 8; bit_count_ -= 8) {
            bytes_ += static_cast<char>(bits_ & 0xFF);
            bits_ >>= 8;
        }
    }

    // A string of bytes is the code of all but its last byte, times 256, plus that byte.
    std::vector<uint32_t> keys_ = std::vector<uint32_t>(SLOTS, NONE);
    std::vector<uint16_t> codes_ = std::vector<uint16_t>(SLOTS);
    uint32_t next_code_ = FIRST_CODE;
    uint32_t string_ = NONE; // the code of what was read and not written
    uint32_t width_ = 9;     // bits of a code
    uint32_t bits_ = 0;
    uint32_t bit_count_ = 0;
    std::string bytes_;
};

void write_blocks(std::string& out, std::string_view data) {
    for (; !data.empty(); data.remove_prefix(std::min<size_t>(data.size(), 255))) {
        const std::string_view block = data.substr(0, 255);
        out += static_cast<char>(block.size());
        out += block;
    }
    out += '\0';
}

// --- Frames ---

struct Rect {
    uint32_t x0, y0, x1, y1; // without column x1 and row y1
};

using Indices = std::vector<uint8_t>;

// What differs from the frame before; one pixel when nothing does.
Rect changed_rect(const Indices& frame, const Indices& before, uint32_t width, uint32_t height) {
    Rect rect{width, height, 0, 0};
    for (uint32_t y = 0; y < height; ++y) {
        for (uint32_t x = 0; x < width; ++x) {
            const size_t i = size_t{y} * width + x;
            if (frame[i] == before[i]) continue;
            rect = {std::min(rect.x0, x), std::min(rect.y0, y), std::max(rect.x1, x + 1), y + 1};
        }
    }
    return rect.x1 == 0 ? Rect{0, 0, 1, 1} : rect;
}

// `before` is null for the first frame.
std::string compress(const Indices& frame, const Indices* before, const Rect& rect, uint32_t width, uint32_t scale) {
    Compressor compressor;
    for (uint32_t y = rect.y0 * scale; y < rect.y1 * scale; ++y) {
        for (uint32_t x = rect.x0 * scale; x < rect.x1 * scale; ++x) {
            const size_t i = size_t{y / scale} * width + x / scale;
            compressor.add(before && frame[i] == (*before)[i] ? TRANSPARENT : frame[i]);
        }
    }
    return compressor.finish();
}

void write_header(std::string& out, uint32_t width, uint32_t height, const std::vector<uint32_t>& palette) {
    out += "GIF89a";
    write_u16(out, width);
    write_u16(out, height);
    out += "\xF7\0\0"sv; // 256 colours follow
    for (size_t i = 0; i < 256; ++i) {
        const uint32_t colour = i < palette.size() ? palette[i] : 0;
        write_u16(out, colour);
        out += static_cast<char>(colour::blue(colour));
    }
    out += "\x21\xFF\x0BNETSCAPE2.0\x03\x01\0\0\0"sv; // for ever
}

void write_frame_header(std::string& out, const Rect& rect, uint32_t scale, uint16_t delay) {
    out += "\x21\xF9\x04\x05"sv; // stays, and has a transparent colour
    write_u16(out, delay);
    out += "\xFF\0\x2C"sv;
    write_u16(out, rect.x0 * scale);
    write_u16(out, rect.y0 * scale);
    write_u16(out, (rect.x1 - rect.x0) * scale);
    write_u16(out, (rect.y1 - rect.y0) * scale);
    out += "\0\x08"sv; // symbols of 8 bits
}

} // namespace

std::string encode_gif(FrameSource source, size_t frames, uint32_t width, uint32_t height, uint32_t scale,
                       uint16_t delay) {
    const IndexedFrames indexed = index_frames(source, frames);
    std::string out;
    out.reserve(frames * 6000);
    write_header(out, width * scale, height * scale, indexed.palette);
    const Indices* before = nullptr;
    for (const Indices& frame : indexed.frames) {
        const Rect rect = before ? changed_rect(frame, *before, width, height) : Rect{0, 0, width, height};
        write_frame_header(out, rect, scale, delay);
        write_blocks(out, compress(frame, before, rect, width, scale));
        before = &frame;
    }
    out += '\x3B';
    return out;
}

std::string encode_gif(std::span<const std::vector<uint32_t>> frames, uint32_t width, uint32_t height, uint32_t scale,
                       uint16_t delay) {
    const auto source = [frames](size_t i) -> const std::vector<uint32_t>& { return frames[i]; };
    return encode_gif(source, frames.size(), width, height, scale, delay);
}

} // namespace wallpaper
