/*
 * Stores chunks of cells, holds the sparse grid that shapes are written to, and works out which
 * voxels of a chunk can be seen. For one rotation, ensure_rotation packs the filled cells into
 * rows of bits, turns them, and compares whole rows with their neighbours toward +x, +y and +z.
 * The hits go into the chunk's list for that rotation, which is built once, on first demand. Noise
 * and palette lookup serve the code that builds shapes.
 */
#include "engine/voxel_engine/voxel_engine.h"

#include "engine/base/number.h"
#include "engine/base/vec.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <limits>

// `rotations` takes its size from `chunk_ids`, so the class has to declare `chunk_ids` first.
VoxelVolume::VoxelVolume(int chunks_x, int chunks_y, int chunks_z)
    : chunk_ids(static_cast<size_t>(chunks_x) * static_cast<size_t>(chunks_y) * static_cast<size_t>(chunks_z)),
      rotations(chunk_ids.size()), chunks_x(chunks_x), chunks_y(chunks_y), chunks_z(chunks_z) {}

uint16_t VoxelVolume::add_chunk(const ChunkCells& chunk) {
    const uint16_t id = store_chunk(chunk);
    voxel_engine::ensure_rotation(chunks.back(), chunk, 0);
    return id;
}

// `cells` and `chunks` grow together, so id n lies at n - 1 in both. Ids start at 1, so the 0 that
// `chunk_ids` is filled with names no stored chunk; sixteen bits leave room for 65535.
uint16_t VoxelVolume::store_chunk(const ChunkCells& chunk) {
    cells.push_back(chunk);
    chunks.emplace_back().solid = std::ranges::find(chunk, 0) == chunk.end();
    return static_cast<uint16_t>(chunks.size());
}

VoxelBuildGrid::VoxelBuildGrid(int chunks_x, int chunks_y, int chunks_z)
    : chunks(static_cast<size_t>(chunks_x) * static_cast<size_t>(chunks_y) * static_cast<size_t>(chunks_z)),
      width(chunks_x * CHUNK), height(chunks_y * CHUNK), depth(chunks_z * CHUNK) {}

namespace {

bool inside(const VoxelBuildGrid& grid, int x, int y, int z) {
    return x >= 0 && x < grid.width && y >= 0 && y < grid.height && z >= 0 && z < grid.depth;
}

// Coordinates must lie inside the grid. Height is the outermost factor, which set_layers relies
// on. In a grid 4 chunks wide and 3 deep, voxel (20, 35, 40) is in chunk (1, 2, 2), at (2 * 3 + 2)
// * 4 + 1 = 33.
size_t chunk_at(const VoxelBuildGrid& grid, int x, int y, int z) {
    const auto chunk = [](int voxel) { return static_cast<uint32_t>(voxel) / CHUNK; }; // without a sign it is a shift
    return (chunk(y) * chunk(grid.depth) + chunk(z)) * chunk(grid.width) + chunk(x);
}

} // namespace

void VoxelBuildGrid::set(int x, int y, int z, uint8_t value) {
    if (!inside(*this, x, y, z)) return;
    std::unique_ptr<ChunkCells>& chunk = chunks[chunk_at(*this, x, y, z)];
    if (!chunk) {
        // A missing chunk already reads as 0, so erasing there needs no memory.
        if (value == 0) return;
        chunk = std::make_unique<ChunkCells>();
        chunk->fill(0);
    }
    (*chunk)[cell_index(x % CHUNK, y % CHUNK, z % CHUNK)] = value;
}

uint8_t VoxelBuildGrid::get(int x, int y, int z) const {
    if (!inside(*this, x, y, z)) return 0;
    const std::unique_ptr<ChunkCells>& chunk = chunks[chunk_at(*this, x, y, z)];
    return chunk ? (*chunk)[cell_index(x % CHUNK, y % CHUNK, z % CHUNK)] : 0;
}

// Unlike set, this checks no bounds: x and z must lie in the grid and the values must fit its
// height. It fills from y 0 chunk by chunk; 40 values make runs of 16, 16 and 8.
void VoxelBuildGrid::set_column(int x, int z, std::span<const uint8_t> values) {
    const int count = static_cast<int>(values.size());
    for (int y = 0; y < count;) {
        std::unique_ptr<ChunkCells>& chunk = chunks[chunk_at(*this, x, y, z)];
        if (!chunk) chunk = std::make_unique<ChunkCells>();
        uint8_t* cell = &(*chunk)[cell_index(x % CHUNK, 0, z % CHUNK)];
        for (const int end = std::min(y + CHUNK, count); y < end; ++y, cell += CHUNK * CHUNK) {
            *cell = values[static_cast<size_t>(y)];
        }
    }
}

// Layers are added or dropped at the end of the vector, so the remaining chunks keep their places.
// Shrinking frees the upper ones.
void VoxelBuildGrid::set_layers(int layers) {
    const auto layer = static_cast<size_t>((width / CHUNK) * (depth / CHUNK));
    chunks.resize(static_cast<size_t>(layers) * layer);
    height = layers * CHUNK;
}

namespace voxel_engine {

namespace {

// Bit x: the row's cell x is filled; mirrored, bit 15 - x. Eight cells at a time: each is folded into its lowest bit,
// and the product gathers these bits in its highest byte.
uint32_t filled_cells(const uint8_t* row, bool mirrored) {
    // On a little-endian machine the load puts cell x in the lowest byte. The shifts add up to 7
    // at most, so no bit of a neighbouring byte gets to a byte's lowest bit. The product moves
    // cell 3 from bit 24 to bit 59, bit 3 of the top byte, or to bit 60 when mirrored.
    const auto eight = [&](int x) {
        uint64_t cells = 0;
        std::memcpy(&cells, row + x, sizeof cells);
        cells |= cells >> 4;
        cells |= cells >> 2;
        cells |= cells >> 1;
        const uint64_t order = mirrored ? 0x8040201008040201 : 0x0102040810204080;
        return static_cast<uint32_t>((cells & 0x0101010101010101) * order >> 56);
    };
    return mirrored ? eight(0) << 8 | eight(8) : eight(0) | eight(8) << 8;
}

using FilledRows = std::array<uint32_t, CHUNK>; // of a layer

// Bit x of row z becomes bit z of row x: exchanges blocks of ever smaller size.
void transpose(FilledRows& rows) {
    // The mask goes from 0x00FF to 0x0F0F, 0x3333 and 0x5555, the low half of each block.
    uint32_t mask = 0xFF;
    for (size_t step = 8; step != 0; step /= 2, mask ^= mask << step) {
        // Skips the rows that are already partners of an earlier one: with step 4, `i` goes from 3
        // to 8.
        for (size_t i = 0; i < rows.size(); i = (i + step + 1) & ~step) {
            const uint32_t exchanged = (rows[i] >> step ^ rows[i + step]) & mask;
            rows[i] ^= exchanged << step;
            rows[i + step] ^= exchanged;
        }
    }
}

// The filled cells of a turned chunk inside a border of empty ones, so that each has all its neighbours: bit x + 1 of
// row z + 1.
using FilledLayers = std::array<std::array<uint32_t, CHUNK + 2>, CHUNK + 1>;

FilledLayers filled_layers(const ChunkCells& cells, int rotation) {
    // A mirroring and a transposition make a quarter turn: rotation 1 takes the cell at x 2, z 5
    // to x 10, z 2. This must agree with turned_plane, through which ensure_rotation looks up the
    // colours.
    const bool mirrored_x = rotation >= 2;
    const bool mirrored_z = rotation == 1 || rotation == 2;
    FilledLayers layers{};
    for (size_t y = 0; y < CHUNK; ++y) {
        FilledRows rows;
        for (size_t z = 0; z < CHUNK; ++z) {
            rows[mirrored_z ? CHUNK - 1 - z : z] = filled_cells(&cells[y * 256 + z * CHUNK], mirrored_x);
        }
        if (rotation % 2 == 1) transpose(rows);
        for (size_t z = 0; z < CHUNK; ++z) layers[y][z + 1] = rows[z] << 1;
    }
    return layers;
}

// A row of a layer and those around it.
struct RowView {
    uint32_t here;
    uint32_t front; // toward +z
    uint32_t above;
    uint32_t above_back;
    uint32_t above_front;

    // The cells whose neighbours toward the eye aren't all filled; `border` counts as filled.
    uint32_t seen(const RowView& border) const {
        // Cell x is bit x + 1, so the shift by 1 brings its +x neighbour into line with it.
        return here & ~((above | border.above) & (front | border.front) & (here | border.here) >> 1);
    }
    int faces(int x) const { return (~above >> 1 >> x & 1) | (~here >> 1 >> x & 2) | (~front << 1 >> x & 4); }
    uint8_t shade(int x) const {
        constexpr uint8_t ONES[] = {0, 1, 1, 2, 1, 2, 2, 3};
        // Counts the filled cells around the one above, without that one itself, and the one
        // diagonally toward +x and +z. The most is 3 + 2 + 3 + 1 = 9, so shades run from 46 to 127
        // and leave bit 7 free for the sun.
        const uint32_t occluders = ONES[above_back >> x & 7] + ONES[above >> x & 5] + ONES[above_front >> x & 7] +
                                   (front >> (x + 2) & 1);
        return static_cast<uint8_t>(127 - 9 * occluders);
    }
};

} // namespace

// Neighbouring squares hash a shared corner alike, so the noise has no seams. At x = -0.25 the
// left column is -1 and the right one wraps to 0.
float value_noise(float x, float z, uint32_t salt) {
    const float left = num::floor(x);
    const float back = num::floor(z);
    const auto column = static_cast<uint32_t>(num::to_i32(left));
    const auto row = static_cast<uint32_t>(num::to_i32(back));
    const auto corner = [&](uint32_t right, uint32_t front) {
        return hash_fraction(mix_hash((column + right) * 0x8DA6B343 ^ (row + front) * 0xCB1AB31F ^ salt));
    };
    const float across = smoothstep(x - left);
    return mix(mix(corner(0, 0), corner(1, 0), across), mix(corner(0, 1), corner(1, 1), across), smoothstep(z - back));
}

// An equal colour of the same material is reused. Otherwise the colour is added until there are
// 255 entries; from then on the nearest of that material has to do, or entry 1 if it has none.
uint8_t intern(VoxelPalette& palette, RGB color, uint8_t material) {
    const size_t count = palette.colors.size();
    size_t nearest = 1;
    int smallest = std::numeric_limits<int>::max();
    for (size_t i = 1; i < count; ++i) { // the first entry stands for empty cells
        if (palette.materials[i] != material) continue;
        const int r = palette.colors[i].r - color.r;
        const int g = palette.colors[i].g - color.g;
        const int b = palette.colors[i].b - color.b;
        const int distance = r * r + g * g + b * b;
        if (distance >= smallest) continue;
        smallest = distance;
        nearest = i;
        if (distance == 0) break;
    }
    if (smallest == 0 || count >= 255) return static_cast<uint8_t>(nearest);
    palette.colors.push_back(color);
    palette.materials.push_back(material);
    return static_cast<uint8_t>(count);
}

std::array<uint8_t, 3> intern_shades(VoxelPalette& palette, RGB color, uint8_t material) {
    std::array<uint8_t, 3> shades{};
    size_t next = 0;
    for (const float light : {0.9F, 1.0F, 1.1F}) {
        const RGB shade = colour::unpacked(colour::scaled(colour::rgb(color), light));
        shades[next++] = intern(palette, shade, material);
    }
    return shades;
}

bool ensure_rotation(VoxelChunk& chunk, const ChunkCells& cells, int rotation) {
    const auto bit = static_cast<uint8_t>(1 << rotation);
    if (chunk.built & bit) return false;
    chunk.built |= bit;
    const FilledLayers layers = filled_layers(cells, rotation);
    const TurnedPlane plane = turned_plane(rotation, CHUNK, CHUNK);
    thread_local std::array<VisibleVoxel, CHUNK_CELLS> found; // kept: clearing it takes longer than filling it
    size_t count = 0;
    for (int y = 0; y < CHUNK; ++y) {
        const auto& layer = layers[static_cast<size_t>(y)];
        const auto& above = layers[static_cast<size_t>(y) + 1];
        for (int z = 0; z < CHUNK; ++z) {
            const auto row = static_cast<size_t>(z) + 1;
            const RowView view{layer[row], layer[row + 1], above[row], above[row - 1], above[row + 1]};
            // Treats the cells beyond the chunk as filled. What is missing from `inside` can be
            // seen only across the chunk's border, and is marked so that a filled neighbour chunk
            // can be taken into account.
            const RowView border{1U << (CHUNK + 1), z == CHUNK - 1 ? ~0U : 0, y == CHUNK - 1 ? ~0U : 0, 0, 0};
            const uint32_t inside = view.seen(border);
            for (uint32_t seen = view.seen({}); seen != 0; seen &= seen - 1) { // few cells of most chunks
                const int x = std::countr_zero(seen) - 1;
                const int faces = view.faces(x) | (inside >> (x + 1) & 1 ? 0 : VisibleVoxel::AT_BORDER);
                found[count++] = {static_cast<uint8_t>(x),
                                  static_cast<uint8_t>(y),
                                  static_cast<uint8_t>(z),
                                  cells[static_cast<size_t>(y) * 256 + plane.at(x, z)],
                                  static_cast<uint8_t>(faces),
                                  view.shade(x)};
            }
        }
    }
    chunk.visible[static_cast<size_t>(rotation)].assign(found.begin(), found.begin() + static_cast<ptrdiff_t>(count));
    return true;
}

} // namespace voxel_engine
