/*
 * Paints one frame of the race onto the canvas, back to front, without changing the game. The
 * ground comes first, then lights that lie on it, then sprites sorted by screen row, then the
 * elevated road and whatever is on top of it, and last the rockets, particles and weather. Sprites
 * are first collected into two lists, one for below the bridges and one for above, while lights,
 * mines and rings are painted at once. Nothing here keeps depth per pixel, so the order of calls
 * alone decides what covers what.
 */
#include "games/kurvane/view.h"

#include "engine/base/result.h"
#include "engine/render/math.h"
#include "engine/stack_engine/draw.h"
#include "engine/stack_engine/plot.h"
#include "engine/stack_engine/tint.h"
#include "games/kurvane/game.h"

#include <algorithm>
#include <array>
#include <cmath>

using namespace kurvane_drift;
using stack_engine::rounded;
using stack_engine::ScreenPoint;
using stack_engine::set_pixel;

namespace {

// An unbaked set ends the program here rather than being read out of range. The draw lists keep
// the address of the result, so the baked sets must stay unchanged until the frame is done.
const BakedSprite& sprite_of(const std::vector<RotationSet>& sprites, size_t set, float facing) {
    if (set >= sprites.size() || sprites[set].frames.empty()) stop_program("race view: a sprite was never baked");
    return sprites[set].facing(facing);
}

} // namespace

const BakedSprite& kurvane_drift::car_sprite(const KurvaneDriftGame& game, uint32_t car, float angle) {
    return sprite_of(game.car_sprites, car, angle);
}

void kurvane_drift::draw_dotted_ring(Canvas& canvas, int x, int y, float rx, float ry, uint32_t dots, float angle,
                                     uint32_t colour) {
    // With no dots the loop never runs, so the division by dots is never reached. A growing angle
    // makes the ring spin.
    for (uint32_t i = 0; i < dots; ++i) {
        const float at = angle + static_cast<float>(i) / static_cast<float>(dots) * math::TURN;
        set_pixel(canvas, x + num::to_i32(rx * std::cos(at)), y + num::to_i32(ry * std::sin(at)), colour);
    }
}

namespace {

// A part of the screen and what lies around it.
struct Reach {
    float left = 0;
    float right = 0;
    float top = 0;
    float bottom = 0;

    // Edges count as inside. The fixed reaches below extend past the frame so that a sprite
    // centred just outside it, but overlapping it, is still drawn.
    bool holds(Vec2 at) const { return at.x >= left && at.x <= right && at.y >= top && at.y <= bottom; }
};

// The pointers lead into the race and are good only as long as it is. The player comes first, so a
// rival on the same screen row is drawn over it.
std::array<const RaceCar*, 4> all_cars(const Race& race) {
    return {&race.player, &race.rivals[0], &race.rivals[1], &race.rivals[2]};
}

// Goes by the car's road sample, not its height, so the sample must be current when the frame is
// drawn.
bool is_on_bridge(const KurvaneDriftGame& game, const RaceCar& car) {
    return near_elevated_road(game.track, car.sample);
}

// --- Lights ---

// By day nobody needs any.
bool is_dark(const KurvaneDriftGame& game) { return game.light.glow > 0.25F; }

void draw_scenery_glow(const KurvaneDriftGame& game, Canvas& canvas) {
    for (const TrackProp& prop : game.track.props) {
        if (!prop.glow) continue;
        const Vec2 at = game.camera.project(prop.x, prop.y);
        const auto size = static_cast<float>(prop.size);
        if (!Reach{-size, size + FRAME_WIDTH, -size, size + FRAME_HEIGHT}.holds(at)) continue;
        const ScreenPoint centre = rounded(at);
        // The vertical radius is squashed like the ground, so the glow looks like a circle lying
        // flat.
        stack_engine::add_glow_ellipse(canvas, centre.x, centre.y, 0.36F * game.light.glow, num::to_i32(size),
                                       num::to_i32(size * game.camera.squash), *prop.glow);
    }
}

constexpr float BUMPER = 14; // from the middle of a car to either end

// False when the car is too far outside the view.
bool draw_headlights(const KurvaneDriftGame& game, Canvas& canvas, const RaceCar& car) {
    const StackCamera& camera = game.camera;
    const float facing = car.heading + car.drift_angle;
    const Vec2 ahead{std::cos(facing), std::sin(facing)};
    const Vec2 nose = camera.project(car.x + BUMPER * ahead.x, car.y + BUMPER * ahead.y, car.z);
    if (!Reach{-75, 435, -75, 355}.holds(nose)) return false;
    const float c = std::cos(camera.yaw);
    const float s = std::sin(camera.yaw);
    // Turns the car's direction by the camera's yaw and then flattens it. With yaw 0, a car facing
    // (0, 1) shines along (0, squash), straight down the screen.
    stack_engine::draw_headlight(canvas, nose.x, nose.y, c * ahead.x - s * ahead.y,
                                 camera.squash * (s * ahead.x + c * ahead.y), 0.42F * game.light.glow);
    return true;
}

void draw_tail_light(const KurvaneDriftGame& game, Canvas& canvas, const RaceCar& car) {
    const float facing = car.heading + car.drift_angle;
    const ScreenPoint tail = rounded(game.camera.project(car.x - BUMPER * std::cos(facing),
                                                         car.y - BUMPER * std::sin(facing), car.z));
    // Does no culling of its own; draw_car_lights calls it only after draw_headlights has found
    // the car near the view. Drifting raises the strength from 0.28 to 0.48 of the glow.
    stack_engine::add_glow_ellipse(canvas, tail.x, tail.y, game.light.glow * (car.drifting ? 0.48F : 0.28F), 16, 11,
                                   hex(0xFF2C34));
}

// Bridges cover what the cars on the ground light up.
void draw_car_lights(const KurvaneDriftGame& game, Canvas& canvas) {
    for (const RaceCar* car : all_cars(game.race)) {
        if (!is_on_bridge(game, *car) && draw_headlights(game, canvas, *car)) draw_tail_light(game, canvas, *car);
    }
}

// Must run after the elevated road is drawn, or the deck would cover the beams.
void draw_bridge_headlights(const KurvaneDriftGame& game, Canvas& canvas) {
    for (const RaceCar* car : all_cars(game.race)) {
        if (is_on_bridge(game, *car)) draw_headlights(game, canvas, *car);
    }
}

// --- Items on the ground ---

void draw_oil_mine(const KurvaneDriftGame& game, Canvas& canvas, const OilMine& mine) {
    const Vec2 point = game.camera.project(mine.x, mine.y);
    if (!Reach{-20, 380, -20, 300}.holds(point)) return;
    const ScreenPoint at = rounded(point);
    for (int32_t dy = -8; dy <= 8; ++dy) {
        for (int32_t dx = -11; dx <= 11; ++dx) {
            // An ellipse with half axes 11 and 8: at dx = 11, dy = 0 the sum is 7744, just inside.
            // The frame test has to come before canvas.at, since a mine near the edge reaches past
            // the frame.
            if (121 * dy * dy + 64 * dx * dx >= 7745 || !inside_frame(at.x + dx, at.y + dy)) continue;
            uint32_t& pixel = canvas.at(at.x + dx, at.y + dy);
            pixel = tint::dimmed(pixel, 72);
        }
    }
    stack_engine::add_glow_ellipse(canvas, at.x, at.y, 0.28F, 8, 6, hex(0xB460FF));
}

void draw_emp_ring(const KurvaneDriftGame& game, Canvas& canvas, const EmpRing& ring) {
    constexpr uint32_t POINTS = 40;
    const Vec2 centre = game.camera.project(ring.x, ring.y, 4);
    for (uint32_t i = 0; i < POINTS; ++i) {
        const float angle = static_cast<float>(i) / POINTS * math::TURN;
        // The radius is used as pixels, and the yaw can be left out because a turned circle looks
        // the same. At radius 60 the points are up to 9 pixels apart, so the 3 by 3 blocks show as
        // a dashed ring.
        const ScreenPoint at = rounded({centre.x + std::cos(angle) * ring.radius,
                                        centre.y + game.camera.squash * std::sin(angle) * ring.radius});
        for (int32_t dy = -1; dy <= 1; ++dy) {
            for (int32_t dx = -1; dx <= 1; ++dx) set_pixel(canvas, at.x + dx, at.y + dy, hex(0x54F2FF));
        }
    }
}

// --- Sprites ---

struct RaceDrawItem {
    float key = 0; // the screen row of the ground below: what is nearer is drawn later
    ScreenPoint at;
    const BakedSprite* sprite = nullptr;
    const RaceCar* car = nullptr; // none for scenery and pickups
    bool reflected = false;       // by a wet road
};

struct DrawLists {
    std::vector<RaceDrawItem> ground;
    std::vector<RaceDrawItem> elevated; // drawn over the bridges
};

const BakedSprite& sprite_of(const KurvaneDriftGame& game, TrackPropKind kind, float angle) {
    return sprite_of(game.scenery_sprites, static_cast<size_t>(kind), game.camera.yaw + angle);
}

// Pixels above the ground.
float lift_of(const TrackProp& prop, float clock) {
    // Boats swing 1.4 pixels both ways. The absolute value makes fan stands hop instead, up to 1.8
    // pixels and never below the ground.
    switch (prop.kind) {
    case TrackPropKind::Boat: return 1.4F * std::sin(2.4F * clock + prop.phase);
    case TrackPropKind::FanStand: return 1.8F * std::fabs(std::sin(6.5F * clock + prop.phase));
    default: return 0;
    }
}

void add_scenery(const KurvaneDriftGame& game, DrawLists& lists) {
    for (const TrackProp& prop : game.track.props) {
        const Vec2 ground = game.camera.project(prop.x, prop.y);
        const Vec2 at{ground.x, ground.y - lift_of(prop, game.clock)};
        if (!Reach{-58, 418, -64, 352}.holds(at)) continue;
        // Sorted by the row of its foot, not the lifted one, so bobbing never changes what covers
        // what.
        lists.ground.push_back(
            {ground.y, rounded(at), &sprite_of(game, prop.kind, prop.angle), nullptr, prop.lit});
    }
}

struct PickupLook {
    TrackPropKind kind = TrackPropKind::NitroCan;
    std::vector<TrackPickup> RaceTrack::*pickups = nullptr;
    float (*hover)(const TrackPickup& pickup, float clock) = nullptr; // pixels above its height
    float spin = 0;                                                   // radians per second
    Reach reach;
    bool reflected = false;
};
constexpr std::array<PickupLook, 3> PICKUP_LOOKS = {{
    {TrackPropKind::NitroCan, &RaceTrack::nitro_cans,
     [](const TrackPickup& can, float clock) { return 2 * std::fmax(std::sin(4.2F * clock + 0.1F * can.x), 0.0F); },
     1.8F, {-22, 382, -22, 308}, true},
    {TrackPropKind::ItemBox, &RaceTrack::item_boxes,
     [](const TrackPickup& box, float clock) { return 2 + 2.2F * std::sin(3.8F * clock + 0.1F * box.y); },
     2.4F, {-22, 382, -22, 308}, true},
    {TrackPropKind::Coin, &RaceTrack::coins,
     [](const TrackPickup& coin, float clock) { return 1.5F + 1.5F * std::sin(4.8F * clock + 0.2F * coin.x); },
     3.5F, {-18, 378, -18, 302}, false},
}};

void add_pickups(const KurvaneDriftGame& game, const PickupLook& look, DrawLists& lists) {
    for (const TrackPickup& pickup : game.track.*look.pickups) {
        if (pickup.timer > 0) continue;
        const Vec2 ground = game.camera.project(pickup.x, pickup.y);
        const Vec2 at{ground.x, ground.y - (pickup.z + look.hover(pickup, game.clock))};
        if (!look.reach.holds(at)) continue;
        // Pickups go by their own height, unlike cars. One exactly at ELEVATED_HEIGHT still counts
        // as ground and is covered by bridges.
        auto& list = pickup.z <= ELEVATED_HEIGHT ? lists.ground : lists.elevated;
        list.push_back({ground.y, rounded(at), &sprite_of(game, look.kind, look.spin * game.clock), nullptr,
                        look.reflected && pickup.z < 4});
    }
}

void add_cars(const KurvaneDriftGame& game, DrawLists& lists) {
    for (const RaceCar* car : all_cars(game.race)) {
        const Vec2 ground = game.camera.project(car->x, car->y);
        const Vec2 at{ground.x, ground.y - car->z};
        if (!Reach{-44, 404, -44, 332}.holds(at)) continue;
        // The baked cars stand a quarter turn off their heading, which PI / 2 makes up for. The
        // drift angle shows the body turned away from its course.
        const float facing = game.camera.yaw + car->heading + car->drift_angle + math::PI / 2;
        auto& list = is_on_bridge(game, *car) ? lists.elevated : lists.ground;
        list.push_back({ground.y, rounded(at), &car_sprite(game, car->car, facing), car, false});
    }
}

void draw_car(const KurvaneDriftGame& game, Canvas& canvas, const RaceDrawItem& item) {
    constexpr std::array<uint32_t, 3> STAR_COLOURS = {hex(0xFF6EF0), hex(0x48F2FF), hex(0xFFE058)};
    const ScreenPoint at = item.at;
    const bool star = item.car->star_time > 0;
    const bool shield = item.car->shield_time > 0;
    if (star) {
        // Changes colour 14 times a second: at clock 0.5 the index is 7 % 3 = 1, the second
        // colour. A star hides a shield when a car has both.
        const uint32_t colour = STAR_COLOURS[num::to_u32(game.clock * 14) % STAR_COLOURS.size()];
        stack_engine::add_glow_ellipse(canvas, at.x, at.y, 0.52F, 28, 20, colour);
    } else if (shield) {
        stack_engine::add_glow_ellipse(canvas, at.x, at.y, 0.42F, 26, 18, hex(0x58F8B2));
    }
    if (game.sky == SkyPreset::night) item.sprite->draw_reflection(canvas, at.x, game.clock, at.y, 52);
    item.sprite->draw(canvas, at.x, at.y, game.light.shadow_shade);
    if (star || shield) {
        draw_dotted_ring(canvas, at.x, at.y - 6, 21, 14, 16, 4 * game.clock, star ? hex(0xFFE060) : hex(0x60F8B8));
    }
}

void draw_sorted_sprites(const KurvaneDriftGame& game, Canvas& canvas, std::vector<RaceDrawItem>& items) {
    // Equal rows keep the order in which they were added, scenery before pickups before cars, so
    // ties don't flicker from frame to frame.
    std::ranges::stable_sort(items, {}, &RaceDrawItem::key);
    for (const RaceDrawItem& item : items) {
        if (item.car) {
            draw_car(game, canvas, item);
            continue;
        }
        const bool wet = game.sky == SkyPreset::night; // it rains
        if (wet && item.reflected) item.sprite->draw_reflection(canvas, item.at.x, game.clock, item.at.y, 68);
        item.sprite->draw(canvas, item.at.x, item.at.y, game.light.shadow_shade);
    }
}

// --- Over all of it ---

void draw_rocket(const KurvaneDriftGame& game, Canvas& canvas, const Rocket& rocket) {
    const ScreenPoint at = rounded(game.camera.project(rocket.x, rocket.y, 7));
    const uint32_t body = rocket.by_player ? hex(0xFF5648) : hex(0xFF308C);
    for (int32_t dy = -3; dy <= 3; ++dy) {
        for (int32_t dx = -3; dx <= 3; ++dx) {
            // A disc of radius 3: (2, 2) gives 8 and is filled, (3, 1) gives 10 and is not.
            if (dx * dx + dy * dy > 9) continue;
            const bool core = std::abs(dx) <= 1 && std::abs(dy) <= 1;
            set_pixel(canvas, at.x + dx, at.y + dy, core ? hex(0xFFF8B4) : body);
        }
    }
}

} // namespace

void kurvane_drift::draw_race_world(const KurvaneDriftGame& game, Canvas& canvas, bool full) {
    const Race& race = game.race;
    game.ground.render(canvas, game.camera, game.clock, game.light);
    if (is_dark(game)) draw_scenery_glow(game, canvas);
    // Lights are added before any sprite, so that they brighten the ground and not the cars and
    // props standing on it.
    if (is_dark(game) && full) draw_car_lights(game, canvas);

    DrawLists lists;
    lists.ground.reserve(64);
    lists.elevated.reserve(24);
    add_scenery(game, lists);
    // Mines and rings go straight onto the canvas while the lists are only being filled, so they
    // end up under the sprites.
    if (full) {
        for (const OilMine& mine : race.oil_mines) draw_oil_mine(game, canvas, mine);
        for (const EmpRing& ring : race.emp_rings) draw_emp_ring(game, canvas, ring);
        for (const PickupLook& look : PICKUP_LOOKS) add_pickups(game, look, lists);
        add_cars(game, lists);
    }

    draw_sorted_sprites(game, canvas, lists.ground);
    draw_elevated_road(game, canvas);
    // Only pickups and cars can be in this list, so it stays empty when full is false.
    if (!lists.elevated.empty()) {
        if (is_dark(game)) draw_bridge_headlights(game, canvas);
        draw_sorted_sprites(game, canvas, lists.elevated);
    }

    // These are not sorted by row: they cover sprites and bridges alike, wherever they are.
    if (full) {
        for (const Rocket& rocket : race.rockets) draw_rocket(game, canvas, rocket);
        for (const StackParticle& spark : race.sparks) stack_engine::draw_particle(spark, canvas, game.camera);
        for (const StackEffect& puff : race.smoke) stack_engine::draw_effect(puff, canvas, game.camera);
    }
    stack_engine::draw_weather(canvas, game.sky, game.clock);
}
