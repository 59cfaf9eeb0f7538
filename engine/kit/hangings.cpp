#include "engine/kit/hangings.h"

#include "engine/render/ink_tag.h"
#include "engine/render/math.h"
#include "engine/render/sample.h"

#include <algorithm>
#include <cmath>

namespace {

using kit::HangingLine;

constexpr uint32_t CORD = colour::rgb(232, 226, 214);

// What a wild script number may ask for at most.
constexpr int MAX_DOTS = 65536, MAX_PENNANTS = 4096;
constexpr float MAX_CLOTH = 128;

Vec2 span_of(const HangingLine& line) { return {line.end.x - line.start.x, line.end.y - line.start.y}; }

int pieces(float reach, float spacing, int fewest, int most) {
    return std::clamp(num::to_i32(reach / spacing), fewest, most);
}

// The middle of a piece's share of the line.
Vec3 hanging_point(const HangingLine& line, int piece, int count) {
    return line.at((static_cast<float>(piece) + 0.5F) / static_cast<float>(count));
}

// --- Pennants ---

// A triangle that swings in the wind, the more the nearer to its tip; one half is lit.
void draw_pennant(RenderContext& context, const HangingLine& line, Vec3 top, RGB colour, float swing) {
    constexpr float DEPTH = 0.34F, HALF_WIDTH = 0.17F;
    const Ramp ramp = cached_shade_ramp(colour::rgb(colour));
    const Vec2 span = span_of(line);
    const Vec2 along = span * (1 / std::fmax(length(span), 0.01F));
    const float step = line_step(context, 0.05F);
    const Steps downs(0, DEPTH, step);
    for (float down = downs.start; down < downs.end; down += step) {
        const float half = HALF_WIDTH * (1 - down / DEPTH);
        const float sway = swing * down / DEPTH;
        const Vec2 middle = {top.x + std::fabs(along.y) * sway, top.y + std::fabs(along.x) * sway};
        const Steps acrosses(-half, half, step);
        for (float across = acrosses.start; across <= acrosses.end; across += step) {
            context.plot_point(ramp[across > 0 ? 4 : 3], middle.x + along.x * across, middle.y + along.y * across,
                               top.z - down);
        }
    }
}

// --- Cloths ---

// Whether a cloth has anything at a point `across` its middle and `down` from its top edge.
bool covers(const ClothRecord& cloth, float across, float down) {
    const float out = std::fabs(across);
    switch (cloth.shape) {
    case ClothShape::Shirt: { // with sloping sleeves
        const float chest = 0.3F * cloth.width;
        return out < chest || down < 0.32F * cloth.height - 0.3F * (out - chest);
    }
    case ClothShape::Trousers: return out > 0.06F || down < 0.32F * cloth.height;
    case ClothShape::PointedHem: return down < cloth.height - 0.55F * (cloth.width / 2 - out);
    default: return true;
    }
}

// How the wind moves a cloth.
struct Billow {
    bool flag = false;
    float wind = 0;
    float swing = 0;
    float angle = 0;

    Billow(const ClothRecord& cloth, float phase)
        : flag(cloth.shape == ClothShape::Flag), wind(cloth.wind),
          swing((0.85F * wind + 0.45F) * (flag ? 0.2F : 0.1F)),
          angle(phase * (1.8F * wind + 3) + (1.3F * cloth.x + 0.7F * cloth.y)) {} // neighbours sway one after another

    // A flag hardly moves at its pole, other cloths at their line. Parts are from 0 to 1.
    float out(float wave, float part_across, float part_down) const {
        if (flag) return swing * std::sin(wave) * part_across;
        return 0.1F * wind * part_down + (part_down + 0.12F) * swing * std::sin(wave);
    }
    float droop(float from_pole) const { return flag ? (1.2F - std::fmin(wind, 1.2F)) * 0.05F * from_pole : 0; }
};

} // namespace

namespace kit {

void draw_cable(RenderContext& context, const HangingLine& line, uint32_t colour) {
    // Where it hangs steeply, its height counts: an upright line has no width.
    const float steep = std::fabs(line.end.z - line.start.z) + 4 * std::fabs(line.sag);
    const int intervals = pieces(std::fmax(length(span_of(line)), steep), line_step(context, 0.07F), 4, MAX_DOTS - 1);
    for (int i = 0; i <= intervals; ++i) {
        const Vec3 dot = line.at(static_cast<float>(i) / static_cast<float>(intervals));
        context.plot_point(colour | colour::OPAQUE, dot.x, dot.y, dot.z);
    }
}

void draw_bunting(RenderContext& context, const HangingLine& line, std::span<const RGB> colours, float phase) {
    draw_cable(context, line, CORD);
    if (colours.empty()) return;
    const int count = pieces(length(span_of(line)), 0.55F, 2, MAX_PENNANTS);
    for (int i = 0; i < count; ++i) {
        const float swing = 0.09F * std::sin(3.2F * phase + 0.9F * static_cast<float>(i));
        draw_pennant(context, line, hanging_point(line, i, count), colours[static_cast<size_t>(i) % colours.size()],
                     swing);
    }
}

void draw_laundry_line(RenderContext& context, const HangingLine& line, std::span<const RGB> colours, float phase,
                       float wind) {
    struct Garment {
        ClothShape shape;
        float width, height;
    };
    constexpr Garment GARMENTS[] = {
        {ClothShape::Shirt, 0.85F, 0.9F}, {ClothShape::Rectangle, 0.8F, 1.15F}, {ClothShape::Trousers, 0.5F, 1}};
    draw_cable(context, line, CORD);
    if (colours.empty()) return;
    const Vec2 span = span_of(line);
    const int count = pieces(length(span), 1.15F, 1, 7);
    for (int i = 0; i < count; ++i) {
        const Vec3 top = hanging_point(line, i, count);
        const Garment& garment = GARMENTS[i % 3];
        draw_hanging_cloth(context,
                           {.x = top.x,
                            .y = top.y,
                            .z = top.z,
                            .width = garment.width,
                            .height = garment.height,
                            .wind = wind,
                            .colour = colours[static_cast<size_t>(i) % colours.size()],
                            .shape = garment.shape,
                            .along_x = std::fabs(span.x) >= std::fabs(span.y),
                            .striped = i % 4 == 1},
                           phase);
    }
}

void draw_hanging_cloth(RenderContext& context, const ClothRecord& record, float phase) {
    ClothRecord cloth = record;
    if (cloth.width > MAX_CLOTH) cloth.width = MAX_CLOTH;
    if (cloth.height > MAX_CLOTH) cloth.height = MAX_CLOTH;
    const Ramp ramp = cached_shade_ramp(colour::rgb(cloth.colour));
    const Ramp stripes = cached_shade_ramp(colour::rgb(cloth.colour2));
    const Billow billow(cloth, phase);
    const Camera camera = context;
    const float step = line_step(camera, 0.065F);
    const Steps acrosses(0, cloth.width, step), downs(0, cloth.height, step);
    for (float u = acrosses.start; u <= acrosses.end; u += step) {
        const float across = u - cloth.width / 2;
        const float droop = billow.droop(u);
        for (float v = downs.start; v <= downs.end; v += step) {
            if (!covers(cloth, across, v)) continue;
            const float wave = 1.2F * v + 3.2F * u + billow.angle;
            const float out = billow.out(wave, u / cloth.width, v / cloth.height);
            const Projected at = camera.project(cloth.x + (cloth.along_x ? across : out),
                                                cloth.y + (cloth.along_x ? out : across), cloth.z - v - droop);
            splat(context, at, [&] {
                const bool striped = cloth.striped && num::to_i32(4.5F * v) % 2 == 1;
                return shade_of(striped ? stripes : ramp, num::round_to_i32(1.1F * std::cos(wave)) + 3);
            });
        }
    }
}

void draw_marquee_bulbs(RenderContext& context, SampleCount& samples, const MarqueeFrame& frame, int waves,
                        float time) {
    const InkScope ink(context, INK_NEVER);
    const int count = 2 * (frame.along + frame.up);
    const float turns = 2 * math::PI * static_cast<float>(waves);
    int bulb = 0;
    const auto draw_edge = [&](int bulbs, Vec2 start, Vec2 end) { // x along the plane, y up
        for (int i = 0; i < bulbs; ++i, ++bulb) {
            const Vec2 at = mix(start, end, static_cast<float>(i) / static_cast<float>(bulbs));
            const float wave = std::cos(turns * static_cast<float>(bulb) / static_cast<float>(count) - turns * time);
            const bool lit = 0.5F * wave + 0.5F > 0.45F;
            context.draw_ball(lit ? frame.lit : frame.dim, BallFinish::Solid, frame.x_plane ? frame.plane : at.x,
                              frame.x_plane ? at.x : frame.plane, at.y, lit ? 0.128F : 0.095F);
            samples.charge(50);
        }
    };
    draw_edge(frame.along, {frame.to, frame.top}, {frame.from, frame.top});
    draw_edge(frame.up, {frame.from, frame.top}, {frame.from, frame.bottom});
    draw_edge(frame.along, {frame.from, frame.bottom}, {frame.to, frame.bottom});
    draw_edge(frame.up, {frame.to, frame.bottom}, {frame.to, frame.top});
}

} // namespace kit
