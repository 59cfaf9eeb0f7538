// The key poses of the motions that no formula describes.
#pragma once

#include "engine/figure/pose.h"

namespace figure {

// Empty for the other kinds.
std::span<const PoseKey> pose_keys(PoseKind kind);

} // namespace figure
