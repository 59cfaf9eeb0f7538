// Single props of fields and streets, drawn once during the bake: wheat, a camp, wickets, power lines, bushes.
// Colours are 24-bit, red lowest.
#pragma once

#include "engine/base/vec.h"
#include "engine/render/render_context.h"

#include <cstdint>
#include <optional>

namespace cart_render {

// --- Wheat ---

struct WheatPatch {
    float x0 = 0;
    float y0 = 0;
    float x1 = 0;
    float y1 = 0;
    float z = 0;
    uint32_t seed = 0;
};
// A bed of earth full of stalks; `lean` bends them all toward +x.
void draw_wheat_field(RenderContext& context, const WheatPatch& patch, float lean, const Ramp& bright,
                      const Ramp& golden, const Ramp& straw);
// A post at each corner, and rails along the sides that are long enough.
void draw_wheat_fence(RenderContext& context, const WheatPatch& patch, uint32_t wood, float width, float depth);

// --- Camp and cricket ---

// The pole that stands `offset` in front of a tent, and the campfire beside it.
void draw_tent_camp(RenderContext& context, float x, float y, float offset, float z, uint32_t pole_colour);

// The stumps, and the chalk line before them. Both run along a unit direction on the ground.
void draw_wickets(RenderContext& context, float x, float y, float z, Vec2 direction, uint32_t stump_colour,
                  uint32_t bail_colour);
void draw_crease(RenderContext& context, float x, float y, float z, Vec2 direction);

// --- Power lines ---

// A pole is given by its top; it always stands on height 0. `arm` is the unit direction of the cross-arms.
void draw_power_pole(RenderContext& context, Vec3 pole_a, Vec3 pole_b, uint32_t colour, Vec2 arm);
// Both cables from pole to pole. The longer the span, the deeper they sag.
void draw_power_cable(RenderContext& context, Vec3 pole_a, Vec2 arm, Vec3 pole_b, float span, uint32_t pixel);

// --- Bushes ---

struct BushShape {
    Vec3 foot;
    float width = 1;
    float height = 1;
    int clusters = 10;
    float seed = 0;
};
// The leaves of a bush, light ones on top, with a berry here and there among those.
void draw_bush_clusters(RenderContext& context, const BushShape& bush, const Ramp& leaf, const Ramp& light_leaf,
                        const std::optional<Ramp>& berry);

} // namespace cart_render
