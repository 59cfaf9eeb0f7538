#include "engine/theme/pack/tab_card.h"

#include "engine/render/math.h"
#include "engine/theme/pack/image.h"
#include "engine/theme/pack/panel.h"
#include "engine/theme/pellago/icon_sprite.h"

#include <algorithm>

namespace theme_pellago {

namespace {

struct Area {
    int x = 0;
    int y = 0;
    int width = 0;
    int height = 0;
};

// With its shadow.
constexpr Area PLAIN_CARD = {14, 116, 128, 174};
constexpr Area FOCUSED_CARD = {10, 98, 136, 196};
constexpr int CENTRE_X = 76; // of what stands on the card

constexpr Area window_of(const Area& card) { return {card.x + 12, card.y + 14, card.width - 28, card.height - 78}; }

// Plain above, dithered with the darker shade in the lower third.
void fill_window(PackImage& image, const Area& window, uint32_t shade, uint32_t dark_shade) {
    const int last_plain_row = window.y + 2 * window.height / 3;
    for (int y = window.y; y < window.y + window.height; ++y) {
        for (int x = window.x; x < window.x + window.width; ++x) {
            const bool dark = y > last_plain_row && math::BAYER[y / 2 % 4][x / 2 % 4] < 8;
            image.at(x, y) = dark ? dark_shade : shade;
        }
    }
}

void draw_hero(PackImage& image, RenderContext& context, const Area& window, HeroPropKind kind, uint32_t accent) {
    const IconSprite sprite = panorama::render_icon_sprite(context, kind, 0, accent, (window.width - 12) / 2,
                                                           (window.height - 12) / 2);
    blit_sprite(image, sprite, CENTRE_X, window.y + window.height / 2, 2);
}

// Five dots with the middle one lit.
void draw_focus_dots(PackImage& image, const Area& card, const ThemePalette& palette) {
    for (int i = 0; i < 5; ++i) {
        const uint32_t colour = colour::pixel(i == 2 ? palette.accent : palette.muted);
        theme_pack::fill_rect(image, 40 + 16 * i, card.y + card.height - 24, 6, 6, colour);
    }
}

} // namespace

PackImage tab_card_image(RenderContext& context, size_t tab, bool focused, const ThemeDef& theme) {
    tab = std::min(tab, MENU_TABS.size() - 1);
    const ThemePalette& palette = theme.palette;
    const Area& card = focused ? FOCUSED_CARD : PLAIN_CARD;
    const Area window = window_of(card);
    const uint32_t fill = colour::pixel(palette.card);
    const uint32_t shade = colour::scaled(fill, theme.dark ? 0.7F : 0.92F) | colour::OPAQUE;
    const uint32_t dark_shade = colour::scaled(shade, 0.9F) | colour::OPAQUE;

    PackImage image = theme_pack::blank_image(156, 328);
    theme_pack::blend_image(image, theme_pack::card_panel(theme, card.width, card.height, focused), card.x, card.y);
    fill_window(image, window, shade, dark_shade);
    theme_pack::make_translucent(image, {fill, shade, dark_shade});

    draw_hero(image, context, window, static_cast<HeroPropKind>(tab), colour::rgb(palette.accent));
    theme_pack::draw_text_centred(image, CENTRE_X, card.y + card.height - 48, MENU_TABS[tab].label,
                                  colour::pixel(focused ? palette.accent : palette.ink), 2);
    if (focused) draw_focus_dots(image, card, palette);
    return image;
}

} // namespace theme_pellago
