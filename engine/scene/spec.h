// The scene of a cart as its author wrote it: camera, colours, materials, texts, parameters, sprites, models and the
// script that draws with them.
#pragma once

#include "engine/base/result.h"
#include "engine/render/colour.h"
#include "engine/render/engines.h"

#include <array>
#include <cstdint>
#include <limits>
#include <optional>
#include <string>
#include <utility>
#include <vector>

enum class MaterialPattern : uint8_t {
    plain, plaster, stone, brick, planks, tile, metal, thatch, marble, asphalt, pavers, cobble,
    moss, stripes, window, board, timber, glow, glass, water, shingle, barrel_tile, corrugated,
};

struct ColorBand {
    float t = 0;
    RGB color;
};

struct MaterialSpec {
    std::string name;
    std::vector<ColorBand> bands;
    float ink = 0.72F; // strength
    float tone = 0;
    float size = 0;
    float amount = 0.5F;
    float rune_at = std::numeric_limits<float>::quiet_NaN(); // NaN: not given
    bool detail = false;
    MaterialPattern pattern = MaterialPattern::plain;
    RGB color{180, 170, 160};
    RGB alt;
    RGB accent;
    uint8_t axis = 0; // 0 none, 1 v, 2 x, 3 y
};

struct SceneParam {
    std::string name;
    std::string label;
    float value = 0;
    float min = 0;
    float max = 0;
    bool is_int = false;
};

struct SpriteCell {
    bool opaque = false;
    RGB color;
};

struct SpriteSpec {
    std::string name;
    std::vector<SpriteCell> cells;                 // row by row
    std::vector<std::pair<int8_t, int8_t>> normals; // of the same cells
    uint32_t width = 0;
    uint32_t height = 0;
    bool outline = false;
};

enum class PartShape : uint8_t { box, oval, cyl };
enum class PartFinish : uint8_t { matte, satin, metal, glass };

struct ModelPart {
    PartShape shape = PartShape::box;
    std::array<float, 6> values{};
    RGB color;
    PartFinish finish = PartFinish::matte;
};

struct ModelSpec {
    std::string name;
    std::vector<ModelPart> parts;
    std::array<uint32_t, 3> size{};
    bool bevel = false;
};

class JsonValue;

struct SceneSpec {
    std::optional<std::array<float, 2>> origin; // of the camera on the frame
    float scale = 0;                            // 0: not given
    float perspective_f = 0;                    // 0: not given
    bool framing_fill = false;
    std::optional<std::array<float, 3>> ambient;
    std::vector<std::pair<std::string, RGB>> palette;
    std::vector<MaterialSpec> materials;
    std::vector<std::pair<std::string, std::string>> texts;
    std::vector<SceneParam> params;
    std::string hero;
    std::string script;
    std::vector<SpriteSpec> sprites;
    std::vector<ModelSpec> models;
    std::optional<RGB> paper_bottom;
    float loop_secs = 0;
    RenderEngine engine = RenderEngine::context; // set by the cart reader
    RGB paper;
};

namespace scene {

// A cart's "scene", which must have a script. `loop_secs` is the length of its loop.
Result<SceneSpec> load_spec(const JsonValue& scene, float loop_secs);
// The same with a script of the caller's; null gives all the defaults.
Result<SceneSpec> read_spec(const JsonValue& scene, std::string script, float loop_secs);
// What a material is that only has a colour.
MaterialSpec plain_material(std::string name, RGB color);

} // namespace scene
