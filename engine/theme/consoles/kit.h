// The pieces that miniature consoles are made of. Each is a fixed arrangement of kit parts in proportion to its size,
// so that one piece serves several consoles. Colours have 24 bits, red lowest.
#pragma once

#include "engine/render/colour.h"
#include "engine/theme/pellago/kit.h"

#include <cstdint>

namespace theme_consoles {

inline constexpr uint32_t BLACK = colour::rgb(22, 22, 26);
inline constexpr uint32_t DARK = colour::rgb(40, 40, 46);
inline constexpr uint32_t DECK = colour::rgb(62, 62, 70); // decks and slots
inline constexpr uint32_t BUTTON_GREY = colour::rgb(100, 100, 108);
inline constexpr uint32_t STEEL = colour::rgb(156, 156, 162);
inline constexpr uint32_t LIGHT_GREY = colour::rgb(206, 206, 202);
inline constexpr uint32_t WHITE = colour::rgb(238, 236, 230);
inline constexpr uint32_t RED = colour::rgb(214, 46, 50);
inline constexpr uint32_t GOLD = colour::rgb(212, 172, 70); // labels
inline constexpr uint32_t YELLOW = colour::rgb(240, 200, 60);
inline constexpr uint32_t GREEN = colour::rgb(60, 180, 90);
inline constexpr uint32_t BLUE = colour::rgb(60, 120, 220);
inline constexpr uint32_t LED_RED = colour::rgb(255, 60, 60);
inline constexpr uint32_t LED_GREEN = colour::rgb(80, 230, 110);

// --- Shapes ---

// A shining ball.
constexpr theme_pellago::KitPart button(uint32_t colour, Vec3 centre, float radius) {
    return theme_pellago::ball(colour, centre, radius, BallFinish::Gloss);
}

// How often a part stands in a row, and how far apart.
struct Row {
    int count = 1;
    Vec3 step;
};
// Keys, ribs, slots: the box in every place of a grid.
void draw_box_grid(RenderContext& context, const theme_pellago::KitPart& first, Row across, Row along = {});

// Rounded corners seen from the front, or from above. With a large radius the outline is a circle.
void draw_rounded_panel(RenderContext& context, uint32_t colour, float x0, float y0, float z0, float x1, float y1,
                        float z1, float radius);
void draw_rounded_slab(RenderContext& context, uint32_t colour, float x0, float y0, float z0, float x1, float y1,
                       float z1, float radius);
// A sky, a strip of land and a sun, on a face at y.
void draw_screen_picture(RenderContext& context, float y, float half_width, float bottom, float top);

// --- Controls ---

void draw_front_dpad(RenderContext& context, float y, float x, float z, float arm);
void draw_top_dpad(RenderContext& context, uint32_t colour, float z, float x, float y, float arm);
void draw_joystick(RenderContext& context, uint32_t knob, float x, float y);
void draw_three_button_pad(RenderContext& context);
void draw_grip_pad(RenderContext& context);

// --- Consoles ---

void draw_cartridge(RenderContext& context, uint32_t body, uint32_t label, float x, float y, float z, float width,
                    float height);
void draw_cart_console(RenderContext& context, float y, float z, float width);
void draw_disc_top_console(RenderContext& context, float y, float z, float width);

struct UprightHandheld {
    uint32_t body = 0;
    uint32_t bezel = 0;
    uint32_t screen = 0; // not used by a colour screen
    float width = 0;
    float height = 0;
    uint32_t buttons = 0;
    bool colour_screen = false;
};
void draw_upright_handheld(RenderContext& context, const UprightHandheld& look);

struct LandscapeHandheld {
    uint32_t body = 0;
    uint32_t bezel = 0;
    uint32_t buttons = 0;
    float width = 0;
    float height = 0;
    float radius = 0; // of the corners
};
void draw_landscape_handheld(RenderContext& context, const LandscapeHandheld& look);
// The upper screen of the handheld that has two.
void draw_upper_screen_picture(RenderContext& context);

// --- Machines ---

void draw_arcade_cabinet(RenderContext& context, uint32_t body, uint32_t marquee, uint32_t knob);
// Its middle is at x = 0, the case's front near y.
void draw_crt_monitor(RenderContext& context, uint32_t body, uint32_t screen, float y, float z, float width,
                      float height);
void draw_keyboard(RenderContext& context, uint32_t body, uint32_t keys, int rows, float centre_x, float centre_y,
                   float width, float depth);

} // namespace theme_consoles
