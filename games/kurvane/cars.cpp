// The six cars. Each is a list of boxes that are filled one over another: body, glasshouse and roof first, then the
// wheels, then what is fitted to them.
#include "games/kurvane/models.h"

#include "engine/render/colour.h"

#include <algorithm>
#include <array>
#include <cstdlib>

namespace {

// A part has one kind, and the kinds don't combine: something that glows on both sides needs
// LampPair, and a Body or Cabin is never mirrored. Kinds without a rule of their own in fill_voxel
// simply set the colour.
enum class Fill : uint8_t {
    Box,
    Pair,     // the same on the other side
    Lamp,     // glows
    LampPair,
    Body,     // with the corners of its plan cut
    Cabin,    // glass all round, the colour behind it
    Cut,      // takes away what is there
};

// The loops of fill_part run up to and including `to`, so {1, 23} is 23 voxels and {11, 11} is
// one. With from above to, nothing is filled.
struct Range { // both ends included
    uint32_t from = 0;
    uint32_t to = 0;
};

// x runs across the car, y from the front to the back and z upwards from the ground. A later part
// replaces the voxels of an earlier one, so the order in a list matters.
struct Part {
    Fill fill = Fill::Box;
    uint32_t rgb = 0; // 0xRRGGBB
    Range x;
    Range y;
    Range z;
};

// The grid has to hold every part, so the highest x, y and z in the list must stay below width,
// depth and height. The glass colours apply to the two halves of the car, which lets one side look
// brighter.
struct Shape {
    uint32_t width = 0;
    uint32_t depth = 0;
    uint32_t height = 0;
    uint32_t glass_left = 0;
    uint32_t glass_right = 0;
    std::span<const Part> parts;
};

using enum Fill;

// The bonnet comes after the stripe at the same height and covers it from y 6 to 12. The roof
// stripe needs two boxes because the upper roof layer starts at y 17 instead of 16; a single box
// would leave a piece of it in the air. The hubs repaint the outermost column of the wheels and
// must follow them.
constexpr Part DRIFT_COUPE[] = {
    {Body, 0x20242C, {1, 23}, {2, 40}, {3, 5}},
    {Body, 0xF2F2F8, {1, 23}, {2, 40}, {6, 8}},
    {Body, 0xFFFFFF, {1, 23}, {2, 40}, {9, 10}},
    {Box, 0xE4303A, {11, 13}, {2, 40}, {9, 10}}, // stripe
    {Box, 0x20242C, {4, 20}, {6, 12}, {9, 10}},  // bonnet
    {Cabin, 0xF2F2F8, {3, 21}, {13, 32}, {11, 11}},
    {Cabin, 0xF2F2F8, {4, 20}, {14, 32}, {12, 12}},
    {Cabin, 0xF2F2F8, {4, 20}, {15, 31}, {13, 14}},
    {Box, 0xFFFFFF, {5, 19}, {16, 30}, {15, 15}},
    {Box, 0xFFFFFF, {5, 19}, {17, 30}, {16, 16}},
    {Box, 0xE4303A, {11, 13}, {16, 30}, {15, 15}},
    {Box, 0xE4303A, {11, 13}, {17, 30}, {16, 16}},
    {Pair, 0x1A1C24, {1, 3}, {6, 14}, {0, 6}}, // wheels
    {Pair, 0x1A1C24, {1, 3}, {28, 36}, {0, 6}},
    {Pair, 0xDABE76, {1, 1}, {6, 14}, {2, 4}},
    {Pair, 0xDABE76, {1, 1}, {28, 36}, {2, 4}},
    {Pair, 0x20242C, {4, 5}, {36, 40}, {11, 12}}, // wing
    {Box, 0xE4303A, {1, 23}, {36, 40}, {13, 14}},
    {LampPair, 0xFFF6AE, {3, 7}, {2, 4}, {7, 9}},
    {LampPair, 0xFF3A34, {3, 9}, {39, 40}, {5, 8}},
};

// The Cut has to come after the body and before the load. It empties the bed from z 7 to 11, then
// the floor fills 7 and 8 again and the cargo goes in. Moved to the end, it would take the cargo
// away too.
constexpr Part PICKUP[] = {
    {Body, 0x262A34, {2, 24}, {3, 44}, {4, 5}},
    {Body, 0xE87A2A, {2, 24}, {3, 44}, {6, 9}},
    {Body, 0xFEA64E, {2, 24}, {3, 44}, {10, 11}},
    {Box, 0x262A34, {8, 18}, {3, 5}, {7, 9}}, // grille
    {Pair, 0xF6F4EC, {2, 2}, {4, 41}, {7, 8}}, // stripes
    {Cabin, 0xE87A2A, {2, 24}, {12, 25}, {12, 12}},
    {Cabin, 0xE87A2A, {3, 23}, {12, 25}, {13, 13}},
    {Cabin, 0xE87A2A, {3, 23}, {13, 25}, {14, 15}},
    {Cabin, 0xE87A2A, {3, 23}, {14, 25}, {16, 16}},
    {Box, 0xFEA64E, {3, 23}, {14, 25}, {17, 17}},
    {Box, 0xFEA64E, {3, 23}, {15, 25}, {18, 18}},
    {Box, 0xF6F4EC, {11, 15}, {14, 25}, {17, 17}},
    {Box, 0xF6F4EC, {11, 15}, {15, 25}, {18, 18}},
    {Cut, 0, {5, 21}, {30, 41}, {7, 11}}, // load bed, with boards and a crate
    {Box, 0x181A20, {5, 21}, {30, 41}, {7, 8}},
    {Box, 0xE2C67A, {6, 12}, {30, 38}, {9, 10}},
    {Box, 0x42EAFF, {15, 20}, {32, 39}, {7, 9}},
    {Lamp, 0x42EAFF, {15, 20}, {32, 39}, {10, 11}},
    {Pair, 0x181A20, {1, 4}, {6, 15}, {0, 7}}, // wheels
    {Pair, 0x181A20, {1, 4}, {31, 40}, {0, 7}},
    {Pair, 0xE2C67A, {1, 1}, {6, 15}, {3, 5}},
    {Pair, 0xE2C67A, {1, 1}, {31, 40}, {3, 5}},
    {Pair, 0xD4DCE8, {3, 4}, {27, 29}, {12, 18}}, // roll bar
    {Box, 0xD4DCE8, {12, 14}, {27, 29}, {18, 18}},
    {LampPair, 0xFFD244, {5, 7}, {27, 29}, {18, 19}},
    {LampPair, 0xFFD244, {9, 11}, {27, 29}, {18, 19}},
    {LampPair, 0xFFF6B2, {3, 7}, {3, 5}, {7, 10}},
    {LampPair, 0xFF3834, {2, 5}, {42, 44}, {7, 10}},
    {Box, 0xD4DCE8, {2, 24}, {0, 3}, {4, 5}}, // bull bar
    {Box, 0xD4DCE8, {2, 24}, {0, 1}, {8, 8}},
    {Pair, 0xD4DCE8, {2, 3}, {0, 1}, {6, 7}},
    {Pair, 0xD4DCE8, {9, 10}, {0, 1}, {6, 7}},
};

// The nose is a narrower box in front of the body, one voxel deep at y 1. The rear lamp spans x 3
// to 21 in a car of width 24, so it is symmetrical by itself and needs no pair.
constexpr Part ROTARY_COUPE[] = {
    {Box, 0x8A1A26, {5, 19}, {1, 1}, {3, 4}}, // nose
    {Box, 0xDA2A34, {5, 19}, {1, 1}, {5, 7}},
    {Box, 0xFA5858, {5, 19}, {1, 1}, {8, 9}},
    {Body, 0x8A1A26, {1, 23}, {2, 42}, {3, 4}},
    {Body, 0xDA2A34, {1, 23}, {2, 42}, {5, 7}},
    {Body, 0xFA5858, {1, 23}, {2, 42}, {8, 9}},
    {Pair, 0xF6CC58, {10, 10}, {1, 42}, {8, 9}}, // stripes
    {Cabin, 0xDA2A34, {4, 20}, {15, 36}, {10, 11}},
    {Cabin, 0xDA2A34, {5, 19}, {16, 35}, {12, 12}},
    {Cabin, 0xDA2A34, {5, 19}, {17, 34}, {13, 13}},
    {Box, 0xFA5858, {6, 18}, {18, 33}, {14, 14}},
    {Box, 0xFA5858, {6, 18}, {19, 32}, {15, 15}},
    {Pair, 0x181A22, {1, 3}, {7, 14}, {0, 5}}, // wheels
    {Pair, 0x181A22, {1, 3}, {30, 38}, {0, 5}},
    {Pair, 0xF6CC58, {1, 1}, {7, 14}, {2, 4}},
    {Pair, 0xF6CC58, {1, 1}, {30, 38}, {2, 4}},
    {Pair, 0x8A1A26, {1, 3}, {38, 42}, {10, 11}}, // wing
    {Box, 0xF6CC58, {1, 23}, {38, 42}, {12, 12}},
    {LampPair, 0xFFF8B8, {4, 8}, {1, 5}, {6, 8}},
    {Lamp, 0xFF4C38, {3, 21}, {41, 42}, {5, 8}},
};

// The trim is split into three runs that leave out y 6 to 14 and 28 to 36, just where the wheels
// are. Moving a wheel means moving the ends of the trim as well.
constexpr Part AWD_LEGEND[] = {
    {Body, 0x1C3E6C, {1, 25}, {2, 40}, {3, 4}},
    {Body, 0x2CBAE8, {1, 25}, {2, 40}, {5, 9}},
    {Box, 0x1C3E6C, {3, 23}, {2, 3}, {5, 8}}, // nose
    {Body, 0x68E0FF, {1, 25}, {2, 40}, {10, 11}},
    {Pair, 0xFFDA56, {1, 1}, {2, 5}, {5, 6}}, // trim
    {Pair, 0xFFDA56, {1, 1}, {15, 27}, {5, 6}},
    {Pair, 0xFFDA56, {1, 1}, {37, 40}, {5, 6}},
    {Cabin, 0x2CBAE8, {3, 23}, {12, 32}, {12, 12}},
    {Cabin, 0x2CBAE8, {3, 23}, {13, 31}, {13, 13}},
    {Cabin, 0x2CBAE8, {4, 22}, {13, 31}, {14, 14}},
    {Cabin, 0x2CBAE8, {4, 22}, {14, 30}, {15, 15}},
    {Box, 0x68E0FF, {4, 22}, {15, 30}, {16, 17}},
    {Pair, 0x1A1C24, {1, 3}, {6, 14}, {0, 6}}, // wheels
    {Pair, 0x1A1C24, {1, 3}, {28, 36}, {0, 6}},
    {Pair, 0xE4E8F0, {1, 1}, {6, 14}, {2, 4}},
    {Pair, 0xE4E8F0, {1, 1}, {28, 36}, {2, 4}},
    {Pair, 0x1C3E6C, {4, 4}, {36, 40}, {12, 14}}, // wing
    {Pair, 0x1C3E6C, {1, 1}, {36, 40}, {13, 14}},
    {Box, 0xFFDA56, {1, 25}, {36, 40}, {15, 16}},
    {LampPair, 0xFFFABE, {2, 8}, {2, 3}, {6, 9}},
    {LampPair, 0xFF3034, {3, 5}, {39, 40}, {6, 9}},
    {LampPair, 0xFF3034, {8, 10}, {39, 40}, {6, 9}},
};

// The roof rack is a solid box two voxels high, out of which the Cut takes the upper layer inside.
// What remains is a floor at z 19 with a rim at z 20, and the front of that rim, y 11 to 13, holds
// the lamps.
constexpr Part KEI_VAN[] = {
    {Body, 0xF8F0E0, {2, 20}, {3, 31}, {3, 5}},
    {Body, 0xF67EAE, {2, 20}, {3, 31}, {6, 10}},
    {Cabin, 0xFFACCE, {2, 20}, {8, 29}, {11, 11}},
    {Cabin, 0xFFACCE, {3, 19}, {8, 29}, {12, 13}},
    {Cabin, 0xFFACCE, {3, 19}, {9, 29}, {14, 16}},
    {Box, 0xF8F0E0, {3, 19}, {10, 29}, {17, 18}},
    {Pair, 0x1A1C24, {1, 3}, {5, 12}, {0, 6}}, // wheels
    {Pair, 0x1A1C24, {1, 3}, {23, 29}, {0, 6}},
    {Pair, 0xF6F2E8, {1, 1}, {5, 12}, {2, 4}},
    {Pair, 0xF6F2E8, {1, 1}, {23, 29}, {2, 4}},
    {Box, 0x4E5666, {4, 18}, {11, 27}, {19, 20}}, // roof rack
    {Cut, 0, {6, 16}, {14, 25}, {20, 20}},
    {LampPair, 0xFFE658, {6, 9}, {11, 13}, {19, 20}},
    {LampPair, 0xFFE658, {2, 6}, {3, 4}, {6, 8}},
    {LampPair, 0xFFE658, {8, 9}, {3, 3}, {5, 7}},
    {LampPair, 0xFF3E3E, {2, 6}, {30, 31}, {6, 9}},
};

// The wedge comes from layers that start farther back the higher they lie: y 1, 3, 5, 6, 8, 9 and
// 11 for z 2 to 8. The stripe on the upper two starts at the same 9 and 11, so a change to the
// slope has to be made in both. The wheels come after the sills and cover them.
constexpr Part SUPERCAR[] = {
    {Body, 0x242630, {1, 25}, {1, 45}, {2, 2}}, // a wedge
    {Body, 0x242630, {1, 25}, {3, 45}, {3, 3}},
    {Body, 0x242630, {1, 25}, {5, 45}, {4, 4}},
    {Body, 0x242630, {1, 25}, {6, 45}, {5, 5}},
    {Body, 0x242630, {1, 25}, {8, 45}, {6, 6}},
    {Body, 0x424656, {1, 25}, {9, 45}, {7, 7}},
    {Body, 0x424656, {1, 25}, {11, 45}, {8, 8}},
    {Pair, 0xFCCA4A, {1, 1}, {7, 45}, {2, 4}},      // sills
    {Box, 0xFCCA4A, {12, 14}, {9, 45}, {7, 7}},     // stripe
    {Box, 0xFCCA4A, {12, 14}, {11, 45}, {8, 8}},
    {LampPair, 0x40EEFF, {1, 2}, {23, 33}, {4, 6}}, // air intakes
    {Cabin, 0x242630, {4, 22}, {14, 34}, {9, 9}},
    {Cabin, 0x242630, {5, 21}, {15, 33}, {10, 10}},
    {Cabin, 0x242630, {5, 21}, {16, 32}, {11, 11}},
    {Cabin, 0x242630, {6, 20}, {18, 32}, {12, 12}},
    {Box, 0x424656, {6, 20}, {19, 31}, {13, 13}},
    {Box, 0xFCCA4A, {12, 14}, {19, 31}, {13, 13}},
    {Pair, 0x14161C, {1, 3}, {7, 15}, {0, 5}}, // wheels
    {Pair, 0x14161C, {1, 3}, {31, 40}, {0, 5}},
    {Pair, 0x242630, {4, 5}, {40, 45}, {9, 12}}, // wing
    {Box, 0xFCCA4A, {1, 25}, {40, 45}, {13, 14}},
    {Pair, 0x242630, {4, 8}, {2, 6}, {3, 3}}, // headlamps stand on the wedge
    {LampPair, 0xFFFAC6, {4, 8}, {2, 6}, {4, 4}},
    {LampPair, 0xFFFAC6, {4, 8}, {4, 6}, {5, 5}},
    {LampPair, 0xFFFAC6, {4, 8}, {6, 6}, {6, 6}},
    {Lamp, 0xFF2A40, {2, 24}, {43, 45}, {5, 7}},
};

// The place in this table is the car's number in build_car_model, and the first entry also serves
// for numbers out of range. The sizes must fit the part lists above.
constexpr std::array<Shape, 6> SHAPES = {{
    {24, 42, 18, 0x4C9AD4, 0xA8E4FC, DRIFT_COUPE},
    {26, 46, 20, 0x4692CA, 0x9CDAF8, PICKUP},
    {24, 44, 17, 0x4286C6, 0x4286C6, ROTARY_COUPE},
    {26, 42, 19, 0x3876B2, 0x3876B2, AWD_LEGEND},
    {22, 34, 21, 0x56B0E2, 0x56B0E2, KEI_VAN},
    {26, 46, 15, 0x5CA8E0, 0x5CA8E0, SUPERCAR},
}};

// Steps from the nearer end of a range; 0 at the end itself.
uint32_t depth_in(Range range, uint32_t at) { return std::min(at - range.from, range.to - at); }

void fill_voxel(StackModel& model, const Shape& shape, const Part& part, uint32_t x, uint32_t y, uint32_t z) {
    const size_t voxel = model.index(x, y, z);
    // Depths are meaningful only for a voxel inside the part's ranges. The mirrored voxels of a
    // pair lie outside part.x, where the unsigned subtraction can wrap, but only Body and Cabin
    // use the depths and neither is mirrored.
    const uint32_t from_side = depth_in(part.x, x);
    const uint32_t from_end = depth_in(part.y, y);
    // Leaves before a colour is chosen, so the rgb of a Cut plays no part.
    if (part.fill == Cut) return model.clear_voxel(voxel);
    // Drops three voxels at each corner of the plan. For x from 1 and y from 2 these are (1, 2),
    // (2, 2) and (1, 3). They are skipped, not cleared, so an earlier part would show there.
    if (part.fill == Body && from_side + from_end < 2) return;

    uint32_t rgb = part.rgb;
    // Two voxels thick, as some layers stand back by two.
    if (part.fill == Cabin && std::min(from_side, from_end) < 2) {
        // The car is split at half its width: at width 24, x up to 11 takes the left colour and x
        // from 12 on the right one. Voxels deeper inside keep the part's own colour.
        rgb = x < shape.width / 2 ? shape.glass_left : shape.glass_right;
    }
    const bool glows = part.fill == Lamp || part.fill == LampPair;
    // The tables hold 0xRRGGBB, while the model takes red and blue the other way round, with the
    // opaque bits set.
    model.set_voxel(voxel, colour::swap_red_blue(rgb) | colour::OPAQUE, glows);
}

void fill_part(StackModel& model, const Shape& shape, const Part& part) {
    // The mirror image of x is width - x, so the middle column, width / 2, maps to itself: at
    // width 24, 1 becomes 23 and 12 stays 12. A paired part must therefore start at x 1 or more,
    // since 0 would land on width, outside the grid.
    const bool both_sides = part.fill == Pair || part.fill == LampPair;
    for (uint32_t z = part.z.from; z <= part.z.to; ++z) {
        for (uint32_t y = part.y.from; y <= part.y.to; ++y) {
            for (uint32_t x = part.x.from; x <= part.x.to; ++x) {
                fill_voxel(model, shape, part, x, y, z);
                if (both_sides) fill_voxel(model, shape, part, shape.width - x, y, z);
            }
        }
    }
}

// How a voxel shines, by its colour and how high it sits on the car: 0 to 1.
uint8_t gloss_of(uint32_t pixel, float height) {
    constexpr uint8_t NONE = 0; // tyres and sills
    constexpr uint8_t PAINT = 1;
    constexpr uint8_t TRIM = 2;
    constexpr uint8_t GLASS = 3;

    const auto r = static_cast<int32_t>(colour::red(pixel));
    const auto g = static_cast<int32_t>(colour::green(pixel));
    const auto b = static_cast<int32_t>(colour::blue(pixel));
    // The model doesn't record which voxels are windows, so they are recognised by a blue tint in
    // the upper part. The height limit keeps low blue paint out: 0x2CBAE8 at z 5 of 19 is at 0.26
    // and counts as PAINT.
    const bool is_glass = height >= 0.42F && b > r + 26 && g >= r + 14;
    // Bright and nearly grey, in the lower half. The shift binds tighter than the comparison, so
    // the three channels must add up to at least 540: 0xD4DCE8 has 664.
    const bool is_chrome =
        (r + g + b) >> 2 > 134 && std::abs(r - b) <= 25 && std::abs(r - g) < 20 && height < 0.5F;
    const bool is_gold = b <= 140 && r >= 200 && g > 167;
    if (is_chrome) return is_glass ? GLASS : TRIM;
    // Low gold is a wheel hub or a sill and counts as TRIM; higher up, as on a wing, it is PAINT.
    if (is_gold) return height < 0.38F ? TRIM : PAINT;
    if (is_glass) return GLASS;
    // Dark colours count as dull up to a greater height, so that whole tyres are covered: 0x1A1C24
    // adds up to 90, and at z 6 of 18 its height of 0.33 is still below 0.36. A lighter colour is
    // PAINT from 0.22 on.
    return height < (r + g + b < 156 ? 0.36F : 0.22F) ? NONE : PAINT;
}

void set_gloss(StackModel& model) {
    for (size_t voxel = 0; voxel < model.solid.size(); ++voxel) {
        // Empty and glowing voxels are left as they are, so lamps get no gloss from their colour.
        if (!model.solid[voxel] || model.emissive[voxel]) continue;
        // Voxels are stored layer by layer from the bottom, so the whole-number division gives z.
        const auto z = static_cast<float>(voxel / model.layer_stride);
        model.gloss[voxel] = gloss_of(model.color[voxel], z / static_cast<float>(model.height));
    }
}

} // namespace

StackModel kurvane_models::build_car_model(uint32_t car) {
    // An unknown number gives the first car instead of reading past the table.
    const Shape& shape = SHAPES[car < SHAPES.size() ? car : 0];
    StackModel model(shape.width, shape.depth, shape.height);
    for (const Part& part : shape.parts) fill_part(model, shape, part);
    model.finalize();
    // The gloss is judged by the colours and solid voxels, so all parts have to be in place first.
    // The model is finalized again at the end because round_corners runs after the first time.
    set_gloss(model);
    model.round_corners(1);
    model.finalize();
    return model;
}
