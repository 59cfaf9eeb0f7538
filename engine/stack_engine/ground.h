// The ground of a sprite-stack world: a square map of coloured cells that turns with the camera, and that camera.
#pragma once

#include "engine/base/vec.h"
#include "engine/render/canvas.h"
#include "engine/stack_engine/light.h"

#include <cstdint>
#include <vector>

struct StackCamera {
    float x = 0; // the world point at the centre of the view
    float z = 0;
    float yaw = 0;    // radians
    float squash = 1; // the ground's vertical scale on the screen
    float screen_x = 0; // where that centre is
    float screen_y = 0;
    float offset_x = 0; // added to it, to shake the view
    float offset_y = 0;

    // The screen point `height` pixels above a world point.
    Vec2 project(float world_x, float world_z, float height = 0) const;

    // Go a part of the way, 0 to 1; the yaw takes the shorter one and stays in 0 .. a full turn.
    void move_toward(Vec2 focus, float part);
    void turn_toward(float wanted_yaw, float part);
};

// World point 0, 0 is the map's middle. Paint `paint` and `kinds`, stamp the shadows, then copy `paint` into
// `display`: only that is shown, and marks of play go only there.
struct GroundMap {
    std::vector<uint32_t> paint; // in canvas order, row by row
    std::vector<uint32_t> display;
    std::vector<uint8_t> kinds; // 0 plain ground, 1 to 3 moving water and its like
    uint32_t size = 0;          // cells to a side, a power of two
    uint32_t mask = 0;          // size - 1
    float cell_size = 1;        // world units

    GroundMap(uint32_t size, uint32_t colour, float cell_size);

    // A soft shadow on plain ground; centre and radii in world units, strength up to 0.85.
    void stamp_shadow(float x, float z, float rx, float rz, float strength);
    // Tyre marks and stains: dims the shown cell at a world point and the next in its row, each to so many parts of
    // 256. Neither the map's rim nor water takes any.
    void stain(float x, float z, uint32_t kept, uint32_t next_kept);
    // Covers the whole canvas. Time in seconds.
    void render(Canvas& canvas, const StackCamera& camera, float time, const StackLight& light) const;
};
