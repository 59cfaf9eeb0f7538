// The functions of the running cart that its script can call: the player, the actors, the world, sounds, texts, memory.
#pragma once

#include "engine/cart/cart_game.h"
#include "engine/script/interpreter.h"

#include <span>

// Lent the game for the length of one call. Buttons and synthesiser are missing while a stage starts.
struct CartScriptHost final : ScriptHost {
    CartGame& game;
    const Buttons* buttons = nullptr;
    Synth* synth = nullptr;
    bool won = false; // the stage ends after the call: what else that does isn't meant for the next one

    explicit CartScriptHost(CartGame& game, const Buttons* buttons = nullptr, Synth* synth = nullptr)
        : game(game), buttons(buttons), synth(synth) {}
    Result<ScriptValue> call(uint16_t function, std::span<const ScriptValue> arguments) override;
};
