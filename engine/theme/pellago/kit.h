// The building kit of theme art: boxes with three plainly shaded faces, balls and chains of balls. Everything that
// stands in a theme scene or shows on an icon is a list of such parts.
//
// Models stand on z = 0 around the origin; x runs to the right, and +y is the front. Colours have 24 bits, red lowest.
#pragma once

#include "engine/base/vec.h"
#include "engine/render/render_context.h"

#include <cstdint>
#include <initializer_list>

namespace theme_pellago {

// Every part is drawn this much larger, seen from the origin. Each thread has its own; only fit_sprite changes it,
// and puts it back to 1.
inline constinit thread_local float kit_scale = 1;

struct KitPart {
    enum class Shape : uint8_t { Box, Ball, Chain };
    Shape shape = Shape::Box;
    BallFinish finish = BallFinish::Matte;
    uint32_t colour = 0;
    Vec3 start; // the lowest corner of a box, the centre of a ball, one end of a chain
    Vec3 end;   // the highest corner of a box, the other end of a chain
    float start_radius = 0;
    float end_radius = 0;
};

constexpr KitPart box(uint32_t colour, Vec3 low, Vec3 high) {
    return {KitPart::Shape::Box, BallFinish::Matte, colour, low, high, 0, 0};
}
constexpr KitPart ball(uint32_t colour, Vec3 centre, float radius, BallFinish finish = BallFinish::Matte) {
    return {KitPart::Shape::Ball, finish, colour, centre, {}, radius, 0};
}
constexpr KitPart chain(uint32_t colour, Vec3 start, float start_radius, Vec3 end, float end_radius,
                        BallFinish finish = BallFinish::Matte) {
    return {KitPart::Shape::Chain, finish, colour, start, end, start_radius, end_radius};
}

// In the order of the list: of parts that lie equally near, the first stays.
void draw_kit_parts(RenderContext& context, std::initializer_list<KitPart> parts);

// Draws only the faces toward +x, +y and +z.
void draw_kit_box(RenderContext& context, uint32_t colour, float x0, float y0, float z0, float x1, float y1, float z1);

} // namespace theme_pellago
