// A world too large to keep as one picture: only the tiles near the view are kept. What the view needs now is
// painted at once; what lies ahead of its motion is painted by a thread of the cache's own, "kp-stream".
//
// The bake shows the first view. Every frame then prepares the view, copies its window, and draws the grass and
// leaves over it, as for a WorldCanvas.
#pragma once

#include "engine/base/channel.h"
#include "engine/render/world_tiles.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

// Paints and bakes the whole world into a context that has just been cleared and whose camera stands on a tile.
// Both threads call it at the same time, and the cache's own thread may still be painting while the program ends:
// it only reads, what it holds or constants without a destructor.
using TilePainter = std::function<void(RenderContext&)>;

// One painted tile; the pixel index of its blades counts within the tile.
struct Tile : WorldLayers, WorldOverlays {
    uint32_t size = 0; // what it takes of the budget

    Tile() : WorldLayers(TILE_WIDTH, TILE_HEIGHT) {}
};

struct TileRequest {
    size_t tile = 0; // index: row by row
    WorldPixel origin{};
    uint32_t generation = 0;
    uint32_t clear_colour = 0;
};

struct TileReply {
    size_t tile = 0;
    uint32_t generation = 0;
    Tile picture;
};

struct TileWorker {
    Sender<TileRequest> requests;
    Receiver<TileReply> replies;
    int in_flight = 0; // requests not yet answered
};

struct TileSlot {
    std::optional<Tile> picture;
    bool requested = false; // from when it is asked for until it is dropped
    uint32_t last_near = 0; // the frame in which it was last near the view
};

struct TileCache {
    // --- The world ---
    int width = 0; // in pixels
    int height = 0;
    int columns = 0; // in tiles
    int rows = 0;
    std::shared_ptr<const TilePainter> painter;
    std::optional<TileWorker> worker; // without it, the cache paints every tile itself

    // --- The tiles ---
    std::vector<TileSlot> slots;
    uint32_t budget = 28 << 20; // bytes; beyond them, tiles far from the view are dropped
    uint32_t clear_colour = 0xFFFFFFFF; // the look they were painted with
    uint16_t style_code = 0;
    uint32_t generation = 0; // counts the changes of look
    Ramp blade_ramp_lit = BLADE_RAMP_LIT;
    Ramp blade_ramp_shaded = BLADE_RAMP_SHADED;

    // --- The view ---
    uint32_t frame = 0;
    std::optional<WorldPixel> last_scroll;
    Vec2 velocity; // smoothed, in pixels per frame

    // Starts the worker on a copy of the context. It ends by itself when the cache is dropped.
    TileCache(int width, int height, TilePainter painter, const RenderContext& context);

    // Paints the tiles of the first view on both threads, reports the progress, and copies the window.
    WorldPixel show_first_view(RenderContext& context, int scroll_x, int scroll_y);

    // Once in each frame, before anything is drawn: makes sure that the view's tiles are there, asks for those it
    // moves toward and drops what is far away. May paint on the context; its camera is kept.
    void prepare_view(RenderContext& context, int scroll_x, int scroll_y);
    // Copies the window at the scroll position into the frame; returns the origin that was used.
    WorldPixel blit_window(RenderContext& context, int scroll_x, int scroll_y) const;
    // Draws the grass and leaves in that window, and their shadows.
    void draw_overlays(RenderContext& context, WorldPixel window, float time) const;

    // The tiles that a rectangle of world pixels overlaps, row by row; x1 and y1 lie outside it.
    std::vector<size_t> visible_tiles(int x0, int y0, int x1, int y1) const;
};
