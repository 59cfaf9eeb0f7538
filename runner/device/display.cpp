#include "runner/device/display.h"

#include "engine/render/colour.h"

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <string>
#include <string_view>
#include <utility>

#include <fcntl.h>
#include <sys/ioctl.h>
#include <sys/mman.h>
#include <unistd.h>

namespace miyoo {

// --- The device ---

namespace {

static_assert(sizeof(fb_var_screeninfo) == 160);

Result<> read_mode(Framebuffer& framebuffer) {
    fb_var_screeninfo& mode = framebuffer.variable;
    if (::ioctl(framebuffer.file, FBIOGET_VSCREENINFO, &mode) < 0) return fail("FBIOGET_VSCREENINFO failed");
    if (::ioctl(framebuffer.file, FBIOGET_FSCREENINFO, &framebuffer.fixed) < 0) {
        return fail("FBIOGET_FSCREENINFO failed");
    }
    if (mode.xres != SCREEN_WIDTH || mode.yres != SCREEN_HEIGHT || mode.bits_per_pixel != 32) {
        return fail("unsupported fb0 mode: {}x{} @ {}bpp", mode.xres, mode.yres, mode.bits_per_pixel);
    }
    return {};
}

Result<> map_memory(Framebuffer& framebuffer, std::string_view path) {
    const size_t size = framebuffer.fixed.smem_len;
    void* const memory = ::mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED, framebuffer.file, 0);
    if (memory == MAP_FAILED || !memory) return fail("mmap {} failed: {}", path, std::strerror(errno));
    framebuffer.memory = {static_cast<uint32_t*>(memory), size / sizeof(uint32_t)};
    return {};
}

} // namespace

Result<Framebuffer> open_framebuffer() {
    const char* const set = std::getenv("KEPLOW_FB");
    const char* const path = set && text::is_utf8(set) ? set : "/dev/fb0";
    Framebuffer framebuffer;
    framebuffer.file = ::open(path, O_RDWR | O_CLOEXEC);
    if (framebuffer.file < 0) return fail("open {}: {}", path, std::strerror(errno));
    Result<> ready = read_mode(framebuffer);
    if (ready) ready = map_memory(framebuffer, path);
    if (ready) return framebuffer;
    ::close(framebuffer.file);
    return std::unexpected(std::move(ready).error());
}

void close_framebuffer(Framebuffer& framebuffer) {
    ::ioctl(framebuffer.file, FBIOPAN_DISPLAY, &framebuffer.variable);
    ::munmap(framebuffer.memory.data(), framebuffer.fixed.smem_len);
    ::close(framebuffer.file);
    framebuffer = {};
}

bool screen_is_rotated() {
    const char* const set = std::getenv("KEPLOW_NO_ROTATE");
    return !set || std::string_view(set) != "1";
}

// --- The picture on the screen ---

namespace {

using FrameRow = std::array<uint32_t, FRAME_WIDTH>;

FrameRow convert_row(const uint32_t* from) {
    FrameRow row;
    for (size_t x = 0; x < row.size(); ++x) row[x] = colour::swap_red_blue(from[x]) | 0xFF000000;
    return row;
}

// Stretched over the whole screen. Many rows are shown twice, one below the other.
void draw_scaled(ScreenImage& screen, const Canvas& frame) {
    uint32_t* line = screen.pixels.data();
    for (size_t y = 0; y < SCREEN_HEIGHT; ++y, line += SCREEN_WIDTH) {
        if (y > 0 && screen.maps.y[y] == screen.maps.y[y - 1]) {
            std::copy_n(line - SCREEN_WIDTH, SCREEN_WIDTH, line);
            continue;
        }
        const FrameRow row = convert_row(frame.data() + screen.maps.y[y]);
        for (size_t x = 0; x < SCREEN_WIDTH; ++x) line[x] = row[screen.maps.x[x]];
    }
}

void draw_centred(ScreenImage& screen, const Canvas& frame) {
    constexpr size_t LEFT = (SCREEN_WIDTH - FRAME_WIDTH) / 2;
    constexpr size_t TOP = (SCREEN_HEIGHT - FRAME_HEIGHT) / 2;
    if (screen.full_screen) std::ranges::fill(screen.pixels, 0xFF000000);
    uint32_t* line = screen.pixels.data() + TOP * SCREEN_WIDTH + LEFT;
    for (size_t y = 0; y < FRAME_HEIGHT; ++y, line += SCREEN_WIDTH) {
        const size_t source = screen.rotated ? FRAME_HEIGHT - 1 - y : y;
        const FrameRow row = convert_row(frame.data() + source * FRAME_WIDTH);
        if (screen.rotated) {
            std::ranges::reverse_copy(row, line);
        } else {
            std::ranges::copy(row, line);
        }
    }
}

} // namespace

ScaleMaps make_scale_maps(bool rotated) {
    ScaleMaps maps;
    for (uint32_t x = 0; x < SCREEN_WIDTH; ++x) {
        const uint32_t column = rotated ? SCREEN_WIDTH - 1 - x : x;
        maps.x[x] = column * FRAME_WIDTH / SCREEN_WIDTH;
    }
    for (uint32_t y = 0; y < SCREEN_HEIGHT; ++y) {
        const uint32_t row = rotated ? SCREEN_HEIGHT - 1 - y : y;
        maps.y[y] = row * FRAME_HEIGHT / SCREEN_HEIGHT * FRAME_WIDTH;
    }
    return maps;
}

void draw_frame(ScreenImage& screen, const Canvas& frame, bool full_screen) {
    if (full_screen) {
        draw_scaled(screen, frame);
    } else {
        draw_centred(screen, frame);
    }
    screen.full_screen = full_screen;
}

void copy_to_memory(const ScreenImage& screen, std::span<uint32_t> memory, size_t first_line, size_t stride) {
    const size_t base = first_line * stride;
    if (stride == SCREEN_WIDTH && base + screen.pixels.size() <= memory.size()) {
        std::ranges::copy(screen.pixels, memory.begin() + static_cast<ptrdiff_t>(base));
        return;
    }
    for (size_t y = 0; y < SCREEN_HEIGHT; ++y) {
        const size_t start = base + y * stride;
        if (start + SCREEN_WIDTH > memory.size()) return;
        std::copy_n(screen.pixels.data() + y * SCREEN_WIDTH, SCREEN_WIDTH, memory.data() + start);
    }
}

// --- The threads ---

void present_frame(DisplayMailbox& mailbox, const Canvas& frame, bool full_screen) {
    const std::lock_guard guard(mailbox.lock);
    // Whichever buffer is free is written over; there is none only while the first frames are on their way.
    std::optional<Canvas> buffer = std::exchange(mailbox.spare, std::nullopt);
    if (!buffer) buffer = std::exchange(mailbox.pending, std::nullopt);
    buffer = frame;
    mailbox.pending = std::move(buffer);
    mailbox.full_screen = full_screen;
    mailbox.changed.notify_one();
}

void display_thread(DisplayMailbox& mailbox, const Framebuffer& framebuffer, bool rotated) {
    ScreenImage screen(rotated);
    fb_var_screeninfo variable = framebuffer.variable;
    const size_t stride = framebuffer.fixed.line_length / sizeof(uint32_t);
    std::unique_lock guard(mailbox.lock);
    while (true) {
        mailbox.changed.wait(guard, [&] { return mailbox.pending || mailbox.closed; });
        if (mailbox.closed) return;
        std::optional<Canvas> frame = std::exchange(mailbox.pending, std::nullopt);
        const bool full_screen = mailbox.full_screen;
        guard.unlock();

        draw_frame(screen, *frame, full_screen);
        copy_to_memory(screen, framebuffer.memory, variable.yoffset, stride);
        ::ioctl(framebuffer.file, FBIOPAN_DISPLAY, &variable);

        guard.lock();
        mailbox.spare = std::move(frame);
    }
}

void close_mailbox(DisplayMailbox& mailbox) {
    const std::lock_guard guard(mailbox.lock);
    mailbox.closed = true;
    mailbox.changed.notify_all();
}

} // namespace miyoo
