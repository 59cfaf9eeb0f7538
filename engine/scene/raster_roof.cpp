#include "engine/scene/raster_roof.h"

#include "engine/base/number.h"
#include "engine/render/ball_chain.h"
#include "engine/render/colour.h"
#include "engine/render/ink_tag.h"
#include "engine/render/math.h"
#include "engine/render/sample.h"
#include "engine/scene/raster.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace scene {
namespace {

// --- Slopes ---

// A roof with what its slopes are worked out from.
struct Slopes : SceneRoof {
    float centre_x = 0;
    float centre_y = 0;
    float half_x = 0;
    float half_y = 0;

    explicit Slopes(const SceneRoof& roof)
        : SceneRoof(roof), centre_x((x0 + x1) / 2), centre_y((y0 + y1) / 2), half_x(std::fmax((x1 - x0) / 2, 0.1F)),
          half_y(std::fmax((y1 - y0) / 2, 0.1F)) {}

    // From the ridge, across it.
    float across(float x, float y) const { return ridge_along_x ? y - centre_y : x - centre_x; }
    float half_span() const { return ridge_along_x ? half_y : half_x; }
    // From the edge of the roof, along the ridge.
    float along(float x, float y) const { return ridge_along_x ? x - x0 : y - y0; }
    // 1 at the ridge, 0 at the eaves.
    float gable_part(float across) const { return num::clamp(1 - std::abs(across) / half_span(), 0.0F, 1.0F); }
};

struct RoofPoint {
    float height = 0;
    float light = 0;
};

RoofPoint gable_point(const Slopes& roof, float x, float y) {
    const float across = roof.across(x, y);
    return {roof.z + roof.rise * roof.gable_part(across), across >= 0 ? 2.9F : 2.0F};
}

RoofPoint shed_point(const Slopes& roof, float x, float y) {
    const float half = roof.half_span();
    return {roof.z + roof.rise * (roof.across(x, y) + half) / (2 * half), 2.6F};
}

RoofPoint hip_point(const Slopes& roof, float x, float y) {
    const float p = 1 - std::abs(x - roof.centre_x) / roof.half_x;
    const float q = 1 - std::abs(y - roof.centre_y) / roof.half_y;
    const float height = roof.z + roof.rise * num::clamp(std::fmin(p, q), 0.0F, 1.0F);
    if (p < q) return {height, x >= roof.centre_x ? 2.9F : 1.9F};
    return {height, y >= roof.centre_y ? 2.5F : 2.1F};
}

// A little above the walls, which end there.
RoofPoint flat_point(const Slopes& roof, float, float) { return {roof.z + 0.03F, TOP_LIGHT}; }

// --- Sampling ---

struct SampleGrid {
    Steps xs;
    Steps ys;
    uint64_t count = 0;
};

SampleGrid sample_grid(const SceneRoof& roof, float step) {
    // Counted from the size: Steps leaves out what lies too far away to be sampled.
    const auto values = [&](float from, float to) {
        return std::floor(static_cast<double>(to - from) / static_cast<double>(step)) + 1;
    };
    return {{roof.x0, roof.x1, step},
            {roof.y0, roof.y1, step},
            num::to_u64(values(roof.x0, roof.x1) * values(roof.y0, roof.y1))};
}

// `height` gives the height at (x, y), `shade` the colour at (x, y) and a pixel.
template <class Height, class Shade>
uint64_t sample_roof(RenderContext& context, const SampleGrid& grid, Height height, Shade shade) {
    uint64_t taken = 0;
    with_projection(context, [&](auto project) {
        const auto walk = [&](auto& row) {
            for (float x = grid.xs.start; x <= grid.xs.end; x += grid.xs.step) {
                for (float y = grid.ys.start; y <= grid.ys.end; y += grid.ys.step) {
                    ++taken;
                    row.add(project(x, y, height(x, y)), {x, y});
                }
            }
        };
        paint_face(context, walk, [&](FacePoint at, int x, int y) {
            context.material_ids.at(x, y) = 0;
            return shade(at.a, at.b, x, y);
        });
    });
    return taken;
}

// As close as the nearer of the two edges at the ridge needs it.
float edge_step(const Camera& camera, const SceneRoof& roof, float density) {
    const Vec3 corner{roof.x0, roof.y0, roof.z + roof.rise};
    const float scale = std::fmax(edge_pixel_scale(camera, corner, {1, 0, 0}, roof.x1 - roof.x0),
                                  edge_pixel_scale(camera, corner, {0, 1, 0}, roof.y1 - roof.y0));
    return num::clamp(0.7F / (density * scale), 0.004F, 0.12F);
}

// A slope steeper than 45 degrees shows more of itself than the ground below it.
float steepness(const Slopes& roof) {
    const float narrow = roof.shape == SceneRoofShape::hip ? std::fmin(roof.half_x, roof.half_y) : roof.half_span();
    const float run = roof.shape == SceneRoofShape::shed ? 2 * narrow : narrow;
    return roof.shape == SceneRoofShape::flat ? 1 : std::fmax(std::abs(roof.rise) / run, 1.0F);
}

// --- Plain roofs ---

template <RoofPoint (*POINT_AT)(const Slopes&, float x, float y)>
void paint_plain_roof(RenderContext& context, SampleCount& samples, const SceneMaterial& material,
                      const Slopes& roof) {
    const SampleGrid grid = sample_grid(roof, edge_step(context, roof, 1.25F * steepness(roof)));
    if (!samples.admit(grid.count)) return;
    SceneFace face;
    face.u_len = roof.x1 - roof.x0;
    face.v_len = roof.y1 - roof.y0;
    face.seed = static_cast<float>(roof.seed);
    face.flat = true;
    const InkScope ink(context, material_ink_tag(context, material));
    samples.plotted += sample_roof(
        context, grid, [&](float x, float y) { return POINT_AT(roof, x, y).height; },
        [&](float x, float y, int pixel_x, int pixel_y) {
            const RoofPoint point = POINT_AT(roof, x, y);
            face.light = point.light;
            return shade_face_sample(material, face,
                                     {{x, y, point.height}, x - roof.x0, y - roof.y0, pixel_x, pixel_y});
        });
}

// --- Tiled gable roofs ---

// A point of a slope among its tiles.
struct TilePoint {
    float x = 0;
    float y = 0;
    float across = 0; // from the ridge
    float along = 0;
    float ridge_part = 0; // 1 at the ridge
    bool bright_side = false;
};

struct TileShade {
    const Ramp& ramp;
    float light = 0;
};

constexpr uint32_t MOSS = colour::rgb(98, 132, 82);

// Rows of rounded shingles, each row over half of the next one's joints; moss where it is damp.
class Shingles {
public:
    Shingles(const SceneMaterial& material, const Slopes& roof)
        : material_(material), moss_(cached_shade_ramp(MOSS)), seed_(1.13F * static_cast<float>(roof.seed)) {}

    static float relief(const TilePoint& at) { return 0.048F * (1 - num::fraction(std::abs(at.across) / SIZE)); }

    TileShade shade(const TilePoint& at) const {
        const float down = std::abs(at.across) / SIZE;
        const float course = num::floor(down);
        const float column = at.along / SIZE + (num::to_i32(course) & 1 ? 0.5F : 0.0F);
        const float tile = math::hash2(num::floor(column) + seed_, 1.9F * course + seed_);
        float light = (at.bright_side ? 2.85F : 1.95F) + 0.65F * (1 - num::fraction(down)) + (tile - 0.5F) * 0.5F;
        const float place = num::fraction(column);
        const float bow = 2 * place - 1;
        if (std::abs(num::fraction(down) - 0.24F * bow * bow) < 0.095F) {
            light -= 1.25F;
        } else if (place < 0.065F || place > 0.935F) {
            light -= 0.75F;
        }
        return {is_mossy(at) ? moss_ : tile > 0.54F ? material_.pattern_ramp : material_.color_ramp, light};
    }

private:
    static constexpr float SIZE = 0.36F;

    bool is_mossy(const TilePoint& at) const {
        if (!(math::value_noise(3.4F * at.x + seed_, 3.4F * at.y + seed_) > 0.42F)) return false;
        const float damp = 0.16F * (1 - at.ridge_part) + math::value_noise(1.05F * at.x + seed_, 1.05F * at.y + seed_);
        return damp > 1 - material_.amount / 2;
    }

    const SceneMaterial& material_;
    Ramp moss_;
    float seed_;
};

// Wavy metal sheets that rust.
class Corrugated {
public:
    Corrugated(const SceneMaterial& material, const Slopes& roof)
        : material_(material), half_rusty_(cached_shade_ramp(mean(material.color, material.alt))),
          seed_(0.73F * static_cast<float>(roof.seed)) {}

    static float relief(const TilePoint& at) { return 0.035F * wave(at); }

    TileShade shade(const TilePoint& at) const {
        const float down = std::abs(at.across) / 1.45F;
        const float column = at.along / 1.15F;
        const float sheet = math::hash2(num::floor(column) + seed_, 1.9F * num::floor(down) + seed_);
        float light = (at.bright_side ? 2.75F : 1.95F) + (wave(at) - 0.5F) * 1.15F;
        if (num::fraction(down) < 0.055F || num::fraction(column) < 0.055F) light -= 1.25F;
        const float rust = (sheet > 0.52F ? 0.72F : 0.14F) +
                           (math::value_noise(0.75F * at.x + seed_, 0.75F * at.y + seed_) - 0.45F) * 0.75F;
        return {rust > 0.58F ? material_.pattern_ramp : rust > 0.36F ? half_rusty_ : material_.color_ramp, light};
    }

private:
    static float wave(const TilePoint& at) { return 0.5F + 0.5F * std::sin(11.5F * at.along); }
    static uint32_t mean(RGB a, RGB b) {
        return colour::rgb((uint32_t{a.r} + b.r) / 2, (uint32_t{a.g} + b.g) / 2, (uint32_t{a.b} + b.b) / 2);
    }

    const SceneMaterial& material_;
    Ramp half_rusty_;
    float seed_;
};

// Half-round clay tiles with gutters between them.
class BarrelTiles {
public:
    BarrelTiles(const SceneMaterial& material, const Slopes& roof)
        : material_(material), bright_(roof.ridge_along_x ? 2.85F : 2.7F), dark_(roof.ridge_along_x ? 1.85F : 1.9F),
          seed_(0.37F * static_cast<float>(roof.seed)) {}

    static float relief(const TilePoint& at) {
        return 0.085F * barrel(at) + 0.035F * (1 - num::fraction(std::abs(at.across) / 0.44F));
    }

    TileShade shade(const TilePoint& at) const {
        const float down = std::abs(at.across) / 0.44F;
        const float column = at.along / WIDTH;
        const float tile = math::hash2(num::floor(column) + seed_, 1.7F * num::floor(down) + seed_);
        float light = (at.bright_side ? bright_ : dark_) + (barrel(at) - 0.5F) * 1.4F + (tile - 0.5F) * 0.55F;
        if (num::fraction(down) < 0.14F) light -= 1.25F;
        if (num::fraction(column) < 0.11F || num::fraction(column) > 0.89F) light -= 1.05F;
        return {tile > 0.62F ? material_.pattern_ramp : material_.color_ramp, light};
    }

private:
    static constexpr float WIDTH = 0.38F;
    static float barrel(const TilePoint& at) { return std::sin(math::PI * num::fraction(at.along / WIDTH)); }

    const SceneMaterial& material_;
    float bright_;
    float dark_;
    float seed_;
};

template <class Tiles>
uint64_t sample_tiles(RenderContext& context, const SampleGrid& grid, const Slopes& roof, const Tiles& tiles) {
    const auto point_at = [&](float x, float y) {
        const float across = roof.across(x, y);
        return TilePoint{x, y, across, roof.along(x, y), roof.gable_part(across), across >= 0};
    };
    return sample_roof(
        context, grid,
        [&](float x, float y) {
            const TilePoint at = point_at(x, y);
            return roof.z + roof.rise * at.ridge_part + Tiles::relief(at);
        },
        [&](float x, float y, int pixel_x, int pixel_y) {
            const TileShade shade = tiles.shade(point_at(x, y));
            return shade_of(shade.ramp, num::round_to_i32(shade.light + 0.45F * math::dither(pixel_x, pixel_y)));
        });
}

// Evenly spaced balls along the ridge, `lift` above it. `colour_at` gives the colour of ball i.
template <class ColourAt>
int cap_ridge(RenderContext& context, const Slopes& roof, float spacing, float lift, float radius,
              ColourAt colour_at) {
    const float z = roof.z + roof.rise + lift;
    const Vec3 start = roof.ridge_along_x ? Vec3{roof.x0, roof.centre_y, z} : Vec3{roof.centre_x, roof.y0, z};
    const Vec3 end = roof.ridge_along_x ? Vec3{roof.x1, roof.centre_y, z} : Vec3{roof.centre_x, roof.y1, z};
    int balls = 0;
    for_each_ball(start, end, radius, radius, spacing, [&](Vec3 at, float) {
        context.draw_ball(colour_at(balls++), BallFinish::Matte, at.x, at.y, at.z, radius);
    });
    return balls;
}

void paint_shingle_roof(RenderContext& context, SampleCount& samples, const SceneMaterial& material,
                        const Slopes& roof) {
    const SampleGrid grid = sample_grid(roof, std::fmin(edge_step(context, roof, 1.3F), 0.034F) / steepness(roof));
    if (!samples.admit(grid.count)) return;
    const InkScope ink(context, kit::own_tag_or(context, material_ink_tag(context, material)));
    samples.plotted += sample_tiles(context, grid, roof, Shingles(material, roof));
    const int balls = cap_ridge(context, roof, 0.36F, 0.11F, 0.17F, [&](int ball) {
        return ball % 3 == 0 ? colour::rgb(226, 184, 84) : colour::rgb(material.alt);
    });
    samples.plotted += 60 * static_cast<uint64_t>(balls);
}

// Corrugated and barrel-tile roofs cost the same for each unit of ground, whatever the zoom.
bool charge_tiled_roof(SampleCount& samples, const SampleGrid& grid, const SceneRoof& roof) {
    if (!samples.admit(grid.count)) return false;
    samples.charge_estimate(std::abs((roof.x1 - roof.x0) * (roof.y1 - roof.y0)) * 500);
    return true;
}

void paint_corrugated_roof(RenderContext& context, SampleCount& samples, const SceneMaterial& material,
                           const Slopes& roof) {
    const SampleGrid grid = sample_grid(roof, sample_step(context, 0.08F) * 0.78F / steepness(roof));
    if (!charge_tiled_roof(samples, grid, roof)) return;
    const InkScope ink(context, kit::own_tag_or(context, material_ink_tag(context, material)));
    sample_tiles(context, grid, roof, Corrugated(material, roof));
    cap_ridge(context, roof, 0.0495F, 0.08F, 0.11F, [&](int) { return colour::rgb(material.alt); });
}

void paint_barrel_tile_roof(RenderContext& context, SampleCount& samples, const SceneMaterial& material,
                            const Slopes& roof) {
    const SampleGrid grid = sample_grid(roof, sample_step(context, 0.08F) * 0.78F / steepness(roof));
    if (!charge_tiled_roof(samples, grid, roof)) return;
    const InkScope ink(context, kit::own_or_tinted_tag(context, colour::rgb(material.color), 0xC0));
    sample_tiles(context, grid, roof, BarrelTiles(material, roof));
}

} // namespace

void paint_roof(RenderContext& context, SampleCount& samples, const SceneMaterial& material, const SceneRoof& roof) {
    const Slopes slopes(roof);
    switch (roof.shape) {
    case SceneRoofShape::shed: return paint_plain_roof<shed_point>(context, samples, material, slopes);
    case SceneRoofShape::hip: return paint_plain_roof<hip_point>(context, samples, material, slopes);
    case SceneRoofShape::flat: return paint_plain_roof<flat_point>(context, samples, material, slopes);
    case SceneRoofShape::gable: break;
    }
    switch (material.pattern) {
    case MaterialPattern::shingle: return paint_shingle_roof(context, samples, material, slopes);
    case MaterialPattern::corrugated: return paint_corrugated_roof(context, samples, material, slopes);
    case MaterialPattern::barrel_tile: return paint_barrel_tile_roof(context, samples, material, slopes);
    default: return paint_plain_roof<gable_point>(context, samples, material, slopes);
    }
}

// --- Round solids ---

void paint_ball(RenderContext& context, const SceneMaterial& material, Vec3 centre, float radius, BallFinish finish) {
    const InkScope ink(context, material_ink_tag(context, material));
    context.draw_ball(colour::rgb(material.color), finish, centre.x, centre.y, centre.z, radius);
}

namespace {

// Calls use(start, end, start radius, end radius) for every piece of a tube that tapers evenly from point to point.
template <class Use>
void for_each_piece(std::span<const Vec3> points, float start_radius, float end_radius, Use use) {
    const auto pieces = static_cast<float>(points.size() - 1);
    for (size_t i = 0; i + 1 < points.size(); ++i) {
        const auto place = static_cast<float>(i);
        use(points[i], points[i + 1], start_radius + (end_radius - start_radius) * place / pieces,
            start_radius + (end_radius - start_radius) * (place + 1) / pieces);
    }
}

float polyline_length(std::span<const Vec3> points) {
    float total = 0;
    for (size_t i = 1; i < points.size(); ++i) total += length(points[i] - points[i - 1]);
    return total;
}

} // namespace

float ball_work(const Camera& camera, Vec3 at, float radius) {
    const float pixels = radius * camera.zoom * camera.perspective_factor(camera.project(at.x, at.y, at.z).depth);
    return num::clamp(math::PI * pixels * pixels, 16.0F, static_cast<float>(FRAME_PIXELS));
}

float tube_work(const Camera& camera, std::span<const Vec3> points, float start_radius, float end_radius) {
    float work = 0;
    for_each_piece(points, start_radius, end_radius, [&](Vec3 start, Vec3 end, float from_radius, float to_radius) {
        const int balls = ball_intervals(length(end - start), ball_spacing(from_radius, to_radius)) + 1;
        const float both_ends = ball_work(camera, start, from_radius) + ball_work(camera, end, to_radius);
        work += static_cast<float>(balls) * both_ends / 2;
    });
    return work;
}

void paint_tube(RenderContext& context, SampleCount& samples, const SceneMaterial& material,
                std::span<const Vec3> points, float start_radius, float end_radius, BallFinish finish) {
    const float estimate =
        4 * context.zoom * context.zoom * polyline_length(points) * std::fmax(start_radius, end_radius);
    if (!samples.pay(estimate, tube_work(context, points, start_radius, end_radius))) return;
    const InkScope ink(context, material_ink_tag(context, material));
    for_each_piece(points, start_radius, end_radius, [&](Vec3 start, Vec3 end, float from_radius, float to_radius) {
        draw_ball_chain(context, colour::rgb(material.color), finish, start, end, from_radius, to_radius);
    });
}

SceneBox padded_bounds(std::span<const Vec3> points, float radius) {
    constexpr float FAR = std::numeric_limits<float>::max();
    if (points.empty()) return {{FAR, FAR, FAR}, {-FAR, -FAR, -FAR}};
    SceneBox box{points.front(), points.front()};
    for (const Vec3& point : points) {
        box.min = {std::fmin(box.min.x, point.x), std::fmin(box.min.y, point.y), std::fmin(box.min.z, point.z)};
        box.max = {std::fmax(box.max.x, point.x), std::fmax(box.max.y, point.y), std::fmax(box.max.z, point.z)};
    }
    const Vec3 margin{radius, radius, radius};
    return {box.min - margin, box.max + margin};
}

} // namespace scene
