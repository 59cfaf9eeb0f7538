// What a scene's script furnishes its streets with, from lamps to awnings.
#pragma once

#include "engine/base/vec.h"
#include "engine/kit/part_options.h"
#include "engine/kit/sample_count.h"

#include <string_view>

struct RenderContext;

namespace kit {

inline constexpr std::string_view STREET_PARTS[] = {
    "ac_unit", "utility_pole", "bicycle", "stairs", "parasol", "umbrella", "awning", "lamp", "window_box",
    "weathervane", "stovepipe", "barrel", "crates", "bench",
};

// False, with nothing drawn, for other names. An ac_unit leaves no ink tag set.
bool draw_street_part(RenderContext& context, SampleCount& samples, std::string_view name, Vec3 at,
                      const PartOptions& options);

} // namespace kit
