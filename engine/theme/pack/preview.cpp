// The cards of the firmware's main menu, and the pictures that show what a pack looks like.
#include "engine/theme/pack/icons.h"
#include "engine/theme/pack/image.h"
#include "engine/theme/pack/panel.h"
#include "engine/theme/pack/tab_card.h"
#include "engine/theme/pack/writer.h"

namespace theme_pack {

namespace {

PackImage icon_preview(const PackJob& job) {
    struct Place {
        std::string_view tag;
        int x = 0;
        int y = 0;
    };
    constexpr Place CONSOLES[] = {
        {"fc", 5, 8}, {"sfc", 125, 8}, {"md", 5, 117}, {"ps", 125, 117}, {"gba", 5, 226}, {"gb", 125, 226},
    };
    PackImage image = card_panel(job.theme, 250, 360, false);
    for (const auto& [tag, x, y] : CONSOLES) {
        blend_image(image, theme_consoles::console_icon_image(job.context, tag), x, y);
    }
    return image;
}

void draw_button_hint(PackImage& image, char button, int x, std::string_view text, uint32_t colour) {
    blend_image(image, button_icon(button), x, 434);
    theme_art::draw_text_scaled(image, x + 38, 442, text, colour, 2);
}

// The firmware's main menu, as it will look.
PackImage pack_preview(const PackJob& job) {
    const ThemeDef& theme = job.theme;
    PackImage image = job.bg_upright;
    blend_image(image, theme_pellago::bar_image(60, true, theme), 0, 0);
    blend_image(image, hero_icon(job.context, HeroPropKind::Battery, 3, 48, 48, theme, false), 580, 6);
    int x = 8;
    for (const size_t tab : {0, 1, 3, 5}) {
        blend_image(image, theme_pellago::tab_card_image(job.context, tab, tab == 1, theme), x, 76);
        x += 156;
    }
    blend_image(image, theme_pellago::bar_image(60, false, theme), 0, 420);
    const uint32_t ink = colour::pixel(theme.palette.ink);
    draw_button_hint(image, 'A', 450, "OPEN", ink);
    draw_button_hint(image, 'B', 548, "BACK", ink);
    return image;
}

} // namespace

Result<> write_tab_cards(const PackJob& job) {
    for (size_t tab = 0; tab < theme_pellago::MENU_TABS.size(); ++tab) {
        for (const bool focused : {true, false}) {
            const std::string name =
                text::format("ic-{}-{}", theme_pellago::MENU_TABS[tab].name, focused ? "f" : "n");
            TRY(save_skin(job.skin, name, theme_pellago::tab_card_image(job.context, tab, focused, job.theme)));
        }
    }
    return {};
}

Result<> write_previews(const PackJob& job) {
    TRY(write_png(job.icons / "preview.png", icon_preview(job)));
    return write_png_opaque(job.pack / "preview.png", pack_preview(job));
}

} // namespace theme_pack
