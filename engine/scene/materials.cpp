/*
 * Finds the material that a script value asks for and makes it on first use. A colour table or a
 * palette name becomes a plain material, entered in the scene's list and name map, where the next
 * call finds it. Materials added after the baked ones go again in drop_frame_materials, so
 * pointers to them must not be kept beyond that call.
 */
#include "engine/base/number.h"
#include "engine/base/text.h"
#include "engine/render/math.h"
#include "engine/scene/host.h"

// A pattern outside the list has no kind. material_ramp_from_spec and side_light both branch on
// that, so a new kind changes ramps and light together.
std::optional<MaterialKind> material_kind(MaterialPattern pattern) {
    switch (pattern) {
    case MaterialPattern::plaster: return MaterialKind::plaster;
    case MaterialPattern::stone: return MaterialKind::stone;
    case MaterialPattern::brick: return MaterialKind::brick;
    case MaterialPattern::planks: return MaterialKind::planks;
    case MaterialPattern::tile: return MaterialKind::tile;
    case MaterialPattern::metal: return MaterialKind::metal;
    case MaterialPattern::thatch: return MaterialKind::thatch;
    case MaterialPattern::marble: return MaterialKind::marble;
    default: return std::nullopt;
    }
}

void material_ramp_from_spec(SceneMaterial& material) {
    const std::optional<MaterialKind> kind = material_kind(material.pattern);
    material.color_ramp = cached_shade_ramp(colour::rgb(material.color));
    // With a kind the pattern is shaded from the main colour, and alt has no part in it.
    material.pattern_ramp = kind ? material_shade_ramp(static_cast<uint8_t>(*kind), colour::rgb(material.color))
                                 : cached_shade_ramp(colour::rgb(material.alt));
    material.accent_ramp = cached_shade_ramp(colour::rgb(material.accent));
}

namespace scene {
namespace {

const SceneMaterial* find_material(const CompiledScene& scene, std::string_view name) {
    const auto known = scene.material_names.find(name);
    return known == scene.material_names.end() ? nullptr : &scene.materials[known->second];
}

const SceneMaterial& plain_material_of(CompiledScene& scene, const std::string& name, RGB color) {
    if (const SceneMaterial* known = find_material(scene, name)) return *known;
    // The index is the size before the append, which is the place the new material is about to
    // take. After the append it would be one too high.
    scene.material_names.emplace(name, static_cast<uint32_t>(scene.materials.size()));
    SceneMaterial& material = scene.materials.emplace_back(SceneMaterial{plain_material(name, color)});
    material_ramp_from_spec(material);
    return material;
}

const SceneMaterial& colour_material(CompiledScene& scene, RGB color) {
    constexpr std::string_view DIGITS = "0123456789abcdef";
    std::string name = "#";
    // {255, 128, 0} gives "#ff8000", so equal colours share one material.
    for (const uint8_t channel : {color.r, color.g, color.b}) {
        name += DIGITS[channel >> 4];
        name += DIGITS[channel & 15];
    }
    return plain_material_of(scene, name, color);
}

// {r, g, b}; blue may be missing.
std::optional<RGB> read_rgb_table(const ScriptValue& value) {
    const std::optional<Vec3> channels = read_point_table(value);
    if (!channels) return std::nullopt;
    return RGB{num::to_u8(channels->x), num::to_u8(channels->y), num::to_u8(channels->z)};
}

} // namespace

Result<const SceneMaterial*> resolve_material(CompiledScene& scene, const ScriptValue& value, std::string_view verb) {
    if (value.is_table()) {
        const std::optional<RGB> color = read_rgb_table(value);
        if (!color) return fail("{}: colour must be {{r, g, b}}", verb);
        return &colour_material(scene, *color);
    }
    if (!value.is_string()) return fail("{}: expected a material name", verb);
    // A material hides a palette colour of the same name. A palette colour becomes a material
    // under its own name, so later calls end here and don't search the palette.
    if (const SceneMaterial* known = find_material(scene, value.text())) return known;
    for (const auto& [name, color] : scene.spec.palette) {
        if (name == value.text()) return &plain_material_of(scene, name, color);
    }
    return fail("{}: no material or palette colour named '{}'", verb, value.text());
}

Result<const SceneMaterial*> arg_material(SceneHost& host, ScriptArgs args, size_t index, std::string_view verb) {
    const ScriptValue& value = arg(args, index);
    // Nil isn't an error here: it gives the default colour of a material.
    if (value.is_nil()) return &colour_material(host.scene, MaterialSpec().color);
    return resolve_material(host.scene, value, verb);
}

Result<RGB> material_colour(CompiledScene& scene, const ScriptValue& value, std::string_view verb) {
    return TRY(resolve_material(scene, value, verb))->color;
}

Result<RGB> arg_rgb(CompiledScene& scene, const ScriptValue& value, std::string_view verb) {
    // A table is read without making a material, while a name is resolved and may add one to the
    // scene.
    if (!value.is_table()) return material_colour(scene, value, verb);
    const std::optional<RGB> color = read_rgb_table(value);
    if (!color) return fail("{}: expected RGB", verb);
    return *color;
}

void drop_frame_materials(CompiledScene& scene) {
    while (scene.materials.size() > scene.baked_materials) {
        // The name lives in the last material, so it is erased before the pop. Taking them from
        // the back keeps the indices of the others true.
        scene.material_names.erase(scene.materials.back().name);
        scene.materials.pop_back();
    }
}

} // namespace scene
