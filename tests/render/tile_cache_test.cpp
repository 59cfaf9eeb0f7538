#include "engine/render/tile_cache.h"

#include "engine/render/world_canvas.h"
#include "tests/render/painted_world.h"
#include "tests/render/scoped_setting.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdlib>
#include <thread>

#include <unistd.h>

namespace {

// 4 columns and 3 rows of tiles.
constexpr int WIDTH = 1000;
constexpr int HEIGHT = 700;
constexpr WorldPixel MIDDLE = {320, 200}; // where every tile is near the view

size_t tiles_kept(const TileCache& cache) {
    const auto kept = [](const TileSlot& slot) { return slot.picture.has_value(); };
    return static_cast<size_t>(std::ranges::count_if(cache.slots, kept));
}

std::vector<size_t> tiles_near(const TileCache& cache) {
    std::vector<size_t> tiles;
    for (size_t i = 0; i < cache.slots.size(); ++i) {
        if (cache.slots[i].last_near == cache.frame) tiles.push_back(i);
    }
    return tiles;
}

// One frame of the cache beside one of the whole picture.
struct BothPictures {
    RenderContext context = painted_world::camera();
    RenderContext whole_context = context;
    WorldCanvas whole{WIDTH, HEIGHT};

    BothPictures() { world_canvas::render_tiles(whole, whole_context, painted_world::paint, true); }

    std::string difference(TileCache& cache, WorldPixel scroll) {
        cache.prepare_view(context, scroll[0], scroll[1]);
        const WorldPixel window = cache.blit_window(context, scroll[0], scroll[1]);
        if (whole_context.show_world_window(whole, scroll[0], scroll[1]) != window) return "another window";
        const std::string layers = painted_world::difference(context, whole_context, 0);
        cache.draw_overlays(context, window, 0.7F);
        world_canvas::draw_overlays(whole, whole_context, window, 0.7F);
        // Grass beyond the end of the world reaches in from the tiles, but not from the picture that ends there.
        return layers + painted_world::difference(context, whole_context, 3);
    }
};

void wait_a_little() { std::this_thread::sleep_for(std::chrono::milliseconds(2)); }

} // namespace

TEST(TileCache, ShowsTheWholePictureWhereverTheViewGoes) {
    BothPictures both;
    TileCache cache(WIDTH, HEIGHT, painted_world::paint, both.context);
    cache.show_first_view(both.context, 100, 100);
    cache.budget = 7 * 1'300'000;
    for (int frame = 0; frame < 30; ++frame) {
        EXPECT_EQ(both.difference(cache, {100 + 17 * frame, 100 + 9 * frame}), "") << "frame " << frame;
    }
    for (const WorldPixel jump : {WorldPixel{-9, 9999}, {640, 0}, {0, 0}}) EXPECT_EQ(both.difference(cache, jump), "");
    // Leaves reach in from tiles that the window just misses, whether or not the worker has painted them in time.
    cache.worker.reset();
    cache.budget = 0;
    for (int x = 300; x < 330; ++x) EXPECT_EQ(both.difference(cache, {x, x / 2}), "") << x;
}

TEST(TileCache, PaintsItselfWithoutAWorker) {
    RenderContext context = painted_world::camera();
    TileCache cache(WIDTH, HEIGHT, [](RenderContext&) {}, context);
    // Nobody listens any more, as when the thread has died: noticed at the first request.
    cache.worker->requests = make_channel<TileRequest>().first;
    constexpr size_t VISIBLE = 6;
    for (const size_t ahead : {0, 1, 2}) {
        cache.prepare_view(context, MIDDLE[0], MIDDLE[1]);
        EXPECT_FALSE(cache.worker);
        EXPECT_EQ(tiles_kept(cache), VISIBLE + ahead);
    }
}

TEST(TileCache, AsksForTilesThatTheViewMovesToward) {
    struct Case {
        WorldPixel scroll;
        Vec2 velocity;
        std::vector<size_t> near;
    };
    const Case cases[] = {
        {{0, 0}, {0, 0}, {0, 1, 4, 5}},
        {{0, 0}, {9, 0}, {0, 1, 2, 4, 5, 6}},
        {{0, 0}, {0, 9}, {0, 1, 4, 5, 8, 9}},
        {{640, 420}, {0, 0}, {5, 6, 7, 9, 10, 11}},
        {{640, 420}, {-1000, 0}, {4, 5, 6, 7, 8, 9, 10, 11}},
    };
    RenderContext context = painted_world::camera();
    TileCache cache(WIDTH, HEIGHT, [](RenderContext&) {}, context);
    for (const Case& c : cases) {
        cache.last_scroll = c.scroll;
        cache.velocity = c.velocity;
        cache.prepare_view(context, c.scroll[0], c.scroll[1]);
        EXPECT_EQ(tiles_near(cache), c.near) << c.scroll[0] << " " << c.velocity.x << " " << c.velocity.y;
        EXPECT_LE(cache.worker->in_flight, 2);
    }
}

TEST(TileCache, DropsTheTilesLeftLongestAgo) {
    RenderContext context = painted_world::camera();
    TileCache cache(3000, 300, [](RenderContext&) {}, context);
    cache.worker.reset();
    constexpr uint32_t TILE_SIZE = 1'220'160;
    cache.budget = 9 * TILE_SIZE;
    // A row of ten columns and two rows; the view sees at most two columns and both rows.
    for (int x = 0; x < 2640; x += 82) cache.prepare_view(context, x, 0);
    EXPECT_LE(tiles_kept(cache), 9U);
    EXPECT_FALSE(cache.slots[0].picture);
    EXPECT_FALSE(cache.slots[0].requested);
    cache.budget = TILE_SIZE;
    cache.prepare_view(context, 2640, 0);
    EXPECT_EQ(tiles_kept(cache), tiles_near(cache).size()) << "what is near stays, whatever it takes";
}

TEST(TileCache, ThrowsAwayWhatWasPaintedInAnOldLook) {
    static std::atomic<bool> held;
    held = true;
    const std::thread::id main_thread = std::this_thread::get_id();
    const auto paint = [=](RenderContext& context) {
        while (held && std::this_thread::get_id() != main_thread) wait_a_little();
        painted_world::paint(context);
    };
    BothPictures both;
    TileCache cache(WIDTH, HEIGHT, paint, both.context);
    EXPECT_EQ(both.difference(cache, MIDDLE), "");
    ASSERT_EQ(cache.worker->in_flight, 2);

    const ScopedSetting other_ink(RENDER_SETTINGS.ink_pct, 20);
    both.context.clear_colour = 0xFF102030;
    both.whole_context.clear_colour = 0xFF102030;
    world_canvas::render_tiles(both.whole, both.whole_context, painted_world::paint, true);
    EXPECT_EQ(both.difference(cache, MIDDLE), "");
    held = false;
    for (int x = 320; x >= 0; x -= 40) {
        EXPECT_EQ(both.difference(cache, {x, 0}), "");
        wait_a_little();
    }
}

namespace {

// Static objects are destroyed while the cache's thread paints on.
[[noreturn]] void exit_while_painting() {
    alarm(20);
    static std::atomic<int> painted;
    const std::thread::id main_thread = std::this_thread::get_id();
    RenderContext context = painted_world::camera();
    const auto paint = [=](RenderContext& tile) {
        do {
            painted_world::paint(tile);
            ++painted;
        } while (std::this_thread::get_id() != main_thread);
    };
    TileCache cache(WIDTH, HEIGHT, paint, context);
    cache.prepare_view(context, MIDDLE[0], MIDDLE[1]);
    const int before = painted;
    while (painted < before + 2) wait_a_little();
    std::exit(0);
}

} // namespace

TEST(TileCache, TheProgramEndsWhileATileIsPainted) {
    if (KEPLOW_EMULATED) GTEST_SKIP();
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(exit_while_painting(), testing::ExitedWithCode(0), "");
}
