// The point-splat primitives of the render context: the shapes that everything else is painted with.
#include "engine/base/number.h"
#include "engine/render/ball_batch.h"
#include "engine/render/math.h"
#include "engine/render/render_settings.h"
#include "engine/render/row_shares.h"
#include "engine/render/sample.h"
#include "engine/render/shadow_blob.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <span>

namespace {

struct ByDetail {
    float plain = 0;
    float worn = 0;
    float full = 0;
};

float pick(const ByDetail& values) {
    const int detail = math::detail_level();
    return detail == 0 ? values.plain : detail == 1 ? values.worn : values.full;
}

// 60 percent is the neutral strength.
float dither_strength() { return static_cast<float>(RENDER_SETTINGS.dither_pct) / 60.0F; }

struct PixelRange {
    int first = 0;
    int last = -1;

    PixelRange within(FrameRows rows) const { return {std::max(first, rows.first), std::min(last, rows.end - 1)}; }
};

// The pixels from centre - radius to centre + radius that lie on the frame. What is below 0 falls off, so the start may
// be rounded toward 0.
[[gnu::always_inline]] inline PixelRange pixels_around(float centre, float radius, int frame_size) {
    const float end = centre + radius;
    const int whole = num::to_i32(end);
    const int last = whole < frame_size ? whole + (static_cast<float>(whole) < end ? 1 : 0) : whole; // rounded up
    return {std::max(num::to_i32(centre - radius), 0), std::min(last, frame_size - 1)};
}

// --- Boxes ---

struct BoxLook {
    Ramp ramp;
    float grain = 0; // amplitudes
    float dither = 0;
};

// Noise coordinates along one axis of a face.
struct GrainAxis {
    float offset = 0;
    float scale = 0;
    float at(float t) const { return offset + scale * t; }
};

struct BoxFace {
    float light = 0;
    Steps outer;
    GrainAxis outer_grain;
    Steps inner;
    GrainAxis inner_grain;
};

uint32_t box_shade(const BoxLook& look, float light, float grain, int x, int y) {
    return shade_at(look.ramp, light + (grain - 0.5F) * look.grain + look.dither * math::dither(x, y));
}

// `place` projects the sample at (outer, inner). Gives back how many samples the box may still take.
template <class Place>
int64_t draw_box_face(RenderContext& context, const BoxLook& look, const BoxFace& face, int64_t samples, Place place) {
    const auto walk = [&](auto& row) {
        const int64_t samples_in_row = face.inner.count();
        for (float a = face.outer.start; a <= face.outer.end; a += face.outer.step) {
            if ((samples -= samples_in_row) < 0) return;
            for (float b = face.inner.start; b <= face.inner.end; b += face.inner.step) row.add(place(a, b), {a, b});
        }
    };
    paint_face(context, walk, [&](FacePoint at, int x, int y) {
        context.material_ids.at(x, y) = 0;
        const float grain = math::value_noise(face.outer_grain.at(at.a), face.inner_grain.at(at.b));
        return box_shade(look, face.light, grain, x, y);
    });
    return samples;
}

bool box_is_outside_frame(const Camera& camera, float x0, float y0, float z0, float x1, float y1, float z1) {
    const Projected corners[] = {camera.project(x0, y0, z1), camera.project(x1, y0, z1), camera.project(x0, y1, z0),
                                 camera.project(x1, y1, z0)};
    const auto [left, right] = std::ranges::minmax(corners, {}, &Projected::x);
    const auto [top, bottom] = std::ranges::minmax(corners, {}, &Projected::y);
    return top.y > 282.0F || bottom.y < -2.0F || right.x < -2.0F || left.x > 362.0F;
}

// --- Balls ---

// The five shades of the skin under a pixel of the ball that wears it.
const Ramp& skin_shades(const SkinBinding& skin, int x, int y) {
    const float across = skin.inverse_scale * (static_cast<float>(x) + 0.5F - skin.x);
    const float down = skin.inverse_scale * (static_cast<float>(y) + 0.5F - skin.y);
    float u = 0;
    float v = 0;
    if (skin.wrap == SkinWrap::Flat) {
        u = num::clamp(across, -1.0F, 1.0F) * 0.25F;
        v = 0.5F - 0.5F * down;
    } else {
        const float squared = across * across + down * down;
        u = std::atan2(across, std::sqrt(1.0F - (squared < 1.0F ? squared : 1.0F))) / (2.0F * math::PI);
        v = 0.5F - std::asin(num::clamp(down, -1.0F, 1.0F)) / math::PI;
    }
    return skin.texture->shades_at(u + skin.u_offset, v);
}

constexpr uint32_t GLOSS_HIGHLIGHT = 0xFFE8FAFF;

struct BallLook {
    Ramp ramp;
    const SkinBinding* skin = nullptr;
    float dither = 0; // amplitudes
    float grain = 0;
    uint32_t ink_tag = INK_FROM_PIXEL;
    int darkest = 0; // shade
    bool grained = false;
    bool glossy = false;
};

BallLook ball_look(const RenderContext& context, const PlacedBall& ball) {
    BallLook look;
    look.ramp = cached_shade_ramp(ball.colour);
    if (context.skin && context.skin->key_colour == (ball.colour & 0xFFFFFF)) look.skin = &*context.skin;
    look.ink_tag = ball.ink_tag;
    look.dither = dither_strength() * 0.7F;
    look.grained = ball.finish == BallFinish::Grain;
    if (look.grained) look.grain = pick({0.16F, 0.42F, 0.55F});
    if (context.capture) return look; // fragments know the grain, and no other finish
    look.glossy = ball.finish == BallFinish::Gloss;
    if (ball.finish == BallFinish::Solid) {
        look.dither = 0;
        look.darkest = 1;
    }
    return look;
}

uint32_t ball_colour(const BallLook& look, float light, int x, int y) {
    if (look.glossy && light > 0.9F) return GLOSS_HIGHLIGHT;
    const int shade = num::to_i32(4.4F * light + 0.2F + look.dither * math::dither(x, y));
    return shade_of(look.skin ? skin_shades(*look.skin, x, y) : look.ramp, std::max(shade, look.darkest));
}

// A ball as its pixels see it.
struct BallDisc {
    Projected centre;
    float radius = 0; // of the ball in the world
    PixelRange columns;
    std::array<float, FRAME_WIDTH> offsets; // of each column from the centre, in radii
};

// One row of pixels, `dy` radii below the centre.
void draw_ball_row(RenderContext& context, const BallLook& look, const BallDisc& disc, float dy, int y) {
    float* const depths = &context.frame_depth.at(0, y);
    const float* const grain = look.grained ? math::hash_row(y) : nullptr;
    const float bounced_light = dy > 0.35F ? 0.24F * dy + 0.12F : -1.0F; // off the ground
    for (int x = disc.columns.first; x <= disc.columns.last; ++x) {
        const float dx = disc.offsets[static_cast<size_t>(x)];
        if (dx * dx + dy * dy > 1.0F) {
            if (dx > 0.0F) break;
            continue;
        }
        const float nz = std::sqrt(1.0F - dx * dx - dy * dy);
        const float depth = disc.centre.depth + disc.radius * nz;
        if (!(depth > depths[x])) continue;
        // From the upper left, in front; never above 1.
        float light = std::max(-0.55F * dx - 0.6F * dy + 0.58F * nz, 0.0F);
        if (grain) light += look.grain * (grain[x] - 0.5F);
        light = std::max(light, bounced_light);
        const uint32_t colour = ball_colour(look, light, x, y);
        if (context.capture) {
            context.capture->push_back({depth, colour, static_cast<int16_t>(x), static_cast<int16_t>(y)});
            continue;
        }
        depths[x] = depth;
        context.frame_colour.at(x, y) = colour;
        context.frame_tags.at(x, y) = look.ink_tag;
    }
}

// What of it lies in those rows of the frame.
void draw_ball_rows(RenderContext& context, const PlacedBall& ball, FrameRows part) {
    const Projected centre = ball.centre;
    const float wanted = ball.radius * context.zoom * context.perspective_factor(centre.depth);
    const float pixels = wanted > 0.75F ? wanted : 0.75F; // NaN gives 0.75
    const PixelRange rows = pixels_around(centre.y, pixels, FRAME_HEIGHT).within(part);
    if (rows.first > rows.last) return;
    BallDisc disc;
    disc.centre = centre;
    disc.radius = ball.radius;
    disc.columns = pixels_around(centre.x, pixels, FRAME_WIDTH);
    for (int px = disc.columns.first; px <= disc.columns.last; ++px) {
        disc.offsets[static_cast<size_t>(px)] = (static_cast<float>(px) + 0.5F - centre.x) / pixels;
    }
    const BallLook look = ball_look(context, ball);
    for (int py = rows.first; py <= rows.last; ++py) {
        draw_ball_row(context, look, disc, (static_cast<float>(py) + 0.5F - centre.y) / pixels, py);
    }
}

thread_local constinit BallBatch* OPEN_BATCH = nullptr; // of each thread that draws

// --- Lathes ---

// The side of a lathe that faces the camera: toward +y it is lit, toward +x dark.
constexpr float ARC_START = -1.0F;
constexpr float ARC_END = 2.5561945F; // excluded

struct ArcPoint {
    float angle;
    float cos;
    float sin;
    int shade;
};

ArcPoint arc_point(float angle) {
    const float cos = std::cos(angle);
    const float sin = std::sin(angle);
    return {angle, cos, sin, num::round_to_i32(sin + 2.0F - 0.6F * cos)};
}

// The samples around a lathe. Rows of equal radius share them.
class Arc {
public:
    // Calls draw(point) for every angle.
    template <class Draw>
    void walk(const Steps& angles, Draw draw) {
        if (!whole_ || angles.step != step_) fill(angles.start, angles);
        for (;;) {
            for (size_t i = 0; i < count_; ++i) draw(points_[i]);
            if (!(next_ < angles.end)) return;
            fill(next_, angles);
        }
    }

private:
    void fill(float angle, const Steps& angles) {
        whole_ = angle == angles.start;
        for (count_ = 0; count_ < points_.size() && angle < angles.end; angle += angles.step) {
            points_[count_++] = arc_point(angle);
        }
        next_ = angle;
        step_ = angles.step;
        whole_ = whole_ && !(next_ < angles.end);
    }

    std::array<ArcPoint, 256> points_; // as many as are at hand
    size_t count_ = 0;
    float next_ = 0; // the angle after them
    float step_ = 0;
    bool whole_ = false; // they are all there are
};

struct TurnedBand {
    FunctionRef<float(float)> radius;
    float x = 0;
    float y = 0;
    float z0 = 0;
    float height = 0;

    float radius_at(float dz) const {
        const float r = radius(dz / (height > 0.01F ? height : 0.01F));
        return r > 0.01F ? r : 0.01F; // NaN gives 0.01
    }
};

// Calls visit(projected, point, dz) for every sample.
template <class Visit>
void walk_band(const Camera& camera, const TurnedBand& band, Visit visit) {
    const float step = sample_step(camera, 0.08F);
    with_projection(camera, [&](auto project) {
        const Steps rises(0.0F, band.height, 0.8F * step);
        Arc arc;
        int64_t samples = MAX_SHAPE_SAMPLES;
        for (float dz = rises.start; dz <= rises.end; dz += rises.step) {
            const float r = band.radius_at(dz);
            const Steps angles(ARC_START, ARC_END, std::min(0.5F, step / r));
            if ((samples -= angles.count()) < 0) break;
            arc.walk(angles, [&](const ArcPoint& point) {
                visit(project(band.x + r * point.cos, band.y + r * point.sin, band.z0 + dz), point, dz);
            });
        }
    });
}

} // namespace

void RenderContext::plot_point(uint32_t pixel, float x, float y, float z) {
    splat(*this, project(x, y, z), [pixel] { return pixel; });
}

void RenderContext::draw_box(uint32_t colour, float x0, float y0, float z0, float x1, float y1, float z1,
                             float grain_seed, BoxFaces faces) {
    if (box_is_outside_frame(*this, x0, y0, z0, x1, y1, z1)) return;
    const BoxLook look = {cached_shade_ramp(colour), pick({0.35F, 0.95F, 1.3F}), dither_strength() * 0.5F};
    const float step = sample_step(*this, 0.045F);
    const Steps xs(x0, x1, step);
    const Steps ys(y0, y1, step);
    const Steps zs(z0, z1, step);
    // Streaks run along a plank's length.
    const GrainAxis along = {grain_seed, 0.8F};
    const GrainAxis across = {0.0F, 9.0F};
    const bool along_x = x1 - x0 >= y1 - y0;
    const BoxFace top = {3.4F, xs, along_x ? along : across, ys, along_x ? across : along};
    const BoxFace front = {2.3F, xs, along, zs, across};
    const BoxFace side = {1.2F, ys, along, zs, across};
    with_projection(*this, [&](auto project) {
        int64_t samples = MAX_SHAPE_SAMPLES;
        if (faces != BoxFaces::Sides) {
            samples = draw_box_face(*this, look, top, samples, [&](float x, float y) { return project(x, y, z1); });
        }
        if (faces == BoxFaces::Top) return;
        samples = draw_box_face(*this, look, front, samples, [&](float x, float z) { return project(x, y1, z); });
        draw_box_face(*this, look, side, samples, [&](float y, float z) { return project(x1, y, z); });
    });
}

void RenderContext::draw_ball(uint32_t colour, BallFinish finish, float x, float y, float z, float radius) {
    const PlacedBall ball = {project(x, y, z), radius, colour, ink_tag, finish};
    if (!OPEN_BATCH || !OPEN_BATCH->takes(*this, ball)) draw_ball_rows(*this, ball, {});
}

BallBatch::BallBatch(RenderContext& context) : context_(context) { OPEN_BATCH = this; }

BallBatch::~BallBatch() {
    OPEN_BATCH = nullptr;
    draw();
}

bool BallBatch::takes(const RenderContext& context, const PlacedBall& ball) {
    if (&context != &context_ || context.skin || context.capture) return false;
    if (count_ == balls_.size()) draw();
    balls_[count_++] = ball;
    return true;
}

void BallBatch::draw() {
    if (count_ == 0) return;
    const std::span balls = std::span(balls_).first(count_);
    RowShares shares;
    for (const PlacedBall& ball : balls) shares.add(num::to_i32(ball.centre.y));
    shares.draw([&](FrameRows rows) {
        for (const PlacedBall& ball : balls) draw_ball_rows(context_, ball, rows);
    });
    count_ = 0;
}

void RenderContext::draw_disc(uint32_t pixel, float x, float y, float z, float radius) {
    if (!(radius >= 0.0F)) return;
    const Steps offsets(-radius, radius, sample_step(*this, 0.08F));
    const int64_t samples_in_row = offsets.count();
    with_projection(*this, [&](auto project) {
        int64_t samples = MAX_SHAPE_SAMPLES;
        for (float dx = offsets.start; dx <= offsets.end; dx += offsets.step) {
            if ((samples -= samples_in_row) < 0) return;
            for (float dy = offsets.start; dy <= offsets.end; dy += offsets.step) {
                if (dx * dx + dy * dy > radius * radius) continue;
                splat(*this, project(x + dx, y + dy, z), [pixel] { return pixel; });
            }
        }
    });
}

void RenderContext::draw_lathe(uint32_t colour, uint8_t material, FunctionRef<float(float)> radius, float x, float y,
                               float z0, float height) {
    draw_turned_band(colour, material, radius, x, y, z0, height);
    draw_disc(cached_shade_ramp(colour)[3], x, y, z0 + height, radius(1.0F));
}

[[gnu::flatten]] void RenderContext::draw_turned_band(uint32_t colour, uint8_t material,
                                                      FunctionRef<float(float)> radius, float x, float y, float z0,
                                                      float height) {
    const TurnedBand band = {radius, x, y, z0, height};
    const Ramp ramp = cached_shade_ramp(colour);
    if (material == NO_MATERIAL) {
        walk_band(*this, band, [&](Projected at, const ArcPoint& point, float) {
            splat(*this, at, [&] { return shade_of(ramp, point.shade); });
        });
        return;
    }
    const Ramp accent = material_shade_ramp(material, colour);
    const auto walk = [&](auto& row) {
        walk_band(*this, band, [&](Projected at, const ArcPoint& point, float dz) { row.add(at, {point.angle, dz}); });
    };
    paint_face(*this, walk, [&](FacePoint at, int, int) {
        return math::material_pattern(static_cast<MaterialKind>(material), ramp, accent, arc_point(at.a).shade,
                                      x + y + band.radius_at(at.b) * at.a, z0 + at.b);
    });
}

void RenderContext::draw_tuft(const Ramp& ramp, int base, float x, float y, float z, float horizontal_radius,
                              float vertical_radius, float seed) {
    for (int i = 0; i < 14; ++i) {
        const float s = seed + 1.37F * static_cast<float>(i);
        const float angle = 2.0F * math::PI * math::hash2(s, 1.1F);
        const float height = 2.0F * math::hash2(s, 2.3F) - 1.0F;
        const float reach = horizontal_radius * std::sqrt(math::hash2(s, 3.7F));
        const float squeeze = 1.0F - 0.35F * (height * height);
        const float dx = reach * std::cos(angle) * squeeze;
        const float dy = reach * std::sin(angle) * 0.82F * squeeze;
        const float dz = vertical_radius * height;
        int shade = base + 2;
        if (dz < -0.35F * vertical_radius) --shade;
        else if (dz > 0.3F * vertical_radius) ++shade;
        if (dx < -0.25F * horizontal_radius) ++shade; // the left side is lighter
        const uint32_t pixel = shade_of(ramp, shade);
        plot_point(pixel, x + dx, y + dy, z + dz);
        plot_point(pixel, x + dx + 0.055F, y + dy, z + dz + 0.02F);
    }
}

void RenderContext::cast_shadow_blob(uint8_t intensity, float x, float y, float height, float radius, float softness,
                                     FrameRows rows) {
    cast_shadow(*this, {intensity, {x, y, ground_height}, height, radius, softness}, rows);
}

namespace {

// Whether none of four neighbours in the shadow mask is 0.
bool are_shaded(const uint8_t* masks) {
    uint32_t four = 0;
    std::memcpy(&four, masks, sizeof four);
    return ((four - 0x01010101U) & ~four & 0x80808080U) == 0;
}

} // namespace

void cast_shadow(RenderContext& context, const ShadowBlob& blob, FrameRows part) {
    if (RENDER_SETTINGS.shadow_pct == 0) return;
    constexpr float NEARER = 1.5F; // what stands three quarters of a unit above the shadow's ground hides it
    const float softened = blob.softness * static_cast<float>(RENDER_SETTINGS.dither_pct) / 60.0F;
    const float dither = RENDER_SETTINGS.soft_shadows ? softened : 0.0F;
    const Projected centre = context.project(blob.ground.x + blob.height * context.shadow_dx,
                                             blob.ground.y + blob.height * context.shadow_dy, blob.ground.z);
    const float half_width = blob.radius * context.zoom * context.perspective_factor(centre.depth) * 1.05F;
    if (!(half_width > 0.0001F)) return;
    const float half_height = context.elev_sin * half_width + 1.0F;
    const PixelRange rows = pixels_around(centre.y, half_height, FRAME_HEIGHT).within(part);
    if (rows.first > rows.last) return;
    const PixelRange columns = pixels_around(centre.x, half_width, FRAME_WIDTH);
    std::array<float, FRAME_WIDTH> squares; // of each column's distance from the centre, in radii
    for (int px = columns.first; px <= columns.last; ++px) {
        const float dx = (static_cast<float>(px) + 0.5F - centre.x) / half_width;
        squares[static_cast<size_t>(px)] = dx * dx;
    }
    const float row_depth = context.elev_cos / (context.zoom * context.elev_sin); // of level ground, from row to row
    const uint8_t intensity = blob.intensity;
    for (int py = rows.first; py <= rows.last; ++py) {
        const float down = static_cast<float>(py) + 0.5F - centre.y;
        const float dy = down / half_height;
        const float before_it = centre.depth + down * row_depth + NEARER;
        uint8_t* const masks = &context.shadow_mask.at(0, py);
        const float* const depths = &context.static_depth.at(0, py);
        for (int px = columns.first; px <= columns.last; ++px) {
            if (masks[px] >= intensity) { // a tree's leaves shade the same ground many times over
                if (intensity == 1 && px + 4 <= columns.last && are_shaded(masks + px + 1)) px += 4;
                continue;
            }
            if (!(depths[px] <= before_it)) continue;
            if (dy * dy + squares[static_cast<size_t>(px)] + dither * math::dither(px, py) > 1.0F) continue;
            masks[px] = intensity;
        }
    }
}
