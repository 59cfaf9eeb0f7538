// Remixing a cart without running it: which pieces can be picked, how a mood tints colours, and camera styles. The cart
// is edited as JSON.
#pragma once

#include "engine/codec/json.h"

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct RemixPiece {
    enum class Kind : uint8_t {
        WholeGame,
        Entity,   // number: its place in "entities"
        PropKind, // number: how many props there are of it
        SceneFirst, SceneSecond, // of every scene cart
        Texts, Parameters,
        Group, // of the scene's script
    };
    Kind kind = Kind::WholeGame;
    uint32_t number = 0;
    std::string name;

    bool operator==(const RemixPiece&) const = default;
};

// Red, green and blue from 0 to 255; a graded colour may lie outside.
using RemixColour = std::array<float, 3>;

namespace remix {

// The cart's member "scene", by its exact key.
const JsonValue* scene_object(const JsonValue& cart);
// Replaces the member with exactly this key, or appends it.
void set_key(JsonValue& object, std::string_view key, JsonValue value);
// Of an array of at least three elements.
std::optional<RemixColour> read_vec3(const JsonValue& value);

// Whether a name, or the pattern of its material, means something that shines.
bool is_light_name(std::string_view name, const JsonValue* material = nullptr);
// Moods: "dusk", "night", "winter", "golden hour"; any other leaves the colour. Lights stay bright.
RemixColour grade_color(RemixColour colour, std::string_view mood, bool light, bool paper);
// Styles: "flat", "warp", "strong warp", "close". True when the cart was changed.
bool apply_camera_style(JsonValue& cart, std::string_view style);
std::vector<RemixPiece> group_names(const JsonValue& cart);

} // namespace remix
