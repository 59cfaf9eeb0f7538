// Portraits of the characters that speak: head and shoulders, painted in code. Every call paints one still; a portrait
// blinks, breathes and talks when it is painted anew in every frame.
#pragma once

#include "engine/render/colour.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <string>

// In the order in which carts number them.
enum class PortraitStyle : uint8_t { hero, sage, knight, short_hair, bandana, sunhat, bun };
enum class PortraitExpression : uint8_t { neutral, happy, determined, surprised, grumpy, thoughtful, shouting };

// A character and what it says.
struct DialogueView {
    std::string text{};
    std::string name{};
    float t = 0;      // seconds since the line began
    uint8_t side = 0; // of the speech box where the portrait stands: 0 left, looking right; else right, looking left
    PortraitStyle style = PortraitStyle::hero;
    PortraitExpression expression = PortraitExpression::neutral;
    RGB shirt{};
    RGB trim{};
    RGB hair{};
    RGB skin{};
};

namespace portrait {

inline constexpr int WIDTH = 68;
inline constexpr int HEIGHT = 76;

} // namespace portrait

struct PortraitPlanes {
    static constexpr size_t PIXELS = size_t{portrait::WIDTH} * portrait::HEIGHT;

    std::array<uint32_t, PIXELS> colour; // canvas pixels, row by row; 0 where nothing is drawn
    std::array<float, PIXELS> depth;     // grows toward the viewer; below EMPTY_BELOW where nothing is drawn

    static constexpr bool contains(int x, int y) {
        return x >= 0 && x < portrait::WIDTH && y >= 0 && y < portrait::HEIGHT;
    }
    static constexpr size_t index(int x, int y) { return static_cast<size_t>(x + portrait::WIDTH * y); }
};

namespace portrait {

// Fills the planes. While `speaking`, the mouth moves with the words.
void render_portrait(PortraitPlanes& out, const DialogueView& view, bool speaking);

struct Blob {
    float x = 0; // centre, in pixels
    float y = 0;
    float z = 0;
    float rx = 0;
    float ry = 0;
    float dz = 0; // how far it bulges toward the viewer
};
// Half an ellipsoid, lit from the upper left: what everything but the features of a face is made of.
void draw_blob(PortraitPlanes& planes, uint32_t colour, bool grain, const Blob& blob);

} // namespace portrait
