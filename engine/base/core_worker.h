// The second processor core's part in every frame. One thread, "kp-core-worker", lives as long as the program and
// does half of a picture's rows while the thread that asks does the other half.
#pragma once

#include "engine/base/function_ref.h"

#include <cstddef>
#include <functional>

namespace pixel_core {

// Runs `own` on the calling thread and `workers` on the core worker, and returns when both are done. They must
// write different memory, and neither may share its work again. Any thread may ask; one is served after the other.
// In single-core mode the caller runs `own`, then `workers`. An exception in either ends the program.
void share_work(FunctionRef<void()> own, FunctionRef<void()> workers) noexcept;

// Calls work(item, on_helper) for every item up to `count`, on this thread and on a new one: whoever is free takes the
// next item. For work that takes long, or that shares its own work.
void share_items(size_t count, FunctionRef<void(size_t item, bool on_helper)> work);

// KP_SINGLE_CORE=1: there is no worker.
bool single_core_mode();

// On a machine with two cores the first thread that shares work is bound to one of them, and every thread it starts
// inherits that. KP_PIN_CORES=1 binds it on any machine, KP_PIN_CORES=0 on none. Call this first thing in each new
// thread, so that the system may place it anywhere.
void use_all_cores();

// Runs `work` on a new thread that may use all cores and that nobody waits for. An exception ends it in silence: what
// `work` holds goes, and whoever has the other end of its channel finds it closed. False when there is no thread.
bool run_detached(std::move_only_function<void()> work);

} // namespace pixel_core
