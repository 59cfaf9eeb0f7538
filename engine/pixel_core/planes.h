// Planes of floats, row by row, that light is spread over. At least four columns wide.
#pragma once

namespace pixel_core {

// A box of 2 * radius + 1 columns and rows; beyond an edge stand its own values. `scratch` is as large as the plane.
void blur(float* plane, float* scratch, int width, int height, int radius);

// One row of a picture `factor` times (2 or 4) as large as the plane, with smooth steps between its cells.
void stretch_row(const float* plane, int width, int height, int factor, int row, float* out);

} // namespace pixel_core
