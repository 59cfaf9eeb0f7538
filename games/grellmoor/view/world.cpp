/*
 * Paints what stands in the kingdom, and its animals, into the pixel core. draw_world walks the
 * kingdom's lists, skips whatever is too far from the middle of the view and hands the rest to one
 * painter per kind. The painters only read the kingdom: movement is worked out afresh in each
 * frame from its time and from the timers of the things themselves. Each picture or pixel goes to
 * the core with a layer number, and fires and rifts also add a light to the scene. A site under
 * construction is drawn on top of whatever already stands there.
 */
#include "engine/base/number.h"
#include "games/grellmoor/view/view.h"

#include <algorithm>

namespace grellmoor::render {

namespace {

using math::PI;

// What stands farther than this from the middle of the view is not drawn.
constexpr float SITE_RANGE = 240;
// Distances are measured to a thing's own x, and from_centre puts the middle 180 pixels right of
// the camera. A range of 230 thus leaves 50 pixels beyond that, which has to cover half the width
// of a tree, or crowns would pop in at the edge.
constexpr float TREE_RANGE = 230;
constexpr float ANIMAL_RANGE = 200;

constexpr uint32_t STONE = 0x686A72;
constexpr uint32_t CHARRED_WOOD = 0x3A2414;
constexpr uint32_t DARK_WOOD = 0x5C3A1E;
constexpr uint32_t WOOD = 0x7E5430;
constexpr uint32_t LIGHT_WOOD = 0xA67A48;

// Rounds down on both sides of zero, so -0.5 becomes -1 and a thing that moves across zero keeps
// an even step.
int32_t floored(float value) { return num::to_i32(num::floor(value)); }

void fill(Scene& scene, int32_t x, int32_t y, int32_t w, int32_t h, uint32_t colour, BevelProfile profile,
          uint8_t layer) {
    scene.core.fill_bevel_rect(x, y, w, h, colour, profile, layer, 0, 0);
}

// --- Constructions ---

// Poles to both sides, a beam on top and, until the slice is solid, a brace across.
void draw_scaffold(Scene& scene, float x, float top, int32_t height, int32_t width, bool braced) {
    // The poles stand two pixels outside the structure and the beam reaches one pixel past each.
    // For x = 100 and a width of 20, half is 12: poles at 88 and 112, and a beam of 27 pixels from
    // 87 to 113.
    const float half = static_cast<float>(width + 4) / 2;
    const int32_t left = floored(x - half);
    const int32_t row = floored(top);
    fill(scene, left, row, 1, height, WOOD, BevelProfile::Flat, 135);
    fill(scene, floored(x + half), row, 1, height, WOOD, BevelProfile::Flat, 135);
    fill(scene, left - 1, row, width + 7, 1, LIGHT_WOOD, BevelProfile::Flat, 135);
    if (braced) draw_stroke(scene, DARK_WOOD, 135, {x - half, top + static_cast<float>(height)}, {x + half, top});
}

// Asks only for a working builder within 30 pixels, not which site he works on, so one at a close
// neighbour counts too.
bool builder_at_work(const Kingdom& kingdom, float x) {
    return std::ranges::any_of(kingdom.subjects, [x](const Subject& subject) {
        return subject.present && subject.role == SubjectRole::Builder && subject.state == SubjectState::Work &&
               std::fabs(subject.x - x) < 30;
    });
}

// Segments, plan rows and slices belong together by index, so the work must not have more segments
// than the plan has rows or the art has slices. Rows are measured downwards from the top of the
// finished structure.
void draw_construction(Scene& scene, float x, Structure structure, const Construction& work) {
    const StructurePlan& plan = plan_of(structure);
    const std::vector<BuildSlice>& slices = scene.art[structure].slices;
    const auto width = static_cast<int32_t>(plan.width);
    const float top_of_all = GROUND_Y - static_cast<float>(plan.height);
    const float time = scene.kingdom.time;

    for (size_t i = 0; i < work.segments.size(); ++i) {
        const BuildSegment& segment = work.segments[i];
        // Slices that haven't begun yet are left out, so the structure appears piece by piece as
        // elapsed passes each start.
        if (segment.start > work.elapsed) continue;
        const float t = num::clamp((work.elapsed - segment.start) / 0.3F, 0.0F, 1.0F);
        const int32_t height = plan.rows[i].bottom - plan.rows[i].top;
        // A new slice drops in from 12 pixels above and slows down as it lands. Halfway, 0.15
        // after its start, t is 0.5 and it is 3 pixels too high; from 0.3 on it rests in its row.
        const float above = 12 * (1 - t) * (1 - t);
        const float top = top_of_all + static_cast<float>(plan.rows[i].top) - above;
        const float bottom = top + static_cast<float>(height);
        // The flash of a finished slice also stretches it upwards from its lower edge: a flash of
        // 0.2 gives a scale of 1.1.
        if (segment.done) {
            draw_sprite(scene, slices[i].finished, x, bottom,
                        {.flash = 2 * segment.flash, .scale_y = 1 + 0.5F * segment.flash, .layer = 136});
        } else if (t > 0.45F || floored(time * 30) % 2 == 0) {
            // During the first 0.45 of the drop the scaffold blinks, on and off for a thirtieth of
            // the time unit each; after that it stays.
            draw_sprite(scene, slices[i].scaffold, x, bottom, {.layer = 137});
        }
        draw_scaffold(scene, x, top, height, width, !segment.done);
    }

    // A hammer calls for builders.
    if (work.elapsed > 0.6F && !builder_at_work(scene.kingdom, x)) {
        // The lower edge of the hammer floats 8 to 12 pixels above the height of the finished
        // structure, however little of it is built.
        draw_sprite(scene, scene.art[Sprite::Hammer], x, top_of_all - 10 + 2 * std::sin(time * 3),
                    {.outline = 0x1A1410, .layer = 110});
    }
}

// --- Rifts and camps ---

void draw_rift(Scene& scene, float x, uint32_t pending) {
    const float time = scene.kingdom.time;
    // At night, or with anything pending, the rift shines fully; otherwise sparks, motes and light
    // all drop to 0.4 together.
    const float glow = is_night(scene.kingdom.clock) || pending != 0 ? 1.0F : 0.4F;
    draw_sprite(scene, scene.art.rift, x, GROUND_Y, {.layer = 142});
    // The motes circle without any stored state, as angle and radius follow from k and the time.
    // Radii run from 4 to 19.6 in seven rings. Every sixth mote is a spark, and since 6 and 7
    // share no factor, the seven sparks (k = 0, 6, up to 36) fall into seven different rings.
    for (int32_t k = 0; k < 40; ++k) {
        const float angle = 0.9F * static_cast<float>(k) + time * (0.8F + 0.25F * static_cast<float>(k % 5));
        const float radius = 4 + 2.6F * static_cast<float>(k % 7);
        const bool spark = k % 6 == 0;
        scene.core.plot(num::to_i32(x + 0.9F * radius * std::cos(angle)), num::to_i32(170 + radius * std::sin(angle)),
                        {.albedo = spark ? 0xFF5A7AU : k % 2 == 1 ? 0x30203CU : 0x4A3058U,
                         .layer = 141,
                         .emission = num::to_u8((spark ? 160 : 60) * glow)});
    }
    add_light(scene, Lamp::Rift, x, 172, glow);
}

void draw_camp(Scene& scene, float x) {
    // x is the place of the fire, not of the tent sprite, which stands 26 pixels to the left.
    draw_sprite(scene, scene.art.camp, x - 26, GROUND_Y, {.layer = 140});
    for (int32_t k = 0; k < 5; ++k) {
        // Stones 2.5 pixels apart are floored one by one: for x = 100 they start at 95, 97, 100,
        // 102 and 105.
        fill(scene, floored(x - 5 + 2.5F * static_cast<float>(k)), 194, 2, 2, STONE, BevelProfile::Dome, 139);
    }
    draw_embers(scene, x, 194, 0.7F, 138);
    add_light(scene, Lamp::CampFire, x, 190);
}

// --- Trees ---

// A mark, and a notch for every blow of the axe.
void draw_mark(Scene& scene, const Tree& tree, float x) {
    const float scale = 1 + 1.2F * tree.mark_pop;
    draw_sprite(scene, scene.art[Sprite::Mark], x, 187, {.scale_x = scale, .scale_y = scale, .layer = 146});
    // tree.chops counts the blows still to come, so a tree that takes 4 and has 1 left shows 3
    // notches. A negative rest counts as 0, and with more left than a full tree takes, the loop
    // draws nothing.
    const int32_t chopped = full_chops(tree.art) - std::max(tree.chops, 0);
    for (int32_t k = 0; k < std::min(chopped, 6); ++k) {
        scene.core.plot(num::to_i32(tree.x - 3 + static_cast<float>(k)), 192, {.albedo = 0xC8A06A, .layer = 147});
    }
}

void draw_standing_tree(Scene& scene, const Tree& tree, const BlitOptions& crown_options) {
    const TreeArt& art = scene.art.trees[tree.art];
    const float time = scene.kingdom.time;
    // The tree's x shifts the phase, so that neighbours don't sway in step.
    const float sway = std::sin(tree.x * 0.05F + time * 0.9F);
    // A blow rattles the tree by whole pixels, less and less as shake_time runs out: 0.5 gives up
    // to 3 pixels. The trunk takes half of it and the crown all.
    const float shake = tree.shake_time > 0 ? std::round(std::sin(time * 70) * tree.shake_time * 6) : 0;
    const float trunk_x = tree.x + 0.5F * shake;
    // The crown starts 12 pixels below the trunk's height so that the two overlap: with a trunk of
    // 40 its lower edge is 28 above the ground.
    const float crown_y = GROUND_Y - (static_cast<float>(trunk_height(tree.art)) - 12);
    draw_sprite(scene, art.trunk, trunk_x, GROUND_Y, {.layer = 150});
    draw_sprite(scene, art.crown, tree.x + 0.8F * sway + shake, crown_y, crown_options);
    if (tree.marked) draw_mark(scene, tree, trunk_x);
}

// It tips over, then sinks into the ground and darkens.
void draw_falling_tree(Scene& scene, const Tree& tree, BlitOptions crown_options) {
    // Needs tree.fall to be set, as draw_trees checks. The crown options are a copy because the
    // brightness changes here.
    const TreeArt& art = scene.art.trees[tree.art];
    const float tipped = num::clamp(tree.fall->time / 1.05F, 0.0F, 1.0F);
    const float sunk = num::clamp((tree.fall->time - 1.05F) / 1.1F, 0.0F, 1.0F);
    // Squaring makes the fall start slowly and speed up. Half the tipping time gives a quarter of
    // the final 86.4 degrees, so 21.6; side decides the direction.
    const float angle = tree.fall->side * tipped * tipped * (PI / 2) * 0.96F;
    const float root_y = GROUND_Y + 10 * sunk;
    const float height = static_cast<float>(trunk_height(tree.art)) - 12;
    crown_options.brightness = 1 - 0.6F * sunk;
    draw_turned(scene, art.trunk, tree.x, root_y, angle, {.brightness = crown_options.brightness, .layer = 150});
    // The crown is a sprite of its own, so its foot has to be carried around the root. At angle 0
    // this gives the same height as in draw_standing_tree, so the crown doesn't jump up or down
    // when the fall begins.
    draw_turned(scene, art.crown, tree.x + height * std::sin(angle), root_y - height * std::cos(angle), angle,
                crown_options);
}

void draw_trees(Scene& scene) {
    const std::vector<Tree>& trees = scene.kingdom.trees;
    // The depth of a crown comes from the index in the whole list, not from a count of the visible
    // trees. Otherwise crowns would swap depths whenever a tree scrolled out of view.
    for (size_t i = 0; i < trees.size(); ++i) {
        const Tree& tree = trees[i];
        if (!tree.present || !(scene.from_centre(tree.x) < TREE_RANGE)) continue;
        // Neighbours stand at different depths, so that their crowns don't fight over pixels.
        const BlitOptions crown{.layer = static_cast<uint8_t>(150 + i % 3), .material = pixel_core::LEAFY};
        if (tree.fall) draw_falling_tree(scene, tree, crown);
        else draw_standing_tree(scene, tree, crown);
    }
}

// --- The keep ---

void draw_banner(Scene& scene) {
    const float time = scene.kingdom.time;
    const float wind = 0.8F * std::fabs(std::sin(time * 3));
    for (int32_t column = 0; column < 7; ++column) {
        // Each column moves up or down as a whole, by at most one pixel. The wave runs away from
        // the pole, and while wind is below 0.5 it rounds to 0 and the cloth hangs straight.
        const int32_t lower = num::round_to_i32(wind * std::sin(0.8F * static_cast<float>(column) - time * 5));
        for (int32_t row = 0; row < 9; ++row) {
            const bool emblem = column == 3 && row >= 2 && row <= 4;
            scene.core.plot(1631 + column, 163 + row + lower,
                            {.albedo = emblem ? 0xEEC244U : 0x2C5878U, .layer = 140});
        }
    }
}

// Where the ruler sits before there is a keep.
void draw_first_camp(Scene& scene) {
    // Stones, logs and banner have fixed world positions, while fire and light follow KEEP_X, so a
    // change of KEEP_X has to move these numbers too.
    for (const int32_t x : {1592, 1597, 1603, 1606}) fill(scene, x, 194, 3, 2, STONE, BevelProfile::Dome, 140);
    draw_stroke(scene, CHARRED_WOOD, 139, {1594, 194}, {1606, 192}, 1);
    draw_embers(scene, KEEP_X, 193, 2 * scene.kingdom.keep_flash + 1, 138);
    for (const int32_t x : {1574, 1618}) fill(scene, x, 193, 8, 3, DARK_WOOD, BevelProfile::Vertical, 140);
    draw_stroke(scene, CHARRED_WOOD, 140, {1630, GROUND_Y}, {1630, 162});
    draw_banner(scene);
    add_light(scene, Lamp::HearthFire, KEEP_X, 188);
}

void draw_brazier(Scene& scene, float x) {
    fill(scene, floored(x) - 2, 188, 5, 8, 0x494A54, BevelProfile::Framed, 139);
    draw_embers(scene, x, 187, 0.6F, 138);
    // The flames burn by day as well; only the light waits for the dark.
    if (is_dark(scene.kingdom.clock)) add_light(scene, Lamp::Brazier, x, 184);
}

void draw_keep(Scene& scene) {
    const Kingdom& kingdom = scene.kingdom;
    if (kingdom.keep_level == 0) {
        draw_first_camp(scene);
    } else {
        const Structure structure = keep_structure(kingdom.keep_level);
        // An upgrade makes the keep swell taller and a little narrower. A keep_flash of 0.2 gives
        // a pulse of 0.3, so 0.976 wide and 1.075 high; from 0.4 on the pulse stays at 0.6.
        const float pulse = std::fmin(1.5F * kingdom.keep_flash, 0.6F);
        draw_sprite(scene, scene.art[structure].sprite, KEEP_X, GROUND_Y,
                    {.flash = pulse, .scale_x = 1 - 0.08F * pulse, .scale_y = 1 + 0.25F * pulse, .layer = 141});
        const float beside = static_cast<float>(plan_of(structure).width) / 2 + 6;
        draw_brazier(scene, KEEP_X - beside);
        draw_brazier(scene, KEEP_X + beside);
    }
    if (kingdom.keep_build) {
        // keep_level still names what stands while the next level is being built, so the old keep,
        // or the first camp, remains visible behind the work.
        const auto next = static_cast<uint8_t>(kingdom.keep_level + 1);
        draw_construction(scene, KEEP_X, keep_structure(next), *kingdom.keep_build);
    }
}

// --- Walls and towers ---

void draw_stone(Scene& scene, int32_t x, int32_t rows) {
    // Normals that change across and down the stone make it look round under the lights. For three
    // columns the values before conversion are -105, -35 and 35.
    const auto normal = [](int32_t place, int32_t size) {
        return pixel_core::to_normal((static_cast<float>(place) / static_cast<float>(size) - 0.5F) * 210);
    };
    for (int32_t row = 0; row < rows; ++row) {
        for (int32_t column = 0; column < 3; ++column) {
            scene.core.plot(x + column, 196 - rows + row,
                            {.albedo = STONE,
                             .layer = 140,
                             .normal_x = normal(column, 3),
                             .normal_y = normal(row, rows)});
        }
    }
}

// A few stones and a flag, or the rubble of the wall that stood here.
void draw_wall_site(Scene& scene, const Wall& wall) {
    const int32_t count = wall.fallen ? 7 : 3;
    // The scatter is hashed from the wall's place, so the stones lie still from frame to frame and
    // yet differ between sites.
    const auto seed = static_cast<uint32_t>(floored(wall.x));
    for (int32_t i = 0; i < count; ++i) {
        // Spreads the stones over 16 pixels, whatever their number: 5.3 apart for three, 2.3 for
        // seven.
        const float place = static_cast<float>(i) * 16 / static_cast<float>(count);
        const float offset = 2 * unit_hash(seed + static_cast<uint32_t>(i));
        draw_stone(scene, floored(wall.x - 8 + place + offset), i % 2 == 0 ? 2 : 3);
    }
    if (wall.fallen) return;
    draw_stroke(scene, DARK_WOOD, 140, {wall.x, GROUND_Y}, {wall.x, 186});
    fill(scene, floored(wall.x) + 1, 186, 3, 2, 0xA0322C, BevelProfile::Flat, 140);
}

void draw_cracks(Scene& scene, float x) {
    for (int32_t k = 0; k < 4; ++k) {
        const auto step = static_cast<float>(4 * k);
        draw_stroke(scene, 0x07070A, 139, {x - 6 + step, 190 - step}, {x - 3 + step, 184 - step});
    }
}

void draw_standing_wall(Scene& scene, const Wall& wall) {
    const Structure structure = wall_structure(wall.level);
    const float shake = wall.hit_time > 0 ? std::round(1.5F * std::sin(scene.kingdom.time * 80)) : 0;
    // Damage darkens the wall: 30 of 120 points is a health of 0.25 and a brightness of 0.775, and
    // below one half cracks are added.
    const float health = static_cast<float>(wall.hp) / static_cast<float>(WALL_MAX_HP[wall.level]);
    draw_sprite(scene, scene.art[structure].sprite, wall.x + shake, GROUND_Y,
                {.flash = std::fmin(wall.hit_time, 0.12F), .brightness = 0.7F + 0.3F * health, .layer = 140});
    if (health < 0.5F) draw_cracks(scene, wall.x);

    // Only walls from level 3 on carry a torch, and here flames as well as light wait for the
    // dark. It stands 6 pixels from the middle, on the side opposite to wall.side.
    if (wall.level < 3 || !is_dark(scene.kingdom.clock)) return;
    const float torch_x = wall.x - 6 * wall.side;
    const float torch_y = GROUND_Y - static_cast<float>(plan_of(structure).height) - 4;
    draw_embers(scene, torch_x, torch_y, 0.5F, 138);
    add_light(scene, Lamp::WallTorch, torch_x, torch_y);
}

void draw_wall(Scene& scene, const Wall& wall) {
    if (wall.level == 0) draw_wall_site(scene, wall);
    else draw_standing_wall(scene, wall);
    // The work may be for a higher level than the one standing, so its look comes from
    // target_level.
    if (wall.build) draw_construction(scene, wall.x, wall_structure(wall.build->target_level), wall.build->work);
}

void draw_tower(Scene& scene, const Tower& tower) {
    if (tower.built) draw_sprite(scene, scene.art[Structure::Tower].sprite, tower.x, GROUND_Y, {.layer = 140});
    if (tower.build) draw_construction(scene, tower.x, Structure::Tower, *tower.build);
}

// --- The farm ---

// Green until it ripens, then wheat with golden tips.
void draw_crop(Scene& scene, int32_t x, float number) {
    const float growth = num::clamp(scene.kingdom.farm.growth, 0.0F, 1.0F);
    const int32_t height = num::to_i32(8 * growth);
    const float wind = std::sin(scene.kingdom.time * 1.5F + number);
    // The top row is included, so even a growth of 0 shows one pixel per stalk. At 0.5 the height
    // is 4 and each stalk has five pixels.
    for (int32_t j = 0; j <= height; ++j) {
        // Rows bend more the higher they are, while the foot stays put: at j = 8 a full wind gives
        // 1.33, rounded to 1 pixel.
        const int32_t sway = num::round_to_i32(static_cast<float>(j) / 6 * wind);
        const GPixel stalk{.albedo = growth < 0.7F ? 0x50783AU : j == height ? 0xE0C060U : 0x9A8040U,
                           .layer = 138,
                           .normal_y = -30,
                           .material = pixel_core::LEAFY};
        scene.core.plot(x + 1 + sway, 194 - j, stalk);
        scene.core.plot(x + 3 + sway, 195 - j, stalk);
    }
}

void draw_soil(Scene& scene, int32_t x, uint32_t colour, uint8_t layer) {
    for (int32_t i = 0; i < 4; ++i) scene.core.plot(x + i, 195, {.albedo = colour, .layer = layer});
}

void draw_farm(Scene& scene) {
    const Farm& farm = scene.kingdom.farm;
    if (farm.built) {
        // farm.x is not the middle of the house, which stands 14 pixels to the left; the
        // construction below uses the same offset, so the house doesn't jump when it is done. The
        // ten beds begin 8 pixels to the right, 5 apart and 4 wide, with a gap of one pixel.
        draw_sprite(scene, scene.art[Structure::Farm].sprite, farm.x - 14, GROUND_Y, {.layer = 140});
        for (int32_t k = 0; k < 10; ++k) {
            const int32_t x = floored(farm.x + 8 + static_cast<float>(5 * k));
            draw_soil(scene, x, 0x43301F, 139);
            draw_crop(scene, x, static_cast<float>(k));
        }
    } else {
        for (int32_t k = 0; k < 4; ++k) {
            draw_soil(scene, floored(farm.x - 10 + static_cast<float>(6 * k)), 0x62462C, 140);
        }
    }
    if (farm.build) draw_construction(scene, farm.x - 14, Structure::Farm, *farm.build);
}

// --- Stalls and the chest ---

void draw_stall(Scene& scene, const Stall& stall) {
    const auto tool = static_cast<size_t>(stall.tool);
    draw_sprite(scene, scene.art.stalls[tool], stall.x, GROUND_Y, {.layer = 140});
    for (int32_t k = 0; k < stall.stock; ++k) {
        // Only the last item in the row pops, as the newest one.
        const float pop = k + 1 == stall.stock ? std::fmax(stall.pop, 0.0F) : 0.0F;
        // The tool sprites must follow Sprite::Bow in the same order as the values of stall.tool,
        // which also picks the stall's own picture.
        draw_sprite(scene, scene.art[Sprite::Bow + tool], stall.x - 8 + 5.5F * static_cast<float>(k), 185,
                    {.flash = 2 * pop, .scale_y = 1 + pop, .layer = 138, .material = METAL});
    }
}

void draw_chest(Scene& scene) {
    const Sprite look = scene.kingdom.landmark_time > 0 ? Sprite::ChestOpen : Sprite::ChestClosed;
    draw_sprite(scene, scene.art[look], scene.kingdom.landmark_x, GROUND_Y, {.layer = 140});
}

// --- Animals ---

bool is_moving(const Animal& animal) { return std::fabs(animal.vx) > 1; }

void draw_rabbit(Scene& scene, const Animal& animal) {
    BlitOptions options{.flip = animal.facing < 0, .layer = 132};
    if (is_moving(animal)) {
        const float part = animal.hop_clock - num::floor(animal.hop_clock);
        const float hop = 4 * std::fmax(std::sin(part / 0.35F * PI), 0.0F);
        draw_sprite(scene, scene.art[Sprite::RabbitHopping], animal.x, GROUND_Y - hop, options);
    } else {
        // Scaling works from the lower edge, so the rabbit's feet stay on the ground while its
        // back rises by up to a tenth.
        options.scale_y = 1 + 0.1F * std::fmax(std::sin(2.5F * animal.age), 0.0F); // breathing
        draw_sprite(scene, scene.art[Sprite::RabbitResting], animal.x, GROUND_Y, options);
    }
}

void draw_deer(Scene& scene, const Animal& animal) {
    constexpr float BELLY = 190;
    constexpr float STRIDE = 14; // radians of a leg's swing in a second
    struct Leg {
        float ahead;
        float phase;
    };
    // Phases 1.6 radians apart, about a quarter of a turn, set the legs down one after another.
    constexpr std::array<Leg, 4> LEGS = {{{-3.5F, 0}, {-2, 1.6F}, {2.5F, 3.2F}, {4, 4.8F}}};

    const bool runs = is_moving(animal);
    const float facing = animal.facing < 0 ? -1.0F : 1.0F;
    const BlitOptions options{.flip = animal.facing < 0, .layer = 132};
    const float bob = runs ? std::fabs(std::sin(STRIDE * animal.age)) : 0;
    // Standing still, the head is down for about 4.5 of every 9 units of the animal's age.
    const bool grazes = !runs && std::sin(0.7F * animal.age) > 0;
    const float head_y = runs ? BELLY - 4 - bob : grazes ? BELLY + 1 : BELLY - 3;
    draw_sprite(scene, scene.art[Sprite::DeerBody], animal.x, BELLY - bob, options);
    // Flipping turns a sprite only within itself, so offsets such as the neck and the legs are
    // mirrored with facing.
    draw_sprite(scene, scene.art[Sprite::DeerHead], animal.x + 6 * facing, head_y, options);
    for (const Leg& leg : LEGS) {
        const float x = animal.x + leg.ahead * facing;
        const float swing = runs ? 2.5F * std::sin(STRIDE * animal.age + leg.phase) : 0;
        // The upper end of a leg follows the bob of the body, while the hoof stays at ground
        // height and swings 2.5 pixels to either side.
        draw_stroke(scene, 0x62462C, 133, {x, BELLY - 1 - bob}, {x + swing, GROUND_Y});
    }
}

} // namespace

void draw_world(Scene& scene) {
    const Kingdom& kingdom = scene.kingdom;
    const auto near = [&scene](float x) { return scene.from_centre(x) < SITE_RANGE; };
    // rift_x and rift_pending are read with the same index and must stay equally long.
    for (size_t i = 0; i < kingdom.rift_x.size(); ++i) {
        if (near(kingdom.rift_x[i])) draw_rift(scene, kingdom.rift_x[i], kingdom.rift_pending[i]);
    }
    for (const float x : kingdom.camp_x) {
        if (near(x)) draw_camp(scene, x);
    }
    draw_trees(scene);
    if (near(KEEP_X)) draw_keep(scene);
    for (const Wall& wall : kingdom.walls) {
        if (near(wall.x)) draw_wall(scene, wall);
    }
    for (const Tower& tower : kingdom.towers) {
        if (near(tower.x)) draw_tower(scene, tower);
    }
    if (near(kingdom.farm.x)) draw_farm(scene);
    for (const Stall& stall : kingdom.stalls) {
        if (stall.present && near(stall.x)) draw_stall(scene, stall);
    }
    if (near(kingdom.landmark_x)) draw_chest(scene);
    for (const Animal& animal : kingdom.animals) {
        if (!animal.present || !(scene.from_centre(animal.x) <= ANIMAL_RANGE)) continue;
        if (animal.deer) draw_deer(scene, animal);
        else draw_rabbit(scene, animal);
    }
}

void draw_embers(Scene& scene, float x, float y, float intensity, uint8_t layer) {
    constexpr int32_t MOST = 128; // the largest fire has half of them
    constexpr float SHINE = 0.2F; // a brighter pixel lights up the whole block around it, which flickers as a grey box
    const int32_t count = std::min(num::to_i32(14 * intensity), MOST);
    // The fire takes a new shape twelve times per unit of time and holds it in between, so it
    // flickers without stored particles.
    const auto moment = static_cast<uint32_t>(num::to_i32(scene.kingdom.time * 12));
    for (int32_t i = 0; i < count; ++i) {
        const uint32_t hash = hash32(moment + 17 * static_cast<uint32_t>(i));
        // One rise decides both colour and height, which keeps the pale pixels at the base.
        // Sideways and upward spread use other hashes, so they vary independently.
        const float rise = unit_hash(hash + 2);
        const uint8_t slot = rise < 0.25F ? 77 : rise < 0.5F ? 76 : rise < 0.8F ? 75 : 74; // paler at the base
        // The flame narrows towards its tip: at intensity 1 it spreads 3 pixels to either side at
        // the base and 1.5 at a rise of 1.
        const float aside = (1 - 0.5F * rise) * intensity * (unit_hash(hash + 1) - 0.5F) * 6;
        const float up = intensity * (unit_hash(hash) * 7 + 2) * rise;
        // Slot 0 is nothing and has no entry in the two tables, hence the minus one: slot 77 reads
        // entry 76.
        scene.core.plot(num::round_to_i32(x + aside), num::round_to_i32(y - up),
                        {.albedo = ART_PALETTE[slot - 1U],
                         .layer = layer,
                         .emission = num::to_u8(SHINE * EMISSIONS[slot - 1U])});
    }
}

} // namespace grellmoor::render
