#include "engine/cart/core/weather.h"

#include "engine/base/table.h"
#include "engine/cart/core/tint.h"
#include "engine/record/record.h"

#include <algorithm>
#include <cmath>

namespace core_cart {
namespace {

constexpr uint8_t IN_FRONT = 29;     // of all that is lit; up to 28 things are silhouettes
constexpr uint8_t BEHIND_TOWN = 179; // behind all that stands on the ground
constexpr uint8_t AMONG_THINGS = 110;

constexpr uint32_t RAIN = 0xD8EEF2;

// How many of a full number of particles there are.
uint32_t count_of(const CoreFrame& frame, float full) {
    return num::to_u32(full * std::fmin(std::fmax(frame.record.weather_amount, 0.15F), 1.0F));
}

void plot(const CoreFrame& frame, float x, float y, const GPixel& pixel) {
    frame.core.plot(num::to_i32(x), num::to_i32(y), pixel);
}

// Every particle has numbers of its own, by its place among its kind and two constants of that kind.
struct Seed {
    uint32_t factor = 0;
    uint32_t salt = 0;

    constexpr uint32_t operator()(uint32_t i) const { return pixel_core::hash32(i * factor ^ salt); }
};

constexpr uint32_t hash_clear(uint32_t i) {
    uint32_t value = 0x7EF1B349 + i * 0x781F260D;
    value ^= value >> 15;
    value *= 0x846CA68B;
    return value ^ value >> 16;
}

// The low bits of a hash as a part of 1.
constexpr float share(uint32_t hash, uint32_t mask) {
    return static_cast<float>(hash & mask) / static_cast<float>(mask);
}
constexpr float below(uint32_t hash, uint32_t limit) { return static_cast<float>(hash % limit); }

float along(const WaterSpan& span, float part) {
    return static_cast<float>(span.x0) + part * static_cast<float>(span.x1 - span.x0);
}

// --- Clear weather ---

void draw_water_fireflies(const CoreFrame& frame) {
    const float t = frame.time;
    for (uint32_t i = 0; i < 8; ++i) {
        const uint32_t h = hash_clear(i);
        const auto k = static_cast<float>(i);
        const WaterSpan& span = frame.cart.water_spans[i % frame.cart.water_spans.size()];
        const float x = along(span, share(h, 255)) + 8 * std::sin(0.8F * t + k);
        const float y = static_cast<float>(span.y) - 12 - below(h >> 8, 24) + 4 * std::cos(1.4F * t + k);
        plot(frame, x, y, {.albedo = 0xFFF0A8, .layer = 109, .emission = 175});
    }
}

void draw_motes(const CoreFrame& frame) {
    const float t = frame.time;
    const uint32_t world = frame.cart.world_width;
    for (uint32_t i = 0; i < 12; ++i) {
        const uint32_t h = hash_clear(i);
        const float x = std::fmod((below(h, 5) + 4) * t + below(h, world), static_cast<float>(world));
        if (!frame.in_view(x, -4, 364)) continue;
        const float y = below(h >> 8, 140) + 52 + 5 * std::sin(1.2F * t + static_cast<float>(i));
        plot(frame, x, y, {.albedo = 0xFFF0B8, .layer = 108, .emission = 120});
    }
}

void draw_clear(const CoreFrame& frame) {
    if (frame.is_day() || frame.cart.water_spans.empty()) return draw_motes(frame);
    draw_water_fireflies(frame);
}

// --- Rain and storm ---

struct Drop {
    float x = 0;
    float y = 0;
    float drift = 0; // columns to the side while it falls its own length
    float length = 0;
};

void draw_drop(PixelCore& core, const Drop& drop, uint32_t colour, uint8_t layer, uint8_t emission, float width) {
    core.draw_line(colour, layer, emission, drop.x, drop.y, drop.x + drop.drift, drop.y + drop.length, width, 0);
}

void draw_splash(const CoreFrame& frame, int32_t x, int32_t y, uint32_t colour, uint8_t emission) {
    frame.core.plot(
        x, y,
        {.albedo = colour, .layer = AMONG_THINGS, .normal_y = -90, .emission = emission, .material = SHINY});
}

// Whether the drop ends on a roof or bridge, or would fall under it.
bool lands_on_ledge(const CoreFrame& frame, const Drop& drop, uint32_t colour) {
    constexpr int32_t EDGE = 7; // rows
    for (const Ledge& ledge : frame.cart.ledges) {
        if (drop.x < static_cast<float>(ledge.left) || drop.x > static_cast<float>(ledge.right)) continue;
        if (drop.y < static_cast<float>(ledge.top)) continue;
        if (drop.y <= static_cast<float>(ledge.top + EDGE)) {
            const int32_t x = num::to_i32(drop.x);
            draw_splash(frame, x - 1, ledge.top - 1, RAIN, 40);
            draw_splash(frame, x + 1, ledge.top - 2, colour, 30);
            return true;
        }
        if (drop.y <= static_cast<float>(ledge.bottom)) return true;
    }
    return false;
}

void draw_middle_drop(const CoreFrame& frame, const Drop& drop, uint32_t colour) {
    if (lands_on_ledge(frame, drop, colour) || drop.y > frame.ground() + 3) return;
    draw_drop(frame.core, drop, colour, AMONG_THINGS, 22, 0.55F);
    if (!(drop.y > frame.ground() - 6)) return;
    const int32_t x = num::to_i32(drop.x + drop.drift);
    const int32_t y = static_cast<int32_t>(frame.cart.ground_row) - 1;
    draw_splash(frame, x - 1, y, RAIN, 35);
    draw_splash(frame, x + 1, y, colour, 25);
}

void draw_drips(const CoreFrame& frame, uint32_t colour) {
    const auto drip = [&](int32_t end_x, int32_t end_y, float p) {
        const auto x = static_cast<float>(end_x);
        const auto y = static_cast<float>(end_y);
        if (!frame.in_view(x, -16, 376)) return;
        const float fall = std::fmax(frame.ground() - y, 12.0F);
        const int32_t column = num::to_i32(x + 4 * p * frame.gust(x));
        const int32_t row = num::to_i32(y + p * p * fall);
        frame.core.plot(column, row, {.albedo = RAIN, .layer = AMONG_THINGS, .emission = 45, .material = SHINY});
        frame.core.plot(column, row - 1,
                        {.albedo = colour, .layer = AMONG_THINGS, .emission = 25, .material = SHINY});
    };
    for (size_t i = 0; i < frame.cart.ledges.size(); ++i) {
        const Ledge& ledge = frame.cart.ledges[i];
        const float phase = 1.35F * frame.time + 0.43F * static_cast<float>(i);
        drip(ledge.x0, ledge.y0, num::after_point(phase));
        drip(ledge.x1, ledge.y1, num::after_point(phase + 0.57F));
    }
}

void draw_rain(const CoreFrame& frame) {
    constexpr Seed SEED{0x9E3779B1, 0x517C};
    const bool storm = frame.record.weather == WeatherKind::storm;
    const uint32_t middle_colour = frame.is_night() ? 0x8AB8C2 : 0xC4DCE0;
    const uint32_t far_colour = frame.is_night() ? 0x466874 : 0x8EA8B0;
    const uint32_t count = count_of(frame, storm ? 88 : 58);
    for (uint32_t i = 0; i < count; ++i) {
        const uint32_t h = SEED(i);
        const bool near = (h & 7) == 0;
        const bool far = !near && (h & 3) == 0;
        const float length = near ? 11.0F : far ? 4.0F : storm ? 8.0F : 6.0F;
        const float slant = near ? 1.15F : far ? 0.6F : 1.0F;
        const float speed = near ? 290.0F : far ? 135.0F : storm ? 240.0F : 195.0F;
        const float start = frame.cart.camera_x + below(h >> 10, 456) - 48;
        const float wind = frame.gust(start);
        const float y = std::fmod(share(h, 1023) * 320 + speed * frame.time, 304.0F) - 12;
        const Drop drop{start + 0.16F * wind * y, y, slant * 0.45F * length * wind, length};
        if (near) {
            draw_drop(frame.core, drop, RAIN, IN_FRONT, 25, 0.65F);
        } else if (!far) {
            draw_middle_drop(frame, drop, middle_colour);
        } else if (y < frame.ground() - 4) {
            draw_drop(frame.core, drop, far_colour, BEHIND_TOWN, 0, 0.45F);
        }
    }
    draw_drips(frame, middle_colour);
}

// --- What drifts down ---

bool is_sheltered(const CoreCart& cart, float x, float y) {
    return std::ranges::any_of(cart.ledges, [&](const Ledge& ledge) {
        return x >= static_cast<float>(ledge.left) && x <= static_cast<float>(ledge.right) &&
               y > static_cast<float>(ledge.top) && y <= static_cast<float>(ledge.bottom);
    });
}

void draw_snow(const CoreFrame& frame) {
    constexpr Seed SEED{0x41C64E6D, 0x31A9};
    constexpr std::array<float, 3> SPEEDS = {18, 28, 42}; // far, in the middle, near
    constexpr std::array<uint8_t, 3> LAYERS = {BEHIND_TOWN, AMONG_THINGS, IN_FRONT};
    const float t = frame.time;
    const uint32_t count = count_of(frame, 52);
    for (uint32_t i = 0; i < count; ++i) {
        const uint32_t h = SEED(i);
        const uint32_t nearness = h % 3;
        const float start = frame.cart.camera_x + below(h >> 10, 400) - 20;
        const float y = std::fmod(share(h, 1023) * 280 + SPEEDS[nearness] * t, frame.ground() + 6);
        const float x = start + 5 * std::sin(1.6F * t + static_cast<float>(i)) + 0.14F * y * frame.gust(start);
        if (nearness == 1 && is_sheltered(frame.cart, x, y)) continue;
        const GPixel flake{.albedo = nearness == 0 ? 0x9CB4C0U : 0xE8F4F8U,
                           .layer = LAYERS[nearness],
                           .normal_y = -40,
                           .emission = 20};
        // Nobody would see them before a light sky: there they have a shadow, and the near ones a second row.
        const GPixel shadow{.albedo = 0x4E6C7C, .layer = LAYERS[nearness]};
        const int32_t width = nearness == 2 ? 2 : 1;
        const int32_t height = frame.is_day() ? width : 1;
        for (int32_t column = num::to_i32(x); column < num::to_i32(x) + width; ++column) {
            for (int32_t row = 0; row < height; ++row) frame.core.plot(column, num::to_i32(y) + row, flake);
            if (frame.is_day()) frame.core.plot(column, num::to_i32(y) + height, shadow);
        }
    }
}

struct Leaf {
    float x = 0;
    float y = 0;
    uint32_t colour = 0;
};

// Where a leaf or petal leaves its tree.
Leaf pick_leaf(const CoreFrame& frame, uint32_t i, uint32_t h) {
    const bool petals = frame.record.weather == WeatherKind::petals;
    const std::vector<TreeCrown>& crowns = frame.cart.tree_crowns;
    if (crowns.empty()) {
        return {frame.cart.camera_x + below(h >> 10, 360), 24, petals ? 0xF4B6C6U : 0xD97828U};
    }
    const TreeCrown& crown = crowns[i % crowns.size()];
    const auto spread = [](uint32_t bits) { return below(bits, 200) / 100 - 1; };
    const bool odd = h & 1;
    const uint32_t colour = petals ? (odd ? 0xFFE0EAU : 0xF4B6C6U)
                            : odd  ? lifted(crown.colour, 0.45F, 118.8F, 68.2F, 24.2F)
                                   : crown.second_colour;
    return {static_cast<float>(crown.x) + spread(h >> 10) * 0.85F * static_cast<float>(crown.rx),
            static_cast<float>(crown.y) + spread(h >> 18) * 0.55F * static_cast<float>(crown.ry), colour};
}

void draw_leaves(const CoreFrame& frame) {
    constexpr Seed SEED{0x0019660D, 0x92D1};
    constexpr float LANDING = 0.75F; // part of its time
    const float t = frame.time;
    const std::vector<WaterSpan>& waters = frame.cart.water_spans;
    const uint32_t count = count_of(frame, 34);
    for (uint32_t i = 0; i < count; ++i) {
        const uint32_t h = SEED(i);
        const auto k = static_cast<float>(i);
        const float p = num::after_point(0.24F * t + share(h, 1023));
        const Leaf leaf = pick_leaf(frame, i, h);
        const float wind = frame.gust(leaf.x);
        const float fallen = std::fmin(p, LANDING) / LANDING;
        float x = leaf.x + fallen * (38 * wind + 22) + 4.5F * std::sin(3.2F * t + k);
        float y = leaf.y + fallen * std::fmax(frame.ground() + 1 - leaf.y, 20.0F);
        if (p > LANDING) { // it floats on water, and is gone on land
            const auto water = std::ranges::find_if(waters, [x](const WaterSpan& span) {
                return x >= static_cast<float>(span.x0) && x <= static_cast<float>(span.x1);
            });
            if (water == waters.end()) continue;
            y = static_cast<float>(water->y + 1);
            x += (p - LANDING) * 4 * (6 * wind + 8);
        }
        if (!frame.in_view(x, -8, 368)) continue;
        GPixel pixel{.albedo = leaf.colour, .layer = AMONG_THINGS, .normal_y = -50, .emission = 20, .material = LEAFY};
        frame.core.plot(num::to_i32(x), num::to_i32(y), pixel);
        if (!(std::cos(4.5F * t + k) > 0)) continue;
        pixel.albedo = colour::scaled(leaf.colour, 0.78F);
        pixel.emission = 15;
        frame.core.plot(num::to_i32(x) + 1, num::to_i32(y), pixel);
    }
}

// --- What glows or hangs in the air ---

void draw_fireflies(const CoreFrame& frame) {
    constexpr Seed SEED{0x85EBCA77, 0x77B1};
    if (frame.is_day()) return;
    const float t = frame.time;
    const std::vector<WaterSpan>& waters = frame.cart.water_spans;
    const uint32_t count = count_of(frame, 22);
    for (uint32_t i = 0; i < count; ++i) {
        const uint32_t h = SEED(i);
        const auto k = static_cast<float>(i);
        float x = below(h, frame.cart.world_width);
        float y = frame.ground() - 14 - below(h >> 8, 52);
        if (i % 2 == 0 && !waters.empty()) {
            const WaterSpan& span = waters[i / 2 % waters.size()];
            x = along(span, share(h, 255));
            y = static_cast<float>(span.y - 16);
        }
        x += 14 * std::sin(0.7F * t + 1.9F * k);
        if (!frame.in_view(x, -6, 366)) continue;
        y += 7 * std::cos(1.3F * t + 2.3F * k);
        const float glow = frame.darkness() * (0.5F * std::sin(2.4F * t + 1.7F * k) + 0.5F) * 140 + 90;
        plot(frame, x, y, {.albedo = 0xDCF482, .layer = 109, .emission = num::to_u8(glow)});
    }
}

void draw_embers(const CoreFrame& frame) {
    constexpr Seed SEED{0x165667B1, 0x19E3};
    const float t = frame.time;
    const uint32_t count = count_of(frame, 24);
    for (uint32_t i = 0; i < count; ++i) {
        const uint32_t h = SEED(i);
        const float start = frame.cart.camera_x + below(h >> 8, 360);
        const float p = num::after_point(0.35F * t + share(h, 255));
        const float x = start + 24 * p * frame.gust(start) + 4 * std::sin(2.8F * t + static_cast<float>(i));
        plot(frame, x, frame.ground() - 130 * p,
             {.albedo = p < 0.45F ? 0xFFE07CU : 0xE86428U, .layer = 109, .emission = 210});
    }
}

void draw_mist(const CoreFrame& frame) {
    constexpr Seed SEED{0x27D4EB2F, 0x4401};
    const uint32_t world = frame.cart.world_width;
    const auto ground = static_cast<int32_t>(frame.cart.ground_row);
    for (uint32_t i = 0; i < 7; ++i) {
        const uint32_t h = SEED(i);
        const auto width = static_cast<int32_t>(28 + h % 36);
        const float speed = 1.2F * static_cast<float>(i) + 4;
        const float x = std::fmod(below(h >> 6, world) + frame.time * speed, static_cast<float>(world));
        if (!frame.in_view(x, static_cast<float>(-width), 376)) continue;
        frame.core.fill_bevel_rect(num::to_i32(x), ground - 5 * static_cast<int32_t>(i % 4) - 4, width, 2,
                                   frame.is_night() ? 0x3C686E : 0xC8D8D0, BevelProfile::Flat, 111, 0, LEAFY);
    }
}

} // namespace

void draw_weather(const CoreFrame& frame) {
    using Painter = void (*)(const CoreFrame&);
    constexpr auto PAINTERS = table_by_kind<WeatherKind::mist, Painter>({
        {WeatherKind::clear, draw_clear}, {WeatherKind::rain, draw_rain}, {WeatherKind::storm, draw_rain},
        {WeatherKind::snow, draw_snow}, {WeatherKind::petals, draw_leaves}, {WeatherKind::leaves, draw_leaves},
        {WeatherKind::fireflies, draw_fireflies}, {WeatherKind::embers, draw_embers}, {WeatherKind::mist, draw_mist},
    });
    PAINTERS[static_cast<size_t>(frame.record.weather)](frame);
    if (frame.record.weather == WeatherKind::rain || frame.record.weather == WeatherKind::storm) {
        draw_water_ripples(frame, RAIN, 10);
    } else {
        draw_water_ripples(frame, frame.is_night() ? 0x6EA6B0 : 0xD8ECEC, 4);
    }
}

void draw_water_ripples(const CoreFrame& frame, uint32_t colour, uint32_t count) {
    constexpr Seed SEED{0x41C64E6D, 0x82B3};
    if (frame.cart.water_spans.empty()) return;
    for (uint32_t k = 0; k < count; ++k) {
        const uint32_t h = SEED(k);
        const WaterSpan& span = frame.cart.water_spans[k % frame.cart.water_spans.size()];
        const auto width = static_cast<float>(std::max(span.x1 - span.x0 - 12, 4));
        const float centre = static_cast<float>(span.x0 + 6) + share(h >> 8, 255) * width;
        if (!frame.in_view(centre, -16, 376)) continue;
        const float age = num::after_point(0.85F * frame.time + share(h, 255));
        const int32_t x = num::to_i32(centre);
        const int32_t y = span.y + static_cast<int32_t>((h >> 16) % 10) + 3;
        const int32_t radius = num::round_to_i32(9 * age + 2);
        const auto height = static_cast<float>(std::max(num::round_to_i32(0.3F * static_cast<float>(radius)), 1));
        const GPixel pixel{.albedo = colour,
                           .layer = 125,
                           .normal_y = -40,
                           .emission = num::to_u8(45 * (1 - age)),
                           .material = WATERY};
        for (int32_t dx = -radius; dx <= radius; ++dx) {
            const float part = static_cast<float>(dx) / static_cast<float>(radius);
            const int32_t dy = num::round_to_i32(std::sqrt(1 - part * part) * height);
            frame.core.plot(x + dx, y - dy, pixel);
            if (dy > 0) frame.core.plot(x + dx, y + dy, pixel);
        }
    }
}

} // namespace core_cart
