// The picture of a running cart on the plain isometric engine. A bake paints the world once (ground, props, decor);
// each frame then puts that picture back and draws what lives in it.
//
// Ground points are (x, y), and heights come third.
#pragma once

#include "engine/cart/cart_game.h"
#include "engine/render/render_context.h"

#include <array>
#include <cstdint>

namespace cart_render {

// --- World (bake.cpp, tiles.cpp, ground.cpp, ground_materials.cpp) ---

// Drops the game's world and builds the one that its record needs, or takes back the one that waits outside; clears
// `rebake`.
void bake(CartGame& game, RenderContext& context);
// Shows the baked world as it looked after the bake; false when that takes another one.
bool show_beginning(CartGame& game, RenderContext& context);
// Sprite stacks turn: from now on the buttons lead the ways that they point to in the view.
void turn_buttons(const StackCart& stack, RenderContext& context);
// Where a world point stands in a picture of the whole world, 10 pixels to the unit.
Vec2 project(int width, int height, const RenderContext& context, float x, float y, float z);
// Paints the whole world into a canvas larger than the screen, on two threads.
void render_bands(WorldCanvas& canvas, RenderContext& context);
void ground_pass(const CartGame& game, RenderContext& context);
// What is wrong with a script, over any picture (frame.cpp).
void draw_script_error_banner(Canvas& canvas, std::string_view message);

// --- Camera (camera.cpp) ---

// Where the view of a large world comes to rest: the window's upper left pixel in a picture of this size.
Vec2 window_target(const CartGame& game, const RenderContext& context, int width, int height);
// The same for any point.
Vec2 window_at(const RenderContext& context, int width, int height, Vec3 focus);

// --- Props and decor (objects.cpp, object_bounds.cpp) ---

void draw_world_object(const CartRecord& record, RenderContext& context);
bool object_on_screen(const RenderContext& context, const CartProp& prop);

// --- Who lives there (actors.cpp, actor_figures.cpp, actor_items.cpp) ---

void draw_actor(const CartGame& game, RenderContext& context, const Actor& actor, uint32_t index);
void draw_player(const CartGame& game, RenderContext& context);

// --- Weapons (weapons.cpp) ---

void draw_weapon_grip(RenderContext& context, Vec3 a, Vec3 b, float radius_a, float radius_b);
void draw_weapon_blade(RenderContext& context, Vec3 a, Vec3 b, float radius_a, float radius_b);
// Sets pixels (x, y) to pale cream: the twinkle of things to pick up. Those outside the frame are skipped.
void plot_marks(Canvas& canvas, const std::array<std::array<int32_t, 2>, 5>& marks);

} // namespace cart_render

// Set pieces of the modes, drawn into the live frame.
namespace modes {
void draw_cricket_match(const CartGame& game, RenderContext& context);  // view/cricket.cpp
void draw_gondola(const CartGame& game, RenderContext& context);        // view/gondola.cpp
void draw_lantern_lights(const CartGame& game, RenderContext& context); // view/heist.cpp
} // namespace modes
namespace tactics {
void draw_board_overlay(const CartGame& game, RenderContext& context); // view/tactics.cpp
} // namespace tactics
namespace sky_orchard {
void draw_set_piece(RenderContext& context, float time); // view/sky_orchard.cpp
} // namespace sky_orchard
namespace roguelike {
void draw_hero(const CartGame& game, RenderContext& context);       // view/survivor_hero.cpp
void draw_pickups(const CartGame& game, RenderContext& context);    // view/survivor_field.cpp
void draw_camp_scene(const CartGame& game, RenderContext& context); // view/survivor_camp.cpp
void draw_camp_arrow(const CartGame& game, RenderContext& context); // over the hero whom the player chooses
} // namespace roguelike
