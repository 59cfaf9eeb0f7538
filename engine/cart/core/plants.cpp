#include "engine/cart/core/prop_painter.h"

#include <algorithm>
#include <cmath>

namespace core_cart {
namespace {

using pixel_core::hash32;

constexpr float ROOT_ROW = 220;

struct Tree {
    int32_t x = 0;
    int32_t top = 0;
    float height = 0;
    int32_t lean = 0; // pixels to the right
    uint32_t light = 0;
    std::array<uint32_t, 4> leaves{}; // from dark to light

    float column(float lean_share) const { return to_f32(x) + lean_share * to_f32(lean); }
    float row(float height_share) const { return ROOT_ROW - height_share * height; }
};

Tree plan_tree(const PropPainter& painter) {
    const int32_t height = painter.height(22, 44, 96);
    const uint32_t c = painter.colour;
    const uint32_t light = lifted(c, 0.66F, 68, 74.8F, 42.16F);
    return {.x = painter.x,
            .top = painter.base - height,
            .height = to_f32(height),
            .lean = painter.seed % 2 == 0 ? 5 : -5,
            .light = light,
            .leaves = {colour::scaled(c, 0.45F), colour::scaled(c, 0.72F), c, light}};
}

void add_crown(PropPainter& painter, const Tree& tree, int32_t x, int32_t y, int32_t rx, int32_t ry) {
    painter.cart.tree_crowns.push_back({x, y, rx, ry, painter.colour, tree.light});
}

void paint_trunk(PropPainter& painter, std::initializer_list<BranchPoint> points, bool tufts) {
    painter.layer.stroke_branch({points.begin(), points.size()}, 1, tufts, painter.seed);
}

struct Clump {
    int32_t x = 0;
    int32_t y = 0;
    int32_t rx = 0;
    int32_t ry = 0;
    uint8_t layer = 0;
    uint32_t seed = 0; // on top of the prop's
};
void paint_clumps(PropPainter& painter, const Tree& tree, std::initializer_list<Clump> clumps) {
    for (const Clump& clump : clumps) {
        painter.layer.fill_foliage(clump.x, clump.y, clump.rx, clump.ry, tree.leaves, clump.layer, LEAFY,
                                   painter.seed + clump.seed);
    }
}

void paint_willow_strand(PropPainter& painter, const Tree& tree, int32_t x) {
    const uint32_t h = hash32(static_cast<uint32_t>(x) ^ painter.seed);
    const int32_t start = tree.top + 14 + static_cast<int32_t>((h >> 4) % 5);
    const auto length = static_cast<int32_t>(h % 26) + 16;
    for (int32_t i = 0; i < length; ++i) {
        const int32_t sway = num::to_i32(1.2F * std::sin(0.1F * to_f32(x) + 0.25F * to_f32(i)));
        const auto shade = std::min(static_cast<size_t>((h & 1) + static_cast<uint32_t>(i) / 6), size_t{3});
        painter.layer.plot(x + sway, start + i,
                           {.albedo = colour::OPAQUE | tree.leaves[shade],
                            .layer = 129,
                            .normal_y = -20,
                            .material = LEAFY});
    }
}

// A banyan is a broad tree with moss on its trunk.
void paint_broad_tree(PropPainter& painter, float breadth, bool tufts) {
    const Tree tree = plan_tree(painter);
    const int32_t top = tree.top;
    const auto high = [top](int32_t below) { return to_f32(top + below); };
    paint_trunk(painter,
                {{to_f32(tree.x - 4), ROOT_ROW, 5.5F},
                 {to_f32(tree.x), tree.row(0.3F), 4.2F},
                 {tree.column(0.6F), tree.row(0.55F), 3.4F},
                 {tree.column(1), high(10), 2.2F}},
                tufts);
    const BranchPoint left[] = {{to_f32(tree.x), tree.row(0.55F), 2.8F}, {to_f32(tree.x - 14), high(14), 1.6F}};
    const BranchPoint right[] = {{tree.column(0.5F), 218.0F - 0.55F * tree.height, 2.6F},
                                 {to_f32(tree.x + 16), high(13), 1.5F}};
    painter.layer.stroke_branch(left, 0, false, painter.seed + 3);
    painter.layer.stroke_branch(right, 0, false, painter.seed + 7);

    const int32_t cx = tree.x + tree.lean / 2;
    const auto broad = [breadth](float pixels) { return num::to_i32(pixels * breadth); };
    paint_clumps(painter, tree,
                 {{cx - broad(14), top + 15, broad(14), 11, 131, 13},
                  {cx + broad(15), top + 14, broad(14), 11, 131, 19},
                  {cx, top + 6, broad(19), 14, 130, 23},
                  {cx + 4, top + 12, broad(15), 11, 129, 29}});
    add_crown(painter, tree, cx, top + 10, broad(26), 15);
}

// Returns its radii.
std::array<int32_t, 2> paint_shrub(PropPainter& painter, uint32_t leaf) {
    const int32_t rx = painter.width(11, 8, 20);
    const int32_t ry = painter.height(9, 6, 14);
    const uint32_t ramp[] = {colour::scaled(leaf, 0.48F), colour::scaled(leaf, 0.76F), leaf,
                             lifted(leaf, 0.7F, 60, 67.2F, 38.4F)};
    painter.layer.fill_foliage(painter.x, GROUND_ROW - ry / 2, rx, ry, ramp, 126, LEAFY, painter.seed);
    return {rx, ry};
}

} // namespace

void paint_pine(PropPainter& painter) {
    const Tree tree = plan_tree(painter);
    paint_trunk(painter, {{to_f32(tree.x), ROOT_ROW, 4}, {tree.column(0.2F), to_f32(tree.top + 10), 1.5F}}, false);
    const auto tier = [&tree](float part) { return num::to_i32(to_f32(tree.top) + part * 0.72F * tree.height); };
    paint_clumps(painter, tree,
                 {{tree.x, tier(0), 7, 7, 130, 0},
                  {tree.x, tier(0.25F), 11, 8, 129, 29},
                  {tree.x, tier(0.5F), 16, 10, 130, 58},
                  {tree.x, tier(0.75F), 20, 11, 129, 87},
                  {tree.x, tier(1), 25, 13, 130, 116}});
    add_crown(painter, tree, tree.x, num::to_i32(to_f32(tree.top) + 0.35F * tree.height), 20, 22);
}

void paint_willow(PropPainter& painter) {
    const Tree tree = plan_tree(painter);
    const int32_t cx = tree.x + tree.lean;
    const int32_t top = tree.top;
    paint_trunk(painter,
                {{to_f32(tree.x - 3), ROOT_ROW, 5.5F},
                 {to_f32(tree.x), tree.row(0.45F), 3.8F},
                 {to_f32(cx), to_f32(top + 12), 2.5F}},
                true);
    paint_clumps(painter, tree,
                 {{cx, top + 8, 24, 14, 130, 5},
                  {cx - 12, top + 13, 14, 10, 131, 11},
                  {cx + 12, top + 13, 14, 10, 131, 17}});
    for (int32_t x = cx - 22; x <= cx + 22; x += 2) paint_willow_strand(painter, tree, x);
    add_crown(painter, tree, cx, top + 12, 24, 16);
}

void paint_tree(PropPainter& painter) { paint_broad_tree(painter, 1, false); }
void paint_banyan(PropPainter& painter) { paint_broad_tree(painter, 1.35F, true); }

void paint_palm(PropPainter& painter) {
    const Tree tree = plan_tree(painter);
    const int32_t head = tree.x + num::to_i32(2.2F * to_f32(tree.lean));
    const int32_t top = tree.top;
    paint_trunk(painter,
                {{to_f32(tree.x), ROOT_ROW, 4.2F},
                 {tree.column(0.8F), tree.row(0.5F), 3},
                 {to_f32(head), to_f32(top + 6), 2}},
                false);
    uint32_t seed = painter.seed;
    for (const int32_t side : {-1, 1}) {
        for (const int32_t frond : {0, 1, 2}) {
            const int32_t tip = head + side * (14 + 7 * frond);
            painter.layer.hang_line(colour::scaled(painter.colour, 0.72F), 130, LEAFY, to_f32(head), to_f32(top + 6),
                                    to_f32(tip), to_f32(top + 8 + 4 * frond), -6, tree.light, seed);
            seed += 7;
        }
    }
    add_crown(painter, tree, head, top + 6, 22, 10);
}

void paint_bush(PropPainter& painter) { paint_shrub(painter, painter.colour); }

void paint_flower(PropPainter& painter) {
    const auto [rx, ry] = paint_shrub(painter, 0x386638);
    const uint32_t light = lifted(painter.colour, 0.65F, 89.25F, 85.4F, 72.8F);
    for (uint32_t i = 0; i < 5; ++i) {
        const uint32_t h = hash32(painter.seed + 31 * i);
        const int32_t x = painter.x - rx / 2 + static_cast<int32_t>(h % static_cast<uint32_t>(rx));
        const int32_t y = 215 - static_cast<int32_t>((h >> 6) % static_cast<uint32_t>(ry));
        GPixel petal{.albedo = colour::OPAQUE | painter.colour, .layer = 125, .normal_y = -60, .material = LEAFY};
        painter.layer.plot_over(x, y, petal);
        petal.albedo = colour::OPAQUE | light;
        painter.layer.plot_over(x + 1, y, petal);
    }
}

void paint_wheat(PropPainter& painter) {
    const int32_t reach = painter.width(16, 40, 140) / 2;
    for (int32_t x = painter.x - reach; x < painter.x + reach; x += 3) {
        const auto height = static_cast<int32_t>(hash32(static_cast<uint32_t>(x) ^ 0x51A7) % 7);
        painter.rect(x, 208 - height, 1, height + 10, 0xB88E34,
                     {.layer = 126, .profile = BevelProfile::Flat, .material = LEAFY});
        painter.rect(x, 205 - height, 2, 4, 0xEFD060,
                     {.layer = 125, .profile = BevelProfile::Flat, .material = LEAFY});
    }
}

} // namespace core_cart
