// The tools of a cart's script: memory, overlay, tones, geometry, ways on a map.
#include "engine/cart/play/script_args.h"

#include "engine/base/number.h"
#include "engine/render/canvas.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace script_api {

namespace {

constexpr size_t MEMORY_KEYS = 128;
constexpr size_t KEY_BYTES = 48;
constexpr size_t UI_ENTRIES = 1024;
constexpr uint32_t UI_COST = 500000;
constexpr uint8_t TONES = 8;
constexpr uint8_t SEARCHES = 8;
constexpr uint32_t PANEL_BORDER = 0xE8D5B0;

using Host = CartScriptHost;
using Args = ScriptArgs;
using Answer = Result<ScriptValue>;

const ScriptValue NOTHING;

} // namespace

// --- Memory ---

Answer remember(Host& host, const Args& args) {
    if (!args.at(1).is_string()) return fail("Expected save key string");
    const double value = TRY(args.number(2));
    const std::string_view key = args.at(1).text();
    if (key.empty() || key.size() > KEY_BYTES) return fail("Save keys must be 1-48 bytes with finite values");
    auto& memory = host.game.memory;
    if (memory.size() >= MEMORY_KEYS && !memory.contains(key)) return fail("Save full (128 keys)");
    memory.insert_or_assign(std::string(key), value);
    return NOTHING;
}

Answer recall(Host& host, const Args& args) {
    if (!args.at(1).is_string()) return fail("Expected save key string");
    const auto found = host.game.memory.find(args.at(1).text());
    if (found != host.game.memory.end()) return ScriptValue(found->second);
    return ScriptValue(script::to_number(args.at(2)).value_or(0));
}

// --- Overlay ---

namespace {

struct UiBox {
    int32_t x;
    int32_t y;
    int32_t w;
    int32_t h;
};

Result<int32_t> pixel_position(const Args& args, size_t position) {
    return num::to_i32(std::round(num::clamp(TRY(args.number(position)), -4096.0, 4096.0)));
}

Result<UiBox> read_box(CartGame& game, const Args& args) {
    const int32_t x = TRY(pixel_position(args, 1));
    const int32_t y = TRY(pixel_position(args, 2));
    const int32_t w = std::clamp(num::to_i32(std::round(TRY(args.number(3)))), 0, FRAME_WIDTH);
    const int32_t h = std::clamp(num::to_i32(std::round(TRY(args.number(4)))), 0, FRAME_HEIGHT);
    game.ui_budget += static_cast<uint32_t>(w * h);
    return UiBox{x, y, w, h};
}

void add_rect(CartGame& game, const UiBox& box, uint32_t colour) {
    game.ui_list.push_back(UiRect{box.x, box.y, box.w, box.h, colour});
}

Answer within_budget(const CartGame& game) {
    if (game.ui_list.size() > UI_ENTRIES || game.ui_budget > UI_COST) return fail("UI budget exceeded");
    return NOTHING;
}

} // namespace

Answer ui_rect(Host& host, const Args& args) {
    const UiBox box = TRY(read_box(host.game, args));
    add_rect(host.game, box, TRY(args.colour(5)));
    return within_budget(host.game);
}

Answer ui_text(Host& host, const Args& args) {
    const int32_t x = TRY(pixel_position(args, 1));
    const int32_t y = TRY(pixel_position(args, 2));
    if (args.count() < 3) return fail("Expected UI text");
    std::string words = args.text(3, 80);
    host.game.ui_budget += 20 * static_cast<uint32_t>(words.size());
    const uint32_t colour = TRY(args.colour(4));
    host.game.ui_list.push_back(UiText{std::move(words), x, y, colour});
    return within_budget(host.game);
}

Answer ui_bar(Host& host, const Args& args) {
    UiBox box = TRY(read_box(host.game, args));
    host.game.ui_budget += static_cast<uint32_t>(box.w * box.h);
    add_rect(host.game, box, TRY(args.colour(7)));
    const double fraction = num::clamp(TRY(args.number(5)), 0.0, 1.0);
    const uint32_t fill = TRY(args.colour(6));
    box.w = num::to_i32(fraction * box.w);
    add_rect(host.game, box, fill);
    return within_budget(host.game);
}

Answer ui_panel(Host& host, const Args& args) {
    const UiBox box = TRY(read_box(host.game, args));
    const uint32_t fill = TRY(args.colour(5));
    const uint32_t border = args.count() >= 6 ? TRY(args.colour(6)) : PANEL_BORDER;
    add_rect(host.game, box, border);
    if (box.w > 2 && box.h > 2) add_rect(host.game, {box.x + 1, box.y + 1, box.w - 2, box.h - 2}, fill);
    return within_budget(host.game);
}

// --- Tones ---

namespace {

ToneWave wave_named(std::string_view name) {
    if (name == "sin" || name == "sine") return ToneWave::Sine;
    if (name == "sq" || name == "square") return ToneWave::Square;
    return name == "saw" || name == "sawtooth" ? ToneWave::Saw : ToneWave::Triangle;
}

} // namespace

Answer tone(Host& host, const Args& args) {
    if (host.synth == nullptr || host.game.tone_count >= TONES) return NOTHING;
    const ToneWave wave = args.count() >= 4 ? wave_named(args.text(4, 16)) : ToneWave::Triangle;
    const std::optional<double> loudness = script::to_number(args.at(5));
    const double volume = loudness ? std::fmin(std::fmax(*loudness, 0.01), 0.16) : 0.07;
    const double from = num::clamp(TRY(args.number(1)), 30.0, 10000.0);
    const double to = num::clamp(TRY(args.number(2)), 30.0, 10000.0);
    const double seconds = num::clamp(TRY(args.number(3)), 0.01, 1.0);
    host.synth->push_tone(wave, num::to_f32(from), num::to_f32(to), num::to_f32(seconds), num::to_f32(volume));
    ++host.game.tone_count;
    return NOTHING;
}

// --- Geometry ---

// How far a moving circle gets before it meets another one that stands: a fraction of its way.
Answer sweep(Host&, const Args& args) {
    const auto [x0, y0, x1, y1, cx, cy, r] = TRY(args.numbers<7>());
    const double dx = x0 - cx;
    const double dy = y0 - cy;
    const double c = dx * dx + dy * dy - r * r;
    if (c <= 0) return ScriptValue(0);
    const double vx = x1 - x0;
    const double vy = y1 - y0;
    const double b = dx * vx + dy * vy;
    const double a = vx * vx + vy * vy;
    const double t = (-b - std::sqrt(b * b - a * c)) / a;
    return t <= 1 ? ScriptValue(t) : NOTHING;
}

Answer rotate(Host&, const Args& args) {
    const auto [x, y, angle] = TRY(args.numbers<3>());
    return pair_table(x * std::cos(angle) - y * std::sin(angle), x * std::sin(angle) + y * std::cos(angle));
}

Answer spline(Host&, const Args& args) {
    const auto [p0, p1, p2, p3, at] = TRY(args.numbers<5>());
    const double t = num::clamp(at, 0.0, 1.0);
    const double curve = 2 * p0 - 5 * p1 + 4 * p2 - p3 + t * (3 * (p1 - p2) + p3 - p0);
    return ScriptValue(p1 + 0.5 * t * ((p2 - p0) + t * curve));
}

Answer spring(Host&, const Args& args) {
    const auto [x, v, target, stiffness, seconds] = TRY(args.numbers<5>());
    const double omega = std::fmax(stiffness, 0.0);
    const double dt = std::fmax(seconds, 0.0);
    const double decay = std::exp(-omega * dt);
    const double offset = x - target;
    const double q = v + omega * offset;
    return pair_table(target + (offset + q * dt) * decay, (v - omega * q * dt) * decay);
}

Answer steer(Host&, const Args& args) {
    const auto [current, target, most] = TRY(args.numbers<3>());
    const double turn = std::atan2(std::sin(target - current), std::cos(target - current));
    return ScriptValue(current + num::clamp(turn, -std::fabs(most), std::fabs(most)));
}

Answer overlap(Host&, const Args& args) {
    const double x1 = TRY(args.number(1));
    const double x2 = TRY(args.number(5));
    const double widths = TRY(args.number(3)) + TRY(args.number(7));
    if (!(2 * std::fabs(x1 - x2) <= widths)) return ScriptValue(false);
    const double y1 = TRY(args.number(2));
    const double y2 = TRY(args.number(6));
    const double heights = TRY(args.number(4)) + TRY(args.number(8));
    return ScriptValue(2 * std::fabs(y1 - y2) <= heights);
}

// The elbow of an arm of two bones.
Answer ik2(Host&, const Args& args) {
    const auto [x0, y0, x1, y1, l1, l2] = TRY(args.numbers<6>());
    if (!(l1 > 0) || !(l2 > 0)) return fail("ik2: lengths must be positive");
    const double bend = TRY(args.number(7));
    const double reach = num::clamp(std::hypot(x1 - x0, y1 - y0), std::fabs(l1 - l2), l1 + l2);
    const double d = std::fmax(reach, 1e-9);
    const double angle = std::acos(num::clamp((l1 * l1 + d * d - l2 * l2) / (2 * l1 * d), -1.0, 1.0));
    const double direction = std::atan2(y1 - y0, x1 - x0) + (bend < 0 ? -angle : angle);
    return pair_table(x0 + l1 * std::cos(direction), y0 + l1 * std::sin(direction));
}

// --- Ways on a map of rows of text ---

namespace {

struct GridMap {
    std::string cells; // row by row
    int width = 0;
    int height = 0;

    bool is_wall(int cell) const { return cells[static_cast<size_t>(cell)] == '#'; }
};

Result<GridMap> read_map(const ScriptValue& value) {
    const ScriptTable* rows = value.table();
    if (rows == nullptr) return fail("grid_step requires string rows");
    if (rows->array.empty() || rows->array.size() > 32) return fail("grid_step: 1-32 rows");
    GridMap map;
    for (const ScriptValue& row : rows->array) {
        if (!row.is_string()) return fail("Expected grid row");
        const std::string_view cells = row.text();
        if (map.height == 0) map.width = static_cast<int>(std::min<size_t>(cells.size(), 33));
        const bool ascii = std::ranges::all_of(cells, [](char c) { return static_cast<uint8_t>(c) < 128; });
        if (map.width < 1 || map.width > 32 || cells.size() != static_cast<size_t>(map.width) || !ascii) {
            return fail("grid_step: equal ASCII rows, width 1-32");
        }
        map.cells += cells;
        ++map.height;
    }
    return map;
}

Result<int> read_cell(const GridMap& map, const Args& args, size_t position) {
    const uint32_t column = num::to_u32(TRY(args.number(position)));
    const uint32_t row = num::to_u32(TRY(args.number(position + 1)));
    if (column < 1 || column > static_cast<uint32_t>(map.width) || row < 1 || row > static_cast<uint32_t>(map.height)) {
        return fail("grid_step: coordinates outside map");
    }
    return static_cast<int>(column - 1) + map.width * static_cast<int>(row - 1);
}

// The next cell on a shortest way, found from the goal backward.
std::optional<int> next_cell(const GridMap& map, int start, int goal) {
    constexpr int NONE = -1;
    std::vector<int> next(map.cells.size(), NONE);
    std::vector<int> queue{goal};
    next[static_cast<size_t>(goal)] = goal;
    for (size_t i = 0; i < queue.size(); ++i) {
        const int cell = queue[i];
        if (cell == start) return next[static_cast<size_t>(cell)];
        for (const int neighbour : {cell - 1, cell + 1, cell - map.width, cell + map.width}) {
            if (neighbour < 0 || neighbour >= static_cast<int>(map.cells.size())) continue;
            const bool beside = neighbour / map.width == cell / map.width || neighbour % map.width == cell % map.width;
            if (!beside || map.is_wall(neighbour) || next[static_cast<size_t>(neighbour)] != NONE) continue;
            next[static_cast<size_t>(neighbour)] = cell;
            queue.push_back(neighbour);
        }
    }
    return std::nullopt;
}

} // namespace

Answer grid_step(Host& host, const Args& args) {
    if (host.game.grid_searches >= SEARCHES) return fail("grid_step: max 8 searches per tick");
    ++host.game.grid_searches;
    const GridMap map = TRY(read_map(args.at(1)));
    const int start = TRY(read_cell(map, args, 2));
    const int goal = TRY(read_cell(map, args, 4));
    if (map.is_wall(start) || map.is_wall(goal)) return NOTHING;
    const std::optional<int> step = next_cell(map, start, goal);
    return step ? pair_table(*step % map.width + 1, *step / map.width + 1) : NOTHING;
}

} // namespace script_api
