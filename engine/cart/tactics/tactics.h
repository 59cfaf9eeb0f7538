// The turn-based battle: units on a board of cells, rooftops and cover, the player's turn and the enemy's. A unit is its
// index in the game's actor list; allies have the role `unit`, all others are foes.
#pragma once

#include "engine/base/vec.h"
#include "engine/cart/stage/stage.h"

#include <array>
#include <cstdint>
#include <optional>
#include <utility>
#include <vector>

struct StackCamera;
namespace cart {
class WorldWords;
}

namespace tactics {

inline constexpr uint32_t GOLD = colour::pixel(255, 224, 72); // of a battle's words

// --- Board (board.cpp) ---
Vec2 cell_centre(const TacticsSpec& board, int32_t col, int32_t row);
float cell_height(const TacticsSpec& board, int32_t col, int32_t row);
bool is_high_ground(const CartGame& game, int32_t col, int32_t row);
bool is_stairs(const CartGame& game, int32_t col, int32_t row);
bool is_ally(const CartGame& game, uint32_t unit);
bool is_medic(const CartGame& game, uint32_t unit);
bool on_overwatch(const CartGame& game, uint32_t unit);
void set_overwatch(CartGame& game, uint32_t unit, bool on);
uint8_t cover_value(const CartGame& game, int32_t col, int32_t row);
int32_t attack_range(const CartGame& game, uint32_t unit, int32_t col, int32_t row);
std::vector<GridCell> reachable_cells(const CartGame& game, uint32_t unit);
std::vector<uint32_t> targets_in_range(const CartGame& game, uint32_t unit, int32_t col, int32_t row);
std::vector<GridCell> barrels_in_range(const CartGame& game, uint32_t unit, int32_t col, int32_t row);
std::optional<uint32_t> unit_at(const CartGame& game, const std::vector<uint32_t>& units, int32_t col, int32_t row);
// The first living ally from index `start` on that has lost hit points and stands on the cell or beside it.
std::optional<uint32_t> next_injured_neighbour(const CartGame& game, uint32_t start, int32_t col, int32_t row);

// --- Start (setup.cpp) ---
// Everybody on a cell of their own, and the player's first turn; no battle for a cart without a board.
void set_up(CartGame& game);
// A spawned or revived actor becomes a unit with hit points on a free cell, or is switched off.
void place_unit(CartGame& game, uint32_t unit);

// --- Turn (turn.cpp, enemy.cpp) ---
StageState update(CartGame& game, const Buttons& buttons, Synth& synth, float dt);
void end_turn(CartGame& game);
StageState start_player_turn(CartGame& game, Synth& synth);
StageState update_enemy_turn(CartGame& game, Synth& synth, float dt, bool gliding);
// Where the camera looks: at the foe that acts, or at the cursor.
Vec2 focus_point(const CartGame& game);

// --- Combat (combat.cpp) ---
struct AttackRules {
    bool counter = false; // the target may strike back
    bool double_strike = false;
    bool overwatch = false;
};
StageState resolve_attack(CartGame& game, uint32_t attacker, uint32_t target, AttackRules rules, Synth& synth);
StageState detonate_barrel(CartGame& game, uint32_t striker, int32_t col, int32_t row, Synth& synth);
// Both end a battle that is decided.
StageState check_flag(CartGame& game, uint32_t unit, Synth& synth);
StageState check_battle_end(CartGame& game, Synth& synth);

// --- Display (hud.cpp) ---
std::pair<uint32_t, uint32_t> cell_highlight_colours(const CartGame& game);
void paint_cell_overlay(const CartGame& game, RenderContext& context, int32_t col, int32_t row, float base_height,
                        uint32_t colour, bool fill);
// The corners of a cell on the screen of a sprite-stack cart, `lift` pixels above the ground; scale 1 is a whole cell.
std::array<Vec2, 4> cell_screen_quad(const CartGame& game, const StackCamera& camera, int32_t col, int32_t row,
                                     float scale, float lift);
void draw_hud(const CartGame& game, RenderContext& context);
inline constexpr int ROSTER_END = 21; // the first row below the roster
// What stands over a unit's health bar, if anything: "OW" on overwatch.
std::optional<Popup> unit_mark(const CartGame& game, uint32_t unit);
void write_unit_marks(const CartGame& game, const RenderContext& context, cart::WorldWords& words);

} // namespace tactics
