// Script lines that call functions with anything at all, and what to do when one of them is wrong.
#pragma once

#include "tests/fuzz/chooser.h"

#include <optional>
#include <span>
#include <string>
#include <string_view>

// One to three calls, a line each; `words` are what arguments may be besides numbers and tables.
std::string any_calls(std::span<const std::string_view> functions, std::span<const std::string_view> words,
                      Chooser& random);

// A script without the line that its error names; nothing when it names none.
std::optional<std::string> without_bad_line(std::string_view script, std::string_view error);

// What the verbs of a scene know.
inline constexpr std::string_view SCENE_WORDS[] = {
    "'a'",     "'x'",      "'y'",    "'oak'",  "'palm'",  "'dog'",     "'bird'",
    "'tabby'", "'car'",    "'hip'",  "'flat'", "'smoke'", "'glint'",   "'bunting'",
    "'lamp'",  "'stairs'", "'hat'",  "''",     "nil",     "true",      "bake"};
