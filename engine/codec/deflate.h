// Packs bytes into a zlib stream. Small and quick: one block with the fixed codes.
#pragma once

#include <string>
#include <string_view>

namespace png {

std::string deflate(std::string_view bytes);

} // namespace png
