#include "engine/arch/grammar.h"

#include "engine/cart/read/prop_kinds.h"
#include "engine/codec/json.h"

#include <gtest/gtest.h>

namespace {

// A town without decor; it refers to the plan.
struct Town {
    WorldPlan plan;
    TownPalette palette{};
    std::vector<CartProp> cart_props;
    spatial::ObstacleSet obstacles;

    float half_w;
    float half_h;

    explicit Town(std::string_view json, float half_w = 30, float half_h = 22)
        : plan(arch::read_world_plan(json::parse(json).value(), half_w, half_h).value()), half_w(half_w),
          half_h(half_h) {}
    arch::Site build() const { return arch::realise_plan(plan, palette, cart_props, obstacles, half_w, half_h); }
};

std::vector<CartProp> of_kind(const arch::Site& site, PropKind kind) {
    std::vector<CartProp> found;
    for (const CartProp& prop : site.props) {
        if (prop.kind == kind) found.push_back(prop);
    }
    return found;
}

// To a 64th of a unit, so that the last bit of a square root doesn't matter.
uint32_t checksum(const std::vector<CartProp>& props) {
    uint32_t sum = 2166136261;
    const auto add = [&](uint32_t value) { sum = (sum ^ value) * 16777619; };
    for (const CartProp& prop : props) {
        for (const char letter : cart::name_of(prop.kind)) add(static_cast<uint8_t>(letter));
        for (const float value : {prop.x, prop.y, prop.z, prop.w, prop.d, prop.h}) {
            add(static_cast<uint32_t>(num::round_to_i32(value * 64)));
        }
    }
    return sum;
}

TEST(TownSpace, KeepsThingsApart) {
    spatial::ObstacleSet obstacles;
    obstacles.polylines = {{{}, 5}, {{{10, 0}}, 1}};
    EXPECT_FALSE(obstacles.blocks_disc(0, 0, 3));
    EXPECT_TRUE(obstacles.blocks_disc(8.5F, 0, 1)); // a single point is a disc
    obstacles.discs = {{{0, 0}, 1}};
    EXPECT_TRUE(obstacles.blocks_box(2.5F, 2.5F, 2, 2)); // a corner reaches in
    EXPECT_FALSE(obstacles.blocks_box(2.8F, 2.8F, 2, 2));

    spatial::SpatialIndex index;
    index.insert({-7, -7, -1, 5}, BoxTag::Wall);
    EXPECT_TRUE(index.overlaps(0, 0, 1.1F, 1));
    EXPECT_FALSE(index.overlaps(0, 0, 1, 1)); // touching is free
}

TEST(TownSpace, PlacesDecorWhereThereIsRoom) {
    CartRecord cart;
    const std::vector<PathRibbon> routes{{{{-9, 3}, {9, 3}}, 1, true, 0, {}}};
    const spatial::ObstacleSet obstacles;
    std::vector<CartProp> props;
    spatial::SpatialIndex index;
    decor::DecorContext context{cart, routes, obstacles, props, index, 2};
    const auto place = [&](float x, float y) {
        CartProp prop;
        prop.x = x;
        prop.y = y;
        return decor::try_place(context, prop, 0.1F);
    };
    EXPECT_FALSE(place(cart.arena.half_w - 0.8F, 0)); // the margin
    EXPECT_FALSE(place(0, 2));                        // the route
    EXPECT_TRUE(place(0, 0));
    EXPECT_FALSE(place(0.4F, 0)); // it takes more ground than it asked for
    EXPECT_TRUE(place(0.5F, 0));
    EXPECT_FALSE(place(-5, 0)); // the budget
    EXPECT_EQ(props.size(), 2u);
}

TEST(Town, LeadsPathsOverPondsAndRivers) {
    Town canal(R"({"preset": "canal_town"})");
    const auto bridges = of_kind(canal.build(), PropKind::bridge);
    ASSERT_EQ(bridges.size(), 2u);
    EXPECT_FLOAT_EQ(bridges[0].x, -9);
    EXPECT_FLOAT_EQ(bridges[0].y, 1.5F);
    EXPECT_FLOAT_EQ(bridges[0].w, 2.6F);
    EXPECT_FLOAT_EQ(bridges[0].d, 7.8F);

    canal.cart_props.push_back(arch::town_prop(PropKind::bridge, -8, 1.5F, {3, 8, 1}, {}));
    const auto rest = of_kind(canal.build(), PropKind::bridge);
    ASSERT_EQ(rest.size(), 1u); // the cart's own bridge stands at the other crossing
    EXPECT_FLOAT_EQ(rest[0].x, 9);

    const Town river(R"({"waterways": [{"points": [[0, -22], [0, 22]], "width": 3}],
                         "paths": [{"points": [[-9, 0], [9, 0]]}, {"points": [[-9, 3], [9, 3]]}]})");
    const auto across = of_kind(river.build(), PropKind::bridge);
    ASSERT_EQ(across.size(), 1u); // for both paths
    EXPECT_GT(across[0].w, across[0].d);
}

TEST(Town, WallsInEnclosures) {
    const Town open(R"({"enclosures": [{"open_sides": ["n", "east", "s", "west"]}]})");
    EXPECT_TRUE(open.build().props.empty());
    const Town fort(R"({"enclosures": [{"open_sides": ["north"]}], "paths": [{"points": [[0, 0], [0, 20]]}]})");
    const arch::Site site = fort.build();
    EXPECT_EQ(of_kind(site, PropKind::tower).size(), 4u);
    EXPECT_EQ(of_kind(site, PropKind::wall).size(), 4u); // the southern one has a gate
    EXPECT_EQ(of_kind(site, PropKind::arch).size(), 1u);
}

TEST(Town, RunsNoWallThroughABuilding) {
    const Town town(R"({"buildings": [{"x": 0, "y": 0, "w": 8, "d": 8}], "walls": [{"points": [[-2, 0], [2, 0]]}]})");
    EXPECT_TRUE(of_kind(town.build(), PropKind::wall).empty());
}

TEST(Town, BuildsASlantedWallOfStraightPiecesAndOpensItForPaths) {
    const Town town(R"({"walls": [{"points": [[-10, -6], [0, 4]]}], "paths": [{"points": [[-12, 0], [3, 0]]}]})");
    const arch::Site site = town.build();
    for (const CartProp& piece : of_kind(site, PropKind::wall)) {
        EXPECT_FLOAT_EQ(std::fmin(piece.w, piece.d), 0.85F);
        EXPECT_GT(std::fabs(piece.y) - piece.d / 2, 1.1F - 0.5F) << "the path is free";
    }
    const auto gates = of_kind(site, PropKind::arch);
    ASSERT_EQ(gates.size(), 1u);
    EXPECT_GT(gates[0].d, gates[0].w) << "across the path";
}

TEST(Town, HasNoPillarAtACornerThroughWhichAPathLeads) {
    const auto pillars = [](std::string_view paths) {
        return of_kind(Town(text::format(R"({{"walls": [{{"points": [[-9, 5], [0, 5], [0, -5]]}}], "paths": [{}]}})",
                                         paths)).build(), PropKind::pillar).size();
    };
    EXPECT_EQ(pillars(""), 1u);
    EXPECT_EQ(pillars(R"({"points": [[-6, -1], [6, 11]], "width": 1})"), 0u);
    EXPECT_EQ(pillars(R"({"points": [[-6, 2], [-6, 11]], "width": 1})"), 1u);
}

TEST(Town, DressesItsWallsBesideThePaths) {
    const auto built = [](std::string_view json) {
        const Town town(json);
        CartRecord cart;
        cart.arena.half_w = 30;
        cart.arena.half_h = 22;
        std::vector<PropKind> kinds;
        for (const CartProp& prop : arch::build_town(town.plan, cart).props) kinds.push_back(prop.kind);
        return kinds;
    };
    const auto gate = built(R"({"walls": [{"id": "w", "points": [[-9, 5], [9, 5]]}], "paths": [{"points": [[0, 0], [0, 9]]}]})");
    EXPECT_EQ(std::ranges::count(gate, PropKind::lantern_post) + std::ranges::count(gate, PropKind::banner), 2);
    const auto ruin = built(R"({"walls": [{"points": [[-9, 5], [9, 5]], "condition": "ruined"}]})");
    EXPECT_EQ(std::ranges::count(ruin, PropKind::rubble), 1);
    const auto corner = built(R"({"walls": [{"id": "b", "points": [[-9, 5], [9, 5], [9, 9]], "condition": "overgrown"}]})");
    const auto plain = built(R"({"walls": [{"id": "b", "points": [[-9, 5], [9, 5], [9, 9]]}]})");
    EXPECT_EQ(std::ranges::count(corner, PropKind::bush), std::ranges::count(plain, PropKind::bush) + 1);
}

TEST(Town, HasAllThatItsPresetsName) {
    const Town monastery(R"({"preset": "monastery"})");
    EXPECT_EQ(of_kind(monastery.build(), PropKind::fountain).size(), 1u);
    for (const auto& [half_w, half_h] : {std::pair{14.0F, 10.0F}, {24.0F, 17.0F}, {30.0F, 22.0F}}) {
        const Town canal(R"({"preset": "canal_town"})", half_w, half_h);
        EXPECT_EQ(std::ranges::count(canal.build().masses, "dock_warehouse", &BuildingMass::name), 1) << half_w;
    }
    // Whether a market has stalls is left to chance, but never to the size of the town.
    for (const std::string_view preset : {"fort", "canal_town"}) {
        for (const auto& [half_w, half_h] : {std::pair{10.0F, 6.5F}, {16.0F, 12.0F}, {30.0F, 22.0F}}) {
            int stalls = 0;
            for (int seed = 1; seed <= 12; ++seed) {
                const Town town(text::format(R"({{"preset": "{}", "seed": {}}})", preset, seed), half_w, half_h);
                CartRecord cart;
                cart.arena.half_w = half_w;
                cart.arena.half_h = half_h;
                stalls += static_cast<int>(std::ranges::count(arch::build_town(town.plan, cart).props,
                                                              PropKind::market_stall, &CartProp::kind));
            }
            EXPECT_GE(stalls, 3) << preset << ' ' << half_w;
        }
    }
}

TEST(Town, KeepsHousesOutOfTheWingsOfOthers) {
    const Town town(R"({"buildings": [{"x": -4, "y": -6, "w": 4, "d": 3, "wings": [{"side": "east", "w": 4, "d": 3}]}],
                        "districts": [{"kind": "market", "x": 4, "y": 0, "w": 10, "d": 8, "buildings": 2}]})");
    const std::vector<BuildingMass> masses = town.build().masses;
    ASSERT_EQ(masses.size(), 4u) << "both houses of the market moved on";
    const BuildingMass& wing = masses[1];
    for (size_t i = 2; i < masses.size(); ++i) {
        EXPECT_GE(masses[i].x - masses[i].w / 2, wing.x + wing.w / 2);
        EXPECT_EQ(masses[i].y, masses[2].y);
    }
}

TEST(Town, OpensDoorsTowardPathsAndNeverIntoAWing) {
    const Town town(R"({"paths": [{"points": [[4, -9], [4, 9]]}],
        "buildings": [{"id": "a", "x": 0, "y": 0, "w": 4, "d": 4, "enterable": true},
                      {"id": "b", "x": -15, "y": 0, "w": 4, "d": 4, "facing": "south", "enterable": true,
                       "wings": [{"side": "south", "w": 4}]},
                      {"id": "c", "purpose": "tower", "x": -15, "y": 12, "w": 4, "d": 4, "enterable": true,
                       "wings": [{"side": "south", "w": 4}]},
                      {"id": "d", "purpose": "mine", "x": 15, "y": 12, "d": 4, "enterable": true}]})");
    const arch::Site site = town.build();
    const auto doors = of_kind(site, PropKind::doorway);
    ASSERT_EQ(doors.size(), 4u);
    EXPECT_FLOAT_EQ(doors[0].x, 2.65F);
    EXPECT_FLOAT_EQ(doors[1].x, -12.35F);
    EXPECT_FLOAT_EQ(doors[2].x, -12.35F);
    EXPECT_FLOAT_EQ(doors[3].y, 14.6F);
    EXPECT_EQ(doors[1].room, 1u);
    EXPECT_EQ(site.records[1].name, "b");
}

TEST(Town, PutsWingsOnTheirSide) {
    const Town town(R"({"buildings": [{"x": 0, "y": 0, "w": 4, "d": 4, "wings": [
        {"side": "-x", "w": 3, "d": 2}, {"side": "-y", "w": 3, "d": 2},
        {"side": "+y", "w": 3, "d": 2}, {"w": 3, "d": 2}]}]})");
    const arch::Site site = town.build();
    ASSERT_EQ(site.masses.size(), 5u);
    EXPECT_FLOAT_EQ(site.masses[1].x, -3.42F);
    EXPECT_FLOAT_EQ(site.masses[2].y, -2.92F);
    EXPECT_FLOAT_EQ(site.masses[3].y, 2.92F);
    EXPECT_FLOAT_EQ(site.masses[4].x, 3.42F);
}

TEST(Town, KeepsForestsOffPathsAndOutOfClearings) {
    const Town forest(R"({"paths": [{"points": [[-20, 0], [20, 0]]}],
                          "forests": [{"y": 0, "w": 30, "d": 20, "density": 1.5}]})");
    size_t trees = 0;
    for (const CartProp& prop : forest.build().props) {
        if (!prop.solid) continue;
        ++trees;
        EXPECT_GT(std::fabs(prop.y), 2.4F);
    }
    EXPECT_GT(trees, 20u);
    const Town clearing(R"({"forests": [{"w": 8, "d": 8, "y": 0, "clearing": [0, 0, 12]}]})");
    EXPECT_TRUE(clearing.build().props.empty());
}

TEST(Town, IsAlwaysTheSameForAPlan) {
    const Town town(R"({"preset": "fort", "seed": 7, "mountains": [{"id": "m", "x": -20, "y": 16}],
                        "forests": [{"id": "f", "x": 20, "y": 14, "w": 16, "d": 12}],
                        "districts": [{"id": "d", "kind": "residential", "x": 18, "y": -4, "buildings": 3}]})");
    EXPECT_EQ(checksum(town.build().props), 3840697628u);
}

} // namespace
