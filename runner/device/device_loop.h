// Keplow on the handheld: opens the screen, the buttons and the sound, and steps the App until the player quits.
#pragma once

#include "engine/base/result.h"

#include <cstdint>
#include <optional>
#include <string_view>

namespace runner {

// `frames`: ends after so many steps. Fails when there is no screen to play on.
Result<> play_on_device(std::optional<std::string_view> start_target, std::optional<uint64_t> frames);

} // namespace runner
