/*
 * Builds voxel shapes cell by cell, in a large grid or a single chunk, and wraps a texture around
 * chosen cells. Shades, ragged rims and chips come from hashes of cell coordinates, not from a
 * random generator, so the same arguments give the same shape again. Later writes replace earlier
 * ones, and the order of steps counts on it: needles go over the trunk, a cap over its block, a
 * skin over the finished figure.
 */
#include "engine/voxel_engine/shapes.h"

#include "engine/base/number.h"
#include "engine/base/vec.h"
#include "engine/render/math.h"
#include "engine/render/render_context.h"

#include <algorithm>
#include <cmath>

namespace voxel_engine {

namespace {

// A range of cells, cut to the grid: a wild size costs no more than the cells it writes.
struct Range {
    // Both ends belong to the range. When it lies wholly outside, `from` exceeds `to` and loops do
    // nothing: 20 to 25 in a size of 16 becomes 20 to 15.
    int from;
    int to;

    Range(int first, int last, int size) : from(std::max(first, 0)), to(std::min(last, size - 1)) {}
};

int rounded_up(float value, int limit) { return std::clamp(num::to_i32(std::ceil(value)), 0, limit); }

void write_pine_trunk(VoxelBuildGrid& grid, const VoxelShades& shades, int x, int y, int z, int height) {
    for (int j = 0; j < std::min(height / 4, grid.height); ++j) {
        for (int dz = -1; dz <= 1; ++dz) {
            for (int dx = -1; dx <= 1; ++dx) {
                grid.set(x + dx, y + j, z + dz, shades.pick(VoxelShades::PINE_TRUNK, cell_hash(dx, j, dz)));
            }
        }
    }
}

// Each cell tests its distance against a limit of its own, which frays the rim: at radius 2.3 a
// hash fraction of 0 lets in cells up to 2.8 away, one of 0.5 only up to 2.3. The extra cell of
// reach makes room for that half.
void write_needle_disc(VoxelBuildGrid& grid, const VoxelShades& shades, int x, int y, int z, float radius) {
    const int reach = rounded_up(radius, grid.width + grid.depth) + 1;
    const Range rows(z - reach, z + reach, grid.depth);
    const Range columns(x - reach, x + reach, grid.width);
    for (int cz = rows.from; cz <= rows.to; ++cz) {
        for (int cx = columns.from; cx <= columns.to; ++cx) {
            const uint32_t hash = cell_hash(cx, y, cz);
            const auto distance = std::sqrt(static_cast<float>((cx - x) * (cx - x) + (cz - z) * (cz - z)));
            if (distance <= radius + 0.5F - hash_fraction(hash)) {
                grid.set(cx, y, cz, shades.pick(VoxelShades::PINE_NEEDLES, hash));
            }
        }
    }
}

// --- Blocks ---

uint32_t column_hash(int x, int z) {
    return static_cast<uint32_t>(x) * 0x8DA6B343 ^ static_cast<uint32_t>(z) * 0xCB1AB31F;
}

// The cap hangs down some of the sides that can be seen.
void hang_cap(VoxelBuildGrid& grid, const VoxelShades& shades, int x, int top, int z) {
    // Different constants turn one column hash into separate draws: whether the cap hangs here,
    // how far, and in which shades. The longest strip ends three cells below the top.
    if (hash_fraction(mix_hash(column_hash(x, z) ^ 0xE89B89C7)) >= 0.5F) return;
    const int length = 1 + static_cast<int>(mix_hash(column_hash(x, z) ^ 0x8842A8C3) % 3);
    for (int s = 1; s <= length; ++s) {
        const uint32_t hash = mix_hash(column_hash(x, z) ^ static_cast<uint32_t>(s) * 0xD8163841);
        grid.set(x, top - s, z, shades.pick(VoxelShades::BLOCK_CAP, hash));
    }
}

// The noise is read at grid coordinates, not at offsets in the block, so the cover runs on from
// one block to its neighbour. A larger `cap` covers more.
void write_cap(VoxelBuildGrid& grid, const VoxelShades& shades, int x, int y, int z, int size, float cap) {
    const int top = y + size - 1;
    const Range rows(z, z + size - 1, grid.depth);
    const Range columns(x, x + size - 1, grid.width);
    for (int cz = rows.from; cz <= rows.to; ++cz) {
        for (int cx = columns.from; cx <= columns.to; ++cx) {
            const float u = 0.35F * static_cast<float>(cx);
            const float v = 0.35F * static_cast<float>(cz);
            if (!(cap > value_noise(u, v, 0x6058E104))) continue;
            grid.set(cx, top, cz, shades.pick(VoxelShades::BLOCK_CAP, cell_hash(cx, y, cz)));
            if (cx == x + size - 1 || cz == z + size - 1) hang_cap(grid, shades, cx, top, cz);
        }
    }
}

} // namespace

void fill_chunk_box(ChunkCells& cells, VoxelPoint low, VoxelPoint high, std::span<const uint8_t> colours) {
    const Range layers(low.y, high.y, CHUNK);
    const Range rows(low.z, high.z, CHUNK);
    const Range columns(low.x, high.x, CHUNK);
    for (int y = layers.from; y <= layers.to; ++y) {
        for (int z = rows.from; z <= rows.to; ++z) {
            for (int x = columns.from; x <= columns.to; ++x) {
                cells[cell_index(x, y, z)] = colours[cell_hash(x, y, z) % colours.size()];
            }
        }
    }
}

// Five overlapping cones of needles, each narrowing upward. With y 0 and height 30 the lowest 5
// layers get no needles, the tiers start at 5, 10, 15, 20 and 25, and `widest` falls from 4.8 to
// 1.92.
void write_pine(VoxelBuildGrid& grid, const VoxelShades& shades, int x, int y, int z, int height) {
    constexpr int TIERS = 5;
    height = std::min(height, grid.height - 1 - y); // cut off, it would have a flat top
    write_pine_trunk(grid, shades, x, y, z, height);
    const int bare = height / 6;
    for (int i = 0; i < TIERS; ++i) {
        const int first = y + bare + (height - bare) * i / TIERS;
        // The 3 extra layers run into the next tier, and keep the divisor of `up` above zero when
        // a small pine's tiers have no height of their own.
        const int end = y + bare + (height - bare) * (i + 1) / TIERS + 3;
        const float widest = static_cast<float>(height) * 0.16F * (1 - 0.75F * static_cast<float>(i) / TIERS);
        // `up` still counts from `first`, so a tier that begins below the grid keeps its shape.
        // The limit at y + height stops the last tier at the tip.
        for (int k = std::max(first, 0); k < std::min({end, y + height + 1, grid.height}); ++k) {
            const float up = static_cast<float>(k - first) / static_cast<float>(end - first);
            write_needle_disc(grid, shades, x, k, z, widest * (1 - up) + 0.8F);
        }
    }
}

// Offsets are divided by the radii, so the squares add up to 1 on the surface. With y 10 and half
// height 3, layers 10 to 16 give `v` from -1 to 1. A radius or half height of 0 leads to 0/0,
// which fails the comparison, so nothing is written.
void write_blob(VoxelBuildGrid& grid, const std::array<uint8_t, 3>& colours, int x, int y, int z, float radius,
                float half_height, float roughness) {
    const int reach = rounded_up(radius, grid.width + grid.depth);
    const Range layers(y, y + 2 * rounded_up(half_height, grid.height), grid.height);
    const Range rows(z - reach, z + reach, grid.depth);
    const Range columns(x - reach, x + reach, grid.width);
    const auto square = [](float v) { return v * v; };
    for (int cy = layers.from; cy <= layers.to; ++cy) {
        const float v = (static_cast<float>(cy - y) - half_height) / half_height;
        for (int cz = rows.from; cz <= rows.to; ++cz) {
            for (int cx = columns.from; cx <= columns.to; ++cx) {
                const uint32_t hash = cell_hash(cx, cy, cz);
                const float distance =
                    square(static_cast<float>(cz - z) / radius) + v * v + square(static_cast<float>(cx - x) / radius);
                if (distance <= 1 - roughness * hash_fraction(hash)) grid.set(cx, cy, cz, colours[hash % 3]);
            }
        }
    }
}

void write_block(VoxelBuildGrid& grid, const VoxelShades& shades, int x, int y, int z, int size, float cap) {
    const Range layers(y, y + size - 1, grid.height);
    const Range rows(z, z + size - 1, grid.depth);
    const Range columns(x, x + size - 1, grid.width);
    for (int cy = layers.from; cy <= layers.to; ++cy) {
        // One shade serves a band of three layers, counted in grid height and not from the block's
        // foot: size 8 at y 4 can change shade at 6 and 9.
        const uint8_t body = shades.pick(VoxelShades::BLOCK, mix_hash(salted(x + y / 3, cy / 3, z)));
        for (int cz = rows.from; cz <= rows.to; ++cz) {
            for (int cx = columns.from; cx <= columns.to; ++cx) {
                const auto at_border = [&](int value, int from) { return value == from || value == from + size - 1; };
                // For sizes above 1 this is 0 inside, 1 on a face, 2 on an edge and 3 at a corner.
                // Chipped cells aren't written and keep what the grid held before.
                const int borders = at_border(cx, x) + at_border(cy, y) + at_border(cz, z);
                const uint32_t hash = cell_hash(cx, cy, cz);
                if (borders < 2) {
                    grid.set(cx, cy, cz, body);
                } else if (hash_fraction(hash) >= 0.1F) { // else chipped off
                    const bool top = cy == y + size - 1;
                    grid.set(cx, cy, cz, shades.pick(top ? VoxelShades::BLOCK_RIM : VoxelShades::BLOCK_EDGE, hash));
                }
            }
        }
    }
    if (cap > 0) write_cap(grid, shades, x, y, z, size, cap);
}

} // namespace voxel_engine

namespace voxel_cart {

namespace {

Vec3 point_of(VoxelPoint cell) {
    return {static_cast<float>(cell.x), static_cast<float>(cell.y), static_cast<float>(cell.z)};
}

// The order must match VoxelFigureColours, since a part's number picks its palette index.
enum FigurePart : uint8_t { TORSO, BELT, LEGS, HAIR, HEAD };

struct FigureBox {
    VoxelPoint low;
    VoxelPoint high;
    FigurePart part;
    int stride; // how far the box steps forward
};

// Order matters: the belt replaces layer 7 of the torso, and the hair replaces layer 14 and the
// back column x = 6 of the head. The legs have opposite strides, so one steps forward as the other
// steps back.
constexpr FigureBox FIGURE[] = {
    {{6, 0, 6}, {7, 4, 7}, LEGS, 1},   {{6, 0, 8}, {7, 4, 9}, LEGS, -1},  {{5, 5, 5}, {9, 10, 10}, TORSO, 0},
    {{5, 7, 5}, {9, 7, 10}, BELT, 0},  {{6, 11, 6}, {9, 14, 9}, HEAD, 0}, {{6, 14, 6}, {9, 15, 9}, HAIR, 0},
    {{6, 12, 6}, {6, 14, 9}, HAIR, 0},
};

} // namespace

void build_figure_model(ChunkCells& cells, VoxelPalette& palette, const VoxelFigureColours& colours, bool stride,
                        const SkinTexture* skin) {
    std::array<uint8_t, 5> index{};
    for (size_t i = 0; i < colours.size(); ++i) index[i] = voxel_engine::intern(palette, colours[i]);
    for (const FigureBox& box : FIGURE) {
        const int step = stride ? box.stride : 0;
        const VoxelPoint low{box.low.x + step, box.low.y, box.low.z};
        const VoxelPoint high{box.high.x + step, box.high.y, box.high.z};
        voxel_engine::fill_chunk_box(cells, low, high, {&index[box.part], 1});
    }
    cells[cell_index(9, 13, 7)] = index[LEGS]; // eyes
    cells[cell_index(9, 13, 8)] = index[LEGS];
    if (skin == nullptr) return;
    // The belt's index isn't among the targets, so without this its layer would stay a stripe
    // across the skin.
    voxel_engine::fill_chunk_box(cells, {5, 7, 5}, {9, 7, 10}, {&index[TORSO], 1});
    wrap_skin(cells, palette, *skin, {&index[TORSO], 1}, true);
}

// Projects the texture from the average position of the target cells. These are collected before
// one is painted, and told apart by palette index alone, so parts that share an index are wrapped
// together.
void wrap_skin(ChunkCells& cells, VoxelPalette& palette, const SkinTexture& skin, std::span<const uint8_t> targets,
               bool cylindrical) {
    std::vector<VoxelPoint> found;
    Vec3 sum;
    int lowest = CHUNK;
    int highest = 0;
    for (int i = 0; i < static_cast<int>(CHUNK_CELLS); ++i) {
        const uint8_t value = cells[static_cast<size_t>(i)];
        if (value == 0 || std::ranges::find(targets, value) == targets.end()) continue;
        // Undoes y * 256 + z * 16 + x: cell 1000 is x 8, y 3, z 14.
        const VoxelPoint cell{i % 16, i / 256, i / 16 % 16};
        found.push_back(cell);
        sum = sum + point_of(cell);
        lowest = std::min(lowest, cell.y);
        highest = std::max(highest, cell.y);
    }
    if (found.empty()) return;
    const Vec3 middle = sum * (1 / static_cast<float>(found.size()));

    std::vector<uint8_t> colours;
    for (const Ramp& ramp : skin.palette) {
        const uint32_t base = ramp[3]; // the colour itself
        colours.push_back(voxel_engine::intern(palette, {static_cast<uint8_t>(colour::red(base)),
                                                         static_cast<uint8_t>(colour::green(base)),
                                                         static_cast<uint8_t>(colour::blue(base))}));
    }
    const float height = std::fmax(static_cast<float>(highest - lowest) * 0.5F + 0.5F, 0.5F) * 2;
    for (const VoxelPoint& cell : found) {
        const Vec3 offset = point_of(cell) - middle;
        // The angle around the vertical axis as a part of a full turn: +x, where a figure faces,
        // gives 0.5 and column 16, and +z gives 0.75 and column 24.
        const float u = std::atan2(offset.z, offset.x) / (2 * math::PI) + 0.5F;
        const float up = offset.y / std::fmax(length(offset), 0.001F);
        const float v = 0.5F + (cylindrical ? offset.y / height : std::asin(num::clamp(up, -1.0F, 1.0F)) / math::PI);
        const int row = std::min(num::to_i32(num::clamp(v, 0.0F, 0.9999F) * 32), 31);
        // Toward -x `u` can come out as 1, and dropping its whole part wraps it to column 0.
        const int column = num::to_i32((u - std::floor(u)) * 32) % 32;
        // `v` grows upward but the rows of texels run downward, so row 31 reads the first 32
        // texels.
        const uint8_t texel = skin.texels[static_cast<size_t>((31 - row) * 32 + column)];
        cells[cell_index(cell.x, cell.y, cell.z)] = colours[texel];
    }
}

} // namespace voxel_cart
