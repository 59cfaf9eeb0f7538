// The five shades of a colour: dark ones pulled toward indigo, light ones toward cream.
#pragma once

#include "engine/base/number.h"

#include <array>
#include <cstddef>
#include <cstdint>

// Opaque pixels; 0 the darkest, 3 the colour itself, 4 the lightest.
using Ramp = std::array<uint32_t, 5>;

// Colours are 24-bit, red in the lowest byte; higher bits are ignored.
Ramp shade_ramp(uint32_t colour);
// The same through a cache of the calling thread.
Ramp cached_shade_ramp(uint32_t colour);
// The shades of a colour tinted for a material; any byte is a kind.
Ramp material_shade_ramp(uint8_t kind, uint32_t colour);

constexpr uint32_t shade_of(const Ramp& ramp, int index) {
    return ramp[static_cast<size_t>(index < 0 ? 0 : index > 4 ? 4 : index)];
}
// The shade below a fractional index: all below 0 clamps to 0, so that truncating is as good as flooring.
constexpr uint32_t shade_at(const Ramp& ramp, float index) { return shade_of(ramp, num::to_i32(index)); }
