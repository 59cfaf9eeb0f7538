/*
 * Paints a skin into a square of palette indices and keeps each distinct result once. build_skins
 * runs the whole path: find_skin picks the JSON value, read_skin reads it, paint_skin lays the
 * base, the layers and the decal over one another, and add_skin finds or adds the texture. Most
 * patterns are a test that says whether a texel is covered; paint_where asks it for all texels and
 * writes the layer's index. The noise comes from hashes of seeds and positions, so equal specs
 * give equal texels, and add_skin can recognise them.
 */
#include "engine/skin/texture.h"

#include "engine/base/table.h"
#include "engine/render/math.h"
#include "engine/skin/spec.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace skin {

namespace {

constexpr size_t MAX_SKINS = 24;
// A base, 6 layers and 6 decal colours can make 13, so the last new one may have to share an
// entry.
constexpr size_t MAX_COLORS = 12;
constexpr int SIDE = 32; // texels each way

using Texels = std::vector<uint8_t>;

// --- Palette ---

int distance(RGB a, RGB b) {
    // The squares are only compared with each other, so no root is needed: {3, 4, 0} is 25 away
    // from black.
    const int r = a.r - b.r, g = a.g - b.g, blue = a.b - b.b;
    return r * r + g * g + blue * blue;
}

// The colour's place in the palette, which takes in new ones as long as it can; then the nearest has to do.
uint8_t palette_index(std::vector<RGB>& palette, RGB color) {
    // The palette must not be empty, since the nearest entry is read at once; paint_skin starts it
    // with the base colour.
    const auto nearest =
        std::ranges::min_element(palette, {}, [&](RGB entry) { return distance(entry, color); });
    const bool add = *nearest != color && palette.size() < MAX_COLORS;
    // Worked out before the push, which may move the palette and leave the iterator dangling.
    const auto index = static_cast<uint8_t>(add ? static_cast<ptrdiff_t>(palette.size()) : nearest - palette.begin());
    if (add) palette.push_back(color);
    return index;
}

// --- Numbers ---

// How far it is to the nearest whole number: the distance around the thing.
float wrap(float value) {
    // A texel at 0.95 and a centre at 0.05 are 0.9 apart in numbers but 0.1 around the thing. The
    // result is never more than 0.5.
    const float part = num::fraction(value);
    return std::min(part, 1.0F - part);
}

// The large factor leaves only the far digits of the sine, which look random but are the same for
// the same angle.
float hash_of_angle(float angle) { return num::fraction(std::sin(angle) * 43758.5453F); }
float hash(float x, float y) { return hash_of_angle(127.1F * x + 311.7F * y); }

// Between the hashes around the point (x + part_x, y + part_y); x and y name a corner of the lattice.
float lattice_noise(float x, float y, float part_x, float part_y) {
    // Smoothed weights level out at the corners, so the borders between lattice cells don't show
    // as creases.
    const float across = smoothstep(part_x);
    const float up = smoothstep(part_y);
    const float near_left = hash(x, y), near_right = hash(x + 1.0F, y);
    const float far_left = hash(x, y + 1.0F), far_right = hash(x + 1.0F, y + 1.0F);
    return (1.0F - up) * (near_left + across * (near_right - near_left)) +
           up * (far_left + across * (far_right - far_left));
}

// Half of 3 is 1.5 and has a fraction, half of 4 has none.
bool is_odd(float whole) { return num::fraction(whole * 0.5F) != 0.0F; }

// --- Patterns ---

struct Texel {
    int x = 0; // row 0 is the top
    int y = 0;
    float u = 0;
    float v = 0;
};

// A layer colours the texels that its pattern covers.
template <class Covers>
void paint_where(Covers covers, uint8_t index, Texels& texels) {
    for (int y = 0; y < SIDE; ++y) {
        // Rows run down while v runs up, and both are taken at the texel's centre: row 0 has v
        // 0.984, row 31 has 0.016.
        const float v = 1.0F - (static_cast<float>(y) + 0.5F) / SIDE;
        for (int x = 0; x < SIDE; ++x) {
            const Texel texel = {x, y, (static_cast<float>(x) + 0.5F) / SIDE, v};
            // Other texels keep what earlier layers painted.
            if (covers(texel)) texels[static_cast<size_t>(y * SIDE + x)] = index;
        }
    }
}

// Along the axis of a layer, and across it.
float along(const SkinLayer& layer, const Texel& t) {
    // The slants take in the whole of u, so that a whole count still closes around the thing. v is
    // halved because one turn counts as twice the height, as it does in dots and patch.
    switch (layer.axis) {
    case SkinAxis::u: return t.u;
    case SkinAxis::v: return t.v;
    case SkinAxis::diag: return t.u + t.v / 2.0F;
    case SkinAxis::anti: return t.u - t.v / 2.0F;
    }
    return t.u;
}

float across(const SkinLayer& layer, const Texel& t) {
    switch (layer.axis) {
    case SkinAxis::u: return t.v;
    case SkinAxis::v: return t.u;
    case SkinAxis::diag: return t.v - t.u;
    case SkinAxis::anti: return t.u + t.v;
    }
    return t.v;
}

bool stripes(const SkinLayer& layer, const Texel& t) {
    // With a count of 4 and a width of 0.1, u 0.26 gives 0.04 and is covered; u 0.3 gives 0.2 and
    // is not.
    return num::fraction(layer.count * along(layer, t) + layer.phase) < layer.width;
}

bool ring(const SkinLayer& layer, const Texel& t) {
    // Only u wraps, so only there is the short way around measured. The width lies half on each
    // side: 0.1 at 0.5 covers 0.45 to 0.55.
    const float from_line =
        layer.axis == SkinAxis::u ? wrap(t.u - layer.pos()) : std::abs(along(layer, t) - layer.pos());
    return from_line < layer.width / 2.0F;
}

bool checker(const SkinLayer& layer, const Texel& t) {
    // Half as many rows as columns makes the fields square, as a turn is twice the height: a count
    // of 8 gives 4 rows.
    const float rows = std::max(layer.count / 2.0F, 1.0F);
    return is_odd(num::floor(t.v * rows) + num::floor(t.u * layer.count));
}

bool dots(const SkinLayer& layer, const Texel& t) {
    // {0, 0.5} is what the reader gives when the cart names no place, so a cart that writes just
    // that gets the regular grid too.
    const bool is_placed = layer.at.x != 0.0F || layer.at.y != 0.5F;
    if (layer.count == 1.0F && is_placed) {
        return std::hypot(2.0F * wrap(t.u - layer.at.x), t.v - layer.at.y) < layer.size.x / 2.0F;
    }
    // Rounded so that no row is cut off at the top; 5 dots around give 3 rows.
    const float rows = std::max(std::round(layer.count / 2.0F), 1.0F);
    const float y = t.v * rows;
    // Every other row moves by half a cell. Within its cell a dot has size.x as its diameter.
    const float x = t.u * layer.count + layer.phase + (is_odd(num::floor(y)) ? 0.5F : 0.0F);
    return std::hypot(num::fraction(x) - 0.5F, num::fraction(y) - 0.5F) < layer.size.x / 2.0F;
}

bool waves(const SkinLayer& layer, const Texel& t) {
    // The sine makes two full swings while u goes around once, so the wave meets itself at the
    // seam.
    const float swing = layer.amp * std::sin(4.0F * math::PI * across(layer, t) + layer.seed);
    return num::fraction(layer.count * (along(layer, t) + swing) + layer.phase) < layer.width;
}

bool grain(const SkinLayer& layer, const Texel& t) {
    const float a = along(layer, t);
    // The noise has 6 cells across the grain but 2 along it.
    const float x = 6.0F * across(layer, t);
    const float y = 2.0F * a;
    const float noise = lattice_noise(layer.seed + num::floor(x), num::floor(y), num::fraction(x), num::fraction(y));
    // The count cancels out in the noise term, so lines bend by at most 0.9 of their spacing,
    // however many there are.
    return num::fraction(layer.phase + layer.count * (a + 1.8F * (noise - 0.5F) / layer.count)) < layer.width;
}

bool speckle(const SkinLayer& layer, const Texel& t) {
    // Hashed by texel number instead of u and v, so each texel is decided alone; an amount of 0.15
    // covers about 15 in 100.
    return hash(13.0F * layer.seed + static_cast<float>(t.x), 1.7F * static_cast<float>(t.y)) < layer.amount;
}

bool border(const SkinLayer& layer, const Texel& t) {
    const float w = layer.width;
    // The upright sides are half as wide in u, which makes them look as wide as the level ones.
    return t.v < w || t.u < w / 2.0F || t.u > 1.0F - w / 2.0F || t.v > 1.0F - w;
}

bool fade(const SkinLayer& layer, const Texel& t) {
    // Shifts the edge by -0.06 to 0.03 from texel to texel, so that it frays instead of ending in
    // a clean line.
    constexpr float DITHER[2][2] = {{0, 0.5F}, {0.75F, 0.25F}};
    const float a = along(layer, t);
    const float dithered = a + 0.12F * (DITHER[t.y & 1][t.x & 1] - 0.5F);
    if (layer.to < 0.0F) return dithered > layer.pos();
    // pos and to may come in either order. Only the upper end frays; the lower one is compared
    // without the shift.
    return a >= std::min(layer.pos(), layer.to) && dithered <= std::max(layer.pos(), layer.to);
}

bool half(const SkinLayer& layer, const Texel& t) { return (along(layer, t) > layer.pos()) != layer.flip; }

bool patch(const SkinLayer& layer, const Texel& t) {
    // Both distances are scaled to reach 1 at the rim, so one test serves the ellipse and the
    // other the rectangle. The floor of 0.01 keeps a size of 0 from dividing by zero.
    const float x = 2.0F * wrap(t.u - layer.at.x) / std::max(layer.size.x, 0.01F);
    const float y = 2.0F * std::abs(t.v - layer.at.y) / std::max(layer.size.y, 0.01F);
    return layer.rounded ? x * x + y * y < 1.0F : x < 1.0F && y < 1.0F;
}

bool scales(const SkinLayer& layer, const Texel& t) {
    const float y = t.v * layer.count;
    const float x = 2.0F * t.u * layer.count + (is_odd(num::floor(y)) ? 0.5F : 0.0F);
    // Each scale is the lower part of a ring around a point at 0.9 of its cell's height; what lies
    // above that point is left out.
    const float from_centre = std::hypot(num::fraction(x) - 0.5F, num::fraction(y) - 0.9F);
    return from_centre > 0.42F && from_centre < 0.6F && num::fraction(y) < 0.9F;
}

bool bricks(const SkinLayer& layer, const Texel& t) {
    const float y = t.v * layer.count;
    // Every other course moves by half a brick, so the upright joints don't line up.
    const float x = 0.75F * t.u * layer.count + (is_odd(num::floor(y)) ? 0.5F : 0.0F);
    return num::fraction(y) < layer.width || num::fraction(x) < 0.6F * layer.width;
}

using Covers = bool(const SkinLayer& layer, const Texel& texel);

// Makes a function of the form that PAINTERS holds from a test for one texel.
template <Covers COVERS>
void paint(const SkinLayer& layer, uint8_t index, Texels& texels) {
    paint_where([&](const Texel& texel) { return COVERS(layer, texel); }, index, texels);
}

// --- Spots: round blotches with a wobbling outline ---

struct Spot {
    float number = 0;
    float u = 0;
    float v = 0;
    float radius = 0;
};

std::vector<Spot> place_spots(const SkinLayer& layer) {
    std::vector<Spot> spots;
    for (float k = 0; k < layer.count; ++k) {
        const float angle = 127.1F * (7.0F * layer.seed + k);
        // Centres stay between 0.08 and 0.92 of the height. The radius varies from 0.7 to 1.3
        // times half the size: 0.14 to 0.26 for a size of 0.4.
        spots.push_back({k, hash_of_angle(angle + 405.21F), 0.08F + 0.84F * hash_of_angle(angle + 2462.43F),
                         layer.size.x / 2.0F * (0.7F + 0.6F * hash(k, layer.seed + 3.3F))});
    }
    return spots;
}

bool covers_spot(const SkinLayer& layer, const Spot& spot, const Texel& t) {
    const float from_centre = std::hypot(2.0F * wrap(t.u - spot.u), t.v - spot.v);
    if (from_centre > 1.2F * spot.radius) return false; // the wobble reaches less far, and costs much more
    const float x = 10.0F * t.u;
    const float y = 10.0F * t.v;
    // The spot's number shifts the noise, so that overlapping spots don't share an outline.
    const float noise = lattice_noise(num::floor(x) + layer.seed + spot.number, num::floor(y), num::fraction(x),
                                      num::fraction(y));
    // The divisor stays between 0.825 and 1.175, which is why nothing beyond 1.2 radii can be
    // covered.
    const float wobbled = from_centre / (1.0F + 0.35F * (noise - 0.5F));
    return wobbled < spot.radius && (!layer.ring || wobbled > 0.55F * spot.radius);
}

void paint_spots(const SkinLayer& layer, uint8_t index, Texels& texels) {
    const std::vector<Spot> spots = place_spots(layer);
    const auto covers = [&](const Texel& texel) {
        return std::ranges::any_of(spots, [&](const Spot& spot) { return covers_spot(layer, spot, texel); });
    };
    paint_where(covers, index, texels);
}

// --- Cells: the borders between the surroundings of scattered points ---

// The points of the cell (x, y) and of those around it.
std::array<Vec2, 9> cell_points(const SkinLayer& layer, float x, float y) {
    std::array<Vec2, 9> points;
    size_t count = 0;
    for (float j = -1; j <= 1; ++j) {
        for (float i = -1; i <= 1; ++i) {
            // Only the hash sees the wrapped column; the point itself stays beside its cell. With
            // 5 cells, the neighbour of column 4 is placed at 5 but scattered like column 0.
            float column = std::fmod(x + i, layer.count); // the pattern closes around the thing
            // fmod keeps the sign, so -1 has to be moved up to 4.
            if (column < 0.0F) column += layer.count;
            points[count++] = {x + i + 0.15F + 0.7F * hash(layer.seed + column, y + j),
                               y + j + 0.15F + 0.7F * hash(layer.seed + y + j, 1.7F * column)};
        }
    }
    return points;
}

void paint_cells(const SkinLayer& layer, uint8_t index, Texels& texels) {
    // No texel has a negative cell, so the first one always fills the points.
    Vec2 cell = {-1, -1};
    std::array<Vec2, 9> points; // of that cell: neighbouring texels share them
    const auto covers = [&](const Texel& texel) {
        const float x = texel.u * layer.count;
        const float y = texel.v * layer.count / 2.0F;
        if (num::floor(x) != cell.x || num::floor(y) != cell.y) {
            cell = {num::floor(x), num::floor(y)};
            points = cell_points(layer, cell.x, cell.y);
        }
        float nearest = 9;
        float second = 9;
        for (const Vec2 point : points) {
            const float distance = std::hypot(point.x - x, point.y - y);
            // Must come before nearest changes: with 0.3 and 0.5 so far, a distance of 0.2 makes
            // the old 0.3 the second.
            second = std::min(second, std::max(nearest, distance));
            nearest = std::min(nearest, distance);
        }
        // Where the two nearest points are almost equally far, there is a border; flip fills the
        // cells instead.
        return (second - nearest < 1.6F * layer.width) != layer.flip;
    };
    paint_where(covers, index, texels);
}

// paint_skin looks up a painter by the number of its kind. The kind named first is the enum's
// last, so a new one behind it must take its place here and needs an entry.
constexpr auto PAINTERS = table_by_kind<SkinLayerKind::cells, void (*)(const SkinLayer&, uint8_t index, Texels&)>({
    {SkinLayerKind::stripes, paint<stripes>}, {SkinLayerKind::ring, paint<ring>},
    {SkinLayerKind::checker, paint<checker>}, {SkinLayerKind::dots, paint<dots>}, {SkinLayerKind::spots, paint_spots},
    {SkinLayerKind::waves, paint<waves>}, {SkinLayerKind::grain, paint<grain>},
    {SkinLayerKind::speckle, paint<speckle>}, {SkinLayerKind::border, paint<border>},
    {SkinLayerKind::fade, paint<fade>}, {SkinLayerKind::half, paint<half>}, {SkinLayerKind::patch, paint<patch>},
    {SkinLayerKind::scales, paint<scales>}, {SkinLayerKind::bricks, paint<bricks>},
    {SkinLayerKind::cells, paint_cells},
});

// --- Decal ---

void paint_decal(const SkinDecal& decal, const std::vector<uint8_t>& indexes, Texels& texels) {
    const auto rows = static_cast<float>(decal.rows.size());
    // At least 1, so that rows without any cells don't make the width 0, by which x is divided.
    size_t longest = 1;
    for (const std::vector<uint8_t>& row : decal.rows) longest = std::max(longest, row.size());
    const auto columns = static_cast<float>(longest);
    // Halved because u covers twice the length of v: a picture of 8 by 8 cells with a size of 0.4
    // is 0.2 wide in u.
    const float width = decal.size * columns / rows * 0.5F;
    for (int i = 0; i < SIDE * SIDE; ++i) {
        const float u = (static_cast<float>(i % SIDE) + 0.5F) / SIDE;
        const float v = 1.0F - (static_cast<float>(i / SIDE) + 0.5F) / SIDE;
        const float y = (decal.at.y - v) / decal.size + 0.5F;
        // Measured the short way around, so a decal may lie across the seam.
        const float x = (num::fraction(u - decal.at.x + 0.5F) - 0.5F) / width + 0.5F;
        // Written as a negation so that NaN fails too and never reaches the conversion to size_t.
        if (!(x >= 0.0F && x < 1.0F && y >= 0.0F && y < 1.0F)) continue;
        const auto row = num::to<size_t>(y * rows);
        const auto column = num::to<size_t>(x * columns);
        // Rows may differ in length; what a short one lacks is empty.
        if (row >= decal.rows.size() || column >= decal.rows[row].size()) continue;
        if (const uint8_t cell = decal.rows[row][column]) texels[static_cast<size_t>(i)] = indexes[cell - 1U];
    }
}

// --- A skin and its list ---

struct PaintedSkin {
    std::vector<RGB> palette;
    Texels texels;
};

PaintedSkin paint_skin(const SkinSpec& spec, RGB holder_colour) {
    // The base takes index 0, and all texels start there.
    PaintedSkin painted{{spec.base.value_or(holder_colour)}, Texels(SIDE * SIDE, 0)};
    for (const SkinLayer& layer : spec.layers) {
        PAINTERS[static_cast<size_t>(layer.kind)](layer, palette_index(painted.palette, layer.color), painted.texels);
    }
    if (spec.decal) {
        std::vector<uint8_t> indexes;
        // The decal numbers its own colours; this gives their places in the skin's palette, where
        // they may share entries with the layers.
        for (const RGB color : spec.decal->palette) indexes.push_back(palette_index(painted.palette, color));
        paint_decal(*spec.decal, indexes, painted.texels);
    }
    return painted;
}

uint8_t add_skin(SkinList& skins, const PaintedSkin& painted) {
    SkinTexture texture;
    for (const RGB color : painted.palette) texture.source.insert(texture.source.end(), {color.r, color.g, color.b});
    texture.texels = painted.texels;
    // Compares the plain colours and texels, so shade ramps are fetched only for a texture that is
    // really new.
    const auto same = std::ranges::find_if(skins, [&](const auto& other) {
        return other->source == texture.source && other->texels == texture.texels;
    });
    if (same != skins.end()) return static_cast<uint8_t>(same - skins.begin() + 1);
    // Comes after the search: a full list still serves skins that it already has, and others get
    // 0.
    if (skins.size() >= MAX_SKINS) return 0;
    for (const RGB color : painted.palette) texture.palette.push_back(cached_shade_ramp(colour::rgb(color)));
    skins.push_back(std::make_shared<const SkinTexture>(std::move(texture)));
    return static_cast<uint8_t>(skins.size());
}

// A holder's own value counts even when it is no skin.
const JsonValue& find_skin(const JsonValue& own, const JsonValue& cart_skins,
                           std::initializer_list<std::string_view> names) {
    const JsonValue* found = &own;
    for (const std::string_view name : names) {
        // Only null passes the search on. A holder that writes false ends it there and so wears
        // nothing, even if its name has a skin.
        if (found->is_null()) found = &json::get(cart_skins, text::trim(name));
    }
    return *found;
}

} // namespace

uint8_t build_skins(SkinList& skins, const JsonValue& own, const JsonValue& cart_skins,
                    std::initializer_list<std::string_view> names, RGB holder_colour) {
    const std::optional<SkinSpec> spec = read_skin(find_skin(own, cart_skins, names));
    return spec ? add_skin(skins, paint_skin(*spec, holder_colour)) : 0;
}

} // namespace skin
