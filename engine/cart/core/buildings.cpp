/*
 * Paints houses, towers, pavilions, tents and lone doorways through a PropPainter. A house or
 * tower is first planned as a Building with its box and shades, then gets its walls, then passes
 * through a shared step for roof, door, windows and extras. Wall sizes are kept within limits,
 * while doors, windows and timber stand on fixed screen rows and rely on walls that reach down to
 * row 219. Along the way the painters append smoke points, window glows and ledges to the cart.
 * Layer numbers fall from 135 for masonry to 132 for what sits on the front.
 */
#include "engine/base/table.h"
#include "engine/cart/core/prop_painter.h"

#include <algorithm>

namespace core_cart {
namespace {

constexpr uint32_t TIMBER = 0x463022;
constexpr uint32_t BRASS = 0xD8B454;
constexpr int32_t HIGHEST_SILL = 173; // a storey needs the rows from here to the ground
// Windows and floor beams both step by this many rows and paint_house reserves as much for each
// floor, so a change here moves all three together.
constexpr int32_t STOREY = 26;

// The plan that the wall, roof and window painters share. It only refers to its painter, so it
// must not outlive the paint call. `top` is the first row of the wall; roofs rise above it.
struct Building {
    PropPainter& painter;
    int32_t x = 0; // the middle
    int32_t top = 0;
    int32_t left = 0;
    int32_t width = 0;
    uint32_t dark = 0;
    uint32_t mid = 0;
    uint32_t plain = 0;
    uint32_t trim = 0;
    uint32_t roof_dark = 0;
    uint32_t roof = 0;
    uint32_t roof_light = 0;

    std::array<uint32_t, 4> stones() const { return {dark, mid, plain, trim}; }
};

Building plan_building(PropPainter& painter, int32_t height, int32_t width) {
    const uint32_t c = painter.colour;
    const uint32_t wished_roof = packed(painter.prop.roof_color);
    // A packed colour of 0 counts as no wish and gives the brown default, so 0 itself can never
    // become a roof colour.
    const uint32_t roof = wished_roof == 0 ? 0x5C3630 : wished_roof;
    return {.painter = painter,
            .x = painter.x,
            .top = painter.base - height,
            .left = painter.x - width / 2,
            .width = width,
            .dark = colour::scaled(c, 0.72F),
            .mid = colour::scaled(c, 0.88F),
            .plain = c,
            .trim = lifted(c, 0.78F, 49.28F, 47.08F, 43.12F),
            .roof_dark = colour::scaled(roof, 0.58F),
            .roof = roof,
            .roof_light = lifted(roof, 0.75F, 58, 50, 42)};
}

// --- Roofs ---

struct RoofRows {
    // Start of the box under the ledge. A finial stands higher than this and is left out of it.
    int32_t top = 0;
    int32_t ledge = 0; // where the rain drips from
};

void paint_finial(const Building& house, int32_t top, int32_t height, uint32_t colour) {
    house.painter.rect(house.x - 1, top, 2, height, colour,
                       {.layer = 132, .profile = BevelProfile::Horizontal, .material = SHINY});
}

RoofRows paint_flat_roof(const Building& house) {
    // Five rows from top - 3 to top + 1, so the slab overlaps the first two rows of wall and its
    // last row is the ledge.
    house.painter.rect(house.left - 3, house.top - 3, house.width + 6, 5, house.roof_dark,
                       {.layer = 133, .bevel = 2, .occluder = 1});
    return {house.top - 3, house.top + 1};
}

RoofRows paint_pitched_roof(const Building& house) {
    PropPainter& painter = house.painter;
    const int32_t left = house.left;
    const int32_t top = house.top;
    const int32_t w = house.width;
    // Both branches meet at 42, where w / 3 is also 14. A width of 60 gives 20 rows, and from 84
    // on the roof stays at 28.
    const int32_t rise = w < 42 ? 14 : std::min(w / 3, 28);
    for (int32_t k = 0; k < rise; ++k) {
        // Multiplying before dividing keeps the slope even in whole numbers. With w = 48 and rise
        // = 16, row 8 is inset by 8 * 27 / 16 = 13 and is 58 - 26 = 32 wide.
        const int32_t inset = k * (w / 2 + 3) / rise;
        const uint32_t tile = k % 4 == 0 ? house.roof_dark : k % 4 == 1 ? house.roof_light : house.roof;
        painter.rect(left - 5 + inset, top - k, std::max(w + 10 - 2 * inset, 4), 1, tile,
                     {.layer = 133, .profile = BevelProfile::Roof, .occluder = 1});
    }
    painter.rect(left - 5, top + 1, w + 10, 2, TIMBER, {.layer = 132, .occluder = 1});
    painter.rect(house.x - 3, top - rise, 7, 2, house.roof_light, {.layer = 132});

    // The stack stands at three quarters of the width, off the ridge piece in the middle. Its cap
    // starts at top - rise + 2, and the smoke point lies one row above that.
    const int32_t chimney = left + 3 * w / 4;
    painter.rect(chimney - 3, top - rise + 2, 6, 12, house.dark, {.layer = 134, .occluder = 1});
    painter.rect(chimney - 4, top - rise + 2, 8, 2, house.plain, {.layer = 133, .occluder = 1});
    painter.cart.smoke_points.push_back({to_f32(chimney), to_f32(top - rise + 1)});
    return {top - rise, top + 2};
}

// The lower half of the ellipse would hang over what carries it.
void paint_cupola(const Building& house, int32_t row, int32_t rx, int32_t ry) {
    house.painter.layer.fill_ellipse(house.x, row, rx, ry, house.roof, BevelProfile::Dome, 133, 1, row);
}

RoofRows paint_dome(const Building& house) {
    // A width of 36 gives 12 from either branch, so the height does not jump there; from 66 on it
    // stays at 22.
    const int32_t rise = house.width < 36 ? 12 : std::min(house.width / 3, 22);
    paint_cupola(house, house.top, house.width / 2, rise);
    house.painter.rect(house.left - 2, house.top, house.width + 4, 3, house.trim, {.layer = 132, .occluder = 1});
    // Six rows starting four above the crown, so the last two overlap the dome and no gap shows
    // between them.
    paint_finial(house, house.top - rise - 4, 6, 0xDCB450);
    return {house.top - rise, house.top + 2};
}

RoofRows paint_spire(const Building& house) {
    const int32_t w = house.width;
    // Steeper than the pitched roof: a tower 54 wide gets 36 rows, and the cap of 38 takes hold
    // from a width of 57.
    const int32_t rise = std::min(2 * w / 3, 38);
    for (int32_t k = 0; k < rise; ++k) {
        const int32_t inset = k * (w / 2 + 4) / rise;
        house.painter.rect(house.left - 4 + inset, house.top - k, std::max(w + 8 - 2 * inset, 2), 1,
                           k % 5 == 0 ? house.roof_dark : house.roof,
                           {.layer = 133, .profile = BevelProfile::Horizontal, .occluder = 1});
    }
    // The topmost strip of the loop lies at top - rise + 1, and these six rows end at top - rise,
    // directly above it.
    paint_finial(house, house.top - rise - 5, 6, BRASS);
    return {house.top - rise, house.top + 1};
}

// Indexed by the value of the RoofShape in paint_roof_and_front, so a new shape needs an entry
// here. Gable and hip share one painter, as do vault and dome.
constexpr auto ROOFS = table_by_kind<RoofShape::cone, RoofRows (*)(const Building&)>({
    {RoofShape::flat, paint_flat_roof}, {RoofShape::gable, paint_pitched_roof}, {RoofShape::hip, paint_pitched_roof},
    {RoofShape::vault, paint_dome}, {RoofShape::dome, paint_dome}, {RoofShape::cone, paint_spire},
});

// --- Walls ---

void paint_body(const Building& house) {
    constexpr int32_t COURSES[] = {8, 6, 9, 7};
    // The height is counted from row 220 and not from the painter's base, which keeps the wall
    // joined to the fixed rows of the foot course and the door.
    house.painter.masonry(house.left, house.top, house.width, 220 - house.top, COURSES, 13, 3, house.stones(), 135);
    house.painter.rect(house.left - 1, 211, house.width + 2, 9, colour::scaled(house.plain, 0.56F),
                       {.layer = 134, .occluder = 1});
}

void paint_timber(const Building& house, int32_t floors) {
    PropPainter& painter = house.painter;
    const Surface beam{.layer = 134, .occluder = 1};
    for (const int32_t post : {house.left, house.left + house.width - 3}) {
        painter.rect(post, house.top, 3, 220 - house.top, TIMBER, beam);
    }
    // Starts at 1 because beams only part one floor from the next: one floor has none, three
    // floors have beams at rows 192 and 166. The first beam meets the sill of the lowest window,
    // whose row is 182.
    for (int32_t floor = 1; floor < floors; ++floor) {
        const int32_t row = 218 - floor * STOREY;
        painter.rect(house.left - 1, row, house.width + 2, 3, TIMBER, beam);
        painter.rect(house.left, row, house.width, 1, 0x725036, {.layer = 133, .profile = BevelProfile::Flat});
    }
}

void paint_quoins(const Building& tower) {
    const Surface stone{.layer = 134, .occluder = 1};
    for (int32_t y = tower.top + 2; y < 210; y += 10) {
        // Rows advance by 10, so y / 10 grows by one each time and long and short stones alternate
        // strictly: y = 86 gives 6, y = 96 gives 4. Both corners use the same width in a row.
        const int32_t w = y / 10 % 2 == 0 ? 6 : 4;
        tower.painter.rect(tower.left, y, w, 5, tower.trim, stone);
        tower.painter.rect(tower.left + tower.width - w, y, w, 5, tower.trim, stone);
    }
}

void paint_door(PropPainter& painter, uint32_t frame) {
    constexpr uint32_t LEAF = 0x342018;
    constexpr uint32_t GAP = 0x22140E;
    const int32_t x = painter.x;
    const Surface flat{.layer = 134, .profile = BevelProfile::Flat};
    const Surface front{.layer = 133, .profile = BevelProfile::Flat};
    painter.rect(x - 7, 199, 14, 19, frame, {.layer = 134});
    painter.rect(x - 5, 201, 10, 17, LEAF, flat);
    // Rounds off the top of the leaf. It has to come before the two gaps and the knob, which are
    // drawn over the same leaf.
    painter.layer.fill_ellipse(x, 203, 5, 4, LEAF, BevelProfile::Flat, 134, 0);
    painter.rect(x - 2, 202, 1, 16, GAP, front);
    painter.rect(x + 2, 202, 1, 16, GAP, front);
    // A plotted pixel carries its own opacity, so the bit is added to the plain 0xRRGGBB colour
    // here, unlike in the calls to rect.
    painter.layer.plot(x + 3, 210, {.albedo = colour::OPAQUE | BRASS, .layer = 133, .material = SHINY});
}

void paint_awning(const Building& house, uint32_t cloth) {
    const int32_t w = house.width - 8;
    for (int32_t k = 0; k < w; ++k) {
        const int32_t x = house.x - w / 2 + k;
        // Stripes are four columns wide: k from 0 to 3 takes the cloth, 4 to 7 the cream.
        const uint32_t stripe = k / 4 % 2 == 0 ? cloth : 0xE8DCC4;
        house.painter.rect(x, 197, 1, 5, stripe, {.layer = 132, .occluder = 1});
        // Only even columns get a darker pixel in row 202, just below the cloth, which makes a
        // fringe.
        if (k % 2 != 0) continue;
        house.painter.layer.plot(
            x, 202, {.albedo = colour::OPAQUE | colour::scaled(stripe, 0.72F), .layer = 132, .normal_y = 60});
    }
}

// --- Windows ---

struct Glass {
    uint32_t colour = 0;
    uint8_t emission = 0;
    uint8_t material = 0;
};
// Indexed by TimeOfDay, like the dark glass below. The colour stays the same and only the emission
// falls as the sky gets brighter.
constexpr auto LIT_GLASS = table_by_kind<TimeOfDay::day, Glass>({
    {TimeOfDay::night, {0xF4C46A, 104}}, {TimeOfDay::sunset, {0xF4C46A, 85}}, {TimeOfDay::day, {0xF4C46A, 31}},
});
constexpr auto DARK_GLASS = table_by_kind<TimeOfDay::day, Glass>({
    {TimeOfDay::night, {0x16242C, 0, SHINY}},
    {TimeOfDay::sunset, {0x2A2434, 0, SHINY}},
    {TimeOfDay::day, {0x48646E, 0, SHINY}},
});

void paint_window(const Building& house, int32_t x, int32_t row, const Glass& glass) {
    PropPainter& painter = house.painter;
    painter.rect(x - 5, row - 1, 10, 12, TIMBER, {.layer = 134});
    painter.rect(x - 6, row + 10, 12, 2, house.trim, {.layer = 133});
    Surface pane{.layer = 133,
                 .profile = BevelProfile::Flat,
                 .emission = glass.emission,
                 .material = glass.material};
    // Panes cover x - 3 to x - 1 and x + 1 to x + 3. Column x and row + 5 stay free, so the timber
    // behind shows as a cross.
    for (const int32_t column : {x - 3, x + 1}) painter.rect(column, row + 1, 3, 4, glass.colour, pane);
    // The subtraction runs in int and is floored before the cast. Lit glass by day goes from 31 to
    // 17; dark glass would otherwise turn -14 into 242 and shine.
    pane.emission = static_cast<uint8_t>(std::max(glass.emission - 14, 0));
    const uint32_t lower = colour::scaled(glass.colour, 0.88F);
    for (const int32_t column : {x - 3, x + 1}) painter.rect(column, row + 6, 3, 4, lower, pane);
}

void paint_balcony(const Building& house, int32_t row) {
    constexpr uint32_t IRON = 0x20222A;
    PropPainter& painter = house.painter;
    const Surface rod{.layer = 132, .profile = BevelProfile::Flat, .material = SHINY};
    const int32_t left = house.left;
    const int32_t w = house.width;
    painter.rect(left + 4, row + 11, w - 8, 2, IRON, {.layer = 132, .material = SHINY});
    painter.rect(left + 4, row + 5, w - 8, 1, 0x242630, rod);
    // Bars of five rows fill the space between the rail at row + 5 and the slab at row + 11.
    for (int32_t x = left + 6; x < left + w - 6; x += 4) painter.rect(x, row + 6, 1, 5, IRON, rod);
}

void paint_windows(const Building& house) {
    PropPainter& painter = house.painter;
    const size_t style = static_cast<size_t>(painter.facts.style);
    // A sill is 12 wide, and the limits keep neighbours apart: at width 44 two windows stand 14
    // columns from each other, at 68 three stand 17 apart.
    const int32_t count = house.width < 44 ? 1 : house.width < 68 ? 2 : 3;
    const int32_t pitch = house.width / (count + 1);
    bool glows = false; // one glow is enough for a building
    // The number of storeys follows from the wall's top, not from the prop's floors. A top of 110
    // gives 63 / 26 = 2, so rows 182, 156 and 130 are used. The division truncates towards zero,
    // so a top slightly below row 173 still gets the lowest storey.
    for (int32_t storey = 0; storey <= (HIGHEST_SILL - house.top) / STOREY; ++storey) {
        const int32_t row = 182 - STOREY * storey;
        for (int32_t i = 1; i <= count; ++i) {
            const int32_t x = house.left + i * pitch;
            // Depends only on the window's place and the seed, so the same windows are lit at each
            // bake and in each style, roughly four out of five.
            const bool lit = pixel_core::hash32(static_cast<uint32_t>(7 * i + 19 * storey) ^ painter.seed) % 5 != 0;
            paint_window(house, x, row, lit ? LIT_GLASS[style] : DARK_GLASS[style]);
            if (lit && !glows) painter.cart.window_glows.push_back({to_f32(x), to_f32(row + 5), 0xFFC66C});
            glows |= lit;
        }
        if (storey == 0 && painter.prop.balcony) paint_balcony(house, row);
    }
}

void paint_ivy(const Building& house) {
    constexpr uint32_t LEAF_RAMP[] = {0x1C3420, 0x2E502E, 0x48703C, 0x6A904E};
    uint32_t seed = house.painter.seed;
    // An odd seed puts the ivy on the right edge, an even one on the left.
    const int32_t x = seed % 2 != 0 ? house.left + house.width - 5 : house.left + 4;
    const auto clump = [&](int32_t y, int32_t rx) {
        house.painter.layer.fill_foliage(x, y, rx, 5, LEAF_RAMP, 132, LEAFY, seed);
        // Moves the seed on so that each clump is drawn from a different one.
        seed += 13;
    };
    clump(206, 6);
    clump(192, 8);
    // The upper clumps need a wall that starts at least seven rows above their centre, which
    // leaves room for their radius of 5.
    if (house.top <= 171) clump(178, 6);
    if (house.top <= 157) clump(164, 8);
}

void paint_roof_and_front(const Building& house, RoofShape roof) {
    PropPainter& painter = house.painter;
    const CartProp& prop = painter.prop;
    const int32_t left = house.left;
    const int32_t right = left + house.width;
    // The roof comes first because the ledge below needs its rows.
    const RoofRows rows = ROOFS[static_cast<size_t>(roof)](house);
    if (prop.battlements) painter.merlons(left - 2, right - 2, house.top - 7, 6, 132);
    // The edge is level, so both ends share one row. It reaches four columns past the wall on
    // either side, and the box under it runs down to the ground.
    painter.cart.ledges.push_back(
        {left - 4, rows.ledge, right + 4, rows.ledge, left - 4, right + 4, rows.top, GROUND_ROW});
    paint_door(painter, house.dark);
    if (prop.awning) paint_awning(house, packed(*prop.awning));
    paint_windows(house);
    if (prop.ivy) paint_ivy(house);
}

} // namespace

void paint_house(PropPainter& painter) {
    const int32_t floors = num::clamp<int32_t>(painter.prop.floors, 1, 4);
    // The floors can raise the height but not past the clamp: two floors ask for at least 66 rows,
    // while four ask for 118 and get 108.
    const int32_t height = std::max(num::to_i32(20.0F * painter.prop.h), STOREY * floors + 14);
    const Building house = plan_building(painter, num::clamp(height, 48, 108), painter.width(18, 48, 92));
    paint_body(house);
    paint_timber(house, floors);
    paint_roof_and_front(house, painter.prop.roof);
}

void paint_tower(PropPainter& painter) {
    const Building tower = plan_building(painter, painter.height(22, 76, 134), painter.width(15, 34, 54));
    paint_body(tower);
    paint_quoins(tower);
    // A flat roof without battlements becomes a spire; with battlements it stays flat. Other
    // shapes are kept.
    const bool pointed = painter.prop.roof == RoofShape::flat && !painter.prop.battlements;
    paint_roof_and_front(tower, pointed ? RoofShape::cone : painter.prop.roof);
}

// A domed pavilion on four columns.
void paint_chhatri(PropPainter& painter) {
    const Building house = plan_building(painter, painter.height(18, 44, 66), painter.width(16, 34, 52));
    const int32_t left = house.left;
    const int32_t top = house.top;
    const int32_t w = house.width;
    constexpr int32_t COURSES[] = {5};
    painter.masonry(left, painter.base - 8, w, 10, COURSES, 10, 2, house.stones(), 135);
    // The inner two stand at about one and two thirds of the width, in whole numbers: w = 52 gives
    // offsets 4, 17, 34 and 46.
    for (const int32_t column : {left + 4, left + 171 * w / 512, left + 342 * w / 512, left + w - 6}) {
        // This height ends the columns at base - 8, exactly where the plinth begins.
        painter.rect(column, top + 14, 3, painter.base - 22 - top, house.trim,
                     {.layer = 134, .profile = BevelProfile::Horizontal, .occluder = 1});
    }
    painter.rect(left - 3, top + 11, w + 6, 4, house.plain, {.layer = 133, .occluder = 1});
    const int32_t rx = w / 2 - 2;
    const int32_t ry = 3 * rx / 4;
    paint_cupola(house, top + 11, rx, ry);
    // The dome rests on row top + 11, so its crown is at top + 11 - ry, and the last of these
    // seven rows meets it. For w = 52, ry is 18 and the crown lies seven rows above `top`.
    paint_finial(house, top + 5 - ry, 7, 0xDCB450);
    painter.cart.ledges.push_back(
        {left - 3, top + 15, left + w + 3, top + 15, left - 3, left + w + 3, top + 6, painter.base});
}

// A door in a frame of its own colour, which tells it from the doors that stay shut.
void paint_doorway(PropPainter& painter) { paint_door(painter, painter.colour); }

void paint_tent(PropPainter& painter) {
    const int32_t w = painter.width(18, 32, 58);
    const int32_t h = painter.height(18, 26, 44);
    const int32_t top = painter.base - h;
    const uint32_t c = painter.colour;
    const uint32_t light = lifted(c, 0.58F, 100.8F, 94.08F, 80.64F);
    for (int32_t k = 0; k < h; ++k) {
        // Half the width of a strip, from 14 % at the peak to nearly all at the foot. With w = 58
        // and h = 44 the first strip reaches 4 columns to each side and the last 28.
        const int32_t reach = num::to_i32(to_f32(w) / 2 * (0.14F + 0.86F * to_f32(k) / to_f32(h)));
        painter.rect(painter.x - reach, top + k, 2 * reach + 1, 1, k / 4 % 2 == 0 ? c : light,
                     {.layer = 133, .profile = BevelProfile::Horizontal, .occluder = 1});
    }
    painter.rect(painter.x - 5, painter.base - 14, 10, 14, colour::scaled(c, 0.58F),
                 {.layer = 132, .profile = BevelProfile::Flat});
    const int32_t left = painter.x - w / 2;
    painter.cart.ledges.push_back(
        {left, painter.base - 4, left + w, painter.base - 4, left, left + w, top + 4, painter.base});
}

} // namespace core_cart
