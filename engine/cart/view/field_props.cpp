#include "engine/cart/view/field_props.h"

#include "engine/base/number.h"
#include "engine/kit/greenery.h"
#include "engine/render/ball_chain.h"
#include "engine/render/colour.h"
#include "engine/render/math.h"
#include "engine/render/sample.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float STALK_GAP = 0.25F;

// Places from low to high in even steps, with a margin at both ends.
struct StalkLine {
    float first = 0;
    int count = 0;

    StalkLine(float low, float high) : first(low + 0.12F) {
        while (at(count) <= high - 0.12F) ++count;
    }
    float at(int i) const { return first + STALK_GAP * static_cast<float>(i); }
};

// Whether something of a stalk that stands there may be seen.
bool stalk_near_frame(Projected foot) {
    return foot.x >= -8 && foot.x < FRAME_WIDTH + 8 && foot.y >= -6 && foot.y < FRAME_HEIGHT + 18;
}

struct WheatColours {
    const Ramp& bright;
    const Ramp& golden;
    const Ramp& straw;
};

// `key` makes each stalk different.
void draw_stalk(RenderContext& context, Vec3 place, float key, float lean, const WheatColours& colours) {
    const float x = place.x + 0.14F * (math::hash2(key, 1) - 0.5F);
    const float y = place.y + 0.14F * (math::hash2(key, 2) - 0.5F);
    const float sway = std::sin(0.55F * x + 0.35F * y);
    const float height = 0.72F + 0.32F * math::hash2(key, 3);
    const float bend = 0.25F * lean + 0.22F * sway;
    const bool sunlit = sway > -0.15F;
    const uint32_t stem = sunlit ? colours.golden[3] : colours.straw[2];
    const uint32_t ear = colours.bright[sunlit ? 4 : 3];
    const uint32_t pixels[] = {colours.straw[1], colours.straw[1], stem, stem, ear, ear};
    for (int j = 1; j <= 6; ++j) {
        const float f = static_cast<float>(j) / 6.0F;
        const Vec3 at = {x + bend * f * f, y, place.z + 0.12F + height * f};
        const uint32_t pixel = pixels[j - 1];
        context.plot_point(pixel, at.x, at.y, at.z);
        if (j >= 4) context.plot_point(pixel, at.x + 0.06F, at.y + 0.04F, at.z);
    }
}

void draw_campfire(RenderContext& context, Vec3 at) {
    for (int i = 0; i < 6; ++i) {
        const float angle = static_cast<float>(i) * math::PI / 3;
        context.draw_ball(colour::rgb(138, 134, 128), BallFinish::Grain, at.x + 0.42F * std::cos(angle),
                          at.y + 0.36F * std::sin(angle), at.z + 0.08F, 0.14F);
    }
    context.draw_ball(colour::rgb(242, 134, 48), BallFinish::Gloss, at.x, at.y, at.z + 0.24F, 0.24F);
    context.draw_ball(colour::rgb(254, 214, 92), BallFinish::Gloss, at.x + 0.06F, at.y - 0.04F, at.z + 0.4F, 0.15F);
}

// The point so far from another one along a ground direction.
Vec3 along(Vec3 from, Vec2 direction, float distance, float height) {
    return {from.x + distance * direction.x, from.y + distance * direction.y, height};
}

void draw_pole(RenderContext& context, Vec3 top, uint32_t pole_colour, Vec2 arm) {
    draw_ball_chain(context, pole_colour, BallFinish::Grain, {top.x, top.y, 0}, top, 0.11F, 0.08F);
    const float arm_height = top.z - 0.15F;
    draw_ball_chain(context, colour::rgb(92, 88, 86), BallFinish::Solid, along(top, arm, -0.45F, arm_height),
                    along(top, arm, 0.45F, arm_height), 0.05F, 0.05F);
    for (const float side : {-0.36F, 0.36F}) {
        const Vec3 insulator = along(top, arm, side, top.z - 0.06F);
        context.draw_ball(colour::rgb(224, 218, 212), BallFinish::Solid, insulator.x, insulator.y, insulator.z, 0.065F);
    }
    context.cast_shadow_blob(1, top.x, top.y, top.z / 2, 0.18F, 0.4F);
}

} // namespace

namespace cart_render {

void draw_wheat_field(RenderContext& context, const WheatPatch& patch, float lean, const Ramp& bright,
                      const Ramp& golden, const Ramp& straw) {
    const auto seed = static_cast<float>(patch.seed);
    context.draw_box(colour::rgb(186, 146, 58), patch.x0, patch.y0, patch.z, patch.x1, patch.y1, patch.z + 0.16F,
                     0.7F * seed);
    const StalkLine rows(patch.y0, patch.y1);
    const StalkLine columns(patch.x0, patch.x1);
    for (int row = 0; row < rows.count; ++row) {
        for (int column = 0; column < columns.count; ++column) {
            const Vec3 place = {columns.at(column), rows.at(row), patch.z};
            if (!stalk_near_frame(context.project(place.x, place.y, place.z))) continue;
            const float key = 3.1F * seed + 73.0F * static_cast<float>(row) + 19.0F * static_cast<float>(column);
            draw_stalk(context, place, key, lean, {bright, golden, straw});
        }
    }
}

void draw_wheat_fence(RenderContext& context, const WheatPatch& patch, uint32_t wood, float width, float depth) {
    const auto& [x0, y0, x1, y1, z, seed] = patch;
    for (const float x : {x0, x1}) {
        for (const float y : {y0, y1}) {
            context.draw_box(wood, x - 0.09F, y - 0.09F, z, x + 0.09F, y + 0.09F, z + 0.78F, static_cast<float>(seed));
        }
    }
    const float low = z + 0.48F, high = z + 0.58F;
    if (width > 1.5F) context.draw_box(wood, x0, y1 - 0.04F, low, x1, y1 + 0.04F, high, 1);
    if (depth > 1.5F) context.draw_box(wood, x1 - 0.04F, y0, low, x1 + 0.04F, y1, high, 2);
}

void draw_tent_camp(RenderContext& context, float x, float y, float offset, float z, uint32_t pole_colour) {
    const float front = y + offset;
    context.draw_box(pole_colour, x - 0.06F, front - 0.02F, z, x + 0.06F, front + 0.1F, z + 1.65F, 1);
    draw_campfire(context, {x + 1.45F, y + 2, z});
}

void draw_wickets(RenderContext& context, float x, float y, float z, Vec2 direction, uint32_t stump_colour,
                  uint32_t bail_colour) {
    const Vec3 middle = {x, y, z};
    for (const float side : {-0.24F, 0.0F, 0.24F}) {
        draw_ball_chain(context, stump_colour, BallFinish::Solid, along(middle, direction, side, z),
                        along(middle, direction, side, z + 0.92F), 0.045F, 0.04F);
    }
    for (const auto [from, to] : {Vec2{-0.24F, -0.02F}, Vec2{0.02F, 0.24F}}) {
        draw_ball_chain(context, bail_colour, BallFinish::Solid, along(middle, direction, from, z + 0.94F),
                        along(middle, direction, to, z + 0.94F), 0.032F, 0.032F);
    }
}

void draw_crease(RenderContext& context, float x, float y, float z, Vec2 direction) {
    constexpr uint32_t CHALK = colour::pixel(244, 240, 228);
    for (float t = -0.95F; t <= 0.95F; t += 0.06F) {
        for (const float ahead : {0.55F, 0.6F}) {
            context.plot_point(CHALK, x + t * direction.x - ahead * direction.y,
                               y + t * direction.y + ahead * direction.x, z + 0.03F);
        }
    }
}

void draw_power_pole(RenderContext& context, Vec3 pole_a, Vec3 pole_b, uint32_t colour, Vec2 arm) {
    draw_pole(context, pole_a, colour, arm);
    draw_pole(context, pole_b, colour, arm);
}

void draw_power_cable(RenderContext& context, Vec3 pole_a, Vec2 arm, Vec3 pole_b, float span, uint32_t pixel) {
    const float sag = std::fmin(0.65F, std::fmax(0.22F, 0.045F * span));
    const float step = line_step(context, 0.045F);
    for (const float side : {-0.36F, 0.36F}) {
        const Vec3 start = along(pole_a, arm, side, pole_a.z - 0.08F);
        const Vec3 end = along(pole_b, arm, side, pole_b.z - 0.08F);
        const int points = std::max(4, num::to_i32(length(Vec2{end.x - start.x, end.y - start.y}) / step));
        for (int k = 0; k <= points; ++k) {
            const float t = static_cast<float>(k) / static_cast<float>(points);
            const Vec3 at = mix(start, end, t);
            context.plot_point(pixel, at.x, at.y, at.z - 4 * sag * t * (1 - t));
        }
    }
}

void draw_bush_clusters(RenderContext& context, const BushShape& bush, const Ramp& leaf, const Ramp& light_leaf,
                        const std::optional<Ramp>& berry) {
    const auto& [foot, width, height, clusters, seed] = bush;
    const float tuft_width = std::fmin(1.6F, std::fmax(0.7F, width));
    const float tuft_height = std::fmin(1.4F, std::fmax(0.6F, height));
    for (int k = 0; k < clusters; ++k) {
        const float cluster = 3.7F * static_cast<float>(k) + seed;
        const auto chance = [key = 127.1 * double{cluster}](double salt) { return kit::scatter(key, salt); };

        const float angle = 2 * math::PI * chance(405.21);
        const float reach = 0.48F * width * std::sqrt(chance(841.59));
        const float lift = 0.72F * height * chance(1277.97);
        const float from_middle = reach / std::fmax(0.52F * width, 0.2F);
        const float dome = std::fmax(0.2F, 1 - from_middle * from_middle);
        const Vec3 at = {foot.x + reach * std::cos(angle), foot.y + 0.78F * reach * std::sin(angle),
                         foot.z + (lift + 0.14F) * dome};

        const bool upper = at.z > foot.z + 0.46F * height;
        const bool light = upper && chance(1620.84) > 0.38F;
        context.draw_tuft(light ? light_leaf : leaf, upper ? 1 : -1, at.x, at.y, at.z,
                          tuft_width * (0.22F + 0.18F * chance(1901.37)),
                          tuft_height * (0.16F + 0.14F * chance(2275.41)), cluster);
        if (berry && upper && chance(2774.13) > 0.64F) {
            context.plot_point((*berry)[4], at.x, at.y, at.z + 0.12F);
            context.plot_point((*berry)[3], at.x + 0.06F, at.y + 0.02F, at.z + 0.1F);
        }
    }
}

} // namespace cart_render
