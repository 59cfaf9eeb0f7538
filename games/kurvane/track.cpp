/*
 * Turns a stage number into a finished track and tells where a point lies relative to its road or
 * river. build_track samples the stage's course into a centre line, raises that line over the
 * river, derives direction, normal and curvature from neighbouring samples, and then places
 * scenery, pickups and pads along the result. Each step reads what an earlier one filled in, so
 * the order matters. Stage numbers index the tables unchecked. The river test and the
 * nearest-sample search ignore height.
 */
#include "games/kurvane/track.h"

#include "engine/base/number.h"
#include "games/kurvane/models.h"
#include "games/kurvane/tables.h"

#include <cmath>
#include <cstdlib>
#include <limits>
#include <span>

namespace {

using kurvane_drift::sample_after;

// --- Rivers ---

constexpr kurvane_drift::RiverBand RIVERS[] = {
    {true, 34, [](float x) { return 58 * std::sin(0.0055F * x) + 105; }},
    {true, 36, [](float x) { return 72 * std::cos(0.0045F * x) + 165 - 0.16F * x; }},
    {false, 38, [](float y) { return 64 * std::sin(0.006F * y) - 275; }},
    {},
    {true, 36, [](float x) { return 0.18F * x + 68 * std::sin(0.005F * x) - 45; }},
    {false, 36, [](float y) { return 55 * std::cos(0.0055F * y) - 245; }},
};

// --- Courses: the points that the road runs through, by stage; z is its height there ---

constexpr Vec3 COURSE_0[] = {
    {-450, 500, 0}, {25, 520, 0}, {460, 495, 0}, {640, 315, 0}, {625, 95, 11}, {395, -105, 0}, {315, -295, 0},
    {575, -455, 0}, {405, -615, 0}, {65, -605, 0}, {-255, -585, 0}, {-580, -475, 0}, {-635, -195, 0}, {-460, -10, 0},
    {-605, 135, 11}, {-585, 385, 0},
};
constexpr Vec3 COURSE_1[] = {
    {-620, 610, 0}, {-360, 600, 0}, {-110, 560, 0}, {180, 520, 0}, {460, 445, 0}, {615, 260, 4}, {545, 20, 11},
    {325, -75, 0}, {35, 110, 0}, {-235, 145, 0}, {-380, 35, 7}, {-325, -145, 14}, {-130, -210, 14}, {45, -90, 14},
    {15, 155, 14}, {-90, 340, 5}, {-385, 360, 0}, {-615, 210, 0}, {-615, -135, 0}, {-540, -455, 0}, {-220, -610, 0},
    {165, -610, 0}, {515, -560, 0},
};
constexpr Vec3 COURSE_2[] = {
    {-490, 515, 0}, {0, 525, 0}, {475, 505, 0}, {655, 280, 0}, {635, -190, 0}, {565, -525, 0}, {245, -625, 0},
    {-85, -610, 0}, {-145, -355, 0}, {-125, -65, 0}, {-110, 145, 0}, {55, 275, 6}, {245, 275, 14}, {335, 115, 14},
    {235, -35, 14}, {45, -55, 14}, {-135, -55, 14}, {-285, -55, 11}, {-495, -55, 0}, {-645, 125, 0}, {-625, 385, 0},
};
constexpr Vec3 COURSE_3[] = {
    {-510, 555, 0}, {0, 555, 0}, {520, 545, 0}, {615, 230, 0}, {615, -210, 0}, {555, -535, 0}, {185, -565, 0},
    {-15, -565, 0}, {-15, -285, 0}, {-15, 20, 0}, {-15, 235, 0}, {235, 245, 5}, {355, 95, 13}, {235, -40, 14},
    {-15, -40, 14}, {-285, -40, 14}, {-445, -185, 6}, {-585, -445, 0}, {-615, -120, 0}, {-595, 265, 0},
    {-575, 455, 0},
};
constexpr Vec3 COURSE_4[] = {
    {-645, 565, 0}, {-320, 585, 0}, {95, 560, 0}, {515, 515, 0}, {620, 275, 0}, {325, 195, 0}, {55, 210, 0},
    {-265, 190, 0}, {-575, 145, 0}, {-595, -110, 12}, {-350, -245, 0}, {-65, -235, 0}, {195, -245, 5},
    {320, -405, 14}, {175, -575, 14}, {-25, -525, 14}, {-65, -245, 14}, {-45, -20, 6}, {245, -25, 0}, {595, -90, 0},
    {610, -415, 0}, {465, -610, 0},
};
constexpr Vec3 COURSE_5[] = {
    {-485, 505, 0}, {20, 520, 0}, {495, 495, 0}, {655, 265, 0}, {635, -145, 0}, {565, -515, 0}, {245, -625, 0},
    {-45, -610, 0}, {-85, -355, 0}, {-75, -55, 0}, {-65, 165, 0}, {95, 295, 6}, {285, 295, 14}, {375, 125, 14},
    {275, -35, 14}, {75, -55, 14}, {-85, -55, 14}, {-255, -55, 11}, {-475, -65, 0}, {-635, 95, 0}, {-465, 255, 0},
    {-620, 405, 0},
};
// Indexed by stage, like RIVERS, so both tables must keep the same order.
constexpr std::span<const Vec3> COURSES[] = {COURSE_0, COURSE_1, COURSE_2, COURSE_3, COURSE_4, COURSE_5};

// Catmull-Rom: the curve from p1 to p2.
float curve(float p0, float p1, float p2, float p3, float t) {
    return 0.5F * (2 * p1 + t * (p2 - p0) + t * t * (2 * p0 - 5 * p1 + 4 * p2 - p3) +
                   t * t * t * (-p0 + 3 * p1 - 3 * p2 + p3));
}

Vec3 curve(Vec3 p0, Vec3 p1, Vec3 p2, Vec3 p3, float t) {
    // The cubic can overshoot its points: heights 0, 14, 14, 0 give 15.75 halfway, which the clamp
    // brings down to 15, the most a sample's z may be.
    return {curve(p0.x, p1.x, p2.x, p3.x, t), curve(p0.y, p1.y, p2.y, p3.y, t),
            num::clamp(curve(p0.z, p1.z, p2.z, p3.z, t), 0.0F, 15.0F)};
}

Vec3 circuit_point(std::span<const Vec3> course, uint32_t sample) {
    const size_t count = course.size();
    // Dividing by the full sample count leaves one step between the last sample and the first, so
    // the loop closes without a doubled point. With 16 course points, sample 30 gives 1.5: halfway
    // from course[1] to course[2].
    const float at = static_cast<float>(sample) / static_cast<float>(TRACK_SAMPLES) * static_cast<float>(count);
    const float whole = num::floor(at);
    const size_t i = num::to_u32(whole) % count;
    return curve(course[(i + count - 1) % count], course[i], course[(i + 1) % count], course[(i + 2) % count],
                 at - whole);
}

Vec3 sprint_point(std::span<const Vec3> course, uint32_t sample) {
    const size_t last = course.size() - 1;
    const float at = static_cast<float>(sample) / static_cast<float>(TRACK_SAMPLES - 1) * static_cast<float>(last);
    // The last sample gives at = last, where no piece begins; holding i at last - 1 makes it the
    // end of the final piece, with t = 1.
    const size_t i = std::min<size_t>(num::to_u32(at), last - 1);
    return curve(course[i == 0 ? 0 : i - 1], course[i], course[i + 1], course[std::min(i + 2, last)],
                 num::clamp(at - static_cast<float>(i), 0.0F, 1.0F));
}

using CentreLine = std::array<Vec3, TRACK_SAMPLES>;

// Wherever the road crosses the river it rises, with ramps on both sides.
void raise_bridges(CentreLine& line, const RaceTrack& track) {
    constexpr int32_t RAMP = 8;
    constexpr float BRIDGE_HEIGHT = 11;
    // Lifts are gathered apart from the line and the highest wins, so the ramps of neighbouring
    // samples over the river merge into one deck instead of adding up.
    std::array<float, TRACK_SAMPLES> lift{};
    for (uint32_t i = 0; i < TRACK_SAMPLES; ++i) {
        if (!kurvane_drift::in_river(track.stage, line[i].x, line[i].y)) continue;
        for (int32_t k = -RAMP; k <= RAMP; ++k) {
            // RAMP + 1 leaves a little lift even at the outermost sample. Four samples out, f =
            // 5/9 is smoothed to about 0.58, a lift of 6.4 out of 11.
            const float f = 1 - static_cast<float>(std::abs(k)) / (RAMP + 1);
            float& here = lift[sample_after(track.is_sprint, i, k)];
            here = std::max(here, f * f * (3 - 2 * f) * BRIDGE_HEIGHT);
        }
    }
    // The greater height, not the sum, keeps z within 15 where the course already climbs.
    for (uint32_t i = 0; i < TRACK_SAMPLES; ++i) line[i].z = std::max(line[i].z, lift[i]);
}

CentreLine centre_line(const RaceTrack& track) {
    const auto point = track.is_sprint ? sprint_point : circuit_point;
    CentreLine line;
    for (uint32_t i = 0; i < TRACK_SAMPLES; ++i) line[i] = point(COURSES[track.stage], i);
    raise_bridges(line, track);
    return line;
}

std::vector<TrackSample> lay_road(const CentreLine& line, bool is_sprint) {
    const auto way = [](Vec3 from, Vec3 to) { return Vec2{to.x - from.x, to.y - from.y}; };
    // Guards the divisions below. At a sprint's ends the clamped neighbour is the sample itself,
    // so in or out has no length and the curvature comes out as 0.
    const auto safe_length = [](Vec2 v) { return std::fmax(length(v), 0.001F); };
    std::vector<TrackSample> road;
    road.reserve(TRACK_SAMPLES);
    for (uint32_t i = 0; i < TRACK_SAMPLES; ++i) {
        const Vec3 here = line[i];
        const Vec3 before = line[sample_after(is_sprint, i, -1)];
        const Vec3 after = line[sample_after(is_sprint, i, 1)];
        const Vec2 in = way(before, here);
        const Vec2 out = way(here, after);
        const Vec2 through = way(before, after);
        const float size = safe_length(through);
        const Vec2 dir = {through.x / size, through.y / size};
        // The cross product over both lengths is the sine of the turn: in = (10, 0) and out = (10,
        // 1) give about 0.1, positive because the road bends toward the normal.
        road.push_back({.x = here.x, .y = here.y, .z = here.z, .dir = dir, .normal = {-dir.y, dir.x},
                        .curvature = (in.x * out.y - in.y * out.x) / (safe_length(in) * safe_length(out))});
    }
    return road;
}

// --- What lies on the road ---

TrackPickup beside(const TrackSample& sample, float distance) {
    const Vec2 spot = sample.side_point(distance);
    return {.x = spot.x, .y = spot.y, .z = sample.z};
}

std::vector<BoostPad> lay_boost_pads(std::span<const TrackSample> road) {
    std::vector<BoostPad> pads;
    for (const uint32_t i : {22, 62, 102, 142, 182, 222, 260, 294}) {
        pads.push_back({road[i].x, road[i].y, road[i].z, road[i].dir});
    }
    return pads;
}

// On the inside of bends, and in both lanes by turns where the road is straight.
std::vector<TrackPickup> lay_nitro_cans(std::span<const TrackSample> road) {
    std::vector<TrackPickup> cans;
    for (uint32_t k = 0; k < 20; ++k) {
        const TrackSample& sample = road[18 + 15 * k];
        // On straight road the cans lie 12.54 units off the middle, in bends 22.8. Positive
        // curvature bends toward the normal, so lane 1 is the inside there.
        float lane = k % 2 == 0 ? 0.55F : -0.55F;
        if (sample.curvature > 0.025F) lane = 1;
        if (sample.curvature < -0.025F) lane = -1;
        cans.push_back(beside(sample, 22.8F * lane));
    }
    return cans;
}

std::vector<TrackPickup> lay_item_boxes(std::span<const TrackSample> road) {
    std::vector<TrackPickup> boxes;
    for (const uint32_t i : {36, 86, 136, 186, 234, 278}) {
        for (const float distance : {-13.0F, 13.0F}) boxes.push_back(beside(road[i], distance));
    }
    return boxes;
}

std::vector<TrackPickup> lay_coins(std::span<const TrackSample> road) {
    std::vector<TrackPickup> coins;
    for (const uint32_t start : {48, 74, 114, 156, 198, 226, 264, 298}) {
        for (const uint32_t step : {0, 2, 4}) coins.push_back(beside(road[start + step], 17.48F));
    }
    return coins;
}

} // namespace

// Tries the 33 samples around the hint first. That is cheaper than a full scan and, where the road
// crosses itself, favours the stretch that the hint belongs to over the one above or below it.
kurvane_drift::NearestSample kurvane_drift::nearest_sample(const RaceTrack& track, float x, float y, uint32_t hint) {
    constexpr int32_t REACH = 16;
    constexpr float FAR = 95;
    uint32_t nearest = hint;
    float best = std::numeric_limits<float>::infinity(); // squared
    const auto look_at = [&](uint32_t i) {
        const float dx = x - track.road[i].x;
        const float dy = y - track.road[i].y;
        const float distance = dx * dx + dy * dy;
        if (distance >= best) return;
        best = distance;
        nearest = i;
    };
    for (int32_t k = -REACH; k <= REACH; ++k) look_at(sample_after(track.is_sprint, hint, k));
    // The full scan goes on from the best found so far, so it can only improve on it. Both sides
    // are squared, hence FAR * FAR.
    if (best >= FAR * FAR) {
        for (uint32_t i = 0; i < TRACK_SAMPLES; ++i) look_at(i);
    }
    return {nearest, std::sqrt(best), track.road[nearest].beside(x, y)};
}

const kurvane_drift::RiverBand* kurvane_drift::river_of(uint32_t stage) {
    // The stage table decides, not the entry: the empty one in RIVERS only keeps the indices in
    // line, and its null centre must never be called.
    return STAGE_TABLE[stage].has_river ? &RIVERS[stage] : nullptr;
}

bool kurvane_drift::in_river(uint32_t stage, float x, float y) {
    const RiverBand* river = river_of(stage);
    if (river == nullptr) return false;
    const float along = river->along_x ? x : y;
    const float across = river->along_x ? y : x;
    // Measured along the other axis, not at right angles to the bank. A centre at y = 105 with a
    // half width of 34 holds 71 < y < 139, edges left out.
    return std::fabs(across - river->centre(along)) < river->half_width;
}

RaceTrack kurvane_drift::build_track(uint32_t stage) {
    RaceTrack track;
    track.stage = stage;
    // centre_line reads stage and is_sprint from the track, so both must be set before the road is
    // laid.
    track.is_sprint = STAGE_TABLE[stage].is_sprint;
    track.road = lay_road(centre_line(track), track.is_sprint);
    track.props = kurvane_models::place_scenery(stage, track.road);
    track.nitro_cans = lay_nitro_cans(track.road);
    track.item_boxes = lay_item_boxes(track.road);
    track.coins = lay_coins(track.road);
    track.boost_pads = lay_boost_pads(track.road);
    return track;
}
