#include "engine/theme/pack/icons.h"

#include "engine/render/math.h"
#include "engine/theme/consoles/scenes.h"
#include "engine/theme/pack/image.h"
#include "engine/theme/pack/writer.h"
#include "engine/theme/pellago/icon_sprite.h"

#include <algorithm>
#include <string>

namespace theme_consoles {

namespace {

// The picture is drawn in blocks of 2 x 2 pixels.
constexpr int BLOCK_COLUMNS = 60;
constexpr int BLOCK_ROWS = 65;

// A dithered ellipse, a little narrower than the console.
void draw_icon_shadow(PackImage& image, int sprite_width) {
    constexpr RGB SHADOW = {24, 21, 35};
    for (int row = 58; row < 64; ++row) {
        for (int column = 0; column < BLOCK_COLUMNS; ++column) {
            const float y = (static_cast<float>(row) + 0.5F - 61) / 2.8F;
            const float x = (static_cast<float>(column) + 0.5F - 30) / (0.39F * static_cast<float>(sprite_width));
            const float distance = y * y + x * x;
            if (!(distance < 1)) continue;
            const int level = num::to_i32((1 - distance) * 4 + (math::dither(column, row) + 0.5F));
            if (level < 1) continue;
            const uint32_t alpha = 15 * static_cast<uint32_t>(std::min(level, 4));
            theme_pack::fill_rect(image, 2 * column, 2 * row, 2, 2, theme_pack::with_alpha(SHADOW, alpha));
        }
    }
}

} // namespace

PackImage console_icon_image(RenderContext& context, std::string_view tag) {
    const IconSprite sprite = theme_pellago::fit_sprite(58, 56, [&] { return render_console_icon(context, tag); });
    PackImage image = theme_pack::blank_image(2 * BLOCK_COLUMNS, 2 * BLOCK_ROWS);
    draw_icon_shadow(image, sprite.width);
    const int left = (BLOCK_COLUMNS - sprite.width) / 2 * 2; // on whole blocks
    theme_pellago::blit_sprite(image, sprite, left + sprite.width, 122 - sprite.height, 2);
    return image;
}

} // namespace theme_consoles

namespace theme_pack {

HeroPropKind app_icon_kind(std::string_view name) {
    const auto icon = std::ranges::find(APP_ICONS, name, &AppIcon::name);
    return icon == APP_ICONS.end() ? HeroPropKind::Star : icon->kind;
}

Result<> write_icons(const PackJob& job) {
    for (const std::string_view tag : theme_consoles::CONSOLE_TAGS) {
        const PackImage icon = theme_consoles::console_icon_image(job.context, tag);
        TRY(write_png(job.icons / text::format("{}.png", tag), icon));
    }
    constexpr uint8_t CHARGE = 3; // of the battery: three quarters
    for (size_t i = 0; i < APP_ICON_COUNT; ++i) {
        const std::string_view name = APP_ICONS[i].name;
        const PackImage icon = hero_icon(job.context, app_icon_kind(name), CHARGE, 74, 74, job.theme, true);
        TRY(write_png(job.icons / "app" / text::format("{}.png", name), icon));
    }
    return {};
}

} // namespace theme_pack
