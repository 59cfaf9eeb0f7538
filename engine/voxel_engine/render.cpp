#include "engine/voxel_engine/render.h"

#include "engine/base/number.h"
#include "engine/base/result.h"
#include "engine/base/vec.h"
#include "engine/render/math.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstring>

namespace voxel {

void splat(VoxelViewCache& cache, const VoxelRect& rect, const VisibleVoxel& voxel, int sx, int sy, int depth,
           bool sunlit) {
    const auto near = static_cast<uint16_t>(std::clamp(depth, 0, 65535));
    const auto shade = static_cast<uint8_t>(voxel.shade | (sunlit ? 0x80 : 0));
    const uint8_t top = voxel.faces & 1 ? 0 : voxel.faces & 4 ? 2 : 1;
    const std::array<uint8_t, 4> faces = {top, top, 2, 1};
    for (int i = 0; i < 4; ++i) {
        const int x = sx + (i & 1);
        const int y = sy + (i >> 1);
        if (x < rect.x0 || x >= rect.x1 || y < rect.y0 || y >= rect.y1) continue;
        const size_t pixel = static_cast<size_t>(y) * cache.width + static_cast<size_t>(x);
        if (near < cache.depth[pixel]) continue;
        cache.depth[pixel] = near;
        cache.value[pixel] = voxel.value;
        cache.face[pixel] = faces[static_cast<size_t>(i)];
        cache.shade[pixel] = shade;
    }
}

namespace {

// Where the turned world's first voxel lies on the screen.
struct Origin {
    int x;
    int y;
};

class Watch {
public:
    double lap() {
        const auto now = std::chrono::steady_clock::now();
        const std::chrono::duration<double, std::micro> passed = now - last_;
        last_ = now;
        return passed.count();
    }

private:
    std::chrono::steady_clock::time_point last_ = std::chrono::steady_clock::now();
};

void copy_row(VoxelViewCache& window, size_t to, const VoxelViewCache& cache, size_t from, size_t count) {
    std::memcpy(&window.value[to], &cache.value[from], count);
    std::memcpy(&window.face[to], &cache.face[from], count);
    std::memcpy(&window.shade[to], &cache.shade[from], count);
    std::memcpy(&window.depth[to], &cache.depth[from], count * sizeof(uint16_t));
}

void copy_window(VoxelViewCache& window, const VoxelViewCache& cache, int scroll_x, int scroll_y) {
    const auto width = static_cast<int>(cache.width);
    const int first = std::max(0, -scroll_x);
    const int end = std::min(FRAME_WIDTH, width - scroll_x);
    for (int y = 0; y < FRAME_HEIGHT; ++y) {
        const size_t row = static_cast<size_t>(y) * FRAME_WIDTH;
        const int source = y + scroll_y;
        const bool whole = first == 0 && end == FRAME_WIDTH;
        const bool there = source >= 0 && source < static_cast<int>(cache.height) && first < end;
        if (!there || !whole) {
            std::memset(&window.value[row], 0, FRAME_WIDTH);
            std::memset(&window.depth[row], 0, FRAME_WIDTH * sizeof(uint16_t));
        }
        if (!there) continue;
        const size_t from = static_cast<size_t>(source) * cache.width + static_cast<size_t>(scroll_x + first);
        copy_row(window, row + static_cast<size_t>(first), cache, from, static_cast<size_t>(end - first));
    }
}

void draw_object(VoxelViewCache& window, const VoxelVolume& volume, const VoxelObject& object, Origin origin) {
    constexpr VoxelRect FRAME{0, 0, FRAME_WIDTH, FRAME_HEIGHT};
    for (const VisibleVoxel& voxel : volume.visible(object.chunk, object.rotation)) {
        const int x = object.x + voxel.x;
        const int y = object.y + voxel.y;
        const int z = object.z + voxel.z;
        const int sx = x - z + origin.x;
        const int sy = origin.y + ((x + z) >> 1) - y;
        if (sx < -2 || sx >= FRAME_WIDTH || sy < -2 || sy >= FRAME_HEIGHT) continue;
        splat(window, FRAME, voxel, sx, sy, x + y + z + 1, true);
    }
}

// --- Lights ---

void clear_lights(VoxelFrame& frame) {
    for (const VoxelRect& rect : frame.light_rects) {
        for (Layer<uint16_t>& layer : frame.light) {
            for (int y = rect.y0; y < rect.y1; ++y) {
                uint16_t* row = &layer.at(rect.x0, y);
                std::fill(row, row + (rect.x1 - rect.x0), 0);
            }
        }
    }
    frame.light_rects.clear();
}

void add_light_at(VoxelFrame& frame, int px, int py, const std::array<uint16_t, 3>& amount) {
    for (size_t channel = 0; channel < 3; ++channel) {
        for (const int offset : {0, 1, FRAME_WIDTH, FRAME_WIDTH + 1}) { // a block of 2x2
            const auto pixel = static_cast<size_t>(py * FRAME_WIDTH + px + offset);
            if (pixel >= FRAME_PIXELS) continue;
            uint16_t& light = frame.light[channel][pixel];
            light = static_cast<uint16_t>(std::min(light + amount[channel], 65535));
        }
    }
}

void add_light(VoxelFrame& frame, const VoxelLight& light, Origin origin) {
    const float cx = static_cast<float>(origin.x) + light.x - light.z;
    const float cy = static_cast<float>(origin.y) + (light.x + light.z) / 2 - light.height;
    const auto span = [](float from, float to, int size) {
        return std::pair(std::clamp(num::to_i32(from), 0, size), std::clamp(num::to_i32(to), 0, size));
    };
    const auto [left, right] = span(cx - 2 * light.radius, cx + 2 * light.radius, FRAME_WIDTH);
    const auto [top, bottom] = span(cy - 1.6F * light.radius, cy + 1.6F * light.radius, FRAME_HEIGHT);
    if (left >= right || top >= bottom) return;
    const int x0 = left & ~1;
    const int y0 = top & ~1;
    frame.light_rects.push_back({x0, y0, std::min(right, FRAME_WIDTH - 1) + 1, std::min(bottom, FRAME_HEIGHT - 1) + 1});

    const float reach = light.radius * light.radius;
    for (int py = y0; py < bottom; py += 2) {
        for (int px = x0; px < right; px += 2) {
            const size_t pixel = static_cast<size_t>(py) * FRAME_WIDTH + static_cast<size_t>(px);
            if (frame.window.value[pixel] == 0) continue;
            // The pixel's voxel, from its depth and its place on the screen.
            const auto depth = static_cast<float>(frame.window.depth[pixel] - 1);
            const auto u = static_cast<float>(px - origin.x);
            const auto w = static_cast<float>(py - origin.y);
            const float s = (depth + w) * (2.0F / 3);
            const float dx = (s + u) / 2 - light.x;
            const float dz = (s - u) / 2 - light.z;
            const float dy = depth - s - light.height;
            const float distance = dy * dy + dx * dx + dz * dz;
            if (!(distance < reach)) continue;
            const float near = 1 - distance / reach;
            const auto amount = [f = near * near](float colour) { return num::to<uint16_t>(f * colour * 255); };
            add_light_at(frame, px, py, {amount(light.colour[0]), amount(light.colour[1]), amount(light.colour[2])});
        }
    }
}

// --- Colours ---

// How much of the sun the +x and the +z side get, by view: the sun stands still while the view turns.
constexpr std::array<std::array<float, 2>, 4> SIDE_SUN = {
    {{0.306F, 0.522F}, {0.522F, 0.738F}, {0.738F, 0.522F}, {0.522F, 0.306F}}};

float colour_factor(uint8_t material, float sun, float ambient, int face, bool sunlit, int rotation) {
    if (material == voxel_material::EMISSIVE) return 1.25F;
    const bool soft = material == voxel_material::SPARKLE;
    const float shadow = soft ? 0.38F + 0.6F * ambient : ambient;
    if (!sunlit) return shadow;
    if (face == 0) return shadow + (soft ? 0.45F : 0.9F) * sun;
    const float side = SIDE_SUN[static_cast<size_t>(rotation & 3)][static_cast<size_t>(face - 1)];
    return shadow + (soft ? 0.5F : 1.0F) * side * sun;
}

void fill_colour_table(VoxelFrame& frame, const VoxelPalette& palette, const VoxelStyle& style, int rotation) {
    frame.colours.resize(palette.colors.size() * 6);
    for (size_t i = 0; i < palette.colors.size(); ++i) {
        const std::array<uint8_t, 3> colour = {palette.colors[i].r, palette.colors[i].g, palette.colors[i].b};
        for (size_t entry = 0; entry < 6; ++entry) {
            for (size_t channel = 0; channel < 3; ++channel) {
                const float factor = colour_factor(palette.materials[i], style.sun[channel], style.ambient[channel],
                                                   static_cast<int>(entry / 2), entry % 2 == 1, rotation);
                const float value = static_cast<float>(colour[channel]) * factor;
                frame.colours[i * 6 + entry][channel] = num::to<uint16_t>(num::clamp(value, 0.0F, 1023.0F));
            }
        }
    }
}

void fill_row_colours(VoxelFrame& frame, const VoxelStyle& style) {
    for (size_t y = 0; y < frame.row_colours.size(); ++y) {
        const float t = static_cast<float>(y) / 279;
        const auto blend = [&](uint8_t top, uint8_t bottom) {
            return uint32_t{num::to_u8(mix(static_cast<float>(top), static_cast<float>(bottom), t))};
        };
        frame.row_colours[y] = colour::pixel(blend(style.sky_top.r, style.sky_bottom.r),
                                             blend(style.sky_top.g, style.sky_bottom.g),
                                             blend(style.sky_top.b, style.sky_bottom.b));
    }
}

void fill_thresholds(VoxelFrame& frame, float strength) {
    if (std::fabs(strength - frame.threshold_strength) <= 0.0001F) return;
    frame.threshold_strength = strength;
    const float s = std::fmax(strength, 0.001F);
    for (size_t k = 0; k < frame.thresholds.size(); ++k) {
        const float wanted = (static_cast<float>(k) + 0.5F) / 16;
        frame.thresholds[k] = 255;
        for (int b = 0; b < 256; ++b) {
            if (!(std::fmax(0.5F - (0.5F - static_cast<float>(b) / 510) / s, 0.0F) > wanted)) continue;
            frame.thresholds[k] = static_cast<uint16_t>(std::max(b - 1, 0));
            break;
        }
    }
}

// --- Composing ---

struct Clocks {
    int stripes;
    int shimmer;
    uint32_t sparkle;
};

using Pixel = std::array<int, 3>;

void add_effect(Pixel& colour, uint8_t material, uint8_t face, int x, int y, const Clocks& clocks) {
    const auto add = [&](int r, int g, int b) { colour = {colour[0] + r, colour[1] + g, colour[2] + b}; };
    if (material == voxel_material::STRIPES) {
        if (((x + clocks.stripes + 3 * (y / 2)) & 14) == 0) add(28, 34, 40);
    } else if (material == voxel_material::SHIMMER) {
        if (((((5 * x) & 7) * 3 + y - clocks.shimmer) & 15) <= 2) add(60, 66, 64);
    } else if (material == voxel_material::SPARKLE && face == 0) {
        const uint32_t hash =
            static_cast<uint32_t>(x) * 73856093 ^ (static_cast<uint32_t>(y) * 19349663 ^ clocks.sparkle);
        if (hash % 97 == 0) add(90, 90, 90);
    }
}

uint32_t reduce(const CorePalette& palette, const Pixel& colour, uint16_t threshold) {
    const size_t index = static_cast<size_t>(colour[0] >> 3 << 10 | colour[1] >> 3 << 5 | colour[2] >> 3);
    const PaletteMatch& match = palette.nearest_table[index];
    return palette.canvas_colors[threshold >= match.mix ? match.nearest : match.second];
}

std::array<bool, FRAME_HEIGHT> lit_rows(const VoxelFrame& frame) {
    std::array<bool, FRAME_HEIGHT> lit{};
    for (const VoxelRect& rect : frame.light_rects) {
        for (int y = rect.y0; y < rect.y1; ++y) lit[static_cast<size_t>(y)] = true;
    }
    return lit;
}

void compose(const VoxelFrame& frame, const VoxelPalette& colours, const CorePalette* palette, float time,
             Canvas& out) {
    const Clocks clocks{num::to_i32(time * 6), num::to_i32(time * 40), static_cast<uint32_t>(num::to_i32(time * 4))};
    const std::array<bool, FRAME_HEIGHT> lit = lit_rows(frame);
    size_t pixel = 0;
    for (int y = 0; y < FRAME_HEIGHT; ++y) {
        const auto row = static_cast<size_t>(y);
        for (int x = 0; x < FRAME_WIDTH; ++x, ++pixel) {
            const uint8_t value = frame.window.value[pixel];
            if (value == 0) {
                out[pixel] = frame.background ? (*frame.background)[pixel] : frame.row_colours[row];
                continue;
            }
            const uint8_t shade = frame.window.shade[pixel];
            const uint8_t face = frame.window.face[pixel];
            const uint8_t material = colours.materials[value];
            const VoxelColour& entry = frame.colours[value * 6U + face * 2U + (shade >> 7)];
            Pixel colour = {entry[0], entry[1], entry[2]};
            if (material != voxel_material::EMISSIVE && material != voxel_material::SPARKLE) {
                for (int& channel : colour) channel = channel * (shade & 127) >> 7;
            }
            if (material >= voxel_material::STRIPES) add_effect(colour, material, face, x, y, clocks);
            if (lit[row]) {
                const RGB base = colours.colors[value];
                colour[0] += frame.light[0][pixel] * base.r >> 8;
                colour[1] += frame.light[1][pixel] * base.g >> 8;
                colour[2] += frame.light[2][pixel] * base.b >> 8;
            }
            for (int& channel : colour) channel = std::min(channel, 255);
            out[pixel] = palette != nullptr
                             ? reduce(*palette, colour, frame.thresholds[math::BAYER[y & 3][x & 3]])
                             : colour::pixel(static_cast<uint32_t>(colour[0]), static_cast<uint32_t>(colour[1]),
                                             static_cast<uint32_t>(colour[2]));
        }
    }
}

} // namespace

void render_frame(VoxelRenderStats& stats, VoxelFrame& frame, const VoxelVolume& volume, const VoxelView& view,
                  float time, int scroll_x, int scroll_y, std::span<const VoxelObject> objects,
                  std::span<const VoxelLight> lights, const VoxelStyle& style, const CorePalette* palette,
                  Canvas& out) {
    if (!view.cache) stop_program("current view cache");
    Watch watch;
    copy_window(frame.window, *view.cache, scroll_x, scroll_y);
    stats.copy = watch.lap();

    const Origin origin{view.origin_x - scroll_x, view.origin_y - scroll_y};
    for (const VoxelObject& object : objects) draw_object(frame.window, volume, object, origin);
    stats.models = watch.lap();

    clear_lights(frame);
    for (const VoxelLight& light : lights) add_light(frame, light, origin);
    stats.lights = watch.lap();

    fill_colour_table(frame, volume.palette, style, view.rotation);
    fill_row_colours(frame, style);
    if (palette != nullptr) fill_thresholds(frame, style.dither);
    compose(frame, volume.palette, palette, time, out);
    stats.compose = watch.lap();
}

} // namespace voxel

namespace voxel_cart {

void paint_sky_band(std::vector<float>& picture, const SkyBand& band) {
    const std::array<uint8_t, 3> colour = {band.colour.r, band.colour.g, band.colour.b};
    for (int i = 0; i < FRAME_HEIGHT; ++i) {
        const float f = (static_cast<float>(i) - band.centre) / band.half_height;
        if (!(std::fabs(f) < 1)) continue;
        for (int j = 0; j < FRAME_WIDTH; ++j) {
            const float along = 0.1F * static_cast<float>(i) + 0.03F * static_cast<float>(j);
            const float noise = voxel_engine::value_noise(along, 0, 0x945E6CC8);
            const float amount = (1 - f * f) * band.strength * (0.6F + 0.4F * noise);
            float* pixel = &picture[static_cast<size_t>(i * FRAME_WIDTH + j) * 3];
            for (size_t channel = 0; channel < 3; ++channel) {
                pixel[channel] += amount * (static_cast<float>(colour[channel]) - pixel[channel]);
            }
        }
    }
}

} // namespace voxel_cart
