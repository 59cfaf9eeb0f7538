// Keeps the things of a town apart while it is built: what must stay clear, and which ground is taken. All in world
// units on the ground.
#pragma once

#include "engine/base/vec.h"

#include <cstdint>
#include <span>
#include <unordered_map>
#include <vector>

struct CartProp;
struct CartRecord;
struct PathRibbon;

enum class BoxTag : uint8_t { Building, Wall, Water, Bridge, Gate, Doorway, Thing };

namespace spatial {

inline float distance(Vec2 a, Vec2 b) { return std::hypot(a.x - b.x, a.y - b.y); }
float distance_to_segment(Vec2 point, Vec2 a, Vec2 b);
// The largest float when there are no points.
float distance_to_polyline(Vec2 point, std::span<const Vec2> points);

struct Box {
    float min_x = 0;
    float min_y = 0;
    float max_x = 0;
    float max_y = 0;
};

// Places where nothing may be built: the player's start, entities and the plan's paths.
struct ObstacleSet {
    struct Disc {
        Vec2 center;
        float radius = 0;
    };
    struct Segment {
        Vec2 a;
        Vec2 b;
        float half_width = 0;
    };
    struct Polyline {
        std::vector<Vec2> points;
        float half_width = 0;
    };
    std::vector<Disc> discs;
    std::vector<Segment> segments;
    std::vector<Polyline> polylines;

    // Whether a disc, or a box with half extents hx and hy, comes too close to any of them.
    bool blocks_disc(float x, float y, float r) const;
    bool blocks_box(float x, float y, float hx, float hy) const;
};

// The boxes that are taken, bucketed in square cells.
class SpatialIndex {
public:
    void insert(const Box& box, BoxTag tag);
    // The same for a box by its centre and half extents.
    void insert(float x, float y, float hx, float hy, BoxTag tag) { insert({x - hx, y - hy, x + hx, y + hy}, tag); }
    // Whether the open box with half extents hx and hy meets a taken one.
    bool overlaps(float x, float y, float hx, float hy) const;

private:
    struct Taken {
        Box box;
        BoxTag tag;
    };
    std::vector<Taken> boxes;
    std::unordered_map<uint64_t, std::vector<uint32_t>> cells;
};

} // namespace spatial

namespace decor {

// What the placing of decor looks at and adds to.
struct DecorContext {
    const CartRecord& cart; // its arena
    const std::vector<PathRibbon>& routes;
    const spatial::ObstacleSet& obstacles;
    std::vector<CartProp>& props;
    spatial::SpatialIndex& index;
    uint32_t budget = 0; // the most props that the list may hold
};

// Adds the prop where it stands if there is room for a disc of radius r; otherwise changes nothing.
bool try_place(DecorContext& context, const CartProp& prop, float r);

} // namespace decor
