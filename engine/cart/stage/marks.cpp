#include "engine/cart/stage/marks.h"

#include "engine/base/number.h"
#include "engine/ui/colours.h"
#include "engine/ui/font.h"

#include <algorithm>
#include <cmath>

namespace cart {

bool blinks_out(const CartGame& game) { return game.player.hurt_timer > 0 && num::to_i64(14 * game.clock) % 2 == 0; }

// The nearest one, three lines away at most; of two the upper. Rows are fractions, or words that rise side by side
// would change places whenever one of them is a pixel ahead.
std::optional<float> Words::free_row(int left, int right, float wanted) const {
    constexpr float LINE = 10, BOTTOM = 246; // the two lines below are the shell's
    constexpr int GAP = 4;
    wanted = std::fmax(top_, std::fmin(wanted, BOTTOM)); // a script may have put it nowhere
    const auto is_free = [&](float row) {
        return std::ranges::none_of(places_, [&](const Place& place) {
            return left < place.right + GAP && place.left < right + GAP && std::fabs(row - place.row) < LINE - 0.5F;
        });
    };
    std::optional<float> nearest;
    float distance = 3 * LINE + 1;
    const auto consider = [&](float row) {
        if (std::fabs(row - wanted) >= distance || row < top_ || row > BOTTOM || !is_free(row)) return;
        nearest = row;
        distance = std::fabs(row - wanted);
    };
    consider(wanted);
    for (const Place& place : places_) {
        consider(place.row - LINE);
        consider(place.row + LINE);
    }
    return nearest;
}

void Words::write(const Popup& word, Vec2 at) {
    const int width = font::text_width(word.text);
    // The start of a text wider than the screen stays in view.
    const int middle = num::clamp(num::round_to_i32(at.x), -FRAME_WIDTH, 2 * FRAME_WIDTH);
    const int left = num::clamp(middle - width / 2, 4, 356 - width);
    const std::optional<float> row = free_row(left, left + width, at.y);
    if (!row) return;
    places_.push_back({left, left + width, *row});
    font::draw_text(canvas_, left, num::round_to_i32(*row), word.text, word.colour, ui::outline_of(word.colour));
}

} // namespace cart
