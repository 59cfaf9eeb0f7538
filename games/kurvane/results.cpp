// The pit wall, which pauses a race, and the results after it.
#include "games/kurvane/screens.h"

#include "engine/base/table.h"
#include "engine/stack_engine/plot.h"
#include "engine/ui/draw.h"
#include "engine/ui/font.h"
#include "games/kurvane/game.h"

#include <array>
#include <cmath>

namespace {

using namespace kurvane_drift;

constexpr uint32_t CYAN = hex(0x54EEFF);
constexpr uint32_t GOLD = hex(0xFFDA56);
constexpr uint32_t PALE_BLUE = hex(0xC6DEF8);

// A button of a row of them; the chosen one stands out.
void draw_button(Canvas& canvas, int x, int y, int w, int h, bool chosen, uint32_t chosen_alpha) {
    const uint32_t border = chosen ? hex(0xFFE870) : hex(0x404E70);
    draw_hud_panel(canvas, x, y, w, h, border, chosen ? chosen_alpha : 170);
}

// --- Pit wall ---

void draw_telemetry(const KurvaneDriftGame& game, Canvas& canvas) {
    const Race& race = game.race;
    draw_hud_panel(canvas, 20, 48, 162, 118, hex(0x485E8A), 190);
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
        font::draw_text(canvas, 26, y, line, hex(0xE0EAFC));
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
    for (const auto& [dx, dy] : CROSS) canvas.at(x + dx, y + dy) = hex(0x8A3844);
}

void draw_tuning(const KurvaneDriftGame& game, Canvas& canvas) {
    constexpr std::array<std::string_view, 5> LABELS = {"TURBO", "DRIFT", "NITRO", "ITEMS", "ARMOR"};
    draw_hud_panel(canvas, 188, 48, 152, 118, hex(0x485E8A), 190);
    font::draw_text(canvas, 194, 54, "VEHICLE TUNING:", GOLD);
    for (uint32_t part = 0; part < LABELS.size(); ++part) {
        const int y = 69 + 19 * static_cast<int>(part);
        const uint32_t level = game.upgrade_level(static_cast<UpgradePart>(part));
        const uint32_t cap = CAR_TABLE[game.selected_car()].caps[part];
        const uint32_t colour = UPGRADES[part].colour;
        font::draw_text(canvas, 194, y, LABELS[part], colour);
        for (uint32_t box = 0; box < UPGRADE_PRICES.size(); ++box) {
            const uint32_t fill = box < level ? colour
                                  : box < cap ? hex(0x2A3044)
                                              : hex(0x261A24);
            draw_level_box(canvas, 262 + 14 * static_cast<int>(box), y + 1, fill, box >= cap);
        }
    }
}

void draw_pit_buttons(const KurvaneDriftGame& game, Canvas& canvas) {
    constexpr auto SKIES = table_by_kind<SkyPreset::day, std::string_view>({
        {SkyPreset::night, "NIGHT"}, {SkyPreset::sunset, "SUNSET"}, {SkyPreset::day, "DAY"},
    });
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
                              chosen ? hex(0xFFEE80) : hex(0xC0CCE4));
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
    if (race.won) return {hex(0xFFD648), hex(0xFFEA66), "VICTORY! · 1ST PLACE"};
    if (race.advanced) {
        return {hex(0x4CE8FF), hex(0x7AF4FF), "STAGE CLEARED · 2ND PLACE"};
    }
    switch (race.position) {
    case 2: return {hex(0xF28052), hex(0xFFAE6C), "SO CLOSE · 2ND (NEED 1ST)"};
    case 3: return {hex(0xF2545C), hex(0xFF868A), "DEFEAT · 3RD PLACE"};
    default: return {hex(0xE4444E), hex(0xFF767A), "OUTRUN · 4TH PLACE"};
    }
}

// In the middle of the big panel.
void draw_centred(Canvas& canvas, int y, std::string_view text, uint32_t colour) {
    ui::draw_centred_text(canvas, 12, 336, y, text, colour);
}

void draw_confetti(Canvas& canvas, float clock) {
    constexpr std::array<uint32_t, 4> COLOURS = {
        hex(0xFFE04E), hex(0x4CF2FF),
        hex(0xFF76D6), hex(0x60F8B2),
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
        {"1ST", hex(0xFFE04E)},
        {"2ND", hex(0xD4E0F2)},
        {"3RD", hex(0xEC9E60)},
        {"4TH", hex(0xA8B2CC)},
    }};
    const Place& place = PLACES[num::clamp(row.place, 1U, 4U) - 1];
    const uint32_t border = row.is_player ? look.panel : hex(0x303A56);
    draw_hud_panel(canvas, 25, y - 6, 164, 19, border, row.is_player ? 225 : 150);
    font::draw_text(canvas, 30, y, place.label, place.colour);
    font::draw_text(canvas, 56, y, text::format("{}{}", row.driver, row.is_player ? "*" : ""),
                    row.is_player ? hex(0xFFF8BA) : hex(0xD2DEF4));
    ui::draw_right_text(canvas, 185, y, row.place == 1 ? time_text(row.time) : text::format("+{:.1}s", row.gap),
                        row.is_player ? look.title_colour : hex(0xB0C2E0));
}

void draw_standings(const Race& race, Canvas& canvas, const ResultLook& look) {
    draw_hud_panel(canvas, 20, 53, 174, 118, hex(0x4C6292), 205);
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

    draw_hud_panel(canvas, 200, 53, 140, 118, hex(0x4C6292), 205);
    line(59, "TIME & REWARDS", hex(0xFFE060));
    if (race.new_best_time) {
        line(73, text::format("TIME {} NEW!", time), hex(0xFFEA66));
    } else {
        line(73, text::format("TIME: {}", time), hex(0xECF4FF));
    }
    line(86, has_lap ? text::format("BEST LAP:{}", time_text(race.best_lap))
                     : text::format("TOP SPD: {} KM/H", race.top_kmh), PALE_BLUE);
    line(99, text::format("SCORE:   {}", race.score), PALE_BLUE);
    line(112, text::format("TAKEDWN: {}  CANS:{}", race.takedowns, race.cans), PALE_BLUE);
    line(129, text::format("PL:+{} DR:+{} CN:+{}", race.place_yen, race.drift_yen, race.run_coins),
         hex(0xA4E8CE));
    line(142, text::format("EARNED: +{} YEN", race.earned), hex(0x60F8B2));
    line(155, text::format("BANK:   {} YEN", game.career.coins), hex(0xFFE466));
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
    if (game.stage == LAST_STAGE) return "FINISH 1ST TO WIN THE CAREER · TUNE IN GARAGE!";
    if (STAGE_TABLE[next].needs_win) {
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
                              chosen ? hex(0xFFF8BA) : hex(0xBAC6E0));
        x += 107;
    }
}

} // namespace

void kurvane_drift::draw_pit_wall(const KurvaneDriftGame& game, Canvas& canvas) {
    const Race& race = game.race;
    const CarSpec& car = CAR_TABLE[game.selected_car()];
    draw_hud_panel(canvas, 12, 12, 336, 244, hex(0x4CE8FF), 234);
    font::draw_text(canvas, 20, 20, text::format("PIT-WALL · {} ({})", car.driver, car.name),
                    hex(0xFFE870));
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
                    hex(0xA4E0F8));
}

void kurvane_drift::draw_results(const KurvaneDriftGame& game, Canvas& canvas) {
    const Race& race = game.race;
    const StageSpec& stage = game.stage_spec();
    const ResultLook look = look_of(race);

    draw_hud_panel(canvas, 12, 10, 336, 236, look.panel, 238);
    draw_hud_panel(canvas, 20, 17, 320, 30, look.panel, 242);
    draw_centred(canvas, 22, look.title, look.title_colour);
    draw_centred(canvas, 34, text::format("STAGE {}/6 · {} [{}]", game.stage + 1, stage.name, course_kind(stage)),
                 hex(0xCCDAF2));
    draw_standings(race, canvas, look);
    draw_rewards(game, canvas);

    draw_hud_panel(canvas, 20, 177, 320, 20, look.panel, 210);
    draw_centred(canvas, 183, career_news(game), race.advanced ? hex(0x54F2FF)
                                                               : hex(0xFFC66C));
    draw_choices(game, canvas);
    if (race.advanced) draw_confetti(canvas, game.clock);
}
