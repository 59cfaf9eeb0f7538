// Walks through whole towns: whatever a plan holds, the player gets to each door, coin and keeper.
#include "engine/arch/spatial.h"
#include "engine/cart/cart_game.h"
#include "engine/cart/read/load.h"
#include "engine/cart/stage/stage.h"

#include <gtest/gtest.h>

namespace {

constexpr float CELL = 0.25F;
constexpr float BODY = 0.36F; // half the player's width

// The places that the player can walk to, on a fine grid.
std::vector<Vec2> walk_from_start(const CartRecord& cart) {
    const auto cols = num::to_i32(2 * cart.arena.half_w / CELL);
    const auto rows = num::to_i32(2 * cart.arena.half_h / CELL);
    std::vector<bool> seen(static_cast<size_t>(cols * rows));
    std::vector<Vec2> reached;
    std::vector<std::pair<int, int>> queue;
    const auto visit = [&](int col, int row) {
        if (col < 0 || row < 0 || col >= cols || row >= rows || seen[static_cast<size_t>(row * cols + col)]) return;
        seen[static_cast<size_t>(row * cols + col)] = true;
        const Vec2 at{(static_cast<float>(col) + 0.5F) * CELL - cart.arena.half_w,
                      (static_cast<float>(row) + 0.5F) * CELL - cart.arena.half_h};
        if (!cart::in_arena(cart, at, BODY) || cart::is_blocked(cart, at, BODY)) return;
        reached.push_back(at);
        queue.emplace_back(col, row);
    };
    const float start_col = (cart.player.x + cart.arena.half_w) / CELL;
    const float start_row = (cart.player.y + cart.arena.half_h) / CELL;
    for (const float aside : {-0.5F, 0.5F}) {
        for (const float down : {-0.5F, 0.5F}) visit(num::to_i32(start_col + aside), num::to_i32(start_row + down));
    }
    for (size_t i = 0; i < queue.size(); ++i) {
        const auto [col, row] = queue[i];
        for (const int step : {-1, 1}) {
            visit(col + step, row);
            visit(col, row + step);
        }
    }
    return reached;
}

// Names what can't be reached.
std::string find_lost(const std::string& json) {
    const CartGame game(cart::load_cart(json).value());
    const std::vector<Vec2> reached = walk_from_start(game.record);
    std::string lost;
    const auto expect_near = [&](std::string_view what, Vec2 at, float distance) {
        const bool near = std::ranges::any_of(reached, [&](Vec2 place) { return length(place - at) < distance; });
        if (!near) text::append(lost, "{} ({}, {}) ", what, at.x, at.y);
    };
    for (const CartProp& prop : game.record.props) {
        if (prop.kind == PropKind::doorway) expect_near("door", prop.at(), 1.35F);
    }
    for (const Actor& actor : game.actors) {
        const CartEntity& entity = game.record.entities[actor.entity];
        const bool keeper = entity.role == EntityRole::npc;
        expect_near(entity.name, actor.at, keeper ? 1.78F : 0.8F * entity.size + 0.45F);
    }
    return lost;
}

std::string town(float half_w, float half_h, std::string_view world) {
    return text::format(R"({{"arena": {{"half_w": {}, "half_h": {}}}, "world": {{{}}}, "goal": {{"kind": "collect"}},
                            "entities": [{{"name": "coin", "role": "pickup", "count": 6}},
                                         {{"name": "keeper", "role": "npc", "count": 2}}]}})", half_w, half_h, world);
}

TEST(TownWalk, WatersThatCrossOrMeetPartNobody) {
    for (const std::string_view second : {R"({"points": [[2.5, -15], [-1.25, 15]], "width": 2})",
                                          R"({"points": [[-7.5, -15], [3.75, 15]], "width": 3.5})",
                                          R"({"points": [[2, 0], [2, 15]], "width": 3})"}) {
        for (const int seed : {3, 9, 13}) {
            const std::string world = text::format(
                R"("seed": {}, "waterways": [{{"points": [[-20, 0], [20, -1]], "width": 3}}, {}])", seed, second);
            EXPECT_EQ(find_lost(town(20, 15, world)), "") << second << ' ' << seed;
        }
    }
    EXPECT_EQ(find_lost(town(20, 14, R"("seed": 7, "paths": [{"points": [[-7, -12], [17, 12]]}],
        "waterways": [{"width": 3}, {"points": [[-20, -3], [20, 5]], "width": 3}])")), "");
}

TEST(TownWalk, NoBridgeEndsAtAHouseInTheWater) {
    EXPECT_EQ(find_lost(R"({"arena": {"half_w": 24, "half_h": 16}, "entities": [{"name": "coin", "at": [[12, -9], [12, 9]]}],
        "world": {"buildings": [{"x": 1, "y": -2, "purpose": "inn"}],
                  "waterways": [{"points": [[-24, 0], [24, -4]], "width": 4}]}})"), "");
    EXPECT_EQ(find_lost(R"({"arena": {"half_w": 24, "half_h": 16}, "entities": [{"name": "coin", "at": [[5, -8], [5, 11]]}],
        "world": {"buildings": [{"x": -12, "y": -5, "purpose": "inn"}], "waterways": [{"width": 3}],
                  "paths": [{"points": [[-13, 1], [3, -8]]}]}})"), "") << "at its bank";
    EXPECT_EQ(find_lost(R"({"arena": {"half_w": 24, "half_h": 16}, "entities": [{"name": "coin", "at": [[0, -9], [0, 9]]}],
        "world": {"buildings": [{"x": 9.1, "y": 3, "w": 2.2, "purpose": "mine"}],
                  "waterways": [{"points": [[-24, 0], [24, 0]], "width": 3}],
                  "paths": [{"points": [[8, -9], [8, 9]]}]}})"), "") << "across half of it";
}

TEST(TownWalk, ABridgeStaysWhereAHouseOnlyStandsBesideIt) {
    const CartRecord cart = cart::load_cart(R"({"arena": {"half_w": 24, "half_h": 16},
        "world": {"waterways": [{"width": 4}], "paths": [{"points": [[9, -8], [9, 8]]}],
                  "buildings": [{"purpose": "mine", "x": 11.2, "y": -3, "w": 3.6}]}})").value();
    const auto bridge = std::ranges::find(cart.props, PropKind::bridge, &CartProp::kind);
    ASSERT_NE(bridge, cart.props.end());
    EXPECT_EQ(bridge->x, 9);
}

TEST(TownWalk, OneGetsOffTheBridgesBetweenARiverAndACanal) {
    for (const int width : {2, 3, 4}) {
        const std::string waters = text::format(
            R"("waterways": [{{"points": [[-20, 0], [20, 3]], "width": 2}}, {{"width": {}}}])", width);
        const CartRecord cart = cart::load_cart(town(17, 15, waters)).value();
        const auto bridge = std::ranges::find(cart.props, PropKind::bridge, &CartProp::kind);
        ASSERT_NE(bridge, cart.props.end());
        for (float way = -bridge->d / 2 - 0.5F; way < bridge->d / 2 + 0.5F; way += 0.05F) {
            EXPECT_FALSE(cart::is_blocked(cart, {bridge->x, bridge->y + way}, 0.45F)) << width << ' ' << way;
        }
    }
}

TEST(TownWalk, BridgesDoNotEndOnTheStripBetweenARiverAndACanal) {
    EXPECT_EQ(find_lost(R"({"arena": {"half_w": 17, "half_h": 11}, "entities": [{"name": "coin", "at": [[-9, 0], [9, 0]]}],
        "world": {"waterways": [{"points": [[4, -14], [4, 14]], "width": 2},
                                {"x0": 1, "y0": -11, "x1": 1, "y1": 11, "width": 2}]}})"), "");
}

// Two or three rivers that cross each other or end in one another.
std::string plan_rivers(uint64_t seed) {
    Random random{mix_bits(seed)};
    const auto between = [&](float low, float high) { return low + (high - low) * random.unit(); };
    const float half_w = between(16, 30), half_h = between(0.65F, 0.8F) * half_w;
    const auto on_edge = [&](uint32_t side) {
        const float along = between(-0.8F, 0.8F);
        if (side < 2) return Vec2{side == 0 ? -half_w : half_w, along * half_h};
        return Vec2{along * half_w, side == 2 ? -half_h : half_h};
    };
    std::string rivers;
    std::array<Vec2, 2> first;
    for (uint32_t i = 0, count = 2 + random.below(2); i < count; ++i) {
        const uint32_t side = random.below(4);
        const Vec2 from = on_edge(side);
        Vec2 to = on_edge((side + 1 + random.below(3)) % 4);
        if (i == 0) first = {from, to};
        else if (random.below(3) == 0) to = mix(first[0], first[1], between(0.2F, 0.8F));
        text::append(rivers, R"({}{{"points": [[{}, {}], [{}, {}]], "width": {}}})", i > 0 ? ", " : "", from.x, from.y,
                     to.x, to.y, between(2, 5));
    }
    const std::string_view shape = random.below(4) == 0 ? "round" : "square";
    return text::format(R"({{"arena": {{"half_w": {}, "half_h": {}, "shape": "{}"}},
                            "world": {{"seed": {}, "waterways": [{}]}}}})",
                        half_w, half_h, shape, random.below(1000), rivers);
}

// The ground beside the waters to which no way leads.
std::string find_lost_ground(const std::string& json) {
    const CartRecord cart = cart::load_cart(json).value();
    const std::vector<Vec2> reached = walk_from_start(cart);
    std::string lost;
    for (float x = 2 - cart.arena.half_w; x < cart.arena.half_w - 1.5F; x += 1.5F) {
        for (float y = 2 - cart.arena.half_h; y < cart.arena.half_h - 1.5F; y += 1.5F) {
            const bool dry = cart::in_arena(cart, {x, y}, 1.5F) &&
                             std::ranges::all_of(cart.waters, [&](const WaterRibbon& water) {
                return spatial::distance_to_polyline({x, y}, water.points) > water.half_width + 1;
            });
            const auto is_near = [&](Vec2 place) { return length(place - Vec2{x, y}) < 1.5F; };
            if (dry && std::ranges::none_of(reached, is_near)) text::append(lost, "({}, {}) ", x, y);
        }
    }
    return lost;
}

// A town as somebody might plan it: a river from edge to edge, houses beside it, walls and paths anywhere.
class Planner {
public:
    explicit Planner(uint64_t seed) : random_{mix_bits(seed)} {}

    std::string plan() {
        half_w_ = between(12, 30);
        half_h_ = half_w_ * between(0.65F, 0.8F);
        std::string world = text::format(R"("seed": {}, "waterways": [{}], "buildings": [)", random_.below(1000), river());
        for (uint32_t i = 0, count = 1 + random_.below(3); i < count; ++i) {
            text::append(world, "{}{}", i > 0 ? ", " : "", building(i));
        }
        text::append(world, R"(], "paths": [{}], "walls": [{}], "districts": [{}], "enclosures": [{}])",
                     maybe(line()), maybe(line()), maybe(district()), maybe(enclosure()));
        return town(half_w_, half_h_, world);
    }

private:
    float between(float low, float high) { return low + (high - low) * random_.unit(); }
    std::string maybe(std::string item) { return random_.below(2) == 0 ? std::string() : std::move(item); }
    std::string line() {
        const float x = between(-0.8F, 0.8F) * half_w_;
        const float y = between(-0.8F, 0.8F) * half_h_;
        const float to_x = between(-0.8F, 0.8F) * half_w_;
        return text::format(R"({{"points": [[{}, {}], [{}, {}]]}})", x, y, to_x, between(-0.8F, 0.8F) * half_h_);
    }
    std::string river() {
        river_from_ = between(-0.5F, 0.5F) * half_h_;
        river_to_ = between(-0.5F, 0.5F) * half_h_;
        return text::format(R"({{"points": [[{}, {}], [{}, {}]], "width": {}}})", -half_w_, river_from_, half_w_, river_to_,
                            between(2, 6));
    }
    // In a third of the arena of its own, on the wider bank.
    std::string building(uint32_t number) {
        constexpr std::string_view PURPOSES[] = {"house", "inn", "tower", "mine", "windmill", "lodge", "temple", "shop"};
        constexpr std::string_view SIDES[] = {"east", "west", "south", "north"};
        const float x = (static_cast<float>(number) - 1) * 0.6F * half_w_;
        const float water = mix(river_from_, river_to_, (x + half_w_) / (2 * half_w_));
        const float y = water > 0 ? (water - half_h_) / 2 - 1.5F : (water + half_h_) / 2 + 1;
        const std::string_view purpose = PURPOSES[random_.below(8)];
        return text::format(R"({{"purpose": "{}", "x": {}, "y": {}, "w": 4, "d": 3, "enterable": true,
                                 "wings": [{{"side": "{}", "w": 3, "d": 2}}]}})", purpose, x, y, SIDES[random_.below(4)]);
    }
    std::string district() {
        constexpr std::string_view KINDS[] = {"market", "harbor", "garden", "castle", "ruins"};
        const std::string_view kind = KINDS[random_.below(5)];
        const float x = between(-0.5F, 0.5F) * half_w_;
        return text::format(R"({{"kind": "{}", "x": {}, "y": {}, "w": 12, "d": 8, "buildings": 3}})", kind, x,
                            between(-0.5F, 0.5F) * half_h_);
    }
    std::string enclosure() const {
        return text::format(R"({{"x0": {}, "y0": {}, "x1": {}, "y1": {}}})", -0.8F * half_w_, -0.8F * half_h_, 0.8F * half_w_,
                            0.8F * half_h_);
    }

    Random random_;
    float half_w_ = 0;
    float half_h_ = 0;
    float river_from_ = 0;
    float river_to_ = 0;
};

} // namespace

TEST(TownWalk, LeadsEverywhereInThePresets) {
    for (const std::string_view preset : {"fort", "canal_town", "monastery"}) {
        for (const auto& [half_w, half_h] : {std::pair(10.0F, 6.5F), {14.0F, 10.0F}, {16.0F, 12.0F}, {30.0F, 22.0F}, {42.0F, 30.0F}}) {
            const std::string world = text::format(R"("preset": "{}")", preset);
            EXPECT_EQ(find_lost(town(half_w, half_h, world)), "") << preset << ' ' << half_w;
        }
    }
}

TEST(Walk, LeadsToWhatAnAuthorPutWhereAHouseOrWaterIs) {
    std::string places;
    for (int i = 0; i < 24; ++i) text::append(places, "{}[{}, {}]", i > 0 ? ", " : "", i % 6 * 8 - 20, i / 6 * 8 - 13);
    constexpr std::string_view GROUNDS[] = {
        R"("world": {"preset": "fort"})", R"("world": {"preset": "canal_town"})", R"("world": {"preset": "monastery"})",
        R"("props": [{"kind": "house", "x": 4, "y": 3}, {"kind": "tent", "x": -12, "y": -5}, {"kind": "tower", "x": 20, "y": 3},
                     {"kind": "windmill", "x": -4, "y": 11}, {"kind": "mountain", "x": 12, "y": -5}])"};
    for (const std::string_view ground : GROUNDS) {
        for (const auto& [role, goal] : {std::pair("pickup", "survive"), {"goal", "reach"}, {"foe", "defeat"}, {"foe", "score"}}) {
            EXPECT_EQ(find_lost(text::format(R"({{"arena": {{"half_w": 24, "half_h": 16}}, {}, "goal": {{"kind": "{}"}},
                "entities": [{{"role": "{}", "at": [{}]}}]}})", ground, goal, role, places)), "") << ground << role;
        }
    }
}

TEST(TownWalk, LeadsIntoTheKeepOfAFoeWhoHasToBeDefeated) {
    for (const std::string_view goal : {"defeat", "score"}) {
        EXPECT_EQ(find_lost(text::format(R"({{"arena": {{"half_w": 24, "half_h": 16}}, "goal": {{"kind": "{}"}},
            "world": {{"enclosures": [{{"x0": -8, "y0": -10, "x1": 8, "y1": 2}}]}},
            "entities": [{{"role": "foe", "count": 1, "at": [[0, -4]]}}]}})", goal)), "") << goal;
    }
}

TEST(TownWalk, LeadsEverywhereInAnyTown) {
    const uint64_t towns = KEPLOW_EMULATED ? 20 : 200;
    for (uint64_t seed = 1; seed <= towns; ++seed) {
        const std::string plan = Planner(seed).plan();
        EXPECT_EQ(find_lost(plan), "") << plan;
    }
}

TEST(TownWalk, LeadsToAllGroundBetweenRivers) {
    const uint64_t towns = KEPLOW_EMULATED ? 20 : 100;
    for (uint64_t seed = 1; seed <= towns; ++seed) {
        const std::string plan = plan_rivers(seed);
        EXPECT_EQ(find_lost_ground(plan), "") << plan;
    }
}
