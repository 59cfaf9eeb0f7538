// What the drawers of walls share: which facade has the door, and how flat decorations get onto a wall plane. They are
// sampled densely and without shading, so that they read as shallow relief under the ink.
#pragma once

#include "engine/base/vec.h"
#include "engine/cart/houses/building.h"
#include "engine/render/colour.h"
#include "engine/render/ramps.h"
#include "engine/render/sample.h"

#include <cstdint>
#include <span>

inline constexpr float FACADE_STEP = 0.06F;

struct Facade {
    FacadeFrame frame;
    float length = 0;
    bool blank = false;
};

// A rectangle on a wall: u along it, then heights.
struct WallArea {
    float u0 = 0;
    float u1 = 0;
    float low = 0;
    float high = 0;
};

// A shade of a colour of its own, or of the building's.
struct Paint {
    enum class Source : uint8_t { Own, Wall, Trim };
    Source source = Source::Own;
    int shade = 3;
    uint32_t colour = 0;
};
constexpr Paint paint(uint32_t red, uint32_t green, uint32_t blue, int shade = 3) {
    return {Paint::Source::Own, shade, colour::rgb(red, green, blue)};
}
constexpr Paint wall_paint(int shade) { return {Paint::Source::Wall, shade}; }
constexpr Paint trim_paint(int shade) { return {Paint::Source::Trim, shade}; }

// A flat piece of a decoration, placed from an anchor on the wall.
struct WallPanel {
    WallArea area;
    float offset = 0;
    Paint paint;
};

namespace cart_render {

// The y1 face and the x1 face; the door is in the first unless `facing` is set.
Facade front_face(const BuildingSpec& spec);
Facade side_face(const BuildingSpec& spec);
Facade door_facade(const BuildingSpec& spec);
Facade facade_beside_door(const BuildingSpec& spec);
// Where the middle of the door lies along its facade.
float door_position(const BuildingSpec& spec);

// The two sides of a block that the camera sees, in a material.
struct BlockSides {
    float x0 = 0;
    float y0 = 0;
    float x1 = 0;
    float y1 = 0;
    float base = 0;
    float top = 0;
    MaterialKind material = MaterialKind::plaster;
    uint32_t colour = 0;
};
void draw_block_sides(RenderContext& context, const BlockSides& block);

uint32_t pixel_of(const BuildingSpec& spec, const Paint& paint);
void draw_wall_panels(RenderContext& context, const FacadeFrame& frame, const BuildingSpec& spec, Vec2 anchor,
                      std::span<const WallPanel> panels);
// What stands on a wall and is put together from panels around its anchor.
struct FacadePart {
    RenderContext& context;
    const FacadeFrame& frame;
    const BuildingSpec& spec;
    Vec2 anchor;

    void draw(std::span<const WallPanel> panels) const { draw_wall_panels(context, frame, spec, anchor, panels); }
};

// Whether a point of an opening lies under its round head, which begins at the height `spring`.
constexpr bool under_arch(float u, float height, float spring, float radius) {
    return height <= spring || u * u + (height - spring) * (height - spring) <= radius * radius;
}

// Fills an area given from the anchor (u, height). `shade` makes a pixel of a sample's place in it; 0 leaves it out.
template <class Shade>
void paint_wall_area(RenderContext& context, const FacadeFrame& frame, Vec2 anchor, const WallArea& area, float offset,
                     Shade shade) {
    const Steps across(area.u0, area.u1, FACADE_STEP);
    const Steps up(area.low, area.high, FACADE_STEP);
    with_projection(context, [&](auto project) {
        auto row = sample_row<uint32_t>(context, [](uint32_t pixel, int, int) { return pixel; });
        for (float u = across.start; u <= across.end; u += across.step) {
            for (float height = up.start; height <= up.end; height += up.step) {
                const uint32_t pixel = shade(u, height);
                if (pixel == 0) continue;
                const Vec3 at = frame.point(anchor.x + u, anchor.y + height, offset);
                row.add(project(at.x, at.y, at.z), pixel);
            }
        }
    });
}

} // namespace cart_render
