// A small harbour at dusk with something of everything that the lit 2-D engine draws.
#pragma once

#include "engine/pixel_core/pixel_core.h"

#include <memory>

std::unique_ptr<PixelCore> make_sample_scene();
// One frame up to its rendering.
void draw_sample_scene(PixelCore& core, float camera_x, float time);
