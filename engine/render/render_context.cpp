#include "engine/render/render_context.h"

#include "engine/base/number.h"

#include <cmath>
#include <utility>

const Ramp& SkinTexture::shades_at(float u, float v) const {
    const int column = num::to_i32(32.0F * (u - num::floor(u))) & 31;
    const int row = 31 - std::min(num::to_i32(32.0F * num::clamp(v, 0.0F, 0.9999F)), 31);
    return palette[texels[static_cast<size_t>(row * 32 + column)]];
}

RenderContext::RenderContext(float centre_y_offset, float shadow_dx_, float shadow_dy_)
    : shadow_dx(shadow_dx_), shadow_dy(shadow_dy_) {
    centre_y += centre_y_offset;
    glints.reserve(512);
    sprites.reserve(1024);
    capsule_shadows.reserve(128);
}

void RenderContext::clear() {
    for (Canvas* layer : {&frame_colour, &static_colour, &uninked_colour}) layer->fill(clear_colour);
    for (Layer<float>* layer : {&frame_depth, &static_depth, &ground_depth}) layer->fill(EMPTY_DEPTH);
    for (Layer<uint32_t>* layer : {&frame_tags, &static_tags}) layer->fill(INK_FROM_PIXEL);
    for (Layer<uint8_t>* layer : {&receiver_mask, &shadow_mask, &baked_shadow_mask, &material_ids}) layer->fill(0);
    ink_tag = INK_FROM_PIXEL;
    glints.clear();
    sprites.clear();
    capsule_shadows.clear();
    capture.reset();
}

void RenderContext::set_clear_colour(uint32_t colour) {
    const uint32_t old = std::exchange(clear_colour, colour);
    if (old == colour) return;
    for (size_t i = 0; i < FRAME_PIXELS; ++i) {
        const bool empty = static_depth[i] < EMPTY_BELOW;
        if (empty || static_colour[i] == old) static_colour[i] = colour;
        if (empty || uninked_colour[i] == old) uninked_colour[i] = colour;
    }
}

void RenderContext::keep_baked_world(int ink_sweeps) {
    uninked_colour = frame_colour;
    static_tags = frame_tags;
    for (int i = 0; i < ink_sweeps; ++i) apply_ink_outlines(0);
    static_colour = frame_colour;
    static_depth = frame_depth;
}

void RenderContext::show_baked_world() {
    frame_colour = static_colour;
    frame_depth = static_depth;
    frame_tags = static_tags;
    ink_tag = INK_FROM_PIXEL;
    capsule_shadows.clear();
}

void RenderContext::bind_skin(std::shared_ptr<const SkinTexture> texture, uint32_t key_colour, Vec3 anchor, float scale,
                              float u_offset, SkinWrap wrap) {
    const Projected at = project(anchor.x, anchor.y, anchor.z);
    const float pixels = scale * zoom * perspective_factor(at.depth);
    skin = SkinBinding{.x = at.x,
                       .y = at.y,
                       .inverse_scale = 1.0F / (pixels > 1.0F ? pixels : 1.0F), // NaN counts as 1
                       .u_offset = u_offset,
                       .texture = std::move(texture),
                       .key_colour = key_colour & 0xFFFFFF,
                       .wrap = wrap};
}

void RenderContext::unbind_skin() { skin.reset(); }
