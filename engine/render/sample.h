// The inner loops of the painters: they walk over a surface in even steps, project every sample, and let it become
// one pixel when it is nearer than what the frame holds. Shades are dear, so they are worked out only for samples
// that are seen.
#pragma once

#include "engine/base/number.h"
#include "engine/render/render_context.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <utility>

// Where a projected point falls: truncated toward zero, so that up to a pixel left of or above the frame counts.
struct SamplePixel {
    int x = 0;
    int y = 0;
    size_t index = 0;
    bool nearer = false; // inside the frame, and in front of what it holds
};

[[gnu::always_inline]] inline SamplePixel sample_pixel(const RenderContext& context, Projected at) {
    const int x = num::to_i32(at.x);
    const int y = num::to_i32(at.y);
    if (!inside_frame(x, y)) return {};
    const auto index = static_cast<size_t>(y * FRAME_WIDTH + x);
    return {x, y, index, at.depth > context.frame_depth[index]};
}

// `shade` gives the pixel's colour.
template <class Shade>
[[gnu::always_inline]] inline void splat(RenderContext& context, Projected at, Shade shade) {
    const SamplePixel pixel = sample_pixel(context, at);
    if (!pixel.nearer) return;
    context.frame_depth[pixel.index] = at.depth;
    context.frame_colour[pixel.index] = shade();
    context.frame_tags[pixel.index] = context.ink_tag;
}

// Samples of a surface in the order in which a painter walks over it. Of neighbours that fall on one pixel only the
// nearest is kept, which gives the same picture as keeping each of them. `keep` gets its pixel and its mark, which is
// what the painter wants to know of it; the depth is written already.
template <class Mark, class Keep>
class SampleRow {
public:
    SampleRow(RenderContext& context, Keep keep) : context_(context), keep_(keep) {}
    SampleRow(const SampleRow&) = delete;
    SampleRow& operator=(const SampleRow&) = delete;
    ~SampleRow() { finish(); }

    [[gnu::always_inline]] void add(Projected at, Mark mark) {
        const int x = num::to_i32(at.x);
        const int y = num::to_i32(at.y);
        if (!inside_frame(x, y)) return;
        const int pixel = y * FRAME_WIDTH + x;
        if (pixel != pixel_) {
            finish();
            pixel_ = pixel;
            depth_ = context_.frame_depth[static_cast<size_t>(pixel)];
        }
        if (at.depth > depth_) {
            depth_ = at.depth;
            mark_ = mark;
            seen_ = true;
        }
    }

    void finish() {
        if (!seen_) return;
        seen_ = false;
        const auto pixel = static_cast<size_t>(pixel_);
        context_.frame_depth[pixel] = depth_;
        keep_(pixel, mark_);
    }

private:
    RenderContext& context_;
    Keep keep_;
    int pixel_ = -1;  // under the latest sample
    float depth_ = 0; // of the nearest thing there
    Mark mark_{};     // of the nearest sample there
    bool seen_ = false;
};

// A row whose samples are shaded at once: `shade` makes a colour of (mark, x, y).
template <class Mark, class Shade>
auto sample_row(RenderContext& context, Shade shade) {
    auto keep = [&context, shade](size_t pixel, const Mark& mark) mutable {
        context.frame_colour[pixel] = shade(mark, static_cast<int>(pixel % FRAME_WIDTH),
                                            static_cast<int>(pixel / FRAME_WIDTH));
        context.frame_tags[pixel] = context.ink_tag;
    };
    return SampleRow<Mark, decltype(keep)>(context, keep);
}

// Where on a face a sample lies.
struct FacePoint {
    float a = 0;
    float b = 0;
};

// The pixels of a face that have no shade yet, for each thread that paints.
inline thread_local constinit std::array<uint32_t, FRAME_PIXELS / 32> UNSHADED_PIXELS{};

// Paints one face. Many of its samples fall on each pixel, so they are shaded at the end, once for each pixel that is
// seen; until then the colour and the tag of such a pixel hold its FacePoint, and nothing else may be drawn.
// `walk` adds (projected, FacePoint) for every sample to the row that it gets; `shade` makes a colour of
// (FacePoint, x, y).
template <class Walk, class Shade>
void paint_face(RenderContext& context, Walk walk, Shade shade) {
    size_t first = FRAME_PIXELS;
    size_t last = 0;
    const auto keep = [&](size_t pixel, FacePoint point) {
        context.frame_colour[pixel] = std::bit_cast<uint32_t>(point.a);
        context.frame_tags[pixel] = std::bit_cast<uint32_t>(point.b);
        UNSHADED_PIXELS[pixel / 32] |= 1U << pixel % 32;
        first = std::min(first, pixel);
        last = std::max(last, pixel);
    };
    SampleRow<FacePoint, decltype(keep)> row(context, keep);
    walk(row);
    row.finish();
    for (size_t word = first / 32; word <= last / 32; ++word) {
        for (uint32_t bits = std::exchange(UNSHADED_PIXELS[word], 0); bits != 0; bits &= bits - 1) {
            const size_t pixel = word * 32 + static_cast<size_t>(std::countr_zero(bits));
            const FacePoint point = {std::bit_cast<float>(context.frame_colour[pixel]),
                                     std::bit_cast<float>(context.frame_tags[pixel])};
            context.frame_colour[pixel] = shade(point, static_cast<int>(pixel % FRAME_WIDTH),
                                                static_cast<int>(pixel / FRAME_WIDTH));
            context.frame_tags[pixel] = context.ink_tag;
        }
    }
}

// World steps shrink as the camera comes nearer, so that samples stay as close together on the screen.
inline float sample_step(const Camera& camera, float base) {
    const float step = camera.zoom > 10.0F ? base * 10.0F / camera.zoom : base;
    return camera.perspective > 0.0F ? step * 0.68F : step;
}

// Of lines and cloth: less than half a pixel near the camera, and `afar` from far away.
inline float line_step(const Camera& camera, float afar) {
    return camera.zoom > 10.0F ? std::fmin(0.45F / camera.zoom, 0.045F) : afar;
}

// The values from `start` to `end` by repeated addition: for (float t = s.start; t <= s.end; t += s.step).
struct Steps {
    float start = 0;
    float end = -1;
    float step = 0;

    Steps() = default;
    // Far out a step no longer moves a 32-bit float. The walk ends there, or a wild size would never end.
    Steps(float start_, float end_, float step_) : start(start_), end(end_), step(step_) {
        const float limit = 0x1p24F * step;
        if (end >= limit) end = std::nextafter(limit, -INFINITY);
        if (start < -limit) *this = {};
    }
    // How many values these are, roughly when they are very many.
    int64_t count() const { return end >= start ? num::to_i64(std::floor((end - start) / step)) + 1 : 0; }
};

// No single shape may hold up a frame for longer, whatever size a cart gives it. Counted in whole numbers: a 32-bit
// float of this size doesn't feel a row of one or two samples.
inline constexpr int64_t MAX_SHAPE_SAMPLES = 48'000'000;

// Calls paint(project) with the camera's projection in its cheapest form.
template <class Paint>
void with_projection(const Camera& camera, Paint paint) {
    if (camera.perspective > 0.0F) {
        paint([camera](float x, float y, float z) { return camera.project_as<true>(x, y, z); });
    } else {
        paint([camera](float x, float y, float z) { return camera.project_as<false>(x, y, z); });
    }
}
