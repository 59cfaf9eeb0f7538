#include "engine/base/number.h"
#include "engine/game/freeze.h"
#include "engine/synth/synth.h"
#include "games/grellmoor/sim/sim.h"

#include <algorithm>
#include <cmath>

namespace grellmoor::sim {

namespace {

constexpr float DAWN = 5;
constexpr float DUSK = 20.5F;
constexpr float HOURS_PER_SECOND = 0.1F;
constexpr uint32_t ENDURED_DAY = 11; // ten nights are survived

void fade_timers(Kingdom& kingdom, float dt) {
    num::count_down(kingdom.banner_time, dt);
    num::count_down(kingdom.purse_show, dt);
    num::count_down(kingdom.purse_bounce, dt);
    num::count_down(kingdom.keep_flash, dt);
    num::count_down(kingdom.shake, 6 * dt);
    for (Wall& wall : kingdom.walls) num::count_down(wall.hit_time, dt);
}

void mourn_crown(Kingdom& kingdom, const Buttons& buttons, Synth& synth, float dt) {
    kingdom.game_over_time += dt;
    update_particles(kingdom, dt);
    update_murk(kingdom, synth, dt);
    if (kingdom.game_over_time > 4 && buttons.pressed(&HeldButtons::a)) start_new_reign(kingdom);
}

void begin_day(Kingdom& kingdom, Synth& synth) {
    kingdom.day += 1;
    kingdom.red_moon = false;
    kingdom.banner_time = 4;
    kingdom.banner_text = kingdom.day == ENDURED_DAY ? "GRELLMOOR ENDURES" : "DAY " + roman_numeral(kingdom.day);
    dawn_fanfare(synth);
    spawn_vagrants(kingdom);
}

void begin_night(Kingdom& kingdom, Synth& synth) {
    kingdom.red_moon = kingdom.day % 5 == 0;
    const uint32_t raid = kingdom.day + kingdom.day / 3 + 1 + (kingdom.red_moon ? kingdom.day : 0);
    kingdom.rift_pending.fill(raid);
    kingdom.murk_spawn_timer = 0;
    dusk_horn(synth);
}

void advance_clock(Kingdom& kingdom, Synth& synth, float dt) {
    const float before = kingdom.clock;
    kingdom.clock += HOURS_PER_SECOND * dt;
    if (kingdom.clock >= 24) kingdom.clock -= 24;
    const auto crossed = [&](float mark) { return before < mark && kingdom.clock >= mark; };
    if (crossed(DAWN)) begin_day(kingdom, synth);
    if (crossed(DUSK)) begin_night(kingdom, synth);
}

void follow_ruler(Kingdom& kingdom, float dt) {
    const Monarch& monarch = kingdom.monarch;
    const float look_ahead = monarch.gait == MountGait::Gallop ? 70.0F : std::fabs(monarch.vx) > 1 ? 40.0F : 26.0F;
    kingdom.camera_lead += (monarch.facing * look_ahead - kingdom.camera_lead) * eased(1.6F, dt);
    const float wanted = num::clamp(monarch.x - 180 + kingdom.camera_lead, 0.0F, MAX_CAMERA_X);
    kingdom.camera_x += (wanted - kingdom.camera_x) * eased(5, dt);
}

} // namespace

void step(Kingdom& kingdom, const Buttons& given, Synth& synth, float dt) {
    kingdom.time += dt;
    const Buttons buttons = through_freeze(kingdom.frozen_buttons, given);
    if (kingdom.freeze_time > 0) {
        kingdom.frozen_buttons = buttons;
        kingdom.freeze_time -= dt;
        return;
    }
    kingdom.frozen_buttons.reset();
    fade_timers(kingdom, dt);
    kingdom.play_clock += dt;
    if (kingdom.game_over) {
        mourn_crown(kingdom, buttons, synth, dt);
        return;
    }

    advance_clock(kingdom, synth, dt);
    update_ruler(kingdom, buttons, synth, dt);
    update_coins(kingdom, buttons, synth, dt);
    update_constructions(kingdom, synth, dt);
    update_subjects(kingdom, synth, dt);
    update_trees(kingdom, synth, dt);
    update_tool_drops(kingdom, dt);
    update_animals(kingdom, dt);
    release_raid(kingdom, synth, dt);
    update_murk(kingdom, synth, dt);
    update_arrows(kingdom, synth, dt);
    update_particles(kingdom, dt);
    update_ambience(kingdom, synth, dt);
    follow_ruler(kingdom, dt);
}

} // namespace grellmoor::sim
