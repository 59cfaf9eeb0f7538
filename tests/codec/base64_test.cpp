#include "engine/codec/base64.h"

#include <gtest/gtest.h>

TEST(Base64, FillsUpTheLastGroup) {
    EXPECT_EQ(base64::encode(""), "");
    EXPECT_EQ(base64::encode("f"), "Zg==");
    EXPECT_EQ(base64::encode("fo"), "Zm8=");
    EXPECT_EQ(base64::encode("foo"), "Zm9v");
    EXPECT_EQ(base64::encode("\xFB\xFF\xBF\x80"), "+/+/gA==");
}
