// Roofs and round solids on the render context.
#pragma once

#include "engine/base/vec.h"
#include "engine/kit/sample_count.h"
#include "engine/render/render_context.h"
#include "engine/scene/scene.h"

#include <cstdint>
#include <span>

enum class SceneRoofShape : uint8_t { gable, shed, hip, flat };

struct SceneRoof {
    SceneRoofShape shape = SceneRoofShape::gable;
    bool ridge_along_x = false; // else along y
    float x0 = 0;               // x0 <= x1, y0 <= y1
    float y0 = 0;
    float x1 = 0;
    float y1 = 0;
    float z = 0; // of the eaves
    float rise = 0;
    uint32_t seed = 0;
};

namespace scene {

// Charges its samples itself.
void paint_roof(RenderContext& context, SampleCount& samples, const SceneMaterial& material, const SceneRoof& roof);

// The verb charges it.
void paint_ball(RenderContext& context, const SceneMaterial& material, Vec3 centre, float radius, BallFinish finish);
// Charges its samples itself.
void paint_tube(RenderContext& context, SampleCount& samples, const SceneMaterial& material,
                std::span<const Vec3> points, float start_radius, float end_radius, BallFinish finish);

// The pixels that a ball takes, and all balls of a tube. Even the finest ball is worth some, and close to a camera with
// perspective they are large.
float ball_work(const Camera& camera, Vec3 at, float radius);
float tube_work(const Camera& camera, std::span<const Vec3> points, float start_radius, float end_radius);

// The box around the points, larger by the radius on every side.
SceneBox padded_bounds(std::span<const Vec3> points, float radius);

} // namespace scene
