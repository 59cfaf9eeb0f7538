// A plain file that stands in for the framebuffer, which KEPLOW_FB names.
#pragma once

#include <cstdint>
#include <optional>

struct ScreenMode {
    uint32_t width;
    uint32_t height;
    uint32_t bits;
};

// At first the handheld's; without one, the file is no screen.
extern std::optional<ScreenMode> fake_mode;

// What is down on a pipe that stands in for the buttons.
extern std::optional<uint16_t> fake_key;
