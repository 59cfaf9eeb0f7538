#include "engine/record/side_view.h"

#include <algorithm>
#include <cmath>

namespace cart {

float nearest_free_column(const CartRecord& record, float x, const std::vector<float>& taken, float apart) {
    const float end = record.arena.half_w - 1;
    const auto is_free = [&](float column) {
        return std::ranges::none_of(taken, [&](float other) { return std::fabs(column - other) < apart; });
    };
    if (is_free(x)) return x;
    for (float aside = 0.1F; aside < 2 * end; aside += 0.1F) {
        for (const float column : {x + aside, x - aside}) {
            if (std::fabs(column) <= end && is_free(column)) return column;
        }
    }
    return x;
}

} // namespace cart
