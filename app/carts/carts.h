// The texts of the carts that travel inside the program.
#pragma once

#include <array>
#include <string_view>

namespace carts {

extern const std::string_view TARNWICK;             // tarnwick.cpp
extern const std::string_view QUERLIN_CHAMPIONSHIP; // querlin_championship.cpp

// Short looping scenes, in the order of app::BUILTIN_LOOP_CODES.
extern const std::array<std::string_view, 4> ZUMLETS; // zumlets.cpp

} // namespace carts
