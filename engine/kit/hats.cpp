#include "engine/kit/hats.h"

#include "engine/base/number.h"
#include "engine/kit/model_frame.h"
#include "engine/render/ink_tag.h"
#include "engine/render/math.h"

#include <cmath>

namespace {

using kit::HeadPlace;
using kit::ModelFrame;

struct Hat {
    RenderContext& context;
    const HeadPlace& head;
    uint32_t colour = 0;
    uint32_t band = 0;

    void ball(Vec3 part, float radius) const {
        const Vec3 at = ModelFrame(head.at, head.facing, head.size)(part);
        context.draw_ball(colour, BallFinish::Solid, at.x, at.y, at.z, radius * head.size);
    }
    void crown(float radius) const { ball({0, 0, 0.12F}, radius); }
};

void cap(const Hat& hat) {
    hat.crown(0.21F);
    hat.ball({0.18F, 0, 0.08F}, 0.12F);
}

void beanie(const Hat& hat) { hat.crown(0.21F); }

void straw(const Hat& hat) { hat.crown(0.3F); }

void witch(const Hat& hat) { kit::draw_witch_hat(hat.context, hat.head, hat.colour, hat.band); }

// Its tip leans the same way in the world wherever the head looks.
void pointed(const Hat& hat) {
    hat.ball({0, 0, 0.18F}, 0.22F);
    const ModelFrame world(hat.head.at, 0, hat.head.size);
    draw_ball_chain(hat.context, hat.colour, BallFinish::Matte, world({0, 0, 0.2F}), world({-0.06F, 0.06F, 0.6F}),
                    0.14F * world.size, 0.03F * world.size);
}

struct HatRow {
    std::string_view name;
    void (*draw)(const Hat& hat);
};
constexpr HatRow HATS[] = {{"witch", witch}, {"pointed", pointed}, {"cap", cap}, {"beanie", beanie}, {"straw", straw}};

} // namespace

namespace kit {

bool draw_hat(RenderContext& context, SampleCount& samples, std::string_view name, const HeadPlace& head,
              uint32_t colour, std::optional<uint32_t> band) {
    const float radius = 0.3F * head.size * context.zoom;
    const uint64_t area = num::to_u64(std::fmax(math::PI * (radius * radius), 1.0F));
    samples.charge(num::add_saturating(area, area));
    for (const HatRow& row : HATS) {
        if (row.name != name) continue;
        const InkScope ink(context, own_or_tinted_tag(context, colour, 0xB8));
        row.draw({context, head, colour, band.value_or(colour)});
        return true;
    }
    return false;
}

void draw_witch_hat(RenderContext& context, const HeadPlace& head, uint32_t colour, uint32_t band) {
    const ModelFrame place(head.at, head.facing, head.size);
    const float size = head.size;
    const Vec3 foot = place({-0.02F, 0, 0.18F});
    for (int i = 0; i < 8; ++i) {
        const float angle = static_cast<float>(i) * (math::PI / 4);
        context.draw_ball(colour, BallFinish::Matte, foot.x + 0.18F * size * std::cos(angle),
                          foot.y + 0.18F * size * std::sin(angle), foot.z + 0.02F * size, 0.085F * size);
    }
    // The cone bends back and to the left.
    const Vec3 knee = place({-0.06F, 0.04F, 0.44F}), tip = place({-0.22F, 0.13F, 0.62F});
    draw_banded_chain(context, colour, band, foot.z + 0.09F * size, foot, knee, 0.145F * size, 0.075F * size);
    draw_ball_chain(context, colour, BallFinish::Matte, knee, tip, 0.072F * size, 0.028F * size);
}

} // namespace kit
