#include "engine/cart/play/play.h"
#include "engine/cart/scales.h"
#include "engine/cart/stack/stack_cart.h"
#include "engine/cart/read/load.h"
#include "engine/cart/tactics/tactics.h"
#include "engine/render/render_context.h"

#include <gtest/gtest.h>

namespace {

constexpr HeldButtons A{.a = true};
constexpr HeldButtons B{.b = true};
constexpr HeldButtons X{.x = true};
constexpr HeldButtons Y{.y = true};
constexpr HeldButtons RIGHT{.right = true};

// An actor's index is its place in the entity list.
struct Battle {
    CartGame game;
    Synth synth;
    Buttons buttons;

    explicit Battle(const std::string& entities, const std::string& board = "", const std::string& more = "")
        : game(cart::load_cart(R"({"auto_scene": false, "tactics": {"cols": 8, "rows": 5)" + board +
                               R"(}, "entities": [)" + entities + "]" + more + "}")
                   .value()) {
        game.phase = CartPhase::Play;
    }
    TacticsTurn& turn() { return *game.tactics; }
    Actor& unit(uint32_t index) { return game.actors.at(index); }
    bool over() const { return game.phase != CartPhase::Play; }

    void frame(HeldButtons held = {}) {
        buttons.previous = buttons.held;
        buttons.held = held;
        std::ignore = tactics::update(game, buttons, synth, 1 / 30.0F);
    }
    void press(HeldButtons held) {
        frame(held);
        frame();
    }
    void press_at(int32_t col, int32_t row, HeldButtons held) {
        turn().cursor_col = col;
        turn().cursor_row = row;
        press(held);
    }
    // Until the player may act again.
    void wait() {
        for (int i = 0; i < 1000 && !over(); ++i) {
            frame();
            const bool still =
                std::ranges::none_of(game.actors, [](const Actor& actor) { return actor.walk_blend > 0.1F; });
            if (still && turn().phase != TacticsPhase::EnemyTurn) return;
        }
        ASSERT_TRUE(over());
    }
    void place(uint32_t index, int32_t col, int32_t row) {
        unit(index).cell_col = col;
        unit(index).cell_row = row;
        wait();
    }
    void attack(uint32_t attacker, uint32_t target, tactics::AttackRules rules = {}) {
        std::ignore = tactics::resolve_attack(game, attacker, target, rules, synth);
    }
};

constexpr const char* KNIGHT_AND_ORC = R"(
    {"name": "Knight", "role": "unit", "count": 1, "hp": 20, "attack": 5, "at": [[1, 2]]},
    {"name": "Orc", "role": "foe", "count": 1, "hp": 10, "attack": 4, "points": 30, "at": [[6, 2]]})";

} // namespace

TEST(Tactics, IsPlayedByButtonsToAWin) {
    Battle battle(KNIGHT_AND_ORC);
    for (int turn = 0; turn < 12 && !battle.over(); ++turn) {
        const Actor& knight = battle.unit(0);
        battle.press_at(knight.cell_col, knight.cell_row, A);
        ASSERT_EQ(battle.turn().phase, TacticsPhase::ChooseMove);
        if (!battle.turn().targets.empty()) {
            battle.press_at(battle.unit(1).cell_col, battle.unit(1).cell_row, A);
        } else {
            battle.press(Y);
        }
        battle.wait();
    }
    EXPECT_EQ(battle.game.phase, CartPhase::Won);
    EXPECT_EQ(battle.game.score, 30U);
    EXPECT_EQ(battle.game.defeated, 1U);
}

TEST(Tactics, IsLostByWaiting) {
    Battle battle(KNIGHT_AND_ORC);
    battle.game.record.entities[0].attack = 1;
    for (int turn = 0; turn < 30 && !battle.over(); ++turn) {
        battle.press(X);
        EXPECT_EQ(battle.turn().phase, TacticsPhase::EnemyTurn);
        battle.wait();
    }
    EXPECT_EQ(battle.game.phase, CartPhase::Lost);
    EXPECT_FALSE(battle.unit(0).alive);
}

TEST(Tactics, IsARunToLoseFromTheSecondTurnOn) {
    Battle battle(KNIGHT_AND_ORC);
    EXPECT_FALSE(battle.game.has_unsaved_run());
    battle.press(X);
    battle.wait();
    EXPECT_TRUE(battle.game.has_unsaved_run());
}

TEST(Tactics, FlagsEndTheBattleForEitherSide) {
    Battle won(KNIGHT_AND_ORC, R"(, "enemy_flag": [3, 2])");
    won.press(A);
    won.press_at(3, 2, A);
    EXPECT_EQ(won.game.phase, CartPhase::Won);
    EXPECT_EQ(won.game.score, 250U);

    Battle lost(KNIGHT_AND_ORC, R"(, "ally_flag": [4, 2])");
    lost.press(X);
    lost.wait();
    EXPECT_EQ(lost.game.phase, CartPhase::Lost);
    EXPECT_TRUE(lost.unit(0).alive);
}

TEST(Tactics, AHeldDirectionRepeatsAndStopsAtTheEdge) {
    Battle battle(KNIGHT_AND_ORC);
    std::vector<int32_t> columns;
    for (int i = 0; i < 13; ++i) {
        battle.frame(RIGHT);
        columns.push_back(battle.turn().cursor_col);
    }
    EXPECT_EQ(columns, (std::vector<int32_t>{2, 2, 2, 2, 2, 2, 2, 3, 3, 3, 4, 4, 4}));
    for (int i = 0; i < 60; ++i) battle.frame(RIGHT);
    EXPECT_EQ(battle.turn().cursor_col, 7);
}

TEST(Tactics, AViewThatIsTurnedTurnsTheDirectionsAndStaysOnTheBoard) {
    Battle battle(KNIGHT_AND_ORC);
    battle.game.stack_cart = std::make_unique<StackCart>(GroundMap(16, 0xFF808080, 1));
    StackCart& view = *battle.game.stack_cart;
    RenderContext context{12, 1.05F, -0.32F};
    const auto hold = [&](HeldButtons held) {
        battle.buttons = {held, battle.buttons.held};
        battle.game.rebake = false;
        battle.game.update(context, battle.buttons, battle.synth, 1 / 30.0F);
    };
    for (int eighths = 0; eighths < 8; ++eighths) {
        view.camera.yaw = view.target_yaw = static_cast<float>(eighths) * math::PI / 4;
        battle.turn().cursor_col = 4;
        battle.turn().cursor_row = 2;
        hold({});
        hold(RIGHT);
        const auto x = static_cast<float>(battle.turn().cursor_col - 4);
        const auto z = static_cast<float>(battle.turn().cursor_row - 2);
        EXPECT_GT(view.camera.project(x, z, 0).x, view.camera.project(0, 0, 0).x + 0.5F) << eighths;
    }
    battle.turn().cursor_col = 7;
    battle.turn().cursor_row = 4;
    for (int i = 0; i < 90; ++i) hold({});
    EXPECT_NEAR(view.camera.x, 16 * TACTICS_CELL, 0.5F); // three cells are left on the right
    EXPECT_NEAR(view.camera.z, 0, 0.5F);
}

TEST(Tactics, RooftopsAreClimbedByStairsWhereThereAreAny) {
    Battle open(KNIGHT_AND_ORC, R"(, "high_ground": [[2, 2], [2, 1]])");
    Battle stairs(KNIGHT_AND_ORC, R"(, "high_ground": [[2, 2], [2, 1]], "stairs": [[1, 1]])");
    for (const auto& [battle, direct] : {std::pair{&open, true}, std::pair{&stairs, false}}) {
        battle->game.record.entities[0].move_range = 1;
        const auto reaches = [&](GridCell cell) {
            const std::vector<GridCell> cells = tactics::reachable_cells(battle->game, 0);
            return std::ranges::find(cells, cell) != cells.end();
        };
        EXPECT_EQ(reaches({2, 2}), direct);
        battle->game.record.entities[0].move_range = 2;
        EXPECT_TRUE(reaches({2, 1}));
    }
    EXPECT_EQ(tactics::cover_value(open.game, 2, 2), 1) << "a rooftop covers by itself";
    EXPECT_EQ(tactics::cover_value(open.game, 3, 2), 1) << "beside a building";
    EXPECT_EQ(tactics::cover_value(open.game, 5, 2), 0);
}

TEST(Tactics, WeighsHeightCoverAndFlanks) {
    struct Case {
        GridCell from, to;
        int32_t range, damage;
    };
    // A wall at (4, 2), a rooftop at (1, 0) and (2, 0).
    for (const Case& c : {Case{{1, 4}, {2, 4}, 1, 5}, Case{{2, 2}, {3, 2}, 1, 7}, Case{{6, 2}, {3, 2}, 3, 4},
                          Case{{1, 0}, {4, 0}, 3, 7}, Case{{2, 0}, {3, 1}, 1, 6}, Case{{1, 0}, {2, 0}, 1, 4}}) {
        Battle battle(KNIGHT_AND_ORC, R"(, "walls": [[4, 2]], "high_ground": [[1, 0], [2, 0]])");
        battle.game.record.entities[0].range = c.range;
        battle.place(0, c.from.x, c.from.y);
        battle.place(1, c.to.x, c.to.y);
        battle.attack(0, 1);
        EXPECT_EQ(10 - battle.unit(1).hit_points, c.damage) << c.from.x << ", " << c.from.y;
    }
    Battle weak(KNIGHT_AND_ORC);
    weak.unit(0).hit_points = 9;
    weak.attack(0, 1);
    EXPECT_EQ(weak.unit(1).hit_points, 7) << "half the strength, rounded up";
}

TEST(Tactics, HeavyBlowsShove) {
    struct Case {
        GridCell from, to, end;
        int32_t hp;
    };
    for (const Case& c : {Case{{3, 2}, {4, 2}, {5, 2}, 14}, Case{{3, 3}, {4, 4}, {4, 4}, 12},
                          Case{{0, 0}, {1, 0}, {2, 0}, 12}}) {
        Battle battle(KNIGHT_AND_ORC, R"(, "high_ground": [[0, 0], [1, 0]])");
        battle.game.record.entities[0].attack = 6;
        battle.unit(1).hit_points = 20;
        battle.place(0, c.from.x, c.from.y);
        battle.place(1, c.to.x, c.to.y);
        battle.attack(0, 1, {.counter = true});
        EXPECT_EQ(battle.unit(1).cell_col, c.end.x);
        EXPECT_EQ(battle.unit(1).cell_row, c.end.y);
        EXPECT_EQ(battle.unit(1).hit_points, c.hp);
        EXPECT_EQ(battle.unit(0).hit_points == 20, c.to != c.end) << "out of reach for a counter-attack";
    }
}

TEST(Tactics, ABarrelBurnsEverybodyAndShattersWalls) {
    Battle battle(KNIGHT_AND_ORC, R"(, "barrels": [[2, 2]], "walls": [[3, 1], [5, 1]])");
    battle.place(1, 3, 3);
    battle.unit(1).hit_points = 6;
    battle.press(A);
    battle.press_at(2, 2, A);
    EXPECT_EQ(battle.unit(0).hit_points, 14);
    EXPECT_EQ(battle.turn().walls, (std::vector<GridCell>{{5, 1}}));
    EXPECT_TRUE(battle.turn().barrels.empty());
    EXPECT_EQ(battle.game.score, 50U);
    EXPECT_EQ(battle.game.message, "Barrel blast! 2 hit, 1 cover shattered!");
    EXPECT_EQ(battle.game.phase, CartPhase::Won);
}

TEST(Tactics, AMedicHealsAndOtherwiseKeepsWatch) {
    Battle battle(R"({"name": "Field Medic", "role": "unit", "count": 1, "range": 2, "hp": 10, "at": [[1, 2]]},
                     {"name": "Orc", "role": "foe", "count": 1, "hp": 10, "at": [[6, 2]]})");
    battle.unit(0).hit_points = 7;
    battle.press(A);
    battle.press(Y);
    EXPECT_EQ(battle.unit(0).hit_points, 10);
    EXPECT_FALSE(tactics::on_overwatch(battle.game, 0));
    battle.wait();

    battle.press_at(1, 2, A);
    battle.press(B);
    EXPECT_FALSE(battle.unit(0).moved);
    battle.press(A);
    battle.press(Y);
    EXPECT_TRUE(tactics::on_overwatch(battle.game, 0));
    const int32_t before = battle.unit(1).hit_points;
    battle.wait();
    EXPECT_LT(battle.unit(1).hit_points, before) << "shot when it came near";
    EXPECT_FALSE(tactics::on_overwatch(battle.game, 0));
}

TEST(Tactics, TheFooterTellsWhatTheButtonsDoNow) {
    Battle battle(R"({"name": "Knight", "role": "unit", "count": 3, "hp": 20, "at": [[1, 1], [1, 2], [5, 2]]},
                     {"name": "Orc", "role": "foe", "count": 1, "hp": 50, "at": [[6, 2]]})");
    const std::string hint = battle.game.message;
    battle.press_at(1, 1, A);
    EXPECT_TRUE(battle.game.message.contains("B back")) << battle.game.message;
    battle.press(B);
    EXPECT_EQ(battle.game.message, hint);
    battle.press(A);
    battle.press(A); // stays where nobody can be struck
    EXPECT_TRUE(battle.unit(0).moved);
    EXPECT_EQ(battle.game.message, hint);

    battle.press_at(5, 2, A);
    battle.press_at(5, 3, A);
    EXPECT_TRUE(battle.game.message.contains("B wait")) << battle.game.message;
    battle.wait();
    battle.press(B);
    EXPECT_TRUE(battle.unit(2).moved);
    EXPECT_EQ(battle.game.message, hint);
}

TEST(Tactics, WhoFallsLastInAnAttackLeavesAWordOnHowToGoOn) {
    Battle battle(R"({"name": "Knight", "role": "unit", "count": 2, "hp": 20, "at": [[1, 1], [5, 2]]},
                     {"name": "Orc", "role": "foe", "count": 1, "hp": 50, "attack": 9, "at": [[6, 2]]})");
    battle.unit(1).hit_points = 1;
    battle.press_at(1, 1, A);
    battle.press(Y);
    battle.press_at(5, 2, A);
    battle.press_at(6, 2, A);
    ASSERT_FALSE(battle.unit(1).alive);
    EXPECT_TRUE(battle.game.message.contains("X end turn")) << battle.game.message;

    battle.press(RIGHT); // the cursor tells of what it stands on
    battle.press_at(1, 1, A);
    EXPECT_TRUE(battle.game.message.contains("X end turn")) << battle.game.message;
    battle.press(X);
    EXPECT_EQ(battle.turn().phase, TacticsPhase::EnemyTurn);
}

TEST(Tactics, FoesKeepTheirDistanceAndMarkTheWeakest) {
    Battle battle(R"({"name": "Knight", "role": "unit", "count": 2, "hp": 20, "at": [[1, 2], [1, 3]]},
                     {"name": "Archer", "role": "foe", "count": 1, "range": 3, "at": [[2, 2]]})");
    battle.unit(1).hit_points = 5;
    battle.press(X);
    battle.wait();
    EXPECT_EQ(battle.unit(2).cell_col, 4);
    EXPECT_EQ(battle.unit(0).hit_points, 20);
    EXPECT_EQ(battle.unit(1).hit_points, 1);
}

TEST(Tactics, AUnitThatJoinsLaterCanKeepWatch) {
    Battle battle(KNIGHT_AND_ORC);
    battle.game.actors.push_back(cart::make_actor(battle.game, 0, {0, 0}, 0));
    battle.game.place_unit(2);
    EXPECT_FALSE(tactics::on_overwatch(battle.game, 2));
    battle.press_at(battle.unit(2).cell_col, battle.unit(2).cell_row, A);
    battle.press(Y);
    EXPECT_TRUE(tactics::on_overwatch(battle.game, 2));
    EXPECT_EQ(battle.turn().phase, TacticsPhase::ChooseUnit) << "the knight may still act";
}

TEST(Tactics, AUnitThatARuleBringsBackStartsAnew) {
    Battle battle(KNIGHT_AND_ORC, "",
                  R"(, "logic": [{"when": "defeat", "of": "Knight", "do": "spawn", "what": "Knight"}])");
    tactics::set_overwatch(battle.game, 0, true);
    battle.unit(0).hit_points = 1;
    battle.attack(1, 0);
    EXPECT_TRUE(battle.unit(0).alive);
    EXPECT_EQ(battle.unit(0).hit_points, 20);
    EXPECT_EQ(battle.unit(0).appear_timer, 0) << "or it would be seen arriving for ever";
    EXPECT_FALSE(tactics::on_overwatch(battle.game, 0));
}

TEST(Tactics, ABattleKeepsItsFoesInACartWithWaves) {
    Battle battle(KNIGHT_AND_ORC, "", R"(, "wave_mode": "arcade")");
    EXPECT_TRUE(battle.unit(1).alive);
    battle.press(X);
    battle.wait();
    EXPECT_FALSE(battle.over());
}

// The lists of the running stage are replaced in the middle of a blow.
TEST(Tactics, ARuleCanWinTheStageInTheMiddleOfAnAttack) {
    Battle battle(KNIGHT_AND_ORC, "", R"(, "logic": [{"when": "defeat", "of": "Orc", "do": "win"}])");
    battle.game.stages.push_back(battle.game.stages[0]);
    battle.game.stages.push_back(battle.game.stages[0]);
    battle.place(1, 2, 2);
    battle.unit(1).hit_points = 1;
    battle.press(A);
    battle.press_at(2, 2, A);
    EXPECT_EQ(battle.game.stage, 1U);
    EXPECT_TRUE(battle.unit(1).alive);
    EXPECT_FALSE(battle.unit(0).moved);
    EXPECT_EQ(battle.turn().phase, TacticsPhase::ChooseUnit);
}
