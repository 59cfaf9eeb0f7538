#include "engine/base/core_worker.h"
#include "engine/base/table.h"
#include "engine/render/math.h"
#include "engine/stack_engine/tint.h"
#include "games/kurvane/tables.h"
#include "games/kurvane/track.h"

#include <cmath>
#include <cstdlib>
#include <limits>
#include <optional>
#include <span>

namespace {

using kurvane_drift::hex;
using kurvane_drift::RiverBand;

// --- Colours ---

struct Palette {
    uint32_t ground_a = 0;
    uint32_t ground_b = 0;
    uint32_t dashes = 0;
    uint32_t asphalt = 0;
    uint32_t patch = 0; // of newer asphalt
    uint32_t shoulder = 0;
    uint32_t paving = 0;
};

// By a stage's scenery style.
constexpr Palette PALETTES[] = {
    {hex(0x4A7A44), hex(0x406E3E), hex(0xF6D05C), hex(0x404452), hex(0x343C4E), hex(0x8A868E), hex(0x9A9494)},
    {hex(0x607E48), hex(0x527240), hex(0xF4C456), hex(0x42444E), hex(0x363A46), hex(0x948A7E), hex(0xA4988A)},
    {hex(0x528A4E), hex(0x467E46), hex(0xF8D660), hex(0x484C56), hex(0x3C424E), hex(0x8A868E), hex(0x9A9494)},
    {hex(0x38484E), hex(0x303E44), hex(0xFFC64C), hex(0x363A4C), hex(0x2C344A), hex(0x7A7E90), hex(0x545C72)},
};

constexpr uint32_t WHITE_LINE = hex(0xEAECF2);

// --- Finding the road ---

// A coarse grid over the map that knows the road samples around each of its squares.
class RoadGrid {
public:
    explicit RoadGrid(const GroundMap& map)
        : middle_(static_cast<float>(map.size) / 2), cell_size_(map.cell_size),
          square_(static_cast<float>(map.size / SIDE)) {}

    void add(uint16_t sample, float x, float y) {
        constexpr int32_t REACH = 3;
        const int32_t column = place(x);
        const int32_t row = place(y);
        for (int32_t r = std::max(row - REACH, 0); r <= std::min(row + REACH, SIDE - 1); ++r) {
            for (int32_t c = std::max(column - REACH, 0); c <= std::min(column + REACH, SIDE - 1); ++c) {
                squares_[static_cast<size_t>(r * SIDE + c)].push_back(sample);
            }
        }
    }
    std::span<const uint16_t> near(float x, float y) const {
        return squares_[static_cast<size_t>(place(y) * SIDE + place(x))];
    }

private:
    static constexpr int32_t SIDE = 32;

    int32_t place(float at) const {
        return num::clamp(num::to_i32((middle_ + at / cell_size_) / square_), 0, SIDE - 1);
    }

    float middle_ = 0;
    float cell_size_ = 1;
    float square_ = 1; // cells to a side
    std::array<std::vector<uint16_t>, SIDE * SIDE> squares_;
};

constexpr float RAISED = 4.5F; // from this height on a road is a flyover, with ground below it

float squared_distance(const TrackSample& sample, float x, float y) {
    const float dx = sample.x - x;
    const float dy = sample.y - y;
    return dx * dx + dy * dy;
}

// --- One cell after the other ---

struct Cell {
    uint32_t column = 0;
    uint32_t row = 0;
    float x = 0; // in the world
    float y = 0;

    // Chequers of so many cells, a power of two.
    bool chequered(uint32_t size) const { return ((column ^ row) & size) == 0; }
};

struct Paint {
    uint32_t colour = 0;
    uint8_t kind = 0;
};

// From the edge of some water inward: foam, then shallow, then deep water.
Paint water(float from_edge, float foam, float shallow) {
    if (from_edge < foam) return {hex(0xA4D6E8), 1};
    if (from_edge < shallow) return {hex(0x245C86), 2};
    return {hex(0x1A446C), 3};
}

class GroundPainter {
public:
    GroundPainter(GroundMap& map, const RaceTrack& track);
    void paint_rows(uint32_t first, uint32_t last); // `last` excluded

private:
    std::optional<Paint> bay(const Cell& cell) const;
    std::optional<Paint> river(const Cell& cell) const;
    uint32_t land(const Cell& cell) const;
    uint32_t road(const Cell& cell, uint32_t sample, float ahead, float aside) const;
    uint32_t roadside(const Cell& cell, uint32_t sample, float ahead, float aside) const;
    uint32_t open_land(const Cell& cell) const;
    uint32_t plain_ground(const Cell& cell) const {
        return cell.chequered(8) ? palette_.ground_b : palette_.ground_a;
    }
    bool is_start_or_finish(const Cell& cell, uint32_t sample) const;
    bool is_below_flyover(const Cell& cell) const;

    GroundMap& map_;
    const RaceTrack& track_;
    const StageSpec& stage_;
    const Palette& palette_;
    const RiverBand* river_;
    bool in_city_;
    RoadGrid low_road_;
    RoadGrid high_road_;

    // Sines that depend on one coordinate only, by the cell's column or row.
    std::vector<float> shoreline_;    // by column
    std::vector<float> river_centre_; // by column for a river along x, else by row
    std::vector<float> patch_column_; // their product tells where the asphalt is newer
    std::vector<float> patch_row_;
};

GroundPainter::GroundPainter(GroundMap& map, const RaceTrack& track)
    : map_(map), track_(track), stage_(kurvane_drift::STAGE_TABLE[track.stage]),
      palette_(PALETTES[stage_.scenery_style]), river_(kurvane_drift::river_of(track.stage)),
      in_city_(stage_.scenery_style == 3), low_road_(map), high_road_(map) {
    for (uint16_t i = 0; i < track.road.size(); ++i) {
        const TrackSample& sample = track.road[i];
        (sample.z > RAISED ? high_road_ : low_road_).add(i, sample.x, sample.y);
    }
    for (uint32_t i = 0; i < map.size; ++i) {
        const float at = map.cell_size * (static_cast<float>(i) - static_cast<float>(map.size) / 2);
        shoreline_.push_back(602 + 14 * std::sin(0.008F * at) + 10 * std::cos(0.0035F * at));
        river_centre_.push_back(river_ != nullptr ? river_->centre(at) : 0);
        patch_column_.push_back(std::sin(0.025F * at));
        patch_row_.push_back(std::cos(0.025F * at));
    }
}

void GroundPainter::paint_rows(uint32_t first, uint32_t last) {
    const float middle = static_cast<float>(map_.size) / 2;
    size_t i = size_t{first} * map_.size;
    for (uint32_t row = first; row < last; ++row) {
        const float y = map_.cell_size * (static_cast<float>(row) - middle);
        for (uint32_t column = 0; column < map_.size; ++column, ++i) {
            const Cell cell = {column, row, map_.cell_size * (static_cast<float>(column) - middle), y};
            std::optional<Paint> paint = bay(cell);
            if (!paint) paint = river(cell);
            if (!paint) paint = Paint{land(cell), 0};
            map_.paint[i] = is_below_flyover(cell) ? tint::dimmed(paint->colour, 172) : paint->colour;
            map_.kinds[i] = paint->kind;
        }
    }
}

std::optional<Paint> GroundPainter::bay(const Cell& cell) const {
    constexpr float PIERS[] = {-372, -92, 188, 398};
    if (!stage_.has_bay) return std::nullopt;
    const float shore = shoreline_[cell.column];
    if (cell.y > shore - 16 && cell.y < shore + 92) {
        for (const float pier : PIERS) {
            if (std::fabs(cell.x - pier) >= 15) continue;
            if (cell.column % 7 == 0 && cell.row % 9 == 0) return Paint{hex(0xDACEB2), 0};
            return Paint{hex(cell.row % 3 == 0 ? 0x704A2C : 0x8A5E3A), 0};
        }
    }
    if (cell.y > shore) return water(cell.y - shore, 7, 36);
    if (cell.y > shore - 18) return Paint{hex(cell.chequered(4) ? 0x908A84 : 0x807A75), 0};
    return std::nullopt;
}

std::optional<Paint> GroundPainter::river(const Cell& cell) const {
    if (river_ == nullptr) return std::nullopt;
    const float distance = river_->along_x ? std::fabs(cell.y - river_centre_[cell.column])
                                           : std::fabs(cell.x - river_centre_[cell.row]);
    if (distance >= river_->half_width) return std::nullopt;
    return water(river_->half_width - distance, 4.5F, 14);
}

// --- The road ---

constexpr float ROAD_EDGE = 38; // from its middle

uint32_t GroundPainter::land(const Cell& cell) const {
    constexpr float REACH = 66;
    uint32_t nearest = 0;
    float best = std::numeric_limits<float>::infinity();
    for (const uint16_t i : low_road_.near(cell.x, cell.y)) {
        const float distance = squared_distance(track_.road[i], cell.x, cell.y);
        if (distance >= best) continue;
        best = distance;
        nearest = i;
    }
    if (best >= REACH * REACH) return open_land(cell);
    const TrackSample& sample = track_.road[nearest];
    const float ahead = sample.ahead(cell.x, cell.y);
    const float aside = std::fabs(sample.beside(cell.x, cell.y));
    return aside < ROAD_EDGE ? road(cell, nearest, ahead, aside) : roadside(cell, nearest, ahead, aside);
}

// Patterns along the road: which stripe of so many units a point lies in.
int32_t stripe(uint32_t sample, float ahead, int32_t size) {
    return num::to_i32(ahead + 16 * static_cast<float>(sample)) / size;
}

bool GroundPainter::is_start_or_finish(const Cell& cell, uint32_t sample) const {
    const auto crosses = [&](uint32_t line, float reach) {
        return sample + 1 >= line && sample <= line + 1 &&
               std::fabs(track_.road[line].ahead(cell.x, cell.y)) < reach;
    };
    return crosses(START_LINE, 10) || (track_.is_sprint && crosses(SPRINT_FINISH, 11));
}

uint32_t GroundPainter::road(const Cell& cell, uint32_t sample, float ahead, float aside) const {
    const bool has_crosswalks = in_city_ || track_.stage == 0;
    const bool is_crosswalk = sample == 44 || sample == 118 || sample == 198 || sample == 272;
    const bool is_sector = sample == 80 || sample == 160 || sample == 240;
    if (is_start_or_finish(cell, sample)) return cell.chequered(2) ? WHITE_LINE : hex(0x1A1C24);
    if (is_sector && std::fabs(ahead) < 3.5F) return hex(0x48D6F4);
    if (has_crosswalks && is_crosswalk && std::fabs(ahead) < 9.5F && aside < 33.5F &&
        num::to_i32(aside) / 5 % 2 == 0) {
        return hex(0xE2E8F2);
    }
    if (aside < 1.8F && stripe(sample, ahead, 12) % 2 == 0) return palette_.dashes;
    if (aside > 35.2F) return WHITE_LINE;
    const bool is_patch = patch_column_[cell.column] * patch_row_[cell.row] > 0.54F;
    const uint32_t asphalt = is_patch ? palette_.patch : palette_.asphalt;
    const bool is_speck = (((cell.column + 7 * cell.row) ^ (7 * cell.column)) & 7) == 0;
    return is_speck ? tint::dimmed(asphalt, 240) : asphalt;
}

uint32_t GroundPainter::roadside(const Cell& cell, uint32_t sample, float ahead, float aside) const {
    if (aside < 44) { // kerb
        if (std::fabs(track_.road[sample].curvature) > 0.026F) {
            return hex(stripe(sample, ahead, 8) % 2 != 0 ? 0xF0EEE6 : 0xDC3838);
        }
        return stripe(sample, ahead, 9) % 2 != 0 ? tint::dimmed(palette_.shoulder, 232) : palette_.shoulder;
    }
    if (aside < 51) return cell.chequered(4) ? palette_.paving : palette_.shoulder; // sidewalk
    if (aside >= 58.5F && aside <= 63.5F) { // hazard rail
        return hex(stripe(sample, ahead, 10) % 2 == 0 ? 0xF4C03A : 0x262A38);
    }
    return tint::dimmed(plain_ground(cell), 238);
}

// --- Away from the road ---

uint32_t GroundPainter::open_land(const Cell& cell) const {
    const auto is_street = [](float at) { return num::to_i32(std::fabs(at)) % 180 < 28; };
    const bool is_square = cell.x > -310 && cell.x < 310 && cell.y > -640 && cell.y < -240;
    if (is_square || (in_city_ && (is_street(cell.x) || is_street(cell.y)))) {
        const bool is_joint = cell.column % 5 == 0 || cell.row % 5 == 0;
        return is_joint ? tint::dimmed(palette_.paving, 224) : palette_.paving;
    }
    const bool is_speck = (((13 * cell.column) ^ (13 * cell.row)) & 15) == 0;
    return is_speck ? tint::dimmed(plain_ground(cell), 236) : plain_ground(cell);
}

bool GroundPainter::is_below_flyover(const Cell& cell) const {
    constexpr float REACH = 42;
    constexpr float SHIFT = 8; // the light comes from one side
    for (const uint16_t i : high_road_.near(cell.x, cell.y)) {
        if (squared_distance(track_.road[i], cell.x - SHIFT, cell.y - SHIFT) < REACH * REACH) return true;
    }
    return false;
}

// --- What is painted over the finished ground ---

// The cell at a world point; nothing on the map's rim and beyond.
std::optional<size_t> inner_cell(const GroundMap& map, int32_t column, int32_t row) {
    const auto last = static_cast<int32_t>(map.size) - 1;
    if (column < 1 || column >= last || row < 1 || row >= last) return std::nullopt;
    return static_cast<size_t>(row) * map.size + static_cast<size_t>(column);
}

int32_t cell_at(const GroundMap& map, float at) {
    return num::to_i32(static_cast<float>(map.size) / 2 + at / map.cell_size);
}

void paint_plaza(GroundMap& map, const TrackProp& prop, int32_t radius) {
    const int32_t column = cell_at(map, prop.x);
    const int32_t row = cell_at(map, prop.y);
    for (int32_t b = -radius; b <= radius; ++b) {
        for (int32_t a = -radius; a <= radius; ++a) {
            const int32_t distance = a * a + b * b; // squared
            const std::optional<size_t> cell = inner_cell(map, column + a, row + b);
            if (distance > radius * radius || !cell || map.kinds[*cell] != 0) continue;
            const bool is_rim = distance > (radius - 2) * (radius - 2);
            const bool is_light = (((column + a) ^ (row + b)) & 2) == 0;
            map.paint[*cell] = hex(is_rim ? 0xBAAC98 : is_light ? 0xA49A8C : 0x948A7E);
        }
    }
}

struct Shadow {
    float radius = 0;
    float strength = 0;
};

constexpr auto SHADOWS = table_by_kind<TrackPropKind::FlagPole, Shadow>({
    {TrackPropKind::PinkShop, {30, 0.38F}}, {TrackPropKind::CyanShop, {30, 0.38F}},
    {TrackPropKind::Pagoda, {30, 0.38F}}, {TrackPropKind::ToriiGate, {26, 0.36F}},
    {TrackPropKind::Lighthouse, {26, 0.36F}}, {TrackPropKind::BlossomTree, {20, 0.30F}},
    {TrackPropKind::GreenTree, {20, 0.30F}}, {TrackPropKind::StreetLamp, {9, 0.24F}}, {TrackPropKind::NitroCan, {}},
    {TrackPropKind::Boat, {}}, {TrackPropKind::ItemBox, {}}, {TrackPropKind::Coin, {}},
    {TrackPropKind::FanStand, {14, 0.28F}}, {TrackPropKind::RamenShop, {30, 0.38F}},
    {TrackPropKind::FlagPole, {14, 0.28F}},
});

// Chevrons that point along the road.
void paint_boost_pad(GroundMap& map, const BoostPad& pad) {
    for (int32_t i = -14; i <= 14; ++i) {
        for (int32_t j = -10; j <= 10; ++j) {
            const auto ahead = static_cast<float>(i);
            const auto aside = static_cast<float>(j);
            const std::optional<size_t> cell =
                inner_cell(map, cell_at(map, pad.x + pad.dir.x * ahead - pad.dir.y * aside),
                           cell_at(map, pad.y + pad.dir.y * ahead + pad.dir.x * aside));
            if (!cell) continue;
            const int32_t band = (std::abs(j) + i + 14) % 7;
            map.paint[*cell] = hex(band == 3 ? 0xFFE05C : band < 3 ? 0x42F2FF : 0x1C2A42);
        }
    }
}

} // namespace

void kurvane_drift::paint_ground(GroundMap& ground, const RaceTrack& track) {
    GroundPainter painter(ground, track);
    const uint32_t middle = ground.size / 2;
    pixel_core::share_work([&] { painter.paint_rows(0, middle); }, [&] { painter.paint_rows(middle, ground.size); });
    for (const TrackProp& prop : track.props) {
        if (prop.kind == TrackPropKind::Pagoda) paint_plaza(ground, prop, 14);
        if (prop.kind == TrackPropKind::ToriiGate) paint_plaza(ground, prop, 10);
    }
    for (const TrackProp& prop : track.props) {
        const Shadow& shadow = SHADOWS[static_cast<size_t>(prop.kind)];
        ground.stamp_shadow(prop.x, prop.y, shadow.radius, shadow.radius, shadow.strength);
    }
    for (const BoostPad& pad : track.boost_pads) {
        if (pad.z <= RAISED) paint_boost_pad(ground, pad);
    }
    ground.display = ground.paint;
}
