// The render settings of the whole program. The settings screens write them while render threads read them:
// a pass reads each of them once, at its start.
#pragma once

#include <atomic>
#include <cstdint>

// One byte, read and written without order between threads.
class Setting {
public:
    constexpr Setting(uint8_t value) : value_(value) {}
    operator uint8_t() const { return value_.load(std::memory_order_relaxed); }
    void operator=(uint8_t value) { value_.store(value, std::memory_order_relaxed); }

private:
    std::atomic<uint8_t> value_;
};

struct RenderSettings {
    Setting ink_pct = 70;       // strength of the ink outlines; 0 turns them off
    Setting dither_pct = 60;    // 60 is the neutral strength
    Setting ao_pct = 60;        // ambient occlusion
    Setting shadow_pct = 70;    // darkness of cast shadows
    Setting soft_shadows = 1;   // dithered shadow edges
    Setting weathering_pct = 80; // surface detail: below 16, below 56, or full
    Setting lighting = 1;       // lit 2-D engine: 0 full, 1 fast, 2 simple, 3 off
    Setting glow = 1;           // lit 2-D engine
    Setting ink_tone = 0;       // 0 auto, 1 charcoal, 2 sepia, 3 slate; anything above counts as 0
    Setting classic_rim = 0;    // the classic rim-light edge pass
    Setting show_fps = 0;
};

inline constinit RenderSettings RENDER_SETTINGS;
