// A stage as it is raced on: 320 road samples, the scenery beside them, pickups and boost pads, and the painted ground.
// The same stage always gives the same track.
//
// x and y are world units on the ground plane, x within -720 .. 720 and y within -680 .. 680; z is the height. The
// sprite-stack engine calls this y "z".
#pragma once

#include "engine/base/vec.h"
#include "engine/stack_engine/ground.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <optional>
#include <vector>

inline constexpr uint32_t TRACK_SAMPLES = 320;
inline constexpr uint32_t START_LINE = 12; // samples; a circuit's laps end here, too
inline constexpr uint32_t SPRINT_FINISH = 308;

struct TrackSample {
    float x = 0;
    float y = 0;
    float z = 0;         // 0 to 15
    Vec2 dir;            // of travel; a unit vector
    Vec2 normal;         // a quarter turn from it
    float curvature = 0; // sine of the turn here; positive toward the normal

    // How far a point lies ahead of here, and how far to the side, toward the normal.
    float ahead(float px, float py) const { return (px - x) * dir.x + (py - y) * dir.y; }
    float beside(float px, float py) const { return (px - x) * normal.x + (py - y) * normal.y; }
    // The point so far to the side.
    Vec2 side_point(float distance) const { return {x + normal.x * distance, y + normal.y * distance}; }
};

struct TrackPickup {
    float x = 0;
    float y = 0;
    float z = 0;
    float timer = 0; // seconds until it is there again; the race sets it and counts it down
};

struct BoostPad {
    float x = 0;
    float y = 0;
    float z = 0;
    Vec2 dir;
};

// In the order of the scenery models. Cans, boxes and coins are pickups and never stand as scenery.
enum class TrackPropKind : uint8_t {
    PinkShop, CyanShop, Pagoda, ToriiGate, Lighthouse, BlossomTree, GreenTree, StreetLamp,
    NitroCan, Boat, ItemBox, Coin, FanStand, RamenShop, FlagPole,
};
inline constexpr size_t TRACK_PROP_KINDS = 15;

struct TrackProp {
    TrackPropKind kind = TrackPropKind::PinkShop;
    float x = 0;
    float y = 0;
    float angle = 0;              // radians
    std::optional<uint32_t> glow; // a canvas colour
    uint32_t size = 0;            // of the footprint and the glow; 0 for trees
    float phase = 0;              // of its movement, in seconds
    bool lit = false;             // mirrored by a wet road
};

struct RaceTrack {
    uint32_t stage = 0;            // for which it was built
    bool is_sprint = false;        // runs from sample 0 to the last; else the last leads to the first
    std::vector<TrackSample> road; // TRACK_SAMPLES of them
    std::vector<TrackProp> props;
    std::vector<TrackPickup> nitro_cans;
    std::vector<TrackPickup> item_boxes;
    std::vector<TrackPickup> coins;
    std::vector<BoostPad> boost_pads;
};

namespace kurvane_drift {

// The sample so many further on: round a circuit, or to the end of a sprint at most.
constexpr uint32_t sample_after(bool is_sprint, uint32_t sample, int32_t steps) {
    constexpr auto COUNT = static_cast<int32_t>(TRACK_SAMPLES);
    const int32_t index = static_cast<int32_t>(sample) + steps;
    if (is_sprint) return static_cast<uint32_t>(std::clamp(index, 0, COUNT - 1));
    return static_cast<uint32_t>((index % COUNT + COUNT) % COUNT);
}

struct NearestSample {
    uint32_t index = 0;
    float distance = 0;
    float lateral = 0; // from the middle of the road toward the sample's normal
};
// Searches around `hint` first, and everywhere when the road is far from there (track.cpp).
NearestSample nearest_sample(const RaceTrack& track, float x, float y, uint32_t hint);

// --- Building (track.cpp) ---

// A river winds about a line along one axis.
struct RiverBand {
    bool along_x = true; // it has a y for every x; else an x for every y
    float half_width = 0;
    float (*centre)(float along) = nullptr;
};
// nullptr for a stage without a river.
const RiverBand* river_of(uint32_t stage);
bool in_river(uint32_t stage, float x, float y);

// Everything but the ground. The stage must be one of the table's.
RaceTrack build_track(uint32_t stage);

// Paints the map anew, and what it displays with it (ground.cpp).
void paint_ground(GroundMap& ground, const RaceTrack& track);

} // namespace kurvane_drift
