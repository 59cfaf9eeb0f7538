// Six kinds of trees, each a chain of balls for the wood and hashed points for the leaves. Everything that varies
// comes from hashes keyed by the tree's seed. Lengths are in units of the tree's scale unless they say otherwise.
#include "engine/base/table.h"
#include "engine/render/ball_chain.h"
#include "engine/render/colour.h"
#include "engine/render/math.h"

#include <algorithm>
#include <cmath>

namespace {

// Lives only for one call of paint_tree, as it refers to the context and the record instead of
// owning them. The painters treat a hash as a fraction from 0 to 1 and give each property its own
// row, so that a clump's angle does not follow its size.
struct Tree {
    RenderContext& context;
    const TreeRecord& record;
    Vec3 base; // world point
    float scale;
    float phase; // from the seed

    float hash(float key, float row) const { return math::hash2(phase + key, row); }
    // Takes a world point and adds an offset in tree units, so the offset must not be scaled
    // beforehand.
    Vec3 offset(Vec3 point, float x, float y, float z) const { return point + Vec3{x, y, z} * scale; }
};

void plot(const Tree& tree, uint32_t pixel, float x, float y, float z) { tree.context.plot_point(pixel, x, y, z); }

struct Wood {
    uint32_t colour;
    bool snow = false;
};

// The start and end are world points, while the bend and both radii are in tree units and are
// scaled here.
void limb(const Tree& tree, Wood wood, Vec3 start, Vec3 end, Vec3 bend, float start_radius, float end_radius) {
    float s = tree.scale;
    tree.context.draw_limb(start, end, bend * s, s * start_radius, s * end_radius, wood.colour, wood.snow);
}

// `shade` is that of the tuft's middle; its points are up to one step darker and two steps lighter.
void leaf_tuft(const Tree& tree, const Ramp& ramp, int shade, Vec3 centre, float horizontal_radius,
               float vertical_radius, float key) {
    // The centre is a world point and the radii are in tree units. Adding the phase to the key
    // makes tufts with the same key differ between trees of different seeds.
    tree.context.draw_tuft(ramp, shade - 2, centre.x, centre.y, centre.z, tree.scale * horizontal_radius,
                           tree.scale * vertical_radius, tree.phase + key);
}

Ramp ramp_of(uint32_t red, uint32_t green, uint32_t blue) { return cached_shade_ramp(colour::rgb(red, green, blue)); }

// --- Oak ---

constexpr Vec3 OAK_BRANCHES[] = {
    {-1.38F, -0.35F, 1.32F}, {1.42F, -0.25F, 1.25F},  {-0.68F, 0.88F, 1.52F},
    {0.75F, 0.82F, 1.48F},   {-0.32F, -0.82F, 1.72F}, {0.42F, -0.78F, 1.68F},
};

struct OakLeaves {
    Ramp plain;
    Ramp sunlit;
};

// For an oak, b1, b2 and b3 are the red, green and blue of its leaves. The sunlit ramp is warmer:
// 100, 120, 50 becomes about 136, 150.8, 46 before conversion. A red of 230 would give 289.4, more
// than a byte holds, so each channel passes through to_u8 before it is packed.
OakLeaves oak_leaves(const TreeRecord& record) {
    auto channel = [](float value) { return uint32_t{num::to_u8(value)}; };
    return {
        ramp_of(record.b1, record.b2, record.b3),
        ramp_of(channel(1.18F * record.b1 + 18), channel(1.14F * record.b2 + 14), channel(0.92F * record.b3)),
    };
}

// Scatters a clump around a point 0.55 to 1.1 of the way from the trunk to the branch end, so some
// reach a little past it. The square root spreads clumps evenly over the disc instead of crowding
// its middle.
void paint_oak_clump(const Tree& tree, const OakLeaves& leaves, Vec3 branch_end, float key) {
    float s = tree.scale;
    float angle = math::TURN * tree.hash(key, 4.1F);
    float along = 0.55F + 0.55F * tree.hash(key, 3.2F);
    float spread = s * (0.92F * std::sqrt(tree.hash(key, 5.2F)) + 0.14F);
    Vec3 centre = {
        mix(tree.base.x, branch_end.x, along) + spread * std::cos(angle),
        mix(tree.base.y, branch_end.y, along) + 0.78F * spread * std::sin(angle),
        branch_end.z + 0.92F * s * (tree.hash(key, 6.3F) - 0.34F),
    };
    // Height above the base picks the shade. A branch end at 3.1 with a height hash of 0.5 puts
    // the clump at 3.1 + 0.92 * 0.16 = 3.25 units, between both limits, so it gets the plain ramp
    // and shade 2. Only high clumps can be sunlit.
    bool high = centre.z > tree.base.z + 3.3F * s;
    bool low = centre.z < tree.base.z + 2.9F * s;
    bool sunlit = high && tree.hash(key, 7.1F) > 0.36F;
    leaf_tuft(tree, sunlit ? leaves.sunlit : leaves.plain, high ? 3 : low ? 1 : 2, centre,
              0.28F + 0.2F * tree.hash(key, 8.2F), 0.18F + 0.14F * tree.hash(key, 9.1F), key);
}

void paint_oak(const Tree& tree) {
    constexpr Wood WOOD = {colour::rgb(96, 70, 50)};
    Vec3 top = tree.offset(tree.base, 0, 0, 1.85F);
    limb(tree, WOOD, tree.base, top, {0.12F, 0.04F, 0}, 0.28F, 0.16F);
    // Four roots, a quarter turn apart with up to 0.6 radians of jitter, run from the ground up
    // into the trunk at 0.48 units.
    for (int i = 0; i < 4; ++i) {
        auto root = static_cast<float>(i);
        float angle = root * math::PI / 2 + 0.6F * tree.hash(0, root);
        float cos = std::cos(angle), sin = std::sin(angle);
        limb(tree, WOOD, tree.offset(tree.base, 0.36F * cos, 0.32F * sin, 0),
             tree.offset(tree.base, 0.1F * cos, 0.1F * sin, 0.48F), {0, 0, 0.05F}, 0.09F, 0.06F);
    }
    OakLeaves leaves = oak_leaves(tree.record);
    int branch = 0;
    for (Vec3 direction : OAK_BRANCHES) {
        Vec3 end = top + direction * tree.scale;
        limb(tree, WOOD, top, end, {0.15F * direction.x, 0, 0.22F}, 0.12F, 0.05F);
        // Keys advance by 19 per branch for 16 clumps, so no two clumps of the tree share one:
        // branch 0 ends at 15 and branch 1 starts at 19. More than 19 clumps would make
        // neighbouring branches repeat each other.
        for (int clump = 0; clump < 16; ++clump)
            paint_oak_clump(tree, leaves, end, static_cast<float>(clump + 19 * branch));
        ++branch;
    }
}

// --- Willow ---

struct WillowLeaves {
    Ramp plain = ramp_of(96, 138, 72);
    Ramp light = ramp_of(152, 188, 96);
    Ramp dark = ramp_of(66, 104, 54);
};

// Start and end are world points; cos and sin keep the branch's direction so that its strands can
// drift outward with it.
struct WillowBranch {
    Vec3 start;
    Vec3 end;
    float cos;
    float sin;
    int number;
};

// Spaces ten tufts from 0.25 to 1.03 of the branch, so the last one covers its tip. They sit above
// the straight line between the ends because the limb itself is bent upward.
void paint_willow_tufts(const Tree& tree, const WillowLeaves& leaves, const WillowBranch& branch) {
    float s = tree.scale;
    for (int i = 0; i < 10; ++i) {
        auto key = static_cast<float>(i + 13 * branch.number);
        float along = 0.25F + 0.78F * static_cast<float>(i) / 9;
        Vec3 centre = {
            mix(branch.start.x, branch.end.x, along) + 0.45F * s * (tree.hash(key, 1) - 0.5F),
            mix(branch.start.y, branch.end.y, along) + 0.38F * s * (tree.hash(key, 2) - 0.5F),
            mix(branch.start.z + 0.55F * s, branch.end.z + 0.22F * s, along),
        };
        leaf_tuft(tree, i % 3 == 0 ? leaves.light : leaves.plain, 3, centre, 0.34F, 0.2F, key);
    }
}

// A curtain of leaves that hangs from the branch, at most down to just above the ground.
void paint_willow_strand(const Tree& tree, const WillowLeaves& leaves, const WillowBranch& branch, int strand) {
    constexpr int POINTS = 19;
    float s = tree.scale;
    auto key = static_cast<float>(strand + 29 * branch.number);
    float along = 0.26F + 0.78F * tree.hash(key, 1);
    Vec3 start = {
        mix(branch.start.x, branch.end.x, along) + 0.36F * s * (tree.hash(key, 2) - 0.5F),
        mix(branch.start.y, branch.end.y, along) + 0.3F * s * (tree.hash(key, 3) - 0.5F),
        mix(branch.start.z + 0.45F * s, branch.end.z + 0.15F * s, along),
    };
    float length = s * (1.65F + 1.45F * tree.hash(key, 4));
    // Strands on the side of smaller y are light without exception; of the others, only those
    // whose hash is above 0.55 are.
    bool light = start.y < branch.start.y + 0.15F || tree.hash(key, 5) > 0.55F;
    const Ramp& ramp = light ? leaves.light : strand % 3 == 0 ? leaves.dark : leaves.plain;
    int shade = light ? 4 : 3;
    float curl = 0.22F * s * (tree.hash(key, 6) - 0.5F);
    // This gap is in world units, not scaled. A strand longer than its drop gathers its remaining
    // points at this height instead of going into the ground.
    float lowest = tree.base.z + 0.12F;
    for (int i = 0; i < POINTS; ++i) {
        // Dividing by POINTS - 1 makes t run from exactly 0 to exactly 1, so both ends of the
        // strand are drawn.
        float t = static_cast<float>(i) / (POINTS - 1);
        // The drift grows evenly but the curl with the square of t, so a strand leaves the branch
        // almost straight and turns mostly near its end.
        float x = start.x + 0.18F * s * branch.cos * t + curl * t * t;
        float y = start.y + 0.14F * s * branch.sin * t;
        float z = std::fmax(start.z - length * t, lowest);
        // The shade falls toward the tip. The clamp keeps the index valid, since a negative number
        // would turn into a huge size_t.
        uint32_t pixel = ramp[static_cast<size_t>(std::clamp(shade - num::to_i32(1.6F * t), 1, 4))];
        plot(tree, pixel, x, y, z);
        plot(tree, pixel, x + 0.055F, y, z - 0.025F);
        if (i % 3 == 0) plot(tree, pixel, x - 0.045F, y + 0.03F, z - 0.015F);
    }
}

void paint_willow(const Tree& tree) {
    constexpr Wood WOOD = {colour::rgb(92, 74, 54)};
    constexpr int BRANCHES = 8;
    Vec3 top = tree.offset(tree.base, 0.42F, 0.12F, 2.55F);
    limb(tree, WOOD, tree.base, top, {0.24F, 0.05F, 0.15F}, 0.32F, 0.15F);
    WillowLeaves leaves;
    for (int i = 0; i < BRANCHES; ++i) {
        auto number = static_cast<float>(i);
        // The branches are an eighth of a turn apart, about 0.79 radians, and the jitter stays
        // within 0.32, so they never change places.
        float angle = number * math::TURN / BRANCHES + 0.32F * tree.hash(0, number);
        float length = 1.35F + 0.62F * tree.hash(0, number + 9);
        float rise = 0.62F + 0.52F * tree.hash(0, number + 3);
        float cos = std::cos(angle), sin = std::sin(angle);
        Vec3 end = tree.offset(top, length * cos, 0.8F * length * sin, rise);
        limb(tree, WOOD, top, end, {0, 0, 0.48F}, 0.11F, 0.04F);
        WillowBranch branch = {top, end, cos, sin, i};
        paint_willow_tufts(tree, leaves, branch);
        for (int strand = 0; strand < 16; ++strand) paint_willow_strand(tree, leaves, branch, strand);
    }
}

// --- Bare tree ---

constexpr Vec3 BARE_LIMBS[] = {
    {-1.25F, -0.3F, 1.18F}, {1.55F, -0.22F, 1.48F}, {-0.52F, 0.78F, 1.65F},
    {0.68F, 0.62F, 1.58F},  {0.05F, -0.6F, 1.95F},
};

void paint_bare(const Tree& tree) {
    // Here b1 is not a colour as for the oak: any value but zero means snow.
    const Wood wood = {colour::rgb(74, 62, 56), tree.record.b1 != 0};
    Vec3 top = tree.offset(tree.base, 0.14F, 0, 1.85F);
    limb(tree, wood, tree.base, top, {0.1F, 0, 0}, 0.24F, 0.13F);
    int number = 0;
    for (Vec3 d : BARE_LIMBS) {
        float key = 7.1F * static_cast<float>(number++);
        // Each limb is made of two pieces that meet at the fork, 55 percent of the way out. Both
        // have radius 0.07 there, so the joint shows no step.
        Vec3 fork = tree.offset(top, 0.55F * d.x, 0.55F * d.y, 0.55F * d.z);
        Vec3 tip = tree.offset(top, d.x + 0.25F * (tree.hash(key, 1) - 0.5F), d.y + 0.2F * (tree.hash(key, 2) - 0.5F),
                              d.z);
        limb(tree, wood, top, fork, {0, 0, 0.16F}, 0.11F, 0.07F);
        limb(tree, wood, fork, tip, {0.1F * d.x, 0, 0.14F}, 0.07F, 0.03F);
        // The twigs part to either side of the limb's own direction. For the first limb, with d.x
        // = -1.25, they end at -1.04 and -0.08 units in x from the fork.
        Vec3 left_twig = tree.offset(fork, 0.45F * d.x - 0.48F, 0.4F * d.y - 0.25F, 0.65F);
        Vec3 right_twig = tree.offset(fork, 0.45F * d.x + 0.48F, 0.4F * d.y + 0.25F, 0.9F);
        limb(tree, wood, fork, left_twig, {0, 0, 0.08F}, 0.045F, 0.02F);
        limb(tree, wood, fork, right_twig, {0, 0, 0.08F}, 0.045F, 0.02F);
    }
}

// --- Pine ---

struct PineBough {
    float cos;
    float sin;
    float length; // world units
    float height; // world height at the trunk
    float droop;  // world units at the tip
    bool snow;
};

// Draws a bough as rows of three points across its direction, narrowing from 0.24 units at the
// trunk to 0.11 at the tip. The droop grows with the square of u, so halfway out only a quarter of
// it has been reached.
void paint_pine_bough(const Tree& tree, const Ramp& needles, const Ramp& snow, const PineBough& bough) {
    constexpr int STEPS = 11;
    float s = tree.scale;
    // Never 0, because the loop below also reads the ramp at shade - 1. With the step added toward
    // the tip, the index reaches 3 at most.
    size_t side = bough.sin < 0 ? 2 : 1;
    for (int step = 1; step <= STEPS; ++step) {
        float u = static_cast<float>(step) / STEPS;
        Vec3 centre = {
            tree.base.x + u * bough.length * bough.cos,
            tree.base.y + 0.85F * u * bough.length * bough.sin,
            bough.height - bough.droop * u * u,
        };
        float half_width = 0.24F * s * (1 - 0.55F * u);
        size_t shade = side + (u > 0.6F ? 1 : 0);
        for (float across : {-1.0F, 0.0F, 1.0F}) {
            float dx = across * -0.65F * half_width * bough.sin;
            float dy = across * 0.55F * half_width * bough.cos;
            plot(tree, needles[shade], centre.x + dx, centre.y + dy, centre.z);
            plot(tree, needles[shade - 1], centre.x + dx, centre.y + dy, centre.z - 0.06F * s);
            // Leaves only the first step bare, at u = 1/11, or about 0.09; the second, at about
            // 0.182, just passes and carries snow.
            if (!bough.snow || u <= 0.18F) continue;
            plot(tree, snow[4], centre.x + dx, centre.y + dy, centre.z + 0.07F * s);
            plot(tree, snow[3], centre.x + 0.7F * dx, centre.y + 0.7F * dy, centre.z + 0.12F * s);
        }
    }
}

void paint_pine(const Tree& tree) {
    constexpr Wood WOOD = {colour::rgb(88, 62, 46)};
    constexpr int TIERS = 7;
    float s = tree.scale;
    bool snowy = tree.record.b1 != 0;
    Ramp needles = ramp_of(54, 96, 68);
    Ramp snow = ramp_of(238, 246, 255);
    limb(tree, WOOD, tree.base, tree.offset(tree.base, 0, 0, 4.5F), {}, 0.2F, 0.05F);
    // From the lowest tier to the top, the reach shrinks from 1.55 to 0.3 units, the boughs go
    // from 10 to 6 and the height rises from 0.95 to 4.3, just below the trunk's tip at 4.5.
    for (int tier = 0; tier < TIERS; ++tier) {
        float t = static_cast<float>(tier) / (TIERS - 1);
        float reach = s * (1.55F - 1.25F * std::pow(t, 0.85F));
        int count = 10 - num::to_i32(4 * t);
        for (int i = 0; i < count; ++i) {
            // Turning each tier by a further 0.55 radians keeps its boughs from standing right
            // above those of the tier below.
            float angle = math::TURN * static_cast<float>(i) / static_cast<float>(count) +
                          0.55F * static_cast<float>(tier) + 0.25F * tree.hash(0, static_cast<float>(i + 13 * tier));
            float length = reach * (0.82F + 0.32F * tree.hash(0, static_cast<float>(i + 7 * tier + 2)));
            paint_pine_bough(tree, needles, snow,
                             {std::cos(angle), std::sin(angle), length, tree.base.z + s * (0.95F + 3.35F * t),
                              0.48F * s * (1 - 0.5F * t), snowy});
        }
    }
    if (snowy) plot(tree, snow[4], tree.base.x, tree.base.y, tree.base.z + 4.56F * s);
}

// --- Banyan ---

constexpr Wood BANYAN_WOOD = {colour::rgb(118, 94, 70)};
constexpr Wood BANYAN_DARK_WOOD = {colour::rgb(86, 68, 50)};

constexpr Vec3 BANYAN_BRANCHES[] = {
    {-2.85F, -0.4F, 1.05F}, {2.9F, -0.3F, 1.12F},    {-1.95F, 1.38F, 0.95F},
    {2.05F, 1.28F, 1.02F},  {-1.15F, -1.55F, 1.35F}, {1.22F, -1.45F, 1.42F},
};

struct BanyanLeaves {
    Ramp plain = ramp_of(68, 122, 58);
    Ramp light = ramp_of(116, 163, 74);
    Ramp dark = ramp_of(44, 86, 44);
};

// Six separate stems lean inward in place of one trunk. Their feet stand 0.68 to 0.92 units out
// and their tops 0.28 at a height of 2.1, just under the point where the branches start.
void paint_banyan_stems(const Tree& tree) {
    constexpr int STEMS = 6;
    for (int i = 0; i < STEMS; ++i) {
        auto number = static_cast<float>(i);
        float angle = 0.25F + number * math::TURN / STEMS;
        float foot = 0.68F + 0.24F * tree.hash(0, number);
        float cos = std::cos(angle), sin = std::sin(angle);
        limb(tree, i % 2 == 1 ? BANYAN_DARK_WOOD : BANYAN_WOOD,
             tree.offset(tree.base, foot * cos, 0.85F * foot * sin, 0),
             tree.offset(tree.base, 0.28F * cos, 0.85F * 0.28F * sin, 2.1F), {-0.18F * cos, -0.12F * sin, 0.1F}, 0.22F,
             0.16F);
    }
}

// The first root of a branch props it on the ground and thickens there; a second one dangles.
void paint_banyan_root(const Tree& tree, Vec3 top, Vec3 branch_end, int branch, int root) {
    constexpr int SEGMENTS = 7;
    float s = tree.scale;
    bool dangles = root > 0;
    auto key = static_cast<float>(root + 11 * branch);
    // The first root leaves the branch at 0.56 of its length, the second at 0.84.
    float along = 0.56F + 0.28F * static_cast<float>(root);
    Vec3 start = {
        mix(top.x, branch_end.x, along),
        mix(top.y, branch_end.y, along),
        mix(top.z + 0.18F * s, branch_end.z, along),
    };
    float end_height = dangles ? tree.base.z + s * (0.85F + 0.85F * tree.hash(key, 4)) : tree.base.z;
    float sway_x = s * 0.34F * (tree.hash(key, 5) - 0.5F);
    float sway_y = s * 0.24F * (tree.hash(key, 6) - 0.5F);
    auto point = [&](float v) {
        // Zero at both ends and 1 in the middle, so this part of the sway bends the root without
        // moving its ends. At v = 1 the height is exactly end_height, which sets a prop on the
        // ground.
        float bulge = 4 * v * (1 - v);
        return start + Vec3{sway_x * v + 0.45F * sway_x * bulge, sway_y * v + 0.35F * sway_y * bulge,
                            v * (end_height - start.z)};
    };
    float start_radius = s * (dangles ? 0.032F : 0.075F);
    float end_radius = s * (dangles ? 0.018F : 0.098F);
    for (int i = 0; i < SEGMENTS; ++i) {
        // One segment's end is computed like the next one's start, so the chains join without
        // gaps.
        float from = static_cast<float>(i) / SEGMENTS;
        float to = static_cast<float>(i + 1) / SEGMENTS;
        draw_ball_chain(tree.context, (dangles ? BANYAN_DARK_WOOD : BANYAN_WOOD).colour, BallFinish::Grain,
                        point(from), point(to), mix(start_radius, end_radius, from),
                        mix(start_radius, end_radius, to));
    }
}

// Works like paint_oak_clump, but reaches wider and places clumps only above the branch end, by
// 0.08 to 1.36 units.
void paint_banyan_clump(const Tree& tree, const BanyanLeaves& leaves, Vec3 branch_end, float key) {
    float s = tree.scale;
    float angle = math::TURN * tree.hash(key, 1.3F);
    float along = 0.42F + 0.65F * tree.hash(key, 3.1F);
    float spread = s * (0.12F + 1.42F * std::sqrt(tree.hash(key, 2.7F)));
    Vec3 centre = {
        mix(tree.base.x, branch_end.x, along) + spread * std::cos(angle),
        mix(tree.base.y, branch_end.y, along) + 0.74F * spread * std::sin(angle),
        branch_end.z + s * (0.08F + 1.28F * tree.hash(key, 4.4F)),
    };
    // On the first branch, which ends at 3.2 units, a height hash of 0.5 gives 3.2 + 0.72 = 3.92
    // and the light ramp; a hash of 0.2 gives about 3.54 and the plain one.
    bool high = centre.z > tree.base.z + 3.87F * s;
    bool low = centre.z < tree.base.z + 3.23F * s;
    leaf_tuft(tree, high ? leaves.light : low ? leaves.dark : leaves.plain, high ? 3 : 2, centre,
              0.42F + 0.24F * tree.hash(key, 5.5F), 0.24F + 0.16F * tree.hash(key, 6.6F), key);
}

void paint_banyan_crown(const Tree& tree, const BanyanLeaves& leaves, Vec3 top) {
    float s = tree.scale;
    for (int i = 0; i < 44; ++i) {
        // Starts beyond the clumps' keys, which end at 31 + 41 * 5 = 236, so the crown does not
        // repeat them.
        auto key = static_cast<float>(300 + i);
        float angle = math::TURN * tree.hash(key, 1);
        float spread = 2.15F * std::sqrt(tree.hash(key, 2));
        Vec3 centre = {
            top.x + s * spread * std::cos(angle),
            top.y + 0.76F * s * spread * std::sin(angle),
            top.z + s * (1.05F * (1 - spread / 2.3F) + 1.35F + 0.35F * (tree.hash(key, 3) - 0.5F)),
        };
        bool high = centre.z > tree.base.z + 4.15F * s;
        leaf_tuft(tree, high ? leaves.light : leaves.plain, 3, centre, 0.44F, 0.24F, key);
    }
}

void paint_banyan(const Tree& tree) {
    paint_banyan_stems(tree);
    BanyanLeaves leaves;
    Vec3 top = tree.offset(tree.base, 0, 0, 2.15F);
    int branch = 0;
    for (Vec3 direction : BANYAN_BRANCHES) {
        Vec3 end = top + direction * tree.scale;
        limb(tree, BANYAN_WOOD, top, end, {0, 0, 0.36F}, 0.22F, 0.08F);
        // Even branches get a prop and a dangling root, odd ones only the prop.
        for (int root = 0; root < (branch % 2 == 0 ? 2 : 1); ++root) paint_banyan_root(tree, top, end, branch, root);
        for (int clump = 0; clump < 32; ++clump)
            paint_banyan_clump(tree, leaves, end, static_cast<float>(clump + 41 * branch));
        ++branch;
    }
    paint_banyan_crown(tree, leaves, top);
}

// --- Palm ---

// Rings of shrinking balls, banded by height. Returns the crown.
Vec3 paint_palm_trunk(const Tree& tree) {
    constexpr int SEGMENTS = 14;
    constexpr uint32_t BAND = colour::rgb(102, 76, 52);
    constexpr uint32_t BARK = colour::rgb(146, 114, 82);
    Vec3 from = tree.base;
    for (int i = 1; i <= SEGMENTS; ++i) {
        float t = static_cast<float>(i) / SEGMENTS;
        // The lean grows with the square of t, so the trunk leaves the ground upright and has a
        // quarter of its lean at half its height. The full lean is reached at the crown.
        Vec3 to = tree.offset(tree.base, tree.record.lean_x * t * t, tree.record.lean_y * t * t, 4.6F * t);
        float radius = tree.scale * (0.22F - 0.12F * t);
        // Each segment tapers to 0.94 of its radius, and the next starts a little wider than that:
        // at scale 1 the first goes from 0.211 to 0.199 and the second starts at 0.203. These
        // steps show as rings.
        for_each_ball(from, to, radius, 0.94F * radius, [&](Vec3 ball, float ball_radius) {
            // SEGMENTS * t is nearly a whole number, so the fraction comes from the ball's world
            // height. A ball at 3.2 has a fraction of about 0.2 and is a band; one at 3.5 is bark.
            float band = SEGMENTS * t + ball.z;
            uint32_t colour = band - std::trunc(band) < 0.28F ? BAND : BARK;
            tree.context.draw_ball(colour, BallFinish::Grain, ball.x, ball.y, ball.z, ball_radius);
        });
        from = to;
    }
    return from;
}

void paint_coconuts(const Tree& tree, Vec3 crown) {
    constexpr int COCONUTS = 5;
    float s = tree.scale;
    for (int i = 0; i < COCONUTS; ++i) {
        float angle = 0.3F + static_cast<float>(i) * math::TURN / COCONUTS;
        Vec3 centre = tree.offset(crown, 0.15F * std::cos(angle), 0.15F * std::sin(angle), -0.12F);
        tree.context.draw_ball(colour::rgb(108, 124, 54), BallFinish::Solid, centre.x, centre.y, centre.z, 0.12F * s);
    }
}

struct FrondRamps {
    Ramp light = ramp_of(118, 174, 74);
    Ramp dark = ramp_of(64, 128, 56);
    Ramp stalk = ramp_of(142, 110, 78);
};

// Four points on either side of the stalk, falling away from it.
void paint_leaflets(const Tree& tree, const Ramp& ramp, Vec3 point, float cos, float sin, float length) {
    // Runs at right angles to the frond, which is why sin goes into x and cos into y. The fall
    // grows with the square of `out`: 0.07 units halfway and 0.28 at the end.
    for (float side : {1.0F, -1.0F}) {
        for (float out : {0.25F, 0.5F, 0.75F, 1.0F}) {
            float reach = side * out * length;
            plot(tree, ramp[out < 0.6F ? 3 : 2], point.x - reach * sin, point.y + 0.82F * reach * cos,
                 point.z - 0.28F * tree.scale * out * out);
        }
    }
}

// The outer fronds are long, hang low and darken toward their ends; the inner ones stand up.
void paint_frond(const Tree& tree, const FrondRamps& ramps, Vec3 crown, int number) {
    // Must equal the number of fronds that paint_palm draws, or they would not spread over the
    // full turn.
    constexpr int FRONDS = 12;
    constexpr int POINTS = 18;
    float s = tree.scale;
    // As the angle follows the number, the seven outer fronds fill about half the turn and the
    // five inner ones the rest.
    bool outer = number < 7;
    auto row = static_cast<float>(number);
    float angle = math::TURN * row / FRONDS + 0.22F * tree.hash(0, row);
    float length = s * ((outer ? 2.25F : 1.75F) + 0.45F * tree.hash(0, row + 5));
    float arch = (outer ? 0.62F : 1.05F) + 0.35F * tree.hash(0, row + 9);
    float droop = outer ? 1.05F : 0.65F;
    float cos = std::cos(angle), sin = std::sin(angle);
    for (int i = 1; i <= POINTS; ++i) {
        float t = static_cast<float>(i) / POINTS;
        Vec3 point = {
            crown.x + t * length * cos,
            crown.y + 0.85F * t * length * sin,
            crown.z + 2.8F * arch * s * t * (1 - t) - s * droop * t * t,
        };
        const Ramp& ramp = outer && t >= 0.55F ? ramps.dark : ramps.light;
        plot(tree, ramps.stalk[3], point.x, point.y, point.z);
        plot(tree, ramp[4], point.x, point.y, point.z + 0.04F * s);
        // The leaflets are longest at mid-frond, about 0.44 units, and shrink to nothing at the
        // tip, which gives the frond its pointed shape.
        paint_leaflets(tree, ramp, point, cos, sin, 0.46F * s * std::fmin(3.8F * t * (1 - t), 1.0F));
    }
}

void paint_palm(const Tree& tree) {
    Vec3 crown = paint_palm_trunk(tree);
    paint_coconuts(tree, crown);
    FrondRamps ramps;
    for (int frond = 0; frond < 12; ++frond) paint_frond(tree, ramps, crown, frond);
}

// --- All kinds ---

struct TreePainter {
    void (*paint)(const Tree& tree);
    float shadow_height;
    float shadow_radius;
    float shadow_softness;
};

// paint_tree indexes this by the kind's number. A new kind needs an entry here, and if it comes
// after palm, the template argument has to name it.
constexpr auto PAINTERS = table_by_kind<TreeKind::palm, TreePainter>({
    {TreeKind::oak, {paint_oak, 2.4F, 1.95F, 0.45F}},
    {TreeKind::willow, {paint_willow, 2.2F, 2.15F, 0.45F}},
    {TreeKind::bare, {paint_bare, 1.8F, 1.15F, 0.4F}},
    {TreeKind::pine, {paint_pine, 2.2F, 1.45F, 0.45F}},
    {TreeKind::banyan, {paint_banyan, 2.6F, 3.45F, 0.45F}},
    {TreeKind::palm, {paint_palm, 3.2F, 1.95F, 0.45F}},
});

// Leaves would drown in outlines; bare wood is drawn with a thin dark one, or a bluish one under snow.
uint32_t tree_ink(const TreeRecord& tree) {
    if (tree.kind != TreeKind::bare) return INK_NEVER;
    return tree.b1 != 0 ? 0x5B693C3A : 0x5B261822;
}

// Snow lies on the upper side of a limb's segment.
void paint_limb_snow(RenderContext& context, const Ramp& snow, Vec3 start, Vec3 end, float start_radius,
                     float end_radius) {
    // In effect the end radius must exceed about 0.11 world units: 0.12 gives 0.098 and passes,
    // 0.1 gives 0.082 and does not. Thin twigs thus get two points per step instead of three.
    bool thick = std::fmax(0.82F * end_radius, 0.055F) > 0.09F;
    for (int i = 0; i <= 3; ++i) {
        float t = static_cast<float>(i) / 3;
        Vec3 point = mix(start, end, t);
        // Lifts the snow from the limb's axis to near its upper surface, with a small unscaled
        // margin so that the wood does not hide it.
        float z = point.z + 0.78F * mix(start_radius, end_radius, t) + 0.03F;
        context.plot_point(snow[4], point.x, point.y, z);
        context.plot_point(snow[3], point.x + 0.05F, point.y, z - 0.02F);
        if (thick) context.plot_point(snow[4], point.x - 0.05F, point.y, z);
    }
}

} // namespace

// Chooses an ink only if the caller has left the tag at INK_FROM_PIXEL, and puts that value back
// afterwards so that later drawing is not affected. A tag set by the caller holds for the whole
// tree.
void RenderContext::draw_tree(const TreeRecord& tree, uint32_t seed, float x, float y, float z, float scale) {
    bool own_ink = ink_tag == INK_FROM_PIXEL;
    if (own_ink) ink_tag = tree_ink(tree);
    paint_tree(tree, seed, x, y, z, scale);
    if (own_ink) ink_tag = INK_FROM_PIXEL;
}

void RenderContext::paint_tree(const TreeRecord& tree, uint32_t seed, float x, float y, float z, float scale) {
    const auto kind = static_cast<size_t>(tree.kind);
    // A kind outside the table draws neither tree nor shadow.
    if (kind >= PAINTERS.size()) return;
    const TreePainter& painter = PAINTERS[kind];
    // Everything random in the tree follows from this phase: seed 10 gives 17.3. Changing the
    // factor would reshape all trees.
    painter.paint({*this, tree, {x, y, z}, scale, static_cast<float>(seed) * 1.73F});
    cast_shadow_blob(1, x, y, z + painter.shadow_height * scale, painter.shadow_radius * scale,
                     painter.shadow_softness);
}

// Unlike the helper `limb`, this takes the bend and radii in world units. It approximates the
// curve by seven straight chains, each starting at the point and radius where the last one ended.
void RenderContext::draw_limb(Vec3 start, Vec3 end, Vec3 bend, float start_radius, float end_radius, uint32_t colour,
                              bool snow) {
    constexpr int SEGMENTS = 7;
    const Ramp snow_ramp = ramp_of(240, 246, 254);
    Vec3 from = start;
    float from_radius = start_radius;
    for (int i = 1; i <= SEGMENTS; ++i) {
        float t = static_cast<float>(i) / SEGMENTS;
        // The factor is 0 at both ends and peaks at 1 in the middle, so the limb meets its start
        // and end exactly and `bend` is the offset halfway. At i = 3 it is 4 * 3/7 * 4/7 = 48/49.
        Vec3 to = mix(start, end, t) + bend * (4 * t * (1 - t));
        float to_radius = mix(start_radius, end_radius, t);
        draw_ball_chain(*this, colour, BallFinish::Grain, from, to, from_radius, to_radius);
        if (snow) paint_limb_snow(*this, snow_ramp, from, to, from_radius, to_radius);
        from = to;
        from_radius = to_radius;
    }
}
