// What a battle on the sprite-stack engine tells in bars, badges and words.
#include "engine/cart/stack/frame.h"

#include "engine/base/text.h"
#include "engine/cart/modes/modes.h"
#include "engine/cart/stage/marks.h"
#include "engine/cart/stage/stage.h"
#include "engine/cart/tactics/battle.h"
#include "engine/stack_engine/plot.h"
#include "engine/ui/draw.h"
#include "engine/ui/font.h"

#include <algorithm>

namespace stack_cart {

namespace {

constexpr ScreenBox END_PANEL = {66, 106, 294, 174};

struct Side {
    uint32_t foe;
    uint32_t ready;
    uint32_t moved;
};

uint32_t colour_of(const CartGame& game, uint32_t unit, const Side& colours) {
    if (!tactics::is_ally(game, unit)) return colours.foe;
    return game.actors[unit].moved ? colours.moved : colours.ready;
}

void draw_bar(const CartGame& game, Canvas& canvas, uint32_t unit, int x, int y) {
    constexpr Side COLOURS = {colour::pixel(236, 78, 72), colour::pixel(72, 186, 242), colour::pixel(110, 142, 168)};
    ui::fill_rect(canvas, x - 11, y - 1, 22, 5, colour::pixel(16, 18, 28));
    ui::fill_rect(canvas, x - 10, y, tactics::health_width(game, unit, 20), 3, colour_of(game, unit, COLOURS));
}

void draw_badge(const CartGame& game, Canvas& canvas, uint32_t unit, int x, bool highlighted) {
    constexpr Side COLOURS = {colour::pixel(164, 54, 52), colour::pixel(48, 124, 152), colour::pixel(58, 78, 96)};
    ui::fill_rect(canvas, x - 1, 3, 20, 13, highlighted ? colour::pixel(255, 224, 76) : colour::pixel(18, 20, 30));
    ui::fill_rect(canvas, x, 4, 18, 11, colour_of(game, unit, COLOURS));
    font::draw_text(canvas, x + 3, 6, tactics::short_name(game, unit), colour::pixel(248, 244, 232));
}

void draw_badges(const CartGame& game, Canvas& canvas) {
    const TacticsTurn& turn = *game.tactics;
    const std::optional<uint32_t> highlighted = turn.selected ? turn.selected : turn.acting_enemy;
    const auto count = static_cast<uint32_t>(std::min<size_t>(game.actors.size(), 10)); // no more fit
    int x = 90;
    for (uint32_t unit = 0; unit < count; ++unit) {
        if (!game.actors[unit].alive) continue;
        draw_badge(game, canvas, unit, x, highlighted == unit);
        x += 21;
    }
}

// Over the head of a unit, as high as its bar.
stack_engine::ScreenPoint over_head(const CartGame& game, const StackCart& cart, const Actor& unit) {
    const float lift = 22 + cell_lift(*game.record.tactics, tactics::cell_of(unit));
    return stack_engine::rounded(cart.camera.project(UNIT * unit.at.x, UNIT * unit.at.y, lift));
}

std::optional<Popup> mark_of(const CartGame& game, uint32_t unit) {
    const GridCell cell = tactics::cell_of(game.actors[unit]);
    if (!game.actors[unit].alive || !tactics::is_high_ground(game, cell.x, cell.y)) return std::nullopt;
    return Popup{.text = "HI", .colour = colour::pixel(244, 232, 178)};
}

} // namespace

float cell_lift(const TacticsSpec& board, GridCell cell) {
    if (tactics::holds(board.high_ground, cell)) return 24;
    return tactics::holds(board.stairs, cell) ? 10.8F : 0;
}

void draw_unit_bars(const CartGame& game, const StackCart& cart, Canvas& canvas) {
    for (uint32_t unit = 0; unit < game.actors.size(); ++unit) {
        if (!game.actors[unit].alive) continue;
        const auto [x, y] = over_head(game, cart, game.actors[unit]);
        draw_bar(game, canvas, unit, x, y);
    }
}

void draw_words(const CartGame& game, const StackCart& cart, Canvas& canvas) {
    cart::WorldWords words(canvas, game.status_line());
    if (game.outcome() != Outcome::Playing) words.keep_clear(END_PANEL);
    for (const Popup& word : modes::words_over(game)) {
        words.write(word, cart.camera.project(UNIT * word.at.x, UNIT * word.at.y, 18 + 8 * word.height));
    }
    if (!game.shows_words || !game.tactics) return;
    for (uint32_t unit = 0; unit < game.actors.size(); ++unit) {
        std::optional<Popup> mark = tactics::unit_mark(game, unit);
        if (!mark) mark = mark_of(game, unit);
        if (!mark) continue;
        const auto [x, y] = over_head(game, cart, game.actors[unit]);
        words.write(*mark, {static_cast<float>(x), static_cast<float>(y - 9)});
    }
}

void draw_tactics_hud(const CartGame& game, Canvas& canvas) {
    draw_badges(game, canvas);
    ui::fill_rect(canvas, 295, 3, 61, 13, colour::pixel(18, 22, 34));
    font::draw_text(canvas, 299, 6, "L1/R1 360", colour::pixel(244, 228, 168));
    draw_end_panel(game, canvas, "DEFEAT");
}

void draw_end_panel(const CartGame& game, Canvas& canvas, std::string_view lost_title) {
    const bool won = game.phase == CartPhase::Won;
    if (!won && game.phase != CartPhase::Lost) return;
    const auto centred = [](std::string_view text) { return 180 - 3 * static_cast<int>(text::char_count(text)); };
    ui::draw_panel(canvas, END_PANEL.left, END_PANEL.top, END_PANEL.right - END_PANEL.left,
                   END_PANEL.bottom - END_PANEL.top, 3, 2, colour::pixel(248, 243, 232));

    const std::string_view title = won ? "VICTORY!" : lost_title;
    ui::draw_bold_text(canvas, centred(title), 116, title,
                       won ? colour::pixel(39, 73, 109) : colour::pixel(181, 57, 43));
    std::string scores = text::format("SCORE {}", game.score);
    if (cart::goal_record(game).high_score) text::append(scores, "   BEST {}", game.best_score);
    font::draw_text(canvas, centred(scores), 134, scores, colour::pixel(28, 27, 25));
    constexpr std::string_view KEYS = "A: Play again   START: Menu";
    font::draw_text(canvas, centred(KEYS), 154, KEYS, ui::GREY);
}

} // namespace stack_cart
