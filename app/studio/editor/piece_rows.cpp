/*
 * Builds the rows that edit one piece of a cart: the look, camera, signs or parameters of a
 * looping scene, or the hero, an entity or a kind of props in a game. What is the same for every
 * cart stands in constant tables, which add_fields turns into rows; palettes, materials, signs and
 * parameters get their rows from the entries the cart happens to have. The cart is only read here,
 * and each row's action carries the path or name of what it changes. piece_rows in rows.cpp
 * chooses the function by the kind of the piece.
 */
#include "app/studio/editor/row_table.h"
#include "engine/base/text.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace editor {

namespace {

using Kind = RowAction::Kind;
using Options = std::string_view[];

// --- The pieces of a looping scene ---

constexpr size_t MAX_PALETTE_ROWS = 16;
// Like the other limits, this one cuts the page and not the cart: a 25th material stays in the
// scene but gets no row.
constexpr size_t MAX_MATERIAL_ROWS = 24;
constexpr size_t MAX_SIGN_ROWS = 12;
constexpr size_t MAX_PARAMETER_ROWS = 12;

constexpr Options LOOKS = {"original", "golden hour", "dusk", "night", "winter"};
// The colour is the default that row_swatch shows while the cart has fewer than three channels at
// the path.
constexpr FieldEntry SKY_FIELDS[] = {
    {"Sky", "scene.paper", FieldKind::colour({176, 168, 196})},
    {"Sky bottom", "scene.paper_bottom", FieldKind::colour({236, 184, 170})},
};

constexpr Options CAMERA_STYLES = {"flat", "warp", "strong warp", "close"};
// The numbers are the least value, the greatest, the step and the default, so Zoom goes from 6 to
// 24 by 0.5 with 14 as its default. The loop's length is the one path here outside "scene".
constexpr FieldEntry CAMERA_FIELDS[] = {
    {"Zoom", "scene.camera.scale", FieldKind::number(6, 24, 0.5F, 14)},
    {"Warp (0 = flat)", "scene.camera.perspective_f", FieldKind::number(0, 80, 2, 0)},
    {"Move across", "scene.camera.origin.0", FieldKind::number(0, 360, 4, 180)},
    {"Move up/down", "scene.camera.origin.1", FieldKind::number(0, 280, 4, 140)},
    {"Loop length (s)", "loop_secs", FieldKind::number(4, 8, 0.2F, 5.8F)},
};

// The minimum is needed because first() must not be asked for more entries than there are. The
// span looks into the object itself, so it is good only as long as the object lives unchanged.
std::span<const JsonEntry> first_entries(const JsonValue& object, size_t count) {
    return object.entries().first(std::min(object.entries().size(), count));
}

// The name serves twice: "dusk" gives the label "Look: dusk" and goes unchanged into the action,
// so rewording an option changes what the action carries too.
void add_presets(std::vector<EditorRow>& rows, std::string_view title, Kind kind,
                 std::span<const std::string_view> names) {
    for (const std::string_view name : names) {
        rows.push_back({text::format("{}: {}", title, name), {.kind = kind, .name = std::string(name)}});
    }
}

std::vector<EditorRow> look_rows(const JsonValue& scene) {
    constexpr FieldKind COLOUR = FieldKind::colour(PLAIN_COLOUR);
    std::vector<EditorRow> rows;
    add_presets(rows, "Look", Kind::ApplyLook, LOOKS);
    add_fields(rows, {}, SKY_FIELDS);
    for (const JsonEntry& entry : first_entries(json::get(scene, "palette"), MAX_PALETTE_ROWS)) {
        // spaced touches the label alone. A key such as "dark_red" shows as "dark red", while the
        // path keeps the underscore and still finds the entry.
        rows.push_back(field_row(spaced(entry.key), {"scene", "palette", entry.key}, COLOUR));
    }
    for (const JsonEntry& entry : first_entries(json::get(scene, "materials"), MAX_MATERIAL_ROWS)) {
        // The colour is one member of a material, so this path is a step longer than that of a
        // palette entry.
        rows.push_back(field_row(spaced(entry.key), {"scene", "materials", entry.key, "color"}, COLOUR));
    }
    // rows() compares this text with the targets of the notes. Reworded, it would no longer match
    // a note taken under the old words.
    rows.push_back(ask_ai_row("the scene's colours and materials (frame palette and materials only)"));
    return rows;
}

std::vector<EditorRow> camera_rows() {
    std::vector<EditorRow> rows;
    add_presets(rows, "Camera", Kind::ApplyCamera, CAMERA_STYLES);
    add_fields(rows, {}, CAMERA_FIELDS);
    return rows;
}

std::vector<EditorRow> sign_rows(const JsonValue& scene) {
    std::vector<EditorRow> rows;
    for (const JsonEntry& entry : first_entries(json::get(scene, "texts"), MAX_SIGN_ROWS)) {
        rows.push_back(field_row(text::format("Sign \"{}\"", entry.key), {"scene", "texts", entry.key},
                                 FieldKind::text()));
    }
    rows.push_back(ask_ai_row("the signs (their words, boards and places)"));
    return rows;
}

// The parameter's own range. One that is not finite would make the step infinite, and the value NaN.
FieldKind parameter_kind(const JsonValue& parameter) {
    // The check comes after the narrowing, since a double such as 1e300 is finite and yet too
    // large for a float.
    const auto number = [&](std::string_view key, float fallback) {
        const std::optional<double> read = json::lenient_f64(json::get(parameter, key));
        const float value = read ? num::to_f32(*read) : fallback;
        return std::isfinite(value) ? value : fallback;
    };
    constexpr float MIN_STEP = 0.01F;
    float min = number("min", 0);
    float max = number("max", 10);
    const float fallback = number("value", min);
    float step = (max - min) / 20;
    // The negated test also catches NaN. Equal ends give a step of 0 and become 0.01, and two
    // finite ends can lie so far apart that their difference overflows to infinity. The default
    // range of 0 to 10 passes with 0.5.
    if (!(step > MIN_STEP && std::isfinite(step))) step = MIN_STEP;
    if (json::is_true(json::get(parameter, "int"))) step = 1;
    // The default was read before this swap. With min 10, max 0 and no value it is 10, which is
    // now the upper end and so still within the range.
    if (max < min) std::swap(min, max); // as the scene reads them
    return FieldKind::number(min, max, step, fallback);
}

// A parameter is either a bare number or an object with a value, a range and a label. The path has
// to follow the form: it ends at the name for a bare number and goes on to "value" for an object,
// or an edit would replace the whole object.
EditorRow parameter_row(const std::string& name, const JsonValue& parameter) {
    const std::optional<double> number = json::lenient_f64(parameter);
    if (number && !std::isnan(*number)) { // without a range; the scene takes NaN for no number, too
        constexpr float LARGEST = std::numeric_limits<float>::max();
        return field_row(name, {"scene", "params", name},
                         FieldKind::number(-LARGEST, LARGEST, 0.5F, num::to_f32(*number)));
    }
    const JsonValue& label = json::get(parameter, "label");
    // Only the label falls back to the name; the path uses the name in both cases, as that is the
    // key in "params".
    return field_row(label.is_string() ? std::string(label.text()) : name, {"scene", "params", name, "value"},
                     parameter_kind(parameter));
}

std::vector<EditorRow> parameter_rows(const JsonValue& scene) {
    std::vector<EditorRow> rows;
    for (const JsonEntry& entry : first_entries(json::get(scene, "params"), MAX_PARAMETER_ROWS)) {
        rows.push_back(parameter_row(entry.key, entry.value));
    }
    return rows;
}

// --- The pieces of a game ---

constexpr Options HERO_ACTIONS = {"none", "dash", "shoot", "jump", "swing"};
constexpr Options HATS = {"none", "straw", "cap", "turban", "helmet", "scarf", "crown"};
constexpr Options HAIR_STYLES = {"short", "long", "bun", "braid", "bald", "beard"};
constexpr Options GARMENTS = {"plain", "saree", "robe", "apron", "cape", "armor"};
// These paths start at the root of the cart, so hero_rows passes an empty base.
constexpr FieldEntry HERO_FIELDS[] = {
    {"Action (A button)", "player.action", FieldKind::choice(HERO_ACTIONS, "none")},
    {"Speed", "player.speed", FieldKind::number(2, 9, 0.5F, 5)},
    {"Lives", "player.lives", FieldKind::number(1, 9, 1, 3)},
    {"Size", "player.scale", FieldKind::number(0.6F, 1.2F, 0.05F, 1)},
    {"Shirt", "player.palette.shirt", FieldKind::colour({86, 140, 92})},
    {"Stripe", "player.palette.stripe", FieldKind::colour({232, 220, 170})},
    {"Trousers", "player.palette.legs", FieldKind::colour({70, 62, 54})},
    {"Hair colour", "player.palette.hair", FieldKind::colour({214, 176, 92})},
    {"Skin", "player.palette.skin", FieldKind::colour({232, 186, 148})},
    {"Hat", "player.outfit.hat", FieldKind::choice(HATS, "none")},
    {"Hair style", "player.outfit.hair", FieldKind::choice(HAIR_STYLES, "short")},
    {"Outfit", "player.outfit.garment", FieldKind::choice(GARMENTS, "plain")},
    {"Outfit accent", "player.outfit.accent", FieldKind::colour({198, 82, 66})},
};

constexpr Options ROLES = {"pickup", "enemy", "hazard", "goal", "npc", "ball", "ally"};
constexpr Options ENTITY_LOOKS = {
    "figure", "dog",  "boar",   "crab",  "beetle", "bird",  "bat",      "snake", "ghost",
    "slime",  "key",  "bottle", "chest", "scroll", "fruit", "mug",      "book",  "ball",
    "gem",    "coin", "star",   "heart", "orb",    "box",   "mushroom", "flag",  "spike"};
constexpr Options MOVES = {"still", "wander", "chase", "flee", "patrol", "orbit", "bounce"};
constexpr Options ANIMATIONS = {"normal", "hop", "float", "sway"};
// These paths start inside one entity. entity_rows puts the list and the position in front, so
// "role" of the third entity becomes entities, 2, role.
constexpr FieldEntry ENTITY_FIELDS[] = {
    {"Name", "name", FieldKind::text()},
    {"Role", "role", FieldKind::choice(ROLES, "pickup")},
    {"Look", "look", FieldKind::choice(ENTITY_LOOKS, "orb")},
    {"Colour", "color", FieldKind::colour({250, 230, 120})},
    {"Size", "size", FieldKind::number(0.2F, 1.5F, 0.05F, 0.5F)},
    {"How many", "count", FieldKind::number(1, 24, 1, 1)},
    {"Movement", "move", FieldKind::choice(MOVES, "still")},
    {"Animation", "style", FieldKind::choice(ANIMATIONS, "normal")},
    {"Speed", "speed", FieldKind::number(0, 8, 0.25F, 1)},
    {"Points", "points", FieldKind::number(0, 100, 5, 0)},
    {"Damage", "damage", FieldKind::number(0, 3, 1, 0)},
    {"Says (npc)", "say", FieldKind::text()},
};

} // namespace

// piece_rows has already dealt with the hero, the entities and the props, so the kinds expected
// here are those of a scene.
std::vector<EditorRow> scene_piece_rows(const JsonValue& cart, const RemixPiece& piece) {
    const JsonValue& scene = json::get(cart, "scene");
    switch (piece.kind) {
    case RemixPiece::Kind::SceneFirst: return look_rows(scene);
    case RemixPiece::Kind::SceneSecond: return camera_rows();
    case RemixPiece::Kind::Texts: return sign_rows(scene);
    case RemixPiece::Kind::Parameters: return parameter_rows(scene);
    case RemixPiece::Kind::Group:
        // A group has no fields to set by hand, just a request to the AI. short_target later takes
        // the article, the quotes and the last word off this target again.
        return {ask_ai_row(text::format("the \"{}\" group", piece.name)),
                info_row("Only this part changes; the rest stays as it is")};
    default: return {}; // a game's
    }
}

std::vector<EditorRow> hero_rows() {
    std::vector<EditorRow> rows;
    add_fields(rows, {}, HERO_FIELDS);
    rows.push_back(ask_ai_row("the player character"));
    return rows;
}

std::vector<EditorRow> entity_rows(uint32_t position, std::string_view name) {
    std::vector<EditorRow> rows;
    add_fields(rows, {"entities", position}, ENTITY_FIELDS);
    rows.push_back(ask_ai_row(text::format("the \"{}\" entity", name)));
    return rows;
}

// Colour and size carry the kind of prop in place of a path, because a kind can have many entries
// in the cart's list. The count is only shown.
std::vector<EditorRow> props_rows(std::string_view kind, uint32_t count) {
    return {{"Colour", {.kind = Kind::PropsColour, .name = std::string(kind)}},
            {"Size", {.kind = Kind::PropsSize, .name = std::string(kind)}},
            info_row(text::format("{} on the map", count)),
            ask_ai_row(text::format("the {} props", kind))};
}

} // namespace editor
