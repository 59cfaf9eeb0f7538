#include "engine/kit/creature_parts.h"

#include "engine/render/ink_tag.h"
#include "engine/render/math.h"
#include "engine/render/ramps.h"

#include <algorithm>
#include <cmath>

namespace creature {
namespace {

// --- Wings ---

struct WingBuild {
    float beat = 0; // waves of a wing for each wave of the phase
    float span = 0;
    float taper = 0; // how much shorter the last row is than the first
};

// Ten rows of points from the body to the tip, one behind the other.
void draw_wing(const Creature& c, const WingBuild& build, float side, float height) {
    const float flap = std::sin(build.beat * c.phase);
    for (int i = 0; i < 10; ++i) {
        const float back = static_cast<float>(i) / 9.0F;
        const Vec3 root = {0.08F - 0.24F * back, 0.1F * side, height + 0.08F};
        const Vec3 tip = {-0.06F - 0.34F * back, build.span * side, height + 0.08F + 0.36F * flap};
        for (int j = 0; j <= 14; ++j) {
            const float t = static_cast<float>(j) / 14.0F;
            if (t > 1.0F - build.taper * back) break;
            c.point(i % 3 == 0 ? c.dark : c.colour, mix(root, tip, t));
        }
    }
}

float hover_height(const Creature& c) { return 0.72F + 0.08F * std::sin(2.0F * c.phase); }

void draw_hovering_body(const Creature& c, float height) {
    c.limb(c.colour, {{-0.24F, 0, height}, 0.15F}, {{0.2F, 0, height + 0.05F}, 0.14F});
    const Joint head = {{0.28F, 0, height + 0.12F}, 0.13F};
    c.limb(c.colour, head, head);
}

void draw_wings(const Creature& c, const WingBuild& build, float height) {
    for (const float s : SIDES) draw_wing(c, build, s, height);
    c.shadow(0.1F, 0.25F);
}

} // namespace

void bird(const Creature& c) {
    const float height = hover_height(c);
    draw_hovering_body(c, height);
    c.limb(colour::rgb(230, 170, 72), {{0.38F, 0, height + 0.11F}, 0.045F}, {{0.54F, 0, height + 0.08F}, 0.01F});
    c.limb(c.dark, {{-0.26F, 0, height}, 0.08F}, {{-0.56F, 0, height + 0.06F}, 0.025F});
    draw_wings(c, {11, 0.62F, 0.55F}, height);
}

void bat(const Creature& c) {
    const float height = hover_height(c);
    draw_hovering_body(c, height);
    for (const float s : SIDES) {
        c.limb(c.colour, {{0.28F, 0.08F * s, height + 0.22F}, 0.04F}, {{0.28F, 0.12F * s, height + 0.36F}, 0.01F});
    }
    draw_wings(c, {15, 0.72F, 0.3F}, height);
}

// The wave travels from the head, which stays in the middle, to the tail.
void snake(const Creature& c) {
    Vec3 joint = {0.72F, 0, 0.16F};
    for (int k = 1; k <= 7; ++k) {
        const auto place = static_cast<float>(k);
        const Vec3 next = {0.72F - 0.2F * place, 0.16F * std::sin(1.2F * place - 6.0F * c.phase), 0.09F};
        const float radius = 0.1F * (1.1F - place / 10.0F);
        c.limb(k % 2 == 1 ? c.dark : c.colour, {joint, radius}, {next, 0.92F * radius});
        joint = next;
    }
    c.limb(c.colour, {{0.78F, 0, 0.2F}, 0.13F}, {{0.96F, 0, 0.17F}, 0.075F});
    for (const float s : SIDES) c.point(EYES, {0.84F, 0.07F * s, 0.33F});
}

namespace {

// How much closer the points of a large sheet lie: less than a pixel apart, or the ground shows through.
float closeness(const Creature& c) {
    const Vec3 at = c.frame.at;
    const float depth = c.context.project(at.x, at.y, at.z).depth;
    const float pixels = c.frame.size * c.context.zoom * c.context.perspective_factor(depth);
    return pixels > 10 ? std::fmin(pixels / 8, 16.0F) : 1.0F;
}

// A dome of points over a wavy hem. It doesn't turn: only the half that the camera sees is there.
void draw_sheet(const Creature& c, float foot) {
    constexpr float HEIGHT = 1.08F, HEM = 0.16F;
    const Ramp ramp = cached_shade_ramp(c.colour);
    const Vec3 at = c.frame.at;
    const float size = c.frame.size;
    const float closer = closeness(c);
    float rise = 0.055F / closer; // from ring to ring
    for (float up = 0; up < HEIGHT; up += rise) {
        const float part = up / HEIGHT;
        const float cube = part * part * part;
        const float width = std::sqrt(1.0F - cube * cube);
        const float radius = 0.34F * width;
        // The crown is flat: rings as far apart as below leave a hole in it.
        if (closer > 1) rise = 0.055F / closer * std::clamp(1.4F * width, 0.1F, 1.0F);
        const float step = 0.14F / (radius + 0.1F) / closer;
        for (float angle = -1.0F; angle < 2.5561945F; angle += step) {
            if (up <= HEM && up <= 0.08F + 0.08F * std::sin(5.0F * angle + 5.0F * c.phase)) continue;
            const float cosine = std::cos(angle), sine = std::sin(angle);
            const int shade = num::clamp(num::round_to_i32(2.6F + sine - 0.6F * cosine), 1, 4);
            c.context.plot_point(shade_of(ramp, shade), at.x + size * radius * cosine, at.y + size * radius * sine,
                                 at.z + size * (foot + up));
        }
    }
}

} // namespace

void ghost(const Creature& c) {
    const float foot = 0.34F + 0.07F * std::sin(2.4F * c.phase);
    draw_sheet(c, foot);
    for (const float s : SIDES) {
        c.limb(EYES, {{0.3F, 0.12F * s, foot + 0.76F}, 0.035F}, {{0.3F, 0.12F * s, foot + 0.86F}, 0.035F});
    }
    c.shadow(0.1F, 0.3F);
}

} // namespace creature

namespace kit {

void draw_small_bird(RenderContext& context, SampleCount& samples, uint32_t colour, Vec3 at, float phase) {
    const float flap = 0.22F * std::sin(2 * math::PI * phase);
    const InkScope ink(context, INK_NEVER);
    draw_ball_chain(context, colour, BallFinish::Solid, at + Vec3{-0.22F, 0.22F, flap}, at, 0.045F, 0.06F);
    draw_ball_chain(context, colour, BallFinish::Solid, at, at + Vec3{0.22F, -0.22F, flap}, 0.06F, 0.045F);
    samples.charge(40);
}

} // namespace kit
