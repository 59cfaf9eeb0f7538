// Vehicles for scenes.
#pragma once

#include "engine/base/vec.h"
#include "engine/kit/part_options.h"
#include "engine/kit/sample_count.h"

#include <string_view>

struct RenderContext;

namespace kit {

// A "car", "van" or "carriage" on the ground, or a "broom" with its rider above it. Reads the colours, the phase and
// the trim of the options. False, with nothing drawn, for other kinds. A car leaves no ink tag set.
bool draw_vehicle(RenderContext& context, SampleCount& samples, std::string_view kind, Vec3 at, float yaw,
                  const PartOptions& options);

} // namespace kit
