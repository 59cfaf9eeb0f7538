#include "engine/kit/solids.h"

#include "engine/base/number.h"

#include <algorithm>

namespace kit {

float profile_at(std::span<const float> radii, float t) {
    if (radii.empty()) return 0;
    if (radii.size() == 1) return radii.front();
    const float place = num::clamp(t, 0.0F, 1.0F) * static_cast<float>(radii.size() - 1);
    const size_t below = std::min<size_t>(num::to_u32(place), radii.size() - 2);
    const float part = place - static_cast<float>(below);
    return (1 - part) * radii[below] + part * radii[below + 1];
}

} // namespace kit
