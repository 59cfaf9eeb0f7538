#include "engine/base/table.h"

#include <gtest/gtest.h>

#include <cstdint>

namespace {

enum class Side : uint8_t { left, right };

// A table stops the build for a kind that was added behind its last row only as long as the compiler tells names from
// numbers.
TEST(Table, KnowsWhichValuesHaveAName) {
    EXPECT_TRUE(is_enumerator<Side::right>());
    EXPECT_FALSE(is_enumerator<Side{2}>());
}

} // namespace
