#include "engine/render/load_progress.h"

#include "engine/base/number.h"

#include <mutex>
#include <utility>

namespace {

struct HookSlot {
    std::mutex lock;
    std::function<void(float)> hook;
};

// Never destroyed: a thread may still report while the program ends.
HookSlot& hook_slot() {
    static HookSlot& slot = *new HookSlot;
    return slot;
}

} // namespace

std::function<void(float)> install_load_progress_hook(std::function<void(float)> hook) {
    HookSlot& slot = hook_slot();
    const std::lock_guard guard(slot.lock);
    return std::exchange(slot.hook, std::move(hook));
}

void report_load_progress(float fraction) {
    HookSlot& slot = hook_slot();
    const std::unique_lock guard(slot.lock, std::try_to_lock);
    if (guard && slot.hook) slot.hook(num::clamp(fraction, 0.0F, 1.0F));
}
