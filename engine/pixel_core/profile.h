// Where a lit 2-D frame's time goes. With KP_CORE_PROFILE=1 a line every 60 frames tells; otherwise nothing happens.
#pragma once

#include <chrono>
#include <cstdint>
#include <optional>

namespace pixel_core {

enum class Stage : uint8_t { Begin, Drawing, Reflection, Sun, Lights, Composite, Bloom, Grade };

// When the last stage ended; nothing while nobody measures.
using ProfileMark = std::optional<std::chrono::steady_clock::time_point>;

// At the start and the end of PixelCore::begin_frame.
ProfileMark profile_begin();
void profile_begun(ProfileMark start);
// What lies between the end of begin_frame and here was the owner's drawing.
ProfileMark profile_render();
// Adds the time since the mark to the stage. `Grade` ends the frame.
ProfileMark profile_stage(ProfileMark mark, Stage stage);

} // namespace pixel_core
