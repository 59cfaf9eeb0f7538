#include "engine/scene/spec.h"

#include "engine/base/number.h"
#include "engine/base/text.h"
#include "engine/base/vec.h"
#include "engine/codec/json.h"

#include <algorithm>
#include <cmath>
#include <span>

namespace scene {
namespace {

constexpr size_t MAX_SCRIPT_SIZE = 32768;
constexpr size_t MAX_COLORS = 64;
constexpr size_t MAX_MATERIALS = 64;
constexpr size_t MAX_BANDS = 6;
constexpr size_t MAX_TEXTS = 12;
constexpr size_t MAX_TEXT_CHARS = 24;
constexpr size_t MAX_PARAMS = 24;
constexpr size_t MAX_SPRITES = 32;
constexpr size_t MAX_SPRITE_COLORS = 32;
constexpr uint32_t MAX_SPRITE_SIZE = 24;
constexpr size_t MAX_MODELS = 24;
constexpr size_t MAX_PARTS = 48;

constexpr std::string_view PATTERN_WORDS[] = {
    "plain", "plaster", "stone", "brick", "planks", "tile", "metal", "thatch", "marble", "asphalt", "pavers", "cobble",
    "moss", "stripes", "window", "board", "timber", "glow", "glass", "water", "shingle", "barrel_tile", "corrugated",
};

template <class Item>
std::span<Item> first(std::span<Item> items, size_t count) {
    return items.first(std::min(items.size(), count));
}

// --- Single values ---

// NaN says as little as no number.
std::optional<float> read_number(const JsonValue& value) {
    const std::optional<double> number = json::lenient_f64(value);
    if (!number || std::isnan(*number)) return std::nullopt;
    return num::to_f32(*number);
}

float read_number(const JsonValue& value, float other, float min, float max) {
    return num::clamp(read_number(value).value_or(other), min, max);
}

// The default also stands for what is infinite.
float read_finite(const JsonValue& value, float other, float min, float max) {
    const std::optional<double> number = json::lenient_f64(value);
    return number && std::isfinite(*number) ? num::clamp(num::to_f32(*number), min, max) : other;
}

bool read_flag(const JsonValue& value, bool other) { return json::lenient_bool(value).value_or(other); }

std::optional<RGB> read_color(const JsonValue& value) {
    if (value.items().size() < 3) return std::nullopt;
    const auto channel = [&](size_t i) { return num::to_u8(read_number(json::at(value, i)).value_or(0)); };
    return RGB{channel(0), channel(1), channel(2)};
}

std::optional<RGB> palette_color(const SceneSpec& spec, std::string_view name) {
    for (const auto& [known, color] : spec.palette) {
        if (known == name) return color;
    }
    return std::nullopt;
}

std::optional<RGB> read_color_or_name(const SceneSpec& spec, const JsonValue& value) {
    return value.is_string() ? palette_color(spec, value.text()) : read_color(value);
}

// --- Camera, paper and light ---

void read_camera(SceneSpec& spec, const JsonValue& camera) {
    const JsonValue& origin = json::get(camera, "origin");
    if (origin.items().size() >= 2) {
        spec.origin = {read_number(json::at(origin, 0)).value_or(180), read_number(json::at(origin, 1)).value_or(140)};
    }
    spec.scale = read_finite(json::get(camera, "scale"), 0, 0, 48);
    spec.perspective_f = read_finite(json::get(camera, "perspective_f"), 0, 0, 200);
    spec.framing_fill = json::get(camera, "framing").text() == "fill";
}

void read_palette(SceneSpec& spec, const JsonValue& palette) {
    for (const JsonEntry& entry : first(palette.entries(), MAX_COLORS)) {
        if (const std::optional<RGB> color = read_color(entry.value)) spec.palette.emplace_back(entry.key, *color);
    }
}

void read_paper_and_light(SceneSpec& spec, const JsonValue& scene) {
    std::optional<RGB> paper = read_color(json::get(scene, "paper"));
    if (!paper) paper = palette_color(spec, "paper");
    spec.paper = paper.value_or(RGB{236, 230, 220});

    const JsonValue& ambient = json::get(scene, "ambient");
    if (ambient.items().size() >= 3) {
        const auto channel = [&](size_t i) { return read_number(json::at(ambient, i), 0.8F, 0.15F, 1.4F); };
        spec.ambient = {channel(0), channel(1), channel(2)};
    }
    spec.paper_bottom = read_color(json::get(scene, "paper_bottom"));
}

// --- Materials ---

Result<MaterialPattern> read_pattern(std::string_view material, const JsonValue& value) {
    if (!value.is_string()) return MaterialPattern::plain;
    const auto* word = std::ranges::find(PATTERN_WORDS, text::lower(text::trim(value.text())));
    if (word == std::end(PATTERN_WORDS)) return fail("material {}: unknown pattern '{}'", material, value.text());
    return static_cast<MaterialPattern>(word - std::begin(PATTERN_WORDS));
}

uint8_t read_axis(std::string_view word) {
    if (word == "v") return 1;
    if (word == "x") return 2;
    return word == "y" ? 3 : 0;
}

std::vector<ColorBand> read_bands(const SceneSpec& spec, const JsonValue& list) {
    std::vector<ColorBand> bands;
    for (const JsonValue& band : first(list.items(), MAX_BANDS)) {
        const std::optional<RGB> color = read_color_or_name(spec, json::at(band, 1));
        if (color) bands.push_back({.t = read_number(json::at(band, 0), 0.1F, 0, 3), .color = *color});
    }
    return bands;
}

Result<MaterialSpec> read_material(const SceneSpec& spec, const std::string& name, const JsonValue& value) {
    const auto color = [&](std::string_view key) { return read_color_or_name(spec, json::get(value, key)); };
    MaterialSpec material = plain_material(name, color("color").value_or(MaterialSpec().color));
    material.pattern = TRY(read_pattern(name, json::get(value, "pattern")));
    material.alt = color("alt").value_or(material.alt);
    material.accent = color("accent").value_or(material.accent);
    material.ink = read_finite(json::get(value, "ink"), material.ink, 0, 1);
    material.tone = read_finite(json::get(value, "tone"), material.tone, -2, 2);
    material.size = read_finite(json::get(value, "size"), material.size, 0, 20);
    material.amount = read_finite(json::get(value, "amount"), material.amount, 0, 1);
    material.axis = read_axis(json::get(value, "axis").text());
    material.detail = read_flag(json::get(value, "detail"), false);
    material.rune_at = read_number(json::get(value, "rune_at")).value_or(material.rune_at);
    material.bands = read_bands(spec, json::get(value, "bands"));
    return material;
}

// --- Texts and parameters ---

void read_texts(SceneSpec& spec, const JsonValue& texts) {
    for (const JsonEntry& entry : first(texts.entries(), MAX_TEXTS)) {
        spec.texts.emplace_back(entry.key, text::first_chars(entry.value.text(), MAX_TEXT_CHARS));
    }
}

SceneParam read_param(const std::string& name, const JsonValue& value) {
    constexpr float LARGEST = std::numeric_limits<float>::max();
    constexpr float INFINITE = std::numeric_limits<float>::infinity();
    if (const std::optional<float> number = read_number(value)) {
        return {.name = name, .label = name, .value = num::clamp(*number, -LARGEST, LARGEST), .min = -LARGEST,
                .max = LARGEST};
    }
    SceneParam param{.name = name, .label = name};
    param.min = read_number(json::get(value, "min")).value_or(-INFINITE);
    param.max = read_number(json::get(value, "max")).value_or(INFINITE);
    if (param.min > param.max) std::swap(param.min, param.max);
    param.is_int = read_flag(json::get(value, "int"), false);
    param.value = read_number(json::get(value, "value"), 0, param.min, param.max);
    if (param.is_int) param.value = std::round(param.value);
    const JsonValue& label = json::get(value, "label");
    if (label.is_string()) param.label = label.text();
    return param;
}

// --- Sprites ---

using SpriteColors = std::vector<std::pair<char32_t, RGB>>;

SpriteColors read_sprite_colors(const SceneSpec& spec, const JsonValue& pal) {
    SpriteColors colors;
    for (const JsonEntry& entry : first(pal.entries(), MAX_SPRITE_COLORS)) {
        const std::optional<RGB> color = read_color_or_name(spec, entry.value);
        size_t start = 0;
        if (color && !entry.key.empty()) colors.emplace_back(text::next_char(entry.key, start), *color);
    }
    return colors;
}

SpriteCell sprite_cell(const SpriteColors& colors, char32_t character) {
    if (character == U' ' || character == U'.') return {};
    const auto color = std::ranges::find(colors, character, &SpriteColors::value_type::first);
    return color == colors.end() ? SpriteCell() : SpriteCell{.opaque = true, .color = color->second};
}

// Away from the middle of the cells around it: a sprite is lit as if it bulged.
std::pair<int8_t, int8_t> sprite_normal(const SpriteSpec& sprite, int32_t x, int32_t y) {
    const auto width = static_cast<int32_t>(sprite.width);
    const auto height = static_cast<int32_t>(sprite.height);
    const auto is_open = [&](int32_t cell_x, int32_t cell_y) {
        return cell_x < 0 || cell_x >= width || cell_y < 0 || cell_y >= height ||
               !sprite.cells[static_cast<size_t>(cell_y * width + cell_x)].opaque;
    };
    Vec2 open{};
    for (int32_t dy = -1; dy <= 1; ++dy) {
        for (int32_t dx = -1; dx <= 1; ++dx) {
            if (is_open(x + dx, y + dy)) open = open + Vec2{static_cast<float>(dx), static_cast<float>(dy)};
        }
    }
    const float size = length(open);
    const Vec2 place{(static_cast<float>(x) + 0.5F) / static_cast<float>(width) - 0.5F,
                     (static_cast<float>(y) + 0.5F) / static_cast<float>(height) - 0.5F};
    const Vec2 normal = size > 0.01F ? Vec2{open.x / size, open.y / size} * 92 : place * 60;
    return {num::to<int8_t>(normal.x), num::to<int8_t>(normal.y)};
}

std::optional<SpriteSpec> read_sprite(const SceneSpec& spec, const std::string& name, const JsonValue& value) {
    const std::span<const JsonValue> rows = first(json::get(value, "rows").items(), MAX_SPRITE_SIZE);
    if (rows.empty()) return std::nullopt;
    SpriteSpec sprite;
    sprite.name = name;
    sprite.width = 1;
    sprite.height = static_cast<uint32_t>(rows.size());
    for (const JsonValue& row : rows) {
        const size_t size = text::char_count(text::first_chars(row.text(), MAX_SPRITE_SIZE));
        sprite.width = std::max(sprite.width, static_cast<uint32_t>(size));
    }

    const SpriteColors colors = read_sprite_colors(spec, json::get(value, "pal"));
    for (const JsonValue& row : rows) {
        const std::string_view cells = row.text();
        size_t position = 0;
        for (uint32_t x = 0; x < sprite.width; ++x) {
            const char32_t character = position < cells.size() ? text::next_char(cells, position) : U' ';
            sprite.cells.push_back(sprite_cell(colors, character));
        }
    }

    sprite.normals.resize(sprite.cells.size());
    for (size_t i = 0; i < sprite.cells.size(); ++i) {
        if (!sprite.cells[i].opaque) continue;
        sprite.normals[i] = sprite_normal(sprite, static_cast<int32_t>(i % sprite.width),
                                          static_cast<int32_t>(i / sprite.width));
    }
    sprite.outline = read_flag(json::get(value, "outline"), true);
    return sprite;
}

// --- Models ---

PartFinish read_finish(std::string_view word) {
    if (word == "satin") return PartFinish::satin;
    if (word == "metal" || word == "chrome") return PartFinish::metal;
    return word == "glass" ? PartFinish::glass : PartFinish::matte;
}

std::optional<ModelPart> read_part(const SceneSpec& spec, const ModelSpec& model, const JsonValue& value) {
    const float x = static_cast<float>(model.size[0]);
    const float y = static_cast<float>(model.size[1]);
    const float z = static_cast<float>(model.size[2]);
    const struct {
        std::string_view key;
        PartShape shape;
        size_t count;
        std::array<float, 6> values;
    } shapes[] = {
        {"box", PartShape::box, 6, {0, 0, 0, x, y, z}},
        {"oval", PartShape::oval, 6, {x / 2, y / 2, z / 2, 2, 2, 2}},
        {"cyl", PartShape::cyl, 5, {x / 2, y / 2, 0, 2, 4}},
    };
    const auto* shape =
        std::ranges::find_if(shapes, [&](const auto& row) { return !json::get(value, row.key).is_null(); });
    if (shape == std::end(shapes)) return std::nullopt;

    ModelPart part;
    part.shape = shape->shape;
    part.values = shape->values;
    const JsonValue& values = json::get(value, shape->key);
    for (size_t i = 0; i < shape->count; ++i) {
        part.values[i] = read_number(json::at(values, i)).value_or(part.values[i]);
    }

    std::optional<RGB> color = read_color_or_name(spec, json::get(value, "color"));
    if (!color) color = read_color_or_name(spec, json::get(value, "c"));
    part.color = color.value_or(RGB{200, 190, 175});
    part.finish = read_finish(json::get(value, "mat").text());
    return part;
}

ModelSpec read_model(const SceneSpec& spec, const std::string& name, const JsonValue& value) {
    ModelSpec model;
    model.name = name;
    for (size_t i = 0; i < 3; ++i) {
        model.size[i] = num::to_u32(read_number(json::at(json::get(value, "size"), i), 16, 2, 48));
    }
    for (const JsonValue& item : first(json::get(value, "parts").items(), MAX_PARTS)) {
        if (const std::optional<ModelPart> part = read_part(spec, model, item)) model.parts.push_back(*part);
    }
    model.bevel = read_flag(json::get(value, "bevel"), false);
    return model;
}

} // namespace

MaterialSpec plain_material(std::string name, RGB color) {
    MaterialSpec material;
    material.name = std::move(name);
    material.color = color;
    material.alt = colour::unpacked(colour::scaled(colour::rgb(color), 0.82F));
    material.accent = colour::unpacked(colour::scaled(colour::rgb(color), 0.55F));
    return material;
}

Result<SceneSpec> read_spec(const JsonValue& scene, std::string script, float loop_secs) {
    SceneSpec spec;
    spec.script = std::move(script);
    spec.loop_secs = loop_secs;
    read_camera(spec, json::get(scene, "camera"));
    read_palette(spec, json::get(scene, "palette"));
    read_paper_and_light(spec, scene);
    spec.hero = json::get(scene, "hero").text();
    for (const JsonEntry& entry : first(json::get(scene, "materials").entries(), MAX_MATERIALS)) {
        spec.materials.push_back(TRY(read_material(spec, entry.key, entry.value)));
    }
    read_texts(spec, json::get(scene, "texts"));
    for (const JsonEntry& entry : first(json::get(scene, "params").entries(), MAX_PARAMS)) {
        spec.params.push_back(read_param(entry.key, entry.value));
    }
    for (const JsonEntry& entry : first(json::get(scene, "sprites").entries(), MAX_SPRITES)) {
        std::optional<SpriteSpec> sprite = read_sprite(spec, entry.key, entry.value);
        if (sprite) spec.sprites.push_back(std::move(*sprite));
    }
    for (const JsonEntry& entry : first(json::get(scene, "models").entries(), MAX_MODELS)) {
        ModelSpec model = read_model(spec, entry.key, entry.value);
        if (!model.parts.empty()) spec.models.push_back(std::move(model));
    }
    return spec;
}

Result<SceneSpec> load_spec(const JsonValue& scene, float loop_secs) {
    const std::string_view script = json::get(scene, "script").text();
    if (text::trim(script).empty()) return fail("scene: \"script\" is empty");
    if (script.size() > MAX_SCRIPT_SIZE) {
        return fail("scene: script is {} bytes, max {}", script.size(), MAX_SCRIPT_SIZE);
    }
    return read_spec(scene, std::string(script), loop_secs);
}

} // namespace scene
