#include "engine/cart/view/landforms.h"

#include "engine/render/math.h"
#include "engine/render/sample.h"

#include <cmath>
#include <limits>
#include <optional>

namespace cart_render {

namespace {

// The heights of a landform along a line of constant x.
class HeightLine {
public:
    HeightLine(const Landform& form, float x)
        : form_(form), u_((x - form.x) / std::fmax(form.half_width, 0.5F)),
          rim_scale_(form.kind == LandformKind::Hill ? 0.5F : 0.35F), rim_(rim_scale_ * x + form.seed),
          peak_(0.7F * x + form.seed) {}

    float at(float y) {
        const float v = (y - form_.y) / std::fmax(form_.half_depth, 0.5F);
        const float rim_noise = rim_.at(rim_scale_ * y);
        if (form_.kind == LandformKind::Hill) return hill_shape(form_, u_, v, rim_noise);
        return mountain_shape(form_, u_, v, rim_noise, peak_.at(0.7F * y));
    }

private:
    const Landform& form_;
    float u_;
    float rim_scale_;
    math::NoiseLine rim_;
    math::NoiseLine peak_;
};

struct MoundLook {
    Ramp side;
    Ramp stained;
    std::optional<Ramp> top;
};

// One point of the grid, with all that the samples above it share.
struct Column {
    float x = 0;
    float y = 0;
    float bottom = 0;
    float top = 0;
    float turf_from = 0; // above this the samples belong to the top; on a cliff none do
    int side_shade = 2;
    float strata = 0;
    uint32_t turf = 0;
};

uint32_t side_pixel(const MoundLook& look, const Column& column, float z) {
    const int stratum = std::sin(1.1F * column.strata + 2.4F * z) > 0.55F;
    const int shade = column.side_shade - (z < 0.35F) + stratum;
    const bool stained = math::value_noise(0.8F * column.x + 0.5F * z, 0.8F * column.y) > 0.55F;
    return shade_of(stained ? look.stained : look.side, shade);
}

// The columns along a line of constant x.
class ColumnLine {
public:
    ColumnLine(const Landform& form, const MoundLook& look, float x, float step)
        : look_(look), x_(x), step_(step), here_(form, x), beyond_(form, x + step), rough_(1.15F * x + 2.3F),
          fine_(2.8F * x), strata_(0.9F * x), turf_(1.6F * x) {}

    // None where nothing can be seen. `ground_y` is where the foot of the column stands on the screen.
    std::optional<Column> at(float y, float ground_y) {
        const float smooth = y == ahead_y_ ? ahead_ : here_.at(y);
        if (!(smooth > 0.04F)) return {};
        const float bumps = 0.55F * (rough_.at(1.15F * y + 4.1F) - 0.5F) + 0.18F * (fine_.at(2.8F * y) - 0.5F);
        const float height = std::fmax(0.05F, smooth + std::fmin(smooth, 1.5F) * 0.38F * bumps);
        if (ground_y - 10.0F * height >= 282.0F) return {};

        const float next_x = beyond_.at(y);
        ahead_y_ = y + step_;
        ahead_ = here_.at(ahead_y_);
        // A column reaches down behind those in front of it, or there would be holes. On a slope the diagonal one is
        // the lowest, and bumps may make each still lower.
        const float front = std::fmin(std::fmin(next_x, ahead_), next_x + ahead_ - smooth);
        const float bottom = std::fmax(0.0F, front - 4.0F * step_);
        if (bottom > height) return {};
        const float slope = std::fmax(std::abs(height - next_x), std::abs(height - ahead_));
        const bool cliff = slope / step_ >= 1.35F;
        const int side_shade = next_x < height - 0.04F ? 1 : ahead_ < height - 0.04F ? 3 : 2;
        return Column{x_, y, bottom, height, cliff ? height : height - 1.8F * step_, side_shade, strata_.at(0.9F * y),
                      turf_pixel(y)};
    }

private:
    uint32_t turf_pixel(float y) {
        if (!look_.top) return look_.side[4];
        const float patch = turf_.at(1.6F * y);
        return (*look_.top)[patch < 0.34F ? 2 : patch > 0.62F ? 4 : 3];
    }

    const MoundLook& look_;
    float x_;
    float step_;
    HeightLine here_;
    HeightLine beyond_;
    math::NoiseLine rough_;
    math::NoiseLine fine_;
    math::NoiseLine strata_;
    math::NoiseLine turf_;
    float ahead_y_ = std::numeric_limits<float>::quiet_NaN(); // the next point of the line
    float ahead_ = 0;                                         // its smooth height
};

// Tall landforms rise into view from below the frame.
bool may_be_seen(Projected ground) {
    return ground.x >= -4.0F && ground.x < 364.0F && ground.y >= -4.0F && ground.y < 420.0F;
}

} // namespace

float hill_shape(const Landform& hill, float u, float v, float rim_noise) {
    const float w = u * u + v * v + 0.25F * (rim_noise - 0.5F);
    if (!(w < 1.0F)) return 0;
    return std::pow(1.0F - std::fmax(w, 0.0F), 0.55F) * hill.height;
}

float mountain_shape(const Landform& mountain, float u, float v, float rim_noise, float peak_noise) {
    const float w = u * u + v * v + 0.38F * (rim_noise - 0.5F);
    if (!(w < 1.0F)) return 0;
    const float body = std::pow(1.0F - std::fmax(w, 0.0F), 0.85F);
    const float du = u + 0.36F;
    const float dv = v - 0.14F;
    const float peak = 0.65F * std::fmax(0.0F, 1.0F - 2.1F * (du * du) - 2.1F * (dv * dv));
    return std::fmax(0.0F, (0.35F * peak_noise + 0.85F) * std::fmax(body, peak) * mountain.height);
}

void draw_mound(RenderContext& context, const Landform& landform, uint32_t side, std::optional<uint32_t> top) {
    constexpr auto STONE = static_cast<uint8_t>(MaterialKind::stone);
    MoundLook look = {cached_shade_ramp(side), material_shade_ramp(STONE, side), {}};
    if (top) look.top = cached_shade_ramp(*top);

    const float width = 2.0F * landform.half_width;
    const float depth = 2.0F * landform.half_depth;
    const bool large = std::fmax(width, 0.1F) * std::fmax(depth, 0.1F) > 40.0F;
    const float step = large ? 0.12F : 0.08F;
    const Steps xs(landform.x - landform.half_width, landform.x + landform.half_width, step);
    const Steps ys(landform.y - landform.half_depth, landform.y + landform.half_depth, step);
    const int64_t samples_in_row = ys.count();
    with_projection(context, [&](auto project) {
        int64_t samples = MAX_SHAPE_SAMPLES;
        for (float x = xs.start; x <= xs.end; x += xs.step) {
            if ((samples -= samples_in_row) < 0) return;
            ColumnLine line(landform, look, x, step);
            for (float y = ys.start; y <= ys.end; y += ys.step) {
                const Projected ground = project(x, y, 0.0F);
                if (!may_be_seen(ground)) continue;
                const std::optional<Column> column = line.at(y, ground.y);
                if (!column) continue;
                const Steps heights(column->bottom, column->top, step);
                if ((samples -= heights.count()) < 0) return;
                for (float z = heights.start; z <= heights.end; z += heights.step) {
                    const auto shade = [&] {
                        return z > column->turf_from ? column->turf : side_pixel(look, *column, z);
                    };
                    splat(context, project(x, y, z), shade);
                    // The coarse grid is wider than a pixel.
                    if (large) splat(context, project(x + 0.5F * step, y, z), shade);
                }
            }
        }
    });
}

void draw_mine_portal(RenderContext& context, float x, float y, float z, uint32_t timber, uint32_t rail) {
    const auto box = [&](uint32_t colour, Vec3 from, Vec3 to, float grain_seed) {
        context.draw_box(colour, x + from.x, y + from.y, z + from.z, x + to.x, y + to.y, z + to.z, grain_seed);
    };
    box(timber, {-1.15F, 0.15F, 0}, {-0.85F, 0.52F, 2.25F}, 2);
    box(timber, {0.85F, 0.15F, 0}, {1.15F, 0.52F, 2.25F}, 3);
    box(timber, {-1.3F, 0.12F, 2.1F}, {1.3F, 0.58F, 2.46F}, 4);
    for (int k = 0; k < 5; ++k) {
        const float sleeper = 0.55F + 0.45F * static_cast<float>(k);
        box(timber, {-0.58F, sleeper - 0.06F, 0}, {0.58F, sleeper + 0.06F, 0.07F}, static_cast<float>(k));
    }
    box(rail, {-0.42F, 0.3F, 0}, {-0.34F, 2.55F, 0.14F}, 6);
    box(rail, {0.34F, 0.3F, 0}, {0.42F, 2.55F, 0.14F}, 7);
}

} // namespace cart_render
