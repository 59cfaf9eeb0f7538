// The end of a run: how it went, the blue flames, and the way on.
#include "engine/base/text.h"
#include "engine/cart/roguelike/draw.h"
#include "engine/cart/roguelike/roguelike.h"
#include "engine/cart/roguelike/tables.h"
#include "engine/render/colour.h"
#include "engine/ui/font.h"

#include <algorithm>
#include <bit>

namespace roguelike {
namespace {

struct Ending {
    std::string title;
    uint32_t colour;
    uint32_t header;
};

Ending ending_of(const CartGame& game) {
    if (game.survivor_run.true_ending_reached) {
        return {"TRUE ENDING · DAWN RETURNS!", colour::pixel(255, 224, 78), colour::pixel(72, 46, 22)};
    }
    if (game.phase != CartPhase::Won) {
        return {"FALLEN IN BATTLE", colour::pixel(226, 86, 82), colour::pixel(64, 24, 30)};
    }
    const std::string act = act_title(game); // "ACT III · ACROPOLIS"
    return {act.substr(0, act.find(" ·")) + " CONQUERED!", colour::pixel(104, 226, 255), colour::pixel(24, 48, 68)};
}

std::string lantern_line(const CartGame& game, uint32_t flames) {
    const RogueRun& run = game.survivor_run;
    const std::string_view hero = hero_row(run.hero).name;
    if (run.true_ending_reached) return "All 3 Blue Flames broke the Eclipse!";
    if (run.new_flame) return text::format("{}'S BLUE LANTERN LIT! ({}/3)", hero, std::min(flames, 3U));
    if (game.phase == CartPhase::Won) return text::format("{}'s lantern lit. Win with a new hero!", hero);
    if (flames >= 3) return "3/3 Lit! Clear Wave 24 for Eclipse Heart!";
    return text::format("Light {} more lantern(s) for True End", 3 - flames);
}

void draw_score(const CartGame& game, Canvas& canvas) {
    const RogueRun& run = game.survivor_run;
    const std::string line = text::format("SCORE {}{}   +{} ({})", game.score, game.new_best ? " (HI!)" : "",
                                          run.run_coins, run.meta.coins);
    const int32_t x = centred(0, FRAME_WIDTH, line);
    draw_shadowed_text(canvas, x, 94, line, colour::pixel(255, 226, 86));
    draw_coin(canvas, x + text_span(line) + 7, 97);
}

struct Button {
    int32_t x;
    int32_t label_x;
    std::string_view label;
    int32_t hint_x;
    std::string_view hint;
};

void draw_button(Canvas& canvas, const Button& button, bool selected) {
    draw_card_frame(canvas, button.x, 206, button.x + 136, 236, selected, colour::pixel(108, 104, 134));
    const uint32_t colour = selected ? colour::pixel(255, 248, 224) : colour::pixel(200, 198, 214);
    draw_shadowed_text(canvas, button.label_x, 212, button.label, colour);
    font::draw_text(canvas, button.hint_x, 224, button.hint, colour::pixel(164, 174, 196));
}

} // namespace

void draw_run_over(const CartGame& game, Canvas& canvas) {
    const RogueRun& run = game.survivor_run;
    const std::string_view hero = hero_row(run.hero).name;
    const Ending ending = ending_of(game);
    const auto centred_text = [&](int32_t y, std::string_view line, uint32_t colour) {
        draw_shadowed_text(canvas, centred(0, FRAME_WIDTH, line), y, line, colour);
    };

    draw_framed_panel(canvas, 26, 44, 334, 252, ending.colour, colour::pixel(20, 20, 32), 24, ending.header);
    centred_text(52, ending.title, ending.colour);
    centred_text(78, text::format("{} · {} · W{}", hero, act_title(game), game.wave), colour::pixel(244, 240, 228));
    draw_score(game, canvas);

    // Nobody lights a lantern where other stages follow the run.
    if (game.stages.back().wave_mode == WaveMode::survivor) {
        const auto flames = static_cast<uint32_t>(std::popcount(run.meta.flames & 15U));
        draw_flame_counter(canvas, 152, 114, flames);
        const std::string lantern = lantern_line(game, flames);
        font::draw_text(canvas, centred(0, FRAME_WIDTH, lantern), 132, lantern, colour::pixel(172, 222, 246));
    }

    const std::string retry = text::format("RETRY ({})", hero);
    draw_button(canvas, {40, centred(40, 136, retry), retry, 51, "Wave 1 · Same Hero"}, run.over_choice == 0);
    draw_button(canvas, {184, 219, "CAMP & SHOP", 201, "Heroes & Upgrades"}, run.over_choice == 1);
}

} // namespace roguelike
