// The "voxels" of a cart: models of its own, as four pictures, as operations, or both.
#include "engine/cart/read/blocks.h"

#include <algorithm>

namespace cart {

namespace {

constexpr size_t MAX_MODELS = 12;
constexpr size_t MAX_OPS = 128;
constexpr size_t MAX_FACE_COLORS = 48;
constexpr size_t MAX_GLOWING = 4096; // letters: each level has a copy, and a text can be a megabyte
constexpr uint32_t MAX_MODEL_VOXELS = 196'608;
constexpr uint32_t MAX_CART_VOXELS = 1'000'000;

uint32_t lenient_round(const JsonValue& value, float other, float min, float max) {
    return num::to_u32(std::round(lenient_f32(value, other, min, max)));
}

// --- Size ---

using ModelSize = std::array<uint32_t, 3>; // x, y, z

uint32_t volume(const ModelSize& size) { return size[0] * size[1] * size[2]; }

// Takes 2 voxels off the longest side, which must be above 16.
void shrink(ModelSize& size) {
    auto& [x, y, z] = size;
    uint32_t& longest = z > 16 && z >= x && z >= y ? z : x > 16 && x >= y ? x : y;
    longest -= 2;
}

ModelSize read_size(const JsonValue& value) {
    ModelSize size = {lenient_round(json::at(value, 0), 16, 4, 64), lenient_round(json::at(value, 1), 16, 4, 64),
                      lenient_round(json::at(value, 2), 16, 4, 96)};
    while (volume(size) > MAX_MODEL_VOXELS) shrink(size);
    return size;
}

// Makes room for all of the cart's models; the last of the largest gives way first.
void shrink_together(std::vector<CustomModel>& models) {
    for (;;) {
        uint32_t total = 0;
        CustomModel* largest = nullptr;
        for (CustomModel& model : models) {
            total += volume(model.size);
            if (std::ranges::max(model.size) <= 16) continue;
            if (!largest || volume(model.size) >= volume(largest->size)) largest = &model;
        }
        if (total <= MAX_CART_VOXELS || !largest) return;
        shrink(largest->size);
    }
}

// --- Operations ---

// One operation while it is read. Coordinates lie within the model.
struct OpReader {
    const JsonValue& json;
    std::array<float, 3> size;
    size_t place = 0; // among the model's operations
    uint32_t color = 0;
    bool emissive = false;

    float number(std::string_view key, float other, float min, float max) const {
        return lenient_f32(json::get(json, key), other, min, max);
    }
    float element(std::string_view key, size_t i, float other, float min, float max) const {
        return lenient_f32(json::at(json::get(json, key), i), other, min, max);
    }
    float coordinate(std::string_view key, size_t axis, float other) const {
        return element(key, axis, other, 0, size[axis]);
    }
    uint32_t cell(std::string_view key, size_t axis, float other) const {
        return num::to_u32(std::round(coordinate(key, axis, other)));
    }
    Vec3 point(std::string_view key, Vec3 other) const {
        return {coordinate(key, 0, other.x), coordinate(key, 1, other.y), coordinate(key, 2, other.z)};
    }
    // For each axis r, unless "rx", "ry" or "rz" says otherwise.
    Vec3 radii(float min, float r, float r_up) const {
        return {number("rx", r, min, 24), number("ry", r, min, 24), number("rz", r_up, min, 24)};
    }
};

using ReadOp = std::optional<ModelOp> (*)(const OpReader&);

struct CellBox {
    std::array<uint32_t, 3> from{};
    std::array<uint32_t, 3> to{};
};

// All of the model, unless the operation has corners; nothing when the box is empty.
std::optional<CellBox> read_cells(const OpReader& op) {
    CellBox box;
    for (size_t axis = 0; axis < 3; ++axis) {
        box.from[axis] = op.cell("min", axis, 0);
        box.to[axis] = op.cell("max", axis, op.size[axis]);
        if (box.to[axis] <= box.from[axis]) return std::nullopt;
    }
    return box;
}

std::optional<ModelOp> read_filled_box(const OpReader& op) {
    const std::optional<CellBox> cells = read_cells(op);
    if (!cells) return std::nullopt;
    return model_op::Box{cells->from, cells->to, op.color, op.emissive};
}

std::optional<ModelOp> read_cut(const OpReader& op) {
    const std::optional<CellBox> cells = read_cells(op);
    if (!cells) return std::nullopt;
    return model_op::Cut{cells->from, cells->to};
}

std::optional<ModelOp> read_panel(const OpReader& op) {
    const std::optional<CellBox> cells = read_cells(op);
    if (!cells) return std::nullopt;
    const auto step = [&](size_t axis, float other) {
        return num::to_u32(std::round(op.element("step", axis, other, 0, 32)));
    };
    const uint32_t darken = lenient_round(json::get(op.json, "darken"), 204, 128, 245);
    return model_op::Panel{cells->from, cells->to, {step(0, 4), step(1, 4), step(2, 0)}, darken};
}

// What stands upright on a centre.
struct Upright {
    float cx = 0;
    float cy = 0;
    uint32_t z0 = 0;
    uint32_t z1 = 0;
};

Upright read_upright(const OpReader& op) {
    const auto [x, y, z] = op.size;
    const uint32_t z0 = op.cell("c", 2, 0);
    const uint32_t height = lenient_round(json::get(op.json, "h"), z - static_cast<float>(z0), 1, z);
    return {op.coordinate("c", 0, x / 2), op.coordinate("c", 1, y / 2), z0,
            std::min(z0 + height, num::to_u32(z))};
}

std::optional<ModelOp> read_cylinder(const OpReader& op) {
    const Upright body = read_upright(op);
    return model_op::Cylinder{body.cx, body.cy, op.number("r", 4, 0.5F, 24), body.z0, body.z1, op.color, op.emissive};
}

std::optional<ModelOp> read_cone(const OpReader& op) {
    const Upright body = read_upright(op);
    return model_op::Cone{body.cx, body.cy, op.number("r", 5, 0.5F, 24), op.number("r_top", 0.4F, 0, 24),
                          body.z0, body.z1, op.color, op.emissive};
}

std::optional<ModelOp> read_dome(const OpReader& op) {
    const Upright body = read_upright(op);
    const float r = op.number("r", 5, 0.5F, 24);
    const uint32_t height = lenient_round(json::get(op.json, "h"), r, 1, op.size[2]);
    return model_op::Dome{body.cx, body.cy, r, body.z0, height, op.color, op.emissive};
}

std::optional<ModelOp> read_ellipsoid(const OpReader& op) {
    const auto [x, y, z] = op.size;
    const Vec3 c = op.point("c", {x / 2, y / 2, z / 2});
    const float r = op.number("r", 4, 0.5F, 24);
    const Vec3 radii = op.radii(0.5F, r, r);
    return model_op::Ellipsoid{c.x, c.y, c.z, radii.x, radii.y, radii.z, op.color, op.emissive};
}

std::optional<ModelOp> read_rounded_rect(const OpReader& op) {
    const model_op::RoundedRect rect = {
        .x0 = op.coordinate("min", 0, 0),
        .y0 = op.coordinate("min", 1, 0),
        .x1 = op.coordinate("max", 0, op.size[0]),
        .y1 = op.coordinate("max", 1, op.size[1]),
        .z0 = op.cell("min", 2, 0),
        .z1 = op.cell("max", 2, op.size[2]),
        .r = op.number("r", 2, 0, 24),
        .color = op.color,
        .emissive = op.emissive,
    };
    if (!(rect.x1 > rect.x0 && rect.y1 > rect.y0 && rect.z1 > rect.z0)) return std::nullopt;
    return rect;
}

std::optional<ModelOp> read_loft(const OpReader& op) {
    const auto [x, y, z] = op.size;
    model_op::Loft loft = {.color = op.color, .emissive = op.emissive};
    loft.z0 = num::to_u32(std::round(op.element("z", 0, 0, 0, z)));
    loft.z1 = num::to_u32(std::round(op.element("z", 1, z, 0, z)));
    if (loft.z1 <= loft.z0) return std::nullopt;
    loft.c0x = op.coordinate("c0", 0, x / 2);
    loft.c0y = op.coordinate("c0", 1, y / 2);
    loft.c1x = op.coordinate("c1", 0, loft.c0x);
    loft.c1y = op.coordinate("c1", 1, loft.c0y);
    loft.r0x = op.element("r0", 0, 4, 0.5F, 32);
    loft.r0y = op.element("r0", 1, loft.r0x, 0.5F, 32);
    loft.r1x = op.element("r1", 0, 0.6F * loft.r0x, 0.5F, 32);
    loft.r1y = op.element("r1", 1, 0.6F * loft.r0y, 0.5F, 32);
    loft.roundness = op.number("round", 0.5F, 0, 1);
    return loft;
}

std::optional<ModelOp> read_limb(const OpReader& op) {
    const auto [x, y, z] = op.size;
    const Vec3 p0 = op.point("p0", {x / 2, y / 2, 0});
    const Vec3 p1 = op.point("p1", {x / 2, y / 2, z / 2});
    const float r0 = op.number("r0", op.number("r", 1.8F, 0.5F, 12), 0.5F, 12);
    const float r1 = op.number("r1", 0.7F * r0, 0.4F, 12);
    return model_op::Limb{p0.x, p0.y, p0.z, p1.x, p1.y, p1.z, r0, r1, op.color, op.emissive};
}

std::optional<ModelOp> read_foliage(const OpReader& op) {
    const auto [x, y, z] = op.size;
    const Vec3 c = op.point("c", {x / 2, y / 2, 0.65F * z});
    const float r = op.number("r", 5, 1, 24);
    const Vec3 radii = op.radii(1, r, 0.72F * r);
    const auto usual_seed = static_cast<uint32_t>(17 * (op.place + 1));
    const uint32_t seed = lenient_int<uint32_t>(json::get(op.json, "seed"), usual_seed, 0, 65535);
    return model_op::Foliage{c.x, c.y, c.z, radii.x, radii.y, radii.z, seed, op.color};
}

constexpr Words<ReadOp> OPS[] = {
    {read_filled_box, "box fill rect"},
    {read_cut, "cut carve clear"},
    {read_cylinder, "cyl cylinder"},
    {read_cone, "cone roof"},
    {read_dome, "dome"},
    {read_ellipsoid, "ball sphere ellipsoid"},
    {read_rounded_rect, "rrect rrect_prism rounded_box"},
    {read_loft, "loft"},
    {read_limb, "limb tube branch tapered_limb"},
    {read_foliage, "tuft canopy foliage"},
    {read_panel, "panel seam engrave"},
};

constexpr Words<ModelMaterial> MATERIALS[] = {
    {ModelMaterial::satin, "satin paint tile"},
    {ModelMaterial::metal, "metal brass steel chrome"},
    {ModelMaterial::glass, "glass window lens crystal"},
};

std::vector<ModelOp> read_ops(const JsonValue& value, const ModelSize& size) {
    const std::array<float, 3> extent = {static_cast<float>(size[0]), static_cast<float>(size[1]),
                                         static_cast<float>(size[2])};
    const std::span<const JsonValue> list = value.items();
    std::vector<ModelOp> ops;
    ModelMaterial current = ModelMaterial::matte;
    for (size_t i = 0; i < std::min(list.size(), MAX_OPS); ++i) {
        const JsonValue& json = list[i];
        // Also an operation that isn't known changes the material.
        const ModelMaterial material = read_word(json::get(json, "mat"), MATERIALS, ModelMaterial::matte);
        if (material != current) ops.push_back(model_op::Material{material});
        current = material;

        const ReadOp read = read_word(json::get(json, "op"), OPS, ReadOp{});
        if (!read) continue;
        const uint32_t color = colour::rgb(read_color(json::get(json, "color"), {200, 194, 184}));
        const OpReader reader{json, extent, i, color, is_true(json::get(json, "emissive"))};
        if (const std::optional<ModelOp> op = read(reader)) ops.push_back(*op);
    }
    return ops;
}

// --- Faces ---

struct FaceColor {
    char32_t letter = 0;
    uint32_t pixel = 0;
};
using FacePalette = std::vector<FaceColor>;

FacePalette read_palette(const JsonValue& value) {
    const std::span<const JsonEntry> entries = value.entries();
    FacePalette palette;
    for (const JsonEntry& entry : entries.first(std::min(entries.size(), MAX_FACE_COLORS))) {
        if (entry.key.empty()) continue;
        size_t start = 0;
        palette.push_back({text::next_char(entry.key, start), colour::pixel(read_color(entry.value, {200, 200, 200}))});
    }
    return palette;
}

// 0 for a letter that the palette doesn't have.
uint32_t pixel_of(const FacePalette& palette, char32_t letter) {
    const auto found = std::ranges::find(palette, letter, &FaceColor::letter);
    return found == palette.end() ? 0 : found->pixel;
}

// A picture of text rows, cut or filled up to the given size.
std::vector<uint32_t> raster_model_face(const FacePalette& palette, std::span<const JsonValue> rows, uint32_t width,
                                        uint32_t height) {
    std::vector<uint32_t> grid(size_t{width} * height);
    for (size_t y = 0; y < std::min<size_t>(rows.size(), height); ++y) {
        const std::string_view line = rows[y].text();
        size_t at = 0;
        for (size_t x = 0; x < width && at < line.size(); ++x) {
            const char32_t letter = text::next_char(line, at);
            const bool is_empty = letter == ' ' || letter == '.' || letter == '_';
            if (!is_empty) grid[y * width + x] = pixel_of(palette, letter);
        }
    }
    return grid;
}

bool has_faces(const JsonValue& value) {
    return std::ranges::all_of(std::array{"top", "side", "front", "back"},
                               [&](const char* face) { return !json::get(value, face).items().empty(); });
}

ModelFaces read_faces(const JsonValue& value, const ModelSize& size) {
    const auto [x, y, z] = size;
    const FacePalette palette = read_palette(json::get(value, "palette"));
    const auto face = [&](std::string_view key, uint32_t width, uint32_t height) {
        return raster_model_face(palette, json::get(value, key).items(), width, height);
    };
    ModelFaces faces = {face("top", x, y), face("side", y, z), face("front", x, z), face("back", x, z), {}};
    const std::string_view emissive = json::get(value, "emissive").text();
    for (size_t at = 0; at < emissive.size() && faces.emissive.size() < MAX_GLOWING;) {
        if (const uint32_t pixel = pixel_of(palette, text::next_char(emissive, at))) faces.emissive.push_back(pixel);
    }
    return faces;
}

// --- Models ---

constexpr Words<ModelCap> CAPS[] = {
    {ModelCap::none, "none off"},
    {ModelCap::snow, "snow frost"},
    {ModelCap::moss, "moss ruin"},
    {ModelCap::wet, "wet rain"},
};

// All but the faces.
CustomModel read_model(std::string_view name, const JsonValue& value) {
    CustomModel model;
    model.name = text::lower(name);
    model.size = read_size(json::get(value, "size"));
    model.mirror_x = is_true(json::get(value, "mirror_x"));
    model.cap = read_word(json::get(value, "cap"), CAPS, ModelCap::not_given);
    model.wear = optional_f32(json::get(value, "wear"), 0, 1);
    if (const auto bevel = optional_f32(json::get(value, "bevel"), 0, 2)) model.bevel = num::to_u32(std::round(*bevel));
    model.ops = read_ops(json::get(value, "ops"), model.size);
    return model;
}

} // namespace

std::vector<CustomModel> read_custom_models(const JsonValue& voxels) {
    const std::span<const JsonEntry> entries = voxels.entries();
    std::vector<CustomModel> models;
    std::vector<const JsonValue*> sources; // of each model
    for (const JsonEntry& entry : entries.first(std::min(entries.size(), MAX_MODELS))) {
        const std::string_view name = text::trim(entry.key);
        if (name.empty() || !entry.value.is_object()) continue;
        CustomModel model = read_model(name, entry.value);
        if (model.ops.empty() && !has_faces(entry.value)) continue;
        models.push_back(std::move(model));
        sources.push_back(&entry.value);
    }
    shrink_together(models);
    // The pictures come last: their rows are as long as the final model is wide.
    for (size_t i = 0; i < models.size(); ++i) {
        if (has_faces(*sources[i])) models[i].faces = read_faces(*sources[i], models[i].size);
    }
    return models;
}

} // namespace cart
