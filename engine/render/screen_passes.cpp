#include "engine/render/screen_passes.h"

#include "engine/base/core_worker.h"
#include "engine/base/number.h"
#include "engine/render/ball_chain.h"
#include "engine/render/colour.h"
#include "engine/render/ink_tag.h"
#include "engine/render/math.h"
#include "engine/render/render_settings.h"
#include "engine/render/row_shares.h"
#include "engine/render/shadow_blob.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <optional>

namespace {

// --- Comparing depths ---

bool is_empty(float depth) { return depth < EMPTY_BELOW; }

// Most of a frame is as it was baked: passes over moving things look at this many pixels at once.
constexpr int RUN = 24;
static_assert(FRAME_WIDTH % RUN == 0);

bool same_run(const float* __restrict a, const float* __restrict b) {
    uint32_t differing = 0;
    for (int i = 0; i < RUN; ++i) differing |= depth_bits(a[i]) ^ depth_bits(b[i]);
    return differing == 0;
}

// Calls visit(index) for every byte that is not 0; there are few. `count` is a multiple of 8.
template <class Visit>
void for_each_set(const uint8_t* bytes, size_t count, Visit visit) {
    for (size_t start = 0; start < count; start += 8) {
        uint64_t eight;
        std::memcpy(&eight, bytes + start, 8);
        if (eight == 0) continue;
        for (size_t i = start; i < start + 8; ++i) {
            if (bytes[i] != 0) visit(i);
        }
    }
}

// --- Colours ---

// In 256ths, by channel.
struct Factors {
    uint32_t red;
    uint32_t green;
    uint32_t blue;
};

uint32_t scaled(uint32_t pixel, Factors by) {
    return colour::pixel(colour::red(pixel) * by.red >> 8, colour::green(pixel) * by.green >> 8,
                         colour::blue(pixel) * by.blue >> 8);
}

// What gain * channel + offset makes of every value of each channel, in its place in the pixel.
class Grade {
public:
    Grade(const std::array<float, 3>& gains, const std::array<float, 3>& offsets) {
        for (size_t channel = 0; channel < 3; ++channel) {
            for (size_t value = 0; value < 256; ++value) {
                const float graded = gains[channel] * static_cast<float>(value) + offsets[channel];
                table_[channel][value] = uint32_t{num::to_u8(graded)} << 8 * channel;
            }
        }
    }
    uint32_t operator()(uint32_t pixel) const {
        return table_[0][colour::red(pixel)] | table_[1][colour::green(pixel)] | table_[2][colour::blue(pixel)] |
               colour::OPAQUE;
    }

private:
    std::array<std::array<uint32_t, 256>, 3> table_;
};

} // namespace

// --- Ambient occlusion ---

namespace {

constexpr int OCCLUSION_REACH = 4;
constexpr int OCCLUSION_OFFSETS[16][2] = {{2, 0},  {1, 1},  {0, 1},  {-1, 1},  {-2, 0}, {-1, -1}, {0, -1}, {1, -1},
                                          {4, 0},  {3, 2},  {0, 3},  {-3, 2},  {-4, 0}, {-3, -2}, {0, -3}, {3, -2}};

// On its own, or the handheld's compiler merges these loops and does them without vectors.
[[gnu::noinline]] void add_bytes(const uint8_t* __restrict from, uint8_t* __restrict sums, int count) {
    for (int i = 0; i < count; ++i) sums[i] = static_cast<uint8_t>(sums[i] + from[i]);
}

// How many of the 16 neighbours of each bare pixel of a row are covered: 0 for covered pixels, and for those nearest to
// the sides.
std::array<uint8_t, FRAME_WIDTH> count_covered(const uint8_t* covered) {
    std::array<uint8_t, FRAME_WIDTH> counts{};
    for (const auto& [dx, dy] : OCCLUSION_OFFSETS) {
        add_bytes(covered + dy * FRAME_WIDTH + dx + OCCLUSION_REACH, &counts[OCCLUSION_REACH],
                  FRAME_WIDTH - 2 * OCCLUSION_REACH);
    }
    for (size_t x = 0; x < FRAME_WIDTH; ++x) counts[x] = static_cast<uint8_t>(counts[x] & (covered[x] - 1));
    return counts;
}

Grade occlusion_grade(float strength, const std::array<float, 3>& slopes, const std::array<float, 3>& floors) {
    std::array<float, 3> gains;
    for (size_t i = 0; i < 3; ++i) gains[i] = num::clamp(1.0F - slopes[i] * strength, floors[i], 1.0F);
    return {gains, {}};
}

// Whether a pixel with 1 to 7 covered neighbours is darkened.
bool weakly_occluded(int covered, size_t x, size_t y, bool dithered) {
    if (!dithered) return covered >= 4;
    return 2 * covered > math::BAYER[y & 3][x & 3]; // covered / 8 > (matrix + 0.5) / 16, in whole numbers
}

} // namespace

void RenderContext::apply_ambient_occlusion() {
    const float percent = static_cast<float>(RENDER_SETTINGS.ao_pct) / 100.0F;
    if (percent <= 0.001F) return;
    const float strength = std::min(percent / 0.6F, 1.45F);
    const Grade strong = occlusion_grade(strength, {0.44F, 0.46F, 0.28F}, {0.34F, 0.32F, 0.52F});
    const Grade weak = occlusion_grade(strength, {0.26F, 0.28F, 0.16F}, {0.54F, 0.52F, 0.70F});
    const bool dithered = RENDER_SETTINGS.dither_pct > 0;

    Layer<uint8_t> covered; // 1 where something stands on the ground
    for (size_t i = 0; i < FRAME_PIXELS; ++i) covered[i] = !same_depth(frame_depth[i], ground_depth[i]);

    for (size_t y = OCCLUSION_REACH; y < FRAME_HEIGHT - OCCLUSION_REACH; ++y) {
        const size_t row = y * FRAME_WIDTH;
        const std::array<uint8_t, FRAME_WIDTH> counts = count_covered(covered.data() + row);
        for_each_set(counts.data(), FRAME_WIDTH, [&](size_t x) {
            const size_t pixel = row + x;
            if (!receiver_mask[pixel]) return;
            if (counts[x] >= 8) frame_colour[pixel] = strong(frame_colour[pixel]);
            else if (weakly_occluded(counts[x], x, y, dithered)) frame_colour[pixel] = weak(frame_colour[pixel]);
        });
    }
}

// --- Shadows ---

namespace {

uint32_t shadow_factor(float strength, float slope, float floor) {
    return num::to_u32(num::clamp(256.0F - slope * strength, floor, 256.0F));
}

// Darkens what the shadow mask marks and clears the mask; `bare` are the depths of pixels that take shadows.
void composite_shadows(RenderContext& context, const Layer<float>& bare) {
    const float percent = static_cast<float>(RENDER_SETTINGS.shadow_pct) / 100.0F;
    if (percent <= 0.001F) return context.shadow_mask.fill(0);
    const float strength = std::min(percent / 0.7F, 1.45F);
    const Factors cast = {shadow_factor(strength, 118, 64), shadow_factor(strength, 123, 60),
                          shadow_factor(strength, 72, 112)};
    const Factors contact = {shadow_factor(strength, 164, 42), shadow_factor(strength, 169, 38),
                             shadow_factor(strength, 113, 84)};
    for_each_set(context.shadow_mask.data(), FRAME_PIXELS, [&](size_t pixel) {
        const Factors& factors = context.shadow_mask[pixel] == 1 ? cast : contact;
        context.shadow_mask[pixel] = 0;
        const uint8_t receiver = context.receiver_mask[pixel];
        const Layer<float>& ground = receiver == MOVING_RECEIVER ? context.cover_depth : bare;
        if (receiver == 0 || !same_depth(context.frame_depth[pixel], ground[pixel])) return;
        context.frame_colour[pixel] = scaled(context.frame_colour[pixel], factors);
    });
}

} // namespace

void RenderContext::apply_ground_shadows() { composite_shadows(*this, ground_depth); }
void RenderContext::apply_static_shadows() { composite_shadows(*this, static_depth); }

namespace {

void cast_capsule_shadow(RenderContext& context, const CapsuleShadow& capsule, FrameRows rows) {
    const float ground = capsule.ground;
    const int intervals = ball_intervals(length(capsule.end - capsule.start), 0.25F);
    for (int i = 0; i <= intervals; ++i) {
        const Vec3 at = mix(capsule.start, capsule.end, static_cast<float>(i) / static_cast<float>(intervals));
        cast_shadow(context, {1, {at.x, at.y, ground}, at.z - ground, 0.9F * capsule.start_radius}, rows);
    }
    const Vec3 start = capsule.start;
    if (start.z - ground < 0.25F) cast_shadow(context, {2, {start.x, start.y, ground}, 0, 0.2F}, rows);
}

} // namespace

void RenderContext::flush_capsule_shadows() {
    if (capsule_shadows.empty()) return;
    RowShares shares;
    for (const auto& [start, start_radius, end, end_radius, ground] : capsule_shadows) {
        shares.add(num::to_i32(project(start.x, start.y, ground).y));
    }
    shares.draw([&](FrameRows rows) {
        for (const CapsuleShadow& capsule : capsule_shadows) cast_capsule_shadow(*this, capsule, rows);
    });
}

// --- Rim light ---

namespace {

// How much nearer level ground is one row further down, in the standard view. Boards and closer views use it too,
// though it isn't exact there.
constexpr float ROW_STEP = 0.17320508F;
constexpr float RIM_STEP = 0.28F;
constexpr Factors CONTACT_SHADE = {174, 169, 195};
constexpr Factors EDGE_SHADE = {189, 184, 210};

uint32_t rim_lit(uint32_t pixel) {
    return colour::pixel((179 * colour::red(pixel) + 77 * 255) >> 8, (179 * colour::green(pixel) + 77 * 232) >> 8,
                         (200 * colour::blue(pixel) + 56 * 180) >> 8);
}

uint32_t with_rim(const RenderContext& context, size_t pixel) {
    const float* depth = context.frame_depth.data() + pixel;
    const float* ground = context.ground_depth.data() + pixel;
    const uint32_t colour = context.frame_colour[pixel];
    for (const int neighbour : {-FRAME_WIDTH, FRAME_WIDTH, -1, 1}) {
        if (same_depth(depth[neighbour], ground[neighbour])) return scaled(colour, CONTACT_SHADE);
    }
    const float above = depth[-FRAME_WIDTH];
    const float below = depth[FRAME_WIDTH];
    if (*depth - above - ROW_STEP > RIM_STEP || *depth - depth[-1] > RIM_STEP) return rim_lit(colour);
    if (depth[1] - *depth > RIM_STEP || below - ROW_STEP - *depth > RIM_STEP) return scaled(colour, EDGE_SHADE);
    return colour;
}

void apply_rim_light(RenderContext& context) {
    for (int y = 1; y < FRAME_HEIGHT - 1; ++y) {
        for (int start = 0; start < FRAME_WIDTH; start += RUN) {
            const auto first = static_cast<size_t>(y * FRAME_WIDTH + start);
            const float* depth = context.frame_depth.data() + first;
            const float* static_depth = context.static_depth.data() + first;
            if (same_run(depth, static_depth)) continue;
            for (int i = start == 0; i < std::min(RUN, FRAME_WIDTH - 1 - start); ++i) {
                const size_t pixel = first + static_cast<size_t>(i);
                if (same_depth(depth[i], static_depth[i]) || is_empty(depth[i])) continue;
                if (same_depth(depth[i], context.ground_depth[pixel])) continue;
                context.frame_colour[pixel] = with_rim(context, pixel);
            }
        }
    }
}

} // namespace

void RenderContext::apply_rim_and_ink() {
    if (RENDER_SETTINGS.classic_rim) apply_rim_light(*this);
    apply_ink_outlines(1);
}

// --- Ink outlines ---

namespace {

// The layers and, worked out from the settings, the look of the ink.
struct InkJob : InkLayers {
    float outline_step = 0; // how far a pixel must stand out from a neighbour to be outlined
    float crease_step = 0;  // and from both neighbours together to be a crease
    uint32_t outline_strength = 0; // in 256ths
    uint32_t crease_strength = 0;
    uint8_t tone = 0;
};

constexpr uint32_t TONES[4] = {0, colour::rgb(36, 32, 34), colour::rgb(58, 34, 24), colour::rgb(28, 38, 58)};

std::optional<InkJob> ink_job(const InkLayers& layers) {
    const float amount = static_cast<float>(std::min<uint8_t>(RENDER_SETTINGS.ink_pct, 100)) / 100.0F;
    if (amount <= 0.001F) return std::nullopt;
    const uint8_t tone = RENDER_SETTINGS.ink_tone;
    return InkJob{layers,
                  0.68F - 0.4F * amount,
                  0.26F - 0.16F * amount,
                  std::min(num::to_u32((0.72F * amount + 0.18F) * 256.0F), 256U),
                  std::min(num::to_u32((0.42F * amount + 0.1F) * 256.0F), 200U),
                  tone < std::size(TONES) ? tone : uint8_t{0}};
}

// How sharply the surface bends at a pixel, along the row and along the column: below 0 where the pixel stands out.
struct Bends {
    float across;
    float down;
};

Bends bends_at(const float* pixel, int width) {
    const float doubled = 2.0F * *pixel;
    return {pixel[-1] + pixel[1] - doubled, pixel[-width] + pixel[width] - doubled};
}

// How far a pixel stands out from one neighbour, less how far the neighbour opposite stands out from the pixel: on
// a slope these cancel out.
float ledge(float depth, float neighbour, float opposite) {
    const float rise = opposite - depth;
    return depth - neighbour - (rise > 0 ? rise : 0);
}

uint32_t ink_strength(const InkJob& job, const float* pixel) {
    const float depth = *pixel;
    if (is_empty(depth)) return 0;
    const float left = pixel[-1];
    const float right = pixel[1];
    const float above = pixel[-job.width];
    const float below = pixel[job.width];
    if (ledge(depth, below, above) > job.outline_step || ledge(depth, above, below) > job.outline_step ||
        ledge(depth, right, left) > job.outline_step || ledge(depth, left, right) > job.outline_step) {
        return job.outline_strength;
    }
    const auto is_crease = [&](float bend) { return bend > -job.outline_step && bend < -job.crease_step; };
    const Bends bends = bends_at(pixel, job.width);
    return is_crease(bends.across) || is_crease(bends.down) ? job.crease_strength : 0;
}

uint32_t inked(const InkJob& job, uint32_t pixel, uint32_t tag, uint32_t strength) {
    if (job.tone != 0) return colour::blend(pixel, TONES[job.tone], strength);
    if (tag == INK_NEVER) return pixel;
    if (tag == INK_FROM_PIXEL) return colour::blend(pixel, kit::ink_of_colour(pixel), strength * 172 >> 8);
    const uint32_t tagged_strength = (tag >> 24) * strength >> 8;
    return tagged_strength == 0 ? pixel : colour::blend(pixel, tag, tagged_strength);
}

// MOVING: only what has moved in front of the static layer.
template <bool MOVING>
void ink_span(const InkJob& job, uint32_t* colours, int row, int from, int to) {
    const int width = job.width;
    const auto row_start = static_cast<size_t>(row) * static_cast<size_t>(width);
    const float* const depths = job.depth + row_start;
    const float* const static_depths = job.static_depth + (MOVING ? row_start : 0);
    // Outlines are still sharper bends than creases. Compared as integers, which is quicker, negative floats come
    // after all others, the largest last.
    const uint32_t even = depth_bits(-job.crease_step);
    for (int x = from; x < to; ++x) {
        if (MOVING && same_depth(depths[x], static_depths[x])) continue;
        const Bends bends = bends_at(depths + x, width);
        if (depth_bits(bends.across) <= even && depth_bits(bends.down) <= even) continue;
        const uint32_t strength = ink_strength(job, depths + x);
        if (strength != 0) colours[x] = inked(job, colours[x], job.tags[row_start + static_cast<size_t>(x)], strength);
    }
}

void ink_moving_row(const InkJob& job, uint32_t* colours, int row) {
    const size_t row_start = static_cast<size_t>(row) * static_cast<size_t>(job.width);
    for (int start = 0; start < job.width; start += RUN) {
        const size_t first = row_start + static_cast<size_t>(start);
        const bool whole = start + RUN <= job.width;
        if (whole && same_run(job.depth + first, job.static_depth + first)) continue;
        ink_span<true>(job, colours, row, std::max(start, 1), std::min(start + RUN, job.width - 1));
    }
}

// One band of the picture. `rows` are its colours, beginning with those of `first_row`; neither the first nor the
// last row of the picture may be in it.
void ink_outline_rows(const InkJob& job, uint32_t* rows, int first_row, int end_row) {
    for (int row = first_row; row < end_row; ++row, rows += job.width) {
        if (job.static_depth) ink_moving_row(job, rows, row);
        else ink_span<false>(job, rows, row, 1, job.width - 1);
    }
}

} // namespace

void draw_ink_outlines(uint32_t* colour, const InkLayers& layers) {
    const std::optional<InkJob> job = ink_job(layers);
    if (!job || layers.width < 3 || layers.height < 3) return;
    const int middle = layers.height / 2;
    const auto ink_band = [&](int first_row, int end_row) {
        const size_t start = static_cast<size_t>(first_row) * static_cast<size_t>(layers.width);
        ink_outline_rows(*job, colour + start, first_row, end_row);
    };
    pixel_core::share_work([&] { ink_band(1, middle); }, [&] { ink_band(middle, layers.height - 1); });
}

void RenderContext::apply_ink_outlines(uint8_t mode) {
    draw_ink_outlines(frame_colour.data(), {.depth = frame_depth.data(),
                                            .tags = frame_tags.data(),
                                            .static_depth = mode == 1 ? static_depth.data() : nullptr});
}

void RenderContext::reink_static_layer() {
    static_colour = uninked_colour;
    if (RENDER_SETTINGS.ink_pct != 0) {
        frame_tags = static_tags;
        draw_ink_outlines(static_colour.data(), {.depth = static_depth.data(), .tags = static_tags.data()});
    }
}

// --- Tints ---

void RenderContext::colour_grade(const std::array<float, 3>& gains, const std::array<float, 3>& offsets) {
    const Grade grade(gains, offsets);
    for (size_t i = 0; i < FRAME_PIXELS; ++i) {
        if (!is_empty(frame_depth[i])) frame_colour[i] = grade(frame_colour[i]);
    }
}

namespace {

struct LightPreset {
    uint8_t kind;
    std::array<float, 3> gains;
    std::array<float, 3> offsets;
};

constexpr LightPreset LIGHT_PRESETS[] = {
    {1, {0.82F, 0.86F, 0.94F}, {4, 6, 12}},   {2, {0.62F, 0.68F, 0.82F}, {8, 12, 24}},
    {3, {0.92F, 0.95F, 1.0F}, {12, 14, 18}},  {6, {0.56F, 0.60F, 0.78F}, {6, 8, 22}},
    {7, {0.94F, 0.80F, 0.72F}, {14, 2, 0}},   {8, {0.86F, 0.88F, 0.90F}, {26, 28, 30}},
};

} // namespace

void kit::apply_light_preset(uint8_t kind, RenderContext& context) {
    for (const LightPreset& preset : LIGHT_PRESETS) {
        if (preset.kind == kind) context.colour_grade(preset.gains, preset.offsets);
    }
}
