#include "engine/pixel_core/shade.h"

#include <algorithm>
#include <cmath>

namespace pixel_core {
namespace {

int sign(float value) { return (value > 0) - (value < 0); }

// 0 where the fog starts, 1 in the sky.
float fog_depth(const PixelCore& core, int layer) {
    return static_cast<float>(layer - core.fog_start_layer) / static_cast<float>(255 - core.fog_start_layer);
}

float fog_share(const PixelCore& core, float depth) {
    const float thickness = 2.0F * core.fog_density * depth * depth;
    const float share = 1.0F - 1.0F / (1.0F + thickness + thickness * thickness * 0.5F);
    return std::min(0.92F, std::max(0.0F, share));
}

bool is_in_view(const LightBeam& beam, float left) {
    const float foot = beam.x0 + beam.length * beam.slope;
    const float reach = beam.half_width + std::fmax(beam.length * beam.growth, 0.0F) + 1.0F;
    return std::fmax(beam.x0, foot) + reach > left && std::fmin(beam.x0, foot) - reach < left + FRAME_WIDTH;
}

} // namespace

Shader::Shader(const PixelCore& of, LightLevel at_level) : core(of), level(at_level) {
    for (int layer = 0; layer < 256; ++layer) {
        Depth& depth = depths_[static_cast<size_t>(layer)];
        depth.ambient = core.ambient_near +
                        (core.ambient_far - core.ambient_near) * (static_cast<float>(layer) / 255.0F);
        depth.bounce = core.bounce_strength > 0.001F ? core.bounce_strength * fade_with_depth(layer, 0.01875F) : 0.0F;
        if (core.fog_density <= 0.001F || layer <= core.fog_start_layer) continue;
        const float fog = fog_depth(core, layer);
        depth.fog = fog_share(core, fog);
        depth.fog_colour = core.fog_near + (core.fog_far - core.fog_near) * fog;
    }
    sun_ = core.sun_dir * (1.0F / std::fmax(length(core.sun_dir), 0.0001F));
    rim_x_ = sign(sun_.x);
    rim_y_ = sign(sun_.y);
    left_ = num::floor(core.camera_x);
    std::ranges::copy_if(core.beams, std::back_inserter(beams_),
                         [this](const LightBeam& beam) { return is_in_view(beam, left_); });
    beam_cuts_ = cut_beams();
    silhouette_ = linear_albedo(core, core.silhouette_color) * (1.0F - core.silhouette_albedo);
    knee_ = std::fmax(core.lift_knee, 1.5F);
    lifts_ = core.black_lift.r > 0.0001F || core.black_lift.g > 0.0001F || core.black_lift.b > 0.0001F;
}

// Beams in view, cut at one row after the other.
std::vector<Shader::BeamCut> Shader::cut_beams() const {
    std::vector<BeamCut> cuts;
    cuts.reserve(beams_.size() * FRAME_HEIGHT);
    for (int y = 0; y < FRAME_HEIGHT; ++y) {
        for (const LightBeam& beam : beams_) {
            const float down = static_cast<float>(y) - beam.y0;
            BeamCut& cut = cuts.emplace_back();
            if (!(down >= 0 && down <= beam.length)) continue;
            cut = {beam.x0 + down * beam.slope, beam.half_width + down * beam.growth,
                   std::sqrt(1.0F - down / beam.length)};
        }
    }
    return cuts;
}

LightColour Shader::beams_at(uint8_t layer, int x, int y) const {
    LightColour sum;
    const BeamCut* cut = &beam_cuts_[static_cast<size_t>(y) * beams_.size()];
    for (const LightBeam& beam : beams_) {
        const auto [middle, half_width, fade] = *cut++;
        const float off = std::fabs(left_ + static_cast<float>(x) - middle);
        if (layer < beam.min_layer || !(off < half_width)) continue;
        const float edge = (1.0F - off / half_width) * 1.4F;
        float strength = fade * std::fmin(1.0F, edge);
        if (beam.steps > 0) {
            const float steps = beam.steps;
            strength = num::floor(strength * steps + 0.35F) / steps;
        }
        sum += beam.colour * (strength * beam.intensity);
    }
    return sum;
}

// Dark values are lifted softly, more so on light surfaces.
LightColour Shader::lifted(LightColour colour, LightColour albedo) const {
    const float luma = 0.2126F * albedo.r + 0.7152F * albedo.g + 0.0722F * albedo.b;
    const float weight = 1.0F + core.lift_luma_weight * num::clamp(4.5F * luma - 1.0F, -0.6F, 1.0F);
    const auto lift = [=, this](float value, float by) {
        by = std::max(by * weight, 0.0001F);
        return value + by * (knee_ * by) / (value + knee_ * by); // by / (value / (knee * by) + 1) with one division
    };
    return {lift(colour.r, core.black_lift.r), lift(colour.g, core.black_lift.g), lift(colour.b, core.black_lift.b)};
}

bool Shader::has_rim(const GPixel& pixel, int x, int y) const {
    if (pixel.layer > 132 || !(core.rim_strength > 0.01F) || level == LightLevel::Simple) return false;
    const int toward_x = num::clamp(x + rim_x_, 0, FRAME_WIDTH - 1);
    const int toward_y = num::clamp(y + rim_y_, 0, FRAME_HEIGHT - 1);
    return core.gbuf.at(toward_x, toward_y).layer > pixel.layer + 16;
}

LightColour Shader::lit(const GPixel& pixel, const CoreMaterial& material, LightColour albedo, int x, int y,
                        size_t cell) const {
    const Depth& depth = depths_[pixel.layer];
    const float normal_x = unit_normal(pixel.normal_x);
    const float normal_y = unit_normal(pixel.normal_y);
    const float open = UNIT_BYTES[pixel.ao] * num::clamp(1.0F - normal_y * core.top_light, 0.55F, 1.35F);
    const float sunny = core.sun_shadow_steps >= 1 ? UNIT_BYTES[core.sun_shadow.at(x, y)] : 1.0F;
    const float facing = sun_.x * normal_x + sun_.y * normal_y;
    float sun = num::clamp(core.sun_strength + facing * core.sun_normal_weight, 0.15F, 1.45F);
    sun *= material.diffuse * (pixel.layer < 145 ? 1.0F : 0.72F) * sunny;
    if (material.backlight > 0.01F && level != LightLevel::Simple) {
        sun += (std::max(-facing, 0.0F) * 0.55F + 0.45F) * (material.backlight * sunny);
    }

    LightColour light = depth.ambient * open + core.sun_light * sun;
    light += LightColour{core.light_r[cell], core.light_g[cell], core.light_b[cell]} * material.diffuse;
    if (depth.bounce > 0) {
        const LightColour bounce{core.bounce_r.at(x, y), core.bounce_g.at(x, y), core.bounce_b.at(x, y)};
        light += bounce * (material.diffuse * depth.bounce);
    }

    LightColour colour = albedo * light;
    if (facing > 0.35F && material.shine > 0.01F && sunny > 0.5F) {
        colour += core.sun_light * (material.shine * (facing > 0.65F ? 0.45F : 0.18F));
    }
    const float brightest = std::max({colour.r, colour.g, colour.b});
    if (brightest > core.lit_max) colour = colour * (core.lit_max / brightest);
    if (lifts_) colour = lifted(colour, albedo);
    if (has_rim(pixel, x, y)) colour += albedo * core.rim_color * core.rim_strength;
    if (pixel.emission > 0) colour += albedo * (UNIT_BYTES[pixel.emission] * core.emission_gain);
    if (depth.fog > 0) colour = colour * (1.0F - depth.fog) + depth.fog_colour * depth.fog;
    return colour;
}

LightColour Shader::shade(int x, int y, size_t cell) const {
    const GPixel& pixel = core.gbuf.at(x, y);
    const LightColour albedo = linear_albedo(core, pixel.albedo);
    const LightColour beams = beams_.empty() ? LightColour{} : beams_at(pixel.layer, x, y);
    if (pixel.layer == 255) return albedo + beams * 0.45F;
    const CoreMaterial& material = core.materials[pixel.material & 31U];
    if (material.unlit) return albedo;
    if (pixel.layer <= core.unlit_max_layer) return albedo * core.silhouette_albedo + silhouette_;
    return lit(pixel, material, albedo, x, y, cell) + beams;
}

void composite(const Shader& shader, PixelCore& core) {
    const int shift = cell_shift(shader.level);
    const int width = FRAME_WIDTH >> shift;
    share_cells(shader.level, [&](int first, int last) {
        for (int row = first; row < last; ++row) {
            for (int column = 0; column < width; ++column) {
                const auto cell = static_cast<size_t>(row * width + column);
                const LightColour lit = shader.shade(column << shift, row << shift, cell);
                core.lit_r[cell] = lit.r;
                core.lit_g[cell] = lit.g;
                core.lit_b[cell] = lit.b;
            }
        }
    });
}

} // namespace pixel_core
