#include "app/export/png_file.h"
#include "engine/codec/png_dec.h"

#include <gtest/gtest.h>

#include <unistd.h>

namespace {

struct PngFile : testing::Test {
    file::fs::path path = file::fs::temp_directory_path() / text::format("keplow-{}.png", ::getpid());
    ~PngFile() override { file::fs::remove(path); }
};

} // namespace

TEST_F(PngFile, HoldsThePictureUncompressed) {
    struct Case {
        uint32_t width, height;
        size_t size;
    };
    constexpr size_t FRAME = 8 + 25 + 12 + 2 + 4 + 12; // all but the blocks
    const Case cases[] = {
        {360, 280, 302768},
        {1, 1, FRAME + 5 + 4},
        {1456, 15, FRAME + 5 + 65535}, // one full block
        {5, 4096, FRAME + 10 + 65536}, // and one byte more
    };
    for (const auto& [width, height, size] : cases) {
        std::vector<uint32_t> pixels(size_t{width} * height);
        for (size_t i = 0; i < pixels.size(); ++i) pixels[i] = static_cast<uint32_t>(i * 2654435761U);
        ASSERT_TRUE(exports::write_png_file(path, width, height, pixels));
        EXPECT_EQ(file::fs::file_size(path), size);

        const DecodedImage image = png_dec::load_file(path).value();
        ASSERT_EQ(image.width, width);
        ASSERT_EQ(image.height, height);
        for (size_t i = 0; i < pixels.size(); ++i) {
            const uint8_t* rgb = &image.pixels[i * 4];
            ASSERT_EQ(rgb[0] | rgb[1] << 8 | rgb[2] << 16, static_cast<int>(pixels[i] & 0xFFFFFF)) << i;
        }
    }
}

TEST_F(PngFile, SaysWhyItCannotBeWritten) {
    const uint32_t pixel = 0;
    EXPECT_EQ(exports::write_png_file(path / "no" / "folder", 1, 1, {&pixel, 1}).error(), "No such file or directory");
}
