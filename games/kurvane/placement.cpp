#include "engine/base/random.h"
#include "engine/render/math.h"
#include "games/kurvane/models.h"
#include "games/kurvane/tables.h"

#include <array>
#include <cmath>
#include <limits>
#include <utility>

namespace {

using kurvane_drift::hex;
using enum TrackPropKind;

struct Site {
    uint32_t stage = 0;
    std::span<const TrackSample> road;
    std::vector<TrackProp> props;

    const StageSpec& spec() const { return kurvane_drift::STAGE_TABLE[stage]; }
};

// --- Where something may stand ---

struct Clearance {
    float shore = 0; // the highest y beside a bay
    float road = 0;  // distances that it keeps at least
    float props = 0;
};

constexpr float NO_SHORE = std::numeric_limits<float>::infinity();

template <class Thing>
bool closer_than(float distance, const Thing& thing, Vec2 spot) {
    const float dx = thing.x - spot.x;
    const float dy = thing.y - spot.y;
    return dx * dx + dy * dy < distance * distance;
}

bool is_free(const Site& site, Vec2 spot, const Clearance& clearance) {
    if (site.spec().has_bay && spot.y > clearance.shore) return false;
    if (kurvane_drift::in_river(site.stage, spot.x, spot.y)) return false;
    for (size_t i = 0; i < site.road.size(); i += 2) {
        if (closer_than(clearance.road, site.road[i], spot)) return false;
    }
    for (const TrackProp& prop : site.props) {
        if (closer_than(clearance.props, prop, spot)) return false;
    }
    return true;
}

void place_prop(Site& site, const TrackProp& prop, float shore = 580) {
    if (is_free(site, {prop.x, prop.y}, {.shore = shore, .road = 64, .props = 52})) site.props.push_back(prop);
}

// --- Landmarks ---

struct Landmark {
    TrackPropKind kind = PinkShop;
    float x = 0;
    float y = 0;
    uint32_t glow = 0; // 0xRRGGBB
    uint32_t size = 0;
    float angle = 0;
};

constexpr Landmark HARBOUR[] = {
    {PinkShop, 240, -700, 0xFF56B0, 42},
    {CyanShop, 105, -700, 0x40E0FF, 42},
    {PinkShop, -40, -700, 0xFF5CB4, 42},
    {CyanShop, -195, -695, 0x40E0FF, 42},
    {Pagoda, -170, -400, 0xFFC66C, 46},
    {CyanShop, 105, -400, 0x48E4FF, 42, math::PI},
    {PinkShop, -95, 370, 0xFF60BA, 42},
    {CyanShop, 85, 375, 0x44E0FF, 42},
    {PinkShop, 255, 365, 0xFF56B0, 42},
    {ToriiGate, -460, -320, 0xFFAE5C, 36},
    {Lighthouse, 590, 580, 0xFFE484, 50},
};

constexpr Landmark SHRINES[] = {
    {Pagoda, -10, 380, 0xFFCC72, 46},
    {Pagoda, 180, -370, 0xFFCC72, 46},
    {Pagoda, -420, -310, 0xFFCC72, 46},
    {Pagoda, 0, 10, 0xFFCC72, 46},
    {ToriiGate, 370, 360, 0xFFAE60, 34},
    {ToriiGate, -410, 355, 0xFFAE60, 34},
    {ToriiGate, -90, -320, 0xFFAE60, 34},
    {ToriiGate, 380, -320, 0xFFAE60, 34},
    {PinkShop, 405, -40, 0xFF5CB4, 38},
    {CyanShop, -365, 110, 0x44E0FF, 38},
};

constexpr Landmark BAYSHORE[] = {
    {Lighthouse, 590, 590, 0xFFE888, 50},
    {Lighthouse, -585, 590, 0xFFE888, 50},
    {CyanShop, -210, 395, 0x44E4FF, 40},
    {PinkShop, -90, 395, 0xFF56B0, 40},
    {CyanShop, 130, 395, 0x44E4FF, 40},
    {PinkShop, 255, 395, 0xFF56B0, 40},
    {Pagoda, 75, -430, 0xFFCE76, 44},
    {PinkShop, 370, -420, 0xFF5CB4, 40},
    {CyanShop, 455, -110, 0x44E4FF, 40},
    {ToriiGate, -410, -230, 0xFFAE60, 34},
};

constexpr Vec2 CITY_BLOCKS[] = {
    {-420, 385}, {-220, 385}, {0, 385}, {220, 385}, {420, 385}, {-460, 120}, {-150, 110},
    {140, 110}, {460, 110}, {-460, -160}, {-150, -140}, {150, -140}, {460, -160}, {-420, -430},
    {-110, -445}, {110, -445}, {410, -430}, {-250, -695}, {0, -695}, {250, -695},
};

void place_landmark(Site& site, const Landmark& landmark) {
    const TrackProp prop = {.kind = landmark.kind, .x = landmark.x, .y = landmark.y, .angle = landmark.angle,
                            .glow = hex(landmark.glow), .size = landmark.size, .lit = true};
    place_prop(site, prop, landmark.kind == Lighthouse ? NO_SHORE : 580);
}

void place_city(Site& site) {
    for (uint32_t i = 0; i < std::size(CITY_BLOCKS); ++i) {
        const Vec2 spot = CITY_BLOCKS[i];
        Landmark landmark = {PinkShop, spot.x, spot.y, 0xFF56B0, 42, spot.y > 0 ? 0 : math::PI};
        if (i % 2 == 1) {
            landmark.kind = CyanShop;
            landmark.glow = 0x40E4FF;
        }
        if (i % 5 == 0) {
            landmark.kind = Pagoda;
            landmark.glow = 0xFFCC72;
        }
        place_landmark(site, landmark);
    }
    if (site.spec().has_bay) place_landmark(site, {Lighthouse, 595, 585, 0xFFE888, 50});
}

void place_landmarks(Site& site) {
    constexpr std::array<std::span<const Landmark>, 3> BY_STYLE = {HARBOUR, SHRINES, BAYSHORE};
    const uint8_t style = site.spec().scenery_style;
    if (style >= BY_STYLE.size()) return place_city(site);
    for (const Landmark& landmark : BY_STYLE[style]) place_landmark(site, landmark);
}

void place_boats(Site& site) {
    constexpr std::array<Vec3, 4> BOATS = {{{-340, 650, 0}, {-60, 668, 1.8F}, {220, 656, 3.6F}, {430, 664, 5.1F}}};
    if (!site.spec().has_bay) return;
    for (const auto& [x, y, phase] : BOATS) {
        site.props.push_back(
            {.kind = Boat, .x = x, .y = y, .glow = hex(0xFFD07A), .size = 26, .phase = phase, .lit = true});
    }
}

// --- Along the road: by turns on both sides. Where it is raised, nothing stands beside it. ---

void place_fans(Site& site) {
    constexpr uint32_t SAMPLES[] = {12, 18, 42, 74, 118, 162, 206, 252, 294};
    constexpr float QUARTER_TURN = math::PI / 2;
    for (uint32_t k = 0; k < std::size(SAMPLES); ++k) {
        const TrackSample& sample = site.road[SAMPLES[k]];
        const float side = k % 2 == 0 ? -1 : 1;
        const Vec2 spot = sample.side_point(57 * side);
        if (sample.z > 2 || !is_free(site, spot, {.shore = 576, .road = 50, .props = 34})) continue;
        const float to_road = std::atan2(-side * sample.normal.y, -side * sample.normal.x);
        site.props.push_back({.kind = FanStand, .x = spot.x, .y = spot.y,
                              .angle = std::round(to_road / QUARTER_TURN) * QUARTER_TURN, .glow = hex(0xFFE080),
                              .size = 24, .phase = 1.1F * static_cast<float>(k)});
    }
}

void place_ramen_shops(Site& site) {
    constexpr uint32_t SAMPLES[] = {28, 62, 98, 142, 186, 232, 276};
    for (uint32_t k = 0; k < std::size(SAMPLES); ++k) {
        const TrackSample& sample = site.road[SAMPLES[k]];
        const Vec2 spot = sample.side_point(k % 2 == 0 ? 68 : -68);
        if (sample.z > 2 || !is_free(site, spot, {.shore = 570, .road = 60, .props = 42})) continue;
        site.props.push_back({.kind = RamenShop, .x = spot.x, .y = spot.y, .angle = k % 2 == 0 ? 0 : math::PI,
                              .glow = hex(0xFFC66C), .size = 36, .lit = true});
    }
}

// At the start and at each sector's line; a sprint also has them at its finish.
void place_flags(Site& site) {
    const uint32_t finish = site.spec().is_sprint ? SPRINT_FINISH : START_LINE;
    for (const uint32_t i : {START_LINE, finish, 80U, 160U, 240U}) {
        const TrackSample& sample = site.road[i];
        if (sample.z > 3) continue;
        for (const float distance : {-49.0F, 49.0F}) {
            const Vec2 spot = sample.side_point(distance);
            if (!is_free(site, spot, {.shore = 578, .road = 44})) continue;
            site.props.push_back({.kind = FlagPole, .x = spot.x, .y = spot.y, .glow = hex(0x4CE8FF), .size = 20});
        }
    }
}

void place_lamps(Site& site) {
    for (uint32_t k = 0; k < 20; ++k) {
        const TrackSample& sample = site.road[6 + 16 * k];
        const Vec2 spot = sample.side_point(k % 2 == 0 ? 50 : -50);
        if (sample.z > 2.5F || !is_free(site, spot, {.shore = 575, .road = 44})) continue;
        site.props.push_back({.kind = StreetLamp, .x = spot.x, .y = spot.y,
                              .glow = hex(k % 3 == 1 ? 0x4CE0FF : 0xFFCC72), .size = 36, .lit = true});
    }
}

// --- Trees, wherever there is room ---

void scatter_trees(Site& site) {
    const bool sakura = site.spec().scenery_style == 1;
    Random random{0x74EE2000U + uint64_t{997} * site.stage};
    for (uint32_t left = sakura ? 110 : 84; left > 0; --left) {
        const float across = random.unit();
        const float along = random.unit();
        const Vec2 spot = {(across - 0.5F) * 1440, (along - 0.5F) * 1360};
        // What falls into the water doesn't ask for its kind.
        if (site.spec().has_bay && spot.y > 565) continue;
        if (kurvane_drift::in_river(site.stage, spot.x, spot.y)) continue;
        const bool blossoms = random.unit() < (sakura ? 0.72F : 0.45F);
        place_prop(site, {.kind = blossoms ? BlossomTree : GreenTree, .x = spot.x, .y = spot.y, .glow = {}});
    }
}

} // namespace

std::vector<TrackProp> kurvane_models::place_scenery(uint32_t stage, std::span<const TrackSample> road) {
    Site site{stage, road, {}};
    site.props.reserve(140);
    place_landmarks(site);
    place_boats(site);
    place_fans(site);
    place_ramen_shops(site);
    place_flags(site);
    scatter_trees(site);
    place_lamps(site);
    return std::move(site.props);
}
