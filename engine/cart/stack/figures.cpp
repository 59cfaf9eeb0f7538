#include "engine/cart/stack/painters.h"

#include "engine/cart/stack/brush.h"
#include "engine/render/math.h"
#include "engine/render/render_context.h"
#include "engine/stack_engine/tint.h"

#include <algorithm>
#include <cmath>

namespace stack_cart {

namespace {

constexpr uint32_t SHOES = 0xFF1C222C;
constexpr uint32_t BELT = 0xFF1C2C40;
constexpr uint32_t BRASS = 0xFF56C6EC;
constexpr uint32_t COLLAR = 0xFFE0EAEE;
constexpr uint32_t EYES = 0xFF242024;

// Every solid voxel, from the ground up and from front to back.
template <class Visit>
void for_each_solid(const StackModel& model, Visit visit) {
    for (uint32_t z = 0; z < model.height; ++z) {
        for (uint32_t y = 0; y < model.depth; ++y) {
            for (uint32_t x = 0; x < model.width; ++x) {
                if (model.solid[model.index(x, y, z)] != 0) visit(Voxel{x, y, z});
            }
        }
    }
}

std::vector<Voxel> voxels_of_colour(const StackModel& model, uint32_t colour) {
    std::vector<Voxel> voxels;
    for_each_solid(model, [&](Voxel at) {
        if (model.color[model.index(at.x, at.y, at.z)] == colour) voxels.push_back(at);
    });
    return voxels;
}

Vec3 mean_of(const std::vector<Voxel>& voxels) {
    Voxel sum;
    for (const Voxel& at : voxels) sum = {sum.x + at.x, sum.y + at.y, sum.z + at.z};
    const auto count = static_cast<float>(voxels.size());
    return {static_cast<float>(sum.x) / count, static_cast<float>(sum.y) / count, static_cast<float>(sum.z) / count};
}

// How far a voxel moves from front to back in mid-stride: a leg with the opposite arm.
int32_t stride_of(const StackModel& model, Voxel at) {
    const uint32_t legs = std::min(model.height / 3, 7U);
    const uint32_t arm_top = std::min(model.height - std::min(model.height, 3U), 3 * model.height / 4);
    const int32_t forward_on_the_left = at.x < model.width / 2 ? -1 : 1;
    if (at.z < legs) return forward_on_the_left;
    const bool arm = at.z < arm_top && (at.x < 4 || at.x + 4 >= model.width);
    return arm ? -forward_on_the_left : 0;
}

} // namespace

StackModel build_figure_model(uint32_t outfit, uint32_t legs, uint32_t hair, uint32_t skin, uint32_t trim) {
    outfit |= colour::OPAQUE;
    const uint32_t sleeves = tint::dimmed(outfit, 205);
    StackModel figure(16, 16, 18);
    const auto box = [&](uint8_t gloss, uint32_t colour, Voxel from, Voxel to) {
        figure.current_gloss = gloss;
        figure.fill_box(from.x, from.y, from.z, to.x, to.y, to.z, colour | colour::OPAQUE, 0);
    };
    const auto round = [&](uint8_t gloss, uint32_t colour, uint32_t z0, uint32_t z1, Vec2 from, Vec2 to, float radius) {
        figure.current_gloss = gloss;
        figure.fill_rounded_prism(z0, z1, colour | colour::OPAQUE, from.x, from.y, to.x, to.y, radius, 0);
    };
    box(0, SHOES, {4, 6, 0}, {7, 10, 2});
    box(0, SHOES, {9, 6, 0}, {12, 10, 2});
    box(0, legs, {5, 7, 2}, {7, 10, 7});
    box(0, legs, {9, 7, 2}, {11, 10, 7});
    round(1, outfit, 6, 13, {4, 6}, {12, 11}, 1.2F);
    box(0, sleeves, {4, 7, 6}, {12, 11, 8}); // hips
    box(0, BELT, {4, 6, 7}, {12, 11, 8});
    box(2, BRASS, {7, 5, 7}, {9, 6, 8});
    box(1, trim, {6, 5, 8}, {10, 7, 12});
    box(1, COLLAR, {7, 5, 12}, {9, 7, 13});
    box(0, sleeves, {2, 6, 8}, {4, 10, 12});
    box(0, sleeves, {12, 6, 6}, {14, 10, 12});
    box(2, BRASS, {3, 6, 12}, {5, 10, 13}); // shoulders
    box(2, BRASS, {11, 6, 12}, {13, 10, 13});
    round(0, skin, 13, 16, {5.5F, 5.5F}, {10.5F, 10.5F}, 1.2F);
    box(0, EYES, {6, 5, 14}, {7, 6, 15});
    box(0, EYES, {9, 5, 14}, {10, 6, 15});
    round(0, hair, 16, 18, {5, 5}, {11, 11}, 1.5F);
    figure.round_corners(1);
    figure.finalize();
    return figure;
}

void apply_skin(StackModel& model, const SkinTexture& skin, uint32_t key, bool cylinder) {
    constexpr size_t PLAIN_SHADE = 3; // of a ramp: the colour itself
    const std::vector<Voxel> voxels = voxels_of_colour(model, key | colour::OPAQUE);
    if (voxels.empty()) return;
    const Vec3 centre = mean_of(voxels);
    const auto rise = static_cast<float>(voxels.back().z - voxels.front().z); // they are sorted by z
    const float span = 2.0F * std::max(rise * 0.5F + 0.5F, 0.5F);
    for (const Voxel& at : voxels) {
        const Vec3 d = Vec3{static_cast<float>(at.x), static_cast<float>(at.y), static_cast<float>(at.z)} - centre;
        const float u = std::atan2(d.y, d.x) / (2.0F * math::PI) + 0.5F;
        const float sine = num::clamp(d.z / std::fmax(length(d), 0.001F), -1.0F, 1.0F);
        const float v = (cylinder ? d.z / span : std::asin(sine) / math::PI) + 0.5F;
        model.color[model.index(at.x, at.y, at.z)] = skin.shades_at(u, v)[PLAIN_SHADE] | colour::OPAQUE;
    }
}

StackModel make_stride_frame(const StackModel& model) {
    StackModel stride(model.width, model.depth, model.height);
    const int32_t last_row = static_cast<int32_t>(model.depth) - 1;
    for_each_solid(model, [&](Voxel at) {
        const size_t voxel = model.index(at.x, at.y, at.z);
        const int32_t y = std::clamp(static_cast<int32_t>(at.y) + stride_of(model, at), 0, last_row);
        stride.set_voxel(at.x, static_cast<uint32_t>(y), at.z, model.color[voxel], model.emissive[voxel] != 0 ? 1 : 0);
    });
    stride.finalize();
    return stride;
}

} // namespace stack_cart
