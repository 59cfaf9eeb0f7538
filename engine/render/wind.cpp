#include "engine/render/wind.h"

#include "engine/base/number.h"
#include "engine/render/math.h"
#include "engine/render/row_shares.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace {

int nearest(float value) { return num::to_i32(std::round(value)); }

// The sine to within 1e-7, at a quarter of the cost of std::sin.
float sine(float angle) {
    constexpr float ROUNDER = 0x1.8p23F; // what is added to it loses its fraction
    constexpr float PI_HIGH = 201.0F / 64;
    constexpr float PI_MIDDLE = 2029.0F / (1 << 21);
    constexpr float PI_LOW = 1.5099580e-7F;
    const float counted = angle * (1 / math::PI) + ROUNDER; // half turns, in the low bits
    const float half_turns = counted - ROUNDER;
    const float rest = angle - half_turns * PI_HIGH - half_turns * PI_MIDDLE - half_turns * PI_LOW;
    const uint32_t odd_turn = std::bit_cast<uint32_t>(counted) << 31; // turns the sign around
    const float x = std::bit_cast<float>(std::bit_cast<uint32_t>(rest) ^ odd_turn);
    const float square = x * x;
    const float tail = -0.00019822736F + square * 2.6347446e-6F;
    return x + x * square * (-0.16666666F + square * (0.0083332421F + square * tail));
}

} // namespace

void wind::draw_grass(RenderContext& context, const Grass& grass, int left, int top, float time, float strength) {
    uint32_t* const colours = context.frame_colour.data();
    const float* const depths = context.frame_depth.data();
    const float* const ground = context.ground_depth.data();
    const uint8_t* const materials = context.material_ids.data();
    const float slow = 0.8F * time;
    const float quick = 2.1F * time;
    const float bias = (strength - 1) * 0.8F;
    for (const Glint& blade : grass.blades) {
        const int x = blade.x - left;
        const int y = blade.y - top;
        if (x < -2 || x > FRAME_WIDTH + 1 || y < 1 || y > FRAME_HEIGHT + 3) continue;
        const Ramp& ramp = grass.shaded[blade.pixel] ? grass.shaded_ramp : grass.lit_ramp;
        const float gust = strength * (sine(slow + blade.phase) + 0.5F * sine(quick + 2.3F * blade.phase)) + bias;
        const int shade = blade.shade + (gust > 1 ? 1 : 0);
        // The tip leans by 0.95 * gust pixels and the others less, each rounded. All of them round up at a whole
        // number of twelfths.
        const int twelfths = num::to_i32(0.95F * gust * 12);
        const int half = twelfths < 0 ? -18 : 18;
        for (int i = 1; i <= blade.length; ++i) {
            const int column = x + (twelfths * i + half) / 36;
            const int row = y - i;
            if (!inside_frame(column, row)) continue;
            const int pixel = row * FRAME_WIDTH + column;
            if (materials[pixel] != 0 && materials[pixel] != MATERIAL_GRASS) continue;
            if (!same_depth(depths[pixel], ground[pixel])) continue;
            const bool tip = i == blade.length && blade.tip_colour != 0;
            colours[pixel] = tip ? blade.tip_colour : shade_of(ramp, std::max(i + shade, 1));
        }
    }
}

namespace {

// How far a cluster leans along x, in world units. High leaves move more. A height that is no number counts as low.
float lean_of(const AnimatedSprite& sprite, float time, float strength) {
    const float height = (sprite.z - 2.5F) / 3;
    const float reach = height > 0.3F ? std::min(height, 1.0F) : 0.3F;
    const float breeze = std::sin(0.9F * time + 0.5F * sprite.x + 0.7F * sprite.z) +
                         0.55F * std::sin(2.3F * time + 1.7F * static_cast<float>(sprite.seed));
    return reach * ((strength - 1) * 0.7F + strength * breeze);
}

// The row on which the middle of its shadow falls when there is no wind.
float shadow_row(const RenderContext& context, const AnimatedSprite& sprite) {
    const float x = sprite.x + sprite.z * context.shadow_dx;
    const float y = sprite.y + sprite.z * context.shadow_dy;
    return context.project(x, y, context.ground_height).y;
}

// The fragments of a sprite come from top to bottom, and some lie in those rows.
void draw_fragments(RenderContext& context, const AnimatedSprite& sprite, int dx, int dy, bool tagged, FrameRows rows) {
    uint32_t* const colours = context.frame_colour.data();
    uint32_t* const tags = context.frame_tags.data();
    float* const depths = context.frame_depth.data();
    const Fragment* first = sprite.fragments.data();
    const Fragment* end = first + sprite.fragments.size();
    while (first->y + dy < rows.first) ++first;
    while (end[-1].y + dy >= rows.end) --end;
    for (const Fragment* fragment = first; fragment < end; ++fragment) {
        const int x = fragment->x + dx;
        if (x < 0 || x >= FRAME_WIDTH) continue;
        const int pixel = (fragment->y + dy) * FRAME_WIDTH + x;
        if (!(fragment->depth > depths[pixel])) continue;
        depths[pixel] = fragment->depth;
        colours[pixel] = fragment->colour;
        if (tagged) tags[pixel] = INK_NEVER;
    }
}

} // namespace

void wind::draw_leaves(RenderContext& context, const Leaves& leaves, int left, int top, float time) {
    // A cluster is a few pixels wide: its first fragment tells where it is.
    const auto is_far = [&](const Fragment& first) {
        const int x = first.x - left;
        const int y = first.y - top;
        return x < -14 || x > FRAME_WIDTH + 13 || y < -14 || y > FRAME_HEIGHT + 13;
    };
    // Working out how leaves lean takes long. Their shadow leans 0.12 times as far.
    const float most_lean = std::fabs(leaves.strength - 1) * 0.7F + std::fabs(leaves.strength) * 1.55F;
    const auto may_shade = [&](const AnimatedSprite& sprite, FrameRows rows) {
        if (context.perspective > 0) return true;
        const float reach = context.zoom * (1.05F * sprite.shadow_radius + 0.12F * most_lean) + 3;
        const float row = shadow_row(context, sprite);
        return !(row + reach < static_cast<float>(rows.first) || row - reach > static_cast<float>(rows.end));
    };
    const auto draw_rows = [&](FrameRows rows) {
        for (const AnimatedSprite& sprite : leaves.sprites) {
            const std::vector<Fragment>& fragments = sprite.fragments;
            if (!fragments.empty() && is_far(fragments.front())) continue;
            const bool seen = !fragments.empty() && fragments.front().y - top < rows.end &&
                              fragments.back().y - top >= rows.first;
            const bool shades = sprite.seed % leaves.shading == 0 && may_shade(sprite, rows);
            if (!seen && !shades) continue;
            const float lean = lean_of(sprite, time, leaves.strength);
            if (seen) draw_fragments(context, sprite, nearest(0.9F * lean) - left, -top, leaves.tagged, rows);
            if (!shades) continue;
            context.cast_shadow_blob(1, sprite.x + 0.12F * lean, sprite.y, sprite.z, sprite.shadow_radius,
                                     leaves.softness, rows);
        }
    };

    RowShares shares;
    for (const AnimatedSprite& sprite : leaves.sprites) {
        if (sprite.fragments.empty() || is_far(sprite.fragments.front())) continue;
        shares.add(sprite.fragments.front().y - top, sprite.fragments.size());
        if (sprite.seed % leaves.shading != 0) continue;
        const float size = sprite.shadow_radius * context.zoom;
        const int32_t work = num::to_i32(2.6F * size * size); // as many fragments take as long
        shares.add(num::to_i32(shadow_row(context, sprite)), static_cast<size_t>(work));
    }
    shares.draw(draw_rows);
}
