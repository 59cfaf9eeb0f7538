/*
 * Builds small 3D scenes of home computers and of machines that exist as software, using the kit's
 * monitors, keyboards and cartridges with a few boxes added on top. A table at the end pairs each
 * short name with its drawing function, and computer_models hands it out. As with the consoles, x
 * runs across, y towards the front and z upwards. The added details rely on the kit's measures: a
 * monitor's picture lies 0.42 in front of the y it is given, and a keyboard's top is at z 0.45.
 */
#include "engine/theme/consoles/kit.h"
#include "engine/theme/consoles/models.h"

using colour::rgb;
using theme_pellago::box;
using theme_pellago::chain;
using theme_pellago::draw_kit_parts;

namespace theme_consoles {

namespace {

constexpr uint32_t BEIGE = rgb(218, 208, 184);

void draw_amiga(RenderContext& context) {
    draw_crt_monitor(context, BEIGE, rgb(40, 90, 170), -1.6F, 0, 3, 2.6F);
    // The monitor is placed at y -1.6, so its picture begins at -1.6 + 0.42 = -1.18. These boxes
    // start there and are 0.04 thick; if the monitor moves, they must move with it.
    draw_kit_parts(context, {
        box(WHITE, {-1.02F, -1.18F, 1.93F}, {1.02F, -1.14F, 2.13F}),
        box(rgb(240, 140, 60), {-0.7F, -1.18F, 0.95F}, {0.3F, -1.14F, 1.65F}),
    });
    draw_keyboard(context, BEIGE, rgb(238, 234, 222), 4, 0, 0.9F, 5.2F, 1.6F);
}

void draw_atarist(RenderContext& context) {
    constexpr uint32_t KEYS = LIGHT_GREY;
    draw_crt_monitor(context, rgb(204, 204, 200), rgb(236, 240, 236), -1.6F, 0, 3, 2.6F);
    draw_kit_parts(context, {
        box(rgb(60, 150, 90), {-1.02F, -1.18F, 1.93F}, {1.02F, -1.14F, 2.13F}),
        box(DARK, {0.55F, -1.18F, 1.5F}, {0.8F, -1.14F, 1.72F}),
        box(DARK, {0.55F, -1.18F, 1.05F}, {0.8F, -1.14F, 1.27F}),
    });
    draw_keyboard(context, KEYS, KEYS, 4, 0, 0.9F, 5.2F, 1.6F);
    // A row of eight function keys along the back of the keyboard, which reaches from y 0.1 to
    // 1.7. They start at z 0.45, on its top.
    draw_box_grid(context, box(BUTTON_GREY, {-2.3F, 0.12F, 0.45F}, {-1.85F, 0.26F, 0.54F}), {8, {0.58F, 0, 0}});
}

void draw_c64(RenderContext& context) {
    constexpr uint32_t BODY = rgb(160, 142, 114);
    constexpr uint32_t KEYS = rgb(88, 72, 60);
    // The chain rounds the back of the case: its radius of 0.3 around y -0.9 reaches -1.2, the
    // back face, and around x -2.5 and 2.5 it reaches the sides at 2.8.
    draw_kit_parts(context, {
        box(BODY, {-2.8F, -1.2F, 0}, {2.8F, 1.2F, 0.7F}),
        chain(BODY, {-2.5F, -0.9F, 0.7F}, 0.3F, {2.5F, -0.9F, 0.7F}, 0.3F),
        box(KEYS, {-1.3F, 0.82F, 0.7F}, {1.1F, 1.04F, 0.77F}),
        box(BLUE, {-2.6F, 1.2F, 0.42F}, {-1.5F, 1.26F, 0.52F}),
        box(RED, {-2.6F, 1.2F, 0.24F}, {-1.5F, 1.26F, 0.34F}),
        button(LED_RED, {2.4F, 1.22F, 0.45F}, 0.08F),
    });
    // Fifteen keys a row end at x -2.28 + 14 * 0.3 = 1.92, which leaves room for the orange column
    // from 2.12. Four rows end at y 0.7, before the space bar at 0.82.
    draw_box_grid(context, box(KEYS, {-2.5F, -0.42F, 0.7F}, {-2.28F, -0.2F, 0.77F}), {15, {0.3F, 0, 0}},
                  {4, {0, 0.3F, 0}});
    draw_box_grid(context, box(rgb(200, 120, 70), {2.12F, -0.42F, 0.7F}, {2.52F, -0.2F, 0.77F}), {4, {0, 0.3F, 0}});
}

void draw_cpc(RenderContext& context) {
    constexpr uint32_t TEXT = rgb(140, 255, 140);
    draw_crt_monitor(context, DECK, rgb(40, 120, 50), -1.6F, 0, 2.8F, 2.4F);
    draw_kit_parts(context, {
        box(TEXT, {-0.75F, -1.18F, 1.6F}, {0.4F, -1.14F, 1.72F}),
        box(TEXT, {-0.75F, -1.18F, 1.3F}, {-0.1F, -1.14F, 1.42F}),
    });
    // The keyboard is 4 wide around x -0.6 and so ends at 1.4. That leaves a gap of 0.2 to the
    // tape recorder, which starts at 1.6.
    draw_keyboard(context, rgb(72, 72, 80), rgb(44, 44, 48), 4, -0.6F, 0.9F, 4, 1.6F);
    draw_kit_parts(context, {
        box(RED, {0.8F, 0.3F, 0.45F}, {1.04F, 0.52F, 0.54F}), // on keys of the keyboard
        box(GREEN, {0.8F, 0.9F, 0.45F}, {1.04F, 1.12F, 0.54F}),
        box(rgb(56, 56, 62), {1.6F, 0.1F, 0}, {2.8F, 1.7F, 0.8F}),
        box(BUTTON_GREY, {1.6F, 0.1F, 0.8F}, {2.8F, 1.7F, 0.87F}),
        box(BLACK, {1.75F, 1.7F, 0.4F}, {2.65F, 1.76F, 0.5F}),
    });
}

void draw_dos(RenderContext& context) {
    constexpr uint32_t TEXT = rgb(200, 200, 200);
    draw_kit_parts(context, {
        box(BEIGE, {-2.2F, -1.5F, 0}, {2.2F, 1.5F, 1}),
        box(DARK, {0.2F, 1.5F, 0.62F}, {1.9F, 1.56F, 0.76F}),
        box(DARK, {0.2F, 1.5F, 0.26F}, {1.9F, 1.56F, 0.4F}),
        box(STEEL, {-1.9F, 1.5F, 0.35F}, {-1.6F, 1.56F, 0.65F}),
        button(LED_GREEN, {-1.2F, 1.54F, 0.5F}, 0.09F),
    });
    // The monitor stands on the case, so its height of 1 must equal the case's top. Its y of -0.4
    // puts the picture at 0.02, where the lines of text begin.
    draw_crt_monitor(context, BEIGE, rgb(16, 16, 20), -0.4F, 1, 3, 2.6F);
    draw_kit_parts(context, {
        box(TEXT, {-0.8F, 0.02F, 2.8F}, {0.2F, 0.06F, 2.92F}),
        box(TEXT, {-0.8F, 0.02F, 2.5F}, {-0.35F, 0.06F, 2.62F}),
    });
}

void draw_msx(RenderContext& context) {
    draw_keyboard(context, DARK, rgb(178, 178, 186), 5, 0, 0, 5.4F, 2);
    // This keyboard is 2 deep around y 0, so its back edge is at -1 and the blue keys lie just
    // inside it. The cartridge also stands on the keyboard's top, at 0.45.
    draw_box_grid(context, box(BLUE, {-2.5F, -0.97F, 0.45F}, {-2.05F, -0.83F, 0.54F}), {5, {0.6F, 0, 0}});
    draw_cartridge(context, DECK, rgb(210, 60, 70), 1.8F, -0.6F, 0.45F, 1.2F, 1);
}

// A machine that exists only on a screen, in a case of its own.
void draw_pico(RenderContext& context) {
    // The order is the order on the screen, from the top left, row by row. The loop below counts
    // to 16, so the table must keep that many entries.
    constexpr uint32_t PALETTE[] = {
        rgb(0, 0, 0),       rgb(29, 43, 83),    rgb(126, 37, 83),   rgb(0, 135, 81),
        rgb(171, 82, 54),   rgb(95, 87, 79),    rgb(194, 195, 199), rgb(255, 241, 232),
        rgb(255, 0, 77),    rgb(255, 163, 0),   rgb(255, 236, 39),  rgb(0, 228, 54),
        rgb(41, 173, 255),  rgb(131, 118, 156), rgb(255, 119, 168), rgb(255, 204, 170),
    };
    draw_kit_parts(context, {
        box(rgb(196, 42, 76), {-1.6F, -0.3F, 0}, {1.6F, 0.3F, 3.8F}),
        box(DARK, {-1.25F, 0.3F, 1.35F}, {1.25F, 0.36F, 3.55F}),
    });
    for (int i = 0; i < 16; ++i) {
        // The remainder gives the column and the quotient the row, counted down from the top:
        // colour 5 is in column 1 of row 1, at x -0.5 and z 2.45. The tiles touch, as the steps
        // equal their size.
        const float x = -1 + 0.5F * static_cast<float>(i % 4);
        const float z = 2.9F - 0.45F * static_cast<float>(i / 4);
        draw_kit_parts(context, {box(PALETTE[i], {x, 0.36F, z}, {x + 0.5F, 0.42F, z + 0.45F})});
    }
    draw_front_dpad(context, 0.3F, -0.8F, 0.68F, 0.38F);
    // These two repeat colours 10 and 12 of the palette.
    draw_kit_parts(context, {
        button(rgb(255, 236, 39), {0.5F, 0.34F, 0.55F}, 0.2F),
        button(rgb(41, 173, 255), {1.05F, 0.34F, 0.82F}, 0.2F),
    });
}

void draw_scummvm(RenderContext& context) {
    constexpr uint32_t VERB = rgb(240, 210, 80);
    constexpr uint32_t TRUNK = rgb(120, 76, 40);
    constexpr uint32_t POINTER = rgb(250, 250, 250);
    draw_crt_monitor(context, rgb(72, 72, 82), rgb(90, 150, 210), 0, 0, 4, 3.2F);
    // The scene has two layers on the monitor's picture. The dark panel and the ground start at y
    // 0.42, and what stands before them starts at 0.46, where they end. The trunk begins at z
    // 1.45, below the ground's top at 1.55, so it looks rooted in it.
    draw_kit_parts(context, {
        box(rgb(16, 16, 20), {-1.36F, 0.42F, 0.64F}, {1.36F, 0.46F, 1.24F}),
        box(rgb(80, 170, 70), {-1.36F, 0.42F, 1.24F}, {1.36F, 0.46F, 1.55F}),
        box(TRUNK, {0.55F, 0.46F, 1.45F}, {0.75F, 0.5F, 2.45F}),
        box(TRUNK, {0.3F, 0.46F, 2.05F}, {1.05F, 0.5F, 2.2F}),
        box(TRUNK, {0.2F, 0.46F, 2.2F}, {0.35F, 0.5F, 2.4F}),
        box(TRUNK, {1, 0.46F, 2.2F}, {1.15F, 0.5F, 2.35F}),
        box(POINTER, {-0.7F, 0.46F, 1.75F}, {-0.6F, 0.5F, 2.25F}),
        box(POINTER, {-0.6F, 0.46F, 1.85F}, {-0.5F, 0.5F, 2.15F}),
        box(POINTER, {-0.5F, 0.46F, 1.95F}, {-0.4F, 0.5F, 2.05F}),
    });
    // Two rows of three verbs on the dark panel. The last ends at x -0.55 + 2 * 0.87 = 1.19 and z
    // 0.88 + 0.25 = 1.13, inside the panel's 1.36 and 1.24.
    draw_box_grid(context, box(VERB, {-1.2F, 0.46F, 0.75F}, {-0.55F, 0.5F, 0.88F}), {3, {0.87F, 0, 0}},
                  {2, {0, 0, 0.25F}});
}

void draw_tic(RenderContext& context) {
    constexpr uint32_t CASE = rgb(44, 48, 64);
    constexpr uint32_t BARS[] = {rgb(177, 62, 83),  rgb(239, 125, 87), rgb(255, 205, 117), rgb(167, 240, 112),
                                 rgb(56, 183, 100), rgb(65, 166, 246), rgb(59, 93, 201),   rgb(148, 176, 194)};
    draw_crt_monitor(context, CASE, rgb(26, 28, 44), -1, 0, 3.6F, 2.8F);
    // Eight bars of 0.26 make 2.08, so starting at minus half of that centres them. Another bar
    // would need a new start or width.
    float x = -1.04F;
    for (const uint32_t bar : BARS) {
        draw_kit_parts(context, {box(bar, {x, -0.58F, 0.75F}, {x + 0.26F, -0.54F, 2.1F})});
        x += 0.26F;
    }
    draw_keyboard(context, CASE, rgb(120, 130, 160), 3, 0, 1.2F, 4, 1.2F);
}

void draw_zxs(RenderContext& context) {
    draw_keyboard(context, rgb(30, 30, 34), rgb(152, 152, 162), 4, 0, 0, 5, 2.4F);
    // The four stripes touch and run from x 1.2 to 2.2 on the keyboard's front face, which lies at
    // y 1.2 because the keyboard is 2.4 deep around 0.
    float x = 1.2F;
    for (const uint32_t stripe : {RED, YELLOW, GREEN, BLUE}) {
        draw_kit_parts(context, {box(stripe, {x, 1.2F, 0}, {x + 0.25F, 1.26F, 0.45F})});
        x += 0.25F;
    }
}

// The text is the name a drawing is listed under; a new function has no effect until it has a line
// here.
constexpr ConsoleModel COMPUTERS[] = {
    {"amiga", draw_amiga},
    {"atarist", draw_atarist},
    {"c64", draw_c64},
    {"cpc", draw_cpc},
    {"dos", draw_dos},
    {"msx", draw_msx},
    {"pico", draw_pico},
    {"scummvm", draw_scummvm},
    {"tic", draw_tic},
    {"zxs", draw_zxs},
};

} // namespace

// Gives a view of the constant table without copying it; the view stays valid for the whole run.
std::span<const ConsoleModel> computer_models() { return COMPUTERS; }

} // namespace theme_consoles
