// From the JSON text of a cart to its record.
//
//     CartRecord record = TRY(cart::load_cart(text)); // a game
//     CartRecord loop = TRY(cart::load_zumlet(text)); // a short looping scene
#pragma once

#include "engine/record/record.h"
#include "engine/script/program.h"

class JsonValue;

namespace cart {

// Fails on what is no game cart, and on a fully scripted cart whose art or script is broken.
Result<CartRecord> load_cart(std::string_view text);

// Fails on a game, and on a scene with nothing to show. The record plays as a calm, endless scene.
Result<CartRecord> load_zumlet(std::string_view text);

// Never fails: what can't be used gives defaults.
CartRecord read_cart(const JsonValue& json);

// The record's script, ready to run. It calls the scene's verbs (fully scripted carts only) and SCRIPT_FUNCTIONS by
// their places in these lists, one behind the other.
Result<ScriptProgram> compile_cart_script(const CartRecord& record);

} // namespace cart
