/*
 * Bakes a cart's record into a CoreCart. It derives the facts for the painters, builds the
 * palettes and sprites, paints the layers from far to near and then applies the style. It also
 * maps places of the arena to columns of the world, which the camera uses too.
 */
#include "engine/cart/core/core_cart.h"

#include "engine/base/core_worker.h"
#include "engine/cart/core/backdrop.h"
#include "engine/cart/core/looks.h"
#include "engine/cart/core/props.h"
#include "engine/cart/core/skins.h"
#include "engine/cart/core/sprite_art.h"
#include "engine/cart/scales.h"
#include "engine/record/record.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>

namespace {

constexpr uint32_t WIDEST_WORLD = 2816;

uint32_t width_in_pixels(const CartArena& arena) {
    const uint32_t width = num::to_u32(2.0F * arena.half_w * cart::CORE_SCALE);
    // Rounds up to a multiple of 8, so 1001 becomes 1008. The widest world is itself a multiple of
    // 8, so rounding cannot exceed it.
    return (std::clamp<uint32_t>(width, FRAME_WIDTH, WIDEST_WORLD) + 7) & ~7U;
}

core_cart::BackdropFacts find_facts(const CartRecord& record) {
    const auto any = [&record](std::initializer_list<PropKind> kinds) {
        return std::ranges::any_of(record.props, [kinds](const CartProp& prop) {
            return std::ranges::find(kinds, prop.kind) != kinds.end();
        });
    };
    // The facts only refer to the record, which must outlive them.
    return {
        .record = record,
        .style = record.time_of_day,
        .world_width = width_in_pixels(record.arena),
        .mountains = any({PropKind::mountain}),
        .hills = any({PropKind::hill}),
        .buildings = any({PropKind::wall, PropKind::house, PropKind::tower, PropKind::arch}),
    };
}

} // namespace

int32_t core_cart::world_column(const CartRecord& record, uint32_t world_width, float x) {
    const float half = record.arena.half_w;
    // The floor of 1 avoids dividing by zero in an arena without width. With half = 20, x = 10
    // gives 30 / 40 = 0.75, or column 750 of 1000.
    const float part = num::clamp((half + x) / std::fmax(2.0F * half, 1.0F), 0.02F, 0.98F);
    return num::to_i32(part * static_cast<float>(world_width));
}

CoreCart CoreCart::bake(const CartRecord& record) {
    const core_cart::BackdropFacts facts = find_facts(record);
    CoreCart cart(PixelCore(core_cart::build_palette(record, facts.style)));
    cart.style = facts.style;
    for (size_t i = 0; i < cart.palettes.size(); ++i) {
        const auto style = static_cast<TimeOfDay>(i);
        cart.palettes[i] = style == facts.style ? cart.core.palette
                                                : CorePalette::build(core_cart::build_palette(record, style));
    }
    cart.world_width = facts.world_width;

    cart.sprites = core_cart::built_in_sprites();
    cart.custom_art = core_cart::build_custom_art(record);
    // This and the player's frames receive the cart, so its own sprites and the custom art are
    // filled in first.
    cart.entity_sprites = core_cart::build_entity_sprites(record, cart);
    cart.player_frames = core_cart::build_player_frames(record, cart);

    // Held apart from the layers while the other task appends to them; it joins them afterwards,
    // between the middle layer and the canopy.
    std::optional<CoreLayer> ground;
    std::vector<CoreLayer>& layers = cart.core.layers; // from far to near
    pixel_core::share_work(
        [&] {
            ground = core_cart::paint_ground_layer(facts, cart);
            core_cart::paint_props(facts, *ground, cart);
            // Comes after the props so that they are part of the layer when occlusion is worked
            // out.
            ground->bake_occlusion(0.34F);
        },
        [&] {
            layers.push_back(core_cart::paint_far_layer(facts));
            layers.push_back(core_cart::paint_mid_layer(facts));
        });
    layers.push_back(std::move(*ground));
    // Must stay last, because a change of style replaces the last layer.
    layers.push_back(core_cart::paint_canopy_layer(facts));

    // Needs the water spans that painting the ground has left in the cart.
    core_cart::apply_style(cart.core, facts.style, facts.world_width, !cart.water_spans.empty());
    return cart;
}
