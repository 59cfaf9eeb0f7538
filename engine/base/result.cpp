/*
 * Prints by length, as a view needs no closing zero, then aborts.
 */
#include "engine/base/result.h"

#include <cstdio>
#include <cstdlib>

void stop_program(std::string_view message) {
    std::fprintf(stderr, "%.*s\n", static_cast<int>(message.size()), message.data());
    std::abort();
}
