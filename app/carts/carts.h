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

namespace app {

// A loop of carts::ZUMLETS, and the code under which the share server plays it.
struct LoopCode {
    std::string_view id;
    std::string_view code;
};
inline constexpr std::array<LoopCode, 4> BUILTIN_LOOP_CODES{{
    {"lantern-quay", "lq7m2xpa"},
    {"rain-terrace", "rt4k9wde"},
    {"meadow-mill", "mm3v8huc"},
    {"night-tram", "nt6b5yso"},
}};

} // namespace app
