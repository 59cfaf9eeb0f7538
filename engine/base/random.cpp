/*
 * Draws eight bytes from /dev/urandom, unbuffered so that no more are taken than needed, and falls
 * back on the system clock's nanoseconds when the source can't be opened or read.
 */
#include "engine/base/random.h"

#include <chrono>
#include <cstdio>

uint64_t random_u64() {
    uint64_t value = 0;
    if (std::FILE* source = std::fopen("/dev/urandom", "rbe")) {
        std::setvbuf(source, nullptr, _IONBF, 0);
        const size_t count = std::fread(&value, sizeof value, 1, source);
        std::fclose(source);
        if (count == 1) return value;
    }
    const auto now = std::chrono::system_clock::now().time_since_epoch();
    const auto nanoseconds = std::chrono::duration_cast<std::chrono::nanoseconds>(now).count();
    return nanoseconds < 0 ? 0x12345678 : static_cast<uint64_t>(nanoseconds);
}
