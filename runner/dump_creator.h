// Pictures of the Studio's screens, filled with samples, and of carts at play.
#pragma once

#include "engine/base/file.h"

#include <span>
#include <string_view>

namespace runner {

Result<> dump_creator(const file::fs::path& folder, std::span<const std::string_view> carts);

} // namespace runner
