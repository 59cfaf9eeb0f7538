#include "engine/arch/nav.h"

#include "engine/base/number.h"
#include "engine/record/deck.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <deque>
#include <initializer_list>
#include <limits>

namespace nav {

namespace {

constexpr float PLAYER = 0.36F; // half the player's width
constexpr float RAIL = 0.3F;    // half the ground that a rail takes
constexpr size_t NOOK = 8;      // cells: nobody gets about there
constexpr float STEP = 0.51F;   // more than half a cell, or a way would lead up a step between two of them

bool is_any(PropKind kind, std::initializer_list<PropKind> kinds) {
    return std::ranges::find(kinds, kind) != kinds.end();
}

// --- The grid ---

WalkGrid size_grid(const CartArena& arena) {
    const float width = arena.half_w * 2;
    const float depth = arena.half_h * 2;
    const auto count = [](float cells) { return num::to_u32(num::clamp(std::ceil(cells), 8.0F, 128.0F)); };
    WalkGrid grid;
    grid.cell = std::fmax(width, depth) > 56 ? 1.0F : 0.75F;
    grid.cols = count(width / grid.cell);
    grid.rows = count(depth / grid.cell);
    grid.origin_x = grid.cell / 2 - arena.half_w;
    grid.origin_y = grid.cell / 2 - arena.half_h;
    return grid;
}

struct CellPlace {
    int32_t col = 0;
    int32_t row = 0;
};

CellPlace cell_at(const WalkGrid& grid, Vec2 point) {
    const auto nearest = [&](float distance, uint32_t count) {
        return num::clamp(num::round_to_i32(distance / grid.cell), 0, static_cast<int32_t>(count) - 1);
    };
    return {nearest(point.x - grid.origin_x, grid.cols), nearest(point.y - grid.origin_y, grid.rows)};
}

size_t cell_index(const WalkGrid& grid, CellPlace place) {
    return static_cast<size_t>(place.row) * grid.cols + static_cast<size_t>(place.col);
}

// Sets the cells whose middle `covers` holds. Only those around the box from `low` to `high` are asked.
template <class Covers>
void mark(const WalkGrid& grid, std::vector<uint8_t>& cells, Vec2 low, Vec2 high, Covers covers) {
    const auto first = [&](float distance) { return std::max(0, num::to_i32(distance / grid.cell)); };
    const auto last = [&](float distance, uint32_t count) {
        return std::min(num::to_i32(std::ceil(distance / grid.cell)), static_cast<int32_t>(count) - 1);
    };
    const int32_t last_row = last(high.y - grid.origin_y, grid.rows);
    const int32_t last_col = last(high.x - grid.origin_x, grid.cols);
    for (int32_t row = first(low.y - grid.origin_y); row <= last_row; ++row) {
        for (int32_t col = first(low.x - grid.origin_x); col <= last_col; ++col) {
            const Vec2 center = grid.center(static_cast<uint32_t>(col), static_cast<uint32_t>(row));
            if (covers(center)) cells[cell_index(grid, {col, row})] = 1;
        }
    }
}

// --- What can be walked on ---

bool is_ground(const CartRecord& cart, Vec2 at) {
    const float w = cart.arena.half_w - 0.45F;
    const float h = cart.arena.half_h - 0.45F;
    const bool inside = cart.arena.round ? (at.x / w) * (at.x / w) + (at.y / h) * (at.y / h) <= 1
                                         : std::fabs(at.x) <= w && std::fabs(at.y) <= h;
    return inside && !cart::terrain_is_steep(cart.terrain, at.x, at.y, STEP);
}

// Where people can walk at all, for planning. Collision has footprints of its own, closer to what is seen: with those a
// town would have other ways and other places.
Vec2 half_extents(const CartProp& prop) {
    using enum PropKind;
    const auto square = [](float half) { return Vec2{half, half}; };
    if (is_kit_kind(prop.kind)) return {std::fmin(prop.w, 1.0F) * 0.45F, std::fmin(prop.d, 1.0F) * 0.45F};
    if (is_tree(prop.kind)) return square(std::fmin(std::fmax(prop.h, 0.5F), 1.4F) * 0.45F);
    if (prop.kind == bush || prop.kind == rock) return square(prop.w / 2);
    if (prop.kind == chhatri) return {prop.w * 0.42F, prop.d * 0.42F};
    if (prop.kind == stairs || prop.kind == arch) return square(0.1F);
    if (is_slender(prop.kind)) return square(0.1F);
    return {prop.w / 2, prop.d / 2};
}

// Things overhead are out of the way, unless they are as tall as a house.
bool stands_in_the_way(const CartProp& prop) {
    using enum PropKind;
    if (!prop.solid) return false;
    if (prop.supports || prop.z <= 1) return true;
    return prop.z <= 2.4F && is_any(prop.kind, {wall, house, tower, windmill, mountain, mine, tent});
}

struct Surroundings {
    const CartRecord& cart;
    std::array<std::span<const CartProp>, 2> props;

    template <class Visit>
    void for_each_prop(Visit visit) const {
        for (const std::span<const CartProp> list : props) std::ranges::for_each(list, visit);
    }
};

std::vector<uint8_t> find_decks(const WalkGrid& grid, const Surroundings& surroundings) {
    std::vector<uint8_t> decks(size_t{grid.cols} * grid.rows);
    surroundings.for_each_prop([&](const CartProp& prop) {
        if (prop.kind != PropKind::bridge) return;
        const Deck deck = deck_of(prop);
        const float reach = std::fmax(deck.half_length, deck.half_width);
        const Vec2 at{prop.x, prop.y};
        mark(grid, decks, at - Vec2{reach, reach}, at + Vec2{reach, reach},
             [&](Vec2 cell) { return deck.holds(cell); });
    });
    return decks;
}

// How far from its line water keeps the player off.
float water_reach(const WaterRibbon& ribbon) { return (ribbon.half_width - 0.15F) + 0.18F; }

// Water and ponds, which bridges cross.
std::vector<uint8_t> find_water(const WalkGrid& grid, const Surroundings& surroundings) {
    std::vector<uint8_t> water(size_t{grid.cols} * grid.rows);
    for (const WaterRibbon& ribbon : surroundings.cart.waters) {
        const float reach = water_reach(ribbon);
        for (size_t i = 0; i < ribbon.points.size(); ++i) {
            const Vec2 a = ribbon.points[i > 0 ? i - 1 : 0];
            const Vec2 b = ribbon.points[i];
            const Vec2 low{std::fmin(a.x, b.x) - reach, std::fmin(a.y, b.y) - reach};
            const Vec2 high{std::fmax(a.x, b.x) + reach, std::fmax(a.y, b.y) + reach};
            mark(grid, water, low, high, [&](Vec2 cell) { return spatial::distance_to_segment(cell, a, b) < reach; });
        }
    }
    return water;
}

// The ground where a thing keeps the player from standing.
struct Footprint {
    Vec2 at;
    Vec2 half;

    explicit Footprint(const CartProp& prop)
        : at{prop.x, prop.y}, half(half_extents(prop) + Vec2{PLAYER, PLAYER}) {}
    bool holds(Vec2 point) const {
        return std::fabs(point.x - at.x) < half.x && std::fabs(point.y - at.y) < half.y;
    }
};

void mark_prop(const WalkGrid& grid, const CartProp& prop, std::vector<uint8_t>& cells) {
    if (!stands_in_the_way(prop)) return;
    const Footprint print(prop);
    mark(grid, cells, print.at - print.half, print.at + print.half, [&](Vec2 cell) { return print.holds(cell); });
}

void mark_rails(const WalkGrid& grid, const CartProp& bridge, std::vector<uint8_t>& cells) {
    const Deck deck = deck_of(bridge);
    const float inner = deck.half_width - RAIL;
    const float outer = inner + 1.01F * grid.cell; // or a way would lead over the rail between two cells
    const float reach = std::fmax(deck.half_length, outer);
    const Vec2 at{bridge.x, bridge.y};
    mark(grid, cells, at - Vec2{reach, reach}, at + Vec2{reach, reach}, [&](Vec2 cell) {
        const Vec2 way = deck.from_middle(cell);
        return std::fabs(way.x) <= deck.half_length && std::fabs(way.y) > inner && std::fabs(way.y) < outer;
    });
}

std::vector<uint8_t> find_walkable(const WalkGrid& grid, const Surroundings& surroundings) {
    const std::vector<uint8_t> decks = find_decks(grid, surroundings);
    std::vector<uint8_t> water = find_water(grid, surroundings);
    std::vector<uint8_t> blocked(water.size());
    surroundings.for_each_prop([&](const CartProp& prop) {
        if (prop.kind == PropKind::bridge) {
            mark_rails(grid, prop, blocked);
        } else {
            mark_prop(grid, prop, prop.kind == PropKind::pond ? water : blocked);
        }
    });

    std::vector<uint8_t> walkable(water.size());
    for (size_t i = 0; i < walkable.size(); ++i) {
        if (blocked[i] || (water[i] && !decks[i])) continue;
        const Vec2 center = grid.center(i);
        walkable[i] = is_ground(surroundings.cart, center);
    }
    return walkable;
}

// The same for a single point, exactly.
bool can_stand(const Surroundings& surroundings, Vec2 at) {
    bool deck = false;
    bool blocked = false;
    bool water = std::ranges::any_of(surroundings.cart.waters, [&](const WaterRibbon& ribbon) {
        return spatial::distance_to_polyline(at, ribbon.points) < water_reach(ribbon);
    });
    surroundings.for_each_prop([&](const CartProp& prop) {
        if (prop.kind == PropKind::bridge) {
            deck |= deck_of(prop).holds(at);
            blocked |= deck_of(prop).has_rail(at, RAIL);
        } else if (stands_in_the_way(prop) && Footprint(prop).holds(at)) {
            (prop.kind == PropKind::pond ? water : blocked) = true;
        }
    });
    return !blocked && (!water || deck) && is_ground(surroundings.cart, at);
}

// --- The flood ---

// Calls visit(exists, cell) for the four cells beside one.
template <class Visit>
void visit_neighbours(const WalkGrid& grid, size_t cell, Visit visit) {
    const size_t col = cell % grid.cols;
    visit(col > 0, cell - 1);
    visit(col + 1 < grid.cols, cell + 1);
    visit(cell >= grid.cols, cell - grid.cols);
    visit(cell + grid.cols < size_t{grid.cols} * grid.rows, cell + grid.cols);
}

// The start's cell, or the nearest that can be walked on if it is less than six steps away.
std::optional<CellPlace> find_start(const WalkGrid& grid, const std::vector<uint8_t>& walkable, Vec2 start) {
    const CellPlace wanted = cell_at(grid, start);
    if (walkable[cell_index(grid, wanted)]) return wanted;
    std::optional<CellPlace> best;
    int32_t least = 6;
    for (int32_t row = 0; row < static_cast<int32_t>(grid.rows); ++row) {
        for (int32_t col = 0; col < static_cast<int32_t>(grid.cols); ++col) {
            const int32_t steps = std::abs(col - wanted.col) + std::abs(row - wanted.row);
            if (steps >= least || !walkable[cell_index(grid, {col, row})]) continue;
            least = steps;
            best = {col, row};
        }
    }
    return best;
}

// Marks all that can be reached from the start, and gives it back.
std::vector<size_t> flood(WalkGrid& grid, const std::vector<uint8_t>& walkable, size_t start) {
    std::vector<size_t> found;
    const auto visit = [&](bool exists, size_t cell) {
        if (!exists || !walkable[cell] || grid.reached[cell]) return;
        grid.reached[cell] = 1;
        found.push_back(cell);
    };
    visit(true, start);
    for (size_t next = 0; next < found.size(); ++next) visit_neighbours(grid, found[next], visit);
    return found;
}

// The stretches of ground between which no way leads.
std::vector<std::vector<size_t>> find_stretches(WalkGrid grid, const std::vector<uint8_t>& walkable) {
    grid.reached.assign(walkable.size(), 0);
    std::vector<std::vector<size_t>> stretches;
    for (size_t i = 0; i < walkable.size(); ++i) {
        if (walkable[i] && !grid.reached[i]) stretches.push_back(flood(grid, walkable, i));
    }
    return stretches;
}

} // namespace

WalkGrid build_walk_grid(const CartRecord& cart, std::span<const CartProp> own_props,
                         std::span<const CartProp> generated, Vec2 start) {
    WalkGrid grid = size_grid(cart.arena);
    const std::vector<uint8_t> walkable = find_walkable(grid, {cart, {own_props, generated}});
    grid.reached.resize(walkable.size());
    if (const auto from = find_start(grid, walkable, start)) flood(grid, walkable, cell_index(grid, *from));
    return grid;
}

GroundPieces find_pieces(const CartRecord& cart, std::span<const CartProp> props) {
    GroundPieces pieces{.grid = size_grid(cart.arena), .numbers = {}};
    const std::vector<uint8_t> walkable = find_walkable(pieces.grid, {cart, {props, {}}});
    pieces.numbers.resize(walkable.size());
    for (const std::vector<size_t>& stretch : find_stretches(pieces.grid, walkable)) {
        if (stretch.size() <= NOOK) continue;
        ++pieces.count;
        pieces.largest = std::max(pieces.largest, stretch.size());
        for (const size_t cell : stretch) pieces.numbers[cell] = pieces.count;
    }
    return pieces;
}

uint32_t GroundPieces::at(Vec2 place) const {
    const size_t cell = cell_index(grid, cell_at(grid, place));
    uint32_t number = numbers[cell];
    visit_neighbours(grid, cell, [&](bool exists, size_t next) {
        if (exists && number == 0) number = numbers[next];
    });
    return number;
}

bool is_reached(const WalkGrid& grid, Vec2 at) { return grid.reached[cell_index(grid, cell_at(grid, at))] != 0; }

std::vector<Vec2> reached_around(const WalkGrid& grid, Vec2 goal) {
    std::vector<Vec2> middles;
    const CellPlace place = cell_at(grid, goal);
    const int32_t last_row = std::min(place.row + 1, static_cast<int32_t>(grid.rows) - 1);
    const int32_t last_col = std::min(place.col + 1, static_cast<int32_t>(grid.cols) - 1);
    for (int32_t row = std::max(place.row - 1, 0); row <= last_row; ++row) {
        for (int32_t col = std::max(place.col - 1, 0); col <= last_col; ++col) {
            const size_t cell = cell_index(grid, {col, row});
            if (grid.reached[cell]) middles.push_back(grid.center(cell));
        }
    }
    return middles;
}

bool goal_reached(const WalkGrid& grid, Vec2 goal) { return !reached_around(grid, goal).empty(); }

bool is_at_door(std::span<const CartProp> props, Vec2 at) {
    return std::ranges::any_of(props, [&](const CartProp& prop) {
        return prop.kind == PropKind::doorway && spatial::distance(prop.at(), at) < 1.8F;
    });
}

// --- Opening the way ---

namespace {

using spatial::distance;

std::vector<Vec2> find_places(std::span<const CartEntity> entities, std::initializer_list<EntityRole> roles) {
    std::vector<Vec2> places;
    for (const CartEntity& entity : entities) {
        if (std::ranges::find(roles, entity.role) == roles.end()) continue;
        for (const Vec3& at : entity.positions) {
            if (at.z < 1) places.push_back({at.x, at.y});
        }
    }
    return places;
}

std::vector<Vec2> find_goals(std::span<const CartEntity> entities, const std::vector<CartProp>& generated) {
    std::vector<Vec2> goals = find_places(entities, {EntityRole::pickup, EntityRole::goal, EntityRole::npc});
    for (const CartProp& prop : generated) {
        if (prop.kind == PropKind::doorway) goals.push_back({prop.x, prop.y});
    }
    return goals;
}

void clear_surroundings(std::vector<CartProp>& generated, Vec2 start, const std::vector<Vec2>& goals) {
    using enum PropKind;
    std::erase_if(generated, [&](const CartProp& prop) {
        if (!prop.solid || is_any(prop.kind, {wall, house, pond, tower, bridge})) return false;
        const Vec2 at{prop.x, prop.y};
        return distance(at, start) <= 1.4F ||
               std::ranges::any_of(goals, [&](Vec2 goal) { return distance(at, goal) <= 1.05F; });
    });
}

bool may_block(const CartProp& prop, Vec2 start, Vec2 goal) {
    using enum PropKind;
    if (!prop.solid || is_any(prop.kind, {house, pond, tower, bridge, mine, windmill, tent})) return false;
    const Vec2 at{prop.x, prop.y};
    return distance(at, goal) < 1.8F ||
           spatial::distance_to_segment(at, start, goal) < std::fmax(prop.w, prop.d) * 0.55F + 0.6F ||
           (std::fabs(goal.x - at.x) <= prop.w / 2 + 0.5F && std::fabs(goal.y - at.y) <= prop.d / 2 + 0.5F);
}

CartProp arch_in(const CartProp& wall) {
    CartProp arch;
    arch.kind = PropKind::arch;
    arch.x = arch.x2 = wall.x;
    arch.y = arch.y2 = wall.y;
    arch.z = wall.z;
    arch.w = wall.w >= wall.d ? 2.4F : 0.85F;
    arch.d = wall.w >= wall.d ? 0.85F : 2.4F;
    arch.h = std::fmin(wall.h, 2.6F);
    arch.color = wall.color;
    arch.material = wall.material;
    arch.condition = wall.condition;
    arch.arch_styled = true;
    return arch;
}

// Takes one thing out of the way to the goal. False when there is none that may go.
bool open_way(std::vector<CartProp>& generated, Vec2 start, Vec2 goal) {
    const auto found =
        std::ranges::find_if(generated, [&](const CartProp& prop) { return may_block(prop, start, goal); });
    if (found == generated.end()) return false;
    const CartProp removed = *found;
    generated.erase(found);
    if (removed.kind == PropKind::wall) generated.push_back(arch_in(removed));
    return true;
}

// --- Where that isn't enough ---

bool may_be_opened(const CartProp& prop) {
    using enum PropKind;
    return prop.solid && !is_any(prop.kind, {house, pond, tower, bridge, mountain, mine, windmill, tent});
}

// The blocked cells on the way to the goal that crosses the fewest of them. Only `passable` ground can be opened.
std::vector<Vec2> find_barriers(const WalkGrid& grid, const std::vector<uint8_t>& walkable,
                                const std::vector<uint8_t>& passable, Vec2 goal) {
    constexpr size_t NOWHERE = std::numeric_limits<size_t>::max();
    const size_t last = cell_index(grid, cell_at(grid, goal));
    std::vector<size_t> before(passable.size(), NOWHERE);
    std::deque<size_t> queue;
    for (size_t i = 0; i < passable.size(); ++i) {
        if (!grid.reached[i]) continue;
        before[i] = i;
        queue.push_back(i);
    }
    while (!queue.empty() && before[last] == NOWHERE) {
        const size_t cell = queue.front();
        queue.pop_front();
        visit_neighbours(grid, cell, [&](bool exists, size_t next) {
            if (!exists || before[next] != NOWHERE || !passable[next]) return;
            before[next] = cell;
            if (walkable[next]) queue.push_front(next);
            else queue.push_back(next);
        });
    }
    std::vector<Vec2> barriers;
    for (size_t cell = last; before[cell] != NOWHERE && before[cell] != cell; cell = before[cell]) {
        const Vec2 at = grid.center(cell);
        if (!walkable[cell]) barriers.push_back(at);
    }
    return barriers;
}

// Puts an arch into the wall at that place and leaves the rest of it standing.
void cut_gate(std::vector<CartProp>& generated, const CartProp& wall, Vec2 at) {
    constexpr float HALF_GATE = 1.2F;
    const bool along_x = wall.w >= wall.d;
    const float half = (along_x ? wall.w : wall.d) / 2;
    const float offset = along_x ? at.x - wall.x : at.y - wall.y;
    const auto shifted = [&](CartProp prop, float by) {
        (along_x ? prop.x : prop.y) += by;
        prop.x2 = prop.x;
        prop.y2 = prop.y;
        return prop;
    };
    generated.push_back(shifted(arch_in(wall), offset));
    for (const float side : {-1.0F, 1.0F}) {
        const float rest = half - side * offset - HALF_GATE;
        if (rest < 0.75F) continue;
        CartProp piece = shifted(wall, side * (half - rest / 2));
        (along_x ? piece.w : piece.d) = rest;
        generated.push_back(piece);
    }
}

void open_barrier(std::vector<CartProp>& generated, Vec2 at) {
    const auto stands_there = [&](const CartProp& prop) { return may_be_opened(prop) && Footprint(prop).holds(at); };
    for (auto found = std::ranges::find_if(generated, stands_there); found != generated.end();
         found = std::ranges::find_if(generated, stands_there)) {
        const CartProp removed = *found;
        generated.erase(found);
        if (removed.kind == PropKind::wall) cut_gate(generated, removed, at);
    }
}

// Breaks through to a goal behind walls that lie elsewhere than on the straight way. False when nothing can be opened.
bool break_through(const CartRecord& cart, std::span<const CartProp> own_props, const WalkGrid& grid, Vec2 goal,
                   std::vector<CartProp>& generated) {
    std::vector<CartProp> lasting = generated;
    std::erase_if(lasting, may_be_opened);
    const std::vector<uint8_t> walkable = find_walkable(grid, {cart, {own_props, generated}});
    const std::vector<uint8_t> passable = find_walkable(grid, {cart, {own_props, lasting}});
    const std::vector<Vec2> barriers = find_barriers(grid, walkable, passable, goal);
    for (const Vec2 at : barriers) open_barrier(generated, at);
    return !barriers.empty();
}

// --- The start ---

// The start, or the nearest place to it from which one gets about.
Vec2 free_start(const CartRecord& cart, std::span<const CartProp> own_props, std::span<const CartProp> generated,
                Vec2 start) {
    const Surroundings surroundings{cart, {own_props, generated}};
    const WalkGrid grid = size_grid(cart.arena);
    const auto stretches = find_stretches(grid, find_walkable(grid, surroundings));
    const auto is_nook_around_start = [&](const std::vector<size_t>& stretch) {
        return stretch.size() <= NOOK && std::ranges::count(stretch, cell_index(grid, cell_at(grid, start))) > 0;
    };
    if (stretches.empty()) return start;
    if (can_stand(surroundings, start) && std::ranges::none_of(stretches, is_nook_around_start)) return start;
    std::vector<size_t> mainland = *std::ranges::max_element(stretches, {}, &std::vector<size_t>::size);
    std::ranges::sort(mainland);
    Vec2 best = start;
    float least = std::numeric_limits<float>::max();
    for (const size_t cell : mainland) {
        const Vec2 center = grid.center(cell);
        if (distance(center, start) >= least || is_at_door(generated, center)) continue;
        least = distance(center, start);
        best = center;
    }
    return best;
}

} // namespace

Vec2 ensure_reachable(const CartRecord& cart, std::span<const CartProp> own_props,
                      std::span<const CartEntity> entities, Vec2 start, std::vector<CartProp>& generated) {
    const std::vector<Vec2> goals = find_goals(entities, generated);
    std::vector<Vec2> foes; // who have to be defeated, or are worth points
    const bool fights_for_points = cart.goal_kind == GoalKind::score && cart.player.action != PlayerAction::none;
    if (cart.goal_kind == GoalKind::defeat || fights_for_points) foes = find_places(entities, {EntityRole::foe});
    clear_surroundings(generated, start, goals);
    start = free_start(cart, own_props, generated, start);
    if (goals.empty() && foes.empty()) return start;
    for (int pass = 0; pass < 4; ++pass) {
        const WalkGrid grid = build_walk_grid(cart, own_props, generated, start);
        bool opened = false;
        for (const Vec2 goal : goals) {
            if (!goal_reached(grid, goal)) opened |= open_way(generated, start, goal);
        }
        if (!opened) break;
    }
    WalkGrid grid = build_walk_grid(cart, own_props, generated, start);
    const auto open_to = [&](Vec2 place) {
        if (break_through(cart, own_props, grid, place, generated)) {
            grid = build_walk_grid(cart, own_props, generated, start);
        }
    };
    for (const Vec2 goal : goals) {
        if (!is_reached(grid, goal)) open_to(goal);
    }
    for (const Vec2 foe : foes) {
        if (!goal_reached(grid, foe)) open_to(foe);
    }
    return start;
}

} // namespace nav
