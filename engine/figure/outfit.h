// What people wear over the body that the render context draws: a garment, hair and a hat.
#pragma once

#include "engine/render/colour.h"
#include "engine/render/figure_pose.h"

#include <cstdint>

struct RenderContext;

enum class HatKind : uint8_t { none, straw, cap, turban, helmet, scarf, crown, pointed };
enum class HairStyle : uint8_t { plain, long_hair, bun, braid, bald, beard };
enum class Garment : uint8_t { plain, saree, robe, apron, cape, armor };

struct FigurePalette {
    RGB shirt;
    RGB stripe;
    RGB legs;
    RGB hair;
    RGB skin;

    bool operator==(const FigurePalette&) const = default;
};

struct Outfit {
    HairStyle hair = HairStyle::plain;
    Garment garment = Garment::plain;
    HatKind hat = HatKind::none;
    RGB accent{};
};

namespace figure {

FigureColours colours_of(const FigurePalette& palette);

// A dressed person: the body and its outfit. `time` is in seconds and moves a cape. Gives the joints for what the
// person holds.
FigureJoints draw_figure(RenderContext& context, const FigurePose& pose, const FigureColours& colours,
                         const Outfit& outfit, float x, float y, float facing, float time);

// Only the outfit, over a body drawn with the same pose at the same place.
void draw_outfit(RenderContext& context, const FigurePose& pose, uint32_t hair, uint32_t skin, float x, float y,
                 float facing, float time, const Outfit& outfit);

} // namespace figure
