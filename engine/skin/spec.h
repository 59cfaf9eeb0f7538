// Skins as carts write them: the name of a built-in one, or patterns in layers over a base colour and perhaps a small
// picture on top.
//     "skin": "tiger"
//     "skin": {"like": "tiger", "layers": [{"type": "dots", "count": 8, "color": "#fff"}]}
// A skin lies on a thing by u, which runs around it from 0 to 1 and wraps, and v, which runs up it from 0 to 1.
#pragma once

#include "engine/base/vec.h"
#include "engine/codec/json.h"
#include "engine/render/colour.h"

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

enum class SkinLayerKind : uint8_t {
    stripes, ring, checker, dots, spots, waves, grain, speckle, border, fade, half, patch, scales, bricks, cells
};

// The direction in which a pattern repeats.
enum class SkinAxis : uint8_t { u, v, diag, anti };

struct SkinLayer {
    Vec2 at;
    Vec2 size;
    float count = 0; // a whole number, 1 to 24
    float width = 0; // 0.01 to 0.95
    float to = -1;   // where a fade ends; below 0 it has no end
    float amp = 0;
    float amount = 0;
    float phase = 0;
    float seed = 0;
    RGB color;
    SkinLayerKind kind = SkinLayerKind::stripes;
    SkinAxis axis = SkinAxis::u;
    bool rounded = false;
    bool ring = false;
    bool flip = false;

    // Where a ring, a fade or a half lies along its axis.
    float pos() const { return at.y; }
};

struct SkinDecal {
    std::vector<std::vector<uint8_t>> rows; // from the top; cell k has the palette's colour k - 1, 0 is empty
    std::vector<RGB> palette;               // 1 to 6
    Vec2 at;                                // centre
    float size = 0;                         // height in v
};

struct SkinSpec {
    std::vector<SkinLayer> layers; // at most 6, later ones over earlier ones
    std::optional<SkinDecal> decal;
    std::optional<RGB> base;
};

namespace skin {

// Nothing when the value is no skin; a part that can't be read has its default. `depth` counts the built-in skins
// through which the reader came here.
std::optional<SkinSpec> read_skin(const JsonValue& value, uint8_t depth = 0);

// The JSON of a built-in skin, also by its other names.
std::optional<std::string_view> builtin_skin_text(std::string_view name);
std::vector<std::string_view> builtin_skin_names();

// "#rrggbb", "#rgb" or [r, g, b].
std::optional<RGB> read_skin_color(const JsonValue& value);
// [x, y], or one number for both.
Vec2 read_pair(const JsonValue& value, Vec2 other);

} // namespace skin
