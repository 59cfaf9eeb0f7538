// The props of a cart as voxels. Every builder raises columns, which are cut to the world before anything is written: a
// wild size costs no more than the cells that it fills.
#include "engine/cart/voxel/build.h"

#include "engine/base/number.h"
#include "engine/base/table.h"
#include "engine/cart/cart_game.h"
#include "engine/cart/stage/stage.h"
#include "engine/record/deck.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace voxel_cart {

namespace {

using voxel_engine::cell_hash;
using voxel_engine::intern_shades;
using Shades = std::array<uint8_t, 3>;

constexpr uint8_t FOLIAGE = 1; // material
constexpr int STOREY = 14;     // voxels

int voxels(float units) { return num::to_i32(units * VoxelBuild::UNIT); }

int floor_div(int a, int b) { return (a >= 0 ? a : a - b + 1) / b; }
int floor_mod(int a, int b) { return a - floor_div(a, b) * b; }

// A prop and where it stands; lengths are in voxels.
struct Stand {
    VoxelBuild& build;
    const CartProp& prop;
    int x;
    int z;
    int y; // of its foot
    int half_x;
    int half_z;
    int height;
    Shades body;

    uint8_t shade(size_t first, int dx, int dy, int dz) const {
        return build.shades.pick(first, cell_hash(dx, dy, dz));
    }
    uint8_t body_shade(int dx, int dy, int dz) const { return body[cell_hash(dx, dy, dz) % 3]; }
};

bool is_in_world(const VoxelBuild& build, int x, int z) {
    return x >= 0 && x < build.grid.width && z >= 0 && z < build.grid.depth;
}

RGB colour_of(const CartProp& prop) {
    return is_kit_kind(prop.kind) && prop.color == RGB{} ? kit::usual_colour(prop.kind) : prop.color;
}

Stand stand_of(VoxelBuild& build, const CartProp& prop) {
    const int x = build.column_x(prop.x);
    const int z = build.column_z(prop.y);
    const int ground = is_in_world(build, x, z) ? build.column(x, z).height : 0;
    const auto [half_x, half_z] = cart::object_half_extents(prop);
    return {
        .build = build,
        .prop = prop,
        .x = x,
        .z = z,
        .y = ground + voxels(prop.z),
        .half_x = std::max(voxels(half_x), 2),
        .half_z = std::max(voxels(half_z), 2),
        .height = voxels(std::fmax(prop.h, 0.3F)),
        .body = intern_shades(build.palette, colour_of(prop)),
    };
}

// Calls `visit(dx, dz, column)` for the columns around the prop.
template <class Visit>
void for_columns(const Stand& at, int half_x, int half_z, Visit visit) {
    const VoxelBuildGrid& grid = at.build.grid;
    const int last_x = std::min(half_x, grid.width - 1 - at.x);
    const int last_z = std::min(half_z, grid.depth - 1 - at.z);
    for (int dz = std::max(-half_z, -at.z); dz <= last_z; ++dz) {
        for (int dx = std::max(-half_x, -at.x); dx <= last_x; ++dx) {
            visit(dx, dz, std::as_const(at.build.column(at.x + dx, at.z + dz)));
        }
    }
}

// Fills cells upward from height y with `colour(j)`; 0 leaves a cell as it is.
template <class Colour>
void raise(const Stand& at, int dx, int dz, int y, int count, Colour colour) {
    VoxelBuildGrid& grid = at.build.grid;
    const int end = std::min(count, grid.height - y);
    for (int j = std::max(-y, 0); j < end; ++j) {
        if (const uint8_t value = colour(j)) grid.set(at.x + dx, y + j, at.z + dz, value);
    }
}

// --- Plants ---

void build_crown(const Stand& at, const Shades& leaves, int trunk, int height) {
    const float radius = std::fmax(0.32F * static_cast<float>(height), 4.0F);
    const int reach = num::to_i32(radius) + 1;
    const int middle = at.y + trunk + reach - 1;
    for_columns(at, reach, reach, [&](int dx, int dz, const VoxelColumn&) {
        raise(at, dx, dz, middle - reach, 2 * reach + 1, [&](int j) {
            const int dy = j - reach;
            const uint32_t hash = cell_hash(dx, dy, dz);
            const float distance = std::sqrt(1.3F * static_cast<float>(dy * dy) + static_cast<float>(dz * dz + dx * dx));
            const bool filled = distance <= radius - 1.6F * voxel_engine::hash_fraction(hash);
            return filled ? leaves[hash % 3] : uint8_t{0};
        });
    });
}

void build_tree(const Stand& at) {
    const RGB color = at.prop.color;
    const std::array<uint8_t, 64>& shades = at.build.shades.at;
    constexpr size_t LEAVES = VoxelShades::LEAVES;
    const Shades leaves = color.g > color.r && color.g > color.b
                              ? intern_shades(at.build.palette, color, FOLIAGE)
                              : Shades{shades[LEAVES], shades[LEAVES + 1], shades[LEAVES + 2]};
    const int height = std::clamp(at.height, 22, 80);
    const int trunk = height * 205 / 512;
    for_columns(at, 1, 1, [&](int dx, int dz, const VoxelColumn&) {
        const int top = dx == 0 || dz == 0 ? trunk + 1 : 3; // the root is flared
        raise(at, dx, dz, at.y + 1, top, [&](int j) { return at.shade(VoxelShades::PINE_TRUNK, dx, j, dz); });
    });
    build_crown(at, leaves, trunk, height);
}

void build_pine(const Stand& at) {
    voxel_engine::write_pine(at.build.grid, at.build.shades, at.x, at.y + 1, at.z, std::clamp(at.height, 28, 110));
}

void build_bush(const Stand& at) {
    const Shades leaves = intern_shades(at.build.palette, at.prop.color, FOLIAGE);
    const auto radius = static_cast<float>(at.half_x);
    voxel_engine::write_blob(at.build.grid, leaves, at.x, at.y, at.z, radius, std::fmax(0.7F * radius, 3.0F), 0.35F);
}

void build_flowers(const Stand& at) {
    constexpr int COUNT = 8;
    constexpr int REACH = 4;
    for (int i = 0; i < COUNT; ++i) {
        const int dx = static_cast<int>(cell_hash(i, 2, 7) % (2 * REACH + 1)) - REACH;
        const int dz = static_cast<int>(cell_hash(i, 4, 3) % (2 * REACH + 1)) - REACH;
        const int x = at.x + dx;
        const int z = at.z + dz;
        if (!is_in_world(at.build, x, z)) continue;
        const int ground = at.build.column(x, z).height;
        VoxelBuildGrid& grid = at.build.grid;
        grid.set(x, ground + 1, z, at.shade(VoxelShades::LEAVES, dx, 0, dz));
        grid.set(x, ground + 2, z, at.build.shades.at[VoxelShades::FLOWER_HEART]);
        for (const int side : {-1, 1}) {
            grid.set(x + side, ground + 2, z, at.body[1]);
            grid.set(x, ground + 2, z + side, at.body[1]);
        }
    }
}

void build_wheat(const Stand& at) {
    const auto half = [](float size) { return std::clamp(num::to_i32(size * 6), 6, 44); };
    for_columns(at, half(at.prop.w), half(at.prop.d), [&](int dx, int dz, const VoxelColumn& column) {
        if (column.water) return;
        const int stalk = 3 + static_cast<int>(cell_hash(dx, 0, dz) % 3);
        raise(at, dx, dz, column.height + 1, stalk, [&](int j) { return at.shade(VoxelShades::WHEAT, dx, j, dz); });
    });
}

// --- Stones, boxes and walls ---

void build_rock(const Stand& at) {
    const float half_height = std::fmax(0.5F * static_cast<float>(at.height), 3.0F);
    voxel_engine::write_blob(at.build.grid, at.body, at.x, at.y - 1, at.z, static_cast<float>(at.half_x), half_height,
                             0.25F);
}

// Whether a row of equal boxes, each at most 21 wide, has a side here.
bool is_side_of_box(int offset, int half) {
    const int width = 2 * half + 1;
    const int boxes = (width + 20) / 21;
    const auto box_at = [&](int place) { return place < 0 ? -1 : place * boxes / width; };
    return box_at(offset + half) != box_at(offset + half - 1) || box_at(offset + half) != box_at(offset + half + 1);
}

// Its colour in a frame of wood along the edges. Where a larger one is in the way, boxes stand side by side.
void build_box(const Stand& at) {
    const int layers = std::clamp(at.height, 4, 16);
    const int half_x = at.prop.solid ? at.half_x : std::min(at.half_x, 10);
    const int half_z = at.prop.solid ? at.half_z : std::min(at.half_z, 10);
    for_columns(at, half_x, half_z, [&](int dx, int dz, const VoxelColumn&) {
        const int sides = is_side_of_box(dx, half_x) + is_side_of_box(dz, half_z);
        raise(at, dx, dz, at.y + 1, layers, [&](int j) {
            const bool edge = sides + (j == 0 || j == layers - 1) >= 2;
            return edge ? at.shade(VoxelShades::WOOD, dx, j, dz) : at.body_shade(dx, j, dz);
        });
    });
}

// One column of blocks, or as many as are in the way.
void build_stone_blocks(const Stand& at) {
    constexpr int SIZE = 8;
    const int count = std::clamp(at.height / SIZE, 1, 8);
    const auto columns = [&](int half, int cells) {
        return at.prop.solid ? std::clamp((2 * half + SIZE / 2) / SIZE, 1, cells / SIZE) : 1;
    };
    const int across = columns(at.half_x, at.build.grid.width);
    const int along = columns(at.half_z, at.build.grid.depth);
    for (int column = 0; column < across * along; ++column) {
        const int x = at.x + SIZE * (column % across) - SIZE * across / 2;
        const int z = at.z + SIZE * (column / across) - SIZE * along / 2;
        for (int i = 0; i < count; ++i) {
            const float cap = i == count - 1 ? 0.7F : 0.0F;
            voxel_engine::write_block(at.build.grid, at.build.shades, x, at.y + SIZE * i, z, SIZE, cap);
        }
    }
}

// Courses of 4 with bricks of 6, shifted by half a brick from course to course.
void build_wall(const Stand& at) {
    const int height = std::clamp(at.height, 8, 40);
    for_columns(at, at.half_x, at.half_z, [&](int dx, int dz, const VoxelColumn& column) {
        raise(at, dx, dz, column.height + 1, height, [&](int j) {
            const bool mortar = j % 4 == 3 || (dx + dz + 3 * (j / 4)) % 6 == 0;
            return mortar ? at.shade(VoxelShades::BLOCK_EDGE, dx, j, dz)
                          : at.body_shade(floor_div(dx, 3), j / 4, floor_div(dz, 3));
        });
    });
}

void build_fence(const Stand& at) {
    for_columns(at, at.half_x, at.half_z, [&](int dx, int dz, const VoxelColumn& column) {
        const bool post = (dx + dz) % 6 == 0;
        raise(at, dx, dz, column.height + 1, 9, [&](int j) {
            return post || j == 4 || j == 8 ? at.shade(VoxelShades::WOOD, dx, j, dz) : uint8_t{0};
        });
    });
}

// --- Houses ---

struct House {
    int half_x;
    int half_z;
    int height; // of the walls
    Shades roof;
    uint8_t window;

    int longer_half() const { return std::max(half_x, half_z); }
};

int storeys_height(const CartProp& prop) { return STOREY * num::clamp<int>(prop.floors, 1, 4); }

House house_of(const Stand& at) {
    const CartProp& prop = at.prop;
    const Shades roof = intern_shades(at.build.palette, prop.roof_color);
    const bool night = at.build.record.time_of_day == TimeOfDay::night;
    return {
        .half_x = std::max(at.half_x, 6),
        .half_z = std::max(at.half_z, 6),
        .height = prop.kind == PropKind::tower ? voxels(std::fmax(prop.h, 2.5F)) : storeys_height(prop),
        .roof = roof,
        .window = night ? at.build.shades.at[VoxelShades::GLOW]
                        : voxel_engine::intern(at.build.palette, {0x3C, 0x46, 0x56}),
    };
}

void build_house_walls(const Stand& at, const House& house) {
    for_columns(at, house.half_x, house.half_z, [&](int dx, int dz, const VoxelColumn&) {
        const bool on_x_face = std::abs(dx) == house.half_x;
        const bool on_z_face = std::abs(dz) == house.half_z;
        if (!on_x_face && !on_z_face) return;
        const bool corner = on_x_face && on_z_face;
        const bool doorway = dz == house.half_z && std::abs(dx) < 3;
        const int along = on_x_face ? dz : dx;
        const int pane = floor_mod(along, 7);
        const bool windows = pane >= 2 && pane <= 4 && std::abs(along) < house.longer_half() - 2;
        raise(at, dx, dz, at.y, house.height, [&](int j) {
            if (doorway && j >= 1 && j <= 8) return at.shade(VoxelShades::WOOD, dx, j, dz);
            if (corner || j < 3) return at.shade(VoxelShades::BLOCK, dx, j, dz);
            const int up = j % STOREY;
            return windows && up >= 5 && up <= 9 ? house.window : at.body_shade(dx, j, dz);
        });
    });
}

// It stands over the walls by 2 and grows narrower by 1 in each layer.
void build_house_roof(const Stand& at, const House& house) {
    const int half_x = house.half_x + 2;
    const int half_z = house.half_z + 2;
    const int layers = std::min(house.longer_half() + 2, 18);
    for_columns(at, half_x, half_z, [&](int dx, int dz, const VoxelColumn&) {
        const int inside = std::min(half_x - std::abs(dx), half_z - std::abs(dz));
        raise(at, dx, dz, at.y + house.height, std::min(layers, inside + 1),
              [&](int j) { return house.roof[cell_hash(dx, j, dz) % 3]; });
    });
}

void build_house(const Stand& at) {
    const House house = house_of(at);
    build_house_walls(at, house);
    build_house_roof(at, house);
}

void build_windmill(const Stand& at) {
    build_house(at);
    std::vector<VoxelPoint>& hubs = at.build.windmill_hubs;
    if (hubs.size() >= 4) return;
    const int y = at.y + storeys_height(at.prop) - 5;
    const int front = at.z + at.half_z;
    for (int z = front; z <= front + 6; ++z) {
        for (int dy = -2; dy <= 2; ++dy) {
            for (int dx = -2; dx <= 2; ++dx) {
                at.build.grid.set(at.x + dx, y + dy, z, at.build.shades.at[VoxelShades::WOOD]);
            }
        }
    }
    hubs.push_back({at.x, y, front + 5});
}

// --- Things along the way ---

void add_effect_point(const Stand& at, int y) {
    at.build.effect_points.push_back({static_cast<float>(at.x), static_cast<float>(y), static_cast<float>(at.z)});
}

void build_lamp(const Stand& at) {
    const uint8_t iron = at.build.shades.at[VoxelShades::IRON];
    const uint8_t glow = at.build.shades.at[VoxelShades::GLOW];
    const int post = std::clamp(at.height, 14, 30);
    const int lantern = at.y + 1 + post;
    raise(at, 0, 0, at.y + 1, post, [&](int) { return iron; });
    for_columns(at, 1, 1, [&](int dx, int dz, const VoxelColumn&) {
        raise(at, dx, dz, lantern, 3, [&](int) { return glow; });
    });
    for_columns(at, 2, 2, [&](int dx, int dz, const VoxelColumn&) {
        raise(at, dx, dz, lantern + 3, 1, [&](int) { return iron; });
    });
    add_effect_point(at, lantern + 1);
}

void build_fountain(const Stand& at) {
    voxel_engine::write_block(at.build.grid, at.build.shades, at.x - 3, at.y, at.z - 3, 6, 0.3F);
    add_effect_point(at, at.y + 7);
}

// The deck lies where bodies walk on it; beyond its ends it runs on along the ground.
void build_bridge(const Stand& at) {
    const Deck deck = deck_of(at.prop);
    const int half_length = voxels(deck.half_length + 1);
    const int half_across = voxels(deck.half_width);
    const int half_x = deck.along_x ? half_length : half_across;
    const int half_z = deck.along_x ? half_across : half_length;
    for_columns(at, half_x, half_z, [&](int dx, int dz, const VoxelColumn&) {
        const float along = static_cast<float>(deck.along_x ? dx : dz) / VoxelBuild::UNIT;
        const float across = std::fabs(static_cast<float>(deck.along_x ? dz : dx)) / VoxelBuild::UNIT;
        const int foot = voxels(deck.height(along)) + 12;
        if (across >= deck.half_width - 0.12F) {
            raise(at, dx, dz, foot, 9, [&](int j) { return at.shade(VoxelShades::BLOCK, dx, j, dz); });
        } else {
            raise(at, dx, dz, foot, 4, [&](int j) {
                return at.shade(j == 3 ? VoxelShades::WOOD : VoxelShades::BLOCK_EDGE, dx, j, dz);
            });
        }
    });
}

void build_flag(const Stand& at) {
    const int pole = std::clamp(at.height, 12, 34);
    raise(at, 0, 0, at.y + 1, pole, [&](int j) { return at.shade(VoxelShades::WOOD, 0, j, 0); });
    for (int dx = 1; dx <= 9; ++dx) {
        for (int j = pole - 6; j <= pole; ++j) {
            at.build.grid.set(at.x + dx, at.y + 1 + j, at.z, at.body_shade(dx, j, 0));
        }
    }
}

void build_mine(const Stand& at) {
    const int height = std::clamp(at.height, 16, 24);
    const int half_x = std::clamp(at.half_x, 10, 18);
    const int half_z = std::clamp(at.half_z, 8, 14);
    for_columns(at, half_x, half_z, [&](int dx, int dz, const VoxelColumn&) {
        const int tunnel = std::abs(dx) < half_x - 4 && dz >= 1 ? height - 5 : 0; // how high it is here
        raise(at, dx, dz, at.y + 1, height, [&](int j) {
            if (j < tunnel) return uint8_t{0};
            return dz == half_z ? at.shade(VoxelShades::WOOD, dx, j, dz)
                                : at.shade(VoxelShades::BLOCK_EDGE, floor_div(dx, 2), j / 2, floor_div(dz, 2));
        });
    });
}

void build_tent(const Stand& at) {
    for_columns(at, at.half_x, at.half_z, [&](int dx, int dz, const VoxelColumn&) {
        raise(at, dx, dz, at.y + 1, std::clamp(at.height, 6, 14), [&](int j) {
            return std::abs(dx) <= std::max(at.half_x - j / 2, 1) ? at.body_shade(dx, j, dz) : uint8_t{0};
        });
    });
}

void build_bath(const Stand& at) {
    const int half_x = std::max(at.half_x, 8);
    const int half_z = std::max(at.half_z, 6);
    for_columns(at, half_x, half_z, [&](int dx, int dz, const VoxelColumn& column) {
        if (std::abs(dx) < half_x - 1 && std::abs(dz) < half_z - 1) {
            raise(at, dx, dz, column.height + 1, 1, [&](int) { return at.shade(VoxelShades::BATH_WATER, dx, 0, dz); });
        } else {
            raise(at, dx, dz, column.height, 3, [&](int j) { return at.shade(VoxelShades::BLOCK, dx, j, dz); });
        }
    });
}

// --- Kinds ---

// nullptr: leaves no voxels. Ponds and mountains are part of the ground.
using Builder = void (*)(const Stand&);
constexpr auto BUILDERS = table_by_kind<PropKind::bath_pool, Builder, PropKind{KIT_KINDS}>({
    {PropKind::tree, build_tree},
    {PropKind::pine, build_pine},
    {PropKind::willow, build_tree},
    {PropKind::banyan, build_tree},
    {PropKind::palm, build_tree},
    {PropKind::bush, build_bush},
    {PropKind::rock, build_rock},
    {PropKind::box, build_box},
    {PropKind::crate, build_box},
    {PropKind::pillar, build_stone_blocks},
    {PropKind::wall, build_wall},
    {PropKind::house, build_house},
    {PropKind::lamp, build_lamp},
    {PropKind::lantern_post, build_lamp},
    {PropKind::fence, build_fence},
    {PropKind::pond, nullptr},
    {PropKind::flower, build_flowers},
    {PropKind::tower, build_house},
    {PropKind::bridge, build_bridge},
    {PropKind::stairs, build_stone_blocks},
    {PropKind::arch, build_stone_blocks},
    {PropKind::chhatri, build_house},
    {PropKind::power_line, nullptr},
    {PropKind::wickets, nullptr},
    {PropKind::doorway, build_house},
    {PropKind::spawn_gap, nullptr},
    {PropKind::banner, build_flag},
    {PropKind::flag, build_flag},
    {PropKind::bunting, build_flag},
    {PropKind::laundry, build_flag},
    {PropKind::boat, build_box},
    {PropKind::waterwheel, build_house},
    {PropKind::windmill, build_windmill},
    {PropKind::hanging_lantern, build_lamp},
    {PropKind::smoke, nullptr},
    {PropKind::fountain, build_fountain},
    {PropKind::wheat, build_wheat},
    {PropKind::mountain, nullptr},
    {PropKind::hill, nullptr},
    {PropKind::mine, build_mine},
    {PropKind::tent, build_tent},
    {PropKind::bath_pool, build_bath},
});

// From the top; `keep` layers stay in any case.
void drop_empty_layers(VoxelBuildGrid& grid, int keep) {
    const size_t layer = grid.chunks.size() / static_cast<size_t>(grid.height / CHUNK);
    int layers = grid.height / CHUNK;
    const auto is_empty = [&](int top) {
        return std::ranges::none_of(std::span(grid.chunks).subspan(static_cast<size_t>(top) * layer, layer),
                                    [](const auto& chunk) { return chunk != nullptr; });
    };
    while (layers > keep && is_empty(layers - 1)) --layers;
    grid.set_layers(layers);
}

} // namespace

void write_props(VoxelBuild& build) {
    // The grid is as high as the ground needs it, and a tower would lose its roof.
    const int ground_layers = build.grid.height / CHUNK;
    build.grid.set_layers(VoxelBuild::MAX_LAYERS);
    for (const CartProp& prop : build.record.props) {
        const Stand at = stand_of(build, prop); // takes its colours, whether or not it is built
        if (is_kit_kind(prop.kind)) {
            build_box(at);
            continue;
        }
        if (const Builder build_kind = BUILDERS[static_cast<size_t>(prop.kind) - KIT_KINDS]) build_kind(at);
    }
    drop_empty_layers(build.grid, ground_layers);
}

} // namespace voxel_cart
