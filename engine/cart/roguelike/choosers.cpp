// What a cleared wave brings: a card for the survivor run, or an upgrade between plain waves.
#include "engine/base/text.h"
#include "engine/cart/roguelike/card_grid.h"
#include "engine/cart/roguelike/draw.h"
#include "engine/cart/roguelike/roguelike.h"
#include "engine/cart/roguelike/tables.h"
#include "engine/cart/roguelike/waves.h"
#include "engine/render/colour.h"
#include "engine/ui/colours.h"
#include "engine/ui/draw.h"
#include "engine/ui/font.h"

#include <algorithm>

namespace {

using ui::fill_rect_plain;

// --- Cards of a run ---

constexpr int32_t CARD_WIDTH = 102;

std::string cleared_title(const CartGame& game) {
    const bool next_act = game.wave % 8 == 0 && game.stage + 1 < game.stages.size();
    return next_act ? text::format("ACT {} BOSS SLAIN!", roguelike::act_of(game) + 1)
                    : text::format("WAVE {} CLEARED", game.wave);
}

void draw_offered_card(const RogueRun& run, Canvas& canvas, int32_t x, uint32_t kind, bool selected) {
    using namespace roguelike;
    const RogueCard& card = CARDS.at(kind);
    const RarityStyle& style = RARITY_STYLES[static_cast<size_t>(card.rarity)];
    const uint32_t border = selected ? colour::pixel(255, 234, 92) : style.border;
    const uint32_t fill = selected ? colour::pixel(48, 44, 70) : colour::pixel(30, 28, 44);
    const auto centred_text = [&](int32_t y, std::string_view line, uint32_t colour) {
        draw_shadowed_text(canvas, centred(x, CARD_WIDTH, line), y, line, colour);
    };

    draw_framed_panel(canvas, x, 68, x + CARD_WIDTH, 242, border, fill, 16, style.header);
    centred_text(73, style.name, colour::pixel(255, 248, 224));
    draw_card_badge(canvas, x + 51, 110, kind, colour::pixel(card.colour), static_cast<uint8_t>(card.rarity));
    centred_text(134, card.name, colour::pixel(255, 250, 236));
    font::draw_text(canvas, centred(x, CARD_WIDTH, card.short_text), 150, card.short_text,
                    colour::pixel(206, 206, 220));
    draw_level_pips(canvas, x + 16, 214, 12, run.meta.card_levels[kind]);
    const uint32_t held = run.card_stacks[kind];
    const uint32_t taken = std::min<uint32_t>(held + 1, CARD_STACK_LIMIT);
    centred_text(226, held > 0 ? text::format("STACK x{}", taken) : "NEW", style.border);
}

// --- Upgrades between plain waves ---

struct UpgradeIcon {
    std::string_view id;
    roguelike::PixelIcon icon;
};
// The last one serves every other upgrade.
constexpr std::array<UpgradeIcon, 5> UPGRADE_ICONS = {{
    {"spread", {{
        ".....#.....",
        "##...#...##",
        "##...o...##",
        "..o..o..o..",
        "..o..o..o..",
        "...o.o.o...",
        "...o.o.o...",
        "....ooo....",
        "....ooo....",
        ".....o.....",
        "...........",
    }}},
    {"pierce", {{
        "...........",
        "....##.....",
        "....##.....",
        "....##.o...",
        "....##.oo..",
        "ooooooooooo",
        "....##.oo..",
        "....##.o...",
        "....##.....",
        "....##.....",
        "...........",
    }}},
    {"rapid", {{
        "...........",
        "#....o.....",
        "##...oo....",
        ".##...oo...",
        "..##...oo..",
        "...##...oo.",
        "..##...oo..",
        ".##...oo...",
        "##...oo....",
        "#....o.....",
        "...........",
    }}},
    {"orbit", {{
        "....###....",
        "..##...##..",
        ".#......oo.",
        ".#......oo.",
        "#...###...#",
        "#...###...#",
        "#...###...#",
        ".#.......#.",
        ".#.......#.",
        "..##...##..",
        "....###....",
    }}},
    {"swift", {{
        "...........",
        "...####....",
        "...####....",
        "...####....",
        "o..####....",
        ".o.####....",
        "o..######..",
        ".o.#######.",
        "o..########",
        "...oooooooo",
        "...........",
    }}},
}};

const roguelike::PixelIcon& upgrade_icon(std::string_view id) {
    const auto* known = std::ranges::find(UPGRADE_ICONS, id, &UpgradeIcon::id);
    return known == UPGRADE_ICONS.end() ? UPGRADE_ICONS.back().icon : known->icon;
}

// Darkens the world behind the upgrades.
void draw_veil(Canvas& canvas) {
    constexpr int32_t LEFT = 16, TOP = 46, RIGHT = 344, BOTTOM = 232;
    for (int32_t y = TOP; y < BOTTOM; ++y) {
        for (int32_t x = LEFT; x < RIGHT; ++x) {
            uint32_t& pixel = canvas.at(x, y);
            const bool edge = x == LEFT || x == RIGHT - 1 || y == TOP || y == BOTTOM - 1;
            pixel = edge ? colour::pixel(236, 198, 92)
                         : colour::pixel(colour::red(pixel) * 34 / 256, colour::green(pixel) * 34 / 256,
                                         colour::blue(pixel) * 44 / 256);
        }
    }
}

void draw_upgrade(Canvas& canvas, int32_t x, const UpgradeChoice& choice, bool selected) {
    constexpr int32_t WIDTH = 100, TOP = 74, HEIGHT = 128;
    const uint32_t colour = colour::pixel(choice.colour);
    const uint32_t border = selected ? colour::pixel(255, 224, 72) : colour::pixel(94, 90, 108);
    const uint32_t fill = selected ? colour::pixel(54, 48, 66) : colour::pixel(34, 32, 44);
    const int32_t edge = selected ? 2 : 1;
    fill_rect_plain(canvas, x, TOP, WIDTH, HEIGHT, border);
    fill_rect_plain(canvas, x + edge, TOP + edge, WIDTH - 2 * edge, HEIGHT - 2 * edge, fill);
    fill_rect_plain(canvas, x + edge, 76, WIDTH - 2 * edge, 14, colour);

    const auto centred_text = [&](int32_t y, std::string_view line, uint32_t ink) {
        font::draw_text(canvas, roguelike::centred(x, WIDTH, line), y, line, ink);
    };
    centred_text(79, choice.category, colour::pixel(28, 22, 24));
    roguelike::draw_ringed_disc(canvas, x + 50, 114, {10, 75, colour, colour::pixel(28, 24, 34)});
    roguelike::draw_pixel_icon(canvas, x + 50, 114, upgrade_icon(choice.id), colour, colour::pixel(255, 250, 224));
    roguelike::draw_shadowed_text(canvas, roguelike::centred(x, WIDTH, choice.title), 138, choice.title,
                                  colour::pixel(250, 246, 234));
    centred_text(158, choice.blurb, colour::pixel(196, 206, 218));
    if (selected) font::draw_text(canvas, x + 32, 180, "[A] GO", colour::pixel(255, 226, 92));
}

} // namespace

void roguelike::draw_card_chooser(const CartGame& game, Canvas& canvas) {
    const RogueRun& run = game.survivor_run;
    draw_framed_panel(canvas, 10, 38, 350, 256, colour::pixel(236, 198, 92), colour::pixel(20, 18, 30), 22,
                      colour::pixel(36, 30, 50));
    const std::string title = cleared_title(game);
    draw_shadowed_text(canvas, centred(0, FRAME_WIDTH, title), 45, title, colour::pixel(255, 228, 92));

    int32_t x = 20;
    for (uint32_t place = 0; place < std::min<size_t>(run.card_offer.size(), 3); ++place, x += 109) {
        draw_offered_card(run, canvas, x, run.card_offer[place], place == run.offer_cursor);
    }
}

void modes::draw_wave_upgrade_choice(const CartGame& game, Canvas& canvas) {
    const WaveState& state = game.wave_state;
    draw_veil(canvas);
    const std::string title = text::format("WAVE {} CLEAR! CHOOSE UPGRADE", game.wave);
    roguelike::draw_shadowed_text(canvas, roguelike::centred(0, FRAME_WIDTH, title), 56, title,
                                  colour::pixel(255, 226, 108));

    int32_t x = (368 - 108 * static_cast<int32_t>(state.upgrade_choices.size())) / 2;
    for (uint32_t place = 0; place < state.upgrade_choices.size(); ++place, x += 108) {
        draw_upgrade(canvas, x, state.upgrade_choices[place], place == state.upgrade_cursor);
    }
    font::draw_text(canvas, 72, 216, "D-PAD: CHOOSE   A: START NEXT WAVE", colour::pixel(214, 210, 198));
}
