#include "engine/base/number.h"
#include "engine/cart/cart_game.h"
#include "engine/cart/modes/modes.h"
#include "engine/cart/voxel/voxel_cart.h"
#include "engine/render/colour.h"
#include "engine/render/render_context.h"
#include "engine/ui/font.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

namespace {

constexpr uint32_t EMBER = colour::pixel(255, 86, 37);

// A cart over an empty world, whose models are all one cube.
struct Stage {
    CartGame game{CartRecord{}};
    RenderContext context{0, 1.05F, -0.32F};
    VoxelWorld& world;

    Stage() : world(start()) {
        ChunkCells cube{};
        cube.fill(1);
        world.volume.palette.colors.push_back({90, 160, 60});
        world.volume.palette.materials.push_back(0);
        world.player_model = world.player_stride_model = world.volume.add_chunk(cube);
        for (int turns = 0; turns < 4; ++turns) voxel_engine::ensure_rotation(world.volume.chunks[0], cube, turns);
        world.half_w = world.half_d = 5;
        turn(0);
        game.phase = CartPhase::Play;
    }
    VoxelWorld& start() {
        game.voxel_world = std::make_unique<VoxelWorld>(VoxelVolume(14, 4, 14));
        return *game.voxel_world;
    }
    void turn(uint8_t rotation) {
        world.rotation = rotation;
        world.create_view(rotation);
    }
    const Canvas& draw() {
        voxel_cart::draw_frame(game, context);
        return context.frame_colour;
    }
    auto count(uint32_t pixel) { return std::ranges::count(draw(), pixel); }
};

} // namespace

TEST(VoxelFrame, TellsHowTheViewIsTurned) {
    Stage stage;
    for (const auto& [timer, hint] : {std::pair{0.1F, "VIEW 180°"}, {0.0F, "L1/R1 TURN"}}) {
        stage.turn(2);
        stage.world.turn_timer = timer;
        const Canvas drawn = stage.draw();
        Canvas again = drawn; // the right text once more changes nothing
        const int x = 354 - font::text_width(hint);
        font::draw_text(again, x, 246, hint, colour::pixel(236, 228, 208), colour::pixel(12, 14, 18));
        EXPECT_EQ(again, drawn) << hint;
        stage.game.record.loop = true;
        EXPECT_NE(stage.draw(), drawn) << hint;
        stage.game.record.loop = false;
    }
}

TEST(VoxelFrame, DrawsAlsoTheLastOfManyActors) {
    Stage stage;
    stage.game.record.entities.resize(1);
    stage.world.entity_models = {stage.world.player_model};
    stage.game.actors.resize(96);
    stage.game.actors.back().at = {3, 0};
    const Canvas all = stage.draw();
    stage.game.actors.back().alive = false;
    EXPECT_NE(stage.draw(), all);
}

TEST(VoxelFrame, DrawsCuesAndShotsWhereThePlayerIsBeforeTheFirstUpdate) {
    Stage stage;
    const Canvas plain = stage.draw();
    stage.game.voxel_cues = {{"sparks", "?", 0, 0, 1, 1}};
    EXPECT_EQ(stage.draw(), plain);
    stage.game.voxel_cues = {{"hp", "", 0, 0, 0.5F, 0}};
    EXPECT_EQ(stage.count(EMBER), 9 * 3); // half of 17
    stage.game.voxel_cues.clear();
    stage.game.projectiles = {{.velocity = {5, 0}}};
    EXPECT_GT(stage.count(EMBER), 9);
    EXPECT_TRUE(std::isnan(stage.world.camera_x)); // the update still has to place it
}

// What is written once more changes nothing when it stands there already.
TEST(VoxelFrame, WritesTheResultAndTheWordsOfDoors) {
    Stage stage;
    stage.game.message = "Collect 6 Coin";
    stage.game.record.interiors.emplace_back();
    CartProp& door = stage.game.record.props.emplace_back();
    door.kind = PropKind::doorway;
    const auto stands_there = [&](int x, int y, std::string_view text, uint32_t colour) {
        const Canvas drawn = stage.draw();
        Canvas again = drawn;
        font::draw_text(again, x - font::text_width(text) / 2, y, text, colour);
        return again == drawn;
    };
    voxel_cart::look_at(stage.world, {});
    const ScreenPoint scroll{num::round_to_i32(stage.world.camera_x), num::round_to_i32(stage.world.camera_y)};
    const ScreenPoint at = voxel_cart::project_to_screen(stage.world, stage.game, scroll, 0, 0);
    const Popup word = modes::words_over(stage.game).at(0);
    EXPECT_TRUE(stands_there(at.x, at.y - 51, "ENTER", word.colour));

    stage.game.phase = CartPhase::Won;
    EXPECT_TRUE(stands_there(180, 130, stage.game.status_line().footer, colour::pixel(255, 196, 55)));

    stage.game.phase = CartPhase::Lost;
    stage.game.record.high_score = true;
    stage.game.score = stage.game.best_score = 150000;
    const int beside = font::text_width(stage.game.status_line().footer) / 2 + 2;
    for (const int x : {-beside, beside}) EXPECT_EQ(stage.draw().at(180 + x, 134), colour::pixel(25, 18, 39)) << x;
}

TEST(VoxelFrame, AHurtPlayerBlinks) {
    Stage stage;
    stage.game.clock = 0.11F;
    const Canvas whole = stage.draw();
    stage.game.player.hurt_timer = 1;
    EXPECT_NE(stage.draw(), whole);
    stage.game.clock = 0.06F;
    EXPECT_EQ(stage.draw(), whole);
}

TEST(VoxelFrame, CuesLightUpWhatFewLampsLeaveDark) {
    Stage stage;
    const auto lights = [&] {
        stage.draw();
        return stage.world.frame.light_rects.size();
    };
    CartEntity coin;
    coin.color = {255, 255, 255};
    stage.game.record.entities = {coin};
    stage.world.entity_models = {stage.world.player_model};
    stage.world.effect_points.assign(30, {108, 20, 108});
    stage.game.actors.assign(5, {});
    stage.game.voxel_cues.assign(3, {"hearth", "", 0, 0, 1, 1});
    EXPECT_EQ(lights(), 3U); // by day
    stage.world.time_of_day = TimeOfDay::night;
    EXPECT_EQ(lights(), 1U + 24 + 5 + 1);
    stage.game.actors.assign(60, {});
    EXPECT_EQ(lights(), 1U + 24 + 46);
    stage.game.record.entities[0].role = EntityRole::foe; // black without a light
    EXPECT_EQ(lights(), 1U + 24 + 60);
}
