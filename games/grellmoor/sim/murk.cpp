/*
 * Runs the Murk from the rift to the town and back. release_raid lets the pending ones out in
 * waves; update_murk then moves each, which either advances on walls, people and ruler or flees
 * home. Loot and daylight both lead to the Flee state, and nothing here leads out of it. A Murk
 * that is done only loses its present mark during the loop and is erased after it.
 */
#include "engine/base/number.h"
#include "engine/synth/synth.h"
#include "games/grellmoor/sim/nearest.h"
#include "games/grellmoor/sim/sim.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace grellmoor::sim {

namespace {

constexpr uint8_t STONE_LEVEL = 3; // walls from here on are of stone

// --- The raid ---

void crawl_out(Kingdom& kingdom, uint32_t rift, Synth& synth) {
    const float x = kingdom.rift_x[rift];
    // Needs a count above zero, which release_raid checks; at zero the unsigned count would wrap
    // around.
    const uint32_t left = --kingdom.rift_pending[rift];
    // Counts those still to come, so the large ones have 3, 7, 11 and so on behind them. Of eight
    // pending, the first and the fifth are large, from day 4 on.
    const bool large = left % 4 == 3 && kingdom.day > 3;
    kingdom.murk.push_back({
        .x = x,
        .side = rift == 0 ? -1.0F : 1.0F,
        .hp = large ? 5 : 1,
        .large = large,
        .loot = {},
        .seed = hash32(num::to_u32(kingdom.time * 100) + rift),
    });
    burst(kingdom, 10, ParticleKind::Spatter, BLOOD, {x, 176}, 30, 10);
    if (std::abs(x - kingdom.monarch.x) <= 400) synth.push_tone(ToneWave::Sine, 55, 52, 0.8F, 0.06F);
}

// --- Ways home ---

void turn_back(Murk& murk, const Loot& loot) {
    murk.loot = loot;
    murk.state = MurkState::Flee;
}

// Into its rift, with all that it carries.
void go_home(const Kingdom& kingdom, Murk& murk, float speed, float dt) {
    // The same pairing of side and rift as in crawl_out, so each returns to where it came from.
    const float rift_x = kingdom.rift_x[murk.side < 0 ? 0 : 1];
    murk.x += direction(murk.x, rift_x) * 1.3F * speed * dt;
    // Only marked here; update_murk erases it once its loop is over.
    if (std::abs(rift_x - murk.x) <= 10) murk.present = false;
}

void burn(Kingdom& kingdom, Murk& murk, float dt) {
    murk.burn_time += dt;
    // The time adds up over steps, so a Murk has two seconds of burning in which it may still
    // reach its rift.
    if (murk.burn_time <= 2) return;
    murk.present = false;
    burst(kingdom, 8, ParticleKind::Ash, ASH, {murk.x, 188}, 20, 12);
}

// --- Walls ---

// The index of the wall that stops the Murk: the last one, where they stand close.
std::optional<uint32_t> wall_ahead(const Kingdom& kingdom, const Murk& murk) {
    std::optional<uint32_t> ahead;
    for (uint32_t i = 0; i < kingdom.walls.size(); ++i) {
        const Wall& wall = kingdom.walls[i];
        if (wall.side != murk.side || wall.level == 0 || wall.hp <= 0) continue;
        // Positive outside the wall, on either side of the keep. For a wall at 1440 on side -1 the
        // front is 1428, and a Murk at 1424 has 4 to go and is stopped. The window is 7 units
        // deep, so a step must be shorter than that: at 30.4 units a second, dt below 0.23.
        const float way = (murk.x - (wall.x + 12 * wall.side)) * wall.side; // to its front
        if (way >= -1 && way <= 6) ahead = i;
    }
    return ahead;
}

void bring_down(Kingdom& kingdom, uint32_t index, Synth& synth) {
    Wall& wall = kingdom.walls[index];
    wall.fallen = true;
    // Level 0 makes wall_ahead pass over it, so the Murk behind walk on.
    wall.level = 0;
    synth.sfx_boom();
    synth.push_noise_burst(NoiseFilter::BandPass, 1400, 0.9F, 0.12F, 0.5F, 0.05F);
    kingdom.shake = 4;
    burst(kingdom, 18, ParticleKind::Dust, EARTH, {wall.x, 182}, 60, 10);

    // What was being paid for is gone: the coins would buy a wall of the first level.
    const CoinRing& ring = kingdom.ring;
    const bool being_paid = ring.phase == PayPhase::Paying || ring.phase == PayPhase::Completing;
    if (being_paid && ring.target && ring.target->site == PaySite{PaySite::Wall, index}) refund_ring(kingdom, synth);
}

void batter(Kingdom& kingdom, Murk& murk, uint32_t index, Synth& synth, float dt) {
    // Runs only while a wall is in the way, so the first blow too needs its wait. A large Murk
    // does 3 damage per 1.3 seconds, a small one 1 per second.
    murk.attack_time += dt;
    if (murk.attack_time < (murk.large ? 1.3F : 1.0F)) return;
    murk.attack_time = 0;

    Wall& wall = kingdom.walls[index];
    const bool stone = wall.level >= STONE_LEVEL;
    wall.hit_time = 0.25F;
    wall.hp -= murk.large ? 3 : 1;
    synth.push_tone(ToneWave::Sine, stone ? 140 : 190, 50, 0.09F, 0.12F);
    synth.push_noise_burst(NoiseFilter::BandPass, stone ? 1800 : 900, 1.2F, 0.08F, 0.06F);
    burst(kingdom, 3, ParticleKind::Chip, stone ? STONE : WOOD, {wall.x + 8 * wall.side, 186}, 40, 20);
    if (wall.hp <= 0) bring_down(kingdom, index, synth);
}

// --- People ---

// Takes the tool, or what a villager has: the place in the town.
Loot rob_subject(Kingdom& kingdom, Subject& subject) {
    subject.task = {};
    subject.state = SubjectState::Stand;
    subject.carried = 0;
    // A villager has no tool to lose, so it falls back to vagrant and belongs to the camp on its
    // side of the keep. spawn_vagrants counts it there from then on.
    if (subject.role == SubjectRole::Villager) {
        subject.role = SubjectRole::Vagrant;
        subject.home_x = kingdom.camp_x[subject.x < KEEP_X ? 0 : 1];
        return {.kind = Loot::Coin};
    }
    // The inverse of equip_tool, which adds 2: both enums must keep the same order. Vagrant and
    // Villager must not get here; strike_subject leaves out the first and the branch above returns
    // for the second.
    const auto tool = static_cast<ToolKind>(static_cast<uint8_t>(subject.role) - 2);
    subject.role = SubjectRole::Villager;
    kingdom.tool_drops.push_back({.x = subject.x, .y = 176, .vy = -90, .tool = tool});
    return {.kind = Loot::Tool, .tool = tool};
}

bool strike_subject(Kingdom& kingdom, Murk& murk, Synth& synth) {
    // The first in the list within reach, not the nearest.
    const auto subject = std::ranges::find_if(kingdom.subjects, [&murk](const Subject& other) {
        return other.present && other.role != SubjectRole::Vagrant && std::abs(other.x - murk.x) <= 6;
    });
    if (subject == kingdom.subjects.end()) return false;
    subject->flash = 1;
    strike_cry(synth);
    turn_back(murk, rob_subject(kingdom, *subject));
    return true;
}

// A quarter of the purse and one more; all but that one scatter.
void rob_purse(Kingdom& kingdom, Synth& synth) {
    Monarch& monarch = kingdom.monarch;
    // With 6 coins 2 are lost, with 1 the only one. The minimum matters just for an empty purse,
    // where it keeps the subtraction from wrapping.
    const uint32_t lost = std::min(monarch.coins / 4 + 1, monarch.coins);
    monarch.coins -= lost;
    const float middle = static_cast<float>(lost) / 2;
    // Starts at 1 because one coin goes with the Murk. The rest fan out evenly: for 5 lost, the
    // sideways speeds are -18, -6, 6 and 18.
    for (uint32_t i = 1; i < lost; ++i) {
        drop_coin(kingdom, {monarch.x, 172}, {(static_cast<float>(i) - middle) * 12, -110}, 0);
    }
    kingdom.purse_show = 2;
    synth.push_tone_at(ToneWave::Sine, 1600, 700, 0.16F, 0.05F, 0.02F);
}

void take_crown(Kingdom& kingdom, Synth& synth) {
    kingdom.monarch.crown = false;
    kingdom.game_over = true;
    kingdom.game_over_time = 0;
    kingdom.banner_text = "THE CROWN IS LOST";
    kingdom.banner_time = 99;
    synth.push_tone(ToneWave::Triangle, 392, 196, 1.2F, 0.1F);
    synth.push_tone_at(ToneWave::Triangle, 311.1F, 155.6F, 1.4F, 0.09F, 0.3F);
}

void strike_ruler(Kingdom& kingdom, Murk& murk, Synth& synth) {
    Monarch& monarch = kingdom.monarch;
    // The cooldown belongs to the ruler and not to the Murk, so a whole crowd gets only one strike
    // in while it runs.
    if (std::abs(monarch.x - murk.x) >= 8 || monarch.hurt_cooldown > 0) return;
    kingdom.freeze_time = 0.08F;
    kingdom.shake = 4;
    monarch.hurt_cooldown = 1.2F;
    synth.sfx_hurt();
    // Tested before the robbery, so losing the last coin does not cost the crown; that takes a
    // further strike on an empty purse.
    if (monarch.coins > 0) {
        rob_purse(kingdom, synth);
        turn_back(murk, {.kind = Loot::Coin});
    } else {
        take_crown(kingdom, synth);
        turn_back(murk, {.kind = Loot::Crown});
    }
}

// --- A Murk's step ---

void advance(Kingdom& kingdom, Murk& murk, float speed, Synth& synth, float dt) {
    // The optional is tested, not the index, so wall 0 counts as well. Whoever is held up by a
    // wall strikes neither people nor ruler.
    if (const auto wall = wall_ahead(kingdom, murk)) return batter(kingdom, murk, *wall, synth, dt);
    murk.x -= murk.side * speed * dt;
    // One theft per step: the ruler is in danger only if no subject was struck.
    if (!strike_subject(kingdom, murk, synth)) strike_ruler(kingdom, murk, synth);
}

void update_one(Kingdom& kingdom, Murk& murk, Synth& synth, float dt) {
    murk.age += dt;
    num::count_down(murk.flash, 4 * dt);
    const float kept = 1 - eased(8, dt);
    murk.knock_vx *= kept;
    murk.x += murk.knock_vx * dt;

    const bool day = !is_night(kingdom.clock);
    const float speed = murk.large ? 20.8F : 30.4F;
    // Set in each step of the day, so those without loot turn back as well and do not resume the
    // attack at nightfall.
    if (day) murk.state = MurkState::Flee;
    if (murk.state == MurkState::Flee) go_home(kingdom, murk, speed, dt);
    else advance(kingdom, murk, speed, synth, dt);
    // go_home may just have cleared present; without that test a Murk already in its rift could
    // still turn to ash.
    if (day && murk.present && kingdom.clock > 6) burn(kingdom, murk, dt);
}

} // namespace

void release_raid(Kingdom& kingdom, Synth& synth, float dt) {
    if (kingdom.rift_pending[0] == 0 && kingdom.rift_pending[1] == 0) return;
    // The timer stands still while nothing is pending, and both rifts share it: each wave brings
    // at most one Murk from each.
    kingdom.murk_spawn_timer -= dt;
    if (kingdom.murk_spawn_timer > 0) return;
    kingdom.murk_spawn_timer = 2.2F + 1.6F * random_unit(kingdom);
    for (uint32_t rift = 0; rift < kingdom.rift_pending.size(); ++rift) {
        if (kingdom.rift_pending[rift] > 0) crawl_out(kingdom, rift, synth);
    }
}

void update_murk(Kingdom& kingdom, Synth& synth, float dt) {
    for (Murk& murk : kingdom.murk) {
        if (murk.present) update_one(kingdom, murk, synth, dt);
    }
    // Erasing inside the loop would invalidate its iterators.
    std::erase_if(kingdom.murk, [](const Murk& murk) { return !murk.present; });
}

} // namespace grellmoor::sim
