#include "runner/device/device_loop.h"
#include "runner/device/display.h"

#include "engine/base/file.h"
#include "runner/device/thread.h"
#include "tests/runner/device/fake_screen.h"

#include <gtest/gtest.h>

#include <cstdlib>

#include <unistd.h>

namespace {

constexpr uint32_t BLACK = 0xFF000000;

struct FakeScreen : testing::Test {
    file::fs::path path = file::fs::temp_directory_path() / text::format("keplow-screen-{}", ::getpid());

    FakeScreen() {
        fake_mode.reset();
        ::setenv("KEPLOW_FB", path.c_str(), 1);
        EXPECT_TRUE(file::write(path, std::string(2 * 640 * 480 * 4, '\0')));
    }
    ~FakeScreen() override {
        fake_mode.reset();
        ::unsetenv("KEPLOW_FB");
        file::fs::remove(path);
    }
};

// Every pixel says where it stands: its column in red and its row in green and blue.
Canvas coordinates() {
    Canvas frame;
    for (uint32_t i = 0; i < FRAME_PIXELS; ++i) frame[i] = i % 360 / 2 | (i / 360) << 8;
    return frame;
}
uint32_t shown(uint32_t column, uint32_t row) { return BLACK | column / 2 << 16 | (row & 0xFF) << 8 | row >> 8; }

uint32_t at(const miyoo::ScreenImage& screen, size_t x, size_t y) { return screen.pixels[y * 640 + x]; }

void wait_until_shown(DisplayMailbox& mailbox) {
    while (true) {
        {
            const std::lock_guard guard(mailbox.lock);
            if (mailbox.spare && !mailbox.pending) return;
        }
        std::this_thread::yield();
    }
}

} // namespace

TEST(Display, ScalesAndTurnsTheFrame) {
    const Canvas frame = coordinates();
    miyoo::ScreenImage upright(false);
    miyoo::draw_frame(upright, frame, true);
    miyoo::ScreenImage turned(true);
    miyoo::draw_frame(turned, frame, true);
    for (const auto& [x, y, column, row] : {std::array{0, 0, 0, 0}, {1, 1, 0, 0}, {2, 2, 1, 1}, {639, 479, 359, 279}}) {
        EXPECT_EQ(at(upright, x, y), shown(column, row)) << x << " " << y;
        EXPECT_EQ(at(turned, 639 - x, 479 - y), shown(column, row)) << x << " " << y;
    }
}

TEST(Display, CentresTheFrameOnBlack) {
    const Canvas frame = coordinates();
    for (const bool rotated : {false, true}) {
        miyoo::ScreenImage screen(rotated);
        miyoo::draw_frame(screen, Canvas(0xFFFFFFFF), true);
        miyoo::draw_frame(screen, frame, false);
        EXPECT_EQ(at(screen, 140, 100), rotated ? shown(359, 279) : shown(0, 0));
        EXPECT_EQ(at(screen, 499, 100), rotated ? shown(0, 279) : shown(359, 0));
        EXPECT_EQ(at(screen, 499, 379), rotated ? shown(0, 0) : shown(359, 279));
        for (const auto& [x, y] : {std::pair{0, 0}, {139, 100}, {500, 100}, {140, 99}, {140, 380}, {639, 479}}) {
            EXPECT_EQ(at(screen, x, y), BLACK) << x << " " << y;
        }
        screen.pixels[0] = 1; // the border is drawn once
        miyoo::draw_frame(screen, frame, false);
        EXPECT_EQ(at(screen, 0, 0), 1U);
    }
}

TEST(Display, CopiesToTheVisibleLinesAndNoFarther) {
    miyoo::ScreenImage screen(false);
    for (uint32_t i = 0; i < screen.pixels.size(); ++i) screen.pixels[i] = i + 1;
    for (const size_t stride : {640U, 656U}) {
        std::vector<uint32_t> memory(stride * 600);
        miyoo::copy_to_memory(screen, memory, 120, stride);
        EXPECT_EQ(memory[120 * stride - 1], 0U);
        EXPECT_EQ(memory[120 * stride], 1U);
        EXPECT_EQ(memory[121 * stride - 1], stride == 640 ? 640U : 0U);
        EXPECT_EQ(memory[121 * stride], 641U);
        EXPECT_EQ(memory[599 * stride + 639], 640U * 480);

        memory.assign(stride * 600, 0);
        miyoo::copy_to_memory(screen, std::span(memory).first(stride * 599 + 639), 120, stride); // one pixel short
        EXPECT_EQ(memory[598 * stride + 639], 640U * 479);
        EXPECT_EQ(memory[599 * stride], 0U);
    }
}

TEST_F(FakeScreen, ShowsTheNewestFrameUntilItIsClosed) {
    fake_mode = {640, 480, 32};
    miyoo::Framebuffer framebuffer = miyoo::open_framebuffer().value();
    const std::span<uint32_t> visible = framebuffer.memory.subspan(640 * 480);
    DisplayMailbox mailbox;
    miyoo::present_frame(mailbox, Canvas(0xFF0000FF), true);
    miyoo::present_frame(mailbox, Canvas(0xFF00FF00), true); // before anybody has looked
    EXPECT_FALSE(mailbox.spare);
    std::thread display = miyoo::start_thread([&] { miyoo::display_thread(mailbox, framebuffer, true); });
    wait_until_shown(mailbox);
    EXPECT_EQ(visible.front(), 0xFF00FF00);
    EXPECT_EQ(framebuffer.memory.front(), 0U);

    miyoo::present_frame(mailbox, Canvas(0xFFFF0000), false);
    wait_until_shown(mailbox);
    EXPECT_EQ(visible.front(), BLACK);
    EXPECT_EQ(visible[640 * 240 + 320], 0xFF0000FF);
    miyoo::close_mailbox(mailbox);
    display.join();

    miyoo::present_frame(mailbox, Canvas(0xFFFFFFFF), true); // too late
    miyoo::display_thread(mailbox, framebuffer, true);
    EXPECT_EQ(visible.front(), BLACK);
    miyoo::close_framebuffer(framebuffer);
}

TEST_F(FakeScreen, SaysWhyThereIsNone) {
    const auto failure = [] { return runner::play_on_device({}, 0).error(); };
    EXPECT_EQ(failure(), "FBIOGET_VSCREENINFO failed");
    fake_mode = {720, 480, 32};
    EXPECT_EQ(failure(), "unsupported fb0 mode: 720x480 @ 32bpp");
    fake_mode = {640, 480, 16};
    EXPECT_EQ(failure(), "unsupported fb0 mode: 640x480 @ 16bpp");
    ::setenv("KEPLOW_FB", "/no/screen", 1);
    EXPECT_EQ(failure(), "open /no/screen: No such file or directory");
    fake_mode = {640, 480, 32};
    ::setenv("KEPLOW_FB", "/dev/null", 1);
    EXPECT_EQ(failure(), "mmap /dev/null failed: No such device");
}

TEST(Display, IsTurnedUnlessToldOtherwise) {
    EXPECT_TRUE(miyoo::screen_is_rotated());
    ::setenv("KEPLOW_NO_ROTATE", "yes", 1);
    EXPECT_TRUE(miyoo::screen_is_rotated());
    ::setenv("KEPLOW_NO_ROTATE", "1", 1);
    EXPECT_FALSE(miyoo::screen_is_rotated());
    ::unsetenv("KEPLOW_NO_ROTATE");
}
