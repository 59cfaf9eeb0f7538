#include "games/grellmoor/sim/roles.h"

#include "engine/base/number.h"
#include "engine/base/table.h"
#include "engine/synth/synth.h"
#include "games/grellmoor/sim/nearest.h"
#include "games/grellmoor/sim/structures.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <vector>

namespace grellmoor::sim {

namespace {

constexpr float HURRY_SPEED = 25.6F;
constexpr float STROLL_SPEED = 10.4F;
constexpr float STALK_SPEED = 20.48F;

constexpr float JOIN_TIME = 0.6F;
constexpr float EQUIP_TIME = 0.45F;
constexpr uint8_t MAX_CARRIED = 4;

// --- Walking ---

// True on arrival.
bool walk_to(Subject& subject, float x, SubjectState gait, float max_speed) {
    const float way = x - subject.x;
    if (std::abs(way) <= 2) {
        const bool walked = subject.state == SubjectState::Hurry || subject.state == SubjectState::Stroll;
        if (walked) subject.state = SubjectState::Stand;
        return true;
    }
    subject.state = gait;
    subject.vx = num::clamp(6 * way, -max_speed, max_speed);
    return false;
}

bool hurry_to(Subject& subject, float x) { return walk_to(subject, x, SubjectState::Hurry, HURRY_SPEED); }

// To and fro, `reach` pixels around the centre.
void stroll(const Turn& turn, float centre, float reach) {
    Subject& subject = turn.subject;
    subject.wander_time -= turn.dt;
    if (subject.wander_time <= 0) {
        const float time = turn.kingdom.time;
        subject.wander_time = 2 + 4 * unit_hash(subject.id + num::to_u32(10 * time));
        subject.wander_x = centre + (2 * unit_hash(7 * subject.id + num::to_u32(3 * time)) - 1) * reach;
    }
    walk_to(subject, subject.wander_x, SubjectState::Stroll, STROLL_SPEED);
}

// --- The town at night ---

// On that side of the keep, or null.
const Wall* outermost_wall(const Kingdom& kingdom, float side) {
    const Wall* outermost = nullptr;
    for (const Wall& wall : kingdom.walls) {
        if (wall.side != side || wall.level == 0 || wall.hp < 1) continue;
        if (!outermost || std::abs(wall.x - KEEP_X) > std::abs(outermost->x - KEEP_X)) outermost = &wall;
    }
    return outermost;
}

// Behind the walls of that half, or so many pixels beyond the zone that they guard.
bool is_defended(const Kingdom& kingdom, float x, float beyond) {
    const Wall* wall = outermost_wall(kingdom, direction(KEEP_X, x));
    const float zone = wall ? std::abs(wall->x - KEEP_X) - 16 : 40;
    return std::abs(x - KEEP_X) <= zone + beyond;
}

// --- Coins on the ground ---

void join_chirp(Synth& synth) {
    synth.push_tone(ToneWave::Triangle, 523.3F, 659.1F, 0.1F, 0.07F);
    synth.push_tone_at(ToneWave::Triangle, 784, 1046.2F, 0.16F, 0.07F, 0.09F);
    pickup_chime(synth);
}

// A vagrant runs for any coin, and for the first one becomes a subject.
bool chase_coin(const Turn& turn) {
    Subject& subject = turn.subject;
    std::vector<LooseCoin>& coins = turn.kingdom.loose_coins;
    const auto coin = nearest_within(coins, subject.x, 110, [](const LooseCoin& loose) {
        return loose.bounces > 0 && loose.age > 0.6F;
    });
    if (!coin) return false;
    if (std::abs(coins[*coin].x - subject.x) > 4) {
        hurry_to(subject, coins[*coin].x);
        return true;
    }
    coins.erase(coins.begin() + *coin);
    begin(subject, SubjectState::Join);
    join_chirp(turn.synth);
    burst(turn.kingdom, 10, ParticleKind::Sparkle, GOLD, {subject.x, 174}, 30, 14);
    return true;
}

// To hand it to the ruler. What the ruler tossed is left for vagrants.
bool gather_coin(const Turn& turn, float reach) {
    Subject& subject = turn.subject;
    if (subject.carried >= MAX_CARRIED) return false;
    std::vector<LooseCoin>& coins = turn.kingdom.loose_coins;
    const auto coin = std::ranges::find_if(coins, [&subject, reach](const LooseCoin& loose) {
        return loose.bounces > 0 && !loose.tossed && std::abs(loose.x - subject.x) <= reach;
    });
    if (coin == coins.end()) return false;
    if (hurry_to(subject, coin->x)) {
        coins.erase(coin);
        ++subject.carried;
        pickup_chime(turn.synth);
    }
    return true;
}

// --- Vagrants ---

void hop_and_join(Subject& subject) {
    const float hop = std::sin(math::PI * subject.state_time / JOIN_TIME);
    subject.lift = -8 * std::max(hop, 0.0F);
    if (subject.state_time < JOIN_TIME) return;
    subject.lift = 0;
    subject.role = SubjectRole::Villager;
    subject.task = {};
    subject.state = SubjectState::Stand;
    subject.home_x = KEEP_X;
    subject.side = direction(KEEP_X, subject.x);
}

bool take_rest(const Turn& turn) {
    Subject& subject = turn.subject;
    if (subject.state == SubjectState::Rest) {
        if (subject.state_time > 6 + 6 * unit_hash(subject.id)) begin(subject, SubjectState::Stand);
        return true;
    }
    const bool tired = subject.state == SubjectState::Stand && subject.state_time > 4 &&
                       unit_hash(subject.id + num::to_u32(turn.kingdom.time)) < 0.01F;
    if (tired) begin(subject, SubjectState::Rest);
    return tired;
}

void live_as_vagrant(const Turn& turn) {
    Subject& subject = turn.subject;
    if (subject.state == SubjectState::Join) return hop_and_join(subject);
    if (chase_coin(turn) || take_rest(turn)) return;
    stroll(turn, subject.home_x, 46);
}

// --- Villagers ---

bool fetch_dropped_tool(const Turn& turn) {
    Kingdom& kingdom = turn.kingdom;
    std::vector<ToolDrop>& drops = kingdom.tool_drops;
    const auto nearest =
        nearest_within(drops, turn.subject.x, 300, [](const ToolDrop& drop) { return drop.y >= ToolDrop::FLOOR; });
    if (!nearest) return false;
    const ToolDrop drop = drops[*nearest];
    if (is_night(kingdom.clock) && !is_defended(kingdom, drop.x, 0)) return false;
    if (hurry_to(turn.subject, drop.x)) {
        drops.erase(drops.begin() + *nearest);
        equip_tool(kingdom, turn.subject, drop.tool, turn.synth);
    }
    return true;
}

bool fetch_sold_tool(const Turn& turn) {
    Kingdom& kingdom = turn.kingdom;
    const auto nearest = nearest_within(kingdom.stalls, turn.subject.x, ANY_DISTANCE,
                                        [](const Stall& stall) { return stall.present && stall.stock > 0; });
    if (!nearest) return false;
    Stall& stall = kingdom.stalls[*nearest];
    if (hurry_to(turn.subject, stall.x)) {
        --stall.stock;
        stall.pop = 0.25F;
        equip_tool(kingdom, turn.subject, stall.tool, turn.synth);
    }
    return true;
}

void live_as_villager(const Turn& turn) {
    if (fetch_dropped_tool(turn) || fetch_sold_tool(turn)) return;
    if (is_night(turn.kingdom.clock)) stroll(turn, KEEP_X, 30);
    else stroll(turn, KEEP_X + 40 * turn.subject.side, 60);
}

// --- Archers ---

void aim(Subject& archer, const SubjectTask& task, float target_x, float cooldown) {
    archer.task = task;
    archer.facing = direction(archer.x, target_x);
    begin(archer, SubjectState::Shoot);
    archer.cooldown = cooldown;
}

// Where the target has got to since the archer drew the bow.
float aimed_x(const Kingdom& kingdom, const Subject& archer) {
    const SubjectTask& task = archer.task;
    if (task.kind == SubjectTask::Hunt) {
        const bool known = task.index < kingdom.animals.size();
        return known ? kingdom.animals[task.index].x : archer.x + 80 * archer.facing;
    }
    const auto murk = nearest_within(kingdom.murk, task.x, ANY_DISTANCE, &Murk::present);
    return murk ? kingdom.murk[*murk].x : task.x;
}

void draw_bow(const Turn& turn) {
    Subject& archer = turn.subject;
    if (turn.has_passed(0.38F)) loose_arrow(turn.kingdom, archer, aimed_x(turn.kingdom, archer), turn.synth);
    if (archer.state_time < 0.62F) return;
    archer.state = SubjectState::Stand;
    archer.task = {};
}

bool shoot_at_murk(const Turn& turn) {
    Subject& archer = turn.subject;
    if (archer.cooldown > 0) return false;
    const std::vector<Murk>& murk = turn.kingdom.murk;
    const auto target = nearest_within(murk, archer.x, 170, [&archer](const Murk& other) {
        const bool close = std::abs(other.x - archer.x) <= 50;
        return other.present && (close || direction(archer.x, other.x) == archer.side);
    });
    if (!target) return false;
    const float x = murk[*target].x;
    const float cooldown = 1.1F + 0.4F * unit_hash(archer.id + num::to_u32(turn.kingdom.time));
    aim(archer, {.kind = SubjectTask::ShootMurk, .site = {}, .x = x}, x, cooldown);
    return true;
}

// Behind the outermost wall of its side.
void keep_watch(const Turn& turn) {
    Subject& archer = turn.subject;
    const Wall* wall = outermost_wall(turn.kingdom, archer.side);
    const auto place = static_cast<float>(archer.id % 4);
    const float post = wall ? wall->x - archer.side * (12 + 7 * place) : KEEP_X + archer.side * (40 + 8 * place);
    if (hurry_to(archer, post)) archer.facing = archer.side;
}

bool hunt(const Turn& turn) {
    Subject& archer = turn.subject;
    const std::vector<Animal>& animals = turn.kingdom.animals;
    const auto prey = nearest_within(animals, archer.x, 200, [&archer](const Animal& animal) {
        return animal.present && direction(KEEP_X, animal.x) == archer.side;
    });
    if (!prey) return false;
    const float x = animals[*prey].x;
    const float ahead = direction(archer.x, x);
    if (std::abs(x - archer.x) > 110) {
        walk_to(archer, x - 90 * ahead, SubjectState::Stroll, STALK_SPEED);
    } else if (archer.cooldown <= 0) {
        aim(archer, {.kind = SubjectTask::Hunt, .site = {}, .index = *prey}, x, 1.6F);
    } else {
        archer.state = SubjectState::Stand;
        archer.facing = ahead;
    }
    return true;
}

void live_as_archer(const Turn& turn) {
    if (turn.subject.state == SubjectState::Shoot) return draw_bow(turn);
    if (shoot_at_murk(turn)) return;
    if (is_night(turn.kingdom.clock)) return keep_watch(turn);
    if (gather_coin(turn, 120) || hunt(turn)) return;
    stroll(turn, KEEP_X + 130 * turn.subject.side, 70);
}

// --- Builders ---

void strike_blow(const Turn& turn) {
    const Subject& builder = turn.subject;
    const SubjectTask& task = builder.task;
    const float hit_x = builder.x + 7 * builder.facing;
    if (task.kind == SubjectTask::Build) hammer_job(turn.kingdom, task.site, builder, hit_x, turn.synth);
    if (task.kind == SubjectTask::Fell) chop_tree(turn.kingdom, task.index, hit_x, turn.synth);
    if (task.kind == SubjectTask::Repair) repair_hit(turn.kingdom, task.index, hit_x, turn.synth);
}

// Damaged, and safe enough to work at.
bool can_repair(const Kingdom& kingdom, const Wall& wall) {
    if (wall.level == 0 || wall.hp >= WALL_MAX_HP[wall.level]) return false;
    return !nearest_within(kingdom.murk, wall.x, 60, &Murk::present);
}

bool is_worth_going_on(Kingdom& kingdom, const SubjectTask& task) {
    if (task.kind == SubjectTask::Build) return construction_at(kingdom, task.site);
    if (task.kind == SubjectTask::Repair) return can_repair(kingdom, kingdom.walls[task.index]);
    if (task.kind != SubjectTask::Fell) return false;
    const Tree& tree = kingdom.trees[task.index];
    return tree.present && !tree.fall && !is_night(kingdom.clock);
}

std::optional<SubjectTask> find_job(const Turn& turn) {
    const Kingdom& kingdom = turn.kingdom;
    const auto job = nearest_within(turn.jobs, turn.subject.x, ANY_DISTANCE, [&kingdom](const Job& open) {
        if (is_night(kingdom.clock) && !is_defended(kingdom, open.x, 4)) return false;
        const auto builders = std::ranges::count_if(kingdom.subjects, [&open](const Subject& subject) {
            return subject.present && subject.task.kind == SubjectTask::Build && subject.task.site == open.site;
        });
        return builders < open.max_builders;
    });
    if (!job) return {};
    return SubjectTask{.kind = SubjectTask::Build, .site = turn.jobs[*job].site};
}

bool has_repairer(const Kingdom& kingdom, const Wall& wall) {
    return std::ranges::any_of(kingdom.subjects, [&](const Subject& subject) {
        return subject.present && subject.task.kind == SubjectTask::Repair &&
               &kingdom.walls[subject.task.index] == &wall;
    });
}

std::optional<SubjectTask> find_repair(const Turn& turn) {
    const Kingdom& kingdom = turn.kingdom;
    const auto wall = nearest_within(kingdom.walls, turn.subject.x, ANY_DISTANCE, [&kingdom](const Wall& damaged) {
        return !damaged.build && can_repair(kingdom, damaged) && !has_repairer(kingdom, damaged);
    });
    if (!wall) return {};
    return SubjectTask{.kind = SubjectTask::Repair, .site = {}, .index = *wall};
}

std::optional<SubjectTask> find_tree(const Turn& turn) {
    std::vector<Tree>& trees = turn.kingdom.trees;
    const auto tree = nearest_within(trees, turn.subject.x, ANY_DISTANCE, [](const Tree& marked) {
        return marked.marked && marked.present && !marked.fall && marked.choppers == 0;
    });
    if (!tree) return {};
    trees[*tree].choppers = 1;
    return SubjectTask{.kind = SubjectTask::Fell, .site = {}, .index = *tree};
}

SubjectTask choose_task(const Turn& turn) {
    std::optional<SubjectTask> task = find_job(turn);
    if (is_night(turn.kingdom.clock)) return task.value_or(SubjectTask{});
    if (!task) task = find_repair(turn);
    if (!task) task = find_tree(turn);
    return task.value_or(SubjectTask{});
}

// What the builder works at, and where the builder stands.
struct Workplace {
    float x = 0;
    float spot = 0;
};

Workplace workplace_of(const Kingdom& kingdom, const Subject& builder) {
    const SubjectTask& task = builder.task;
    if (task.kind == SubjectTask::Repair) {
        const Wall& wall = kingdom.walls[task.index];
        return {wall.x, wall.x - 13 * wall.side}; // inside
    }
    if (task.kind == SubjectTask::Fell) {
        const float x = kingdom.trees[task.index].x;
        return {x, x + 9 * direction(x, builder.x)};
    }
    const float x = site_x(kingdom, task.site);
    const float place = static_cast<float>(builder.id % 3) - 1;
    return {x, x + 9 * place + 6 * direction(x, builder.x)};
}

void start_swing(Subject& subject) {
    if (subject.state != SubjectState::Work) begin(subject, SubjectState::Work);
}

void live_as_builder(const Turn& turn) {
    Kingdom& kingdom = turn.kingdom;
    Subject& builder = turn.subject;
    if (builder.state == SubjectState::Work && turn.has_passed(0.434F)) strike_blow(turn);
    if (!is_worth_going_on(kingdom, builder.task)) {
        if (builder.state == SubjectState::Work) builder.state = SubjectState::Stand;
        builder.task = {};
        builder.task = choose_task(turn);
    }
    if (builder.task.kind == SubjectTask::Idle) {
        return stroll(turn, is_night(kingdom.clock) ? KEEP_X : KEEP_X + 30 * builder.side, 40);
    }
    const Workplace place = workplace_of(kingdom, builder);
    if (!hurry_to(builder, place.spot)) return;
    builder.facing = direction(builder.x, place.x);
    start_swing(builder);
}

// --- Farmers ---

void harvest(Kingdom& kingdom, Synth& synth) {
    const float x = kingdom.farm.x;
    drop_coin(kingdom, {x + 18, 188}, {-14, -80});
    drop_coin(kingdom, {x + 24, 188}, {0, -80});
    drop_coin(kingdom, {x + 30, 188}, {14, -80});
    synth.push_tone(ToneWave::Sine, 2469.7F, 2469.7F, 0.07F, 0.045F);
    synth.push_tone_at(ToneWave::Sine, 3704.6F, 3704.6F, 0.06F, 0.02F, 0.012F);
    synth.push_tone_at(ToneWave::Sine, 4939.5F, 4939.5F, 0.22F, 0.04F, 0.03F);
    synth.push_tone_at(ToneWave::Sine, 6223.7F, 6223.7F, 0.28F, 0.03F, 0.07F);
}

void swing_scythe(const Turn& turn) {
    Kingdom& kingdom = turn.kingdom;
    const Subject& farmer = turn.subject;
    burst(kingdom, 2, ParticleKind::Leaf, STRAW, {farmer.x + 8 * farmer.facing, 193}, 16, 8);
    kingdom.farm.growth += 0.022F;
    if (kingdom.farm.growth < 1) return;
    kingdom.farm.growth = 0;
    harvest(kingdom, turn.synth);
}

// A full harvest is worth the way to a ruler in town, but not to a full purse: the farmer would turn to and fro there.
bool bring_harvest(const Turn& turn) {
    const Monarch& ruler = turn.kingdom.monarch;
    const bool worth_it = turn.subject.carried == 3 && ruler.coins < MAX_COINS &&
                          std::abs(ruler.x - turn.subject.x) > 50 && std::abs(ruler.x - KEEP_X) < 400;
    if (worth_it) hurry_to(turn.subject, ruler.x);
    return worth_it;
}

void live_as_farmer(const Turn& turn) {
    const Kingdom& kingdom = turn.kingdom;
    Subject& farmer = turn.subject;
    if (is_night(kingdom.clock) || !kingdom.farm.built) return stroll(turn, 1620, 30);
    if (farmer.state == SubjectState::Work && turn.has_passed(0.42F)) swing_scythe(turn);
    if (gather_coin(turn, 60) || bring_harvest(turn)) return;
    if (!hurry_to(farmer, kingdom.farm.x + 22 + 12 * static_cast<float>(farmer.id % 3))) return;
    farmer.facing = farmer.id % 2 == 1 ? -1.0F : 1.0F;
    start_swing(farmer);
}

constexpr auto ROLES = table_by_kind<SubjectRole::Farmer, void (*)(const Turn& turn)>({
    {SubjectRole::Vagrant, live_as_vagrant},
    {SubjectRole::Villager, live_as_villager},
    {SubjectRole::Archer, live_as_archer},
    {SubjectRole::Builder, live_as_builder},
    {SubjectRole::Farmer, live_as_farmer},
});

} // namespace

void play_role(const Turn& turn) {
    Subject& subject = turn.subject;
    subject.vx = 0;
    if (subject.state == SubjectState::Equip) {
        if (subject.state_time < EQUIP_TIME) return;
        subject.state = SubjectState::Stand;
    }
    ROLES[static_cast<size_t>(subject.role)](turn);
}

} // namespace grellmoor::sim
