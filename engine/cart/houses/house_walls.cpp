// The two visible walls of a house, with all that sits on them.
#include "engine/cart/houses/balcony.h"
#include "engine/cart/houses/building.h"
#include "engine/cart/houses/facade.h"
#include "engine/kit/shapes.h"
#include "engine/render/colour.h"
#include "engine/render/sample.h"

#include <algorithm>
#include <cmath>

namespace {

// Holds references to the context and the spec, so it may live only as long as the call that
// builds it. `front` and `side` are named by the door: with `facing` set, `front` is the x1 face.
struct House {
    RenderContext& context;
    const BuildingSpec& spec;
    float wall_top = 0;
    Ramp trim;
    Ramp wall;
    Facade front; // with the door
    Facade side;
    float door = 0; // middle of the door along the front
    bool has_door = false;

    float floor_line(int floor) const { return spec.base + FLOOR_HEIGHT * static_cast<float>(floor); }
    // A spec with no floors is still drawn with its ground floor.
    int floors() const { return std::max<int>(spec.floors, 1); }
};

// --- The bare walls ---

// Plinth, floor bands and the frieze under the eaves.
void draw_bands(const House& house, const Facade& facade) {
    const auto band = [&](uint32_t pixel, float low, float high, float offset) {
        cart_render::plot_wall_face(house.context, facade.frame, pixel, 0, facade.length, low, high, offset);
    };
    const BuildingSpec& spec = house.spec;
    const float plinth = spec.style == BuildingStyle::fort ? 0.48F : 0.28F;
    band(house.wall[1], spec.base, spec.base + plinth, 0.04F);
    // Starts at the first upper floor, since the plinth already marks the ground floor. Each band
    // straddles its floor line, from 0.07 below to 0.05 above.
    for (int i = 1; i < house.floors(); ++i) {
        band(house.trim[3], house.floor_line(i) - 0.07F, house.floor_line(i) + 0.05F, 0.05F);
    }
    if (spec.style != BuildingStyle::temple) return;
    band(cached_shade_ramp(colour::rgb(144, 42, 40))[2], house.wall_top - 0.56F, house.wall_top - 0.1F, 0.05F);
    // Overlaps the top 0.04 of the red frieze and stands 0.03 further out, so the gold reads as a
    // moulding over it.
    band(colour::pixel(226, 184, 72), house.wall_top - 0.14F, house.wall_top - 0.02F, 0.08F);
}

void draw_corner_stones(const House& house) {
    const Ramp stone =
        house.spec.style == BuildingStyle::temple ? cached_shade_ramp(colour::rgb(104, 74, 48)) : house.trim;
    // Takes the faces by geometry and not by door, because the stones sit where both meet, at the
    // far end of each. Equal heights and lengths on the two faces make every stone appear to turn
    // the corner.
    const Facade a = cart_render::front_face(house.spec);
    const Facade b = cart_render::side_face(house.spec);
    const float end = house.wall_top - 0.2F;
    bool is_long = true;
    // Courses repeat every 0.34 and are 0.28 high, which leaves joints of 0.06. The last one is
    // cut off at `end`.
    for (float low = house.spec.base + 0.25F; low < end; low += 0.34F) {
        const float length = is_long ? 0.22F : 0.14F;
        const float high = std::min(low + 0.28F, end);
        cart_render::plot_wall_face(house.context, a.frame, stone[3], a.length - length, a.length, low, high, 0.06F);
        cart_render::plot_wall_face(house.context, b.frame, stone[2], b.length - length, b.length, low, high, 0.06F);
        is_long = !is_long;
    }
}

// A patch of newer plaster and a crack.
void draw_repairs(const House& house) {
    const float length = house.front.length;
    const float base = house.spec.base;
    const float end = house.wall_top - 0.2F;
    const uint32_t patch = cached_shade_ramp(colour::scaled(house.spec.wall_colour, 0.84F))[2];
    // With a length of 5 and a hash of 0.5 the patch begins at 5 * 0.26 = 1.3 and ends at 2.25. On
    // short walls its end is held 0.15 away from the corner.
    const float u0 = length * (0.14F + 0.24F * cart_render::building_hash(house.spec, 81));
    cart_render::plot_wall_face(house.context, house.front.frame, patch, u0, std::min(u0 + 0.95F, length - 0.15F),
                                base + 0.35F, std::min(base + 1.45F, end), 0.05F);

    const uint32_t crack = cached_shade_ramp(colour::rgb(116, 80, 52))[2];
    const Vec3 from = house.front.frame.point(0.12F * length, base + 0.3F, 0.08F);
    const Vec3 to = house.front.frame.point(0.72F * length, std::min(base + 1.5F, end), 0.08F);
    // Counts points from the horizontal run alone, which is 0.72 - 0.12 = 0.6 of the length. The
    // crack lies 0.03 further out than the patch, so it stays visible where they cross.
    const int steps = std::max(4, num::to_i32(0.6F * length / line_step(house.context, 0.07F)));
    for (int i = 0; i <= steps; ++i) {
        const Vec3 at = mix(from, to, static_cast<float>(i) / static_cast<float>(steps));
        house.context.plot_point(crack, at.x, at.y, at.z);
    }
}

// --- Windows and balconies ---

// How the windows of a facade are numbered: a seed for each, and the hash that says which ones a ruin has lost.
struct WindowKeys {
    int seed = 0;
    int seed_per_floor = 0;
    int loss = 0;
    int loss_per_floor = 0;
};
// Window 2 on floor 1 of the front gets seed 3 + 7 + 2 = 12 and loss key 55 + 13 + 2 = 70.
// Changing a number here alters which windows a ruin loses, or how the seeds fall, on existing
// buildings.
constexpr WindowKeys FRONT_KEYS{3, 7, 55, 13};
constexpr WindowKeys SIDE_KEYS{20, 11, 65, 17};

// The loss is decided from a key apart from the seed, so a window that survives in a ruin keeps
// the seed it has in the intact building.
void draw_window(const House& house, const Facade& facade, const WindowKeys& keys, int floor, int index, float u) {
    const int loss = keys.loss + keys.loss_per_floor * floor + index;
    if (house.spec.condition == BuildingCondition::ruined &&
        cart_render::building_hash(house.spec, static_cast<float>(loss)) < 0.35F) {
        return;
    }
    const int seed = keys.seed + keys.seed_per_floor * floor + index;
    cart_render::draw_window_bay(house.context, facade.frame, house.spec, static_cast<uint32_t>(seed), u,
                                 house.floor_line(floor) + 0.92F);
}

void draw_front_windows(const House& house, int floor) {
    const float length = house.front.length;
    // Upper floors keep their middle free here, with one window 0.8 from either end, because
    // draw_balconies then centres the balcony exactly.
    if (house.spec.cricket_cart && floor > 0) {
        draw_window(house, house.front, FRONT_KEYS, floor, 0, 0.8F);
        draw_window(house, house.front, FRONT_KEYS, floor, 1, length - 0.8F);
        return;
    }
    // A length of 5 holds two windows, centred at 1.25 and 3.75. Even the shortest wall gets one.
    const int count = std::max(1, num::to_i32(length / 1.9F));
    for (int j = 0; j < count; ++j) {
        const float u = length * (static_cast<float>(j) + 0.5F) / static_cast<float>(count);
        // Leaves out ground-floor windows whose middle is within 0.95 of the door's. The index
        // still advances, so the remaining windows keep their keys.
        const bool at_door = floor == 0 && house.has_door && std::fabs(u - house.door) < 0.95F;
        if (!at_door) draw_window(house, house.front, FRONT_KEYS, floor, j, u);
    }
}

// Needs no test for the door, which is on the other facade.
void draw_side_windows(const House& house, int floor) {
    const int count = std::max(1, num::to_i32(house.side.length / 2.1F));
    for (int j = 0; j < count; ++j) {
        const float u = house.side.length * (static_cast<float>(j) + 0.5F) / static_cast<float>(count);
        draw_window(house, house.side, SIDE_KEYS, floor, j, u);
    }
}

void draw_balconies(const House& house) {
    for (int i = 1; i < house.floors(); ++i) {
        // Moves each balcony by its own noise, at most 0.11 of the length to either side of the
        // middle when the noise lies between 0 and 1.
        const float shift = kit::hash_noise2(house.spec.seed, static_cast<uint32_t>(i) + 30) - 0.5F;
        const float place = house.spec.cricket_cart ? 0.5F : 0.5F + 0.22F * shift;
        cart_render::draw_balcony(house.context, house.front.frame, house.spec, house.front.length * place,
                                  house.floor_line(i) + 0.05F);
    }
}

// --- The door ---

void draw_door(const House& house) {
    // The height of each area must equal the spring plus the radius of its arch below: 1.46 + 0.54
    // = 2 here and 1.43 + 0.43 = 1.86 for the leaf. A lower area would cut the arch flat.
    constexpr WallArea SURROUND{-0.54F, 0.54F, 0, 2};
    constexpr WallArea LEAF{-0.43F, 0.43F, 0, 1.86F};
    // Each panel is 0.08 wider on either side and stands 0.12 further out than the one before it.
    constexpr WallPanel STEP[] = {
        {{-0.55F, 0.55F, 0, 0.08F}, 0.08F, trim_paint(2)},
        {{-0.63F, 0.63F, 0, 0.08F}, 0.2F, trim_paint(2)},
        {{-0.71F, 0.71F, 0, 0.08F}, 0.32F, trim_paint(2)},
    };
    const FacadeFrame& frame = house.front.frame;
    const Vec2 foot = {house.door, house.spec.base};
    cart_render::paint_wall_area(house.context, frame, foot, SURROUND, 0.04F, [&](float u, float height) {
        return cart_render::under_arch(u, height, 1.46F, 0.54F) ? house.trim[3] : 0;
    });
    const Ramp wood = cached_shade_ramp(colour::rgb(122, 82, 56));
    cart_render::paint_wall_area(house.context, frame, foot, LEAF, 0.08F, [&](float u, float height) {
        // The typed zero matters, because all returns of this lambda must deduce the same type.
        // paint_wall_area skips a zero pixel, which is how the corners outside the arch stay bare.
        if (!cart_render::under_arch(u, height, 1.43F, 0.43F)) return uint32_t{0};
        if (std::fabs(u - 0.28F) < 0.04F && std::fabs(height - 0.9F) < 0.05F) return house.trim[4]; // the handle
        // Shifting u by 1 keeps the number positive across the leaf, so truncation gives planks of
        // equal width, numbered 3 to 8.
        const int plank = num::to_i32((u + 1) * 6);
        return wood[plank % 2 == 0 ? 1 : 2];
    });
    cart_render::draw_wall_panels(house.context, frame, house.spec, foot, STEP);
}

} // namespace

// Puts up the plain walls first and then lays the decorations over them, each at a small offset
// outwards. A blank facade loses its windows, balconies and door but keeps its bands and corner
// stones.
void cart_render::draw_house_walls(RenderContext& context, const BuildingSpec& spec, float wall_top,
                                   const Ramp& trim) {
    const Facade front = door_facade(spec);
    // Initialised by position, so the order of the values must follow the members of House. The
    // door position is worked out even without a door, and is then not used.
    const House house{context, spec, wall_top, trim, cached_shade_ramp(spec.wall_colour), front,
                      facade_beside_door(spec), door_position(spec), spec.has_door && !front.blank};

    draw_block_sides(context, {spec.x0, spec.y0, spec.x1, spec.y1, spec.base, wall_top, spec.material,
                               spec.wall_colour});
    draw_bands(house, front_face(spec));
    draw_bands(house, side_face(spec));
    if (spec.quoins) draw_corner_stones(house);
    if (spec.condition == BuildingCondition::repaired) draw_repairs(house);
    for (int floor = 0; floor < house.floors(); ++floor) {
        if (!house.front.blank) draw_front_windows(house, floor);
        if (!house.side.blank) draw_side_windows(house, floor);
    }
    if (spec.balconies && !house.front.blank) draw_balconies(house);
    if (house.has_door) draw_door(house);
}
