/*
 * Carries the subjects through a step and sees to their tools and numbers. update_subjects first
 * gathers what they all share, the open jobs and the choppers at each tree, and then gives each
 * subject its Turn: timers, coins, role, movement. What a subject is to do is decided in
 * play_role; the code here prepares that and applies the resulting velocity. Tools change a
 * subject's role, and vagrants refill the camps.
 */
#include "engine/base/number.h"
#include "engine/figure/phase.h"
#include "engine/synth/synth.h"
#include "games/grellmoor/sim/roles.h"
#include "games/grellmoor/sim/sim.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace grellmoor::sim {

namespace {

constexpr float SWING_TIME = 0.7F;
constexpr float TOOL_LIFE = 40;
// Signed like the result of count_if, so the two compare without a conversion.
constexpr std::ptrdiff_t MAX_CAMP_VAGRANTS = 3;

std::vector<Job> list_jobs(Kingdom& kingdom) {
    std::vector<Job> jobs;
    const auto list = [&](const PaySite& site, int32_t max_builders) {
        // Only sites with construction under way become jobs; the number is the most builders a
        // site takes.
        if (construction_at(kingdom, site)) jobs.push_back({site, site_x(kingdom, site), max_builders});
    };
    list({PaySite::Keep}, 3);
    for (uint32_t i = 0; i < kingdom.walls.size(); ++i) list({PaySite::Wall, i}, 3);
    for (uint32_t i = 0; i < kingdom.towers.size(); ++i) list({PaySite::Tower, i}, 2);
    list({PaySite::Farm}, 2);
    return jobs;
}

void count_choppers(Kingdom& kingdom) {
    // Counted afresh each step, so a chopper who was robbed, re-equipped or removed leaves no
    // stale number behind. A Fell task must hold a valid tree index.
    for (Tree& tree : kingdom.trees) tree.choppers = 0;
    for (const Subject& subject : kingdom.subjects) {
        if (subject.present && subject.task.kind == SubjectTask::Fell) ++kingdom.trees[subject.task.index].choppers;
    }
}

void hand_over_coin(Kingdom& kingdom, Subject& subject, Synth& synth) {
    Monarch& monarch = kingdom.monarch;
    const bool near_ruler = std::abs(subject.x - monarch.x) < 50;
    // One coin per 0.25 seconds at most, and none into a full purse; the subject then keeps it for
    // later.
    if (subject.carried == 0 || subject.coin_time > 0 || !near_ruler || monarch.coins >= MAX_COINS) return;
    ++monarch.coins;
    --subject.carried;
    subject.coin_time = 0.25F;
    kingdom.purse_show = 2;
    kingdom.purse_bounce = 0.2F;
    pickup_chime(synth);
    burst(kingdom, 3, ParticleKind::Sparkle, GOLD, {monarch.x, 170}, 16, 6);
}

void walk_on(Subject& subject, float dt) {
    subject.x = num::clamp(subject.x + subject.vx * dt, 160.0F, 3040.0F);
    const float speed = std::abs(subject.vx);
    // Below this speed both gait and facing stay as they are, so a subject that stops does not
    // turn round.
    if (speed <= 0.5F) return;
    const float stride = subject.state == SubjectState::Hurry ? 15 : 11;
    // The phase follows the distance covered: one unit of phase per 11 units of ground, or 15 in a
    // hurry, so the legs keep pace with the speed.
    subject.gait_phase = figure::phase_of(subject.gait_phase + dt * speed / stride);
    subject.facing = subject.vx < 0 ? -1.0F : 1.0F;
}

void update_subject(const Turn& turn) {
    Subject& subject = turn.subject;
    const float dt = turn.dt;
    num::count_down(subject.flash, 3 * dt);
    num::count_down(subject.glow, dt);
    subject.state_time += dt;
    // These two run on below zero; coin_time is only asked whether it is above it.
    subject.cooldown -= dt;
    subject.coin_time -= dt;

    hand_over_coin(turn.kingdom, subject, turn.synth);
    // First, so that the next swing begins in this very step: who works is never seen idle.
    if (subject.state == SubjectState::Work && subject.state_time >= SWING_TIME) begin(subject, SubjectState::Stand);
    // Before walk_on, so that a velocity set here moves the subject in the same step.
    play_role(turn);
    walk_on(subject, dt);
}

// Archers spread evenly, the left side first.
float thinner_side(const Kingdom& kingdom) {
    const auto archers_at = [&kingdom](float side) {
        return std::ranges::count_if(kingdom.subjects, [side](const Subject& subject) {
            return subject.present && subject.role == SubjectRole::Archer && subject.side == side;
        });
    };
    // A tie gives the left: the first archer goes to -1, the second to 1.
    return archers_at(1) < archers_at(-1) ? 1.0F : -1.0F;
}

} // namespace

void update_subjects(Kingdom& kingdom, Synth& synth, float dt) {
    const std::vector<Job> jobs = list_jobs(kingdom);
    count_choppers(kingdom);
    for (Subject& subject : kingdom.subjects) {
        // The last value is state_time before update_subject adds dt to it. Turn refers to the
        // subject in place, so the list must not grow or shrink during this loop.
        if (subject.present) update_subject({kingdom, synth, subject, jobs, dt, subject.state_time});
    }
    std::erase_if(kingdom.subjects, [](const Subject& subject) { return !subject.present; });
}

void equip_tool(Kingdom& kingdom, Subject& subject, ToolKind tool, Synth& synth) {
    // Asked before the role changes, or the new archer would be counted on the side it had before.
    if (tool == ToolKind::Bow) subject.side = thinner_side(kingdom);
    // rob_subject takes the 2 off again to find the tool.
    subject.role = static_cast<SubjectRole>(static_cast<uint8_t>(tool) + 2);
    subject.task = {};
    begin(subject, SubjectState::Equip);
    subject.glow = 0.4F;
    synth.push_noise_burst(NoiseFilter::BandPass, 1200, 1, 0.07F, 0.08F);
    synth.push_tone_at(ToneWave::Triangle, 987.8F, 987.8F, 0.1F, 0.05F, 0.05F);
    burst(kingdom, 6, ParticleKind::Sparkle, GLOW, {subject.x, 178}, 20, 8);
}

void spawn_vagrants(Kingdom& kingdom) {
    for (uint32_t camp = 0; camp < kingdom.camp_x.size(); ++camp) {
        const float home_x = kingdom.camp_x[camp];
        // Counted by home and not by place, so a vagrant who has wandered off still fills a spot.
        // At most one is added per camp and call.
        const auto vagrants = std::ranges::count_if(kingdom.subjects, [home_x](const Subject& subject) {
            return subject.present && subject.role == SubjectRole::Vagrant && std::abs(subject.home_x - home_x) <= 1;
        });
        if (vagrants >= MAX_CAMP_VAGRANTS) continue;
        // Day 2 hashes 194 and 195 for the two camps. A second call on the same day would hash the
        // same numbers again.
        const uint32_t id = hash32(kingdom.day * 97 + camp);
        const float x = home_x + (random_unit(kingdom) - 0.5F) * 40;
        kingdom.subjects.push_back(make_subject(SubjectRole::Vagrant, id, x, home_x, -1));
    }
}

void update_tool_drops(Kingdom& kingdom, float dt) {
    for (ToolDrop& drop : kingdom.tool_drops) {
        drop.age += dt;
        // A tool on the floor no longer falls but still ages, and is gone after 40 seconds.
        if (drop.y >= ToolDrop::FLOOR) continue;
        drop.vy += 400 * dt;
        drop.y = std::min(drop.y + drop.vy * dt, ToolDrop::FLOOR);
    }
    std::erase_if(kingdom.tool_drops, [](const ToolDrop& drop) { return drop.age > TOOL_LIFE; });
}

} // namespace grellmoor::sim
