// The ground of a voxel world: the cart's own terrain in the arena, wooded hills around it.
#include "engine/arch/spatial.h"
#include "engine/base/core_worker.h"
#include "engine/cart/voxel/build.h"

#include <algorithm>
#include <cmath>

namespace voxel_cart {

namespace {

using voxel_engine::cell_hash;
using voxel_engine::hash_fraction;
using voxel_engine::mix_hash;
using voxel_engine::value_noise;

constexpr int FLAT = 15;        // height of flat ground
constexpr int WATER_BED = 11;   // the highest voxel under water
constexpr int WATER_LEVEL = 14; // the highest voxel of water

Vec2 ground_point(const VoxelBuild& build, int x, int z) {
    return {static_cast<float>(x - VoxelBuild::MARGIN) / VoxelBuild::UNIT - build.half_w,
            static_cast<float>(z - VoxelBuild::MARGIN) / VoxelBuild::UNIT - build.half_h};
}

// How far outside the arena a point is; not above 0 inside.
float arena_excess(const VoxelBuild& build, Vec2 at) {
    return std::fmax(std::fabs(at.x) - build.half_w, std::fabs(at.y) - build.half_h);
}

float column_noise(int x, int z, float scale, uint32_t salt) {
    return value_noise(scale * static_cast<float>(x), scale * static_cast<float>(z), salt);
}

uint8_t shade_at(const VoxelShades& shades, size_t set, int x, int y, int z) {
    return shades.pick(set, cell_hash(x, y, z));
}

// --- What the columns are ---

// Calls `visit(column, point)` for the columns of a part of the ground and some around it.
void visit_columns(VoxelBuild& build, Vec2 low, Vec2 high, auto visit) {
    const int x1 = std::min(build.column_x(high.x) + 2, build.grid.width);
    const int z1 = std::min(build.column_z(high.y) + 2, build.grid.depth);
    for (int z = std::max(build.column_z(low.y) - 1, 0); z < z1; ++z) {
        for (int x = std::max(build.column_x(low.x) - 1, 0); x < x1; ++x) {
            visit(build.column(x, z), ground_point(build, x, z));
        }
    }
}

void visit_ribbon(VoxelBuild& build, const std::vector<Vec2>& points, float half_width, auto visit) {
    if (points.empty()) return;
    const auto [left, right] = std::ranges::minmax(points, {}, &Vec2::x);
    const auto [back, front] = std::ranges::minmax(points, {}, &Vec2::y);
    const Vec2 reach{half_width, half_width};
    visit_columns(build, Vec2{left.x, back.y} - reach, Vec2{right.x, front.y} + reach,
                  [&](VoxelColumn& column, Vec2 at) {
                      if (spatial::distance_to_polyline(at, points) <= half_width) visit(column, at);
                  });
}

void mark_water(VoxelBuild& build) {
    for (const WaterRibbon& river : build.record.waters) {
        visit_ribbon(build, river.points, river.half_width, [](VoxelColumn& column, Vec2) { column.water = true; });
    }
    for (const CartProp* pool : build.pools) {
        const Vec2 centre{pool->x, pool->y};
        const Vec2 half{std::fmax(pool->w * 0.5F, 0.6F), std::fmax(pool->d * 0.5F, 0.6F)};
        visit_columns(build, centre - half, centre + half, [&](VoxelColumn& column, Vec2 at) {
            const Vec2 away{(at.x - centre.x) / half.x, (at.y - centre.y) / half.y};
            if (away.x * away.x + away.y * away.y <= 1 && arena_excess(build, at) <= 0) column.water = true;
        });
    }
}

void mark_paths(VoxelBuild& build) {
    for (const PathRibbon& path : build.record.paths) {
        visit_ribbon(build, path.points, path.half_width, [&](VoxelColumn& column, Vec2 at) {
            if (!column.water && arena_excess(build, at) <= 0) column.path = true;
        });
    }
}

bool is_snowy(const CartTerrain& terrain, Vec2 at, float height) {
    return std::ranges::any_of(terrain.hills, [&](const TerrainHill& hill) {
        if (!hill.snow || !(height >= 0.62F * hill.h)) return false;
        const float x = (at.x - hill.cx) / std::fmax(hill.rx, 0.5F);
        const float y = (at.y - hill.cy) / std::fmax(hill.ry, 0.5F);
        return x * x + y * y < 0.72F;
    });
}

bool is_on_ramp(const CartTerrain& terrain, Vec2 at) {
    return std::ranges::any_of(terrain.ramps, [&](const TerrainRamp& ramp) {
        return ramp.x0 <= at.x && at.x <= ramp.x1 && ramp.y0 <= at.y && at.y <= ramp.y1;
    });
}

// Voxels above flat ground.
int terrain_voxels(const VoxelBuild& build, int x, int z, Vec2 at, float height) {
    const float excess = arena_excess(build, at);
    if (excess > 0) {
        const float hill = std::fmin(0.5F * excess + 0.6F * column_noise(x, z, 0.05F, 0xB02C7082), 1.6F);
        return num::to_i32(VoxelBuild::UNIT * std::fmax(height, hill));
    }
    const int voxels = num::to_i32(VoxelBuild::UNIT * height);
    return is_on_ramp(build.record.terrain, at) ? voxels / 4 * 4 : voxels; // ramps are stairs
}

void shape_column(VoxelBuild& build, int x, int z) {
    const CartTerrain& terrain = build.record.terrain;
    const int highest = build.grid.height - 3;
    VoxelColumn& column = build.column(x, z);
    column.height = std::min(WATER_BED, highest);
    if (column.water) return;
    const Vec2 at = ground_point(build, x, z);
    const float height = cart::terrain_height(terrain, at.x, at.y);
    const int relief = num::to_i32(1.4F * column_noise(x, z, 0.08F, 0xD8163841));
    column.height = std::min(terrain_voxels(build, x, z, at, height) + relief + FLAT, highest);
    column.snow = is_snowy(terrain, at, height);
}

// --- What they are made of ---

// Blocks of eight voxels each way, of one shade each, with joints between them.
uint8_t stone_at(const VoxelShades& shades, int x, int y, int z) {
    const int level = y - FLAT; // below 0 in the ground: the shift rounds down
    const bool joint = x % 8 == 0 || z % 8 == 0 || level % 8 == 0;
    return joint ? shade_at(shades, VoxelShades::BLOCK_EDGE, x, y, z)
                 : shade_at(shades, VoxelShades::BLOCK, x / 8, level >> 3, z / 8);
}

uint8_t top_at(const VoxelShades& shades, const VoxelColumn& column, int exposure, int x, int y, int z) {
    if (column.snow) return shade_at(shades, VoxelShades::SNOW, x, y, z);
    if (column.path) return shade_at(shades, VoxelShades::GRAVEL, x / 2, y, z / 2);
    if (exposure > 2) return shade_at(shades, VoxelShades::BLOCK, x / 4, y / 4, z / 4);
    const bool patch = column_noise(x, z, 0.12F, 0x386F1945) > 0.66F;
    return shade_at(shades, patch ? VoxelShades::GROUND_PATCH : VoxelShades::GROUND, x, y, z);
}

int lowest_neighbour(VoxelBuild& build, int x, int z) {
    const auto height = [&](int column, int row) {
        const bool inside = column >= 0 && column < build.grid.width && row >= 0 && row < build.grid.depth;
        return inside ? build.column(column, row).height : 0;
    };
    return std::min({height(x - 1, z), height(x + 1, z), height(x, z - 1), height(x, z + 1)});
}

void fill_column(VoxelBuild& build, int x, int z) {
    const VoxelColumn& column = build.column(x, z);
    if (column.height < 0) return;
    const int lowest = lowest_neighbour(build, x, z);
    const int exposure = column.height - lowest;
    std::array<uint8_t, VoxelBuild::MAX_LAYERS * CHUNK> cells;
    // Nobody sees what lies between its neighbours: it is all of one shade, and its chunks are equal.
    int y = std::clamp(lowest, 0, std::max(column.height - 1, 0));
    std::fill_n(cells.begin(), y, build.shades.at[VoxelShades::EARTH]);
    for (; y <= column.height; ++y) {
        cells[static_cast<size_t>(y)] = y >= column.height - 1 ? top_at(build.shades, column, exposure, x, y, z)
                                                               : stone_at(build.shades, x, y, z);
    }
    for (; column.water && y <= WATER_LEVEL; ++y) {
        cells[static_cast<size_t>(y)] = shade_at(build.shades, VoxelShades::WATER, x, y, z);
    }
    build.grid.set_column(x, z, {cells.data(), static_cast<size_t>(y)});
}

// --- What grows on them ---

// A tuft of grass here and there, and a few daisies.
void cover_column(VoxelBuild& build, int x, int z) {
    const VoxelColumn& column = build.column(x, z);
    if (column.water) return;
    const uint32_t place = voxel_engine::salted(x, 0, z);
    const float choice = hash_fraction(mix_hash(place ^ 0x48F46ACB));
    const int ground = column.height;
    if (choice < 0.05F) {
        const int length = 1 + static_cast<int>(mix_hash(place ^ 0x210AA30C) % 3);
        for (int y = ground + 1; y <= ground + length; ++y) {
            build.grid.set(x, y, z, shade_at(build.shades, VoxelShades::TUFT, x, y, z));
        }
    } else if (choice > 0.996F) {
        build.grid.set(x, ground + 1, z, build.shades.at[VoxelShades::PETALS]);
        build.grid.set(x, ground + 2, z, build.shades.at[VoxelShades::FLOWER_HEART]);
    }
}

// Pines and boulders around the arena.
void scatter_trees(VoxelBuild& build) {
    const int tries = (build.grid.width / CHUNK) * (build.grid.depth / CHUNK) / 4;
    uint32_t counter = 0;
    for (int i = 0; i < tries; ++i, counter += 0x8DA6B343) {
        const auto below = [&](uint32_t salt, int count) {
            return static_cast<int>(mix_hash(counter ^ salt) % static_cast<uint32_t>(count));
        };
        const int x = below(0x4E235E7F, build.grid.width);
        const int z = below(0xA42864BF, build.grid.depth);
        const Vec2 at = ground_point(build, x, z);
        if (std::fabs(at.x) < build.half_w + 0.4F && std::fabs(at.y) < build.half_h + 0.4F) continue;
        const int ground = build.column(x, z).height;
        if (below(0xFACF2BFF, 3) == 0) {
            const int height = 36 + below(0xB04E113F, 30);
            voxel_engine::write_pine(build.grid, build.shades, x, ground + 1, z, height);
        } else {
            voxel_engine::write_block(build.grid, build.shades, x - 4, ground - 1, z - 4, 8, 0.6F);
        }
    }
}

// Both cores take part, each in chunks of its own: a visit may write only to its column.
void visit_all(VoxelBuild& build, void (*visit)(VoxelBuild&, int, int)) {
    const auto visit_rows = [&](int from, int to) {
        for (int z = from; z < to; ++z) {
            for (int x = 0; x < build.grid.width; ++x) visit(build, x, z);
        }
    };
    const int half = build.grid.depth / 2 / CHUNK * CHUNK;
    pixel_core::share_work([&] { visit_rows(0, half); }, [&] { visit_rows(half, build.grid.depth); });
}

} // namespace

void write_ground(VoxelBuild& build) {
    build.columns.assign(static_cast<size_t>(build.grid.width * build.grid.depth), {});
    mark_water(build);
    mark_paths(build);
    visit_all(build, shape_column);
    visit_all(build, fill_column);
    visit_all(build, cover_column);
    scatter_trees(build);
}

} // namespace voxel_cart
