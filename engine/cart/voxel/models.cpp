// The small models of what moves in a voxel cart: one chunk each, standing on its floor and facing +x.
#include "engine/cart/voxel/build.h"

#include "engine/base/number.h"

#include <algorithm>
#include <cmath>

namespace voxel_cart {

namespace {

using voxel_engine::cell_hash;
using voxel_engine::fill_chunk_box;
using voxel_engine::intern;
using voxel_engine::intern_shades;
using Shades = std::array<uint8_t, 3>;

struct ModelColours {
    VoxelPalette& palette;
    RGB color;
    Shades body;
    uint8_t white;
    uint8_t dark;
};

void fill(ChunkCells& cells, VoxelPoint low, VoxelPoint high, uint8_t colour) {
    fill_chunk_box(cells, low, high, {&colour, 1});
}

// Calls `visit(x, y, z)` for every cell of the chunk.
template <class Visit>
void for_cells(Visit visit) {
    for (int y = 0; y < CHUNK; ++y) {
        for (int z = 0; z < CHUNK; ++z) {
            for (int x = 0; x < CHUNK; ++x) visit(x, y, z);
        }
    }
}

// --- Things ---

void build_ball(ChunkCells& cells, const ModelColours& colours) {
    for_cells([&](int x, int y, int z) {
        const Vec3 offset{static_cast<float>(x) - 7.5F, static_cast<float>(y) - 5.5F, static_cast<float>(z) - 7.5F};
        if (length(offset) <= 5.6F) cells[cell_index(x, y, z)] = colours.body[cell_hash(x, y, z) % 3];
    });
}

void build_cube(ChunkCells& cells, const ModelColours& colours) {
    fill_chunk_box(cells, {3, 0, 3}, {12, 9, 12}, colours.body);
}

void build_coin(ChunkCells& cells, const ModelColours& colours) {
    const Shades gold = intern_shades(colours.palette, colours.color, voxel_material::EMISSIVE);
    fill_chunk_box(cells, {5, 3, 7}, {10, 10, 8}, gold);
    fill_chunk_box(cells, {6, 2, 7}, {9, 11, 8}, gold);
}

struct Prism {
    int x;
    int z;
    int height;
    int half_width;
};

constexpr Prism PRISMS[] = {{8, 8, 12, 2}, {5, 9, 7, 1}, {10, 6, 8, 1}};

void build_crystals(ChunkCells& cells, const ModelColours& colours) {
    const auto scaled = [&](float factor) {
        return colour::unpacked(colour::scaled(colour::rgb(colours.color), factor));
    };
    const uint8_t dark = intern(colours.palette, scaled(0.55F));
    const uint8_t middle = intern(colours.palette, scaled(0.8F));
    const uint8_t tip = intern(colours.palette, colours.color, voxel_material::SPARKLE);
    for (const Prism& prism : PRISMS) {
        const auto [x, z, height, half] = prism;
        const int shaft = height - 3;
        fill(cells, {x - half, 1, z - half}, {x + half, shaft, z + half}, dark);
        fill(cells, {x, 1, z}, {x + half, shaft, z + half}, middle);
        fill(cells, {x - half, shaft + 1, z - half}, {x + half, shaft + 2, z + half}, tip);
        fill(cells, {x - half + 1, height, z - half + 1}, {x + half - 1, height, z + half - 1}, tip);
    }
}

// --- Creatures ---

void build_slime(ChunkCells& cells, const ModelColours& colours) {
    for (int step = 0; step < 4; ++step) {
        fill_chunk_box(cells, {3 + step, 2 * step, 3 + step}, {12 - step, 2 * step + 1, 12 - step}, colours.body);
    }
    fill(cells, {12, 4, 6}, {12, 5, 6}, colours.white);
    fill(cells, {12, 4, 9}, {12, 5, 9}, colours.white);
}

void build_spike(ChunkCells& cells, const ModelColours& colours) {
    for (int step = 0; step < 6; ++step) {
        fill_chunk_box(cells, {3 + step, 2 * step, 3 + step}, {13 - step, 2 * step + 1, 13 - step}, colours.body);
    }
}

void build_humanoid(ChunkCells& cells, const ModelColours& colours) {
    fill(cells, {6, 0, 6}, {9, 4, 9}, colours.dark);
    fill_chunk_box(cells, {5, 5, 5}, {10, 10, 10}, colours.body);
    fill(cells, {6, 11, 6}, {9, 14, 9}, intern(colours.palette, {0xE2, 0xB4, 0x90}));
}

// From 0 to 255: how ragged the skin is at a cell.
uint32_t raggedness(int x, int y, int z) {
    return voxel_engine::mix_hash(static_cast<uint32_t>(y) * 0x8842A8C3 ^ static_cast<uint32_t>(z) * 0xF7857F9B ^
                                  static_cast<uint32_t>(x) * 0xDF8EE6D5) & 0xFF;
}

void build_critter(ChunkCells& cells, const ModelColours& colours) {
    const auto square = [](float value) { return value * value; };
    for_cells([&](int x, int y, int z) {
        const float distance = square((static_cast<float>(x) + 0.5F - 8) / 5) +
                               square((static_cast<float>(y) + 0.5F - 6) / 4.5F) +
                               square((static_cast<float>(z) + 0.5F - 8) / 4.5F);
        if (distance > 1 - 0.12F * static_cast<float>(raggedness(x, y, z)) / 255) return;
        cells[cell_index(x, y, z)] = colours.body[cell_hash(x, y, z) % 3];
    });
    for (const int x : {5, 10}) {
        for (const int z : {5, 10}) fill(cells, {x, 0, z}, {x, 2, z}, colours.dark);
    }
    for (const int z : {6, 9}) {
        fill(cells, {12, 7, z}, {12, 8, z}, colours.white);
        fill(cells, {13, 7, z}, {13, 7, z}, colours.dark);
    }
}

// --- Which shape an entity has ---

using ModelBuilder = void (*)(ChunkCells&, const ModelColours&);

ModelBuilder creature_of(const CartEntity& entity) {
    if (entity.look == EntityLook::blob) return build_slime;
    if (entity.look == EntityLook::spike) return build_spike;
    const bool person = entity.role == EntityRole::npc || entity.role == EntityRole::unit;
    return person || entity.look == EntityLook::figure ? build_humanoid : build_critter;
}

ModelBuilder builder_of(const CartEntity& entity) {
    const bool prize = entity.role == EntityRole::pickup || entity.role == EntityRole::goal;
    if (!prize && entity.role != EntityRole::ball) return creature_of(entity);

    const EntityLook look = entity.look;
    const bool round = look == EntityLook::orb || look == EntityLook::heart;
    if (round || entity.is(ItemKind::fruit) || entity.is(ItemKind::ball)) return build_ball;
    if (look == EntityLook::box || entity.is(ItemKind::chest)) return build_cube;
    if (!prize) return creature_of(entity);
    return look == EntityLook::gem || look == EntityLook::star ? build_crystals : build_coin;
}

bool is_wrapped_upright(const CartEntity& entity) {
    return entity.role == EntityRole::npc || entity.role == EntityRole::unit || entity.look == EntityLook::figure ||
           entity.look == EntityLook::creature;
}

} // namespace

ChunkCells build_entity_model(VoxelPalette& palette, const CartEntity& entity,
                              const std::vector<std::shared_ptr<const SkinTexture>>& skins) {
    // The order in which colours enter the palette decides which ones a full palette replaces.
    const Shades body = intern_shades(palette, entity.color);
    const uint8_t white = intern(palette, {0xFA, 0xFA, 0xF6});
    const uint8_t dark = intern(palette, {0x18, 0x14, 0x1A});
    const ModelColours colours{palette, entity.color, body, white, dark};
    ChunkCells cells{};
    builder_of(entity)(cells, colours);
    if (entity.skin >= 1 && entity.skin <= skins.size()) {
        wrap_skin(cells, palette, *skins[entity.skin - 1U], body, is_wrapped_upright(entity));
    }
    return cells;
}

ChunkCells build_sail_model(VoxelPalette& palette, const VoxelShades& shades) {
    ChunkCells cells{};
    fill(cells, {6, 6, 7}, {9, 9, 8}, intern(palette, {0xFF, 0xE2, 0x9D}));
    fill(cells, {6, 6, 9}, {9, 6, 9}, shades.at[VoxelShades::WOOD]);
    return cells;
}

} // namespace voxel_cart
