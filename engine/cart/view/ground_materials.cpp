#include "engine/cart/view/ground_materials.h"

#include "engine/base/number.h"
#include "engine/cart/cart_game.h"
#include "engine/cart/stage/stage.h"
#include "engine/render/ground_trace.h"
#include "engine/render/math.h"
#include "engine/render/ramps.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <ranges>

namespace cart_render {

namespace {

using math::hash2;
using math::value_noise;

constexpr float ENDLESS = std::numeric_limits<float>::infinity();

constexpr uint8_t MATERIAL_STONE = 0;
constexpr uint8_t MATERIAL_PAVED = 1;
constexpr uint8_t MATERIAL_LOOSE = 2;

float dither(const GroundPoint& p, float strength) { return math::dither(p.column, p.row) * strength; }
// From a brightness of 0 to 1 to a place in a ramp.
constexpr float tone(float brightness) { return brightness * 3.0F + 1.0F; }
bool is_odd(float whole) { return (num::to_i32(whole) & 1) != 0; }

// --- Blocks and boards ---

struct BlockPattern {
    float length = 1;
    float depth = 1; // of a course
    float shift = 0; // of odd courses, in blocks
    float end_joint = 0;    // in blocks
    float course_joint = 0; // in courses
};

struct Block {
    float index = 0; // along its course
    float course = 0;
    bool joint = false;

    float random() const { return hash2(index, course); }
};

Block block_at(const BlockPattern& pattern, float along, float across) {
    const float b = across / pattern.depth;
    const float course = num::floor(b);
    const float a = along / pattern.length + (is_odd(course) ? pattern.shift : 0.0F);
    const float index = num::floor(a);
    return {index, course, a - index < pattern.end_joint || b - course < pattern.course_joint};
}

// A value from 0 to 1 for the board at x; the boards of neighbouring rows end at different places.
float board_random(float row, float x, float length) { return hash2(row, num::floor(x / length + 0.37F * row)); }

// --- The arena's surface ---

using Surface = uint32_t (*)(const GroundPoint& p, const Ramp& ground, const Ramp& accent);

uint32_t grass(const GroundPoint& p, const Ramp& ground, const Ramp& accent) {
    const float shade = tone((p.random - 0.5F) * 0.4F + 1.1F * value_noise(0.9F * p.x, 0.9F * p.y));
    const bool bare = value_noise(0.35F * p.x + 7.0F, 0.35F * p.y) > 0.78F;
    return shade_at(bare ? accent : ground, shade + dither(p, 0.6F));
}

uint32_t paving(const BlockPattern& pattern, const GroundPoint& p, const Ramp& ground, const Ramp& accent) {
    const Block block = block_at(pattern, p.x, p.y);
    if (block.joint) return accent[1];
    const float cloud = (value_noise(p.x, p.y) - 0.5F) * 0.3F;
    return shade_at(ground, tone((block.random() - 0.5F) * 0.5F + 0.5F + cloud) + dither(p, 0.6F));
}
uint32_t flagstones(const GroundPoint& p, const Ramp& ground, const Ramp& accent) {
    return paving({1.4F, 1.4F, 0.5F, 0.06F, 0.06F}, p, ground, accent);
}
uint32_t tiles(const GroundPoint& p, const Ramp& ground, const Ramp& accent) {
    return paving({1, 1, 0, 0.06F, 0.06F}, p, ground, accent);
}

uint32_t drifts(const GroundPoint& p, const Ramp& ground, const Ramp&) {
    const float wave = std::sin(0.8F * p.x + 3.0F * value_noise(0.4F * p.x, 0.4F * p.y)) * 0.5F + 0.5F;
    const float cloud = (value_noise(0.8F * p.x, 0.8F * p.y) - 0.5F) * 0.35F;
    return shade_at(ground, tone(wave * 0.25F + 0.45F + cloud + (p.random - 0.5F) * 0.15F) + dither(p, 0.6F));
}
uint32_t dirt(const GroundPoint& p, const Ramp& ground, const Ramp& accent) {
    return p.random > 0.985F ? accent[1] : drifts(p, ground, accent);
}

uint32_t planks(const GroundPoint& p, const Ramp& ground, const Ramp& accent) {
    const float b = p.y / 0.9F;
    const float row = num::floor(b);
    if (b - row < 0.07F) return accent[0];
    const float grain = (value_noise(2.5F * p.x, row) - 0.5F) * 0.2F;
    return shade_at(ground, tone((board_random(row, p.x, 3) - 0.5F) * 0.4F + 0.5F + grain) + dither(p, 0.6F));
}

uint32_t chequer(const GroundPoint& p, const Ramp& ground, const Ramp& accent) {
    const bool odd = is_odd(num::floor(p.x / 1.5F) + num::floor(p.y / 1.5F));
    const float shade = tone((value_noise(p.x, p.y) - 0.5F) * 0.2F + 0.55F);
    return shade_at(odd ? accent : ground, shade + dither(p, 0.6F));
}

struct GroundStyle {
    uint8_t material = 0;
    Surface surface = nullptr;
};
constexpr GroundStyle GROUND_STYLES[] = {
    {MATERIAL_GRASS, grass},      // grass
    {MATERIAL_PAVED, flagstones}, // stone
    {MATERIAL_LOOSE, drifts},     // sand
    {MATERIAL_LOOSE, drifts},     // snow
    {MATERIAL_PAVED, planks},     // wood
    {MATERIAL_LOOSE, dirt},       // dirt
    {MATERIAL_PAVED, chequer},    // checker
    {MATERIAL_PAVED, tiles},      // tile
};

// 1 at the arena's edge. Well inside, where most pixels lie, 0 will do, and well outside 2.
float edge_measure(const CartArena& arena, const GroundPoint& p) {
    const float u = p.x / (arena.half_w + 0.8F);
    const float v = p.y / (arena.half_h + 0.8F);
    const float uu = u * u;
    const float vv = v * v;
    if (arena.round) return std::sqrt(uu + vv);
    const float sum = uu * uu * uu + vv * vv * vv;
    if (sum < 0.5F) return 0;
    return sum > 1.6F ? 2.0F : std::pow(sum, 1.0F / 6.0F);
}

// --- Ponds and canals ---

bool is_canal(Vec2 half) {
    const float x = std::fmax(half.x, 0.1F);
    const float y = std::fmax(half.y, 0.1F);
    return std::fmax(x / y, y / x) >= 2.4F;
}

Vec2 half_extents(const CartProp& prop) {
    const auto [x, y] = cart::object_half_extents(prop);
    return {x, y};
}

// Whether a canal flows here or would, if it were long enough.
bool in_line_with_canal(const CartRecord& record, const GroundPoint& p) {
    return std::ranges::any_of(record.props, [&](const CartProp& prop) {
        if (prop.kind != PropKind::pond) return false;
        const Vec2 half = half_extents(prop);
        if (!is_canal(half)) return false;
        return half.x >= half.y ? std::fabs(p.y - prop.y) <= half.y : std::fabs(p.x - prop.x) <= half.x;
    });
}

// --- Rough stone ---

// Every cell of the ground has one stone somewhere in it.
struct Stone {
    float x = 0; // of its middle, from the corner of the cell that is looked at
    float y = 0;
    float value = 0; // 0 to 1
};
using Stones = std::array<Stone, 9>; // of a cell and its neighbours

constexpr int STONE_PERIOD = 256; // in cells

Stones stones_around(int column, int row) {
    const auto random = [](int x, int y) { return math::hash_pixel(x & (STONE_PERIOD - 1), y & (STONE_PERIOD - 1)); };
    Stones stones;
    for (int i = 0; i < 9; ++i) {
        const int dx = i % 3 - 1;
        const int dy = i / 3 - 1;
        const int x = column + dx;
        const int y = row + dy;
        stones[static_cast<size_t>(i)] = {static_cast<float>(dx) + 0.12F + 0.76F * random(x, y),
                                          static_cast<float>(dy) + 0.12F + 0.76F * random(x + 71, y + 29),
                                          random(x + 137, y + 83)};
    }
    return stones;
}

// Neighbouring pixels mostly lie in the same cell: each thread keeps the latest ones.
const Stones& cached_stones(int column, int row) {
    struct Entry {
        int key = -1;
        Stones stones{};
    };
    thread_local constinit std::array<Entry, 16> cache;
    const int key = row * STONE_PERIOD + column;
    Entry& entry = cache[static_cast<size_t>((row & 3) << 2 | (column & 3))];
    if (entry.key != key) entry = {key, stones_around(column, row)};
    return entry.stones;
}

struct CellNoise {
    float nearest = 0; // distance to the nearest stone's middle, in cells
    float gap = 0;     // how much farther the second nearest is
    float value = 0;   // of the nearest stone
    float offset = 0;  // along y from its middle
};

// `size` is that of a cell.
CellNoise cell_noise(float x, float y, float size) {
    const float column = num::floor(x / size);
    const float row = num::floor(y / size);
    const float in_x = x / size - column;
    const float in_y = y / size - row;
    float nearest = ENDLESS; // squared
    float second = ENDLESS;
    CellNoise noise;
    for (const Stone& stone : cached_stones(num::to_i32(column) & (STONE_PERIOD - 1),
                                            num::to_i32(row) & (STONE_PERIOD - 1))) {
        const float dx = in_x - stone.x;
        const float dy = in_y - stone.y;
        const float distance = dx * dx + dy * dy * (1.18F * 1.18F);
        if (distance < nearest) {
            second = nearest;
            nearest = distance;
            noise.value = stone.value;
            noise.offset = dy;
        } else if (distance < second) {
            second = distance;
        }
    }
    noise.nearest = std::sqrt(nearest);
    noise.gap = std::sqrt(second) - noise.nearest;
    return noise;
}

int stone_shade(const CellNoise& cell, bool near_middle, float x, float y) {
    if (math::detail_level() > 0) {
        if (cell.gap < 0.085F) return 1; // the seam
        if (cell.offset < -0.1F && near_middle) return 4; // the lit top
        if (cell.value > 0.68F) return 3;
        if (cell.value < 0.24F) return 2;
    }
    return value_noise(0.35F * x + 2.0F, 0.35F * y + 4.0F) > 0.62F ? 3 : 2;
}

// Large slabs, and smaller stones that lie on them.
uint32_t grass_shade(uint32_t colour, float x, float y) {
    const CellNoise small = cell_noise(x, y, 2.35F);
    const CellNoise large = cell_noise(x, y, 4.6F);
    const CellNoise& cell = small.nearest < 0.4F ? small : large;
    const auto cooler = [](uint32_t channel, float factor, float more) {
        return uint32_t{num::to_u8(static_cast<float>(channel) * factor + more)};
    };
    const uint32_t stone = cell.value > 0.55F ? colour::rgb(cooler(colour::red(colour), 0.88F, 0),
                                                            cooler(colour::green(colour), 0.9F, 0),
                                                            cooler(colour::blue(colour), 0.98F, 8))
                                              : colour;
    const bool near_middle = small.nearest < 0.36F || large.nearest < 0.34F;
    return shade_of(cached_shade_ramp(stone), stone_shade(cell, near_middle, x, y));
}

// --- Paving and paths ---

using Paving = uint32_t (*)(const GroundPoint& p, const Ramp& ramp, float dither);

// Never the darkest shade.
uint32_t paved_shade(const Ramp& ramp, float shade) { return shade_at(ramp, std::fmax(shade, 1.0F)); }

uint32_t setts(const GroundPoint& p, const Ramp& ramp, float dither) {
    const Block block = block_at({0.72F, 0.72F, 0.5F, 0.11F, 0.11F}, p.x, p.y);
    if (block.joint) return ramp[1];
    return paved_shade(ramp, tone((block.random() - 0.5F) * 0.45F + 0.52F + 0.35F * dither));
}

uint32_t slabs(const GroundPoint& p, const Ramp& ramp, float dither) {
    const Block block = block_at({1.25F, 1.25F, 0.45F, 0.06F, 0.06F}, p.x, p.y);
    if (block.joint) return ramp[1];
    const float cloud = (value_noise(p.x, p.y) - 0.5F) * 0.2F;
    return paved_shade(ramp, tone((block.random() - 0.5F) * 0.35F + 0.55F + cloud + 0.3F * dither));
}

uint32_t earth(const GroundPoint& p, const Ramp& ramp, float dither) {
    const float cloud = (value_noise(0.85F * p.x, 0.85F * p.y) - 0.5F) * 0.42F;
    return paved_shade(ramp, tone(cloud + 0.5F + (p.random - 0.5F) * 0.25F + 0.25F * dither));
}

uint32_t gravel(const GroundPoint& p, const Ramp& ramp, float) {
    const float cloud = (value_noise(1.6F * p.x, 1.6F * p.y) - 0.5F) * 0.35F;
    return paved_shade(ramp, tone(cloud + 0.48F + (p.random - 0.5F) * 0.45F));
}

uint32_t boardwalk(const GroundPoint& p, const Ramp& ramp, float dither) {
    const float b = p.y / 0.65F;
    const float row = num::floor(b);
    if (b - row < 0.08F) return ramp[0];
    return paved_shade(ramp, tone((board_random(row, p.x, 2.2F) - 0.5F) * 0.38F + 0.52F) + 0.3F * dither);
}

constexpr Paving PAVINGS[] = {setts, slabs, earth, gravel, boardwalk};

uint32_t shade_by_kind(uint8_t kind, const Ramp& ramp, const GroundPoint& p) {
    return PAVINGS[std::min<size_t>(kind, std::size(PAVINGS) - 1)](p, ramp, dither(p, 0.4F));
}

// A border in two alternating shades.
uint32_t dashes(const Ramp& ramp, const GroundPoint& p, float density) {
    return ramp[is_odd(num::floor((p.x + p.y) * density)) ? 2 : 1];
}

// 0 outside.
uint32_t slab_colour(const PavedSlab& slab, const GroundPoint& p) {
    const float inside = std::fmin(slab.half_x - std::fabs(p.x - slab.x), slab.half_y - std::fabs(p.y - slab.y));
    const bool covers = inside >= 0 || (inside >= -0.15F && p.random <= (inside + 0.15F) / 0.15F);
    if (!covers) return 0;
    const Ramp ramp = cached_shade_ramp(colour::rgb(slab.color));
    if (inside < 0.22F && (slab.flag & 1) != 0) return dashes(ramp, p, 2);
    return shade_by_kind(slab.kind, ramp, p);
}

float distance_to(const GroundRibbon& ribbon, const GroundPoint& p) {
    float nearest = ENDLESS; // squared
    for (const auto& [from, to] : ribbon.legs) {
        const Vec2 run = to - from;
        const Vec2 way = Vec2{p.x, p.y} - from;
        const float squared = run.x * run.x + run.y * run.y;
        const float t = squared > 0 ? num::clamp((way.x * run.x + way.y * run.y) / squared, 0.0F, 1.0F) : 0.0F;
        const Vec2 rest = way - run * t;
        nearest = std::fmin(nearest, rest.x * rest.x + rest.y * rest.y);
    }
    return std::sqrt(nearest);
}

uint32_t path_colour(const GroundRibbon& path, const GroundPoint& p, float wobble) {
    const float distance = distance_to(path, p) + wobble;
    if (!(path.half_width >= distance)) return 0;
    const Ramp ramp = cached_shade_ramp(path.colour);
    if (distance > path.half_width - 0.18F && path.border) return dashes(ramp, p, 2.4F);
    return shade_by_kind(path.surface, ramp, p);
}

// What lies on top: the last path, else the last slab. 0 where there is none.
uint32_t laid_colour(const TileObjects& objects, const GroundPoint& p) {
    if (!objects.paths.empty()) {
        const float wobble = (value_noise(1.1F * p.x, 1.1F * p.y) - 0.5F) * 0.24F;
        for (const GroundRibbon& path : objects.paths | std::views::reverse) {
            if (const uint32_t colour = path_colour(path, p, wobble)) return colour;
        }
    }
    for (const PavedSlab& slab : objects.slabs | std::views::reverse) {
        if (const uint32_t colour = slab_colour(slab, p)) return colour;
    }
    return 0;
}

// --- A meadow that nothing was laid on ---

uint32_t natural_colour(const CartRecord& record, const GroundPoint& p, uint32_t colour) {
    const float phase = 1.7F * static_cast<float>(record.title.size()); // so that carts differ
    const float grain = dither(p, 0.12F);
    const auto accent = [&](size_t shade) { return cached_shade_ramp(colour::rgb(record.arena.accent))[shade]; };
    if (!record.tactics) {
        const float depth = record.arena.half_h;
        const float track = 0.32F * depth * std::sin(0.32F * p.x + phase) + 0.28F * depth;
        const float wobble = 0.5F * (value_noise(0.8F * p.x, phase) - 0.5F);
        if (std::fabs(p.y - track) + 3.0F * grain < 0.85F + wobble) return accent(p.random > 0.7F ? 3 : 2);
    }
    const float cloud = value_noise(0.34F * p.x + phase, 0.34F * p.y);
    if (cloud + grain > 0.66F) return accent(cloud > 0.74F ? 2 : 3);
    if (cloud + grain < 0.3F) {
        const bool lighter = hash2(static_cast<float>(p.row), static_cast<float>(p.column)) > 0.5F;
        return cached_shade_ramp(colour::rgb(record.arena.base))[lighter ? 2 : 1];
    }
    return colour;
}

// --- Cricket ---

constexpr Ramp PITCH = {colour::pixel(62, 50, 55), colour::pixel(98, 80, 66), colour::pixel(144, 116, 85),
                        colour::pixel(178, 144, 102), colour::pixel(208, 174, 127)};

// 0 where the arena's own surface shows.
uint32_t cricket_field(const CartArena& arena, const GroundPoint& p, uint8_t& material) {
    const float inside = std::fmin(arena.half_w - std::fabs(p.x), arena.half_h - std::fabs(p.y));
    const auto rough_stone = [&](uint32_t stone) {
        material = MATERIAL_LOOSE; // no grass hides it
        return grass_shade(stone, p.x, p.y);
    };
    if (std::fabs(inside - 0.6F) < 0.125F) return colour::pixel(246, 228, 177); // the boundary line
    if (inside < 0.4F) return rough_stone(colour::rgb(145, 132, 104));

    constexpr float WIDEST = 1.575F; // the pitch has ragged sides
    const float across = std::fabs(p.x);
    if (p.y > -6.0F && p.y < 6.2F && across < WIDEST &&
        across < (value_noise(0.9F * p.x, 0.5F * p.y) - 0.5F) * 0.45F + 1.35F) {
        material = MATERIAL_PAVED;
        const float worn = (1.0F - std::fmin(across / 1.55F, 1.0F)) * 1.4F;
        return shade_of(PITCH, std::max(num::round_to_i32(worn + 2.0F + (p.random - 0.5F) * 1.2F), 1));
    }
    const float far_band = arena.half_h - 1.9F + 0.5F * std::sin(0.16F * p.x);
    if (std::fabs(p.y - far_band) < 1.15F) return rough_stone(colour::rgb(176, 166, 152));
    return 0;
}

// The championship is played in a street: brick pavements run along two sides, with doorsteps. 0 on the field.
uint32_t cricket_street(const GroundPoint& p, uint8_t& material) {
    constexpr float BACK = -11.25F; // middles of the pavements
    constexpr float LEFT = -15.35F;
    constexpr std::array DOORS = {-9.8F, -3.2F, 3.6F, 10.0F};
    constexpr std::array BRICKS = {colour::pixel(177, 92, 63), colour::pixel(197, 109, 74),
                                   colour::pixel(159, 86, 67), colour::pixel(201, 122, 82)};

    const float from_back = p.x >= -16.35F ? std::fabs(p.y - BACK) : ENDLESS;
    const float from_left = p.y >= -12.25F ? std::fabs(p.x - LEFT) : ENDLESS;
    const float nearer = std::fmin(from_back, from_left);
    const bool back_step = p.y >= -14.0F && p.y < -12.1F && std::ranges::any_of(DOORS, [&](float door) {
        return std::fabs(p.x - door) < 0.88F;
    });
    const bool left_step = p.x > -16.8F && p.x < -16.1F && std::fabs(p.y + 2.4F) < 0.9F;
    if (nearer <= 0.8F || back_step || left_step) {
        material = MATERIAL_PAVED;
        const bool along_x = from_back <= from_left;
        const Block brick = block_at({0.89F, 0.43F, 0.5F, 0.09F, 0.16F}, along_x ? p.x : p.y,
                                     along_x ? p.y - BACK : p.x - LEFT);
        if (brick.joint) return colour::pixel(222, 165, 122);
        return BRICKS[static_cast<size_t>(num::to_i32(4.0F * brick.random()) & 3)];
    }
    if (nearer <= 1.0F) { // the kerb
        material = MATERIAL_PAVED;
        return colour::pixel(242, 201, 144);
    }
    if (std::fabs(p.x) <= 20.6F && std::fabs(p.y) <= 15.1F) return 0;
    material = MATERIAL_PAVED;
    constexpr float GRAIN = 0.18F;
    constexpr std::array EDGES = {0.42F, 0.77F}; // between the three tones
    float dust = value_noise(0.44F * p.x, 0.44F * p.y);
    const bool near_edge = std::ranges::any_of(EDGES, [&](float edge) { return dust < edge && dust + GRAIN >= edge; });
    if (near_edge) dust += GRAIN * hash2(p.x, p.y);
    return dust < EDGES[0]   ? colour::pixel(155, 134, 98)
           : dust < EDGES[1] ? colour::pixel(175, 152, 112)
                             : colour::pixel(188, 165, 122);
}

// --- Water and flowers ---

struct Ripples {
    float along_x = 0; // how fast the sparkling waves change
    float along_y = 0;
    float crest = 0;   // where they begin to sparkle
    float sparkle = 0; // and on which pixels
    float cloud_scale = 0;
    float cloud = 0; // where the water is lighter
};

uint32_t open_water(const Ramp& ramp, const Ripples& ripples, const GroundPoint& p) {
    if (p.random > ripples.sparkle && std::sin(ripples.along_x * p.x + ripples.along_y * p.y) > ripples.crest) {
        return ramp[4];
    }
    return ramp[value_noise(ripples.cloud_scale * p.x, ripples.cloud_scale * p.y) > ripples.cloud ? 3 : 2];
}

// 0 away from the waterway and its banks.
uint32_t waterway_colour(const GroundRibbon& water, const GroundPoint& p, float wobble, uint8_t& material) {
    const float inside = water.half_width + wobble - distance_to(water, p);
    if (!(inside > -0.55F)) return 0;
    if (inside < 0) {
        material = MATERIAL_LOOSE;
        return inside > -0.22F ? colour::pixel(94, 99, 85) : grass_shade(colour::rgb(156, 150, 138), p.x, p.y);
    }
    material = MATERIAL_WATER;
    const Ramp ramp = cached_shade_ramp(water.colour);
    if (inside < 0.35F) return ramp[1];
    const float cloud = inside < 0.95F ? ENDLESS : 0.56F; // none near the banks
    return open_water(ramp, {2.4F, 1.5F, 0.9F, 0.4F, 1.3F, cloud}, p);
}

uint32_t flower_colour(const GroundProp& bed, const GroundPoint& p) {
    if (!(std::fabs(p.x - bed.centre.x) < bed.half.x && std::fabs(p.y - bed.centre.y) < bed.half.y)) return 0;
    if (hash2(1.7F * static_cast<float>(p.column), 2.3F * static_cast<float>(p.row)) >= 0.24F) return 0;
    if (p.random < 0.35F) return cached_shade_ramp(colour::rgb(88, 138, 72))[2];
    return cached_shade_ramp(bed.colour)[p.random > 0.68F ? 4 : 3];
}

uint32_t pond_colour(const GroundProp& pond, const GroundPoint& p, uint8_t& material) {
    const float u = (p.x - pond.centre.x) / pond.half.x;
    const float v = (p.y - pond.centre.y) / pond.half.y;
    float edge = u * u + v * v;
    if (!(edge < 1.08F)) return 0;
    edge += (value_noise(2.0F * p.x, 2.0F * p.y) - 0.5F) * 0.15F;
    if (edge >= 1.0F) return 0;
    material = MATERIAL_WATER;
    const Ramp ramp = cached_shade_ramp(pond.colour);
    return edge > 0.8F ? ramp[1] : open_water(ramp, {3.0F, 1.3F, 0.93F, 0.4F, 1.5F, 0.6F}, p);
}

// How far the point lies inside the canal's long sides, and inside its ends.
struct CanalPlace {
    float sides = 0;
    float ends = 0;
};
CanalPlace place_in(const GroundProp& canal, const GroundPoint& p) {
    const float x = std::fmin(p.x - canal.low.x, canal.high.x - p.x);
    const float y = std::fmin(p.y - canal.low.y, canal.high.y - p.y);
    return canal.along_x ? CanalPlace{y, x} : CanalPlace{x, y};
}

// The quays run along a canal's long sides. Where canals meet, the water of one interrupts the quay of the other.
bool in_deep_water(const TileObjects& objects, const GroundPoint& p) {
    return std::ranges::any_of(objects.props, [&](const GroundProp& prop) {
        if (prop.shape != GroundProp::Shape::canal) return false;
        const CanalPlace place = place_in(prop, p);
        return place.sides >= 0.36F && place.ends >= 0;
    });
}

uint32_t quay_colour(const GroundPoint& p, float from_bank) {
    if (from_bank < 0.16F) { // the coping
        return cached_shade_ramp(colour::rgb(182, 176, 166))[is_odd(num::floor(2.0F * (p.x + p.y))) ? 4 : 3];
    }
    if (from_bank > 0.3F && p.random > 0.65F) return cached_shade_ramp(colour::rgb(74, 96, 78))[1]; // moss
    return cached_shade_ramp(colour::rgb(96, 90, 88))[is_odd(num::floor(3.0F * (p.x + p.y))) ? 1 : 0];
}

uint32_t canal_colour(const GroundProp& canal, const GroundPoint& p, bool deep, uint8_t& material) {
    const CanalPlace place = place_in(canal, p);
    const float from_bank = std::fmin(place.sides, place.ends);
    if (!(from_bank >= 0)) return 0;
    if (!deep && from_bank < 0.38F) {
        material = MATERIAL_STONE;
        return quay_colour(p, from_bank);
    }
    material = MATERIAL_WATER;
    return open_water(cached_shade_ramp(canal.colour), {2.6F, 1.4F, 0.92F, 0.42F, 1.4F, 0.58F}, p);
}

uint32_t prop_colour(const GroundProp& prop, const GroundPoint& p, bool deep, uint8_t& material) {
    switch (prop.shape) {
    case GroundProp::Shape::flowers: return flower_colour(prop, p);
    case GroundProp::Shape::pond: return pond_colour(prop, p, material);
    case GroundProp::Shape::canal: return canal_colour(prop, p, deep, material);
    }
    return 0;
}

// --- What is near a tile ---

struct GroundBox {
    Vec2 low{ENDLESS, ENDLESS};
    Vec2 high{-ENDLESS, -ENDLESS};

    void include(Vec2 point) {
        low = {std::fmin(low.x, point.x), std::fmin(low.y, point.y)};
        high = {std::fmax(high.x, point.x), std::fmax(high.y, point.y)};
    }
    GroundBox widened(Vec2 by) const { return {low - by, high + by}; }
    bool overlaps(const GroundBox& other) const {
        return low.x <= other.high.x && high.x >= other.low.x && low.y <= other.high.y && high.y >= other.low.y;
    }
};

GroundBox ground_box(const Camera& camera, int left, int top, int right, int bottom) {
    GroundBox box;
    for (const int row : {top, bottom}) {
        const GroundRow ground(camera, row);
        for (const int column : {left, right}) box.include(ground.at(column));
    }
    return box.widened({1, 1});
}

// Far legs are left out: they can't be the nearest where the ribbon is seen.
template <class Ribbon>
GroundRibbon near_ribbon(const Ribbon& ribbon, const GroundBox& tile) {
    GroundRibbon near{{}, ribbon.half_width, colour::rgb(ribbon.color)};
    const float reach = ribbon.half_width + 0.85F; // with the banks of a waterway at their widest
    for (size_t i = 0; i < ribbon.points.size(); ++i) { // the first leg is a mere point: a ribbon may have no other
        const GroundRibbon::Leg leg = {ribbon.points[i > 0 ? i - 1 : 0], ribbon.points[i]};
        GroundBox box;
        box.include(leg.from);
        box.include(leg.to);
        if (box.widened({reach, reach}).overlaps(tile)) near.legs.push_back(leg);
    }
    return near;
}

GroundProp ground_prop(const CartProp& prop, const CartArena& arena) {
    const Vec2 half = half_extents(prop);
    const Vec2 centre = {prop.x, prop.y};
    GroundProp ground{.centre = centre, .half = half, .low = centre - half, .high = centre + half,
                      .colour = colour::rgb(prop.color)};
    if (prop.kind == PropKind::flower) return ground;
    ground.shape = is_canal(half) ? GroundProp::Shape::canal : GroundProp::Shape::pond;
    if (ground.shape == GroundProp::Shape::pond) return ground;

    ground.along_x = half.x >= half.y;
    const auto run_on = [](float& low, float& high, float arena_half) {
        if (low <= 1.2F - arena_half) low = -ENDLESS;
        if (high >= arena_half - 1.2F) high = ENDLESS;
    };
    if (ground.along_x) {
        run_on(ground.low.x, ground.high.x, arena.half_w);
    } else {
        run_on(ground.low.y, ground.high.y, arena.half_h);
    }
    return ground;
}

} // namespace

TileObjects tile_object_list(const CartRecord& record, const Camera& camera, int left, int top, int right, int bottom) {
    const GroundBox tile = ground_box(camera, left, top, right, bottom);
    TileObjects objects;
    for (const PavedSlab& slab : record.slabs) {
        const GroundBox box{{slab.x - slab.half_x, slab.y - slab.half_y}, {slab.x + slab.half_x, slab.y + slab.half_y}};
        if (box.overlaps(tile)) objects.slabs.push_back(slab);
    }
    for (const PathRibbon& path : record.paths) {
        GroundRibbon near = near_ribbon(path, tile);
        near.surface = path.surface;
        near.border = path.paved;
        if (!near.legs.empty()) objects.paths.push_back(std::move(near));
    }
    for (const WaterRibbon& water : record.waters) {
        GroundRibbon near = near_ribbon(water, tile);
        if (!near.legs.empty()) objects.waters.push_back(std::move(near));
    }
    for (const CartProp& prop : record.props) {
        if (prop.kind != PropKind::pond && prop.kind != PropKind::flower) continue;
        const GroundProp ground = ground_prop(prop, record.arena);
        if (GroundBox{ground.low, ground.high}.widened(ground.half * 0.1F).overlaps(tile)) {
            objects.props.push_back(ground);
        }
    }
    return objects;
}

namespace {

bool is_inside_ragged_edge(const CartRecord& record, const GroundPoint& point) {
    constexpr float RAGGED = 0.08F;
    constexpr float CRUMBLING = 0.95F, END = 1.03F;
    constexpr float SURELY = 0.01F + RAGGED / 2; // beyond this, no noise decides, and noise is dear
    const float measure = edge_measure(record.arena, point);
    if (!(measure <= END + SURELY)) return false;
    if (measure < CRUMBLING - SURELY) return true;
    const float edge = measure + (value_noise(1.3F * point.x, 1.3F * point.y) - 0.5F) * RAGGED;
    if (!(edge <= END)) return false;
    const bool crumbled = edge > CRUMBLING && point.random < (edge - CRUMBLING) / 0.08F;
    // Canals flow on through the edge of a boat's world.
    return !crumbled || (record.mode == CartMode::boat && in_line_with_canal(record, point));
}

} // namespace

uint32_t ground_colour(const CartRecord& record, const GroundPoint& point, uint8_t& material) {
    const GroundStyle& style = GROUND_STYLES[static_cast<size_t>(record.arena.ground) % std::size(GROUND_STYLES)];
    if (record.mode == CartMode::cricket) { // has its field here: most of its ground is no lawn, which is dear
        if (record.id == "querlin-championship") {
            if (const uint32_t street = cricket_street(point, material)) return street;
        }
        material = style.material;
        if (const uint32_t field = cricket_field(record.arena, point, material)) return field;
    } else {
        if (!is_inside_ragged_edge(record, point)) return 0;
    }
    material = style.material;
    return style.surface(point, cached_shade_ramp(colour::rgb(record.arena.base)),
                         cached_shade_ramp(colour::rgb(record.arena.accent)));
}

uint32_t shade_ground(const CartRecord& record, const TileObjects& objects, const GroundPoint& point, uint32_t colour,
                      uint8_t& material) {
    if (record.mode == CartMode::boat || record.mode == CartMode::cricket) return colour;

    const GroundKind ground = record.arena.ground;
    const bool paved = ground == GroundKind::stone || ground == GroundKind::tile;
    if (ground == GroundKind::wood || (paved && record.wave_mode == WaveMode::survivor)) return colour;
    if (record.slabs.empty() && record.paths.empty()) return natural_colour(record, point, colour);
    const uint32_t laid = laid_colour(objects, point);
    if (laid == 0) return colour;
    material = MATERIAL_PAVED;
    return laid;
}

uint32_t finish_ground(const TileObjects& objects, const GroundPoint& point, uint32_t colour, uint8_t& material) {
    if (!objects.waters.empty()) {
        const float wobble = (value_noise(0.75F * point.x, 0.75F * point.y) - 0.5F) * 0.55F;
        for (const GroundRibbon& water : objects.waters) {
            if (const uint32_t wet = waterway_colour(water, point, wobble, material)) return wet;
        }
    }
    if (objects.props.empty()) return colour;
    const bool deep = in_deep_water(objects, point);
    for (const GroundProp& prop : objects.props) {
        if (const uint32_t claimed = prop_colour(prop, point, deep, material)) return claimed;
    }
    return colour;
}

} // namespace cart_render
