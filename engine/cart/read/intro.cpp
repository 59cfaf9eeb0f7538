// Who speaks before a stage starts.
#include "engine/cart/read/blocks.h"
#include "engine/cart/read/entities.h"

namespace cart {

namespace {

// Headwear and hair of the portrait.
constexpr Words<uint8_t> PORTRAIT_STYLES[] = {
    {0, "cap hero"}, {2, "helm knight"}, {3, "short short_hair"}, {4, "bandana"}, {5, "hat sunhat"}, {6, "bun"},
};

constexpr Words<uint8_t> EMOTIONS[] = {
    {1, "happy"}, {2, "determined"}, {3, "surprised"}, {4, "angry grumpy"}, {5, "thoughtful"}, {6, "shouting"},
};

} // namespace

void read_intro(CartReader& reader) {
    const JsonValue& value = json::get(reader.json, "intro");
    std::vector<std::string> lines = clean_lines(json::get(value, "lines"), 4, 140);
    if (lines.empty()) return;
    reader.record.intro = CartIntro{.lines = std::move(lines),
                                    .speaker = clean_text(json::get(value, "speaker"), 16, "Guide"),
                                    .style = read_word<uint8_t>(json::get(value, "style"), PORTRAIT_STYLES, 1),
                                    .emotion = read_word<uint8_t>(json::get(value, "emotion"), EMOTIONS, 0),
                                    .palette = read_palette(json::get(value, "palette"), PEOPLE_PALETTE)};
}

} // namespace cart
