// Dresses the finished town with small things: at doors and windows, on quays and squares, in gardens and ruins. Each
// anchor and district has a random stream of its own.
#include "engine/arch/decor_tables.h"
#include "engine/arch/town.h"
#include "engine/arch/town_random.h"
#include "engine/arch/wfc.h"
#include "engine/base/table.h"

#include <cmath>

namespace decor {

namespace {

using arch::SOLID;
using arch::Thing;
using arch::prop_of;

struct Decorator {
    const WorldPlan& plan;
    const TownPalette& palette;
    float density = 0;
    DecorContext context;

    bool is_full() const { return context.props.size() >= context.budget; }
    bool place(const Thing& thing, float r, Vec2 at) { return try_place(context, prop_of(thing, at, palette), r); }
    void place_all(std::span<const DecorItem> items, Vec2 at, Vec2 x = {1, 0}, Vec2 y = {0, 1}) {
        for (const DecorItem& item : items) place(item.thing, item.r, at + x * item.x + y * item.y);
    }
};

uint32_t prop_budget(const CartArena& arena) {
    const float area = arena.half_w * arena.half_h;
    if (area >= 1200) return 460;
    return arena.is_vast() ? 220 : 95;
}

// --- Anchors ---

// One number of the stream, used twice.
struct Draw {
    float unit = 0;
    uint32_t whole = 0;
};

Draw draw(Random& random) {
    Random copy = random;
    const float unit = copy.unit();
    return {unit, static_cast<uint32_t>(random.next())};
}

// An anchor while it is being furnished.
struct Spot {
    const DecorAnchor& anchor;
    Random& random; // after the two draws
    float first = 0;
    Draw second;

    Vec2 out(float distance) const { return anchor.at + anchor.direction * distance; }
    Vec2 aside() const { return {-anchor.direction.y, anchor.direction.x}; }
};

void dress_entrance(Decorator& decorator, const Spot& spot) {
    const Vec2 chosen_side = spot.first < 0.5F ? spot.aside() : spot.aside() * -1;
    decorator.place({PropKind::lantern_post, 0.35F, 0.35F, 2.5F, {70, 66, 74}}, 0.35F,
                    spot.out(0.45F) + chosen_side * 1.15F);
    const EntranceDecor decor = entrance_decor(spot.anchor.purpose);
    if (decor.items.empty()) {
        const PropKind kind = spot.second.unit < 0.55F ? PropKind::pot : PropKind::bench;
        decorator.place({kind, 0.75F, 0.55F, 0.7F, 9}, 0.42F, spot.out(0.52F) + chosen_side * -1.15F);
        return;
    }
    decorator.place_all(decor.items, spot.anchor.at, spot.anchor.direction,
                        decor.symmetric ? spot.aside() : chosen_side);
}

void dress_window(Decorator& decorator, const Spot& spot) {
    if (!(spot.first < 0.65F * decorator.density)) return;
    PropKind planter = PropKind::fern;
    if (spot.anchor.condition != Condition::overgrown) {
        planter = spot.random.unit() < 0.55F ? PropKind::flower : PropKind::pot;
    }
    const int slot = 10 + static_cast<int>(spot.second.whole % 3);
    decorator.place({planter, 1.1F, 0.55F, 0.35F, slot}, 0.32F, spot.out(0.42F));
}

void dress_wall_corner(Decorator& decorator, const Spot& spot) {
    if (spot.anchor.condition != Condition::overgrown || !(spot.first < 0.65F)) return;
    decorator.place({PropKind::bush, 1.15F, 1.15F, 0.85F, 15, SOLID}, 0.58F, spot.out(0.55F));
}

void dress_gate(Decorator& decorator, const Spot& spot) {
    const Thing lantern{PropKind::lantern_post, 0.35F, 0.35F, 2.7F, {72, 68, 76}};
    const Thing banner{PropKind::banner, 0.9F, 0.2F, 2.6F, 10};
    decorator.place(spot.first < 0.65F ? lantern : banner, 0.35F, spot.out(0.45F));
}

void dress_mooring(Decorator& decorator, const Spot& spot) {
    constexpr PropKind FREIGHT[] = {PropKind::rope, PropKind::barrel, PropKind::crates};
    decorator.place({PropKind::bollard, 0.35F, 0.35F, 0.65F, {104, 102, 110}}, 0.28F, spot.out(0.38F));
    if (!(spot.first < 0.65F * decorator.density)) return;
    decorator.place({FREIGHT[spot.second.whole % 3], 0.7F, 0.7F, 0.7F, 9}, 0.42F,
                    spot.out(0.73F) + spot.aside() * 0.72F);
}

void dress_tower_base(Decorator& decorator, const Spot& spot) {
    decorator.place_all(TOWER_BASE, spot.anchor.at, spot.anchor.direction, spot.aside());
}

void dress_ruin(Decorator& decorator, const Spot& spot) {
    decorator.place({PropKind::rubble, 0.9F, 0.9F, 0.4F, 7}, 0.45F, spot.out(0.55F));
    const PropKind plant = spot.first < 0.5F ? PropKind::fern : PropKind::weeds;
    decorator.place({plant, 0.65F, 0.65F, 0.45F, 15}, 0.34F, spot.out(0.8F) + spot.aside() * 0.75F);
}

void dress_anchors(Decorator& decorator, const std::vector<DecorAnchor>& anchors) {
    constexpr auto DRESS = table_by_kind<AnchorKind::Ruin, void (*)(Decorator&, const Spot&)>({
        {AnchorKind::Entrance, dress_entrance},
        {AnchorKind::Window, dress_window},
        {AnchorKind::WallCorner, dress_wall_corner},
        {AnchorKind::Gate, dress_gate},
        {AnchorKind::Mooring, dress_mooring},
        {AnchorKind::TowerBase, dress_tower_base},
        {AnchorKind::Ruin, dress_ruin},
    });
    for (const DecorAnchor& anchor : anchors) {
        if (decorator.is_full()) return;
        Random random = arch::stream(decorator.plan.seed ^ 0xD76EB4B3E51A99AC, anchor.name);
        const float first = random.unit();
        const Draw second = draw(random);
        DRESS[static_cast<size_t>(anchor.kind)](decorator, {anchor, random, first, second});
    }
}

// --- Districts ---

// A district while it is being furnished.
struct Ground {
    const District& district;
    Random random;
    float density = 0;

    Vec2 at(float x, float y) const { return {district.x + x, district.y + y}; }
    int groups(float at_full_density) const { return num::round_to_i32(at_full_density * density); }
    // Anywhere within the given part of its half size.
    Vec2 scatter(float x_part, float y_part) {
        const float x = 2 * random.unit() - 1;
        const float y = 2 * random.unit() - 1;
        return at(x_part * district.w * x, y_part * district.d * y);
    }
};

void place_market_tile(Decorator& decorator, MarketTile tile, int accent, Vec2 at) {
    switch (tile) {
    case MarketTile::Stall:
        if (decorator.place({PropKind::market_stall, 2.0F, 1.1F, 1.95F, accent, SOLID}, 0.68F, at)) {
            decorator.place_all(BESIDE_STALL, at);
        }
        break;
    case MarketTile::Crates:
        if (decorator.place({PropKind::crates, 0.9F, 0.9F, 0.85F, {164, 118, 76}, SOLID}, 0.42F, at)) {
            decorator.place_all(BESIDE_CRATES, at);
        }
        break;
    case MarketTile::Bench: decorator.place({PropKind::bench, 1.6F, 0.5F, 0.7F, 9}, 0.45F, at); break;
    case MarketTile::Well: decorator.place({PropKind::well, 1.5F, 1.5F, 1.8F, 7, SOLID}, 0.72F, at); break;
    default: break;
    }
}

void dress_market(Decorator& decorator, Ground& ground) {
    const District& market = ground.district;
    const auto columns = static_cast<uint32_t>(num::clamp(num::round_to_i32(market.w / 3.2F), 3, 5));
    const auto rows = static_cast<uint32_t>(num::clamp(num::round_to_i32(market.d / 3), 3, 4));
    const uint64_t seed = arch::stream_seed(decorator.plan.seed ^ 0x13BA0268CF9364B0, market.id);
    const std::vector<MarketTile> tiles =
        decorator.plan.use_wfc ? wfc::solve_market_grid(columns, rows, seed) : wfc::market_pattern(columns, rows);
    const float cell_w = market.w / static_cast<float>(columns);
    const float cell_d = market.d / static_cast<float>(rows);
    for (uint32_t row = 0; row < rows; ++row) {
        for (uint32_t column = 0; column < columns; ++column) {
            const Vec2 at{market.x - market.w / 2 + cell_w * (static_cast<float>(column) + 0.5F),
                          market.y - market.d / 2 + cell_d * (static_cast<float>(row) + 0.5F)};
            place_market_tile(decorator, tiles[row * columns + column], 10 + static_cast<int>((row + column) % 3), at);
        }
    }
    if (decorator.is_full()) return;
    // It hangs over whatever stands there.
    const Thing bunting{PropKind::bunting, num::clamp(0.75F * market.w, 4.0F, 12.0F), 0.1F, 3.6F, 10};
    decorator.context.props.push_back(prop_of(bunting, ground.at(0, -0.25F * market.d), decorator.palette));
}

void dress_harbor(Decorator& decorator, Ground& ground) {
    for (int k = 0; k < ground.groups(3); ++k) {
        const Vec2 at = ground.scatter(0.38F, 0.32F);
        const PropKind kind = k == 0 ? PropKind::cart : PropKind::crates;
        if (decorator.place({kind, 1.1F, 0.9F, 0.95F, 9, SOLID}, 0.68F, at)) decorator.place_all(BESIDE_FREIGHT, at);
    }
}

// A tree, which the town's buildings lend their style.
bool plant(Decorator& decorator, const Thing& thing, float r, Vec2 at) {
    CartProp prop = prop_of(thing, at, decorator.palette);
    prop.arch_styled = true;
    return try_place(decorator.context, prop, r);
}

void dress_garden(Decorator& decorator, Ground& ground) {
    constexpr arch::Paint LEAVES[] = {15, {92, 146, 70}, {64, 118, 66}};
    const District& garden = ground.district;
    const PropKind kind = garden.kind == DistrictKind::monastery ? PropKind::pine : PropKind::tree;
    const int count = ground.groups(4);
    for (int k = 0; k < count; ++k) {
        const float turn = 0.5F * ground.random.unit() - 0.25F;
        const float angle = 2 * math::PI * static_cast<float>(k) / static_cast<float>(count) + turn;
        const float height = 0.85F + 0.35F * ground.random.unit();
        const Vec2 at = ground.at(std::cos(angle) * 0.42F * garden.w, std::sin(angle) * 0.42F * garden.d);
        if (!plant(decorator, {kind, 1.15F, 1.15F, height, LEAVES[k % 3], SOLID}, 0.85F, at)) continue;
        decorator.place({PropKind::flower, 1.4F, 0.7F, 0.3F, 10 + k % 3}, 0.42F, at + Vec2{0.9F, 0.65F});
    }
    decorator.place({PropKind::bench, 1.6F, 0.5F, 0.7F, 9}, 0.55F, ground.at(-1.4F, 1.2F));
}

void dress_ruins(Decorator& decorator, Ground& ground) {
    for (int k = 0; k < ground.groups(3); ++k) {
        const Vec2 at = ground.scatter(0.36F, 0.36F);
        const float height = 1.2F + 1.1F * ground.random.unit();
        if (decorator.place({PropKind::pillar, 0.85F, 0.85F, height, 7, SOLID}, 0.6F, at)) {
            decorator.place_all(BESIDE_BROKEN_PILLAR, at);
        }
    }
}

void dress_yards(Decorator& decorator, Ground& ground) {
    const District& yards = ground.district;
    const PropKind kind = yards.kind == DistrictKind::castle ? PropKind::barrel : PropKind::firewood;
    for (int k = 0; k < ground.groups(2); ++k) {
        const float side = k % 2 == 0 ? -0.32F : 0.32F;
        const float aside = 1.6F * ground.random.unit() - 0.8F;
        const float y = 0.28F * yards.d * (2 * ground.random.unit() - 1);
        const Vec2 at = ground.at(side * yards.w, y) + Vec2{aside, 0};
        if (decorator.place({kind, 0.75F, 0.75F, 0.9F, 9, SOLID}, 0.48F, at)) {
            decorator.place_all(BESIDE_YARD_WOOD, at);
        }
    }
}

void dress_districts(Decorator& decorator) {
    constexpr auto DRESS = table_by_kind<DistrictKind::ruins, void (*)(Decorator&, Ground&)>({
        {DistrictKind::residential, dress_yards},
        {DistrictKind::market, dress_market},
        {DistrictKind::harbor, dress_harbor},
        {DistrictKind::garden, dress_garden},
        {DistrictKind::castle, dress_yards},
        {DistrictKind::monastery, dress_garden},
        {DistrictKind::ruins, dress_ruins},
    });
    for (const District& district : decorator.plan.districts) {
        if (decorator.is_full()) return;
        const float density = num::clamp(decorator.density * district.density, 0.0F, 1.5F);
        if (density < 0.1F) continue;
        Ground ground{district, arch::stream(decorator.plan.seed ^ 0x476B39892BE2B767, district.id), density};
        DRESS[static_cast<size_t>(district.kind)](decorator, ground);
    }
}

// --- Corner groves ---

void plant_grove(Decorator& decorator, Random& random, Vec2 corner) {
    const PropKind kind = decorator.plan.style == ArchStyle::alpine ? PropKind::pine : PropKind::tree;
    const float x = 2.4F * random.unit() - 1.2F;
    const float y = 2.4F * random.unit() - 1.2F;
    const Vec2 at = corner + Vec2{x, y};
    const float height = 0.9F + 0.35F * random.unit();
    if (!plant(decorator, {kind, 1.15F, 1.15F, height, 15, SOLID}, 0.9F, at)) return;

    const float aside = 2.2F * random.unit() - 1.1F;
    const uint32_t accent = 10 + random.below(3);
    CartProp bush = prop_of({PropKind::bush, 1.15F, 1.15F, 0.85F, {76, 128, 66}, SOLID}, at + Vec2{aside, 0.9F},
                            decorator.palette);
    bush.roof_color = decorator.palette[accent]; // its blossoms
    bush.arch_styled = true;
    try_place(decorator.context, bush, 0.55F);
    decorator.place({PropKind::rock, 0.85F, 0.85F, 0.6F, 7}, 0.42F, at + Vec2{-0.9F, 0.5F});
}

void plant_corners(Decorator& decorator, const CartArena& arena) {
    const float w = arena.half_w;
    const float h = arena.half_h;
    const uint64_t start =
        (decorator.plan.seed ^ 0x5E480AC207A2CD3E) * 0xABB33FA05ACE38B1 + 0x26C8BBADA9A69DAE;
    Random random = arch::stream(start, "");
    for (const Vec2 corner : {Vec2{3 - w, 3 - h}, Vec2{w - 3, 3 - h}, Vec2{3.5F - w, h - 4}, Vec2{w - 3.5F, h - 4}}) {
        if (decorator.is_full()) return;
        plant_grove(decorator, random, corner);
    }
}

} // namespace

void layout(const WorldPlan& plan, const CartRecord& cart, const TownPalette& palette,
            const std::vector<DecorAnchor>& anchors, const std::vector<PathRibbon>& routes,
            const spatial::ObstacleSet& obstacles, std::vector<CartProp>& props, spatial::SpatialIndex& index) {
    const float density = num::clamp(plan.density, 0.0F, 1.5F);
    if (density <= 0.01F) return;
    Decorator decorator{plan, palette, density, {cart, routes, obstacles, props, index, prop_budget(cart.arena)}};
    dress_anchors(decorator, anchors);
    dress_districts(decorator);
    plant_corners(decorator, cart.arena);
}

} // namespace decor
