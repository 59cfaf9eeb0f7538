#include "engine/base/letter_case.h"

#include <gtest/gtest.h>

TEST(LetterCase, CoversEveryScript) {
    EXPECT_EQ(text::lower_case("Ab1 ÀÉŸ ẞ ΆΣ ЖЁ Ǆǅ İ 𐐀 日"), "ab1 àéÿ ß άσ жё ǆǆ i\u0307 𐐨 日");
    EXPECT_EQ(text::upper_case("Ab1 àéÿ ß άς жё ǆǅ i 𐐨 日"), "AB1 ÀÉŸ SS ΆΣ ЖЁ ǄǄ I 𐐀 日");
}
