#include "runner/device/buttons.h"

#include "engine/base/text.h"

#include <algorithm>
#include <cstdlib>

#include <fcntl.h>
#include <linux/input.h>
#include <sys/ioctl.h>
#include <unistd.h>

namespace miyoo {

namespace {

// As the handheld's 32-bit kernel writes it; <linux/input.h> has the record of the machine that compiles.
struct InputEvent {
    uint32_t seconds;
    uint32_t microseconds;
    uint16_t type;
    uint16_t code;
    int32_t value; // 0 released, 1 pressed, 2 repeated
};
static_assert(sizeof(InputEvent) == 16);

struct Key {
    uint16_t code;
    Button button;
};

constexpr std::array<Key, 14> KEYS = {{
    {KEY_UP, &HeldButtons::up},
    {KEY_DOWN, &HeldButtons::down},
    {KEY_LEFT, &HeldButtons::left},
    {KEY_RIGHT, &HeldButtons::right},
    {KEY_SPACE, &HeldButtons::a},
    {KEY_LEFTCTRL, &HeldButtons::b},
    {KEY_LEFTSHIFT, &HeldButtons::x},
    {KEY_LEFTALT, &HeldButtons::y},
    {KEY_E, &HeldButtons::l1},
    {KEY_T, &HeldButtons::r1},
    {KEY_TAB, &HeldButtons::l2},
    {KEY_BACKSPACE, &HeldButtons::r2},
    {KEY_ENTER, &HeldButtons::start},
    {KEY_RIGHTCTRL, &HeldButtons::select},
}};

// What is down now, for when the kernel's queue has run over: what was pressed or let go meanwhile isn't told.
HeldButtons read_down(int device) {
    std::array<uint8_t, KEY_CNT / 8> keys{}; // a bit for each
    HeldButtons down;
    if (::ioctl(device, EVIOCGKEY(keys.size()), keys.data()) < 0) return down;
    for (const Key& key : KEYS) down.*key.button = (keys[key.code / 8] >> key.code % 8 & 1) != 0;
    return down;
}

} // namespace

int open_buttons() {
    const char* set = std::getenv("KEPLOW_EVDEV");
    const char* path = set && text::is_utf8(set) ? set : "/dev/input/event0";
    return ::open(path, O_RDONLY | O_NONBLOCK | O_CLOEXEC);
}

// A press is seen however busy the game was: if the button is up again by now, it is down for one frame, and if it was down
// in the frame before, it is up for one first.
void poll_buttons(int device, HeldButtons& held) {
    if (device < 0) return;
    static HeldButtons down;    // as the last event left them
    static HeldButtons waiting; // those with a press that no frame has seen yet
    InputEvent event;
    while (::read(device, &event, sizeof event) == sizeof event) {
        if (event.type == EV_SYN && event.code == SYN_DROPPED) {
            down = read_down(device);
            waiting = {};
        }
        if (event.type != EV_KEY) continue;
        const auto key = std::ranges::find(KEYS, event.code, &Key::code);
        if (key == KEYS.end()) continue;
        if (event.value == 1) waiting.*key->button = true;
        down.*key->button = event.value != 0;
    }
    for (const Key& key : KEYS) {
        const bool is_seen = waiting.*key.button && !(held.*key.button);
        held.*key.button = is_seen || (down.*key.button && !(waiting.*key.button));
        if (is_seen) waiting.*key.button = false;
    }
}

void skip_presses(int device, HeldButtons& held) {
    for (int poll = 0; poll < 2; ++poll) poll_buttons(device, held); // a press may be seen one frame late
}

void find_hasty_presses(Buttons& buttons, float dt) {
    constexpr float HASTY = 0.3F; // seconds
    static float seen = 0;        // for how long what the last press asked has been in the picture
    static bool unseen = false;   // it came in the last frame, which may have taken long to save
    seen = unseen ? 0 : seen + dt;
    buttons.hasty = seen < HASTY;
    unseen = std::ranges::any_of(KEYS, [&](const Key& key) { return buttons.pressed(key.button); });
}

} // namespace miyoo
