#include "engine/base/number.h"
#include "engine/synth/synth.h"
#include "games/grellmoor/sim/sim.h"
#include "games/grellmoor/sim/structures.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <utility>

namespace grellmoor::sim {

namespace {

// Blows of the hammer, by the new level.
constexpr std::array<float, MAX_KEEP_LEVEL + 1> KEEP_WORK = {0, 10, 30, 60};
constexpr std::array<float, MAX_WALL_LEVEL + 1> WALL_WORK = {0, 10, 30, 60, 75};
constexpr float TOWER_WORK = 30;
constexpr float FARM_WORK = 12;

// Seconds of a tree's fall.
constexpr float CRASH_TIME = 1.05F;
constexpr float GONE_TIME = 2.2F;

// --- Purchases ---

void thud(Synth& synth, float pitch) {
    synth.push_tone(ToneWave::Sine, pitch, 0.6F * pitch, 0.05F, 0.1F);
    synth.push_noise_burst(NoiseFilter::BandPass, 1100, 1.6F, 0.07F, 0.04F);
}

Construction begin_construction(Kingdom& kingdom, Structure structure, float work_needed, Synth& synth) {
    thud(synth, 300);
    kingdom.shake = std::max(kingdom.shake, 1.5F);

    Construction work;
    work.work_needed = work_needed;
    const StructurePlan& plan = plan_of(structure);
    for (const RowRange& slice : plan.slices()) {
        const float height = static_cast<float>(plan.height) - static_cast<float>(slice.top);
        work.segments.push_back({.start = std::max(height / 64, 0.1F)});
    }
    return work;
}

void stock_stall(Kingdom& kingdom, Stall& stall, Synth& synth) {
    ++stall.stock;
    stall.pop = 0.35F;
    synth.push_tone(ToneWave::Triangle, 1318.5F, 1318.5F, 0.1F, 0.05F);
    synth.pluck(330, 0.16F, 0.99F);
    burst(kingdom, 8, ParticleKind::Sparkle, GOLD, {stall.x, 180}, 30, 10);
}

void mark_tree(Kingdom& kingdom, Tree& tree, Synth& synth) {
    tree.marked = true;
    tree.shake_time = 0.4F;
    tree.mark_pop = 0.4F;
    synth.push_tone(ToneWave::Sine, 520, 300, 0.06F, 0.1F);
    synth.push_noise_burst(NoiseFilter::BandPass, 900, 2, 0.08F, 0.05F);
    synth.push_tone_at(ToneWave::Triangle, 880, 880, 0.12F, 0.035F, 0.05F);
    burst(kingdom, 6, ParticleKind::Leaf, FOLIAGE, {tree.x, 166}, 20, 0);
}

// --- Constructions ---

void finish_fanfare(Synth& synth) {
    synth.push_noise_burst(NoiseFilter::LowPass, 700, 0.8F, 0.16F, 0.35F);
    synth.push_tone(ToneWave::Sine, 110, 70, 0.25F, 0.14F);
    constexpr std::array<std::pair<float, float>, 4> CHORD = {
        {{392, 0.1F}, {493.9F, 0.17F}, {587.3F, 0.24F}, {784, 0.31F}}};
    for (const auto& [pitch, delay] : CHORD) {
        synth.push_tone_at(ToneWave::Triangle, pitch, pitch, 0.45F, 0.05F, delay);
    }
}

void finish_keep(Kingdom& kingdom) {
    kingdom.keep_build.reset();
    kingdom.keep_level = std::min<uint8_t>(kingdom.keep_level + 1, MAX_KEEP_LEVEL);
    kingdom.keep_flash = 0.4F;
    for (Stall& stall : kingdom.stalls) {
        if (stall.tool == ToolKind::Scythe) stall.present = true;
    }
}

void finish_wall(Wall& wall) {
    wall.level = wall.build->target_level;
    wall.build.reset();
    wall.hp = WALL_MAX_HP[wall.level];
    wall.fallen = false;
    wall.hit_time = 0.4F;
}

void finish_construction(Kingdom& kingdom, const PaySite& site, Synth& synth) {
    switch (site.kind) {
    case PaySite::Keep: finish_keep(kingdom); break;
    case PaySite::Wall: finish_wall(kingdom.walls[site.index]); break;
    case PaySite::Tower:
        kingdom.towers[site.index].built = true;
        kingdom.towers[site.index].build.reset();
        break;
    case PaySite::Farm:
        kingdom.farm.built = true;
        kingdom.farm.build.reset();
        break;
    case PaySite::Stall:
    case PaySite::Tree: return;
    }
    ++kingdom.built;
    finish_fanfare(synth);
}

// Segments that begin to drop in, by the time that has passed.
void settle_segments(Kingdom& kingdom, Construction& work, float x, Synth& synth) {
    const auto settled = static_cast<uint32_t>(std::ranges::count_if(
        work.segments, [&work](const BuildSegment& segment) { return segment.start <= work.elapsed; }));
    if (settled <= work.settled) return;
    thud(synth, 300 + 40 * static_cast<float>(work.settled % 4));
    burst(kingdom, 3, ParticleKind::Dust, DUST, {x, 190 - 8 * static_cast<float>(work.settled)}, 14, 4);
    work.settled = settled;
}

// Segments that become solid, by the work that was done.
void solidify_segments(Kingdom& kingdom, Construction& work, float x, Synth& synth, float dt) {
    const float progress = num::clamp(work.work_done / std::max(work.work_needed, 1.0F), 0.0F, 1.0F);
    const auto count = static_cast<float>(work.segments.size());
    float number = 0;
    for (BuildSegment& segment : work.segments) {
        num::count_down(segment.flash, dt);
        if (!segment.done && progress >= (number + 1) / count - 0.0001F) {
            segment.done = true;
            segment.flash = 0.3F;
            const float pitch = 440 * (1 + number / 8);
            synth.push_tone(ToneWave::Triangle, pitch, pitch, 0.12F, 0.04F);
            burst(kingdom, 4, ParticleKind::Dust, DUST, {x, 188 - 10 * number}, 16, 6);
        }
        ++number;
    }
}

void update_construction(Kingdom& kingdom, const PaySite& site, Synth& synth, float dt) {
    Construction* work = construction_at(kingdom, site);
    if (!work) return;
    const float x = site_x(kingdom, site);
    work->elapsed += dt;
    settle_segments(kingdom, *work, x, synth);
    solidify_segments(kingdom, *work, x, synth, dt);

    if (work->work_done < work->work_needed || !std::ranges::all_of(work->segments, &BuildSegment::done)) return;
    work->finish_time += dt;
    if (work->finish_time > 0.25F) finish_construction(kingdom, site, synth);
}

// --- Blows ---

void hammer_tock(Synth& synth, float pitch) {
    synth.push_tone(ToneWave::Sine, 240 * pitch, 120 * pitch, 0.05F, 0.12F);
    synth.push_noise_burst(NoiseFilter::BandPass, 1500 * pitch, 1.8F, 0.1F, 0.035F);
    synth.push_noise_burst(NoiseFilter::HighPass, 4200, 1, 0.03F, 0.02F, 0.004F);
}

void axe_chop(Synth& synth, int32_t chops_left) {
    const float pitch = 0.9F + 0.02F * static_cast<float>(std::max(chops_left, 0));
    synth.push_tone(ToneWave::Sine, 180 * pitch, 90, 0.07F, 0.14F);
    synth.push_noise_burst(NoiseFilter::BandPass, 700 * pitch, 1.4F, 0.12F, 0.05F);
    synth.push_noise_burst(NoiseFilter::HighPass, 2600, 0.9F, 0.05F, 0.12F, 0.02F);
}

// --- Trees ---

void begin_fall(Kingdom& kingdom, Tree& tree, Synth& synth) {
    tree.fall = {.side = random_unit(kingdom) < 0.5F ? -1.0F : 1.0F, .time = 0};
    synth.push_tone(ToneWave::Saw, 220, 90, 0.7F, 0.05F);
    synth.push_tone_at(ToneWave::Triangle, 160, 70, 0.5F, 0.04F, 0.15F);
}

void crash_tree(Kingdom& kingdom, const Tree& tree, Synth& synth) {
    synth.push_tone(ToneWave::Sine, 90, 38, 0.35F, 0.22F);
    synth.push_noise_burst(NoiseFilter::LowPass, 500, 0.8F, 0.22F, 0.4F);
    synth.push_noise_burst(NoiseFilter::HighPass, 3000, 0.8F, 0.08F, 0.45F, 0.05F);
    kingdom.shake = std::max(kingdom.shake, 3.0F);

    const float crash_x = tree.x + 30 * tree.fall->side;
    burst(kingdom, 14, ParticleKind::Dust, EARTH, {crash_x, 192}, 50, 6);
    burst(kingdom, 16, ParticleKind::Leaf, FOLIAGE, {crash_x, 184}, 40, 16);

    const int coins = random_unit(kingdom) < 0.5F ? 2 : 1;
    for (int i = 0; i < coins; ++i) {
        const float vx = (random_unit(kingdom) - 0.5F) * 48;
        drop_coin(kingdom, {tree.x + 4 * static_cast<float>(i), 186}, {vx, -64});
    }
}

} // namespace

void apply_purchase(Kingdom& kingdom, const PaySite& site, Synth& synth) {
    switch (site.kind) {
    case PaySite::Keep: {
        const uint8_t level = std::min<uint8_t>(kingdom.keep_level + 1, MAX_KEEP_LEVEL);
        kingdom.keep_build = begin_construction(kingdom, keep_structure(level), KEEP_WORK[level], synth);
        break;
    }
    case PaySite::Wall: {
        Wall& wall = kingdom.walls[site.index];
        const uint8_t level = std::min<uint8_t>(wall.level + 1, MAX_WALL_LEVEL);
        wall.build = {level, begin_construction(kingdom, wall_structure(level), WALL_WORK[level], synth)};
        break;
    }
    case PaySite::Tower:
        kingdom.towers[site.index].build = begin_construction(kingdom, Structure::Tower, TOWER_WORK, synth);
        break;
    case PaySite::Stall: stock_stall(kingdom, kingdom.stalls[site.index], synth); break;
    case PaySite::Tree: mark_tree(kingdom, kingdom.trees[site.index], synth); break;
    case PaySite::Farm: kingdom.farm.build = begin_construction(kingdom, Structure::Farm, FARM_WORK, synth); break;
    }
    kingdom.freeze_time = 0.05F;
}

void update_constructions(Kingdom& kingdom, Synth& synth, float dt) {
    update_construction(kingdom, {PaySite::Keep}, synth, dt);
    for (uint32_t i = 0; i < kingdom.walls.size(); ++i) update_construction(kingdom, {PaySite::Wall, i}, synth, dt);
    for (uint32_t i = 0; i < kingdom.towers.size(); ++i) update_construction(kingdom, {PaySite::Tower, i}, synth, dt);
    update_construction(kingdom, {PaySite::Farm}, synth, dt);
    for (Stall& stall : kingdom.stalls) num::count_down(stall.pop, dt);
}

Construction* construction_at(Kingdom& kingdom, const PaySite& site) {
    const auto address = [](std::optional<Construction>& work) { return work ? &*work : nullptr; };
    switch (site.kind) {
    case PaySite::Keep: return address(kingdom.keep_build);
    case PaySite::Wall: {
        if (site.index >= kingdom.walls.size()) return nullptr;
        std::optional<WallBuild>& build = kingdom.walls[site.index].build;
        return build ? &build->work : nullptr;
    }
    case PaySite::Tower:
        if (site.index >= kingdom.towers.size()) return nullptr;
        return address(kingdom.towers[site.index].build);
    case PaySite::Farm: return address(kingdom.farm.build);
    case PaySite::Stall:
    case PaySite::Tree: break;
    }
    return nullptr;
}

float site_x(const Kingdom& kingdom, const PaySite& site) {
    switch (site.kind) {
    case PaySite::Keep: break;
    case PaySite::Wall: return kingdom.walls[site.index].x;
    case PaySite::Tower: return kingdom.towers[site.index].x;
    case PaySite::Stall: return kingdom.stalls[site.index].x;
    case PaySite::Tree: return kingdom.trees[site.index].x;
    case PaySite::Farm: return kingdom.farm.x;
    }
    return KEEP_X;
}

bool tree_within(const Kingdom& kingdom, float x, float reach) {
    return std::ranges::any_of(kingdom.trees,
                               [=](const Tree& tree) { return tree.present && std::abs(tree.x - x) <= reach; });
}

void hammer_job(Kingdom& kingdom, const PaySite& site, const Subject& builder, float hit_x, Synth& synth) {
    Construction* work = construction_at(kingdom, site);
    if (!work) return;
    work->work_done = std::min(work->work_done + 1, work->work_needed);
    hammer_tock(synth, 0.9F + 0.25F * unit_hash(13 * num::to_u32(kingdom.time) + builder.id));
    burst(kingdom, 3, ParticleKind::Chip, WOOD, {hit_x, 184}, 40, 20);
    burst(kingdom, 1, ParticleKind::Spark, FIRE, {hit_x, 184}, 30, 10);
}

void repair_hit(Kingdom& kingdom, uint32_t wall_index, float hit_x, Synth& synth) {
    Wall& wall = kingdom.walls[wall_index];
    if (wall.hp < WALL_MAX_HP[wall.level]) ++wall.hp;
    wall.hit_time = 0.15F;
    hammer_tock(synth, 0.8F);
    burst(kingdom, 3, ParticleKind::Chip, STONE, {hit_x, 182}, 36, 16);
}

void chop_tree(Kingdom& kingdom, uint32_t tree_index, float hit_x, Synth& synth) {
    Tree& tree = kingdom.trees[tree_index];
    if (!tree.present || tree.fall) return;
    --tree.chops;
    tree.shake_time = 0.35F;
    axe_chop(synth, tree.chops);
    burst(kingdom, 4, ParticleKind::Chip, WOOD, {hit_x, 186}, 44, 22);
    burst(kingdom, 2, ParticleKind::Leaf, FOLIAGE, {tree.x, 146}, 14, 0);
    if (tree.chops < 1) begin_fall(kingdom, tree, synth);
}

void update_trees(Kingdom& kingdom, Synth& synth, float dt) {
    for (Tree& tree : kingdom.trees) {
        num::count_down(tree.shake_time, dt);
        num::count_down(tree.mark_pop, dt);
        if (!tree.present || !tree.fall) continue;
        const float before = tree.fall->time;
        tree.fall->time += dt;
        if (before <= CRASH_TIME && tree.fall->time > CRASH_TIME) crash_tree(kingdom, tree, synth);
        if (tree.fall->time > GONE_TIME) tree.present = false;
    }
}

} // namespace grellmoor::sim
