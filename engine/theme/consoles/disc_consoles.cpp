/*
 * Draws miniature consoles, each a fixed arrangement of boxes, balls and rounded slabs in the
 * model's own space: x runs across, y towards the front and z up from the ground at 0. The
 * functions send their parts straight to the render context and keep nothing between calls.
 * Machines with a common shape go through a shared routine and add their own parts. A constant
 * table pairs each function with a tag, and the accessor hands that table out.
 */
#include "engine/theme/consoles/kit.h"
#include "engine/theme/consoles/models.h"

using colour::rgb;
using theme_pellago::box;
using theme_pellago::chain;
using theme_pellago::draw_kit_parts;

namespace theme_consoles {

namespace {

// The neck starts at 1, just below the lid's top at 1.02, so that no gap shows. If
// draw_disc_top_console changes its height, the numbers here must follow by hand.
void draw_32x(RenderContext& context) {
    draw_disc_top_console(context, 0, 0, 4.6F);
    draw_kit_parts(context, {box(DECK, {-0.5F, -0.4F, 1}, {0.5F, 0.2F, 1.6F})});
    draw_rounded_slab(context, DARK, -1.5F, -1.1F, 1.6F, 1.5F, 0.6F, 1.95F, 0.45F);
    draw_rounded_slab(context, DECK, -1.25F, -0.9F, 1.95F, 1.25F, 0.4F, 2.2F, 0.35F);
    draw_kit_parts(context, {
        box(RED, {-0.9F, -0.4F, 2.2F}, {0.9F, -0.15F, 2.26F}),
        box(rgb(250, 220, 70), {-0.35F, 0.6F, 1.66F}, {0.35F, 0.66F, 1.88F}),
    });
}

// The yellow box starts at the front, y = 1.2, and runs out to y = 2. It is thinner than the dark
// slot around it, so it looks half inserted.
void draw_fds(RenderContext& context) {
    constexpr uint32_t TRIM = rgb(176, 34, 44);
    draw_kit_parts(context, {
        box(rgb(170, 32, 42), {-2.1F, -1.2F, 0}, {2.1F, 1.2F, 1.2F}),
        box(DARK, {-1.3F, 1.2F, 0.4F}, {1.3F, 1.26F, 0.75F}),
        box(YELLOW, {-1, 1.2F, 0.5F}, {1, 2, 0.62F}),
        button(LED_RED, {1.7F, 1.24F, 0.55F}, 0.08F),
        box(WHITE, {-1.2F, -1.1F, 1.2F}, {1.2F, 0.4F, 1.9F}),
        box(TRIM, {-1.2F, -1.1F, 1.9F}, {1.2F, -0.7F, 1.97F}),
        box(TRIM, {-0.7F, -0.35F, 1.9F}, {0.7F, 0, 1.97F}),
        box(TRIM, {-1.95F, -1, 1.2F}, {-1.35F, 0.3F, 1.42F}),
        box(TRIM, {1.35F, -1, 1.2F}, {1.95F, 0.3F, 1.42F}),
    });
    draw_top_dpad(context, DARK, 1.42F, -1.65F, -0.1F, 0.22F);
    draw_top_dpad(context, DARK, 1.42F, 1.65F, -0.1F, 0.22F);
}

void draw_md(RenderContext& context) {
    draw_disc_top_console(context, 0, 0, 4.6F);
    draw_three_button_pad(context);
}

void draw_neocd(RenderContext& context) {
    draw_kit_parts(context, {box(rgb(44, 44, 50), {-2.4F, -1.5F, 0}, {2.4F, 1.5F, 1})});
    // Both sides are 2.5 long and the radius is half of that, so the slab comes out as a round
    // lid.
    draw_rounded_slab(context, DECK, -1.85F, -1.35F, 1, 0.65F, 1.15F, 1.12F, 1.25F);
    draw_kit_parts(context, {
        box(GOLD, {1.1F, -1, 1}, {2.1F, -0.75F, 1.07F}),
        button(GOLD, {1.3F, 0.2F, 1.04F}, 0.15F),
        button(RED, {1.85F, 0.2F, 1.04F}, 0.15F),
        box(BLACK, {-2.4F, 1.5F, 0.4F}, {2.4F, 1.56F, 0.65F}),
    });
    // The base reaches 0.55 around its middle, so it begins at y = 1.85 and clears the console's
    // front at 1.56.
    draw_joystick(context, RED, 2.4F, 2.4F);
}

void draw_neogeo(RenderContext& context) {
    draw_kit_parts(context, {
        box(DARK, {-2.6F, -1.2F, 0}, {2.6F, 1.2F, 0.9F}),
        box(DECK, {-1.1F, -0.6F, 0.9F}, {1.1F, -0.1F, 0.97F}),
        box(GOLD, {-2.3F, 0.4F, 0.9F}, {-1.2F, 0.7F, 0.96F}),
        box(RED, {-2.6F, 1.2F, 0.4F}, {2.6F, 1.26F, 0.56F}),
        box(DARK, {-2, 1.8F, 0}, {2, 3.2F, 0.5F}),
        chain(STEEL, {-1.2F, 2.5F, 0.5F}, 0.08F, {-1.2F, 2.5F, 1.2F}, 0.08F),
        button(RED, {-1.2F, 2.5F, 1.35F}, 0.3F),
        button(RED, {0, 2.6F, 0.54F}, 0.17F),
        button(YELLOW, {0.45F, 2.5F, 0.54F}, 0.17F),
        button(GREEN, {0.9F, 2.45F, 0.54F}, 0.17F),
        button(BLUE, {1.35F, 2.45F, 0.54F}, 0.17F),
    });
}

// x is the middle and z the underside; the depth is fixed around y = 0. draw_pce puts it on the
// ground, draw_pcecd on top of its base.
void draw_small_white_console(RenderContext& context, float x, float z) {
    draw_kit_parts(context, {
        box(WHITE, {x - 1.2F, -1.1F, z}, {x + 1.2F, 1.1F, z + 0.8F}),
        box(DARK, {x - 1.2F, -1.1F, z + 0.8F}, {x + 1.2F, -0.5F, z + 0.87F}),
        box(rgb(240, 140, 50), {x - 1.2F, -0.2F, z + 0.8F}, {x + 1.2F, 0, z + 0.86F}),
        box(DARK, {x - 0.8F, 1.1F, z + 0.25F}, {x + 0.8F, 1.16F, z + 0.5F}),
        box(rgb(220, 200, 80), {x - 0.6F, 1.1F, z + 0.32F}, {x + 0.6F, 1.5F, z + 0.42F}),
    });
}

void draw_pce(RenderContext& context) {
    draw_small_white_console(context, 0, 0);
    draw_kit_parts(context, {
        box(WHITE, {0.6F, 1.8F, 0}, {2.2F, 2.5F, 0.2F}),
        button(DARK, {1.6F, 2.2F, 0.23F}, 0.1F),
        button(DARK, {1.9F, 2.1F, 0.23F}, 0.1F),
    });
    draw_top_dpad(context, DARK, 0.2F, 1, 2.15F, 0.22F);
}

void draw_pcecd(RenderContext& context) {
    draw_kit_parts(context, {
        box(DECK, {-2.4F, -1.5F, 0}, {2.4F, 1.5F, 1}),
        box(DARK, {-2.4F, 1.5F, 0.35F}, {2.4F, 1.56F, 0.65F}),
        button(LED_GREEN, {2, 1.6F, 0.5F}, 0.09F),
    });
    // Round, with sides of 2.1. It begins at 0.15, just clear of the white console, which spans
    // -2.4 to 0.
    draw_rounded_slab(context, rgb(98, 98, 106), 0.15F, -1.1F, 1, 2.25F, 1, 1.12F, 1.05F);
    draw_small_white_console(context, -1.2F, 1);
}

void draw_ps(RenderContext& context) {
    constexpr uint32_t BODY = rgb(204, 204, 206);
    constexpr uint32_t GREY = rgb(150, 150, 156);
    draw_kit_parts(context, {box(BODY, {-2.3F, -1.5F, 0}, {2.3F, 1.5F, 0.8F})});
    draw_rounded_slab(context, rgb(184, 184, 188), -1.15F, -1.25F, 0.8F, 1.15F, 1.05F, 0.92F, 1.15F);
    // Lid and hub are both circles around x = 0, y = -0.1, so they have to move together.
    draw_rounded_slab(context, GREY, -0.3F, -0.4F, 0.92F, 0.3F, 0.2F, 0.98F, 0.3F);
    draw_kit_parts(context, {
        box(RED, {1.5F, -1.1F, 0.8F}, {1.7F, -0.9F, 0.86F}),
        box(YELLOW, {1.7F, -1.1F, 0.8F}, {1.9F, -0.9F, 0.86F}),
        box(GREEN, {1.5F, -0.9F, 0.8F}, {1.7F, -0.7F, 0.86F}),
        box(BLUE, {1.7F, -0.9F, 0.8F}, {1.9F, -0.7F, 0.86F}),
        button(GREY, {-1.8F, 0.9F, 0.83F}, 0.2F),
        button(GREY, {1.8F, 0.9F, 0.83F}, 0.2F),
        button(GREY, {1.8F, 0.3F, 0.83F}, 0.14F),
        box(GREY, {0, 1.5F, 0.15F}, {0.8F, 1.75F, 0.5F}),
    });
    draw_grip_pad(context);
}

void draw_segacd(RenderContext& context) {
    draw_kit_parts(context, {
        box(DARK, {-2.4F, -1.4F, 0}, {2.4F, 1.4F, 1.3F}),
        box(DECK, {-2.4F, 1.4F, 0.45F}, {2.4F, 1.46F, 0.85F}),
        button(LED_RED, {-2, 1.5F, 0.65F}, 0.09F),
        button(LED_GREEN, {-1.65F, 1.5F, 0.65F}, 0.09F),
    });
    // Its depth of 2.6, shifted by -0.1, spans -1.4 to 1.2: flush with the base at the back and
    // 0.2 short of it in front.
    draw_disc_top_console(context, -0.1F, 1.3F, 4.4F);
}

// The drawing functions are local to this file, so a model can be reached from outside only
// through its row here.
constexpr ConsoleModel DISC_CONSOLES[] = {
    {"32X", draw_32x},
    {"fds", draw_fds},
    {"md", draw_md},
    {"neocd", draw_neocd},
    {"neogeo", draw_neogeo},
    {"pce", draw_pce},
    {"pcecd", draw_pcecd},
    {"ps", draw_ps},
    {"segacd", draw_segacd},
};

} // namespace

// The span points to static storage and stays valid for the whole run; its length follows the
// number of rows.
std::span<const ConsoleModel> disc_console_models() { return DISC_CONSOLES; }

} // namespace theme_consoles
