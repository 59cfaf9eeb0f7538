// What street cricket writes over the picture: the run prompt, the pace bar, and the championship's scoreboard.
#include "engine/cart/modes/cricket.h"

#include "engine/base/text.h"
#include "engine/cart/modes/modes.h"
#include "engine/cart/modes/rooms.h"
#include "engine/render/render_context.h"
#include "engine/ui/colours.h"
#include "engine/ui/draw.h"
#include "engine/ui/font.h"

#include <algorithm>
#include <cmath>

namespace modes {

namespace {

constexpr uint32_t NAVY = 0xFF392014;
constexpr uint32_t BAND = 0xFF77491E;
constexpr uint32_t GOLD = 0xFF61CFFF;
constexpr uint32_t CREAM = 0xFFE8FBFF;
constexpr uint32_t MINT = 0xFFC9EF76;

constexpr int STRIP_TOP = 242;

void centre(Canvas& canvas, int x, int y, std::string_view text, uint32_t colour) {
    font::draw_text(canvas, x - font::text_width(text) / 2, y, text, colour);
}

void draw_pace_bar(const CricketMatch& match, Canvas& canvas) {
    if (match.batting || match.state != CricketState::PowerMeter) return;
    for (int x = 0; x < 140; ++x) {
        const float off_centre = std::fabs(static_cast<float>(x) / 140 - 0.5F);
        const uint32_t colour = off_centre < 0.12F ? 0xFF76D45C : off_centre < 0.25F ? 0xFF4AC4EC : 0xFF3E44BA;
        ui::fill_rect_plain(canvas, 110 + x, 224, 1, 12, colour);
    }
    ui::fill_rect_plain(canvas, 110 + num::to_i32(137 * match.meter), 222, 3, 14, 0xFFF2FCFF);
}

std::string chase_text(const CartGame& game) {
    const CricketMatch& match = game.cricket;
    if (game.phase == CartPhase::Won) return "DEFENDED";
    if (game.phase == CartPhase::Lost) return "CHASED";
    const uint32_t target = match.runs + 1;
    const uint32_t need = target - std::min(match.rival_runs, target);
    return text::format("NEED {} OFF {}", need, 6 - std::min(match.balls, 6U));
}

void draw_scoreboard(const CartGame& game, Canvas& canvas) {
    const CricketMatch& match = game.cricket;
    ui::fill_rect_plain(canvas, 0, STRIP_TOP, FRAME_WIDTH, 19, NAVY);
    ui::fill_rect_plain(canvas, 0, STRIP_TOP, 101, 19, BAND);
    ui::fill_rect_plain(canvas, 0, STRIP_TOP, 4, 19, GOLD);
    ui::fill_rect_plain(canvas, 0, STRIP_TOP + 19, FRAME_WIDTH, 19, 0xFF362A28);

    const std::string over = text::format("OV {}.{}", match.balls / 6, match.balls % 6);
    centre(canvas, 131, 248, over, CREAM);
    if (match.batting) {
        const uint32_t left = match.balls_allowed - std::min(match.balls, match.balls_allowed);
        centre(canvas, 53, 248, text::format("YOU  {}/{}", match.runs, match.wickets), CREAM);
        centre(canvas, 206, 248, "BATTING", GOLD);
        centre(canvas, 302, 248, text::format("{} BALLS LEFT", left), MINT);
    } else {
        centre(canvas, 53, 248, text::format("RIVALS  {}/{}", match.rival_runs, match.rival_wickets), CREAM);
        centre(canvas, 206, 248, text::format("TARGET {}", match.runs + 1), GOLD);
        centre(canvas, 302, 248, chase_text(game), MINT);
    }
}

void draw_bowling_banner(const CricketMatch& match, Canvas& canvas) {
    ui::fill_rect_plain(canvas, 66, 28, 228, 40, NAVY);
    ui::draw_rect_outline(canvas, 66, 28, 228, 40, GOLD);
    centre(canvas, 180, 36, "YOUR TURN TO BOWL", GOLD);
    centre(canvas, 180, 52, text::format("DEFEND {} RUNS IN 6 BALLS", match.runs), CREAM);
}

void draw_match_over(const CartGame& game, Canvas& canvas) {
    const CricketMatch& match = game.cricket;
    for (uint32_t& pixel : std::span(canvas.begin(), size_t{FRAME_WIDTH} * STRIP_TOP)) {
        pixel = colour::blend(pixel, ui::wash_colour(), 76);
    }
    ui::fill_rect_plain(canvas, 65, 75, 234, 112, NAVY);
    ui::draw_rect_outline(canvas, 65, 75, 234, 112, GOLD);
    ui::fill_rect_plain(canvas, 67, 77, 230, 19, BAND);
    centre(canvas, 182, 85, game.phase == CartPhase::Won ? "MATCH WON" : "MATCH LOST", GOLD);
    const std::string result = text::format("YOU {}/{}    RIVALS {}/{}", match.runs, match.wickets, match.rival_runs,
                                            match.rival_wickets);
    centre(canvas, 182, 110, result, CREAM);
    centre(canvas, 182, 130, "PLAY A REMATCH?", MINT);
    centre(canvas, 182, 151, "A  REMATCH", game.end_timer < 0.8F ? 0xFFBDAA9D : GOLD);
    centre(canvas, 182, 168, "SELECT  MATCH MENU", CREAM);
}

} // namespace

void add_cricket_words(const CartGame& game, std::vector<Popup>& words) {
    const CricketMatch& match = game.cricket;
    if (game.phase != CartPhase::Play || !match.batting || match.state != CricketState::InPlay || match.running) return;
    words.push_back({"[A] RUN!", game.player.at, 3.4F, 0xFFA8F688});
}

void draw_cricket_hud(const CartGame& game, RenderContext& context) {
    Canvas& canvas = context.frame_colour;
    if (!game.record.has_scoreboard() || game.phase == CartPhase::Intro) return draw_pace_bar(game.cricket, canvas);
    const bool over = game.phase == CartPhase::Won || game.phase == CartPhase::Lost;
    draw_scoreboard(game, canvas);
    if (over) return draw_match_over(game, canvas);
    draw_pace_bar(game.cricket, canvas);
    if (game.cricket.innings_timer > 0) draw_bowling_banner(game.cricket, canvas);
}

} // namespace modes
