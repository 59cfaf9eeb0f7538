// The things that live in a running stage: actors, bolts, particles and popups.
// A point on the ground is one value, and its height another.
#pragma once

#include "engine/base/vec.h"

#include <cstddef>
#include <cstdint>
#include <string>
#include <variant>
#include <vector>

// Phase and blend of a walk cycle, and the heading it turns toward.
struct WalkAnim {
    float phase = 0; // radians
    float blend = 0; // 0 standing, 1 full stride
    float heading = 0;
};

// A ball waits, is thrown, and flies on when somebody strikes it.
struct BallFlight {
    float pause = 0; // seconds until it is thrown
    Vec2 landing{};
    float duration = 0;  // seconds of the throw
    float progress = -1; // of the throw: 1 where it lands; below 0 while the ball waits
    bool struck = false;
    Vec2 velocity{}; // from then on
    float fall_speed = 0;
    float since_struck = 0; // seconds
};

// One thing made from an entity definition. Its handle is its index in the game's list; until the next restart actors
// are never removed, only switched off.
struct Actor {
    uint32_t entity = 0; // index of its definition
    bool alive = true;

    // Where it is
    Vec2 at{};
    float height = 0; // of its feet
    float hop_height = 0;
    Vec2 led{}; // how far a script has moved it since its last step
    Vec2 home{};
    Vec2 target{}; // landing spot of one that drops into a wave

    // How it moves
    Vec2 dir{1, 0};        // unit vector
    float phase_angle = 0; // patrols and circles start from it
    float facing = 0;      // heading of its movement
    float walk_phase = 0;
    float walk_blend = 0;
    float look_angle = 0; // direction that the body faces; heading of its walk

    // Clocks, in seconds
    float respawn_timer = 0; // -1 keeps a wave foe dormant, infinity frees the slot
    float appear_timer = 0;  // bolts pass it until then
    float kind_timer = 0;    // hopping, lunging, shooting
    float wander_timer = 0;
    float telegraph_timer = 0; // an attack is announced, or a hit flashes
    float countdown = 0;       // of an attack or throw
    float slow_timer = 0;      // moves at 0.58 of its speed

    BallFlight flight{}; // of a ball

    // A tactics unit or a wave foe
    int32_t cell_col = 0;
    int32_t cell_row = 0;
    int32_t hit_points = 0;
    int32_t max_hp = 0;
    float burn_time = 0;
    float burn_tick = 0;
    bool moved = false; // has acted this turn
    bool big = false;   // a boss: 1.95 times its size
    bool elite = false;
    bool climbing_in = false;
};

// The most on a stage, with all that its script brings.
inline constexpr size_t MAX_ACTORS = 160;

// How a bolt of the player looks. Those of foes look all the same.
enum class BoltStyle : uint8_t { Plain, Ice, Keg, Arrow };

struct Bolt {
    Vec2 at{};
    Vec2 velocity{};
    float life = 0; // seconds left
    uint32_t damage = 0;
    float blast_radius = 0; // above 0: explodes where it stops
    uint8_t pierce = 0;     // foes it may still pass through
    uint8_t chain = 0;      // lightning jumps
    bool hostile = false;
    bool split = false;
    BoltStyle style = BoltStyle::Plain;
    bool launched = false;          // has looked for foes where it starts
    std::vector<uint32_t> struck{}; // the foes that it has passed through
};

struct Popup {
    std::string text;
    Vec2 at{};
    float height = 0;
    uint32_t colour = 0xFFFFFFFF;
    float life = 0.95F;
};

struct Particle {
    Vec2 at{};
    float height = 0;
    Vec2 velocity{};
    float rise = 0;
    float life = 0.6F;
    uint32_t colour = 0xFFFFFFFF;
};

// One element of a script's overlay, in screen pixels; colours are 0xRRGGBB.
struct UiRect {
    int32_t x = 0;
    int32_t y = 0;
    int32_t width = 0;
    int32_t height = 0;
    uint32_t colour = 0;
};
struct UiText {
    std::string text;
    int32_t x = 0;
    int32_t y = 0;
    uint32_t colour = 0;
};
using UiEntry = std::variant<UiRect, UiText>;

// An effect that a script asked for this frame.
struct VoxelCue {
    std::string kind;
    std::string label;
    float x = 0;
    float y = 0;
    float z = 0;
    float w = 0;
};
