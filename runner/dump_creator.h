// Pictures of the Studio's screens, filled with samples, and of carts at play.
#pragma once

#include "engine/base/file.h"

#include <cstdint>
#include <span>
#include <string_view>

struct StudioState;

namespace runner {

Result<> dump_creator(const file::fs::path& folder, std::span<const std::string_view> carts);
// Puts the Studio into one of 15 screens, 0 to 14.
void dump_creator_screens(StudioState& studio, uint32_t screen);

} // namespace runner
