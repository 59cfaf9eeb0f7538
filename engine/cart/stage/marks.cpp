#include "engine/cart/stage/marks.h"

#include "engine/base/number.h"
#include "engine/ui/colours.h"
#include "engine/ui/font.h"

#include <algorithm>
#include <cmath>

namespace cart {

bool blinks_out(const CartGame& game) { return game.player.hurt_timer > 0 && num::to_i64(14 * game.clock) % 2 == 0; }

namespace {

constexpr float LETTERS = 8, LINE = 10; // rows

} // namespace

WorldWords::WorldWords(Canvas& canvas, const StatusLine& status, int top)
    : canvas_(canvas), first_row_(static_cast<float>(top)) {
    constexpr int ABOVE_FOOTER = 246; // which may have two lines
    last_row_ = static_cast<float>(status.dialog ? SPEECH_TOP : ABOVE_FOOTER + 10) - LINE;
    for (const ScreenBox& box : status_boxes(status)) keep_clear(box);
}

void WorldWords::keep_clear(const ScreenBox& box) {
    places_.push_back({box.left, box.right, static_cast<float>(box.top), static_cast<float>(box.bottom)});
}

bool WorldWords::is_clear(const ScreenBox& box) const {
    return std::ranges::none_of(places_, [&](const Place& place) {
        return box.left < place.right && place.left < box.right && static_cast<float>(box.top) < place.bottom &&
               place.top < static_cast<float>(box.bottom);
    });
}

// The nearest one, three lines away at most; of two the upper. Rows are fractions, or words that rise side by side
// would change places whenever one of them is a pixel ahead.
std::optional<float> WorldWords::free_row(int left, int right, float wanted) const {
    constexpr int GAP = 4;
    constexpr float BETWEEN = LINE - LETTERS;
    wanted = std::fmax(first_row_, std::fmin(wanted, last_row_)); // a script may have put it nowhere
    const auto is_free = [&](float row) {
        return std::ranges::none_of(places_, [&](const Place& place) {
            constexpr float SLACK = 0.5F;
            return left < place.right + GAP && place.left < right + GAP && row < place.bottom + BETWEEN - SLACK &&
                   place.top < row + LINE - SLACK;
        });
    };
    std::optional<float> nearest;
    float distance = 3 * LINE + 1;
    const auto consider = [&](float row) {
        if (std::fabs(row - wanted) >= distance || row < first_row_ || row > last_row_ || !is_free(row)) return;
        nearest = row;
        distance = std::fabs(row - wanted);
    };
    consider(wanted);
    for (const Place& place : places_) {
        consider(place.top - LINE);
        consider(place.bottom + BETWEEN);
    }
    return nearest;
}

std::optional<WorldWords::Corner> WorldWords::take_place(std::string_view word, Vec2 at) {
    const int width = font::text_width(word);
    // The start of a text wider than the screen stays in view.
    const int middle = num::clamp(num::round_to_i32(at.x), -FRAME_WIDTH, 2 * FRAME_WIDTH);
    const int left = num::clamp(middle - width / 2, 4, 356 - width);
    const std::optional<float> row = free_row(left, left + width, at.y);
    if (!row) return std::nullopt;
    places_.push_back({left, left + width, *row, *row + LETTERS});
    return Corner{left, num::round_to_i32(*row)};
}

void WorldWords::write(const Popup& word, Vec2 at) {
    const std::optional<Corner> corner = take_place(word.text, at);
    if (!corner) return;
    const ui::OnPicture colours;
    font::draw_text(canvas_, corner->left, corner->row, word.text, word.colour, ui::outline_of(word.colour));
}

} // namespace cart
