#include "engine/kit/greenery.h"

#include "engine/base/number.h"
#include "engine/render/colour.h"
#include "engine/render/ink_tag.h"
#include "engine/render/math.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int MAX_STRANDS = 1024, MAX_LEAVES = 256; // MAX_LEAVES on each strand

void charge_ball(SampleCount& samples, const RenderContext& context, float radius) {
    const float on_screen = radius * context.zoom;
    samples.charge_estimate(std::fmax(math::PI * (on_screen * on_screen), 1.0F));
}

// Lighter and greener, for the leaves on top.
uint32_t sunlit(uint32_t leaf) {
    const auto channel = [](uint32_t value, float factor, float more) {
        return num::to_u8(factor * static_cast<float>(value) + more);
    };
    return colour::rgb(channel(colour::red(leaf), 1.16F, 14), channel(colour::green(leaf), 1.14F, 12),
                       channel(colour::blue(leaf), 0.94F, 0));
}

int at_least_3(float count, int most) { return std::clamp(num::to_i32(std::ceil(count)), 3, most); }

} // namespace

namespace kit {

float scatter(double key, double salt) {
    const double value = std::sin(key + salt) * 43758.5453;
    return num::to_f32(value - std::floor(value));
}

void draw_foliage(RenderContext& context, SampleCount& samples, const Foliage& foliage) {
    const auto& [at, size, height, leaf, flower, seed] = foliage;
    const InkScope ink(context, own_tag_or(context, INK_NEVER));
    const uint32_t top_leaf = sunlit(leaf);
    const int blobs = std::clamp(num::to_i32(9 * size), 8, 22);
    for (int i = 0; i < blobs; ++i) {
        const double key = (3.7 * i + seed * 2.17) * 127.1;
        const float out = 0.44F * size * std::sqrt(scatter(key, 841.5900148630142));
        const float angle = 2 * math::PI * scatter(key, 405.2099851369858);
        const float part_out = out / std::fmax(0.52F * size, 0.2F);
        const float up = (0.68F * height * scatter(key, 1277.9699702739715) + 0.14F) *
                         std::fmax(1 - part_out * part_out, 0.25F);
        const float radius = num::clamp(size, 0.7F, 1.5F) * (0.14F * scatter(key, 1901.3699702739714) + 0.18F);
        const Vec3 centre = at + Vec3{out * std::cos(angle), 0.8F * out * std::sin(angle), up};
        const bool on_top = up > 0.44F * height;
        context.draw_ball(on_top ? top_leaf : leaf, BallFinish::Matte, centre.x, centre.y, centre.z, radius);
        charge_ball(samples, context, radius);
        if (on_top && flower && scatter(key, 2774.129881095886) > 0.58F) {
            context.draw_ball(*flower, BallFinish::Solid, centre.x + 0.5F * radius, centre.y + 0.5F * radius,
                              centre.z + 0.8F * radius, 0.1F);
        }
    }
}

void draw_vines(RenderContext& context, SampleCount& samples, const Vines& vines) {
    const InkScope ink(context, own_tag_or(context, INK_NEVER));
    const double seed = vines.seed * 3.17;
    const int strands = at_least_3(4 * std::fabs(vines.to - vines.from), MAX_STRANDS);
    for (int i = 0; i < strands && !samples.over_budget(); ++i) {
        const float length = vines.length * (0.52F * scatter((seed + i) * 127.1, 405.2099851369858) + 0.48F);
        const float middle = mix(vines.from, vines.to, (static_cast<float>(i) + 0.5F) / static_cast<float>(strands));
        const int leaves = at_least_3(length / 0.2F, MAX_LEAVES);
        for (int j = 0; j < leaves; ++j) {
            const float down = static_cast<float>(j) / static_cast<float>(leaves);
            const double key = (seed + 5 * i + j) * 127.1;
            const float across = vines.plane + 0.11F + (scatter(key, 654.5699702739715) - 0.5F) * 0.12F;
            const float along = middle + (scatter(key, 1153.2900148630142) - 0.5F) * 0.16F;
            const float radius = std::fmax(0.19F - 0.06F * down, 0.09F);
            uint32_t colour = (i + j) % 3 == 0 ? vines.leaf2 : vines.leaf;
            if (vines.flowers && i % 2 == 0 && down >= 0.3F) colour = (*vines.flowers)[static_cast<size_t>(j % 2)];
            context.draw_ball(colour, BallFinish::Matte, vines.along_y ? across : along, vines.along_y ? along : across,
                              vines.top - length * down, radius);
            charge_ball(samples, context, radius);
        }
    }
}

} // namespace kit
