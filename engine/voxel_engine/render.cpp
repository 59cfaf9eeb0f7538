#include "engine/voxel_engine/render.h"

#include "engine/base/core_worker.h"
#include "engine/base/number.h"
#include "engine/base/result.h"
#include "engine/base/vec.h"
#include "engine/render/math.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstring>

namespace voxel {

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

// What a light may reach, from an even pixel in an even row on; empty when that lies beside the frame.
VoxelRect reach_of(const VoxelLight& light, Origin origin) {
    const float cx = static_cast<float>(origin.x) + light.x - light.z;
    const float cy = static_cast<float>(origin.y) + (light.x + light.z) / 2 - light.height;
    const auto span = [](float from, float to, int size) {
        return std::pair(std::clamp(num::to_i32(from), 0, size), std::clamp(num::to_i32(to), 0, size));
    };
    const auto [left, right] = span(cx - 2 * light.radius, cx + 2 * light.radius, FRAME_WIDTH);
    const auto [top, bottom] = span(cy - 1.6F * light.radius, cy + 1.6F * light.radius, FRAME_HEIGHT);
    if (left >= right || top >= bottom) return {};
    return {left & ~1, top & ~1, right, bottom};
}

void add_light_at(VoxelFrame& frame, size_t pixel, const std::array<uint16_t, 3>& amount) {
    for (size_t channel = 0; channel < 3; ++channel) {
        for (const size_t offset : {0, 1, FRAME_WIDTH, FRAME_WIDTH + 1}) { // a block of 2x2
            uint16_t& light = frame.light[channel][pixel + offset];
            light = static_cast<uint16_t>(std::min(light + amount[channel], 65535));
        }
    }
}

// Every second row of blocks, from the first or the second one in the frame on.
void add_light(VoxelFrame& frame, const VoxelLight& light, Origin origin, int half) {
    const VoxelRect rect = reach_of(light, origin);
    const float reach = light.radius * light.radius;
    for (int py = rect.y0 + ((rect.y0 / 2 + half) & 1) * 2; py < rect.y1; py += 4) {
        for (int px = rect.x0; px < rect.x1; px += 2) {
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
            add_light_at(frame, pixel, {amount(light.colour[0]), amount(light.colour[1]), amount(light.colour[2])});
        }
    }
}

void add_lights(VoxelFrame& frame, std::span<const VoxelLight> lights, Origin origin) {
    for (const VoxelLight& light : lights) {
        const VoxelRect rect = reach_of(light, origin);
        if (rect.x0 >= rect.x1) continue;
        frame.light_rects.push_back(
            {rect.x0, rect.y0, std::min(rect.x1, FRAME_WIDTH - 1) + 1, std::min(rect.y1, FRAME_HEIGHT - 1) + 1});
    }
    if (frame.light_rects.empty()) return;
    const auto add_half = [&](int half) {
        for (const VoxelLight& light : lights) add_light(frame, light, origin, half);
    };
    pixel_core::share_work([&] { add_half(0); }, [&] { add_half(1); });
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

// Returns whether any colour is another than in the last frame.
bool fill_colour_table(VoxelFrame& frame, const VoxelPalette& palette, const VoxelStyle& style, int rotation) {
    bool changed = frame.colours.size() != palette.colors.size() * 6;
    frame.colours.resize(palette.colors.size() * 6);
    for (size_t i = 0; i < palette.colors.size(); ++i) {
        const std::array<uint8_t, 3> colour = {palette.colors[i].r, palette.colors[i].g, palette.colors[i].b};
        for (size_t entry = 0; entry < 6; ++entry) {
            VoxelColour lit{};
            for (size_t channel = 0; channel < 3; ++channel) {
                const float factor = colour_factor(palette.materials[i], style.sun[channel], style.ambient[channel],
                                                   static_cast<int>(entry / 2), entry % 2 == 1, rotation);
                const float value = static_cast<float>(colour[channel]) * factor;
                lit[channel] = num::to<uint16_t>(num::clamp(value, 0.0F, 1023.0F));
            }
            changed = changed || lit != frame.colours[i * 6 + entry];
            frame.colours[i * 6 + entry] = lit;
        }
    }
    return changed;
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

// --- Finished colours ---

using Pixel = std::array<int, 3>;

// Voxels have ten shades, darker by 9 with each neighbour above.
constexpr size_t SHADES = 10;
constexpr int shade_at(size_t place) { return 127 - 9 * static_cast<int>(place); }

// By the face and the shade of a pixel: its place among the inks of its palette entry.
constexpr std::array<std::array<uint8_t, 256>, 3> INK_PLACES = [] {
    std::array<std::array<uint8_t, 256>, 3> places{};
    for (size_t face = 0; face < 3; ++face) {
        for (size_t shade = 0; shade < 256; ++shade) {
            const size_t place = std::min((127 - (shade & 127)) / 9, SHADES - 1);
            places[face][shade] = static_cast<uint8_t>((face * 2 + (shade >> 7)) * SHADES + place);
        }
    }
    return places;
}();

Pixel shaded(const VoxelColour& colour, uint8_t material, int shade) {
    if (material == voxel_material::EMISSIVE || material == voxel_material::SPARKLE) shade = 128;
    return {colour[0] * shade >> 7, colour[1] * shade >> 7, colour[2] * shade >> 7};
}

VoxelInk ink_of(const Pixel& colour, const CorePalette* palette) {
    const auto channel = [&](size_t i) { return static_cast<uint32_t>(std::min(colour[i], 255)); };
    if (palette == nullptr) return {.nearest = colour::pixel(channel(0), channel(1), channel(2))};
    const PaletteMatch& match =
        palette->nearest_table[channel(0) >> 3 << 10 | channel(1) >> 3 << 5 | channel(2) >> 3];
    return {palette->canvas_colors[match.nearest], palette->canvas_colors[match.second], match.mix};
}

void fill_inks(VoxelFrame& frame, const std::vector<uint8_t>& materials, const CorePalette* palette) {
    frame.inks_palette = palette;
    frame.inks.clear();
    for (size_t i = 0; i < frame.colours.size(); ++i) {
        const uint8_t material = materials[i / 6];
        for (size_t place = 0; place < SHADES; ++place) {
            VoxelInk ink = ink_of(shaded(frame.colours[i], material, shade_at(place)), palette);
            ink.glints = material == voxel_material::STRIPES || material == voxel_material::SHIMMER ||
                         material == voxel_material::SPARKLE;
            frame.inks.push_back(ink);
        }
    }
}

// --- Composing ---

struct Clocks {
    int stripes;
    int shimmer;
    uint32_t sparkle;
};

Pixel glint_at(uint8_t material, uint8_t face, int x, int y, const Clocks& clocks) {
    if (material == voxel_material::STRIPES) {
        if (((x + clocks.stripes + 3 * (y / 2)) & 14) == 0) return {28, 34, 40};
    } else if (material == voxel_material::SHIMMER) {
        if (((((5 * x) & 7) * 3 + y - clocks.shimmer) & 15) <= 2) return {60, 66, 64};
    } else if (material == voxel_material::SPARKLE && face == 0) {
        const uint32_t hash =
            static_cast<uint32_t>(x) * 73856093 ^ (static_cast<uint32_t>(y) * 19349663 ^ clocks.sparkle);
        if (hash % 97 == 0) return {90, 90, 90};
    }
    return {};
}

std::array<bool, FRAME_HEIGHT> lit_rows(const VoxelFrame& frame) {
    std::array<bool, FRAME_HEIGHT> lit{};
    for (const VoxelRect& rect : frame.light_rects) {
        for (int y = rect.y0; y < rect.y1; ++y) lit[static_cast<size_t>(y)] = true;
    }
    return lit;
}

struct Composer {
    const VoxelFrame& frame;
    const VoxelPalette& colours;
    const CorePalette* palette;
    Clocks clocks;
    Origin scroll;
    Canvas& out;

    // The dots stay on the ground while the view moves on.
    uint16_t threshold(int x, int y) const {
        return frame.thresholds[math::BAYER[(y + scroll.y) & 3][(x + scroll.x) & 3]];
    }

    // Without lamps and glints; returns whether there may be any of the latter.
    bool draw_row(int y) const {
        const size_t first = static_cast<size_t>(y) * FRAME_WIDTH;
        const uint8_t* value = &frame.window.value[first];
        const uint8_t* face = &frame.window.face[first];
        const uint8_t* shade = &frame.window.shade[first];
        const uint32_t* background = frame.background ? &(*frame.background)[first] : nullptr;
        const VoxelInk* inks = frame.inks.data();
        uint32_t* to = &out[first];
        const std::array thresholds = {threshold(0, y), threshold(1, y), threshold(2, y), threshold(3, y)};
        uint8_t glints = 0;
        for (size_t x = 0; x < FRAME_WIDTH; ++x) {
            if (value[x] == 0) {
                to[x] = background != nullptr ? background[x] : frame.row_colours[static_cast<size_t>(y)];
                continue;
            }
            const VoxelInk& ink = inks[value[x] * 6 * SHADES + INK_PLACES[face[x]][shade[x]]];
            to[x] = thresholds[x & 3] >= ink.mix ? ink.nearest : ink.second;
            glints |= ink.glints;
        }
        return glints != 0;
    }

    // What lamps and glints add to a pixel.
    Pixel light_at(size_t pixel, int x, int y) const {
        const uint8_t value = frame.window.value[pixel];
        const std::array lamps = {frame.light[0][pixel], frame.light[1][pixel], frame.light[2][pixel]};
        Pixel light = glint_at(colours.materials[value], frame.window.face[pixel], x, y, clocks);
        if ((lamps[0] | lamps[1] | lamps[2]) == 0) return light;
        const RGB base = colours.colors[value];
        light[0] += lamps[0] * base.r >> 8;
        light[1] += lamps[1] * base.g >> 8;
        light[2] += lamps[2] * base.b >> 8;
        return light;
    }

    void light_row(int y) const {
        size_t pixel = static_cast<size_t>(y) * FRAME_WIDTH;
        for (int x = 0; x < FRAME_WIDTH; ++x, ++pixel) {
            const uint8_t value = frame.window.value[pixel];
            if (value == 0) continue;
            const Pixel light = light_at(pixel, x, y);
            if ((light[0] | light[1] | light[2]) == 0) continue;
            const uint8_t shade = frame.window.shade[pixel];
            const VoxelColour& entry = frame.colours[value * 6U + frame.window.face[pixel] * 2U + (shade >> 7)];
            Pixel colour = shaded(entry, colours.materials[value], shade & 127);
            for (size_t channel = 0; channel < 3; ++channel) colour[channel] += light[channel];
            const VoxelInk ink = ink_of(colour, palette);
            out[pixel] = threshold(x, y) >= ink.mix ? ink.nearest : ink.second;
        }
    }
};

// Each core draws every second row: they hold equally much sky.
void compose(const VoxelFrame& frame, const VoxelPalette& colours, const CorePalette* palette, float time,
             Origin scroll, Canvas& out) {
    const Clocks clocks{num::to_i32(time * 6), num::to_i32(time * 40), static_cast<uint32_t>(num::to_i32(time * 4))};
    const Composer composer{frame, colours, palette, clocks, scroll, out};
    const std::array<bool, FRAME_HEIGHT> lit = lit_rows(frame);
    const auto draw_rows = [&](int first) {
        for (int y = first; y < FRAME_HEIGHT; y += 2) {
            const bool glints = composer.draw_row(y);
            if (glints || lit[static_cast<size_t>(y)]) composer.light_row(y);
        }
    };
    pixel_core::share_work([&] { draw_rows(0); }, [&] { draw_rows(1); });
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
    add_lights(frame, lights, origin);
    stats.lights = watch.lap();

    const bool new_light = fill_colour_table(frame, volume.palette, style, view.rotation);
    if (new_light || palette != frame.inks_palette) fill_inks(frame, volume.palette.materials, palette);
    fill_row_colours(frame, style);
    if (palette != nullptr) fill_thresholds(frame, style.dither);
    compose(frame, volume.palette, palette, time, {scroll_x, scroll_y}, out);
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
