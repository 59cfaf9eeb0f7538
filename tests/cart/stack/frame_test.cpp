#include "engine/cart/stack/frame.h"

#include "engine/cart/cart_game.h"
#include "engine/cart/modes/modes.h"
#include "engine/cart/read/load.h"
#include "engine/ui/font.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <limits>

namespace {

constexpr uint32_t GROUND = colour::pixel(10, 20, 30);
constexpr uint32_t RED = colour::pixel(255, 0, 0), GREEN = colour::pixel(0, 255, 0), BLUE = colour::pixel(0, 0, 255);

// One square sprite around its point, seen the same from everywhere.
RotationSet square(uint32_t colour, uint32_t size = 5) {
    const std::vector<uint32_t> pixels(size_t{size} * size, colour);
    const auto middle = static_cast<int32_t>(size / 2);
    RotationSet set;
    set.frames.push_back(BakedSprite::from_pixels(size, size, middle, middle, pixels));
    set.count = 1;
    return set;
}

// A world without props and actors, seen from straight above. Arena point 0, 0 is pixel 180, 140.
struct World {
    CartGame game{cart::load_cart(R"({"auto_scene": false, "entities": [{"name": "ox"}]})").value()};
    StackCart cart{GroundMap(2, GROUND, 1)};
    Canvas canvas;

    World() {
        game.record.props.clear();
        game.actors.clear();
        game.popups.clear();
        game.phase = CartPhase::Play;
        cart.camera = {.screen_x = 180, .screen_y = 140};
        cart.palette_style = TimeOfDay::day;
    }
    void add_prop(PropKind kind, float x) {
        game.record.props.emplace_back().kind = kind;
        game.record.props.back().x = x;
    }
};

// A row of three cells of 41.6 pixels; the middle one is in the middle of the picture.
struct BattleWorld : World {
    TacticsSpec& board = game.record.tactics.emplace();
    TacticsTurn& turn = game.tactics.emplace();

    BattleWorld() {
        board.cols = 3;
        board.rows = 1;
        turn.phase = TacticsPhase::EnemyTurn;
        turn.cursor_col = 1;
        game.record.entities[0].role = EntityRole::unit;
        game.record.entities[0].hp = 20;
    }
    Actor& add_unit() {
        Actor& unit = game.actors.emplace_back();
        unit.cell_col = 1;
        unit.hit_points = 20;
        return unit;
    }
    uint32_t drawn(int x, int y) {
        cart.draw(game, canvas);
        return canvas.at(x, y);
    }
};

// A world without a board, with the player at its middle.
struct ArcadeWorld : World {
    ArcadeWorld() { game.player.at.x = game.player.at.y = 0; }
    uint32_t drawn(int x, int y) {
        stack_cart::draw_arcade_frame(game, cart, canvas);
        return canvas.at(x, y);
    }
};

} // namespace

TEST(StackFrame, SortsStablyWithMinusZeroFirst) {
    std::vector<DrawItem> items;
    for (const float depth : {3.0F, 0.0F, -2.0F, -0.0F, 3.0F, -7.0F}) {
        items.push_back({.depth = depth, .index = static_cast<uint32_t>(items.size())});
    }
    stack_cart::sort_draw_items(items);
    std::vector<uint32_t> order;
    for (const DrawItem& item : items) order.push_back(item.index);
    EXPECT_EQ(order, (std::vector<uint32_t>{5, 2, 3, 1, 0, 4}));
}

TEST(StackFrame, ShowsTheNearestOfAModelsFrames) {
    RotationSet set;
    for (const uint32_t colour : {RED, GREEN, BLUE, GROUND}) set.frames.push_back(square(colour).frames[0]);
    struct Case {
        float angle;
        uint32_t colour;
    };
    for (const auto [angle, colour] : {Case{0.7F, RED}, Case{0.9F, GREEN}, Case{-1.6F, GROUND}, Case{-0.1F, RED},
                                       Case{6.2F, RED}, Case{6.2832F + 3, BLUE}}) {
        Canvas canvas;
        stack_cart::draw_turned(canvas, set, angle, 9.5F, 9, 256);
        EXPECT_EQ(canvas.at(10, 9), colour) << angle;
    }
    Canvas canvas;
    stack_cart::draw_turned(canvas, {}, 1, 9, 9, 256);
    EXPECT_EQ(canvas, Canvas());
}

TEST(StackFrame, FillsQuadsOfEitherDirectionWhereTheyHoldAPixelsMiddle) {
    struct Case {
        stack_cart::ScreenQuad quad;
        int64_t pixels;
    };
    for (const auto& [quad, pixels] : {
             Case{{{{10.4F, 10}, {14.4F, 10}, {14.4F, 13}, {10.4F, 13}}}, 12},
             Case{{{{10.4F, 13}, {14.4F, 13}, {14.4F, 10}, {10.4F, 10}}}, 12},
             Case{{{{20, 10}, {30, 20}, {20, 30}, {10, 20}}}, 220},
             Case{{{{-1e9F, -5}, {2, -5}, {2, 2}, {-1e9F, 2}}}, 4},
             Case{{{{400, 10}, {500, 10}, {500, 20}, {400, 20}}}, 0},
         }) {
        Canvas canvas(colour::OPAQUE);
        stack_cart::fill_quad(canvas, quad, RED, 128);
        EXPECT_EQ(std::count(canvas.begin(), canvas.end(), colour::pixel(127, 0, 0)), pixels) << quad[0].x;
    }
}

TEST(StackFrame, ShowsTheGridWhileACellIsChosenAndNoCursorToTheEnemy) {
    struct Case {
        TacticsPhase phase;
        bool grid, cursor;
    };
    for (const auto [phase, grid, cursor] :
         {Case{TacticsPhase::ChooseUnit, false, true}, Case{TacticsPhase::ChooseMove, true, true},
          Case{TacticsPhase::ChooseTarget, true, true}, Case{TacticsPhase::EnemyTurn, false, false}}) {
        BattleWorld world;
        world.turn.phase = phase;
        EXPECT_EQ(world.drawn(118, 140) != GROUND, grid);
        EXPECT_EQ(world.drawn(160, 140) == colour::pixel(255, 224, 76), cursor);
        world.board.high_ground = {{0, 0}, {1, 0}};
        EXPECT_EQ(world.drawn(160, 140), GROUND); // up on the roof
        EXPECT_EQ(world.drawn(160, 116) == colour::pixel(255, 224, 76), cursor);
    }
}

TEST(StackFrame, MarksLieBelowUnitsOnTheFloorAndOverThemOnRoofs) {
    BattleWorld world;
    world.cart.npc_sprites = square(GREEN);
    world.add_unit();
    world.turn.reachable = {{1, 0}};
    EXPECT_EQ(world.drawn(180, 140), GREEN);
    EXPECT_EQ(world.drawn(190, 140), colour::blend(GROUND, colour::pixel(72, 214, 248), 92));
    world.board.high_ground = {{1, 0}};
    EXPECT_EQ(world.drawn(190, 140), GROUND);
    EXPECT_EQ(world.drawn(180, 116), colour::blend(GREEN, colour::pixel(72, 214, 248), 88));
}

TEST(StackFrame, MarksBarrelsOnRoofsAsTargets) {
    BattleWorld world;
    world.board.high_ground = {{1, 0}};
    world.turn.barrels_in_range = {{1, 0}};
    EXPECT_EQ(world.drawn(190, 140), GROUND);
    EXPECT_EQ(world.drawn(190, 116), colour::blend(GROUND, colour::pixel(248, 78, 72), 118));
}

TEST(StackFrame, LampsGlowOnlyInTheDark) {
    BattleWorld world;
    world.add_prop(PropKind::lamp, 0);
    world.cart.light.glow = 0.18F;
    EXPECT_EQ(world.drawn(180, 140), GROUND);
    world.cart.light.glow = 1;
    EXPECT_NE(world.drawn(180, 140), GROUND);
}

// Scripts can send what the view follows this far; sums of screen points must not run over.
TEST(StackFrame, ShowsBareGroundFarOutside) {
    for (const float x : {-1e15F, 1e15F}) {
        BattleWorld battle;
        ArcadeWorld arcade;
        battle.turn.phase = TacticsPhase::ChooseUnit;
        battle.add_prop(PropKind::house, 0);
        arcade.game.projectiles.emplace_back();
        battle.cart.camera.x = arcade.cart.camera.x = x;
        EXPECT_EQ(battle.drawn(180, 140), GROUND);
        EXPECT_EQ(arcade.drawn(180, 140), GROUND);
    }
}

TEST(StackFrame, ACartsOwnModelStandsForPropsOfItsName) {
    BattleWorld battle;
    ArcadeWorld arcade;
    for (World* world : {static_cast<World*>(&battle), static_cast<World*>(&arcade)}) {
        world->game.record.loop = true;
        world->cart.tree_sprites = square(GREEN);
        world->cart.custom_sprites = {{"bench", square(BLUE)}, {"pine", square(RED)}};
        world->add_prop(PropKind::tree, -1);
        world->add_prop(PropKind::pine, 1);
    }
    EXPECT_EQ(battle.drawn(164, 140), GREEN);
    EXPECT_EQ(battle.drawn(196, 140), RED);
    EXPECT_EQ(arcade.drawn(164, 140), GREEN);
    EXPECT_EQ(arcade.drawn(196, 140), RED);
}

TEST(StackFrame, BuildingsFaceTheViewer) {
    RotationSet turning; // frame 2 shows the far side, where fronts are
    for (const uint32_t colour : {RED, RED, GREEN, RED}) turning.frames.push_back(square(colour).frames[0]);
    BattleWorld battle;
    ArcadeWorld arcade;
    for (World* world : {static_cast<World*>(&battle), static_cast<World*>(&arcade)}) {
        world->game.record.loop = true;
        world->cart.house_sprites = {turning};
        world->cart.tower_sprites = turning;
        world->cart.custom_sprites = {{"pine", turning}};
        world->add_prop(PropKind::house, -1);
        world->add_prop(PropKind::tower, 0);
        world->add_prop(PropKind::pine, 1);
    }
    for (const int x : {164, 180, 196}) {
        EXPECT_EQ(battle.drawn(x, 140), GREEN) << x;
        EXPECT_EQ(arcade.drawn(x, 140), GREEN) << x;
    }
}

TEST(StackHud, BarsShowWhatIsLeftOfAUnit) {
    struct Case {
        int32_t hit_points;
        int pixels;
    };
    for (const auto [hit_points, pixels] :
         {Case{-3, 0}, Case{1, 1}, Case{10, 10}, Case{20, 20}, Case{std::numeric_limits<int32_t>::max(), 20}}) {
        BattleWorld world;
        world.add_unit().hit_points = hit_points;
        world.drawn(0, 0);
        const uint32_t* row = &world.canvas.at(0, 118);
        EXPECT_EQ(std::count(row, row + FRAME_WIDTH, colour::pixel(72, 186, 242)), pixels) << hit_points;
    }
}

TEST(StackHud, BadgesLeaveOutTheDeadOfTheFirstTen) {
    BattleWorld world;
    for (int i = 0; i < 12; ++i) world.add_unit().alive = i >= 2;
    world.turn.acting_enemy = 3;
    const auto border = [&](int badge) { return world.drawn(89 + 21 * badge, 3); };
    EXPECT_EQ(border(0), colour::pixel(18, 20, 30));
    EXPECT_EQ(border(1), colour::pixel(255, 224, 76));
    EXPECT_EQ(border(7), colour::pixel(18, 20, 30));
    EXPECT_EQ(world.drawn(89 + 21 * 8 + 2, 3), world.drawn(60, 3));
}

TEST(StackHud, PopupsStayInThePicture) {
    for (const size_t characters : {size_t{1}, size_t{58}, size_t{59}, size_t{400}}) {
        BattleWorld world;
        world.game.popups = {{.text = std::string(characters, 'H'), .at = {-1e30F, 0}, .height = 1, .colour = RED}};
        EXPECT_EQ(world.drawn(4, 140 - 26), RED) << characters;
        EXPECT_EQ(world.drawn(2, 140 - 26), GROUND) << characters;
    }
}

TEST(StackHud, NamesTheBestScoreOfCartsThatKeepOne) {
    const auto panel = [](bool kept, uint32_t best) {
        ArcadeWorld world;
        world.game.phase = CartPhase::Won;
        world.game.record.high_score = kept;
        world.game.best_score = best;
        world.drawn(0, 0);
        return world.canvas;
    };
    EXPECT_EQ(panel(false, 0), panel(false, 70));
    EXPECT_NE(panel(true, 80), panel(true, 70));
}

TEST(StackArcade, ShowsPopupsAndTheWordsOfDoors) {
    ArcadeWorld world;
    world.game.record.loop = true;
    world.add_prop(PropKind::doorway, 1);
    world.game.record.interiors.emplace_back();
    world.game.record.id = "escape-room-2"; // as rooms are called that the console builds
    EXPECT_EQ(modes::words_over(world.game).at(0).text, "ENTER");
    const uint32_t sign = modes::words_over(world.game).at(0).colour;
    EXPECT_EQ(world.drawn(196 - font::text_width("ENTER") / 2, 95), sign);
    world.game.popups = {{.text = "+10", .at = {-5, 0}, .height = 1, .colour = RED}};
    world.drawn(0, 0);
    EXPECT_GT(std::ranges::count(world.canvas, RED), 20);
    EXPECT_EQ(std::ranges::count(world.canvas, sign), 0);
}

TEST(StackArcade, HousesTakeTurnsAndFlowersAreNoSprites) {
    ArcadeWorld world;
    world.game.record.loop = true;
    world.cart.house_sprites = {square(RED), square(GREEN)};
    world.cart.crate_sprites = square(BLUE);
    for (const float x : {-20.0F, -3.0F, -2.0F, -1.0F}) world.add_prop(PropKind::house, x); // the first is out of view
    world.add_prop(PropKind::flower, 1);
    world.add_prop(PropKind::bench, 2);
    EXPECT_EQ(world.drawn(132, 140), GREEN);
    EXPECT_EQ(world.drawn(148, 140), RED);
    EXPECT_EQ(world.drawn(164, 140), GREEN);
    EXPECT_EQ(world.drawn(196, 140), GROUND);
    EXPECT_EQ(world.drawn(212, 140), BLUE);
}

TEST(StackArcade, WallsAreSeenFromEndToEndAndGatesAreOpen) {
    ArcadeWorld world;
    world.game.record.loop = true;
    world.cart.wall_sprites.assign(5, square(RED));
    const auto put = [&](PropKind kind, float x, float w, float d) {
        world.add_prop(kind, x);
        world.game.record.props.back().w = w;
        world.game.record.props.back().d = d;
    };
    put(PropKind::wall, -6, 6, 0.4F);
    put(PropKind::wall, 0, 0.4F, 6);
    put(PropKind::arch, 5, 4, 0.6F);
    put(PropKind::wall, 10, 2, 3);
    EXPECT_EQ(world.drawn(180 - 8 * 16, 140), RED);
    EXPECT_EQ(world.drawn(180 - 4 * 16, 140), RED);
    EXPECT_EQ(world.drawn(180, 140 - 2 * 16), RED);
    EXPECT_EQ(world.drawn(180, 140 + 2 * 16), RED);
    EXPECT_EQ(world.drawn(180 + 3 * 16, 140), RED);
    EXPECT_EQ(world.drawn(180 + 5 * 16, 140), GROUND);
    for (const int side : {-1, 1}) EXPECT_EQ(world.drawn(180 + 10 * 16 + 8 * side, 140 + 12 * side), RED);
}

TEST(StackArcade, PilesOfLargeThingsHaveAnEnd) {
    const auto shows_the_last = [](int piled, float x) {
        ArcadeWorld world;
        world.game.record.loop = true;
        world.cart.rock_sprites = square(RED);
        for (int i = 0; i < piled; ++i) {
            world.add_prop(PropKind::box, x);
            world.game.record.props.back().w = world.game.record.props.back().d = 96;
        }
        world.add_prop(PropKind::rock, 0);
        return world.drawn(180, 140) == RED;
    };
    for (const float x : {0.0F, 100.0F}) { // in view, and beside it
        EXPECT_TRUE(shows_the_last(1, x)) << x;
        EXPECT_FALSE(shows_the_last(20, x)) << x;
    }
}

TEST(StackArcade, AHurtPlayerBlinks) {
    ArcadeWorld world;
    world.cart.player_sprites = square(RED);
    world.game.clock = 2.5F / 14;
    EXPECT_EQ(world.drawn(180, 140), RED);
    world.game.player.hurt_timer = 1;
    EXPECT_EQ(world.drawn(180, 140), GROUND);
    world.game.clock = 3.5F / 14;
    EXPECT_EQ(world.drawn(180, 140), RED);
}

TEST(StackArcade, WheelsTurnOnBothSidesOfTheCar) {
    ArcadeWorld world;
    world.game.player.walk.heading = 0;
    world.cart.player_sprites = square(RED, 25);
    world.cart.wheel_sprites.emplace();
    world.cart.roll_phase = 6.9F;
    (*world.cart.wheel_sprites)[2] = square(BLUE);
    EXPECT_EQ(world.drawn(187, 148), BLUE);
    EXPECT_EQ(world.drawn(173, 148), BLUE);
    EXPECT_EQ(world.drawn(187, 132), RED); // behind the body
}

TEST(StackArcade, EveryoneFacesWhereTheyGo) {
    RotationSet turning = {{}, 4}; // frame 1 shows the model's front, which is at low y, along x
    for (const uint32_t colour : {RED, GREEN, BLUE, RED}) turning.frames.push_back(square(colour).frames[0]);
    ArcadeWorld world;
    world.game.player.walk.heading = 0;
    world.cart.player_sprites = turning;
    EXPECT_EQ(world.drawn(180, 140), GREEN);

    world.game.record.loop = true; // without the player
    world.game.record.entities[0].role = EntityRole::npc;
    world.game.record.entities[0].look = EntityLook::creature;
    world.game.actors.emplace_back();
    world.cart.npc_sprites = turning;
    EXPECT_EQ(world.drawn(180, 140), GREEN);
    world.cart.entity_builtin = {true}; // the engine's creatures look along x themselves
    EXPECT_EQ(world.drawn(180, 140), RED);
}

TEST(StackArcade, PickupsHaveTheModelOfTheirName) {
    ArcadeWorld world;
    world.game.record.loop = true;
    world.game.record.entities[0].role = EntityRole::pickup;
    world.game.actors.emplace_back();
    world.cart.pickup_sprites = square(RED);
    world.cart.entity_sprites = {{square(GREEN), {}}};
    EXPECT_EQ(world.drawn(180, 137), RED);
    world.cart.entity_own = {true};
    EXPECT_EQ(world.drawn(180, 137), GREEN);
}

TEST(StackArcade, FoesLookAlikeToADriver) {
    ArcadeWorld world;
    world.game.record.loop = true;
    world.game.record.entities[0].role = EntityRole::foe;
    world.game.actors.emplace_back();
    world.cart.enemy_sprites = square(RED);
    EXPECT_EQ(world.drawn(180, 140), RED);
    world.cart.entity_sprites = {{square(GREEN), square(BLUE)}};
    EXPECT_EQ(world.drawn(180, 140), GREEN);
    world.game.actors[0].walk_blend = 1;
    world.game.actors[0].phase_angle = 1;
    EXPECT_EQ(world.drawn(180, 140), BLUE);
    world.cart.vehicle = true;
    EXPECT_EQ(world.drawn(180, 140), RED);
}
