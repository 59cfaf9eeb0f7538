// A cart on the lit 2-D engine: a side view of its world. Whatever stands still is painted into layers once; a frame
// draws what moves, glows and falls over them. Colours are 0xRRGGBB; positions are pixels of the world, rows of the
// screen.
#pragma once

#include "engine/kit/weather.h"
#include "engine/pixel_core/pixel_core.h"

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

class CartGame;
struct Buttons;
struct CartRecord;
struct Synth;

struct LightSpot {
    float x = 0;
    float y = 0;
    float hang = 0; // length of the rope; 0 for a standing lamp
    uint32_t colour = 0;
    float radius = 0;
    bool hanging = false;
};

// Light from a window, without a body of its own.
struct WindowGlow {
    float x = 0;
    float y = 0;
    uint32_t colour = 0;
};

// Where rain and snow land: the top edge of a building, and the box under it.
struct Ledge {
    int32_t x0 = 0, y0 = 0, x1 = 0, y1 = 0;
    int32_t left = 0, right = 0, top = 0, bottom = 0;
};

struct TreeCrown {
    int32_t x = 0;
    int32_t y = 0;
    int32_t rx = 0;
    int32_t ry = 0;
    uint32_t colour = 0;
    uint32_t second_colour = 0;
};

struct WaterSpan {
    int32_t x0 = 0;
    int32_t x1 = 0;
    int32_t y = 0;
};

struct Pennant {
    float x = 0; // the top of the cloth
    float y = 0;
    float length = 14;
    uint32_t colour = 0;
    uint32_t shade_colour = 0;
};

struct CoreWheel {
    float x = 0;
    float y = 0;
    float radius = 0;
    bool windmill = false; // else a waterwheel
};

// A sprite with its own colours and how much each of them shines.
struct PaintedSprite {
    CoreSprite sprite;
    std::vector<uint32_t> colours;
    std::vector<uint8_t> emissions;
};

// Pixel art that the cart brings.
struct ArtEntry {
    std::string name;
    PaintedSprite art;
};

struct CoreCart {
    // --- What the bake leaves for the frames ---
    PixelCore core;
    std::array<CorePalette, 3> palettes; // by style: they are slow to build
    std::vector<LightSpot> lights;
    std::vector<WindowGlow> window_glows;
    std::vector<Ledge> ledges;
    std::vector<TreeCrown> tree_crowns;
    std::vector<WaterSpan> water_spans;
    std::vector<Pennant> pennants;
    std::vector<Vec2> smoke_points;
    std::vector<CoreWheel> wheels;
    std::vector<Vec2> fountain_points;
    std::vector<CoreSprite> sprites; // the engine's own, in the order of sprite_art.cpp
    std::vector<ArtEntry> custom_art;
    std::vector<std::optional<PaintedSprite>> entity_sprites;  // of entities that wear a skin
    std::optional<std::array<PaintedSprite, 3>> player_frames; // standing and two steps, of a player with a skin
    uint32_t world_width = FRAME_WIDTH;
    uint32_t ground_row = 218;

    // --- What the controls move ---
    float camera_x = 0;
    float walk_phase = 0;
    int32_t facing = 1;
    bool moving = false;
    TimeOfDay style = TimeOfDay::day;

    explicit CoreCart(PixelCore with_palette) : core(std::move(with_palette)) {}

    // Everything that stands still in the cart's world (core_cart.cpp).
    static CoreCart bake(const CartRecord& record);

    // As it looked after the bake (controls.cpp).
    void show_beginning(const CartRecord& record);
    void update_controls(const CartGame& game, const Buttons& buttons, Synth& synth, float dt); // controls.cpp
    // Shows a part of a world wider than the screen: 0 its left end, 1 its right end.
    void look_at(float part);
    void draw(const CartGame& game, Canvas& canvas); // frame.cpp
};

namespace core_cart {

using pixel_core::LEAFY, pixel_core::SHINY, pixel_core::WATERY; // materials

// The column of the world where a place of the arena lies. The outermost 2 % at either end stay free.
int32_t world_column(const CartRecord& record, uint32_t world_width, float x);

} // namespace core_cart
