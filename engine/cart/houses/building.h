// Houses and towers, put together from their parts. The camera looks from the +x, +y side, so that only the faces at
// x1 and y1 are ever seen, and only these are drawn. Colours are 24-bit, red lowest.
#pragma once

#include "engine/record/record.h"
#include "engine/render/render_context.h"

#include <cstdint>
#include <optional>

// A vertical wall plane. Its points are named by u along the wall, the height, and an offset outward.
struct FacadeFrame {
    float x = 0; // start of the wall on the ground
    float y = 0;
    float along_x = 1; // unit direction
    float along_y = 0;
    float out_x = 0; // unit normal
    float out_y = 1;

    Vec3 point(float u, float height, float offset) const {
        return {x + u * along_x + offset * out_x, y + u * along_y + offset * out_y, height};
    }
};

inline constexpr float FLOOR_HEIGHT = 3.3F;

struct BuildingSpec {
    // Footprint and height
    float x0 = 0;
    float y0 = 0;
    float x1 = 0;
    float y1 = 0;
    float base = 0;
    uint8_t floors = 1;
    float roof_pitch = 0.8F;

    // Fronts
    std::optional<float> door_pos; // fraction along the door facade
    bool facing = false;           // false: the door is in the y1 face, true: in the x1 face
    bool blank_a = false;          // the y1 face has no door and no windows
    bool blank_b = false;          // the x1 face
    bool has_door = true;
    bool balconies = false;
    std::optional<RGB> awning;
    bool second_glazing = false;

    // Build
    uint32_t seed = 0;
    BuildingStyle style = BuildingStyle::plain;
    BuildingCondition condition = BuildingCondition::intact;
    MaterialKind material = MaterialKind::plaster;
    RoofShape roof_shape = RoofShape::gable;
    bool ridge = false; // the ridge of a pitched roof runs along y
    bool is_tower = false;
    bool stilts = false;
    bool quoins = false;
    bool ivy = false;
    bool chimney = false;
    bool cricket_cart = false;

    uint32_t wall_colour = 0;
    uint32_t roof_colour = 0;
    uint32_t trim_colour = 0;
};

namespace cart_render {

// A house or tower prop, whole (building.cpp). `index` is its place in the record's prop list.
void draw_building(const CartRecord& record, const CartProp& prop, uint32_t index, RenderContext& context);

// The building's own hash of a whole number.
float building_hash(const BuildingSpec& spec, float k);

// --- Walls (house_walls.cpp, window_bay.cpp, walls.cpp) ---
void draw_house_walls(RenderContext& context, const BuildingSpec& spec, float wall_top, const Ramp& trim);
void draw_window_bay(RenderContext& context, const FacadeFrame& frame, const BuildingSpec& spec, uint32_t window_seed,
                     float u, float s);
void plot_wall_face(RenderContext& context, const FacadeFrame& frame, uint32_t pixel, float u0, float u1, float z0,
                    float z1, float offset);
void draw_balcony_rail(RenderContext& context, const FacadeFrame& frame, float centre, float half_width, float base,
                       float offset, uint32_t pixel);

// --- Roofs and trim (roofs.cpp, house_trim.cpp) ---
void draw_flat_roof(RenderContext& context, const BuildingSpec& spec, float wall_top);
void draw_gable_end(RenderContext& context, const BuildingSpec& spec, float wall_top, float overhang);
void draw_roof_plants(RenderContext& context, const BuildingSpec& spec, float wall_top);
void draw_stilts(RenderContext& context, const BuildingSpec& spec);
uint32_t post_colour(const BuildingSpec& spec); // of the stilts
void draw_awning(RenderContext& context, const BuildingSpec& spec, const FacadeFrame& door_facade, float door_offset,
                 float length);
void draw_ivy(RenderContext& context, const FacadeFrame& frame, uint32_t seed, float length, float height, float base);

// --- Towers (round_tower.cpp) ---
void draw_round_tower(RenderContext& context, const BuildingSpec& spec, float x, float y, float top, float radius);
// From its foot on: a single disc would lie beside it.
void cast_tower_shadow(RenderContext& context, Vec2 at, float height, float radius);

} // namespace cart_render
