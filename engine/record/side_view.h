// Carts on the lit 2-D engine are played from left to right: everybody keeps to one depth and passes the scenery.
#pragma once

#include "engine/record/record.h"

namespace cart {

inline bool is_side_view(const CartRecord& record) { return record.engine == RenderEngine::core && !record.scene; }

// Where something comes to stand that is placed at `z`.
inline float depth_of(const CartRecord& record, float z) { return is_side_view(record) ? 0 : z; }

// What stands behind each other on the ground would be one thing here. The nearest column to `x` that is `apart` from all
// those that are taken; `x` itself where the street is too short.
float nearest_free_column(const CartRecord& record, float x, const std::vector<float>& taken, float apart);

} // namespace cart
