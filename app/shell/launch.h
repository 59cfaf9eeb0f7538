// How a game starts, and the save that it goes on from.
#pragma once

#include "engine/base/file.h"
#include "engine/game/game.h"

// Builds the game's world, restores its save and changes the music. A save that doesn't load is kept as "savegame.bad".
// `shown`: the context holds the game's world already, which saves carts the work.
void load_game(Game& game, RenderContext& context, Synth& synth, const file::fs::path& data, bool shown = false);
// The game's save, if it keeps one, and its records. False when some of it could not be written; the log says what.
bool save_game(Game& game, const file::fs::path& data);
