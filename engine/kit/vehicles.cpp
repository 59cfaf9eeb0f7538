#include "engine/kit/vehicles.h"

#include "engine/kit/prefab_parts.h"
#include "engine/render/ball_chain.h"
#include "engine/render/colour.h"
#include "engine/render/ink_tag.h"
#include "engine/render/math.h"

#include <cmath>

namespace {

using prefab::around;
using prefab::Span;

// `cycles` waves for each unit of the phase.
float wave(float cycles, float phase) { return std::sin(2 * math::PI * cycles * phase); }

void charge_area(SampleCount& samples, const RenderContext& context, float area) {
    samples.charge_estimate(area * (context.zoom * context.zoom) * 1.5F);
}

// --- Cars ---

constexpr float HALF_LENGTH = 1.02F, HALF_WIDTH = 0.56F;

// Stands along one of the world's axes; its parts are placed along and across that axis.
struct Car {
    RenderContext& context;
    Vec3 at;
    bool along_y = false;
    float front = 1; // 1 or -1: where on the axis it looks

    void box(uint32_t colour, Span along, Span across, Span up) const {
        const Span x = along_y ? across : along, y = along_y ? along : across;
        context.draw_skinned_box(colour, at.x + x.from, at.y + y.from, at.z + up.from, at.x + x.to, at.y + y.to,
                                 at.z + up.to);
    }
    void ball(uint32_t colour, float along, float across, float up, float radius) const {
        context.draw_ball(colour, BallFinish::Solid, at.x + (along_y ? across : along),
                          at.y + (along_y ? along : across), at.z + up, radius);
    }
    void shadow(float along) const {
        context.cast_shadow_blob(1, at.x + (along_y ? 0 : along), at.y + (along_y ? along : 0),
                                 context.above_ground(at.z) + 0.35F, 0.65F, 0.35F);
    }
    // The bonnet takes more room than the boot.
    Span cabin() const {
        return front > 0 ? Span{-0.72F * HALF_LENGTH, 0.52F * HALF_LENGTH}
                         : Span{-0.52F * HALF_LENGTH, 0.72F * HALF_LENGTH};
    }
};

Car place_car(RenderContext& context, Vec3 at, float yaw) {
    const float sine = std::sin(yaw), cosine = std::cos(yaw);
    const bool along_y = std::fabs(sine) > std::fabs(cosine);
    return {context, at, along_y, (along_y ? sine : cosine) < 0 ? -1.0F : 1.0F};
}

void draw_windows(const Car& car, uint32_t colour) {
    constexpr Span UP = {0.78F, 1.15F};
    const Span cabin = car.cabin();
    car.box(colour, {cabin.from + 0.14F, cabin.to - 0.14F}, {0.82F * HALF_WIDTH, 0.88F * HALF_WIDTH}, UP);
    for (const float end : {cabin.from, cabin.to}) {
        car.box(colour, around(end, 0.04F), around(0, 0.7F * HALF_WIDTH), UP);
    }
}

void draw_lights(const Car& car) {
    const float bumper = car.front * (HALF_LENGTH + 0.04F);
    for (const float side : {-0.36F, 0.36F}) {
        car.ball(colour::rgb(252, 242, 196), bumper, side, 0.52F, 0.1F);
        car.ball(colour::rgb(208, 66, 62), -bumper, side, 0.52F, 0.09F);
    }
}

void draw_wheels(const Car& car, uint32_t hub_colour) {
    for (const float along : {-0.62F, 0.62F}) {
        for (const float side : {-1.0F, 1.0F}) {
            car.ball(colour::rgb(44, 44, 48), along, side * HALF_WIDTH, 0.22F, 0.22F);
            car.ball(hub_colour, along, side * (HALF_WIDTH + 0.09F), 0.22F, 0.09F);
        }
    }
}

void draw_car(RenderContext& context, SampleCount& samples, Vec3 at, float yaw, const PartOptions& options) {
    const uint32_t body = options.color.value_or(colour::rgb(226, 180, 68));
    Car car = place_car(context, at, yaw);
    for (const float along : {-0.45F, 0.45F}) car.shadow(along);
    charge_area(samples, context, 3.08F);

    car.at.z += 0.04F + 0.015F * wave(6, options.phase);
    context.ink_tag = kit::own_or_tinted_tag(context, body, 0xB8);
    car.box(body, around(0, HALF_LENGTH), around(0, HALF_WIDTH), {0.2F, 0.72F});
    car.box(options.color2.value_or(colour::rgb(238, 202, 104)), car.cabin(), around(0, 0.84F * HALF_WIDTH),
            {0.7F, 1.24F});
    context.ink_tag = INK_NEVER;
    draw_windows(car, options.accent.value_or(colour::rgb(108, 138, 152)));
    draw_lights(car);
    context.ink_tag = INK_FROM_PIXEL;
    draw_wheels(car, options.trim ? colour::rgb(226, 184, 84) : colour::rgb(196, 198, 202));
}

// --- Brooms ---

void draw_rider(RenderContext& context, Vec3 at, const PartOptions& options) {
    const uint32_t robe = options.color.value_or(colour::rgb(104, 62, 128));
    const uint32_t hat = options.color2.value_or(colour::rgb(64, 46, 86));
    const auto chain = [&](uint32_t colour, Vec3 start, Vec3 end, float start_radius, float end_radius) {
        draw_ball_chain(context, colour, BallFinish::Matte, at + start, at + end, start_radius, end_radius);
    };
    const auto ball = [&](uint32_t colour, BallFinish finish, float y, float z, float radius) {
        context.draw_ball(colour, finish, at.x, at.y + y, at.z + z, radius);
    };
    chain(colour::rgb(156, 116, 78), {0, 0.78F, -0.08F}, {0, -0.82F, 0.08F}, 0.048F, 0.042F);
    chain(colour::rgb(208, 174, 96), {0, 0.72F, -0.07F}, {0, 1.18F, -0.12F}, 0.08F, 0.19F); // bristles
    chain(robe, {0, 0.05F, 0.05F}, {0.12F * wave(6, options.phase), 0.65F, 0.24F}, 0.18F, 0.22F);
    ball(colour::rgb(126, 76, 148), BallFinish::Matte, -0.05F, 0.42F, 0.17F);
    ball(colour::rgb(238, 198, 168), BallFinish::Matte, -0.1F, 0.68F, 0.13F);
    chain(hat, {0, -0.1F, 0.78F}, {0, 0.06F, 1.24F}, 0.2F, 0.035F);
    ball(hat, BallFinish::Solid, -0.1F, 0.8F, 0.24F);
}

// It always flies toward -y.
void draw_broom(RenderContext& context, SampleCount& samples, Vec3 at, float, const PartOptions& options) {
    at.z += 1.05F + 0.16F * wave(4, options.phase);
    context.cast_shadow_blob(1, at.x, at.y, context.above_ground(at.z), 0.48F, 0.4F);
    charge_area(samples, context, 3.6F);
    const InkScope ink(context, kit::own_tag_or(context, 0xC0441124));
    draw_rider(context, at, options);
}

struct VehicleRow {
    std::string_view kind;
    void (*draw)(RenderContext& context, SampleCount& samples, Vec3 at, float yaw, const PartOptions& options);
};
constexpr VehicleRow VEHICLES[] = {{"car", draw_car}, {"van", draw_car}, {"carriage", draw_car}, {"broom", draw_broom}};

} // namespace

namespace kit {

bool draw_vehicle(RenderContext& context, SampleCount& samples, std::string_view kind, Vec3 at, float yaw,
                  const PartOptions& options) {
    for (const VehicleRow& row : VEHICLES) {
        if (row.kind != kind) continue;
        row.draw(context, samples, at, yaw, options);
        return true;
    }
    return false;
}

} // namespace kit
