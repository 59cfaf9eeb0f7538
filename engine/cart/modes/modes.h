// The arcade modes of a cart: canal courier, rooms, heist, street cricket. CartGame::update calls one of
// them each playing frame; the picture of the frame ends with their displays.
#pragma once

#include "engine/cart/stage/stage.h"

#include <array>
#include <optional>
#include <string>
#include <string_view>

namespace modes {

// --- Words over the world (words.cpp) ---

// What every engine writes over its picture, the most important first: popups, then what the mode points out. Most of
// that waits until no popup is shown.
std::vector<Popup> words_over(const CartGame& game);
// What stands at the top of the picture: the room, the courier's chapter, whether a thief can be seen.
std::optional<StatusSign> sign_of(const CartGame& game);

// --- Boat delivery (courier.cpp, courier_hud.cpp) ---
StageState update_boat_delivery(CartGame& game, const Buttons& buttons, Synth& synth, float dt, float camera_cos,
                                float camera_sin);
// Who rows starts on the water that is nearest to the author's place.
void start_afloat(CartRecord& record);
// Those whom nobody could give a parcel, deep inside a house, and those whom chance put onto the water. Who was put there by
// the author may sit in a boat.
void let_recipients_wait_ashore(CartGame& game);
void pick_next_delivery(CartGame& game);
bool can_walk_ashore(const CartRecord& record, Vec2 at);
std::optional<Vec2> find_landing_spot(const CartGame& game, Vec2 at);
void add_courier_words(const CartGame& game, std::vector<Popup>& words);
std::string courier_chapter(const CartGame& game); // the errand, as "2/5"
StatusSign courier_sign(const CartGame& game);

// --- Rooms (interiors.cpp) ---
// Replaces the record and the actors when a door is used, and asks for a new bake.
StageState update_interiors(CartGame& game, Synth& synth, float dt);
// Forgets what happened in the rooms.
void set_up_rooms(CartGame& game);
// ENTER, EXIT or STAIRS over the doors near the player.
void add_door_words(const CartGame& game, std::vector<Popup>& words);
StatusSign room_sign(const CartGame& game);

// --- Stealth heist (heist.cpp) ---
constexpr std::string_view NOTHING_STOLEN = "Steal at least 1 relic before escaping!";
StageState update_stealth_heist(CartGame& game, const Buttons& buttons, Synth& synth, float dt);
bool lantern_is_lit(const CartGame& game, uint32_t prop);
void add_heist_words(const CartGame& game, std::vector<Popup>& words);
StatusSign heist_sign(const CartGame& game);

// --- Street cricket (cricket.cpp, cricket_bat.cpp, cricket_bowl.cpp, cricket_hud.cpp) ---
void set_up_cricket(CartGame& game);
StageState update_cricket(CartGame& game, const Buttons& buttons, Synth& synth, float dt);
void batter_out(CartGame& game, std::string_view how, Synth& synth);
StageState check_match_end(CartGame& game, Synth& synth);
void add_cricket_words(const CartGame& game, std::vector<Popup>& words);
void draw_cricket_hud(const CartGame& game, RenderContext& context);

} // namespace modes
