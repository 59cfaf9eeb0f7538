#include "engine/render/world_tiles.h"

#include "engine/base/core_worker.h"
#include "engine/base/number.h"
#include "engine/base/result.h"
#include "engine/render/render_settings.h"
#include "engine/render/wind.h"

#include <algorithm>
#include <cstring>

namespace {

// The screen position of the world's origin when a picture's middle shows it and (x, y) is the frame's corner.
void place_camera(RenderContext& context, int world_width, int world_height, int x, int y) {
    context.centre_x = static_cast<float>(world_width) * 0.5F - static_cast<float>(x);
    context.centre_y = static_cast<float>(world_height) * 0.5F - static_cast<float>(y);
}

// Whether a pixel of the tile's context lies in the part that is kept.
bool keeps(const world_tiles::Place& place, float x, float y) {
    const float u = x - TILE_MARGIN;
    const float v = y - TILE_MARGIN;
    return u >= 0 && v >= 0 && u < static_cast<float>(place.width) && v < static_cast<float>(place.height);
}

} // namespace

WorldLayers::WorldLayers(int width, int height)
    : colour(static_cast<size_t>(width) * static_cast<size_t>(height), 0xFFFFFFFF), depth(colour.size(), EMPTY_DEPTH),
      receiver_mask(colour.size()), ground_depth(colour.size(), EMPTY_DEPTH), baked_shadow_mask(colour.size()),
      material_ids(colour.size()) {}

void world_tiles::paint_tile(RenderContext& context, int world_width, int world_height, WorldPixel origin,
                             Paint paint) {
    context.clear();
    place_camera(context, world_width, world_height, origin[0] - TILE_MARGIN, origin[1] - TILE_MARGIN);
    paint(context);
}

void world_tiles::store_layers(const Place& place, const RenderContext& tile, WorldLayers& picture) {
    store_layer(place, tile.static_colour, picture.colour);
    store_layer(place, tile.static_depth, picture.depth);
    store_layer(place, tile.receiver_mask, picture.receiver_mask);
    store_layer(place, tile.ground_depth, picture.ground_depth);
    store_layer(place, tile.baked_shadow_mask, picture.baked_shadow_mask);
    store_layer(place, tile.material_ids, picture.material_ids);
}

WorldOverlays world_tiles::take_overlays(const Place& place, RenderContext& tile) {
    const int dx = place.origin[0] - TILE_MARGIN;
    const int dy = place.origin[1] - TILE_MARGIN;
    WorldOverlays taken;
    for (const Glint& blade : tile.glints) {
        if (!keeps(place, static_cast<float>(blade.x), static_cast<float>(blade.y))) continue;
        const int inside = (blade.y - TILE_MARGIN) * place.stride + blade.x - TILE_MARGIN;
        Glint& moved = taken.glints.emplace_back(blade);
        moved.x += dx;
        moved.y += dy;
        moved.pixel = static_cast<int32_t>(place.first) + inside;
    }
    for (AnimatedSprite& sprite : tile.sprites) { // moved, not copied: a forest has millions of fragments
        std::vector<Fragment> inside = std::move(sprite.fragments);
        std::erase_if(inside, [&](const Fragment& fragment) { return !keeps(place, fragment.x, fragment.y); });
        if (inside.empty()) continue;
        inside.shrink_to_fit();
        for (Fragment& fragment : inside) {
            fragment.x = static_cast<int16_t>(fragment.x + dx);
            fragment.y = static_cast<int16_t>(fragment.y + dy);
        }
        const Projected anchor = tile.project(sprite.x, sprite.y, sprite.z);
        // The seed stays: it drives the sway, and the parts of a cluster must move as one.
        const float shadow_radius = keeps(place, anchor.x, anchor.y) ? sprite.shadow_radius : 0;
        taken.sprites.push_back({std::move(inside), sprite.x, sprite.y, sprite.z, sprite.seed, shadow_radius});
    }
    tile.sprites.clear();
    return taken;
}

void world_tiles::copy_run(const WorldLayers& picture, size_t index, RenderContext& context, size_t pixel,
                           size_t count) {
    // Not std::copy_n: that is a memmove, which the handheld's library does without vectors.
    const auto copy = [=]<class T>(const std::vector<T>& from, Layer<T>& to) {
        std::memcpy(&to[pixel], &from[index], count * sizeof(T));
    };
    copy(picture.colour, context.frame_colour);
    copy(picture.depth, context.static_depth);
    copy(picture.depth, context.frame_depth);
    copy(picture.receiver_mask, context.receiver_mask);
    copy(picture.ground_depth, context.ground_depth);
    copy(picture.baked_shadow_mask, context.baked_shadow_mask);
    copy(picture.material_ids, context.material_ids);
}

WorldPixel world_tiles::clamp_window(int world_width, int world_height, WorldPixel scroll) {
    if (world_width < FRAME_WIDTH || world_height < FRAME_HEIGHT) stop_program("a world smaller than the frame");
    return {num::clamp(scroll[0], 0, world_width - FRAME_WIDTH),
            num::clamp(scroll[1], 0, world_height - FRAME_HEIGHT)};
}

WorldPixel world_tiles::show_window(RenderContext& context, int world_width, int world_height, WorldPixel scroll,
                                    CopyRows copy_rows) {
    const WorldPixel window = clamp_window(world_width, world_height, scroll);
    context.capsule_shadows.clear();
    context.frame_tags.fill(INK_FROM_PIXEL); // the tags of a large world aren't kept
    place_camera(context, world_width, world_height, window[0], window[1]);
    constexpr int HALF = FRAME_HEIGHT / 2;
    pixel_core::share_work([&] { copy_rows(window, 0, HALF); }, [&] { copy_rows(window, HALF, FRAME_HEIGHT); });
    return window;
}

void world_tiles::draw_glints(const WorldLayers& picture, const std::vector<Glint>& glints, const Ramp& lit,
                              const Ramp& shaded, RenderContext& context, WorldPixel window, float time) {
    const wind::Grass grass = {glints, picture.baked_shadow_mask.data(), lit, shaded};
    wind::draw_grass(context, grass, window[0], window[1], time, 1);
}

void world_tiles::draw_sprites(const std::vector<AnimatedSprite>& sprites, RenderContext& context, WorldPixel window,
                               float time) {
    // One cluster in six is enough to shade the ground under a tree.
    wind::draw_leaves(context, {.sprites = sprites, .shading = 6}, window[0], window[1], time);
}

uint16_t world_tiles::current_style_code() {
    return static_cast<uint16_t>(RENDER_SETTINGS.ink_pct | RENDER_SETTINGS.ink_tone << 8 |
                                 (RENDER_SETTINGS.classic_rim ? 0x1000 : 0));
}
