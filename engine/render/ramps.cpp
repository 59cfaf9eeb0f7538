#include "engine/render/ramps.h"

#include "engine/base/number.h"
#include "engine/render/colour.h"

namespace {

struct Rgb {
    float red;
    float green;
    float blue;
};

constexpr Rgb DARK_TINT = {46, 38, 84};
constexpr Rgb LIGHT_TINT = {255, 232, 180};

struct ShadeRule {
    float factor; // how much of the colour
    Rgb tint;
    float mix; // how far toward the tint
};

constexpr std::array<ShadeRule, 5> SHADES = {{
    {0.40F, DARK_TINT, 0.34F},
    {0.62F, DARK_TINT, 0.18F},
    {0.84F, DARK_TINT, 0.05F},
    {1.0F, LIGHT_TINT, 0.0F},
    {1.1F, LIGHT_TINT, 0.22F},
}};

constexpr std::array<Rgb, 5> MATERIAL_OFFSETS = {{
    {-18, 10, 12},  // brick
    {-14, -10, 6},  // stone
    {-16, -12, -4}, // planks
    {14, -10, -12}, // tile
    {-10, -8, 4},   // everything else
}};

Rgb channels(uint32_t colour) {
    return {static_cast<float>(colour::red(colour)), static_cast<float>(colour::green(colour)),
            static_cast<float>(colour::blue(colour))};
}

uint32_t pack(Rgb c) { return colour::pixel(num::to_u8(c.red), num::to_u8(c.green), num::to_u8(c.blue)); }

float shaded(const ShadeRule& rule, float value, float tint) {
    const float scaled = rule.factor * value;
    return scaled + (tint - scaled) * rule.mix;
}

struct CachedRamp {
    uint32_t key = 0xFFFFFFFF; // no colour has this key
    Ramp ramp{};
};

} // namespace

Ramp shade_ramp(uint32_t colour) {
    const Rgb from = channels(colour);
    Ramp ramp;
    for (size_t i = 0; i < ramp.size(); ++i) {
        const ShadeRule& rule = SHADES[i];
        ramp[i] = pack({shaded(rule, from.red, rule.tint.red), shaded(rule, from.green, rule.tint.green),
                        shaded(rule, from.blue, rule.tint.blue)});
    }
    return ramp;
}

Ramp cached_shade_ramp(uint32_t colour) {
    thread_local constinit std::array<CachedRamp, 64> cache;
    const uint32_t key = colour::swap_red_blue(colour & 0xFFFFFF);
    CachedRamp& entry = cache[key * 0x9E3779B1U >> 26];
    if (entry.key != key) entry = {key, shade_ramp(colour)};
    return entry.ramp;
}

Ramp material_shade_ramp(uint8_t kind, uint32_t colour) {
    const Rgb from = channels(colour);
    if (kind == 0) {
        return cached_shade_ramp(pack({num::clamp(0.78F * from.red + 26.0F, 45.0F, 220.0F),
                                       num::clamp(0.72F * from.green + 16.0F, 40.0F, 200.0F),
                                       num::clamp(0.66F * from.blue + 10.0F, 38.0F, 185.0F)}));
    }
    const Rgb& offset = MATERIAL_OFFSETS[kind > 4 ? 4 : kind - 1U];
    return cached_shade_ramp(pack({from.red + offset.red, from.green + offset.green, from.blue + offset.blue}));
}
