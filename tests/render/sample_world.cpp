/*
 * Builds a small scene and runs it through the passes of the renderer in their working order.
 * bake_sample_world paints the ground, the house and the things once and keeps the result;
 * draw_sample_frame puts that back and adds people, shadows, ink and marks for a given time. The
 * two people queue capsule shadows while they are drawn, which become visible when the frame
 * flushes and applies them. The pictures depend on the camera and the time passed in, so the same
 * input can be drawn again and compared.
 */
#include "tests/render/sample_world.h"

#include "engine/render/ball_chain.h"
#include "engine/render/colour.h"
#include "engine/render/ground_trace.h"
#include "engine/render/math.h"
#include "engine/render/screen_passes.h"

#include <cmath>

namespace {

constexpr uint32_t GRASS = colour::rgb(124, 146, 82);
constexpr uint32_t PATH = colour::rgb(196, 168, 122);
constexpr uint32_t PLASTER = colour::rgb(226, 206, 170);
constexpr uint32_t TILES = colour::rgb(186, 92, 66);
constexpr uint32_t OAK = colour::rgb(132, 94, 62);
constexpr std::array<uint32_t, 3> LEAVES = {colour::rgb(100, 126, 78), colour::rgb(146, 162, 112),
                                            colour::rgb(58, 84, 62)};
constexpr uint32_t SKIN = colour::rgb(226, 176, 136);
constexpr uint32_t COAT = colour::rgb(62, 108, 168);
constexpr uint32_t YELLOW = colour::rgb(255, 224, 96);

// Shared by the pole, the glow on the ground and the ball of light, which have to line up.
constexpr Vec2 LAMP = {4, 5};
constexpr Vec2 HIDDEN = {-7, -6.5F}; // behind the house

void paint_ground(RenderContext& context) {
    const Ramp grass = shade_ramp(GRASS);
    const Ramp path = shade_ramp(PATH);
    for (int row = 0; row < FRAME_HEIGHT; ++row) {
        const GroundRow ground(context, row);
        for (int column = 0; column < FRAME_WIDTH; ++column) {
            const Vec2 at = ground.at(column);
            if (length(at) > 22) continue; // paper shows around the world
            // The path winds about x = 5 with a half width of 1.4.
            const bool on_path = std::abs(at.x - 5 - std::sin(at.y * 0.3F)) < 1.4F;
            // Noise between 0 and 1 gives 2.3 to 3.7, which rounds to the steps 2, 3 and 4 of the
            // ramp.
            const int shade = num::to_i32(std::round(2.3F + 1.4F * math::value_noise(at.x * 0.7F, at.y * 0.7F)));
            const auto pixel = static_cast<size_t>(row * FRAME_WIDTH + column);
            context.frame_colour[pixel] = shade_of(on_path ? path : grass, shade);
            context.frame_depth[pixel] = context.project(at.x, at.y, 0).depth;
            context.material_ids[pixel] = on_path ? 0 : MATERIAL_GRASS;
            context.receiver_mask[pixel] = 1;
        }
    }
}

void paint_house(RenderContext& context) {
    context.draw_box(PLASTER, -6, -5, 0, 0, 0, 4, 1);
    for (int i = 0; i < 6; ++i) {
        // Six slabs make a stepped roof. The first overhangs the walls by 0.5, from x = -6.5 to
        // 0.5; the last has an inset of 2.25 and runs from -3.75 to -2.25. Each begins at the
        // height where the one below it ends.
        const float inset = 0.55F * static_cast<float>(i) - 0.5F;
        const float z = 4 + 0.4F * static_cast<float>(i);
        context.draw_box(TILES, -6 + inset, -5.5F, z, -inset, 0.5F, z + 0.4F, 2);
    }
    context.draw_box(OAK, -3.6F, 0, 0, -2.4F, 0.1F, 2.2F, 3);
    for (int i = 0; i < 12; ++i) {
        const float t = static_cast<float>(i) / 11;
        // Two rows of blobs, half a unit outside the walls at y = 0 and x = 0, make the shadow at
        // the foot of the house.
        context.cast_shadow_blob(1, -6 + 6 * t, 0.5F, 3, 1.6F, 0.6F);
        context.cast_shadow_blob(1, 0.5F, -5 + 5 * t, 3, 1.6F, 0.6F);
    }
}

void paint_things(RenderContext& context) {
    // The radius is 0.6 at both ends and 0.85 halfway up.
    const auto barrel = [](float t) { return 0.6F + 0.25F * std::sin(t * math::PI); };
    for (const Vec2 at : {Vec2{1.6F, -1}, {2.4F, 0.2F}, {1.2F, 0.8F}}) {
        context.draw_lathe(OAK, 3, barrel, at.x, at.y, 0, 1.5F);
        context.cast_shadow_blob(2, at.x, at.y, 0, 0.9F, 0.3F);
    }
    context.draw_lathe(colour::rgb(70, 72, 80), NO_MATERIAL, [](float) { return 0.12F; }, LAMP.x, LAMP.y, 0, 3.4F);
    int seed = 100;
    for (const Vec2 at : {Vec2{10, -4}, {-9, 6}, {11, 8}, {-3, 11}}) {
        context.draw_tree_limbs(at.x, at.y, 1);
        context.draw_foliage(150, seed, LEAVES, at.x, at.y, 1);
        // Gives the four trees the seeds 100, 300, 500 and 700, so that their leaves differ.
        seed += 200;
    }
}

void draw_person(RenderContext& context, Vec2 at, float stride) {
    const auto limb = [&](uint32_t colour, Vec3 from, Vec3 to, float radius) {
        const Vec3 foot = {at.x, at.y, 0};
        draw_ball_chain(context, colour, BallFinish::Matte, foot + from, foot + to, radius, radius);
        // Queued with the same ends and radius as the limb just drawn, so the shadow keeps to the
        // pose. It reaches the frame after flush_capsule_shadows.
        context.capsule_shadows.push_back({foot + from, radius, foot + to, radius});
    };
    // The legs swing by the same amount in opposite directions, up to half a unit.
    const float step = 0.5F * std::sin(stride);
    limb(OAK, {step, 0.2F, 0.1F}, {0, 0.2F, 1}, 0.17F);
    limb(OAK, {-step, -0.2F, 0.1F}, {0, -0.2F, 1}, 0.17F);
    limb(COAT, {0, 0, 1.1F}, {0, 0, 1.8F}, 0.38F);
    limb(SKIN, {0, 0, 2.45F}, {0, 0, 2.5F}, 0.36F);
}

} // namespace

void bake_sample_world(RenderContext& context) {
    context.clear();
    paint_ground(context);
    // Has to run while the frame holds nothing but ground; the same goes for the copy of the
    // depths on the next line.
    context.scatter_glints();
    context.ground_depth = context.frame_depth;
    paint_house(context);
    paint_things(context);
    // Needs the house and the things in place, since they are what darkens the ground beside them.
    context.apply_ambient_occlusion();
    // Copied now because apply_ground_shadows leaves shadow_mask empty.
    context.baked_shadow_mask = context.shadow_mask;
    context.apply_ground_shadows();
    context.keep_baked_world();
}

void draw_sample_people(RenderContext& context, float time) {
    draw_person(context, {5.5F, 1.5F}, 6 * time);
    draw_person(context, HIDDEN, 0);
    context.draw_glow_pool(LAMP.x, LAMP.y, 3.45F);
    // The ball reaches down to 3.2 and so hides the top of the pole at 3.4.
    context.draw_ball(YELLOW, BallFinish::Gloss, LAMP.x, LAMP.y, 3.6F, 0.4F);
}

void draw_sample_marks(RenderContext& context, float time) {
    context.draw_overhead_bubble(HIDDEN.x, HIDDEN.y, 0, 9, 18, colour::rgb(244, 98, 86));
    const Projected head = context.project(5.5F, 1.5F, 3.2F);
    context.draw_arrow_marker(head.x, head.y, time);
}

void draw_sample_frame(RenderContext& context, float time) {
    context.show_baked_world();
    context.draw_animated_sprites(time);
    context.draw_glints(time);
    // Taken after the sprites and glints and before the people, so it tells what can stand in
    // front of a person without including the people themselves.
    context.cover_depth = context.frame_depth;
    draw_sample_people(context, time);
    // Fills shadow_mask from the queued limbs, so it must follow the people and precede
    // apply_static_shadows, which uses the mask up.
    context.flush_capsule_shadows();
    context.apply_static_shadows();
    context.apply_rim_and_ink();
    // Drawn last, so that neither shadows nor ink touch the marks.
    draw_sample_marks(context, time);
}
