/*
 * Sets up a small scene that uses the stack engine from end to end, and draws it for a given yaw
 * and time. The constructor builds the voxel models, bakes each into 16 turned sprites under one
 * light, and paints the ground with its shadows. draw then works from back to front: ground,
 * things sorted by depth, effects, particles, and weather over everything. The light is baked into
 * the sprites, so another light needs another SampleStack.
 */
#include "tests/stack_engine/sample_stack.h"

#include "engine/render/colour.h"
#include "engine/stack_engine/cars.h"
#include "engine/stack_engine/draw.h"

#include <algorithm>
#include <cmath>

namespace {

using colour::pixel;

// Shared by the baked sprites, the camera and the headlights. If they differed, the sprites would
// be tilted differently from the ground they stand on.
constexpr float PITCH = 0.74F;
// One frame for each 22.5 degrees, so a thing is shown at most 11.25 degrees off its true heading.
constexpr uint32_t FRAMES = 16;

StackModel build_house() {
    StackModel house(40, 34, 40);
    house.fill_box(3, 3, 0, 37, 31, 20, pixel(206, 178, 140), 0);
    for (const uint32_t x : {8U, 26U}) {
        // The windows and the door replace wall voxels, so they must come after the walls. Columns
        // 8 to 13 and 26 to 31 mirror each other about the middle of the house, x = 20.
        house.fill_box(x, 3, 8, x + 6, 4, 15, pixel(255, 214, 120), 1);
        house.fill_box(x, 30, 8, x + 6, 31, 15, pixel(255, 214, 120), 1);
    }
    house.fill_box(17, 30, 0, 23, 31, 12, pixel(110, 70, 48), 0);
    // The roof starts 40 by 34 voxels wide, 3 beyond the walls on every side, and narrows to 32 by
    // 4 at the ridge.
    house.fill_loft(20, 36, pixel(178, 74, 60), {20, 17, 20, 17}, {20, 17, 16, 2}, 0.0F, 0);
    house.darken_grid_lines(0, 0, 20, 40, 34, 36, 0, 0, 4, 200);
    // Rounding takes voxels away, so it comes before finalize, which derives normals and shade
    // from the solid ones.
    house.round_corners(2);
    house.finalize();
    house.weather(true, 0.8F);
    return house;
}

StackModel build_tree(uint8_t dust) {
    StackModel tree(34, 34, 46);
    tree.fill_capsule({17, 17, 0}, {18, 16, 24}, pixel(104, 74, 52), 3.0F, 1.8F, 0);
    // The crown is centred at height 29 with a radius of 12, so it reaches from 17 to 41, and the
    // trunk's end at 24 is hidden inside.
    tree.fill_foliage(pixel(44, 92, 58), pixel(72, 134, 66), pixel(128, 180, 80), 17, 17, 29, 12, 12, 12, 7);
    tree.finalize();
    tree.dust_tops(dust);
    return tree;
}

StackModel build_tower() {
    StackModel tower(28, 28, 60);
    tower.fill_cylinder(0, 40, pixel(168, 168, 180), 13.5F, 13.5F, 11, 0);
    tower.fill_box(12, 0, 24, 16, 28, 32, pixel(255, 224, 140), 1);
    // The box of light runs through the whole tower. This narrower cylinder overwrites its inside
    // with stone and leaves the glow just outside radius 9.5, on two opposite faces. The order of
    // the fills matters.
    tower.fill_cylinder(2, 38, pixel(168, 168, 180), 13.5F, 13.5F, 9.5F, 0);
    tower.fill_cone(40, 58, pixel(70, 90, 150), 13.5F, 13.5F, 13, 0.5F, 0);
    tower.finalize();
    return tower;
}

} // namespace

// The lit, half and dark factors are out of 256, so 284 brightens a colour and 172 darkens it. The
// tint keeps its default, and the low glow makes draw choose the sunset weather.
StackLight sample_daylight() {
    return {.light_x = 0.58F, .light_y = -0.44F, .light_z = 0.68F, .shadow_x = 0.78F, .shadow_y = 0.32F,
            .lit_r = 284, .lit_g = 280, .lit_b = 258, .half_r = 248, .half_g = 248, .half_b = 248,
            .dark_r = 172, .dark_g = 180, .dark_b = 216, .glow = 0.12F, .shadow_shade = 158,
            .outline_color = 0xFF261C1A, .edge_ink = 0xFF3E2E2A, .top_add_r = 8, .top_add_g = 13, .top_add_b = 22,
            .bounce_add_r = 18, .bounce_add_g = 15, .bounce_add_b = 10, .fog = 0xFFDEC098, .cloud_shadows = true};
}

// The tint darkens the ground to about half, and more so in red than in blue; the sprites get
// their night colours from the lower factors instead. The full glow also makes draw choose the
// night weather.
StackLight sample_night() {
    return {.light_x = 0.45F, .light_y = -0.55F, .light_z = 0.7F, .shadow_x = 0.55F, .shadow_y = 0.3F,
            .lit_r = 215, .lit_g = 224, .lit_b = 268, .half_r = 152, .half_g = 162, .half_b = 212,
            .dark_r = 98, .dark_g = 108, .dark_b = 158, .glow = 1.0F, .shadow_shade = 138,
            .outline_color = 0xFF1C0E0E, .edge_ink = 0xFF301A18, .top_add_r = 6, .top_add_g = 10, .top_add_b = 22,
            .bounce_add_r = 12, .bounce_add_g = 9, .bounce_add_b = 18, .fog = 0xFF341A14,
            .tint_r = 132, .tint_g = 144, .tint_b = 186};
}

SampleStack::SampleStack(const StackLight& look) : light(look) {
    BakeTarget target(220, 220);
    const uint32_t red = pixel(236, 62, 68);
    // The order matters, because things refer to models by their place in this list. The entity
    // builder returns an optional, and it is dereferenced unchecked: the kinds used here must be
    // ones that have a model.
    const StackModel built[] = {build_house(),
                                build_tree(0),
                                build_tree(1),
                                build_tower(),
                                stack_engine::build_car_model(red, pixel(250, 250, 250), pixel(40, 40, 52)),
                                *stack_engine::build_entity_model(2, 0, pixel(80, 200, 240)),
                                *stack_engine::build_entity_model(4, 0, pixel(190, 140, 80)),
                                *stack_engine::build_entity_model(5, 0, pixel(120, 210, 90)),
                                *stack_engine::build_entity_model(9, 0, pixel(220, 70, 70)),
                                *stack_engine::build_entity_model(11, 0, pixel(200, 150, 100))};
    for (const StackModel& model : built) {
        models.push_back(stack_engine::bake_rotations(model, FRAMES, light, PITCH, true, true, target));
    }
    // Each entry gives the model's index, then x, z and yaw. Index 4 is the car and 3 the tower,
    // which draw treats specially.
    things = {{0, -80, -60, 0}, {0, 40, -90, 0.8F}, {3, -10, -50, 0}, {1, -130, 10, 0}, {1, 90, -40, 1},
              {2, 130, -90, 2}, {1, 150, 10, 3}, {4, -60, 10, 0}, {4, -15, 15, 0.8F}, {4, 30, 10, 1.6F},
              {4, 75, 15, 2.4F}, {4, 115, 50, 4}, {5, -110, 50, 0}, {6, -80, 55, 0.4F}, {7, -50, 50, 0},
              {8, -20, 55, 0}, {9, 15, 50, 0}, {9, 50, 55, 2.5F}};
    for (uint32_t row = 0; row < ground.size; ++row) {
        for (uint32_t column = 0; column < ground.size; ++column) {
            const uint32_t cell = row * ground.size + column;
            if (row >= 166 && row < 200) {
                ground.paint[cell] = pixel(60, 130, 180);
                // Three stretches of water side by side, one for each moving kind. The road below
                // changes the colour alone and stays plain ground.
                ground.kinds[cell] = static_cast<uint8_t>(column < 100 ? 1 : column < 150 ? 2 : 3);
            } else if (row >= 124 && row < 142) {
                ground.paint[cell] = pixel(120, 116, 122);
            }
        }
    }
    // Stamped after the painting, which would otherwise cover the shadows, and before the copy,
    // because render shows display and stamping changes paint.
    for (const Thing& thing : things) ground.stamp_shadow(thing.x, thing.z, 18, 14, 0.5F);
    ground.display = ground.paint;
}

void SampleStack::draw(Canvas& canvas, float yaw, float time) const {
    constexpr float TURN = 6.2831855F;
    const StackCamera camera{.yaw = yaw, .squash = PITCH, .screen_x = 180, .screen_y = 151.2F};
    ground.render(canvas, camera, time, light);

    std::vector<Thing> order = things;
    // What stands lower on the canvas is nearer and is drawn later, over the rest. The stable sort
    // keeps things of equal depth in their listed order, so they do not flicker.
    std::stable_sort(order.begin(), order.end(), [&](const Thing& a, const Thing& b) {
        return camera.project(a.x, a.z).y < camera.project(b.x, b.z).y;
    });
    for (const Thing& thing : order) {
        const Vec2 at = camera.project(thing.x, thing.z);
        const float turns = (thing.yaw + yaw) / TURN;
        // Taking away the floor brings any angle, negative ones too, into one turn. A yaw of 0.8
        // is 0.127 turns, which gives 2.04 and frame 2. Just short of a full turn the rounding
        // gives 16, and the remainder makes it frame 0.
        const auto frame = static_cast<size_t>(std::lround((turns - std::floor(turns)) * FRAMES)) % FRAMES;
        const BakedSprite& sprite = models[thing.model].frames[frame];
        const auto x = static_cast<int32_t>(std::lround(at.x));
        const auto y = static_cast<int32_t>(std::lround(at.y));
        // Comes before the sprite, so that the car covers its own reflection where they meet.
        if (thing.model == 4) sprite.draw_reflection(canvas, x, time, y, 120);
        sprite.draw(canvas, x, y, light.shadow_shade);
        if (thing.model == 4) {
            const float heading = thing.yaw + yaw;
            // The beam starts 14 units ahead of the car. At heading 0 this is 14 * 0.74 = 10.36
            // pixels up the canvas, since the vertical part is squashed like the ground.
            stack_engine::draw_headlight(canvas, at.x + 14 * std::sin(heading), at.y - 14 * PITCH * std::cos(heading),
                                         std::sin(heading), -PITCH * std::cos(heading), light.glow * 0.6F);
        }
        // Added right after the tower, so it also lights what stands behind, while things nearer
        // to the camera are drawn over it.
        if (thing.model == 3) stack_engine::add_glow_ellipse(canvas, x, y, 0.35F * light.glow, 34, 24, 0x60C6FF);
    }
    for (uint8_t kind = 0; kind < 6; ++kind) {
        for (const float age : {0.0F, 1.0F, 2.0F}) {
            // One column for each kind and one row for each age, with 1, 0.6 and 0.2 of the life
            // left. The fixed seed keeps the picture the same each time.
            stack_engine::draw_effect({.x = -100 + 36.0F * static_cast<float>(kind), .z = 78 + 14 * age,
                                       .life = 1 - 0.4F * age, .life_max = 1, .size = 8,
                                       .colour = pixel(210, 150, 120), .seed = 11, .kind = kind},
                                      canvas, camera);
        }
    }
    for (int i = 0; i < 8; ++i) {
        const auto age = static_cast<float>(i);
        // The lives run from 0 to 0.7 of 0.8. The first particle is still visible, because size
        // shrinks to 0.45 of itself and not to nothing.
        stack_engine::draw_particle({.x = 120 + 6 * age, .z = 90, .height = 3 * age, .life = 0.1F * age,
                                     .life_max = 0.8F, .size = 3, .colour = pixel(255, 200, 90),
                                     .outlined = i % 2 == 0},
                                    canvas, camera);
    }
    stack_engine::draw_weather(canvas, light.glow > 0.5F ? TimeOfDay::night : TimeOfDay::sunset, time);
}
