/*
 * Builds small 3D scenes of cartridge consoles out of boxes, balls, chains and the shared pieces
 * of the kit. A table at the end ties a short name to each drawing function, and
 * cartridge_consoles_models hands that table out. The functions keep no state and send their parts
 * straight to the render context they are given. In their coordinates x runs across, y towards the
 * front and z upwards from the floor at 0, so a detail begins at the coordinate where the surface
 * below it ends.
 */
#include "engine/theme/consoles/kit.h"
#include "engine/theme/consoles/models.h"

using colour::rgb;
using theme_pellago::ball;
using theme_pellago::box;
using theme_pellago::chain;
using theme_pellago::draw_kit_parts;

namespace theme_consoles {

namespace {

// Shared by several consoles below; colours needed by a single one are written where they are
// used.
constexpr uint32_t SILVER = rgb(178, 178, 186);
constexpr uint32_t WOOD = rgb(140, 84, 44);
constexpr uint32_t DARK_WOOD = rgb(105, 63, 33);

// The body's top is at z 1.1, so the panel and the slot start there and rise 0.07. Details on the
// front start at y 1.5, the body's front face, in the same way.
void draw_5200(RenderContext& context) {
    draw_kit_parts(context, {
        box(DARK, {-2.7F, -1.5F, 0}, {2.7F, 1.5F, 1.1F}),
        box(rgb(194, 194, 200), {-2.7F, -1.5F, 1.1F}, {2.7F, -0.4F, 1.17F}),
        box(DECK, {-0.9F, 0, 1.1F}, {0.9F, 0.4F, 1.17F}),
        box(GOLD, {-2.3F, 1.5F, 0.55F}, {-0.9F, 1.56F, 0.8F}),
    });
    // A grid takes one box and, for each direction, a count and a step. These ribs rest on the
    // panel's top at 1.17; the fourth ends at y -1.25 + 3 * 0.24 = -0.53, short of the panel's
    // edge at -0.4.
    draw_box_grid(context, box(rgb(150, 150, 158), {-2.5F, -1.35F, 1.17F}, {2.5F, -1.25F, 1.24F}),
                  {4, {0, 0.24F, 0}});
    draw_kit_parts(context, {
        box(DARK, {1.6F, 1.8F, 0}, {2.8F, 3.2F, 0.35F}),
        chain(DARK, {2.2F, 2.05F, 0.35F}, 0.12F, {2.2F, 2.05F, 1}, 0.12F),
    });
    // A keypad of three by three on the controller. The last column ends at x 1.97 + 2 * 0.34 =
    // 2.65, inside the case, which ends at 2.8.
    draw_box_grid(context, box(STEEL, {1.75F, 2.35F, 0.35F}, {1.97F, 2.53F, 0.42F}), {3, {0.34F, 0, 0}},
                  {3, {0, 0.27F, 0}});
}

void draw_7800(RenderContext& context) {
    draw_kit_parts(context, {
        box(DARK, {-2.3F, -1.5F, 0}, {2.3F, 1.5F, 1.1F}),
        box(DECK, {-1.7F, -0.5F, 1.1F}, {-0.2F, -0.1F, 1.17F}),
        box(RED, {-2.3F, 1.5F, 0.45F}, {2.3F, 1.56F, 0.6F}),
    });
    // The bars run the full depth of the body and start right of the slot, which ends at x -0.2.
    // The fourth one ends at 0.5 + 3 * 0.5 = 2, inside the body's 2.3.
    draw_box_grid(context, box(SILVER, {0.2F, -1.5F, 1.1F}, {0.5F, 1.5F, 1.16F}), {4, {0.5F, 0, 0}});
    draw_joystick(context, RED, 2.6F, 2.2F);
}

// The front is built in layers: wood from y 1.5 to 1.56, then two dark strips from 1.56 to 1.6.
// Moving the wood means moving the strips, or they sink in or float.
void draw_atari(RenderContext& context) {
    draw_kit_parts(context, {
        box(DARK, {-2.3F, -1.5F, 0}, {2.3F, 1.5F, 1.2F}),
        box(WOOD, {-2.3F, 1.5F, 0.1F}, {2.3F, 1.56F, 1.1F}),
        box(DARK_WOOD, {-2.3F, 1.56F, 0.35F}, {2.3F, 1.6F, 0.45F}),
        box(DARK_WOOD, {-2.3F, 1.56F, 0.72F}, {2.3F, 1.6F, 0.82F}),
        box(DECK, {-0.8F, 0.35F, 1.2F}, {0.8F, 0.8F, 1.27F}),
    });
    draw_box_grid(context, box(BUTTON_GREY, {-2.1F, -1.35F, 1.2F}, {2.1F, -1.23F, 1.27F}), {5, {0, 0.26F, 0}});
    // Both steps go along x, which makes two pairs instead of a grid: switches start at -1.9,
    // -1.4, 1.2 and 1.7. The long step of 3.1 jumps over the slot in the middle.
    draw_box_grid(context, box(LIGHT_GREY, {-1.9F, 0.5F, 1.2F}, {-1.7F, 0.7F, 1.45F}), {2, {0.5F, 0, 0}},
                  {2, {3.1F, 0, 0}});
    draw_joystick(context, DARK, 2.6F, 2.4F);
}

void draw_col(RenderContext& context) {
    draw_kit_parts(context, {
        box(DARK, {-2.5F, -1.5F, 0}, {2.5F, 1.5F, 1.1F}),
        box(DECK, {-2.5F, -1.5F, 1.1F}, {2.5F, -0.6F, 1.16F}),
        box(BLACK, {-2, 0, 1.1F}, {-0.2F, 0.4F, 1.17F}),
        box(DECK, {0.6F, -0.45F, 1.1F}, {2.2F, 1.4F, 1.17F}),
        button(DARK, {1.4F, -0.1F, 1.3F}, 0.22F),
        box(rgb(80, 140, 230), {-2.5F, 1.5F, 0.5F}, {2.5F, 1.56F, 0.68F}),
    });
    // The ribs start at z 1.16, the top of the raised rear panel, and not at the body's 1.1.
    draw_box_grid(context, box(BUTTON_GREY, {-2.3F, -1.4F, 1.16F}, {2.3F, -1.32F, 1.22F}), {4, {0, 0.2F, 0}});
    // Four keys across and three deep, on the same panel as the round button. The last key ends at
    // x 2.05 and y 1.18, within the panel's 2.2 and 1.4.
    draw_box_grid(context, box(LIGHT_GREY, {0.75F, 0.3F, 1.17F}, {1.03F, 0.5F, 1.24F}), {4, {0.34F, 0, 0}},
                  {3, {0, 0.34F, 0}});
}

void draw_fairchild(RenderContext& context) {
    draw_kit_parts(context, {
        box(DARK, {-2.2F, -1.4F, 0}, {2.2F, 1.4F, 1.1F}),
        box(WOOD, {-2.2F, 1.4F, 0.1F}, {2.2F, 1.46F, 0.95F}),
        box(SILVER, {-1.9F, 0.2F, 1.1F}, {1.9F, 1.1F, 1.17F}),
    });
    draw_box_grid(context, box(WHITE, {-1.6F, 0.5F, 1.17F}, {-1.2F, 0.8F, 1.26F}), {4, {0.93F, 0, 0}});
    // The controller stands beside the console. Its grip ends at z 2, where the cap begins, and
    // the cap narrows from radius 0.7 to 0.06 as it rises.
    draw_kit_parts(context, {
        chain(DARK, {2.7F, 1.8F, 0}, 0.28F, {2.7F, 1.8F, 2}, 0.28F),
        chain(rgb(206, 64, 52), {2.7F, 1.8F, 2}, 0.7F, {2.7F, 1.8F, 2.5F}, 0.06F, BallFinish::Grain),
    });
}

// The front details share the layer from y 1.6 to 1.66, so they are kept apart by height: sockets
// up to z 0.3, the dark band from 0.42 to 0.62 and the red plate from 0.75.
void draw_fc(RenderContext& context) {
    draw_kit_parts(context, {
        box(rgb(204, 204, 200), {-2.5F, -1.6F, 0}, {2.5F, 1.6F, 1.1F}),
        box(rgb(130, 130, 136), {-2.5F, -1.6F, 1.1F}, {2.5F, -0.6F, 1.17F}),
        box(rgb(180, 180, 176), {-1.9F, -0.35F, 1.1F}, {0.6F, 1.3F, 1.17F}),
        box(DARK, {-2.5F, 1.6F, 0.42F}, {2.5F, 1.66F, 0.62F}),
        box(STEEL, {0.9F, 1.6F, 0.12F}, {1.4F, 1.66F, 0.3F}),
        box(STEEL, {1.6F, 1.6F, 0.12F}, {2.1F, 1.66F, 0.3F}),
        button(RED, {0.7F, 1.65F, 0.22F}, 0.07F),
        box(DARK, {-2.2F, 1.6F, 0.08F}, {-1.8F, 1.66F, 0.3F}),
        box(DARK, {-1.6F, 1.6F, 0.08F}, {-1.2F, 1.66F, 0.3F}),
        box(RED, {1.2F, 1.6F, 0.75F}, {2.2F, 1.66F, 0.9F}),
        box(LIGHT_GREY, {-0.7F, 2.35F, 0}, {1.5F, 3.25F, 0.22F}),
        box(DARK, {-0.55F, 2.5F, 0.22F}, {1.35F, 3.1F, 0.29F}),
    });
    // The height 0.29 is the top of the dark plate on the pad; it has to follow if the pad's
    // thickness changes.
    draw_top_dpad(context, BUTTON_GREY, 0.29F, -0.15F, 2.8F, 0.22F);
    draw_kit_parts(context, {
        button(RED, {0.85F, 2.85F, 0.32F}, 0.12F),
        button(RED, {1.15F, 2.85F, 0.32F}, 0.12F),
    });
}

void draw_itv(RenderContext& context) {
    constexpr uint32_t CONTROLLER = rgb(173, 142, 78);
    draw_kit_parts(context, {
        box(rgb(204, 168, 92), {-2.7F, -1.5F, 0}, {2.7F, 1.5F, 1}),
        box(WOOD, {-2.7F, 1.5F, 0.1F}, {2.7F, 1.56F, 0.9F}),
        box(DARK_WOOD, {-2.7F, 1.56F, 0.45F}, {2.7F, 1.6F, 0.58F}),
        box(DARK, {-0.6F, -0.3F, 1}, {0.6F, 0.1F, 1.07F}),
        box(CONTROLLER, {-2.4F, -1.2F, 1}, {-1.1F, 1.2F, 1.2F}),
        box(CONTROLLER, {1.1F, -1.2F, 1}, {2.4F, 1.2F, 1.2F}),
    });
    // Each value is the left edge of a keypad, 0.2 inside its controller. Two keys of 0.36 with a
    // step of 0.54 span 0.9, which leaves 0.2 on the right as well, as the controllers are 1.3
    // wide.
    for (const float left : {-2.2F, 1.3F}) {
        draw_box_grid(context, box(DARK, {left, -0.9F, 1.2F}, {left + 0.36F, -0.5F, 1.27F}), {2, {0.54F, 0, 0}},
                      {3, {0, 0.65F, 0}});
    }
}

void draw_ms(RenderContext& context) {
    draw_kit_parts(context, {
        box(DARK, {-2.4F, -1.3F, 0}, {2.4F, 1.3F, 1.2F}),
        box(RED, {-2.4F, 0.1F, 1.2F}, {2.4F, 0.24F, 1.26F}),
        box(DECK, {-0.9F, -0.7F, 1.2F}, {0.9F, -0.25F, 1.27F}),
        box(RED, {-2.1F, 1.3F, 0.7F}, {-0.9F, 1.36F, 0.88F}),
        box(RED, {1.5F, 1.3F, 0.3F}, {2, 1.36F, 0.48F}),
        box(DARK, {0, 2, 0}, {1.9F, 2.8F, 0.22F}),
        button(STEEL, {1.2F, 2.45F, 0.26F}, 0.12F),
        button(STEEL, {1.55F, 2.35F, 0.26F}, 0.12F),
    });
    // The d-pad and the two buttons belong to the pad in front of the console, whose top is at z
    // 0.22.
    draw_top_dpad(context, DECK, 0.22F, 0.45F, 2.4F, 0.2F);
}

// A console with a keyboard of its own.
void draw_keyboard_console(RenderContext& context, uint32_t body, uint32_t keys) {
    // Only the body and key colours vary; the table passes them in for two consoles, so a change
    // of shape here alters both.
    draw_kit_parts(context, {
        box(body, {-2.5F, -1.6F, 0}, {2.5F, 1.6F, 0.9F}),
        box(DECK, {-0.9F, -1.2F, 0.9F}, {0.9F, -0.8F, 0.97F}),
        box(RED, {-2.5F, -0.45F, 0.9F}, {2.5F, -0.3F, 0.96F}),
        box(BUTTON_GREY, {-2.2F, 1.6F, 0.2F}, {2.2F, 1.66F, 0.65F}),
    });
    // Ten keys by four rows. The last key ends at x -1.86 + 9 * 0.45 = 2.19 and y 0.24 + 3 * 0.36
    // = 1.32, inside the body's 2.5 and 1.6.
    draw_box_grid(context, box(keys, {-2.2F, 0, 0.9F}, {-1.86F, 0.24F, 0.97F}), {10, {0.45F, 0, 0}},
                  {4, {0, 0.36F, 0}});
    draw_joystick(context, RED, 2.8F, 2.4F);
}

void draw_segasgone(RenderContext& context) {
    draw_kit_parts(context, {
        box(WHITE, {-2, -1.2F, 0}, {2, 1.2F, 1.1F}),
        box(DARK, {-2, -1.2F, 1.1F}, {2, -0.5F, 1.17F}),
        box(DARK, {-0.8F, 0, 1.1F}, {0.8F, 0.35F, 1.17F}),
        box(RED, {-2, 1.2F, 0.5F}, {2, 1.26F, 0.68F}),
    });
    draw_joystick(context, RED, 2.6F, 1.8F);
}

void draw_sfc(RenderContext& context) {
    constexpr uint32_t PAD = rgb(204, 204, 212);
    draw_cart_console(context, 0, 0, 4.4F);
    // The balls round off the ends of the pad. Their centres lie below the floor so that just a
    // flat cap shows: -0.14 + 0.42 = 0.28, slightly above the pad's 0.25 and the height given to
    // the d-pad.
    draw_kit_parts(context, {
        box(PAD, {-0.5F, 2.2F, 0}, {1.1F, 3, 0.25F}),
        ball(PAD, {-0.5F, 2.6F, -0.14F}, 0.42F),
        ball(PAD, {1.1F, 2.6F, -0.14F}, 0.42F),
    });
    draw_top_dpad(context, DARK, 0.28F, -0.45F, 2.6F, 0.24F);
    // Four buttons in a diamond around x 1.04, y 2.6, close to the middle of the right ball.
    draw_kit_parts(context, {
        button(rgb(60, 160, 90), {0.82F, 2.6F, 0.31F}, 0.1F),
        button(rgb(230, 60, 60), {1.26F, 2.6F, 0.31F}, 0.1F),
        button(rgb(80, 110, 220), {1.04F, 2.4F, 0.31F}, 0.1F),
        button(YELLOW, {1.04F, 2.8F, 0.31F}, 0.1F),
    });
}

// An upright adapter: the label lies on its front face at y 0.3, and the three stripes lie on the
// label from 0.36. The cartridge starts at z 3.2, the adapter's top.
void draw_sgb(RenderContext& context) {
    draw_kit_parts(context, {
        box(rgb(176, 176, 184), {-1.7F, -0.3F, 0}, {1.7F, 0.3F, 3.2F}),
        box(rgb(224, 218, 200), {-1.35F, 0.3F, 0.4F}, {1.35F, 0.36F, 2.8F}),
        box(RED, {-1.35F, 0.36F, 1.7F}, {1.35F, 0.4F, 2}),
        box(YELLOW, {-1.35F, 0.36F, 1.3F}, {1.35F, 0.4F, 1.6F}),
        box(BLUE, {-1.35F, 0.36F, 0.9F}, {1.35F, 0.4F, 1.2F}),
    });
    draw_cartridge(context, LIGHT_GREY, rgb(80, 80, 90), 0, 0, 3.2F, 1.6F, 1.1F);
}

// The yellow card starts at z 1.47, the top of the dark slot, and is centred on it: both have
// their middle at x -0.2, y 0.2.
void draw_sgfx(RenderContext& context) {
    draw_kit_parts(context, {
        box(rgb(72, 74, 82), {-2.5F, -1.5F, 0}, {2.5F, 1.5F, 1.4F}),
        box(DARK, {-2.5F, -1.5F, 1.4F}, {2.5F, -0.7F, 1.47F}),
        box(DARK, {-1.1F, 0, 1.4F}, {0.7F, 0.4F, 1.47F}),
        box(YELLOW, {-0.9F, 0.14F, 1.47F}, {0.5F, 0.26F, 2}),
        box(BUTTON_GREY, {1.3F, -0.4F, 1.4F}, {2.2F, 1.2F, 1.47F}),
        box(WHITE, {-2.5F, 1.5F, 0.5F}, {2.5F, 1.56F, 0.72F}),
        button(LED_GREEN, {2.1F, 1.54F, 1.05F}, 0.09F),
    });
}

// The light sits at y 1.6 because the dark band under it reaches 1.56. The console is then set on
// this base, so its height of 1.4 must match the base's top.
void draw_satella(RenderContext& context) {
    draw_kit_parts(context, {
        box(rgb(178, 178, 190), {-2.5F, -1.5F, 0}, {2.5F, 1.5F, 1.4F}),
        box(DARK, {-2.5F, 1.5F, 0.5F}, {2.5F, 1.56F, 0.9F}),
        button(LED_GREEN, {2.1F, 1.6F, 0.7F}, 0.09F),
    });
    draw_cart_console(context, -0.1F, 1.4F, 4);
}

void draw_sufami(RenderContext& context) {
    draw_kit_parts(context, {
        box(rgb(228, 224, 212), {-2.2F, -1.2F, 0}, {2.2F, 1.2F, 0.9F}),
        box(RED, {-0.5F, 1.2F, 0.3F}, {0.5F, 1.26F, 0.6F}),
    });
    // The two cartridges stand at x -1 and 1, at equal distances from the middle, on the base's
    // top at 0.9.
    draw_cartridge(context, YELLOW, BLUE, -1, 0, 0.9F, 1.5F, 1.4F);
    draw_cartridge(context, rgb(80, 200, 210), rgb(236, 120, 170), 1, 0, 0.9F, 1.5F, 1.4F);
}

void draw_vectrex(RenderContext& context) {
    constexpr uint32_t BEAM = rgb(200, 240, 255);
    // The last point repeats the first, which closes the outline. The y of 1 puts lines of radius
    // 0.05 just against the screen, whose front is at 0.96.
    constexpr Vec3 SHIP[] = {{-0.6F, 1, 2}, {0, 1, 3.5F}, {0.6F, 1, 2}, {0, 1, 2.4F}, {-0.6F, 1, 2}};
    draw_kit_parts(context, {
        box(DARK, {-1.4F, -0.9F, 0}, {1.4F, 0.9F, 4.6F}),
        box(rgb(16, 18, 22), {-1.15F, 0.9F, 1.4F}, {1.15F, 0.96F, 4.3F}),
    });
    // Starts at 1 because each line joins a point to the one before it: five points give four
    // lines.
    for (size_t i = 1; i < std::size(SHIP); ++i) {
        draw_kit_parts(context, {chain(BEAM, SHIP[i - 1], 0.05F, SHIP[i], 0.05F)});
    }
    draw_kit_parts(context, {
        button(rgb(80, 230, 240), {0.75F, 1, 3.8F}, 0.14F),
        box(DECK, {-1.4F, 0.9F, 0}, {1.4F, 2, 0.5F}),
        chain(DARK, {-0.85F, 1.45F, 0.5F}, 0.12F, {-0.85F, 1.45F, 0.9F}, 0.12F),
    });
    // Four buttons in a row with the stick at x -0.85, all on the control panel, whose top is at z
    // 0.5.
    for (const float x : {-0.25F, 0.15F, 0.55F, 0.95F}) {
        draw_kit_parts(context, {button(RED, {x, 1.45F, 0.54F}, 0.13F)});
    }
}

// Entries share one signature, taking just the context. The lambdas fill in the colours for the
// two consoles that use draw_keyboard_console.
constexpr ConsoleModel CARTRIDGE_CONSOLES[] = {
    {"5200", draw_5200},
    {"7800", draw_7800},
    {"atari", draw_atari},
    {"col", draw_col},
    {"fairchild", draw_fairchild},
    {"fc", draw_fc},
    {"itv", draw_itv},
    {"ms", draw_ms},
    {"ody", [](RenderContext& context) { draw_keyboard_console(context, DARK, rgb(204, 204, 208)); }},
    {"satella", draw_satella},
    {"segasgone", draw_segasgone},
    {"sfc", draw_sfc},
    {"sgb", draw_sgb},
    {"sgfx", draw_sgfx},
    {"sufami", draw_sufami},
    {"vdp", [](RenderContext& context) { draw_keyboard_console(context, STEEL, rgb(238, 238, 234)); }},
    {"vectrex", draw_vectrex},
};

} // namespace

// The span points at the constant array above, which lives as long as the program, so callers may
// keep it.
std::span<const ConsoleModel> cartridge_console_models() { return CARTRIDGE_CONSOLES; }

} // namespace theme_consoles
