#include "engine/render/world_canvas.h"

#include "engine/base/core_worker.h"
#include "engine/render/load_progress.h"
#include "engine/render/screen_passes.h"

#include <algorithm>
#include <iterator>
#include <mutex>

using world_tiles::Paint;

namespace {

template <class T>
void append(std::vector<T>& list, std::vector<T>&& more) {
    list.insert(list.end(), std::make_move_iterator(more.begin()), std::make_move_iterator(more.end()));
}

// The tiles of one canvas while two threads may paint them.
struct TileRender {
    WorldCanvas& canvas;
    Paint paint;
    std::vector<WorldPixel> origins;
    std::vector<WorldOverlays> overlays; // of each tile
    RenderContext* last = nullptr;       // the context in which the last tile stands
    std::mutex lock;                     // guards the canvas, the overlays and the count
    size_t done = 0;

    TileRender(WorldCanvas& world, RenderContext& context, Paint painter)
        : canvas(world), paint(painter), origins(world.clear(context.clear_colour)), overlays(origins.size()) {}
};

void render_tile(TileRender& render, RenderContext& context, size_t index) {
    const WorldPixel origin = render.origins[index];
    world_tiles::paint_tile(context, render.canvas.width, render.canvas.height, origin, render.paint);
    const std::lock_guard guard(render.lock);
    render.overlays[index] = render.canvas.store_tile(context, origin);
    if (index + 1 == render.origins.size()) render.last = &context;
    ++render.done;
    report_load_progress(static_cast<float>(render.done) / static_cast<float>(render.origins.size()));
}

void replace_clear_colour(std::vector<uint32_t>& colours, const std::vector<float>& depth, uint32_t from,
                          uint32_t to) {
    for (size_t i = 0; i < colours.size(); ++i) {
        if (depth[i] < EMPTY_BELOW || colours[i] == from) colours[i] = to;
    }
}

} // namespace

WorldCanvas::WorldCanvas(int width, int height)
    : WorldLayers(width, height), uninked_colour(colour.size(), 0xFFFFFFFF), tags(colour.size()), width(width),
      height(height), style_code(world_tiles::current_style_code()) {
    glints.reserve(2048);
    sprites.reserve(2048);
}

std::vector<WorldPixel> WorldCanvas::clear(uint32_t new_clear_colour) {
    clear_colour = new_clear_colour;
    style_code = world_tiles::current_style_code();
    std::ranges::fill(colour, clear_colour);
    std::ranges::fill(uninked_colour, clear_colour);
    std::ranges::fill(depth, EMPTY_DEPTH);
    std::ranges::fill(ground_depth, EMPTY_DEPTH);
    std::ranges::fill(tags, INK_FROM_PIXEL);
    std::ranges::fill(receiver_mask, uint8_t{0});
    std::ranges::fill(baked_shadow_mask, uint8_t{0});
    std::ranges::fill(material_ids, uint8_t{0});
    glints.clear();
    sprites.clear();
    report_load_progress(0);

    std::vector<WorldPixel> origins;
    for (int y = 0; y < height; y += TILE_HEIGHT) {
        for (int x = 0; x < width; x += TILE_WIDTH) origins.push_back({x, y});
    }
    return origins;
}

WorldOverlays WorldCanvas::store_tile(RenderContext& tile, WorldPixel origin) {
    const world_tiles::Place place{
        .origin = origin,
        .width = std::min(width - origin[0], TILE_WIDTH),
        .height = std::min(height - origin[1], TILE_HEIGHT),
        .first = static_cast<size_t>(origin[1]) * static_cast<size_t>(width) + static_cast<size_t>(origin[0]),
        .stride = width,
    };
    world_tiles::store_layers(place, tile, *this);
    world_tiles::store_layer(place, tile.uninked_colour, uninked_colour);
    world_tiles::store_layer(place, tile.static_tags, tags);
    return world_tiles::take_overlays(place, tile);
}

void WorldCanvas::refresh_style(uint32_t new_clear_colour) {
    if (new_clear_colour != clear_colour) {
        replace_clear_colour(uninked_colour, depth, clear_colour, new_clear_colour);
        replace_clear_colour(colour, depth, clear_colour, new_clear_colour);
        clear_colour = new_clear_colour;
    }
    const uint16_t current = world_tiles::current_style_code();
    if (current == style_code) return;
    colour = uninked_colour;
    const InkLayers layers{.depth = depth.data(), .tags = tags.data(), .width = width, .height = height};
    for (int i = 0; i < ink_sweeps; ++i) draw_ink_outlines(colour.data(), layers);
    style_code = current;
}

void world_canvas::render_tiles(WorldCanvas& canvas, RenderContext& context, Paint paint, bool two_threads) {
    TileRender render(canvas, context, paint);
    if (two_threads) {
        RenderContext other = context;
        pixel_core::share_items(render.origins.size(), [&](size_t index, bool on_helper) {
            render_tile(render, on_helper ? other : context, index);
        });
        // The context ends on the same picture whatever the number of threads.
        if (render.last == &other) context = std::move(other);
    } else {
        for (size_t i = 0; i < render.origins.size(); ++i) render_tile(render, context, i);
    }
    for (WorldOverlays& tile : render.overlays) {
        append(canvas.glints, std::move(tile.glints));
        append(canvas.sprites, std::move(tile.sprites));
    }
}

void world_canvas::draw_overlays(const WorldCanvas& canvas, RenderContext& context, WorldPixel window, float time) {
    world_tiles::draw_glints(canvas, canvas.glints, canvas.blade_ramp_lit, canvas.blade_ramp_shaded, context, window,
                             time);
    world_tiles::draw_sprites(canvas.sprites, context, window, time);
}

WorldPixel RenderContext::show_world_window(const WorldCanvas& canvas, int scroll_x, int scroll_y) {
    const auto copy_rows = [&](WorldPixel window, int from, int to) {
        for (int row = from; row < to; ++row) {
            const size_t index = static_cast<size_t>(window[1] + row) * static_cast<size_t>(canvas.width) +
                                 static_cast<size_t>(window[0]);
            world_tiles::copy_run(canvas, index, *this, static_cast<size_t>(row * FRAME_WIDTH), FRAME_WIDTH);
        }
    };
    return world_tiles::show_window(*this, canvas.width, canvas.height, {scroll_x, scroll_y}, copy_rows);
}
