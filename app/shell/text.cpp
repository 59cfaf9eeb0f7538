#include "app/shell/text.h"

#include "app/carts/catalogue.h"
#include "app/share/post.h"
#include "engine/base/text.h"
#include "engine/record/record.h"
#include "engine/ui/text_fit.h"

#include <algorithm>
#include <iterator>

namespace app {

std::vector<std::string> wrap_text(std::string_view text) {
    constexpr int WIDTH = 276;
    std::vector<std::string> lines;
    for (const std::string_view paragraph : text::lines(text)) {
        std::ranges::move(text::wrap_to_width(text::words(paragraph), WIDTH), std::back_inserter(lines));
    }
    return lines;
}

std::string_view fit_text(std::string_view text) {
    constexpr size_t CHARACTERS = (332 + 1) / 6; // the last one has no gap behind it
    return text::first_chars(text, CHARACTERS);
}

std::string printable_prefix(std::string_view text, size_t count) {
    std::string prefix;
    for (size_t position = 0; position < text.size() && count > 0;) {
        const char32_t character = text::next_char(text, position);
        if (character < 32 || (character >= 127 && character <= 159)) continue;
        text::append_char(prefix, character);
        --count;
    }
    return prefix;
}

std::optional<std::string> play_link(std::string_view game_id) {
    const std::string_view play_code = catalogue::play_code(game_id);
    if (!play_code.empty()) return share_post::play_link(play_code);
    if (game_id == CHAMPIONSHIP_ID) return share_post::play_link("querlin-finals");
    if (catalogue::is_builtin(game_id)) return share_post::play_link(game_id);
    return std::nullopt;
}

} // namespace app
