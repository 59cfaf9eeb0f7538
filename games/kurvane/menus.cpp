// The answers of showroom, garage, pit wall and results to the buttons.
#include "games/kurvane/game.h"

#include "engine/render/math.h"
#include "games/kurvane/screens.h"

#include <cmath>

namespace {

using namespace kurvane_drift;
using enum ToneWave;

// --- Sounds ---

void buzz(Synth& synth) { synth.push_tone(Saw, 220, 140, 0.1F, 0.09F); }
void play_bought(Synth& synth) { synth.push_tone(Square, 523, 1046, 0.14F, 0.11F); }

// --- Choosing ---

int step_of(const Buttons& buttons, Button back, Button forth) {
    return static_cast<int>(buttons.pressed(forth)) - static_cast<int>(buttons.pressed(back));
}

// To the entry before or behind one of `count`, round the ends. What the toast says was about the old one.
void move_choice(KurvaneDriftGame& game, uint32_t& choice, int step, uint32_t count) {
    game.toast_time = 0;
    choice = (choice + count + static_cast<uint32_t>(step)) % count;
}

void change_car(KurvaneDriftGame& game, Synth& synth, int step) {
    uint32_t car = game.selected_car();
    move_choice(game, car, step, CAR_TABLE.size());
    game.career.selected_car = static_cast<uint8_t>(car);
    if (game.career.has_car(game.career.selected_car)) game.save_career(); // a locked one is only looked at
    click(synth);
}

// What the toast says was about the old screen.
void change_screen(KurvaneDriftGame& game, RaceScreen screen) {
    game.toast_time = 0;
    game.screen = screen;
}

void open_garage(KurvaneDriftGame& game, Synth& synth) {
    change_screen(game, RaceScreen::Garage);
    click(synth);
}

void turn_showroom(KurvaneDriftGame& game) { game.camera.yaw = std::fmod(game.clock * 0.22F, math::TURN); }

// --- Buying ---

void refuse(KurvaneDriftGame& game, Synth& synth, std::string text, float seconds) {
    game.show_toast(std::move(text), seconds);
    buzz(synth);
}

// The selected car; the caller has looked at the price.
void buy_car(KurvaneDriftGame& game, Synth& synth, std::string_view name, float seconds) {
    const uint32_t car = game.selected_car();
    game.career.unlocked_cars |= static_cast<uint8_t>(1U << car);
    game.career.coins -= CAR_TABLE[car].price;
    game.save_career();
    game.show_toast(text::format("UNLOCKED {}!", name), seconds);
    play_bought(synth);
}

// The chosen stage. False when there are not enough coins.
bool buy_stage(KurvaneDriftGame& game, Synth& synth) {
    const uint32_t price = game.stage_spec().price;
    if (game.career.coins < price) {
        refuse(game, synth, stage_unlock_text(game.stage), 1.8F);
        return false;
    }
    game.career.unlocked_tracks |= static_cast<uint8_t>(1U << game.stage);
    game.career.coins -= price;
    game.save_career();
    play_bought(synth);
    return true;
}

void buy_upgrade(KurvaneDriftGame& game, Synth& synth) {
    const uint32_t car = game.selected_car();
    const uint32_t part = std::min<uint32_t>(game.garage_part, UPGRADES.size() - 1);
    uint8_t& level = game.career.car_upgrades[car][part];
    const uint32_t cap = CAR_TABLE[car].caps[part];
    if (level >= cap) return refuse(game, synth, text::format("CAR CAP MAXED (LV {}/{})!", level, cap), 1.4F);

    const uint32_t price = UPGRADE_PRICES[level];
    uint32_t& coins = game.career.coins;
    if (coins < price) return refuse(game, synth, text::format("NEED {} YEN (HAVE {})", price, coins), 1.4F);
    coins -= price;
    ++level;
    game.save_career();
    game.show_toast(text::format("{} -> LV {}/{}!", UPGRADES[part].name, level, cap), 1.4F);
    synth.push_tone(Square, 523, 1046, 0.16F, 0.11F);
}

// --- The showroom's rows ---

void choose_start(KurvaneDriftGame& game, Synth& synth) {
    if (!game.career.has_car(game.selected_car())) return refuse(game, synth, "UNLOCK DRIVER FIRST!", 1.4F);
    if (game.career.has_stage(game.stage)) {
        synth.push_tone(Square, 440, 880, 0.12F, 0.1F);
    } else if (!buy_stage(game, synth)) {
        return;
    }
    game.start_stage();
}

void choose_vehicle(KurvaneDriftGame& game, Synth& synth) {
    const uint32_t car = game.selected_car();
    const CarSpec& spec = CAR_TABLE[car];
    if (game.career.has_car(car)) {
        game.save_career();
        game.showroom_row = 0;
        return click(synth);
    }
    if (game.career.coins < spec.price) {
        return refuse(game, synth, text::format("NEED {} YEN TO UNLOCK!", spec.price), 1.4F);
    }
    buy_car(game, synth, spec.driver, 1.6F);
}

void choose_stage(KurvaneDriftGame& game, Synth& synth) {
    if (game.career.has_stage(game.stage)) {
        game.showroom_row = 0;
    } else if (buy_stage(game, synth)) {
        game.show_toast(text::format("STAGE {} UNLOCKED!", game.stage + 1), 1.6F);
    }
}

using RowAction = void (*)(KurvaneDriftGame& game, Synth& synth);
constexpr std::array<RowAction, 4> SHOWROOM_ROWS = {choose_start, choose_vehicle, choose_stage, open_garage};
constexpr uint32_t CAREER_MAP = 2;
constexpr uint32_t GARAGE = 3;

void choose_in_garage(KurvaneDriftGame& game, Synth& synth) {
    const uint32_t car = game.selected_car();
    const CarSpec& spec = CAR_TABLE[car];
    if (game.career.has_car(car)) return buy_upgrade(game, synth);
    if (game.career.coins < spec.price) {
        return refuse(game, synth, text::format("UNLOCK CAR FIRST ({} YEN)!", spec.price), 1.4F);
    }
    buy_car(game, synth, spec.name, 1.5F);
}

// --- The pit wall's buttons ---

void toggle_camera(KurvaneDriftGame& game, Synth& synth) {
    game.switch_camera();
    synth.push_tone(Sine, 480, 720, 0.05F, 0.07F);
}

void next_sky(KurvaneDriftGame& game, Synth& synth) {
    game.change_sky(1);
    synth.push_tone(Triangle, 520, 780, 0.06F, 0.07F);
}

void leave_race(KurvaneDriftGame& game, Synth& synth) {
    change_screen(game, RaceScreen::Showroom);
    synth.push_tone(Triangle, 540, 380, 0.06F, 0.07F);
}

void resume_race(KurvaneDriftGame& game, Synth& synth) {
    game.screen = RaceScreen::Racing;
    click(synth);
}

constexpr std::array<RowAction, 4> PIT_ROWS = {toggle_camera, next_sky, leave_race, resume_race};

// --- The choices of the results ---

void race_on(KurvaneDriftGame& game) {
    if (game.race.next_stage_unlocked && game.stage < LAST_STAGE) ++game.stage;
    game.start_stage();
}

} // namespace

void kurvane_drift::click(Synth& synth) { synth.push_tone(Triangle, 460, 640, 0.05F, 0.07F); }

void kurvane_drift::update_showroom(KurvaneDriftGame& game, const Buttons& buttons, Synth& synth) {
    turn_showroom(game);
    game.camera.x = std::cos(game.clock * 0.12F) * 210;
    game.camera.z = std::sin(game.clock * 0.12F) * 170 - 40;

    if (buttons.pressed(&HeldButtons::r1) || buttons.pressed(&HeldButtons::l1)) {
        game.change_sky(buttons.pressed(&HeldButtons::r1) ? 1 : -1);
        click(synth);
    }
    if (const int step = step_of(buttons, &HeldButtons::up, &HeldButtons::down)) {
        move_choice(game, game.showroom_row, step, SHOWROOM_ROWS.size());
        click(synth);
    }
    if (buttons.pressed(&HeldButtons::x)) return open_garage(game, synth);
    if (const int step = step_of(buttons, &HeldButtons::left, &HeldButtons::right)) {
        if (game.showroom_row < CAREER_MAP) {
            change_car(game, synth, step);
        } else if (game.showroom_row == CAREER_MAP) {
            move_choice(game, game.stage, step, STAGE_TABLE.size());
            synth.push_tone(Triangle, 480, 660, 0.05F, 0.07F);
        }
    }
    if (buttons.pressed(&HeldButtons::a)) SHOWROOM_ROWS[std::min(game.showroom_row, GARAGE)](game, synth);
}

void kurvane_drift::update_garage(KurvaneDriftGame& game, const Buttons& buttons, Synth& synth) {
    turn_showroom(game);
    if (buttons.pressed(&HeldButtons::b) || buttons.pressed(&HeldButtons::x)) {
        change_screen(game, RaceScreen::Showroom);
        return click(synth);
    }
    if (buttons.pressed(&HeldButtons::r1) || buttons.pressed(&HeldButtons::l1)) {
        change_car(game, synth, buttons.pressed(&HeldButtons::r1) ? 1 : -1);
    }
    if (buttons.pressed(&HeldButtons::left) || buttons.pressed(&HeldButtons::up)) {
        move_choice(game, game.garage_part, -1, UPGRADES.size());
        click(synth);
    }
    if (buttons.pressed(&HeldButtons::right) || buttons.pressed(&HeldButtons::down)) {
        move_choice(game, game.garage_part, 1, UPGRADES.size());
        synth.push_tone(Triangle, 580, 440, 0.04F, 0.06F);
    }
    if (buttons.pressed(&HeldButtons::a)) choose_in_garage(game, synth);
}

void kurvane_drift::update_pit_wall(KurvaneDriftGame& game, const Buttons& buttons, Synth& synth) {
    if (buttons.pressed(&HeldButtons::b) || buttons.pressed(&HeldButtons::select)) return resume_race(game, synth);
    if (buttons.pressed(&HeldButtons::left)) {
        move_choice(game, game.pit_row, -1, PIT_ROWS.size());
        click(synth);
    }
    if (buttons.pressed(&HeldButtons::right)) {
        move_choice(game, game.pit_row, 1, PIT_ROWS.size());
        synth.push_tone(Triangle, 520, 420, 0.04F, 0.06F);
    }
    if (buttons.pressed(&HeldButtons::a)) PIT_ROWS[game.pit_row](game, synth);
}

void kurvane_drift::update_results(KurvaneDriftGame& game, const Buttons& buttons, Synth& synth, float dt) {
    constexpr float LOOKING = 0.5F; // a button that was meant for the race chooses nothing
    game.camera.yaw = std::fmod(game.camera.yaw + dt * 0.32F, math::TURN);
    game.race.result_time += dt;
    if (game.race.result_time < LOOKING) return;
    if (const int step = step_of(buttons, &HeldButtons::left, &HeldButtons::right)) {
        move_choice(game, game.results_row, step, 3);
        click(synth);
    }
    if (buttons.pressed(&HeldButtons::a)) {
        synth.push_tone(Square, 440, 640, 0.1F, 0.08F);
        if (game.results_row == 0) return race_on(game);
        change_screen(game, game.results_row == 1 ? RaceScreen::Garage : RaceScreen::Showroom);
    } else if (buttons.pressed(&HeldButtons::x)) {
        open_garage(game, synth);
    }
}
