// The cards of the run, opened while playing: what each adds up to and which synergies they make.
#include "engine/base/number.h"
#include "engine/base/text.h"
#include "engine/cart/roguelike/card_grid.h"
#include "engine/cart/roguelike/draw.h"
#include "engine/cart/roguelike/roguelike.h"
#include "engine/ui/font.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace roguelike {
namespace {

// --- What a card does for this run ---

struct Total {
    const RogueRun& run;
    uint32_t copies = 0;
    uint32_t level = 0;
    float factor = 1; // of the camp level

    float effect(float each = 1) const { return each * static_cast<float>(copies) * factor; }
    bool has(Synergy synergy) const { return has_synergy(run, synergy); }
};

Total total_of(const RogueRun& run, uint32_t card) {
    return {run, run.card_stacks[card], run.meta.card_levels[card], level_factor(run, static_cast<Card>(card))};
}

int32_t percent(float part) { return num::round_to_i32(100 * part); }

std::string fan(const Total& t) {
    return text::format("TOTAL: +{} shots/volley ({}% eff)", 2 * t.copies, percent(t.factor));
}
std::string haste(const Total& t) {
    const float cooldown = num::clamp(1 / (1 + t.effect(0.2F)), 0.34F, 1.0F);
    return text::format("TOTAL: -{}% attack cooldown (x{})", percent(1 - cooldown), t.copies);
}
std::string stride(const Total& t) {
    return text::format("TOTAL: +{}% move speed (+{} HP)", num::round_to_i32(t.effect(14)), t.copies);
}
std::string edge(const Total& t) {
    return text::format("TOTAL: +{} Dmg & +{}% knockback", num::round_to_i32(t.effect()), 14 * t.copies);
}
std::string pierce(const Total& t) { return text::format("TOTAL: +{} bolt pierce hits", t.copies); }
std::string reach(const Total& t) {
    return text::format("TOTAL: +{:.1}u blade reach & +{}deg arc", t.effect(0.85F), std::min(39 * t.copies, 160U));
}
std::string magnet(const Total& t) {
    return text::format("TOTAL: {:.1}u pull · {}% coin luck", 2.6F + t.effect(1.45F),
                        num::round_to_i32(14 + t.effect(5)));
}
std::string shield(const Total& t) {
    const bool storm = t.has(Synergy::StormBlades);
    return text::format("TOTAL: {} guard blade(s) ({} dmg){}", t.copies, storm ? 2 : 1, storm ? " STORM!" : "");
}
std::string rime(const Total& t) {
    return text::format("TOTAL: -42% chill slow for {:.1}s", std::fmin(2.6F * t.factor, 4.8F));
}
std::string cinder(const Total& t) {
    return text::format("TOTAL: {} fire dmg/0.5s ({:.1}s)", std::max(num::to_i32(std::ceil(t.effect())), 1),
                        std::fmin(3.4F * t.factor, 6.0F));
}
std::string coil(const Total& t) {
    return text::format("TOTAL: {} chain lightning jumps", t.copies + (t.has(Synergy::InfernoBrand) ? 1 : 0));
}
std::string keg(const Total& t) {
    return text::format("TOTAL: {} AoE dmg ({:.1}u blast)", std::min(t.copies, 5U) + 2, 2.4F + t.effect(0.48F));
}
std::string crit(const Total& t) {
    return text::format("TOTAL: {}% chance for {} Crit", num::round_to_i32(std::fmin(t.effect(20), 75.0F)),
                        t.has(Synergy::ReaperEdge) ? "3x (4x Elite)" : "3x");
}
std::string blood(const Total& t) {
    const uint32_t sooner = std::min(t.level + 2 * t.copies, 9U);
    return text::format("TOTAL: +1 Heart every {} kills", 15 - sooner);
}
std::string dual(const Total& t) {
    return text::format("TOTAL: Dual 360 sweep (+{} dmg)", num::round_to_i32(t.effect()));
}
std::string prism(const Total&) { return "TOTAL: Hits split into 2 prism shards"; }

// By card.
constexpr std::array<std::string (*)(const Total&), CARD_COUNT> EFFECT_LINES = {
    fan, haste, stride, edge, pierce, reach, magnet, shield, rime, cinder, coil, keg, crit, blood, dual, prism,
};

// --- Synergies ---

struct Recipe {
    uint32_t cards; // that show it, one bit for each
    Synergy synergy;
    std::string_view melee; // what is still needed
    std::string_view ranged;
};
constexpr uint32_t bits(std::initializer_list<Card> cards) {
    uint32_t set = 0;
    for (const Card card : cards) set |= 1U << card;
    return set;
}
constexpr std::array<Recipe, 6> RECIPES = {{
    {bits({FAN, HASTE, PRISM}), Synergy::ThirdAttack, "Reach+Haste/Dual", "Fan+Prism/Haste"},
    {bits({REACH, DUAL}), Synergy::ThirdAttack, "Reach+Dual/Haste", "Reach+Dual/Haste"},
    {bits({PIERCE, RIME, KEG}), Synergy::Shatterstorm, "Rime+Reach/Keg", "Rime+Pierce/Keg"},
    {bits({CINDER, COIL}), Synergy::InfernoBrand, "Cinder+Dual", "Cinder+Coil/Fan"},
    {bits({SHIELD}), Synergy::StormBlades, "Shield+Haste/Edge", "Shield+Haste/Edge"},
    {bits({EDGE, CRIT, BLOOD}), Synergy::ReaperEdge, "Crit+Blood/Edge", "Crit+Blood/Edge"},
}};

std::string synergy_line(const RogueRun& run, uint32_t card) {
    const auto* recipe = std::ranges::find_if(RECIPES, [&](const Recipe& r) { return (r.cards >> card & 1) != 0; });
    if (recipe == RECIPES.end()) return "Utility · Active across all 3 Acts";
    // Only a blade has use for these two, whoever holds them.
    const RogueHero& hero = hero_row(card == REACH || card == DUAL ? 1 : run.hero);
    const std::string_view needed = hero.ability == HeroAbility::Charge ? recipe->melee : recipe->ranged;
    return text::format("Synergy: {} [{}]", synergy_name(recipe->synergy, hero),
                        has_synergy(run, recipe->synergy) ? "ACTIVE!" : needed);
}

void draw_synergy_chips(const RogueRun& run, Canvas& canvas) {
    const bool melee = hero_row(run.hero).ability == HeroAbility::Charge;
    const std::array<std::string_view, SYNERGY_COUNT> names = {"SHATTER", "INFERNO", "STORM", "REAPER",
                                                               melee ? "TEMPEST" : "PRISM"};
    int32_t x = 18;
    for (uint32_t i = 0; i < SYNERGY_COUNT; ++i) {
        if (!has_synergy(run, static_cast<Synergy>(i))) continue;
        const int32_t end = x + text_span(names[i]) + 6;
        draw_card_frame(canvas, x, 63, end, 75, false, colour::pixel(236, 178, 64));
        font::draw_text(canvas, x + 3, 66, names[i], colour::pixel(255, 232, 108));
        x = end + 4;
    }
}

// --- The sheet ---

constexpr uint32_t GOLD = colour::pixel(255, 226, 86);
constexpr uint32_t RESUME = colour::pixel(144, 246, 182);
constexpr uint32_t CAMP_BORDER = colour::pixel(224, 184, 86);

void draw_header(const CartGame& game, Canvas& canvas) {
    const RogueRun& run = game.survivor_run;
    const RogueHero& hero = hero_row(run.hero);
    draw_framed_panel(canvas, 8, 38, 352, 266, colour::pixel(236, 198, 92), colour::pixel(18, 18, 28), 22,
                      colour::pixel(32, 30, 48));
    draw_shadowed_text(canvas, 18, 45, text::format("{} · W{}", hero.name, game.wave), colour::pixel(hero.palette[0]));
    draw_flame_counter(canvas, 140, 44, static_cast<uint32_t>(std::popcount(run.meta.flames & 15U)));
    draw_coin(canvas, 306, 49);
    draw_shadowed_text(canvas, 314, 45, text::format("{}", run.meta.coins), GOLD);
}

void draw_empty(Canvas& canvas) {
    draw_shadowed_text(canvas, 69, 124, "No active cards yet — clear Wave 1!", colour::pixel(164, 170, 194));
    draw_card_frame(canvas, 22, 238, 131, 256, false, CAMP_BORDER);
    draw_shadowed_text(canvas, 32, 244, "[X] CAMP", colour::pixel(255, 228, 128));
    draw_card_frame(canvas, 228, 238, 338, 256, true, 0);
    draw_shadowed_text(canvas, 240, 244, "[B] RESUME", RESUME);
}

void draw_cell(const RogueRun& run, Canvas& canvas, uint32_t index, bool selected, int32_t x, int32_t y) {
    const RogueCard& card = CARDS[index];
    const RarityStyle& style = RARITY_STYLES[static_cast<size_t>(card.rarity)];
    draw_framed_panel(canvas, x, y, x + 76, y + 46, selected ? colour::pixel(255, 232, 84) : style.border,
                      selected ? colour::pixel(48, 46, 74) : colour::pixel(30, 28, 46), 11, style.header);
    font::draw_text(canvas, centred(x, 76, card.tag), y + 2, card.tag, colour::pixel(255, 250, 236));
    draw_card_icon(canvas, x + 38, y + 23, index, colour::pixel(card.colour), true);
    draw_level_pips(canvas, x + 6, y + 38, 5, run.meta.card_levels[index]);
    const std::string copies = text::format("x{}", run.card_stacks[index]);
    draw_shadowed_text(canvas, x + 71 - text_span(copies), y + 36, copies, GOLD);
}

void draw_detail(const RogueRun& run, Canvas& canvas, uint32_t index) {
    const RogueCard& card = CARDS[index];
    const RarityStyle& style = RARITY_STYLES[static_cast<size_t>(card.rarity)];
    const Total total = total_of(run, index);
    draw_framed_panel(canvas, 18, 184, 342, 260, style.border, colour::pixel(24, 22, 38), 0, 0);
    draw_card_badge(canvas, 38, 214, index, colour::pixel(card.colour), static_cast<uint8_t>(card.rarity));
    draw_shadowed_text(canvas, 56, 190, text::format("{} [{}]", card.name, style.short_code),
                       colour::pixel(255, 250, 232));
    const std::string amount = text::format("x{} · +{}%", total.copies, 14 * total.level);
    draw_shadowed_text(canvas, 336 - text_span(amount), 190, amount, GOLD);
    font::draw_text(canvas, 56, 203, EFFECT_LINES[index](total), colour::pixel(144, 244, 178));
    font::draw_text(canvas, 56, 215, synergy_line(run, index), colour::pixel(242, 206, 118));
}

void draw_buttons(Canvas& canvas) {
    draw_card_frame(canvas, 56, 242, 139, 256, false, CAMP_BORDER);
    draw_card_frame(canvas, 246, 242, 336, 256, false, colour::pixel(118, 242, 164));
    font::draw_text(canvas, 64, 246, "[X] CAMP", colour::pixel(255, 232, 136));
    font::draw_text(canvas, 256, 246, "[B] RESUME", RESUME);
}

} // namespace

void draw_cards_panel(const CartGame& game, Canvas& canvas) {
    const RogueRun& run = game.survivor_run;
    draw_header(game, canvas);
    draw_synergy_chips(run, canvas);
    const std::vector<uint32_t> cards = owned_cards(run);
    if (cards.empty()) return draw_empty(canvas);

    const auto count = static_cast<uint32_t>(cards.size());
    const uint32_t selected = std::min(run.build_cursor, count - 1);
    for_each_visible_card(count, selected, [&](uint32_t index, int32_t column, int32_t row) {
        draw_cell(run, canvas, cards[index], index == selected, 19 + 82 * column, 80 + 51 * row);
    });
    draw_detail(run, canvas, cards[selected]);
    draw_buttons(canvas);
}

} // namespace roguelike
