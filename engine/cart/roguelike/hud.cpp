// What a survivor run shows over the fight: coins and hero, supplies, the ability and the boss.
#include "engine/base/number.h"
#include "engine/base/text.h"
#include "engine/cart/roguelike/bosses.h"
#include "engine/cart/roguelike/draw.h"
#include "engine/cart/roguelike/roguelike.h"
#include "engine/cart/roguelike/tables.h"
#include "engine/cart/stage/marks.h"
#include "engine/cart/stage/stage.h"
#include "engine/game/status_layout.h"
#include "engine/render/colour.h"
#include "engine/render/render_context.h"
#include "engine/ui/draw.h"
#include "engine/ui/font.h"

#include <algorithm>
#include <cmath>

namespace roguelike {
namespace {

using Chips = std::vector<StatusChip>;

// How far many hearts push the plates at the top to the right.
int hearts_push(const Chips& chips) { return chips.empty() ? 0 : std::max(0, free_column(chips.front()) - 76); }

// How far a best score of six digits and more pushes the boss's plate.
int best_score_push(const Chips& chips) {
    return chips.empty() ? 0 : std::max(0, text_span(chips.back().text) - text_span("HI 99999"));
}

void draw_status(const RogueRun& run, Canvas& canvas, int push) {
    draw_framed_panel(canvas, 76 + push, 4, 174 + push, 21, colour::pixel(196, 162, 74), colour::pixel(24, 22, 34), 0,
                      0);
    draw_coin(canvas, 86 + push, 12);
    const std::string line = text::format("{} · {}", run.meta.coins, hero_row(run.hero).name);
    draw_shadowed_text(canvas, 94 + push, 9, line, colour::pixel(255, 228, 88));
}

void draw_buff(const RogueRun& run, Canvas& canvas, int push) {
    const RogueBuff* buff = buff_row(run.buff);
    if (buff == nullptr) return;
    const std::string line = text::format("{} {:1.0}s", buff->name, std::ceil(run.buff_time));
    const int32_t width = std::min(10 + text_span(line), FRAME_WIDTH - 181 - push);
    ui::fill_rect_plain(canvas, 181 + push, 7, width, 12, colour::pixel(72, 66, 82));
    ui::fill_rect_plain(canvas, 182 + push, 8, width - 2, 10, colour::pixel(30, 28, 38));
    font::draw_text(canvas, 186 + push, 9, line, colour::pixel(buff->colour));
}

void draw_ability(const RogueRun& run, Canvas& canvas) {
    constexpr int32_t RIGHT = 354;
    const RogueHero& hero = hero_row(run.hero);
    const bool ready = !(run.ability_cooldown_left > 0);
    const std::string line = ready ? text::format("[A] {}", hero.ability_name)
                                   : text::format("[A] {:.1}s", run.ability_cooldown_left);
    const int32_t left = RIGHT - std::max(14 + text_span(line), 66);
    const uint32_t border = ready ? colour::pixel(hero.palette[0]) : colour::pixel(86, 84, 102);
    draw_framed_panel(canvas, std::max(left, 0), 4, RIGHT, 21, border, colour::pixel(22, 20, 32), 0, 0);
    draw_shadowed_text(canvas, left + 7, 9, line, ready ? colour::pixel(255, 244, 188) : colour::pixel(156, 154, 174));
}

// --- Boss ---

// A boss may outlive its wave.
std::string_view boss_name(uint32_t wave) {
    const RogueBoss* boss = boss_of(wave);
    return boss != nullptr ? boss->name : "ECLIPSE BOSS";
}

void draw_health_bar(Canvas& canvas, int32_t left, int32_t health, int32_t max_health) {
    constexpr int32_t TOP = 37, WIDTH = 226, HEIGHT = 5;
    const float part = std::min(static_cast<float>(health) / static_cast<float>(max_health), 1.0F);
    const int32_t filled = num::round_to_i32(part * float{WIDTH});
    ui::fill_rect_plain(canvas, left, TOP, WIDTH, HEIGHT, colour::pixel(54, 34, 42));
    ui::fill_rect_plain(canvas, left, TOP, filled, 1, colour::pixel(252, 142, 98));
    ui::fill_rect_plain(canvas, left, TOP + 1, filled, HEIGHT - 1, colour::pixel(224, 52, 62));
    // At half its health a boss gets enraged.
    ui::fill_rect_plain(canvas, left + WIDTH / 2, TOP, 1, HEIGHT, colour::pixel(255, 232, 128));
}

const Actor* find_boss(const CartGame& game) {
    const auto boss = std::ranges::find_if(
        game.actors, [](const Actor& actor) { return actor.alive && actor.big && actor.appear_timer <= 0; });
    return boss == game.actors.end() ? nullptr : &*boss;
}

void draw_boss(const CartGame& game, Canvas& canvas, int push) {
    const Actor* boss = find_boss(game);
    if (boss == nullptr) return;

    const uint32_t border = game.wave_state.boss_enraged ? colour::pixel(255, 92, 92) : colour::pixel(248, 198, 78);
    draw_framed_panel(canvas, 60 + push, 24, 300 + push, 46, border, colour::pixel(24, 16, 26), 0, 0);
    const int32_t health = std::max(boss->hit_points, 0), max_health = std::max(boss->max_hp, 1);
    const std::string line = text::format("{}  {}/{}", boss_name(game.wave), health, max_health);
    draw_shadowed_text(canvas, centred(push, FRAME_WIDTH, line), 27, line, colour::pixel(255, 232, 118));
    draw_health_bar(canvas, 67 + push, health, max_health);
}

bool plays_run(const CartGame& game) {
    return game.record.wave_mode == WaveMode::survivor && game.phase == CartPhase::Play;
}

} // namespace

void draw_hud(const CartGame& game, RenderContext& context) {
    const Chips chips = game.status_line().chips;
    const int push = hearts_push(chips);
    draw_status(game.survivor_run, context.frame_colour, push);
    draw_buff(game.survivor_run, context.frame_colour, push);
    draw_ability(game.survivor_run, context.frame_colour);
    draw_boss(game, context.frame_colour, best_score_push(chips));
}

int plates_end(const CartGame& game) {
    if (!plays_run(game)) return cart::FIRST_WORD_ROW;
    return find_boss(game) != nullptr ? 49 : 24;
}

std::optional<Popup> crate_word(const CartGame& game) {
    const RogueRun& run = game.survivor_run;
    const RogueBuff* buff = buff_row(run.crate_kind);
    if (!plays_run(game) || game.interior_state.inside_room || buff == nullptr || !(run.crate_height <= 0.05F)) {
        return std::nullopt;
    }

    const bool opening = run.crate_progress > 0.02F;
    return Popup{.text = opening ? text::format("{}%", num::round_to_i32(run.crate_progress * 100)) : "CRATE",
                 .at = run.crate,
                 .height = cart::ground_height(game, run.crate) + 2.5F,
                 .colour = opening ? colour::pixel(136, 250, 168) : colour::pixel(buff->colour)};
}

} // namespace roguelike
