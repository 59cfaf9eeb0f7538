#include "engine/stack_engine/bake.h"

#include "engine/base/number.h"
#include "engine/render/math.h"
#include "engine/stack_engine/ground.h"
#include "engine/stack_engine/slices.h"
#include "engine/stack_engine/tint.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

BakeTarget::BakeTarget(uint32_t room_width, uint32_t room_height) {
    const size_t room = size_t{room_width} * room_height;
    pixels.resize(room);
    coverage.resize(room);
    shadow_mask.resize(room);
    glow_mask.resize(room);
    slice_depth.resize(room);
}

void BakeTarget::resize(uint32_t new_width, uint32_t new_height) {
    width = new_width;
    height = new_height;
    const size_t count = size_t{width} * height;
    const auto grow = [count](auto& plane) {
        if (plane.size() < count) plane.resize(count);
    };
    grow(pixels);
    grow(coverage);
    grow(shadow_mask);
    grow(glow_mask);
    grow(slice_depth);
    std::fill_n(pixels.begin(), count, 0U);
    std::fill_n(coverage.begin(), count, uint8_t{0});
    std::fill_n(slice_depth.begin(), count, int16_t{0});
}

namespace {

using namespace stack_engine;

constexpr float GLOW_VISIBLE = 0.08F; // of StackLight::glow: lamps shine
constexpr float HALO_VISIBLE = 0.15F; // and light up what is beside them

// How the model stands to the viewer and to the light.
struct View : TurnedModel {
    Vec3 light{};       // in model space
    Vec3 half_vector{}; // between light and viewer: where gloss shines most
    Vec2 lean{};        // of the shadow, on the screen
};

View view_of(const StackModel& model, const StackLight& light, float yaw, float pitch, bool light_in_model) {
    View view{TurnedModel(model, yaw, pitch)};
    const float c = view.cos;
    const float s = view.sin;
    if (light_in_model) {
        view.light = {light.light_x, light.light_y, light.light_z};
        view.lean = {c * light.shadow_x - s * light.shadow_y, s * light.shadow_x + c * light.shadow_y};
    } else {
        view.light = {c * light.light_x + s * light.light_y, c * light.light_y - s * light.light_x, light.light_z};
        view.lean = {light.shadow_x, light.shadow_y};
    }
    const float elevation = num::clamp(pitch, 0.25F, 0.99F);
    const float flat = std::sqrt(1.0F - elevation * elevation);
    const Vec3 sum = Vec3{s * flat, c * flat, elevation} + view.light;
    const float size = std::fmax(length(sum), 0.001F);
    view.half_vector = {sum.x / size, sum.y / size, sum.z / size};
    return view;
}

void draw_cast_shadow(const View& view, float slice_step, const BakeInfo& info, BakeTarget& target) {
    const uint32_t stride = view.model.height > 40 ? 2 : 1;
    for (uint32_t z = 0; z < view.model.height; z += stride) {
        const float lift = slice_step * static_cast<float>(z);
        const Vec2 origin{static_cast<float>(info.origin_x) + view.lean.x * lift,
                          static_cast<float>(info.origin_y) + 1.0F + view.pitch * view.lean.y * lift};
        uint8_t* shadow = target.shadow_mask.data();
        for_each_solid_pixel(view, z, origin, target, [=](size_t pixel) { return !shadow[pixel]; },
                             [&target, shadow](size_t pixel, size_t) {
                                 shadow[pixel] = 1;
                                 target.pixels[pixel] = CAST_SHADOW_PIXEL;
                             });
    }
}

uint32_t glowing(uint32_t colour, float glow) {
    const uint32_t factor = num::to_u32((glow * 0.32F + 1.0F) * 256.0F);
    const uint32_t more = std::min(num::to_u32(glow * 24.0F), 255U);
    return tint::added(tint::multiplied(colour, factor, factor, factor), colour::rgb(more, more, more / 2));
}

// What a glossy voxel adds where it reflects the light.
uint32_t highlight(uint8_t gloss, float shine) {
    uint32_t v = 0;
    if (gloss == 3) v = shine > 0.87F ? 52 : shine > 0.76F ? 16 : 0;
    if (gloss == 2) v = shine > 0.9F ? 56 : shine > 0.78F ? 24 : 0;
    if (gloss == 1) v = shine > 0.85F ? 18 : 0;
    return colour::rgb(v, v * 250 >> 8, gloss == 3 ? v * 268 >> 8 : v);
}

struct Multiplier {
    uint32_t r = 256;
    uint32_t g = 256;
    uint32_t b = 256;
};

Multiplier light_band(const StackLight& light, float facing) {
    if (facing > 0.56F) {
        return {std::min(light.lit_r + 22, 336U), std::min(light.lit_g + 20, 330U), std::min(light.lit_b + 14, 320U)};
    }
    if (facing > 0.18F) return {light.lit_r, light.lit_g, light.lit_b};
    if (facing > -0.24F) return {light.half_r, light.half_g, light.half_b};
    return {light.dark_r, light.dark_g, light.dark_b};
}

uint32_t lit_voxel(const View& view, const StackLight& light, size_t voxel) {
    const StackModel& model = view.model;
    const Vec3 normal{model.normal_x[voxel], model.normal_y[voxel], model.normal_z[voxel]};
    const float facing = normal.x * view.light.x + normal.y * view.light.y + normal.z * view.light.z;

    // What is hidden gets darker and bluer, in steps.
    const float band = num::clamp(std::round(model.shade[voxel] * 6.0F) / 6.0F, 0.42F, 1.0F);
    const float hidden = std::fmax(1.0F - band, 0.0F);
    const auto part = [](uint32_t multiplier, float factor) { return multiplier * num::to_u32(factor * 256.0F) >> 8; };
    const Multiplier toward = light_band(light, facing);
    uint32_t lit = tint::multiplied(model.color[voxel], part(toward.r, band * (1.0F - 0.16F * hidden)),
                                    part(toward.g, band * (1.0F - 0.08F * hidden)),
                                    part(toward.b, std::fmin(band * (1.0F + 0.14F * hidden), 1.0F)));

    const auto add = [&lit](uint32_t r, uint32_t g, uint32_t b) {
        lit = tint::added(lit, colour::rgb(std::min(r, 255U), std::min(g, 255U), std::min(b, 255U)));
    };
    if (normal.z > 0.62F && band > 0.72F) {
        add(light.top_add_r, light.top_add_g, light.top_add_b);
    } else if (normal.z < 0.35F && facing < -0.1F && band > 0.58F) {
        add(light.bounce_add_r, light.bounce_add_g, light.bounce_add_b);
    }
    if (model.gloss[voxel] != 0) {
        const Vec3 half = view.half_vector;
        const float shine = half.x * normal.x + half.y * normal.y + half.z * normal.z;
        lit = tint::added(lit, highlight(model.gloss[voxel], shine));
    }
    return lit;
}

bool has_lamps(const StackModel& model, uint32_t z) {
    const auto slice = model.emissive.begin() + static_cast<ptrdiff_t>(model.index(0, 0, z));
    return std::any_of(slice, slice + model.layer_stride, [](uint8_t emission) { return emission != 0; });
}

// From the top down, so that nothing is lit that higher slices hide. Only lamps leave their mark under them, too.
void draw_slices(const View& view, const StackLight& light, float slice_step, const BakeInfo& info,
                 BakeTarget& target) {
    const StackModel& model = view.model;
    uint8_t* covered = target.coverage.data();
    for (uint32_t z = model.height; z-- > 0;) {
        const float lift = std::round(slice_step * static_cast<float>(z));
        const Vec2 origin{static_cast<float>(info.origin_x), static_cast<float>(info.origin_y) - lift};
        const bool lamps = light.glow > GLOW_VISIBLE && has_lamps(model, z);
        const auto wanted = [=](size_t pixel) { return lamps || !covered[pixel]; };
        for_each_solid_pixel(view, z, origin, target, wanted, [&](size_t pixel, size_t voxel) {
            const bool shines = lamps && model.emissive[voxel];
            if (shines) target.glow_mask[pixel] = 1;
            if (covered[pixel]) return;
            covered[pixel] = 1;
            target.slice_depth[pixel] = static_cast<int16_t>(z + 1);
            target.pixels[pixel] = shines ? glowing(model.color[voxel], light.glow) : lit_voxel(view, light, voxel);
        });
    }
}

// Calls change(pixel) for all but the outermost pixels.
template <class Change>
void for_each_inner_pixel(const BakeTarget& target, Change change) {
    for (size_t y = 1; y + 1 < target.height; ++y) {
        for (size_t x = 1; x + 1 < target.width; ++x) change(y * target.width + x);
    }
}

// An outline around the model, ink where it steps down, light on the edges that face the sun.
void draw_edges(const View& view, const StackLight& light, BakeTarget& target) {
    const size_t row = target.width;
    const auto toward_light = [](float lean) { return lean < -0.15F ? 1 : lean > 0.15F ? -1 : 0; };
    const ptrdiff_t rim =
        toward_light(view.lean.y) * static_cast<ptrdiff_t>(target.width) + toward_light(view.lean.x);
    const std::vector<int16_t>& depth = target.slice_depth;
    const std::vector<uint8_t>& covered = target.coverage;

    for_each_inner_pixel(target, [&](size_t at) {
        uint32_t& pixel = target.pixels[at];
        if (!covered[at]) {
            if (covered[at - 1] || covered[at + 1] || covered[at - row] || covered[at + row]) {
                pixel = light.outline_color;
            }
            return;
        }
        if (target.glow_mask[at]) return;
        const auto drop_to = [&](size_t other) { return depth[other] >= 1 ? depth[at] - depth[other] : 0; };
        if (drop_to(at + 1) > 3 || drop_to(at + row) > 3) {
            pixel = colour::blend(pixel, light.edge_ink, 112);
        } else if (drop_to(at + static_cast<size_t>(rim)) >= 3) {
            pixel = tint::added(pixel, colour::rgb(14, 13, 10));
        }
    });
}

void draw_halos(float glow, BakeTarget& target) {
    const uint32_t part = std::min(num::to_u32(glow * 120.0F), 256U);
    const size_t row = target.width;
    for_each_inner_pixel(target, [&](size_t at) {
        if (target.glow_mask[at]) return;
        for (const size_t lamp : {at - 1, at + 1, at - row, at + row}) {
            if (!target.glow_mask[lamp]) continue;
            // On an empty pixel and on a shadow this leaves the lamp's light alone.
            target.pixels[at] = tint::added(target.pixels[at], tint::dimmed(target.pixels[lamp], part));
            return;
        }
    });
}

BakeInfo size_of(const StackModel& model, bool cast_shadow, float pitch, float slice_step) {
    const auto up = [](float value) { return num::to_u32(std::ceil(value)); };
    const auto w = static_cast<float>(model.width);
    const auto d = static_cast<float>(model.depth);
    const auto diagonal = std::ceil(std::sqrt(w * w + d * d));
    const float shadow = cast_shadow ? std::ceil(1.25F * static_cast<float>(model.height)) : 0.0F;
    const float top = static_cast<float>(std::max(model.height, 1U) - 1);

    BakeInfo info;
    info.width = num::to_u32(diagonal) + 2 * num::to_u32(shadow) + 16;
    info.height = up(slice_step * top) + up(pitch * (diagonal + 6.0F)) + up(pitch * shadow) + 12;
    info.origin_x = info.width / 2;
    info.origin_y = info.height - up(pitch * (diagonal + 6.0F) * 0.5F) - up(pitch * shadow * 0.45F) - 4;
    return info;
}

} // namespace

BakeInfo stack_engine::bake_model_sprite(const StackModel& model, const StackLight& light, bool cast_shadow, float yaw,
                                         float pitch, float slice_step, bool light_in_model, BakeTarget& target) {
    const BakeInfo info = size_of(model, cast_shadow, pitch, slice_step);
    target.resize(info.width, info.height);
    const size_t count = size_t{info.width} * info.height;
    std::fill_n(target.shadow_mask.begin(), count, uint8_t{0});
    std::fill_n(target.glow_mask.begin(), count, uint8_t{0});

    const View view = view_of(model, light, yaw, pitch, light_in_model);
    if (cast_shadow) draw_cast_shadow(view, slice_step, info, target);
    draw_slices(view, light, slice_step, info, target);
    draw_edges(view, light, target);
    if (light.glow > HALO_VISIBLE) draw_halos(light.glow, target);
    return info;
}

BakedSprite stack_engine::trim_baked_sprite(std::span<const uint32_t> pixels, const BakeInfo& info) {
    uint32_t left = info.width;
    uint32_t right = 0;
    uint32_t top = info.height;
    uint32_t bottom = 0;
    for (uint32_t y = 0; y < info.height; ++y) {
        for (uint32_t x = 0; x < info.width; ++x) {
            if (pixels[size_t{y} * info.width + x] == 0) continue;
            left = std::min(left, x);
            right = std::max(right, x + 1);
            top = std::min(top, y);
            bottom = y + 1;
        }
    }
    if (right == 0) return BakedSprite::from_pixels(1, 1, 0, 0, std::vector<uint32_t>{0});

    std::vector<uint32_t> visible;
    visible.reserve(size_t{right - left} * (bottom - top));
    for (uint32_t y = top; y < bottom; ++y) {
        const auto row = pixels.subspan(size_t{y} * info.width + left, right - left);
        visible.insert(visible.end(), row.begin(), row.end());
    }
    return BakedSprite::from_pixels(right - left, bottom - top, static_cast<int32_t>(info.origin_x - left),
                                    static_cast<int32_t>(info.origin_y - top), visible);
}

BakedSprite BakedSprite::from_pixels(uint32_t width, uint32_t height, int32_t origin_x, int32_t origin_y,
                                     std::span<const uint32_t> pixels) {
    BakedSprite sprite;
    sprite.width = width;
    sprite.height = height;
    sprite.origin_x = origin_x;
    sprite.origin_y = origin_y;
    sprite.palette.push_back(0);
    sprite.indices16.reserve(pixels.size());

    std::unordered_map<uint32_t, uint16_t> known{{0, 0}};
    uint32_t last_pixel = 0;
    uint16_t last_index = 0;
    for (const uint32_t pixel : pixels) {
        if (pixel != last_pixel) { // neighbours are often alike
            // Past the last index that there is, a new colour shares it.
            const auto next = static_cast<uint16_t>(std::min(sprite.palette.size(), size_t{UINT16_MAX}));
            const auto [entry, is_new] = known.try_emplace(pixel, next);
            if (is_new && sprite.palette.size() <= UINT16_MAX) sprite.palette.push_back(pixel);
            last_pixel = pixel;
            last_index = entry->second;
        }
        sprite.indices16.push_back(last_index);
    }
    if (sprite.palette.size() <= 256) {
        for (const uint16_t index : sprite.indices16) sprite.indices8.push_back(static_cast<uint8_t>(index));
        sprite.indices16 = {};
    }
    return sprite;
}

const BakedSprite& RotationSet::facing(float angle) const {
    constexpr float TURN = 2 * math::PI;
    const float turned = stack_engine::positive_angle(angle);
    const float frame = std::round(static_cast<float>(frames.size()) * turned / TURN);
    return frames[num::to_u32(frame) % frames.size()];
}

BakedSprite stack_engine::bake_rotation(const StackModel& model, uint32_t i, uint32_t count, const StackLight& light,
                                        float pitch, bool cast_shadow, bool light_in_model, BakeTarget& target) {
    const float yaw = static_cast<float>(i) / static_cast<float>(count) * 6.2831855F;
    const BakeInfo info = bake_model_sprite(model, light, cast_shadow, yaw, pitch, 1.0F, light_in_model, target);
    return trim_baked_sprite(target.pixels, info);
}

RotationSet stack_engine::bake_rotations(const StackModel& model, uint32_t count, const StackLight& light, float pitch,
                                         bool cast_shadow, bool light_in_model, BakeTarget& target) {
    RotationSet set;
    set.count = count;
    for (uint32_t i = 0; i < count; ++i) {
        set.frames.push_back(bake_rotation(model, i, count, light, pitch, cast_shadow, light_in_model, target));
    }
    return set;
}
