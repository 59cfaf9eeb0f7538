// Things to find and to carry. They hover and turn.
#include "engine/cart/view/actors.h"

#include "engine/base/table.h"
#include "engine/render/ball_chain.h"
#include "engine/render/colour.h"

#include <cmath>

namespace {

constexpr uint32_t PAPER = colour::rgb(244, 238, 222);

// Lengths in the item's size, heights above its foot.
struct Item {
    RenderContext& context;
    float x;
    float y;
    float base;
    float size;
    float angle;
    Vec2 way; // that it faces
    uint32_t colour;
    uint32_t dark;

    // A point so far along its way and so high.
    Vec3 at(float along, float height) const {
        return {x + along * size * way.x, y + along * size * way.y, base + height * size};
    }
    void stroke(uint32_t paint, Vec3 from, Vec3 to, float from_radius, float to_radius) const {
        draw_shadowed_chain(context, [paint](float) { return paint; }, from, to, from_radius * size, to_radius * size);
    }
    void stroke(uint32_t paint, Vec3 from, Vec3 to, float radius) const { stroke(paint, from, to, radius, radius); }
    void box(uint32_t paint, float x0, float y0, float z0, float x1, float y1, float z1) const {
        context.draw_skinned_box(paint, x + x0 * size, y + y0 * size, base + z0 * size, x + x1 * size, y + y1 * size,
                                 base + z1 * size);
    }
};

void draw_key(const Item& item) {
    item.stroke(item.colour, item.at(0, 0.2F), item.at(0, 0.72F), 0.045F);
    const float radius = 0.04F * item.size;
    for (int k = 0; k < 18; ++k) {
        const float angle = 2 * math::PI * static_cast<float>(k) / 18;
        const Vec3 at = item.at(0.15F * std::cos(angle), 0.86F + 0.15F * std::sin(angle));
        item.context.draw_ball(item.colour, BallFinish::Solid, at.x, at.y, at.z, radius);
        item.context.capsule_shadows.push_back({at, radius, at, radius, item.context.ground_height});
    }
    item.stroke(item.dark, item.at(0, 0.25F), item.at(0.16F, 0.25F), 0.04F);
    item.stroke(item.dark, item.at(0, 0.38F), item.at(0.12F, 0.38F), 0.04F);
}

void draw_bottle(const Item& item) {
    item.stroke(item.colour, item.at(0, 0.14F), item.at(0, 0.52F), 0.15F);
    item.stroke(item.colour, item.at(0, 0.56F), item.at(0, 0.8F), 0.06F, 0.05F);
    item.stroke(colour::rgb(156, 112, 76), item.at(0, 0.8F), item.at(0, 0.86F), 0.055F);
    item.stroke(PAPER, item.at(0.1F, 0.25F), item.at(0.1F, 0.42F), 0.03F);
}

void draw_chest(const Item& item) {
    constexpr float HALF = 0.34F;
    item.box(item.colour, -HALF, -0.7F * HALF, 0, HALF, 0.7F * HALF, HALF);
    const Vec3 lid{item.x, item.y, item.base + 1.05F * HALF * item.size};
    const Vec3 end{HALF * item.size, 0, 0};
    item.stroke(item.dark, lid - end, lid + end, 0.66F * HALF);
    item.box(colour::rgb(240, 206, 96), -0.05F, 0.7F * HALF, 0.65F * HALF, 0.05F, 0.78F * HALF, 1.1F * HALF);
}

void draw_scroll(const Item& item) {
    constexpr float HEIGHT = 0.42F;
    item.stroke(PAPER, item.at(-0.3F, HEIGHT), item.at(0.3F, HEIGHT), 0.12F);
    for (const float side : {-1.0F, 1.0F}) {
        item.stroke(item.colour, item.at(0.33F * side, HEIGHT), item.at(0.363F * side, HEIGHT), 0.14F);
    }
    item.stroke(colour::rgb(196, 72, 62), item.at(-0.04F, HEIGHT), item.at(0.04F, HEIGHT), 0.13F);
}

void draw_fruit(const Item& item) {
    item.stroke(item.colour, item.at(0, 0.3F), item.at(0, 0.38F), 0.22F, 0.2F);
    item.stroke(colour::rgb(92, 70, 52), item.at(0, 0.56F), item.at(0.03F, 0.68F), 0.02F, 0.015F);
    item.stroke(colour::rgb(100, 126, 78), item.at(0.04F, 0.64F), item.at(0.16F, 0.7F), 0.04F, 0.015F);
}

void draw_mug(const Item& item) {
    item.stroke(item.colour, item.at(0, 0.14F), item.at(0, 0.44F), 0.16F);
    item.stroke(colour::rgb(250, 244, 226), item.at(0, 0.5F), item.at(0, 0.52F), 0.14F);
    const Vec3 grip = item.at(0.28F, 0.32F);
    item.stroke(item.dark, item.at(0.18F, 0.4F), grip, 0.03F);
    item.stroke(item.dark, grip, item.at(0.18F, 0.22F), 0.03F);
}

void draw_book(const Item& item) {
    item.box(PAPER, -0.28F, -0.2F, 0.2F, 0.28F, 0.2F, 0.3F);
    item.box(item.colour, -0.31F, -0.23F, 0.3F, 0.31F, 0.23F, 0.34F);
    item.box(item.dark, -0.31F, -0.23F, 0.16F, 0.31F, 0.23F, 0.2F);
}

// The seam of a plain ball shows that it turns; a skin does so by itself.
void draw_toy_ball(const Item& item) {
    const Vec3 centre = item.at(0, 0.2F);
    item.context.draw_ball(item.colour, BallFinish::Gloss, centre.x, centre.y, centre.z, 0.2F * item.size);
    if (item.context.skin && item.context.skin->key_colour == item.colour) return;
    const float radius = 0.15F * item.size;
    for (int k = 0; k < 14; ++k) {
        const float angle = item.angle + 2 * math::PI * static_cast<float>(k) / 14;
        item.context.plot_point(PAPER | colour::OPAQUE, centre.x + radius * std::cos(angle), centre.y + radius,
                                centre.z + radius * std::sin(angle));
    }
}

constexpr auto ITEMS = table_by_kind<ItemKind::ball, void (*)(const Item&)>({
    {ItemKind::key, draw_key}, {ItemKind::bottle, draw_bottle}, {ItemKind::chest, draw_chest},
    {ItemKind::scroll, draw_scroll}, {ItemKind::fruit, draw_fruit}, {ItemKind::mug, draw_mug},
    {ItemKind::book, draw_book}, {ItemKind::ball, draw_toy_ball},
});

} // namespace

namespace cart_render {

float item_size(const ActorView& view) { return std::fmax(2 * view.scale, 0.5F); }

void draw_actor_item(const ActorView& view) {
    if (view.entity.variant >= ITEMS.size()) return;
    const bool on_the_ground = view.entity.role == EntityRole::ball;
    const float angle = 1.8F * (view.time + view.actor.phase_angle);
    ITEMS[view.entity.variant]({.context = view.context,
                                .x = view.x,
                                .y = view.y,
                                .base = on_the_ground ? view.base : view.base + 0.3F + 0.08F * view.bob,
                                .size = item_size(view),
                                .angle = angle,
                                .way = {std::cos(angle), std::sin(angle)},
                                .colour = view.colour,
                                .dark = colour::scaled(view.colour, 0.62F)});
}

} // namespace cart_render
