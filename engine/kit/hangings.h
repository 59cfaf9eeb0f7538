// Things strung between two points or hung from a line. Colours of a list are used in turn.
#pragma once

#include "engine/base/vec.h"
#include "engine/kit/sample_count.h"
#include "engine/render/colour.h"

#include <cstdint>
#include <span>

struct RenderContext;

enum class ClothShape : uint8_t { Rectangle, Shirt, Trousers, Flag, PointedHem };

struct ClothRecord {
    float x = 0; // the middle of the top edge
    float y = 0;
    float z = 0;
    float width = 1;
    float height = 1;
    float wind = 0; // from 0 to about 1.2
    RGB colour{};
    RGB colour2{244, 238, 224}; // of the stripes
    ClothShape shape = ClothShape::Rectangle;
    bool along_x = false; // the top edge runs along x, else along y
    bool striped = false;
};

namespace kit {

// A line that hangs through: `sag` is how far its middle is below the straight one.
struct HangingLine {
    Vec3 start;
    Vec3 end;
    float sag = 0;

    Vec3 at(float t) const {
        Vec3 point = mix(start, end, t);
        point.z -= 4 * sag * t * (1 - t);
        return point;
    }
};

// A flag; its pole stands at the end where x is lower. `top` is the middle of the top edge.
inline ClothRecord flag_cloth(Vec3 top, float width, float height, RGB colour, float wind = 1) {
    return {.x = top.x, .y = top.y, .z = top.z, .width = width, .height = height, .wind = wind, .colour = colour,
            .shape = ClothShape::Flag, .along_x = true};
}

// These charge nothing. Phases are in radians; a cloth sways 1.8 wind + 3 times as fast as its phase, a pennant 3.2
// times.
void draw_cable(RenderContext& context, const HangingLine& line, uint32_t colour);
void draw_bunting(RenderContext& context, const HangingLine& line, std::span<const RGB> colours, float phase);
void draw_laundry_line(RenderContext& context, const HangingLine& line, std::span<const RGB> colours, float phase,
                       float wind);
void draw_hanging_cloth(RenderContext& context, const ClothRecord& cloth, float phase);

// Bulbs around an upright rectangle.
struct MarqueeFrame {
    bool x_plane = false; // it stands on a plane of constant x and runs along y, else the other way round
    float plane = 0;
    float from = 0; // along the plane
    float to = 0;
    float bottom = 0;
    float top = 0;
    int along = 12; // bulbs on each horizontal edge
    int up = 4;     // and on each vertical one
    uint32_t lit = 0;
    uint32_t dim = 0;
};
// The lights run around the frame in so many waves, each of which goes on by its own length in a loop. The time is in
// loops.
void draw_marquee_bulbs(RenderContext& context, SampleCount& samples, const MarqueeFrame& frame, int waves, float time);

} // namespace kit
