#include "app/menus/menu_sounds.h"
#include "app/menus/theme_browser.h"
#include "app/shell/screens.h"
#include "engine/base/text.h"
#include "engine/theme/catalogue.h"
#include "engine/theme/install.h"
#include "engine/theme/pellago/scene.h"

namespace app {

namespace {

constexpr MenuSound PREVIOUS{ToneWave::Triangle, 420, 560, 0.05F, 0.08F};
constexpr MenuSound NEXT{ToneWave::Triangle, 560, 700, 0.05F, 0.08F};
constexpr MenuSound COPIED{ToneWave::Square, 660, 990, 0.12F, 0.10F};
constexpr MenuSound COPY_FAILED{ToneWave::Saw, 200, 120, 0.12F, 0.09F};

void show_pack(App& app, uint32_t index) {
    app.theme_page.index = index;
    app.theme_page.message.clear();
    refresh_theme_preview(app);
}

void leave(App& app) {
    app.theme_page.preview.reset();
    reset_current_game(app);
    app.mode = AppMode::Home;
}

// The screen has no room for the path that most errors name first.
std::string_view reason_of(std::string_view error) {
    constexpr std::string_view MARK = ": ";
    const size_t mark = error.rfind(MARK);
    return mark == error.npos ? error : error.substr(mark + MARK.size());
}

void copy_pack(App& app) {
    ThemePage& page = app.theme_page;
    const ThemePackInfo& pack = page.packs[page.index];
    const Result<> copied = theme::install_theme_pack(pack, page.themes_dir);
    if (copied) {
        page.installed = pack_installed_flags(page.themes_dir, page.packs);
        page.message = text::format("Copied to Themes/{}", pack.folder);
    } else {
        page.message = text::format("Copy failed: {}", reason_of(copied.error()));
    }
    page.copy_failed = !copied;
    menu_sounds::play(app.synth, copied ? COPIED : COPY_FAILED);
}

} // namespace

std::vector<bool> pack_installed_flags(const file::fs::path& themes, std::span<const ThemePackInfo> packs) {
    std::vector<bool> flags;
    for (const ThemePackInfo& pack : packs) flags.push_back(theme::pack_has_config(themes, pack.folder));
    return flags;
}

void refresh_theme_preview(App& app) {
    ThemePage& page = app.theme_page;
    const ThemePackInfo& pack = page.packs[page.index];
    page.preview.reset();
    lend_ctx(app);
    if (pack.builtin) {
        theme_pellago::render(app.ctx, BUILT_IN_THEMES[*pack.builtin]);
    } else {
        set_background(app, app.background); // the theme before may have left its own
        page.preview = theme::load_pack_preview(pack, app.ctx.clear_colour);
    }
}

void enter_theme_page(App& app) {
    ThemePage& page = app.theme_page;
    if (page.packs.empty()) return;
    page.installed = pack_installed_flags(page.themes_dir, page.packs);
    const auto last = static_cast<uint32_t>(page.packs.size() - 1);
    show_pack(app, std::min(page.index, last)); // packs may have gone since
    app.mode = AppMode::ThemePacks;
}

void update_theme_page(App& app, const Buttons& buttons, float dt) {
    app.theme_page.clock += dt;
    const auto count = static_cast<uint32_t>(app.theme_page.packs.size());
    const uint32_t index = app.theme_page.index;
    if (buttons.pressed(&HeldButtons::b)) {
        leave(app);
    } else if (buttons.pressed(&HeldButtons::left) || buttons.pressed(&HeldButtons::l1)) {
        show_pack(app, (index + count - 1) % count);
        menu_sounds::play(app.synth, PREVIOUS);
    } else if (buttons.pressed(&HeldButtons::right) || buttons.pressed(&HeldButtons::r1)) {
        show_pack(app, (index + 1) % count);
        menu_sounds::play(app.synth, NEXT);
    } else if (buttons.pressed(&HeldButtons::a)) {
        copy_pack(app);
    }
}

void draw_theme_page(App& app) {
    const ThemePage& page = app.theme_page;
    const ThemePackInfo& pack = page.packs[page.index];
    if (pack.builtin) {
        const ThemeDef& theme = BUILT_IN_THEMES[*pack.builtin];
        theme_pellago::redraw_animated(app.ctx, theme.scene_style, theme.particle_kind, page.clock);
    } else if (page.preview) {
        app.ctx.frame_colour = *page.preview;
    } else {
        app.ctx.frame_colour.fill(app.ctx.clear_colour);
    }
    ui::draw_theme_pack_browser(app.ctx.frame_colour, pack,
                                {.index = page.index,
                                 .count = static_cast<uint32_t>(page.packs.size()),
                                 .active = page.active_theme == pack.folder,
                                 .installed = page.installed[page.index],
                                 .message = page.message,
                                 .failed = page.copy_failed});
}

} // namespace app
