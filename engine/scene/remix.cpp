#include "engine/scene/remix.h"

#include "engine/base/number.h"

#include <algorithm>
#include <cmath>

namespace remix {

namespace {

constexpr std::array<std::string_view, 14> LIGHT_WORDS = {
    "lamp", "lantern", "light", "glow", "neon", "fire", "flame", "candle",
    "bulb", "window",  "win",   "gold", "sun",  "star"};
constexpr size_t ENTITY_LIMIT = 8;
constexpr size_t GROUP_LIMIT = 24;
constexpr size_t GROUP_NAME_BYTES = 40;

bool means_light(std::string_view name, std::string_view word) {
    if (name == word) return true;
    if (name.starts_with(word) && name.substr(word.size()).starts_with('_')) return true;
    if (name.ends_with(word) && name.substr(0, name.size() - word.size()).ends_with('_')) return true;
    return word.size() > 3 && name.find(word) != name.npos;
}

// --- Moods ---

RemixColour toward(RemixColour from, RemixColour to, float amount) {
    for (size_t i = 0; i < 3; ++i) from[i] += (to[i] - from[i]) * amount;
    return from;
}

RemixColour dusk(RemixColour c, float luma, bool light, bool paper) {
    const auto [r, g, b] = c;
    if (light) return {1.05F * r, g, 0.92F * b};
    const RemixColour dimmed = {0.80F * r, 0.74F * g, 0.86F * b};
    return paper ? toward(dimmed, {140, 110, 160}, 0.5F)
                 : toward(dimmed, {0.70F * luma, 0.62F * luma, 0.86F * luma}, 0.25F);
}

RemixColour night(RemixColour c, float luma, bool light, bool paper) {
    const auto [r, g, b] = c;
    if (light) return {1.08F * r, g, 0.86F * b};
    const RemixColour dimmed = {0.42F * r, 0.46F * g, 0.66F * b};
    return paper ? toward(dimmed, {36, 42, 78}, 0.6F)
                 : toward(dimmed, {0.30F * luma, 0.34F * luma, 0.55F * luma}, 0.35F);
}

RemixColour winter(RemixColour c, float luma, bool light, bool paper) {
    const auto [r, g, b] = c;
    if (light) return c;
    const RemixColour pale = {(r + (luma - r) * 0.35F) * 0.96F, g + (luma - g) * 0.35F,
                              (b + (1.06F * luma - b) * 0.35F) * 1.08F};
    return paper ? toward(pale, {214, 222, 236}, 0.5F) : toward(pale, {236, 240, 248}, 0.12F);
}

RemixColour golden_hour(RemixColour c, float, bool light, bool paper) {
    const auto [r, g, b] = c;
    if (light) return c;
    const RemixColour warm = {1.10F * r, 0.98F * g, 0.82F * b};
    return paper ? toward(warm, {250, 196, 140}, 0.45F) : warm;
}

using Mood = RemixColour (*)(RemixColour, float luma, bool light, bool paper);
constexpr std::array<std::pair<std::string_view, Mood>, 4> MOODS = {
    {{"dusk", dusk}, {"night", night}, {"winter", winter}, {"golden hour", golden_hour}}};

// --- Camera ---

// Under the spelling that readers of the cart find.
void set_member(JsonValue& object, std::string_view key, JsonValue value) {
    for (const JsonEntry& entry : object.entries()) {
        if (!text::equal_ignoring_case(entry.key, key)) continue;
        key = entry.key;
        break;
    }
    remix::set_key(object, key, std::move(value));
}

double one_decimal(double value) { return std::round(value * 10) / 10; }

// The member that holds the scene: its script stands in it.
JsonValue* scene_to_style(JsonValue& cart) {
    JsonValue* target = &cart;
    for (JsonEntry& entry : cart.entries()) {
        if (!text::equal_ignoring_case(entry.key, "scene")) continue;
        if (!entry.value.is_null()) target = &entry.value;
        break;
    }
    return target->is_object() && !json::get(*target, "script").is_null() ? target : nullptr;
}

// --- Pieces ---

void add_groups(std::string_view script, std::vector<RemixPiece>& pieces) {
    constexpr std::string_view CALL = "group(\"";
    size_t found = 0;
    for (size_t at = script.find(CALL); at != script.npos && found < GROUP_LIMIT; at = script.find(CALL, at)) {
        at += CALL.size();
        const size_t end = script.find('"', at);
        if (end == script.npos) return;
        const std::string_view name = script.substr(at, end - at);
        at = end + 1;
        const bool known = std::ranges::any_of(pieces, [&](const RemixPiece& piece) {
            return piece.kind == RemixPiece::Kind::Group && piece.name == name;
        });
        if (name.empty() || name.size() > GROUP_NAME_BYTES || known) continue;
        pieces.push_back({RemixPiece::Kind::Group, 0, std::string(name)});
        ++found;
    }
}

std::vector<RemixPiece> scene_pieces(const JsonValue& scene) {
    std::vector<RemixPiece> pieces = {{RemixPiece::Kind::SceneFirst, 0, {}}, {RemixPiece::Kind::SceneSecond, 0, {}}};
    const JsonValue& texts = json::get(scene, "texts");
    if (!texts.items().empty() || !texts.entries().empty()) pieces.push_back({RemixPiece::Kind::Texts, 0, {}});
    if (!json::get(scene, "params").entries().empty()) pieces.push_back({RemixPiece::Kind::Parameters, 0, {}});
    add_groups(json::get(scene, "script").text(), pieces);
    return pieces;
}

std::vector<RemixPiece> game_pieces(const JsonValue& cart) {
    std::vector<RemixPiece> pieces = {{}};
    const std::span<const JsonValue> entities = json::get(cart, "entities").items();
    for (uint32_t i = 0; i < std::min(entities.size(), ENTITY_LIMIT); ++i) {
        const std::string_view name = text::trim(json::get(entities[i], "name").text());
        pieces.push_back({RemixPiece::Kind::Entity, i,
                          name.empty() ? text::format("Thing {}", i + 1) : std::string(name)});
    }
    const size_t first_kind = pieces.size();
    for (const JsonValue& prop : json::get(cart, "props").items()) {
        const std::string kind = text::lower(text::trim(json::get(prop, "kind").text()));
        if (kind.empty()) continue;
        const auto known = std::find_if(pieces.begin() + static_cast<ptrdiff_t>(first_kind), pieces.end(),
                                        [&](const RemixPiece& piece) { return piece.name == kind; });
        if (known == pieces.end()) {
            pieces.push_back({RemixPiece::Kind::PropKind, 1, kind});
        } else {
            ++known->number;
        }
    }
    return pieces;
}

} // namespace

const JsonValue* scene_object(const JsonValue& cart) {
    const std::span<const JsonEntry> entries = cart.entries();
    const auto scene = std::ranges::find(entries, "scene", &JsonEntry::key);
    return scene == entries.end() ? nullptr : &scene->value;
}

void set_key(JsonValue& object, std::string_view key, JsonValue value) {
    JsonObject& entries = object.make_object();
    const auto found = std::ranges::find(entries, key, &JsonEntry::key);
    if (found == entries.end()) {
        entries.push_back({std::string(key), std::move(value)});
    } else {
        found->value = std::move(value);
    }
}

std::optional<RemixColour> read_vec3(const JsonValue& value) {
    if (value.items().size() < 3) return std::nullopt;
    RemixColour colour;
    for (size_t i = 0; i < 3; ++i) colour[i] = num::to_f32(json::lenient_f64(value.items()[i]).value_or(0));
    return colour;
}

bool is_light_name(std::string_view name, const JsonValue* material) {
    const std::string lower = text::lower(name);
    const bool named = std::ranges::any_of(LIGHT_WORDS, [&](std::string_view word) {
        return means_light(lower, word);
    });
    if (named || material == nullptr) return named;
    const std::string_view pattern = json::get(*material, "pattern").text();
    return pattern == "glow" || pattern == "window";
}

RemixColour grade_color(RemixColour colour, std::string_view mood, bool light, bool paper) {
    const auto* known = std::ranges::find(MOODS, mood, &std::pair<std::string_view, Mood>::first);
    if (known == MOODS.end()) return colour;
    const float luma = 0.30F * colour[0] + 0.59F * colour[1] + 0.11F * colour[2];
    return known->second(colour, luma, light, paper);
}

bool apply_camera_style(JsonValue& cart, std::string_view style) {
    const JsonValue& engine = json::get(cart, "engine");
    if (engine.is_string() && engine.text() != "dovrel") return false;
    JsonValue* scene = scene_to_style(cart);
    if (scene == nullptr) return false;

    const JsonValue& old = json::get(*scene, "camera");
    JsonValue camera = old.is_object() ? old : JsonValue(JsonObject{});
    // In 64 bits, or 12.3 would be written as 12.300000190734863.
    double scale = json::lenient_f64(json::get(camera, "scale")).value_or(14);
    const double flat = json::lenient_f64(json::get(camera, "flat_scale")).value_or(scale);
    double perspective = 0;
    if (style == "flat") {
        scale = flat;
    } else if (style == "warp") {
        scale = one_decimal(flat * 0.88);
        perspective = 42;
    } else if (style == "strong warp") {
        scale = one_decimal(flat * 0.8);
        perspective = 30;
    } else if (style == "close") {
        scale = one_decimal(scale * 1.25);
        perspective = json::lenient_f64(json::get(camera, "perspective_f")).value_or(0);
    } else {
        return false;
    }
    if (json::get(camera, "flat_scale").is_null()) set_member(camera, "flat_scale", flat);
    set_member(camera, "perspective_f", perspective);
    set_member(camera, "scale", scale);
    set_member(*scene, "camera", std::move(camera));
    return true;
}

std::vector<RemixPiece> group_names(const JsonValue& cart) {
    const JsonValue& scene = json::get(cart, "scene");
    return json::get(scene, "script").is_string() ? scene_pieces(scene) : game_pieces(cart);
}

} // namespace remix
