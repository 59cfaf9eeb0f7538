#include "engine/theme/pack/skin.h"

#include "engine/render/math.h"
#include "engine/theme/pack/image.h"
#include "engine/theme/pack/panel.h"
#include "engine/theme/pack/skin_sizes.h"
#include "engine/theme/pack/writer.h"

#include <algorithm>
#include <span>

namespace theme_pack {

namespace {

constexpr uint32_t WHITE = colour::pixel(255, 255, 255);

uint32_t accent_of(const PackJob& job) { return colour::pixel(job.theme.palette.accent); }
uint32_t ink_of(const PackJob& job) { return colour::pixel(job.theme.palette.ink); }

// --- Full screens ---

// How much of the panels' colour lies over the scene: all of it on the left, where the lists stand.
uint32_t tinted(uint32_t pixel, RGB card) {
    const auto mixed = [](uint8_t over, uint32_t under) {
        return num::to_u8(static_cast<float>(over) * 0.6F + static_cast<float>(under) * 0.4F);
    };
    return colour::pixel(mixed(card.r, colour::red(pixel)), mixed(card.g, colour::green(pixel)),
                         mixed(card.b, colour::blue(pixel)));
}

// The firmware turns this one picture by half a turn.
PackImage upside_down(PackImage image) {
    std::ranges::reverse(image.pixels);
    return image;
}

PackImage dialog_screen(const PackJob& job) {
    PackImage screen = job.bg_upright;
    darken(screen, 0.45F);
    blend_image(screen, card_panel(job.theme, 400, 250, true), 120, 125);
    return screen;
}

// --- Bars, rows and panels ---

using Painter = PackImage (*)(const PackJob& job, int width, int height);

template <bool TOP>
PackImage bar(const PackJob& job, int, int height) {
    return theme_pellago::bar_image(height, TOP, job.theme);
}

template <bool FOCUSED>
PackImage panel(const PackJob& job, int width, int height) {
    return card_panel(job.theme, width, height, FOCUSED);
}

template <bool FOCUSED>
PackImage game_panel(const PackJob& job, int width, int height) {
    PackImage image = card_panel(job.theme, width, height, FOCUSED);
    make_translucent(image, {colour::pixel(job.theme.palette.card)});
    return image;
}

PackImage chosen_row(const PackJob& job, int width, int height) {
    PackImage image = card_panel(job.theme, width, height, true);
    fill_rect(image, 10, 10, 6, height - 24, accent_of(job));
    return image;
}

PackImage dashes_across(const PackJob& job, int width, int height) {
    PackImage image = blank_image(width, height);
    for (int x = 0; x < width; x += 8) fill_rect(image, x, 1, 5, 2, faint_muted(job.theme));
    return image;
}

PackImage dashes_down(const PackJob& job, int width, int height) {
    PackImage image = blank_image(width, height);
    for (int y = 0; y < height; y += 8) fill_rect(image, 1, y, 2, 5, faint_muted(job.theme));
    return image;
}

PackImage empty_sign(const PackJob& job, int width, int height) {
    PackImage image = card_panel(job.theme, width, height, false);
    draw_text_centred(image, 104, 19, "EMPTY", accent_of(job), 4);
    return image;
}

// Fades in from the left.
PackImage preview_background(const PackJob& job, int width, int height) {
    PackImage image = blank_image(width, height);
    for (int x = 0; x < width; ++x) {
        const float strength = std::min(static_cast<float>(x) / 110, 1.0F);
        fill_rect(image, x, 0, 1, height, with_alpha(job.theme.palette.bg, num::to_u32(strength * 230)));
    }
    return image;
}

PackImage missing_thumb(const PackJob& job, int width, int height) {
    PackImage image = card_panel(job.theme, width, height, false);
    blend_image(image, hero_icon(job.context, HeroPropKind::Cartridge, 0, 96, 96, job.theme, false), 58, 72);
    draw_text_centred(image, 106, 206, "MISSING", ink_of(job), 3);
    draw_text_centred(image, 106, 236, "THUMB", ink_of(job), 3);
    return image;
}

// --- Symbols ---

template <HeroPropKind KIND, uint8_t VARIANT = 0>
PackImage hero(const PackJob& job, int width, int height) {
    return hero_icon(job.context, KIND, VARIANT, width, height, job.theme, false);
}

PackImage charged_battery(const PackJob& job, int width, int height) {
    PackImage image = hero<HeroPropKind::Battery, 4>(job, width, height);
    blend_image(image, hero<HeroPropKind::Lightning>(job, 26, 26), 9, 11);
    return image;
}

PackImage nothing(const PackJob&, int width, int height) { return blank_image(width, height); }

template <char LETTER>
PackImage button(const PackJob&, int, int) {
    return button_icon(LETTER);
}

template <ArrowDirection DIRECTION>
PackImage arrow(const PackJob& job, int, int) {
    return arrow_icon(DIRECTION, accent_of(job), theme::outline_colour(job.theme));
}

PackImage lit_dot(const PackJob& job, int width, int height) {
    PackImage image = blank_image(width, height);
    fill_rect(image, 1, 2, 22, 10, accent_of(job));
    fill_rect(image, 3, 2, 18, 2, WHITE);
    return image;
}

PackImage faint_dot(const PackJob& job, int width, int height) {
    PackImage image = blank_image(width, height);
    fill_rect(image, 8, 3, 8, 8, faint_muted(job.theme));
    return image;
}

PackImage progress_dot(const PackJob& job, int width, int height) {
    PackImage image = blank_image(width, height);
    fill_rect(image, 1, 1, 6, 6, accent_of(job));
    return image;
}

PackImage digits(const PackJob& job, int width, int height) {
    constexpr std::string_view DIGITS = "0123456789";
    PackImage image = blank_image(width, height);
    for (size_t i = 0; i < DIGITS.size(); ++i) {
        theme_art::draw_text_scaled(image, 2 + 9 * static_cast<int>(i), 3, DIGITS.substr(i, 1), accent_of(job), 1);
    }
    return image;
}

PackImage number_panel(const PackJob& job, int width, int height) {
    PackImage image = card_panel(job.theme, width, height, true);
    fill_rect(image, 0, 0, width, 2, accent_of(job));
    return image;
}

PackImage menu_key(const PackJob& job, int width, int height, std::string_view text, int centre_x) {
    PackImage image = card_panel(job.theme, width, height, true);
    draw_text_centred(image, centre_x, 10, text, ink_of(job), 2);
    fill_rect(image, 8, 14, 8, 8, accent_of(job));
    return image;
}

PackImage menu_key(const PackJob& job, int width, int height) { return menu_key(job, width, height, "MENU", 58); }
PackImage menu_a_keys(const PackJob& job, int width, int height) { return menu_key(job, width, height, "MENU+A", 68); }

PackImage key_mask(const PackJob& job, int width, int height) {
    PackImage image = blank_image(width, height);
    std::ranges::fill(image.pixels, faint_accent(job.theme));
    return image;
}

PackImage toggle(const ThemeDef& theme, bool on) {
    PackImage image = blank_image(68, 48);
    fill_rect(image, 6, 14, 56, 20, on ? colour::pixel(theme.palette.accent) : faint_muted(theme));
    fill_rect(image, 8, 16, 52, 2, WHITE);
    const int knob_x = on ? 36 : 8;
    fill_rect(image, knob_x, 12, 24, 24, theme::outline_colour(theme));
    fill_rect(image, knob_x + 2, 14, 20, 20, colour::pixel(theme.palette.card));
    return image;
}

// --- What the pictures are called ---

struct SkinPicture {
    std::string_view name;
    Painter paint = nullptr;
};

constexpr SkinPicture FRAMES[] = {
    {"bg-title", bar<true>},
    {"tips-bar-bg", bar<false>},
    {"bg-list-l", chosen_row},
    {"bg-list-s", chosen_row},
    {"div-line-h", dashes_across},
    {"div-line-v-01", dashes_down},
    {"pop-bg", panel<false>},
    {"bg-pop-menu-1", panel<false>},
    {"bg-pop-menu-2", panel<false>},
    {"bg-pop-menu-3", panel<false>},
    {"bg-pop-menu-4", panel<false>},
    {"bg-button-f", panel<true>},
    {"bg-ra-list-item", panel<true>},
    {"bg-keysetting-f", panel<true>},
    {"bg-game-item-f", game_panel<true>},
    {"bg-game-item-n", game_panel<false>},
};

constexpr SkinPicture PLACEHOLDERS[] = {
    {"Empty", empty_sign},
    {"preview-bg", preview_background},
    {"thumb-default", missing_thumb},
};

constexpr SkinPicture SYMBOLS[] = {
    {"ic-favorite-mark", hero<HeroPropKind::Heart>},
    {"icon-folder", hero<HeroPropKind::Folder>},
    {"icon-game", nothing},
    {"power-0%-icon", hero<HeroPropKind::Battery, 0>},
    {"power-20%-icon", hero<HeroPropKind::Battery, 1>},
    {"power-50%-icon", hero<HeroPropKind::Battery, 2>},
    {"power-80%-icon", hero<HeroPropKind::Battery, 3>},
    {"power-full-icon", hero<HeroPropKind::Battery, 4>},
    {"ic-power-charge-100%", charged_battery},
    {"icon-A-54", button<'A'>},
    {"icon-B-54", button<'B'>},
    {"icon-left-arrow-24", arrow<ArrowDirection::Left>},
    {"icon-right-arrow-24", arrow<ArrowDirection::Right>},
    {"dot-a", lit_dot},
    {"dot-n", faint_dot},
    {"progress-dot", progress_dot},
    {"list-num", digits},
    {"num-bg", number_panel},
    {"miyoo-topbar", nothing},
    {"ic-MENU", menu_key},
    {"ic-MENU+A", menu_a_keys},
    {"color", hero<HeroPropKind::PaintPalette>},
    {"fixit", hero<HeroPropKind::Wrench>},
    {"headphone-icon", hero<HeroPropKind::Headphones>},
    {"icon-TF", hero<HeroPropKind::MemoryCard>},
    {"icon-Shutdown", hero<HeroPropKind::PowerButton>},
    {"icon-brightness-48", hero<HeroPropKind::Sun>},
    {"icon-device-info-48", hero<HeroPropKind::Info>},
    {"icon-key-setting-48", hero<HeroPropKind::Key>},
    {"icon-language-48", hero<HeroPropKind::Globe>},
    {"icon-factory-reset-48", hero<HeroPropKind::CircularArrow>},
    {"sound-icon", hero<HeroPropKind::Speaker>},
    {"mask-ABXY", key_mask},
    {"mask-LR", key_mask},
    {"mask-cross-key", key_mask},
    {"mask-insert&start", key_mask},
    {"mask-menu", key_mask},
};

Result<> write_skin_pictures(const PackJob& job, std::span<const SkinPicture> pictures) {
    for (const auto& [name, paint] : pictures) {
        const SkinSize& size = *find_skin_size(name);
        TRY(save_skin(job.skin, name, paint(job, size.width, size.height)));
    }
    return {};
}

} // namespace

PackImage upright_background(const Canvas& scene, const ThemeDef& theme) {
    constexpr int BORDER = 20; // of the scene, left out on every side
    PackImage image = blank_image(640, 480);
    for (int y = 0; y < image.height; ++y) {
        const bool between_bars = y >= 60 && y < 420;
        for (int x = 0; x < image.width; ++x) {
            const uint32_t pixel = scene.at(x / 2 + BORDER, y / 2 + BORDER) | colour::OPAQUE;
            const float strength = num::clamp(static_cast<float>(470 - x) / 90, 0.0F, 1.0F);
            const bool covered = between_bars && strength > math::dither(x / 2, y / 2) + 0.5F;
            image.at(x, y) = covered ? tinted(pixel, theme.palette.card) : pixel;
        }
    }
    return image;
}

Result<> write_menu_pictures(const PackJob& job) {
    TRY(write_png_opaque(job.skin / "background.png", upside_down(job.bg_upright)));
    TRY(write_skin_pictures(job, FRAMES));
    const PackImage dialog = dialog_screen(job);
    TRY(write_png_opaque(job.skin / "bg-keysetting.png", dialog));
    TRY(write_png_opaque(job.skin / "bg-io-testing.png", dialog));
    return write_skin_pictures(job, PLACEHOLDERS);
}

Result<> write_symbols(const PackJob& job) { return write_skin_pictures(job, SYMBOLS); }

Result<> write_extra_pictures(const PackJob& job) {
    TRY(write_png(job.extra / "toggle-on.png", toggle(job.theme, true)));
    TRY(write_png(job.extra / "toggle-off.png", toggle(job.theme, false)));
    TRY(write_png(job.extra / "gs-top-bar.png", theme_pellago::bar_image(40, true, job.theme)));
    return write_png(job.extra / "gs-bottom-bar.png", theme_pellago::bar_image(40, false, job.theme));
}

} // namespace theme_pack
