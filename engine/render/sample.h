// The inner loops of the painters: they walk over a surface in even steps, project every sample, and let it become
// one pixel when it is nearer than what the frame holds. Shades are dear, so they are worked out only for samples
// that are seen.
#pragma once

#include "engine/render/render_context.h"

#include <cmath>

// Where a projected point falls: truncated toward zero, so that up to a pixel left of or above the frame counts.
struct SamplePixel {
    int x = 0;
    int y = 0;
    size_t index = 0;
    bool nearer = false; // inside the frame, and in front of what it holds
};

inline bool falls_inside_frame(Projected at) { // NaN doesn't
    return at.x > -1.0F && at.x < float{FRAME_WIDTH} && at.y > -1.0F && at.y < float{FRAME_HEIGHT};
}

inline SamplePixel sample_pixel(const RenderContext& context, Projected at) {
    if (!falls_inside_frame(at)) return {};
    const int x = static_cast<int>(at.x);
    const int y = static_cast<int>(at.y);
    const auto index = static_cast<size_t>(y * FRAME_WIDTH + x);
    return {x, y, index, at.depth > context.frame_depth[index]};
}

// `shade` gives the pixel's colour.
template <class Shade>
void splat(RenderContext& context, Projected at, Shade shade) {
    const SamplePixel pixel = sample_pixel(context, at);
    if (!pixel.nearer) return;
    context.frame_depth[pixel.index] = at.depth;
    context.frame_colour[pixel.index] = shade();
    context.frame_tags[pixel.index] = context.ink_tag;
}

// A row of samples. Of neighbours that fall on one pixel only the nearest is shaded, which gives the same picture as
// shading each of them. `shade` turns the mark of a sample and its pixel into a colour: (mark, x, y).
template <class Mark, class Shade>
class SampleRow {
public:
    SampleRow(RenderContext& context, Shade shade) : context_(context), shade_(shade) {}
    SampleRow(const SampleRow&) = delete;
    SampleRow& operator=(const SampleRow&) = delete;
    ~SampleRow() { write(); }

    void add(Projected at, Mark mark) {
        if (!falls_inside_frame(at)) return;
        const int x = static_cast<int>(at.x);
        const int y = static_cast<int>(at.y);
        if (x != x_ || y != y_) {
            write();
            x_ = x;
            y_ = y;
            depth_ = context_.frame_depth.at(x, y);
        }
        if (at.depth > depth_) {
            depth_ = at.depth;
            mark_ = mark;
            seen_ = true;
        }
    }

private:
    void write() {
        if (!seen_) return;
        seen_ = false;
        const auto pixel = static_cast<size_t>(y_ * FRAME_WIDTH + x_);
        context_.frame_depth[pixel] = depth_;
        context_.frame_colour[pixel] = shade_(mark_, x_, y_);
        context_.frame_tags[pixel] = context_.ink_tag;
    }

    RenderContext& context_;
    Shade shade_;
    int x_ = -1; // the pixel under the latest sample
    int y_ = -1;
    float depth_ = 0; // of the nearest thing there
    Mark mark_{};     // of the nearest sample there
    bool seen_ = false;
};

template <class Mark, class Shade>
SampleRow<Mark, Shade> sample_row(RenderContext& context, Shade shade) {
    return {context, shade};
}

// World steps shrink as the camera comes nearer, so that samples stay as close together on the screen.
inline float sample_step(const Camera& camera, float base) {
    const float step = camera.zoom > 10.0F ? base * 10.0F / camera.zoom : base;
    return camera.perspective > 0.0F ? step * 0.68F : step;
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
    float count() const { return end >= start ? std::floor((end - start) / step) + 1.0F : 0.0F; }
};

// No single shape may hold up a frame for longer, whatever size a cart gives it.
inline constexpr float MAX_SHAPE_SAMPLES = 48'000'000;

// Calls paint(project) with the camera's projection in its cheapest form.
template <class Paint>
void with_projection(const Camera& camera, Paint paint) {
    if (camera.perspective > 0.0F) {
        paint([camera](float x, float y, float z) { return camera.project_as<true>(x, y, z); });
    } else {
        paint([camera](float x, float y, float z) { return camera.project_as<false>(x, y, z); });
    }
}
