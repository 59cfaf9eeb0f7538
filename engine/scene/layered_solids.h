// Solids and polygons on the three world engines, and how their verbs read where and how large. Positions are pixels
// of the picture; the third coordinate becomes the layer.
#pragma once

#include "engine/scene/host.h"
#include "engine/scene/layered.h"

#include <array>
#include <cstdint>
#include <span>
#include <string_view>

struct WorldSolid {
    enum class Shape : uint8_t { block, oval, cone, drum };
    Shape shape = Shape::block;
    uint8_t layer = 0;
    int32_t x = 0;
    int32_t y = 0;
    uint32_t width = 1; // all at least 1
    uint32_t depth = 1;
    uint32_t height = 1;
    float yaw = 0;
    RGB color;
};

namespace scene {

// --- Reading ---

// x and y stand at `first`; z is argument 2 or, for the second point of two that have a z each, argument 5. Placed and
// turned with the camera.
Result<Vec3> read_world_point(const SceneHost& host, ScriptArgs args, size_t first, std::string_view verb);
// The same for a point that has been read.
Result<Vec3> place_world_point(const SceneHost& host, Vec3 point, std::string_view verb);
// In pixels after the placement's scale, at least 1.
Result<uint32_t> read_dimension(const SceneHost& host, ScriptArgs args, size_t index, uint32_t maximum,
                                std::string_view verb);
// The layer of a point: 1 to 254.
uint8_t layer_of(float z);

// --- Triangles of a mesh ---

using Triangle = std::array<Vec3, 3>;
Triangle place_triangle(const SceneHost& host, const Triangle& triangle);
Triangle turn_world_triangle(const SceneHost& host, const Triangle& triangle);
bool mesh_is_finite(std::span<const Vec3> points);

// --- Drawing ---

// The verb "block", "oval", "cone" or "drum".
WorldSolid::Shape solid_shape(std::string_view verb);
// The verb charges it.
Result<> draw_world_solid(WorldTarget& target, const WorldSolid& solid);
// The third coordinate is the layer at each corner. Charges its samples itself.
Result<> fill_layered_polygon(SceneHost& host, std::span<const Vec3> points, RGB color);

} // namespace scene
