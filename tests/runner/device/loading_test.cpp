#include "runner/device/loading.h"

#include <gtest/gtest.h>

TEST(LoadingScreen, LooksLikeTheGameThatStarts) {
    DisplayMailbox mailbox;
    LOADING_STYLE = 6;
    runner::show_first_loading_frame(mailbox);
    LOADING_STYLE = -1;
    Canvas expected(0xFFE2F1F6);
    logo::draw_loading_screen(expected, {SignStyle::Hillside, 1}, 0, std::nullopt);
    EXPECT_TRUE(mailbox.pending == expected);
    EXPECT_TRUE(mailbox.full_screen);
}

TEST(LoadingScreen, KeepsItsLookDuringABake) {
    DisplayMailbox mailbox;
    runner::LoadingHook hook{mailbox};
    bool changed = false;
    for (int bake = 0; bake < 40; ++bake) {
        const uint32_t before = hook.variant;
        runner::draw_loading_frame(hook, 0.1F);
        changed |= hook.variant != before;
        const uint32_t during = hook.variant;
        runner::draw_loading_frame(hook, 0.1F);
        runner::draw_loading_frame(hook, 0.9F);
        EXPECT_EQ(hook.variant, during);
    }
    EXPECT_TRUE(changed);
    EXPECT_TRUE(mailbox.pending);
}

TEST(LoadingScreen, IgnoresBakesOfOtherThreads) {
    DisplayMailbox mailbox;
    runner::LoadingHook hook{mailbox};
    std::thread([&] { runner::draw_loading_frame(hook, 0.5F); }).join();
    EXPECT_FALSE(mailbox.pending);
    EXPECT_EQ(hook.last_progress, 1);
}
