#include "engine/codec/png_dec.h"

#include "engine/base/file.h"
#include "engine/codec/inflate.h"
#include "engine/codec/png_format.h"

#include <algorithm>
#include <span>

namespace png {

namespace {

// A picture may need this much for its rows and pixels together; a small file can claim any size.
constexpr uint64_t MAX_BYTES = 32 << 20;

struct PngFile {
    uint32_t width = 0;
    uint32_t height = 0;
    uint8_t depth = 0;
    uint8_t color_type = 0;
    uint8_t interlace = 0;
    std::string_view palette; // red, green, blue
    std::string_view alphas;  // of the palette's first entries
    std::string packed;       // the zlib stream
};

uint8_t byte_at(std::string_view bytes, size_t position) { return static_cast<uint8_t>(bytes[position]); }

uint32_t read_u32(std::string_view bytes, size_t position) {
    uint32_t value = 0;
    for (size_t i = 0; i < 4; ++i) value = value << 8 | byte_at(bytes, position + i);
    return value;
}

Result<> read_header(PngFile& png, std::string_view data) {
    if (data.size() < 13) return fail("bad PNG header");
    png.width = read_u32(data, 0);
    png.height = read_u32(data, 4);
    png.depth = byte_at(data, 8);
    png.color_type = byte_at(data, 9);
    png.interlace = byte_at(data, 12);
    return {};
}

Result<PngFile> read_chunks(std::string_view file) {
    PngFile png;
    std::string_view rest = file.substr(SIGNATURE.size());
    while (rest.size() >= 8) {
        const uint32_t size = read_u32(rest, 0);
        const std::string_view type = rest.substr(4, 4);
        rest.remove_prefix(8);
        if (size > rest.size()) return fail("PNG chunk overrun");
        const std::string_view data = rest.substr(0, size);
        if (type == "IHDR") TRY(read_header(png, data));
        if (type == "PLTE") png.palette = data;
        if (type == "tRNS") png.alphas = data;
        if (type == "IDAT") png.packed += data;
        if (type == "IEND") break;
        rest.remove_prefix(size);
        rest = rest.substr(std::min<size_t>(4, rest.size())); // the checksum
    }
    return png;
}

Result<size_t> bytes_per_pixel(const PngFile& png) {
    if (png.depth != 8 || png.interlace != 0) {
        return fail("unsupported PNG (depth {}, interlace {})", png.depth, png.interlace);
    }
    switch (ColorType{png.color_type}) {
    case ColorType::Grey:
    case ColorType::Palette: return 1;
    case ColorType::GreyAlpha: return 2;
    case ColorType::Truecolor: return 3;
    case ColorType::TruecolorAlpha: return 4;
    }
    return fail("unsupported PNG colour type {}", png.color_type);
}

// Turns differences back into bytes; `above` is the finished row before. Left of the first pixel all bytes are 0.
Result<> unfilter(uint8_t filter, std::span<uint8_t> row, const uint8_t* above, size_t pixel) {
    const auto add = [](uint8_t& byte, int foretold) { byte = static_cast<uint8_t>(byte + foretold); };
    const size_t first = std::min(pixel, row.size());
    switch (Filter{filter}) {
    case Filter::None: return {};
    case Filter::Left:
        for (size_t i = first; i < row.size(); ++i) add(row[i], row[i - pixel]);
        return {};
    case Filter::Up:
        for (size_t i = 0; i < row.size(); ++i) add(row[i], above[i]);
        return {};
    case Filter::Average:
        for (size_t i = 0; i < first; ++i) add(row[i], above[i] / 2);
        for (size_t i = first; i < row.size(); ++i) add(row[i], (row[i - pixel] + above[i]) / 2);
        return {};
    case Filter::Paeth:
        for (size_t i = 0; i < first; ++i) add(row[i], above[i]);
        for (size_t i = first; i < row.size(); ++i) add(row[i], paeth(row[i - pixel], above[i], above[i - pixel]));
        return {};
    }
    return fail("bad PNG filter");
}

void put_pixel(uint8_t* out, uint8_t red, uint8_t green, uint8_t blue, uint8_t alpha) {
    out[0] = red;
    out[1] = green;
    out[2] = blue;
    out[3] = alpha;
}

void put_palette_pixel(uint8_t* out, const PngFile& png, size_t index) {
    const size_t at = index * 3;
    const uint8_t alpha = index < png.alphas.size() ? byte_at(png.alphas, index) : 255;
    if (at + 3 > png.palette.size()) return put_pixel(out, 0, 0, 0, alpha);
    put_pixel(out, byte_at(png.palette, at), byte_at(png.palette, at + 1), byte_at(png.palette, at + 2), alpha);
}

void put_row(const PngFile& png, const uint8_t* row, uint8_t* out) {
    const uint8_t* end = out + size_t{png.width} * 4;
    switch (ColorType{png.color_type}) {
    case ColorType::Grey:
        for (; out < end; out += 4, row += 1) put_pixel(out, row[0], row[0], row[0], 255);
        break;
    case ColorType::Truecolor:
        for (; out < end; out += 4, row += 3) put_pixel(out, row[0], row[1], row[2], 255);
        break;
    case ColorType::Palette:
        for (; out < end; out += 4, row += 1) put_palette_pixel(out, png, row[0]);
        break;
    case ColorType::GreyAlpha:
        for (; out < end; out += 4, row += 2) put_pixel(out, row[0], row[0], row[0], row[1]);
        break;
    case ColorType::TruecolorAlpha: std::copy_n(row, end - out, out); break;
    }
}

} // namespace

Result<DecodedImage> decode(std::string_view file) {
    if (!file.starts_with(SIGNATURE)) return fail("not a PNG");
    const PngFile png = TRY(read_chunks(file));
    const size_t pixel = TRY(bytes_per_pixel(png));

    const uint64_t row_size = uint64_t{png.width} * pixel;
    if (png.height > MAX_BYTES / (1 + row_size + uint64_t{png.width} * 4)) return fail("PNG too large");
    if (png.packed.size() < 2) return fail("zlib: too short");
    const size_t stride = png.height == 0 ? 0 : static_cast<size_t>(1 + row_size);
    std::string rows = TRY(inflate(std::string_view(png.packed).substr(2), stride * png.height));
    if (rows.size() < stride * png.height) return fail("PNG data too short");

    DecodedImage image{png.width, png.height, {}};
    if (png.height == 0) return image;
    image.pixels.resize(size_t{png.width} * png.height * 4);
    const std::vector<uint8_t> nothing(stride);
    const uint8_t* above = nothing.data();
    auto* row = reinterpret_cast<uint8_t*>(rows.data());
    for (size_t y = 0; y < png.height; ++y, row += stride) {
        const std::span bytes(row + 1, stride - 1);
        TRY(unfilter(row[0], bytes, above, pixel));
        put_row(png, bytes.data(), image.pixels.data() + y * png.width * 4);
        above = bytes.data();
    }
    return image;
}

} // namespace png

namespace png_dec {

Result<DecodedImage> load_file(const std::filesystem::path& path) {
    const Result<std::string> bytes = file::read(path);
    if (!bytes) return fail("{}: {}", path.string(), bytes.error());
    return png::decode(*bytes);
}

} // namespace png_dec
