#include "engine/base/text.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

TEST(Text, WritesTheShortestDigitsWithoutAnExponent) {
    const std::pair<double, const char*> cases[] = {
        {0, "0"}, {-0.0, "-0"}, {0.1, "0.1"}, {3, "3"}, {-2.5, "-2.5"}, {0.00000015, "0.00000015"},
        {1e15, "1000000000000000"}, {1e21, "1000000000000000000000"}, {123456.789, "123456.789"}, {1e-7, "0.0000001"},
    };
    for (const auto& [value, written] : cases) EXPECT_EQ(text::number(value), written);
    EXPECT_EQ(text::number(0.1F), "0.1");
    EXPECT_EQ(text::number(1e300).size(), 301U);
    EXPECT_EQ(text::number(2.675, 2), "2.67");
}

TEST(Text, ReadsDecimalNumbersOnly) {
    const double infinity = std::numeric_limits<double>::infinity();
    const std::pair<const char*, double> good[] = {
        {"+2.5", 2.5}, {".5", 0.5}, {"5.", 5}, {"-1e3", -1000}, {"1e400", infinity}, {"-1e400", -infinity},
        {"1e-400", 0}, {"INF", infinity}, {"0.0001e999999999999999999999", infinity}, {"123e-999999999999999999999", 0},
    };
    for (const auto& [written, value] : good) EXPECT_EQ(text::read_f64(written), value) << written;
    EXPECT_TRUE(std::isnan(text::read_f64("nan").value()));
    for (const char* bad : {"", "+", "0x10", "1,5", " 1", "1 ", "+-1", "nan(1)", "1e"}) EXPECT_FALSE(text::read_f64(bad)) << bad;
    EXPECT_FALSE(text::read_u64("-1"));
    EXPECT_EQ(text::read_u64("+12"), 12U);
}

TEST(Text, FormatsByPattern) {
    EXPECT_EQ(text::format("{} of {}: {{}}", 3, "ten"), "3 of ten: {}");
    EXPECT_EQ(text::format("{:02}:{:02X} {:.2}|{:>6.1}|{:<4}|{:>4}|{:3}|{:04}", 7, 171, 1.005F, -2.25, "ab", "cd", 5, -5),
              "07:AB 1.00|  -2.2|ab  |  cd|  5|-005");
}

TEST(Text, TrimsUnicodeBlanksAndCutsWholeCharacters) {
    EXPECT_EQ(text::trim("\u00a0\u3000 a b\t\u2003"), "a b");
    EXPECT_EQ(text::trim(" \u2003 "), "");
    EXPECT_EQ(text::first_bytes("a\u20acb", 3), "a");
    EXPECT_EQ(text::first_chars("a\u20acb", 2), "a\u20ac");
    EXPECT_EQ(text::char_count("\u20ac\U0001F600"), 2U);
    EXPECT_EQ(text::words("  one\u00a0two ").size(), 2U);
    EXPECT_EQ(text::lines("a\r\nb\n\nc\n").size(), 4U);
}

TEST(Text, FindsMalformedUtf8) {
    for (const char* bad : {"\x80", "\xC0\xAF", "\xE0\x80\x80", "\xED\xA0\x80", "\xF4\x90\x80\x80", "\xE2\x82", "a\xFF"}) {
        EXPECT_FALSE(text::is_utf8(bad));
        EXPECT_TRUE(text::is_utf8(text::to_utf8(bad)));
    }
    EXPECT_TRUE(text::is_utf8("\U0010FFFF\uFFFD\x7F"));
}
