// The patterns of the scenes' materials. A wall's plaster, brick and so on come from the pattern routine that all
// worlds share; ground, windows, boards and the like are drawn here.
#include "engine/base/number.h"
#include "engine/base/table.h"
#include "engine/render/colour.h"
#include "engine/render/math.h"
#include "engine/scene/raster.h"

#include <algorithm>
#include <cmath>

namespace scene {
namespace {

// A sample with what every pattern wants to know.
struct Shading : FaceSample {
    const SceneMaterial& material;
    const SceneFace& face;
    float light = 0;
    float dither = 0;

    // Distances to the far edges.
    float right() const { return face.u_len - u; }
    float top() const { return face.v_len - v; }

    // The shade nearest to a level.
    uint32_t pick(const Ramp& ramp, float level, int darkest = 0, int lightest = 4) const {
        return ramp[static_cast<size_t>(std::clamp(num::round_to_i32(level), darkest, lightest))];
    }
    // How often the pattern repeats.
    float repeat(float otherwise) const { return material.size > 0 ? material.size : otherwise; }
};

// Patches a good stride across, the same on all faces that lie beside each other.
float ground_noise(const Shading& s) { return math::value_noise(0.72F * s.point.x, 0.72F * s.point.y); }

uint32_t plain(const Shading& s) {
    const float grain = math::value_noise(0.8F * s.u + s.face.seed, 9 * s.v);
    return s.pick(s.material.color_ramp, s.light + (grain - 0.5F) * 0.95F * 0.5F + 0.5F * s.dither);
}

// Grime along the foot of a wall; old walls are dark under their top edge, too, and worn light at their corners.
int weathering(const Shading& s) {
    const int detail = math::detail_level();
    if (detail == 0) return 0;
    int step = 0;
    const float grime = math::value_noise(1.8F * s.u + s.point.x, 2.3F);
    if (s.v < 0.32F * grime + 0.32F) {
        if (s.v < 0.18F || math::hash2(num::floor(7 * s.u), num::floor(7 * s.point.z)) > 0.38F) --step;
    }
    if (detail == 1) return step;
    if (s.face.v_len > 0.9F && s.top() < 0.22F) --step;
    if (s.face.v_len > 1.4F && math::value_noise(2.6F * s.u + s.point.y, 0.28F * s.point.z) > 0.79F) --step;
    if (s.v > 0.35F && (s.u < 0.11F || s.right() < 0.11F)) ++step;
    return step;
}

uint32_t wall(const Shading& s) {
    if (s.face.flat) return plain(s);
    const int shade = num::round_to_i32(s.light) + weathering(s);
    return math::material_pattern(*material_kind(s.material.pattern), s.material.color_ramp, s.material.pattern_ramp,
                                  shade, s.point.x + s.point.y, s.point.z);
}

uint32_t asphalt(const Shading& s) {
    const float patches = ground_noise(s);
    const float streaks = math::value_noise(2.3F * s.point.x + 5, 0.31F * s.point.y);
    const float level =
        s.light - 1.05F + (patches - 0.5F) * 1.1F - (streaks > 0.62F ? 0.25F : 0.0F) + 0.45F * s.dither;
    return s.pick(patches > 0.56F ? s.material.color_ramp : s.material.pattern_ramp, level, 1, 3);
}

uint32_t pavers(const Shading& s) {
    const float size = s.repeat(1.28F);
    if (num::fraction(s.point.x / size) < 0.065F || num::fraction(s.point.y / size) < 0.065F)
        return s.material.pattern_ramp[1];
    return s.pick(s.material.color_ramp, s.light - 0.3F + (ground_noise(s) - 0.5F) * 0.9F + 0.4F * s.dither, 2, 4);
}

uint32_t cobble(const Shading& s) {
    const float size = s.repeat(0.36F);
    const float across = s.point.y / (1.17F * size);
    const float row = num::floor(across);
    const float along = s.point.x / size + (num::to_i32(row) & 1 ? 0.5F : 0.0F);
    if (num::fraction(along) < 0.095F || num::fraction(across) < 0.095F) return s.material.color_ramp[1];
    // A line of marked stones; NaN where there is none.
    if (std::abs(s.point.x - s.material.rune_at) < 0.14F && num::fraction(0.38F * s.point.y) < 0.34F) {
        return colour::pixel(s.material.accent);
    }
    const float stone = math::hash2(num::floor(along), 1.7F * row);
    return s.pick(stone > 0.52F ? s.material.pattern_ramp : s.material.color_ramp,
                  s.light - 0.85F + (stone - 0.5F) * 1.3F + 0.4F * s.dither, 1, 4);
}

uint32_t moss(const Shading& s) {
    return s.pick(s.material.color_ramp, s.light - 1.5F + (ground_noise(s) - 0.5F) * 0.8F + 0.4F * s.dither, 1, 3);
}

uint32_t stripes(const Shading& s) {
    const float places[] = {s.u, s.v, s.point.x, s.point.y};
    const float place = num::fraction(places[s.material.axis & 3] / s.repeat(0.72F));
    return s.pick(place < s.material.amount ? s.material.color_ramp : s.material.pattern_ramp,
                  s.light + 0.45F * s.dither);
}

uint32_t window(const Shading& s) {
    const float half_width = s.face.u_len / 2;
    const float half_height = s.face.v_len / 2;
    if (s.u < 0.09F || s.v < 0.09F || s.right() < 0.09F || s.top() < 0.09F || std::abs(s.u - half_width) < 0.04F ||
        std::abs(s.v - half_height) < 0.04F) {
        return colour::pixel(s.material.accent);
    }
    const float shelf = s.u / 0.34F;
    if (s.material.detail && s.v > 0.12F && s.v < 0.42F && num::fraction(shelf) > 0.25F &&
        num::fraction(shelf) < 0.72F) {
        constexpr uint32_t ITEMS[] = {colour::pixel(98, 222, 174), colour::pixel(236, 118, 172),
                                      colour::pixel(136, 184, 248)};
        return ITEMS[std::max(num::to_i32(num::floor(shelf)), 0) % 3];
    }
    return colour::pixel(s.v > half_height ? s.material.color : s.material.alt);
}

// A sign's board: bands of colour along its edge, then painted planks with stains.
uint32_t board(const Shading& s) {
    const float edge = std::min({s.u, s.right(), s.v, s.top()});
    float band_end = 0;
    for (const ColorBand& band : s.material.bands) {
        band_end += band.t;
        if (band_end > edge) return colour::pixel(band.color);
    }
    const bool planked = s.material.size > 0;
    if (planked && num::fraction(s.u / s.material.size) < 0.042F) return s.material.pattern_ramp[3];

    const float stain = math::value_noise(0.65F * s.u + 3.1F + s.face.seed, 0.85F * s.v + 1.7F);
    const float weight = edge < 0.42F ? s.material.amount : 0.45F * s.material.amount;
    if (s.material.amount > 0 && stain > 1 - weight) return s.material.pattern_ramp[stain > 0.62F ? 2 : 3];
    return s.material.color_ramp[planked || s.v > 0.54F * s.face.v_len ? 3 : 2];
}

uint32_t timber(const Shading& s) {
    const float bay = s.repeat(2.35F);
    const bool beam = s.v < 0.18F || bay * num::fraction(s.u / bay) < 0.22F || s.right() < 0.22F ||
                      std::abs(s.v - 0.62F * s.face.v_len) < 0.08F;
    return beam ? s.material.accent_ramp[2] : s.pick(s.material.color_ramp, s.light + 0.45F * s.dither);
}

uint32_t glow(const Shading& s) { return colour::pixel(s.material.color); }

uint32_t glass(const Shading& s) {
    if (s.u < 0.05F || num::fraction(s.u / s.repeat(0.95F)) < 0.08F || s.v < 0.05F || s.right() < 0.05F ||
        s.top() < 0.05F) {
        return colour::pixel(s.material.accent);
    }
    return colour::pixel(s.face.flat || s.u > s.face.u_len / 2 ? s.material.color : s.material.alt);
}

uint32_t water(const Shading& s) {
    const float waves = math::value_noise(1.7F * s.point.x, 0.6F * s.point.y);
    if (waves > 0.74F) return s.material.color_ramp[4];
    return s.pick(s.material.color_ramp, s.light - 1.2F + (waves - 0.5F) * 0.6F + 0.45F * s.dither);
}

// The last three have their relief on roofs only.
constexpr auto PATTERNS = table_by_kind<MaterialPattern::corrugated, uint32_t (*)(const Shading&)>({
    {MaterialPattern::plain, plain},
    {MaterialPattern::plaster, wall},
    {MaterialPattern::stone, wall},
    {MaterialPattern::brick, wall},
    {MaterialPattern::planks, wall},
    {MaterialPattern::tile, wall},
    {MaterialPattern::metal, wall},
    {MaterialPattern::thatch, wall},
    {MaterialPattern::marble, wall},
    {MaterialPattern::asphalt, asphalt},
    {MaterialPattern::pavers, pavers},
    {MaterialPattern::cobble, cobble},
    {MaterialPattern::moss, moss},
    {MaterialPattern::stripes, stripes},
    {MaterialPattern::window, window},
    {MaterialPattern::board, board},
    {MaterialPattern::timber, timber},
    {MaterialPattern::glow, glow},
    {MaterialPattern::glass, glass},
    {MaterialPattern::water, water},
    {MaterialPattern::shingle, plain},
    {MaterialPattern::barrel_tile, plain},
    {MaterialPattern::corrugated, plain},
});

} // namespace

uint32_t shade_face_sample(const SceneMaterial& material, const SceneFace& face, const FaceSample& sample) {
    return PATTERNS[static_cast<size_t>(material.pattern)](
        {sample, material, face, face.light + material.tone, math::dither(sample.x, sample.y)});
}

} // namespace scene
