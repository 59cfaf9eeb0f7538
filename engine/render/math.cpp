#include "engine/render/math.h"

#include "engine/base/number.h"
#include "engine/base/table.h"
#include "engine/render/canvas.h"
#include "engine/render/render_settings.h"

#include <bit>
#include <cmath>

namespace math {

namespace {

float computed_hash(float x, float y) {
    const double wave = std::sin(127.1 * double{x} + 311.7 * double{y}) * 43758.5453;
    const double whole = num::to_i32(wave); // toward zero
    return num::to_f32(wave - (whole > wave ? whole - 1.0 : whole));
}

// The hashes of all pixels. Threads that are never joined read them, so they are never freed.
const float* build_pixel_hashes() {
    static const float* const shared = [] {
        auto* const table = new float[FRAME_PIXELS];
        for (int y = 0; y < FRAME_HEIGHT; ++y) {
            for (int x = 0; x < FRAME_WIDTH; ++x) {
                table[y * FRAME_WIDTH + x] = computed_hash(static_cast<float>(x), static_cast<float>(y));
            }
        }
        return table;
    }();
    return shared;
}

// Each thread remembers where they are: the handheld pays for the check of a shared initialiser with a memory barrier.
const float* pixel_hashes() {
    thread_local constinit const float* known = nullptr;
    if (!known) known = build_pixel_hashes();
    return known;
}

// Painters sample row by row and soon come back to the same cells of a pattern. Each thread keeps the latest cell for
// every one of 16 columns times 32 rows, keyed by the bits of its coordinates; no cell starts with these.
constexpr uint32_t NO_CELL = 0xFFFFFFFF;
constexpr size_t CELLS = 16 * 32;

size_t cell_slot(float x, float y) {
    // The sum holds the whole number in its lowest bits.
    constexpr float WHOLE = 0x1.8p23F;
    return (std::bit_cast<uint32_t>(x + WHOLE) & 15U) << 5 | (std::bit_cast<uint32_t>(y + WHOLE) & 31U);
}

struct Cell {
    uint32_t x = NO_CELL;
    uint32_t y = NO_CELL;
    float hash = 0;
};

[[gnu::noinline, gnu::cold]] void fill(Cell& cell, float x, float y) {
    cell = {std::bit_cast<uint32_t>(x), std::bit_cast<uint32_t>(y), hash2(x, y)};
}

// hash2 of a brick, a board or a straw.
float cell_hash(float x, float y) {
    thread_local constinit std::array<Cell, CELLS> cells;
    Cell& cell = cells[cell_slot(x, y)];
    if (cell.x != std::bit_cast<uint32_t>(x) || cell.y != std::bit_cast<uint32_t>(y)) fill(cell, x, y);
    return cell.hash;
}

struct NoiseCell {
    uint32_t x = NO_CELL;
    uint32_t y = NO_CELL;
    float h00 = 0; // the hashes of its corners
    float h10 = 0;
    float h01 = 0;
    float h11 = 0;
};

[[gnu::noinline, gnu::cold]] void fill(NoiseCell& cell, float x, float y) {
    cell = {std::bit_cast<uint32_t>(x), std::bit_cast<uint32_t>(y), hash2(x, y), hash2(x + 1.0F, y),
            hash2(x, y + 1.0F), hash2(x + 1.0F, y + 1.0F)};
}

const NoiseCell& noise_cell(float x, float y) {
    thread_local constinit std::array<NoiseCell, CELLS> cells;
    NoiseCell& cell = cells[cell_slot(x, y)];
    if (cell.x != std::bit_cast<uint32_t>(x) || cell.y != std::bit_cast<uint32_t>(y)) fill(cell, x, y);
    return cell;
}

struct Pattern {
    int step = 0;
    bool accent = false;
};

Pattern from_brick(const BrickCell& cell) { return {cell.step, cell.accent}; }

Pattern plaster(float u, float v, int detail) {
    if (detail == 0) return {};
    const float wear = value_noise(0.42F * u + 1.7F, 0.48F * v + 3.1F) +
                       (value_noise(1.6F * u, 1.8F * v) - 0.5F) * 0.16F;
    const float threshold = detail == 2 ? 0.67F : 0.78F;
    if (wear > threshold) return {brick_cell(u, v, detail, 2.1F, 1.35F, 0.16F, 0.11F).step - 1, true};
    if (detail == 2 && wear > threshold - 0.035F) return {-1, false}; // a dark rim around the bare patches
    const int stain = num::round_to_i32((value_noise(1.4F * u + 3.0F, 1.4F * v) - 0.5F) * 2.0F);
    const bool speck = cell_hash(num::floor(11.0F * u), num::floor(11.0F * v)) > 0.94F;
    return {stain - speck, false};
}

Pattern brick(float u, float v, int detail) { return from_brick(brick_cell(u, v, detail, 3.4F, 1.7F, 0.22F, 0.13F)); }
Pattern stone(float u, float v, int detail) { return from_brick(brick_cell(u, v, detail, 1.7F, 1.15F, 0.14F, 0.09F)); }
Pattern tile(float u, float v, int detail) { return from_brick(brick_cell(u, v, detail, 3.0F, 2.2F, 0.24F, 0.1F)); }

Pattern planks(float u, float v, int detail) {
    const float across = 2.6F * u;
    const float board = num::floor(across);
    const bool dark = detail > 0 && cell_hash(board, num::floor(2.0F * v)) > 0.93F;
    const bool accent = detail > 0 && cell_hash(board + 5.0F, 11.0F) > 0.58F;
    if (across - board < 0.16F || dark) return {-1, accent};
    return {cell_hash(board, 7.0F) > 0.66F ? 1 : 0, accent};
}

Pattern metal(float u, float, int) {
    const float across = 3.0F * u;
    return {std::abs(across - std::trunc(across)) < 0.2F ? 1 : 0, false}; // a bright seam every third of a unit
}

Pattern thatch(float u, float v, int) {
    const float row = 2.2F * v;
    const float straw = cell_hash(num::floor(9.0F * u), num::floor(row));
    return {(straw > 0.68F) - (straw < 0.3F) - (row - std::trunc(row) < 0.18F), false};
}

Pattern marble(float u, float v, int) {
    const float cloud = value_noise(0.9F * u, 0.9F * v);
    if (std::abs(std::sin((1.3F * u + 0.8F * v + 4.0F * cloud) * 3.0F)) < 0.08F) return {-1, true}; // a vein
    return {value_noise(2.0F * u, 2.0F * v) > 0.62F ? 1 : 0, false};
}

constexpr auto PATTERNS = table_by_kind<MaterialKind::marble, Pattern (*)(float u, float v, int detail)>({
    {MaterialKind::plaster, plaster}, {MaterialKind::brick, brick}, {MaterialKind::stone, stone},
    {MaterialKind::planks, planks}, {MaterialKind::tile, tile}, {MaterialKind::metal, metal},
    {MaterialKind::thatch, thatch}, {MaterialKind::marble, marble},
});

} // namespace

float hash2(float x, float y) {
    if (x >= 0.0F && x < float{FRAME_WIDTH} && y >= 0.0F && y < float{FRAME_HEIGHT}) {
        const int xi = static_cast<int>(x);
        const int yi = static_cast<int>(y);
        if (static_cast<float>(xi) == x && static_cast<float>(yi) == y) return hash_pixel(xi, yi);
    }
    return computed_hash(x, y);
}

const float* hash_row(int y) { return pixel_hashes() + y * FRAME_WIDTH; }

float value_noise(float x, float y) { return NoiseLine(x).at(y); }

NoiseLine::NoiseLine(float x) : column_(num::floor(x)) {
    const float fraction = x - column_;
    weight_ = fraction * fraction * (3.0F - 2.0F * fraction);
}

void NoiseLine::move_to(float row) {
    const NoiseCell& cell = noise_cell(column_, row);
    near_ = cell.h00 + weight_ * (cell.h10 - cell.h00);
    far_ = cell.h01 + weight_ * (cell.h11 - cell.h01);
    row_ = row;
}

int detail_level() {
    const uint8_t weathering = RENDER_SETTINGS.weathering_pct;
    return weathering < 16 ? 0 : weathering < 56 ? 1 : 2;
}

BrickCell brick_cell(float u, float v, int detail, float rows, float bricks, float row_mortar, float joint_mortar) {
    const float along_v = v * rows;
    const float row = num::floor(along_v);
    const float in_row = along_v - row;
    const bool odd = (num::to_i32(row) & 1) != 0;
    const float along_u = odd ? u * bricks + 0.5F : u * bricks;
    const float brick = num::floor(along_u);
    const float in_brick = along_u - brick;
    if (in_row < row_mortar || in_brick < joint_mortar) return {-1, false};
    if (detail == 0) return {0, false};
    const float tone = cell_hash(brick, row);
    const bool accent = cell_hash(brick + 19.0F, 1.7F * row + 3.0F) > 0.56F;
    const int step = tone > 0.74F ? 1 : tone < 0.22F ? -1 : 0;
    const bool lit_lip = detail == 2 && in_row > 0.86F && in_brick > 1.5F * joint_mortar;
    return {step + lit_lip, accent};
}

uint32_t material_pattern(MaterialKind kind, const Ramp& ramp, const Ramp& accent_ramp, int base, float u, float v) {
    const Pattern pattern = PATTERNS[static_cast<size_t>(kind) % std::size(PATTERNS)](u, v, detail_level());
    return shade_of(pattern.accent ? accent_ramp : ramp, base + pattern.step);
}

} // namespace math
