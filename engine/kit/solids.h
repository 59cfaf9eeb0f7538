// Turned solids from a list of radii, and gable roofs.
#pragma once

#include <span>

namespace kit {

// The radius at t, from 0 at the foot to 1 at the top, of evenly spaced radii with straight lines between them.
float profile_at(std::span<const float> radii, float t);

} // namespace kit
