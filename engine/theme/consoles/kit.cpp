/*
 * Turns sizes and colours into the boxes, chains and balls of which the miniature consoles are
 * made. Rounded outlines are approximated by stacks of thin boxes, and one shared routine works
 * out the strips for both upright panels and flat slabs. Larger pieces call the smaller ones: a
 * handheld adds a screen picture and a d-pad to its case. Everything is drawn at once and nothing
 * is stored, so callers must line up neighbouring parts by their coordinates.
 */
#include "engine/theme/consoles/kit.h"

#include <algorithm>
#include <cmath>

using colour::rgb;
using theme_pellago::box;
using theme_pellago::chain;
using theme_pellago::draw_kit_box;
using theme_pellago::draw_kit_parts;
using theme_pellago::KitPart;

namespace theme_consoles {

// --- Shapes ---

void draw_box_grid(RenderContext& context, const KitPart& first, Row across, Row along) {
    // Only the colour, start and end of the first part are used, and the copies are always boxes.
    // With the default for along there is one row without offset; a count of zero or less draws
    // nothing.
    for (int row = 0; row < along.count; ++row) {
        for (int column = 0; column < across.count; ++column) {
            const Vec3 offset = across.step * static_cast<float>(column) + along.step * static_cast<float>(row);
            draw_kit_parts(context, {box(first.colour, first.start + offset, first.end + offset)});
        }
    }
}

namespace {

// Fills a rectangle with rounded corners with strips across it: draw(left, right, near edge, far edge).
template <class DrawStrip>
void draw_rounded(float x0, float x1, float low, float high, float radius, DrawStrip draw) {
    // The radius is cut to half the shorter side, so opposite corners can't overlap. A square
    // whose radius is half its side becomes a circle, and its middle strip then has no height.
    const float corner = std::fmin(std::fmin(radius, (x1 - x0) / 2), (high - low) / 2);
    draw(x0, x1, low + corner, high - corner);
    // Strips are at most about 0.07 high: a corner of 0.45 gives 6.43, rounded up to 7 strips of
    // 0.064. The minimum of 1 avoids a division by zero below when the corner is 0.
    const int strips = std::max(1, num::to_i32(std::ceil(corner / 0.07F)));
    const float height = corner / static_cast<float>(strips);
    for (int i = 0; i < strips; ++i) {
        const auto step = static_cast<float>(i);
        // Distance from the strip's middle to the level of the corner circle's centre. The
        // circle's half-width there gives the inset. With a corner of 0.45, the outermost strip
        // has up = 0.418 and inset = 0.283, the innermost 0.032 and 0.001.
        const float up = corner - height * (step + 0.5F);
        const float inset = corner - std::sqrt(std::fmax(0.0F, corner * corner - up * up));
        draw(x0 + inset, x1 - inset, low + height * step, low + height * (step + 1));
        // The same strip mirrored at the far edge; the inset is equal because both ends share one
        // radius.
        draw(x0 + inset, x1 - inset, high - height * (step + 1), high - height * step);
    }
}

} // namespace

void draw_rounded_panel(RenderContext& context, uint32_t colour, float x0, float y0, float z0, float x1, float y1,
                        float z1, float radius) {
    // The strips are stacked along z, and each one has the full thickness from y0 to y1.
    draw_rounded(x0, x1, z0, z1, radius, [&](float left, float right, float bottom, float top) {
        draw_kit_box(context, colour, left, y0, bottom, right, y1, top);
    });
}

void draw_rounded_slab(RenderContext& context, uint32_t colour, float x0, float y0, float z0, float x1, float y1,
                       float z1, float radius) {
    // Here the strips follow one another along y, and each has the full height from z0 to z1.
    draw_rounded(x0, x1, y0, y1, radius, [&](float left, float right, float back, float front) {
        draw_kit_box(context, colour, left, back, z0, right, front, z1);
    });
}

void draw_screen_picture(RenderContext& context, float y, float half_width, float bottom, float top) {
    const float height = top - bottom;
    // The land's front is 0.01 before the sky's, so it covers the lower third. The sun is a ball
    // and stands out further, by a tenth of the picture's height beyond its centre at y + 0.05.
    draw_kit_parts(context, {
        box(rgb(100, 170, 236), {-half_width, y, bottom}, {half_width, y + 0.06F, top}),
        box(rgb(90, 180, 80), {-half_width, y + 0.01F, bottom}, {half_width, y + 0.07F, bottom + 0.33F * height}),
        button(rgb(255, 220, 80), {0.6F * half_width, y + 0.05F, top - 0.22F * height}, 0.1F * height),
    });
}

// --- Controls ---

void draw_front_dpad(RenderContext& context, float y, float x, float z, float arm) {
    // Each bar is about a third as thick as the cross is wide from middle to tip. The bars overlap
    // in the centre at equal depth, which doesn't show because they have one colour.
    const float half = 0.33F * arm;
    draw_kit_parts(context, {
        box(DARK, {x - arm, y, z - half}, {x + arm, y + 0.06F, z + half}),
        box(DARK, {x - half, y, z - arm}, {x + half, y + 0.06F, z + arm}),
    });
}

void draw_top_dpad(RenderContext& context, uint32_t colour, float z, float x, float y, float arm) {
    const float half = 0.33F * arm;
    draw_kit_parts(context, {
        box(colour, {x - arm, y - half, z}, {x + arm, y + half, z + 0.07F}),
        box(colour, {x - half, y - arm, z}, {x + half, y + arm, z + 0.07F}),
    });
}

void draw_joystick(RenderContext& context, uint32_t knob, float x, float y) {
    // The ball's lower end is at 1.06, below the shaft's end at 1.2, so the two join without a
    // gap.
    draw_kit_parts(context, {
        box(DARK, {x - 0.55F, y - 0.55F, 0}, {x + 0.55F, y + 0.55F, 0.35F}),
        chain(STEEL, {x, y, 0.35F}, 0.08F, {x, y, 1.2F}, 0.08F),
        button(knob, {x, y, 1.3F}, 0.24F),
        button(RED, {x + 0.35F, y + 0.35F, 0.42F}, 0.1F),
    });
}

void draw_three_button_pad(RenderContext& context) {
    // The place is fixed: the pad starts at y = 2.25, so a console used with it must end before
    // that. The two grips overlap this slab and share its height, which makes them read as one
    // body.
    draw_rounded_slab(context, DARK, -0.7F, 2.25F, 0, 1.7F, 3.05F, 0.26F, 0.38F);
    draw_rounded_slab(context, DARK, -0.75F, 2.7F, 0, 0.1F, 3.35F, 0.26F, 0.3F);
    draw_rounded_slab(context, DARK, 0.9F, 2.7F, 0, 1.75F, 3.35F, 0.26F, 0.3F);
    draw_top_dpad(context, BUTTON_GREY, 0.26F, -0.3F, 2.65F, 0.22F);
    draw_kit_parts(context, {
        button(BUTTON_GREY, {0.85F, 2.75F, 0.32F}, 0.1F),
        button(BUTTON_GREY, {1.12F, 2.67F, 0.32F}, 0.1F),
        button(BUTTON_GREY, {1.39F, 2.59F, 0.32F}, 0.1F),
    });
}

void draw_grip_pad(RenderContext& context) {
    // Body and grips overlap at one height of 0.25, and the d-pad starts from that same level.
    draw_rounded_slab(context, LIGHT_GREY, -0.7F, 2.25F, 0, 1.5F, 2.95F, 0.25F, 0.3F);
    draw_rounded_slab(context, LIGHT_GREY, -0.7F, 2.4F, 0, -0.1F, 3.45F, 0.25F, 0.28F);
    draw_rounded_slab(context, LIGHT_GREY, 0.9F, 2.4F, 0, 1.5F, 3.45F, 0.25F, 0.28F);
    draw_top_dpad(context, BUTTON_GREY, 0.25F, -0.35F, 2.6F, 0.18F);
    draw_kit_parts(context, {
        button(rgb(60, 190, 120), {1.15F, 2.42F, 0.33F}, 0.08F),
        button(rgb(230, 70, 70), {1.33F, 2.6F, 0.33F}, 0.08F),
        button(rgb(230, 120, 200), {0.97F, 2.6F, 0.33F}, 0.08F),
        button(rgb(90, 150, 230), {1.15F, 2.78F, 0.33F}, 0.08F),
    });
}

// --- Consoles ---

void draw_cartridge(RenderContext& context, uint32_t body, uint32_t label, float x, float y, float z, float width,
                    float height) {
    // x and y give the middle and z the underside. The label lies on the front face and covers 76%
    // of the width.
    draw_kit_parts(context, {
        box(body, {x - width / 2, y - 0.15F, z}, {x + width / 2, y + 0.15F, z + height}),
        box(label, {x - 0.38F * width, y + 0.15F, z + 0.25F * height},
            {x + 0.38F * width, y + 0.21F, z + 0.85F * height}),
    });
}

void draw_cart_console(RenderContext& context, float y, float z, float width) {
    constexpr uint32_t SLIDER = rgb(130, 118, 166);
    const float top = z + 0.9F;
    // Only the case, the sliders and the light follow the width; the raised deck and its slot keep
    // their size.
    draw_kit_parts(context, {
        box(rgb(200, 200, 208), {-width / 2, y - 1.3F, z}, {width / 2, y + 1.3F, top}),
        box(rgb(158, 158, 172), {-1, y - 0.6F, top}, {1, y + 0.4F, z + 1.1F}),
        box(DECK, {-0.75F, y - 0.3F, z + 1.1F}, {0.75F, y + 0.05F, z + 1.17F}),
        box(SLIDER, {-0.45F * width, y + 0.4F, top}, {-0.3F * width, y + 0.8F, z + 0.97F}),
        box(SLIDER, {0.3F * width, y + 0.4F, top}, {0.45F * width, y + 0.8F, z + 0.97F}),
        button(RED, {-0.42F * width, y + 1.3F, z + 0.5F}, 0.07F),
    });
}

void draw_disc_top_console(RenderContext& context, float y, float z, float width) {
    const float top = z + 0.9F;
    draw_kit_box(context, DARK, -width / 2, y - 1.3F, z, width / 2, y + 1.3F, top);
    // A circle of fixed size, 2.3 across, whatever the width. At a width of 4.4 the gold label
    // still ends at x = -1.232, outside the lid's edge at -1.15.
    draw_rounded_slab(context, DECK, -1.15F, y - 1.25F, top, 1.15F, y + 1.05F, z + 1.02F, 1.15F);
    draw_kit_parts(context, {
        box(BLACK, {-0.7F, y - 0.35F, z + 1.05F}, {0.7F, y + 0.1F, z + 1.12F}),
        box(GOLD, {-0.45F * width, y - 1.1F, top}, {-0.28F * width, y - 0.95F, z + 0.97F}),
        button(RED, {0.38F * width, y + 1.3F, z + 0.5F}, 0.08F),
    });
}

void draw_upright_handheld(RenderContext& context, const UprightHandheld& look) {
    const float w = look.width;
    const float h = look.height;
    draw_kit_parts(context, {
        box(look.body, {-w / 2, -0.3F, 0}, {w / 2, 0.3F, h}),
        box(look.bezel, {-0.4F * w, 0.3F, 0.52F * h}, {0.4F * w, 0.36F, 0.94F * h}),
    });
    // Both kinds of screen fill the same rectangle on the bezel's front at 0.36, so the parts
    // around them need no second layout.
    if (look.colour_screen) {
        draw_screen_picture(context, 0.36F, 0.27F * w, 0.58F * h, 0.88F * h);
    } else {
        draw_kit_box(context, look.screen, -0.27F * w, 0.36F, 0.58F * h, 0.27F * w, 0.42F, 0.88F * h);
    }
    // At -0.34 of the width the light falls between the screen's edge at -0.27 and the bezel's at
    // -0.4.
    draw_kit_parts(context, {button(LED_RED, {-0.34F * w, 0.36F, 0.8F * h}, 0.06F)});
    draw_front_dpad(context, 0.3F, -0.22F * w, 0.34F * h, 0.13F * w);
    draw_kit_parts(context, {
        button(look.buttons, {0.16F * w, 0.36F, 0.32F * h}, 0.07F * w),
        button(look.buttons, {0.32F * w, 0.36F, 0.38F * h}, 0.07F * w),
        box(BUTTON_GREY, {-0.14F * w, 0.3F, 0.16F * h}, {-0.02F * w, 0.36F, 0.19F * h}),
        box(BUTTON_GREY, {0.02F * w, 0.3F, 0.16F * h}, {0.14F * w, 0.36F, 0.19F * h}),
    });
    // Three ribs with a fixed distance. For a width of 2.4 they start at 0.528, 0.668 and 0.808,
    // and the last ends at 0.858, well inside the case's edge at 1.2.
    const float speaker = 0.22F * w;
    draw_box_grid(context, box(rgb(120, 120, 120), {speaker, 0.3F, 0.05F * h}, {speaker + 0.05F, 0.36F, 0.16F * h}),
                  {3, {0.14F, 0, 0}});
}

void draw_landscape_handheld(RenderContext& context, const LandscapeHandheld& look) {
    const float w = look.width;
    const float h = look.height;
    draw_rounded_panel(context, look.body, -w / 2, -0.3F, 0, w / 2, 0.3F, h, look.radius);
    draw_kit_box(context, look.bezel, -0.27F * w, 0.3F, 0.12F * h, 0.27F * w, 0.36F, 0.9F * h);
    draw_screen_picture(context, 0.36F, 0.2F * w, 0.2F * h, 0.82F * h);
    // The d-pad's middle is 0.11 of the width from the bezel and 0.12 from the case's edge, so its
    // arm of 0.14 times the height must stay below that. For 4.8 by 2.4 it is 0.336 against 0.528.
    draw_front_dpad(context, 0.3F, -0.38F * w, 0.5F * h, 0.14F * h);
    draw_kit_parts(context, {
        button(look.buttons, {0.34F * w, 0.36F, 0.42F * h}, 0.07F * h),
        button(look.buttons, {0.42F * w, 0.36F, 0.56F * h}, 0.07F * h),
    });
}

// These numbers belong to the dark frame in draw_nds: its front is at y = -0.09, and the picture
// stays inside its borders.
void draw_upper_screen_picture(RenderContext& context) { draw_screen_picture(context, -0.09F, 1.15F, 0.5F, 2.15F); }

// --- Machines ---

void draw_arcade_cabinet(RenderContext& context, uint32_t body, uint32_t marquee, uint32_t knob) {
    draw_kit_parts(context, {
        box(body, {-1.3F, -1, 0}, {1.3F, 0.8F, 5.6F}),
        box(marquee, {-1.1F, 0.8F, 4.6F}, {1.1F, 0.86F, 5.4F}),
        box(DARK, {-1.1F, 0.8F, 2.6F}, {1.1F, 0.86F, 4.4F}),
    });
    // The picture lies on the dark panel's front at 0.86 and leaves a border of 0.2 on every side.
    draw_screen_picture(context, 0.86F, 0.9F, 2.8F, 4.2F);
    draw_kit_parts(context, {
        box(colour::scaled(body, 0.9F), {-1.3F, 0.8F, 2}, {1.3F, 1.6F, 2.4F}),
        chain(STEEL, {-0.6F, 1.2F, 2.4F}, 0.07F, {-0.6F, 1.2F, 2.9F}, 0.07F),
        button(knob, {-0.6F, 1.2F, 3}, 0.2F),
        button(rgb(240, 220, 80), {0.1F, 1.2F, 2.45F}, 0.11F),
        button(rgb(90, 170, 240), {0.45F, 1.2F, 2.45F}, 0.11F),
        button(rgb(90, 220, 120), {0.8F, 1.2F, 2.45F}, 0.11F),
        box(colour::scaled(body, 0.6F), {-0.4F, 0.8F, 0.6F}, {0.4F, 0.86F, 1.4F}),
        box(rgb(255, 200, 80), {-0.25F, 0.86F, 0.9F}, {-0.15F, 0.92F, 1.2F}),
        box(rgb(255, 200, 80), {0.15F, 0.86F, 0.9F}, {0.25F, 0.92F, 1.2F}),
    });
}

void draw_crt_monitor(RenderContext& context, uint32_t body, uint32_t screen, float y, float z, float width,
                      float height) {
    const float w = width;
    const float h = height;
    // The case reaches further back than forward: for a width of 2 it spans y - 0.8 to y + 0.3.
    // Frame and screen add 0.12 in front.
    draw_kit_parts(context, {
        box(body, {-w / 2, y - 0.4F * w, z}, {w / 2, y + 0.3F, z + h}),
        box(colour::scaled(body, 0.6F), {-0.4F * w, y + 0.3F, z + 0.15F * h}, {0.4F * w, y + 0.36F, z + 0.88F * h}),
        box(screen, {-0.34F * w, y + 0.36F, z + 0.2F * h}, {0.34F * w, y + 0.42F, z + 0.82F * h}),
    });
}

void draw_keyboard(RenderContext& context, uint32_t body, uint32_t keys, int rows, float centre_x, float centre_y,
                   float width, float depth) {
    const float left = centre_x - width / 2;
    const float back = centre_y - depth / 2;
    const float right = centre_x + width / 2;
    const float front = centre_y + depth / 2;
    draw_kit_box(context, body, left, back, 0, right, front, 0.45F);

    // Any other number, zero and negative ones included, becomes 5 rows.
    const int key_rows = rows == 3 || rows == 4 ? rows : 5;
    // A key and its gap take 0.32, and one place is given up for the margins. A width of 3.9 gives
    // 11 keys, and the last ends 3.64 from the left edge, or 3.74 in a shifted row, inside the
    // limit of 3.8.
    const int row_keys = num::to_i32(width / 0.32F) - 1;
    for (int row = 0; row < key_rows; ++row) {
        const float y = back + 0.2F + 0.3F * static_cast<float>(row);
        // A row that would reach the front edge ends the keyboard. With a depth of 1.2 the rows
        // end at 0.42, 0.72 and 1.02 from the back, and a fourth at 1.32 isn't drawn.
        if (!(y + 0.22F < front)) break;
        // Odd rows move right by 0.1 to stagger the keys.
        const float shift = row % 2 == 1 ? 0.1F : 0.0F;
        for (int key = 0; key < row_keys; ++key) {
            const float x = left + 0.2F + 0.32F * static_cast<float>(key) + shift;
            // Keeps 0.1 free at the right edge, also for the shifted rows.
            if (!(x + 0.24F < right - 0.1F)) break;
            draw_kit_box(context, keys, x, y, 0.45F, x + 0.24F, y + 0.22F, 0.52F);
        }
    }
}

} // namespace theme_consoles
