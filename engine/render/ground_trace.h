// Which point of the ground a pixel shows: the camera's projection backwards, at height 0.
#pragma once

#include "engine/base/vec.h"
#include "engine/render/render_context.h"

#include <cmath>

// One row of pixels, through their centres: most of the work is the same for all of them.
class GroundRow {
public:
    GroundRow(const Camera& camera, int row) : camera_(camera), zoom_(camera.zoom) {
        const float down = static_cast<float>(row) + 0.5F - camera.centre_y;
        if (camera.perspective > 0) {
            const float distance = camera.perspective;
            const float slope = camera.zoom * distance * camera.elev_sin + down * camera.elev_cos;
            away_ = down * distance / std::fmax(slope, 0.0001F);
            zoom_ = camera.zoom * distance / std::fmax(distance - camera.elev_cos * away_, 4.0F);
        } else {
            away_ = down / (camera.zoom * camera.elev_sin);
        }
    }

    Vec2 at(int column) const {
        const float across = (static_cast<float>(column) + 0.5F - camera_.centre_x) / zoom_;
        return {across * camera_.yaw_cos + away_ * camera_.yaw_sin, away_ * camera_.yaw_cos - across * camera_.yaw_sin};
    }

private:
    Camera camera_;
    float zoom_;
    float away_ = 0; // toward the viewer, in world units
};
