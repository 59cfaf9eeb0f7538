#include "engine/kit/tabby.h"

#include "engine/kit/hats.h"
#include "engine/kit/model_frame.h"
#include "engine/render/ink_tag.h"
#include "engine/render/math.h"

#include <cmath>

namespace {

using kit::ModelFrame;

constexpr float SIDES[] = {-1, 1};

struct Tabby {
    RenderContext& context;
    const kit::TabbyStance& stance;
    ModelFrame body;
    ModelFrame head; // around its middle
    float height = 0; // of the body
    uint32_t coat = 0;
    uint32_t stripe = 0;
    uint32_t cream = 0;

    void ball(uint32_t colour, BallFinish finish, const ModelFrame& frame, Vec3 part, float radius) const {
        const Vec3 at = frame(part);
        context.draw_ball(colour, finish, at.x, at.y, at.z, radius * frame.size);
    }
    void chain(uint32_t colour, const ModelFrame& frame, Vec3 start, Vec3 end, float start_radius,
               float end_radius) const {
        draw_ball_chain(context, colour, BallFinish::Matte, frame(start), frame(end), start_radius * frame.size,
                        end_radius * frame.size);
    }
};

void draw_legs(const Tabby& cat) {
    struct Leg {
        float x, y;
        float phase; // diagonal legs step together
    };
    constexpr Leg LEGS[] = {{0.3F, 0.16F, 0}, {0.3F, -0.16F, math::PI}, {-0.3F, 0.17F, math::PI}, {-0.3F, -0.17F, 0}};
    const float amp = cat.stance.amp, size = cat.body.size;
    for (const Leg& leg : LEGS) {
        const float step = leg.phase + math::TURN * cat.stance.stride;
        const Vec3 foot = {leg.x + 0.18F * amp * std::sin(step), leg.y,
                           0.08F + 0.11F * amp * std::fmax(0.0F, std::cos(step))};
        kit::draw_banded_chain(cat.context, cat.coat, cat.cream, cat.body.at.z + 0.25F * size,
                               cat.body({leg.x, leg.y, cat.height - 0.04F}), cat.body(foot), 0.115F * size,
                               0.088F * size);
        cat.ball(cat.cream, BallFinish::Matte, cat.body, foot, 0.098F);
    }
}

void draw_trunk(const Tabby& cat) {
    cat.chain(cat.cream, cat.body, {-0.34F, 0, cat.height - 0.05F}, {0.42F, 0, cat.height - 0.01F}, 0.22F, 0.25F);
    for (int k = 0; k <= 8; ++k) {
        const auto along = static_cast<float>(k);
        const float arch = std::sin(math::PI * along / 8.0F);
        const bool striped = k == 2 || k == 4 || k == 6;
        cat.ball(striped ? cat.stripe : cat.coat, BallFinish::Matte, cat.body,
                 {-0.34F + 0.085F * along, 0, cat.height + 0.08F + 0.06F * arch}, 0.23F + 0.045F * arch);
    }
}

void draw_head(const Tabby& cat, const std::optional<TabbyHat>& hat) {
    cat.ball(cat.coat, BallFinish::Matte, cat.head, {}, 0.275F);
    cat.ball(cat.cream, BallFinish::Matte, cat.head, {0.16F, 0, -0.06F}, 0.165F);
    for (const float s : SIDES) {
        cat.chain(cat.coat, cat.head, {-0.04F, 0.16F * s, 0.17F}, {-0.04F, 0.22F * s, 0.37F}, 0.1F, 0.035F);
    }
    if (!hat) return;
    // Between the ears it sits higher than on a person.
    const kit::HeadPlace crown = {cat.head({0, 0, 0.04F}), cat.stance.facing + cat.stance.turn, cat.head.size};
    kit::draw_witch_hat(cat.context, crown, colour::rgb(hat->colour), colour::rgb(hat->band));
}

void draw_face(const Tabby& cat) {
    for (const float s : SIDES) {
        const Vec3 eye = {0.22F, 0.105F * s, 0.04F};
        cat.ball(colour::rgb(32, 26, 22), BallFinish::Solid, cat.head, eye, 0.055F);
        const Vec3 glint = cat.head(eye + Vec3{0.04F, 0, 0.035F});
        cat.context.plot_point(colour::pixel(255, 255, 250), glint.x, glint.y, glint.z);
    }
    cat.ball(colour::rgb(226, 132, 126), BallFinish::Solid, cat.head, {0.29F, 0, -0.035F}, 0.044F);
}

void draw_tail(const Tabby& cat) {
    const float sway = 0.22F * std::sin(math::TURN * cat.stance.phase);
    const auto joint = [&](float u) {
        return Vec3{-0.48F - 0.36F * u + 0.18F * u * u, sway * u * u, cat.height + 0.14F + 0.65F * u};
    };
    for (int k = 1; k <= 6; ++k) {
        const float u = static_cast<float>(k) / 6.0F;
        const uint32_t colour = k == 6 ? cat.cream : k % 2 == 0 ? cat.stripe : cat.coat;
        cat.chain(colour, cat.body, joint(static_cast<float>(k - 1) / 6.0F), joint(u), 0.085F - 0.02F * u,
                  0.078F - 0.02F * u);
    }
}

void draw_tabby_body(const Tabby& cat, const std::optional<TabbyHat>& hat) {
    draw_legs(cat);
    draw_trunk(cat);
    draw_head(cat, hat);
    cat.context.ink_tag = INK_NEVER;
    draw_face(cat);
    cat.context.ink_tag = INK_FROM_PIXEL;
    draw_tail(cat);
}

uint32_t darkened(RGB coat) {
    const auto part = [](uint8_t channel, float factor) { return num::to_u8(static_cast<float>(channel) * factor); };
    return colour::rgb(part(coat.r, 0.47F), part(coat.g, 0.40F), part(coat.b, 0.46F));
}

} // namespace

namespace kit {

void draw_tabby(RenderContext& context, SampleCount& samples, const TabbyPalette& palette,
                const std::optional<TabbyHat>& hat, const TabbyStance& stance) {
    const float size = stance.size;
    const float above = context.above_ground(stance.at.z);
    context.cast_shadow_blob(1, stance.at.x, stance.at.y, above + 0.08F, 0.62F * size, 0.42F);
    samples.charge_estimate(1.5F * (context.zoom * context.zoom) * std::fmax(1.4F * size, 0.1F) *
                            std::fmax(1.6F * size, 0.1F));

    // The body bobs twice for every stride.
    const float height = 0.42F + 0.055F * stance.amp * std::fabs(std::sin(2 * math::TURN * stance.stride));
    const ModelFrame body(stance.at, stance.facing, size);
    const ModelFrame head(body({0.54F, 0, height + 0.27F}), stance.facing + stance.turn, size);
    const Tabby cat = {context,
                       stance,
                       body,
                       head,
                       height,
                       colour::rgb(palette.coat),
                       colour::rgb(palette.stripe),
                       colour::rgb(palette.cream)};
    context.ink_tag = own_or_tinted_tag(context, darkened(palette.coat), 0xE1);
    draw_tabby_body(cat, hat);
}

} // namespace kit
