#include "engine/scene/layered_solids.h"

#include "engine/base/number.h"
#include "engine/pixel_core/layer.h"
#include "engine/scene/layered_sprites.h"
#include "engine/stack_engine/model.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace scene {

// --- Reading ---

namespace {

bool is_position(float value) { return std::abs(value) <= 2048; }

} // namespace

Result<Vec3> read_world_point(const SceneHost& host, ScriptArgs args, size_t first, std::string_view verb) {
    const size_t z_place = first == 3 && args.size() == 8 ? 5 : 2;
    const float x = TRY(arg_number(args, first, verb));
    const float y = TRY(arg_number(args, first + 1, verb));
    const float z = TRY(arg_number(args, z_place, verb));
    return place_world_point(host, {x, y, z}, verb);
}

Result<Vec3> place_world_point(const SceneHost& host, Vec3 point, std::string_view verb) {
    const Vec3 placed = turn_world_point(host, place_point(host, point));
    if (is_position(placed.x) && is_position(placed.y) && is_position(placed.z)) return placed;
    return fail("{}: invalid position", verb);
}

Result<uint32_t> read_dimension(const SceneHost& host, ScriptArgs args, size_t index, uint32_t maximum,
                                std::string_view verb) {
    const float value = TRY(arg_number(args, index, verb)) * host.placement().scale;
    if (!(value >= 0 && value <= static_cast<float>(maximum))) {
        return fail("{}: dimension {} must be 0..{}", verb, index + 1, maximum);
    }
    return std::max(num::to_u32(std::round(value)), 1U);
}

uint8_t layer_of(float z) { return static_cast<uint8_t>(std::clamp(num::round_to_i32(z), 1, 254)); }

// --- Triangles of a mesh ---

Triangle place_triangle(const SceneHost& host, const Triangle& triangle) {
    return {place_point(host, triangle[0]), place_point(host, triangle[1]), place_point(host, triangle[2])};
}

Triangle turn_world_triangle(const SceneHost& host, const Triangle& triangle) {
    return {turn_world_point(host, triangle[0]), turn_world_point(host, triangle[1]),
            turn_world_point(host, triangle[2])};
}

bool mesh_is_finite(std::span<const Vec3> points) {
    return std::ranges::all_of(points, [](const Vec3& point) {
        return std::isfinite(point.x) && std::isfinite(point.y) && std::isfinite(point.z);
    });
}

// --- Solids ---

WorldSolid::Shape solid_shape(std::string_view verb) {
    if (verb == "cone") return WorldSolid::Shape::cone;
    if (verb == "drum") return WorldSolid::Shape::drum;
    return verb == "oval" ? WorldSolid::Shape::oval : WorldSolid::Shape::block;
}

namespace {

using Shape = WorldSolid::Shape;

// How far a cell of the footprint lies from its middle, squared: 1 on the ellipse that fills it.
float squared_radius(const WorldSolid& solid, uint32_t column, uint32_t row) {
    const float half_width = static_cast<float>(solid.width) / 2;
    const float half_depth = static_cast<float>(solid.depth) / 2;
    const float across = (static_cast<float>(column) + 0.5F - half_width) / half_width;
    const float along = (static_cast<float>(row) + 0.5F - half_depth) / half_depth;
    return across * across + along * along;
}

// --- Brolund: a voxel model, turned into a sprite ---

constexpr size_t MAX_KEPT_SOLIDS = 64;
constexpr uint64_t KEPT_VOXELS = 48001; // larger ones are too seldom the same

// Drums and cones: columns of voxels over an ellipse.
void fill_columns(StackModel& model, const WorldSolid& solid) {
    for (uint32_t y = 0; y < solid.depth; ++y) {
        for (uint32_t x = 0; x < solid.width; ++x) {
            const float squared = squared_radius(solid, x, y);
            if (squared > 1) continue;
            const float part = solid.shape == Shape::cone ? 1 - std::sqrt(squared) : 1;
            const uint32_t top = num::to_u32(std::ceil(part * static_cast<float>(solid.height)));
            for (uint32_t z = 0; z < top; ++z) model.set_voxel(x, y, z, colour::rgb(solid.color));
        }
    }
}

std::shared_ptr<const StackModel> build_model(const WorldSolid& solid) {
    auto model = std::make_shared<StackModel>(solid.width, solid.depth, solid.height);
    const uint32_t color = colour::rgb(solid.color);
    if (solid.shape == Shape::block) {
        model->fill_box(0, 0, 0, solid.width, solid.depth, solid.height, color, 0);
    } else if (solid.shape == Shape::oval) {
        const float width = static_cast<float>(solid.width) / 2;
        const float depth = static_cast<float>(solid.depth) / 2;
        const float height = static_cast<float>(solid.height) / 2;
        model->fill_ellipsoid(color, 0, width - 0.5F, depth - 0.5F, height - 0.5F, width, depth, height);
    } else {
        fill_columns(*model, solid);
    }
    model->finalize();
    return model;
}

std::shared_ptr<const StackModel> model_of(WorldTarget& target, const WorldSolid& solid) {
    if (uint64_t{solid.width} * solid.depth * solid.height >= KEPT_VOXELS) return build_model(solid);
    const SolidKey key{solid.width, solid.depth, solid.height, static_cast<uint8_t>(solid.shape),
                       colour::rgb(solid.color)};
    if (const auto known = target.solids.find(key); known != target.solids.end()) return known->second;
    std::shared_ptr<const StackModel> model = build_model(solid);
    if (target.solids.size() < MAX_KEPT_SOLIDS) target.solids.emplace(key, model);
    return model;
}

void draw_stack_solid(WorldTarget& target, const WorldSolid& solid) {
    const std::shared_ptr<const StackModel> model = model_of(target, solid);
    const StackSprite sprite = bake_stack_sprite(target, *model, solid.yaw);
    put_stack_sprite(target, sprite, solid.x, solid.y + static_cast<int32_t>(solid.height / 2), solid.layer);
}

// --- Hesker: columns of cells ---

// The cells of a column, counted from the middle of the solid.
struct VoxelColumn {
    int32_t bottom = 0;
    int32_t top = 0; // not included
};

VoxelColumn column_of(const WorldSolid& solid, float squared) {
    const auto height = static_cast<float>(solid.height);
    const auto cells = [](float count) { return num::to_i32(std::ceil(count)); };
    const int32_t half = cells(height / 2);
    switch (solid.shape) {
    case Shape::block: return {-half, half};
    case Shape::drum: return {-half, -half + static_cast<int32_t>(solid.height)};
    case Shape::cone: return {-half, -half + cells((1 - std::sqrt(squared)) * height)};
    case Shape::oval: break;
    }
    const int32_t reach = cells(height / 2 * std::sqrt(1 - squared));
    return {-reach, reach};
}

// Darker toward the foot.
uint8_t cell_shade(const VoxelColumn& column, int32_t z) {
    const int32_t cells = column.top - column.bottom;
    return static_cast<uint8_t>(cells < 3 ? 255 : 206 + 49 * (z - column.bottom) / (cells - 1));
}

void draw_voxel_solid(WorldTarget& target, const WorldSolid& solid, uint8_t palette_index) {
    const VoxelTurn turn(solid.yaw, 1);
    for (uint32_t row = 0; row < solid.depth; ++row) {
        for (uint32_t column = 0; column < solid.width; ++column) {
            const float squared = squared_radius(solid, column, row);
            if (solid.shape != Shape::block && squared > 1) continue;
            const VoxelTurn::Place place =
                turn.at(static_cast<float>(column) + 0.5F - static_cast<float>(solid.width) / 2,
                        static_cast<float>(row) + 0.5F - static_cast<float>(solid.depth) / 2);
            const VoxelColumn cells = column_of(solid, squared);
            for (int32_t z = cells.bottom; z < cells.top; ++z) {
                put_voxel_cell(target, solid.x + place.column, solid.y + (place.nearness >> 1) - z,
                               {.depth = voxel_depth(solid.layer, place.nearness + z),
                                .value = palette_index,
                                .shade = cell_shade(cells, z),
                                .face = static_cast<uint8_t>(z + 1 == cells.top ? 0 : 2)});
            }
        }
    }
}

// --- Galdrin: seen from the front, with the normals of a round or bevelled surface ---

struct Normal {
    int8_t x = 0;
    int8_t y = 0;
};

// Of the cell at (c, r), counted from the middle to 1 at the edges; none outside the shape.
std::optional<Normal> round_normal(Shape shape, float c, float r) {
    constexpr float UPWARD = -30;
    const auto normal = [](float x, float y) {
        return Normal{pixel_core::to_normal(x), pixel_core::to_normal(y)};
    };
    if (shape == Shape::oval) {
        return c * c + r * r <= 1 ? std::optional(normal(98 * c, 98 * r)) : std::nullopt;
    }
    const float rim = std::fmax(std::abs(r) - 0.84F, 0.0F) / 0.16F;
    const bool inside = shape == Shape::cone ? std::abs(c) <= (r + 1) / 2 : c * c + rim * rim <= 1;
    return inside ? std::optional(normal(93 * c, UPWARD)) : std::nullopt;
}

int8_t bevel(uint32_t place, uint32_t size) {
    constexpr int8_t SLANT = 42;
    if (place < 2) return -SLANT;
    return place + 2 >= size ? SLANT : 0;
}

void draw_front(WorldTarget& target, const WorldSolid& solid, LayeredPaint paint) {
    const int32_t left = solid.x - static_cast<int32_t>(solid.width / 2);
    const int32_t top = solid.y - static_cast<int32_t>(solid.height / 2);
    const auto from_middle = [](uint32_t place, uint32_t size) {
        const float half = static_cast<float>(size) / 2;
        return (static_cast<float>(place) + 0.5F - half) / half;
    };
    const bool bevelled = solid.width > 3 && solid.height > 3;
    for (uint32_t row = 0; row < solid.height; ++row) {
        for (uint32_t column = 0; column < solid.width; ++column) {
            std::optional<Normal> normal = Normal{};
            if (solid.shape != Shape::block) {
                normal = round_normal(solid.shape, from_middle(column, solid.width), from_middle(row, solid.height));
            } else if (bevelled) {
                normal = Normal{bevel(column, solid.width), bevel(row, solid.height)};
            }
            if (!normal) continue;
            paint.normal_x = normal->x;
            paint.normal_y = normal->y;
            put_layered_pixel(target, left + static_cast<int32_t>(column), top + static_cast<int32_t>(row), solid.layer,
                              paint);
        }
    }
}

} // namespace

Result<> draw_world_solid(WorldTarget& target, const WorldSolid& solid) {
    const LayeredPaint paint = TRY(layered_paint(target, solid.color));
    switch (target.engine) {
    case RenderEngine::context: break;
    case RenderEngine::stack: draw_stack_solid(target, solid); break;
    case RenderEngine::core: draw_front(target, solid, paint); break;
    case RenderEngine::voxel: draw_voxel_solid(target, solid, paint.palette_index); break;
    }
    return {};
}

// --- Polygons ---

namespace {

struct PolygonRows {
    int32_t first = 0;
    int32_t end = 0;
    uint64_t cost = 0; // samples
};

PolygonRows polygon_rows(std::span<const Vec3> points) {
    const auto [left, right] = std::ranges::minmax(points, {}, &Vec3::x);
    const auto [top, bottom] = std::ranges::minmax(points, {}, &Vec3::y);
    if (right.x < 0 || left.x >= FRAME_WIDTH || bottom.y < 0 || top.y >= FRAME_HEIGHT) return {};
    const int32_t first = std::clamp(num::to_i32(std::ceil(top.y)), 0, FRAME_HEIGHT);
    const int32_t end = std::min(std::max(num::to_i32(std::ceil(bottom.y)), first), FRAME_HEIGHT);
    const float columns = std::fmin(std::ceil(right.x - left.x) + 1, static_cast<float>(FRAME_WIDTH));
    return {first, end, static_cast<uint64_t>(end - first) * (num::to_u64(columns) + points.size())};
}

// Where an edge crosses a row.
struct Crossing {
    float x = 0;
    float layer = 0;
};

void find_crossings(std::span<const Vec3> points, float y, std::vector<Crossing>& crossings) {
    crossings.clear();
    Vec3 a = points.back();
    for (const Vec3& b : points) {
        if ((a.y > y) != (b.y > y)) {
            const float t = (y - a.y) / (b.y - a.y);
            const Crossing crossing{mix(a.x, b.x, t), mix(a.z, b.z, t)};
            crossings.insert(std::ranges::upper_bound(crossings, crossing.x, {}, &Crossing::x), crossing);
        }
        a = b;
    }
}

void fill_span(WorldTarget& target, int32_t y, const Crossing& from, const Crossing& to, const LayeredPaint& paint) {
    const int32_t end = std::min(num::round_to_i32(to.x), FRAME_WIDTH - 1);
    const float width = std::fmax(to.x - from.x, 0.001F);
    for (int32_t x = std::max(num::round_to_i32(from.x), 0); x <= end; ++x) {
        const float part = num::clamp((static_cast<float>(x) - from.x) / width, 0.0F, 1.0F);
        put_layered_pixel(target, x, y, layer_of(mix(from.layer, to.layer, part)), paint);
    }
}

} // namespace

Result<> fill_layered_polygon(SceneHost& host, std::span<const Vec3> points, RGB color) {
    if (points.empty()) return {};
    const PolygonRows rows = polygon_rows(points);
    if (rows.first == rows.end) return {};
    host.samples.charge(rows.cost);
    if (host.samples.over_budget()) return fail("polygon: sample budget exceeded");

    WorldTarget& target = *host.world();
    const LayeredPaint paint = TRY(layered_paint(target, color));
    std::vector<Crossing> crossings;
    for (int32_t y = rows.first; y < rows.end; ++y) {
        find_crossings(points, static_cast<float>(y), crossings);
        for (size_t i = 1; i < crossings.size(); i += 2) {
            fill_span(target, y, crossings[i - 1], crossings[i], paint);
        }
    }
    return {};
}

} // namespace scene
