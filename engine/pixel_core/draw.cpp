#include "engine/pixel_core/draw.h"

#include "engine/pixel_core/pixel_core.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr uint32_t MISSING_COLOUR = 0xFF00FF;
constexpr int32_t FAR = 1 << 28; // pixels; sums of such places fit

// Both together decide whether a sprite glows while it flashes.
constexpr float GLOWING_FLASH = 0.5F;
constexpr float FLASH_GLOW = 90.0F;

float part_of(int32_t step, int32_t steps) { return static_cast<float>(step) / static_cast<float>(std::max(steps, 1)); }

template <class Change>
uint32_t each_channel(uint32_t colour, Change change) {
    const auto channel = [&](uint32_t byte) { return uint32_t{num::to_u8(change(static_cast<float>(byte & 0xFF)))}; };
    return channel(colour >> 16) << 16 | channel(colour >> 8) << 8 | channel(colour);
}

uint32_t whitened(uint32_t colour, float part, float brightness = 1) {
    part = num::clamp(part, 0.0F, 1.0F);
    return each_channel(colour, [=](float value) {
        value = std::fmin(value * brightness, 255.0F);
        return value + (255.0F - value) * part;
    });
}

// What a sprite's slots look like in one blit. Each colour is worked out when it is first met.
class Slots {
public:
    Slots(std::span<const uint32_t> colours, std::span<const uint8_t> emissions, const BlitOptions& options, bool glows)
        : colours_(colours), emissions_(emissions), options_(options) {
        if (glows && options.flash > GLOWING_FLASH) glow_ = num::to_u8(options.flash * FLASH_GLOW);
    }

    uint32_t colour(uint8_t slot) {
        uint32_t& made = made_[slot];
        if (made == 0) {
            const uint32_t base = slot <= colours_.size() ? colours_[slot - 1U] : MISSING_COLOUR;
            made = 0xFF000000 | whitened(base, options_.flash, options_.brightness);
        }
        return made;
    }
    uint8_t emission(uint8_t slot) const {
        return std::max(slot <= emissions_.size() ? emissions_[slot - 1U] : uint8_t{0}, glow_);
    }

private:
    std::span<const uint32_t> colours_;
    std::span<const uint8_t> emissions_;
    const BlitOptions& options_;
    uint8_t glow_ = 0;
    std::array<uint32_t, 256> made_{};
};

// The drawn cells along one side of a scaled sprite.
struct Side {
    int32_t start = 0; // world pixels
    int32_t size = 0;
    int32_t source_size = 0;
    float scale = 1;
    bool flip = false;

    // The sprite's column or row for a drawn cell; -1 outside.
    int32_t source(int32_t cell) const {
        if (cell < 0 || cell >= size) return -1;
        const int32_t place = num::to_i32((static_cast<float>(cell) + 0.5F) / scale);
        return num::clamp(flip ? source_size - 1 - place : place, 0, source_size - 1);
    }
    // The cells on a screen that starts at `scroll`, and `margin` more on either end.
    int32_t first_seen(int32_t scroll, int32_t margin) const { return std::max(scroll - start, -margin); }
    int32_t last_seen(int32_t scroll, int32_t screen, int32_t margin) const {
        return std::min(scroll + screen - start, size + margin);
    }
};

int32_t place(float value) { return num::clamp(num::round_to_i32(value), -FAR, FAR); }

int32_t drawn_size(uint32_t size, float scale) { return std::max(place(static_cast<float>(size) * scale), 1); }

struct SpritePlace {
    const CoreSprite& sprite;
    Side across;
    Side down;

    SpritePlace(const CoreSprite& what, float x, float y, const BlitOptions& options) : sprite(what) {
        const float scale_x = std::fmax(options.scale_x, 0.05F);
        const float scale_y = std::fmax(options.scale_y, 0.05F);
        const int32_t width = drawn_size(sprite.width, scale_x);
        const int32_t height = drawn_size(sprite.height, scale_y);
        across = {place(x - 0.5F * static_cast<float>(width)), width, static_cast<int32_t>(sprite.width), scale_x,
                  options.flip};
        down = {place(y) - height, height, static_cast<int32_t>(sprite.height), scale_y, false};
    }

    bool covers(int32_t column, int32_t row) const {
        const int32_t u = across.source(column);
        const int32_t v = down.source(row);
        return u >= 0 && v >= 0 && sprite.indices[static_cast<size_t>(v * across.source_size + u)] != 0;
    }
};

void draw_outline(PixelCore& core, const SpritePlace& at, const BlitOptions& options) {
    const GPixel pixel{.albedo = whitened(*options.outline, 0.6F * options.flash),
                       .layer = static_cast<uint8_t>(std::min(options.layer + 1, 255)),
                       .material = options.material};
    const int32_t last_row = at.down.last_seen(core.scroll_y, FRAME_HEIGHT, 1);
    const int32_t last_column = at.across.last_seen(core.scroll_x, FRAME_WIDTH, 1);
    for (int32_t row = at.down.first_seen(core.scroll_y, 1); row < last_row; ++row) {
        for (int32_t column = at.across.first_seen(core.scroll_x, 1); column < last_column; ++column) {
            if (at.covers(column, row)) continue;
            const bool touches = at.covers(column - 1, row) || at.covers(column + 1, row) ||
                                 at.covers(column, row - 1) || at.covers(column, row + 1);
            if (touches) core.plot(at.across.start + column, at.down.start + row, pixel);
        }
    }
}

int8_t mirrored(int8_t normal) { return static_cast<int8_t>(std::min(-normal, 127)); }

} // namespace

void PixelCore::stroke_polyline(std::span<const Vec2> points, uint32_t colour, float start_width, float end_width,
                                uint32_t edge_colour, uint8_t layer) {
    if (points.size() < 2) return;
    const auto segments = static_cast<float>(points.size() - 1);
    for (size_t k = 0; k + 1 < points.size(); ++k) {
        const int32_t steps = pixel_core::line_steps(std::fmax(length(points[k + 1] - points[k]), 0.5F) * 1.6F);
        for (int32_t step = 0; step <= steps; ++step) {
            const float t = part_of(step, steps);
            const Vec2 centre = mix(points[k], points[k + 1], t);
            const float width = mix(start_width, end_width, (static_cast<float>(k) + t) / segments);
            const float radius = std::fmax(width / 2.0F, 0.5F);
            const int32_t reach = num::to_i32(std::ceil(radius));
            for (int32_t i = -reach; i <= reach; ++i) {
                const bool edge = width > 1.5F && static_cast<float>(i) > 0.35F * radius;
                const int32_t y = num::round_to_i32(centre.y + static_cast<float>(i));
                for (int32_t j = -reach; j <= reach; ++j) {
                    if (static_cast<float>(i * i + j * j) > radius * radius + 0.25F) continue;
                    const int32_t x = num::round_to_i32(centre.x + static_cast<float>(j));
                    plot(x, y, {.albedo = edge ? edge_colour : colour,
                                .layer = layer,
                                .normal_x = num::to<int8_t>(static_cast<float>(j) / radius * 90.0F),
                                .normal_y = num::to<int8_t>(static_cast<float>(i) / radius * 90.0F)});
                }
            }
        }
    }
}

void PixelCore::blit_sprite(const CoreSprite& sprite, std::span<const uint32_t> colours,
                            std::span<const uint8_t> emissions, float x, float y, const BlitOptions& options) {
    if (sprite.width == 0 || sprite.height == 0) return;
    const SpritePlace at(sprite, x, y, options);
    if (options.outline) draw_outline(*this, at, options);

    // Every row shows the same columns of the sprite.
    std::array<int32_t, FRAME_WIDTH> columns;
    const int32_t first = at.across.first_seen(scroll_x, 0);
    const int32_t last = at.across.last_seen(scroll_x, FRAME_WIDTH, 0);
    for (int32_t column = first; column < last; ++column) {
        columns[static_cast<size_t>(column - first)] = at.across.source(column);
    }

    Slots slots(colours, emissions, options, true);
    const int32_t last_row = at.down.last_seen(scroll_y, FRAME_HEIGHT, 0);
    for (int32_t row = at.down.first_seen(scroll_y, 0); row < last_row; ++row) {
        const int32_t source_row = at.down.source(row) * at.across.source_size;
        for (int32_t column = first; column < last; ++column) {
            const auto source = static_cast<size_t>(source_row + columns[static_cast<size_t>(column - first)]);
            const uint8_t slot = sprite.indices[source];
            if (slot == 0) continue;
            const int8_t normal = sprite.normal_x[source];
            plot(at.across.start + column, at.down.start + row,
                 {.albedo = slots.colour(slot),
                  .layer = options.layer,
                  .normal_x = options.flip ? mirrored(normal) : normal,
                  .normal_y = sprite.normal_y[source],
                  .emission = slots.emission(slot),
                  .material = options.material,
                  .occluder = options.occluder});
        }
    }
}

void PixelCore::blit_sprite_rotated(const CoreSprite& sprite, std::span<const uint8_t> emissions, float x, float y,
                                    float angle, const BlitOptions& options) {
    if (std::fabs(angle) < 0.01F) return blit_sprite(sprite, ART_PALETTE, emissions, x, y, options);
    const auto width = static_cast<int32_t>(sprite.width);
    const auto height = static_cast<int32_t>(sprite.height);
    const Vec2 pivot{static_cast<float>(width) / 2.0F, static_cast<float>(height)};
    const int32_t reach = num::to_i32(std::ceil(length(Vec2{static_cast<float>(width), pivot.y}))) + 1;
    const float cosine = std::cos(angle);
    const float sine = std::sin(angle);
    Slots slots(ART_PALETTE, emissions, options, false);
    for (int32_t dy = -reach; dy <= reach; ++dy) {
        for (int32_t dx = -reach; dx <= reach; ++dx) {
            const float right = static_cast<float>(dx) + 0.5F;
            const float down = static_cast<float>(dy) + 0.5F;
            int32_t u = num::to_i32(num::floor(pivot.x + right * cosine + down * sine));
            const int32_t v = num::to_i32(num::floor(pivot.y + down * cosine - right * sine));
            if (options.flip) u = width - 1 - u;
            if (u < 0 || u >= width || v < 0 || v >= height) continue;
            const auto source = static_cast<size_t>(v * width + u);
            const uint8_t slot = sprite.indices[source];
            if (slot == 0) continue;
            const float normal_x = sprite.normal_x[source] * (options.flip ? -1.0F : 1.0F);
            const float normal_y = sprite.normal_y[source];
            plot(place(x) + dx, place(y) + dy,
                 {.albedo = slots.colour(slot),
                  .layer = options.layer,
                  .normal_x = pixel_core::to_normal(normal_x * cosine - normal_y * sine),
                  .normal_y = pixel_core::to_normal(normal_x * sine + normal_y * cosine),
                  .emission = slots.emission(slot),
                  .material = options.material,
                  .occluder = options.occluder});
        }
    }
}

void PixelCore::draw_rod(uint32_t colour, uint32_t thickness, uint8_t layer, float x0, float y0, float x1, float y1) {
    const Vec2 way{x1 - x0, y1 - y0};
    const float size = std::fmax(length(way), 0.5F);
    const Vec2 across{-way.y / size, way.x / size};
    const int32_t steps = pixel_core::line_steps(size * 1.6F);
    const float first_offset = 0.0F - static_cast<float>(thickness - 1) / 2.0F;
    for (int32_t step = 0; step <= steps; ++step) {
        const Vec2 centre = Vec2{x0, y0} + way * part_of(step, steps);
        for (int line = 0; line < (thickness == 1 ? 1 : 2); ++line) {
            const float offset = first_offset + static_cast<float>(line);
            const float side = offset < 0 ? -90.0F : 90.0F; // the two lines face away from each other
            const Vec2 at = centre + across * offset;
            plot(num::round_to_i32(at.x), num::round_to_i32(at.y),
                 {.albedo = colour,
                  .layer = layer,
                  .normal_x = num::to<int8_t>(across.x * side),
                  .normal_y = num::to<int8_t>(across.y * side - 20.0F)});
        }
    }
}

void PixelCore::fill_bevel_rect(int32_t x, int32_t y, int32_t w, int32_t h, uint32_t colour, BevelProfile profile,
                                uint8_t layer, uint8_t emission, uint8_t material) {
    for (int32_t row = 0; row < h; ++row) {
        for (int32_t column = 0; column < w; ++column) {
            const pixel_core::Bend normal = pixel_core::bend(profile, 1, column, row, w, h);
            plot(x + column, y + row,
                 {.albedo = colour,
                  .layer = layer,
                  .normal_x = normal.x,
                  .normal_y = normal.y,
                  .emission = emission,
                  .material = material});
        }
    }
}

void PixelCore::fill_ellipse(int32_t cx, int32_t cy, int32_t rx, int32_t ry, uint32_t colour, uint8_t layer,
                             uint8_t emission, uint8_t material) {
    for (int32_t i = -ry; i <= ry; ++i) {
        for (int32_t j = -rx; j <= rx; ++j) {
            const float right = static_cast<float>(j) / static_cast<float>(rx);
            const float down = static_cast<float>(i) / static_cast<float>(ry);
            if (!(right * right + down * down <= 1.0F)) continue;
            plot(cx + j, cy + i,
                 {.albedo = colour,
                  .layer = layer,
                  .normal_x = pixel_core::to_normal(right * 105.0F),
                  .normal_y = pixel_core::to_normal(down * 105.0F),
                  .emission = emission,
                  .material = material});
        }
    }
}

void PixelCore::draw_line(uint32_t colour, uint8_t layer, uint8_t emission, float x0, float y0, float x1, float y1,
                          float width, uint8_t material) {
    const bool thin = width <= 0.65F;
    const int32_t reach = thin ? 0 : num::to_i32(std::ceil(width));
    GPixel pixel{.albedo = colour, .layer = layer, .normal_y = -40, .emission = emission, .material = material};
    pixel_core::walk_line({x0, y0}, {x1, y1}, [&](int32_t x, int32_t y) {
        if (thin) return plot(x, y, pixel);
        for (int32_t i = -reach; i <= reach; ++i) {
            for (int32_t j = -reach; j <= reach; ++j) {
                if (static_cast<float>(i * i + j * j) > width * width) continue;
                pixel.normal_x = static_cast<int8_t>(num::clamp(j * 40, -127, 127));
                pixel.normal_y = static_cast<int8_t>(num::clamp(i * 40, -127, 127));
                plot(x + j, y + i, pixel);
            }
        }
    });
}
