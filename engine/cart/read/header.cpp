// What a cart is called, what it says about itself, and its music.
#include "engine/cart/read/blocks.h"

#include <algorithm>

namespace cart {

namespace {

std::string read_title(const CartReader& reader) {
    const JsonValue& own = json::get(reader.json, "title");
    const JsonValue& title = own.is_string() ? own : json::get(reader.outer, "title");
    const std::string cleaned = clean_text(title, 56, "");
    return cleaned.empty() ? "AI Game" : cleaned;
}

std::string read_id(const CartReader& reader) {
    const std::string_view id = reader.inherited("id").text();
    return text::trim(id).empty() ? "ai-" + slug(reader.record.title) : slug(id);
}

std::string clean_tag(std::string_view piece) {
    piece = text::trim(piece);
    piece.remove_prefix(std::min(piece.find_first_not_of('#'), piece.size()));
    return text::lower(text::first_chars(piece, 20));
}

std::vector<std::string> read_tags(const JsonValue& value) {
    std::vector<std::string_view> pieces;
    if (value.is_string()) pieces = split_list(value.text());
    for (const JsonValue& item : value.items()) pieces.push_back(item.text());

    std::vector<std::string> tags;
    for (const std::string_view piece : pieces) {
        if (tags.size() == 6) break;
        std::string tag = clean_tag(piece);
        const bool is_new = std::ranges::find(tags, tag) == tags.end();
        if (!tag.empty() && is_new) tags.push_back(std::move(tag));
    }
    return tags;
}

} // namespace

void read_header(CartReader& reader) {
    CartRecord& record = reader.record;
    record.title = read_title(reader);
    record.id = read_id(reader);
    record.help_lines = clean_lines(reader.inherited("rules"), 5, 120);
    record.tags = read_tags(reader.inherited("tags"));
}

void read_texts(CartReader& reader) {
    CartRecord& record = reader.record;
    for (const char* key : {"subtitle", "mood", "genre"}) {
        const JsonValue& value = reader.inherited(key);
        if (!value.is_string()) continue;
        record.subtitle = clean_text(value.text(), 80);
        break;
    }
    record.author = clean_text(reader.inherited("author"), 24, "Made with AI");
    record.genre = clean_text(reader.inherited("genre"), 40, "AI Cartridge · D-Pad + A");
    record.prompt = clean_text(reader.inherited("prompt"), 400, "");
}

void read_music(CartReader& reader) { reader.record.music = music_preset(keyword(reader.inherited("music"))); }

} // namespace cart
