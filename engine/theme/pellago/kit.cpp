#include "engine/theme/pellago/kit.h"

#include "engine/render/ball_chain.h"
#include "engine/render/ink_tag.h"
#include "engine/render/math.h"
#include "engine/render/sample.h"

namespace theme_pellago {

namespace {

// In world units, whatever the zoom.
constexpr float SAMPLE_STEP = 0.045F;

// Indices into the shades of the box's colour.
constexpr float TOP_LIGHT = 3.45F;
constexpr float FRONT_LIGHT = 2.35F;
constexpr float SIDE_LIGHT = 1.25F;

void plot(RenderContext& context, const Ramp& ramp, float light, Projected at) {
    const SamplePixel pixel = sample_pixel(context, at);
    if (!pixel.nearer) return;
    context.frame_depth[pixel.index] = at.depth;
    context.frame_colour[pixel.index] = shade_at(ramp, math::dither(pixel.x, pixel.y) * 0.6F + light);
    context.frame_tags[pixel.index] = context.ink_tag;
    context.material_ids[pixel.index] = 0;
}

void draw_kit_part(RenderContext& context, const KitPart& part) {
    const Vec3 start = part.start * kit_scale;
    const float radius = part.start_radius * kit_scale;
    switch (part.shape) {
    case KitPart::Shape::Box:
        draw_kit_box(context, part.colour, part.start.x, part.start.y, part.start.z, part.end.x, part.end.y,
                     part.end.z);
        break;
    case KitPart::Shape::Ball:
        context.draw_ball(part.colour, part.finish, start.x, start.y, start.z, radius);
        break;
    case KitPart::Shape::Chain:
        draw_ball_chain(context, part.colour, part.finish, start, part.end * kit_scale, radius,
                        part.end_radius * kit_scale);
        break;
    }
}

} // namespace

void draw_kit_parts(RenderContext& context, std::initializer_list<KitPart> parts) {
    for (const KitPart& part : parts) draw_kit_part(context, part);
}

void draw_kit_box(RenderContext& context, uint32_t colour, float x0, float y0, float z0, float x1, float y1, float z1) {
    const Ramp ramp = cached_shade_ramp(colour);
    const InkScope ink(context, kit::own_or_tinted_tag(context, colour, 0xFF));
    const float right = x1 * kit_scale;
    const float front = y1 * kit_scale;
    const float top = z1 * kit_scale;
    const Steps xs(x0 * kit_scale, right, SAMPLE_STEP);
    const Steps ys(y0 * kit_scale, front, SAMPLE_STEP);
    const Steps zs(z0 * kit_scale, top, SAMPLE_STEP);
    with_projection(context, [&](auto project) {
        for (float x = xs.start; x <= xs.end; x += xs.step) {
            for (float y = ys.start; y <= ys.end; y += ys.step) plot(context, ramp, TOP_LIGHT, project(x, y, top));
            for (float z = zs.start; z <= zs.end; z += zs.step) plot(context, ramp, FRONT_LIGHT, project(x, front, z));
        }
        for (float y = ys.start; y <= ys.end; y += ys.step) {
            for (float z = zs.start; z <= zs.end; z += zs.step) plot(context, ramp, SIDE_LIGHT, project(right, y, z));
        }
    });
}

} // namespace theme_pellago
