#include "engine/voxel_engine/bake.h"

#include "engine/base/core_worker.h"
#include "engine/base/result.h"

#include <algorithm>
#include <span>

namespace {

// On each core.
constexpr uint32_t CELLS_PER_STEP = 400;
constexpr uint32_t CHUNKS_PER_STEP = 64; // of those that have to be turned
constexpr uint32_t ROWS_PER_STEP = 5;

// The grid as a view sees it: columns along x', rows along z'.
struct TurnedGrid {
    const VoxelVolume& volume;
    int rotation;
    TurnedPlane chunks = turned_plane(rotation, volume.chunks_x, volume.chunks_z);
    TurnedPlane heights = turned_plane(rotation, volume.chunks_x * CHUNK, volume.chunks_z * CHUNK);
    int columns = rotation % 2 == 0 ? volume.chunks_x : volume.chunks_z;
    int rows = rotation % 2 == 0 ? volume.chunks_z : volume.chunks_x;

    // The place of a cell in the volume's lists.
    size_t cell(int column, int row, int layer) const {
        return static_cast<size_t>(layer * columns * rows) + chunks.at(column, row);
    }
    bool solid(int column, int row, int layer) const {
        if (column >= columns || row >= rows || layer >= volume.chunks_y) return false;
        const uint16_t id = volume.chunk_ids[cell(column, row, layer)];
        return id != 0 && volume.chunks[id - 1U].solid;
    }
    // Nothing of it can be seen past its solid neighbours.
    bool hidden(int column, int row, int layer) const {
        return solid(column, row, layer) && solid(column + 1, row, layer) && solid(column, row, layer + 1) &&
               solid(column, row + 1, layer);
    }
    bool sunlit(int x, int y, int z) const {
        return volume.heights.empty() || y + 1 >= volume.heights[heights.at(x, z)];
    }
};

// A chunk as a view sees it; without cells it is empty.
struct TurnedChunk {
    const ChunkCells* cells = nullptr;
    TurnedPlane plane{};

    bool filled(int x, int y, int z) const {
        return cells != nullptr && (*cells)[static_cast<size_t>(y) * 256 + plane.at(x, z)] != 0;
    }
};

TurnedChunk chunk_at(const TurnedGrid& grid, int column, int row, int layer) {
    const VoxelVolume& volume = grid.volume;
    if (column >= grid.columns || row >= grid.rows || layer >= volume.chunks_y) return {};
    const size_t cell = grid.cell(column, row, layer);
    const uint16_t id = volume.chunk_ids[cell];
    if (id == 0) return {};
    return {&volume.cells[id - 1U], turned_plane(grid.rotation + volume.rotations[cell], CHUNK, CHUNK)};
}

// The chunks behind the three sides of one that can be seen.
struct Neighbours {
    TurnedChunk above;
    TurnedChunk right; // toward +x
    TurnedChunk front; // toward +z

    // Whether they cover all faces of a voxel.
    bool hide(const VisibleVoxel& voxel) const {
        if (!(voxel.faces & VisibleVoxel::AT_BORDER)) return false;
        return (!(voxel.faces & 1) || above.filled(voxel.x, 0, voxel.z)) &&
               (!(voxel.faces & 2) || right.filled(0, voxel.y, voxel.z)) &&
               (!(voxel.faces & 4) || front.filled(voxel.x, voxel.y, 0));
    }
};

// The voxels of a chunk that may reach into a rectangle's rows. `foot`: the row of its lowest ones at the back; those
// further in front begin up to 15 rows lower, and each covers two.
std::span<const VisibleVoxel> at_rows_of(const VoxelRect& rect, int foot, std::span<const VisibleVoxel> voxels) {
    const auto from = std::ranges::lower_bound(voxels, foot - rect.y1 + 1, {}, &VisibleVoxel::y);
    const auto to = std::ranges::upper_bound(from, voxels.end(), foot + CHUNK - rect.y0, {}, &VisibleVoxel::y);
    return {from, to};
}

// Returns how many voxels it has drawn.
uint32_t draw_chunk(VoxelView& view, const VoxelRect& rect, const TurnedGrid& grid, int column, int row, int layer) {
    uint32_t drawn = 0;
    const VoxelVolume& volume = grid.volume;
    const size_t cell = grid.cell(column, row, layer);
    const Neighbours neighbours{chunk_at(grid, column, row, layer + 1), chunk_at(grid, column + 1, row, layer),
                                chunk_at(grid, column, row + 1, layer)};
    const int foot = view.origin_y + CHUNK / 2 * (column + row) - CHUNK * layer;
    const auto& voxels = volume.visible(volume.chunk_ids[cell], view.rotation + volume.rotations[cell]);
    for (const VisibleVoxel& voxel : at_rows_of(rect, foot, voxels)) {
        const int x = CHUNK * column + voxel.x;
        const int y = CHUNK * layer + voxel.y;
        const int z = CHUNK * row + voxel.z;
        const int sx = view.origin_x + x - z;
        const int sy = view.origin_y + ((x + z) >> 1) - y;
        if (sx >= rect.x1 || sy >= rect.y1 || sx + 2 <= rect.x0 || sy + 2 <= rect.y0) continue;
        if (neighbours.hide(voxel)) continue;
        ++drawn;
        voxel::splat(*view.cache, rect, voxel, sx, sy, x + y + z + 1, grid.sunlit(x, y, z));
    }
    return drawn;
}

struct CellRange {
    uint32_t from;
    uint32_t to;
    uint32_t most = UINT32_MAX; // chunks to turn
};

// Turns the wanted chunks of some grid cells, by id, and returns the cell that comes next.
uint32_t turn_cells(VoxelVolume& volume, int rotation, CellRange cells, auto wanted) {
    const TurnedGrid grid{volume, rotation};
    const auto columns = static_cast<uint32_t>(grid.columns);
    const auto rows = static_cast<uint32_t>(grid.rows);
    uint32_t turned = 0;
    uint32_t next = cells.from;
    for (; next < cells.to && turned < cells.most; ++next) {
        const auto column = static_cast<int>(next % columns);
        const auto row = static_cast<int>(next / columns % rows);
        const auto layer = static_cast<int>(next / columns / rows);
        const size_t cell = grid.cell(column, row, layer);
        const uint16_t id = volume.chunk_ids[cell];
        if (id == 0 || !wanted(id) || grid.hidden(column, row, layer)) continue;
        const int turns = (rotation + volume.rotations[cell]) & 3;
        turned += voxel_engine::ensure_rotation(volume.chunks.at(id - 1U), volume.cells[id - 1U], turns);
    }
    return next;
}

void clear_region(VoxelViewCache& cache, const VoxelRect& rect) {
    for (int y = rect.y0; y < rect.y1; ++y) {
        const auto row = static_cast<ptrdiff_t>(y) * cache.width;
        std::fill(cache.value.begin() + row + rect.x0, cache.value.begin() + row + rect.x1, 0);
        std::fill(cache.depth.begin() + row + rect.x0, cache.depth.begin() + row + rect.x1, 0);
    }
}

} // namespace

uint32_t VoxelWorld::bake_region(VoxelView& view, VoxelRect rect) {
    VoxelViewCache& cache = *view.cache;
    rect = {std::max(rect.x0, 0), std::max(rect.y0, 0), std::min(rect.x1, static_cast<int>(cache.width)),
            std::min(rect.y1, static_cast<int>(cache.height))};
    clear_region(cache, rect);
    uint32_t drawn = 0;
    const TurnedGrid grid{volume, view.rotation};
    for (int layer = 0; layer < volume.chunks_y; ++layer) {
        for (int row = 0; row < grid.rows; ++row) {
            for (int column = 0; column < grid.columns; ++column) {
                if (volume.chunk_ids[grid.cell(column, row, layer)] == 0) continue;
                const int left = view.origin_x + 16 * (column - row) - 15;
                const int top = view.origin_y + 8 * (column + row) - 16 * layer - 15;
                if (left >= rect.x1 || left + 32 <= rect.x0 || top >= rect.y1 || top + 32 <= rect.y0) continue;
                if (!grid.hidden(column, row, layer)) drawn += draw_chunk(view, rect, grid, column, row, layer);
            }
        }
    }
    return drawn;
}

void VoxelWorld::create_view(int rotation) {
    const int side = volume.chunks_x + volume.chunks_z;
    VoxelView& view = views[static_cast<size_t>(rotation)];
    const int height = side * 8 + volume.chunks_y * 16 + 4;
    view.cache.emplace(static_cast<uint32_t>(side * 16 + 4), static_cast<uint32_t>(height));
    view.origin_x = (rotation % 2 == 0 ? volume.chunks_z : volume.chunks_x) * 16 + 1;
    view.origin_y = volume.chunks_y * 16 + 1;
    view.drawn = 0;
    view.rotation = static_cast<uint8_t>(rotation);
}

// Each core turns every second chunk.
uint32_t VoxelWorld::turn_chunks(int rotation, uint32_t from, uint32_t to, uint32_t most) {
    std::array<uint32_t, 2> next{};
    const auto turn_half = [&](size_t half) {
        next[half] = turn_cells(volume, rotation, {from, to, most}, [=](uint16_t id) { return id % 2 == half; });
    };
    pixel_core::share_work([&] { turn_half(0); }, [&] { turn_half(1); });
    return std::min(next[0], next[1]);
}

void VoxelWorld::bake_rows(VoxelView& view, uint32_t from, uint32_t to) {
    const auto width = static_cast<int>(view.cache->width);
    const auto first = static_cast<int>(from);
    const auto last = static_cast<int>(to);
    const int middle = (first + last) / 2;
    uint32_t lower = 0;
    pixel_core::share_work([&] { view.drawn = bake_region(view, {0, first, width, middle}); },
                           [&] { lower = bake_region(view, {0, middle, width, last}); });
    view.drawn += lower;
}

void VoxelWorld::bake_step(uint32_t parts) {
    if (rotation_queue.empty()) return;
    const int next = rotation_queue.front();
    if (next > 3) stop_program("voxel bake: no such view");
    VoxelView& view = views[static_cast<size_t>(next)];
    const auto cells = static_cast<uint32_t>(volume.chunk_ids.size());

    if (chunk_cursor < cells) {
        const uint32_t end = std::min(chunk_cursor + CELLS_PER_STEP * parts, cells);
        chunk_cursor = turn_chunks(next, chunk_cursor, end, CHUNKS_PER_STEP * parts);
        return;
    }
    if (!view.cache) create_view(next);
    const uint32_t end = std::min(view.cache->height, row_cursor + 2 * ROWS_PER_STEP * parts);
    bake_rows(view, row_cursor, end);
    row_cursor = end;
    if (row_cursor < view.cache->height) return;

    rotation_queue.erase(rotation_queue.begin());
    chunk_cursor = row_cursor = 0;
    trim_chunk_copies();
    // Only bakes look at the cells, which take up to 20 MB. An empty list in braces would keep their room.
    if (rotation_queue.empty()) volume.cells = std::vector<ChunkCells>();
}

void VoxelWorld::bake_next(uint8_t side) {
    if (!rotation_queue.empty()) {
        if (rotation_queue.front() == side) return;
        views.at(rotation_queue.front()).cache.reset();
    }
    std::erase(rotation_queue, side);
    rotation_queue.insert(rotation_queue.begin(), side);
    chunk_cursor = row_cursor = 0;
}

void VoxelWorld::bake_view(int rotation) {
    turn_chunks(rotation, 0, static_cast<uint32_t>(volume.chunk_ids.size()));
    create_view(rotation);
    VoxelView& view = views[static_cast<size_t>(rotation)];
    bake_rows(view, 0, view.cache->height);
    trim_chunk_copies();
}

void VoxelWorld::trim_chunk_copies() {
    std::vector<bool> moves(volume.chunks.size() + 1, false);
    const auto keep = [&](uint16_t id) { moves.at(id) = true; };
    std::ranges::for_each(entity_models, keep);
    std::ranges::for_each(entity_stride_models, keep);
    keep(player_model);
    keep(player_stride_model);
    keep(sail_model.value_or(0));
    for (size_t i = 0; i < volume.chunks.size(); ++i) {
        if (moves[i + 1]) continue;
        volume.chunks[i].visible = {};
        volume.chunks[i].built = 0;
    }
}
