#include "engine/render/ink_tag.h"

#include "engine/base/number.h"

#include <cmath>

namespace kit {

uint32_t tinted_ink_tag(uint32_t colour, uint8_t marker) { return ink_of_colour(colour) | uint32_t{marker} << 24; }

uint32_t material_ink_tag(const RenderContext& context, uint32_t colour, float strength) {
    if (strength <= 0.001F) return INK_NEVER;
    if (context.ink_tag != INK_FROM_PIXEL) return context.ink_tag;
    if (!(strength > 0.01F)) return INK_NEVER;
    return tinted_ink_tag(colour, num::to_u8(std::round(std::fmin(strength, 1.0F) * 253) + 2));
}

} // namespace kit
