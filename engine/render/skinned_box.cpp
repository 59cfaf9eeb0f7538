// Boxes that wear a skin: the bodies of blocky figures and props.
#include "engine/render/render_context.h"
#include "engine/render/sample.h"

#include <algorithm>
#include <cmath>

namespace {

// One side of the box. The skin spans it from edge to edge.
struct SkinnedFace {
    size_t shade = 0; // of every ramp
    Steps outer;
    float width = 0;
    Steps inner;
    float height = 0;
};

// `place` projects the sample at (outer, inner). Gives back how many samples the box may still take.
template <class Place>
int64_t draw_face(RenderContext& context, const Ramp& ramp, const SkinTexture* skin, const SkinnedFace& face,
                  int64_t samples, Place place) {
    const auto walk = [&](auto visit) {
        const int64_t samples_in_row = face.inner.count();
        for (float a = face.outer.start; a <= face.outer.end; a += face.outer.step) {
            if ((samples -= samples_in_row) < 0) return;
            for (float b = face.inner.start; b <= face.inner.end; b += face.inner.step) visit(place(a, b), a, b);
        }
    };
    if (skin) {
        const auto add_all = [&](auto& row) { walk([&](Projected at, float a, float b) { row.add(at, {a, b}); }); };
        paint_face(context, add_all, [&](FacePoint at, int, int) {
            const float u = (at.a - face.outer.start) / face.width;
            const float v = (at.b - face.inner.start) / face.height;
            return skin->shades_at(u, v)[face.shade];
        });
    } else {
        const uint32_t pixel = ramp[face.shade];
        walk([&](Projected at, float, float) { splat(context, at, [pixel] { return pixel; }); });
    }
    return samples;
}

float skin_step(const Camera& camera) {
    const float step = line_step(camera, 0.08F);
    return camera.perspective > 0.0F ? step * 0.72F : step;
}

} // namespace

[[gnu::flatten]] void RenderContext::draw_skinned_box(uint32_t colour, float x0, float y0, float z0, float x1, float y1,
                                                      float z1) {
    const Ramp ramp = cached_shade_ramp(colour);
    const SkinTexture* const worn = skin && skin->key_colour == (colour & 0xFFFFFF) ? skin->texture.get() : nullptr;
    const float step = skin_step(*this);
    const Steps xs(x0, x1, step);
    const Steps ys(y0, y1, step);
    const Steps zs(z0, z1, step);
    const float width = std::fmax(x1 - x0, 0.001F);
    const float depth = std::fmax(y1 - y0, 0.001F);
    const float height = std::fmax(z1 - z0, 0.001F);
    with_projection(*this, [&](auto project) {
        int64_t samples = MAX_SHAPE_SAMPLES;
        samples = draw_face(*this, ramp, worn, {3, xs, width, ys, depth}, samples,
                            [&](float x, float y) { return project(x, y, z1); });
        samples = draw_face(*this, ramp, worn, {1, ys, depth, zs, height}, samples,
                            [&](float y, float z) { return project(x1, y, z); });
        draw_face(*this, ramp, worn, {2, xs, width, zs, height}, samples,
                  [&](float x, float z) { return project(x, y1, z); });
    });
}
