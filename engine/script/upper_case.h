// Capital letters of every script.
#pragma once

#include <string>
#include <string_view>

namespace script {

std::string upper_case(std::string_view text);

} // namespace script
