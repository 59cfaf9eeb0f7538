#include "engine/cart/stage/marks.h"

#include "engine/base/number.h"
#include "engine/base/text.h"
#include "engine/render/colour.h"
#include "engine/ui/font.h"

namespace cart {

bool blinks_out(const CartGame& game) { return game.player.hurt_timer > 0 && num::to_i64(14 * game.clock) % 2 == 0; }

void draw_popup(Canvas& canvas, const Popup& popup, int x, int y, bool outlined) {
    constexpr uint32_t SHADE = colour::pixel(12, 10, 18);
    const int width = 6 * static_cast<int>(text::char_count(popup.text));
    // The start of a text wider than the screen stays in view.
    x = num::clamp(num::clamp(x, -FRAME_WIDTH, 2 * FRAME_WIDTH) - width / 2, 4, 356 - width);
    y = num::clamp(y, 8, 266);
    font::draw_text(canvas, x + 1, y + 1, popup.text, SHADE);
    font::draw_text(canvas, x, y, popup.text, popup.colour, outlined ? std::optional(SHADE) : std::nullopt);
}

} // namespace cart
