// The picture of a world target: what its engine needs before a bake, and its frames.
#pragma once

#include "engine/scene/host.h"

namespace scene {

// The scene's engine, ready for a bake over its paper; none on Dovrel.
std::unique_ptr<WorldTarget> make_world_target(const SceneSpec& spec, const Canvas& paper);
// Into the context's colour layer.
void render_world_frame(WorldTarget& target, RenderContext& context, float time);

// Enlarges the finished frame around the camera's point, with the places that verbs drew at.
void apply_camera_zoom(const SceneCamera& camera, Canvas& frame, std::vector<DrawRect>& rects);
// Returns how many pixels it changed.
uint64_t draw_effects(const std::vector<SceneEffect>& effects, RenderContext& context);

} // namespace scene
