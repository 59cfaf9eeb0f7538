// Writes bytes as text, for pictures that travel inside JSON.
#pragma once

#include <string>
#include <string_view>

namespace base64 {

// The standard alphabet, filled up with "=", without line breaks.
std::string encode(std::string_view bytes);

} // namespace base64
