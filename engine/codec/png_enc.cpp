#include "engine/codec/png_enc.h"

#include "engine/base/result.h"
#include "engine/codec/checksum.h"
#include "engine/codec/deflate.h"
#include "engine/codec/png_format.h"

#include <algorithm>
#include <array>
#include <numeric>
#include <optional>
#include <vector>

namespace png {

namespace {

void append_u32(std::string& out, uint32_t value) {
    for (int shift = 24; shift >= 0; shift -= 8) out.push_back(static_cast<char>(value >> shift));
}

void check_size(uint32_t width, uint32_t height, std::span<const uint32_t> pixels) {
    if (pixels.size() != uint64_t{width} * height) stop_program("png: the number of pixels is not width x height");
}

// --- Palette pictures ---

struct ColorCount {
    uint32_t color; // without alpha
    uint32_t pixels = 0;
};

struct IndexedPicture {
    std::vector<ColorCount> colors; // in order of first appearance
    std::string indices;            // one byte for each pixel
};

// Nothing when there are more than 256 colours.
std::optional<IndexedPicture> index_colors(std::span<const uint32_t> pixels) {
    constexpr uint32_t SLOTS = 1024;
    std::array<uint16_t, SLOTS> slots{}; // index + 1; 0 is free
    IndexedPicture picture;
    picture.indices.resize(pixels.size());
    for (size_t i = 0; i < pixels.size(); ++i) {
        const uint32_t color = pixels[i] & 0xFFFFFF;
        uint32_t slot = (color * 0x9E3779B1U) >> 22;
        while (slots[slot] != 0 && picture.colors[slots[slot] - 1U].color != color) slot = (slot + 1) % SLOTS;
        if (slots[slot] == 0) {
            if (picture.colors.size() == 256) return std::nullopt;
            picture.colors.push_back({color});
            slots[slot] = static_cast<uint16_t>(picture.colors.size());
        }
        const uint32_t index = slots[slot] - 1U;
        ++picture.colors[index].pixels;
        picture.indices[i] = static_cast<char>(index);
    }
    return picture;
}

// The most frequent colours first.
void sort_palette(IndexedPicture& picture) {
    std::vector<uint8_t> order(picture.colors.size());
    std::iota(order.begin(), order.end(), uint8_t{0});
    std::stable_sort(order.begin(), order.end(),
                     [&](uint8_t a, uint8_t b) { return picture.colors[a].pixels > picture.colors[b].pixels; });
    std::array<char, 256> place{};
    std::vector<ColorCount> sorted;
    for (const uint8_t old : order) {
        place[old] = static_cast<char>(sorted.size());
        sorted.push_back(picture.colors[old]);
    }
    picture.colors = std::move(sorted);
    for (char& index : picture.indices) index = place[static_cast<uint8_t>(index)];
}

// A row that repeats the one above becomes zeros, which pack into almost nothing.
std::string filter_indices(std::string_view indices, size_t width, size_t height) {
    std::string out;
    out.reserve(height * (1 + width));
    std::string_view above;
    for (size_t y = 0; y < height; ++y) {
        const std::string_view row = indices.substr(y * width, width);
        if (y > 0 && row == above) {
            out.push_back(static_cast<char>(Filter::Up));
            out.append(width, '\0');
        } else {
            out.push_back(static_cast<char>(Filter::None));
            out += row;
        }
        above = row;
    }
    return out;
}

// --- Truecolour pictures ---

// Writes the differences that a filter leaves. The rows have `pixel` zeros before their first byte.
void apply_filter(Filter filter, const uint8_t* row, const uint8_t* above, size_t pixel, std::span<uint8_t> out) {
    const uint8_t* left = row - pixel;
    const uint8_t* corner = above - pixel;
    const auto foretell = [&](auto value) {
        for (size_t i = 0; i < out.size(); ++i) out[i] = static_cast<uint8_t>(row[i] - value(i));
    };
    switch (filter) {
    case Filter::None: return foretell([](size_t) { return 0; });
    case Filter::Left: return foretell([=](size_t i) { return left[i]; });
    case Filter::Up: return foretell([=](size_t i) { return above[i]; });
    case Filter::Average: return foretell([=](size_t i) { return (left[i] + above[i]) / 2; });
    case Filter::Paeth: return foretell([=](size_t i) { return paeth(left[i], above[i], corner[i]); });
    }
}

// Small differences either way pack well.
uint32_t weight(std::span<const uint8_t> bytes) {
    uint32_t sum = 0;
    for (const uint8_t byte : bytes) sum += byte < 128 ? byte : 256U - byte;
    return sum;
}

} // namespace

void write_chunk(std::string& out, std::string_view type, std::string_view data) {
    append_u32(out, static_cast<uint32_t>(data.size()));
    out += type;
    out += data;
    append_u32(out, checksum::crc32(data, checksum::crc32(type)));
}

std::string write_file(uint32_t width, uint32_t height, ColorType type, std::string_view palette,
                       std::string_view stream) {
    std::string header;
    append_u32(header, width);
    append_u32(header, height);
    for (const uint8_t byte : {uint8_t{8}, static_cast<uint8_t>(type), uint8_t{0}, uint8_t{0}, uint8_t{0}}) {
        header.push_back(static_cast<char>(byte)); // depth, colour type, compression, filter, interlace
    }
    std::string out(SIGNATURE);
    write_chunk(out, "IHDR", header);
    if (type == ColorType::Palette) write_chunk(out, "PLTE", palette);
    write_chunk(out, "IDAT", stream);
    write_chunk(out, "IEND", "");
    return out;
}

std::string encode(uint32_t width, uint32_t height, std::span<const uint32_t> pixels) {
    check_size(width, height, pixels);
    std::optional<IndexedPicture> picture = index_colors(pixels);
    if (!picture) return encode_truecolor(width, height, pixels, false);
    sort_palette(*picture);
    std::string palette;
    for (const ColorCount& entry : picture->colors) {
        for (int shift = 0; shift < 24; shift += 8) palette.push_back(static_cast<char>(entry.color >> shift));
    }
    const std::string rows = filter_indices(picture->indices, width, height);
    return write_file(width, height, ColorType::Palette, palette, deflate(rows));
}

std::string encode_truecolor(uint32_t width, uint32_t height, std::span<const uint32_t> pixels, bool keep_alpha) {
    check_size(width, height, pixels);
    const size_t pixel = keep_alpha ? 4 : 3;
    const size_t size = width * pixel;
    std::vector<uint8_t> row(pixel + size), above(pixel + size), trial(size), best(size);
    std::string rows;
    rows.reserve(height * (1 + size));
    for (uint32_t y = 0; y < height; ++y) {
        uint8_t* byte = &row[pixel];
        for (const uint32_t color : pixels.subspan(size_t{y} * width, width)) {
            for (size_t i = 0; i < pixel; ++i) *byte++ = static_cast<uint8_t>(color >> (8 * i));
        }
        Filter chosen = Filter::None;
        uint32_t least = UINT32_MAX;
        for (const Filter filter : {Filter::None, Filter::Left, Filter::Up, Filter::Average, Filter::Paeth}) {
            apply_filter(filter, &row[pixel], &above[pixel], pixel, trial);
            const uint32_t sum = weight(trial);
            if (sum >= least) continue;
            least = sum;
            chosen = filter;
            best.swap(trial);
        }
        rows.push_back(static_cast<char>(chosen));
        rows.append(best.begin(), best.end());
        row.swap(above);
    }
    return write_file(width, height, keep_alpha ? ColorType::TruecolorAlpha : ColorType::Truecolor, {}, deflate(rows));
}

} // namespace png
