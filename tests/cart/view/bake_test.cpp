#include "engine/base/text.h"
#include "engine/cart/cart_game.h"
#include "engine/cart/core/core_cart.h"
#include "engine/cart/modes/rooms.h"
#include "engine/cart/read/load.h"
#include "engine/cart/stack/stack_cart.h"
#include "engine/cart/view/stack_world.h"
#include "engine/cart/view/view.h"
#include "engine/cart/voxel/voxel_cart.h"
#include "engine/render/tile_cache.h"
#include "engine/render/world_canvas.h"
#include "engine/scene/scene.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>

namespace {

RenderContext context() { return RenderContext(12, 1.05F, -0.32F); }

CartRecord meadow(float half_w, float half_h) {
    CartRecord record = cart::load_cart(R"({"id": "meadow"})").value();
    record.props.clear();
    record.decor_count = 0;
    record.arena.half_w = half_w;
    record.arena.half_h = half_h;
    record.arena.scrollable = true;
    return record;
}

SceneSpec scene_of(std::string script) {
    SceneSpec scene;
    scene.script = std::move(script);
    return scene;
}

} // namespace

TEST(CartBake, ASceneTakesThePlaceOfTheWorld) {
    RenderContext picture = context();
    CartRecord record = meadow(10, 6);
    record.scene = scene_of("function bake() end");
    CartGame game(record);
    game.reset(picture);
    EXPECT_TRUE(game.scene);
    EXPECT_FALSE(game.world_canvas);

    record.script = "function update(dt) end"; // the game's own script has no part in it
    record.scene = scene_of("function bake() box(-2, -2, 0, 2, 2, 2, {200, 40, 40}) end");
    CartGame scripted(record);
    scripted.reset(picture);
    EXPECT_TRUE(scripted.scene);
    EXPECT_GT(picture.frame_depth.at(180, 140), EMPTY_BELOW);

    record.scene = scene_of("function bake() nothing.at_all() end");
    CartGame broken(record);
    testing::internal::CaptureStderr();
    broken.reset(picture);
    EXPECT_TRUE(testing::internal::GetCapturedStderr().starts_with("AI Game: "));
    EXPECT_TRUE(broken.message.starts_with("Scene error "));
    EXPECT_FALSE(broken.scene);
    EXPECT_TRUE(broken.world_canvas);
    EXPECT_FALSE(broken.rebake);
}

TEST(CartBake, ACustomCartBakesInItsOwnInterpreter) {
    RenderContext picture = context();
    const auto start = [&](std::string_view bake) {
        CartRecord record = meadow(10, 6);
        record.custom = true;
        record.script = text::format("n = 1 function bake() {} end function draw(t) end function update(dt) end", bake);
        record.scene = scene_of(record.script);
        auto game = std::make_unique<CartGame>(std::move(record));
        game->reset(picture);
        return game;
    };
    const auto good = start("n = n + 1");
    EXPECT_TRUE(good->scene);
    EXPECT_TRUE(good->script);
    EXPECT_FALSE(good->custom_error);

    const auto bad = start("nothing.at_all()");
    EXPECT_FALSE(bad->scene);
    EXPECT_FALSE(bad->world_canvas);
    ASSERT_TRUE(bad->custom_error);
    const std::string first = *bad->custom_error;
    cart_render::bake(*bad, picture); // the script is gone by now, which is no news
    EXPECT_EQ(bad->custom_error, first);
}

TEST(CartBake, ThePictureOfALargeWorldFitsItsArena) {
    RenderContext picture = context();
    CartGame small(meadow(6, 4));
    small.reset(picture);
    ASSERT_TRUE(small.world_canvas);
    EXPECT_EQ(small.world_canvas->width, 520);
    EXPECT_EQ(small.world_canvas->height, 400);

    CartRecord wide = meadow(31, 29);
    wide.player.x = -31; // the left corner
    wide.player.y = 29;
    CartGame streamed(wide);
    streamed.reset(picture);
    ASSERT_TRUE(streamed.tile_cache);
    EXPECT_EQ(streamed.scroll.x, 0);
    EXPECT_FALSE(streamed.world_canvas);

    wide.tactics.emplace();
    CartGame board(wide);
    board.reset(picture);
    EXPECT_TRUE(board.world_canvas);
    EXPECT_FALSE(board.tile_cache);
}

TEST(CartBake, AGameStartsOverInTheWorldThatStands) {
    for (const std::string_view cart : {
             R"({"id": "small", "engine": "iso"})", R"({"id": "wide", "arena": {"half_w": 14, "half_h": 12}})",
             R"({"id": "vast", "arena": {"half_w": 31, "half_h": 29}})", R"({"id": "stack", "engine": "pixel_stack"})",
             R"({"id": "voxels", "engine": "iso_voxel"})", R"({"id": "side", "engine": "core"})",
             R"({"id": "drawn", "script_mode": "custom", "kit": true, "script": ["steps = {n = 0}",
                 "function bake() steps.first = steps box(-3, -3, 0, 0, 0, 3, {180, 90, 60}) end",
                 "function update(dt) if btn('right') then steps.n = steps.n + 1 end end",
                 "function draw(t) steps.first.n = steps.n + 0.1 ball(steps.n / 9, 0, 1, 1, {80, 90, 200}) end"]})"}) {
        RenderContext picture = context();
        Synth synth;
        CartGame game(cart::load_cart(cart).value());
        const auto play = [&](HeldButtons held) {
            std::vector<Canvas> frames;
            for (int i = 0; i < 40; ++i) {
                game.update(picture, {held, {}}, synth, 1 / 30.0F);
                game.render(picture);
                if (i % 13 == 0) frames.push_back(picture.frame_colour);
            }
            return frames;
        };
        game.reset(picture);
        const auto first = play({});
        play({.right = true, .r1 = true});
        if (game.scene) {
            game.scene->bake_stats.max_steps = 0; // which another bake would count anew
        } else {
            picture.set_clear_colour(0xFF123456);
        }
        game.start_over(picture);
        EXPECT_TRUE(!game.scene || game.scene->bake_stats.max_steps == 0) << cart;
        EXPECT_EQ(play({}), first) << cart;
    }
}

TEST(CartBake, TheTownWaitsOutside) {
    const auto world_of = [](const BakedWorld& game) {
        return std::array<const void*, 4>{game.core_cart.get(), game.world_canvas.get(), game.stack_cart.get(),
                                          game.voxel_world.get()};
    };
    for (const std::string_view engine : {"isometric", "stack", "core", "iso_voxel"}) {
        for (const std::string_view room_engine : {engine, std::string_view("core")}) {
            const std::string town_cart = text::replace_all(
                R"({"engine": "TOWN", "player": {"x": 0, "y": 0}, "auto_scene": false, "arena": {"scrollable": true},
                    "goal": {"kind": "score", "target": 900}, "entities": [{"name": "Gem", "at": [[8, 0]]}],
                    "props": [{"kind": "doorway", "x": 0, "y": 0.5, "room": 0}], "interiors": [{"engine": "ROOM",
                    "player": {"x": 0, "y": 3}, "props": [{"kind": "doorway", "x": 0, "y": -4, "room": 0}]}]})",
                "TOWN", engine);
            const std::string cart = text::replace_all(town_cart, "ROOM", room_engine);
            SCOPED_TRACE(cart);
            CartGame game(cart::load_cart(cart).value());
            RenderContext picture = context();
            Synth synth;
            const auto step = [&] {
                game.update(picture, {}, synth, 1 / 30.0F);
                game.render(picture);
            };
            game.reset(picture);
            const auto town = world_of(game);
            if (game.stack_cart) game.stack_cart->camera.yaw = 2;
            modes::enter_from_outside(game, 0, 1, 1);
            step();
            EXPECT_NE(world_of(game), town);

            modes::leave_room(game, 1);
            game.render(picture);
            EXPECT_EQ(world_of(game), town);
            if (game.stack_cart) {
                EXPECT_EQ(picture.yaw_cos, std::cos(2.0F)); // by which the buttons lead
            }
            if (!game.world_canvas) continue;
            const Canvas seen = picture.frame_colour;
            cart_render::bake(game, picture); // anew: nothing of the room is left in the picture
            game.render(picture);
            EXPECT_EQ(picture.frame_colour, seen);
        }
    }
}

TEST(CartBake, ProjectsIntoThePictureOfAWorld) {
    const RenderContext picture = context();
    const auto [x, y] = cart_render::project(848, 640, picture, 0, 0, 0);
    EXPECT_EQ(std::pair(x, y), std::pair(424.0F, 320.0F));
    EXPECT_NEAR(cart_render::project(848, 640, picture, 0, 0, 1).y, 311.34F, 0.01F);
}

TEST(StackWorld, KnowsVehicleCartsByTheirWords) {
    const struct {
        std::string_view title;
        bool vehicle;
    } cases[] = {
        {"Carry the scary terrace mechanics naturally", false},
        {"Race!", true},
        {"Two Ships", true},
        {"Motorboat bay", true},
        {"The spaceship", true},
        {"Friendship", false},
    };
    for (const auto& [title, vehicle] : cases) {
        CartRecord record;
        record.title = title;
        record.genre = "AI Cartridge · D-Pad + A";
        EXPECT_EQ(cart_render::is_vehicle_cart(record), vehicle) << title;
    }
}

TEST(StackWorld, PaintsWaterAndShadowsOntoItsGround) {
    CartRecord record = meadow(10, 6);
    const auto put = [&](PropKind kind, float x) {
        CartProp& prop = record.props.emplace_back();
        prop.kind = kind;
        prop.x = x;
        prop.w = prop.d = 3;
    };
    const GroundMap bare = cart_render::paint_stack_ground(record);
    put(PropKind::pond, -5);
    put(PropKind::house, 5);
    const GroundMap map = cart_render::paint_stack_ground(record);
    const auto cell = [&](float x) {
        return (map.size + 1) * map.size / 2 + num::to_i32(16 * x / map.cell_size);
    };
    EXPECT_NE(map.kinds[cell(-5)], 0);
    EXPECT_EQ(map.kinds[cell(5)], 0);
    EXPECT_LT(colour::green(map.display[cell(5)]), colour::green(bare.display[cell(5)]));

    put(PropKind::doorway, 0);
    put(PropKind::bridge, -5);
    const GroundMap bridged = cart_render::paint_stack_ground(record);
    EXPECT_EQ(bridged.kinds[cell(-5)], 0); // boards
    EXPECT_NE(bridged.paint[cell(-5)], map.paint[cell(-5)]);
    EXPECT_NE(bridged.paint[cell(0)], map.paint[cell(0)]); // a mat

    put(PropKind::bath_pool, 0);
    const GroundMap bathed = cart_render::paint_stack_ground(record);
    EXPECT_NE(bathed.kinds[cell(0)], 0);
    EXPECT_EQ(bathed.kinds[cell(1.4F)], 0); // its rim
}
