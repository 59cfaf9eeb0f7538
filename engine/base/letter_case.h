// Letter case in every script; text.h knows that of ASCII letters.
#pragma once

#include <string>
#include <string_view>

namespace text {

std::string upper_case(std::string_view text);
std::string lower_case(std::string_view text);

} // namespace text
