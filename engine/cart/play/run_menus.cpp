#include "engine/cart/play/run_menus.h"

#include "engine/cart/play/play.h"
#include "engine/cart/roguelike/draw.h"
#include "engine/cart/roguelike/roguelike.h"
#include "engine/cart/roguelike/tables.h"

#include <algorithm>
#include <array>
#include <utility>

namespace cart {

namespace {

constexpr uint32_t GRID_COLUMNS = 4;
constexpr uint32_t WAVE_COLOUR = colour::pixel(255, 224, 88);

void move_sound(Synth& synth) { synth.sfx_ui_click(false); }
void confirm_sound(Synth& synth) { synth.sfx_ui_click(true); }

bool is_owned(const RogueMeta& meta, uint32_t hero) { return meta.heroes >> hero & 1; }

// One step through a ring of `count` entries.
void turn(uint32_t& cursor, uint32_t count, bool back, bool on) {
    if (back) cursor = (cursor + count - 1) % count;
    if (on) cursor = (cursor + 1) % count;
}

// The d-pad on a grid of cards; the list must not be empty.
void move_in_grid(uint32_t& cursor, size_t size, const Buttons& buttons) {
    const auto count = static_cast<uint32_t>(size);
    cursor = std::min(cursor, count - 1);
    turn(cursor, count, buttons.pressed(&HeldButtons::left), buttons.pressed(&HeldButtons::right));
    if (buttons.pressed(&HeldButtons::up)) cursor = cursor >= GRID_COLUMNS ? cursor - GRID_COLUMNS : count - 1;
    if (buttons.pressed(&HeldButtons::down)) cursor = std::min(cursor + GRID_COLUMNS, count - 1);
}

bool any_direction(const Buttons& buttons) {
    return buttons.pressed(&HeldButtons::up) || buttons.pressed(&HeldButtons::down) ||
           buttons.pressed(&HeldButtons::left) || buttons.pressed(&HeldButtons::right);
}

// Takes coins, or says how many are needed.
bool pay(CartGame& game, uint32_t price, Synth& synth) {
    uint32_t& coins = game.survivor_run.meta.coins;
    if (coins < price) {
        game.message = text::format("Need {}c", price);
        synth.sfx_hurt();
        return false;
    }
    coins -= price;
    return true;
}

// --- Camp ---

void show_heroes(CartGame& game) {
    game.survivor_run.camp_screen = 0;
    game.survivor_run.camp_cursor = game.survivor_run.hero;
    game.message.clear();
}

void show_cards(CartGame& game) {
    game.survivor_run.camp_screen = 1;
    game.survivor_run.camp_cursor = 0;
    game.message.clear();
}

void upgrade_card(CartGame& game, uint32_t index, Synth& synth) {
    const RogueCard& card = CARDS[index];
    uint8_t& level = game.survivor_run.meta.card_levels[index];
    if (level >= CARD_LEVEL_LIMIT) {
        game.message = text::format("{} MAX!", card.name);
        return;
    }
    if (!pay(game, upgrade_price(card, level), synth)) return;
    ++level;
    roguelike::save_meta_progress(game);
    game.message = text::format("{} LV {}/5 (+{}%)", card.name, level, 14 * level);
    confirm_sound(synth);
}

void unlock_card(CartGame& game, uint32_t index, Synth& synth) {
    const RogueCard& card = CARDS[index];
    if (!pay(game, card.price, synth)) return;
    game.survivor_run.meta.cards |= 1U << index;
    roguelike::save_meta_progress(game);
    game.message = text::format("UNLOCKED {}! Draft once to upgrade", card.name);
    synth.sfx_jingle(true);
}

void cards_screen(CartGame& game, const Buttons& buttons, Synth& synth) {
    if (buttons.pressed(&HeldButtons::b)) {
        show_heroes(game);
        move_sound(synth);
        return;
    }
    const std::vector<uint32_t> cards = roguelike::armory_cards(game.survivor_run);
    if (cards.empty()) return;
    uint32_t& cursor = game.survivor_run.camp_cursor;
    move_in_grid(cursor, cards.size(), buttons);
    if (any_direction(buttons)) {
        game.message.clear();
        move_sound(synth);
    }
    if (!buttons.pressed(&HeldButtons::a)) return;
    const uint32_t card = cards[cursor];
    if (game.survivor_run.meta.cards >> card & 1) {
        upgrade_card(game, card, synth);
    } else {
        unlock_card(game, card, synth);
    }
}

void choose_hero(CartGame& game, uint32_t hero) {
    game.survivor_run.meta.selected_hero = static_cast<uint8_t>(hero);
    game.survivor_run.hero = hero;
    roguelike::save_meta_progress(game);
    roguelike::apply_hero(game);
}

void heroes_screen(CartGame& game, const Buttons& buttons, Synth& synth) {
    uint32_t& cursor = game.survivor_run.camp_cursor;
    turn(cursor, HEROES.size(), buttons.pressed(&HeldButtons::up) || buttons.pressed(&HeldButtons::left),
         buttons.pressed(&HeldButtons::down) || buttons.pressed(&HeldButtons::right));
    if (any_direction(buttons)) {
        game.message.clear();
        move_sound(synth);
    }
    if (!buttons.pressed(&HeldButtons::a)) return;

    const uint32_t hero = cursor;
    if (is_owned(game.survivor_run.meta, hero)) {
        choose_hero(game, hero);
        game.intro_line = 0;
        game.intro_timer = 0;
        game.phase = game.record.intro ? CartPhase::Intro : CartPhase::Play;
        game.message = text::format("{} · Wave 1", roguelike::act_title(game));
        confirm_sound(synth);
    } else if (pay(game, HEROES[hero].price, synth)) {
        game.survivor_run.meta.heroes |= static_cast<uint8_t>(1U << hero);
        choose_hero(game, hero);
        game.message = text::format("{} JOINED THE FIRE!", HEROES[hero].name);
        synth.sfx_jingle(true);
    }
}

// --- Between waves ---

// Returns the banner of a synergy that the card completes.
std::string take_card(CartGame& game, Synth& synth) {
    RogueRun& run = game.survivor_run;
    run.offer_cursor = std::min(run.offer_cursor, static_cast<uint32_t>(run.card_offer.size() - 1));
    const uint32_t index = run.card_offer[run.offer_cursor];
    const RogueCard& card = CARDS[index];
    run.card_stacks[index] = std::min<uint8_t>(run.card_stacks[index] + 1, CARD_STACK_LIMIT);
    if (!(run.meta.seen_cards >> index & 1)) {
        run.meta.seen_cards |= 1U << index;
        roguelike::save_meta_progress(game);
    }
    if (index == STRIDE) game.lives = std::min(game.lives + 1, game.record.player.lives + 2);
    push_popup(game, text::format("{}!", card.name), roguelike::RARITY_STYLES[static_cast<size_t>(card.rarity)].border,
               game.player.at, game.player.height + 2.3F);
    return roguelike::announce_synergies(game, synth);
}

void card_draft(CartGame& game, const Buttons& buttons, Synth& synth) {
    RogueRun& run = game.survivor_run;
    std::string banner;
    if (!run.card_offer.empty()) {
        turn(run.offer_cursor, static_cast<uint32_t>(run.card_offer.size()),
             buttons.pressed(&HeldButtons::left) || buttons.pressed(&HeldButtons::up),
             buttons.pressed(&HeldButtons::right) || buttons.pressed(&HeldButtons::down));
        if (any_direction(buttons)) move_sound(synth);
        if (!buttons.pressed(&HeldButtons::a)) return;
        banner = take_card(game, synth);
    }
    const StageState state = roguelike::begin_next_wave(game, synth);
    if (state == StageState::GoesOn && !banner.empty()) game.message = std::move(banner);
}

void apply_upgrade(CartGame& game, std::string_view id) {
    WaveState& wave = game.wave_state;
    const auto raise = [](uint8_t& level, uint8_t limit) { level = std::min<uint8_t>(level + 1, limit); };
    if (id == "spread") raise(wave.spread_level, 2);
    if (id == "rapid") raise(wave.rapid_level, 3);
    if (id == "pierce") raise(wave.pierce_level, 3);
    if (id == "orbit") raise(wave.orbit_blades, 3);
    if (id == "swift") {
        raise(wave.swift_level, 3);
        gain_life(game);
    }
}

void start_next_plain_wave(CartGame& game, std::string_view upgrade, Synth& synth) {
    ++game.wave;
    const uint32_t monsters = game.record.wave_size + 3 * (game.wave - 1);
    game.wave_state.spawns_left = monsters;
    game.wave_state.spawn_timer = 0.65F;
    game.wave_state.clear_timer = 0;
    game.wave_state.enemy_speed_scale = std::min(1 + 0.09F * static_cast<float>(game.wave - 1), 1.75F);
    game.phase = CartPhase::Play;
    push_popup(game, text::format("WAVE {} · {}!", game.wave, upgrade), WAVE_COLOUR, game.player.at,
               game.player.height + 2.4F);
    game.message = text::format("WAVE {} ({} monsters) · SELECT for Build", game.wave, monsters);
    synth.push_tone(ToneWave::Square, 660, 990, 0.11F, 0.11F);
}

void upgrade_draft(CartGame& game, const Buttons& buttons, Synth& synth) {
    WaveState& wave = game.wave_state;
    const auto count = static_cast<uint32_t>(wave.upgrade_choices.size());
    if (count == 0) {
        start_next_plain_wave(game, "", synth);
        return;
    }
    const bool left = buttons.pressed(&HeldButtons::left);
    const bool right = buttons.pressed(&HeldButtons::right);
    turn(wave.upgrade_cursor, count, left, right);
    if (left) synth.push_tone(ToneWave::Triangle, 520, 620, 0.04F, 0.05F);
    if (right) synth.push_tone(ToneWave::Triangle, 560, 660, 0.04F, 0.05F);
    if (!buttons.pressed(&HeldButtons::a)) return;
    const UpgradeChoice choice = wave.upgrade_choices[std::min(wave.upgrade_cursor, count - 1)];
    apply_upgrade(game, choice.id);
    start_next_plain_wave(game, choice.title, synth);
}

// --- Over, or in the middle of a fight ---

void retry_run(CartGame& game) {
    const uint32_t hero = std::min<uint32_t>(game.survivor_run.hero, HEROES.size() - 1);
    restart_run(game);
    if (game.phase != CartPhase::Camp) return;
    game.survivor_run.hero = hero;
    game.survivor_run.meta.selected_hero = static_cast<uint8_t>(hero);
    game.survivor_run.camp_cursor = hero;
    roguelike::apply_hero(game);
    game.phase = CartPhase::Play;
    game.message = text::format("{} · Wave 1", roguelike::act_title(game));
}

void build_menu_input(CartGame& game, const Buttons& buttons, Synth& synth) {
    RogueRun& run = game.survivor_run;
    if (buttons.pressed(&HeldButtons::x) && !run.message_before_asking) {
        run.message_before_asking = std::exchange(game.message, "X again: end this run and go back to camp");
        move_sound(synth);
        return;
    }
    const bool closes = buttons.pressed(&HeldButtons::b) || buttons.pressed(&HeldButtons::select);
    if (run.message_before_asking && (closes || any_direction(buttons))) {
        game.message = *std::exchange(run.message_before_asking, std::nullopt);
    }
    if (closes) {
        run.build_menu = false;
        move_sound(synth);
        return;
    }
    if (buttons.answers(&HeldButtons::x)) {
        run.build_menu = false;
        restart_run(game);
        move_sound(synth);
        return;
    }
    const std::vector<uint32_t> cards = roguelike::owned_cards(run);
    if (cards.empty()) return;
    const uint32_t before = run.build_cursor;
    move_in_grid(run.build_cursor, cards.size(), buttons);
    if (run.build_cursor != before) move_sound(synth);
}

} // namespace

void camp_input(CartGame& game, const Buttons& buttons, Synth& synth) {
    const bool cards = game.survivor_run.camp_screen == 1;
    if (buttons.pressed(&HeldButtons::x) || buttons.pressed(&HeldButtons::l1) || buttons.pressed(&HeldButtons::r1)) {
        cards ? show_heroes(game) : show_cards(game);
        move_sound(synth);
    } else if (cards) {
        cards_screen(game, buttons, synth);
    } else {
        heroes_screen(game, buttons, synth);
    }
}

void draft_input(CartGame& game, Buttons buttons, Synth& synth, float dt) {
    // They open in the middle of a fight, whose presses choose nothing.
    constexpr float UNSEEN = 0.4F; // seconds
    constexpr float UNREAD = 1;
    float& time = game.wave_state.chooser_time;
    const float shown = std::exchange(time, time + dt);
    if (shown < UNSEEN) return;
    if (shown < UNREAD) buttons.held.a = false; // the player may look around among them
    if (game.record.wave_mode == WaveMode::survivor) {
        card_draft(game, buttons, synth);
    } else {
        upgrade_draft(game, buttons, synth);
    }
}

void run_over_input(CartGame& game, const Buttons& buttons, Synth& synth) {
    uint8_t& choice = game.survivor_run.over_choice;
    if (any_direction(buttons)) {
        choice ^= 1;
        move_sound(synth);
        return;
    }
    if (game.end_timer < 0.35F) return;
    const bool a = buttons.pressed(&HeldButtons::a);
    if (a && choice == 0) {
        retry_run(game);
        confirm_sound(synth);
    } else if (a || buttons.pressed(&HeldButtons::b)) {
        restart_run(game);
        move_sound(synth);
    }
}

bool build_menu_frame(CartGame& game, const Buttons& buttons, Synth& synth) {
    if (game.survivor_run.build_menu) {
        build_menu_input(game, buttons, synth);
        return true;
    }
    if (!buttons.pressed(&HeldButtons::select)) return false;
    game.survivor_run.build_menu = true;
    move_sound(synth);
    return true;
}

void restart_run(CartGame& game) {
    return_to_first_stage(game);
    if (game.phase != CartPhase::Camp) game.phase = CartPhase::Play; // without the intro
}

} // namespace cart
