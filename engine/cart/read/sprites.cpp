// Pictures drawn in letters.
#include "engine/cart/read/blocks.h"

#include <algorithm>

namespace cart {

namespace {

std::vector<std::string> read_rows(const JsonValue& value) {
    const std::span<const JsonValue> list = value.items();
    std::vector<std::string> rows;
    for (const JsonValue& row : list.first(std::min<size_t>(32, list.size()))) {
        if (row.is_string()) rows.emplace_back(text::first_chars(row.text(), 32));
    }
    return rows;
}

// Letters that begin with a point or a blank stand for no pixel.
std::vector<CartSprite::Entry> read_letters(const JsonValue& palette, const JsonValue& glow) {
    const std::span<const JsonEntry> list = palette.entries();
    std::vector<CartSprite::Entry> letters;
    for (const JsonEntry& entry : list.first(std::min<size_t>(32, list.size()))) {
        if (entry.key.empty() || entry.key[0] == '.' || entry.key[0] == ' ') continue;
        size_t start = 0;
        const uint32_t glow_level = lenient_byte(json::get(glow, entry.key)).value_or(0);
        letters.push_back({.character = text::next_char(entry.key, start),
                           .color = colour::rgb(read_color(entry.value, {180, 180, 180})) | glow_level << 24});
    }
    return letters;
}

} // namespace

void read_sprites(CartReader& reader) {
    const std::span<const JsonEntry> list = reader.inherited("sprites").entries();
    for (const auto& [key, value] : list.first(std::min<size_t>(16, list.size()))) {
        CartSprite sprite{.name = text::lower(text::trim(key)),
                          .rows = read_rows(json::get(value, "rows")),
                          .palette = read_letters(json::get(value, "palette"), json::get(value, "emissive"))};
        const bool empty = std::ranges::all_of(sprite.rows, &std::string::empty);
        if (!sprite.name.empty() && !empty && !sprite.palette.empty()) {
            reader.record.sprites.push_back(std::move(sprite));
        }
    }
}

} // namespace cart
