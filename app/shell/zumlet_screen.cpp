#include "app/menus/library.h"
#include "app/shell/screens.h"
#include "engine/base/text.h"
#include "engine/ui/buttons.h"
#include "engine/ui/draw.h"
#include "engine/ui/font.h"
#include "engine/ui/text_fit.h"

#include <algorithm>

namespace app {

namespace {

bool is_resting(const ZumletViewer& viewer) {
    return viewer.idle > 4 && viewer.status.empty() && !viewer.job && !viewer.pending;
}

void draw_title(Canvas& canvas, const ZumletViewer& viewer, const CartRecord& loop) {
    ui::draw_panel(canvas, 8, 6, 344, 34, 3, 2, ui::PANEL);
    constexpr size_t LONGEST = 32;
    const std::string title = text::format("<  ZUMLET {}/{} · {}  >", viewer.selected + 1, viewer.loops.size(),
                                           text::ellipsize(loop.title, LONGEST));
    ui::draw_bold_text(canvas, ui::centred(0, FRAME_WIDTH, title), 12, title, ui::INK);
    std::string credit(ENGINE_NAMES[static_cast<size_t>(loop.engine)]);
    if (!loop.author.empty()) text::append(credit, " · {}", loop.author);
    ui::draw_centred_text(canvas, 0, FRAME_WIDTH, 25, credit, ui::GREY);
}

void draw_status(Canvas& canvas, std::string_view status) {
    ui::draw_panel(canvas, 8, 236, 344, 16, 3, 2, ui::PANEL);
    font::draw_text(canvas, 14, 240, text::fit_width(status, 332), ui::BLUE);
}

// What the buttons do, from left to right.
class HintBar {
public:
    explicit HintBar(Canvas& canvas) : canvas_(canvas) { ui::draw_panel(canvas, 8, 256, 344, 18, 3, 2, ui::PANEL); }

    void chip(char32_t letter, std::string_view text) {
        ui::draw_button_glyph(canvas_, x_, 260, letter);
        font::draw_text(canvas_, x_ + 12, 261, text, ui::INK);
        x_ += font::text_width(text) + 19;
    }
    void word(std::string_view button, std::string_view text) {
        const int width = ui::draw_button_word(canvas_, x_, 260, button);
        font::draw_text(canvas_, x_ + width + 2, 261, text, ui::INK);
        x_ += width + font::text_width(text) + 9;
    }

private:
    Canvas& canvas_;
    int x_ = 14;
};

void draw_hints(Canvas& canvas, bool can_share) {
    HintBar bar(canvas);
    bar.chip('A', can_share ? "Pic" : "Save picture");
    bar.chip('X', can_share ? "Loop" : "Save loop");
    bar.word("SEL", "Tag");
    if (can_share) bar.word("START", "Share");
    bar.chip('B', "Back");
}

} // namespace

void enter_zumlets(App& app) {
    // The handheld has no room for three worlds. A scene takes little, any other loop as much as a game, and an export
    // makes its own.
    const auto is_scene = [](const CartRecord& loop) { return loop.scene.has_value(); };
    const bool fits = !app.viewer.job && std::ranges::all_of(app.viewer.loops, is_scene);
    fits ? lend_ctx(app) : drop_worlds(app);
    app.viewer.load_selected(app.ctx);
    app.mode = AppMode::Zumlets;
}

void update_zumlets(App& app, const Buttons& buttons, float dt) {
    const bool leaves = app.viewer.update(app.ctx, buttons, app.synth, dt);
    if (app.viewer.job && app.shown_game) drop_worlds(app);
    if (!leaves) return;
    app.viewer.game.reset();
    reset_current_game(app);
    app.mode = AppMode::Home;
}

void draw_zumlets(App& app) {
    ZumletViewer& viewer = app.viewer;
    Canvas& canvas = app.ctx.frame_colour;
    if (viewer.game) viewer.game->render(app.ctx);
    if (viewer.selected >= viewer.loops.size() || is_resting(viewer)) return;
    const CartRecord& loop = viewer.loops[viewer.selected];
    draw_title(canvas, viewer, loop);
    if (!viewer.status.empty()) draw_status(canvas, viewer.status);
    draw_hints(canvas, zumlet::play_link(loop.id).has_value());
}

} // namespace app
