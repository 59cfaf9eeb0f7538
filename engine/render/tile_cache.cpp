/*
 * Paints a large world tile by tile, holds the pictures to a memory budget and assembles the
 * frame's window from them. Tiles that the view lacks are painted on the calling thread; others
 * come from a detached worker that takes requests from one channel and answers on another. Only
 * the calling thread touches the slots, while the worker has its own context and shares just the
 * painter. In a frame, prepare_view has to run before blit_window and draw_overlays, because those
 * two only read the slots. A generation number ties each reply to the look it was asked for.
 */
#include "engine/render/tile_cache.h"

#include "engine/base/core_worker.h"
#include "engine/base/number.h"
#include "engine/render/load_progress.h"

#include <algorithm>
#include <system_error>
#include <thread>

#include <pthread.h>

namespace {

constexpr float LEAD_FRAMES = 45; // the view is expected to go on as it moves for that long
constexpr int LEAF_REACH = 16;       // leaves show this far outside their tile

// --- Painting a tile, on either thread ---

// What a tile takes on the handheld.
uint32_t size_of(const Tile& tile) {
    // Fixed weights instead of sizeof make the budget mean the same on whatever machine this runs.
    // For example, 100 glints and one sprite of 10 fragments add 2800 + 160 to the cost of the
    // pixels.
    size_t size = tile.colour.size() * 15 + tile.glints.size() * 28;
    for (const AnimatedSprite& sprite : tile.sprites) size += 40 + sprite.fragments.size() * 12;
    return static_cast<uint32_t>(size);
}

// Paints over whatever the context holds. The size is taken last because it counts the glints and
// sprites, which arrive only with the overlays.
Tile render_tile(RenderContext& context, int world_width, int world_height, WorldPixel origin,
                 const TilePainter& painter) {
    world_tiles::paint_tile(context, world_width, world_height, origin, painter);
    const world_tiles::Place place{.origin = origin};
    Tile tile;
    world_tiles::store_layers(place, context, tile);
    // Assigns only the overlay part of the tile; the layers stored just before stay as they are.
    static_cast<WorldOverlays&>(tile) = world_tiles::take_overlays(place, context);
    tile.size = size_of(tile);
    return tile;
}

// --- The worker ---

struct WorkerJob {
    RenderContext context;
    int world_width = 0;
    int world_height = 0;
    // Shared ownership, since the detached worker may still be inside the painter when the cache
    // is gone.
    std::shared_ptr<const TilePainter> painter;
    Receiver<TileRequest> requests;
    Sender<TileReply> replies;
};

// Runs until no request can come any more or a reply cannot be delivered. Each request gets one
// reply, even if its tile is no longer wanted, and `in_flight` relies on that.
void worker_loop(WorkerJob job) noexcept {
    pthread_setname_np(pthread_self(), "kp-stream");
    pixel_core::use_all_cores();
    while (const std::optional<TileRequest> request = job.requests.wait()) {
        job.context.clear_colour = request->clear_colour;
        Tile tile = render_tile(job.context, job.world_width, job.world_height, request->origin, *job.painter);
        if (!job.replies.send({request->tile, request->generation, std::move(tile)})) return;
    }
}

// Reads the cache's size and painter, so these must be set before. If the system refuses a thread,
// the result is empty and the cache paints for itself.
std::optional<TileWorker> start_worker(const TileCache& cache, const RenderContext& context) {
    auto [request_sender, request_receiver] = make_channel<TileRequest>();
    auto [reply_sender, reply_receiver] = make_channel<TileReply>();
    try {
        std::thread(worker_loop, WorkerJob{context, cache.width, cache.height, cache.painter,
                                           std::move(request_receiver), std::move(reply_sender)})
            .detach();
    } catch (const std::system_error&) {
        return std::nullopt; // no thread left
    }
    return TileWorker{std::move(request_sender), std::move(reply_receiver), 0};
}

// --- Getting tiles into the cache ---

WorldPixel origin_of(const TileCache& cache, size_t tile) {
    // With 5 columns, tile 7 lies in column 2 of row 1, so its origin is 2 * TILE_WIDTH,
    // TILE_HEIGHT.
    const int index = static_cast<int>(tile);
    return {index % cache.columns * TILE_WIDTH, index / cache.columns * TILE_HEIGHT};
}

// Marks the slot as requested too, or prefetch would ask the worker for a tile that is already
// here. The camera centre is put back because the caller goes on using it for the frame.
void render_tile_now(TileCache& cache, RenderContext& context, size_t tile) {
    const float centre_x = context.centre_x;
    const float centre_y = context.centre_y;
    cache.slots[tile].picture =
        render_tile(context, cache.width, cache.height, origin_of(cache, tile), *cache.painter);
    cache.slots[tile].requested = true;
    context.centre_x = centre_x;
    context.centre_y = centre_y;
}

// A failed send drops the worker for good, and the caller has to paint the tile. Tiles asked of it
// earlier stay marked as requested, so code that runs without a worker must test the picture
// instead of the mark.
bool request_tile(TileCache& cache, size_t tile) {
    if (!cache.worker) return false;
    if (!cache.worker->requests.send({tile, origin_of(cache, tile), cache.generation, cache.clear_colour})) {
        cache.worker.reset();
        return false;
    }
    ++cache.worker->in_flight;
    cache.slots[tile].requested = true;
    return true;
}

// Takes one tile from the worker, if there is one now or, with `wait`, as soon as there is.
bool take_finished(TileCache& cache, bool wait) {
    if (!cache.worker) return false;
    std::optional<TileReply> reply = wait ? cache.worker->replies.wait() : cache.worker->replies.poll();
    if (!reply) return false;
    // Counted down before the reply is judged: a rejected tile has left the worker's queue as
    // well.
    --cache.worker->in_flight;
    TileSlot& slot = cache.slots[reply->tile];
    const bool still_wanted = reply->generation == cache.generation && slot.requested;
    if (still_wanted) slot.picture = std::move(reply->picture);
    // True means that a reply was taken, not that it was kept.
    return true;
}

// Replies may be for tiles outside the view, so the view is tested again after each one. If the
// channel fails, this returns with pictures still missing.
void wait_for_requested(TileCache& cache, const std::vector<size_t>& view) {
    const auto under_way = [&](size_t tile) { return cache.slots[tile].requested && !cache.slots[tile].picture; };
    while (std::ranges::any_of(view, under_way) && take_finished(cache, true)) {}
}

// --- The steps of a frame ---

void drop_outdated(TileCache& cache, const RenderContext& context) {
    // Work under way is not cancelled; its older generation makes take_finished discard it.
    // Clearing the marks lets the same tiles be asked for again in the new look.
    const uint16_t style_code = world_tiles::current_style_code();
    if (context.clear_colour == cache.clear_colour && style_code == cache.style_code) return;
    cache.clear_colour = context.clear_colour;
    cache.style_code = style_code;
    ++cache.generation; // tells the tiles that are still under way
    for (TileSlot& slot : cache.slots) {
        slot.picture.reset();
        slot.requested = false;
    }
}

// Moves the velocity 15 percent of the way to the latest step. From rest, steps of 4 pixels give
// 0.6, then 0.6 + 3.4 * 0.15 = 1.11. The first call has no earlier position and only records one.
void follow_motion(TileCache& cache, WorldPixel scroll) {
    if (cache.last_scroll) {
        const auto [x, y] = *cache.last_scroll;
        cache.velocity.x += (static_cast<float>(scroll[0] - x) - cache.velocity.x) * 0.15F;
        cache.velocity.y += (static_cast<float>(scroll[1] - y) - cache.velocity.y) * 0.15F;
    }
    cache.last_scroll = scroll;
}

// Paints the tiles nobody has asked for first, so that the worker can finish the requested ones
// meanwhile, and only then waits.
void complete_view(TileCache& cache, RenderContext& context, const std::vector<size_t>& view) {
    for (const size_t tile : view) {
        if (!cache.slots[tile].picture && !cache.slots[tile].requested) render_tile_now(cache, context, tile);
    }
    wait_for_requested(cache, view);
    for (const size_t tile : view) {
        if (!cache.slots[tile].picture) render_tile_now(cache, context, tile); // the worker is gone
    }
}

void sort_nearest(const TileCache& cache, std::vector<size_t>& tiles, int x, int y) {
    const auto distance = [&](size_t tile) {
        const auto [left, top] = origin_of(cache, tile);
        const auto dx = static_cast<float>(left + TILE_WIDTH / 2 - x);
        const auto dy = static_cast<float>(top + TILE_HEIGHT / 2 - y);
        return dx * dx + dy * dy;
    };
    // Squared distances give the same order without a root; the stable sort keeps equally distant
    // tiles row by row.
    std::ranges::stable_sort(tiles, {}, distance);
}

// Everything that a window shows: leaves reach in from tiles that it just misses.
std::vector<size_t> tiles_in_view(const TileCache& cache, WorldPixel window) {
    const auto [x, y] = window;
    return cache.visible_tiles(x - LEAF_REACH, y - LEAF_REACH, x + FRAME_WIDTH + LEAF_REACH,
                               y + FRAME_HEIGHT + LEAF_REACH);
}

// The tiles in and around the view and in the direction it moves, the soonest needed first.
std::vector<size_t> tiles_ahead(const TileCache& cache, WorldPixel scroll) {
    // A velocity of 2 pixels per frame leads by 90 pixels, but never by more than one tile. The
    // rectangle grows only on the side the view moves to, on top of half a tile all round.
    const auto lead = [](float velocity, int tile_size) {
        const float limit = static_cast<float>(tile_size);
        return num::to_i32(num::clamp(velocity * LEAD_FRAMES, -limit, limit));
    };
    const int lead_x = lead(cache.velocity.x, TILE_WIDTH);
    const int lead_y = lead(cache.velocity.y, TILE_HEIGHT);
    const auto [x, y] = scroll;
    std::vector<size_t> tiles = cache.visible_tiles(x - TILE_WIDTH / 2 + std::min(lead_x, 0),
                                                    y - TILE_HEIGHT / 2 + std::min(lead_y, 0),
                                                    x + FRAME_WIDTH + TILE_WIDTH / 2 + std::max(lead_x, 0),
                                                    y + FRAME_HEIGHT + TILE_HEIGHT / 2 + std::max(lead_y, 0));
    sort_nearest(cache, tiles, x + lead_x + FRAME_WIDTH / 2, y + lead_y + FRAME_HEIGHT / 2);
    return tiles;
}

// The worker gets few requests at a time, so that little is painted in vain when the view turns.
void prefetch(TileCache& cache, RenderContext& context, const std::vector<size_t>& tiles) {
    // Without a worker, at most one tile is painted ahead per call, which spreads the cost over
    // the frames.
    if (!cache.worker) {
        const auto missing = std::ranges::find_if(tiles, [&](size_t tile) { return !cache.slots[tile].picture; });
        if (missing != tiles.end()) render_tile_now(cache, context, *missing);
        return;
    }
    for (const size_t tile : tiles) {
        // Lets two requests be under way at most from here. The worker is tested each time because
        // a failed request_tile removes it inside the loop.
        if (!cache.worker || cache.worker->in_flight > 1) return;
        if (!cache.slots[tile].requested) request_tile(cache, tile);
    }
}

// Only tiles that were not near in this frame can go, so the total may stay above the budget if
// the near ones alone exceed it. The longest unseen go first.
void drop_far_tiles(TileCache& cache) {
    uint32_t total = 0;
    std::vector<TileSlot*> far;
    for (TileSlot& slot : cache.slots) {
        if (!slot.picture) continue;
        total += slot.picture->size;
        if (slot.last_near != cache.frame) far.push_back(&slot);
    }
    if (total <= cache.budget) return;
    std::ranges::stable_sort(far, {}, &TileSlot::last_near);
    for (TileSlot* slot : far) {
        if (total <= cache.budget) return;
        total -= slot->picture->size;
        slot->picture.reset();
        // Without this, the tile would count as under way and never be asked for again.
        slot->requested = false;
    }
}

void clear_run(RenderContext& context, size_t pixel, size_t count, uint32_t clear_colour) {
    std::fill_n(&context.frame_colour[pixel], count, clear_colour);
    std::fill_n(&context.static_depth[pixel], count, EMPTY_DEPTH);
    std::fill_n(&context.frame_depth[pixel], count, EMPTY_DEPTH);
    std::fill_n(&context.ground_depth[pixel], count, EMPTY_DEPTH);
    std::fill_n(&context.receiver_mask[pixel], count, uint8_t{0});
    std::fill_n(&context.baked_shadow_mask[pixel], count, uint8_t{0});
    std::fill_n(&context.material_ids[pixel], count, uint8_t{0});
}

// Fills one row of the frame from the tiles it crosses.
void copy_row(const TileCache& cache, RenderContext& context, WorldPixel window, int row) {
    // Needs a window inside the world, since the row and column are used as indices unchecked.
    const int y = window[1] + row;
    const TileSlot* tiles = &cache.slots[static_cast<size_t>(y / TILE_HEIGHT * cache.columns)];
    const int line = y % TILE_HEIGHT * TILE_WIDTH;
    int count = 0;
    for (int column = 0; column < FRAME_WIDTH; column += count) {
        const int x = window[0] + column;
        // A run ends at the tile's edge or the frame's, whichever comes first. Starting 10 pixels
        // into a tile, the first run is at most TILE_WIDTH - 10 long.
        count = std::min(TILE_WIDTH - x % TILE_WIDTH, FRAME_WIDTH - column);
        const std::optional<Tile>& picture = tiles[x / TILE_WIDTH].picture;
        const auto pixel = static_cast<size_t>(row * FRAME_WIDTH + column);
        if (picture) {
            world_tiles::copy_run(*picture, static_cast<size_t>(line + x % TILE_WIDTH), context, pixel,
                                  static_cast<size_t>(count));
        } else {
            clear_run(context, pixel, static_cast<size_t>(count), cache.clear_colour);
        }
    }
}

} // namespace

TileCache::TileCache(int width, int height, TilePainter painter, const RenderContext& context)
    : width(width), height(height), columns(world_tiles::columns(width)), rows(world_tiles::rows(height)),
      painter(std::make_shared<const TilePainter>(std::move(painter))), slots(static_cast<size_t>(columns * rows)),
      clear_colour(context.clear_colour), style_code(world_tiles::current_style_code()) {
    // Comes last because start_worker reads the members; the parameter `painter` has been moved
    // from by now.
    worker = start_worker(*this, context);
}

WorldPixel TileCache::show_first_view(RenderContext& context, int scroll_x, int scroll_y) {
    const WorldPixel scroll = world_tiles::clamp_window(width, height, {scroll_x, scroll_y});
    const std::vector<size_t> view = tiles_in_view(*this, scroll);
    report_load_progress(0);
    int painted = 0;
    for (size_t i = 0; i < view.size(); ++i) {
        // Odd places go to the worker and even ones are painted here. Progress counts only the
        // latter: of 6 tiles with a willing worker it reaches 3/6, then jumps to 1 after the wait.
        if (i % 2 == 1 && request_tile(*this, view[i])) continue;
        render_tile_now(*this, context, view[i]);
        report_load_progress(static_cast<float>(++painted) / static_cast<float>(view.size()));
    }
    wait_for_requested(*this, view);
    report_load_progress(1);
    // Set before prepare_view, so that the first frame measures no motion.
    last_scroll = scroll;
    prepare_view(context, scroll[0], scroll[1]);
    return blit_window(context, scroll[0], scroll[1]);
}

// The order matters: outdated tiles go before replies are taken, so that old looks are rejected,
// and near tiles are stamped with the new frame number before drop_far_tiles compares it.
void TileCache::prepare_view(RenderContext& context, int scroll_x, int scroll_y) {
    ++frame;
    drop_outdated(*this, context);
    while (take_finished(*this, false)) {}
    const WorldPixel scroll = world_tiles::clamp_window(width, height, {scroll_x, scroll_y});
    follow_motion(*this, scroll);
    complete_view(*this, context, tiles_in_view(*this, scroll));
    const std::vector<size_t> near = tiles_ahead(*this, scroll);
    for (const size_t tile : near) slots[tile].last_near = frame;
    prefetch(*this, context, near);
    drop_far_tiles(*this);
}

WorldPixel TileCache::blit_window(RenderContext& context, int scroll_x, int scroll_y) const {
    const auto copy_rows = [&](WorldPixel window, int from, int to) {
        for (int row = from; row < to; ++row) copy_row(*this, context, window, row);
    };
    return world_tiles::show_window(context, width, height, {scroll_x, scroll_y}, copy_rows);
}

// All glints are drawn before any sprite, so that no tile's grass comes after the leaves of its
// neighbour. Tiles without a picture are skipped.
void TileCache::draw_overlays(RenderContext& context, WorldPixel window, float time) const {
    const std::vector<size_t> tiles = tiles_in_view(*this, window);
    for (const size_t tile : tiles) {
        const std::optional<Tile>& picture = slots[tile].picture;
        if (!picture) continue;
        world_tiles::draw_glints(*picture, picture->glints, blade_ramp_lit, blade_ramp_shaded, context, window, time);
    }
    for (const size_t tile : tiles) {
        const std::optional<Tile>& picture = slots[tile].picture;
        if (picture) world_tiles::draw_sprites(picture->sprites, context, window, time);
    }
}

// The limits are clamped to the world, so a rectangle wholly beyond an edge yields the tiles along
// that edge. As x1 is exclusive, x1 = 2 * TILE_WIDTH ends at column 1.
std::vector<size_t> TileCache::visible_tiles(int x0, int y0, int x1, int y1) const {
    const int first_column = std::min(std::max(x0, 0) / TILE_WIDTH, columns - 1);
    const int last_column = std::max(std::min(x1, width) - 1, 0) / TILE_WIDTH;
    const int first_row = std::min(std::max(y0, 0) / TILE_HEIGHT, rows - 1);
    const int last_row = std::max(std::min(y1, height) - 1, 0) / TILE_HEIGHT;
    std::vector<size_t> tiles;
    for (int row = first_row; row <= last_row; ++row) {
        for (int column = first_column; column <= last_column; ++column) {
            tiles.push_back(static_cast<size_t>(row * columns + column));
        }
    }
    return tiles;
}
