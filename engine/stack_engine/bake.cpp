/*
 * Draws voxel models as sprites, one for each angle. bake_model_sprite sizes and clears the
 * target, then draws the shadow, the slices, the edges and the halos, each step relying on the
 * masks of those before it. trim_baked_sprite cuts out what is visible and turns its colours into
 * palette indices; it must run before the target is used again. The target's drawn box ties the
 * steps together: it says what to outline, what to cut out and what the next resize has to clear.
 * bake_frames repeats this for the angles of a turn, in two halves with a target each.
 */
#include "engine/stack_engine/bake.h"

#include "engine/base/core_worker.h"
#include "engine/base/number.h"
#include "engine/render/math.h"
#include "engine/stack_engine/ground.h"
#include "engine/stack_engine/slices.h"
#include "engine/stack_engine/tint.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <utility>

BakeTarget::BakeTarget(uint32_t room_width, uint32_t room_height) {
    // Widened before the product, which could overflow in 32 bits. This only makes room; width and
    // height are set by resize.
    const size_t room = size_t{room_width} * room_height;
    pixels.resize(room);
    coverage.resize(room);
    shadow_mask.resize(room);
    glow_mask.resize(room);
    slice_depth.resize(room);
}

// Clears only what the last bake drew, which costs less than whole planes. The planes keep their
// length when the new size is smaller, so they may be longer than width times height.
void BakeTarget::resize(uint32_t new_width, uint32_t new_height) {
    const size_t count = size_t{new_width} * new_height;
    const auto prepare = [&](auto& plane) {
        for (int32_t y = drawn.rows.first; y <= drawn.rows.last; ++y) {
            // Still the old width: the pixels to clear lie in rows of that length, so width and
            // height may change only after all five planes are done.
            const auto row = plane.begin() + static_cast<ptrdiff_t>(y) * static_cast<ptrdiff_t>(width);
            std::fill(row + drawn.columns.first, row + drawn.columns.last + 1, 0);
        }
        if (plane.size() < count) plane.resize(count);
    };
    prepare(pixels);
    prepare(coverage);
    prepare(shadow_mask);
    prepare(glow_mask);
    prepare(slice_depth);
    // Forgotten only now, since each plane needed it.
    drawn = {};
    width = new_width;
    height = new_height;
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
    // Either the light turns with the model, and the shadow's lean is turned onto the screen, or
    // it stays put on the screen and is turned back into model space. At a quarter turn, where cos
    // is 0 and sin 1, a light from (1, 0) becomes (0, -1) in the model.
    if (light_in_model) {
        view.light = {light.light_x, light.light_y, light.light_z};
        view.lean = {c * light.shadow_x - s * light.shadow_y, s * light.shadow_x + c * light.shadow_y};
    } else {
        view.light = {c * light.light_x + s * light.light_y, c * light.light_y - s * light.light_x, light.light_z};
        view.lean = {light.shadow_x, light.shadow_y};
    }
    // The pitch serves as the sine of the viewer's height. The limits keep the root real and leave
    // the viewer some distance to the side even when looking straight down.
    const float elevation = num::clamp(pitch, 0.25F, 0.99F);
    const float flat = std::sqrt(1.0F - elevation * elevation);
    const Vec3 sum = Vec3{s * flat, c * flat, elevation} + view.light;
    // Light and viewer can cancel out when they are opposite; the floor avoids a division by zero.
    const float size = std::fmax(length(sum), 0.001F);
    view.half_vector = {sum.x / size, sum.y / size, sum.z / size};
    return view;
}

void draw_cast_shadow(const View& view, float slice_step, const BakeInfo& info, BakeTarget& target) {
    // Tall models cast every other slice: 41 slices take 21 passes.
    const uint32_t stride = view.model.height > 40 ? 2 : 1;
    for (uint32_t z = 0; z < view.model.height; z += stride) {
        const float lift = slice_step * static_cast<float>(z);
        // The higher the slice, the further its shadow moves along the lean; on the screen the
        // pitch flattens the way up and down.
        const Vec2 origin{static_cast<float>(info.origin_x) + view.lean.x * lift,
                          static_cast<float>(info.origin_y) + 1.0F + view.pitch * view.lean.y * lift};
        uint8_t* const shadow = target.shadow_mask.data();
        uint32_t* const pixels = target.pixels.data();
        for_each_solid_pixel(view, z, origin, target, target.shadow_mask, [=](size_t pixel, size_t) {
            shadow[pixel] = 1;
            pixels[pixel] = CAST_SHADOW_PIXEL;
        });
    }
}

uint32_t glowing(uint32_t colour, float glow) {
    // 256 stands for a factor of 1, so a glow makes the colour brighter than it is.
    const uint32_t factor = num::to_u32((glow * 0.32F + 1.0F) * 256.0F);
    // Blue gets half, which makes the light warm: a glow of 0.5 adds 12 to red and green and 6 to
    // blue.
    const uint32_t more = std::min(num::to_u32(glow * 24.0F), 255U);
    return tint::added(tint::multiplied(colour, factor, factor, factor), colour::rgb(more, more, more / 2));
}

// What a glossy voxel adds where it reflects the light.
uint32_t highlight(uint8_t gloss, float shine) {
    // Shine comes in hard steps, not as a gradient. Gloss 3 is slightly blue: 52 gives 52, 50 and
    // 54. A gloss without a rule adds nothing.
    uint32_t v = 0;
    if (gloss == 3) v = shine > 0.87F ? 52 : shine > 0.76F ? 16 : 0;
    if (gloss == 2) v = shine > 0.9F ? 56 : shine > 0.78F ? 24 : 0;
    if (gloss == 1) v = shine > 0.85F ? 18 : 0;
    return colour::rgb(v, v * 250 >> 8, gloss == 3 ? v * 268 >> 8 : v);
}

struct Multiplier {
    // In 256ths, so the default leaves a colour as it is.
    uint32_t r = 256;
    uint32_t g = 256;
    uint32_t b = 256;
};

Multiplier light_band(const StackLight& light, float facing) {
    // Four flat bands from facing the light to turned away. The brightest lifts the lit values up
    // to a limit: a red of 320 becomes 336, not 342.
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
    const float band = num::clamp(static_cast<float>(num::round_to_i32(model.shade[voxel] * 6.0F)) / 6.0F, 0.42F, 1.0F);
    // A shade of 0.7 is rounded to 4 sixths, so a third counts as hidden: red is then multiplied
    // by about 0.63, green by 0.65 and blue by 0.70.
    const float hidden = std::fmax(1.0F - band, 0.0F);
    const auto part = [](uint32_t multiplier, float factor) { return multiplier * num::to_u32(factor * 256.0F) >> 8; };
    const Multiplier toward = light_band(light, facing);
    uint32_t lit = tint::multiplied(model.color[voxel], part(toward.r, band * (1.0F - 0.16F * hidden)),
                                    part(toward.g, band * (1.0F - 0.08F * hidden)),
                                    part(toward.b, std::fmin(band * (1.0F + 0.14F * hidden), 1.0F)));

    // Limited before packing, as a channel above 255 would spill into the next one.
    const auto add = [&lit](uint32_t r, uint32_t g, uint32_t b) {
        lit = tint::added(lit, colour::rgb(std::min(r, 255U), std::min(g, 255U), std::min(b, 255U)));
    };
    // Open faces that look up get one extra light, steep ones turned away from the light another;
    // no voxel gets both.
    if (normal.z > 0.62F && band > 0.72F) {
        add(light.top_add_r, light.top_add_g, light.top_add_b);
    } else if (normal.z < 0.35F && facing < -0.1F && band > 0.58F) {
        add(light.bounce_add_r, light.bounce_add_g, light.bounce_add_b);
    }
    if (model.gloss[voxel] != 0) {
        const Vec3 half = view.half_vector;
        const float shine = half.x * normal.x + half.y * normal.y + half.z * normal.z;
        // Added last, so neither shade nor band dims it.
        lit = tint::added(lit, highlight(model.gloss[voxel], shine));
    }
    return lit;
}

// From the top down, so that nothing is lit that higher slices hide.
void draw_slices(const View& view, const StackLight& light, float slice_step, const BakeInfo& info,
                 BakeTarget& target) {
    const StackModel& model = view.model;
    // Decided once for the model: below the limit, emissive voxels are lit like the others.
    const bool lamps_shine = light.glow > GLOW_VISIBLE;
    // Tests before it counts down, so the unsigned z ends at 0, and a model without height draws
    // nothing.
    for (uint32_t z = model.height; z-- > 0;) {
        // Whole pixels, so that all slices fall on the same pixel grid.
        const float lift = std::round(slice_step * static_cast<float>(z));
        const Vec2 origin{static_cast<float>(info.origin_x), static_cast<float>(info.origin_y) - lift};
        for_each_solid_pixel(view, z, origin, target, target.coverage, [&](size_t pixel, size_t voxel) {
            const bool shines = lamps_shine && model.emissive[voxel];
            target.coverage[pixel] = 1;
            target.glow_mask[pixel] = shines;
            // Counted from 1, since 0 in a cleared plane means that there is no slice.
            target.slice_depth[pixel] = static_cast<int16_t>(z + 1);
            target.pixels[pixel] = shines ? glowing(model.color[voxel], light.glow) : lit_voxel(view, light, voxel);
        });
    }
}

// What was drawn and the pixels beside it, but for the outermost of the target.
PixelBox drawn_and_beside(const BakeTarget& target) {
    // Stays one pixel inside the target, because the passes that use this box read all four
    // neighbours without checking: a width of 20 allows 1 to 18.
    const auto wider = [](Span span, uint32_t size) {
        return Span{std::max(span.first - 1, 1), std::min(span.last + 1, static_cast<int32_t>(size) - 2)};
    };
    return {wider(target.drawn.columns, target.width), wider(target.drawn.rows, target.height)};
}

// Goes row by row from the left, both ends included. trim_baked_sprite relies on this order when
// it collects pixels.
template <class Change>
void for_each_pixel(const BakeTarget& target, const PixelBox& box, Change change) {
    for (int32_t y = box.rows.first; y <= box.rows.last; ++y) {
        const size_t row = static_cast<size_t>(y) * target.width;
        for (int32_t x = box.columns.first; x <= box.columns.last; ++x) change(row + static_cast<size_t>(x));
    }
}

// An outline around the model, ink where it steps down, light on the edges that face the sun.
void draw_edges(const View& view, const StackLight& light, const PixelBox& box, BakeTarget& target) {
    const size_t row = target.width;
    // The shadow leans away from the light, so the light's side is the opposite one. A lean of
    // (0.5, -0.5) gives one row down and one pixel left, width - 1. Without a clear lean the rim
    // is 0, and a pixel compared with itself has no drop.
    const auto toward_light = [](float lean) { return lean < -0.15F ? 1 : lean > 0.15F ? -1 : 0; };
    const ptrdiff_t rim =
        toward_light(view.lean.y) * static_cast<ptrdiff_t>(target.width) + toward_light(view.lean.x);
    const std::vector<int16_t>& depth = target.slice_depth;
    const std::vector<uint8_t>& covered = target.coverage;

    for_each_pixel(target, box, [&](size_t at) {
        uint32_t& pixel = target.pixels[at];
        if (!covered[at]) {
            // Coverage isn't changed here, so the outline stays one pixel wide and can't grow from
            // itself. It also goes over a shadow beside the model.
            if (covered[at - 1] || covered[at + 1] || covered[at - row] || covered[at + row]) {
                pixel = light.outline_color;
            }
            return;
        }
        if (target.glow_mask[at]) return;
        // Empty neighbours count as no drop, because the outline already marks that edge.
        const auto drop_to = [&](size_t other) { return depth[other] >= 1 ? depth[at] - depth[other] : 0; };
        // Ink wins over light. Slice 9 beside slice 5 is a drop of 4 and gets ink; beside slice 6
        // it can only get the light edge, and only on the side toward the light.
        if (drop_to(at + 1) > 3 || drop_to(at + row) > 3) {
            pixel = colour::blend(pixel, light.edge_ink, 112);
        } else if (drop_to(at + static_cast<size_t>(rim)) >= 3) {
            pixel = tint::added(pixel, colour::rgb(14, 13, 10));
        }
    });
}

void draw_halos(float glow, const PixelBox& box, BakeTarget& target) {
    // A glow of 0.5 passes on 60 of 256 parts; 256 would be the lamp's full colour.
    const uint32_t part = std::min(num::to_u32(glow * 120.0F), 256U);
    const size_t row = target.width;
    for_each_pixel(target, box, [&](size_t at) {
        // Lamps are never changed here, so each pixel reads their true colour, whatever was
        // visited before.
        if (target.glow_mask[at]) return;
        for (const size_t lamp : {at - 1, at + 1, at - row, at + row}) {
            if (!target.glow_mask[lamp]) continue;
            // On an empty pixel and on a shadow this leaves the lamp's light alone.
            target.pixels[at] = tint::added(target.pixels[at], tint::dimmed(target.pixels[lamp], part));
            // One lamp is enough; a pixel between two doesn't get brighter.
            return;
        }
    });
}

BakeInfo size_of(const StackModel& model, bool cast_shadow, float pitch, float slice_step) {
    const auto up = [](float value) { return num::to_u32(std::ceil(value)); };
    const auto w = static_cast<float>(model.width);
    const auto d = static_cast<float>(model.depth);
    // The diagonal is the widest that the base can get at any angle, so all frames of a turn get
    // the same size: 12 by 16 needs 20.
    const auto diagonal = std::ceil(std::sqrt(w * w + d * d));
    const float shadow = cast_shadow ? std::ceil(1.25F * static_cast<float>(model.height)) : 0.0F;
    // The top slice is raised by one step less than there are slices; max keeps a height of 0 from
    // wrapping around.
    const float top = static_cast<float>(std::max(model.height, 1U) - 1);

    BakeInfo info;
    // For a base of 12 by 16 with 9 slices, a pitch of 0.5, a step of 1 and no shadow, the width
    // is 20 + 16 = 36 and the height 8 + 13 + 12 = 33. The origin is then at (18, 22).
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
    const View view = view_of(model, light, yaw, pitch, light_in_model);
    if (cast_shadow) draw_cast_shadow(view, slice_step, info, target);
    // Set aside so that drawn holds the slices alone when the edges are measured; otherwise the
    // edge passes would run over the whole shadow as well.
    const PixelBox shadow = std::exchange(target.drawn, {});
    draw_slices(view, light, slice_step, info, target);
    const PixelBox edges = drawn_and_beside(target);
    // Comes before the halos, since the outline would overwrite the light that they put on empty
    // pixels.
    draw_edges(view, light, edges, target);
    if (light.glow > HALO_VISIBLE) draw_halos(light.glow, edges, target);
    // Both boxes go back in: the trimming needs them to find every pixel, and the next resize to
    // clear them.
    target.drawn.add(edges);
    target.drawn.add(shadow);
    return info;
}

namespace {

// What of the box is visible; an empty box when nothing is.
PixelBox visible_part(const BakeTarget& target, const PixelBox& box) {
    PixelBox visible;
    const auto is_visible = [](uint32_t pixel) { return pixel != 0; };
    for (int32_t y = box.rows.first; y <= box.rows.last; ++y) {
        const auto row = target.pixels.begin() + static_cast<ptrdiff_t>(y) * static_cast<ptrdiff_t>(target.width);
        const auto begin = row + box.columns.first;
        const auto end = row + box.columns.last + 1;
        const auto first = std::find_if(begin, end, is_visible);
        if (first == end) continue;
        // Searched from the right and no further than first, which is visible, so this always
        // finds one. base() points behind the pixel, hence the - 1.
        const auto last = std::find_if(std::reverse_iterator(end), std::reverse_iterator(first), is_visible).base() - 1;
        visible.add({{static_cast<int32_t>(first - row), static_cast<int32_t>(last - row)}, {y, y}});
    }
    return visible;
}

// Gives the colours of a palette their indices.
class PaletteIndex {
public:
    // Keeps a reference, so the palette must outlive this. It must also have its entry 0 already,
    // because index 0 marks a free slot.
    explicit PaletteIndex(std::vector<uint32_t>& palette) : palette_(palette) {}

    // A new colour joins the palette; past the last index that there is, it shares that.
    uint16_t of(uint32_t colour) {
        uint16_t& place = slot_of(colour);
        if (place != 0) return place;
        // Indices have 16 bits, so the palette ends at 65536 entries.
        if (palette_.size() > UINT16_MAX) return UINT16_MAX;
        const auto index = static_cast<uint16_t>(palette_.size());
        place = index;
        palette_.push_back(colour);
        // Keeps at least half of the slots free, so that a search always meets a free one: the
        // first 1024 slots grow at 513 entries. Growing invalidates place, which is why the index
        // has its own variable.
        if (2 * palette_.size() > slots_.size()) grow();
        return index;
    }

private:
    // Where the colour's index stands or belongs.
    uint16_t& slot_of(uint32_t colour) {
        // Works as a remainder because the number of slots is a power of two: 1024, doubled each
        // time.
        const size_t mask = slots_.size() - 1;
        // The product mixes the colour's bits, and the shift leaves the upper 17, just enough for
        // the 131072 slots of a full palette. A taken slot sends the search to the next.
        size_t slot = colour * 2654435769U >> 15 & mask;
        while (slots_[slot] != 0 && palette_[slots_[slot]] != colour) slot = (slot + 1) & mask;
        return slots_[slot];
    }
    void grow() {
        // Places depend on the number of slots, so all are emptied and filled again from the
        // palette.
        slots_.assign(2 * slots_.size(), 0);
        for (size_t i = 1; i < palette_.size(); ++i) slot_of(palette_[i]) = static_cast<uint16_t>(i);
    }

    std::vector<uint32_t>& palette_; // entry 0 is none of them
    std::vector<uint16_t> slots_ = std::vector<uint16_t>(1024); // 0: free
};

} // namespace

BakedSprite stack_engine::trim_baked_sprite(const BakeTarget& target, const BakeInfo& info) {
    const PixelBox box = visible_part(target, target.drawn);
    // Nothing visible still gives a valid sprite: one transparent pixel.
    if (box.rows.last < 0) return BakedSprite::from_pixels(1, 1, 0, 0, std::vector<uint32_t>{0});

    const auto width = static_cast<uint32_t>(box.columns.last + 1 - box.columns.first);
    const auto height = static_cast<uint32_t>(box.rows.last + 1 - box.rows.first);
    std::vector<uint32_t> pixels;
    pixels.reserve(size_t{width} * height);
    for_each_pixel(target, box, [&](size_t at) { pixels.push_back(target.pixels[at]); });
    // The origin moves with the cut: 18 in the target is 13 in a sprite whose first column was 5.
    return BakedSprite::from_pixels(width, height, static_cast<int32_t>(info.origin_x) - box.columns.first,
                                    static_cast<int32_t>(info.origin_y) - box.rows.first, pixels);
}

BakedSprite BakedSprite::from_pixels(uint32_t width, uint32_t height, int32_t origin_x, int32_t origin_y,
                                     std::span<const uint32_t> pixels) {
    BakedSprite sprite;
    sprite.width = width;
    sprite.height = height;
    sprite.origin_x = origin_x;
    sprite.origin_y = origin_y;
    // Index 0 is the transparent pixel, in every sprite.
    sprite.palette.push_back(0);
    sprite.indices16.reserve(pixels.size());

    PaletteIndex index(sprite.palette);
    // A matching pair from the start: transparent pixels at the beginning need no lookup.
    uint32_t last_pixel = 0;
    uint16_t last_index = 0;
    for (const uint32_t pixel : pixels) {
        if (pixel != last_pixel) { // neighbours are often alike
            last_pixel = pixel;
            last_index = pixel == 0 ? uint16_t{0} : index.of(pixel);
        }
        sprite.indices16.push_back(last_index);
    }
    // Up to 256 colours fit in a byte each. Just one of the two index lists is filled in the end,
    // and that tells which one holds the sprite.
    if (sprite.palette.size() <= 256) {
        sprite.indices8.resize(pixels.size());
        std::ranges::transform(sprite.indices16, sprite.indices8.begin(),
                               [](uint16_t index) { return static_cast<uint8_t>(index); });
        sprite.indices16 = {};
    }
    return sprite;
}

const BakedSprite& RotationSet::facing(float angle) const {
    const float turned = positive_angle(angle);
    // Just before a full turn this rounds up to the number of frames, and the remainder brings it
    // back to 0: of 8 frames, 350 degrees gives 7.8, then 8, then frame 0. There must be at least
    // one frame.
    const float frame = std::round(static_cast<float>(frames.size()) * turned / math::TURN);
    return frames[num::to_u32(frame) % frames.size()];
}

void stack_engine::bake_frames(std::vector<BakedSprite>& frames, uint32_t added, uint32_t count,
                               const StackModel& model, const StackLight& light, float pitch, bool cast_shadow,
                               bool light_in_model, BakeTarget& target) {
    // New frames go behind those that are there, and the yaw follows from the place in the list.
    // So a turn of count frames can be baked in several calls, as long as each passes the same
    // count.
    const size_t first = frames.size();
    const size_t end = first + added;
    // With an odd number the first half gets one more: 5 are split into 3 and 2.
    const size_t middle = end - added / 2;
    // Grown before the work is shared, so that both halves write to elements of their own and
    // nothing moves under them.
    frames.resize(end);
    const auto bake = [&](size_t from, size_t to, BakeTarget& into) {
        for (size_t i = from; i < to; ++i) {
            const float yaw = static_cast<float>(i) / static_cast<float>(count) * 6.2831855F;
            const BakeInfo info =
                bake_model_sprite(model, light, cast_shadow, yaw, pitch, 1.0F, light_in_model, into);
            // Copied out at once, because the next angle draws into the same target.
            frames[i] = trim_baked_sprite(into, info);
        }
    };
    // The second half can't draw into the same planes. Its target starts empty, grows with the
    // first bake and is kept for later calls.
    if (!target.workers) target.workers = std::make_unique<BakeTarget>(0, 0);
    pixel_core::share_work([&] { bake(first, middle, target); }, [&] { bake(middle, end, *target.workers); });
}

RotationSet stack_engine::bake_rotations(const StackModel& model, uint32_t count, const StackLight& light, float pitch,
                                         bool cast_shadow, bool light_in_model, BakeTarget& target) {
    RotationSet set;
    set.count = count;
    // The whole turn in one call: as many frames are added as the turn has.
    bake_frames(set.frames, count, count, model, light, pitch, cast_shadow, light_in_model, target);
    return set;
}
