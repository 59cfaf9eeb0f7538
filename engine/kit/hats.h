// Hats for whatever has a head in a scene.
#pragma once

#include "engine/base/vec.h"
#include "engine/kit/sample_count.h"

#include <cstdint>
#include <optional>
#include <string_view>

struct RenderContext;

namespace kit {

// Where a hat is worn.
struct HeadPlace {
    Vec3 at; // the middle of the head
    float facing = 0;
    float size = 1;
};

// A "witch" hat, a "pointed" one, a "cap", a "beanie" or a "straw" hat; false for other names. Only the witch's has a
// band.
bool draw_hat(RenderContext& context, SampleCount& samples, std::string_view name, const HeadPlace& head,
              uint32_t colour, std::optional<uint32_t> band);

// Only the balls of a witch's hat, under the ink tag that is set.
void draw_witch_hat(RenderContext& context, const HeadPlace& head, uint32_t colour, uint32_t band);

} // namespace kit
