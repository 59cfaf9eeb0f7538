// What the Studio's screens are drawn with: lists of rows, the line of hints at the foot, and fitted texts.
//
// A text of n characters is 6n - 1 pixels wide. Lay out in signed integers: short lists and long texts go below 0.
#pragma once

#include "engine/render/canvas.h"
#include "engine/ui/colours.h"

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_set>
#include <vector>

struct StudioRow {
    std::string title;
    std::string detail; // a second line; may be empty
};

struct RowSlot {
    int y = 0;
    int height = 0;
};

// Room for something between two rows.
struct RowGap {
    size_t after = 0; // the row above it
    int height = 0;
};

struct HintItem {
    static constexpr char32_t SIDEWAYS = U'◂'; // left and right

    char32_t button; // as ui::draw_button_glyph takes it, or SIDEWAYS
    std::string_view label;
};

namespace studio {

// These the UI theme leaves alone; the others are those of engine/ui/colours.h.
inline constexpr uint32_t GOLD = 0xFF0E6C9E;
inline constexpr uint32_t GREEN = 0xFF508312;
inline constexpr uint32_t ORANGE = 0xFF0078B0;
inline constexpr uint32_t LEAF_GREEN = 0xFF327D2E;
inline constexpr uint32_t STAR_GOLD = 0xFF18A2E0;

std::vector<RowSlot> row_layout(int start_y, std::span<const StudioRow> rows, std::optional<RowGap> gap = std::nullopt);
void draw_rows(Canvas& canvas, std::span<const StudioRow> rows, std::span<const RowSlot> slots, uint32_t selected);
// One to five of them.
void draw_hints(Canvas& canvas, std::span<const HintItem> items);
// The first lines of a message, from column 24.
void draw_message(Canvas& canvas, int y, std::string_view message, size_t max_lines, uint32_t colour);
void draw_coin(Canvas& canvas, int x, int y);
// A check mark when the entry is on this device.
void draw_owned_mark(Canvas& canvas, const std::unordered_set<std::string>& ids, const std::string& id, int x, int y,
                     bool highlighted);
// Pixels as they are, clipped to the frame.
void draw_picture(Canvas& canvas, int x, int y, int width, std::span<const uint32_t> pixels);

// How a verdict on a game's speed is shown.
struct SpeedBadge {
    std::string_view label;
    uint32_t colour;
};
std::optional<SpeedBadge> speed_badge(std::string_view verdict);

} // namespace studio

namespace text {

// What the keyboard shows: ranges of at most 50 characters, which keep every blank but the one at a break.
struct LineRange {
    size_t start = 0;
    size_t end = 0;
};
std::vector<LineRange> wrap_lines(std::u32string_view text);

} // namespace text
