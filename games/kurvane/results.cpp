// The pit wall, which pauses a race, and the results after it.
#include "games/kurvane/screens.h"

#include "engine/stack_engine/plot.h"
#include "engine/ui/draw.h"
#include "engine/ui/font.h"
#include "games/kurvane/game.h"
#include "games/kurvane/view.h"

#include <array>
#include <cmath>

namespace {

using namespace kurvane_drift;

constexpr uint32_t CYAN = colour::pixel(0x54, 0xEE, 0xFF);
constexpr uint32_t GOLD = colour::pixel(0xFF, 0xDA, 0x56);
constexpr uint32_t PALE_BLUE = colour::pixel(0xC6, 0xDE, 0xF8);

// A button of a row of them; the chosen one stands out.
void draw_button(Canvas& canvas, int x, int y, int w, int h, bool chosen, uint32_t chosen_alpha) {
    const uint32_t border = chosen ? colour::pixel(0xFF, 0xE8, 0x70) : colour::pixel(0x40, 0x4E, 0x70);
    draw_hud_panel(canvas, x, y, w, h, border, chosen ? chosen_alpha : 170);
}

// --- Pit wall ---

void draw_telemetry(const KurvaneDriftGame& game, Canvas& canvas) {
    const Race& race = game.race;
    draw_hud_panel(canvas, 20, 48, 162, 118, colour::pixel(0x48, 0x5E, 0x8A), 190);
    font::draw_text(canvas, 26, 54, "RACE TELEMETRY:", CYAN);
    const std::array<std::string, 6> lines = {
        text::format("TIME:      {}", time_text(race.race_clock)),
        text::format("RUN COINS: +{} YEN", race.run_coins),
        text::format("NITRO CANS:{}", race.cans),
        text::format("TAKEDOWNS: {}", race.takedowns),
        text::format("TOP SPEED: {} KM/H", race.top_kmh),
        text::format("BEST DRIFT:{}", race.best_drift),
    };
    int y = 68;
    for (const std::string& line : lines) {
        font::draw_text(canvas, 26, y, line, colour::pixel(0xE0, 0xEA, 0xFC));
        y += 13;
    }
    font::draw_text(canvas, 26, 150, CAR_TABLE[game.selected_car()].perk, GOLD);
}

void draw_level_box(Canvas& canvas, int x, int y, uint32_t fill, bool beyond_cap) {
    ui::fill_rect_plain(canvas, x, y, 10, 5, fill);
    if (!beyond_cap) return;
    constexpr std::array<stack_engine::ScreenPoint, 9> CROSS = {{
        {1, 0}, {9, 0}, {3, 1}, {7, 1}, {5, 2}, {3, 3}, {7, 3}, {1, 4}, {9, 4},
    }};
    for (const auto& [dx, dy] : CROSS) canvas.at(x + dx, y + dy) = colour::pixel(0x8A, 0x38, 0x44);
}

void draw_tuning(const KurvaneDriftGame& game, Canvas& canvas) {
    constexpr std::array<std::string_view, 5> LABELS = {"TURBO", "DRIFT", "NITRO", "ITEMS", "ARMOR"};
    draw_hud_panel(canvas, 188, 48, 152, 118, colour::pixel(0x48, 0x5E, 0x8A), 190);
    font::draw_text(canvas, 194, 54, "VEHICLE TUNING:", GOLD);
    for (uint32_t part = 0; part < LABELS.size(); ++part) {
        const int y = 69 + 19 * static_cast<int>(part);
        const uint32_t level = game.upgrade_level(static_cast<UpgradePart>(part));
        const uint32_t cap = CAR_TABLE[game.selected_car()].caps[part];
        const uint32_t colour = UPGRADES[part].colour;
        font::draw_text(canvas, 194, y, LABELS[part], colour);
        for (uint32_t box = 0; box < UPGRADE_PRICES.size(); ++box) {
            const uint32_t fill = box < level ? colour
                                  : box < cap ? colour::pixel(0x2A, 0x30, 0x44)
                                              : colour::pixel(0x26, 0x1A, 0x24);
            draw_level_box(canvas, 262 + 14 * static_cast<int>(box), y + 1, fill, box >= cap);
        }
    }
}

void draw_pit_buttons(const KurvaneDriftGame& game, Canvas& canvas) {
    constexpr std::array<std::string_view, 3> SKIES = {"NIGHT", "SUNSET", "DAY"}; // by SkyPreset
    struct Choice {
        std::string_view title;
        std::string_view value;
    };
    const std::array<Choice, 4> choices = {{
        {"CAM", game.camera_mode == CameraMode::Isometric ? "ISOMETRIC" : "360 CHASE"},
        {"SKY", SKIES[static_cast<size_t>(game.sky)]},
        {"GARAGE", "MENU"},
        {"RESUME", "RACE"},
    }};
    int x = 20;
    for (uint32_t row = 0; row < choices.size(); ++row) {
        const bool chosen = row == game.pit_row;
        draw_button(canvas, x, 176, 77, 34, chosen, 240);
        ui::draw_centred_text(canvas, x, 78, 182, choices[row].title,
                              chosen ? colour::pixel(0xFF, 0xEE, 0x80) : colour::pixel(0xC0, 0xCC, 0xE4));
        ui::draw_centred_text(canvas, x, 78, 195, choices[row].value, CYAN);
        x += 81;
    }
}

// --- Results ---

struct ResultLook {
    uint32_t panel = 0;
    uint32_t title_colour = 0;
    std::string_view title;
};

ResultLook look_of(const Race& race) {
    if (race.won) return {colour::pixel(0xFF, 0xD6, 0x48), colour::pixel(0xFF, 0xEA, 0x66), "VICTORY! · 1ST PLACE"};
    if (race.advanced) {
        return {colour::pixel(0x4C, 0xE8, 0xFF), colour::pixel(0x7A, 0xF4, 0xFF), "STAGE CLEARED · 2ND PLACE"};
    }
    switch (race.position) {
    case 2: return {colour::pixel(0xF2, 0x80, 0x52), colour::pixel(0xFF, 0xAE, 0x6C), "SO CLOSE · 2ND (NEED 1ST)"};
    case 3: return {colour::pixel(0xF2, 0x54, 0x5C), colour::pixel(0xFF, 0x86, 0x8A), "DEFEAT · 3RD PLACE"};
    default: return {colour::pixel(0xE4, 0x44, 0x4E), colour::pixel(0xFF, 0x76, 0x7A), "OUTRUN · 4TH PLACE"};
    }
}

// In the middle of the big panel.
void draw_centred(Canvas& canvas, int y, std::string_view text, uint32_t colour) {
    ui::draw_centred_text(canvas, 12, 336, y, text, colour);
}

void draw_confetti(Canvas& canvas, float clock) {
    constexpr std::array<uint32_t, 4> COLOURS = {
        colour::pixel(0xFF, 0xE0, 0x4E), colour::pixel(0x4C, 0xF2, 0xFF),
        colour::pixel(0xFF, 0x76, 0xD6), colour::pixel(0x60, 0xF8, 0xB2),
    };
    for (uint32_t piece = 0; piece < 24; ++piece) {
        const auto number = static_cast<float>(piece);
        const float across = 53.7F * number + 24 * std::sin(18 * clock + number);
        const float down = 29 * number + static_cast<float>(34 + 8 * (piece % 5)) * clock;
        const auto x = static_cast<int32_t>(num::to_u32(across) % 360);
        const auto y = static_cast<int32_t>(num::to_u32(down) % 260);
        const uint32_t colour = COLOURS[piece % 4];
        stack_engine::set_pixel(canvas, x, y, colour);
        stack_engine::set_pixel(canvas, x + 1, y, colour);
        stack_engine::set_pixel(canvas, x, y + 1, colour);
    }
}

void draw_standing(Canvas& canvas, int y, const StandingRow& row, const ResultLook& look) {
    struct Place {
        std::string_view label;
        uint32_t colour = 0;
    };
    constexpr std::array<Place, 4> PLACES = {{
        {"1ST", colour::pixel(0xFF, 0xE0, 0x4E)},
        {"2ND", colour::pixel(0xD4, 0xE0, 0xF2)},
        {"3RD", colour::pixel(0xEC, 0x9E, 0x60)},
        {"4TH", colour::pixel(0xA8, 0xB2, 0xCC)},
    }};
    const Place& place = PLACES[num::clamp(row.place, 1U, 4U) - 1];
    const uint32_t border = row.is_player ? look.panel : colour::pixel(0x30, 0x3A, 0x56);
    draw_hud_panel(canvas, 25, y - 6, 164, 19, border, row.is_player ? 225 : 150);
    font::draw_text(canvas, 30, y, place.label, place.colour);
    font::draw_text(canvas, 56, y, text::format("{}{}", row.driver, row.is_player ? "*" : ""),
                    row.is_player ? colour::pixel(0xFF, 0xF8, 0xBA) : colour::pixel(0xD2, 0xDE, 0xF4));
    ui::draw_right_text(canvas, 185, y, row.place == 1 ? time_text(row.time) : text::format("+{:.1}s", row.gap),
                        row.is_player ? look.title_colour : colour::pixel(0xB0, 0xC2, 0xE0));
}

void draw_standings(const Race& race, Canvas& canvas, const ResultLook& look) {
    draw_hud_panel(canvas, 20, 53, 174, 118, colour::pixel(0x4C, 0x62, 0x92), 205);
    font::draw_text(canvas, 27, 59, "FINAL STANDINGS", CYAN);
    for (size_t row = 0; row < std::min<size_t>(race.standings.size(), 4); ++row) {
        draw_standing(canvas, 79 + 23 * static_cast<int>(row), race.standings[row], look);
    }
}

void draw_rewards(const KurvaneDriftGame& game, Canvas& canvas) {
    const Race& race = game.race;
    const auto line = [&canvas](int y, std::string_view text, uint32_t colour) {
        font::draw_text(canvas, 207, y, text, colour);
    };
    const std::string time = time_text(race.race_clock);
    const bool has_lap = !game.stage_spec().is_sprint && race.best_lap > 0;

    draw_hud_panel(canvas, 200, 53, 140, 118, colour::pixel(0x4C, 0x62, 0x92), 205);
    line(59, "TIME & REWARDS", colour::pixel(0xFF, 0xE0, 0x60));
    if (race.new_best_time) {
        line(73, text::format("TIME {} NEW!", time), colour::pixel(0xFF, 0xEA, 0x66));
    } else {
        line(73, text::format("TIME: {}", time), colour::pixel(0xEC, 0xF4, 0xFF));
    }
    line(86, has_lap ? text::format("BEST LAP:{}", time_text(race.best_lap))
                     : text::format("TOP SPD: {} KM/H", race.top_kmh), PALE_BLUE);
    line(99, text::format("SCORE:   {}", race.score), PALE_BLUE);
    line(112, text::format("TAKEDWN: {}  CANS:{}", race.takedowns, race.cans), PALE_BLUE);
    line(129, text::format("PL:+{} DR:+{} CN:+{}", race.place_yen, race.drift_yen, race.run_coins),
         colour::pixel(0xA4, 0xE8, 0xCE));
    line(142, text::format("EARNED: +{} YEN", race.earned), colour::pixel(0x60, 0xF8, 0xB2));
    line(155, text::format("BANK:   {} YEN", game.career.coins), colour::pixel(0xFF, 0xE4, 0x66));
}

std::string career_news(const KurvaneDriftGame& game) {
    const Race& race = game.race;
    const uint32_t next = std::min(game.stage + 1, LAST_STAGE);
    if (race.next_stage_unlocked) return text::format("UNLOCKED STAGE {}: {}!", next + 1, STAGE_TABLE[next].name);
    if (game.stage == LAST_STAGE && race.won) return "CAREER COMPLETE · KURVANE EMPEROR CROWNED!";
    if (race.advanced && race.new_record) return text::format("NEW STAGE RECORD: {} PTS!", race.score);
    if (race.advanced) {
        return text::format("STAGE {} CLEARED · BEST SCORE {} PTS", game.stage + 1,
                            game.career.best_scores[game.stage]);
    }
    if (game.stage < LAST_STAGE && STAGE_TABLE[next].needs_win) {
        return "FINISH 1ST TO UNLOCK NEXT STAGE · TUNE IN GARAGE!";
    }
    return "FINISH TOP 2 TO ADVANCE · UPGRADE IN GARAGE!";
}

void draw_choices(const KurvaneDriftGame& game, Canvas& canvas) {
    const std::array<std::string_view, 3> labels = {
        game.race.next_stage_unlocked ? "NEXT STAGE" : "RACE AGAIN", "GARAGE", "MAIN MENU"};
    int x = 22;
    for (uint32_t row = 0; row < labels.size(); ++row) {
        const bool chosen = row == game.results_row;
        draw_button(canvas, x, 204, 102, 30, chosen, 242);
        ui::draw_centred_text(canvas, x, 102, 215, labels[row],
                              chosen ? colour::pixel(0xFF, 0xF8, 0xBA) : colour::pixel(0xBA, 0xC6, 0xE0));
        x += 107;
    }
}

} // namespace

void kurvane_drift::draw_pit_wall(const KurvaneDriftGame& game, Canvas& canvas) {
    const Race& race = game.race;
    const CarSpec& car = CAR_TABLE[game.selected_car()];
    draw_race_world(game, canvas, true);
    draw_hud_panel(canvas, 12, 12, 336, 244, colour::pixel(0x4C, 0xE8, 0xFF), 234);
    font::draw_text(canvas, 20, 20, text::format("PIT-WALL · {} ({})", car.driver, car.name),
                    colour::pixel(0xFF, 0xE8, 0x70));
    const std::string progress = game.stage_spec().is_sprint ? text::format("{}% SPRINT", sprint_percent(race))
                                                             : text::format("LAP {}/3", std::min(race.player.lap, 3U));
    font::draw_text(canvas, 20, 33,
                    text::format("{} · P{}/4 · {} · {}", game.stage_spec().name, current_position(race), progress,
                                 time_text(race.race_clock)),
                    PALE_BLUE);
    draw_telemetry(game, canvas);
    draw_tuning(game, canvas);
    draw_pit_buttons(game, canvas);
    font::draw_text(canvas, 22, 218, "[L/R] Move · [A] Toggle/Select · [B/SEL] Resume Race",
                    colour::pixel(0xA4, 0xE0, 0xF8));
}

void kurvane_drift::draw_results(const KurvaneDriftGame& game, Canvas& canvas) {
    const Race& race = game.race;
    const StageSpec& stage = game.stage_spec();
    const ResultLook look = look_of(race);
    draw_race_world(game, canvas, true);
    if (race.advanced) draw_confetti(canvas, game.clock);

    draw_hud_panel(canvas, 12, 10, 336, 236, look.panel, 238);
    draw_hud_panel(canvas, 20, 17, 320, 30, look.panel, 242);
    draw_centred(canvas, 22, look.title, look.title_colour);
    draw_centred(canvas, 34, text::format("STAGE {}/6 · {} [{}]", game.stage + 1, stage.name, course_kind(stage)),
                 colour::pixel(0xCC, 0xDA, 0xF2));
    draw_standings(race, canvas, look);
    draw_rewards(game, canvas);

    draw_hud_panel(canvas, 20, 177, 320, 20, look.panel, 210);
    draw_centred(canvas, 183, career_news(game), race.advanced ? colour::pixel(0x54, 0xF2, 0xFF)
                                                               : colour::pixel(0xFF, 0xC6, 0x6C));
    draw_choices(game, canvas);
}
