// The pictures that fill the screen while the firmware starts or sleeps.
#include "engine/base/file.h"
#include "engine/theme/pack/image.h"
#include "engine/theme/pack/panel.h"
#include "engine/theme/pack/writer.h"

#include <algorithm>

namespace theme_pack {

namespace {

constexpr int CENTRE_X = 320;

// Words on a dark ground: a light theme's own inks are dark as well.
uint32_t word_colour(const ThemeDef& theme, RGB in_dark_theme) {
    return colour::pixel(theme.dark ? in_dark_theme : theme.palette.card);
}

void blend_centred(PackImage& image, const PackImage& source, int centre_x, int centre_y) {
    blend_image(image, source, centre_x - source.width / 2, centre_y - source.height / 2);
}

// Two lines of text on a panel over the background, which is darkened by a factor below 1.
PackImage text_screen(const PackImage& bg_upright, float factor, std::string_view large, std::string_view small,
                      const ThemeDef& theme) {
    PackImage screen = bg_upright;
    if (factor < 1) darken(screen, factor);
    blend_image(screen, card_panel(theme, 400, 132, true), 120, 174);
    draw_text_centred(screen, CENTRE_X, 200, large, colour::pixel(theme.palette.ink), 4);
    draw_text_centred(screen, CENTRE_X, 256, small, colour::pixel(theme.palette.accent), 2);
    return screen;
}

PackImage low_battery_screen(const PackJob& job) {
    PackImage screen = blank_image(640, 480);
    std::ranges::fill(screen.pixels, colour::pixel(10, 10, 14));
    const PackImage battery = hero_icon(job.context, HeroPropKind::Battery, 1, 200, 200, job.theme, false);
    blend_centred(screen, battery, CENTRE_X, 200);
    draw_text_centred(screen, CENTRE_X, 330, "LOW BATTERY", colour::pixel(226, 74, 64), 4);
    draw_text_centred(screen, CENTRE_X, 376, "PLEASE CHARGE", word_colour(job.theme, job.theme.palette.muted), 2);
    return screen;
}

// The battery fills up; when it is full, a bolt appears on it.
constexpr int CHARGING_FRAMES = 6;
PackImage charging_screen(const PackJob& job, int frame) {
    PackImage screen = job.bg_upright;
    darken(screen, 0.55F);
    const auto charge = static_cast<uint8_t>(std::min(frame, 4));
    const PackImage battery = hero_icon(job.context, HeroPropKind::Battery, charge, 180, 180, job.theme, false);
    blend_centred(screen, battery, CENTRE_X, 220);
    if (frame == CHARGING_FRAMES - 1) {
        const PackImage bolt = hero_icon(job.context, HeroPropKind::Lightning, 0, 90, 90, job.theme, false);
        blend_centred(screen, bolt, 316, 220);
    }
    draw_text_centred(screen, CENTRE_X, 330, "CHARGING", word_colour(job.theme, job.theme.palette.ink), 3);
    return screen;
}

Result<> write_charging_screens(const PackJob& job) {
    for (int frame = 0; frame < CHARGING_FRAMES; ++frame) {
        const PackImage screen = charging_screen(job, frame);
        TRY(write_png_opaque(job.extra / text::format("chargingState{}.png", frame), screen));
        if (frame > 0) TRY(write_png_opaque(job.skin / text::format("charging-0{}.png", frame), screen));
    }
    return file::write(job.extra / "chargingState.json", "{ \"frame_delay\": 260 }\n");
}

} // namespace

Result<> write_screens(const PackJob& job) {
    const auto write_text_screen = [&](std::string_view name, float factor, std::string_view large,
                                       std::string_view small) {
        return write_png_opaque(job.extra / name, text_screen(job.bg_upright, factor, large, small, job.theme));
    };
    constexpr float ASLEEP = 0.35F;
    TRY(write_text_screen("bootScreen.png", 1, "KEPLOW", job.theme.title));
    TRY(write_text_screen("Screen_Off.png", ASLEEP, "SLEEPING", "PRESS POWER TO WAKE"));
    TRY(write_text_screen("Screen_Off_Save.png", ASLEEP, "SAVING...", "PLEASE WAIT"));
    TRY(write_png_opaque(job.extra / "lowBat.png", low_battery_screen(job)));
    return write_charging_screens(job);
}

} // namespace theme_pack
