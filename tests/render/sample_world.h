// A small world with something for every pass over the frame: a house, trees, barrels, a lamp and two people.
#pragma once

#include "engine/render/render_context.h"

// Paints it and bakes it into the static layers.
void bake_sample_world(RenderContext& context);

// Puts the baked world back and draws what moves.
void draw_sample_frame(RenderContext& context, float time);

// The steps of draw_sample_frame.
void draw_sample_people(RenderContext& context, float time);
void draw_sample_marks(RenderContext& context, float time);
