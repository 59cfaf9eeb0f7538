// What the ground looks like, pixel by pixel. A pixel goes through three stages: the arena's surface or a cricket
// field, what the cart has laid over it (paving, paths), and water and flowers. Each stage may change the pixel's material.
#pragma once

#include "engine/base/vec.h"
#include "engine/record/record.h"
#include "engine/render/render_context.h"

#include <cstdint>
#include <vector>

namespace cart_render {

inline constexpr uint8_t MATERIAL_WATER = 4;

struct GroundPoint {
    int column = 0; // on the screen
    int row = 0;
    float random = 0; // of the pixel, 0 to 1
    float x = 0;      // on the ground
    float y = 0;
};

// A stretch of ground along a line.
struct GroundRibbon {
    struct Leg {
        Vec2 from;
        Vec2 to;
    };
    std::vector<Leg> legs; // those near the tile
    float half_width = 0;
    uint32_t colour = 0;
    uint8_t surface = 0;
    bool border = false;
};

// A pond or flower bed.
struct GroundProp {
    enum class Shape : uint8_t { Flowers, Pond, Canal };
    Shape shape = Shape::Flowers;
    bool along_x = false; // canals; those that reach the arena's edge run on without end
    Vec2 centre;
    Vec2 half; // extents
    Vec2 low;  // corners
    Vec2 high;
    uint32_t colour = 0;
};

// What can colour the ground of one tile of the screen, in the cart's order.
struct TileObjects {
    std::vector<PavedSlab> slabs;
    std::vector<GroundRibbon> paths;
    std::vector<GroundRibbon> waters;
    std::vector<GroundProp> props;
};

// The tile's pixels are those from (left, top) up to, but not at, (right, bottom).
TileObjects tile_object_list(const CartRecord& record, const Camera& camera, int left, int top, int right, int bottom);

// 0 where there is no ground.
uint32_t ground_colour(const CartRecord& record, const GroundPoint& point, uint8_t& material);
uint32_t shade_ground(const CartRecord& record, const TileObjects& objects, const GroundPoint& point, uint32_t colour,
                      uint8_t& material);
uint32_t finish_ground(const TileObjects& objects, const GroundPoint& point, uint32_t colour, uint8_t& material);

} // namespace cart_render
