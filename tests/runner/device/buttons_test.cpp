#include "runner/device/buttons.h"

#include "engine/base/file.h"
#include "tests/runner/device/fake_screen.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <fcntl.h>
#include <unistd.h>

namespace {

struct Event {
    uint32_t time[2] = {};
    uint16_t type = 1;
    uint16_t code = 0;
    int32_t value = 0;
};

struct EventPipe : testing::Test {
    int ends[2];
    Buttons buttons;
    HeldButtons& held = buttons.held;

    EventPipe() { EXPECT_EQ(::pipe2(ends, O_NONBLOCK), 0); }
    ~EventPipe() override {
        ::close(ends[0]);
        ::close(ends[1]);
    }
    void send(uint16_t code, int32_t value, uint16_t type = 1) {
        const Event event{.type = type, .code = code, .value = value};
        EXPECT_EQ(::write(ends[1], &event, sizeof event), 16);
    }
    std::string poll() {
        miyoo::poll_buttons(ends[0], held);
        std::string names;
        for (const auto& [name, button] : BUTTON_NAMES) {
            if (held.*button) names += std::string(name) + " ";
        }
        return names;
    }
    // A frame of the console, and whether A was pressed in it, and pressed as an answer.
    std::pair<bool, bool> a_in_frame(float dt = 0.02F) {
        buttons.previous = held;
        poll();
        miyoo::find_hasty_presses(buttons, dt);
        return {buttons.pressed(&HeldButtons::a), buttons.answers(&HeldButtons::a)};
    }
};

} // namespace

TEST_F(EventPipe, DrivesTheButtons) {
    send(57, 1);
    send(103, 1);
    EXPECT_EQ(poll(), "up a ");
    EXPECT_EQ(poll(), "up a "); // nothing new
    send(57, 2);
    send(103, 0);
    EXPECT_EQ(poll(), "a ");
    send(28, 1); // within one frame
    send(28, 0);
    send(115, 1);   // the volume is no button
    send(29, 1, 4); // nor is a scan code
    EXPECT_EQ(poll(), "a start "); // a short press counts
    EXPECT_EQ(poll(), "a ");
    send(57, 0); // let go and pressed again within one frame
    send(57, 1);
    EXPECT_EQ(poll(), "");
    EXPECT_EQ(poll(), "a ");
    fake_key = 103;
    send(3, 0, 0); // the kernel's queue ran over
    EXPECT_EQ(poll(), "up ");
    fake_key.reset();
    send(3, 0, 0);
    EXPECT_EQ(poll(), "");
}

TEST_F(EventPipe, SkipsWhatWasPressedWhileNobodySawTheGame) {
    send(57, 1);
    EXPECT_EQ(poll(), "a ");
    for (const int32_t value : {0, 1, 0, 1}) send(57, value);
    send(103, 1);
    miyoo::skip_presses(ends[0], held);
    for (int frame = 0; frame < 2; ++frame) EXPECT_EQ(a_in_frame(), std::pair(false, false));
    EXPECT_TRUE(held.a && held.up);
    send(103, 0);
    send(57, 0);
    EXPECT_EQ(poll(), "");
}

TEST_F(EventPipe, TakesNoDoublePressForAnAnswer) {
    constexpr std::pair NOTHING{false, false}, PRESSED{true, false}, ANSWERED{true, true};
    a_in_frame(1);
    send(57, 1);
    EXPECT_EQ(a_in_frame(), ANSWERED);
    send(57, 0); // while that frame was saving
    send(57, 1);
    EXPECT_EQ(a_in_frame(1), NOTHING);
    EXPECT_EQ(a_in_frame(), PRESSED);
    for (const auto& [pause, expected] : {std::pair{0.2F, PRESSED}, {0.2F, PRESSED}, {0.3F, ANSWERED}}) {
        send(57, 0);
        a_in_frame();
        a_in_frame(pause); // also when it is a single frame
        send(57, 1);
        EXPECT_EQ(a_in_frame(), expected) << pause;
    }
    send(57, 0);
    a_in_frame(1);
    send(28, 1); // another button may ask, too
    a_in_frame();
    send(28, 0);
    send(57, 1);
    EXPECT_EQ(a_in_frame(), PRESSED);
    send(57, 0);
    EXPECT_EQ(poll(), "");
}

TEST_F(EventPipe, KnowsEveryKey) {
    constexpr uint16_t CODES[] = {103, 108, 105, 106, 57, 29, 42, 56, 18, 20, 15, 14, 28, 97};
    for (size_t i = 0; i < BUTTON_NAMES.size(); ++i) {
        send(CODES[i], 1);
        EXPECT_EQ(poll(), std::string(BUTTON_NAMES[i].name) + " ");
        send(CODES[i], 0);
        EXPECT_EQ(poll(), "");
    }
}

TEST(ButtonDevice, MayBeMissing) {
    const file::fs::path path = file::fs::temp_directory_path() / text::format("keplow-events-{}", ::getpid());
    ::setenv("KEPLOW_EVDEV", path.c_str(), 1);
    HeldButtons held{.a = true};
    const int missing = miyoo::open_buttons();
    EXPECT_LT(missing, 0);
    miyoo::poll_buttons(missing, held);
    EXPECT_TRUE(held.a);

    const Event release{.code = 57};
    ASSERT_TRUE(file::write(path, {reinterpret_cast<const char*>(&release), sizeof release}));
    const int device = miyoo::open_buttons();
    miyoo::poll_buttons(device, held);
    EXPECT_FALSE(held.a);
    ::close(device);
    ::unsetenv("KEPLOW_EVDEV");
    file::fs::remove(path);
}
