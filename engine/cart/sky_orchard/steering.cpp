/*
 * Finds the direction in which a body should walk to reach the player. If the player is near and
 * the straight line is clear, it goes straight; otherwise it takes the cheapest cell on a small
 * ring of the navigation grid and aims a little past it. When no cell will do, it heads straight
 * for the player after all. The grid must already be built for this player, since its costs lead
 * to its goal cell.
 */
#include "engine/cart/sky_orchard/steering.h"

#include "engine/base/number.h"
#include "engine/cart/sky_orchard/sky_orchard.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace cart {

namespace {

constexpr float STEP_HEIGHT = 0.78F;
constexpr uint16_t NO_PATH = 65535;

using sky_orchard::NavCell;

float height_at(Vec2 point) { return sky_orchard::ground_height(point.x, point.y); }
bool blocked(Vec2 point, float radius) { return sky_orchard::is_blocked(point.x, point.y, radius); }
bool level(float a, float b) { return std::fabs(a - b) <= STEP_HEIGHT; }

uint16_t steps_from(const OrchardNav& nav, NavCell cell) {
    // Cells beside the grid count as unreached. on_grid has to come first, as index() means
    // nothing for them.
    return cell.on_grid() ? nav.distance[cell.index()] : NO_PATH;
}

// Whether a body can walk the straight line.
bool segment_clear(Vec2 from, Vec2 to, float radius) {
    const float way = length(to - from);
    if (way < 0.4F) return true;
    const int steps = num::to_i32(std::fmax(std::ceil(way / 0.45F), 1.0F));
    Vec2 last = from;
    // Starts at 1: the starting point isn't tested for obstacles, so a body already touching one
    // isn't refused for that alone.
    for (int i = 1; i <= steps; ++i) {
        const Vec2 point = mix(from, to, static_cast<float>(i) / static_cast<float>(steps));
        if (!nav_step_ok(last, point, std::fmax(radius, 0.48F))) return false;
        last = point;
    }
    return true;
}

// A coarser test than segment_clear: points alone, close enough to find the thinnest rail (0.37 units for a body).
bool way_clear(Vec2 from, Vec2 to, float radius) {
    const float way = length(to - from);
    if (way < 0.4F) return true;
    const int steps = num::to_i32(std::fmax(std::ceil(way / 0.3F), 1.0F));
    float last = height_at(from);
    for (int i = 1; i <= steps; ++i) {
        const Vec2 point = mix(from, to, static_cast<float>(i) / static_cast<float>(steps));
        const float height = height_at(point);
        if (blocked(point, std::fmax(radius, 0.42F)) || !level(height, last)) return false;
        last = height;
    }
    return true;
}

// The cell with the fewest steps to the player on the square ring around the actor.
std::optional<NavCell> best_on_ring(const OrchardNav& nav, Vec2 actor, int ring, float radius, float height_limit,
                                    bool must_be_walkable) {
    const NavCell here = sky_orchard::nav_cell_at(actor.x, actor.y);
    const float height = height_at(actor);
    std::optional<NavCell> best;
    uint16_t fewest = NO_PATH;
    for (int dx = -ring; dx <= ring; ++dx) {
        for (int dz = -ring; dz <= ring; ++dz) {
            if (std::max(std::abs(dx), std::abs(dz)) != ring) continue;
            const NavCell cell{here.x + dx, here.z + dz};
            const uint16_t steps = steps_from(nav, cell);
            // Cheap tests come first, as way_clear samples the ground many times. Since fewest
            // begins at NO_PATH, unreached cells and those beside the grid drop out here; of equal
            // cells the first one stays.
            if (steps >= fewest || std::fabs(height_at(cell.centre()) - height) > height_limit) continue;
            if (must_be_walkable && !way_clear(actor, cell.centre(), radius)) continue;
            fewest = steps;
            best = cell;
        }
    }
    return best;
}

// Aims between the cell and the next one on the way, which rounds the corners.
Vec2 aim_point(const OrchardNav& nav, NavCell cell) {
    std::optional<NavCell> next;
    // Starting from the cell's own cost lets only a nearer neighbour count; without one, the
    // centre is the aim. Centres at x 0.5 and 1.5 give 1.05.
    uint16_t fewest = steps_from(nav, cell);
    for (int dx = -1; dx <= 1; ++dx) {
        for (int dz = -1; dz <= 1; ++dz) {
            const NavCell neighbour{cell.x + dx, cell.z + dz};
            if (steps_from(nav, neighbour) >= fewest) continue;
            fewest = steps_from(nav, neighbour);
            next = neighbour;
        }
    }
    return next ? cell.centre() * 0.45F + next->centre() * 0.55F : cell.centre();
}

// The floor of 0.01 avoids a division by zero; a zero way stays zero.
Vec2 unit(Vec2 way) { return way * (1 / std::fmax(length(way), 0.01F)); }

} // namespace

bool nav_step_ok(Vec2 from, Vec2 to, float radius) {
    const float start = height_at(from);
    const float end = height_at(to);
    if (!level(start, end) || blocked(to, radius)) return false;
    // Catches what both ends miss: 0 to 0.7 is level, but a ridge of 1 halfway is more than 0.78
    // above the start.
    const Vec2 middle = (from + to) * 0.5F;
    const float half_way = height_at(middle);
    return level(half_way, start) && level(half_way, end) && !blocked(middle, 0.85F * radius);
}

Steering nav_direction(Vec2 actor, Vec2 player, float radius, const OrchardNav* nav) {
    const Vec2 way = player - actor;
    if (length(way) < 7.5F && segment_clear(actor, player, radius)) return {unit(way), true};
    if (nav == nullptr || nav->distance.empty()) return {unit(way), false};
    // A nook too narrow for the grid hides the player: from its mouth on, straight at them.
    const NavCell place = sky_orchard::nav_cell_at(player.x, player.y);
    const NavCell mouth{nav->goal_x, nav->goal_z};
    const bool in_nook = place.index() != mouth.index();
    if (in_nook && length(mouth.centre() - actor) < 1.25F) return {unit(way), false};

    // Each try asks for less. A body of radius 0.6 is tested with 0.6 on the ring next to it, then
    // with 0.51 two cells away; the last try drops the walk test and allows 0.95 in height.
    std::optional<NavCell> cell = best_on_ring(*nav, actor, 1, std::fmax(radius, 0.48F), 0.9F, true);
    if (!cell) cell = best_on_ring(*nav, actor, 2, std::fmax(0.85F * radius, 0.48F), 0.9F, true);
    if (!cell) cell = best_on_ring(*nav, actor, 2, radius, 0.95F, false);
    if (!cell) return {unit(way), false};
    const Vec2 aim = aim_point(*nav, *cell);
    // aim_point doesn't test the ground on the way, so its point is used only if it can be walked
    // to.
    return {unit((way_clear(actor, aim, radius) ? aim : cell->centre()) - actor), false};
}

} // namespace cart
