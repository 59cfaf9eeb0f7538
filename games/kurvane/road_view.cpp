// Roads that stand above the ground plane, painted over it segment by segment.
#include "games/kurvane/view.h"

#include "engine/base/table.h"
#include "engine/stack_engine/plot.h"
#include "engine/stack_engine/tint.h"
#include "games/kurvane/game.h"

#include <array>
#include <cmath>

using namespace kurvane_drift;
using stack_engine::rounded;
using stack_engine::ScreenPoint;
using stack_engine::set_pixel;

namespace {

// To both sides of the road's middle.
constexpr float DECK_EDGE = 40;
constexpr float EDGE_LINE = 34.5F;
constexpr float POSTS = 0.78F * 38;

struct RoadColours {
    uint32_t post = 0;
    uint32_t side = 0;
    uint32_t deck = 0;
    uint32_t rail = 0;
    uint32_t edge_line = 0;
    uint32_t centre_dash = 0;
};
constexpr auto ROAD_COLOURS = table_by_kind<SkyPreset::day, RoadColours>({
    {SkyPreset::night, {hex(0x474B58), hex(0x565B67), hex(0x3A3F4B), hex(0x8F949F), hex(0xB4B8BE), hex(0xBFA042)}},
    {SkyPreset::sunset, {hex(0x535867), hex(0x656A79), hex(0x444A58), hex(0xA8AEBA), hex(0xD4D7DE), hex(0xE0BC4D)}},
    {SkyPreset::day, {hex(0x5C6272), hex(0x707686), hex(0x4C5262), hex(0xBAC0CE), hex(0xEAEEF6), hex(0xF8D056)}},
});

bool is_elevated(const TrackSample& sample) { return sample.z > ELEVATED_HEIGHT; }

// --- Shapes ---

// What lies inside is one run in every row; the edges have a little slack, so that neighbours leave no gap.
void fill_triangle(Canvas& canvas, uint32_t colour, Vec2 a, Vec2 b, Vec2 c) {
    constexpr float SLACK = 0.01F;
    const float area = (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
    if (!(std::fabs(area) >= 0.25F)) return;
    const float sign = area < 0 ? -1.0F : 1.0F;
    const std::array<Vec2, 3> corners = {a, b, c};
    const std::array<Vec2, 3> ways = {b - a, c - b, a - c};
    const auto [left, right] = std::minmax({a.x, b.x, c.x});
    const auto [top, bottom] = std::minmax({a.y, b.y, c.y});
    const Span columns = stack_engine::visible(left, right, FRAME_WIDTH);
    const Span rows = stack_engine::visible(top, bottom, FRAME_HEIGHT);

    for (int32_t y = rows.first; y <= rows.last; ++y) {
        std::array<float, 3> across; // the part of the cross products that holds for the row
        Span run = columns;
        for (size_t i = 0; i < corners.size(); ++i) {
            across[i] = ways[i].x * (static_cast<float>(y) + 0.5F - corners[i].y);
            const float end = across[i] + ways[i].y * (corners[i].x - 0.5F);
            run = narrowed(run, sign * ways[i].y, -INFINITY, sign * end + SLACK);
        }
        const auto is_inside = [&](int32_t x) {
            for (size_t i = 0; i < corners.size(); ++i) {
                const float cross = across[i] - ways[i].y * (static_cast<float>(x) + 0.5F - corners[i].x);
                if (cross * sign < -SLACK) return false;
            }
            return true;
        };
        while (run.first <= run.last && !is_inside(run.first)) ++run.first;
        while (run.first <= run.last && !is_inside(run.last)) --run.last;
        for (int32_t x = run.first; x <= run.last; ++x) canvas.at(x, y) = colour;
    }
}

// The corners in turn.
void fill_quad(Canvas& canvas, uint32_t colour, Vec2 a, Vec2 b, Vec2 c, Vec2 d) {
    fill_triangle(canvas, colour, a, b, c);
    fill_triangle(canvas, colour, a, c, d);
}

// A row of square dots.
void draw_line(Canvas& canvas, Vec2 from, Vec2 to, int32_t dot, uint32_t colour) {
    const float steps = std::ceil(std::fmax(std::fabs(to.x - from.x), std::fabs(to.y - from.y)));
    if (!(steps > 0)) return;
    for (float k = 0; k <= steps; ++k) {
        const ScreenPoint at = rounded(mix(from, to, k / steps));
        for (int32_t y = 0; y < dot; ++y) {
            for (int32_t x = 0; x < dot; ++x) set_pixel(canvas, at.x + x, at.y + y, colour);
        }
    }
}

// --- Parts of the road ---

// Beside the middle of the road, `lift` pixels above it.
Vec2 road_point(const StackCamera& camera, const TrackSample& sample, float side, float lift = 0) {
    const Vec2 at = sample.side_point(side);
    return camera.project(at.x, at.y, sample.z + lift);
}

void draw_post(const StackCamera& camera, Canvas& canvas, const TrackSample& sample, float side, uint32_t colour) {
    const Vec2 place = sample.side_point(side);
    const Vec2 foot = camera.project(place.x, place.y);
    const float top = foot.y - (sample.z - 2);
    if (foot.x < -20 || foot.x > 380 || foot.y < -20 || top > 300) return;
    const Span columns = stack_engine::visible(num::round_to_i32(foot.x), 3, FRAME_WIDTH);
    const int32_t last_row = std::min(num::round_to_i32(foot.y), FRAME_HEIGHT - 1);
    for (int32_t y = std::max(num::round_to_i32(top), 0); y <= last_row; ++y) {
        for (int32_t x = columns.first; x <= columns.last; ++x) {
            const bool is_edge = x == columns.first || x == columns.last;
            canvas.at(x, y) = is_edge ? tint::dimmed(colour, 170) : colour;
        }
    }
}

void draw_posts(const KurvaneDriftGame& game, Canvas& canvas, uint32_t colour) {
    for (size_t i = 0; i < game.track.road.size(); i += 4) {
        const TrackSample& sample = game.track.road[i];
        if (sample.z < 5) continue;
        draw_post(game.camera, canvas, sample, POSTS, colour);
        draw_post(game.camera, canvas, sample, -POSTS, colour);
    }
}

bool is_segment_visible(const StackCamera& camera, const TrackSample& from, const TrackSample& to) {
    const Vec2 a = road_point(camera, from, 0);
    const Vec2 b = road_point(camera, to, 0);
    return std::fmax(a.x, b.x) >= -54 && std::fmin(a.x, b.x) <= 414 && std::fmax(a.y, b.y) >= -54 &&
           std::fmin(a.y, b.y) <= 334;
}

// Calls draw(from, to, number) for the way from each sample to the next where the road is elevated.
template <class Draw>
void for_each_segment(const KurvaneDriftGame& game, Draw draw) {
    const std::vector<TrackSample>& road = game.track.road;
    const size_t count = game.track.is_sprint ? road.size() - 1 : road.size();
    for (size_t i = 0; i < count; ++i) {
        const TrackSample& from = road[i];
        const TrackSample& to = road[(i + 1) % road.size()];
        if ((is_elevated(from) || is_elevated(to)) && is_segment_visible(game.camera, from, to)) draw(from, to, i);
    }
}

void fill_deck(const StackCamera& camera, Canvas& canvas, const TrackSample& from, const TrackSample& to, float lift,
               uint32_t colour) {
    fill_quad(canvas, colour, road_point(camera, from, -DECK_EDGE, lift), road_point(camera, from, DECK_EDGE, lift),
              road_point(camera, to, DECK_EDGE, lift), road_point(camera, to, -DECK_EDGE, lift));
}

// The same deck a little lower: its own top covers all but the side.
void draw_deck_sides(const KurvaneDriftGame& game, Canvas& canvas, uint32_t colour) {
    for_each_segment(game, [&](const TrackSample& from, const TrackSample& to, size_t) {
        const float thickness = num::clamp(0.3F * std::fmax(from.z, to.z), 2.5F, 4.5F);
        fill_deck(game.camera, canvas, from, to, -thickness, colour);
    });
}

void draw_deck_tops(const KurvaneDriftGame& game, Canvas& canvas, const RoadColours& colours) {
    for_each_segment(game, [&](const TrackSample& from, const TrackSample& to, size_t number) {
        const auto line = [&](float side, float lift, int32_t dot, uint32_t colour) {
            draw_line(canvas, road_point(game.camera, from, side, lift), road_point(game.camera, to, side, lift), dot,
                      colour);
        };
        fill_deck(game.camera, canvas, from, to, 0, colours.deck);
        for (const float side : {DECK_EDGE, -DECK_EDGE}) line(side, 2, 2, colours.rail);
        for (const float side : {EDGE_LINE, -EDGE_LINE}) line(side, 0, 1, colours.edge_line);
        if (number % 2 == 0) line(0, 0, 2, colours.centre_dash);
    });
}

// The chevrons point up the screen, wherever the road leads.
void draw_boost_pad(const KurvaneDriftGame& game, Canvas& canvas, const BoostPad& pad) {
    const Vec2 point = game.camera.project(pad.x, pad.y, pad.z + 0.5F);
    if (point.x < -20 || point.x > 380 || point.y < -20 || point.y > 300) return;
    const ScreenPoint at = rounded(point);
    for (int32_t up = -6; up <= 6; ++up) {
        for (int32_t x = -8; x <= 8; ++x) {
            const int32_t stripe = (up + std::abs(x) + 10) % 5;
            set_pixel(canvas, at.x + x, at.y - up, stripe < 3 ? hex(0x42F2FF) : hex(0xFFE05C));
        }
    }
}

// A raised road hides the chequer on the ground, and has its own, which slopes and bends with the deck.
void draw_start_line(const KurvaneDriftGame& game, Canvas& canvas) {
    constexpr float SQUARE = 5;
    const TrackSample& line = game.track.road[START_LINE];
    if (!is_elevated(line) || !is_segment_visible(game.camera, line, line)) return;
    for (int32_t row = -2; row < 2; ++row) {
        const TrackSample& neighbour = game.track.road[row < 0 ? START_LINE - 1 : START_LINE + 1];
        const float part = SQUARE / std::fabs(line.ahead(neighbour.x, neighbour.y)); // of the way there
        const auto corner = [&](int32_t ahead, int32_t aside) {
            const float side = SQUARE * static_cast<float>(aside);
            return mix(road_point(game.camera, line, side), road_point(game.camera, neighbour, side),
                       part * static_cast<float>(std::abs(ahead)));
        };
        for (int32_t column = -7; column < 7; ++column) {
            fill_quad(canvas, (row + column) % 2 == 0 ? hex(0xEAECF2) : hex(0x1A1C24), corner(row, column),
                      corner(row, column + 1), corner(row + 1, column + 1), corner(row + 1, column));
        }
    }
}

} // namespace

bool kurvane_drift::near_elevated_road(const RaceTrack& track, uint32_t sample) {
    for (int32_t steps = -2; steps <= 2; ++steps) {
        if (is_elevated(track.road[sample_after(track.is_sprint, sample, steps)])) return true;
    }
    return false;
}

void kurvane_drift::draw_elevated_road(const KurvaneDriftGame& game, Canvas& canvas) {
    constexpr float RAISED_PAD = 4.5F; // lower ones are painted on the ground
    const RoadColours& colours = ROAD_COLOURS[static_cast<size_t>(game.sky)];
    draw_posts(game, canvas, colours.post);
    draw_deck_sides(game, canvas, colours.side);
    draw_deck_tops(game, canvas, colours);
    draw_start_line(game, canvas);
    for (const BoostPad& pad : game.track.boost_pads) {
        if (pad.z > RAISED_PAD) draw_boost_pad(game, canvas, pad);
    }
}
