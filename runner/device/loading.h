// Keeps the screen alive while the main thread is busy: before the App exists, and whenever a long bake reports how far
// it is.
#pragma once

#include "app/menus/loading_screen.h"
#include "runner/device/display.h"

#include <chrono>
#include <thread>

namespace runner {

struct LoadingHook {
    DisplayMailbox& mailbox;
    std::thread::id thread = std::this_thread::get_id(); // reports of other threads are none of the player's business
    std::chrono::steady_clock::time_point start = std::chrono::steady_clock::now();
    float last_progress = 1;
    uint32_t variant = 0; // another one for each bake
};

// Without a percentage.
void show_first_loading_frame(DisplayMailbox& mailbox);
// For the rest of the run; the mailbox must outlive every bake.
void install_loading_hook(DisplayMailbox& mailbox);
void draw_loading_frame(LoadingHook& hook, float progress);

} // namespace runner
