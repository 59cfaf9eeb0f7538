/*
 * Sets the kingdom back to its first morning and supplies the pieces for that, some of which serve
 * later in the reign too. start_new_reign overwrites the old state group by group, and the order
 * counts: the random state and the trees must be in place before spawn_animal, which uses both.
 * camp_x is read here but not set, so it must hold its values beforehand. Trees and first subjects
 * come from fixed numbers and are the same in every reign.
 */
#include "engine/base/number.h"
#include "engine/base/text.h"
#include "games/grellmoor/sim/sim.h"
#include "games/grellmoor/sim/structures.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <string_view>
#include <vector>

namespace grellmoor {

namespace {

void seat_monarch(Monarch& monarch) {
    monarch.coins = 6;
    // Every point of tail and cloak moves along with the ruler; otherwise they would trail from
    // where the last reign ended.
    monarch.tail.fill({1620, 174});
    monarch.cloak.fill({1620, 166});
    monarch.x = 1620;
    monarch.vx = 0;
    monarch.facing = 1;
    monarch.stamina = 1;
    monarch.tired_time = 0;
    monarch.fed_time = 0;
    monarch.gait = MountGait::Stand;
    monarch.crown = true;
    monarch.hurt_cooldown = 0;
}

void clear_ring(CoinRing& ring) {
    ring.target.reset();
    // Coins in the ring or in flight are dropped without a refund, since seat_monarch sets the
    // purse anyway.
    ring.ring_coins.clear();
    ring.flying.clear();
    ring.phase = PayPhase::Idle;
}

void lay_out_sites(Kingdom& kingdom) {
    kingdom.keep_level = 0;
    kingdom.keep_build.reset();
    kingdom.walls.clear();
    // In pairs from the inside out, west before east, each pair centred on 1600. A wall's index is
    // its identity in PaySite, so the order matters to whoever refers to one.
    for (const float x : {1440.0F, 1760.0F, 1220.0F, 1980.0F, 1000.0F, 2200.0F, 750.0F, 2450.0F}) {
        kingdom.walls.push_back({.x = x, .side = x < KEEP_X ? -1.0F : 1.0F, .build = {}});
    }
    kingdom.towers = {{.x = 1395, .build = {}}, {.x = 1805, .build = {}}};
    kingdom.stalls = {
        {.x = 1538, .tool = ToolKind::Bow, .present = true},
        {.x = 1662, .tool = ToolKind::Hammer, .present = true},
        {.x = 1492, .tool = ToolKind::Scythe, .present = false},
    };
    kingdom.farm = {};
    kingdom.landmark_time = 0;
}

// From `nearest` pixels beside the keep to the edge of the world, with a clearing around the camp.
void plant_forest(std::vector<Tree>& trees, uint32_t& chance, int32_t nearest, int32_t side) {
    // The gap is 22 to 40 units. The step reads chance after the body has hashed it, and the
    // reference carries it on, so the second side continues the sequence of the first.
    for (int32_t away = nearest; away < 1390; away += static_cast<int32_t>(chance % 19) + 22) {
        chance = hash32(chance + 13);
        // Comes after the hash, so that chance also moves on within the clearing, which spans 949
        // to 1051 from the keep.
        if (std::abs(away - 1000) < 52) continue;
        const uint32_t art = chance % TREE_ART_COUNT;
        const float x = KEEP_X + static_cast<float>(side * away);
        trees.push_back({.x = x, .art = art, .chops = full_chops(art), .fall = {}});
    }
}

void plant_trees(std::vector<Tree>& trees) {
    trees.clear();
    uint32_t chance = 77;
    plant_forest(trees, chance, 232, -1);
    plant_forest(trees, chance, 290, 1);
    // The west side was planted outwards, with falling x, so the list must be sorted to run from
    // left to right. Tasks refer to trees by index, so this has to happen before any is given out.
    std::ranges::stable_sort(trees, {}, &Tree::x);
}

void settle_subjects(Kingdom& kingdom) {
    kingdom.subjects.clear();
    for (uint32_t camp = 0; camp < 2; ++camp) {
        const float x = kingdom.camp_x[camp];
        const float side = camp == 0 ? -1.0F : 1.0F;
        for (uint32_t i = 0; i < 2; ++i) {
            const float beside = i == 0 ? -12.0F : 12.0F;
            // The hashed numbers are 0, 1, 31 and 32, so no two of the four share an input.
            kingdom.subjects.push_back(
                make_subject(SubjectRole::Vagrant, hash32(31 * camp + i), x + beside, x, side));
        }
    }
    kingdom.subjects.push_back(make_subject(SubjectRole::Villager, hash32(900), 1578, KEEP_X, -1));
    kingdom.subjects.push_back(make_subject(SubjectRole::Villager, hash32(901), 1622, KEEP_X, 1));
}

// The x of the standing tree nearest to the keep on that side, or the end of the world.
float forest_edge(const std::vector<Tree>& trees, bool west) {
    float edge = west ? 0 : WORLD_WIDTH;
    for (const Tree& tree : trees) {
        // A tree that is already falling no longer counts as forest.
        if (!tree.present || tree.fall) continue;
        if (west && tree.x < KEEP_X) edge = std::max(edge, tree.x);
        if (!west && tree.x > KEEP_X) edge = std::min(edge, tree.x);
    }
    return edge;
}

} // namespace

void start_new_reign(Kingdom& kingdom) {
    kingdom.game_over = false;
    kingdom.time = 0;
    kingdom.game_over_time = 0;
    // Ahead of the animals at the end, so that they too come out the same in each reign.
    kingdom.rng_state = FIRST_RNG_STATE;
    kingdom.clock = 6.5F;
    kingdom.day = 1;
    kingdom.banner_text = "DAY " + roman_numeral(1);
    kingdom.banner_time = 4;

    seat_monarch(kingdom.monarch);
    clear_ring(kingdom.ring);
    kingdom.loose_coins.clear();
    lay_out_sites(kingdom);
    plant_trees(kingdom.trees);
    settle_subjects(kingdom);

    kingdom.murk.clear();
    kingdom.animals.clear();
    kingdom.arrows.clear();
    kingdom.tool_drops.clear();
    kingdom.particles.clear();
    kingdom.rift_pending = {};
    kingdom.flag_a = false;
    kingdom.flag_b = true;
    kingdom.red_moon = false;
    kingdom.built = 0;
    kingdom.kills = 0;
    // Needs the ruler's new place, so it follows seat_monarch.
    kingdom.camera_x = num::clamp(kingdom.monarch.x - 180, 0.0F, MAX_CAMERA_X);

    for (int i = 0; i < 4; ++i) spawn_animal(kingdom, false);
    spawn_animal(kingdom, true);
}

std::string roman_numeral(uint32_t number) {
    if (number > 3999) return text::format("{}", number);
    struct Symbol {
        uint32_t value;
        std::string_view text;
    };
    static constexpr std::array<Symbol, 13> SYMBOLS = {{
        {1000, "M"}, {900, "CM"}, {500, "D"}, {400, "CD"}, {100, "C"}, {90, "XC"}, {50, "L"},
        {40, "XL"}, {10, "X"}, {9, "IX"}, {5, "V"}, {4, "IV"}, {1, "I"},
    }};
    std::string numeral;
    for (const Symbol& symbol : SYMBOLS) {
        // Takes the largest symbol as long as it fits. The pairs such as CM stand in the table
        // between the single letters, so 1994 becomes M, CM, XC, IV. Zero gives an empty text.
        for (; number >= symbol.value; number -= symbol.value) numeral += symbol.text;
    }
    return numeral;
}

void spawn_animal(Kingdom& kingdom, bool deer) {
    // All four values are taken before deer is looked at, so both kinds use up the same number of
    // them.
    const bool west = sim::random_unit(kingdom) < 0.5F;
    const float place = sim::random_unit(kingdom);
    const bool left = sim::random_unit(kingdom) < 0.5F;
    const float age = 3 * sim::random_unit(kingdom);

    const float side = west ? -1.0F : 1.0F;
    const float edge = forest_edge(kingdom.trees, west);
    const float start = KEEP_X + 120 * side;
    // Deer stand 10 to 50 units from the edge tree on the keep's side. The others get 20 to 90
    // percent of the way from start to the edge: with the edge 220 from the keep, 140 to 210 from
    // it.
    const float x = deer ? edge - side * (10 + 40 * place) : start + (0.2F + 0.7F * place) * (edge - start);
    kingdom.animals.push_back({.x = x, .deer = deer, .age = age, .facing = left ? -1.0F : 1.0F});
}

Subject make_subject(SubjectRole role, uint32_t id, float x, float home_x, float side) {
    // Looks and timers all derive from the id, so the same id gives the same subject. The spread
    // start values keep newcomers from moving in unison.
    const uint32_t look = hash32(id);
    return {
        .role = role,
        .x = x,
        .facing = look % 2 == 1 ? -1.0F : 1.0F,
        .task = {},
        .state_time = 3 * unit(look),
        .gait_phase = unit_hash(id + 1),
        .cooldown = 2 * unit_hash(id + 2),
        .id = id,
        .side = side,
        .home_x = home_x,
        .wander_time = 3 * unit_hash(id + 3),
        .wander_x = x,
    };
}

} // namespace grellmoor
