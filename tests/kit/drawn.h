// What a drawer of the kit left in an empty frame, and what it charged.
#pragma once

#include "engine/kit/sample_count.h"
#include "engine/render/render_context.h"

#include <algorithm>
#include <memory>

struct Drawn {
    std::unique_ptr<RenderContext> context = std::make_unique<RenderContext>(0.0F, 0.0F, 0.0F);
    SampleCount samples;
    bool known = false;

    bool has_tag(uint32_t tag) const { return std::ranges::count(context->frame_tags, tag) > 0; }
    auto pixels() const {
        return std::ranges::count_if(context->frame_depth, [](float depth) { return depth >= EMPTY_BELOW; });
    }
    auto pixels_of(uint32_t pixel) const { return std::ranges::count(context->frame_colour, pixel); }
    bool empty() const { return pixels() == 0; }
    bool looks_like(const Drawn& other) const { return context->frame_colour == other.context->frame_colour; }
};
