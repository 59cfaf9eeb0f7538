// The weapons in the hands of fighting people.
#pragma once

#include "engine/figure/pose.h"

struct RenderContext;

namespace figure {

// A sword for PoseKind::Slash, a bow for DrawBow, else a shield and a short blade; `t` is the one that made the pose.
void draw_held_item(RenderContext& context, PoseKind kind, const FigureJoints& joints, float t, float x, float y,
                    float facing, float scale);

} // namespace figure
