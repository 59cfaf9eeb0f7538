#include "engine/cart/view/decor_scatter.h"
#include "engine/cart/view/ground.h"
#include "engine/cart/view/ground_materials.h"
#include "engine/cart/view/view.h"
#include "engine/render/math.h"

#include <gtest/gtest.h>

namespace {

RenderContext cart_context() {
    RenderContext context(12, 1.05F, -0.32F);
    context.clear();
    return context;
}

struct Ground {
    uint32_t colour = 0;
    uint8_t material = 0;
};

// The ground where a point of the world shows on the screen.
Ground ground_at(const CartRecord& record, float x, float y) {
    const Camera camera = cart_context();
    const Projected at = camera.project(x, y, 0);
    const int column = static_cast<int>(at.x);
    const int row = static_cast<int>(at.y);
    const auto objects = cart_render::tile_object_list(record, camera, column, row, column + 1, row + 1);
    const cart_render::GroundPoint point{column, row, math::hash_pixel(column, row), x, y};
    Ground ground;
    ground.colour = cart_render::ground_colour(record, point, ground.material);
    if (ground.colour == 0) return ground;
    ground.colour = cart_render::shade_ground(record, objects, point, ground.colour, ground.material);
    ground.colour = cart_render::finish_ground(objects, point, ground.colour, ground.material);
    return ground;
}

constexpr uint8_t PAVED = 1;
constexpr uint8_t WATER = 4;

CartProp pond(float x, float y, float w, float d) {
    CartProp prop;
    prop.kind = PropKind::pond;
    prop.x = x;
    prop.y = y;
    prop.w = w;
    prop.d = d;
    prop.color = {64, 144, 192};
    return prop;
}

TEST(GroundTest, TheArenaEndsWhereItsEdgeCrumblesButACricketFieldGoesOn) {
    CartRecord record;
    EXPECT_NE(ground_at(record, 9, 0).colour, 0U);
    EXPECT_EQ(ground_at(record, 11.7F, 0).colour, 0U);
    EXPECT_NE(ground_at(record, 8.5F, 5.5F).colour, 0U);
    record.arena.round = true;
    EXPECT_EQ(ground_at(record, 8.5F, 5.5F).colour, 0U);
    record.mode = CartMode::cricket;
    EXPECT_NE(ground_at(record, 14, 0).colour, 0U);
}

TEST(GroundTest, PathsCoverSlabsAndLaterSlabsEarlierOnes) {
    CartRecord record;
    record.slabs = {{0, 0, 4, 3, {200, 0, 0}, 2, 0}, {2, 0, 2, 3, {0, 200, 0}, 2, 0}};
    record.paths = {{{{0, -2}, {4, -2}}, 0.6F, false, 2, {0, 0, 200}}};
    const auto channel_at = [&](float x, float y) {
        const Ground ground = ground_at(record, x, y);
        EXPECT_EQ(ground.material, PAVED);
        const uint32_t red = colour::red(ground.colour);
        const uint32_t green = colour::green(ground.colour);
        const uint32_t blue = colour::blue(ground.colour);
        return red > green && red > blue ? 'r' : green > blue ? 'g' : 'b';
    };
    EXPECT_EQ(channel_at(-2, 1), 'r');
    EXPECT_EQ(channel_at(2, 1), 'g');
    EXPECT_EQ(channel_at(2, -2), 'b');
    EXPECT_EQ(channel_at(0, -2), 'b');

    record.arena.ground = GroundKind::wood; // nothing is laid on planks
    const Ground planks = ground_at(record, 2, 1);
    EXPECT_GT(colour::red(planks.colour), colour::blue(planks.colour));
}

TEST(GroundTest, CanalsHaveQuaysExceptWhereTheyMeet) {
    CartRecord record;
    record.props = {pond(0, 0, 16, 2)};
    EXPECT_EQ(ground_at(record, 1, 0).material, WATER);
    EXPECT_EQ(ground_at(record, 1, 0.9F).material, 0);
    record.props.push_back(pond(1, 2.5F, 2, 7));
    EXPECT_EQ(ground_at(record, 1, 0.9F).material, WATER);
    EXPECT_EQ(ground_at(record, -3, 0.9F).material, 0);
    record.props = {pond(0, 0, 4, 3)};
    EXPECT_EQ(ground_at(record, 0, 0).material, WATER);
    EXPECT_NE(ground_at(record, 1.8F, 1.3F).material, WATER) << "ponds are round";
}

TEST(GroundTest, WaterwaysOfOnePointAreRoundAndThoseOfNoneAreDry) {
    CartRecord record;
    record.waters = {{{}, 3, {40, 90, 120}}, {{{2, 2}}, 1.5F, {40, 90, 120}}};
    EXPECT_EQ(ground_at(record, 2, 2).material, WATER);
    EXPECT_EQ(ground_at(record, 2, 3).material, WATER);
    EXPECT_NE(ground_at(record, 0, 0).material, WATER);
}

// What can colour a tile is looked up for the tile alone, and must not change its picture.
TEST(GroundTest, TilesShowTheSameAsTheWholeScreen) {
    CartRecord record;
    record.paths = {{{{-8, -4}, {3, 4}, {8, -3}}, 0.8F, true, 0, {150, 140, 130}}};
    record.waters = {{{{-8, 3}, {8, 1}}, 0.7F, {40, 90, 120}}};
    record.props = {pond(-3, -2, 14, 2), pond(5, -4, 2, 2)};
    const Camera camera = cart_context();
    const auto everything = cart_render::tile_object_list(record, camera, 0, 0, FRAME_WIDTH, FRAME_HEIGHT);
    for (int row = 0; row < FRAME_HEIGHT; row += 3) {
        for (int column = 0; column < FRAME_WIDTH; column += 3) {
            const int left = column / 40 * 40;
            const int top = row / 40 * 40;
            const auto near = cart_render::tile_object_list(record, camera, left, top, left + 40, top + 40);
            const float across = (static_cast<float>(column) + 0.5F - camera.centre_x) / 10;
            const float down = (static_cast<float>(row) + 0.5F - camera.centre_y) / 5;
            const cart_render::GroundPoint point{column, row, 0.5F, (across + down) * camera.yaw_cos,
                                                 (down - across) * camera.yaw_cos};
            const auto colour = [&](const cart_render::TileObjects& objects) {
                uint8_t material = 0;
                const uint32_t laid = cart_render::shade_ground(record, objects, point, 1, material);
                return cart_render::finish_ground(objects, point, laid, material);
            };
            ASSERT_EQ(colour(near), colour(everything)) << column << ", " << row;
        }
    }
}

TEST(GroundTest, TheBakeLeavesTheFrameInTheStaticLayers) {
    CartRecord record;
    const CartGame game(record);
    RenderContext context = cart_context();
    cart_render::ground_pass(game, context);
    EXPECT_TRUE(context.frame_colour == context.static_colour);
    EXPECT_TRUE(context.frame_depth == context.static_depth);
    EXPECT_TRUE(context.shadow_mask == Layer<uint8_t>());
    EXPECT_EQ(context.frame_colour.at(0, 0), context.clear_colour);
    EXPECT_EQ(context.frame_depth.at(0, 0), EMPTY_DEPTH);
    EXPECT_FALSE(context.glints.empty());

    RenderContext streamed = cart_context();
    cart_render::paint_ground_job(record)(streamed);
    EXPECT_TRUE(streamed.static_colour == context.static_colour);
}

// The board seen from the front, as carts show it.
RenderContext baked_board(const TacticsSpec& board) {
    CartRecord record;
    record.tactics = board;
    RenderContext context = cart_context();
    context.yaw_cos = 1;
    context.yaw_sin = 0;
    context.elev_sin = 0.75128F;
    context.elev_cos = 0.65998F;
    cart_render::paint_ground_job(record)(context);
    return context;
}

// How high the thing stands that covers the middle of the pixel where (x, y, z) would show.
float height_at(const RenderContext& context, float x, float y, float z) {
    const Projected at = context.project(x, y, z);
    const float depth = context.frame_depth.at(static_cast<int>(at.x), static_cast<int>(at.y));
    return z + (depth - at.depth) * context.elev_sin;
}

TEST(GroundTest, StairsRiseTowardTheRoofBesideThem) {
    TacticsSpec board;
    board.cols = 5;
    board.high_ground = {{3, 2}};
    board.stairs = {{2, 2}};
    const RenderContext context = baked_board(board);
    EXPECT_NEAR(height_at(context, 1.06F, 0, 2.65F), 2.65F, 0.15F);
    EXPECT_NEAR(height_at(context, -1.06F, 0, 0.38F), 0.38F, 0.15F);
    EXPECT_NEAR(height_at(context, 2.6F, 0, 2.65F), 2.65F, 0.15F);
}

TEST(GroundTest, WallsOfABoardAreNotBakedBecauseTheyCanBreak) {
    TacticsSpec board;
    const RenderContext open = baked_board(board);
    board.walls = {{1, 1}, {2, 1}, {3, 1}};
    EXPECT_TRUE(baked_board(board).static_colour == open.static_colour);
}

TEST(GroundTest, NothingIsScatteredOnACricketPitch) {
    CartRecord record;
    record.id = "match";
    record.player.x = 0;
    record.player.y = 5;
    CartEntity ball;
    ball.role = EntityRole::ball;
    ball.positions = {{0, -5, 0}};
    record.entities = {ball};
    constexpr PropKind LITTER[] = {PropKind::barrel};
    record.decor_kinds = LITTER;
    record.decor_count = 60;
    const auto is_littered = [&](CartMode mode) {
        record.mode = mode;
        RenderContext context = cart_context();
        cart_render::draw_decor(record, context);
        EXPECT_GT(std::ranges::count_if(context.frame_depth, [](float depth) { return depth > EMPTY_BELOW; }), 500);
        for (float y = -5; y < 5; y += 0.1F) {
            const Projected at = context.project(0, y, 0.2F);
            if (context.frame_depth.at(static_cast<int>(at.x), static_cast<int>(at.y)) > EMPTY_BELOW) return true;
        }
        return false;
    };
    EXPECT_TRUE(is_littered(CartMode::plain));
    EXPECT_FALSE(is_littered(CartMode::cricket));
}

} // namespace
