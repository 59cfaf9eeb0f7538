// What makes the baked world feel alive, drawn over it in every frame, and the marks that point things out.
#include "engine/base/number.h"
#include "engine/render/ball_chain.h"
#include "engine/render/colour.h"
#include "engine/render/ground_trace.h"
#include "engine/render/math.h"
#include "engine/render/render_context.h"
#include "engine/render/wind.h"

#include <algorithm>
#include <cmath>
#include <string_view>
#include <utility>

namespace {

// Far enough off the screen for anything, and safe to count with.
constexpr float FAR_OFF = 1e6F;

int whole_pixel(float coordinate) { return num::to_i32(num::clamp(coordinate, -FAR_OFF, FAR_OFF)); }
int nearest_pixel(float coordinate) { return whole_pixel(std::round(coordinate)); }

} // namespace

// --- Grass blades ---

namespace {

constexpr uint32_t CREAM_TIP = 0xFFE2F6FA;
constexpr uint32_t YELLOW_TIP = 0xFF54C8F0;

Glint blade_at(int column, int row) {
    const auto x = static_cast<float>(column);
    const auto y = static_cast<float>(row);
    const float hash = math::hash_pixel(column, row);
    const bool flower = math::hash2(7 * x, y) < 0.022F;
    return {.x = column,
            .y = row,
            .pixel = row * FRAME_WIDTH + column,
            .length = 1 + num::to_i32(3 * math::hash2(x, 2 * y)),
            .shade = num::to_i32(std::round(math::value_noise(0.09F * x, 0.18F * y) * 2.2F)),
            .phase = 0.19F * y + 0.11F * x + 0.9F * hash,
            .tip_colour = !flower ? 0 : hash > 0.5F ? CREAM_TIP : YELLOW_TIP};
}

// All blades that a screen full of grass has: which pixels bear them is the same for every picture. Threads that are
// never joined read the list, so it is never freed.
const std::vector<Glint>& blade_sites() {
    static const std::vector<Glint>& shared = *[] {
        auto* const sites = new std::vector<Glint>;
        for (int y = 3; y < FRAME_HEIGHT; ++y) {
            for (int x = 0; x < FRAME_WIDTH; ++x) {
                const bool grows = math::hash2(static_cast<float>(3 * x), static_cast<float>(5 * y)) <= 0.17F;
                if (grows) sites->push_back(blade_at(x, y));
            }
        }
        sites->shrink_to_fit();
        return sites;
    }();
    return shared;
}

} // namespace

void RenderContext::scatter_glints() {
    glints.clear();
    for (const Glint& blade : blade_sites()) {
        if (material_ids[static_cast<size_t>(blade.pixel)] == MATERIAL_GRASS) glints.push_back(blade);
    }
}

void RenderContext::draw_glints(float time) {
    wind::draw_grass(*this, {glints, baked_shadow_mask.data(), blade_ramp_lit, blade_ramp_shaded}, 0, 0, time, wind);
}

// --- Trees that sway ---

namespace {

constexpr uint32_t BARK = 0x3C4A5C;

struct Clump {
    Vec3 offset;
    float size;
};

constexpr Clump CLUMPS[6] = {{{0.1F, 0.0F, 3.7F}, 1.6F},   {{-1.4F, -0.7F, 3.3F}, 1.2F}, {{1.6F, 0.7F, 3.4F}, 1.25F},
                             {{-0.6F, 1.1F, 3.9F}, 1.1F}, {{0.9F, -1.1F, 4.0F}, 1.1F},  {{0.2F, 0.1F, 4.9F}, 1.05F}};

struct Leaves {
    Vec3 centre; // in units of the tree's scale, from its foot
    float radius = 0;
    size_t shade = 0; // index of the colour
};

Leaves leaves_of(int32_t seed, const Clump& clump) {
    const auto hash = [key = static_cast<float>(seed)](float salt) { return math::hash2(key, salt); };
    const float up = 2 * hash(8) - 1;
    const float ring = std::sqrt(std::max(1 - up * up, 0.0F));
    const float angle = 6.283F * hash(7);
    const float distance = clump.size * std::cbrt(hash(9));
    const float height = clump.offset.z + 0.8F * distance * up;
    const float light = (height - 4.2F) * 0.22F + hash(10) + (distance / clump.size - 0.5F) * 0.3F;
    return {{clump.offset.x + distance * std::cos(angle) * ring, clump.offset.y + distance * std::sin(angle) * ring,
             height},
            0.2F + 0.22F * hash(11),
            light > 0.72F ? 2U : light > 0.3F ? 1U : 0U};
}

} // namespace

void RenderContext::draw_tree_limbs(float x, float y, float scale) {
    const auto limb = [&](Vec3 from, Vec3 to, float from_radius, float to_radius) {
        const Vec3 foot = {x, y, 0};
        draw_ball_chain(*this, BARK, BallFinish::Grain, foot + from * scale, foot + to * scale, from_radius * scale,
                        to_radius * scale);
    };
    constexpr Vec3 TRUNK_TOP = {0.3F, 0.1F, 2.2F};
    limb({}, TRUNK_TOP, 0.36F, 0.22F);
    limb(TRUNK_TOP, {-0.8F, -0.4F, 3.3F}, 0.2F, 0.13F);
    limb(TRUNK_TOP, {1.2F, 0.4F, 3.4F}, 0.2F, 0.13F);
}

void RenderContext::draw_foliage(int count, int32_t seed, const std::array<uint32_t, 3>& colours, float x, float y,
                                 float scale, bool sways) {
    for (int i = 0; i < count; ++i) {
        const auto key = static_cast<int32_t>(static_cast<uint32_t>(seed) + static_cast<uint32_t>(i));
        const Leaves leaves = leaves_of(key, CLUMPS[i % 6]);
        const Vec3 centre = Vec3{x, y, 0} + leaves.centre * scale;
        if (sways) capture.emplace().reserve(32);
        draw_ball(colours[leaves.shade], BallFinish::Grain, centre.x, centre.y, centre.z, scale * leaves.radius);
        if (!sways) {
            if (key % 2 == 0) cast_shadow_blob(1, centre.x, centre.y, centre.z, 0.42F * scale, 0.4F);
            continue;
        }
        capture->shrink_to_fit();
        sprites.push_back({std::move(*capture), centre.x, centre.y, centre.z, key, 0.42F * scale});
        capture.reset();
    }
}

void RenderContext::draw_animated_sprites(float time) {
    const wind::Leaves leaves = {.sprites = sprites, .strength = wind, .tagged = true, .shading = 2, .softness = 0.4F};
    wind::draw_leaves(*this, leaves, 0, 0, time);
}

// --- Marks ---

namespace {

constexpr std::string_view ARROW[12] = {
    "....ooooo....", //
    "....oXXXo....", //
    "....oXXXo....", //
    "....oXXXo....", //
    "oooooXXXooooo", //
    "oXXXXXXXXXXXo", //
    ".oXXXXXXXXXo.", //
    "..oXXXXXXXo..", //
    "...oXXXXXo...", //
    "....oXXXo....", //
    ".....oXo.....", //
    "......o......", //
};
constexpr uint32_t ARROW_HALO = 0xFFFFFFFF;
constexpr uint32_t ARROW_OUTLINE = 0xFF191B1C;
constexpr uint32_t ARROW_FILL = 0xFF0AD6FF;

// Calls visit(column, row) for every place of the arrow with this mark.
template <class Visit>
void for_each_arrow_pixel(char mark, Visit visit) {
    for (int row = 0; row < static_cast<int>(std::size(ARROW)); ++row) {
        for (int column = 0; column < static_cast<int>(ARROW[0].size()); ++column) {
            if (ARROW[row][static_cast<size_t>(column)] == mark) visit(column, row);
        }
    }
}

} // namespace

void RenderContext::draw_arrow_marker(float screen_x, float screen_y, float time) {
    const bool lifted = !freeze_motion && (num::to_i64(std::floor(3 * time)) & 1) != 0;
    const int left = nearest_pixel(screen_x) - 6;
    const int top = nearest_pixel(screen_y) - (lifted ? 2 : 0) - 12;
    const auto put = [&](int column, int row, uint32_t colour) {
        if (inside_frame(left + column, top + row)) frame_colour.at(left + column, top + row) = colour;
    };
    for_each_arrow_pixel('o', [&](int column, int row) {
        put(column - 1, row, ARROW_HALO);
        put(column + 1, row, ARROW_HALO);
        put(column, row - 1, ARROW_HALO);
        put(column, row + 1, ARROW_HALO);
    });
    for_each_arrow_pixel('o', [&](int column, int row) { put(column, row, ARROW_OUTLINE); });
    for_each_arrow_pixel('X', [&](int column, int row) { put(column, row, ARROW_FILL); });
}

namespace {

// The pixels of one axis that lie within `reach` of the centre, both ends included; empty when none is on the screen.
struct PixelRange {
    int first;
    int last;

    PixelRange(int centre, int reach, int size)
        : first(std::max(centre - reach, 0)), last(std::min(centre + reach, size - 1)) {}
};

// `strength` from 0 at the rim of the pool to 1 at its centre.
uint32_t warmed(uint32_t pixel, float strength) {
    const auto channel = [](uint32_t value, float gain, float offset) {
        return uint32_t{num::to_u8(static_cast<float>(value) * gain + offset)};
    };
    return colour::pixel(channel(colour::red(pixel), 1 + 0.42F * strength, 46 * strength),
                         channel(colour::green(pixel), 1 + 0.3F * strength, 28 * strength),
                         channel(colour::blue(pixel), 1 - 0.04F * strength, 4 * strength));
}

} // namespace

void RenderContext::draw_glow_pool(float x, float y, float radius) {
    const Projected centre = project(x, y, 0);
    const float half_width = radius * zoom * perspective_factor(centre.depth) + 1;
    const PixelRange rows(whole_pixel(centre.y), whole_pixel(std::ceil(elev_sin * half_width + 1)), FRAME_HEIGHT);
    const PixelRange columns(whole_pixel(centre.x), whole_pixel(std::ceil(half_width)), FRAME_WIDTH);
    const float area = std::fmax(radius * radius, 0.01F);
    for (int row = rows.first; row <= rows.last; ++row) {
        const GroundRow ground(*this, row);
        for (int column = columns.first; column <= columns.last; ++column) {
            const auto pixel = static_cast<size_t>(row * FRAME_WIDTH + column);
            if (!receiver_mask[pixel] || !(std::abs(frame_depth[pixel] - ground_depth[pixel]) <= 0.25F)) continue;
            const Vec2 off = ground.at(column) - Vec2{x, y};
            const float edge = (off.x * off.x + off.y * off.y) / area;
            if (!(edge < 1)) continue;
            const float level = 3 * std::sqrt(1 - edge) + 0.65F * math::dither(column, row);
            frame_colour[pixel] = warmed(frame_colour[pixel], num::clamp(level, 0.0F, 3.0F) * 0.333F);
        }
    }
}

void RenderContext::draw_overhead_bubble(float x, float y, float z, int half_width, int minimum_height,
                                         uint32_t colour) {
    const Projected foot = project(x, y, z);
    const Projected head = project(x, y, z + 1.4F);
    // An upright figure comes nearer with every row toward the head, as does the wall at its back. The ground before
    // its feet hides nothing.
    constexpr float GROUND = 0.35F;
    const float nearest_foot = std::fmin(foot.depth, head.depth) + GROUND;
    const float rise = std::fmax((head.depth - foot.depth) / std::fmax(foot.y - head.y, 1.0F), 0.0F);
    const int column = nearest_pixel(foot.x);
    const int bottom = nearest_pixel(foot.y);
    const int top = std::min(nearest_pixel(head.y), bottom - std::clamp(minimum_height, 6, 2 * FRAME_HEIGHT));
    const int centre = (top + bottom) / 2;
    const int half_height = std::max((bottom - top) / 2, 4);
    half_width = std::clamp(half_width, 3, 2 * FRAME_WIDTH);

    const auto hides_figure = [&](int at_x, int at_y) {
        const float figure_depth = nearest_foot + rise * static_cast<float>(std::max(bottom - at_y, 0));
        if (!inside_frame(at_x, at_y)) return false;
        const float cover = cover_depth.at(at_x, at_y);
        return cover > figure_depth && same_depth(frame_depth.at(at_x, at_y), cover); // and no figure is seen here
    };
    if (!hides_figure(column, top + 2) && !hides_figure(column, centre) && !hides_figure(column, bottom - 2)) return;

    const PixelRange rows(centre, half_height + 1, FRAME_HEIGHT);
    const PixelRange columns(column, half_width + 1, FRAME_WIDTH);
    for (int py = rows.first; py <= rows.last; ++py) {
        const float down = static_cast<float>(py - centre) / static_cast<float>(half_height);
        for (int px = columns.first; px <= columns.last; ++px) {
            const float across = static_cast<float>(px - column) / static_cast<float>(half_width);
            const float edge = down * down + across * across;
            if (edge > 1.05F || !hides_figure(px, py)) continue;
            uint32_t& pixel = frame_colour.at(px, py);
            if (edge >= 0.58F) pixel = colour::blend(pixel, colour, 180);
            else if ((px + py) % 2 == 0) pixel = colour::blend(pixel, colour, 72);
        }
    }
}
