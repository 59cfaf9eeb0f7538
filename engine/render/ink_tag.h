// The outlines of things: a tag holds an outline's colour and, in its top byte, its strength. Things without a tag of
// their own are drawn under the one that is in force:
//
//     const InkScope ink(context, kit::own_or_tinted_tag(context, colour, 0xAE));
#pragma once

#include "engine/render/colour.h"
#include "engine/render/render_context.h"

#include <algorithm>
#include <cstdint>

// Everything drawn in its lifetime carries the tag.
class InkScope {
public:
    InkScope(RenderContext& context, uint32_t tag) : context_(context), before_(context.ink_tag) {
        context.ink_tag = tag;
    }
    InkScope(const InkScope&) = delete;
    InkScope& operator=(const InkScope&) = delete;
    ~InkScope() { context_.ink_tag = before_; }

private:
    RenderContext& context_;
    uint32_t before_;
};

namespace kit {

// A darker, more saturated version of a colour.
constexpr uint32_t ink_of_colour(uint32_t colour) {
    const auto red = static_cast<int32_t>(colour::red(colour));
    const auto green = static_cast<int32_t>(colour::green(colour));
    const auto blue = static_cast<int32_t>(colour::blue(colour));
    const int32_t luminance = (77 * red + 150 * green + 29 * blue) >> 8;
    const auto saturated = [&](int32_t channel) {
        return static_cast<uint32_t>(std::clamp(channel + ((channel - luminance) >> 1), 0, 255));
    };
    return colour::rgb(7 * saturated(red) >> 4, 102 * saturated(green) >> 8, 14 + (122 * saturated(blue) >> 8));
}
// The same as a tag with this strength.
uint32_t tinted_ink_tag(uint32_t colour, uint8_t marker);

// The tag in force or, when there is none, this one.
inline uint32_t own_tag_or(const RenderContext& context, uint32_t tag) {
    return context.ink_tag != INK_FROM_PIXEL ? context.ink_tag : tag;
}
inline uint32_t own_or_tinted_tag(const RenderContext& context, uint32_t colour, uint8_t marker) {
    return own_tag_or(context, tinted_ink_tag(colour, marker));
}
// The same for a material with an ink strength from 0 to 1. One without any strength is never outlined.
uint32_t material_ink_tag(const RenderContext& context, uint32_t colour, float strength);

} // namespace kit
