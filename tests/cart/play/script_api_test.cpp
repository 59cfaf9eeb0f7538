#include "engine/cart/cart_game.h"
#include "engine/cart/play/play.h"
#include "engine/cart/play/script_host.h"
#include "engine/cart/read/load.h"
#include "engine/codec/json.h"
#include "engine/render/render_context.h"

#include <gtest/gtest.h>

#include <limits>

namespace {

// A cart whose script is `script`, with a coin, a template and a wall of tree.
CartGame with_script(std::string_view script) {
    std::string cart = R"({"id": "tools", "auto_scene": false, "player": {"x": 1, "y": 2}, "goal": {"kind": "script"},
        "entities": [{"name": "Coin", "count": 1, "at": [[3, 0]]}, {"name": "Bat", "role": "foe", "count": 0}],
        "levels": [{"title": "Two", "script": ""}], "script": )";
    json::write_string(script, cart);
    return CartGame(cart::load_cart(cart + "}").value());
}

void update(CartGame& game, HeldButtons held = {}) {
    Synth synth;
    const Buttons buttons{held, {}};
    std::ignore = cart::run_script_update(game, buttons, synth, 0.1F);
}

} // namespace

TEST(CartScript, ItsToolsAnswer) {
    const std::pair<const char*, const char*> cases[] = {
        {"px() .. ' ' .. py()", "1 2"},
        {"#each('coin') .. kind(0)", "1Coin"},
        {"spawn('BAT', 2, 2)", "1"},
        {"spawn('Bat', 5000, 2)", "nil"},
        {"btn('a')", "false"},
        {"recall('none', 4)", "4"},
        {"sweep(0,0, 10,0, 5,0, 1)", "0.4"},
        {"sweep(0,0, 1,0, 5,0, 1)", "nil"},
        {"overlap(0,0,2,2, 2,0,2,2)", "true"},
        {"grid_step({'..#', '.#.', '...'}, 1,1, 3,2)[2]", "2"},
        {"grid_step({'.#.'}, 1,1, 3,1)", "nil"},
        {"rotate(1, 0, 0)[1]", "1"},
        {"steer(0, 3, 0.5)", "0.5"},
        {"dist(0, 0, 3, 4)", "5"},
        {"map_w()", "20"},
    };
    for (const auto& [call, result] : cases) {
        const CartGame game = with_script(text::format("hud(tostring({}))", call));
        EXPECT_EQ(game.message, result) << call;
    }
}

TEST(CartScript, MistakesNameTheFunction) {
    const std::pair<const char*, const char*> cases[] = {
        {"spawn('Wolf', 0, 0)", "spawn: no entity named 'Wolf' in this cart (add it to entities with count 0)"},
        {"ex(9)", "ex: no thing with handle 9"},
        {"tone('x')", ""}, // silent while a stage starts
        {"dist(1, 2, 3)", "dist: argument 4 must be a number"},
        {"rotate(1)", "rotate: expected finite number at 2"},
        {"ui_rect(0, 0, 5, 5, 'red')", "Expected RRGGBB"},
        {"for i = 1, 9 do ui_rect(0, 0, 360, 280, '#FF0000') end", "UI budget exceeded"},
        {"remember('', 1)", "Save keys must be 1-48 bytes with finite values"},
        {"ik2(0,0,1,1,0,1,1)", "ik2: lengths must be positive"},
        {"grid_step({'..', '.'}, 1,1,1,1)", "grid_step: equal ASCII rows, width 1-32"},
        {"vfx('a', 0/0, 0, 0, 0)", "invalid cue position"},
    };
    for (const auto& [call, error] : cases) {
        const CartGame game = with_script(text::format("function start() {} end", call));
        EXPECT_EQ(game.custom_error.value_or(""), *error == 0 ? "" : text::format("line 1: {}", error)) << call;
    }
}

TEST(CartScript, BringsOthersForThoseWhoAreGone) {
    CartGame game = with_script(
        "function start() for i = 1, 200 do spawn('Bat', 5, 5) end hud(tostring(spawn('Coin', 5, 5))) end "
        "function update(dt) hud(spawn('Coin', 5, 5) .. ' ' .. spawn('Bat', 5, 5)) end");
    constexpr float REMOVED = std::numeric_limits<float>::infinity();
    constexpr float DEFEATED = -1;
    const auto leave = [&](size_t actor, float respawn_timer) {
        game.actors[actor].alive = false;
        game.actors[actor].respawn_timer = respawn_timer;
    };
    EXPECT_EQ(game.message, "nil");
    leave(7, REMOVED);
    leave(8, DEFEATED); // the script may still ask for it
    update(game);
    EXPECT_EQ(game.message, "160 7");

    game.actors.resize(4096, game.actors[8]); // hours later
    for (size_t i = 9; i < 13; ++i) leave(i, DEFEATED);
    for (const std::string_view oldest : {"161 162", "163 164"}) {
        update(game);
        EXPECT_EQ(game.message, oldest);
    }
}

TEST(CartScript, AStageIsNoConcernOfTheScriptThatWonTheOneBefore) {
    CartGame game(cart::load_cart(R"({"entities": [{"name": "Boss", "role": "foe"}], "script": "function update(dt) win()
        remove(0) hud('It fell') ui_text(0, 0, 'old', 'FFFFFF') vfx('banner', 0, 0, 0, 0) win() end",
        "levels": [{"entities": [{"name": "Gem", "count": 1}],
                    "script": "function start() say('On!') ui_text(0, 0, 'new', 'FFFFFF') end"}, {}]})")
                      .value());
    update(game);
    EXPECT_EQ(game.message, "Stage 2/3 · Collect 1 Gem");
    EXPECT_TRUE(game.actors[0].alive);
    ASSERT_EQ(game.ui_list.size(), 1U);
    EXPECT_EQ(std::get<UiText>(game.ui_list[0]).text, "new");
    EXPECT_TRUE(game.voxel_cues.empty());
}

TEST(CartScript, AWonStageKeepsNothingOfTheOldScript) {
    CartGame game = with_script("function update(dt) win() ex(7) end");
    update(game);
    EXPECT_EQ(game.stage, 1U);
    EXPECT_FALSE(game.script);
    EXPECT_FALSE(game.custom_error);
}

TEST(CartScript, WhatItDrewEndsWithIt) {
    CartGame game = with_script("function update(dt) vfx('ring', 0, 0, 0, 0) ui_rect(0, 0, 4, 4, 'FF0000') ex(9) end");
    update(game);
    EXPECT_EQ(game.voxel_cues.size(), 1U);
    update(game);
    EXPECT_TRUE(game.voxel_cues.empty());
    EXPECT_TRUE(game.ui_list.empty());
}

TEST(CartScript, AnErrorStopsTheScriptAndIsShown) {
    CartGame game = with_script("function update(dt) if btnp('a') then remember('n', recall('n') + 1) else btn('z') end end");
    update(game, {.a = true});
    EXPECT_EQ(game.memory.at("n"), 1);
    EXPECT_TRUE(game.script);
    update(game);
    EXPECT_FALSE(game.script);
    EXPECT_TRUE(game.message.starts_with("Script error line 1: unknown button 'z'"));

    std::string save;
    game.write_save(save);
    LoadedSave loaded{"", SnapshotReader(std::string_view(save).substr(0, save.size() - 1)), 1};
    RenderContext context(0, 0, 0);
    EXPECT_EQ(game.read_save(loaded, context).error().kind, SaveError::Kind::UnexpectedEnd);
    EXPECT_EQ(game.memory.at("n"), 1);
}
