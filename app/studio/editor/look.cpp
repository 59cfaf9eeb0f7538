// The moods and camera styles of a looping scene. A mood always starts from the scene's own colours, which are kept in
// its "look_base" while a mood is on; so moods can follow each other, and "original" brings the scene back.
#include "app/studio/editor/editor.h"

#include "engine/cart/cart_game.h"

#include <array>
#include <cmath>

namespace editor {

namespace {

constexpr std::array<std::string_view, 4> LOOK_KEYS = {"palette", "materials", "paper", "paper_bottom"};
// Tried in turn when a scene doesn't bake under a warped camera; farther is weaker.
constexpr std::array<int, 7> PERSPECTIVE_STEPS = {50, 60, 72, 86, 104, 125, 150};

// The object that holds the scene: a member of the cart, or the cart itself.
FieldPath scene_path(const JsonValue& cart) {
    return json::get(cart, "scene").is_null() ? FieldPath{} : FieldPath{"scene"};
}

struct Look {
    std::string_view name;

    JsonValue grade(RemixColour colour, bool light, bool sky) const {
        const auto [r, g, b] = remix::grade_color(colour, name, light, sky);
        const auto channel = [](float value) { return num::to_u8(std::round(value)); };
        return JsonArray{channel(r), channel(g), channel(b)};
    }
};

JsonValue copy_of_look(const JsonValue& scene) {
    JsonObject base;
    for (const std::string_view key : LOOK_KEYS) {
        const JsonValue& value = json::get(scene, key);
        if (!value.is_null()) base.push_back({std::string(key), value});
    }
    return base;
}

void grade_sky(JsonValue& cart, const FieldPath& scene, const JsonValue& base, Look look) {
    const bool original = look.name == "original";
    for (const std::string_view key : {"paper", "paper_bottom"}) {
        std::optional<RemixColour> colour = remix::read_vec3(json::get(base, key));
        // Without a bottom colour of its own, the sky's bottom follows its top.
        if (!colour && key == "paper_bottom" && !original) colour = remix::read_vec3(json::get(base, "paper"));
        const FieldPath path = field_path(scene, key);
        if (colour) {
            edit_value(cart, path, look.grade(*colour, false, true));
        } else if (original) {
            remove_value(cart, path);
        }
    }
}

JsonValue grade_palette(JsonValue palette, Look look) {
    for (JsonEntry& entry : palette.entries()) {
        const std::optional<RemixColour> colour = remix::read_vec3(entry.value);
        if (colour) entry.value = look.grade(*colour, remix::is_light_name(entry.key), false);
    }
    return palette;
}

JsonValue grade_materials(JsonValue materials, Look look) {
    for (JsonEntry& entry : materials.entries()) {
        if (!entry.value.is_object()) continue;
        const bool light = remix::is_light_name(entry.key, &entry.value);
        for (const char* key : {"color", "alt", "accent"}) {
            const std::optional<RemixColour> colour = remix::read_vec3(json::get(entry.value, key));
            if (colour) edit_value(entry.value, {key}, look.grade(*colour, light, false));
        }
    }
    return materials;
}

bool bakes(const JsonValue& cart) { return !cart::trial_bake(json::write(cart)); }

} // namespace

bool apply_look(EditorState& state, std::string_view name) {
    JsonValue& cart = state.cart;
    const FieldPath path = scene_path(cart);
    const JsonValue& scene = json_get_path(cart, path);
    if (!cart.is_object() || !scene.is_object()) return false;
    if (json::get(scene, "script").is_null() && json::get(scene, "materials").is_null()) return false;

    const FieldPath base_path = field_path(path, "look_base");
    if (json_get_path(cart, base_path).is_null()) edit_value(cart, base_path, copy_of_look(scene));
    const JsonValue base = json_get_path(cart, base_path);

    const Look look{name};
    grade_sky(cart, path, base, look);
    const JsonValue& palette = json::get(base, "palette");
    if (palette.is_object()) edit_value(cart, field_path(path, "palette"), grade_palette(palette, look));
    const JsonValue& materials = json::get(base, "materials");
    if (materials.is_object()) edit_value(cart, field_path(path, "materials"), grade_materials(materials, look));
    if (name == "original") remove_value(cart, base_path);
    return true;
}

bool apply_camera(EditorState& state, std::string_view style) {
    JsonValue& cart = state.cart;
    if (!remix::apply_camera_style(cart, style)) return false;
    if (style != "warp" && style != "strong warp") return true;
    if (bakes(cart)) return true;
    const FieldPath perspective = field_path(scene_path(cart), "camera.perspective_f");
    for (const int distance : PERSPECTIVE_STEPS) {
        edit_value(cart, perspective, distance);
        if (bakes(cart)) return true;
    }
    return remix::apply_camera_style(cart, "flat");
}

} // namespace editor
