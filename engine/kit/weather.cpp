#include "engine/kit/weather.h"

#include "engine/base/table.h"
#include "engine/render/colour.h"
#include "engine/render/math.h"
#include "engine/render/render_context.h"

#include <cmath>

namespace {

using kit::WeatherParticle;

constexpr auto VIEW_WIDTH = float{FRAME_WIDTH}, VIEW_HEIGHT = float{FRAME_HEIGHT};

// Goes `percent` of the way to another colour, each channel rounded toward its lower value.
constexpr uint32_t tinted(uint32_t pixel, uint32_t toward, uint32_t percent) {
    const auto channel = [percent](uint32_t from, uint32_t to) {
        return (from * (100 - percent) + to * percent) / 100;
    };
    return colour::pixel(channel(colour::red(pixel), colour::red(toward)),
                         channel(colour::green(pixel), colour::green(toward)),
                         channel(colour::blue(pixel), colour::blue(toward)));
}

// The frame, as particles see it.
struct Sky {
    RenderContext& context;
    float time = 0;

    // Whether something stands or lies there that a particle can fall on.
    bool lands(int x, int y) const { return inside_frame(x, y) && context.frame_depth.at(x, y) > EMPTY_BELOW; }
    void set(int x, int y, uint32_t pixel) const {
        if (inside_frame(x, y)) context.frame_colour.at(x, y) = pixel;
    }
    void tint(int x, int y, uint32_t toward, uint32_t percent) const {
        if (inside_frame(x, y)) set(x, y, tinted(context.frame_colour.at(x, y), toward, percent));
    }

    // Calls draw(index, particle) for those that land on something in this life.
    template <class Draw>
    void for_each_landing(int count, float rate, Draw draw) const {
        for (int i = 0; i < count; ++i) {
            const WeatherParticle particle = kit::weather_particle(i, rate, time, VIEW_WIDTH, VIEW_HEIGHT);
            if (lands(num::to_i32(particle.x), num::to_i32(particle.y))) draw(static_cast<float>(i), particle);
        }
    }
};

// --- Rain ---

struct RainLook {
    float height = 0; // of the fall, in pixels
    float slant = 0;
    uint32_t pixel = 0;
};

void draw_drop(const Sky& sky, const RainLook& look, const WeatherParticle& drop) {
    constexpr float LANDING = 0.86F; // the phase in which it hits the ground
    if (drop.phase > LANDING) {
        const int x = num::to_i32(drop.x), y = num::to_i32(drop.y);
        const int spread = num::to_i32((drop.phase - LANDING) * 22) + 1;
        sky.set(x - spread, y, look.pixel);
        sky.set(x + spread, y, look.pixel);
        return;
    }
    const float height = look.height * (LANDING - drop.phase) / LANDING;
    const int length = 3 + num::to_i32(3 * drop.seed);
    for (int i = 0; i < length; ++i) {
        const auto up = static_cast<float>(i);
        sky.set(num::to_i32(drop.x + look.slant * (height + up)), num::to_i32(drop.y - height - up), look.pixel);
    }
}

void draw_rainfall(const Sky& sky, int count, const RainLook& look) {
    sky.for_each_landing(count, 1.5F, [&](float, const WeatherParticle& drop) { draw_drop(sky, look, drop); });
}

void draw_rain(const Sky& sky, int count) { draw_rainfall(sky, count, {120, 0.2F, colour::pixel(176, 200, 226)}); }

// Some cycles begin with a flash and a shorter second one.
bool lightning_strikes(float time) {
    const float cycles = time / 4.3F;
    const float cycle = num::floor(cycles);
    const float phase = cycles - cycle;
    return (phase < 0.018F || (phase > 0.035F && phase < 0.05F)) && math::hash2(cycle, 8) > 0.45F;
}

void draw_storm(const Sky& sky, int count) {
    draw_rainfall(sky, count, {150, 0.42F, colour::pixel(190, 208, 232)});
    if (!lightning_strikes(sky.time)) return;
    for (uint32_t& pixel : sky.context.frame_colour) pixel = tinted(pixel, colour::rgb(238, 240, 255), 42);
}

// --- What drifts ---

void draw_snow(const Sky& sky, int count) {
    sky.for_each_landing(count, 0.22F, [&](float i, const WeatherParticle& flake) {
        const int x = num::to_i32(flake.x + 4 * std::sin(1.4F * sky.time + i) + 14 * flake.phase);
        const int y = num::to_i32(flake.y - 120 * (1 - flake.phase));
        sky.set(x, y, colour::pixel(246, 248, 252));
        if (flake.seed > 0.65F) sky.set(x + 1, y, colour::pixel(226, 234, 244));
    });
}

using LeafColours = std::array<uint32_t, 3>;

void draw_falling_leaves(const Sky& sky, int count, const LeafColours& colours) {
    sky.for_each_landing(count, 0.16F, [&](float i, const WeatherParticle& leaf) {
        const float sway = std::sin(1.7F * i + 2.6F * sky.time);
        const int x = num::to_i32(leaf.x - 56 * (1 - leaf.phase) + 5 * sway);
        const int y = num::to_i32(leaf.y - 110 * (1 - leaf.phase));
        const uint32_t pixel = colours[num::to_u32(3 * leaf.seed) % colours.size()];
        sky.set(x, y, pixel);
        if (sway > -0.2F) sky.set(x + 1, y, pixel); // turned flat
    });
}

void draw_petals(const Sky& sky, int count) {
    draw_falling_leaves(sky, count,
                        {colour::pixel(246, 190, 204), colour::pixel(238, 160, 184), colour::pixel(252, 222, 228)});
}

void draw_leaves(const Sky& sky, int count) {
    draw_falling_leaves(sky, count,
                        {colour::pixel(214, 142, 62), colour::pixel(190, 96, 54), colour::pixel(222, 186, 84)});
}

void draw_embers(const Sky& sky, int count) {
    sky.for_each_landing(count, 0.34F, [&](float i, const WeatherParticle& ember) {
        const bool bright = ember.seed > 0.5F && ember.phase < 0.6F;
        sky.set(num::to_i32(ember.x + 3 * std::sin(2.2F * sky.time + i) + 9 * ember.phase),
                num::to_i32(ember.y - 60 * ember.phase),
                bright ? colour::pixel(255, 196, 92) : colour::pixel(226, 96, 54));
    });
}

// --- What hovers ---

void draw_fireflies(const Sky& sky, int count) {
    constexpr uint32_t GLOW = colour::rgb(214, 226, 96);
    for (int index = 0; index < count; ++index) {
        const auto i = static_cast<float>(index);
        const float light = std::sin(1.3F * i + 1.8F * sky.time);
        if (!(light > 0.1F)) continue;
        const int x = num::to_i32(VIEW_WIDTH * math::hash2(i, 1) + 11 * std::sin(0.5F * sky.time + i));
        const int y = num::to_i32(VIEW_HEIGHT * math::hash2(i, 2) + 7 * std::cos(0.7F * sky.time + 2 * i));
        if (!sky.lands(x, y)) continue;
        sky.set(x, y, colour::pixel(246, 244, 150));
        if (!(light > 0.6F)) continue;
        sky.tint(x + 1, y, GLOW, 55);
        sky.tint(x - 1, y, GLOW, 55);
        sky.tint(x, y + 1, GLOW, 55);
        sky.tint(x, y - 1, GLOW, 55);
    }
}

void draw_mist(const Sky& sky, int count) {
    constexpr float TRACK = 450; // pixels, from beyond the left edge to beyond the right one
    for (int index = 0; index < count; ++index) {
        const auto i = static_cast<float>(index);
        const float place = math::hash2(i, 1);
        const int top = num::to_i32(VIEW_HEIGHT * math::hash2(i, 2));
        if (!sky.lands(num::to_i32(VIEW_WIDTH * place), top)) continue;
        const int length = 26 + num::to_i32(40 * math::hash2(i, 3));
        const float speed = 2 + 3 * math::hash2(i, 4);
        const int left = num::to_i32(std::fmod(TRACK * place + sky.time * speed, TRACK)) - 60;
        for (int k = 0; k < length; ++k) {
            const int x = left + k;
            if ((x + top) % 2 == 0) sky.tint(x, top + k / 18, colour::rgb(238, 240, 242), 30);
        }
    }
}

struct WeatherRow {
    float most = 0; // particles at full density
    void (*draw)(const Sky& sky, int count) = nullptr;
};
constexpr auto WEATHERS = table_by_kind<WeatherKind::mist, WeatherRow>({
    {WeatherKind::clear, {0, nullptr}},
    {WeatherKind::rain, {84, draw_rain}},
    {WeatherKind::storm, {150, draw_storm}},
    {WeatherKind::snow, {120, draw_snow}},
    {WeatherKind::petals, {46, draw_petals}},
    {WeatherKind::leaves, {46, draw_leaves}},
    {WeatherKind::fireflies, {28, draw_fireflies}},
    {WeatherKind::embers, {44, draw_embers}},
    {WeatherKind::mist, {30, draw_mist}},
});

} // namespace

namespace kit {

void draw_weather_particles(RenderContext& context, WeatherKind kind, float density, float time) {
    const WeatherRow& weather = WEATHERS[static_cast<size_t>(kind)];
    if (weather.draw == nullptr) return;
    const float part = std::fmin(std::fmax(density, 0.0F), 1.0F); // NaN counts as 0
    weather.draw({context, time}, num::to_i32(part * weather.most));
}

WeatherParticle weather_particle(int index, float rate, float time, float view_width, float view_height) {
    const auto i = static_cast<float>(index);
    const float lives = 16 * math::hash2(i, 4) + time * rate * (0.8F + 0.4F * math::hash2(i, 3));
    const float life = num::floor(lives);
    return {.x = view_width * math::hash2(i + 0.37F * life, 1),
            .y = view_height * math::hash2(i, 0.53F * life + 2),
            .phase = lives - life,
            .seed = math::hash2(i, life + 5)};
}

} // namespace kit
