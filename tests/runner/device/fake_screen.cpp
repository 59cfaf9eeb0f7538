// Also a library of its own, which tests/card/updates loads into the program.
#include "tests/runner/device/fake_screen.h"

#include <cstdarg>

#include <linux/fb.h>
#include <linux/input.h>
#include <sys/syscall.h>
#include <unistd.h>

std::optional<ScreenMode> fake_mode = ScreenMode{640, 480, 32};
std::optional<uint16_t> fake_key;

// In place of the C library's: plain files know no screen modes, and pipes no keys.
extern "C" int ioctl(int file, unsigned long request, ...) noexcept {
    va_list arguments;
    va_start(arguments, request);
    void* const argument = va_arg(arguments, void*);
    va_end(arguments);
    if (fake_key && request == EVIOCGKEY(KEY_CNT / 8)) {
        static_cast<uint8_t*>(argument)[*fake_key / 8] |= static_cast<uint8_t>(1 << *fake_key % 8);
        return 0;
    }
    const bool for_screen = request >= FBIOGET_VSCREENINFO && request <= FBIOPAN_DISPLAY;
    if (!fake_mode || !for_screen) return static_cast<int>(::syscall(SYS_ioctl, file, request, argument));
    if (request == FBIOGET_VSCREENINFO) {
        auto& variable = *static_cast<fb_var_screeninfo*>(argument);
        variable.xres = fake_mode->width;
        variable.yres = fake_mode->height;
        variable.bits_per_pixel = fake_mode->bits;
        variable.yoffset = 480;
    } else if (request == FBIOGET_FSCREENINFO) {
        auto& fixed = *static_cast<fb_fix_screeninfo*>(argument);
        fixed.smem_len = 2 * 640 * 480 * 4;
        fixed.line_length = 640 * 4;
    }
    return 0;
}
