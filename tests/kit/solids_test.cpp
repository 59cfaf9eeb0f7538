#include "engine/kit/solids.h"

#include <gtest/gtest.h>

namespace {

TEST(KitSolids, AProfileRunsStraightBetweenItsRadii) {
    const float radii[] = {1, 3, 2};
    const struct {
        size_t count;
        float t;
        float radius;
    } cases[] = {{1, 0.5F, 1}, {2, 0.25F, 1.5F}, {2, 2, 3}, {2, -1, 1}, {3, 0.75F, 2.5F}, {3, 1, 2}};
    for (const auto& [count, t, radius] : cases) {
        EXPECT_EQ(kit::profile_at(std::span(radii).first(count), t), radius) << count << ' ' << t;
    }
}

} // namespace
