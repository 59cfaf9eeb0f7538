#include "runner/device/buttons.h"

#include "engine/base/text.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include <fcntl.h>
#include <linux/input-event-codes.h>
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

} // namespace

int open_buttons() {
    const char* set = std::getenv("KEPLOW_EVDEV");
    const char* path = set && text::is_utf8(set) ? set : "/dev/input/event0";
    return ::open(path, O_RDONLY | O_NONBLOCK | O_CLOEXEC);
}

// A button that went down and up again since the last frame, as the game was busy, still counts: it is up one frame later.
void poll_buttons(int device, HeldButtons& held) {
    if (device < 0) return;
    static HeldButtons up_later;
    for (const Key& key : KEYS) {
        if (std::exchange(up_later.*key.button, false)) held.*key.button = false;
    }
    HeldButtons went_down;
    InputEvent event;
    while (::read(device, &event, sizeof event) == sizeof event) {
        if (event.type != EV_KEY) continue;
        const auto key = std::ranges::find(KEYS, event.code, &Key::code);
        if (key == KEYS.end()) continue;
        if (event.value != 0) {
            went_down.*key->button = went_down.*key->button || !(held.*key->button);
            held.*key->button = true;
            up_later.*key->button = false;
        } else if (went_down.*key->button) {
            up_later.*key->button = true;
        } else {
            held.*key->button = false;
        }
    }
}

} // namespace miyoo
