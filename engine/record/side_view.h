// Carts on the lit 2-D engine are played from left to right: everybody keeps to one depth and passes the scenery.
#pragma once

#include "engine/record/record.h"

namespace cart {

inline bool is_side_view(const CartRecord& record) { return record.engine == RenderEngine::core && !record.scene; }

// Where something comes to stand that is placed at `z`.
inline float depth_of(const CartRecord& record, float z) { return is_side_view(record) ? 0 : z; }

} // namespace cart
