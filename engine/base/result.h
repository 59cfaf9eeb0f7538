// Failures as values: a Result holds what was asked for, or a line of text that says what went wrong.
#pragma once

#include "engine/base/text.h"

#include <expected>
#include <string>
#include <utility>

template <class T = void>
using Result = std::expected<T, std::string>;

// return fail("spawn: no entity named '{}'", name);
template <class... Args>
std::unexpected<std::string> fail(text::Pattern<std::type_identity_t<Args>...> pattern, const Args&... args) {
    return std::unexpected(text::format(pattern, args...));
}

// The value of a Result; on failure the calling function returns the failure.
#define TRY(expression)                                                                      \
    ({                                                                                       \
        auto&& tried_ = (expression);                                                        \
        if (!tried_) [[unlikely]] return std::unexpected(std::move(tried_).error());         \
        std::move(tried_).value();                                                           \
    })

// A broken internal invariant: prints the message and ends the program.
[[noreturn]] void stop_program(std::string_view message);
