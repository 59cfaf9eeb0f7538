// What the code relies on, written as code.
#pragma once

#include "checks.h" // written by CMake: whether this build checks

#include <string_view>

[[noreturn]] void stop_program(std::string_view message); // result.h

// Ends the program when the condition is false, in the presets dev and sanitize; other builds don't ask. For what only a
// fault of this code can break, never for what a file or a player brings.
#define KEPLOW_CHECK(condition) (!KEPLOW_CHECKS || (condition) ? void() : stop_program("broken: " #condition))
