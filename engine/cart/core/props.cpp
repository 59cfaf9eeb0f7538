/*
 * Paints a record's props into the ground layer, and leaves in the cart the spots that must move
 * or glow. paint_props sorts the props and makes a PropPainter for each; paint_prop then draws the
 * cart's own art, or calls the painter that CLASSES gives for the kind. Pixels written to the
 * layer stay still, while lights, pennants, wheels and smoke points go into the cart's lists,
 * which scenery.cpp reads in each frame. The cart's custom_art must be filled before this runs,
 * and street lamps come last because they depend on the lights the props have added.
 */
#include "engine/cart/core/props.h"

#include "engine/base/table.h"
#include "engine/cart/core/looks.h"
#include "engine/cart/core/prop_painter.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numeric>
#include <ranges>

namespace core_cart {
namespace {

constexpr uint32_t LAMPLIGHT = 0xFFC86C;

// --- Small things. The water of ponds and the turning wheels are painted elsewhere. ---

void paint_lamp(PropPainter& painter) {
    // At 19 pixels a unit, a prop 3 units high gets a post of 57; one of 1 unit is raised to 38
    // and one of 4 is cut to 66.
    const int32_t height = painter.height(19, 38, 66);
    const int32_t head = paint_lamp_post(painter.layer, painter.x, height, painter.seed);
    // Colour 0 stands for no colour given, so a lamp set to pure black also shines in LAMPLIGHT.
    const uint32_t light = painter.colour == 0 ? LAMPLIGHT : lifted(painter.colour, 0.45F, 140.25F, 114.4F, 68.2F);
    painter.cart.lights.push_back({to_f32(head), to_f32(painter.base + 5 - height), 0, light, 82, false});
}

// Only the fixed hook goes into the layer. The lantern swings, so draw_lantern draws it in each
// frame, 34 pixels from row 118, which is row 152 at rest. The rows are fixed: the prop's height
// and base have no say.
void paint_hanging_lantern(PropPainter& painter) {
    painter.rect(painter.x - 2, 114, 4, 6, 0x2A2426, {.layer = 126, .material = SHINY});
    painter.cart.lights.push_back(
        {to_f32(painter.x), 118, 34, lifted(painter.colour, 0.5F, 127.5F, 102, 56), 84, true});
}

void paint_fence(PropPainter& painter) {
    const int32_t w = painter.width(20, 26, 72);
    const int32_t left = painter.x - w / 2;
    painter.rect(left, 206, w, 2, painter.colour, {.layer = 127});
    painter.rect(left, 212, w, 2, colour::scaled(painter.colour, 0.65F), {.layer = 127});
    // Posts stand 11 columns apart from the left end, so a fence 40 wide has them at 0, 11, 22 and
    // 33. They lie one layer nearer than the rails and cover them where they cross.
    for (int32_t x = left; x <= left + w; x += 11) painter.rect(x, 203, 3, 17, painter.colour, {.layer = 126});
}

void paint_pond_rim(PropPainter& painter) {
    const int32_t reach = painter.width(22, 52, 168) / 2 + 2;
    paint_grass_tuft(painter.layer, painter.x - reach, painter.seed);
    // Another seed, so that the two tufts needn't look alike.
    paint_grass_tuft(painter.layer, painter.x + reach, painter.seed + 7);
}

void paint_flagpole(PropPainter& painter) {
    const int32_t height = painter.height(18, 28, 52);
    const int32_t top = painter.base - height;
    // The two extra rows carry the pole past its base, so that no gap shows under a prop standing
    // up to 2 rows above the ground's row.
    painter.rect(painter.x - 1, top, 2, height + 2, 0x382C26,
                 {.layer = 126, .profile = BevelProfile::Horizontal, .material = SHINY});
    painter.layer.plot(painter.x, top - 1, {.albedo = 0xFFE8C468, .layer = 125, .normal_y = -90, .material = SHINY});
    // The cloth is left to draw_pennants, since it waves; it is tied 3 rows below the top of the
    // pole.
    painter.cart.pennants.push_back({.x = to_f32(painter.x),
                                     .y = to_f32(top + 3),
                                     .colour = painter.colour,
                                     .shade_colour = colour::scaled(painter.colour, 0.55F)});
}

void paint_line(PropPainter& painter) {
    int32_t end = world_column(painter.facts.record, painter.facts.world_width, painter.prop.x2);
    // A second end within 16 columns of the first, on either side, counts as not set, and the line
    // then runs 68 columns to the right but stops 8 short of the world's edge. In a world 320
    // wide, a line from 100 ends at 168 and one from 300 at 312.
    if (std::abs(end - painter.x) <= 16) {
        end = std::min(painter.x + 68, static_cast<int32_t>(painter.facts.world_width) - 8);
    }
    // Row 172 for a prop on the ground's own row; the prop's small shift up or down moves the line
    // with it.
    const int32_t row = painter.base - GROUND_ROW + 172;
    painter.layer.hang_line(0x302A28, 125, 0, to_f32(painter.x), to_f32(row), to_f32(end), to_f32(row + 2), 10,
                            painter.colour, painter.seed);
}

void paint_boat(PropPainter& painter) {
    const int32_t length = painter.width(16, 24, 44);
    // About a third of the length: 8 for the shortest boat of 24, 14 for the longest of 44.
    const int32_t quarter = 86 * length / 256;
    const uint32_t c = painter.colour;
    const uint32_t gunwale = lifted(c, 0.75F, 58, 52, 42);
    const uint32_t keel = colour::scaled(c, 0.56F);
    const Surface wood{.layer = 124, .profile = BevelProfile::Horizontal};
    const auto plank = [&](int32_t row, int32_t inset, uint32_t colour) {
        painter.rect(painter.x - length / 2 + inset, row, std::max(length - 2 * inset, 4), 1, colour, wood);
    };
    plank(215, 0, gunwale);
    plank(216, 2, gunwale);
    plank(217, 4, c);
    plank(218, 6, c);
    plank(219, 8, c);
    // The cap by quarter keeps a short hull from closing up. With length 24 the inset stays 8 from
    // row 219 down, so the bottom is still 8 wide; with length 44 it goes on growing through 10
    // and 12 to 14.
    plank(220, std::min(quarter, 10), c);
    plank(221, std::min(quarter, 12), keel);
    plank(222, quarter, keel);
    painter.rect(painter.x - 1, 199, 2, 16, keel, wood);
}

// Paints nothing here, as draw_wheels turns the whole wheel in each frame. The last value says it
// is no windmill, so it gets bare spokes without sails.
void add_waterwheel(PropPainter& painter) { painter.cart.wheels.push_back({to_f32(painter.x), 212, 16, false}); }

void add_smoke(PropPainter& painter) {
    painter.cart.smoke_points.push_back({to_f32(painter.x), to_f32(painter.base - 14)});
}

void paint_crate(PropPainter& painter) {
    constexpr uint32_t WOOD = 0xAA7C4C; // of prefabs with colours of their own, which this engine doesn't know
    // Black counts as missing only for kit kinds; a named kind that is black stays black.
    const uint32_t colour = painter.colour == 0 && is_kit_kind(painter.prop.kind) ? WOOD : painter.colour;
    paint_generic_prop(painter.layer, painter.x, colour, painter.prop.w, painter.prop.h);
}

// --- The land behind ---

void paint_mountain(PropPainter& painter) {
    const int32_t height = painter.height(17, 68, 152);
    const float breadth = to_f32(painter.width(15, 64, 160));
    const uint32_t foot = colour::scaled(painter.colour, 0.72F);
    // One strip for each row, from the foot up. The reach shrinks from half the breadth to about
    // an eighth of that, so a breadth of 160 gives 80 at the foot and about 44 halfway, before the
    // crag moves the edge by up to 3. The seed shifts the crag's wave, so mountains differ, and
    // the least reach of 1 keeps the peak 3 columns wide.
    for (int32_t k = 0; k < height; ++k) {
        const float part = to_f32(k) / to_f32(height);
        const int32_t crag = num::to_i32(3.0F * std::sin(0.25F * to_f32(k) + static_cast<float>(painter.seed)));
        const int32_t reach = std::max(num::to_i32(breadth * 0.5F * (1.0F - 0.88F * part)) + crag, 1);
        const bool snow = part > 0.72F && painter.prop.covered;
        painter.rect(painter.x - reach, painter.base - k, 2 * reach + 1, 1,
                     snow ? 0xDCE4EC : part > 0.35F ? painter.colour : foot, {.layer = 140});
    }
}

void paint_hill(PropPainter& painter) {
    constexpr auto USUAL = table_by_kind<TimeOfDay::day, uint32_t>(
        {{TimeOfDay::night, 0x203A30}, {TimeOfDay::sunset, 0x585240}, {TimeOfDay::day, 0x5C8C4C}});
    const uint32_t usual = USUAL[static_cast<size_t>(painter.facts.style)];
    // The centre lies 6 rows below the base, so the ellipse's widest part is sunk and the slopes
    // meet the ground at an angle. The width is halved into a radius but the height is one
    // already: 2 units give 28, and a top 22 rows above the base.
    painter.layer.fill_ellipse(painter.x, painter.base + 6, painter.width(12, 48, 132) / 2, painter.height(14, 18, 44),
                               painter.colour == 0 ? usual : painter.colour, BevelProfile::Dome, 137, 0);
}

// --- All of them ---

struct PropClass {
    void (*paint)(PropPainter&) = paint_crate;
    std::string_view art{}; // the cart's own art of this name takes the painter's place
};

// The table starts at KIT_KINDS, not at 0, and class_of takes that much off the kind before it
// looks here. The first argument must name the last kind, so it has to change when a kind is added
// after bath_pool.
constexpr auto CLASSES = table_by_kind<PropKind::bath_pool, PropClass, PropKind{KIT_KINDS}>({
    {PropKind::tree, {paint_tree, "prop:tree"}},
    {PropKind::pine, {paint_pine}},
    {PropKind::willow, {paint_willow}},
    {PropKind::banyan, {paint_banyan}},
    {PropKind::palm, {paint_palm}},
    {PropKind::bush, {paint_bush}},
    {PropKind::rock, {paint_rock, "prop:rock"}},
    {PropKind::box, {paint_crate, "prop:box"}},
    {PropKind::crate, {paint_crate, "prop:crate"}},
    {PropKind::pillar, {paint_pillar}},
    {PropKind::wall, {paint_wall}},
    {PropKind::house, {paint_house, "prop:house"}},
    {PropKind::lamp, {paint_lamp, "prop:lamp"}},
    {PropKind::lantern_post, {paint_lamp}},
    {PropKind::fence, {paint_fence}},
    {PropKind::pond, {paint_pond_rim}},
    {PropKind::flower, {paint_flower}},
    {PropKind::tower, {paint_tower, "prop:tower"}},
    {PropKind::bridge, {paint_bridge}},
    {PropKind::stairs, {paint_crate}},
    {PropKind::arch, {paint_arch}},
    {PropKind::chhatri, {paint_chhatri}},
    {PropKind::power_line, {paint_crate}},
    {PropKind::wickets, {paint_crate}},
    {PropKind::doorway, {paint_doorway}},
    {PropKind::spawn_gap, {paint_crate}},
    {PropKind::banner, {paint_flagpole}},
    {PropKind::flag, {paint_flagpole}},
    {PropKind::bunting, {paint_line}},
    {PropKind::laundry, {paint_line}},
    {PropKind::boat, {paint_boat, "prop:boat"}},
    {PropKind::waterwheel, {add_waterwheel}},
    {PropKind::windmill, {paint_windmill}},
    {PropKind::hanging_lantern, {paint_hanging_lantern}},
    {PropKind::smoke, {add_smoke}},
    {PropKind::fountain, {paint_fountain, "prop:fountain"}},
    {PropKind::wheat, {paint_wheat}},
    {PropKind::mountain, {paint_mountain}},
    {PropKind::hill, {paint_hill}},
    {PropKind::mine, {paint_crate}},
    {PropKind::tent, {paint_tent}},
    {PropKind::bath_pool, {paint_pond_rim}},
});

// Kit kinds have no row in the table and get the default class: a crate, with no art to replace
// it.
PropClass class_of(PropKind kind) {
    return is_kit_kind(kind) ? PropClass{} : CLASSES[static_cast<size_t>(kind) - KIT_KINDS];
}

void paint_art(PropPainter& painter, const PaintedSprite& art) {
    // Without colours there is nothing to draw with, and size() - 1 below would wrap round.
    if (art.colours.empty()) return;
    const CoreSprite& sprite = art.sprite;
    const int32_t left = painter.x - static_cast<int32_t>(sprite.width / 2);
    const int32_t top = painter.base - static_cast<int32_t>(sprite.height);
    for (size_t i = 0; i < sprite.indices.size(); ++i) {
        // Index 0 is a clear pixel, so index n takes colour n - 1. A slot past the last colour
        // uses the last one, and a slot past the emissions doesn't glow.
        if (sprite.indices[i] == 0) continue;
        const size_t slot = sprite.indices[i] - size_t{1};
        painter.layer.plot(left + static_cast<int32_t>(i % sprite.width), top + static_cast<int32_t>(i / sprite.width),
                           {.albedo = colour::OPAQUE | art.colours[std::min(slot, art.colours.size() - 1)],
                            .layer = 125,
                            .normal_x = sprite.normal_x[i],
                            .normal_y = sprite.normal_y[i],
                            .emission = slot < art.emissions.size() ? art.emissions[slot] : uint8_t{0},
                            .occluder = 1});
    }
}

void paint_prop(PropPainter& painter) {
    const PropClass kind = class_of(painter.prop.kind);
    const auto& custom = painter.cart.custom_art;
    // A kind without an art name skips the search; an entry with an empty name would otherwise
    // match it.
    const auto art = kind.art.empty() ? custom.end() : std::ranges::find(custom, kind.art, &ArtEntry::name);
    if (art != custom.end()) {
        paint_art(painter, art->art);
    } else {
        kind.paint(painter);
    }
}

void paint_street_lamps(CoreLayer& layer, CoreCart& cart, int32_t world_width) {
    // A world 960 wide gets lamps at 160, 480 and 800. One of 320 uses the least spacing, 120, and
    // gets them at 60 and 180, as 300 is too near the right edge.
    const int32_t spacing = std::max(world_width / 3, 120);
    uint32_t seed = 301;
    for (int32_t x = spacing / 2; x < world_width - 36; x += spacing) {
        const int32_t head = paint_lamp_post(layer, x, 48, seed++);
        cart.lights.push_back({to_f32(head), 175, 0, LAMPLIGHT, 80, false});
    }
}

} // namespace

void paint_props(const BackdropFacts& facts, CoreLayer& layer, CoreCart& cart) {
    const std::vector<CartProp>& props = facts.record.props;
    std::vector<uint32_t> order(props.size());
    std::iota(order.begin(), order.end(), 0U);
    // Sorts indices and not the props, because prop_order and the seed both need the place in the
    // record. Being stable, the sort leaves props that tie in the record's order.
    std::ranges::stable_sort(order, [&facts](uint32_t a, uint32_t b) { return prop_order(facts.record, a, b); });

    const uint32_t mortar = mortar_colour(facts);
    for (const uint32_t index : order) {
        const CartProp& prop = props[index];
        // The seed comes from the place in the record, so a change of painting order doesn't
        // change how a prop looks. The base follows y only slightly: y = 3 gives 1 row down, and y
        // = 10 gives 4, cut to 2.
        PropPainter painter{.facts = facts,
                            .prop = prop,
                            .layer = layer,
                            .cart = cart,
                            .x = world_column(facts.record, facts.world_width, prop.x),
                            .base = GROUND_ROW + num::clamp(num::round_to_i32(prop.y * 0.4F), -2, 2),
                            .seed = 37 * index + 13,
                            .colour = packed(prop.color),
                            .mortar = mortar};
        paint_prop(painter);
    }
    if (cart.lights.empty()) paint_street_lamps(layer, cart, static_cast<int32_t>(facts.world_width));
}

} // namespace core_cart
