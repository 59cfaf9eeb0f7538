#include "app/export/gif.h"

#include "engine/base/random.h"
#include "engine/render/colour.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cstdlib>

namespace {

using Pixels = std::vector<uint32_t>;

// A reader of GIF files that knows as much of the format as the encoder writes.
struct Gif {
    struct Image {
        uint32_t delay, left, top, width, height;
        std::vector<uint8_t> indices;
    };
    uint32_t width = 0;
    uint32_t height = 0;
    std::array<uint32_t, 256> palette{};
    std::vector<Image> images;
    std::vector<Pixels> shown; // what a player sees after each image
};

struct Reader {
    std::string_view bytes;
    size_t at = 0;

    uint32_t u8() { return at < bytes.size() ? static_cast<uint8_t>(bytes[at++]) : 0; }
    uint32_t u16() {
        const uint32_t low = u8();
        return low | u8() << 8;
    }
    std::string_view take(size_t count) {
        const std::string_view part = bytes.substr(at, count);
        at += count;
        return part;
    }
};

std::vector<uint8_t> unpack(std::string_view data) {
    std::vector<std::vector<uint8_t>> table;
    std::vector<uint8_t> out;
    uint32_t width = 9, previous = 256;
    size_t bit = 0;
    while (bit + width <= data.size() * 8) {
        uint32_t code = 0;
        for (uint32_t i = 0; i < width; ++i, ++bit) {
            code |= (static_cast<uint8_t>(data[bit / 8]) >> bit % 8 & 1U) << i;
        }
        if (code == 257) return out;
        if (code == 256) {
            table.resize(258);
            for (size_t i = 0; i < 256; ++i) table[i] = {static_cast<uint8_t>(i)};
            width = 9;
        } else {
            if (previous != 256 && table.size() < 4096) {
                std::vector<uint8_t> entry = table[previous];
                entry.push_back(code < table.size() ? table[code][0] : entry[0]);
                table.push_back(std::move(entry));
            }
            if (code >= table.size()) break;
            out.insert(out.end(), table[code].begin(), table[code].end());
            if (table.size() == size_t{1} << width && width < 12) ++width;
        }
        previous = code;
    }
    ADD_FAILURE() << "no end code";
    return out;
}

Gif read_gif(std::string_view bytes) {
    Reader in{bytes};
    Gif gif;
    EXPECT_EQ(in.take(6), "GIF89a");
    gif.width = in.u16();
    gif.height = in.u16();
    EXPECT_EQ(in.take(3), std::string_view("\xF7\0\0", 3));
    for (uint32_t& colour : gif.palette) {
        colour = in.u16();
        colour |= in.u8() << 16;
    }
    EXPECT_EQ(in.take(19), std::string_view("\x21\xFF\x0BNETSCAPE2.0\x03\x01\0\0\0", 19));
    Pixels screen(size_t{gif.width} * gif.height);
    while (in.u8() == 0x21) {
        EXPECT_EQ(in.take(3), "\xF9\x04\x05");
        Gif::Image image{};
        image.delay = in.u16();
        EXPECT_EQ(in.take(3), std::string_view("\xFF\0\x2C", 3));
        image.left = in.u16();
        image.top = in.u16();
        image.width = in.u16();
        image.height = in.u16();
        EXPECT_EQ(in.take(2), std::string_view("\0\x08", 2));
        std::string data;
        while (const uint32_t size = in.u8()) data += in.take(size);
        image.indices = unpack(data);
        EXPECT_EQ(image.indices.size(), size_t{image.width} * image.height);
        for (size_t i = 0; i < image.indices.size(); ++i) {
            const size_t x = image.left + i % image.width, y = image.top + i / image.width;
            if (image.indices[i] != 255) screen.at(y * gif.width + x) = gif.palette[image.indices[i]];
        }
        gif.images.push_back(std::move(image));
        gif.shown.push_back(screen);
    }
    EXPECT_EQ(in.at, bytes.size());
    EXPECT_EQ(bytes.back(), '\x3B');
    return gif;
}

Pixels noise(Random& random, size_t size, uint32_t colours) {
    Pixels pixels(size);
    for (uint32_t& pixel : pixels) pixel = random.next() % colours * 0x010305;
    return pixels;
}

TEST(Gif, ShowsWhatItWasGiven) {
    Random random(7);
    // So much noise fills the table of codes more than once.
    std::vector<Pixels> frames{noise(random, 160 * 100, 200), noise(random, 160 * 100, 200), Pixels(160 * 100, 5)};
    const Gif gif = read_gif(wallpaper::encode_gif(frames, 160, 100, 1, 7));
    EXPECT_EQ(gif.shown, frames) << "few colours stay exact";
    EXPECT_EQ(gif.images[1].delay, 7);
    EXPECT_TRUE(std::ranges::is_sorted(gif.palette.begin(), gif.palette.begin() + 200));
}

TEST(Gif, WritesOnlyWhatChanged) {
    Pixels frame(20 * 10, 0xFF0000AA);
    std::vector<Pixels> frames{frame, frame, frame};
    frames[2][5 * 20 + 9] = 0xFF00BB00;
    const Gif gif = read_gif(wallpaper::encode_gif(frames, 20, 10, 2, 5));
    EXPECT_EQ(gif.width, 40);
    ASSERT_EQ(gif.images.size(), 3);
    const Gif::Image& same = gif.images[1];
    EXPECT_EQ(std::tie(same.left, same.top, same.width, same.height), std::make_tuple(0U, 0U, 2U, 2U));
    EXPECT_EQ(same.indices, std::vector<uint8_t>(4, 255));
    const Gif::Image& pixel = gif.images[2];
    EXPECT_EQ(std::tie(pixel.left, pixel.top, pixel.width, pixel.height), std::make_tuple(18U, 10U, 2U, 2U));
    EXPECT_EQ(gif.shown[2][11 * 40 + 19], 0x00BB00);
}

TEST(Gif, FindsColoursForManyFrames) {
    // Long animations are counted by every second frame: a colour of the others takes a free place, if there is one.
    for (const uint32_t colours : {100U, 255U}) {
        std::vector<Pixels> frames(26, Pixels(256));
        for (size_t i = 0; i < 256; ++i) frames[0][i] = static_cast<uint32_t>(i) % colours;
        frames[1][0] = 0x400000;
        const Gif gif = read_gif(wallpaper::encode_gif(frames, 16, 16, 1, 5));
        EXPECT_EQ(gif.shown[1][0], colours == 100 ? 0x400000 : 0);
    }
}

TEST(Gif, AsksForEveryFrameInOrder) {
    const Pixels frame(16);
    std::string asked; // a frame may build on the one before
    const auto source = [&](size_t i) -> const Pixels& {
        asked += static_cast<char>('A' + i);
        return frame;
    };
    (void)wallpaper::encode_gif(source, 26, 4, 4, 1, 5);
    EXPECT_EQ(asked, "ABCDEFGHIJKLMNOPQRSTUVWXYZABCDEFGHIJKLMNOPQRSTUVWXYZ");
}

TEST(Gif, ReducesManyColours) {
    Pixels gradient(64 * 64);
    for (uint32_t i = 0; i < gradient.size(); ++i) gradient[i] = colour::pixel(i % 64 * 4, i / 64 * 4, 90);
    const std::vector<Pixels> frames{gradient};
    const Gif gif = read_gif(wallpaper::encode_gif(frames, 64, 64, 1, 5));
    for (size_t i = 0; i < gradient.size(); ++i) {
        const RGB wanted = colour::unpacked(gradient[i]), got = colour::unpacked(gif.shown[0][i]);
        ASSERT_LE(std::abs(wanted.r - got.r) + std::abs(wanted.g - got.g) + std::abs(wanted.b - got.b), 30) << i;
    }
}

} // namespace
