#include "engine/codec/inflate.h"

#include <gtest/gtest.h>

namespace {

// Builds a DEFLATE stream: numbers go lowest bit first, codes highest bit first.
struct Stream {
    std::string bytes;
    int used = 8;

    Stream& bit(int value) {
        if (used == 8) {
            bytes.push_back(0);
            used = 0;
        }
        bytes.back() = static_cast<char>(bytes.back() | value << used++);
        return *this;
    }
    Stream& number(uint32_t value, int size) {
        for (int i = 0; i < size; ++i) bit(value >> i & 1);
        return *this;
    }
    Stream& code(std::string_view digits) {
        for (const char digit : digits) bit(digit - '0');
        return *this;
    }
    // A code length of a dynamic block, or 16 to 18 for a repeat.
    Stream& length(int symbol) {
        for (int i = 4; i >= 0; --i) bit(symbol >> i & 1);
        return *this;
    }
    Stream& raw(std::string_view more) {
        bytes += more;
        used = 8;
        return *this;
    }
};

Stream fixed_block() { return Stream().number(1, 1).number(1, 2); }

constexpr std::string_view LETTER_A = "10010001", LETTER_B = "10010010", END = "0000000";

// A dynamic block whose code lengths are written as five plain bits each, see length().
Stream dynamic_block(uint32_t literal_count, uint32_t distance_count) {
    Stream out = Stream().number(1, 1).number(2, 2).number(literal_count - 257, 5).number(distance_count - 1, 5);
    out.number(15, 4);
    for (int i = 0; i < 19; ++i) out.number(5, 3);
    return out;
}

std::string unpacked(const Stream& stream, size_t limit = SIZE_MAX) {
    const Result<std::string> result = png::inflate(stream.bytes, limit);
    return result ? *result : result.error();
}

} // namespace

TEST(Inflate, UnpacksStoredAndFixedBlocks) {
    using namespace std::literals;
    EXPECT_EQ(unpacked(Stream().raw("\x01\0\0\x12\x34"sv)), ""); // the second size is not compared
    // A match of 258 at distance 1 repeats the letter before it.
    const Stream repeat = fixed_block().code(LETTER_A).code("11000101").code("00000").code(END);
    EXPECT_EQ(unpacked(repeat), std::string(259, 'a'));
    // A stored block starts at the next whole byte, and matches reach back over blocks.
    const Stream mixed = Stream().number(0, 1).number(1, 2).code(LETTER_A).code(END).number(0, 3).raw("\2\0\xFD\xFF"sv)
        .raw("bc").number(1, 1).number(1, 2).code("0000010").code("00010").code(END);
    EXPECT_EQ(unpacked(mixed), "abcabca");
}

TEST(Inflate, UnpacksDynamicBlocksWithTheLongestCodes) {
    // The bytes 0 to 12 have codes of 1 to 13 bits: 0, 10, 110, ... Those of 13 and 14, the end of the block and the
    // match of length 3 have 15 bits. Four distances have 2 bits each.
    Stream stream = dynamic_block(258, 4);
    for (int length = 1; length <= 13; ++length) stream.length(length);
    stream.length(15).length(15);
    stream.length(18).number(138 - 11, 7).length(18).number(93 - 11, 7).length(17).number(10 - 3, 3);
    stream.length(15).length(15).length(2).length(16).number(0, 2);

    const auto byte = [](size_t value) { return std::string(value, '1') + "0"; };
    const std::string ones(13, '1');
    stream.code(byte(12)).code(ones + "00").code(ones + "01").code(ones + "11").code("10");
    stream.code(byte(0)).code(byte(9)).code(byte(10)).code(ones + "10");
    EXPECT_EQ(unpacked(stream), std::string("\x0C\x0D\x0E\x0C\x0D\x0E\0\x09\x0A", 9));
}

TEST(Inflate, StopsAtTheLimit) {
    const Stream cut = fixed_block().code(LETTER_A).code("11000101").code("00000");
    EXPECT_EQ(unpacked(cut, 100), std::string(100, 'a'));
    EXPECT_EQ(unpacked(cut, 259), std::string(259, 'a'));
    EXPECT_EQ(unpacked(cut, 260), "inflate: unexpected end");
}

TEST(Inflate, NamesWhatIsWrong) {
    using namespace std::literals;
    // All 32 distances have codes, though the last two mean nothing. A repeat may run past the last length.
    Stream bad_distance = dynamic_block(258, 32);
    bad_distance.length(2).length(18).number(138 - 11, 7).length(18).number(117 - 11, 7).length(2).length(2).length(5);
    for (int i = 0; i < 6; ++i) bad_distance.length(16).number(3, 2);
    bad_distance.code("00").code("10").code("11110");
    Stream overrun = dynamic_block(257, 1);
    for (int i = 0; i < 2; ++i) overrun.length(18).number(127, 7);
    const struct {
        Stream stream;
        std::string_view error;
    } cases[] = {
        {Stream(), "inflate: unexpected end"},
        {fixed_block().code(LETTER_A), "inflate: unexpected end"},
        {Stream().number(7, 3), "inflate: bad block type"},
        {Stream().raw("\x01\x01\0\xFE"sv), "inflate: bad stored block"},
        {Stream().raw("\x01\x02\0\xFD\xFFx"sv), "inflate: stored block overrun"},
        {fixed_block().code("11000110"), "inflate: bad length"},
        {fixed_block().code(LETTER_B).code("0000001").code("00001"), "inflate: distance too far"},
        {fixed_block().code(LETTER_B).code("0000001").code("11110").number(0, 16), "inflate: bad huffman code"},
        {bad_distance, "inflate: bad distance"},
        {overrun, "inflate: code lengths overrun"},
        {dynamic_block(257, 1).length(16), "inflate: repeat at 0"},
        {dynamic_block(257, 1).length(31).number(0, 16), "inflate: bad huffman code"},
    };
    for (const auto& [stream, error] : cases) EXPECT_EQ(unpacked(stream), error);
}
