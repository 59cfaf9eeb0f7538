#include "engine/scene/layered.h"

#include "engine/pixel_core/pixel_core.h"
#include "engine/scene/host.h"
#include "engine/scene/spec.h"
#include "engine/ui/font.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace scene {
namespace {

constexpr size_t MAX_PALETTE = 256; // the first is the empty pixel
constexpr RGB SPRITE_INK{22, 20, 32};

// Calls `write(x, y)` for the pixels of the block where this layer is not below what is there.
template <class Write>
void put_block(WorldTarget& target, int32_t x0, int32_t y0, int32_t x1, int32_t y1, uint8_t layer, Write write) {
    x0 = std::max(x0, 0);
    x1 = std::min(x1, FRAME_WIDTH);
    y1 = std::min(y1, FRAME_HEIGHT);
    for (int32_t y = std::max(y0, 0); y < y1; ++y) {
        for (int32_t x = x0; x < x1; ++x) {
            uint8_t& highest = target.layers.at(x, y);
            if (highest > layer) continue;
            highest = layer;
            write(x, y);
        }
    }
}

void put_voxel_pixel(VoxelViewCache& view, int32_t x, int32_t y, uint8_t layer, uint8_t palette_index) {
    const size_t pixel = static_cast<size_t>(y) * view.width + static_cast<size_t>(x);
    view.value[pixel] = palette_index;
    view.face[pixel] = 0;
    view.shade[pixel] = 255;
    view.depth[pixel] = static_cast<uint16_t>(1025 + 3 * layer);
}

} // namespace

// --- Bake and frame ---

void keep_baked_target(WorldTarget& target) {
    target.baked_layers = target.layers;
    target.baked_lights = target.lights.size();
    target.baked_colors = target.palette.colors.size();
    if (target.canvas) target.baked_canvas = std::make_shared<Canvas>(*target.canvas);
    target.baked_view = target.view.cache;
}

void restore_baked_target(WorldTarget& target) {
    target.layers = target.baked_layers;
    target.lights.resize(target.baked_lights);
    target.drawing = true;
    if (target.canvas) *target.canvas = *target.baked_canvas;
    target.view.cache = target.baked_view;

    VoxelPalette& palette = target.palette;
    for (size_t i = target.baked_colors; i < palette.colors.size(); ++i) {
        target.palette_places.erase(colour::rgb(palette.colors[i]));
    }
    palette.colors.resize(target.baked_colors);
    palette.materials.resize(target.baked_colors);
}

// --- Colours ---

Result<uint8_t> palette_index(WorldTarget& target, uint32_t color) {
    if (target.engine != RenderEngine::voxel) return 0;
    const RGB rgb = colour::unpacked(color);
    const auto known = target.palette_places.find(colour::rgb(rgb));
    if (known != target.palette_places.end()) return known->second;
    if (target.palette.colors.size() >= MAX_PALETTE) return fail("Vudav Orizo: max 255 distinct colours per frame");
    const auto place = static_cast<uint8_t>(target.palette.colors.size());
    target.palette.colors.push_back(rgb);
    target.palette.materials.push_back(0);
    target.palette_places.emplace(colour::rgb(rgb), place);
    return place;
}

Result<LayeredPaint> layered_paint(WorldTarget& target, RGB color) {
    const uint8_t place = TRY(palette_index(target, colour::rgb(color)));
    return LayeredPaint{.color = colour::rgb(color), .palette_index = place};
}

// --- Pixels ---

void put_layered_pixel(WorldTarget& target, int32_t x, int32_t y, uint8_t layer, const LayeredPaint& paint) {
    if (inside_frame(x, y)) put_layered_block(target, x, y, x + 1, y + 1, layer, paint);
}

void put_layered_block(WorldTarget& target, int32_t x0, int32_t y0, int32_t x1, int32_t y1, uint8_t layer,
                       const LayeredPaint& paint) {
    switch (target.engine) {
    case RenderEngine::context: return;
    case RenderEngine::stack: {
        Canvas& canvas = *target.canvas;
        const uint32_t pixel = paint.color | colour::OPAQUE;
        put_block(target, x0, y0, x1, y1, layer, [&](int32_t x, int32_t y) { canvas.at(x, y) = pixel; });
        return;
    }
    case RenderEngine::voxel: {
        VoxelViewCache& view = *target.view.cache;
        put_block(target, x0, y0, x1, y1, layer,
                  [&](int32_t x, int32_t y) { put_voxel_pixel(view, x, y, layer, paint.palette_index); });
        return;
    }
    case RenderEngine::core: {
        PixelCore& core = *target.core;
        const GPixel pixel{.albedo = colour::swap_red_blue(paint.color) | colour::OPAQUE,
                           .layer = static_cast<uint8_t>(255 - layer), // the engine counts from the viewer on
                           .normal_x = paint.normal_x,
                           .normal_y = paint.normal_y};
        if (target.drawing) {
            put_block(target, x0, y0, x1, y1, layer, [&](int32_t x, int32_t y) { core.plot(x, y, pixel); });
        } else {
            CoreLayer& world = core.layers.front();
            put_block(target, x0, y0, x1, y1, layer, [&](int32_t x, int32_t y) { world.plot(x, y, pixel); });
        }
        return;
    }
    }
}

// --- Sprites ---

namespace {

// A sprite where it is drawn. The cells around it count as open ones.
struct PlacedSprite {
    const SpriteSpec& sprite;
    int32_t width = 0;
    int32_t height = 0;
    int32_t left = 0;
    int32_t top = 0;
    int32_t scale = 1;
    bool mirror = false;

    size_t index(int32_t column, int32_t row) const { return static_cast<size_t>(row * width + column); }
    bool opaque(int32_t column, int32_t row) const {
        return column >= 0 && column < width && row >= 0 && row < height && sprite.cells[index(column, row)].opaque;
    }
    bool is_edge(int32_t column, int32_t row) const {
        return !opaque(column, row) && (opaque(column - 1, row) || opaque(column + 1, row) ||
                                        opaque(column, row - 1) || opaque(column, row + 1));
    }
    bool is_visible() const {
        return left < FRAME_WIDTH + scale && top < FRAME_HEIGHT + scale && left + width * scale > -scale &&
               top + height * scale > -scale;
    }
    void fill(WorldTarget& target, int32_t column, int32_t row, uint8_t layer, const LayeredPaint& paint) const {
        const int32_t x = left + (mirror ? width - 1 - column : column) * scale;
        const int32_t y = top + row * scale;
        put_layered_block(target, x, y, x + scale, y + scale, layer, paint);
    }
};

Result<> put_outline(WorldTarget& target, const PlacedSprite& placed, uint8_t layer) {
    const LayeredPaint ink = TRY(layered_paint(target, SPRITE_INK));
    for (int32_t row = -1; row <= placed.height; ++row) {
        for (int32_t column = -1; column <= placed.width; ++column) {
            if (placed.is_edge(column, row)) placed.fill(target, column, row, layer, ink);
        }
    }
    return {};
}

Result<> put_cells(WorldTarget& target, const PlacedSprite& placed, uint8_t layer) {
    for (int32_t row = 0; row < placed.height; ++row) {
        for (int32_t column = 0; column < placed.width; ++column) {
            if (!placed.opaque(column, row)) continue;
            const size_t cell = placed.index(column, row);
            LayeredPaint paint = TRY(layered_paint(target, placed.sprite.cells[cell].color));
            const auto [normal_x, normal_y] = placed.sprite.normals[cell];
            paint.normal_x = placed.mirror ? static_cast<int8_t>(std::min(-normal_x, 127)) : normal_x;
            paint.normal_y = normal_y;
            placed.fill(target, column, row, layer, paint);
        }
    }
    return {};
}

} // namespace

Result<> put_layered_sprite(WorldTarget& target, const SpriteSpec& sprite, int32_t x, int32_t y, int32_t scale,
                            uint8_t layer, bool mirror) {
    const auto width = static_cast<int32_t>(sprite.width);
    const auto height = static_cast<int32_t>(sprite.height);
    const PlacedSprite placed{sprite, width, height, x - width * scale / 2, y - height * scale / 2, scale, mirror};
    if (!placed.is_visible()) return {};
    if (sprite.outline) {
        if (const Result<> drawn = put_outline(target, placed, layer > 0 ? layer - 1 : 0); !drawn) return drawn;
    }
    return put_cells(target, placed, layer);
}

// --- Camera and captions ---

Vec3 turn_world_point(const SceneHost& host, Vec3 point) {
    const float turn = host.camera ? host.camera->turn : 0.0F;
    if (turn == 0 || !host.world()) return point;
    const RenderEngine engine = host.world()->engine;
    const float away = point.z - 128;
    if (engine == RenderEngine::core) return {point.x + away * turn, point.y, point.z};

    const float across = point.x - 180;
    const float cosine = std::cos(turn);
    const float sine = std::sin(turn);
    const float nearer = across * sine + away * (cosine - 1);
    const float pitch = engine == RenderEngine::stack ? 0.56F : 0.5F;
    return {180 + across * cosine - away * sine, point.y + pitch * nearer, point.z + nearer};
}

uint64_t caption_glyph(char32_t character) {
    if (character >= U'a' && character <= U'z') character -= U'a' - U'A';
    constexpr uint64_t GLYPH_COLUMNS = 0x1F1F1F1F1F1F1F1F;
    const uint64_t glyph = font::glyph_bits(character) & GLYPH_COLUMNS;
    return glyph | glyph << 1; // strokes two pixels wide
}

} // namespace scene
