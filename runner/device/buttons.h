// The handheld's buttons: a keyboard to Linux, read from its event device.
#pragma once

#include "engine/game/buttons.h"

namespace miyoo {

// The descriptor of $KEPLOW_EVDEV, or of the handheld's usual device; -1 when there is none.
int open_buttons();
// Brings the held buttons up to date with everything that has happened since the last call.
void poll_buttons(int device, HeldButtons& held);
// The same, but the presses since then count for nothing.
void skip_presses(int device, HeldButtons& held);
// Tells whether a press is hasty, after each poll. `dt`: seconds since the last one.
void find_hasty_presses(Buttons& buttons, float dt);

} // namespace miyoo
