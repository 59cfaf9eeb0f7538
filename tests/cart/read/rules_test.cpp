#include "tests/cart/read/read_blocks.h"

#include <gtest/gtest.h>

namespace {

TEST(CartRules, KeepWhatHasAnEventAndAnAction) {
    const CartRecord cart = read_blocks(R"({"logic": [
        {"when": "Collect All", "do": "win", "of": " GEM ", "at": 5000, "amount": "-500", "text": "Well\ndone"},
        {"when": "time"}, {"do": "win"}, 7,
        {"when": "time", "do": "spawn", "what": "abcdefghijklmnopqrstu", "at": 0}]})",
                                        cart::read_rules);
    const std::vector<CartRule> expected{{"collect_all", "gem", "win", "", "Welldone", 999, -100},
                                         {"time", "", "spawn", "abcdefghijklmnop", "", 0.5F, 10}};
    EXPECT_EQ(cart.rules, expected);
}

} // namespace
