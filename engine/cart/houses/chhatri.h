// A round pavilion: a brick plinth, a ring of slender columns, and a ribbed dome with a golden finial.
#pragma once

#include "engine/render/render_context.h"

#include <cstdint>

namespace cart_render {

struct Chhatri {
    float x = 0;
    float y = 0;
    float base = 0;
    float height = 1; // as the prop has it; the pavilion's scale follows it within limits
    uint32_t colour = 0;
    uint32_t dome_colour = 0;
};
// Everything below the dome.
void draw_chhatri_base(RenderContext& context, const Chhatri& chhatri);
void draw_chhatri_dome(RenderContext& context, const Chhatri& chhatri);

} // namespace cart_render
