// The upgrade shop, and the X-ray of the car in it: what a part makes better is lit up inside the car.
#include "games/kurvane/screens.h"

#include "engine/base/result.h"
#include "engine/stack_engine/plot.h"
#include "engine/stack_engine/slices.h"
#include "engine/stack_engine/tint.h"
#include "engine/ui/draw.h"
#include "engine/ui/font.h"
#include "games/kurvane/game.h"
#include "games/kurvane/view.h"

#include <array>
#include <cmath>

using namespace kurvane_drift;

namespace {

constexpr uint32_t GOLD = hex(0xFFE870);
constexpr uint32_t RED = hex(0xF87070);
constexpr int MIDDLE = FRAME_WIDTH / 2;

// --- X-ray ---

// All as parts of the model's size: along from the nose, up from the ground, and `off_middle` from halfway across the
// car to 1 at either side.
struct ModelPoint {
    float along = 0;
    float off_middle = 0;
    float up = 0;
};

// By UpgradePart: where the part sits.
constexpr std::array<bool (*)(const ModelPoint& at), 5> PART_REGIONS = {
    [](const ModelPoint& at) { return at.along < 0.34F && at.up <= 0.64F && at.off_middle < 0.74F; },
    [](const ModelPoint& at) {
        const bool over_wheel = (at.along > 0.1F && at.along < 0.38F) || (at.along > 0.62F && at.along < 0.9F);
        return at.up < 0.4F && over_wheel && at.off_middle > 0.52F;
    },
    [](const ModelPoint& at) { return at.up >= 0.14F && at.along > 0.72F; },
    [](const ModelPoint& at) { return at.along > 0.22F && at.along < 0.85F && at.up >= 0.52F; },
    [](const ModelPoint& at) {
        const bool outside = at.along > 0.87F || at.along < 0.14F || at.off_middle > 0.66F;
        return at.up >= 0.1F && at.up < 0.5F && outside;
    },
};

ModelPoint point_of(const StackModel& model, size_t voxel) {
    const auto part_of = [](size_t at, uint32_t size) { return static_cast<float>(at) / static_cast<float>(size); };
    const size_t in_slice = voxel % model.layer_stride;
    return {part_of(in_slice / model.width, model.depth),
            std::fabs(part_of(in_slice % model.width, model.width) - 0.5F) * 2,
            part_of(voxel / model.layer_stride, model.height)};
}

uint32_t body_colour(uint32_t voxel) {
    const uint32_t light = std::max((colour::red(voxel) + colour::green(voxel) + colour::blue(voxel)) / 3, 40U);
    return colour::pixel(light * 65 >> 7, light * 165 >> 8, light * 225 >> 8);
}

// How strongly the part lights up at this moment.
uint32_t pulse(float clock) {
    const uint32_t more = num::to_u32((std::sin(5 * clock) * 0.5F + 0.5F) * 42);
    return colour::rgb(more, more, more / 2);
}

struct XRay {
    uint32_t part = 0;
    uint32_t ground_x = 0; // in the target: the middle of the car on the ground
    uint32_t ground_y = 0;
};

// Draws the car into the target: `coverage` gets the whole car, `glow_mask` the part, which nothing hides.
XRay draw_x_ray(const StackModel& model, uint32_t part, float clock, BakeTarget& target) {
    constexpr float PITCH = 0.72F;
    const auto width = static_cast<float>(model.width);
    const auto depth = static_cast<float>(model.depth);
    const float diagonal = std::ceil(std::sqrt(width * width + depth * depth));
    const float ground = (diagonal + 6) * PITCH; // rows that the turning car can take
    target.resize(num::to_u32(diagonal) + 14, model.height + num::to_u32(std::ceil(ground)) + 10);
    const XRay x_ray{part, target.width / 2, target.height - 4 - num::to_u32(std::ceil(ground * 0.5F))};

    const stack_engine::TurnedModel turned(model, positive_angle(0.85F * clock + 0.55F), PITCH);
    const float c = turned.cos;
    const float s = turned.sin;
    const Vec3 light{0.55F * c - 0.45F * s, -0.55F * s - 0.45F * c, 0.7F};
    const uint32_t glow = pulse(clock);
    const auto part_colour = [&](size_t voxel) {
        const float facing = light.x * model.normal_x[voxel] + light.y * model.normal_y[voxel] +
                             light.z * model.normal_z[voxel];
        const uint32_t factor = facing <= -0.15F ? 180 : facing <= 0.3F ? 242 : 295;
        const uint32_t mixed = colour::blend(model.color[voxel], UPGRADES[part].colour, 178);
        return tint::added(tint::multiplied(mixed, factor, factor, factor), glow);
    };

    // From the top down: what is drawn hides what lies below, but the car never hides the part.
    std::vector<uint8_t>& in_car = target.coverage;
    std::vector<uint8_t>& in_part = target.glow_mask;
    for (uint32_t z = model.height; z-- > 0;) {
        const Vec2 origin{static_cast<float>(x_ray.ground_x),
                          static_cast<float>(x_ray.ground_y) - static_cast<float>(z)};
        stack_engine::for_each_solid_pixel(turned, z, origin, target, in_part, [&](size_t pixel, size_t voxel) {
            if (PART_REGIONS[part](point_of(model, voxel))) {
                in_part[pixel] = 1;
                target.pixels[pixel] = part_colour(voxel);
            } else if (!in_car[pixel]) {
                target.pixels[pixel] = body_colour(model.color[voxel]);
            }
            in_car[pixel] = 1;
        });
    }
    return x_ray;
}

struct Tinting {
    uint32_t colour = 0;
    uint32_t weight = 0; // of 256
};

// What a pixel of the X-ray does to the canvas: the part is solid, the car is glass, and both have an outline.
Tinting tinting_of(const BakeTarget& target, size_t pixel, uint32_t part_outline) {
    const auto is_beside = [&](const std::vector<uint8_t>& mask) {
        return mask[pixel - 1] || mask[pixel + 1] || mask[pixel - target.width] || mask[pixel + target.width];
    };
    if (target.glow_mask[pixel]) return {target.pixels[pixel], 256};
    if (is_beside(target.glow_mask)) return {part_outline, 230};
    if (target.coverage[pixel]) return {target.pixels[pixel], 92};
    if (is_beside(target.coverage)) return {hex(0x5480B0), 120};
    return {};
}

// At twice its size.
void show_x_ray(const BakeTarget& target, const XRay& x_ray, Canvas& canvas) {
    const uint32_t part = UPGRADES[x_ray.part].colour;
    const auto brightened = [](uint32_t channel) { return std::min(channel, 185U) + 70; };
    const uint32_t outline = colour::pixel(brightened(colour::red(part)), brightened(colour::green(part)),
                                           brightened(colour::blue(part)));
    const int32_t left = 183 - 2 * static_cast<int32_t>(x_ray.ground_x);
    const int32_t top = 135 - 2 * static_cast<int32_t>(x_ray.ground_y);
    for (uint32_t y = 1; y + 1 < target.height; ++y) {
        for (uint32_t x = 1; x + 1 < target.width; ++x) {
            const Tinting tinting = tinting_of(target, size_t{y} * target.width + x, outline);
            if (tinting.weight == 0) continue;
            for (const uint32_t dy : {0, 1}) {
                for (const uint32_t dx : {0, 1}) {
                    stack_engine::blend_pixel(canvas, left + static_cast<int32_t>(2 * x + dx),
                                              top + static_cast<int32_t>(2 * y + dy), tinting.colour, tinting.weight);
                }
            }
        }
    }
}

// --- The stage on which it turns ---

void draw_blueprint(Canvas& canvas) {
    draw_hud_panel(canvas, 8, 35, 344, 136, hex(0x405C8E), 215);
    for (int y = 38; y <= 167; ++y) {
        for (int x = 12; x <= 347; ++x) {
            if (y % 16 != 0 && x % 24 != 0) continue;
            canvas.at(x, y) = colour::blend(canvas.at(x, y), colour::rgb(26, 36, 58), 120);
        }
    }
}

void draw_part_choice(uint32_t part, Canvas& canvas) {
    const uint32_t colour = UPGRADES[part].colour;
    draw_hud_panel(canvas, 16, 86, 22, 28, colour, 220);
    font::draw_text(canvas, 24, 96, "<", GOLD);
    draw_hud_panel(canvas, 322, 86, 22, 28, colour, 220);
    font::draw_text(canvas, 330, 96, ">", GOLD);
    for (uint32_t tab = 0; tab < UPGRADES.size(); ++tab) {
        const bool chosen = tab == part;
        ui::fill_rect_plain(canvas, 134 + 20 * static_cast<int>(tab), 43, chosen ? 14 : 8, 4,
                            chosen ? colour : hex(0x424E6C));
    }
    draw_text_around(canvas, MIDDLE, 52, text::format("{}  ({}/5)", UPGRADES[part].name, part + 1), colour);
}

// --- The shop ---

void draw_level_box(Canvas& canvas, int x, uint32_t border, uint32_t fill) {
    ui::fill_rect_plain(canvas, x, 196, 30, 10, border);
    ui::fill_rect_plain(canvas, x + 1, 197, 28, 8, fill);
}

void hatch_level_box(Canvas& canvas, int x) {
    for (int row = 1; row <= 8; ++row) {
        for (int column = 1; column <= 28; ++column) {
            if ((column + row) % 6 == 0) canvas.at(x + column, 196 + row) = hex(0x602834);
        }
    }
}

void draw_levels(uint32_t level, uint32_t cap, uint32_t colour, Canvas& canvas) {
    for (uint32_t box = 0; box < UPGRADE_PRICES.size(); ++box) {
        const int x = 93 + 36 * static_cast<int>(box);
        if (box < level) {
            draw_level_box(canvas, x, hex(0xF0F6FF), colour);
        } else if (box < cap) {
            draw_level_box(canvas, x, hex(0x4C5A7A), hex(0x22283A));
        } else {
            draw_level_box(canvas, x, hex(0x70303C), hex(0x201622));
            hatch_level_box(canvas, x);
        }
    }
    font::draw_text(canvas, 18, 198, text::format("LV {}/{}", level, cap), GOLD);
    ui::draw_right_text(canvas, 343, 198, text::format("CAP {}", cap), hex(0xE48692));
}

// What A does.
void draw_offer(const KurvaneDriftGame& game, uint32_t level, uint32_t cap, Canvas& canvas) {
    const CarSpec& car = CAR_TABLE[game.selected_car()];
    const auto line = [&canvas](std::string_view text, uint32_t colour) {
        draw_text_around(canvas, MIDDLE, 214, text, colour);
    };
    if (!game.career.has_car(game.selected_car())) {
        line(text::format("[A] UNLOCK {} · {} YEN", car.driver, car.price),
             game.career.coins < car.price ? RED : hex(0xFFE056));
    } else if (level >= cap) {
        line(text::format("MAXED FOR THIS VEHICLE (CAP {}/5)", cap), hex(0x60F8B2));
    } else {
        const uint32_t price = UPGRADE_PRICES[level];
        line(text::format("[A] UPGRADE · {} YEN", price), game.career.coins < price ? RED : hex(0xFFE86C));
    }
}

void draw_shop(const KurvaneDriftGame& game, Canvas& canvas) {
    const UpgradeSpec& part = UPGRADES[game.garage_part];
    const uint32_t cap = CAR_TABLE[game.selected_car()].caps[game.garage_part];
    const uint32_t level = game.upgrade_level(static_cast<UpgradePart>(game.garage_part));
    draw_hud_panel(canvas, 8, 176, 344, 76, part.colour, 232);
    draw_text_around(canvas, MIDDLE, 183, part.description, hex(0xE2ECFC));
    draw_levels(level, cap, part.colour, canvas);
    draw_offer(game, level, cap, canvas);
    draw_text_around(canvas, MIDDLE, 236, "[L/R] Part · [L1/R1] Vehicle · [A] Buy · [B] Back", hex(0x9AD8F6));
}

} // namespace

void kurvane_drift::draw_garage(KurvaneDriftGame& game, Canvas& canvas) {
    if (game.garage_part >= UPGRADES.size()) stop_program("garage: there is no such part");
    const CarSpec& car = CAR_TABLE[game.selected_car()];
    const uint32_t colour = UPGRADES[game.garage_part].colour;
    draw_hud_panel(canvas, 8, 6, 344, 24, colour, 228);
    font::draw_text(canvas, 14, 14, text::format("GARAGE · {} ({})", car.name, car.car_class), GOLD);
    ui::draw_right_text(canvas, 347, 14, text::format("{} YEN", game.career.coins), hex(0x60F8B2));

    draw_blueprint(canvas);
    stack_engine::add_glow_ellipse(canvas, MIDDLE, 132, 0.34F, 88, 36, colour);
    draw_dotted_ring(canvas, MIDDLE, 134, 78, 28, 64, 0, colour);
    const StackModel& model = game.car_models[game.selected_car()];
    const XRay x_ray = draw_x_ray(model, game.garage_part, game.clock, game.bake_target);
    show_x_ray(game.bake_target, x_ray, canvas);

    draw_part_choice(game.garage_part, canvas);
    draw_shop(game, canvas);
    if (game.toast_time > 0) draw_banner(canvas, 152, game.toast, 8, hex(0x54EEFF), 240, hex(0xFFF8C4));
}
