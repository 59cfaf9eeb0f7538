/*
 * Builds small models out of the kit's boxes, balls and chains. draw_hero_prop looks up the drawer
 * for a kind in a table and hands it the accent colour and the variant; a drawer then issues its
 * parts in fixed coordinates, with z up and the front toward +y, and keeps nothing afterwards.
 * Signs and labels are thin parts that begin where the body's front ends, so they stay visible
 * before it. Round outlines come from two helpers, one that stacks strips into a disc and one that
 * places parts on an upright circle.
 */
#include "engine/theme/pellago/hero_props.h"

#include "engine/base/table.h"
#include "engine/render/colour.h"
#include "engine/theme/pellago/kit.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <string_view>

namespace theme_pellago {

namespace {

using colour::rgb;
using enum BallFinish;

// Colours that more than one prop uses. They are packed by colour::rgb, like the accent, and not
// by colour::pixel.
constexpr uint32_t RED = rgb(222, 60, 66);
constexpr uint32_t OFF_WHITE = rgb(240, 238, 232);
constexpr uint32_t NEAR_BLACK = rgb(44, 42, 50);
constexpr uint32_t STEEL = rgb(176, 180, 192);
constexpr uint32_t GOLD = rgb(232, 182, 64);
constexpr uint32_t GOLDEN_YELLOW = rgb(255, 206, 60);
constexpr uint32_t BUTTON_YELLOW = rgb(250, 210, 70);

// What the caller can change about a prop. Only the battery reads `variant`; the drawers that
// leave this parameter unnamed have fixed colours.
struct PropLook {
    uint32_t accent = 0;
    uint8_t variant = 0;
};

// --- Shapes ---

// A flat disc made of 2 * `strips` boxes.
void draw_strip_disc(RenderContext& context, uint32_t colour, float x, float y, float radius, int strips, float z0,
                     float z1) {
    // A box without depth along y that gives the disc its full width in the middle. The strips
    // beside it are a little narrower, since each takes its width at its own centre line.
    draw_kit_box(context, colour, x - radius, y, z0, x + radius, y, z1);
    const auto count = static_cast<float>(strips);
    for (int strip = 0; strip < strips; ++strip) {
        const auto i = static_cast<float>(strip);
        const float from_centre = radius - (i + 0.5F) * radius / count;
        // fmax keeps rounding from putting a negative number under the root.
        const float half = std::sqrt(std::fmax(radius * radius - from_centre * from_centre, 0.0F));
        const float outer = i * radius / count;
        const float inner = (i + 1) * radius / count;
        draw_kit_box(context, colour, x - half, y - radius + outer, z0, x + half, y - radius + inner, z1);
        draw_kit_box(context, colour, x - half, y + radius - inner, z0, x + half, y + radius - outer, z1);
    }
}

// The point of an upright circle.
Vec3 on_circle(Vec3 centre, float radius, float angle) {
    // Angles are in radians: 0 points along +x, a quarter turn points up. y stays that of the
    // centre, so the circle faces the front.
    return {centre.x + radius * std::cos(angle), centre.y, centre.z + radius * std::sin(angle)};
}

// --- The menu's tabs ---

void draw_heart(RenderContext& context, const PropLook&) {
    // The heart from top to bottom, one character for a cell. All rows must have nine characters,
    // because column_x centres on that width.
    constexpr std::string_view ROWS[] = {".XX...XX.", "XXXX.XXXX", "XXXXXXXXX", "XXXXXXXXX",
                                         ".XXXXXXX.", "..XXXXX..", "...XXX...", "....X...."};
    constexpr float CELL = 0.46F;
    constexpr uint32_t SHINE = rgb(255, 214, 214);
    // The left edge of a column, or the right edge of the one before it; 4.5 is half the row,
    // which puts the heart's middle at x = 0.
    const auto column_x = [](size_t column) { return (static_cast<float>(column) - 4.5F) * CELL; };
    // Eight rows, so seven lie below the first; the last one ends up at z = 0.
    float rows_below = 7;
    for (const std::string_view row : ROWS) {
        const float z = rows_below-- * CELL;
        // Each run of X becomes one box. In ".XX...XX." the first run has start 1 and end 3 and
        // reaches from -1.61 to -0.69. When no X is left, find returns npos, which is not below
        // the size, and the loop ends.
        for (size_t start = row.find('X'); start < row.size();) {
            // A run that touches the end of the row has no dot after it; min turns npos into the
            // row's length, as in "XXXXXXXXX", where the end is 9.
            const size_t end = std::min(row.find('.', start), row.size());
            draw_kit_box(context, RED, column_x(start), -0.35F, z, column_x(end), 0.35F, z + CELL);
            start = row.find('X', end);
        }
    }
    // Two steps of light that meet at a corner, just before the front at y = 0.35.
    draw_kit_parts(context, {
        box(SHINE, {-1.242F, 0.35F, 2.576F}, {-0.828F, 0.4F, 2.99F}),
        box(SHINE, {-1.656F, 0.35F, 2.162F}, {-1.242F, 0.4F, 2.576F}),
    });
}

void draw_gamepad(RenderContext& context, const PropLook& look) {
    constexpr uint32_t BODY = rgb(206, 206, 214);
    constexpr uint32_t SHOULDER = rgb(150, 150, 162);
    draw_kit_parts(context, {box(BODY, {-1.2F, -0.75F, 0}, {1.2F, 0.75F, 0.55F})});
    // The discs at both ends round off the body and widen it to 2.25 on each side. They share its
    // height, so the top stays level.
    draw_strip_disc(context, BODY, -1.25F, 0, 1, 15, 0, 0.55F);
    draw_strip_disc(context, BODY, 1.25F, 0, 1, 15, 0, 0.55F);
    draw_kit_parts(context, {
        box(SHOULDER, {-1.9F, -1.05F, 0.25F}, {-0.6F, -0.8F, 0.55F}),
        box(SHOULDER, {0.6F, -1.05F, 0.25F}, {1.9F, -0.8F, 0.55F}),
    });
    // A plate 0.04 thick on the right grip; the buttons start at its top, 0.59.
    draw_strip_disc(context, rgb(168, 168, 182), 1.25F, 0, 0.8F, 12, 0.55F, 0.59F);
    // Two crossed bars, both centred on the left grip at x = -1.25.
    draw_kit_parts(context, {
        box(NEAR_BLACK, {-1.8F, -0.17F, 0.55F}, {-0.7F, 0.17F, 0.75F}),
        box(NEAR_BLACK, {-1.42F, -0.55F, 0.55F}, {-1.08F, 0.55F, 0.75F}),
    });
    const auto button = [&](uint32_t colour, float x, float y) {
        draw_strip_disc(context, colour, x, y, 0.24F, 4, 0.59F, 0.75F);
    };
    // The four buttons lie 0.48 from the grip's centre; the blue one is at the back and the yellow
    // one in front.
    button(rgb(80, 110, 220), 1.25F, -0.48F);
    button(RED, 1.73F, 0);
    button(rgb(60, 170, 90), 0.77F, 0);
    button(rgb(250, 200, 60), 1.25F, 0.48F);
    draw_kit_parts(context, {
        box(look.accent, {-0.45F, 0.05F, 0.55F}, {-0.1F, 0.22F, 0.62F}),
        box(look.accent, {0.1F, 0.05F, 0.55F}, {0.45F, 0.22F, 0.62F}),
    });
}

void draw_alarm_clock(RenderContext& context, const PropLook& look) {
    // The layers step toward the viewer: case to 0.6, face to 0.64, hands to 0.66. Both hands
    // start from the same corner near the middle. The feet reach below z = 0.
    draw_kit_parts(context, {
        box(look.accent, {-1.3F, -0.6F, 0}, {1.3F, 0.6F, 2.4F}),
        box(OFF_WHITE, {-1, 0.6F, 0.3F}, {1, 0.64F, 2.1F}),
        box(NEAR_BLACK, {-0.08F, 0.64F, 1.1F}, {0.08F, 0.66F, 1.95F}),
        box(NEAR_BLACK, {-0.08F, 0.64F, 1.1F}, {0.75F, 0.66F, 1.25F}),
        ball(GOLD, {-0.9F, 0, 2.7F}, 0.45F, Gloss),
        ball(GOLD, {0.9F, 0, 2.7F}, 0.45F, Gloss),
        ball(NEAR_BLACK, {-0.9F, 0.3F, -0.05F}, 0.2F),
        ball(NEAR_BLACK, {0.9F, 0.3F, -0.05F}, 0.2F),
    });
}

void draw_app_tiles(RenderContext& context, const PropLook& look) {
    draw_kit_parts(context, {
        box(look.accent, {-1.65F, -1.65F, 0}, {-0.15F, -0.15F, 0.9F}),
        box(BUTTON_YELLOW, {0.15F, -1.65F, 0}, {1.65F, -0.15F, 1.2F}),
        box(rgb(80, 200, 120), {-1.65F, 0.15F, 0}, {-0.15F, 1.65F, 0.9F}),
        box(rgb(90, 150, 236), {0.15F, 0.15F, 0}, {1.65F, 1.65F, 1.2F}),
    });
}

void draw_joystick(RenderContext& context, const PropLook& look) {
    // The knob reaches down to 1.88 and so swallows the end of the stick at 2.2. The buttons are
    // sunk into the base, with their centres 0.1 above its top.
    draw_kit_parts(context, {
        box(NEAR_BLACK, {-1.7F, -1.1F, 0}, {1.7F, 1.1F, 0.7F}),
        chain(rgb(190, 190, 200), {-0.5F, 0, 0.7F}, 0.14F, {-0.5F, 0, 2.2F}, 0.14F),
        ball(look.accent, {-0.5F, 0, 2.5F}, 0.62F, Gloss),
        ball(RED, {0.8F, 0.4F, 0.8F}, 0.28F, Gloss),
        ball(BUTTON_YELLOW, {1.3F, -0.2F, 0.8F}, 0.28F, Gloss),
    });
}

// --- States and settings ---

void draw_battery(RenderContext& context, const PropLook& look) {
    draw_kit_parts(context, {
        box(rgb(226, 226, 232), {-2, -0.7F, 0}, {1.8F, 0.7F, 1.4F}),
        box(rgb(150, 150, 160), {1.8F, -0.35F, 0.35F}, {2.2F, 0.35F, 1.05F}),
    });
    // An empty battery is the bare shell.
    if (look.variant == 0) return;
    // Charges above 4 count as 4, which ends the bar exactly at the shell's end: -2 + 0.95 * 4 =
    // 1.8.
    const auto charge = static_cast<float>(std::min<uint8_t>(look.variant, 4));
    const uint32_t colour = look.variant == 1 ? RED : rgb(90, 210, 110);
    // The bar is slightly larger than the shell on its sides, so it wraps the charged part and
    // isn't hidden inside. Charge 2 covers the shell up to x = -0.1, about half; charge 1 stops at
    // -1.05 and is red.
    draw_kit_parts(context, {box(colour, {-2.08F, -0.8F, -0.06F}, {-2 + 0.95F * charge, 0.8F, 1.48F})});
}

void draw_lightning(RenderContext& context, const PropLook&) {
    constexpr uint32_t YELLOW = rgb(255, 214, 60);
    // The three boxes shift sideways from top to bottom to form the zigzag. Their heights overlap,
    // 1.2 to 1.4 and 0.9 to 1, so the bolt has no gaps.
    draw_kit_parts(context, {
        box(YELLOW, {0, -0.3F, 1.2F}, {0.9F, 0.3F, 2.6F}),
        box(YELLOW, {-0.6F, -0.3F, 0.9F}, {0.6F, 0.3F, 1.4F}),
        box(YELLOW, {-0.8F, -0.3F, -0.4F}, {0.1F, 0.3F, 1}),
    });
}

void draw_folder(RenderContext& context, const PropLook&) {
    draw_kit_parts(context, {
        box(rgb(244, 190, 60), {-1.9F, -1.2F, 0}, {1.9F, 1.2F, 1.9F}),
        box(rgb(222, 166, 44), {-1.9F, -1.2F, 1.9F}, {-0.4F, 1.2F, 2.2F}),
        box(rgb(255, 226, 130), {-1.7F, 1.2F, 1.3F}, {1.7F, 1.24F, 1.5F}),
    });
}

void draw_sun(RenderContext& context, const PropLook&) {
    constexpr Vec3 CENTRE = {0, 0, 1};
    draw_kit_parts(context, {ball(GOLDEN_YELLOW, CENTRE, 1.1F, Gloss)});
    // 0.785 is about an eighth of a turn, so eight balls close the ring. They begin 1.58 from the
    // centre, clear of the sun's 1.1.
    for (float k = 0; k < 8; ++k) {
        draw_kit_parts(context, {ball(rgb(255, 160, 50), on_circle(CENTRE, 1.9F, 0.785F * k), 0.32F)});
    }
}

void draw_info(RenderContext& context, const PropLook&) {
    // The sign's front is at y = 1.5, as far as the ball bulges, so its curve can't swallow the
    // strokes.
    draw_kit_parts(context, {
        ball(rgb(70, 140, 230), {0, 0, 1.2F}, 1.5F, Gloss),
        box(OFF_WHITE, {-0.2F, 1.3F, 0.3F}, {0.2F, 1.5F, 1.5F}),
        box(OFF_WHITE, {-0.2F, 1.3F, 1.8F}, {0.2F, 1.5F, 2.1F}),
    });
}

void draw_key(RenderContext& context, const PropLook&) {
    draw_kit_parts(context, {
        ball(GOLD, {-1.2F, 0, 1.2F}, 0.8F, Gloss),
        ball(rgb(120, 90, 40), {-1.2F, 0.2F, 1.2F}, 0.35F),
        box(GOLD, {-0.5F, -0.2F, 1}, {2, 0.2F, 1.4F}),
        box(GOLD, {1.3F, -0.2F, 0.5F}, {1.6F, 0.2F, 1}),
        box(GOLD, {1.8F, -0.2F, 0.6F}, {2, 0.2F, 1}),
    });
}

void draw_globe(RenderContext& context, const PropLook&) {
    constexpr uint32_t LAND = rgb(90, 190, 100);
    // Each patch of land is a ball whose centre lies inside the globe and which sticks out by 0.2
    // to 0.3; only that cap is seen.
    draw_kit_parts(context, {
        ball(rgb(70, 140, 220), {0, 0, 1.4F}, 1.5F, Gloss),
        ball(LAND, {-0.6F, 0.9F, 1.9F}, 0.6F),
        ball(LAND, {0.5F, 0.9F, 1}, 0.7F),
        ball(LAND, {-0.2F, 0.9F, 0.5F}, 0.45F),
    });
}

void draw_circular_arrow(RenderContext& context, const PropLook& look) {
    // Nine balls from 0.6 to 5.4 radians leave the ring open around angle 0. The two boxes below
    // form the arrow's head at the upper end of that gap.
    for (float k = 1; k <= 9; ++k) {
        draw_kit_parts(context, {ball(look.accent, on_circle({0, 0, 1.4F}, 1.4F, 0.6F * k), 0.36F)});
    }
    draw_kit_parts(context, {
        box(look.accent, {0.8F, -0.3F, 1.6F}, {1.9F, 0.3F, 2}),
        box(look.accent, {1.5F, -0.3F, 1}, {1.9F, 0.3F, 2}),
    });
}

void draw_speaker(RenderContext& context, const PropLook&) {
    // The chain's radius grows from 0.6 to 1.3, which makes the cone.
    draw_kit_parts(context, {
        box(NEAR_BLACK, {-1.8F, -0.6F, 0.6F}, {-0.8F, 0.6F, 1.8F}),
        chain(STEEL, {-0.8F, 0, 1.2F}, 0.6F, {0.8F, 0, 1.2F}, 1.3F),
    });
}

void draw_headphones(RenderContext& context, const PropLook& look) {
    // Nine steps of 0.349 make half a turn, so the band arches from one side to the other; the
    // cups then cover its two ends.
    for (float k = 0; k < 10; ++k) {
        draw_kit_parts(context, {ball(NEAR_BLACK, on_circle({0, 0, 1}, 1.5F, 0.349F * k), 0.22F)});
    }
    draw_kit_parts(context, {
        ball(look.accent, {-1.5F, 0, 0.8F}, 0.6F, Gloss),
        ball(look.accent, {1.5F, 0, 0.8F}, 0.6F, Gloss),
    });
}

void draw_memory_card(RenderContext& context, const PropLook& look) {
    draw_kit_parts(context, {
        box(rgb(60, 64, 80), {-1.1F, -0.15F, 0}, {1.1F, 0.15F, 2.8F}),
        box(rgb(236, 196, 70), {-0.9F, 0.15F, 2}, {0.9F, 0.18F, 2.6F}),
        box(look.accent, {-0.9F, 0.15F, 0.4F}, {0.9F, 0.18F, 1.6F}),
    });
}

void draw_power_button(RenderContext& context, const PropLook&) {
    draw_kit_parts(context, {
        ball(RED, {0, 0, 1.2F}, 1.5F, Gloss),
        box(OFF_WHITE, {-0.18F, 1.3F, 1}, {0.18F, 1.5F, 2.4F}),
    });
}

void draw_paint_palette(RenderContext& context, const PropLook&) {
    draw_kit_parts(context, {
        box(rgb(214, 176, 120), {-1.9F, -1.3F, 0}, {1.9F, 1.3F, 0.35F}),
        ball(rgb(230, 60, 60), {-1.1F, -0.6F, 0.45F}, 0.35F, Gloss),
        ball(rgb(250, 210, 60), {-0.2F, -0.8F, 0.45F}, 0.35F, Gloss),
        ball(rgb(70, 170, 230), {0.8F, -0.5F, 0.45F}, 0.35F, Gloss),
        ball(rgb(90, 200, 110), {1.2F, 0.5F, 0.45F}, 0.35F, Gloss),
    });
}

void draw_wrench(RenderContext& context, const PropLook&) {
    // The dark ball breaks through the head's surface by about 0.12. Moved further in, it would
    // disappear.
    draw_kit_parts(context, {
        chain(STEEL, {-1.6F, 0, 0.4F}, 0.32F, {1, 0, 2.2F}, 0.32F),
        ball(STEEL, {1.3F, 0, 2.4F}, 0.7F, Gloss),
        ball(rgb(60, 60, 70), {1.5F, 0.3F, 2.7F}, 0.35F, Gloss),
    });
}

// --- Games and apps ---

void draw_cartridge(RenderContext& context, const PropLook& look) {
    // The strip along the top stands 0.02 before the body, enough to show in front of it where
    // both fill the same space.
    draw_kit_parts(context, {
        box(rgb(150, 150, 160), {-1.4F, -0.3F, 0}, {1.4F, 0.3F, 3}),
        box(look.accent, {-1.1F, 0.3F, 0.6F}, {1.1F, 0.34F, 2.4F}),
        box(rgb(120, 120, 130), {-1.4F, -0.3F, 2.7F}, {1.4F, 0.32F, 3}),
    });
}

void draw_monitor(RenderContext& context, const PropLook& look) {
    draw_kit_parts(context, {
        box(NEAR_BLACK, {-1.8F, -0.5F, 0.6F}, {1.8F, 0.5F, 2.8F}),
        box(look.accent, {-1.5F, 0.5F, 0.9F}, {1.5F, 0.54F, 2.5F}),
        box(NEAR_BLACK, {-0.6F, -0.4F, 0}, {0.6F, 0.4F, 0.6F}),
    });
}

void draw_book(RenderContext& context, const PropLook& look) {
    draw_kit_parts(context, {
        box(look.accent, {-1.5F, -0.4F, 0}, {1.5F, 0.4F, 2.6F}),
        box(OFF_WHITE, {-1.3F, 0.4F, 0.2F}, {1.4F, 0.44F, 2.4F}),
    });
}

void draw_notes(RenderContext& context, const PropLook& look) {
    // Heads, stems and beam all rise by 0.3 from the first note to the second, so both stems have
    // the same length and the beam joins their tops.
    draw_kit_parts(context, {
        ball(look.accent, {-0.8F, 0, 0.5F}, 0.6F, Gloss),
        ball(look.accent, {1, 0, 0.8F}, 0.6F, Gloss),
        chain(look.accent, {-0.3F, 0, 0.5F}, 0.13F, {-0.3F, 0, 2.6F}, 0.13F),
        chain(look.accent, {1.5F, 0, 0.8F}, 0.13F, {1.5F, 0, 2.9F}, 0.13F),
        chain(look.accent, {-0.3F, 0, 2.6F}, 0.2F, {1.5F, 0, 2.9F}, 0.2F),
    });
}

void draw_play_button(RenderContext& context, const PropLook&) {
    draw_kit_parts(context, {ball(RED, {0, 0, 1.2F}, 1.5F, Gloss)});
    // Six upright slats make the triangle: each starts 0.16 further along x and loses 0.16 at both
    // ends. The first is 1.8 high, the last 0.2.
    for (float i = 0; i < 6; ++i) {
        const float step = 0.16F * i;
        const Vec3 low = {-0.4F + step, 1.3F, 0.3F + step};
        const Vec3 high = {-0.25F + step, 1.5F, 2.1F - step};
        draw_kit_parts(context, {box(OFF_WHITE, low, high)});
    }
}

void draw_framed_picture(RenderContext& context, const PropLook&) {
    // Each layer lies 0.04 before the one behind it: frame, sky, meadow. The order of depth
    // decides what is seen.
    draw_kit_parts(context, {
        box(rgb(150, 110, 70), {-1.8F, -0.2F, 0}, {1.8F, 0.2F, 2.6F}),
        box(rgb(120, 190, 240), {-1.5F, 0.2F, 0.3F}, {1.5F, 0.24F, 2.3F}),
        box(rgb(90, 170, 90), {-1.5F, 0.24F, 0.3F}, {1.5F, 0.28F, 0.9F}),
        ball(rgb(255, 220, 80), {0.9F, 0.3F, 1.8F}, 0.3F),
    });
}

void draw_terminal(RenderContext& context, const PropLook&) {
    constexpr uint32_t TEXT = rgb(90, 230, 120);
    draw_kit_parts(context, {
        box(NEAR_BLACK, {-1.8F, -0.5F, 0}, {1.8F, 0.5F, 2.6F}),
        box(TEXT, {-1.5F, 0.5F, 1.6F}, {-0.9F, 0.54F, 1.8F}),
        box(TEXT, {-0.7F, 0.5F, 1.6F}, {0.4F, 0.54F, 1.8F}),
        box(TEXT, {-1.5F, 0.5F, 1}, {0, 0.54F, 1.2F}),
    });
}

void draw_rocket(RenderContext& context, const PropLook&) {
    // The nose narrows from the hull's 0.6 to 0.06. The window is a ball centred on the hull's
    // surface, so half of it shows, and one flat box wider than the hull gives both fins.
    draw_kit_parts(context, {
        chain(OFF_WHITE, {0, 0, 0.4F}, 0.6F, {0, 0, 2.6F}, 0.6F),
        chain(RED, {0, 0, 2.6F}, 0.6F, {0, 0, 3.6F}, 0.06F, Grain),
        ball(rgb(90, 160, 230), {0, 0.6F, 1.9F}, 0.25F, Gloss),
        box(RED, {-1, -0.15F, 0}, {1, 0.15F, 0.8F}),
    });
}

void draw_die(RenderContext& context, const PropLook&) {
    // Three pips run diagonally across the front and two across the top, each 0.04 proud of its
    // face.
    draw_kit_parts(context, {
        box(OFF_WHITE, {-1.2F, -1.2F, 0}, {1.2F, 1.2F, 2.4F}),
        box(NEAR_BLACK, {-0.75F, 1.2F, 1.65F}, {-0.45F, 1.24F, 1.95F}),
        box(NEAR_BLACK, {-0.15F, 1.2F, 1.05F}, {0.15F, 1.24F, 1.35F}),
        box(NEAR_BLACK, {0.45F, 1.2F, 0.45F}, {0.75F, 1.24F, 0.75F}),
        box(RED, {-0.75F, -0.75F, 2.4F}, {-0.45F, -0.45F, 2.44F}),
        box(RED, {0.45F, 0.45F, 2.4F}, {0.75F, 0.75F, 2.44F}),
    });
}

void draw_person(RenderContext& context, const PropLook& look) {
    draw_kit_parts(context, {
        ball(rgb(240, 200, 160), {0, 0, 2.4F}, 0.7F, Gloss),
        chain(look.accent, {0, 0, 0.3F}, 0.9F, {0, 0, 1.3F}, 0.9F),
    });
}

void draw_waves(RenderContext& context, const PropLook& look) {
    const auto arc = [&](float radius, float steps) {
        for (float k = 0; k <= steps; ++k) {
            // Spreads steps + 1 balls from 0.8 to 2.35 radians, centred on straight up. `steps`
            // must be above zero. Wider arcs get more steps so that neighbouring balls, 0.44
            // across, still overlap.
            const float angle = 0.8F + k * 1.55F / steps;
            draw_kit_parts(context, {ball(look.accent, on_circle({}, radius, angle), 0.22F)});
        }
    };
    arc(0.7F, 4);
    arc(1.4F, 6);
    arc(2.1F, 8);
    draw_kit_parts(context, {ball(look.accent, {}, 0.3F, Gloss)});
}

void draw_sliders(RenderContext& context, const PropLook& look) {
    draw_kit_parts(context, {
        box(NEAR_BLACK, {-1.3F, -0.1F, 0}, {-1.1F, 0.1F, 2.6F}),
        ball(look.accent, {-1.2F, 0, 0.8F}, 0.4F, Gloss),
        box(NEAR_BLACK, {-0.1F, -0.1F, 0}, {0.1F, 0.1F, 2.6F}),
        ball(look.accent, {0, 0, 1.9F}, 0.4F, Gloss),
        box(NEAR_BLACK, {1.1F, -0.1F, 0}, {1.3F, 0.1F, 2.6F}),
        ball(look.accent, {1.2F, 0, 1.3F}, 0.4F, Gloss),
    });
}

void draw_magnifier(RenderContext& context, const PropLook&) {
    // Fourteen steps of 0.449 close the circle, and the balls are just near enough to touch.
    for (float k = 0; k < 14; ++k) {
        draw_kit_parts(context, {ball(STEEL, on_circle({-0.4F, 0, 1.9F}, 1.1F, 0.449F * k), 0.26F)});
    }
    // The glass is a thin square whose corners, 1.13 from the centre, disappear in the ring; so it
    // looks round. The handle starts on the ring as well.
    draw_kit_parts(context, {
        box(rgb(150, 210, 245), {-1.2F, 0, 1.1F}, {0.4F, 0.02F, 2.7F}),
        chain(rgb(150, 90, 50), {0.4F, 0, 1.1F}, 0.3F, {1.6F, 0, -0.2F}, 0.3F),
    });
}

void draw_star(RenderContext& context, const PropLook&) {
    constexpr Vec3 CENTRE = {0, 0, 1.2F};
    draw_kit_parts(context, {ball(GOLDEN_YELLOW, CENTRE, 0.9F, Gloss)});
    for (float k = 0; k < 5; ++k) {
        // The first arm points up, and 1.2566 is a fifth of a turn. The second tip, at 2.83
        // radians, lies at x = -1.62 and z = 1.73.
        const Vec3 tip = on_circle(CENTRE, 1.7F, 1.57F + 1.2566F * k);
        draw_kit_parts(context, {chain(GOLDEN_YELLOW, CENTRE, 0.35F, tip, 0.35F)});
    }
}

// Fills the gear's place in the table: render_icon_sprite paints the gear itself and never gets
// here with it.
void draw_nothing(RenderContext&, const PropLook&) {}

// Indexed by the number of the kind, so a new kind needs an entry here, even if it draws nothing.
constexpr auto PROPS = table_by_kind<HeroPropKind::Star, void (*)(RenderContext&, const PropLook&)>({
    {HeroPropKind::Heart, draw_heart},
    {HeroPropKind::Gamepad, draw_gamepad},
    {HeroPropKind::AlarmClock, draw_alarm_clock},
    {HeroPropKind::AppTiles, draw_app_tiles},
    {HeroPropKind::Joystick, draw_joystick},
    {HeroPropKind::Gear, draw_nothing},
    {HeroPropKind::Battery, draw_battery},
    {HeroPropKind::Lightning, draw_lightning},
    {HeroPropKind::Folder, draw_folder},
    {HeroPropKind::Sun, draw_sun},
    {HeroPropKind::Info, draw_info},
    {HeroPropKind::Key, draw_key},
    {HeroPropKind::Globe, draw_globe},
    {HeroPropKind::CircularArrow, draw_circular_arrow},
    {HeroPropKind::Speaker, draw_speaker},
    {HeroPropKind::Headphones, draw_headphones},
    {HeroPropKind::MemoryCard, draw_memory_card},
    {HeroPropKind::PowerButton, draw_power_button},
    {HeroPropKind::PaintPalette, draw_paint_palette},
    {HeroPropKind::Wrench, draw_wrench},
    {HeroPropKind::Cartridge, draw_cartridge},
    {HeroPropKind::Monitor, draw_monitor},
    {HeroPropKind::Book, draw_book},
    {HeroPropKind::Notes, draw_notes},
    {HeroPropKind::PlayButton, draw_play_button},
    {HeroPropKind::FramedPicture, draw_framed_picture},
    {HeroPropKind::Terminal, draw_terminal},
    {HeroPropKind::Rocket, draw_rocket},
    {HeroPropKind::Die, draw_die},
    {HeroPropKind::Person, draw_person},
    {HeroPropKind::Waves, draw_waves},
    {HeroPropKind::Sliders, draw_sliders},
    {HeroPropKind::Magnifier, draw_magnifier},
    {HeroPropKind::Star, draw_star},
});

} // namespace

void draw_hero_prop(RenderContext& context, HeroPropKind kind, uint8_t variant, uint32_t accent) {
    // The look takes the accent first, the reverse of the parameters. `kind` must be one of the
    // enum's values, as it is used directly as the index.
    PROPS[static_cast<size_t>(kind)](context, {accent, variant});
}

} // namespace theme_pellago
