// The cart reader, block by block. Each function reads some keys of a cart and fills their fields of the record;
// read_cart calls them in the order in which they stand here, and a later one counts on the earlier ones.
// None fails: what it can't use it replaces by defaults.
#pragma once

#include "engine/base/result.h"
#include "engine/record/fields.h"
#include "engine/record/record.h"

#include <initializer_list>

struct TownResult; // engine/arch/town.h

namespace cart {

// A longer text is refused unread: it would take many times its size in memory.
inline constexpr size_t MAX_CART_BYTES = 1 << 20;
// The JSON object of a cart or Zumlet.
Result<JsonValue> parse_cart(std::string_view text, std::string_view what);

// What a cart is to the cart around it.
enum class CartPlace : uint8_t { Main, Level, Interior };

// One cart while it is read. Tactics mode is on when the record has its `tactics`, from read_arena on.
struct CartReader {
    const JsonValue& json;  // the cart
    const JsonValue& outer; // the cart around a level or an interior; null for a main cart
    CartPlace place = CartPlace::Main;
    CartRecord& record;

    // The cart's own value, or the outer cart's when the cart has none. A value of the wrong kind counts as the
    // cart's own. Keys that are not inherited are read with json::get(reader.json, key).
    const JsonValue& inherited(std::string_view key) const {
        const JsonValue& own = json::get(json, key);
        return own.is_null() ? json::get(outer, key) : own;
    }
    // The same of what lies in the open: none of it is in a room that doesn't ask for it.
    const JsonValue& open_air(std::string_view key) const {
        return place == CartPlace::Interior ? json::get(json, key) : inherited(key);
    }
};

// All of a cart. A main cart's levels and interiors are read with it as the outer cart.
CartRecord read_cart(const JsonValue& json, const JsonValue& outer, CartPlace place);

// The place in the record's skin list of the skin that a prop, an entity or the player wears, counted from 1; 0 for
// none. It is the holder's "skin", or else the entry of the cart's "skins" under one of the names.
uint8_t read_skin(CartReader& reader, const JsonValue& holder, std::initializer_list<std::string_view> names,
                  RGB holder_color);

// --- The place and who is in it (header.cpp, arena.cpp, props.cpp, entities.cpp) ---

void read_header(CartReader& reader); // title, id, help lines and tags
void read_arena(CartReader& reader);  // extent, ground, colours and the tactics board; an interior never has a board
void read_props(CartReader& reader);
void read_entities(CartReader& reader);
void read_player(CartReader& reader); // its skin is the last in the list

// --- How it is played and shown (rules.cpp, modes.cpp, engine.cpp) ---

void read_rules(CartReader& reader);
void read_modes(CartReader& reader);  // with the biome
void read_film(CartReader& reader);   // camera motion and loop
void read_engine(CartReader& reader); // one that can show how the cart is played

// --- What there is to do (goal.cpp, modes.cpp, intro.cpp) ---

// Who has to hit or defeat somebody can: balls give a bat, and foes who have to fall, for the goal, for waves or for points
// that nothing else gives, a dash to whoever has no action. In a side view such a player jumps at least.
void arm_player(CartReader& reader);
void read_goal(CartReader& reader);
void read_high_score(CartReader& reader); // whether the best score is kept
void read_intro(CartReader& reader);

// --- Surroundings (auto_scene.cpp, surroundings.cpp) ---

void read_terrain(CartReader& reader);
void read_world(CartReader& reader); // the world plan; dresses the arena, which may move props, entities and player
void read_weather(CartReader& reader); // with the time of day and the ground's cover
void read_decor(CartReader& reader);

// --- Own models and pictures (custom_models.cpp, sprites.cpp) ---

std::vector<CustomModel> read_custom_models(const JsonValue& voxels); // of the inherited "voxels"
void read_sprites(CartReader& reader);

// --- Texts and sound (header.cpp) ---

void read_texts(CartReader& reader); // subtitle, author, genre and prompt
void read_music(CartReader& reader);

// --- Scene and script (script.cpp) ---

void read_scene(CartReader& reader);
void read_script(CartReader& reader); // makes a fully scripted cart one that only its script plays

// --- The town of the world plan (town.cpp), and the doors of all rooms (auto_scene.cpp) ---

void grow_town(CartReader& reader);
// Ponds, or rivers of its town.
bool has_water(const CartRecord& record);
// Puts what the town generator made behind the cart's own things.
void add_town(CartRecord& record, TownResult town);
// Gives each room that nobody could leave a door.
void add_ways_out(CartReader& reader);
// In a side view, the doors of houses that stand behind each other would be one door, and lead to the first room alone.
void set_doors_apart(CartRecord& record);

} // namespace cart
