// Paths that things move along, and beads and cords that hang along them.
#pragma once

#include "engine/scene/host.h"

#include <span>
#include <vector>

struct PathSample {
    Vec3 position;
    float heading = 0; // radians
};

namespace scene {

inline constexpr int ELLIPSE_POINTS = 64; // of a full turn

// The points `first` <= i < `end` of an ellipse around a local centre, placed. `tilt` lifts its far side.
std::vector<Vec3> ellipse_points(const SceneHost& host, Vec3 centre, float radius_x, float radius_y, float tilt,
                                 int first = 0, int end = ELLIPSE_POINTS);

// `planar`: lengths are those seen from above.
Result<ScenePath> build_path(std::vector<Vec3> points, bool closed, bool planar);
// Distances before the start or beyond the end give the ends.
PathSample sample_path(const ScenePath& path, float distance);

// The verb `strand`, given all its arguments: path, radius, count, colour. Charges the call itself.
Result<> draw_strand(SceneHost& host, ScriptArgs args, const ScenePath& path);

} // namespace scene
