/*
 * Draws a square map of cells under a turning, squashed camera and puts shadows and stains on it.
 * Shadows go into `paint`, which the owner must copy to `display` before they are seen; stains go
 * straight into `display`. Rendering runs the camera's projection backwards, walking the map in
 * fixed-point steps along a screen row and asking a painter built for that one frame for a colour
 * whenever it enters another cell. The painter tints the shown colour and adds cloud shadow or
 * moving water from time and position alone, so no animation state is kept between frames.
 */
#include "engine/stack_engine/ground.h"

#include "engine/base/number.h"
#include "engine/base/result.h"
#include "engine/render/math.h"
#include "engine/stack_engine/tint.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>

// Turns the offset from the camera by the yaw, then squashes only the depth, not the height. With
// yaw 0 and squash 0.5, a point 10 right, 20 deep and 5 high lands 10 right and 20 * 0.5 - 5 = 5
// below the centre. GroundMap::render holds the inverse, so change both together.
Vec2 StackCamera::project(float world_x, float world_z, float height) const {
    const float c = std::cos(yaw);
    const float s = std::sin(yaw);
    const float dx = world_x - x;
    const float dz = world_z - z;
    return {screen_x + offset_x + dx * c - dz * s, screen_y + offset_y + squash * (dx * s + dz * c) - height};
}

void StackCamera::move_toward(Vec2 focus, float part) {
    x += part * (focus.x - x);
    z += part * (focus.y - z);
}

// Wrapping the difference first keeps the turn short across the seam: from 6.2 to 0.1 the plain
// difference is -6.1, but the way taken is about +0.18.
void StackCamera::turn_toward(float wanted_yaw, float part) {
    yaw = positive_angle(yaw + part * wrap_angle(wanted_yaw - yaw));
}

// The side must be a power of two because `mask` then has all its low bits set, which the
// painter's one-step range test relies on. A side of 0 stops the program too.
GroundMap::GroundMap(uint32_t side, uint32_t colour, float cell) : size(side), mask(side - 1), cell_size(cell) {
    if (!std::has_single_bit(side)) stop_program("assertion failed: size.is_power_of_two()");
    const size_t cells = size_t{side} * side;
    paint.assign(cells, colour);
    display.assign(cells, colour);
    kinds.assign(cells, 0);
}

void GroundMap::stain(float x, float z, uint32_t kept, uint32_t next_kept) {
    const float middle = static_cast<float>(size) / 2.0F;
    const int32_t column = num::to_i32(x / cell_size + middle);
    const int32_t row = num::to_i32(z / cell_size + middle);
    const auto last = static_cast<int32_t>(size) - 1;
    const auto stain_cell = [&](int32_t at, uint32_t part) {
        // The outermost cells are repeated beyond the map's edge when it is drawn, so a mark on
        // one would stretch into an endless streak.
        if (at < 1 || at >= last || row < 1 || row >= last) return false;
        const size_t cell = static_cast<size_t>(row) * size + static_cast<size_t>(at);
        if (kinds[cell] != 0) return false;
        // Dims what is already shown, so marks on the same cell add up.
        display[cell] = tint::dimmed(display[cell], part);
        return true;
    };
    // The second cell is tried only if the first took its mark.
    if (stain_cell(column, kept)) stain_cell(column + 1, next_kept);
}

// Dims `paint`, so overlapping shadows deepen each other and a stamp shows only after the next
// copy to `display`.
void GroundMap::stamp_shadow(float x, float z, float rx, float rz, float strength) {
    strength = num::clamp(strength, 0.0F, 0.85F);
    // Written as a negated test so that a radius that is not a number also ends here.
    if (!(rz > 0.5F && rx > 0.5F && strength > 0.01F)) return;
    const float middle = static_cast<float>(size) / 2.0F;
    const float cx = x / cell_size + middle;
    const float cz = z / cell_size + middle;
    // A cell's centre is at most 0.71 cells from any point in it, so with 1.2 even a tiny shadow
    // darkens the cell it stands on.
    const float rcx = std::fmax(rx / cell_size, 1.2F);
    const float rcz = std::fmax(rz / cell_size, 1.2F);
    const auto first = [](float value) { return num::to_u32(std::floor(value)); };
    const auto end = [this](float value) { return std::min(num::to_u32(std::ceil(value) + 1.0F), size); };
    const uint32_t first_column = first(cx - rcx);
    const uint32_t end_column = end(cx + rcx);
    const uint32_t end_row = end(cz + rcz);
    for (uint32_t row = first(cz - rcz); row < end_row; ++row) {
        const float dz = (static_cast<float>(row) + 0.5F - cz) / rcz;
        if (dz * dz >= 1.0F) continue;
        for (uint32_t column = first_column; column < end_column; ++column) {
            const size_t cell = size_t{row} * size + column;
            const float dx = (static_cast<float>(column) + 0.5F - cx) / rcx;
            const float d = dz * dz + dx * dx;
            if (kinds[cell] != 0 || !(d < 1.0F)) continue;
            const float soft = (1.0F - d) * (1.0F - d);
            // Strength 0.4 at d = 0.5 gives soft = 0.25 and keeps 0.9 * 256, about 230. The floor
            // of 120 is reached at the centre from a strength of about 0.53 up, so stronger
            // shadows grow a wider dark core, not a blacker one.
            const float kept = num::clamp((1.0F - strength * soft) * 256.0F, 120.0F, 256.0F);
            paint[cell] = tint::dimmed(paint[cell], num::to_u32(kept));
        }
    }
}

namespace {

constexpr int32_t WAVES[16] = {0, 2, 4, 5, 6, 5, 4, 2, 0, -2, -4, -5, -6, -5, -4, -2};
// The mask also brings negative positions into the table: wave(-1) reads entry 15.
constexpr int32_t wave(int32_t i) { return WAVES[i & 15]; }

// The colours of one moment. Columns and rows are those of cells, also beyond the map's edge, where the cells of the
// edge go on.
class CellPainter {
public:
    // Keeps bare pointers into the map's vectors, so the map must outlive the painter and its
    // vectors must not be resized meanwhile.
    CellPainter(const GroundMap& map, float time, const StackLight& light)
        : display_(map.display.data()), kinds_(map.kinds.data()), size_(map.size), mask_(map.mask),
          cloud_shadows_(light.cloud_shadows), drift_(steps(4.5F * time)), sparkle_((drift_ >> 1) & 15),
          foam_(steps(9.0F * time)), clouds_(steps(2.2F * time)),
          highlight_(light.glow > 0.7F ? 0xFFE4BC8A : light.glow > 0.3F ? 0xFF9ED6FC : 0xFFFCF4D6) {
        // Tinting each grey once and keeping one channel of each result replaces three
        // multiplications per cell with three lookups.
        for (uint32_t value = 0; value < 256; ++value) {
            const uint32_t tinted =
                tint::multiplied(colour::rgb(value, value, value), light.tint_r, light.tint_g, light.tint_b);
            red_[value] = tinted & 0xFF0000FF;
            green_[value] = tinted & 0xFF00;
            blue_[value] = tinted & 0xFF0000;
        }
    }

    uint32_t colour(int32_t column, int32_t row) const {
        auto x = static_cast<uint32_t>(column);
        auto y = static_cast<uint32_t>(row);
        // A negative number turns into a huge unsigned one, so this single test catches both sides
        // of both axes: with a mask of 63, 64 | 5 = 69 is outside. Only the lookup is clamped; the
        // patterns below get the true column and row and so keep moving beyond the edge.
        if ((x | y) > mask_) [[unlikely]] {
            x = clamped(column);
            y = clamped(row);
        }
        const size_t cell = size_t{y} * size_ + x;
        const uint32_t plain = display_[cell];
        const uint32_t pixel = red_[colour::red(plain)] | green_[colour::green(plain)] | blue_[colour::blue(plain)];
        switch (kinds_[cell]) {
        case 0: return cloud_shadows_ && in_cloud_shadow(column, row) ? tint::dimmed(pixel, 234) : pixel;
        case 1: return rapids(pixel, column, row);
        case 2: return ripples(pixel, column, row);
        default: return waves(pixel, column, row);
        }
    }

private:
    // Every pattern comes round again long before this count does.
    static int32_t steps(float count) { return num::to_i32(count) & 0xFFFF; }

    uint32_t clamped(int32_t at) const { return at < 0 ? 0 : std::min(static_cast<uint32_t>(at), mask_); }

    // Two waves with steps 16 cells wide drift in different directions, and shadow falls only
    // where their crests meet: 6 + 2 is enough, 6 + 0 is not.
    bool in_cloud_shadow(int32_t column, int32_t row) const {
        return wave(((column + clouds_) >> 4) + (row >> 5)) +
                   wave(((row - (clouds_ >> 1)) >> 4) - (column >> 5)) >= 8;
    }

    static int32_t bend(int32_t column, int32_t row) { return wave((column >> 2) + (row >> 3)); }
    // Phase 0 to 31 of bands that repeat every 16 rows, bent by up to 6 steps.
    int32_t down(int32_t column, int32_t row) const { return (drift_ + 2 * row + bend(column, row)) & 31; }
    int32_t across(int32_t column, int32_t row) const {
        return (column + row - drift_ + wave((row >> 2) - (column >> 3))) & 31;
    }
    // Fixed for a cell whatever the time, so that glints and spray stay in place while the bands
    // pass over them.
    static int32_t speck(int32_t column, int32_t row) {
        const uint32_t hash = static_cast<uint32_t>(column) * 193629U ^ static_cast<uint32_t>(row) * 213151U;
        return static_cast<int32_t>(hash >> 14 & 15);
    }

    uint32_t rapids(uint32_t pixel, int32_t column, int32_t row) const {
        // Masking with 14 drops the lowest bit, so phases 0 to 5 of 16 are foam. The second part
        // adds spray on specks 0 to 2, for one drift step in four.
        const bool foam = ((column + row + foam_ + bend(column, row)) & 14) < 6 ||
                          (speck(column, row) <= 2 && ((column + drift_) & 3) == 0);
        return foam ? colour::blend(pixel, colour::rgb(228, 242, 246), 178)
                    : tint::added(pixel, colour::rgb(16, 28, 32));
    }

    uint32_t ripples(uint32_t pixel, int32_t column, int32_t row) const {
        const int32_t v = down(column, row);
        const int32_t x = across(column, row);
        if (v <= 4 && x < 7) return colour::blend(pixel, highlight_, 134);
        // Must come before the next test, which these dark patches would pass as well.
        if (v >= 22 && x >= 19) return tint::dimmed(pixel, 226);
        if (v >= 6 && x >= 5) return pixel;
        return tint::added(pixel, colour::rgb(12, 24, 26));
    }

    uint32_t waves(uint32_t pixel, int32_t column, int32_t row) const {
        const int32_t v = down(column, row);
        // One speck value in 16 glints at a time; `sparkle_` moves on every second drift step.
        if (v < 3 && speck(column, row) == sparkle_) return colour::blend(pixel, highlight_, 168);
        if (v < 8) return tint::added(pixel, colour::rgb(12, 20, 26));
        if (v >= 20) return tint::dimmed(pixel, 218);
        return across(column, row) < 5 ? tint::added(pixel, colour::rgb(6, 12, 16)) : pixel;
    }

    const uint32_t* display_;
    const uint8_t* kinds_;
    uint32_t size_;
    uint32_t mask_;
    bool cloud_shadows_;
    // Must stay declared before `sparkle_`, whose initialiser reads it.
    int32_t drift_;
    int32_t sparkle_;
    int32_t foam_;
    int32_t clouds_;
    uint32_t highlight_;
    // Each channel's value under the tint, in its place in the pixel; red brings the alpha.
    std::array<uint32_t, 256> red_;
    std::array<uint32_t, 256> green_;
    std::array<uint32_t, 256> blue_;
};

// Of 256, for a row of the screen.
constexpr uint32_t fog_part(int y) { return y <= 45 ? static_cast<uint32_t>(56 * (46 - y) * (46 - y) / 2116) : 0; }

} // namespace

void GroundMap::render(Canvas& canvas, const StackCamera& camera, float time, const StackLight& light) const {
    const CellPainter painter(*this, time, light);
    const float s = std::sin(camera.yaw);
    const float c = std::cos(camera.yaw);
    // Keeps the division below finite for a camera seen edge-on.
    const float squash = std::fmax(camera.squash, 0.1F);
    const float k = 1.0F / cell_size;
    const float middle = static_cast<float>(size) / 2.0F;
    // In 1/65536 of a cell. Unsigned, because far off the map the sums may run over.
    const auto fixed = [](float cells) { return static_cast<uint32_t>(num::to_i32(cells * 65536.0F)); };
    // One pixel to the right moves this far over the map: with cells of 2 units and yaw 0 it is
    // half a cell, 32768.
    const uint32_t column_step = fixed(c * k);
    const uint32_t row_step = fixed(-s * k);

    uint32_t* pixel = canvas.data();
    for (int y = 0; y < FRAME_HEIGHT; ++y) {
        const float down = (static_cast<float>(y) - (camera.screen_y + camera.offset_y)) / squash;
        const float across = camera.screen_x + camera.offset_x;
        uint32_t column = fixed(middle + k * (camera.x + s * down - c * across));
        uint32_t row = fixed(middle + k * (camera.z + c * down + s * across));
        // Falls from 56 in the top row through 14 in row 23 to nothing from row 40 on.
        const uint32_t fog = fog_part(y);

        // A cell is mostly wider than a pixel, and has one colour.
        uint32_t cell_column = ~(column >> 16);
        // Any value will do here, since the complement above never equals a 16-bit column and so
        // makes the first pixel fetch its colour.
        uint32_t cell_row = 0;
        uint32_t colour = 0;
        for (int x = 0; x < FRAME_WIDTH; ++x) {
            if (column >> 16 != cell_column || row >> 16 != cell_row) {
                cell_column = column >> 16;
                cell_row = row >> 16;
                // The cast to signed comes before the shift so that cells left of or above the map
                // stay negative.
                colour = painter.colour(static_cast<int32_t>(column) >> 16, static_cast<int32_t>(row) >> 16);
                // The fog is the same along a row, so it can be blended in once per cell.
                if (fog != 0) colour = colour::blend(colour, light.fog, fog);
            }
            *pixel++ = colour;
            column += column_step;
            row += row_step;
        }
    }
}
