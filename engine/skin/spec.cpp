/*
 * Turns a skin as a cart writes it into a SkinSpec and puts defaults where a part can't be read.
 * read_skin is the way in: a name, or the "like" of an object, goes to read_builtin, which parses
 * the built-in's text and calls read_skin again one level deeper. What the object itself says then
 * goes over that result in a fixed order: base, layers, colours, decal. The colours follow the
 * layers because they go by place in the finished list, inherited layers included.
 */
#include "engine/skin/spec.h"

#include "engine/record/fields.h"

#include <algorithm>
#include <limits>

namespace skin {

namespace {

// Inherited layers count too: a skin that is like one with 4 layers has room for 2 more.
constexpr size_t MAX_LAYERS = 6;
constexpr size_t MAX_DECAL_COLORS = 6;
constexpr size_t MAX_DECAL_CELLS = 16; // each way
// Depths 0 and 1 may still open a built-in, so a cart's skin can be like a built-in that is like
// another; a "like" in that last one finds nothing. This also ends a circle of names.
constexpr uint8_t MAX_DEPTH = 1;

using json::is_true;

// --- Layers ---

// What a layer has when the cart doesn't say.
struct LayerDefaults {
    // The table below fills these by position, so their order matters: {ring, 4, 0.1F, v} sets
    // count, width and axis and leaves pos at 0.5.
    SkinLayerKind kind;
    float count = 4;
    float width = 0.5F;
    SkinAxis axis = SkinAxis::u;
    float pos = 0.5F;
};

// Rows may share a kind and differ in defaults: "lines" paints as stripes do, but with a width of
// 0.1 instead of 0.5.
constexpr cart::Words<LayerDefaults> LAYERS[] = {
    {{SkinLayerKind::stripes}, "stripes stripe bands band"},
    {{SkinLayerKind::stripes, 4, 0.1F}, "lines line seams seam pinstripes"},
    {{SkinLayerKind::ring, 4, 0.1F, SkinAxis::v}, "equator ring belt"},
    {{SkinLayerKind::checker, 8}, "checker checks chess checkered"},
    {{SkinLayerKind::dots, 6}, "dot dots polka patches panels"},
    {{SkinLayerKind::spots, 6}, "spots spot camo blotches"},
    {{SkinLayerKind::waves}, "waves wave tiger zigzag"},
    {{SkinLayerKind::grain, 4, 0.25F}, "grain streaks wood"},
    {{SkinLayerKind::speckle}, "speckle noise dust freckles"},
    {{SkinLayerKind::border, 4, 0.1F}, "frame border edge trim"},
    {{SkinLayerKind::fade, 4, 0.5F, SkinAxis::v, 0.6F}, "gradient fade belly"},
    {{SkinLayerKind::half, 4, 0.5F, SkinAxis::v}, "split half"},
    {{SkinLayerKind::patch}, "patch spot1 badge"},
    {{SkinLayerKind::scales, 8}, "scales scale"},
    {{SkinLayerKind::bricks, 6, 0.1F}, "bricks brick tiles"},
    {{SkinLayerKind::cells, 5, 0.1F}, "cells cracks net"},
};

constexpr cart::Words<SkinAxis> AXES[] = {
    {SkinAxis::u, "u x around across"},
    {SkinAxis::v, "v y up height vertical horizontal_bands"},
    {SkinAxis::diag, "diag slant diagonal"},
    {SkinAxis::anti, "anti back antidiag"},
};

// Unlike a keyword, it keeps its blanks and dashes.
std::string plain_word(const JsonValue& value) { return text::lower(text::trim(value.text())); }

// A single number is a height: it goes to y, where pos() looks for it, and x stays 0. Dots without
// a place get {0, 0.5}, which their painter takes as "not placed".
Vec2 read_at(const JsonValue& value, float pos) {
    if (value.is_array()) return read_pair(value, {0.5F, 0.5F});
    return {0, cart::lenient_f32(value, pos, -1, 2)};
}

Vec2 read_size(const JsonValue& value) {
    const float both = cart::lenient_f32(value, 0.4F, 0.02F, 1);
    return read_pair(value, {both, both});
}

std::optional<SkinLayer> read_layer(const JsonValue& value) {
    // The type is the one part without a default: an unknown word drops the whole layer.
    const std::optional<LayerDefaults> usual = cart::find_word(plain_word(json::get(value, "type")), LAYERS);
    if (!usual) return std::nullopt;
    const auto number = [&](std::string_view key, float other, float min, float max) {
        return cart::lenient_f32(json::get(value, key), other, min, max);
    };
    const std::string_view shape = json::get(value, "shape").text();
    return SkinLayer{
        .at = read_at(json::get(value, "at"), usual->pos),
        .size = read_size(json::get(value, "size")),
        .count = std::round(number("count", usual->count, 1, 24)),
        .width = number("width", usual->width, 0.01F, 0.95F),
        .to = number("to", -1, -1, 2),
        .amp = number("amp", 0.08F, 0, 0.5F),
        .amount = number("amount", 0.15F, 0, 1),
        .phase = number("phase", 0, -4, 4),
        .seed = number("seed", 0, 0, 999),
        .color = read_skin_color(json::get(value, "color")).value_or(RGB{30, 30, 34}),
        .kind = usual->kind,
        .axis = cart::find_word(plain_word(json::get(value, "axis")), AXES).value_or(usual->axis),
        .rounded = shape == "round" || shape == "circle" || shape == "oval",
        .ring = is_true(json::get(value, "ring")),
        .flip = is_true(json::get(value, "flip")) || is_true(json::get(value, "invert")),
    };
}

void read_layers(const JsonValue& value, std::vector<SkinLayer>& layers) {
    const std::span<const JsonValue> list = json::get(value, "layers").items();
    // Without new layers "replace" has no effect, and the inherited ones stay.
    if (list.empty()) return;
    if (is_true(json::get(value, "replace"))) layers.clear();
    for (const JsonValue& item : list) {
        // Checked before each item, so layers that were dropped as unreadable take up no room.
        if (layers.size() == MAX_LAYERS) return;
        if (const std::optional<SkinLayer> layer = read_layer(item)) layers.push_back(*layer);
    }
}

void recolor_layers(const JsonValue& colors, std::vector<SkinLayer>& layers) {
    for (size_t i = 0; i < layers.size(); ++i) {
        // Colours go to layers by place, and an entry that is no colour keeps the layer's own:
        // [null, "#fff"] changes only the second.
        layers[i].color = read_skin_color(json::at(colors, i)).value_or(layers[i].color);
    }
}

// --- Decal ---

std::optional<SkinDecal> read_decal(const JsonValue& value) {
    const std::span<const JsonValue> rows = json::get(value, "rows").items();
    const std::span<const JsonEntry> colors = json::get(value, "palette").entries();
    SkinDecal decal;
    std::u32string letters; // one for each colour
    for (const JsonEntry& entry : colors.first(std::min(colors.size(), MAX_DECAL_COLORS))) {
        const std::optional<RGB> color = read_skin_color(entry.value);
        // Letter and colour are skipped together, so that the place in letters stays the place in
        // the palette. A skipped entry still counts among the first 6.
        if (entry.key.empty() || !color) continue;
        size_t start = 0;
        letters += text::next_char(entry.key, start);
        decal.palette.push_back(*color);
    }
    if (rows.empty() || letters.empty()) return std::nullopt;

    for (const JsonValue& row : rows.first(std::min(rows.size(), MAX_DECAL_CELLS))) {
        const std::string_view line = text::first_chars(row.text(), MAX_DECAL_CELLS);
        std::vector<uint8_t>& cells = decal.rows.emplace_back();
        for (size_t at = 0; at < line.size();) {
            const size_t place = letters.find(text::next_char(line, at));
            // With the letters "ab", b is at place 1 and becomes 2; a character that is no letter
            // becomes 0, which is empty.
            cells.push_back(place == letters.npos ? 0 : static_cast<uint8_t>(place + 1));
        }
    }
    decal.at = read_pair(json::get(value, "at"), {0, 0.5F});
    decal.size = cart::lenient_f32(json::get(value, "size"), 0.4F, 0.05F, 1);
    return decal;
}

std::optional<SkinSpec> read_builtin(std::string_view name, uint8_t depth) {
    if (depth > MAX_DEPTH) return std::nullopt;
    const std::optional<std::string_view> found = builtin_skin_text(name);
    if (!found) return std::nullopt;
    const Result<JsonValue> value = json::parse(*found);
    if (!value) return std::nullopt;
    // One deeper, so that a "like" within the built-in's text comes nearer to the limit.
    return read_skin(*value, static_cast<uint8_t>(depth + 1));
}

} // namespace

std::optional<SkinSpec> read_skin(const JsonValue& value, uint8_t depth) {
    if (value.is_string()) return read_builtin(value.text(), depth);
    if (!value.is_object()) return std::nullopt;

    // A name that leads nowhere isn't an error; the object then builds on an empty spec.
    SkinSpec skin = read_builtin(json::get(value, "like").text(), depth).value_or(SkinSpec{});
    if (const std::optional<RGB> base = read_skin_color(json::get(value, "base"))) skin.base = base;
    read_layers(value, skin.layers);
    recolor_layers(json::get(value, "colors"), skin.layers);
    // A decal that is given but has no rows or colours removes the inherited one; null keeps it.
    if (const JsonValue& decal = json::get(value, "decal"); !decal.is_null()) skin.decal = read_decal(decal);
    if (!skin.base && skin.layers.empty() && !skin.decal) return std::nullopt;
    return skin;
}

std::optional<RGB> read_skin_color(const JsonValue& value) {
    if (value.is_string()) {
        std::string_view digits = text::trim(value.text());
        // For text of nothing but "#" the search gives npos, which min cuts down to the length, so
        // that the prefix is never longer than the text.
        digits.remove_prefix(std::min(digits.find_first_not_of('#'), digits.size()));
        if (digits.size() != 3) return cart::read_hex_color(digits);
        // Each digit stands for two: "fa0" is read as "ffaa00".
        const char doubled[] = {digits[0], digits[0], digits[1], digits[1], digits[2], digits[2]};
        return cart::read_hex_color({doubled, std::size(doubled)});
    }
    const std::span<const JsonValue> channels = value.items();
    if (channels.size() < 3) return std::nullopt;
    const auto channel = [&](size_t i) { return cart::lenient_int<uint8_t>(channels[i], 0, 0, 255); };
    return RGB{channel(0), channel(1), channel(2)};
}

Vec2 read_pair(const JsonValue& value, Vec2 other) {
    // Any finite number will do.
    constexpr float MAX = std::numeric_limits<float>::max();
    if (value.is_number()) {
        return {cart::lenient_f32(value, other.x, -MAX, MAX), cart::lenient_f32(value, other.y, -MAX, MAX)};
    }
    // A list that is too short counts for nothing, but in a long enough one x and y fall back
    // separately.
    if (value.items().size() < 2) return other;
    return {cart::lenient_f32(value.items()[0], other.x, -MAX, MAX),
            cart::lenient_f32(value.items()[1], other.y, -MAX, MAX)};
}

} // namespace skin
