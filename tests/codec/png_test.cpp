#include "engine/codec/checksum.h"
#include "engine/codec/deflate.h"
#include "engine/codec/inflate.h"
#include "engine/codec/png_dec.h"
#include "engine/codec/png_enc.h"

#include <gtest/gtest.h>

#include <cstring>

namespace {

using namespace std::literals;

const std::string SIGNATURE = "\x89PNG\r\n\x1A\n";

std::string chunk(std::string_view type, std::string_view data) {
    std::string out;
    png::write_chunk(out, type, data);
    return out;
}

std::string header(uint8_t width, uint8_t height, uint8_t type, uint8_t depth = 8, uint8_t interlace = 0) {
    const uint8_t data[] = {0, 0, 0, width, 0, 0, 0, height, depth, type, 0, 0, interlace};
    return SIGNATURE + chunk("IHDR", {reinterpret_cast<const char*>(data), sizeof data});
}

std::string packed(std::string_view rows) { return chunk("IDAT", png::deflate(rows)); }

// The pixel bytes as a list, or the error.
std::string decoded(std::string_view file) {
    const Result<DecodedImage> image = png::decode(file);
    if (!image) return image.error();
    std::string out = text::format("{}x{}:", image->width, image->height);
    for (const uint8_t byte : image->pixels) text::append(out, " {}", byte);
    return out;
}

// The data of the first chunk of a type.
std::string_view data_of(std::string_view file, std::string_view type) {
    for (size_t at = 8; at + 8 <= file.size();) {
        const size_t size = static_cast<uint8_t>(file[at + 1]) << 16 | static_cast<uint8_t>(file[at + 2]) << 8 |
                            static_cast<uint8_t>(file[at + 3]);
        if (file.substr(at + 4, 4) == type) return file.substr(at + 8, size);
        at += 12 + size;
    }
    return "none";
}

std::string rows_of(std::string_view file) { return png::inflate(data_of(file, "IDAT").substr(2)).value(); }

} // namespace

TEST(Png, DecodesEveryColourType) {
    const std::string palette = chunk("PLTE", "\1\2\3\4\5\6"sv);
    const std::string alphas = chunk("tRNS", "\x09"sv);
    const struct {
        std::string file;
        std::string_view expected;
    } cases[] = {
        {header(2, 1, 0) + alphas + packed("\0\5\6"sv), "2x1: 5 5 5 255 6 6 6 255"},
        {header(2, 1, 2) + alphas + packed("\0\1\2\3\4\5\6"sv), "2x1: 1 2 3 255 4 5 6 255"},
        {header(3, 1, 3) + palette + alphas + packed("\0\0\1\2"sv), "3x1: 1 2 3 9 4 5 6 255 0 0 0 255"},
        {header(1, 2, 4) + packed("\0\5\6\0\7\x08"sv), "1x2: 5 5 5 6 7 7 7 8"},
        {header(1, 1, 6) + packed("\0\1\2\3\4 and more"sv), "1x1: 1 2 3 4"},
        {header(5, 0, 6) + packed(""), "5x0:"},
    };
    for (const auto& [file, expected] : cases) EXPECT_EQ(decoded(file), expected);

    const std::string stream = png::deflate("\0\5\6"sv);
    const std::string split = header(2, 1, 0) + chunk("IDAT", stream.substr(0, 3)) + chunk("tEXt", "between") +
                              chunk("IDAT", stream.substr(3)) + chunk("IEND", "") + "rest";
    EXPECT_EQ(decoded(split), cases[0].expected);
}

TEST(Png, UndoesEveryFilter) {
    // The same differences below the row 10, 13, 200.
    const std::string_view expected[] = {"250 2 3", "250 252 255", "4 15 203", "255 136 171", "4 6 203"};
    for (char filter = 0; filter < 5; ++filter) {
        const std::string rows = "\0\x0A\x0D\xC8"s + filter + "\xFA\2\3";
        const Result<DecodedImage> image = png::decode(header(3, 2, 0) + packed(rows));
        ASSERT_TRUE(image);
        EXPECT_EQ(text::format("{} {} {}", image->pixels[12], image->pixels[16], image->pixels[20]), expected[+filter]);
    }
}

TEST(Png, RefusesWhatItCannotRead) {
    const struct {
        std::string file;
        std::string_view error;
    } cases[] = {
        {SIGNATURE.substr(0, 7), "not a PNG"},
        {SIGNATURE, "unsupported PNG (depth 0, interlace 0)"},
        {header(1, 1, 2, 16), "unsupported PNG (depth 16, interlace 0)"},
        {header(1, 1, 2, 8, 1), "unsupported PNG (depth 8, interlace 1)"},
        {header(1, 1, 5), "unsupported PNG colour type 5"},
        {SIGNATURE + chunk("IHDR", "short"), "bad PNG header"},
        {header(1, 1, 0) + "\0\0\0\5IDAT1234"s, "PNG chunk overrun"},
        {header(1, 1, 0) + "\xFF\xFF\xFF\xFFIDAT1234"s, "PNG chunk overrun"},
        {header(1, 1, 0) + chunk("IDAT", "x"), "zlib: too short"},
        {header(1, 1, 0) + chunk("IDAT", "x\x9C\7"), "inflate: bad block type"},
        {header(2, 1, 0) + packed("\0\1"sv), "PNG data too short"},
        {header(1, 1, 0) + packed("\5\1"sv), "bad PNG filter"},
    };
    for (const auto& [file, error] : cases) EXPECT_EQ(decoded(file), error);

    // Rows and pixels of 2048 x 2048 take 28 MiB with three bytes a pixel, and more than 32 with four.
    const auto sized = [](std::string_view size, char type) {
        return SIGNATURE + chunk("IHDR", std::string(size) + "\x08"s + type + "\0\0\0"s) + packed("");
    };
    EXPECT_EQ(decoded(sized("\0\0\x08\0\0\0\x08\0"sv, 2)), "PNG data too short");
    EXPECT_EQ(decoded(sized("\0\0\x08\0\0\0\x08\0"sv, 6)), "PNG too large");
    EXPECT_EQ(decoded(sized("\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF"sv, 6)), "PNG too large");
    EXPECT_EQ(decoded(sized("\xFF\xFF\xFF\xFF\0\0\0\0"sv, 6)), "4294967295x0:");

    EXPECT_EQ(png_dec::load_file("/no/such.png").error(), "/no/such.png: No such file or directory");
}

TEST(Png, PacksAsTheFormatSettles) {
    EXPECT_EQ(png::deflate(""), "\x78\x9C\x03\0\0\0\0\x01"sv);
    EXPECT_EQ(png::deflate("aaaa"), "\x78\x9C\x4B\x04\x02\x00\x03\xCE\x01\x85"sv);
    // Matches of all lengths, far and near, and more places with the same hash than are looked at.
    std::string text;
    uint32_t random = 1;
    while (text.size() < 100000) {
        random = random * 1664525 + 1013904223;
        const size_t back = random >> 8 & 0xFFFF, length = random >> 24;
        if (back < text.size()) text += text.substr(text.size() - 1 - back, length * length / 200);
        text += static_cast<char>(random >> 13 & 7);
    }
    const std::string stream = png::deflate(text);
    EXPECT_EQ(png::inflate(stream.substr(2)), text);
    EXPECT_EQ(checksum::crc32(stream), 28889569U); // every byte of the stream is settled
}

TEST(Png, EncodesAPaletteUpTo256Colours) {
    std::vector<uint32_t> pixels(17 * 17);
    for (uint32_t i = 0; i < pixels.size(); ++i) pixels[i] = std::min(i, 255U) << 12 | i << 24; // alpha does not count
    const std::string indexed = png::encode(17, 17, pixels);
    EXPECT_EQ(data_of(indexed, "IHDR"), "\0\0\0\x11\0\0\0\x11\x08\3\0\0\0"sv);
    EXPECT_EQ(data_of(indexed, "PLTE").size(), 768U);
    EXPECT_EQ(data_of(indexed, "PLTE").substr(0, 6), "\0\xF0\x0F\0\0\0"sv); // the most frequent one first
    const DecodedImage image = png::decode(indexed).value();
    for (size_t i = 0; i < pixels.size(); ++i) {
        const uint8_t* p = &image.pixels[i * 4];
        ASSERT_EQ(p[0] | p[1] << 8 | p[2] << 16, static_cast<int>(pixels[i] & 0xFFFFFF)) << i;
        ASSERT_EQ(p[3], 255);
    }
    pixels.back() = 1;
    EXPECT_EQ(data_of(png::encode(17, 17, pixels), "IHDR"), "\0\0\0\x11\0\0\0\x11\x08\2\0\0\0"sv);

    const uint32_t rows[] = {7, 8, 7, 8, 7, 8, 9, 9};
    EXPECT_EQ(rows_of(png::encode(2, 4, rows)), "\0\0\1\2\0\0\2\0\0\0\2\2"sv);
}

TEST(Png, EncodesTruecolourWithTheLightestFilter) {
    const std::vector<uint32_t> flat(4, 0x001E140A);
    EXPECT_EQ(rows_of(png::encode_truecolor(4, 1, flat, false)), "\1\x0A\x14\x1E\0\0\0\0\0\0\0\0\0"sv);

    // Six kinds of rows, so that each filter is the best one of some.
    std::vector<uint32_t> pixels(64 * 64);
    uint32_t random = 1;
    for (uint32_t i = 64; i < pixels.size(); ++i) {
        random = random * 1664525 + 1013904223;
        const uint32_t left = i % 64 ? pixels[i - 1] & 0xFF : 0, above = pixels[i - 64] & 0xFF;
        const uint32_t kinds[] = {random >> 29 ? 0U : 1U,      random >> 24, above, (left + above) / 2,
                                  i % 8 ? left : random >> 24, i % 64 < 32 ? above : left};
        pixels[i] = kinds[i / 64 % 6] * 0x01010101U;
    }
    const std::string file = png::encode_truecolor(64, 64, pixels, true);
    EXPECT_EQ(data_of(file, "IHDR")[9], 6);
    std::string filters;
    for (size_t at = 0; at < 64 * 257; at += 257) filters += static_cast<char>('0' + rows_of(file)[at]);
    for (const char filter : "01234"sv) EXPECT_TRUE(filters.contains(filter)) << filters;
    const DecodedImage image = png::decode(file).value();
    EXPECT_EQ(std::memcmp(image.pixels.data(), pixels.data(), image.pixels.size()), 0);
}
