#include "engine/cart/houses/arch.h"

#include "engine/render/colour.h"
#include "engine/render/ink_tag.h"
#include "engine/render/math.h"
#include "engine/render/sample.h"

#include <cmath>

namespace cart_render {

namespace {

constexpr float HALF_THICKNESS = 0.3F;

struct Span {
    float from = 0;
    float to = 0;
};

// A box of an arch, from end to end of its span, across it, and upward from its base.
void draw_course(RenderContext& context, const Arch& arch, uint32_t colour, Span along, float half_depth, Span height,
                 float grain_seed) {
    const float z0 = arch.base + height.from;
    const float z1 = arch.base + height.to;
    if (arch.along_x) {
        context.draw_box(colour, arch.x + along.from, arch.y - half_depth, z0, arch.x + along.to, arch.y + half_depth,
                         z1, grain_seed);
    } else {
        context.draw_box(colour, arch.x - half_depth, arch.y + along.from, z0, arch.x + half_depth, arch.y + along.to,
                         z1, grain_seed);
    }
}

void draw_pier(RenderContext& context, const Arch& arch, uint32_t trim, float place, float height, float grain_seed) {
    const auto course = [&](uint32_t colour, float margin, Span heights, float seed) {
        const float half = HALF_THICKNESS + margin;
        draw_course(context, arch, colour, {place - half, place + half}, half, heights, seed);
    };
    course(arch.colour, 0, {0, height}, grain_seed);
    course(trim, 0.08F, {0, 0.3F}, 3);
    course(trim, 0.06F, {height - 0.14F, height + 0.04F}, 5);
}

} // namespace

void draw_stone_ring(RenderContext& context, const StoneRing& ring) {
    const bool weathers = math::detail_level() > 0;
    const float inner = std::fmax(0.2F, ring.half_span - ring.half_thickness);
    const Steps across(-ring.half_thickness, ring.half_thickness, 0.06F);
    const auto from_crown = [](float angle) { return std::abs(angle - math::PI / 2); };
    const auto fallen = [&](float angle) { return ring.broken && from_crown(angle) < 0.24F; };
    with_projection(context, [&](auto project) {
        for (float angle = 0; angle <= math::PI; angle += fallen(angle) ? 0.015F : 0.012F) {
            if (fallen(angle)) continue;
            const float place = 4.2F * angle; // about thirteen stones
            const float stone = num::floor(place);
            const bool joint = place - stone < 0.12F;
            const bool keystone = from_crown(angle) < 0.14F;
            const bool weathered =
                weathers && !keystone && math::hash2(stone + static_cast<float>(ring.seed), 9) > 0.52F;
            const Ramp& ramp = weathered ? ring.weathered : ring.stone;
            const uint32_t face = ramp[joint ? 1 : 3];
            const uint32_t edge = ramp[joint ? 1 : 4];
            const float outer = ring.half_span + ring.half_thickness + (keystone ? ring.keystone_rise : 0.0F);
            const float cos = std::cos(angle);
            const float sin = std::sin(angle);
            const Steps radii(inner, outer, 0.06F);
            for (float r = radii.start; r <= radii.end; r += radii.step) {
                const float along = r * cos;
                const float z = ring.springing + r * sin;
                const bool outside = keystone || std::abs(r - outer) < 0.05F;
                for (float t = across.start; t <= across.end; t += across.step) {
                    const bool lit = outside || std::abs(t - ring.half_thickness) < 0.05F;
                    const Projected at = ring.along_x ? project(ring.x + along, ring.y + t, z)
                                                      : project(ring.x + t, ring.y + along, z);
                    splat(context, at, [&] { return lit ? edge : face; });
                }
            }
        }
    });
}

void draw_arch(RenderContext& context, const Arch& arch) {
    const bool ruined = arch.condition == BuildingCondition::ruined;
    const uint32_t trim = colour::scaled(arch.colour, 1.1F);
    const auto seed = static_cast<float>(arch.seed);
    draw_pier(context, arch, trim, -arch.half_span, arch.height, seed + 10);
    draw_pier(context, arch, trim, arch.half_span, ruined ? 0.85F * arch.height : arch.height, seed + 12);

    draw_stone_ring(context, {
        .x = arch.x,
        .y = arch.y,
        .springing = arch.base + arch.height,
        .along_x = arch.along_x,
        .half_span = arch.half_span,
        .half_thickness = HALF_THICKNESS,
        .keystone_rise = 0.09F,
        .broken = ruined,
        .seed = arch.seed,
        .stone = cached_shade_ramp(arch.colour),
        .weathered = material_shade_ramp(static_cast<uint8_t>(arch.material), arch.colour),
    });
    if (ruined) return;
    const float end = arch.half_span + HALF_THICKNESS;
    const float crown = arch.height + arch.half_span + HALF_THICKNESS / 2;
    draw_course(context, arch, trim, {-end, end}, 0.85F * HALF_THICKNESS, {crown - 0.18F, crown + 0.14F}, 7);
}

void draw_arch_garland(RenderContext& context, const Arch& arch) {
    constexpr uint32_t LEAVES = colour::rgb(100, 126, 78);
    constexpr float IN_FRONT = 0.27F;
    const InkScope ink(context, kit::own_tag_or(context, INK_NEVER));
    const float top = arch.base + arch.height + 0.9F * arch.half_span;
    bool low = false;
    for (const float place : {-0.72F, -0.24F, 0.24F, 0.72F}) {
        const float along = place * arch.half_span;
        const float x = arch.x + (arch.along_x ? along : IN_FRONT);
        const float y = arch.y + (arch.along_x ? IN_FRONT : along);
        context.draw_ball(LEAVES, BallFinish::Grain, x, y, low ? top - 0.25F : top, 0.24F);
        low = !low;
    }
}

} // namespace cart_render
