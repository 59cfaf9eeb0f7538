// Architecture on the render context: flat faces, sampled closely enough to leave no holes, in the patterns of their
// material. The painters outline what they draw as the material says. None of them fails.
#pragma once

#include "engine/base/vec.h"
#include "engine/kit/sample_count.h"
#include "engine/render/render_context.h"
#include "engine/scene/scene.h"

#include <cstdint>
#include <span>

// A parallelogram: its points are origin + u * u_dir + v * v_dir.
struct SceneFace {
    Vec3 origin{};
    Vec3 u_dir{}; // both of length 1
    float u_len = 0;
    Vec3 v_dir{};
    float v_len = 0;
    float light = 0;       // shade before the material's brightness
    float seed = 0;        // of the grain
    bool flat = false;     // without the pattern of a wall
    bool receiver = false; // shadows fall on it
};

// One point of a face and its pixel.
struct FaceSample {
    Vec3 point;
    float u = 0;
    float v = 0;
    int x = 0;
    int y = 0;
};

namespace scene {

// --- Faces ---

inline constexpr float TOP_LIGHT = 3.4F;
// The light of an upright face that looks toward (x, y), a direction of length 1.
float side_light(const SceneMaterial& material, float x, float y);

void fill_face(RenderContext& context, SampleCount& samples, const SceneMaterial& material, const SceneFace& face);
// Only the triangle between the origin and the ends of both edges.
void fill_triangle(RenderContext& context, SampleCount& samples, const SceneMaterial& material, const SceneFace& face);

// Pixels for each unit along an edge, where it is nearest.
float edge_pixel_scale(const Camera& camera, Vec3 start, Vec3 direction, float length);
// The tag under which things of this material are to be drawn now.
uint32_t material_ink_tag(const RenderContext& context, const SceneMaterial& material);
// An opaque pixel (raster_shade.cpp). Of the face it reads the lengths, the light, the seed and `flat`.
uint32_t shade_face_sample(const SceneMaterial& material, const SceneFace& face, const FaceSample& sample);

// --- Painters; corners may come in any order ---

void paint_box(RenderContext& context, SampleCount& samples, const SceneMaterial& material, Vec3 corner, Vec3 opposite,
               float seed);
// Upright walls and a lid over a footprint of at least 3 points, in either direction.
void paint_prism(RenderContext& context, SampleCount& samples, const SceneMaterial& material,
                 std::span<const Vec2> footprint, float z0, float z1, float seed);

struct WallPanel {
    bool across_x = false; // it stands in the plane x = plane and runs along y; else the other way round
    float plane = 0;
    float from = 0;
    float to = 0;
    float z0 = 0;
    float z1 = 0;
    float gable_rise = 0; // of the gable on top; 0 for none
    float seed = 0;
};
void paint_wall_panel(RenderContext& context, SampleCount& samples, const SceneMaterial& material,
                      const WallPanel& panel);
// From height 0 to z.
void paint_ground_slab(RenderContext& context, SampleCount& samples, const SceneMaterial& material, Vec2 corner,
                       Vec2 opposite, float z);

} // namespace scene
