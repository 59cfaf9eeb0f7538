// The handheld's screen. The main thread hands over finished frames and never waits; a thread of its own scales and
// turns them and copies them into the framebuffer. When frames come faster than it can show them, the newest wins.
#pragma once

#include "engine/base/result.h"
#include "engine/render/canvas.h"

#include <array>
#include <condition_variable>
#include <cstddef>
#include <cstdint>
#include <linux/fb.h>
#include <mutex>
#include <optional>
#include <span>
#include <vector>

// Between the two threads; everything in it is guarded by the lock.
struct DisplayMailbox {
    std::mutex lock;
    std::condition_variable changed;
    std::optional<Canvas> pending; // handed over and not yet taken
    std::optional<Canvas> spare{Canvas(0xFFFFFFFF)}; // shown, to be filled again
    bool full_screen = true; // of the pending frame
    bool closed = false;
};

namespace miyoo {

inline constexpr int SCREEN_WIDTH = 640;
inline constexpr int SCREEN_HEIGHT = 480;

// --- The device ---

struct Framebuffer {
    int file = -1;
    fb_var_screeninfo variable{};
    fb_fix_screeninfo fixed{};
    std::span<uint32_t> memory; // mapped
};
// $KEPLOW_FB, or "/dev/fb0".
Result<Framebuffer> open_framebuffer();
void close_framebuffer(Framebuffer& framebuffer);

// Unless KEPLOW_NO_ROTATE is "1": the screen is built in upside down.
bool screen_is_rotated();

// --- The picture on the screen ---

// Where each column and each row of the screen finds its pixel in the frame.
struct ScaleMaps {
    std::array<uint32_t, SCREEN_WIDTH> x{};
    std::array<uint32_t, SCREEN_HEIGHT> y{}; // the row's first pixel
};
ScaleMaps make_scale_maps(bool rotated);

// The whole screen in the framebuffer's pixels (0xFFRRGGBB).
struct ScreenImage {
    explicit ScreenImage(bool turned) : rotated(turned), maps(make_scale_maps(turned)) {}

    bool rotated;
    ScaleMaps maps;
    bool full_screen = true; // the frame before; its borders have to go
    std::vector<uint32_t> pixels = std::vector<uint32_t>(size_t{SCREEN_WIDTH} * SCREEN_HEIGHT, 0xFF000000);
};
void draw_frame(ScreenImage& screen, const Canvas& frame, bool full_screen);
// To the lines from `first_line` on, which are `stride` pixels long; what lies beyond the memory is left out.
void copy_to_memory(const ScreenImage& screen, std::span<uint32_t> memory, size_t first_line, size_t stride);

// --- The threads ---

void present_frame(DisplayMailbox& mailbox, const Canvas& frame, bool full_screen);
// Shows frames until the mailbox is closed.
void display_thread(DisplayMailbox& mailbox, const Framebuffer& framebuffer, bool rotated);
void close_mailbox(DisplayMailbox& mailbox);

} // namespace miyoo
