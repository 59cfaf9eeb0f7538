// The props of a cart, each kind in its own way. What moves (cloth, boats, sails, water) is drawn anew in every frame;
// here stand only its fixed parts.
#include "engine/base/table.h"
#include "engine/cart/houses/arch.h"
#include "engine/cart/houses/building.h"
#include "engine/cart/houses/chhatri.h"
#include "engine/cart/houses/walls.h"
#include "engine/cart/stage/stage.h"
#include "engine/cart/view/decor_scatter.h"
#include "engine/cart/view/field_props.h"
#include "engine/cart/view/landforms.h"
#include "engine/cart/view/object_parts.h"
#include "engine/cart/view/view.h"
#include "engine/cart/woods.h"
#include "engine/record/deck.h"
#include "engine/render/ink_tag.h"
#include "engine/render/sample.h"

#include <algorithm>
#include <cmath>

namespace cart_render {

namespace {

using colour::rgb;

// The one street with power lines that lead out of sight and with flower beds.
bool is_cricket_street(const CartRecord& record) { return record.is_championship(); }

// A prop that is being drawn.
struct Thing {
    const CartRecord& record;
    const CartProp& prop;
    uint32_t index = 0; // in the record's list: seeds whatever varies
    RenderContext& context;
    bool sways = true; // in the wind, if it has leaves that can

    uint32_t colour = rgb(prop.color);
    float top = prop.z + prop.h;
    float grain = 1.0F + 3.7F * static_cast<float>(index);
    bool along_x = prop.w >= prop.d; // its longer side

    // The footprint on the ground
    Vec2 half = cart::object_half_extents(prop);
    float x0 = prop.x - half.x;
    float y0 = prop.y - half.y;
    float x1 = prop.x + half.x;
    float y1 = prop.y + half.y;

    float longest_half() const { return std::fmax(half.x, half.y); }

    // The point that lies so far from the middle along the longer side.
    Vec2 along(float distance) const {
        return along_x ? Vec2{prop.x + distance, prop.y} : Vec2{prop.x, prop.y + distance};
    }

    // --- Blocks and shadows ---
    // The footprint, made larger on every side.
    void block(uint32_t block_colour, float margin, float low, float high, float grain_seed) const {
        context.draw_box(block_colour, x0 - margin, y0 - margin, low, x1 + margin, y1 + margin, high, grain_seed);
    }
    void post(uint32_t post_colour, Vec2 at, float half_width, float low, float high, float grain_seed) const {
        context.draw_box(post_colour, at.x - half_width, at.y - half_width, low, at.x + half_width, at.y + half_width,
                         high, grain_seed);
    }
    void shadow(float height, float radius, float softness, uint8_t intensity = 1) const {
        context.cast_shadow_blob(intensity, prop.x, prop.y, height, radius, softness);
    }

    // --- Outlines of parts: the prop's own ink, or else these ---
    [[nodiscard]] InkScope ink_of(uint32_t part_colour, uint8_t strength = 0xC7) const {
        return {context, kit::own_or_tinted_tag(context, part_colour, strength)};
    }
    [[nodiscard]] InkScope ink_or(uint32_t tag) const {
        return {context, kit::own_tag_or(context, tag)};
    }
    [[nodiscard]] InkScope no_ink() const { return ink_or(INK_NEVER); }
};

// --- Plants ---

void draw_kind_of_tree(const Thing& thing, const TreeRecord& tree, float low, float high, uint32_t seed) {
    const CartProp& prop = thing.prop;
    thing.context.draw_tree(tree, seed, prop.x, prop.y, prop.z, num::clamp(prop.h, low, high));
}

std::array<uint32_t, 3> leaf_colours(uint32_t colour) {
    constexpr uint32_t GREEN = rgb(100, 126, 78);
    if (colour == GREEN) return {GREEN, rgb(146, 162, 112), rgb(58, 84, 62)};
    return {colour, colour::scaled(colour, 1.25F), colour::scaled(colour, 0.66F)};
}

void draw_tree(const Thing& thing) {
    const CartProp& prop = thing.prop;
    const float scale = cart::oak_scale(prop);
    if (!cart::has_swaying_leaves(prop)) {
        const TreeRecord oak = {TreeKind::oak, prop.color.r, prop.color.g, prop.color.b};
        thing.context.draw_tree(oak, 37 * thing.index + 11, prop.x, prop.y, prop.z, scale);
        return;
    }
    {
        const InkScope ink = thing.ink_or(0x5B261C2B);
        thing.context.draw_tree_limbs(prop.x, prop.y, scale);
    }
    const InkScope ink = thing.no_ink();
    thing.context.draw_foliage(num::to_i32(260.0F * scale), static_cast<int32_t>(37 * thing.index + 100),
                               leaf_colours(thing.colour), prop.x, prop.y, scale, thing.sways);
}

void draw_pine(const Thing& thing) {
    const bool snow = thing.record.weather == WeatherKind::snow;
    draw_kind_of_tree(thing, {TreeKind::pine, snow}, 0.6F, 1.45F, 23 * thing.index + 5);
}
void draw_willow(const Thing& thing) {
    draw_kind_of_tree(thing, {TreeKind::willow}, 0.6F, 1.4F, 29 * thing.index + 7);
}
void draw_banyan(const Thing& thing) {
    draw_kind_of_tree(thing, {TreeKind::banyan}, 0.7F, 1.4F, 31 * thing.index + 11);
}
void draw_palm(const Thing& thing) {
    const float lean = thing.index % 2 == 0 ? 0.35F : -0.35F;
    const TreeRecord palm = {.kind = TreeKind::palm, .lean_x = lean, .lean_y = 0.2F};
    draw_kind_of_tree(thing, palm, 0.6F, 1.4F, 37 * thing.index + 13);
}

void draw_bush(const Thing& thing) {
    const CartProp& prop = thing.prop;
    if (prop.arch_styled) {
        LeafyBush bush = {prop.x, prop.y, prop.z, prop.w, prop.h, thing.colour, {}, 19 * thing.index + 3};
        if (thing.index % 3 == 0) bush.accent = rgb(prop.roof_color);
        draw_leafy_bush(thing.context, bush);
        return;
    }
    const InkScope ink = thing.no_ink();
    thing.context.draw_ball(thing.colour, BallFinish::Grain, prop.x, prop.y, 0.45F * prop.h, 0.55F * prop.w);
    thing.context.draw_ball(thing.colour, BallFinish::Grain, prop.x + 0.3F * prop.w, prop.y - 0.15F * prop.d,
                            0.35F * prop.h, 0.4F * prop.w);
    thing.shadow(0.4F * prop.h, 0.6F * prop.w, 0.4F);
}

void draw_flowers(const Thing& thing) {
    if (!is_cricket_street(thing.record)) return; // elsewhere they are painted on the ground
    const InkScope ink = thing.no_ink();
    draw_flower_bed(thing.context, num::to_i32(std::ceil(thing.prop.w / 0.65F)), thing.prop, thing.index);
}

void draw_wheat(const Thing& thing) {
    constexpr uint32_t WOOD = rgb(126, 92, 62);
    const CartProp& prop = thing.prop;
    const WheatPatch patch = {prop.x - prop.w / 2, prop.y - prop.d / 2, prop.x + prop.w / 2, prop.y + prop.d / 2,
                              prop.z, 41 * thing.index + 7};
    {
        const InkScope ink = thing.no_ink();
        draw_wheat_field(thing.context, patch, 0.25F, cached_shade_ramp(rgb(246, 214, 92)),
                         cached_shade_ramp(rgb(206, 166, 62)), cached_shade_ramp(rgb(168, 128, 48)));
    }
    const InkScope ink = thing.ink_of(WOOD);
    draw_wheat_fence(thing.context, patch, WOOD, std::fmax(1.0F, patch.x1 - patch.x0),
                     std::fmax(1.0F, patch.y1 - patch.y0));
}

// --- Rocks and landforms ---

void draw_rock(const Thing& thing) {
    const CartProp& prop = thing.prop;
    thing.context.draw_ball(thing.colour, BallFinish::Grain, prop.x, prop.y, 0.3F * prop.h, 0.55F * prop.w);
    thing.shadow(0.3F * prop.h, 0.55F * prop.w, 0.4F);
}

constexpr uint32_t TURF = rgb(92, 124, 72);
constexpr uint32_t MINE_DARK = rgb(32, 28, 34);

Landform landform(const Thing& thing, LandformKind kind, float seed) {
    const CartProp& prop = thing.prop;
    return {kind, prop.x, prop.y, prop.w / 2, prop.d / 2, prop.h, seed};
}

void draw_mountain(const Thing& thing) {
    const CartProp& prop = thing.prop;
    const auto seed = static_cast<float>(53 * thing.index + 11) * 0.73F;
    draw_mountain_body(thing.context, landform(thing, LandformKind::Mountain, seed), thing.colour,
                       prop.covered ? rgb(232, 236, 242) : TURF);
    thing.shadow(0.45F * prop.h, 0.85F * std::fmax(prop.w, prop.d) / 2, 0.35F, 2);
}

void draw_hill(const Thing& thing) {
    const InkScope ink = thing.ink_or(0x8D45343C);
    const auto seed = static_cast<float>(47 * thing.index + 9) * 1.13F;
    draw_mound(thing.context, landform(thing, LandformKind::Hill, seed), rgb(136, 132, 122), thing.colour);
}

// The foot of the slope reaches out before the mouth of the mine and would bury it, so the dark is painted over it.
void open_mine_mouth(const Thing& thing) {
    constexpr float REACH = 0.8F; // of the foot, in depth
    constexpr float STEP = 0.06F;
    RenderContext& context = thing.context;
    const Steps across(-0.85F, 0.85F, STEP);
    const Steps up(0.05F, 2.05F, STEP);
    for (float u = across.start; u <= across.end; u += across.step) {
        for (float height = up.start; height <= up.end; height += up.step) {
            Projected at = context.project(thing.prop.x + u, thing.prop.y + 0.35F, thing.prop.z + height);
            at.depth += REACH;
            const SamplePixel pixel = sample_pixel(context, at);
            if (!pixel.nearer) continue;
            context.frame_colour[pixel.index] = colour::OPAQUE | MINE_DARK;
            context.frame_tags[pixel.index] = context.ink_tag;
        }
    }
}

void draw_mine(const Thing& thing) {
    constexpr uint32_t TIMBER = rgb(112, 78, 50);
    const auto [x, y, z] = Vec3{thing.prop.x, thing.prop.y, thing.prop.z};
    RenderContext& context = thing.context;
    const auto seed = static_cast<float>(61 * thing.index + 18) * 0.73F;
    draw_mountain_body(context, {LandformKind::Mountain, x, y - 0.8F, 2.4F, 1.7F, 3.0F, seed}, thing.colour, TURF);
    context.cast_shadow_blob(2, x, y - 0.8F, 1.35F, 2.04F, 0.35F);
    context.draw_box(MINE_DARK, x - 0.95F, y - 0.15F, z, x + 0.95F, y + 0.35F, z + 2.05F, 1);
    open_mine_mouth(thing);
    {
        const InkScope ink = thing.ink_of(TIMBER);
        draw_mine_portal(context, x, y, z, TIMBER, rgb(92, 96, 106));
    }
    context.draw_ball(rgb(255, 214, 104), BallFinish::Gloss, x + 0.72F, y + 0.56F, z + 1.88F, 0.16F); // a lamp
    thing.shadow(z + 1.1F, 1.5F, 0.42F);
}

// --- Blocks, walls and gates ---

void draw_plain_block(const Thing& thing) {
    thing.block(thing.colour, 0, thing.prop.z, thing.top, thing.grain);
    thing.shadow(thing.prop.h / 2, 0.9F * thing.longest_half(), 0.4F);
}

void draw_crate(const Thing& thing) {
    const float height = thing.prop.h;
    thing.block(thing.colour, 0, 0, height, thing.grain);
    thing.block(colour::scaled(thing.colour, 0.7F), 0.03F, 0.45F * height, 0.55F * height, thing.grain + 2);
    thing.shadow(height / 2, thing.longest_half(), 0.4F);
}

void draw_any_pillar(const Thing& thing) {
    const float height = thing.prop.h;
    if (thing.prop.arch_styled) {
        const InkScope ink = thing.ink_of(thing.colour);
        draw_pillar(thing.context, thing.prop, thing.index);
    } else {
        thing.block(thing.colour, 0, 0, height, thing.grain);
        thing.block(thing.colour, 0.12F, height, height + 0.25F, thing.grain + 1);
    }
    thing.shadow(height / 2, 1.2F * thing.longest_half(), 0.4F);
}

void draw_wall(const Thing& thing) {
    const CartProp& prop = thing.prop;
    if (!prop.arch_styled) {
        draw_plain_block(thing);
        return;
    }
    {
        const InkScope ink = thing.ink_of(thing.colour);
        draw_wall_segment(thing.context, prop, thing.index);
    }
    if (prop.condition == BuildingCondition::overgrown) {
        const InkScope ink = thing.no_ink();
        const FacadeFrame front = {thing.x0, thing.y1, 1, 0, 0, 1};
        const FacadeFrame side = {thing.x1, thing.y0, 0, 1, 1, 0};
        draw_ivy(thing.context, thing.along_x ? front : side, 23 * thing.index + 58, 2 * thing.longest_half(), prop.h,
                 prop.z);
    }
    thing.shadow(prop.z + prop.h / 2, 0.45F * thing.longest_half(), 0.38F);
}

void draw_fence(const Thing& thing) {
    constexpr float HALF_POST = 0.08F, HALF_RAIL = 0.05F;
    const CartProp& prop = thing.prop;
    const float length = std::fmax(prop.w, prop.d);
    const int gaps = std::max(num::to_i32(std::ceil(length / 0.9F)), 2);
    for (int k = 0; k <= gaps; ++k) {
        const float place = static_cast<float>(k) / static_cast<float>(gaps) - 0.5F;
        thing.post(thing.colour, thing.along(place * length), HALF_POST, 0, prop.h,
                   thing.grain + static_cast<float>(k));
    }
    const float low = 0.55F * prop.h;
    const float high = 0.7F * prop.h;
    if (thing.along_x) {
        thing.context.draw_box(thing.colour, thing.x0, prop.y - HALF_RAIL, low, thing.x1, prop.y + HALF_RAIL, high,
                               thing.grain);
    } else {
        thing.context.draw_box(thing.colour, prop.x - HALF_RAIL, thing.y0, low, prop.x + HALF_RAIL, thing.y1, high,
                               thing.grain);
    }
}

void draw_bridge(const Thing& thing) {
    const CartProp& prop = thing.prop;
    const Deck deck = deck_of(prop);
    const InkScope ink = thing.ink_of(thing.colour, 0xB8);
    thing.context.draw_material_block({
        .x = prop.x,
        .y = prop.y,
        .half_width = deck.half_length,
        .half_depth = deck.half_width,
        .height = deck.rise,
        .red = prop.color.r,
        .green = prop.color.g,
        .blue = prop.color.b,
        .material = static_cast<uint8_t>(prop.material),
        .orientation = deck.along_x,
        .canopy = prop.covered,
    });
}

void draw_stairs(const Thing& thing) {
    constexpr float RUN = 0.42F, RISE = 0.3F;
    const float width = std::fmin(thing.prop.w, thing.prop.d);
    const int steps = std::clamp(num::to_i32(thing.prop.h / RISE), 2, 12);
    const float end = RUN * static_cast<float>(steps);
    for (int k = 0; k < steps; ++k) {
        const auto step = static_cast<float>(k);
        const float start = RUN * step;
        const float height = RISE * (step + 1);
        if (thing.along_x) {
            thing.context.draw_box(thing.colour, thing.x0 + start, thing.y0, 0, thing.x0 + end, thing.y0 + width,
                                   height, step);
        } else {
            thing.context.draw_box(thing.colour, thing.x0, thing.y0 + start, 0, thing.x0 + width, thing.y0 + end,
                                   height, step);
        }
    }
}

void draw_any_arch(const Thing& thing) {
    const CartProp& prop = thing.prop;
    if (!prop.arch_styled && !(prop.d > prop.w)) {
        draw_archway(thing.context, thing.colour, prop.x, prop.y, std::fmax(prop.w / 2, 0.8F), prop.h);
        return;
    }
    const Arch arch = {
        .x = prop.x,
        .y = prop.y,
        .base = prop.z,
        .along_x = thing.along_x,
        .half_span = std::fmax(std::fmax(prop.w, prop.d) / 2, 0.8F),
        .height = prop.h,
        .condition = prop.condition,
        .material = prop.material,
        .colour = thing.colour,
        .seed = 19 * thing.index + 3,
    };
    {
        const InkScope ink = thing.ink_of(thing.colour);
        draw_arch(thing.context, arch);
    }
    if (prop.condition == BuildingCondition::overgrown) draw_arch_garland(thing.context, arch);
    thing.shadow(prop.z + prop.h / 2, arch.half_span, 0.4F);
}

void draw_doorway(const Thing& thing) {
    const auto [x, y, z] = Vec3{thing.prop.x, thing.prop.y, thing.prop.z};
    draw_archway(thing.context, thing.colour, x, y, std::fmax(thing.prop.w / 2, 0.75F), std::fmax(thing.prop.h, 2.1F));
    thing.context.draw_box(rgb(48, 36, 44), x - 0.52F, y - 0.14F, z, x + 0.52F, y + 0.14F, z + 1.85F, thing.grain);
}

void draw_spawn_gap(const Thing& thing) {
    for (const float side : {-0.92F, 0.92F}) {
        const Vec2 at = thing.along(side);
        thing.post(thing.colour, at, 0.24F, 0, 1.35F, thing.grain);
        thing.post(rgb(224, 198, 158), at, 0.3F, 1.32F, 1.5F, thing.grain + 1);
    }
}

// --- Buildings ---

void draw_house_or_tower(const Thing& thing) { draw_building(thing.record, thing.prop, thing.index, thing.context); }

void draw_chhatri(const Thing& thing) {
    const CartProp& prop = thing.prop;
    const Chhatri chhatri = {prop.x, prop.y, prop.z, prop.h, thing.colour, rgb(prop.roof_color)};
    {
        const InkScope ink = thing.ink_of(chhatri.colour);
        draw_chhatri_base(thing.context, chhatri);
    }
    const InkScope ink = thing.ink_of(chhatri.dome_colour);
    draw_chhatri_dome(thing.context, chhatri);
}

void draw_windmill(const Thing& thing) {
    const CartProp& prop = thing.prop;
    const float radius = std::fmin(prop.w, prop.d) / 2;
    thing.context.draw_lathe(thing.colour, static_cast<uint8_t>(prop.material),
                             [&](float t) { return radius * (1.0F - 0.34F * t); }, prop.x, prop.y, prop.z, prop.h);
    const float reach = 0.82F * radius;
    const RoofSpec cap = {1, RoofShape::cone};
    kit::draw_dome(thing.context, MaterialKind::thatch, rgb(prop.roof_color), prop.x - reach, prop.y - reach,
                   prop.x + reach, prop.y + reach, thing.top,
                   [&](float u, float v) { return kit::roof_height(cap, u, v); });
    cast_tower_shadow(thing.context, prop.at(), prop.h, radius);
}

void draw_tent(const Thing& thing) {
    const auto [x, y, z] = Vec3{thing.prop.x, thing.prop.y, thing.prop.z};
    {
        const InkScope ink = thing.ink_of(thing.colour);
        const RoofSpec canvas = {1.55F, RoofShape::gable, true};
        kit::draw_dome(thing.context, MaterialKind::plaster, thing.colour, x - 1.25F, y - 1.05F, x + 1.25F, y + 1.05F,
                       z + 0.05F, [&](float u, float v) { return kit::roof_height(canvas, u, v); });
    }
    thing.context.draw_box(rgb(42, 34, 34), x - 0.36F, y + 0.97F, z, x + 0.36F, y + 1.09F, z + 1.05F,
                           static_cast<float>(67 * thing.index + 17));
    draw_tent_camp(thing.context, x, y, 1.05F, z, rgb(114, 80, 52));
    thing.shadow(z + 0.7F, 1.2F, 0.4F);
}

// --- Water ---

void draw_fountain(const Thing& thing) {
    constexpr float FULL_TO_THE_BRIM = 0.08F; // just enough to hide the lid of the basin under the water
    const CartProp& prop = thing.prop;
    const float radius = std::fmin(prop.w, prop.d) / 2;
    const float rim = 0.55F * prop.h;
    thing.context.draw_lathe(thing.colour, static_cast<uint8_t>(prop.material), [&](float) { return radius; }, prop.x,
                             prop.y, prop.z, rim);
    thing.context.draw_disc(colour::pixel(112, 176, 198), prop.x, prop.y, prop.z + rim + FULL_TO_THE_BRIM,
                            0.82F * radius);
    const auto column = [](float t) {
        return std::fmax(0.22F - 0.12F * t + 0.12F * std::fabs(std::sin(8.0F * t)), 0.01F);
    };
    thing.context.draw_lathe(thing.colour, NO_MATERIAL, column, prop.x, prop.y, prop.z + 0.5F * prop.h, prop.h);
}

void draw_pool_water(const Thing& thing, float x0, float y0, float x1, float y1, float height) {
    constexpr float SPACING = 0.07F;
    const Steps xs(x0, x1, SPACING);
    const Steps ys(y0, y1, SPACING);
    for (float x = xs.start; x <= xs.end; x += xs.step) {
        for (float y = ys.start; y <= ys.end; y += ys.step) {
            splat(thing.context, thing.context.project(x, y, height), [&] {
                const bool glints = std::sin(2.5F * x + 1.8F * y) > 0.65F;
                return glints ? colour::pixel(74, 184, 196) : colour::pixel(61, 148, 160);
            });
        }
    }
}

void draw_bath_pool(const Thing& thing) {
    constexpr float RIM = 0.28F;
    const CartProp& prop = thing.prop;
    const float x0 = prop.x - prop.w / 2;
    const float y0 = prop.y - prop.d / 2;
    const float x1 = prop.x + prop.w / 2;
    const float y1 = prop.y + prop.d / 2;
    {
        const InkScope ink = thing.ink_of(thing.colour);
        auto grain = static_cast<float>(71 * thing.index + 19);
        const auto edge = [&](float from_x, float from_y, float to_x, float to_y) {
            thing.context.draw_box(thing.colour, from_x, from_y, prop.z, to_x, to_y, prop.z + 0.56F, grain++);
        };
        edge(x0, y0, x1, y0 + RIM);
        edge(x0, y1 - RIM, x1, y1);
        edge(x0, y0, x0 + RIM, y1);
        edge(x1 - RIM, y0, x1, y1);
    }
    draw_pool_water(thing, x0 + 0.26F, y0 + 0.26F, x1 - 0.26F, y1 - 0.26F, prop.z + 0.44F);
}

void draw_waterwheel_axle(const Thing& thing) {
    thing.post(thing.colour, {thing.prop.x, thing.prop.y}, 0.08F, 0, thing.prop.h / 2, thing.grain);
}

// --- Street furniture ---

void draw_lamp_of_size(const Thing& thing, float size) {
    const CartProp& prop = thing.prop;
    kit::draw_prefab(thing.context, PropKind::street_lamp, {prop.x, prop.y, prop.z}, size, prop.color, thing.index);
}
void draw_lamp(const Thing& thing) { draw_lamp_of_size(thing, thing.prop.h / 2.4F); }
void draw_lantern_post(const Thing& thing) {
    draw_lamp_of_size(thing, num::clamp(thing.prop.h / 2.4F, 0.7F, 1.3F));
}

void draw_hanging_lantern_post(const Thing& thing) {
    if (!thing.prop.supports) return; // it hangs from something else
    thing.post(rgb(86, 72, 62), {thing.prop.x, thing.prop.y}, 0.05F, thing.prop.z, thing.top, thing.grain);
}

void draw_flag_pole(const Thing& thing) {
    const CartProp& prop = thing.prop;
    thing.context.draw_lathe(rgb(92, 88, 92), NO_MATERIAL, [](float) { return 0.05F; }, prop.x, prop.y, prop.z, prop.h);
}

void draw_line_posts(const Thing& thing) {
    const float half_length = std::fmax(thing.prop.w, thing.prop.d) / 2;
    for (const float end : {-half_length, half_length}) {
        thing.post(rgb(116, 88, 66), thing.along(end), 0.06F, thing.prop.z, thing.top, thing.grain);
    }
}

void draw_power_line(const Thing& thing) {
    constexpr uint32_t POLE = rgb(148, 144, 138);
    const CartProp& prop = thing.prop;
    const float height = num::clamp(prop.h, 3.6F, 6.8F);
    const Vec3 from = {prop.x, prop.y, height};
    const Vec3 to = {prop.x2, prop.y2, height};
    const Vec2 way = {to.x - from.x, to.y - from.y};
    const float span = std::fmax(length(way), 0.1F);
    const Vec2 direction = way * (1.0F / span);
    const Vec2 arm = {-direction.y, direction.x};
    {
        const InkScope ink = thing.ink_of(POLE, 0x8D);
        draw_power_pole(thing.context, from, to, POLE, arm);
    }
    const InkScope ink = thing.no_ink();
    draw_power_cable(thing.context, from, arm, to, span, colour::pixel(44, 42, 48));
    if (is_cricket_street(thing.record)) draw_outgoing_cables(thing.context, prop, direction, height);
}

void draw_cricket_wickets(const Thing& thing) {
    constexpr uint32_t STUMPS = rgb(212, 174, 110);
    const auto [x, y, z] = Vec3{thing.prop.x, thing.prop.y, thing.prop.z};
    const Vec2 direction = thing.along_x ? Vec2{1, 0} : Vec2{0, 1};
    {
        const InkScope ink = thing.ink_of(STUMPS, 0x8D);
        draw_wickets(thing.context, x, y, z, direction, STUMPS, rgb(236, 208, 146));
    }
    const InkScope ink = thing.no_ink();
    draw_crease(thing.context, x, y, z, direction);
    thing.shadow(z + 0.35F, 0.3F, 0.5F);
}

// --- All kinds ---

// nullptr: has no fixed parts.
using Painter = void (*)(const Thing&);
constexpr auto PAINTERS = table_by_kind<PropKind::bath_pool, Painter, PropKind{KIT_KINDS}>({
    {PropKind::tree, draw_tree},
    {PropKind::pine, draw_pine},
    {PropKind::willow, draw_willow},
    {PropKind::banyan, draw_banyan},
    {PropKind::palm, draw_palm},
    {PropKind::bush, draw_bush},
    {PropKind::rock, draw_rock},
    {PropKind::box, draw_plain_block},
    {PropKind::crate, draw_crate},
    {PropKind::pillar, draw_any_pillar},
    {PropKind::wall, draw_wall},
    {PropKind::house, draw_house_or_tower},
    {PropKind::lamp, draw_lamp},
    {PropKind::lantern_post, draw_lantern_post},
    {PropKind::fence, draw_fence},
    {PropKind::pond, nullptr},
    {PropKind::flower, draw_flowers},
    {PropKind::tower, draw_house_or_tower},
    {PropKind::bridge, draw_bridge},
    {PropKind::stairs, draw_stairs},
    {PropKind::arch, draw_any_arch},
    {PropKind::chhatri, draw_chhatri},
    {PropKind::power_line, draw_power_line},
    {PropKind::wickets, draw_cricket_wickets},
    {PropKind::doorway, draw_doorway},
    {PropKind::spawn_gap, draw_spawn_gap},
    {PropKind::banner, nullptr},
    {PropKind::flag, draw_flag_pole},
    {PropKind::bunting, draw_line_posts},
    {PropKind::laundry, draw_line_posts},
    {PropKind::boat, nullptr},
    {PropKind::waterwheel, draw_waterwheel_axle},
    {PropKind::windmill, draw_windmill},
    {PropKind::hanging_lantern, draw_hanging_lantern_post},
    {PropKind::smoke, nullptr},
    {PropKind::fountain, draw_fountain},
    {PropKind::wheat, draw_wheat},
    {PropKind::mountain, draw_mountain},
    {PropKind::hill, draw_hill},
    {PropKind::mine, draw_mine},
    {PropKind::tent, draw_tent},
    {PropKind::bath_pool, draw_bath_pool},
});

void draw_kit_prop(const Thing& thing) {
    const CartProp& prop = thing.prop;
    std::optional<RGB> colour;
    if (prop.color != RGB{}) colour = prop.color;
    kit::draw_prefab(thing.context, prop.kind, {prop.x, prop.y, prop.z}, 1, colour, 11 * thing.index + 1);
}

uint32_t own_ink(const CartProp& prop) {
    constexpr uint32_t STRONGEST = 0xFF000000;
    if (!prop.ink_strength) return prop.ink_color ? rgb(*prop.ink_color) | STRONGEST : INK_FROM_PIXEL;
    if (*prop.ink_strength <= 0.01F) return INK_NEVER;
    const int strength = std::min(num::round_to_i32(std::fmin(*prop.ink_strength, 1.0F) * 253.0F) + 2, 255);
    const uint32_t ink = prop.ink_color ? rgb(*prop.ink_color) : kit::ink_of_colour(rgb(prop.color));
    return ink | static_cast<uint32_t>(strength) << 24;
}

} // namespace

void draw_world_object(const CartRecord& record, RenderContext& context) {
    const size_t still = cart::first_still_tree(record);
    for (uint32_t i = 0; i < record.props.size(); ++i) {
        const CartProp& prop = record.props[i];
        // A power line spans two places, and either may be in view.
        if (prop.kind != PropKind::power_line && !object_on_screen(context, prop)) continue;
        const InkScope ink(context, own_ink(prop));
        const Thing thing{record, prop, i, context, i < still};
        if (is_kit_kind(prop.kind)) {
            draw_kit_prop(thing);
            continue;
        }
        if (const Painter draw = PAINTERS[static_cast<size_t>(prop.kind) - KIT_KINDS]) draw(thing);
    }
    draw_decor(record, context);
}

} // namespace cart_render
