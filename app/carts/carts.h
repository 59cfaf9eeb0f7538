// The texts of the carts that travel inside the program.
#pragma once

#include <string_view>

namespace carts {

extern const std::string_view TARNWICK;             // tarnwick.cpp
extern const std::string_view QUERLIN_CHAMPIONSHIP; // querlin_championship.cpp

} // namespace carts
