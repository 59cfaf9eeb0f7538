/*
 * Draws miniature handhelds standing upright, with the face towards greater y. The plain ones are
 * only a set of colours and sizes, which a shared routine for upright or landscape shapes turns
 * into parts. Others call that routine and add details at fixed coordinates, or are built wholly
 * by hand. The table at the end joins both kinds under their tags, and the accessor returns it.
 */
#include "engine/theme/consoles/kit.h"
#include "engine/theme/consoles/models.h"

using colour::rgb;
using theme_pellago::box;
using theme_pellago::chain;
using theme_pellago::draw_kit_parts;

namespace theme_consoles {

namespace {

void draw_gg(RenderContext& context) {
    draw_landscape_handheld(context, {.body = rgb(44, 44, 52), .bezel = rgb(24, 24, 28), .buttons = rgb(80, 80, 92),
                                      .width = 4.8F, .height = 2.6F, .radius = 0.55F});
    // The bezel ends at 0.27 * 4.8 = 1.296 and the upper button's top is near 1.64, so this label
    // sits in the free corner to the right and above.
    draw_kit_parts(context, {box(rgb(60, 110, 220), {1.45F, 0.3F, 2.05F}, {2.05F, 0.36F, 2.25F})});
}

void draw_gw(RenderContext& context) {
    constexpr uint32_t BUTTON = rgb(236, 120, 50);
    // The front is built in layers: frame from 0.2, screen from 0.26, figures from 0.32. Each
    // starts where the one behind it ends, so moving one means moving those before it.
    draw_kit_parts(context, {
        box(rgb(210, 204, 186), {-2.2F, -0.2F, 0}, {2.2F, 0.2F, 2.6F}),
        box(rgb(180, 40, 40), {-2.2F, 0.2F, 2.15F}, {2.2F, 0.26F, 2.6F}),
        box(DARK, {-1.35F, 0.2F, 0.35F}, {1.35F, 0.26F, 1.95F}),
        box(rgb(200, 204, 180), {-1.1F, 0.26F, 0.55F}, {1.1F, 0.32F, 1.75F}),
        box(DARK, {-0.8F, 0.32F, 1.2F}, {-0.6F, 0.36F, 1.55F}),
        box(DARK, {-0.1F, 0.32F, 0.75F}, {0.1F, 0.36F, 1.1F}),
        box(DARK, {0.5F, 0.32F, 1.0F}, {0.85F, 0.36F, 1.2F}),
        button(BUTTON, {-1.75F, 0.26F, 0.8F}, 0.22F),
        button(BUTTON, {1.75F, 0.26F, 0.8F}, 0.22F),
    });
}

// The lower half lies flat and the upper half stands at its back, overlapping it from y = -0.2 to
// -0.15 so that the hinge has no gap.
void draw_nds(RenderContext& context) {
    constexpr uint32_t BODY = rgb(48, 90, 206);
    constexpr uint32_t BUTTON = rgb(232, 232, 226);
    draw_kit_parts(context, {
        box(BODY, {-1.9F, -0.2F, 0}, {1.9F, 2.6F, 0.3F}),
        box(DARK, {-1.1F, 0.3F, 0.3F}, {1.1F, 2.1F, 0.36F}),
        box(rgb(220, 226, 236), {-0.9F, 0.5F, 0.36F}, {0.9F, 1.9F, 0.42F}),
        button(BUTTON, {1.45F, 1.0F, 0.34F}, 0.09F),
        button(BUTTON, {1.65F, 1.2F, 0.34F}, 0.09F),
        button(BUTTON, {1.25F, 1.2F, 0.34F}, 0.09F),
        button(BUTTON, {1.45F, 1.4F, 0.34F}, 0.09F),
    });
    draw_top_dpad(context, DECK, 0.3F, -1.45F, 1.2F, 0.22F);
    draw_kit_parts(context, {
        box(BODY, {-1.9F, -0.45F, 0}, {1.9F, -0.15F, 2.6F}),
        box(DARK, {-1.35F, -0.15F, 0.35F}, {1.35F, -0.09F, 2.3F}),
    });
    // The picture's position is fixed in the kit and matches the dark frame just drawn, whose
    // front is at y = -0.09. Moving the frame means changing both.
    draw_upper_screen_picture(context);
}

// The stick's two circles are centred by hand on the d-pad that draw_landscape_handheld places: x
// = -0.38 * 4.2 = -1.596 and z = 0.5 * 2.8 = 1.4. They don't follow when the width or height here
// is changed.
void draw_ngp(RenderContext& context) {
    draw_landscape_handheld(context, {.body = rgb(124, 144, 200), .bezel = rgb(30, 30, 36),
                                      .buttons = rgb(230, 230, 236), .width = 4.2F, .height = 2.8F, .radius = 0.8F});
    // The stick, over the d-pad.
    draw_rounded_panel(context, DECK, -1.946F, 0.3F, 1.05F, -1.246F, 0.42F, 1.75F, 0.35F);
    draw_rounded_panel(context, LIGHT_GREY, -1.796F, 0.42F, 1.2F, -1.396F, 0.48F, 1.6F, 0.2F);
}

void draw_poke(RenderContext& context) {
    draw_rounded_panel(context, WHITE, -1.6F, -0.35F, 0, 1.6F, 0.35F, 1.6F, 0.6F);
    draw_rounded_panel(context, RED, -1.6F, -0.35F, 1.8F, 1.6F, 0.35F, 3.4F, 0.6F);
    // The two halves leave a gap from 1.6 to 1.8. The first box bridges it, overlapping each by
    // 0.1 and standing 0.02 further out.
    draw_kit_parts(context, {
        box(DARK, {-1.3F, -0.25F, 1.5F}, {1.3F, 0.37F, 1.9F}),
        box(DARK, {-1.0F, 0.35F, 2.2F}, {1.0F, 0.41F, 3.2F}),
        box(rgb(176, 196, 168), {-0.8F, 0.41F, 2.35F}, {0.8F, 0.47F, 3.05F}),
    });
    // Three circles around x = 0, z = 1.7, with radii 0.4, 0.28 and 0.14. Each lies on the front
    // of the one before, which leaves the wider ones visible as rings.
    draw_rounded_panel(context, DARK, -0.4F, 0.37F, 1.3F, 0.4F, 0.43F, 2.1F, 0.4F);
    draw_rounded_panel(context, WHITE, -0.28F, 0.43F, 1.42F, 0.28F, 0.47F, 1.98F, 0.28F);
    draw_rounded_panel(context, LIGHT_GREY, -0.14F, 0.47F, 1.56F, 0.14F, 0.51F, 1.84F, 0.14F);
    draw_front_dpad(context, 0.35F, -0.95F, 0.75F, 0.3F);
    draw_kit_parts(context, {
        button(BUTTON_GREY, {0.75F, 0.38F, 0.6F}, 0.15F),
        button(BUTTON_GREY, {1.15F, 0.38F, 0.85F}, 0.15F),
    });
}

void draw_vb(RenderContext& context) {
    constexpr uint32_t LENS = rgb(84, 10, 16);
    // The legs lean inwards from the ground to the crossbar at 1.8, and the neck goes on from
    // there to 2.2, the underside of the case.
    draw_kit_parts(context, {
        chain(DECK, {-1, 0.6F, 0}, 0.1F, {-0.4F, 0, 1.8F}, 0.1F),
        chain(DECK, {1, 0.6F, 0}, 0.1F, {0.4F, 0, 1.8F}, 0.1F),
        box(DECK, {-0.5F, -0.15F, 1.7F}, {0.5F, 0.15F, 1.9F}),
        chain(DECK, {0, 0, 1.8F}, 0.15F, {0, 0, 2.2F}, 0.15F),
        box(DARK, {-2.2F, -1, 2.2F}, {2.2F, 0.6F, 3.3F}),
        box(RED, {-2.2F, -0.7F, 3.3F}, {2.2F, -0.45F, 3.36F}),
        box(RED, {-2.2F, 0.05F, 3.3F}, {2.2F, 0.3F, 3.36F}),
        box(rgb(150, 20, 26), {-2, 0.6F, 2.32F}, {2, 0.66F, 3.18F}),
    });
    draw_rounded_panel(context, LENS, -1.4F, 0.66F, 2.43F, -0.5F, 0.72F, 3.07F, 0.3F);
    draw_rounded_panel(context, LENS, 0.5F, 0.66F, 2.43F, 1.4F, 0.72F, 3.07F, 0.3F);
}

void draw_ws(RenderContext& context) {
    draw_landscape_handheld(context, {.body = rgb(236, 236, 230), .bezel = rgb(70, 70, 80), .buttons = rgb(70, 70, 80),
                                      .width = 4.6F, .height = 2.4F, .radius = 0.3F});
    // A second d-pad above the shared one. That one is centred at z = 1.2 with an arm of 0.336 and
    // ends near 1.54; this one begins at 1.75 - 0.22 = 1.53.
    draw_front_dpad(context, 0.3F, -1.75F, 1.75F, 0.22F);
}

constexpr UprightHandheld GB = {.body = rgb(198, 196, 186), .bezel = rgb(92, 92, 118), .screen = rgb(150, 176, 64),
                                .width = 2.7F, .height = 4.4F, .buttons = rgb(150, 36, 92)};
// No screen colour is given because colour_screen selects the drawn picture instead. The named
// fields must keep the order of the struct's declaration.
constexpr UprightHandheld GBC = {.body = rgb(64, 182, 178), .bezel = DARK, .width = 2.4F, .height = 3.9F,
                                 .buttons = rgb(40, 90, 140), .colour_screen = true};
constexpr UprightHandheld MEGADUCK = {.body = rgb(78, 80, 92), .bezel = rgb(40, 40, 48), .screen = rgb(152, 176, 140),
                                      .width = 2.7F, .height = 4.4F, .buttons = rgb(210, 60, 70)};

// The radius is close to half the height, 1.2, which makes the ends almost semicircles.
constexpr LandscapeHandheld GBA = {.body = rgb(96, 86, 190), .bezel = rgb(44, 42, 60), .buttons = rgb(60, 52, 120),
                                   .width = 4.8F, .height = 2.4F, .radius = 1.0F};
constexpr LandscapeHandheld LYNX = {.body = rgb(48, 48, 56), .bezel = rgb(20, 20, 24), .buttons = rgb(96, 96, 108),
                                    .width = 5.4F, .height = 2.6F, .radius = 0.45F};
constexpr LandscapeHandheld SUPERVISION = {.body = rgb(124, 132, 146), .bezel = rgb(44, 46, 52),
                                           .buttons = rgb(70, 200, 190), .width = 4.4F, .height = 2.8F,
                                           .radius = 0.4F};

// A lambda can stand in for a function pointer here only because it captures nothing; the looks it
// uses are constants at namespace scope. A handheld that needs more than its look gets a function
// of its own.
constexpr ConsoleModel HANDHELDS[] = {
    {"gb", [](RenderContext& context) { draw_upright_handheld(context, GB); }},
    {"gba", [](RenderContext& context) { draw_landscape_handheld(context, GBA); }},
    {"gbc", [](RenderContext& context) { draw_upright_handheld(context, GBC); }},
    {"gg", draw_gg},
    {"gw", draw_gw},
    {"lynx", [](RenderContext& context) { draw_landscape_handheld(context, LYNX); }},
    {"megaduck", [](RenderContext& context) { draw_upright_handheld(context, MEGADUCK); }},
    {"nds", draw_nds},
    {"ngp", draw_ngp},
    {"poke", draw_poke},
    {"supervision", [](RenderContext& context) { draw_landscape_handheld(context, SUPERVISION); }},
    {"vb", draw_vb},
    {"ws", draw_ws},
};

} // namespace

std::span<const ConsoleModel> handheld_models() { return HANDHELDS; }

} // namespace theme_consoles
