#include "app/update/status.h"

#include "engine/base/core_worker.h"

#include <thread>
#include <utility>

namespace ota {

OtaStatus status_snapshot(SharedOtaStatus& shared) {
    const std::lock_guard guard(shared.lock);
    return shared.status;
}

void set_status(SharedOtaStatus& shared, OtaStatus status) {
    const std::lock_guard guard(shared.lock);
    std::swap(shared.status, status); // the old one goes when the lock is free again
}

void start_worker(const std::shared_ptr<SharedOtaStatus>& shared, OtaStatus::State failure,
                  std::function<void(SharedOtaStatus&)> work) {
    try {
        std::thread([shared, failure, work = std::move(work)]() noexcept {
            pixel_core::use_all_cores();
            try {
                work(*shared);
            } catch (...) {
                set_status(*shared, {.state = failure, .text = "out of memory"});
            }
        }).detach();
    } catch (...) {
        set_status(*shared, {.state = failure, .text = "failed to spawn thread"});
    }
}

} // namespace ota
