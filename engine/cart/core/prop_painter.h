// What the painters of a lit 2-D cart's props share: where the prop stands, and short words for shapes.
#pragma once

#include "engine/cart/core/backdrop.h"
#include "engine/cart/core/tint.h"
#include "engine/pixel_core/layer_props.h"
#include "engine/record/record.h"

namespace core_cart {

struct Surface {
    uint8_t layer = 0;
    BevelProfile profile = BevelProfile::Framed;
    int32_t bevel = 1;
    uint8_t emission = 0;
    uint8_t material = 0;
    uint8_t occluder = 0;
};

struct PropPainter {
    const BackdropFacts& facts;
    const CartProp& prop;
    CoreLayer& layer;
    CoreCart& cart;      // takes the spots that frames bring to life
    int32_t x = 0;       // the middle of the prop
    int32_t base = 0;    // the row it stands on, at most 2 from the ground's
    uint32_t seed = 0;
    uint32_t colour = 0; // 0xRRGGBB
    uint32_t mortar = 0;

    // The prop's size in pixels, at so many for each unit.
    int32_t width(float scale, int32_t least, int32_t most) const {
        return num::clamp(num::to_i32(scale * prop.w), least, most);
    }
    int32_t height(float scale, int32_t least, int32_t most) const {
        return num::clamp(num::to_i32(scale * prop.h), least, most);
    }

    void rect(int32_t left, int32_t top, int32_t w, int32_t h, uint32_t fill, const Surface& surface) {
        layer.fill_rect(left, top, w, h, fill, surface.profile, surface.bevel, surface.layer, surface.emission,
                        surface.material, surface.occluder);
    }
    void masonry(int32_t left, int32_t top, int32_t w, int32_t h, std::span<const int32_t> courses,
                 uint32_t block_length, int32_t jitter, std::span<const uint32_t> colours, uint8_t depth) {
        layer.fill_masonry(left, top, w, h, courses, block_length, jitter, colours, mortar, depth, 1, seed);
    }
    // A tooth every 9 columns.
    void merlons(int32_t left, int32_t right, int32_t top, int32_t h, uint8_t depth) {
        for (int32_t at = left; at < right; at += 9) rect(at, top, 5, h, colour, {.layer = depth, .occluder = 1});
    }
};

inline float to_f32(int32_t value) { return static_cast<float>(value); }

// plants.cpp
void paint_pine(PropPainter& painter);
void paint_willow(PropPainter& painter);
void paint_tree(PropPainter& painter);
void paint_banyan(PropPainter& painter);
void paint_palm(PropPainter& painter);
void paint_bush(PropPainter& painter);
void paint_flower(PropPainter& painter);
void paint_wheat(PropPainter& painter);

// buildings.cpp
void paint_house(PropPainter& painter);
void paint_tower(PropPainter& painter);
void paint_chhatri(PropPainter& painter);
void paint_tent(PropPainter& painter);
void paint_doorway(PropPainter& painter);

// stonework.cpp
void paint_rock(PropPainter& painter);
void paint_pillar(PropPainter& painter);
void paint_wall(PropPainter& painter);
void paint_bridge(PropPainter& painter);
void paint_arch(PropPainter& painter);
void paint_windmill(PropPainter& painter);
void paint_fountain(PropPainter& painter);

} // namespace core_cart
