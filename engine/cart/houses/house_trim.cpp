// What hangs on a building or holds it up: stilts, awnings and ivy.
#include "engine/cart/houses/building.h"
#include "engine/kit/shapes.h"
#include "engine/render/sample.h"

#include <algorithm>
#include <cmath>

namespace cart_render {
namespace {

using colour::rgb;

// Decides post colour, post thickness and bracing alike, so the three always agree.
bool has_wooden_posts(const BuildingSpec& spec) {
    return spec.material == MaterialKind::planks || spec.material == MaterialKind::thatch;
}

// A row of posts along one side of the footprint.
struct PostRow {
    float first = 0;
    float length = 0;
    int count = 2;

    // Divides by count - 1, so a row needs at least two posts; post_row sees to that.
    float at(int i) const { return first + static_cast<float>(i) / static_cast<float>(count - 1) * length; }
    bool is_end(int i) const { return i == 0 || i == count - 1; }
};

// A side from 0 to 5.4 with an inset of 0.22 gets three posts, at 0.22, 2.7 and 5.18.
PostRow post_row(float start, float end, float inset) {
    const float length = end - start;
    return {start + inset, length - 2 * inset, std::max(2, num::round_to_i32(length / 1.8F))};
}

void draw_post(RenderContext& context, uint32_t colour, float x, float y, float half, float top, float grain) {
    context.draw_box(colour, x - half, y - half, 0, x + half, y + half, top, grain);
}

void draw_brace(RenderContext& context, Vec3 from, Vec3 to) {
    const uint32_t pixel = cached_shade_ramp(rgb(96, 70, 48))[2];
    // At least four intervals, so even a very short brace has five points and the division below
    // has a nonzero divisor.
    const int points = std::max(4, num::to_i32(length(to - from) / line_step(context, 0.07F)));
    for (int i = 0; i <= points; ++i) {
        const Vec3 at = mix(from, to, static_cast<float>(i) / static_cast<float>(points));
        context.plot_point(pixel, at.x, at.y, at.z);
    }
}

} // namespace

uint32_t post_colour(const BuildingSpec& spec) {
    return has_wooden_posts(spec) ? rgb(118, 86, 58) : rgb(156, 150, 140);
}

void draw_stilts(RenderContext& context, const BuildingSpec& spec) {
    const bool wooden = has_wooden_posts(spec);
    const float half = wooden ? 0.12F : 0.22F;
    // On a narrow footprint the inset shrinks with the shorter side: a side of 1 gives 0.15
    // instead of 0.22.
    const float inset = std::min({0.22F, 0.15F * (spec.x1 - spec.x0), 0.15F * (spec.y1 - spec.y0)});
    const PostRow across = post_row(spec.x0, spec.x1, inset);
    const PostRow deep = post_row(spec.y0, spec.y1, inset);

    // The floor slab reaches 0.02 above the base, so it overlaps the foot of the walls.
    context.draw_box(spec.trim_colour, spec.x0 - 0.06F, spec.y0 - 0.06F, spec.base - 0.24F, spec.x1 + 0.06F,
                     spec.y1 + 0.06F, spec.base + 0.02F, 0);
    for (int i = 0; i < across.count; ++i) {
        for (int j = 0; j < deep.count; ++j) {
            // Keeps only the outline of the grid: 4 by 3 posts leave out the 2 inner ones and draw
            // 10.
            if (!across.is_end(i) && !deep.is_end(j)) continue;
            const auto grain = static_cast<float>(7 * i + 3 * j);
            draw_post(context, post_colour(spec), across.at(i), deep.at(j), half, spec.base, grain);
            draw_post(context, spec.trim_colour, across.at(i), deep.at(j), half + 0.06F, 0.18F, grain);
        }
    }
    if (!wooden) return;
    const float front = spec.y1 - inset;
    // Stops one post early because each brace reaches to the next one. Only the y1 row is braced,
    // from 0.2 above the ground up to 0.4 under the floor.
    for (int i = 0; i + 1 < across.count; ++i) {
        draw_brace(context, {across.at(i), front, 0.2F}, {across.at(i + 1), front, spec.base - 0.4F});
    }
}

void draw_awning(RenderContext& context, const BuildingSpec& spec, const FacadeFrame& door_facade, float door_offset,
                 float length) {
    constexpr float STEP = 0.05F, DEPTH = 0.9F;
    const Ramp stripes[] = {cached_shade_ramp(colour::rgb(spec.awning.value_or(RGB{}))),
                            cached_shade_ramp(rgb(240, 232, 216))};
    // The cloth falls by half of its reach, so from 2.3 above the base at the wall it comes down
    // to 1.85 at the outer edge.
    const float top = spec.base + 2.3F;
    const float half_width = num::clamp(0.3F * length, 0.9F, 1.9F);
    const auto plot = [&](uint32_t pixel, float u, float height, float out) {
        const Vec3 at = door_facade.point(door_offset + u, height, out);
        context.plot_point(pixel, at.x, at.y, at.z);
    };
    for (float u = -half_width; u <= half_width; u += STEP) {
        // Adding half_width makes the count start at zero, as a negative remainder would index
        // outside the two stripes. Each stripe is about 0.38 wide.
        const Ramp& stripe = stripes[num::to_i32((half_width + u) * 2.6F) % 2];
        for (float out = 0; out <= DEPTH; out += STEP) plot(stripe[3], u, top - 0.5F * out, out);
        // The hem hangs between 0.1 and 0.18 below the outer edge, in arches about 0.4 wide.
        const float scallop = 0.1F + 0.08F * std::fabs(std::sin(7.8F * u));
        for (float drop = 0; drop <= scallop; drop += 0.04F) plot(stripe[2], u, top - 0.5F * DEPTH - drop, DEPTH);
    }
}

// Each of the three strands takes its root and its reach from separate noise keys, so a strand's
// place says nothing about its height.
void draw_ivy(RenderContext& context, const FacadeFrame& frame, uint32_t seed, float length, float height, float base) {
    const Ramp green = cached_shade_ramp(rgb(100, 126, 78));
    for (uint32_t strand = 0; strand < 3; ++strand) {
        const auto k = static_cast<float>(strand);
        const float root = length * kit::hash_noise2(seed, 60 + strand);
        const float reach = height * (0.3F + 0.55F * kit::hash_noise2(seed, 70 + strand));
        // A wall without height would otherwise divide by a zero reach below.
        if (!(reach > 0)) continue;
        for (float rise = 0; rise <= reach; rise += 0.07F) {
            // Narrows from 0.6 at the root to 0.1 at the tip.
            const float half_width = 0.1F + 0.5F * (1 - rise / reach);
            const float sway = 0.2F * std::sin(3 * rise + k);
            for (float v = -half_width; v <= half_width; v += 0.06F) {
                // Rounding to cells of 0.1 keeps or drops neighbouring samples together, which
                // makes clumps of leaves instead of even speckle.
                if (!(math::hash2(num::floor(10 * v) + k, num::floor(10 * rise)) > 0.42F)) continue;
                // Leaves that sway past an end of the wall are pulled back to its edge, so none
                // float beyond the corner.
                const Vec3 leaf = frame.point(num::clamp(root + v + sway, 0.0F, length), base + rise, 0.05F);
                context.plot_point(green[math::hash2(3 * v, 7 * rise) > 0.5F ? 3 : 1], leaf.x, leaf.y, leaf.z);
            }
        }
    }
}

} // namespace cart_render
