#include "engine/base/table.h"
#include "games/grellmoor/view/art.h"
#include "games/grellmoor/view/sketch.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace grellmoor {
namespace {

// --- What buildings are made of ---

struct Shades {
    uint8_t light = 0;
    uint8_t middle = 0;
    uint8_t dark = 0;
};
constexpr Shades THATCH = {20, 19, 18};
constexpr Shades SHINGLES = {25, 24, 23};
constexpr Shades SLATE = {41, 40, 39};

uint32_t grain(int32_t x, int32_t y) { return hash32(static_cast<uint32_t>(y) * 131 + static_cast<uint32_t>(x)); }

// Stones in courses; the right side of a wall lies in the shade.
void lay_stones(Sketch& sketch, int32_t x, int32_t y, int32_t w, int32_t h) {
    constexpr std::array<uint8_t, 4> GREYS = {28, 29, 30, 31}; // mortar is the second
    constexpr int32_t COURSE = 4;
    constexpr int32_t STONE = 7;
    for (int32_t down = 0; down < h; ++down) {
        const int32_t course = down / COURSE;
        for (int32_t right = 0; right < w; ++right) {
            const int32_t along = right + course % 2 * 3 + course % 3;
            const bool joint = down % COURSE == COURSE - 1 || along % STONE == 0;
            size_t grey = joint ? 1 : grain(along / STONE, course + x) % 4 == 0 ? 3 : 2;
            if (right >= w - std::max(w / 5, 1)) --grey;
            sketch.put(x + right, y + down, GREYS[grey]);
        }
    }
}

void add_battlements(Sketch& sketch, int32_t x, int32_t y, int32_t w) {
    lay_stones(sketch, x, y + 3, w, 3);
    sketch.fill(x, y + 3, w, 1, 31);
    for (int32_t right = (w + 2) % 5 / 2; right + 3 <= w; right += 5) {
        sketch.fill(x + right, y, 3, 4, 30);
        sketch.fill(x + right, y, 3, 1, 32);
    }
}

// Logs side by side, four pixels each.
void set_logs(Sketch& sketch, int32_t x, int32_t y, int32_t w, int32_t h) {
    constexpr std::array<uint8_t, 4> BARK = {25, 24, 24, 22};
    for (int32_t right = 0; right < w; ++right) {
        for (int32_t down = 0; down < h; ++down) {
            const bool knot = right % 4 == 2 && grain(x + right, y + down) % 6 == 0;
            sketch.put(x + right, y + down, knot ? 23 : BARK[static_cast<size_t>(right % 4)]);
        }
    }
}

void lay_beam(Sketch& sketch, int32_t x, int32_t y, int32_t w) {
    sketch.fill(x, y, w, 1, 26);
    sketch.fill(x, y + 1, w, 1, 23);
}

// It widens from the ridge to the eaves, and its left side has the light.
void add_roof(Sketch& sketch, int32_t x, int32_t y, int32_t w, int32_t h, int32_t ridge, const Shades& shades) {
    for (int32_t down = 0; down < h; ++down) {
        const int32_t wide = ridge + (w - ridge) * down / std::max(h - 1, 1);
        const int32_t left = x + (w - wide) / 2;
        for (int32_t right = 0; right < wide; ++right) {
            const bool lap = down % 3 == 2 && grain(left + right, down) % 4 != 0;
            const bool lit = right < wide * 3 / 5;
            const uint8_t tile = lit ? (lap ? shades.middle : shades.light) : (lap ? shades.dark : shades.middle);
            sketch.put(left + right, y + down, down == h - 1 ? shades.dark : tile);
        }
    }
}

// --- What stands out of them ---

void add_window(Sketch& sketch, int32_t x, int32_t y) {
    sketch.fill(x - 1, y - 1, 4, 6, 28);
    sketch.fill(x, y, 2, 4, 37); // candles inside
    sketch.fill(x, y + 3, 2, 1, 36);
}

void add_arrow_slit(Sketch& sketch, int32_t x, int32_t y) {
    sketch.fill(x, y, 1, 5, 1);
    sketch.fill(x - 1, y + 2, 3, 1, 1);
}

// A round gate of boards in a frame.
void add_gate(Sketch& sketch, int32_t x, int32_t w, int32_t h, uint8_t frame) {
    const int32_t top = sketch.height() - h;
    for (int32_t down = 0; down < h; ++down) {
        const int32_t round = std::max(w / 4 - down, 0);
        sketch.fill(x + round, top + down, w - 2 * round, 1, frame);
        if (down == 0) continue;
        const int32_t inner = std::max(round, 1);
        for (int32_t right = inner; right < w - inner; ++right) {
            sketch.put(x + right, top + down, right % 3 == 0 ? 21 : 22);
        }
    }
    sketch.fill(x + 1, top + h / 2, w - 2, 1, 28);
    sketch.put(x + w - 3, top + h / 2 + 2, 35);
}

void add_pennant(Sketch& sketch, int32_t x, int32_t y, int32_t h) {
    sketch.fill(x, y, 1, h, 22);
    sketch.put(x, y, 36);
    for (int32_t down = 0; down < 4; ++down) sketch.fill(x + 1, y + 1 + down, 7 - 2 * std::abs(down - 1), 1, 40);
    sketch.fill(x + 2, y + 2, 2, 1, 36);
}

void hang_banner(Sketch& sketch, int32_t x, int32_t y, int32_t h) {
    sketch.fill(x - 1, y, 7, 1, 35);
    sketch.fill(x, y + 1, 5, h, 40);
    sketch.fill(x + 4, y + 1, 1, h, 39);
    sketch.fill(x + 1, y + h / 2 - 1, 3, 1, 36);
    sketch.fill(x + 2, y + h / 2 - 2, 1, 4, 36);
    sketch.put(x + 2, y + h, 39);
    for (const int32_t tail : {0, 1, 3, 4}) sketch.put(x + tail, y + h + 1, 40);
}

void add_turret(Sketch& sketch, int32_t x, int32_t y, int32_t w, int32_t roof) {
    lay_stones(sketch, x + 2, y + roof, w - 4, sketch.height() - y - roof);
    sketch.fill(x + 1, y + roof, w - 2, 2, 29);
    add_roof(sketch, x, y, w, roof, 2, SLATE);
}

// --- The walls ---

void draw_mound(Sketch& sketch) {
    for (int32_t x = 0; x < sketch.width(); ++x) {
        const float aside = (static_cast<float>(x) - 10.5F) / 11.0F;
        const int32_t top = 12 - num::round_to_i32(12 * std::sqrt(1 - aside * aside));
        for (int32_t y = top; y < sketch.height(); ++y) {
            const uint32_t clod = grain((x + y) / 3, y / 2) % 7;
            const uint8_t earth = clod == 0 ? 30 : clod == 1 ? 18 : x < 13 ? 17 : 16;
            sketch.put(x, y, y == top ? 12 : y < top + 2 + x % 3 / 2 ? 11 : earth);
        }
    }
}

void draw_palisade(Sketch& sketch) {
    constexpr std::array<int32_t, 5> TIPS = {3, 0, 2, 1, 3};
    for (int32_t i = 0; i < 5; ++i) {
        const int32_t tip = TIPS[static_cast<size_t>(i)];
        set_logs(sketch, 4 * i, tip, 4, sketch.height() - tip);
        for (const int32_t corner : {0, 3}) sketch.fill(4 * i + corner, tip, 1, 2, 0);
        sketch.fill(4 * i + 1, tip, 2, 1, 26);
    }
    lay_beam(sketch, 0, 9, 20);
    lay_beam(sketch, 0, 21, 20);
}

void draw_stone_wall(Sketch& sketch) {
    lay_stones(sketch, 1, 6, 22, 34);
    add_battlements(sketch, 0, 0, 24);
    lay_beam(sketch, 0, 12, 24);
    add_arrow_slit(sketch, 11, 18);
    sketch.fill(0, 37, 24, 3, 29);
    sketch.fill(0, 37, 24, 1, 31);
}

void draw_rampart(Sketch& sketch) {
    lay_stones(sketch, 3, 12, 24, 40);
    for (int32_t y = 34; y < 52; ++y) { // buttresses
        const int32_t foot = (y - 34) / 6 + 1;
        sketch.fill(3 - foot, y, foot + 2, 1, 31);
        sketch.fill(25, y, foot + 2, 1, 28);
    }
    lay_stones(sketch, 0, 5, 30, 6);
    add_battlements(sketch, 0, 0, 30);
    for (int32_t x = 1; x < 30; x += 4) sketch.fill(x, 11, 2, 2, 29); // corbels
    hang_banner(sketch, 13, 15, 14);
    add_arrow_slit(sketch, 8, 20);
    add_arrow_slit(sketch, 22, 20);
}

// --- The keeps ---

void draw_hall(Sketch& sketch) {
    set_logs(sketch, 4, 28, 32, 23);
    lay_stones(sketch, 3, 50, 34, 6);
    lay_beam(sketch, 4, 39, 32);
    add_pennant(sketch, 20, 0, 10);
    add_roof(sketch, 0, 8, 40, 22, 8, THATCH);
    add_gate(sketch, 15, 10, 15, 26);
    add_window(sketch, 8, 33);
    add_window(sketch, 30, 33);
}

void draw_stronghold(Sketch& sketch) {
    lay_stones(sketch, 12, 28, 42, 36);
    add_pennant(sketch, 33, 0, 10);
    add_roof(sketch, 10, 8, 46, 22, 18, SHINGLES);
    for (const int32_t x : {0, 50}) {
        lay_stones(sketch, x + 1, 20, 14, 44);
        add_battlements(sketch, x, 15, 16);
        add_window(sketch, x + 7, 27);
        add_arrow_slit(sketch, x + 8, 44);
    }
    lay_beam(sketch, 16, 43, 34);
    add_gate(sketch, 26, 14, 18, 31);
    for (const int32_t x : {21, 32, 43}) add_window(sketch, x, 34);
}

void draw_castle(Sketch& sketch) {
    add_pennant(sketch, 46, 0, 8);
    add_turret(sketch, 37, 5, 18, 16);
    add_window(sketch, 45, 25);
    for (const int32_t x : {18, 60}) add_turret(sketch, x, 26, 14, 15);
    lay_stones(sketch, 29, 36, 34, 60);
    add_battlements(sketch, 28, 32, 36);
    for (const int32_t x : {34, 56}) add_window(sketch, x, 44);
    hang_banner(sketch, 44, 40, 18);

    lay_stones(sketch, 12, 66, 68, 30);
    add_battlements(sketch, 12, 61, 68);
    for (const int32_t x : {0, 74}) {
        add_turret(sketch, x, 36, 18, 18);
        add_window(sketch, x + 8, 59);
        add_arrow_slit(sketch, x + 8, 76);
    }
    for (const int32_t x : {25, 65}) add_window(sketch, x, 74);
    add_gate(sketch, 37, 18, 23, 31);
}

// --- The tower and the farm ---

void draw_watchtower(Sketch& sketch) {
    for (int32_t y = 24; y < 50; ++y) {
        const int32_t spread = (y - 24) / 9;
        const int32_t brace = (y - 24) % 13; // crossed boards
        sketch.put(4 + brace, y, 23);
        sketch.put(15 - brace, y, 23);
        sketch.fill(4 - spread, y, 2, 1, 25);
        sketch.fill(14 + spread, y, 2, 1, 24);
    }
    for (const int32_t x : {2, 16}) sketch.fill(x, 9, 2, 14, 24);
    set_logs(sketch, 1, 17, 18, 6);
    lay_beam(sketch, 0, 16, 20);
    lay_beam(sketch, 0, 23, 20);
    add_roof(sketch, 0, 0, 20, 10, 4, SHINGLES);
}

void draw_farmhouse(Sketch& sketch) {
    sketch.fill(3, 17, 24, 17, 64); // clay between beams
    sketch.fill(21, 17, 6, 17, 63);
    for (const int32_t x : {3, 10, 19, 26}) sketch.fill(x, 17, 1, 17, 22);
    sketch.fill(3, 25, 24, 1, 22);
    lay_stones(sketch, 21, 0, 4, 12);
    add_roof(sketch, 0, 3, 30, 16, 12, THATCH);
    lay_stones(sketch, 2, 31, 26, 3);
    add_gate(sketch, 11, 8, 12, 23);
    add_window(sketch, 6, 20);
    add_window(sketch, 22, 20);
}

constexpr auto PAINTERS = table_by_kind<Structure::Farm, void (*)(Sketch&)>({
    {Structure::Wall1, draw_mound}, {Structure::Wall2, draw_palisade}, {Structure::Wall3, draw_stone_wall},
    {Structure::Wall4, draw_rampart}, {Structure::Keep1, draw_hall}, {Structure::Keep2, draw_stronghold},
    {Structure::Keep3, draw_castle}, {Structure::Tower, draw_watchtower}, {Structure::Farm, draw_farmhouse},
});

// --- Scaffolds ---

template <class T> std::vector<T> cut_rows(const std::vector<T>& plane, uint32_t width, RowRange rows) {
    const auto place = [width](int32_t row) { return static_cast<std::ptrdiff_t>(row) * width; };
    return {plane.begin() + place(rows.top), plane.begin() + place(rows.bottom)};
}

bool is_on_rim(const CoreSprite& slice, uint32_t x, uint32_t y, bool open_above) {
    const size_t pixel = size_t{y} * slice.width + x;
    if (x == 0 || x == slice.width - 1) return true;
    if (slice.indices[pixel - 1] == 0 || slice.indices[pixel + 1] == 0) return true;
    return y == 0 ? open_above : slice.indices[pixel - slice.width] == 0;
}

CoreSprite scaffold_of(const CoreSprite& slice, bool is_top) {
    CoreSprite scaffold = slice;
    for (uint32_t y = 0; y < slice.height; ++y) {
        for (uint32_t x = 0; x < slice.width; ++x) {
            uint8_t& slot = scaffold.indices[size_t{y} * slice.width + x];
            if (slot != 0) slot = (x + y) % 2 == 0 && is_on_rim(slice, x, y, is_top) ? 88 : 0;
        }
    }
    return scaffold;
}

} // namespace

CoreSprite structure_sprite(Structure structure) {
    const StructurePlan& plan = plan_of(structure);
    Sketch sketch(plan.width, plan.height);
    PAINTERS[static_cast<size_t>(structure)](sketch);
    return std::move(sketch).finish();
}

std::vector<BuildSlice> cut_sheet(const CoreSprite& sheet, std::span<const RowRange> slices) {
    const auto height = static_cast<int32_t>(sheet.height);
    std::vector<BuildSlice> cut;
    for (const RowRange& range : slices) {
        const int32_t top = num::clamp(range.top, 0, height);
        const RowRange rows{top, std::max(std::min(range.bottom, height), top)};
        CoreSprite slice;
        slice.indices = cut_rows(sheet.indices, sheet.width, rows);
        slice.normal_x = cut_rows(sheet.normal_x, sheet.width, rows);
        slice.normal_y = cut_rows(sheet.normal_y, sheet.width, rows);
        slice.width = sheet.width;
        slice.height = static_cast<uint32_t>(rows.bottom - rows.top);
        CoreSprite scaffold = scaffold_of(slice, range.top == 0);
        cut.push_back({std::move(slice), std::move(scaffold)});
    }
    return cut;
}

CoreSprite stall_sprite(uint8_t awning_slot) {
    constexpr uint8_t WHITE = 78;
    const auto stripe = [awning_slot](int32_t x) { return x / 3 % 2 == 0 ? awning_slot : WHITE; };
    Sketch stall(26, 28);
    for (int32_t x = 0; x < stall.width(); ++x) {
        for (int32_t y = 0; y < 8; ++y) {
            const int32_t inset = 3 - y / 2;
            if (x >= inset && x < stall.width() - inset) stall.put(x, y, stripe(x));
        }
        if (x % 3 != 1) stall.put(x, 8, stripe(x)); // scallops
    }
    for (const int32_t x : {2, 23}) {
        stall.fill(x, 9, 2, 8, 23);
        stall.fill(x, 20, 2, 8, 23);
    }
    stall.fill(1, 17, 24, 2, 24);
    stall.fill(1, 19, 24, 1, 22);
    return std::move(stall).finish();
}

} // namespace grellmoor
