#include "app/menus/theme_browser.h"

#include "engine/base/text.h"
#include "engine/theme/catalogue.h"
#include "engine/ui/buttons.h"
#include "engine/ui/draw.h"
#include "engine/ui/font.h"
#include "engine/ui/text_fit.h"

namespace ui {
namespace {

constexpr uint32_t INSTALLED = 0xFF44862E;
constexpr ButtonHint HINTS[]{{U'A', 20, 34, "Install (copy to /Themes)"}, {U'B', 195, 209, "Title"}};

struct State {
    std::string_view text;
    uint32_t colour;
};

State state_of(const ThemePackInfo& pack, const ThemePackPage& page) {
    if (page.active) return {"★ In /Themes and currently active", green_on_panel(INSTALLED)};
    if (page.installed) return {"✓ In /Themes · apply it from the Themes menu", BLUE};
    return {pack.path ? "Theme pack · A copies it to /Themes" : "Pack files missing from app folder", RED};
}

void draw_message(Canvas& canvas, std::string_view text, uint32_t colour) {
    // Errors name paths, and centred they would lose their beginning.
    const std::string message = text::fit_width(text, 335);
    const int width = font::text_width(message);
    draw_panel(canvas, (FRAME_WIDTH - 20 - width) / 2, 220, width + 20, 17, 3, 2, PANEL);
    draw_centred_text(canvas, 0, FRAME_WIDTH, 224, message, colour);
}

} // namespace

void draw_theme_pack_browser(Canvas& canvas, const ThemePackInfo& pack, const ThemePackPage& page) {
    draw_panel(canvas, 12, 6, 336, 50, 3, 2, PANEL);
    const std::string heading = text::format("◂  THEME PACK {}/{} · {}  ▸", page.index + 1, page.count,
                                             text::fit_width(pack.title, 190));
    draw_bold_text(canvas, centred(0, FRAME_WIDTH, heading), 13, heading, INK);
    const State state = state_of(pack, page);
    draw_centred_text(canvas, 0, FRAME_WIDTH, 26, state.text, state.colour);
    draw_centred_text(canvas, 0, FRAME_WIDTH, 39, text::fit_width(pack.description, 311), GREY);

    if (!page.message.empty()) draw_message(canvas, page.message, page.failed ? RED : green_on_panel(INSTALLED));
    draw_panel(canvas, 10, 255, 340, 20, 3, 2, PANEL);
    draw_button_hints(canvas, 261, HINTS, INK);
}

} // namespace ui
