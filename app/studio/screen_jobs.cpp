// The screens that wait for a creation and tell how it went.
#include "app/studio/screens.h"

#include "app/menus/loading_screen.h"
#include "engine/base/number.h"
#include "engine/base/text.h"
#include "engine/ui/draw.h"
#include "engine/ui/font.h"
#include "engine/ui/text_fit.h"

#include <ranges>

namespace studio {

namespace {

int centred_x(std::string_view text) { return FRAME_WIDTH / 2 - font::text_width(text) / 2; }

void draw_centred_lines(Canvas& canvas, int y, std::string_view text, size_t length, size_t max_lines,
                        uint32_t colour) {
    for (const std::string& line : text::wrap_words(text, length) | std::views::take(max_lines)) {
        font::draw_text(canvas, centred_x(line), y, line, colour);
        y += 10;
    }
}

void draw_headline(Canvas& canvas, int y, std::string_view text, uint32_t colour) {
    ui::draw_bold_text(canvas, centred_x(text), y, text, colour);
}

void draw_done_hints(const StudioState& studio, Canvas& canvas) {
    if (studio.idea.kind == CreationKind::Game) {
        return draw_hints(canvas, {{{U'A', "Play Now"}, {U'X', "Edit"}, {U'Y', "Change"}, {U'B', "Later"}}});
    }
    const bool is_theme = studio.idea.kind == CreationKind::Theme && studio.zumlet_dir.empty();
    draw_hints(canvas, {{{U'A', is_theme ? "Open Themes" : "Open Zumlets"}, {U'B', "Back"}}});
}

} // namespace

void draw_working(const StudioState& studio, Canvas& canvas) {
    const bool is_game = studio.idea.kind == CreationKind::Game;
    logo::draw_logo_frame(canvas, 44, studio.logo_variant, studio.work.waiting_time);
    const std::string_view what = is_game ? "game" : studio.zumlet_dir.empty() ? "theme" : "Zumlet";
    draw_headline(canvas, 114, text::format("We're cooking up your {}..", what), ui::INK);
    const std::string progress = text::format("{}s · {} min · safe to keep playing",
                                              num::to_u32(studio.work.waiting_time), is_game ? "~1" : "~5-15");
    font::draw_text(canvas, centred_x(progress), 128, progress, ui::GREY);
    draw_centred_lines(canvas, 148, text::format("\"{}\"", studio.work.title), 52, 4, ui::BLUE);
    draw_hints(canvas, {{{U'B', "Keep working in background"}}});
}

void draw_outcome(const StudioState& studio, Canvas& canvas) {
    const bool done = studio.screen == StudioScreen::Done;
    if (done) {
        draw_headline(canvas, 70, text::format("\"{}\" is ready!", studio.work.saved_title), ui::INK);
    } else {
        draw_headline(canvas, 70, "That didn't work", ui::RED);
    }
    draw_centred_lines(canvas, 90, studio.notice, 50, 5, done ? ui::BLUE : ui::INK);
    if (done) {
        draw_done_hints(studio, canvas);
    } else {
        draw_hints(canvas, {{{U'A', "Try again"}, {U'B', "Edit idea"}}});
    }
}

} // namespace studio
