// The pause menu of a running cart: one for each kind of game.
#include "engine/cart/play/play.h"

#include "engine/cart/modes/modes.h"
#include "engine/cart/modes/tables.h"
#include "engine/cart/roguelike/tables.h"
#include "engine/cart/tactics/tactics.h"

#include <algorithm>
#include <array>

namespace {

constexpr uint32_t INK = 0xFF191B1C;
constexpr uint32_t BLUE = 0xFF6D4927;
constexpr uint32_t GOLD = 0xFF30B2EC;
constexpr uint32_t RED = 0xFF2B39B5;

constexpr size_t UNIT_ROWS = 16;
constexpr std::array<std::string_view, UNIT_ROWS> FOCUS_IDS = {
    "tac_focus_0", "tac_focus_1", "tac_focus_2",  "tac_focus_3",  "tac_focus_4",  "tac_focus_5",
    "tac_focus_6", "tac_focus_7", "tac_focus_8",  "tac_focus_9",  "tac_focus_10", "tac_focus_11",
    "tac_focus_12", "tac_focus_13", "tac_focus_14", "tac_focus_15"};
constexpr std::array<std::string_view, 5> BATTER_IDS = {"noop_b_0", "noop_b_1", "noop_b_2", "noop_b_3", "noop_b_4"};

PauseItem row(std::string label, std::string_view id, uint32_t colour = INK, std::string value = {}) {
    return {.label = std::move(label), .value = std::move(value), .description = {}, .id = id, .colour = colour};
}

// The rows that every menu ends with.
void add_last_rows(PauseMenu& menu, std::string restart, std::string rules) {
    menu.items.push_back(row(std::move(restart), "restart"));
    if (!rules.empty()) menu.items.push_back(row(std::move(rules), "rules"));
    menu.items.push_back(row("Settings", "settings"));
    menu.items.push_back(row("Main Menu", "main_menu", RED));
}

// --- Tactics ---

PauseItem unit_row(const CartGame& game, uint32_t index) {
    const Actor& unit = game.actors[index];
    const CartEntity& entity = game.record.entities[unit.entity];
    const bool ally = tactics::is_ally(game, index);
    const bool on_roof = tactics::is_high_ground(game, unit.cell_col, unit.cell_row);
    const int32_t range = entity.range + (entity.range >= 2 && on_roof ? 1 : 0);
    const std::string label = text::format("{} {} {}/{} A{} R{}{}", ally ? "ALLY" : "FOE", entity.name, unit.hit_points,
                                           entity.hp, entity.attack, range, on_roof ? " ROOF" : "");
    const std::string_view state = tactics::on_overwatch(game, index) ? "OW" : unit.moved ? "DONE" : "READY";
    return row(label, FOCUS_IDS[index], ally ? BLUE : RED, std::string(state));
}

PauseMenu tactics_menu(const CartGame& game) {
    const uint32_t turn = game.tactics->turn;
    PauseMenu menu{.title = text::format("{} · SQUAD ROSTER", game.title()),
                   .subtitle = text::format("Turn {} · A Focus Unit · Y Overwatch/Heal", turn),
                   .items = {}};
    menu.items.push_back(row(text::format("Resume Turn {}", turn), "resume"));
    menu.items.push_back(row("End Turn Now (X)", "tac_end_turn"));
    for (uint32_t i = 0; i < std::min(game.actors.size(), UNIT_ROWS); ++i) {
        if (game.actors[i].alive) menu.items.push_back(unit_row(game, i));
    }
    add_last_rows(menu, "Restart Battle", "Tactical Field Guide");
    return menu;
}

// --- Waves ---

PauseMenu wave_menu(const CartGame& game) {
    return {.title = text::format("{} · SIEGE BUILD", game.title()),
            .subtitle = text::format("Wave {} · Score {} · Lives {}", game.wave, game.score, game.lives),
            .items = {}};
}

PauseMenu survivor_menu(const CartGame& game) {
    const RogueRun& run = game.survivor_run;
    PauseMenu menu = wave_menu(game);
    menu.items.push_back(row(text::format("Resume {} · Wave {}", hero_row(run.hero).name, game.wave), "resume"));
    menu.items.push_back(row(text::format("Campfire & Armory ({}c)", run.meta.coins), "rogue_camp", GOLD));
    add_last_rows(menu, "Restart Run", "");
    return menu;
}

PauseMenu siege_menu(const CartGame& game) {
    const WaveState& wave = game.wave_state;
    PauseMenu menu = wave_menu(game);
    menu.items = {
        row(text::format("Resume Wave {} (Score {})", game.wave, game.score), "resume"),
        row(text::format("3-Way Spread Lv.{} | Rapid Volley Lv.{}", wave.spread_level, wave.rapid_level), "noop_1",
            BLUE),
        row(text::format("Pierce Bolts Lv.{} | Orbit Blade Lv.{}", wave.pierce_level, wave.orbit_blades), "noop_2",
            BLUE),
        row(text::format("Swift Boots Lv.{} | Defeated: {}", wave.swift_level, game.defeated), "noop_3"),
    };
    add_last_rows(menu, "Restart Siege", "How to Play");
    return menu;
}

// --- Arcade modes ---

PauseMenu plain_menu(const CartGame& game) {
    PauseMenu menu{.title = text::format("{} · PAUSE", game.title()), .subtitle = {}, .items = {}};
    menu.items = {row("Resume Game", "resume"), row("Restart Game", "restart"), row("How to Play (Rules)", "rules"),
                  row("Settings", "settings", BLUE), row("Main Menu", "main_menu", RED)};
    return menu;
}

PauseMenu courier_menu(const CartGame& game) {
    const CourierState& courier = game.courier_state;
    const std::string_view parcel =
        courier.parcel_kind < PARCELS.size() ? PARCELS[courier.parcel_kind].name : "NONE (Visit Central Depot)";
    PauseMenu menu{.title = text::format("{} · VENICE JOURNAL", game.title()),
                   .subtitle = "Canal story · B at a quay: step ashore",
                   .items = {}};
    menu.items = {
        row("Resume Venice Courier", "resume"),
        row(text::format("Story Chapter {} · Delivered: {}", modes::courier_chapter(game), courier.deliveries_made),
            "noop_1", BLUE),
        row(text::format("Parcel: {}", parcel), "noop_2"),
        row(courier.boat_on_foot ? "ON FOOT (B at boat to board)" : "IN GONDOLA (B near quay to dock)", "noop_3"),
    };
    add_last_rows(menu, "Restart Story", "Venice Courier Guide");
    return menu;
}

PauseMenu heist_menu(const CartGame& game) {
    const InteriorState& halls = game.interior_state;
    size_t snuffed = halls.courtyard_snuffed.size();
    for (const auto& list : halls.room_snuffed_lists) snuffed += list.size();
    const std::string_view place = halls.inside_room ? std::string_view(game.record.title) : "Monastery Courtyard";
    const uint32_t haul = cart::stage_points(game);
    PauseMenu menu{.title = text::format("{} · HEIST DOSSIER", game.title()),
                   .subtitle = text::format("Haul ${} · B snuffs nearby lanterns", haul),
                   .items = {}};
    menu.items = {
        row(text::format("Resume Heist (${} Haul)", haul), "resume"),
        row(text::format("Location: {}", place), "noop_1", BLUE),
        row(text::format("Relics Taken: {} | Lanterns Snuffed: {}", game.collected, snuffed), "noop_2"),
        row(halls.in_torchlight ? "Exposure: IN TORCHLIGHT (Wide vision)" : "Exposure: HIDDEN IN SHADOW", "noop_3"),
    };
    add_last_rows(menu, "Restart Heist", "Heist Rules");
    return menu;
}

// --- Street cricket ---

std::string_view match_text(const CartGame& game) {
    if (game.phase == CartPhase::Won) return "Match won";
    if (game.phase == CartPhase::Lost) return "Match lost";
    switch (game.cricket.state) {
    case CricketState::Waiting: return "At crease";
    case CricketState::Delivery: return "Ball in flight";
    case CricketState::InPlay: return game.cricket.running ? "Running" : "Fielding";
    case CricketState::ChooseSpot: return "Aim delivery";
    case CricketState::PowerMeter: return "Set pace";
    case CricketState::Bowled: return "Delivering";
    case CricketState::RivalStroke: break;
    }
    return "Fielding";
}

std::string_view batter_state(const CricketMatch& match, uint32_t index) {
    if (match.out[index] != 0) return "OUT";
    const bool at_crease = match.batter % BATTERS.size() == index;
    if (match.batting) return at_crease ? "BATTING" : "PAVILION";
    return at_crease && match.wickets < 4 ? "NOT OUT" : "PAVILION";
}

std::string match_subtitle(const CricketMatch& match) {
    if (match.batting) {
        return text::format("Batting   {}/{}   Balls {}/{}", match.runs, match.wickets, match.balls,
                            match.balls_allowed);
    }
    return text::format("Bowling   Rivals {}/{}   Balls {}/6", match.rival_runs, match.rival_wickets, match.balls);
}

PauseMenu cricket_menu(const CartGame& game) {
    const CricketMatch& match = game.cricket;
    PauseMenu menu{.title = "SCORECARD", .subtitle = match_subtitle(match), .items = {}};
    menu.items.push_back(row("Resume Match", "resume", INK, std::string(match_text(game))));
    menu.items.back().description = text::format(
        "{}  |  Windows broken {}/2", DELIVERIES[match.delivery % DELIVERIES.size()].name, match.windows_broken);
    if (match.batting) {
        menu.items.push_back(row("Switch to Bowling Innings (X)", "cricket_bowl", BLUE));
    } else {
        const uint32_t target = match.runs + 1;
        const uint32_t needed = target - std::min(target, match.rival_runs);
        const uint32_t left = 6 - std::min(6U, match.balls);
        menu.items.push_back(
            row(text::format("Target {}", target), "noop_chase", INK, text::format("Need {} off {}", needed, left)));
        menu.items.push_back(
            row("Your innings", "noop_total", INK, text::format("{}/{}", match.runs, match.wickets)));
    }
    for (uint32_t i = 0; i < BATTERS.size(); ++i) {
        const std::string label =
            text::format("{} [{}]  {} runs", BATTERS[i].name, BATTERS[i].style, match.batter_runs[i]);
        menu.items.push_back(row(label, BATTER_IDS[i], INK, std::string(batter_state(match, i))));
    }
    add_last_rows(menu, "Restart Match", "Cricket Controls");
    return menu;
}

// --- Actions ---

void focus_unit(CartGame& game, std::string_view written) {
    const std::optional<uint64_t> index = text::read_u64(written);
    if (!game.tactics || !index || *index >= game.actors.size() || !game.actors[*index].alive) return;
    game.tactics->cursor_col = game.actors[*index].cell_col;
    game.tactics->cursor_row = game.actors[*index].cell_row;
}

constexpr std::array<std::pair<std::string_view, PauseReply::Code>, 5> REPLIES = {{
    {"rules", PauseReply::Rules},
    {"resume", PauseReply::Resume},
    {"restart", PauseReply::Restart},
    {"settings", PauseReply::Settings},
    {"main_menu", PauseReply::SaveAndExit},
}};

} // namespace

PauseMenu CartGame::pause_items() const {
    if (tactics) return tactics_menu(*this);
    if (record.wave_mode == WaveMode::survivor) return survivor_menu(*this);
    if (record.wave_mode == WaveMode::arcade) return siege_menu(*this);
    switch (record.mode) {
    case CartMode::boat: return courier_menu(*this);
    case CartMode::heist: return heist_menu(*this);
    case CartMode::cricket: return cricket_menu(*this);
    case CartMode::plain: break;
    }
    return plain_menu(*this);
}

PauseReply CartGame::pause_action(std::string_view action, PauseInput input, RenderContext&, Synth&) {
    constexpr std::string_view FOCUS = "tac_focus_";
    if (input != PauseInput::A) return {};
    if (action == "tac_end_turn" && tactics) {
        if (tactics->phase != TacticsPhase::EnemyTurn) tactics::end_turn(*this);
        return {PauseReply::Resume};
    }
    if (action.starts_with(FOCUS)) {
        focus_unit(*this, action.substr(FOCUS.size()));
        return {PauseReply::Resume};
    }
    if (action == "cricket_bowl" && record.mode == CartMode::cricket && cricket.batting) {
        start_bowling();
        return {PauseReply::Resume};
    }
    if (action == "rogue_camp" && record.wave_mode == WaveMode::survivor) {
        cart::restart_run(*this);
        return {PauseReply::Resume};
    }
    const auto* reply = std::ranges::find(REPLIES, action, &std::pair<std::string_view, PauseReply::Code>::first);
    return {reply == REPLIES.end() ? PauseReply::None : reply->second};
}
