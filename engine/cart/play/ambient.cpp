#include "engine/cart/play/play.h"

#include "engine/base/text.h"
#include "engine/ui/draw.h"
#include "engine/ui/font.h"

namespace cart {

void draw_script_error_banner(Canvas& canvas, std::string_view message) {
    ui::fill_rect_plain(canvas, 12, 125, 336, 24, colour::rgb(52, 30, 36));
    const std::string line = text::format("Lua: {}", text::first_chars(message, 45));
    font::draw_text(canvas, 19, 133, line, colour::rgb(186, 237, 255), 0xFFFFFFFF);
}

} // namespace cart
