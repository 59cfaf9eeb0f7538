#include "games/grellmoor/view/view.h"

#include "engine/base/number.h"

#include <algorithm>

namespace grellmoor::render {
namespace {

using math::PI;
constexpr size_t MAX_LIGHTS = 16;

// --- The light of the hour ---

struct SkyKey {
    float hour = 0;
    uint32_t top = 0; // of the sky
    uint32_t middle = 0;
    uint32_t bottom = 0;
    LightColour ambient;
    LightColour sun;
    LightColour ground;
};

constexpr std::array<SkyKey, 9> SKY_KEYS = {{
    {0, 0x04060C, 0x0A1222, 0x16223A, {0.07F, 0.08F, 0.14F}, {0.10F, 0.13F, 0.24F}, {0.04F, 0.06F, 0.11F}},
    {4.6F, 0x0A1020, 0x1C2640, 0x4A3C58, {0.10F, 0.10F, 0.16F}, {0.18F, 0.16F, 0.26F}, {0.08F, 0.08F, 0.14F}},
    {6, 0x283A5E, 0x9A6A76, 0xF2A46A, {0.46F, 0.38F, 0.38F}, {1.00F, 0.62F, 0.40F}, {0.40F, 0.30F, 0.32F}},
    {8.5F, 0x3E6C9E, 0x86AEC8, 0xD6DCC8, {0.66F, 0.68F, 0.70F}, {1.00F, 0.92F, 0.78F}, {0.46F, 0.58F, 0.70F}},
    {14, 0x3A6A9C, 0x7EAACC, 0xCADACE, {0.70F, 0.71F, 0.72F}, {1.00F, 0.96F, 0.84F}, {0.48F, 0.60F, 0.72F}},
    {18.5F, 0x3A5A8A, 0xD27A4E, 0xF0B070, {0.58F, 0.46F, 0.38F}, {1.00F, 0.68F, 0.38F}, {0.50F, 0.40F, 0.34F}},
    {20.3F, 0x1A1C3A, 0x5A3658, 0xC05A48, {0.28F, 0.20F, 0.26F}, {0.70F, 0.34F, 0.26F}, {0.22F, 0.14F, 0.18F}},
    {22, 0x05070E, 0x0C1426, 0x1C243E, {0.08F, 0.08F, 0.14F}, {0.12F, 0.14F, 0.26F}, {0.05F, 0.07F, 0.12F}},
    {24, 0x04060C, 0x0A1222, 0x16223A, {0.07F, 0.08F, 0.14F}, {0.10F, 0.13F, 0.24F}, {0.04F, 0.06F, 0.11F}},
}};

// 0xRRGGBB, each channel truncated.
uint32_t mix_colour(uint32_t from, uint32_t to, float t) {
    uint32_t mixed = 0;
    for (const int shift : {16, 8, 0}) {
        const auto channel = [shift](uint32_t colour) { return static_cast<float>(colour >> shift & 0xFF); };
        mixed |= uint32_t{num::to_u8(mix(channel(from), channel(to), t))} << shift;
    }
    return mixed;
}

LightColour mix_light(LightColour from, LightColour to, float t) { return from + (to - from) * t; }

SkyKey sky_at(float hour) {
    const auto* const above = std::ranges::upper_bound(SKY_KEYS, hour, {}, &SkyKey::hour);
    if (above == SKY_KEYS.end()) return SKY_KEYS.back();
    if (above == SKY_KEYS.begin()) return SKY_KEYS.front();
    const SkyKey& from = above[-1];
    const SkyKey& to = *above;
    const float t = (hour - from.hour) / (to.hour - from.hour);
    return {
        .hour = hour,
        .top = mix_colour(from.top, to.top, t),
        .middle = mix_colour(from.middle, to.middle, t),
        .bottom = mix_colour(from.bottom, to.bottom, t),
        .ambient = mix_light(from.ambient, to.ambient, t),
        .sun = mix_light(from.sun, to.sun, t),
        .ground = mix_light(from.ground, to.ground, t),
    };
}

void redden(SkyKey& sky) {
    for (uint32_t* colour : {&sky.top, &sky.middle, &sky.bottom}) *colour = mix_colour(*colour, 0x5A0A10, 0.45F);
    sky.ambient = {sky.ambient.r * 1.5F + 0.04F, sky.ambient.g * 0.6F, sky.ambient.b * 0.6F};
    sky.sun = {0.5F, 0.08F, 0.08F};
}

// It rises on the right and sets on the left.
void hang_moon(PixelCore& core, float hour, bool red) {
    const float way = ((hour < 21.5F ? hour + 24 : hour) - 21.5F) / 7.5F;
    core.sun = Vec2{300 - 240 * way, 110 - 70 * std::sin(PI * way)};
    core.sun_radius = 6;
    core.sun_color = red ? 0xE04838 : 0xDFE6F0;
    core.sun_dir = {-0.4F, -0.9F};
}

void hang_sun(PixelCore& core, float hour) {
    const float way = num::clamp((hour - 5) / 16.5F, 0.0F, 1.0F);
    const float height = std::sin(PI * way);
    const float x = 40 + 280 * way;
    core.sun = Vec2{x, 120 - 92 * height};
    core.sun_radius = 9;
    core.sun_color = uint32_t{255} << 16 | uint32_t{num::to_u8(208 + 38 * height)} << 8 | num::to_u8(138 + 82 * height);
    core.sun_dir = {(180 - x) / 180 * -0.8F, -0.75F};
}

void set_light(PixelCore& core, float hour, bool red_moon) {
    const bool night = is_dark(hour);
    SkyKey sky = sky_at(hour);
    if (night && red_moon) redden(sky);
    if (night) {
        hang_moon(core, hour, red_moon);
    } else {
        hang_sun(core, hour);
    }

    core.sky_top = sky.top;
    core.sky_mid = sky.middle;
    core.sky_bottom = sky.bottom;
    core.ambient_near = sky.ambient;
    core.ambient_far = mix_light(sky.ambient, sky.ground, 0.4F);
    core.sun_light = sky.sun;
    core.fog_near = sky.ground;
    core.fog_far = sky.ground;
    core.rim_color = night ? LightColour{0.5F, 0.6F, 0.9F} : LightColour{1.0F, 0.86F, 0.66F};
    core.rim_strength = night ? 0.06F : 0.1F;

    core.reflection = {.row = 205, .ripple = 1.2F, .tint = {0.56F, 0.74F, 0.98F}};
    core.sun_strength = 0.8F;
    core.sun_normal_weight = 0.5F;
    core.sun_shadow_steps = 0;
    core.fog_density = 0.22F;
    core.bounce_strength = 0;
    core.bloom_threshold = 0.85F;
    core.bloom_strength = 1.1F;
    core.exposure = 1.08F;
    core.dither_strength = 0.42F;
    core.far_dither_strength = 0.3F;
    core.fog_start_layer = 162;
}

// --- Stars ---

// From 0 by day to 1.
float star_strength(float hour) {
    if (hour >= 20.5F) return std::min((hour - 20.5F) / 1.5F, 1.0F);
    return hour < 5.5F ? std::min(5.5F - hour, 1.0F) : 0;
}

// They come out one by one, and stay where they are on the screen.
void draw_stars(Scene& scene) {
    const float strength = star_strength(scene.kingdom.clock);
    if (strength <= 0) return;
    for (uint32_t star = 0; star < 70; ++star) {
        if (unit_hash(3 * star) > strength) continue;
        const float pace = 1 + 2 * unit_hash(star);
        const float twinkle = std::sin(scene.kingdom.time * pace + static_cast<float>(star));
        const float brightness = strength * (twinkle * 0.5F + 0.5F);
        if (brightness < 0.25F) continue;
        const auto column = static_cast<int32_t>(hash32(7 * star + 1) % FRAME_WIDTH);
        const auto row = static_cast<int32_t>(hash32(13 * star + 5) % 120);
        scene.core.plot(scene.camera_x + column, row,
                        {.albedo = brightness > 0.8F ? 0xE8EEF8U : 0x8A9AB8U,
                         .layer = 255, // the sky's: whatever is nearer shines on the whole block around it
                         .emission = num::to_u8(brightness * 120)});
    }
}

// --- The camera and the lamps ---

int32_t camera_column(const Kingdom& kingdom) {
    const float shake = kingdom.shake > 0 ? std::round(kingdom.shake * std::sin(kingdom.time * 61)) : 0;
    // An edited save may hold any number, and painters add to this one.
    return num::round_to_i32(num::clamp(kingdom.camera_x + shake, -WORLD_WIDTH, 2 * WORLD_WIDTH));
}

// The engine takes only so many: the nearest to the middle of the screen.
void hand_over_lights(Scene& scene) {
    const auto distance = [&scene](const PointLight& light) { return scene.from_centre(light.x); };
    std::ranges::stable_sort(scene.lights, {}, distance);
    const size_t count = std::min(scene.lights.size(), MAX_LIGHTS);
    scene.core.lights.assign(scene.lights.begin(), scene.lights.begin() + static_cast<std::ptrdiff_t>(count));
}

} // namespace

void add_light(Scene& scene, Lamp lamp, float x, float y, float strength) {
    const LampLight& light = LAMPS[static_cast<size_t>(lamp)];
    scene.lights.push_back({
        .x = x,
        .y = y,
        .r = light.colour.r,
        .g = light.colour.g,
        .b = light.colour.b,
        .radius = light.radius * strength,
        .intensity = light.intensity * strength,
        .flicker = light.fire ? 0.04F : 0.0F,
        .phase = x * 0.13F + y * 0.07F,
        .min_layer = 26,
        .max_layer = 158,
        .falloff = !light.fire,
        .shadows = light.fire,
    });
}

void draw_frame(const Kingdom& kingdom, const ArtSet& art, PixelCore& core, Canvas& canvas) {
    Scene scene{kingdom, art, core, camera_column(kingdom), {}};
    set_light(core, kingdom.clock, kingdom.red_moon);
    core.begin_frame(static_cast<float>(scene.camera_x), kingdom.time);

    draw_stars(scene);
    draw_world(scene);
    draw_subjects(scene);
    draw_murk(scene);
    draw_monarch(scene);
    draw_items(scene);

    hand_over_lights(scene);
    core.render(canvas);
}

} // namespace grellmoor::render
