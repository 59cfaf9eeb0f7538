// Which trees move in the wind. Swaying leaves are kept one by one and drawn in every frame; the handheld has room for
// those of 120 oaks of scale 1.
#pragma once

#include "engine/base/number.h"
#include "engine/record/record.h"

namespace cart {

// A plain oak: all other trees, and those of a planned town, are part of the baked picture.
inline bool has_swaying_leaves(const CartProp& prop) { return prop.kind == PropKind::tree && !prop.arch_styled; }

inline float oak_scale(const CartProp& prop) { return num::clamp(0.9F * prop.h, 0.5F, 1.4F); }

// The leaves of this prop and of all after it stand still; as many as there are props when there is room for all.
inline size_t first_still_tree(const CartRecord& record) {
    constexpr float MOST = 120;
    float leaves = 0; // they fill a crown
    for (size_t i = 0; i < record.props.size(); ++i) {
        const CartProp& prop = record.props[i];
        if (!has_swaying_leaves(prop)) continue;
        if (leaves >= MOST) return i;
        const float scale = oak_scale(prop);
        leaves += scale * scale * scale;
    }
    return record.props.size();
}

} // namespace cart
