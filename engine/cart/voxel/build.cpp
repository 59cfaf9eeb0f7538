// Builds the voxel world of a cart. Everything that looks random in it is a hash of a place, so the same cart always
// gives the same world.
#include "engine/cart/voxel/build.h"

#include "engine/base/core_worker.h"
#include "engine/cart/voxel/voxel_cart.h"
#include "engine/render/load_progress.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <unordered_map>

namespace voxel_cart {

namespace {

// --- Size ---

float highest_ground(const CartTerrain& terrain) {
    float highest = 0;
    for (const TerrainPlateau& plateau : terrain.plateaus) highest = std::fmax(highest, plateau.h);
    for (const TerrainRamp& ramp : terrain.ramps) highest = std::fmax(highest, std::fmax(ramp.h0, ramp.h1));
    for (const TerrainHill& hill : terrain.hills) highest = std::fmax(highest, hill.h);
    return highest;
}

int chunks_for(float units) { return num::to_i32(std::ceil(units * VoxelBuild::UNIT / CHUNK)); }

// --- Colours ---

struct Colour {
    size_t place; // in the shades
    RGB colour;
    uint8_t material = 0;
};

constexpr uint8_t LEAFY = 1;

constexpr Colour FIRST_SHADES[] = {
    {VoxelShades::EARTH, {0x70, 0x58, 0x42}},
    {VoxelShades::BLOCK, {0xA2, 0xA0, 0xA4}},
    {VoxelShades::BLOCK_EDGE, {0x6A, 0x68, 0x72}},
    {VoxelShades::BLOCK_RIM, {0xC8, 0xC6, 0xC4}},
    {VoxelShades::BLOCK_CAP, {0x8C, 0xB4, 0x3E}},
    {VoxelShades::WATER, {0x46, 0xA0, 0xC4}, voxel_material::STRIPES},
    {VoxelShades::WOOD, {0x8C, 0x64, 0x40}},
    {VoxelShades::PINE_TRUNK, {0x5C, 0x40, 0x2E}},
    {VoxelShades::LEAVES, {0x46, 0x84, 0x3E}, LEAFY},
    {VoxelShades::PINE_NEEDLES, {0x2C, 0x66, 0x48}, LEAFY},
};

constexpr Colour SINGLE_COLOURS[] = {
    {VoxelShades::GLOW, {0xFF, 0xD2, 0x7E}, voxel_material::EMISSIVE},
    {VoxelShades::IRON, {0x3E, 0x3C, 0x42}},
    {VoxelShades::PETALS, {0xF6, 0xF4, 0xEC}},
    {VoxelShades::FLOWER_HEART, {0xF6, 0xCC, 0x46}},
};

constexpr Colour LAST_SHADES[] = {
    {VoxelShades::SNOW, {0xE8, 0xEE, 0xF4}},
    {VoxelShades::GRAVEL, {0xA4, 0x98, 0x86}},
    {VoxelShades::WHEAT, {0xEA, 0xC4, 0x4E}, LEAFY},
    {VoxelShades::BATH_WATER, {0x5C, 0xB2, 0xB8}, voxel_material::STRIPES},
};

void add_shades(VoxelBuild& build, const Colour& colour) {
    const std::array<uint8_t, 3> shades = voxel_engine::intern_shades(build.palette, colour.colour, colour.material);
    std::ranges::copy(shades, &build.shades.at[colour.place]);
}

// The order gives every colour its place in the palette.
void fill_shades(VoxelBuild& build) {
    const CartArena& arena = build.record.arena;
    add_shades(build, {VoxelShades::GROUND, arena.base});
    add_shades(build, {VoxelShades::GROUND_PATCH, arena.accent});
    add_shades(build, {VoxelShades::TUFT, colour::unpacked(colour::scaled(colour::rgb(arena.accent), 1.04F))});
    for (const Colour& colour : FIRST_SHADES) add_shades(build, colour);
    for (const Colour& colour : SINGLE_COLOURS) {
        build.shades.at[colour.place] = voxel_engine::intern(build.palette, colour.colour, colour.material);
    }
    for (const Colour& colour : LAST_SHADES) add_shades(build, colour);
}

void gather_pools(VoxelBuild& build) {
    for (const CartProp& prop : build.record.props) {
        if (prop.kind == PropKind::pond || prop.kind == PropKind::fountain) build.pools.push_back(&prop);
    }
}

// --- The volume ---

// FNV-1a over words in place of bytes.
uint64_t content_hash(const ChunkCells& cells) {
    uint64_t hash = 0xCBF29CE484222325;
    for (size_t i = 0; i < cells.size(); i += sizeof(uint64_t)) {
        uint64_t word = 0;
        std::memcpy(&word, &cells[i], sizeof word);
        hash = (hash ^ word) * 0x100000001B3;
    }
    return hash;
}

bool is_empty(const ChunkCells& cells) {
    return std::ranges::all_of(cells, [](uint8_t cell) { return cell == 0; });
}

// Gives equal chunks one id.
class ChunkStore {
public:
    explicit ChunkStore(VoxelVolume& volume) : volume_(volume) {}

    uint16_t id_of(const ChunkCells& cells) {
        const uint64_t hash = content_hash(cells);
        const auto [first, last] = known_.equal_range(hash);
        for (auto entry = first; entry != last; ++entry) {
            if (volume_.cells[entry->second - 1U] == cells) return entry->second;
        }
        return known_.emplace(hash, volume_.store_chunk(cells))->second;
    }

private:
    VoxelVolume& volume_;
    std::unordered_multimap<uint64_t, uint16_t> known_;
};

struct Silhouette {
    int top = 0; // one more than the height of the highest voxel that throws a shadow
    bool eaves = false;
};

// Eaves throw none, or no wall would ever be in the sun: runs of one or two voxels with air below.
Silhouette silhouette_of(const VoxelVolume& volume, int x, int z) {
    constexpr int THIN = 2;
    Silhouette found;
    const auto look_below = [&] {
        if (found.top == 0) return;
        found.eaves = true;
        found.top = 0;
    };
    for (int layer = volume.chunks_y - 1; layer >= 0; --layer) {
        const int cell = (layer * volume.chunks_z + z / CHUNK) * volume.chunks_x + x / CHUNK;
        const uint16_t id = volume.chunk_ids[static_cast<size_t>(cell)];
        if (id == 0) {
            look_below();
            continue;
        }
        for (int y = CHUNK - 1; y >= 0; --y) {
            const int height = layer * CHUNK + y;
            if (volume.cells[id - 1U][cell_index(x % CHUNK, y, z % CHUNK)] == 0) {
                look_below();
                continue;
            }
            if (found.top == 0) found.top = height + 1;
            if (found.top - height > THIN) return found;
        }
    }
    return found;
}

// The sun stands low at the small end of x: every column throws a shadow along its row. A wall along a row would stand
// in its own; it gets the light that falls in under the eaves beside it.
void cast_shadows(VoxelVolume& volume) {
    constexpr float SLOPE = 0.55F;
    const int width = volume.chunks_x * CHUNK;
    const int depth = volume.chunks_z * CHUNK;
    volume.heights.resize(static_cast<size_t>(width * depth));
    std::vector<uint8_t> eaves(volume.heights.size());
    const auto cast_rows = [&](int from, int to) {
        auto i = static_cast<size_t>(from * width);
        for (int z = from; z < to; ++z) {
            float shadow = 0;
            for (int x = 0; x < width; ++x, ++i) {
                const Silhouette column = silhouette_of(volume, x, z);
                volume.heights[i] = num::to<uint16_t>(shadow);
                eaves[i] = column.eaves;
                shadow = std::fmax(static_cast<float>(column.top), shadow) - SLOPE;
            }
        }
    };
    pixel_core::share_work([&] { cast_rows(0, depth / 2); }, [&] { cast_rows(depth / 2, depth); });
    const auto row = static_cast<size_t>(width);
    for (size_t i = row; i + row < eaves.size(); ++i) {
        if (!eaves[i]) continue;
        for (const size_t beside : {i - row, i + row}) {
            if (!eaves[beside]) volume.heights[beside] = std::min(volume.heights[beside], volume.heights[i]);
        }
    }
}

// Empties the grid on the way: a large world fits into the handheld's memory once.
VoxelVolume make_volume(VoxelBuild& build) {
    VoxelVolume volume(build.grid.width / CHUNK, build.grid.height / CHUNK, build.grid.depth / CHUNK);
    volume.palette = std::move(build.palette);
    const auto filled = std::ranges::count_if(build.grid.chunks, [](const auto& chunk) { return chunk != nullptr; });
    const size_t models = build.record.entities.size() + 3;
    volume.cells.reserve(static_cast<size_t>(filled) + models);

    ChunkStore store(volume);
    for (size_t cell = 0; cell < build.grid.chunks.size(); ++cell) {
        const std::unique_ptr<ChunkCells> chunk = std::move(build.grid.chunks[cell]);
        if (chunk && !is_empty(*chunk)) volume.chunk_ids[cell] = store.id_of(*chunk);
    }
    cast_shadows(volume);
    return volume;
}

// --- Models ---

uint16_t add_model(VoxelVolume& volume, const ChunkCells& cells) {
    const uint16_t id = volume.add_chunk(cells);
    for (int rotation = 1; rotation < 4; ++rotation) {
        voxel_engine::ensure_rotation(volume.chunks[id - 1U], cells, rotation);
    }
    return id;
}

uint16_t add_player_model(VoxelVolume& volume, const CartRecord& record, bool stride) {
    const FigurePalette& palette = record.player.palette;
    const VoxelFigureColours colours = {palette.shirt, palette.stripe, palette.legs, palette.hair, palette.skin};
    ChunkCells cells{};
    build_figure_model(cells, volume.palette, colours, stride, record.skin_at(record.player.skin).get());
    return add_model(volume, cells);
}

void add_models(VoxelWorld& world, const VoxelBuild& build) {
    VoxelVolume& volume = world.volume;
    const CartRecord& record = build.record;
    world.player_model = add_player_model(volume, record, false);
    world.player_stride_model = add_player_model(volume, record, true);
    for (const CartEntity& entity : record.entities) {
        const uint16_t id = add_model(volume, build_entity_model(volume.palette, entity, record.skins));
        const bool rests = entity.role == EntityRole::pickup || entity.role == EntityRole::goal;
        world.entity_models.push_back(id);
        world.entity_stride_models.push_back(rests ? id : uint16_t{0});
    }
    if (!build.windmill_hubs.empty()) {
        world.sail_model = add_model(volume, build_sail_model(volume.palette, build.shades));
    }
}

// The first colours of the world in three lights.
CorePalette make_core_palette(const VoxelPalette& palette) {
    constexpr size_t COLOURS = 80;
    std::vector<uint32_t> colours;
    for (size_t i = 1; i < std::min(palette.colors.size(), COLOURS + 1); ++i) {
        for (const float light : {0.4F, 0.7F, 1.0F}) {
            colours.push_back(colour::swap_red_blue(colour::scaled(colour::rgb(palette.colors[i]), light)));
        }
    }
    return CorePalette::build(colours);
}

} // namespace

VoxelBuild start_build(const CartRecord& record) {
    constexpr int MARGINS = 2 * VoxelBuild::MARGIN / CHUNK;
    const float half_w = num::clamp(record.arena.half_w, 3.0F, 24.0F);
    const float half_h = num::clamp(record.arena.half_h, 3.0F, 18.0F);
    constexpr int FLAT = 4; // layers of a world without heights
    const int layers = std::min(chunks_for(highest_ground(record.terrain)), VoxelBuild::MAX_LAYERS - FLAT) + FLAT;
    VoxelBuild build{.record = record,
                     .grid = {chunks_for(half_w * 2) + MARGINS, layers, chunks_for(half_h * 2) + MARGINS},
                     .half_w = half_w,
                     .half_h = half_h};
    fill_shades(build);
    gather_pools(build);
    return build;
}

VoxelWorld build_world(const CartRecord& record) {
    report_load_progress(0);
    VoxelBuild build = start_build(record);
    write_ground(build);
    report_load_progress(0.3F);
    write_props(build);
    report_load_progress(0.4F);

    VoxelWorld world(make_volume(build));
    report_load_progress(0.6F);
    add_models(world, build);
    world.palette = make_core_palette(world.volume.palette);
    world.effect_points = std::move(build.effect_points);
    world.windmill_hubs = std::move(build.windmill_hubs);
    world.half_w = build.half_w;
    world.half_d = build.half_h;
    world.time_of_day = record.time_of_day;
    set_light_preset(world);

    // The first frame needs one view; the others are baked during play.
    world.bake_view(0);
    report_load_progress(1);
    world.rotation_queue = {1, 3, 2};
    return world;
}

} // namespace voxel_cart
