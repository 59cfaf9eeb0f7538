// The threads of the device layer.
#pragma once

#include "engine/base/core_worker.h"
#include "engine/base/result.h"

#include <system_error>
#include <thread>
#include <utility>

namespace miyoo {

// May run on any core, and ends quietly when something breaks in it.
template <class Body>
std::thread start_thread(Body body) {
    try {
        return std::thread([body = std::move(body)]() mutable noexcept {
            pixel_core::use_all_cores();
            try {
                body();
            } catch (...) {
                return; // the program goes on without what the thread did
            }
        });
    } catch (const std::system_error&) {
        stop_program("failed to spawn thread");
    }
}

} // namespace miyoo
