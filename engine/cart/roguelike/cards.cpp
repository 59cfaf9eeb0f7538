// Upgrade cards: what is offered after a wave, and which belong together.
#include "engine/cart/roguelike/roguelike.h"

#include "engine/cart/roguelike/tables.h"
#include "engine/cart/stage/stage.h"

#include <algorithm>
#include <cmath>

namespace roguelike {

namespace {

constexpr size_t OFFER_SIZE = 3;
constexpr uint32_t SYNERGY_COLOUR = colour::pixel(255, 224, 72);

using Cards = std::vector<uint32_t>;

template <class Test> Cards cards_where(Test test) {
    Cards cards;
    for (uint32_t card = 0; card < CARDS.size(); ++card) {
        if (test(card)) cards.push_back(card);
    }
    return cards;
}

bool may_be_offered(const RogueRun& run, uint32_t card) {
    const uint32_t hero = run.hero % HEROES.size();
    return (run.meta.cards >> card & 1) && (CARDS[card].heroes >> hero & 1) &&
           std::ranges::find(run.card_offer, card) == run.card_offer.end();
}

// Later acts are more generous.
Rarity roll_rarity(CartGame& game) {
    const float epic = std::fmin(0.14F + 0.05F * static_cast<float>(act_of(game)), 0.24F);
    const float roll = game.rng.unit();
    return roll < epic ? Rarity::Epic : roll < epic + 0.32F ? Rarity::Rare : Rarity::Common;
}

bool is_complete(const RogueRun& run, Synergy synergy) {
    const auto has = [&](Card card) { return run.card_stacks[card] > 0; };
    switch (synergy) {
    case Synergy::Shatterstorm: return has(RIME) && (has(PIERCE) || has(KEG) || has(REACH));
    case Synergy::InfernoBrand: return has(CINDER) && (has(COIL) || has(FAN) || has(DUAL));
    case Synergy::StormBlades: return has(SHIELD) && (has(HASTE) || has(EDGE));
    case Synergy::ReaperEdge: return has(CRIT) && (has(BLOOD) || has(EDGE));
    case Synergy::ThirdAttack: break;
    }
    const bool melee = hero_row(run.hero).ability == HeroAbility::Charge;
    return melee ? has(REACH) && (has(DUAL) || has(HASTE)) : has(FAN) && (has(PRISM) || has(HASTE));
}

} // namespace

void offer_cards(CartGame& game) {
    RogueRun& run = game.survivor_run;
    run.offer_cursor = 0;
    run.card_offer.clear();
    while (run.card_offer.size() < OFFER_SIZE) {
        const Rarity rarity = roll_rarity(game);
        const Cards left = cards_where([&](uint32_t card) { return may_be_offered(run, card); });
        Cards candidates = left;
        std::erase_if(candidates, [&](uint32_t card) { return CARDS[card].rarity != rarity; });
        if (candidates.empty()) candidates = left;
        if (candidates.empty()) break;
        const auto count = static_cast<uint32_t>(candidates.size());
        run.card_offer.push_back(candidates[count > 1 ? game.rng.below(count) : 0]);
    }
    game.wave_state.chooser_time = 0;
    game.phase = CartPhase::Draft;
    game.message = text::format("{} · Wave {} Cleared", act_title(game), game.wave);
}

std::string announce_synergies(CartGame& game, Synth& synth) {
    RogueRun& run = game.survivor_run;
    std::string banner;
    for (uint32_t id = 0; id < SYNERGY_COUNT; ++id) {
        const auto synergy = static_cast<Synergy>(id);
        if (has_synergy(run, synergy) || !is_complete(run, synergy)) continue;
        run.synergies |= static_cast<uint8_t>(1U << id);
        banner = text::format("SYNERGY: {}!", synergy_name(synergy, hero_row(run.hero)));
        cart::push_popup(game, banner, SYNERGY_COLOUR, game.player.at, game.player.height + 2.6F);
        cart::spawn_particles(game, SYNERGY_COLOUR, 20, game.player.at, game.player.height + 1);
        synth.sfx_jingle(true);
    }
    return banner;
}

Cards owned_cards(const RogueRun& run) {
    return cards_where([&](uint32_t card) { return run.card_stacks[card] != 0; });
}

// Those on sale, and those that can be raised.
Cards armory_cards(const RogueRun& run) {
    return cards_where([&](uint32_t card) {
        const bool on_sale = !(run.meta.cards >> card & 1);
        return on_sale || (run.meta.seen_cards >> card & 1) || run.meta.card_levels[card] != 0;
    });
}

} // namespace roguelike
