// The surfaces of a finished shape: rounded corners, normals, shade, weather and dust.
#include "engine/base/number.h"
#include "engine/render/colour.h"
#include "engine/stack_engine/grain.h"
#include "engine/stack_engine/model.h"
#include "engine/stack_engine/tint.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

// Outside the model everything is empty; a coordinate below 0 wraps and lies outside, too.
bool solid_at(const StackModel& model, uint32_t x, uint32_t y, uint32_t z) {
    return x < model.width && y < model.depth && z < model.height && model.solid[model.index(x, y, z)];
}

bool open_above(const StackModel& model, uint32_t z, size_t voxel) {
    return z + 1 >= model.height || !model.solid[voxel + model.layer_stride];
}

// Which neighbour along an axis is solid, if exactly one of the two is: -1, 1 or 0.
int solid_side(bool before, bool after) { return int{after} - int{before}; }

bool is_outer_top_corner(const StackModel& model, uint32_t x, uint32_t y, uint32_t z) {
    const auto solid = [&](int dx, int dy, int dz) { return solid_at(model, x + dx, y + dy, z + dz); };
    if (!solid(0, 0, -1) || solid(0, 0, 1)) return false;
    const int sx = solid_side(solid(-1, 0, 0), solid(1, 0, 0));
    const int sy = solid_side(solid(0, -1, 0), solid(0, 1, 0));
    return sx != 0 && sy != 0 && solid(sx, sy, 0) && solid(2 * sx, 0, 0) && solid(0, 2 * sy, 0);
}

SliceBounds bounds_of(const StackModel& model, uint32_t z) {
    SliceBounds bounds{static_cast<int32_t>(model.width), -1, static_cast<int32_t>(model.depth), -1, true};
    for (uint32_t y = 0; y < model.depth; ++y) {
        for (uint32_t x = 0; x < model.width; ++x) {
            if (!model.solid[model.index(x, y, z)]) continue;
            bounds.x_min = std::min(bounds.x_min, static_cast<int32_t>(x));
            bounds.x_max = std::max(bounds.x_max, static_cast<int32_t>(x));
            bounds.y_min = std::min(bounds.y_min, static_cast<int32_t>(y));
            bounds.y_max = std::max(bounds.y_max, static_cast<int32_t>(y));
            bounds.empty = false;
        }
    }
    return bounds;
}

// The solid voxels with empty ones all around them, so that each has all its neighbours.
struct Surrounded {
    ptrdiff_t row;
    ptrdiff_t layer;
    std::vector<uint8_t> solid;

    explicit Surrounded(const StackModel& model)
        : row(static_cast<ptrdiff_t>(model.width) + 2), layer(row * (static_cast<ptrdiff_t>(model.depth) + 2)),
          solid(static_cast<size_t>(layer) * (size_t{model.height} + 2)) {
        for (uint32_t z = 0; z < model.height; ++z) {
            for (uint32_t y = 0; y < model.depth; ++y) {
                std::copy_n(&model.solid[model.index(0, y, z)], model.width, place_of(0, y, z));
            }
        }
    }
    uint8_t* place_of(uint32_t x, uint32_t y, uint32_t z) {
        return solid.data() + static_cast<ptrdiff_t>(z + 1) * layer + static_cast<ptrdiff_t>(y + 1) * row + x + 1;
    }
};

// Away from the solid neighbours, leaning upward. By the differences between the neighbours on both sides along x, y
// and z, each from -1 to 1.
std::array<Vec3, 27> make_normals() {
    std::array<Vec3, 27> normals;
    for (int i = 0; i < 27; ++i) {
        const Vec3 n{static_cast<float>(i / 9 - 1), static_cast<float>(i / 3 % 3 - 1),
                     static_cast<float>(i % 3 - 1) + 0.32F};
        const float size = std::fmax(length(n), 0.001F);
        normals[static_cast<size_t>(i)] = {n.x / size, n.y / size, n.z / size};
    }
    return normals;
}

const Vec3& normal_at(const uint8_t* solid, const Surrounded& around) {
    static const std::array<Vec3, 27> NORMALS = make_normals();
    const auto difference = [solid](ptrdiff_t step) { return solid[-step] - solid[step] + 1; };
    return NORMALS[static_cast<size_t>(9 * difference(1) + 3 * difference(around.row) + difference(around.layer))];
}

// Darker under an overhang, in corners and toward the ground, from where `lift` rises.
float shade_at(const uint8_t* solid, const Surrounded& around, float lift) {
    const uint8_t* const above = solid + around.layer;
    const ptrdiff_t row = around.row;
    const int overhang = above[-1] + above[1] + above[-row] + above[row];
    const int upper_diagonals = above[-row - 1] + above[-row + 1] + above[row - 1] + above[row + 1];
    const int diagonals = solid[-row - 1] + solid[-row + 1] + solid[row - 1] + solid[row + 1];
    const float hidden = 0.068F * static_cast<float>(overhang) + 0.032F * static_cast<float>(upper_diagonals) +
                         0.018F * static_cast<float>(diagonals);
    return num::clamp((1.0F - hidden) * lift, 0.42F, 1.0F);
}

// How much of 256 a layer covers; more than all of it is all.
uint32_t cover(float part) { return std::min(num::to_u32(part), 256U); }

void ensure_finalized(StackModel& model) {
    if (model.slices.size() != model.height) model.finalize();
}

template <class Change>
void for_each_ordinary_voxel(StackModel& model, Change change) {
    for (uint32_t z = 0; z < model.height; ++z) {
        for (uint32_t y = 0; y < model.depth; ++y) {
            for (uint32_t x = 0; x < model.width; ++x) {
                const size_t voxel = model.index(x, y, z);
                if (model.solid[voxel] && !model.emissive[voxel]) change(x, y, z, voxel);
            }
        }
    }
}

struct Dust {
    uint32_t colour = 0;
    uint32_t part = 0; // of 256
};

Dust dust_of(uint8_t kind, uint32_t noise) {
    const auto t = static_cast<float>(noise);
    switch (kind) {
    case 1:
        return {noise >= 64 ? colour::rgb(240, 246, 254) : colour::rgb(218, 232, 248),
                cover((t / 255.0F * 0.2F + 0.76F) * 0.85F * 256.0F)};
    case 2:
        if (noise >= 168) return {};
        return {noise >= 80 ? colour::rgb(92, 148, 74) : colour::rgb(68, 126, 62),
                cover((t / 168.0F * 0.3F + 0.55F) * 0.85F * 256.0F)};
    default:
        return {colour::rgb(176, 206, 238), std::min(cover((t / 255.0F * 0.14F + 0.18F) * 0.85F * 256.0F), 128U)};
    }
}

} // namespace

void StackModel::round_corners(uint32_t passes) {
    if (height < 2 || width == 0 || depth == 0) return;
    std::vector<size_t> corners;
    for (uint32_t pass = 0; pass < std::min(passes, 3U); ++pass) {
        corners.clear();
        for_each_ordinary_voxel(*this, [&](uint32_t x, uint32_t y, uint32_t z, size_t voxel) {
            if (is_outer_top_corner(*this, x, y, z)) corners.push_back(voxel);
        });
        for (const size_t voxel : corners) clear_voxel(voxel);
    }
}

void StackModel::finalize() {
    slices.clear();
    for (uint32_t z = 0; z < height; ++z) slices.push_back(bounds_of(*this, z));
    Surrounded around(*this);
    for (uint32_t z = 0; z < height; ++z) {
        const float lift = static_cast<float>(z) / static_cast<float>(height) * 0.26F + 0.74F;
        const SliceBounds& box = slices[z];
        for (int32_t y = box.y_min; y <= box.y_max; ++y) {
            const auto left = static_cast<uint32_t>(box.x_min);
            const uint8_t* const row = around.place_of(left, static_cast<uint32_t>(y), z);
            const size_t first = index(left, static_cast<uint32_t>(y), z);
            for (int32_t i = 0; i <= box.x_max - box.x_min; ++i) {
                if (!row[i]) continue;
                const size_t voxel = first + static_cast<size_t>(i);
                const Vec3& normal = normal_at(row + i, around);
                normal_x[voxel] = normal.x;
                normal_y[voxel] = normal.y;
                normal_z[voxel] = normal.z;
                shade[voxel] = shade_at(row + i, around, lift);
            }
        }
    }
}

void StackModel::weather(bool moss, float strength) {
    const float s = num::clamp(strength, 0.0F, 1.0F);
    if (!(s > 0.01F)) return;
    ensure_finalized(*this);

    const int32_t coarse_weight = num::to_i32(26.0F * s);
    const int32_t fine_weight = num::to_i32(10.0F * s);
    const uint32_t stain = num::to_u32(256.0F - 28.0F * s);
    const uint32_t bleach = num::to_u32(36.0F * s);
    for_each_ordinary_voxel(*this, [&](uint32_t x, uint32_t y, uint32_t z, size_t voxel) {
        const uint32_t fine = grain::fine(x, y, z);
        const auto offset_of = [](uint32_t noise, int32_t weight) {
            return (static_cast<int32_t>(noise) - 128) * weight / 128;
        };
        const int32_t brightness =
            offset_of(fine, fine_weight) + offset_of(grain::coarse(x >> 1, y >> 1, z >> 1), coarse_weight);
        const auto factor = static_cast<uint32_t>(256 + std::clamp(brightness, -44, 38));
        uint32_t c = tint::multiplied(color[voxel], factor, factor, factor);

        // The same few columns in every slice, so that they run down the walls.
        const bool stained = ((x * 3635633U ^ y * 32230007U) >> 20 & 0x1F) == 0;
        if (stained && normal_z[voxel] < 0.45F && z < uint64_t{height} * 3 / 4) c = tint::dimmed(c, stain);
        if (fine <= 41 && open_above(*this, z, voxel)) c = colour::blend(c, colour::rgb(244, 232, 206), bleach);
        if (moss && z < 3) {
            const uint32_t part = cover(0.34F * s * static_cast<float>(3 - z) / 3.0F * 256.0F);
            c = colour::blend(c, colour::rgb(56, 72, 64), part);
        }
        color[voxel] = c;
    });
}

void StackModel::dust_tops(uint8_t kind) {
    if (kind == 0) return;
    ensure_finalized(*this);
    for_each_ordinary_voxel(*this, [&](uint32_t x, uint32_t y, uint32_t z, size_t voxel) {
        if (!open_above(*this, z, voxel) || !(normal_z[voxel] >= 0.64F)) return;
        const Dust dust = dust_of(kind, grain::coarse(x, y, z));
        if (dust.part != 0) color[voxel] = colour::blend(color[voxel], dust.colour, dust.part);
    });
}
