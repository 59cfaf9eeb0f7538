#include "engine/pixel_core/profile.h"
#include "engine/pixel_core/shade.h"
#include "engine/pixel_core/stages.h"
#include "engine/render/colour.h"
#include "engine/render/render_settings.h"

#include <algorithm>
#include <cmath>

namespace pixel_core {
namespace {

uint32_t mirror_colour(uint32_t own, uint32_t source, LightColour tint, float part) {
    const auto channel = [&](int shift, float tone) {
        const auto value = [shift](uint32_t colour) { return static_cast<float>(colour >> shift & 0xFF); };
        return uint32_t{num::to_u8((1.0F - part) * value(own) + part * (tone * value(source)))} << shift;
    };
    return colour::OPAQUE | channel(16, tint.r) | channel(8, tint.g) | channel(0, tint.b);
}

// Lamps shine from the water, too, and so does a bright sky.
uint8_t mirror_emission(const GPixel& source, float part) {
    if (source.emission >= 21) return num::to_u8(part * static_cast<float>(source.emission) * 0.65F);
    const uint32_t sum = colour::red(source.albedo) + colour::green(source.albedo) + colour::blue(source.albedo);
    if (source.layer != 255 || sum < 333) return 0;
    return num::to_u8(std::min(part * static_cast<float>(sum / 3 - 110) * 0.42F, 95.0F));
}

void reflect_row(PixelCore& core, const WaterReflection& water, int water_line, int distance) {
    const float wave = std::sin(core.time * 2.8F + static_cast<float>(distance) * 0.45F);
    const int ripple = num::clamp(num::round_to_i32(wave * water.ripple), -FRAME_WIDTH, FRAME_WIDTH);
    const float fade = std::min(static_cast<float>(distance) / 96.0F, 0.55F);
    GPixel* row = &core.gbuf.at(0, water_line + distance);
    const GPixel* source_row = &core.gbuf.at(0, water_line - 1 - distance);
    // Long stretches mirror the same colour in the same water.
    uint32_t own = 0;
    uint32_t source_colour = 0;
    float last_part = -1;
    uint32_t mirrored = 0;
    for (int x = 0; x < FRAME_WIDTH; ++x) {
        const float reflect = core.materials[row[x].material & 31U].reflect;
        if (!(reflect > 0.01F)) continue;
        const GPixel& source = source_row[num::clamp(x + ripple, 0, FRAME_WIDTH - 1)];
        const float part = num::clamp((1.0F - fade) * reflect, 0.0F, 0.88F);
        if (row[x].albedo != own || source.albedo != source_colour || part != last_part) {
            own = row[x].albedo;
            source_colour = source.albedo;
            last_part = part;
            mirrored = mirror_colour(own, source_colour, water.tint, part);
        }
        row[x].albedo = mirrored;
        row[x].emission = std::max(row[x].emission, mirror_emission(source, part));
    }
}

LightLevel light_level() { return LightLevel{static_cast<uint8_t>(RENDER_SETTINGS.lighting & 3)}; }

void show_albedo(const PixelCore& core, Canvas& canvas) {
    for (size_t i = 0; i < FRAME_PIXELS; ++i) canvas[i] = colour::swap_red_blue(core.gbuf[i].albedo);
}

} // namespace

void reflect_water(PixelCore& core) {
    const int64_t line = int64_t{core.reflection->row} - core.scroll_y;
    if (line < 1 || line >= FRAME_HEIGHT) return;
    const int water_line = static_cast<int>(line);
    const int rows = std::min(water_line, FRAME_HEIGHT - water_line);
    const auto reflect = [&](int first, int last) {
        for (int g = first; g < last; ++g) reflect_row(core, *core.reflection, water_line, g);
    };
    if (rows < 16) return reflect(0, rows);
    share_work([&] { reflect(0, rows / 2); }, [&] { reflect(rows / 2, rows); });
}

void light_scenery(PixelCore& core) {
    if (light_level() == LightLevel::Off) return;
    cast_sun_shadows(core);
    bounce_light(core);
}

} // namespace pixel_core

void PixelCore::render(Canvas& canvas) {
    using namespace pixel_core;
    const LightLevel level = light_level();
    ProfileMark mark = profile_render();
    if (reflection) reflect_water(*this);
    mark = profile_stage(mark, Stage::Reflection);
    if (level == LightLevel::Off) {
        show_albedo(*this, canvas);
        profile_stage(mark, Stage::Grade);
        return;
    }
    light_scenery(*this);
    mark = profile_stage(mark, Stage::Sun);
    light_points(*this, level);
    mark = profile_stage(mark, Stage::Lights);
    const Shader shader(*this, level);
    composite(shader, *this);
    mark = profile_stage(mark, Stage::Composite);
    bloom();
    mark = profile_stage(mark, Stage::Bloom);
    grade(shader, canvas);
    profile_stage(mark, Stage::Grade);
}
