#include "engine/voxel_engine/voxel_engine.h"

#include "engine/base/number.h"
#include "engine/base/vec.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <limits>

VoxelVolume::VoxelVolume(int chunks_x, int chunks_y, int chunks_z)
    : chunk_ids(static_cast<size_t>(chunks_x) * static_cast<size_t>(chunks_y) * static_cast<size_t>(chunks_z)),
      rotations(chunk_ids.size()), chunks_x(chunks_x), chunks_y(chunks_y), chunks_z(chunks_z) {}

uint16_t VoxelVolume::add_chunk(const ChunkCells& chunk) {
    VoxelChunk added;
    added.solid = std::ranges::find(chunk, 0) == chunk.end();
    voxel_engine::ensure_rotation(added, chunk, 0);
    cells.push_back(chunk);
    chunks.push_back(std::move(added));
    return static_cast<uint16_t>(chunks.size());
}

VoxelBuildGrid::VoxelBuildGrid(int chunks_x, int chunks_y, int chunks_z)
    : chunks(static_cast<size_t>(chunks_x) * static_cast<size_t>(chunks_y) * static_cast<size_t>(chunks_z)),
      width(chunks_x * CHUNK), height(chunks_y * CHUNK), depth(chunks_z * CHUNK) {}

namespace {

bool inside(const VoxelBuildGrid& grid, int x, int y, int z) {
    return x >= 0 && x < grid.width && y >= 0 && y < grid.height && z >= 0 && z < grid.depth;
}

size_t chunk_at(const VoxelBuildGrid& grid, int x, int y, int z) {
    return static_cast<size_t>((y / CHUNK * (grid.depth / CHUNK) + z / CHUNK) * (grid.width / CHUNK) + x / CHUNK);
}

} // namespace

void VoxelBuildGrid::set(int x, int y, int z, uint8_t value) {
    if (!inside(*this, x, y, z)) return;
    std::unique_ptr<ChunkCells>& chunk = chunks[chunk_at(*this, x, y, z)];
    if (!chunk) {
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

void VoxelBuildGrid::set_column(int x, int z, std::span<const uint8_t> values) {
    const int count = static_cast<int>(values.size());
    for (int y = 0; y < count;) {
        std::unique_ptr<ChunkCells>& chunk = chunks[chunk_at(*this, x, y, z)];
        if (!chunk) chunk = std::make_unique<ChunkCells>();
        for (const int end = std::min(y + CHUNK, count); y < end; ++y) {
            (*chunk)[cell_index(x % CHUNK, y % CHUNK, z % CHUNK)] = values[static_cast<size_t>(y)];
        }
    }
}

void VoxelBuildGrid::set_layers(int layers) {
    const auto layer = static_cast<size_t>((width / CHUNK) * (depth / CHUNK));
    chunks.resize(static_cast<size_t>(layers) * layer);
    height = layers * CHUNK;
}

namespace voxel_engine {

namespace {

// A turned chunk inside a border of empty cells, so that each of its cells has all its neighbours.
constexpr int ROW = CHUNK + 2;
constexpr int LAYER = ROW * ROW;
using TurnedCells = std::array<uint8_t, (CHUNK + 1) * LAYER>;

constexpr int place(int x, int y, int z) { return y * LAYER + (z + 1) * ROW + x + 1; }

// Where a turn puts a layer's first cell, and how far apart neighbours along x and z then lie.
struct Turn {
    int first;
    int along_x;
    int along_z;
};
constexpr int LAST = CHUNK - 1;
constexpr Turn TURNS[] = {{place(0, 0, 0), 1, ROW},
                          {place(LAST, 0, 0), ROW, -1},
                          {place(LAST, 0, LAST), -1, -ROW},
                          {place(0, 0, LAST), -ROW, 1}};

TurnedCells turned(const ChunkCells& cells, int rotation) {
    TurnedCells out{};
    const Turn turn = TURNS[rotation];
    const uint8_t* cell = cells.data();
    for (int y = 0; y < CHUNK; ++y) {
        for (int z = 0; z < CHUNK; ++z) {
            uint8_t* to = &out[static_cast<size_t>(turn.first + y * LAYER + z * turn.along_z)];
            for (int x = 0; x < CHUNK; ++x) to[x * turn.along_x] = *cell++;
        }
    }
    return out;
}

uint8_t exposed_faces(const uint8_t* cell) {
    return static_cast<uint8_t>((cell[LAYER] ? 0 : 1) | (cell[1] ? 0 : 2) | (cell[ROW] ? 0 : 4));
}

uint8_t shade_at(const uint8_t* cell) {
    const uint8_t* above = cell + LAYER;
    int occluders = cell[ROW + 1] != 0;
    for (const int beside : {-ROW - 1, -ROW, -ROW + 1, -1, 1, ROW - 1, ROW, ROW + 1}) occluders += above[beside] != 0;
    return static_cast<uint8_t>(127 - 9 * occluders);
}

// Bit x: the row's cell x is filled. Eight cells at a time: each is folded into its lowest bit, and the product gathers
// these bits in its highest byte.
uint32_t filled_cells(const uint8_t* row) {
    uint32_t filled = 0;
    for (int x = 0; x < CHUNK; x += 8) {
        uint64_t cells = 0;
        std::memcpy(&cells, row + x, sizeof cells);
        cells |= cells >> 4;
        cells |= cells >> 2;
        cells |= cells >> 1;
        filled |= static_cast<uint32_t>((cells & 0x0101010101010101) * 0x0102040810204080 >> 56) << x;
    }
    return filled;
}

float smooth(float t) { return t * t * (3 - 2 * t); }

} // namespace

float value_noise(float x, float z, uint32_t salt) {
    const float left = num::floor(x);
    const float back = num::floor(z);
    const auto column = static_cast<uint32_t>(num::to_i32(left));
    const auto row = static_cast<uint32_t>(num::to_i32(back));
    const auto corner = [&](uint32_t right, uint32_t front) {
        return hash_fraction(mix_hash((column + right) * 0x8DA6B343 ^ (row + front) * 0xCB1AB31F ^ salt));
    };
    const float across = smooth(x - left);
    return mix(mix(corner(0, 0), corner(1, 0), across), mix(corner(0, 1), corner(1, 1), across), smooth(z - back));
}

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

void ensure_rotation(VoxelChunk& chunk, const ChunkCells& cells, int rotation) {
    const auto bit = static_cast<uint8_t>(1 << rotation);
    if (chunk.built & bit) return;
    chunk.built |= bit;
    const TurnedCells view = turned(cells, rotation);
    std::vector<VisibleVoxel>& list = chunk.visible[static_cast<size_t>(rotation)];
    list.clear();
    list.reserve(CHUNK_CELLS / 4);
    for (int y = 0; y < CHUNK; ++y) {
        for (int z = 0; z < CHUNK; ++z) {
            const uint8_t* row = &view[static_cast<size_t>(place(0, y, z))];
            const uint32_t filled = filled_cells(row);
            const uint32_t covered = filled_cells(row + LAYER) & filled_cells(row + ROW) & filled >> 1;
            for (uint32_t seen = filled & ~covered; seen != 0; seen &= seen - 1) { // few cells of most chunks
                const int x = std::countr_zero(seen);
                list.push_back({static_cast<uint8_t>(x), static_cast<uint8_t>(y), static_cast<uint8_t>(z), row[x],
                                exposed_faces(row + x), shade_at(row + x)});
            }
        }
    }
    list.shrink_to_fit();
}

} // namespace voxel_engine
