// The ways over the island: what a foe can walk from cell to cell, and how far each cell is from the player.
#include "engine/cart/sky_orchard/sky_orchard.h"

#include "engine/base/core_worker.h"
#include "engine/cart/cart_game.h"
#include "engine/cart/sky_orchard/steering.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace sky_orchard {

namespace {

constexpr size_t CELLS = size_t{NAV_SIDE} * NAV_SIDE;
constexpr float BODY_RADIUS = 0.48F;
constexpr uint16_t UNREACHED = 65535;
constexpr int8_t SOLID = -1;

struct Direction {
    int dx;
    int dz;
    int cost;
};
constexpr std::array<Direction, 8> DIRECTIONS = {{
    {1, 0, 10}, {-1, 0, 10}, {0, 1, 10}, {0, -1, 10},
    {1, 1, 14}, {-1, 1, 14}, {1, -1, 14}, {-1, -1, 14},
}};
constexpr size_t STRAIGHT = 4; // the first ones

constexpr uint8_t bit_of(size_t direction) { return static_cast<uint8_t>(1U << direction); }
constexpr uint8_t bit_along_x(int dx) { return bit_of(dx > 0 ? 0 : 1); }
constexpr uint8_t bit_along_z(int dz) { return bit_of(dz > 0 ? 2 : 3); }

constexpr std::array<Vec2, 8> PROBES = {{
    {0.95F, 0}, {-0.95F, 0}, {0, 0.95F}, {0, -0.95F},
    {0.75F, 0.75F}, {-0.75F, 0.75F}, {0.75F, -0.75F}, {-0.75F, -0.75F},
}};

template <class Visit>
void for_each_cell(Visit visit, int first_row = 0, int last_row = NAV_SIDE) {
    for (int z = first_row; z < last_row; ++z) {
        for (int x = 0; x < NAV_SIDE; ++x) visit(NavCell{x, z});
    }
}

template <class Visit>
void share_cells(Visit visit) {
    constexpr int MIDDLE = NAV_SIDE / 2;
    pixel_core::share_work([&] { for_each_cell(visit, 0, MIDDLE); }, [&] { for_each_cell(visit, MIDDLE, NAV_SIDE); });
}

bool is_solid(NavCell cell) { return is_blocked(cell.centre().x, cell.centre().y, BODY_RADIUS); }
bool can_step(Vec2 from, Vec2 to) { return cart::nav_step_ok(from, to, BODY_RADIUS); }

// Foes keep away from walls and edges where they can.
int8_t terrain_cost(NavCell cell) {
    if (is_solid(cell)) return SOLID;
    const Vec2 centre = cell.centre();
    const auto hemmed_in = std::ranges::count_if(PROBES, [&](Vec2 probe) { return !can_step(centre, centre + probe); });
    return hemmed_in == 0 ? 0 : hemmed_in <= 2 ? 8 : 18;
}

// Calls visit(direction, neighbour) for those on the grid.
template <class Visit>
void for_each_neighbour(NavCell cell, size_t first, size_t last, Visit visit) {
    for (size_t k = first; k < last; ++k) {
        const NavCell neighbour{cell.x + DIRECTIONS[k].dx, cell.z + DIRECTIONS[k].dz};
        if (neighbour.on_grid()) visit(k, neighbour);
    }
}

void find_straight_steps(OrchardNav& nav, NavCell cell) {
    for_each_neighbour(cell, 0, STRAIGHT, [&](size_t k, NavCell neighbour) {
        if (nav.cost[neighbour.index()] == SOLID) return;
        if (can_step(cell.centre(), neighbour.centre())) nav.step_mask[cell.index()] |= bit_of(k);
    });
}

// A diagonal step needs both ways around its corner, or bodies would catch on it.
void find_diagonal_steps(OrchardNav& nav, NavCell cell) {
    for_each_neighbour(cell, STRAIGHT, DIRECTIONS.size(), [&](size_t k, NavCell neighbour) {
        const uint8_t along_x = bit_along_x(DIRECTIONS[k].dx);
        const uint8_t along_z = bit_along_z(DIRECTIONS[k].dz);
        const auto leads = [&](NavCell from, uint8_t step) { return (nav.step_mask[from.index()] & step) != 0; };
        if (leads(cell, along_x) && leads({neighbour.x, cell.z}, along_z) && leads(cell, along_z) &&
            leads({cell.x, neighbour.z}, along_x) && can_step(cell.centre(), neighbour.centre())) {
            nav.step_mask[cell.index()] |= bit_of(k);
        }
    });
}

void build_static_grids(OrchardNav& nav) {
    nav.cost.resize(CELLS);
    nav.step_mask.assign(CELLS, 0);
    share_cells([&](NavCell cell) { nav.cost[cell.index()] = terrain_cost(cell); });
    share_cells([&](NavCell cell) { find_straight_steps(nav, cell); });
    for_each_cell([&](NavCell cell) { find_diagonal_steps(nav, cell); });
}

// The player's cell or, where its centre is no place to stand, a free one close by on the same level.
NavCell goal_cell(float player_x, float player_y) {
    const NavCell here = nav_cell_at(player_x, player_y);
    if (!is_solid(here)) return here;
    const float height = ground_height(player_x, player_y);
    // The player, who is slimmer than the grid's bodies, may stand deep in a nook.
    const int farthest = is_blocked(player_x, player_y, 0.45F) ? 2 : 3;
    for (int reach = 1; reach <= farthest; ++reach) {
        for (int dz = -reach; dz <= reach; ++dz) {
            for (int dx = -reach; dx <= reach; ++dx) {
                const NavCell cell{std::clamp(here.x + dx, 0, NAV_SIDE - 1), std::clamp(here.z + dz, 0, NAV_SIDE - 1)};
                const Vec2 centre = cell.centre();
                if (!is_solid(cell) && std::fabs(ground_height(centre.x, centre.y) - height) <= 0.85F) return cell;
            }
        }
    }
    return here;
}

// Cells whose neighbours may have become nearer. Each waits at most once, so that the ring never overflows.
class CellQueue {
public:
    bool empty() const { return first_ == end_; }
    void push(NavCell cell) {
        if (waiting_[cell.index()]) return;
        waiting_[cell.index()] = true;
        cells_[end_++ % cells_.size()] = cell;
    }
    NavCell pop() {
        const NavCell cell = cells_[first_++ % cells_.size()];
        waiting_[cell.index()] = false;
        return cell;
    }

private:
    std::array<NavCell, 2048> cells_;
    std::array<bool, CELLS> waiting_{};
    uint32_t first_ = 0;
    uint32_t end_ = 0;
};

void measure_distances(OrchardNav& nav, NavCell goal) {
    nav.distance.assign(CELLS, UNREACHED);
    nav.distance[goal.index()] = 0;
    CellQueue queue;
    queue.push(goal);
    while (!queue.empty()) {
        const NavCell cell = queue.pop();
        for_each_neighbour(cell, 0, DIRECTIONS.size(), [&](size_t k, NavCell neighbour) {
            const int8_t cost = nav.cost[neighbour.index()];
            if (cost == SOLID || (nav.step_mask[cell.index()] & bit_of(k)) == 0) return;
            const int distance = nav.distance[cell.index()] + DIRECTIONS[k].cost + cost;
            if (distance >= nav.distance[neighbour.index()]) return;
            nav.distance[neighbour.index()] = static_cast<uint16_t>(distance);
            queue.push(neighbour);
        });
    }
}

} // namespace

void build_nav_grids(OrchardNav& nav, float player_x, float player_y) {
    if (nav.cost.size() != CELLS) build_static_grids(nav);
    const NavCell goal = goal_cell(player_x, player_y);
    if (nav.distance.size() == CELLS && goal.x == nav.goal_x && goal.z == nav.goal_z) return;
    nav.goal_x = goal.x;
    nav.goal_z = goal.z;
    measure_distances(nav, goal);
}

void find_ways(CartGame& game) {
    if (!game.nav_grids) game.nav_grids = std::make_unique<OrchardNav>();
    build_nav_grids(*game.nav_grids, game.player.at.x, game.player.at.y);
}

} // namespace sky_orchard
