// The career menu: the chosen car on a turntable beside what can be started, chosen and bought.
#include "games/kurvane/screens.h"

#include "engine/stack_engine/bake.h"
#include "engine/ui/draw.h"
#include "engine/ui/font.h"
#include "games/kurvane/game.h"
#include "games/kurvane/view.h"

#include <array>

using namespace kurvane_drift;

std::string kurvane_drift::stage_unlock_text(uint32_t stage) {
    if (stage == 0) return "STAGE 1 OPEN";
    const StageSpec& spec = STAGE_TABLE[stage];
    return spec.needs_win ? text::format("WIN STG {} (1ST) OR {}Y", stage, spec.price)
                          : text::format("TOP 2 ON STG {} OR {}Y", stage, spec.price);
}

namespace {

constexpr uint32_t GOLD = hex(0xFFE870);
constexpr uint32_t GREEN = hex(0x60F8B2);

// --- Title ---

// A lamp for each stage: how far the career has come there.
void draw_stage_pips(const KurvaneDriftGame& game, Canvas& canvas) {
    const auto has = [](uint8_t stages, uint32_t stage) { return (stages >> stage & 1) != 0; };
    for (uint32_t stage = 0; stage < STAGE_TABLE.size(); ++stage) {
        const int x = 180 + 14 * static_cast<int>(stage);
        const bool open = game.career.has_stage(stage);
        const uint32_t lamp = has(game.career.trophies, stage)         ? hex(0xFFD648)
                              : has(game.career.cleared_tracks, stage) ? hex(0x60F4A8)
                              : open                                   ? hex(0x4CE0FF)
                                                                       : hex(0x2C344A);
        ui::fill_rect_plain(canvas, x, 12, 10, 10, stage == game.stage ? hex(0xFFFADC) : hex(0x181E30));
        ui::fill_rect_plain(canvas, x + 1, 13, 8, 8, lamp);
        font::draw_text(canvas, x + 3, 13, text::format("{}", stage + 1), open ? hex(0x101420) : hex(0x8490AE));
    }
}

void draw_title(const KurvaneDriftGame& game, Canvas& canvas) {
    draw_hud_panel(canvas, 8, 6, 344, 24, hex(0x4CE8FF), 220);
    font::draw_text(canvas, 16, 14, "KURVANE DRIFT '89", GOLD);
    font::draw_text(canvas, 134, 14, "CAREER", hex(0xBACEEC));
    draw_stage_pips(game, canvas);
    ui::draw_right_text(canvas, 345, 14, text::format("{} YEN", game.career.coins), GREEN);
}

// --- Turntable ---

void draw_stats(const KurvaneDriftGame& game, Canvas& canvas) {
    const CarSpec& car = CAR_TABLE[game.selected_car()];
    struct Stat {
        std::string_view label;
        uint32_t value = 0;
        UpgradePart part = UpgradePart::Turbo; // makes it better
        uint32_t colour = 0;
    };
    const std::array<Stat, 4> stats = {{
        {"SPD", car.speed, UpgradePart::Turbo, hex(0xFF6C4E)},
        {"DRF", car.drift, UpgradePart::Coilovers, hex(0xFFCE4C)},
        {"N2O", car.nitro, UpgradePart::NitroInject, hex(0x44ECFF)},
        {"ARM", car.armour, UpgradePart::ChassisArmor, hex(0x62F4A8)},
    }};
    for (int k = 0; const Stat& stat : stats) {
        const int x = 194 + 80 * (k % 2);
        const int y = 158 + 12 * (k / 2);
        const uint32_t value = std::min(stat.value + 4 * game.upgrade_level(stat.part), 100U);
        font::draw_text(canvas, x, y, stat.label, hex(0xC6D0E6));
        ui::fill_rect_plain(canvas, x + 24, y + 2, 46, 4, hex(0x242A3E));
        ui::fill_rect_plain(canvas, x + 24, y + 2, static_cast<int>(value * 46 / 100), 4, stat.colour);
        ++k;
    }
}

void draw_turntable(const KurvaneDriftGame& game, Canvas& canvas) {
    const uint32_t number = game.selected_car();
    const CarSpec& car = CAR_TABLE[number];
    draw_hud_panel(canvas, 186, 36, 166, 148, car.colour, 195);
    stack_engine::add_glow_ellipse(canvas, 262, 136, 0.38F, 56, 32, car.colour);
    draw_dotted_ring(canvas, 262, 138, 48, 24, 48, 0, car.colour);

    const BakedSprite& sprite = car_sprite(game, number, 0.95F * game.clock);
    sprite.draw_reflection(canvas, 262, game.clock, 140, 82);
    sprite.draw(canvas, 262, 138, game.light.shadow_shade);

    const auto line = [&canvas](int y, std::string_view text, uint32_t colour) {
        ui::draw_centred_text(canvas, 186, 166, y, text, colour);
    };
    line(41, text::format("{} · {}", car.driver, car.name), car.colour);
    if (game.career.has_car(number)) {
        line(53, text::format("{} · {}", car.car_class, car.perk), hex(0xFFC456));
    } else {
        line(53, text::format("{} · {}Y [A]", car.car_class, car.price), hex(0xDCE8FA));
    }
    draw_stats(game, canvas);
}

// --- Menu ---

void draw_menu(const KurvaneDriftGame& game, Canvas& canvas) {
    const StageSpec& stage = game.stage_spec();
    const uint32_t number = game.stage + 1;
    const bool open = game.career.has_stage(game.stage);
    struct Row {
        std::string_view title;
        std::string value;
        uint32_t border = hex(0xFFE060); // when the cursor is there
        uint32_t colour = hex(0x54EEFF);
    };
    const std::array<Row, 4> rows = {{
        {.title = open ? "START STAGE!" : "UNLOCK STAGE",
         .value = text::format("STG {}/6 · {}", number, course_kind(stage)),
         .border = GREEN},
        {.title = "VEHICLE", .value = text::format("< {} >", CAR_TABLE[game.selected_car()].driver)},
        {.title = "CAREER MAP",
         .value = open ? text::format("< S{} {} >", number, stage.short_name)
                       : text::format("< S{} LOCK ({}Y) >", number, stage.price),
         .colour = open ? hex(0x54EEFF) : hex(0xFFC052)},
        {.title = "GARAGE SHOP", .value = "[X] 3D X-RAY CAPS"},
    }};
    draw_hud_panel(canvas, 8, 36, 172, 148, hex(0x6898D4), 215);
    for (uint32_t i = 0; i < rows.size(); ++i) {
        const Row& row = rows[i];
        const bool chosen = i == game.showroom_row;
        const int y = 44 + 34 * static_cast<int>(i);
        draw_hud_panel(canvas, 14, y, 160, 29, chosen ? row.border : hex(0x303A56), chosen ? 235 : 155);
        font::draw_text(canvas, 20, y + 4, row.title, chosen ? hex(0xFFFAD2) : hex(0xBAC6DE));
        font::draw_text(canvas, 20, y + 16, row.value, chosen ? row.colour : hex(0x9AA8C4));
    }
}

// --- Stage and buttons ---

std::string stage_line(const KurvaneDriftGame& game) {
    const StageSpec& stage = game.stage_spec();
    const uint32_t number = game.stage + 1;
    const uint32_t best = game.career.best_times_ds[game.stage];
    if (!game.career.has_stage(game.stage)) {
        return text::format("LOCKED STG {}/6 · {}", number, stage_unlock_text(game.stage));
    }
    if (best != 0) {
        return text::format("STG {} {} [{}] · BEST {}", number, stage.short_name, course_kind(stage),
                            time_text_of_tenths(best));
    }
    return text::format("STG {} {} [{}]", number, stage.short_name,
                        stage.is_sprint ? "SPRINT (A->B)" : "CIRCUIT (3 LAPS)");
}

void draw_bottom_bar(const KurvaneDriftGame& game, Canvas& canvas) {
    draw_hud_panel(canvas, 8, 190, 344, 44, hex(0x54BCE4), 210);
    font::draw_text(canvas, 16, 197, stage_line(game),
                    game.career.has_stage(game.stage) ? hex(0xECF2FF) : hex(0xFFCE5C));
    font::draw_text(canvas, 16, 210, "[A] Race/Unlock · [L/R] Pick · [X] Garage · [L1/R1] Sky", hex(0x9ADAF6));
    font::draw_text(canvas, 16, 222, "Race: [A] Gas [B] Drift [X] Nitro [Y] Item [SEL] Pit", hex(0xC6D0E8));
}

} // namespace

void kurvane_drift::draw_showroom(const KurvaneDriftGame& game, Canvas& canvas) {
    draw_title(game, canvas);
    draw_turntable(game, canvas);
    draw_menu(game, canvas);
    draw_bottom_bar(game, canvas);
    if (game.toast_time > 0) draw_banner(canvas, 238, game.toast, 8, hex(0xFFD648), 235, hex(0xFFEC80));
}
