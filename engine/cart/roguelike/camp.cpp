// What the camp between two runs shows over its fire: the heroes to play or buy, and the armory with its cards.
#include "engine/base/number.h"
#include "engine/base/table.h"
#include "engine/base/text.h"
#include "engine/cart/roguelike/card_grid.h"
#include "engine/cart/roguelike/draw.h"
#include "engine/cart/roguelike/roguelike.h"
#include "engine/cart/stage/stage.h"
#include "engine/render/render_context.h"
#include "engine/ui/font.h"

#include <algorithm>
#include <bit>

namespace roguelike {
namespace {

constexpr uint32_t GOLD = colour::pixel(255, 226, 86);
constexpr uint32_t BRASS = colour::pixel(224, 184, 86);

uint32_t flames_won(const RogueMeta& meta) { return static_cast<uint32_t>(std::popcount(meta.flames & 15U)); }

// Both corners belong to the box.
void draw_plain_box(Canvas& canvas, int32_t x0, int32_t y0, int32_t x1, int32_t y1, uint32_t border, uint32_t fill) {
    ui::fill_rect_plain(canvas, x0, y0, x1 - x0 + 1, y1 - y0 + 1, border);
    ui::fill_rect_plain(canvas, x0 + 1, y0 + 1, x1 - x0 - 1, y1 - y0 - 1, fill);
}

// --- Armory ---

// A card as the armory sells it: into the pool first, then level by level.
struct Offer {
    uint32_t index;
    const RogueCard& card;
    bool in_pool;
    uint32_t level;
    bool complete;
    uint32_t price;
    bool affordable;
};

Offer offer_of(const RogueMeta& meta, uint32_t index) {
    const RogueCard& card = CARDS[index];
    const bool in_pool = (meta.cards >> index & 1) != 0;
    const uint32_t level = meta.card_levels[index];
    const bool complete = in_pool && level >= CARD_LEVEL_LIMIT;
    const uint32_t price = in_pool ? upgrade_price(card, level) : card.price;
    return {index, card, in_pool, level, complete, price, !complete && meta.coins >= price};
}

const RarityStyle& style_of(const RogueCard& card) { return RARITY_STYLES[static_cast<size_t>(card.rarity)]; }

void draw_armory_header(const RogueMeta& meta, Canvas& canvas) {
    draw_framed_panel(canvas, 10, 38, 350, 266, colour::pixel(92, 194, 248), colour::pixel(20, 20, 32), 22,
                      colour::pixel(30, 34, 54));
    draw_shadowed_text(canvas, 20, 45, "ARMORY", colour::pixel(148, 226, 255));
    draw_flame_counter(canvas, 128, 44, flames_won(meta));
    draw_coin(canvas, 212, 49);
    draw_shadowed_text(canvas, 220, 45, text::format("{}", meta.coins), GOLD);
    draw_card_frame(canvas, 274, 41, 341, 57, false, BRASS);
    draw_shadowed_text(canvas, 281, 45, "[B] FIRE", colour::pixel(255, 234, 152));
}

void draw_upgrade_line(Canvas& canvas, const Offer& offer, int32_t x, int32_t y) {
    draw_level_pips(canvas, x + 7, y + 39, 10, offer.level);
    if (offer.complete) {
        font::draw_text(canvas, x + 29, y + 45, "MAX", colour::pixel(136, 246, 174));
        return;
    }
    const std::string price = text::format("{}c", offer.price);
    font::draw_text(canvas, centred(x, 76, price), y + 45, price,
                    offer.affordable ? GOLD : colour::pixel(172, 168, 188));
}

void draw_locked_line(Canvas& canvas, const Offer& offer, int32_t x, int32_t y) {
    draw_padlock(canvas, x + 18, y + 46, offer.affordable);
    draw_shadowed_text(canvas, x + 28, y + 43, text::format("{}c", offer.price),
                       offer.affordable ? GOLD : colour::pixel(196, 122, 118));
}

void draw_armory_cell(Canvas& canvas, const Offer& offer, bool selected, int32_t x, int32_t y) {
    const RarityStyle& style = style_of(offer.card);
    const uint32_t border = offer.in_pool ? style.border : colour::pixel(94, 78, 96);
    draw_framed_panel(canvas, x, y, x + 76, y + 55, selected ? colour::pixel(255, 232, 84) : border,
                      selected ? colour::pixel(48, 46, 72) : colour::pixel(28, 26, 42), 12,
                      offer.in_pool ? style.header : colour::pixel(48, 36, 52));
    font::draw_text(canvas, centred(x, 76, offer.card.tag), y + 3, offer.card.tag, colour::pixel(255, 250, 236));
    draw_card_icon(canvas, x + 38, y + 26, offer.index, colour::pixel(offer.card.colour), selected || offer.in_pool);
    if (offer.in_pool) {
        draw_upgrade_line(canvas, offer, x, y);
    } else {
        draw_locked_line(canvas, offer, x, y);
    }
}

void draw_buy_button(Canvas& canvas, const Offer& offer) {
    const std::string label = offer.complete  ? "MAXED"
                              : offer.in_pool ? text::format("[A] UP {}c", offer.price)
                                              : text::format("[A] {}c", offer.price);
    draw_card_frame(canvas, 242, 222, 332, 244, offer.affordable, colour::pixel(104, 98, 122));
    draw_shadowed_text(canvas, centred(242, 90, label), 229, label,
                       offer.affordable ? colour::pixel(255, 236, 114) : colour::pixel(172, 170, 188));
}

void draw_armory_detail(Canvas& canvas, const Offer& offer, std::string_view notice) {
    const RogueCard& card = offer.card;
    draw_framed_panel(canvas, 20, 212, 340, 260, style_of(card).border, colour::pixel(26, 24, 40), 0, 0);
    draw_card_badge(canvas, 40, 236, offer.index, colour::pixel(card.colour), static_cast<uint8_t>(card.rarity));
    draw_buy_button(canvas, offer); // above the notice, which may be long
    draw_shadowed_text(canvas, 58, 220, card.name, colour::pixel(255, 250, 232));
    font::draw_text(canvas, 58, 234, card.long_text, colour::pixel(196, 206, 224));
    font::draw_text(canvas, 58, 246, notice, colour::pixel(144, 244, 178));
}

void draw_armory(const CartGame& game, Canvas& canvas) {
    const RogueRun& run = game.survivor_run;
    draw_armory_header(run.meta, canvas);
    const std::vector<uint32_t> cards = armory_cards(run);
    if (cards.empty()) return;

    const auto count = static_cast<uint32_t>(cards.size());
    const uint32_t selected = std::min(run.camp_cursor, count - 1);
    for_each_visible_card(count, selected, [&](uint32_t index, int32_t column, int32_t row) {
        draw_armory_cell(canvas, offer_of(run.meta, cards[index]), index == selected, 20 + 82 * column, 66 + 61 * row);
    });
    const Offer offer = offer_of(run.meta, cards[selected]);
    const std::string notice =
        !game.message.empty() ? game.message
        : offer.in_pool       ? text::format("+{}% eff  ({}/{})", 14 * offer.level, selected + 1, count)
                              : "Shop exclusive · Buy to add to pool";
    draw_armory_detail(canvas, offer, notice);
}

// --- Heroes ---

constexpr PixelIcon HEART = {".##.##.", "#o#####", "#######", ".#####.", "..###..", "...#..."};
constexpr PixelIcon SWORD = {"......o", ".....o", "....o", "...o", ".#o", ".o#", "#"};
constexpr PixelIcon SPEED = {"#", ".#", "..#", "..oo", "..#", ".#", "#"};

struct HeroClass {
    std::string_view name;
    Card icon;
};
constexpr auto CLASSES = table_by_kind<HeroAbility::KegHop, HeroClass>({
    {HeroAbility::Roll, {"ARBALEST", PIERCE}},
    {HeroAbility::Charge, {"MELEE", REACH}},
    {HeroAbility::Blink, {"ARCANE", COIL}},
    {HeroAbility::KegHop, {"MORTAR", KEG}},
});

bool is_owned(const RogueMeta& meta, uint32_t hero) { return (meta.heroes >> hero & 1) != 0; }

void draw_top_bar(const RogueMeta& meta, Canvas& canvas) {
    draw_framed_panel(canvas, 148, 6, 352, 28, BRASS, colour::pixel(22, 20, 34), 0, 0);
    draw_flame_counter(canvas, 155, 12, flames_won(meta));
    draw_coin(canvas, 218, 17);
    draw_shadowed_text(canvas, 225, 13, text::format("{}", meta.coins), GOLD);
    draw_card_frame(canvas, 268, 9, 348, 25, false, colour::pixel(86, 192, 246));
    draw_shadowed_text(canvas, 275, 13, "[X] SHOP", colour::pixel(158, 228, 255));
}

// Over the head of a hero who waits to be bought.
void draw_price_tag(const CartGame& game, RenderContext& context, uint32_t hero) {
    const Vec2 seat = camp_seat(game, hero);
    const Projected above = context.project(seat.x, seat.y, cart::ground_height(game, seat) + 2.35F);
    const int32_t x = num::clamp(num::round_to_i32(above.x), 24, 322);
    const int32_t y = num::clamp(num::round_to_i32(above.y), 38, 196);
    const bool affordable = game.survivor_run.meta.coins >= HEROES[hero].price;
    const std::string price = text::format("{}", HEROES[hero].price);
    Canvas& canvas = context.frame_colour;
    draw_plain_box(canvas, x - 14, y - 6, x + text_span(price) + 4, y + 6, colour::pixel(96, 86, 112),
                   colour::pixel(24, 22, 34));
    draw_padlock(canvas, x - 8, y, affordable);
    draw_shadowed_text(canvas, x - 1, y - 3, price, affordable ? GOLD : colour::pixel(226, 142, 134));
}

void draw_hero_stats(Canvas& canvas, const RogueHero& hero) {
    constexpr uint32_t WHITE = colour::pixel(244, 236, 236);
    draw_pixel_icon(canvas, 60, 244, HEART, colour::pixel(236, 72, 82), colour::pixel(255, 186, 192));
    draw_shadowed_text(canvas, 65, 238, text::format("{}", hero.max_hearts), WHITE);
    draw_pixel_icon(canvas, 94, 244, SWORD, colour::pixel(238, 186, 68), colour::pixel(238, 242, 252));
    draw_shadowed_text(canvas, 99, 238, text::format("{}", hero.damage), WHITE);
    draw_pixel_icon(canvas, 129, 244, SPEED, colour::pixel(114, 234, 176), colour::pixel(238, 255, 244));
    draw_shadowed_text(canvas, 133, 238, text::format("{:.1}", hero.move_speed), colour::pixel(176, 232, 202));
    draw_shadowed_text(canvas, 164, 238, text::format("[A] {}", hero.ability_name), colour::pixel(255, 224, 118));
}

void draw_play_button(Canvas& canvas, const RogueHero& hero, bool owned, uint32_t coins) {
    const bool affordable = coins >= hero.price;
    draw_card_frame(canvas, 236, 221, 340, 249, owned || affordable, colour::pixel(186, 118, 114));
    if (owned) {
        draw_shadowed_text(canvas, 254, 231, "[A] PLAY", colour::pixel(136, 252, 178));
        return;
    }
    draw_coin(canvas, 254, 235);
    draw_shadowed_text(canvas, 262, 231, text::format("[A] {}", hero.price),
                       affordable ? colour::pixel(255, 228, 88) : colour::pixel(214, 136, 130));
}

void draw_hero_panel(const RogueRun& run, Canvas& canvas) {
    const uint32_t index = run.camp_cursor % HEROES.size();
    const RogueHero& hero = HEROES[index];
    const HeroClass& kind = CLASSES[static_cast<size_t>(hero.ability)];
    const bool owned = is_owned(run.meta, index);
    const uint32_t colour = colour::pixel(hero.palette[0]);
    draw_framed_panel(canvas, 12, 212, 348, 258, colour, colour::pixel(22, 20, 34), 0, 0);
    draw_card_badge(canvas, 34, 235, kind.icon, colour, static_cast<uint8_t>(owned ? Rarity::Epic : Rarity::Common));
    draw_shadowed_text(canvas, 54, 220, hero.name, colour::pixel(255, 250, 236));
    draw_flame(canvas, 92, 223, (run.meta.flames >> index & 1) != 0);
    font::draw_text(canvas, 104, 220, kind.name, colour);
    draw_hero_stats(canvas, hero);
    draw_play_button(canvas, hero, owned, run.meta.coins);
}

void draw_notice(Canvas& canvas, std::string_view notice) {
    const int32_t x = std::max(centred(0, FRAME_WIDTH, notice), 5);
    draw_plain_box(canvas, x - 5, 194, std::min(x + text_span(notice) + 4, FRAME_WIDTH - 1), 205,
                   colour::pixel(72, 66, 82), colour::pixel(30, 28, 38));
    font::draw_text(canvas, x, 196, notice, colour::pixel(255, 232, 108));
}

void draw_heroes(const CartGame& game, RenderContext& context) {
    const RogueRun& run = game.survivor_run;
    Canvas& canvas = context.frame_colour;
    draw_top_bar(run.meta, canvas);
    for (uint32_t hero = 0; hero < HEROES.size(); ++hero) {
        if (!is_owned(run.meta, hero)) draw_price_tag(game, context, hero);
    }
    draw_hero_panel(run, canvas);
    if (!game.message.empty()) draw_notice(canvas, game.message);
}

} // namespace

void draw_camp_shop(const CartGame& game, RenderContext& context) {
    if (game.survivor_run.camp_screen != 0) {
        draw_armory(game, context.frame_colour);
    } else {
        draw_heroes(game, context);
    }
}

Vec2 camp_spot(const CartGame& game) { return game.record.is_sky_orchard() ? Vec2{3.4F, -5.0F} : Vec2{0, 4.4F}; }

Vec2 toward_hero(uint32_t hero) {
    constexpr std::array<float, HEROES.size()> ANGLES = {2.78F, 1.24F, -0.42F, -1.94F};
    return {std::cos(ANGLES[hero]), std::sin(ANGLES[hero])};
}

Vec2 camp_seat(const CartGame& game, uint32_t hero) { return camp_spot(game) + toward_hero(hero) * 3.65F; }

} // namespace roguelike
