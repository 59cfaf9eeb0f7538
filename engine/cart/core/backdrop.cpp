#include "engine/cart/core/backdrop.h"

#include "engine/base/table.h"
#include "engine/record/record.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

using pixel_core::hash32;

struct FarColours {
    uint32_t back_ridge;
    uint32_t front_ridge; // mountains and far pines, too
    uint32_t snow;
};
constexpr auto FAR_COLOURS = table_by_kind<TimeOfDay::day, FarColours>({
    {TimeOfDay::night, {0x1B303C, 0x13242E, 0x6A8A9C}},
    {TimeOfDay::sunset, {0x5C4258, 0x443248, 0xEAC8BE}},
    {TimeOfDay::day, {0x6E8478, 0x566C62, 0xE4ECEE}},
});

struct MidColours {
    uint32_t ridge;
    uint32_t ridge_edge;
    uint32_t rope;
    std::array<uint32_t, 3> houses; // the last is that of the roofs
};
constexpr auto MID_COLOURS = table_by_kind<TimeOfDay::day, MidColours>({
    {TimeOfDay::night, {0x1A3030, 0x26443E, 0x1A322E, {0x1B2C34, 0x243842, 0x15222A}}},
    {TimeOfDay::sunset, {0x4A4242, 0x685648, 0x343430, {0x4C3A44, 0x5C4650, 0x3E2E38}}},
    {TimeOfDay::day, {0x466848, 0x628A56, 0x3A5838, {0x586656, 0x667462, 0x4C5A4C}}},
});

// A layer that scrolls at another pace than the world is wider or narrower than the world, and still there at its end.
uint32_t scaled_width(const core_cart::BackdropFacts& facts, float factor, float parallax, uint32_t least) {
    const auto world = static_cast<float>(facts.world_width);
    const float seen = FRAME_WIDTH + std::ceil(parallax * (world - FRAME_WIDTH)) + 1;
    return std::max({least, num::to_u32(world * factor), num::to_u32(seen)});
}

void fill_down(CoreLayer& layer, int32_t x, int32_t y, uint32_t colour, uint8_t depth) {
    layer.fill_rect(x, y, 1, FRAME_HEIGHT - y, colour, BevelProfile::Flat, 1, depth, 0, 0, 0);
}

void plot_row(CoreLayer& layer, int32_t x, int32_t y, int32_t width, uint32_t colour, uint8_t depth) {
    for (int32_t i = 0; i < width; ++i) layer.plot(x + i, y, {.albedo = colour::OPAQUE | colour, .layer = depth});
}

// --- Hills and mountains far away ---

int32_t back_hills(float x) {
    return num::to_i32(24.0F * std::sin(0.014F * x) + 114.0F + 12.0F * std::cos(0.037F * x) +
                       4.0F * std::sin(0.08F * x));
}

int32_t front_hills(float x) {
    return num::to_i32(18.0F * std::sin(1.4F + 0.021F * x) + 138.0F + 9.0F * std::cos(0.053F * x));
}

void paint_hills(CoreLayer& layer, const FarColours& colours) {
    const auto width = static_cast<int32_t>(layer.width);
    for (int32_t x = 0; x < width; ++x) {
        const auto at = static_cast<float>(x);
        fill_down(layer, x, back_hills(at), colours.back_ridge, 220);
        fill_down(layer, x, front_hills(at), colours.front_ridge, 215);
    }
    for (int32_t x = 14; x < width - 14; x += 22) {
        const uint32_t h = hash32(static_cast<uint32_t>(x) ^ 0x3B17);
        if (h % 3 == 0) continue;
        const auto height = static_cast<int32_t>(10 + h % 14);
        const int32_t top = front_hills(static_cast<float>(x)) - height;
        for (int32_t row = 0; row < height; ++row) {
            const int32_t half = std::max(1, 4 * row / height);
            plot_row(layer, x - half, top + row, 2 * half + 1, colours.front_ridge, 214);
        }
    }
}

void paint_mountains(CoreLayer& layer, const FarColours& colours) {
    for (int32_t x = 0; x < static_cast<int32_t>(layer.width); ++x) {
        const auto at = static_cast<float>(x);
        const float peaks = 96.0F * std::pow(1.0F - std::fabs(std::sin(0.018F * at)), 0.75F);
        const float domes = 52.0F * std::pow(std::cos(0.018F * at * 2.1F + 1.3F) * 0.5F + 0.5F, 1.4F);
        const int32_t y = num::to_i32(5.0F * std::sin(0.11F * at)) + num::to_i32(146.0F - std::fmax(peaks, domes));
        const int32_t top = std::clamp(y, 22, 174);
        fill_down(layer, x, top, colours.front_ridge, 220);
        if (y > 83) continue;
        const int32_t snow = std::min((84 - top) / 2, 28) + 8;
        layer.fill_rect(x, top, 1, snow, colours.snow, BevelProfile::Flat, 1, 216, 0, 0, 0);
    }
}

// --- The ridge halfway, with a town or a wood on it ---

int32_t mid_ridge(int32_t x) {
    const auto at = static_cast<float>(x);
    return num::to_i32(18.0F * std::sin(0.016F * at) + 158.0F + 8.0F * std::cos(0.041F * at));
}

void paint_ridge(CoreLayer& layer, const MidColours& colours) {
    for (int32_t x = 0; x < static_cast<int32_t>(layer.width); ++x) {
        const int32_t y = mid_ridge(x);
        fill_down(layer, x, y, colours.ridge, 180);
        layer.fill_rect(x, y, 1, 4, colours.ridge_edge, BevelProfile::Framed, 2, 178, 0, 0, 0);
    }
}

void paint_town_house(CoreLayer& layer, const MidColours& colours, bool lights, int32_t x, int32_t width, int32_t top,
                      uint32_t h) {
    constexpr std::array<int32_t, 3> COURSES = {8, 6, 9};
    const int32_t half = width / 2;
    layer.fill_masonry(x, top, width, FRAME_HEIGHT - top, COURSES, 12, 2, colours.houses, 0x11171C, 178, 0, h);
    const auto roof = static_cast<int32_t>((h >> 9) % 10 + 10);
    for (int32_t row = 0; row < roof; ++row) {
        const int32_t inset = row * half / roof;
        plot_row(layer, x - 2 + inset, top - row, std::max(2, width + 4 - 2 * inset), colours.houses[2], 177);
    }
    if (lights && h % 4 == 0) {
        layer.fill_rect(x + half - 1, top + 12, 3, 4, 0xC89A56, BevelProfile::Flat, 1, 176, 48, 0, 0);
    }
}

void paint_town(CoreLayer& layer, const MidColours& colours, bool lights) {
    int32_t x = 18;
    while (x < static_cast<int32_t>(layer.width) - 36) {
        const uint32_t h = hash32(static_cast<uint32_t>(x) ^ 0x91E1);
        const auto width = static_cast<int32_t>(28 + h % 24);
        const int32_t top = 174 - static_cast<int32_t>((h >> 5) % 42);
        paint_town_house(layer, colours, lights, x, width, top, h);
        if (h % 2 != 0) {
            x += static_cast<int32_t>((h >> 12) % 28) + width + 18;
            continue;
        }
        const int32_t next = x + static_cast<int32_t>((h >> 12) % 24) + width + 14;
        layer.hang_line(colours.rope, 177, 0, static_cast<float>(x + width), static_cast<float>(top + 10),
                        static_cast<float>(next), static_cast<float>(top + 14), 9, colours.ridge_edge, h);
        x = next;
    }
}

void paint_wood(CoreLayer& layer, const MidColours& colours) {
    for (int32_t x = 10; x < static_cast<int32_t>(layer.width) - 10; x += 18) {
        const auto height = static_cast<int32_t>(16 + hash32(static_cast<uint32_t>(x) ^ 0x61D3) % 20);
        const int32_t top = mid_ridge(x) - height;
        for (int32_t row = 0; row < height; ++row) {
            const int32_t half = std::max(1, 7 * row / height + row % 6 / 2);
            plot_row(layer, x - half, top + row, 2 * half + 1, row % 6 < 2 ? colours.ridge_edge : colours.ridge, 177);
        }
    }
}

} // namespace

CoreLayer core_cart::paint_far_layer(const BackdropFacts& facts) {
    CoreLayer layer(scaled_width(facts, 0.45F, 0.28F, 400), 220, 0.28F, 0);
    (facts.mountains ? paint_mountains : paint_hills)(layer, FAR_COLOURS[static_cast<size_t>(facts.style)]);
    return layer;
}

CoreLayer core_cart::paint_mid_layer(const BackdropFacts& facts) {
    CoreLayer layer(scaled_width(facts, 0.72F, 0.56F, 440), 180, 0.56F, 0);
    const MidColours& colours = MID_COLOURS[static_cast<size_t>(facts.style)];
    paint_ridge(layer, colours);
    if (facts.buildings && !facts.mountains && !facts.hills) {
        paint_town(layer, colours, facts.style != TimeOfDay::day);
    } else {
        paint_wood(layer, colours);
    }
    layer.bake_occlusion(0.24F);
    return layer;
}

CoreLayer core_cart::paint_canopy_layer(const BackdropFacts& facts) {
    constexpr std::array<uint32_t, 2> BY_NIGHT = {0x0A1612, 0x1A3424}, AT_SUNSET = {0x101C16, 0x263C28};
    constexpr uint32_t REACH = 24; // rows: the leaves hang from the upper edge
    CoreLayer layer(scaled_width(facts, 1.2F, 1.2F, 400), 24, 1.2F, 0, REACH);
    if (facts.style == TimeOfDay::day) return layer; // they would be smudges on the light sky
    for (int32_t x = 64; x < static_cast<int32_t>(layer.width) - 64; x += 176) {
        const uint32_t h = hash32(static_cast<uint32_t>(x) ^ 0x55AA);
        layer.fill_foliage(x, 1, static_cast<int32_t>(18 + h % 14), static_cast<int32_t>(7 + (h >> 5) % 7),
                           facts.style == TimeOfDay::night ? BY_NIGHT : AT_SUNSET, 24, pixel_core::UNLIT, h);
    }
    return layer;
}
