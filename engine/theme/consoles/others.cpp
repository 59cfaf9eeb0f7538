#include "engine/render/math.h"
#include "engine/theme/consoles/kit.h"
#include "engine/theme/consoles/models.h"

#include <cmath>

using colour::rgb;
using theme_pellago::ball;
using theme_pellago::box;
using theme_pellago::chain;
using theme_pellago::draw_kit_parts;

namespace theme_consoles {

namespace {

// A folder of games that were made for no console.
void draw_ports(RenderContext& context) {
    constexpr uint32_t BUTTON = rgb(240, 140, 50);
    draw_kit_parts(context, {
        box(rgb(244, 192, 64), {-2.2F, -0.3F, 0}, {2.2F, 0.3F, 3}),
        box(rgb(222, 164, 44), {-2.2F, -0.3F, 3}, {-0.6F, 0.3F, 3.4F}),
        box(rgb(255, 226, 140), {-2.2F, 0.3F, 2.55F}, {2.2F, 0.36F, 2.7F}),
        box(rgb(150, 104, 28), {-1.6F, 0.3F, 0.45F}, {1.6F, 0.36F, 2.15F}),
    });
    draw_front_dpad(context, 0.36F, -0.75F, 1.3F, 0.5F);
    draw_kit_parts(context, {
        button(BUTTON, {0.5F, 0.4F, 1.1F}, 0.22F),
        button(BUTTON, {1.1F, 0.4F, 1.5F}, 0.22F),
    });
}

void draw_search(RenderContext& context) {
    for (int i = 0; i < 16; ++i) {
        const float angle = math::PI / 8 * static_cast<float>(i);
        const Vec3 centre = {-0.4F + 1.3F * std::cos(angle), 0, 2.4F + 1.3F * std::sin(angle)};
        draw_kit_parts(context, {ball(rgb(200, 206, 216), centre, 0.3F)});
    }
    draw_kit_parts(context, {
        box(rgb(140, 200, 240), {-1.4F, -0.02F, 1.4F}, {0.6F, 0.02F, 3.4F}),
        chain(rgb(150, 80, 40), {0.6F, 0, 1.3F}, 0.32F, {2, 0, -0.2F}, 0.32F),
    });
}

void draw_video(RenderContext& context) {
    draw_kit_parts(context, {
        box(DARK, {-2, -0.3F, 0}, {2, 0.3F, 2.4F}),
        box(DECK, {-2, -0.3F, 2.4F}, {2, 0.3F, 2.9F}),
        button(RED, {0, 0.4F, 1.2F}, 0.6F),
    });
    draw_box_grid(context, box(rgb(240, 240, 236), {-1.75F, 0.3F, 2.52F}, {-1.4F, 0.36F, 2.78F}), {5, {0.78F, 0, 0}});
    draw_box_grid(context, box(BUTTON_GREY, {-1.75F, 0.3F, 0.15F}, {-0.75F, 0.36F, 0.32F}), {3, {1.25F, 0, 0}});
    // The triangle of "play", where the ball turns toward the viewer.
    for (int i = 0; i < 5; ++i) {
        const float x = 0.02F + 0.1F * static_cast<float>(i);
        const float half = 0.3F - 0.06F * static_cast<float>(i);
        draw_kit_parts(context, {box(rgb(250, 250, 250), {x, 0.94F, 1.67F - half}, {x + 0.1F, 1, 1.67F + half})});
    }
}

constexpr ConsoleModel OTHERS[] = {
    {"arcade", [](RenderContext& context) { draw_arcade_cabinet(context, rgb(126, 32, 46), rgb(255, 200, 80), RED); }},
    {"cps1", [](RenderContext& context) { draw_arcade_cabinet(context, rgb(44, 64, 150), rgb(130, 206, 255), RED); }},
    {"cps2",
     [](RenderContext& context) {
         draw_arcade_cabinet(context, rgb(36, 36, 46), rgb(80, 150, 255), rgb(80, 150, 255));
     }},
    {"cps3",
     [](RenderContext& context) {
         draw_arcade_cabinet(context, rgb(70, 30, 70), rgb(255, 120, 60), rgb(255, 210, 60));
     }},
    {"ports", draw_ports},
    {"search", draw_search},
    {"video", draw_video},
};

} // namespace

std::span<const ConsoleModel> other_models() { return OTHERS; }

} // namespace theme_consoles
