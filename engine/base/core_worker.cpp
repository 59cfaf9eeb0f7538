#include "engine/base/core_worker.h"

#include <atomic>
#include <condition_variable>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <mutex>
#include <string_view>
#include <system_error>
#include <thread>
#include <utility>

#include <pthread.h>
#include <sched.h>
#include <unistd.h>

namespace pixel_core {
namespace {

// A hand-over comes several times a frame, a few microseconds after the last: both sides look this often before
// they sleep.
constexpr int WORKER_SPINS = 2000;
constexpr int CALLER_SPINS = 4000;
constexpr size_t WORKER_STACK = 2 << 20;

enum class JobState { Idle, Posted, Done };

// Where one side sleeps until the other has moved the job's state on.
struct Bed {
    std::mutex lock;
    std::condition_variable wake;
    std::atomic<bool> taken = false;
};

struct CoreWorkerSlot {
    std::mutex post_lock; // held by a caller from posting its job until it has seen it done
    std::atomic<JobState> state = JobState::Idle;
    const FunctionRef<void()>* job = nullptr; // on the caller's stack; the worker reads it once `state` is Posted
    Bed worker;
    Bed caller;
};

// Never destroyed: the worker still sleeps in it while the program ends.
CoreWorkerSlot& core_worker_slot() {
    static CoreWorkerSlot& slot = *new CoreWorkerSlot;
    return slot;
}

void spin_hint() {
#if defined(__x86_64__) || defined(__i386__)
    __builtin_ia32_pause();
#elif defined(__arm__) || defined(__aarch64__)
    asm volatile("yield");
#endif
}

// No wake-up is lost: a sleeper takes its bed before it looks at the state again, and the other side changes the
// state before it looks at the bed.
void wait_for(const std::atomic<JobState>& state, JobState wanted, int spins, Bed& bed) {
    for (int i = 0; i < spins; ++i) {
        if (state == wanted) return;
        spin_hint();
    }
    bed.taken = true;
    {
        std::unique_lock guard(bed.lock);
        bed.wake.wait(guard, [&] { return state == wanted; });
    }
    bed.taken = false;
}

void move_on(std::atomic<JobState>& state, JobState next, Bed& bed) {
    state = next;
    if (!bed.taken) return;
    const std::lock_guard guard(bed.lock);
    bed.wake.notify_one();
}

bool environment_is(const char* name, std::string_view value) {
    const char* found = std::getenv(name);
    return found && found == value;
}

// On the handheld the two threads have a core each. Where there are more, others may keep those two busy.
bool pins_cores() {
    static const bool pins = std::getenv("KP_PIN_CORES") ? !environment_is("KP_PIN_CORES", "0")
                                                         : sysconf(_SC_NPROCESSORS_CONF) == 2;
    return pins;
}

// A machine without that core leaves the thread where it is.
void pin_thread(int core) {
    cpu_set_t cores;
    CPU_ZERO(&cores);
    CPU_SET(core, &cores);
    sched_setaffinity(0, sizeof cores, &cores);
}

void* core_worker_loop(void*) noexcept {
    pthread_setname_np(pthread_self(), "kp-core-worker");
    if (pins_cores()) pin_thread(1);
    CoreWorkerSlot& slot = core_worker_slot();
    while (true) {
        wait_for(slot.state, JobState::Posted, WORKER_SPINS, slot.worker);
        (*slot.job)();
        move_on(slot.state, JobState::Done, slot.caller);
        while (slot.state == JobState::Done) spin_hint();
    }
}

void spawn_core_worker() {
    if (pins_cores()) pin_thread(0);
    pthread_attr_t attributes;
    pthread_attr_init(&attributes);
    pthread_attr_setstacksize(&attributes, WORKER_STACK);
    pthread_attr_setdetachstate(&attributes, PTHREAD_CREATE_DETACHED);
    pthread_t worker;
    if (const int error = pthread_create(&worker, &attributes, core_worker_loop, nullptr)) {
        std::fprintf(stderr, "spawn kp-core-worker: %s\n", std::strerror(error));
        std::abort();
    }
    pthread_attr_destroy(&attributes);
}

void post_core_job(CoreWorkerSlot& slot, const FunctionRef<void()>& job) {
    static std::once_flag started;
    std::call_once(started, spawn_core_worker);
    slot.job = &job;
    move_on(slot.state, JobState::Posted, slot.worker);
}

void wait_core_worker(CoreWorkerSlot& slot) {
    wait_for(slot.state, JobState::Done, CALLER_SPINS, slot.caller);
    slot.state = JobState::Idle;
}

} // namespace

void share_work(FunctionRef<void()> own, FunctionRef<void()> workers) noexcept {
    if (single_core_mode()) {
        own();
        workers();
        return;
    }
    CoreWorkerSlot& slot = core_worker_slot();
    const std::lock_guard hold(slot.post_lock);
    post_core_job(slot, workers);
    own();
    wait_core_worker(slot);
}

void share_items(size_t count, FunctionRef<void(size_t item, bool on_helper)> work) {
    std::atomic<size_t> next = 0;
    const auto take_items = [&](bool on_helper) {
        for (size_t item = next++; item < count; item = next++) work(item, on_helper);
    };
    std::jthread helper;
    if (count > 1 && !single_core_mode()) {
        try {
            helper = std::jthread([&] {
                use_all_cores();
                take_items(true);
            });
        } catch (const std::system_error&) { // this thread does it all
        }
    }
    take_items(false);
}

bool single_core_mode() {
    static const bool single = environment_is("KP_SINGLE_CORE", "1");
    return single;
}

void use_all_cores() {
    cpu_set_t cores;
    std::memset(&cores, 0xFF, sizeof cores);
    sched_setaffinity(0, sizeof cores, &cores);
}

bool run_detached(std::move_only_function<void()> work) {
    try {
        std::thread([work = std::move(work)]() mutable noexcept {
            use_all_cores();
            try {
                work();
            } catch (...) {
                return;
            }
        }).detach();
        return true;
    } catch (const std::system_error&) {
        return false;
    }
}

} // namespace pixel_core
