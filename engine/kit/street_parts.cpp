#include "engine/kit/street_parts.h"

#include "engine/kit/model_frame.h"
#include "engine/kit/prefab.h"
#include "engine/kit/prefab_parts.h"
#include "engine/kit/shapes.h"
#include "engine/render/ink_tag.h"
#include "engine/render/sample.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace {

using colour::rgb;
using prefab::around;
using prefab::Span;
using prefab::Taper;

// Scripts can ask for any size; larger ones than this are drawn in this one.
constexpr float MAX_SIZE = 128;
constexpr uint32_t MAX_STEPS = 256;

constexpr uint32_t IRON = rgb(62, 64, 70);
constexpr uint32_t GOLD = rgb(226, 184, 84);

float size_or(float given, float fallback) { return given > 0 ? std::fmin(given, MAX_SIZE) : fallback; }

// One part while it is drawn, placed from its foot like a prefab.
struct Part : prefab::Prefab {
    SampleCount& samples;
    const PartOptions& options;

    void tapered(uint32_t rod_colour, BallFinish finish, Vec3 start, Vec3 end, Taper radius) const {
        draw_ball_chain(context, rod_colour, finish, at + start, at + end, radius(0), radius(1));
    }
    // A point given along and across the axis of the options, in the part's own frame.
    Vec3 on_axis(float along, float across, float z) const {
        return options.axis_x ? Vec3{along, across, z} : Vec3{across, along, z};
    }
    // Charges for about so many square units. Parts that a script can make huge also say how many samples they take.
    // False when the scene can't afford them by far.
    bool charge(float area, float taken = 0) const {
        return samples.pay(area * (context.zoom * context.zoom) * 1.5F, taken);
    }
    float box_samples(Vec3 size) const {
        const Vec3 steps = size * (1 / sample_step(context, 0.045F)) + Vec3{1, 1, 1}; // at least one row each
        return steps.x * steps.y + (steps.x + steps.y) * steps.z;
    }
    uint32_t tag(uint32_t tinted_by, uint8_t marker) const {
        return kit::own_or_tinted_tag(context, tinted_by, marker);
    }
};

using Painter = void(const Part& p);

// --- Poles and pipes ---

void lamp(const Part& p) {
    const float height = size_or(p.options.h, 2.6F);
    if (!p.charge(std::fmax(height, 0.1F) * 0.4F)) return;
    const uint32_t colour = p.options.color.value_or(IRON);
    const InkScope ink(p.context, p.tag(colour, 0xAE));
    p.tapered(colour, BallFinish::Solid, {}, {0, 0, height}, {0.065F, -0.02F});
    p.ball(p.options.accent.value_or(rgb(252, 228, 146)), BallFinish::Gloss, {0, 0, height + 0.11F}, 0.16F);
}

// Its mouth always looks toward +x.
void stovepipe(const Part& p) {
    if (!p.charge(1.2F)) return;
    const uint32_t colour = p.options.color.value_or(rgb(142, 152, 156));
    const InkScope ink(p.context, p.tag(colour, 0xAE));
    p.tapered(colour, BallFinish::Matte, {}, {0, 0, 1.1F}, {0.18F, -0.02F});
    p.tapered(colour, BallFinish::Matte, {0, 0, 1.1F}, {0.4F, 0, 1.37F}, {0.15F, -0.02F});
    p.ball(rgb(54, 54, 64), BallFinish::Solid, {0.43F, 0, 1.39F}, 0.11F);
}

void weathervane(const Part& p) {
    const float height = size_or(p.options.h, 2.3F);
    if (!p.charge(std::fmax(height, 0.1F))) return;
    const uint32_t colour = p.options.color.value_or(IRON);
    const InkScope ink(p.context, p.tag(colour, 0xA6));
    p.tapered(colour, BallFinish::Solid, {}, {0, 0, height}, {0.042F, -0.01F});
    p.rod(colour, BallFinish::Solid, {-0.45F, 0, 0.76F * height}, {0.45F, 0, 0.76F * height}, 0.028F);
    if (p.options.accent) p.ball(*p.options.accent, BallFinish::Gloss, {0, 0, height + 0.1F}, 0.14F);
}

void utility_pole(const Part& p) {
    if (!p.charge(std::fmax(size_or(p.options.h, 0), 3.0F))) return;
    constexpr uint32_t WOOD = rgb(108, 86, 68);
    const float height = size_or(p.options.h, 4);
    const float arm = height - 0.45F;
    const InkScope ink(p.context, p.tag(WOOD, 0xA6));
    p.tapered(WOOD, BallFinish::Matte, {}, {0, 0, height}, {0.14F, -0.04F});
    p.rod(rgb(82, 74, 68), BallFinish::Solid, p.on_axis(-0.72F, 0, arm), p.on_axis(0.72F, 0, arm), 0.06F);
    for (const float along : {-0.55F, 0.0F, 0.55F}) {
        p.ball(rgb(226, 232, 234), BallFinish::Gloss, p.on_axis(along, 0, arm + 0.1F), 0.075F);
    }
}

// --- Things that stand or hang at a house ---

void barrel(const Part& p) {
    const float height = size_or(p.options.h, 0.6F);
    if (!p.charge(std::fmax(height, 0.1F) * 0.5F)) return;
    p.lathe(p.options.color.value_or(rgb(138, 96, 64)), MaterialKind::planks, {}, height, kit::bulge_radius);
}

void draw_prefab(const Part& p, PropKind kind, float taken) {
    if (!p.charge(1.2F, taken)) return;
    std::optional<RGB> colour;
    if (p.options.color) colour = colour::unpacked(*p.options.color);
    kit::draw_prefab(p.context, kind, p.at, p.options.scale, colour, p.options.seed);
}
void crates(const Part& p) {
    draw_prefab(p, PropKind::crates, 2 * p.box_samples(Vec3{0.84F, 0.84F, 0.84F} * p.options.scale));
}
void bench(const Part& p) { // only its length grows
    draw_prefab(p, PropKind::bench, 2 * p.box_samples({1.9F * p.options.scale, 0.3F, 0.2F}));
}

// Here the axis of the options is the one that the wall faces; the box runs across it.
void window_box(const Part& p) {
    const float width = size_or(p.options.w, 1);
    if (!p.charge(std::fmax(width, 0.1F) * 0.5F)) return;
    constexpr uint32_t WOOD = rgb(128, 86, 58);
    if (p.options.axis_x) {
        p.box(WOOD, {0.04F, 0.28F}, {0, width}, {-0.02F, 0.2F}, 1.7F * p.at.y);
    } else {
        p.box(WOOD, {0, width}, {0.04F, 0.28F}, {-0.02F, 0.22F}, p.at.x);
    }
    const InkScope ink(p.context, kit::own_tag_or(p.context, INK_NEVER));
    const uint32_t leaf = p.options.color.value_or(rgb(104, 144, 78));
    const uint32_t flower = p.options.color2.value_or(rgb(222, 128, 136));
    const int plants = std::max(num::to_i32(std::ceil(width / 0.24F)), 2);
    for (int i = 0; i < plants; ++i) {
        const float place = (static_cast<float>(i) + 0.5F) / static_cast<float>(plants) * width;
        p.ball(leaf, BallFinish::Matte, p.on_axis(0.22F, place, 0.26F), 0.16F);
        if (i % 2 == 0) p.ball(flower, BallFinish::Solid, p.on_axis(0.28F, place + 0.04F, 0.34F), 0.08F);
    }
}

void ac_unit(const Part& p) {
    if (!p.charge(0.7F)) return;
    constexpr uint32_t CASE = rgb(218, 214, 202);
    {
        const InkScope ink(p.context, p.tag(CASE, 0xAE));
        const Span narrow = around(0, 0.34F), wide = around(0, 0.52F);
        p.box(CASE, p.options.axis_x ? narrow : wide, p.options.axis_x ? wide : narrow, {0, 0.66F}, 1.3F);
    }
    p.context.ink_tag = INK_NEVER;
    const Vec3 hub = p.on_axis(0.37F, -0.08F, 0.3432F);
    p.ball(rgb(52, 56, 62), BallFinish::Solid, hub, 0.22F);
    const float turn = 2 * math::PI * p.options.phase;
    for (const float angle : {turn, turn + 1.5708F}) {
        const Vec3 blade = p.on_axis(0.02F, 0.17F * std::cos(angle), 0.17F * std::sin(angle));
        p.rod(rgb(128, 134, 140), BallFinish::Solid, hub - blade, hub + blade, 0.04F);
    }
    p.context.ink_tag = INK_FROM_PIXEL;
}

// --- Stairs ---

uint32_t step_count(uint32_t given) { return given >= 2 ? std::min(given, MAX_STEPS) : 12; }

// Each step is a block that reaches down to where the stairs begin.
void stairs(const Part& p) {
    const Vec3 way = p.options.to.value_or(p.at + Vec3{-4, 0, 4}) - p.at;
    const uint32_t steps = step_count(p.options.steps);
    const float half = size_or(p.options.w, 1.5F) / 2 / std::fmax(length(Vec2{way.x, way.y}), 0.1F);
    const Vec3 side = {-way.y * half, way.x * half, 0};
    // The blocks lie along the axes: those of slanting stairs cover each other for the most part.
    const auto count = static_cast<float>(steps);
    const Vec3 block = {std::fabs(way.x) / count + 2 * std::fabs(side.x),
                        std::fabs(way.y) / count + 2 * std::fabs(side.y), std::fabs(way.z) / 2};
    if (!p.charge(std::fmax(std::fabs(way.z), 0.1F) * std::fmax(std::fabs(way.x) + std::fabs(way.y), 0.1F),
                  count * p.box_samples(block))) {
        return;
    }
    const uint32_t colour = p.options.color.value_or(rgb(190, 184, 172));
    const InkScope ink(p.context, p.tag(colour, 0xA6));

    const auto widened = [](float a, float b, float by) {
        return Span{std::fmin(a, b) - std::fabs(by), std::fmax(a, b) + std::fabs(by)};
    };
    for (uint32_t i = 0; i < steps; ++i) {
        const Vec3 from = way * (static_cast<float>(i) / static_cast<float>(steps));
        const Vec3 to = way * (static_cast<float>(i + 1) / static_cast<float>(steps));
        p.box(colour, widened(from.x, to.x, side.x), widened(from.y, to.y, side.y), {0, to.z},
              0.3F * static_cast<float>(i));
    }

    constexpr Vec3 RAIL = {0, 0, 0.85F};
    p.rod(rgb(56, 58, 64), BallFinish::Solid, side + RAIL, way + side + RAIL, 0.045F);
    for (const float t : {0.0F, 0.5F, 1.0F}) {
        const Vec3 foot = way * t + side;
        p.rod(rgb(56, 58, 64), BallFinish::Solid, foot, foot + RAIL, 0.04F);
    }
}

// --- Bicycles ---

void bicycle(const Part& p) {
    if (!p.charge(1.12F)) return;
    constexpr uint32_t TYRE = rgb(54, 58, 64);
    constexpr float WHEEL = 0.24F, REAR = -0.38F, FRONT = 0.38F;
    constexpr int TYRE_BALLS = 18; // close enough for a ring
    const InkScope ink(p.context, p.tag(TYRE, 0x8D));
    const kit::ModelFrame place({}, p.options.yaw, 1);
    for (const float hub : {REAR, FRONT}) {
        for (int i = 0; i < TYRE_BALLS; ++i) {
            const float angle = static_cast<float>(i) * (2 * math::PI / TYRE_BALLS);
            p.ball(TYRE, BallFinish::Solid,
                   place({hub + WHEEL * std::cos(angle), 0, WHEEL + WHEEL * std::sin(angle)}), 0.045F);
        }
        p.ball(rgb(196, 198, 202), BallFinish::Solid, place({hub, 0, WHEEL}), 0.055F);
    }

    const uint32_t colour = p.options.color.value_or(rgb(92, 138, 148));
    constexpr Vec3 SEAT = {-0.16F, 0, 0.62F}, HANDLEBAR = {0.26F, 0, 0.66F};
    const auto tube = [&](Vec3 start, Vec3 end, float radius) {
        p.rod(colour, BallFinish::Solid, place(start), place(end), radius);
    };
    tube({REAR, 0, WHEEL}, SEAT, 0.035F);
    tube(SEAT, HANDLEBAR, 0.038F);
    tube({-0.05F, 0, WHEEL}, HANDLEBAR, 0.038F);
    tube({FRONT, 0, WHEEL}, HANDLEBAR, 0.035F);
    p.rod(rgb(180, 184, 188), BallFinish::Solid, place(HANDLEBAR + Vec3{0, -0.2F, 0.08F}),
          place(HANDLEBAR + Vec3{0, 0.2F, 0.08F}), 0.035F);
    p.ball(rgb(118, 82, 56), BallFinish::Matte, place(SEAT + Vec3{0, 0, 0.06F}), 0.075F);
}

// --- Sunshades ---

// The shade of a canopy that is lit from one side.
int canopy_shade(float shade) { return std::clamp(num::round_to_i32(shade), 1, 4); }

// Always stands on the ground plane.
void parasol(const Part& part) {
    const float height = size_or(part.options.h, 2.2F), radius = size_or(part.options.w, 1);
    if (!part.charge(4, 7000 * radius)) return; // however large, it has as many spokes
    Part p = part;
    p.at.z = 0;
    p.box(rgb(96, 78, 60), around(0, 0.04F), around(0, 0.04F), {0, height + 0.1F}, 2);

    const Ramp ramps[] = {cached_shade_ramp(p.options.color.value_or(rgb(226, 110, 90))),
                          cached_shade_ramp(p.options.color2.value_or(rgb(240, 230, 210)))};
    const Camera camera = p.context;
    for (float angle = 0; angle < 2 * math::PI; angle += 0.018F) {
        const float sine = std::sin(angle), cosine = std::cos(angle);
        const float edge = radius * (0.95F + 0.05F * std::fabs(std::cos(16 * angle)));
        const int sector = num::to_i32(8 * angle / (2 * math::PI));
        const uint32_t pixel = shade_of(ramps[sector % 2], canopy_shade(3 + 0.9F * sine - 0.4F * cosine));
        for (float out = 0; out <= edge; out += 0.05F) {
            const Projected at = camera.project(p.at.x + out * cosine, p.at.y + out * sine,
                                                height + 0.1F - 0.42F * (out * out) / radius);
            splat(p.context, at, [pixel] { return pixel; });
        }
    }
    p.context.cast_shadow_blob(1, p.at.x, p.at.y, 0.55F * height, 0.8F * radius, 0.4F);
}

void draw_cafe_table(const Part& p, uint32_t stand) {
    constexpr uint32_t RIM = rgb(184, 140, 92);
    p.band(stand, {}, 0.66F, [](float t) { return t <= 0.85F ? 0.06F : 0.4F; });
    p.disc(stand | colour::OPAQUE, {0, 0, 0.66F}, 0.4F);
    p.band(RIM, {0, 0, 0.62F}, 0.06F, Taper{0.44F});
    p.disc(RIM | colour::OPAQUE, {0, 0, 0.68F}, 0.44F);
}

// With trim its sectors take turns in two colours within a border; without, it has thin ribs.
struct Canopy {
    Ramp ramp;
    Ramp second;
    uint32_t border = 0;
    bool trim = false;

    uint32_t pixel(float angle, float out) const {
        const int shade = canopy_shade(3.1F + 0.8F * std::sin(angle) - 0.5F * std::cos(angle) - 0.5F * out);
        if (!trim) return std::cos(8 * angle) > 0.92F ? shade_of(second, shade - 1) : shade_of(ramp, shade);
        if (out > 0.92F) return border;
        return shade_of(num::to_i32(angle / (math::PI / 4)) % 2 == 0 ? ramp : second, shade);
    }
};

void draw_canopy(const Part& p, const Canopy& canopy, float height, float radius) {
    if (!p.samples.admit(num::to_u64(3740 * radius * radius))) return; // about as many as the loops visit
    const Camera camera = p.context;
    for (float out = 0; out <= radius; out += 0.028F) {
        const float part = out / radius;
        const float z = p.at.z + height - 0.46F * (part * part);
        const float step = std::fmin(0.03F / std::fmax(out, 0.06F), 0.45F);
        for (float angle = 0; angle < 2 * math::PI; angle += step) {
            const Projected at = camera.project(p.at.x + out * std::cos(angle), p.at.y + out * std::sin(angle), z);
            splat(p.context, at, [&] { return canopy.pixel(angle, part); });
            ++p.samples.plotted;
        }
    }
}

void umbrella(const Part& p) {
    constexpr uint32_t WOOD = rgb(98, 74, 54);
    const float height = size_or(p.options.h, 2.5F), radius = size_or(p.options.w, 1.08F);
    const uint32_t colour = p.options.color.value_or(rgb(244, 230, 194));
    draw_cafe_table(p, WOOD);
    p.rod(WOOD, BallFinish::Solid, {0, 0, 0.65F}, {0, 0, height - 0.02F}, 0.045F);
    {
        const InkScope ink(p.context, p.tag(colour, 0x9F));
        draw_canopy(p,
                    {cached_shade_ramp(colour), cached_shade_ramp(p.options.color2.value_or(rgb(206, 188, 152))),
                     p.options.accent.value_or(GOLD) | colour::OPAQUE, p.options.trim},
                    height, radius);
    }
    p.context.cast_shadow_blob(1, p.at.x, p.at.y, p.context.above_ground(p.at.z) + height - 0.35F, radius - 0.03F,
                               0.42F);
}

// Striped canvas that slopes away from the wall, with a scalloped edge that hangs from its front.
void awning(const Part& p) {
    constexpr float STRIPE = 0.36F;
    const float width = size_or(p.options.w, 3), depth = size_or(p.options.d, 1), drop = size_or(p.options.drop, 0.48F);
    const uint32_t colour = p.options.color.value_or(rgb(192, 74, 62));
    const uint32_t border = p.options.accent.value_or(GOLD) | colour::OPAQUE;
    const Ramp ramps[] = {cached_shade_ramp(colour),
                          cached_shade_ramp(p.options.color2.value_or(rgb(238, 228, 208)))};
    const InkScope ink(p.context, p.tag(colour, 0xAE));
    const float step = p.context.perspective > 0 ? 0.025F : 0.032F;
    if (!p.samples.admit(num::to_u64((depth / step + 1) * (width / step + 1)))) return;

    const Camera camera = p.context;
    const auto sample = [&](float out, float along, float z, auto shade) {
        const Vec3 place = p.at + p.on_axis(out, along, z);
        splat(p.context, camera.project(place.x, place.y, place.z), shade);
        ++p.samples.plotted;
    };
    const auto stripe = [&](float along) -> const Ramp& { return ramps[num::to_i32(along / STRIPE) % 2]; };
    for (float out = 0; out <= depth; out += step) {
        const float part = out / std::fmax(depth, 0.05F);
        const size_t shade = part < 0.18F ? 4 : part > 0.86F ? 2 : 3;
        for (float along = 0; along <= width; along += step) {
            sample(out, along, -part * drop, [&] { return stripe(along)[shade]; });
        }
    }
    for (float along = 0; along <= width; along += step) {
        const float stripes = along / STRIPE;
        const float hem = 0.18F + 0.14F * std::sin(math::PI * (stripes - num::floor(stripes)));
        for (float down = 0; down <= hem; down += step) {
            const bool bordered = p.options.trim && down > hem - 0.04F;
            sample(depth, along, -drop - down, [&] { return bordered ? border : stripe(along)[2]; });
        }
    }
}

struct StreetPart {
    std::string_view name;
    Painter* paint;
};
constexpr StreetPart PARTS[] = {
    {"ac_unit", ac_unit},
    {"utility_pole", utility_pole},
    {"bicycle", bicycle},
    {"stairs", stairs},
    {"parasol", parasol},
    {"umbrella", umbrella},
    {"awning", awning},
    {"lamp", lamp},
    {"window_box", window_box},
    {"weathervane", weathervane},
    {"stovepipe", stovepipe},
    {"barrel", barrel},
    {"crates", crates},
    {"bench", bench},
};
static_assert(std::ranges::equal(PARTS, kit::STREET_PARTS, {}, &StreetPart::name));

} // namespace

bool kit::draw_street_part(RenderContext& context, SampleCount& samples, std::string_view name, Vec3 at,
                           const PartOptions& options) {
    const auto* found = std::ranges::find(PARTS, name, &StreetPart::name);
    if (found == std::end(PARTS)) return false;
    found->paint({{context, at}, samples, options});
    return true;
}
